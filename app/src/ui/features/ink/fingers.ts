// Fingers on a touch screen: they draw while a tool is on, and scroll the sheet else. A tap is
// a click, as the browser has it.
import type { App } from '../../app.ts'
import { COL_TURN, ROW_TURN } from '../../sheet/grid/scroll.ts'

/** The turn of a wheel that moves the sheet as far as a finger went. */
function turnFor({ grid, sheet }: App, event: PointerEvent, dx: number, dy: number): WheelEvent {
  const { clientX, clientY } = event
  const deltaX = (-dx * COL_TURN) / (sheet.defaultColW * grid.z)
  const deltaY = (-dy * ROW_TURN) / (sheet.defaultRowH * grid.z)
  return new WheelEvent('wheel', { deltaX, deltaY, clientX, clientY, bubbles: true, cancelable: true })
}

/** Has fingers on the cells draw or scroll; once per window. */
export function followFingers(app: App): void {
  const { canvas } = app.grid
  canvas.style.touchAction = 'none'
  /** Where the finger was last; null when none scrolls. */
  let last: { x: number; y: number } | null = null
  let draws = false
  const asMouse = (type: string, { clientX, clientY, shiftKey, ctrlKey, altKey }: PointerEvent): void => {
    const place = { clientX, clientY, shiftKey, ctrlKey, altKey }
    canvas.dispatchEvent(new MouseEvent(type, { ...place, bubbles: true, cancelable: true, view: window }))
  }
  const isFinger = ({ pointerType, isPrimary }: PointerEvent): boolean => pointerType === 'touch' && isPrimary

  canvas.addEventListener('pointerdown', event => {
    if (!isFinger(event)) return
    draws = app.drawTool !== null || app.objMode !== null
    last = draws ? null : { x: event.clientX, y: event.clientY }
    if (!draws) return
    // Else the browser makes a click of a short line, too.
    event.preventDefault()
    asMouse('mousedown', event)
  })
  canvas.addEventListener('pointermove', event => {
    if (!isFinger(event)) return
    if (draws) asMouse('mousemove', event)
    if (!last) return
    canvas.dispatchEvent(turnFor(app, event, event.clientX - last.x, event.clientY - last.y))
    last = { x: event.clientX, y: event.clientY }
  })
  const end = (event: PointerEvent): void => {
    if (!isFinger(event)) return
    if (draws) asMouse('mouseup', event)
    draws = false
    last = null
  }
  canvas.addEventListener('pointerup', end)
  canvas.addEventListener('pointercancel', end)
}
