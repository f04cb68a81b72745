// Sheets as pages on the screen, with headers and footers that can be typed there.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { Grid } from '../../sheet/grid/index.ts'
import { headerEditing } from './header-editor.ts'
import { view } from './view.ts'

type PageView = typeof view
declare module '../../sheet/grid/grid.ts' {
  interface Grid extends PageView {}
}

export function installPageLayout(app: typeof App): void {
  extend(app, headerEditing)
  extend(Grid, view)
}
