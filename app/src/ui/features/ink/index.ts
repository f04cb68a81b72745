// Handwriting on the sheet: pens, erasers, the lasso and the ruler.
import type { App } from '../../app.ts'
import { addKind } from '../drawing/kinds.ts'
import { inkKind } from './kind.ts'
import { installPens } from './pens.ts'
import { installInkTools } from './tools.ts'

export function installDraw(app: typeof App): void {
  addKind('ink', inkKind)
  installPens(app)
  installInkTools(app)
}
