// A click on a drawing that has a macro runs it. With Ctrl or Shift, with the right button and in design mode the drawing
// is selected instead.
import type { Chart, DrawingObject } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { wrap } from '../../compose.ts'

const isObject = (o: Chart | DrawingObject): o is DrawingObject => 'kind' in o

/** A drawing whose macro a click runs now; null for all others. */
function runnable(app: App, o: Chart | DrawingObject | null | undefined): DrawingObject | null {
  if (!o || !isObject(o) || !o.macro || o.kind === 'control') return null
  return app.designMode || app.objMode !== null || app.selObjs.includes(o.id) ? null : o
}

export function installMacroPresses(app: typeof App): void {
  wrap(
    app,
    'objMouseDown',
    'macros',
    previous =>
      function (point, event) {
        const isPlain = event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey
        const hit = isPlain ? this.drawingHit(point.x, point.y) : null
        const o = hit?.handle === -1 ? runnable(this, hit.o) : null
        if (!o) return previous.call(this, point, event)
        this.selectObjs([])
        setTimeout(() => void this.runObjectMacro(o), 0)
        return true
      },
  )
  wrap(
    app,
    'objHover',
    'macros',
    previous =>
      function (point) {
        const isTaken = previous.call(this, point)
        if (runnable(this, this.hoveredDrawing)) this.grid.canvas.style.cursor = 'pointer'
        return isTaken
      },
  )
  wrap(
    app,
    'objMenu',
    previous =>
      function () {
        const items = previous.call(this)
        const [o, ...others] = this.selectedObjs()
        const runsEvents = o?.kind === 'control' && o.control.activeX === true
        const isPressed = o && !runsEvents && !['slicer', 'timeline'].includes(o.kind) && others.length === 0
        if (!isPressed) return items
        return [
          ...items,
          { sep: true },
          { label: 'Assign Macro...', icon: 'macros', run: () => void this.assignMacroDialog(o) },
        ]
      },
  )
}
