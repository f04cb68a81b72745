// Handwriting on the sheet: pens, erasers, the lasso and the ruler.
import type { App } from '../../app.ts'
import { installPens } from './pens.ts'
import { installInkTools } from './tools.ts'

export function installDraw(app: typeof App): void {
  installPens(app)
  installInkTools(app)
}
