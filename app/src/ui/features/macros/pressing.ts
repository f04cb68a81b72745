// A click on a drawing runs its macro or follows its link; in a group those of the member that was clicked come first.
// With Ctrl or Shift, with the right button and in design mode the drawing is selected instead.
import type { Chart, DrawingObject } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { wrap } from '../../compose.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { openLink } from '../../sheet/hover/links.ts'
import { partsAt } from '../drawing/hit.ts'

const isObject = (o: Chart | DrawingObject): o is DrawingObject => 'kind' in o

const isPressable = (o: Chart | DrawingObject): boolean =>
  isObject(o) ? o.kind !== 'control' && (!!o.macro || (typeof o.link === 'string' && o.link !== '')) : !!o.macro

/** The drawing whose macro or link a click means now; null where a click only selects. */
function pressableAt(
  app: App,
  o: Chart | DrawingObject | null | undefined,
  point: Point,
): Chart | DrawingObject | null {
  if (!o || app.designMode || app.objMode !== null || [app.selChart, ...app.selObjs].includes(o.id)) return null
  const parts = isObject(o) ? partsAt(app.grid, o, point) : [o]
  return parts.find(isPressable) ?? null
}

function press(app: App, o: Chart | DrawingObject): void {
  if (isObject(o) && o.link) openLink(app, o.link).catch(failure => app.dialogs.alertFailure(failure))
  else void app.runObjectMacro(o)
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
        const o = hit?.handle === -1 ? pressableAt(this, hit.o, point) : null
        if (!o) return previous.call(this, point, event)
        this.selectObjs([])
        setTimeout(() => press(this, o), 0)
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
        if (pressableAt(this, this.hoveredDrawing, point)) this.grid.canvas.style.cursor = 'pointer'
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
