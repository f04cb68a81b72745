// Rows and columns: inserting, deleting, hiding them and changing their sizes.
import type { App } from '../../app.ts'
import { installHiding } from './hiding.ts'
import { installLines } from './lines.ts'
import { installShifting } from './shifting.ts'
import { installSizes } from './sizes.ts'

export function installRowsAndColumns(app: typeof App): void {
  installSizes(app)
  installHiding(app)
  installLines(app)
  installShifting(app)
}
