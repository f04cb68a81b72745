// Has screen readers say the active cell: to them the sheet is a picture.
import { addr, isErr } from '../../engine/core/index.ts'
import { formatValue } from '../../engine/format/index.ts'
import type { App } from '../app.ts'
import { el } from '../widgets/index.ts'
import { relativeText } from '../widgets/reference-field.ts'

/** Milliseconds that the selection rests first: cells that a held key passes are not read out. */
const REST = 100

/** What is said, in a root of its own: a search for texts of the window must not find cells in it. */
let region: HTMLElement | null = null
let waiting: ReturnType<typeof setTimeout> | undefined

function makeRegion(): HTMLElement {
  const host = el('div', { class: 'spoken' })
  const inside = el('div', { 'aria-live': 'polite' })
  host.attachShadow({ mode: 'closed' }).append(inside)
  document.body.append(host)
  return inside
}

/** What the active cell shows, whether it is worked out, and where it is or what is selected with it. */
function selectionInWords({ sheet, sel, range }: App): string {
  const { r, c } = sel.active
  const value = sheet.getValue(r, c)
  const text = isErr(value) ? value.code : value === null ? '' : formatValue(value, sheet.getStyle(r, c).numFmt).text
  const isOne = range.r1 === range.r2 && range.c1 === range.c2
  const place = isOne ? addr(r, c) : `${relativeText(range)} selected`
  return [text.trim(), sheet.getCell(r, c)?.isFormula ? 'formula' : '', place].filter(Boolean).join(', ')
}

/** Says the selection once it rests, while the keyboard is on the cells. */
export function saySelection(app: App): void {
  region ??= makeRegion()
  const { canvas } = app.grid
  clearTimeout(waiting)
  waiting = setTimeout(() => {
    if (!region || document.activeElement !== canvas || app.keyTarget() !== 'cells') return
    const words = selectionInWords(app)
    if (region.textContent !== words) region.textContent = words
  }, REST)
}
