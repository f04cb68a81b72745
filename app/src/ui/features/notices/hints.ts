// What a person is told when an entry may have been meant in another way than it was read. Each notice comes once in a
// window: who has read it knows. Only who was right to doubt is asked again.
import { isErr } from '../../../engine/core/index.ts'
import type { TableEditPlan } from '../../../engine/edit/tables/typing.ts'
import { formatValue, showsDays } from '../../../engine/format/index.ts'
import { unsortedLookup } from '../../../engine/review/hints/lookups.ts'
import { commasRead, misreadAs, overQueryData, secondsAbove, wholeShare } from '../../../engine/review/hints/misread.ts'
import { mistakenPart, movedList, unknownCondition, unknownWord } from '../../../engine/review/hints/mistakes.ts'
import { earlyYear, partOfDay } from '../../../engine/review/hints/times.ts'
import {
  howToCompute,
  howToType,
  howToTypeDay,
  pointedAmount,
  smallWithComma,
  type TypingHint,
} from '../../../engine/review/hints/typed.ts'
import {
  numberAsTextIn,
  uncountedAmount,
  uncountedIn,
  uncountedNumber,
} from '../../../engine/review/hints/uncounted.ts'
import { dataR1, dataR2 } from '../../../engine/tables/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { CellAt } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { keepTrue, toastOfCells } from '../../widgets/index.ts'
import { changeFollowers } from '../../window/undo/index.ts'

/** Milliseconds that the notices stay. */
const READING_TIME = 10_000
const DECIDING_TIME = 15_000

/** The notices that each window has shown. */
const told = new WeakMap<App, Set<string>>()

function isFirst(app: App, notice: string): boolean {
  const known = told.get(app) ?? new Set()
  told.set(app, known)
  return !known.has(notice) && !!known.add(notice)
}

/** An entry that can be kept as typed, and how it was read. */
interface Offered extends CellAt {
  value: number
  meant: string | number
}

/** A notice that speaks of an entry. */
interface Shown extends CellAt {
  readonly input: string
  readonly notice: HTMLElement | null
  /** What it offers to keep, if it does: further entries of that column join the first. */
  readonly offered?: Offered[]
}
/** The latest of each kind in each window. */
const shown = new WeakMap<App, Map<string, Shown>>()
const shownIn = (app: App): ReadonlyMap<string, Shown> => shown.get(app) ?? new Map()

const inputAt = ({ wb }: App, { uid, r, c }: CellAt): string => wb.sheetByUid(uid)?.getCell(r, c)?.input ?? ''

function noteShown(app: App, kind: string, { uid, r, c }: CellAt, more: Pick<Shown, 'notice' | 'offered'>): void {
  const all = shown.get(app) ?? new Map<string, Shown>()
  shown.set(app, all.set(kind, { uid, r, c, input: inputAt(app, { uid, r, c }), ...more }))
}

/**
 * Takes notices away once another entry stands there: it was kept as typed, undone or replaced. Who was offered that
 * means the next one as it is typed, too, and is asked again.
 */
function endNotices(app: App): void {
  for (const [kind, one] of shownIn(app)) {
    if (inputAt(app, one) === one.input) continue
    one.notice?.remove()
    shown.get(app)?.delete(kind)
    if (one.offered) forgetHint(app, kind)
  }
}
changeFollowers.push({ end: endNotices })

/** Whether a date is meant in a cell: below another one, or a heading that says so. */
function isForDates(sheet: Sheet, { r, c }: CellAt): boolean {
  const above = r === 0 ? null : sheet.getValue(r - 1, c)
  if (typeof above === 'string') return /\b(birth)?(date|day)\b/i.test(above)
  return above !== null && showsDays(sheet.getStyle(r - 1, c).numFmt)
}

/** Gives entries of a column back what was typed, as far as they still are as they were read. */
function keepOn(app: App, sheet: Sheet, entries: readonly Offered[]): void {
  const left = entries.filter(({ r, c, value }) => sheet.getValue(r, c) === value)
  const rects = left.map(({ r, c }) => ({ r1: r, c1: c, r2: r, c2: c }))
  if (left.length === 0) return
  app.act('Typing', { type: 'cells', sheet, rects }, () => {
    for (const { r, c, meant } of left) {
      sheet.wb.setStyle(sheet, r, c, { numFmt: null })
      sheet.wb.setValue(sheet, r, c, meant)
    }
  })
}

/** Offers to make a text of a result that has become a date, or of a code that has become a number; whether it did. */
function offerText(app: App, sheet: Sheet, home: CellAt, typed: string, value: number): boolean {
  const { uid, r, c } = home
  const format = sheet.getStyle(r, c).numFmt
  const misread = misreadAs(typed, value, format)
  // A format for postcodes shows their zeros.
  if (!misread || formatValue(value, format).text === typed) return false
  const { kind, what, meant } = misread
  const entry = { ...home, value, meant }
  const last = shownIn(app).get(kind)
  // Who types on before reading the notice means the next ones in the same way.
  if (last?.notice?.isConnected && last.uid === uid && last.c === c) last.offered?.push(entry)
  if ((kind === 'date' && isForDates(sheet, home)) || !isFirst(app, kind)) return false
  const offered = [entry]
  const keep = (): void => {
    app.withItsGroup(uid, 'Typing', each => keepOn(app, each, offered))
    app.grid.canvas.focus()
  }
  const notice = toastOfCells(sheet, `"${typed}" was taken as ${what}.`, DECIDING_TIME, {
    label: `Keep ${typed}`,
    run: keep,
  })
  noteShown(app, kind, home, { notice, offered })
  return true
}

