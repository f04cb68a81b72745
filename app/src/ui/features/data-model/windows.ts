// The data model's window and its dialogs, which load together when the first of them is opened.
import type { App } from '../../app.ts'
import { installCalculatedColumns } from './calculated-columns.ts'
import { installMeasures } from './measures.ts'
import { installModelWindow } from './model-window.ts'
import { installRelationships } from './relationships.ts'

export function installModelWindows(app: typeof App): void {
  for (const install of [installRelationships, installMeasures, installCalculatedColumns, installModelWindow]) {
    install(app)
  }
}
