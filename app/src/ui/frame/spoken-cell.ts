// Has screen readers say the active cell and what was done to the workbook: to them the sheet is a picture.
import { addr, isErr, KEY } from '../../engine/core/index.ts'
import { showsButton } from '../../engine/edit/filter/rows.ts'
import { uncoloredText } from '../../engine/format/index.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { el } from '../widgets/index.ts'
import { relativeText } from '../widgets/reference-field.ts'
import { changeFollowers } from '../window/undo/index.ts'

/** Milliseconds that the selection rests first: cells that a held key passes are not read out. */
const REST = 100

/** What is said, in a root of its own: a search for texts of the window must not find cells in it. */
let region: HTMLElement | null = null
let waiting: ReturnType<typeof setTimeout> | undefined

/** What was said last, and of which sheet. */
const last: { sheet: number | null; words: string } = { sheet: null, words: '' }
/** Name of the change that is still to be said. */
let news = ''

/** The entry that was stored last, as it was typed, until something is said. */
let entry: { uid: number; r: number; c: number; typed: string } | null = null

const HOW = { made: '', undone: 'Undo ', redone: 'Redo ' }
changeFollowers.push({
  end: (app, step, how) => {
    if (!region || !step || step.label === 'Show View') return
    const { active, home, text } = app.editor
    // What is typed is known; what became of it may be news.
    if (how !== 'made' || step.label !== 'Typing') news = HOW[how] + step.label
    else if (active) entry = { ...home, typed: text.trim() }
    saySelection(app)
  },
})

/** The text that a cell shows, as it can be said. */
function shownText(sheet: Sheet, r: number, c: number): string {
  const value = sheet.getValue(r, c)
  if (value === null) return ''
  return isErr(value) ? value.code : uncoloredText(value, sheet.getStyle(r, c).numFmt).trim()
}

/** What a cell shows in the place of what was typed there, such as the result of a formula, or a day for 3/4. */
function entryInWords({ wb, sheet: current, sel }: App): string {
  if (!entry) return ''
  const { uid, r, c, typed } = entry
  entry = null
  const sheet = wb.sheetByUid(uid)
  if (!sheet || (sheet === current && sel.active.r === r && sel.active.c === c)) return ''
  const shown = shownText(sheet, r, c)
  return shown === '' || shown === typed || sheet.getValue(r, c) === Number(typed) ? '' : `${addr(r, c)} is ${shown}`
}

/** A change by its name, and what a command that can be on or off has come to. */
function changeInWords(app: App): string {
  const command = [...app.ribbon.cmds.values()].find(({ label, on }) => on && label === news)
  return command ? `${news} ${command.on!() ? 'on' : 'off'}` : news
}

function makeRegion(app: App): HTMLElement {
  const host = el('div', { class: 'spoken' })
  const inside = el('div', { 'aria-live': 'polite' })
  host.attachShadow({ mode: 'closed' }).append(inside)
  document.body.append(host)
  // Who comes back from a dialog, a menu or another window hears where that is.
  app.grid.canvas.addEventListener('focus', () => {
    last.words = ''
    saySelection(app)
  })
  return inside
}

/** The button of a filter on the active cell, and whether it hides records. */
function filterInWords(app: App): string {
  const { r, c } = app.sel.active
  const target = app.filterTargets(app.sheet).find(each => showsButton(each, r, c))
  return target ? (target.criteria[c] ? 'filtered' : 'filter button') : ''
}

/** What belongs to the active cell: its link and note, what it offers, and what is to be typed there. */
function besideInWords(app: App): (string | undefined)[] {
  const { r, c } = app.sel.active
  const note = app.sheet.comments.get(KEY(r, c))
  const rule = app.validationFor(r, c)
  const { inputTitle, inputMessage } = rule?.showInput === false ? {} : (rule ?? {})
  const hasList = rule?.type === 'list' && rule.inCellDropdown !== false
  const hasLink = app.sheet.links.has(KEY(r, c))
  return [
    hasLink ? 'link' : '',
    filterInWords(app),
    note && `note: ${note.text}`,
    hasList ? 'drop-down list' : '',
    inputTitle,
    inputMessage,
  ]
}

/** At most this many characters of a cell are read aloud. */
const MOST_SPOKEN = 10_000

/** What the active cell shows, whether it is worked out, and where it is or what is selected with it. */
function selectionInWords(app: App): string {
  const { sheet, sel, range } = app
  const { r, c } = sel.active
  const text = shownText(sheet, r, c)
  const isOne = range.r1 === range.r2 && range.c1 === range.c2
  const place = isOne ? addr(r, c) : `${relativeText(range)} selected`
  const formula = sheet.getCell(r, c)?.isFormula ? 'formula' : ''
  return [text.slice(0, MOST_SPOKEN).trim(), formula, place, ...besideInWords(app)].filter(Boolean).join(', ')
}

/** The keyboard is on the cells, or in a dialog beside them that leads from cell to cell. */
const isOnCells = ({ grid, editor }: App): boolean =>
  !editor.active &&
  (document.activeElement === grid.canvas || document.activeElement?.closest('.dialogMask.modeless') != null)

/** What is to be said now: what was done, the name of another sheet, and the selection unless it was said before. */
function wordsToSay(app: App): string {
  const change = [news && changeInWords(app), entryInWords(app)].filter(Boolean).join(', ')
  news = ''
  // Drawings say themselves that they are selected.
  const words = app.hasSelectedDrawing() ? '' : selectionInWords(app)
  const { uid, name } = app.sheet
  const isOther = last.sheet !== null && last.sheet !== uid
  if (!isOther && !change && last.words === words) return ''
  Object.assign(last, { sheet: uid, words })
  return [change, isOther && name, words].filter(Boolean).join(', ')
}

/** Says the selection once it rests, after what was done and the name of another sheet. */
export function saySelection(app: App): void {
  region ??= makeRegion(app)
  clearTimeout(waiting)
  waiting = setTimeout(() => {
    const words = region && isOnCells(app) ? wordsToSay(app) : ''
    if (words) region!.textContent = words
  }, REST)
}