/** Whether the notice about an entry still stands there: what the next formula makes of it says the same again. */
const isBeingSaid = (app: App, { of }: TypingHint): boolean =>
  [...shownIn(app).values()].some(({ input, notice }) => input === of && notice?.isConnected === true)

/**
 * Says how to write what was read in another way than it may have been meant; each kind once in a window. Gives back
 * whether it was said now. With the cell that it speaks of, it goes once that has another entry; what depends on other
 * cells, too, is looked for again by `find`.
 */
export function tellHow(app: App, hint: TypingHint | null, home?: CellAt, find?: () => TypingHint | null): boolean {
  if (!hint || isBeingSaid(app, hint) || !isFirst(app, hint.kind)) return false
  const sheet = home && app.wb.sheetByUid(home.uid)
  const notice = toastOfCells(sheet ?? app.sheet, hint.text, READING_TIME)
  if (home) noteShown(app, hint.kind, home, { notice })
  if (find) keepTrue(notice, () => find()?.text ?? null)
  return true
}

/** Has a kind of notice come again, because what it spoke of is mended. */
export const forgetHint = (app: App, kind: string): void => void told.get(app)?.delete(kind)

/** Tells that a number was typed into a cell for texts, though a formula adds it up. */
export function tellKeptText(app: App, home: CellAt, typed: string): void {
  const sheet = app.wb.sheetByUid(home.uid)
  const find = (): TypingHint | null => sheet && uncountedNumber(typed.trim(), sheet, home)
  tellHow(app, find(), home, find)
}

/** What may surprise in a formula, the worst first. */
const OF_FORMULAS = [unknownCondition, uncountedIn, numberAsTextIn, unsortedLookup, partOfDay, mistakenPart, earlyYear]

/**
 * Tells how the text that was typed into a cell was read, where that may surprise, or that it won't stay: one thing at
 * a time. Gives back whether it said something.
 */
export function tellReading(app: App, home: CellAt, typed: string): boolean {
  const sheet = app.wb.sheetByUid(home.uid)
  const cell = sheet?.getCell(home.r, home.c)
  if (!sheet) return false
  if (tellHow(app, overQueryData(sheet, home), home)) return true
  if (!cell) return false
  const tell = (hint: TypingHint | null): boolean => tellHow(app, hint, home)
  const value = sheet.getValue(home.r, home.c)
  const text = typed.trim()
  if (value === typed) return tell(howToType(text) ?? uncountedAmount(text, sheet, home))
  if (isErr(value) && value.code === '#NAME?') return tell(howToCompute(text) ?? unknownWord(cell))
  if (cell.isFormula) return OF_FORMULAS.some(hintFor => tellHow(app, hintFor(cell), home, () => hintFor(cell)))
  if (typeof value !== 'number') return false
  const misread = wholeShare(text, value, sheet, home) ?? secondsAbove(text, sheet, home)
  return tell(smallWithComma(text) ?? pointedAmount(text) ?? misread) || offerText(app, sheet, home, text, value)
}

/**
 * Notes what the record beside an entry calculates. A formula that is typed over one of a table's column takes the
 * place of all others there: who means a new price from July on would change what was billed before. What comes back
 * says so when it has happened, and whether it did. Who types into the first record means all that show.
 */
export function watchColumn(app: App, sheet: Sheet, { t, i = 0, prev }: TableEditPlan, home: CellAt): () => boolean {
  const { r, c } = home
  const first = dataR1(t)
  const isFiltered = sheet.filteredRows.hasAny(first, dataR2(t))
  const beside = (): string | null | undefined => sheet.getCell(r > first ? r - 1 : r + 1, c)?.input
  const before = prev !== undefined && (r > first || isFiltered) ? beside() : null
  return () => {
    if (!before || beside() === before) return false
    const { name } = t.columns[i]!
    const others = isFiltered ? 'those that the filter hides' : 'those above'
    const text = `All rows of "${name}" have the new formula now, also ${others}. To change only some rows, undo this, select them, type the formula and press Ctrl+Enter.`
    return tellHow(app, { kind: `column ${t.name} ${name}`, text }, home)
  }
}

/** Columns that are looked at. */
const MOST_COLUMNS = 20

/** Tells what formulas in an area miss that were filled down through it: those of one column at a time. */
export function tellFilled(app: App, sheet: Sheet, { r2, c1, c2 }: Rect): void {
  for (let c = c1; c <= Math.min(c2, c1 + MOST_COLUMNS - 1); c++) {
    const cell = sheet.getCell(r2, c)
    if (cell?.isFormula && tellHow(app, movedList(cell), { uid: sheet.uid, r: r2, c }, () => movedList(cell))) return
  }
}

/** Rows of a list that are looked at. */
const MOST_ROWS = 100

/** Three answers or more to a question, or two with a blank between them: beside them 1,2 is no decimal. */
const ANSWERS = /^\s*\d+(?:(?:,\s*\d+){2,}|,\s+\d+)\s*$/

/**
 * Tells how the fields of a list that arrived at a cell were read; `read` has them as they would be typed. Where numbers
 * have decimal commas, dates have the day first.
 */
export function tellListReading(
  app: App,
  at: CellAt,
  rows: readonly (readonly string[])[],
  read = rows,
  haveCommas = false,
): void {
  const first = rows.slice(0, MOST_ROWS)
  for (const [i, row] of first.entries()) {
    for (const [j, field] of row.entries()) {
      const text = read[i]![j]!.trim()
      const hint =
        commasRead(field, text) ?? howToType(text) ?? pointedAmount(text) ?? (haveCommas ? howToTypeDay(text) : null)
      const isAnswer = hint?.kind === 'amount ,' && first.some(other => ANSWERS.test(other[j] ?? ''))
      if (!isAnswer) tellHow(app, hint, { uid: at.uid, r: at.r + i, c: at.c + j })
    }
  }
}
