// Has screen readers say the active cell: to them the sheet is a picture.
import { addr, isErr, KEY } from '../../engine/core/index.ts'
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

/** What belongs to the active cell: its note, what it offers, and what is to be typed there. */
function besideInWords(app: App): (string | undefined)[] {
  const { r, c } = app.sel.active
  const note = app.sheet.comments.get(KEY(r, c))
  const rule = app.validationFor(r, c)
  const { inputTitle, inputMessage } = rule?.showInput === false ? {} : (rule ?? {})
  const hasList = rule?.type === 'list' && rule.inCellDropdown !== false
  return [note && `note: ${note.text}`, hasList ? 'drop-down list' : '', inputTitle, inputMessage]
}

/** What the active cell shows, whether it is worked out, and where it is or what is selected with it. */
function selectionInWords(app: App): string {
  const { sheet, sel, range } = app
  const { r, c } = sel.active
  const value = sheet.getValue(r, c)
  const text = isErr(value) ? value.code : value === null ? '' : formatValue(value, sheet.getStyle(r, c).numFmt).text
  const isOne = range.r1 === range.r2 && range.c1 === range.c2
  const place = isOne ? addr(r, c) : `${relativeText(range)} selected`
  const formula = sheet.getCell(r, c)?.isFormula ? 'formula' : ''
  return [text.trim(), formula, place, ...besideInWords(app)].filter(Boolean).join(', ')
}

/** What was said last, and of which sheet. */
const last: { sheet: number | null; words: string } = { sheet: null, words: '' }

/** The keyboard is on the cells, or in a dialog beside them that leads from cell to cell. */
const isOnCells = ({ grid }: App): boolean =>
  document.activeElement === grid.canvas || document.activeElement?.closest('.dialogMask.modeless') != null

/** Says the selection once it rests, and the name of another sheet before it. */
export function saySelection(app: App): void {
  region ??= makeRegion()
  clearTimeout(waiting)
  waiting = setTimeout(() => {
    if (!region || !isOnCells(app) || app.keyTarget() !== 'cells') return
    const words = selectionInWords(app)
    const { uid, name } = app.sheet
    const isOther = last.sheet !== null && last.sheet !== uid
    if (!isOther && last.words === words) return
    Object.assign(last, { sheet: uid, words })
    region.textContent = isOther ? `${name}, ${words}` : words
  }, REST)
}
