// Work on lists: sorting, filtering, and tools that write them again.
import type { App } from '../../app.ts'
import { installDataDialogs } from './data-dialogs.ts'
import { installListTools } from './data-tools.ts'
import { installFilterDialogs } from './filter/dialogs.ts'
import { installFilters } from './filter/index.ts'
import { installSortDialog } from './sort/dialog.ts'
import { installSorting } from './sort/index.ts'

export function installLists(app: typeof App): void {
  installSorting(app)
  installSortDialog()
  installFilters(app)
  installFilterDialogs()
  installListTools(app)
  installDataDialogs()
}
