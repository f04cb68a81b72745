// Work on lists: sorting, filtering, and tools that write them again.
import type { App } from '../../app.ts'
import { installListTools } from './data-tools.ts'
import { installFilters } from './filter/index.ts'
import { installOutline } from './outline.ts'
import { installSorting } from './sort/index.ts'

export function installLists(app: typeof App): void {
  installSorting(app)
  installFilters(app)
  installListTools(app)
  installOutline(app)
}
