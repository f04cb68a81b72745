// Records that are written right beside a list are missing from all that reads the list. A
// notice says so and offers to take them in.
import { colToName } from '../../../engine/core/index.ts'
import { holdsCell, overlaps, sameRect } from '../../../engine/core/rects.ts'
import { refilter } from '../../../engine/edit/filter/refilter.ts'
import { takeInRecords } from '../../../engine/edit/taking-in.ts'
import { isSum, repeats, TOTALS } from '../../../engine/edit/totals.ts'
import { type LeftOut, leftOut, leftOutSince } from '../../../engine/edit/unread-records.ts'
import { isComparison, someNode } from '../../../engine/parser/index.ts'
import type { Node, Rect } from '../../../engine/types.ts'
import { rectsRead } from '../../../engine/workbook/indexing.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { followers } from '../../../engine/workbook/structure.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { widenForNumbers } from '../../sheet/fitting/columns.ts'
import { notices } from '../../widgets/index.ts'
import { changeFollowers, WORKBOOK } from '../../window/undo/index.ts'

/** Milliseconds: long enough to finish the entry and to go to the button. */
const SHOWN = 15_000
/** Milliseconds in which people go on and type the formulas of a new record themselves. */
const GOING_ON = 5000

/** Rows at the top of written cells that are looked at: headings may stand above the first record. */
const TOP_ROWS = 3

/** The column where a total in some row ends that reads what stands left of some columns, but not all of these; or null. */
function endOfTotal(total: Node, r: number, { c1, c2 }: Rect): number | null {
  let end: number | null = null
  // COUNT(B2:C2)=2 only asks whether there is something to calculate.
  const isAsked = (call: Node): boolean =>
    someNode(total, node => isComparison(node) && (node.a === call || node.b === call))
  const endsBefore = (ref: Node): boolean => {
    if (ref.t !== 'ref' || ref.deleted || ref.kind !== 'range' || ref.sheet !== undefined) return false
    // Who writes the whole list again knows what its totals leave out.
    const isMissed = ref.r1 === r && ref.r2 === r && ref.c1 < c1 && ref.c2 >= c1 - 1 && ref.c2 < c2
    if (isMissed) end = ref.c2
    return isMissed
  }
  // An average may be weighted or rounded.
  const isTotal = (node: Node): boolean => node.t === 'fn' && TOTALS.has(node.name) && !isAsked(node)
  someNode(total, node => isTotal(node) && node.t === 'fn' && node.args.some(arg => someNode(arg, endsBefore)))
  // Hours may need both times to be there, and take the break off by itself.
  const isRead = (ref: Node): boolean =>
    ref.t === 'ref' && !ref.deleted && ref.sheet === undefined && ref.r1 === r && ref.r2 === r && ref.c2 === c2
  return someNode(total, isRead) ? null : end
}

/** Says which totals right beside some cells end before the last column of these; null when none does. */
function leftOutColumns(sheet: Sheet, cells: Rect): string | null {
  const { r1, r2, c2 } = cells
  for (let r = r1; r <= Math.min(r2, r1 + TOP_ROWS - 1); r++) {
    const total = typeof sheet.getValue(r, c2) === 'number' ? sheet.getCell(r, c2 + 1)?.f : null
    const end = total ? endOfTotal(total, r, cells) : null
    if (end === null) continue
    const [from, to] = [colToName(end + 1), colToName(c2)]
    const columns = from === to ? `column ${to}` : `columns ${from} to ${to}`
    return `The totals in column ${colToName(c2 + 1)} don't include ${columns}.`
  }
  return null
}

/** Rows below a discount in which the total may stand: the tax comes between. */
const TO_TOTAL = 3

/**
 * Says that a number stands between two totals, of which the lower one adds up the upper one, and is in neither; or that
 * something is taken off between the parts of a total, which goes on without it.
 */
function leftOutBetween(sheet: Sheet, r: number, c: number): string | null {
  const value = sheet.getValue(r, c)
  if (typeof value !== 'number' || !sheet.getCell(r - 1, c)?.isFormula) return null
  const isTyped = !sheet.getCell(r, c)?.isFormula
  const leavesOut = (row: number): boolean => {
    const total = sheet.getCell(row, c)
    if (!total?.f || total.f.t === 'ref' || !isSum(total.f) || repeats(total, 1)) return false
    const rects = rectsRead(total)
    const reads = (other: number): boolean => rects.some(rect => rect.sheet === sheet && holdsCell(rect, other, c))
    return reads(r - 1) && !reads(r)
  }
  const last = value < 0 ? r + TO_TOTAL : isTyped ? r + 1 : r
  for (let row = r + 1; row <= last; row++) {
    if (leavesOut(row)) return `The totals in row ${row + 1} don't include row ${r + 1}.`
  }
  return null
}

/** What leaves a number out that no list would take in. */
const leftOutCell = (sheet: Sheet, cells: Rect): string | null =>
  leftOutColumns(sheet, cells) ?? leftOutBetween(sheet, cells.r1, cells.c1)

const READERS: { readonly [by in Exclude<LeftOut['by'], 'formulas' | 'group' | 'table'>]: (row: number) => string } = {
  totalsBelow: row => `The totals in row ${row}`,
  totals: () => 'The totals of this list',
  lookups: () => 'The formulas that read this list',
  others: () => 'The charts, sparklines and PivotTables of this list',
}

function textOf({ records, growth, by, end }: LeftOut): string {
  const { r1 } = records
  const r2 = end ?? records.r2
  const rows = r1 === r2 ? `row ${r1 + 1}` : `rows ${r1 + 1} to ${r2 + 1}`
  if (by === 'table') return `The table above doesn't include ${rows}.`
  if (by === 'group') return `The total of its group doesn't include ${rows}.`
  if (by === 'formulas' || !growth) return `The formulas of this list are missing in ${rows}.`
  return `${READERS[by](growth.now.r2 + 2)} don't include ${rows}.`
}

const INCLUDE = 'Include Rows'

/** Takes records in that were left out, unless that has changed since. */
function takeIn(app: App, sheet: Sheet, cells: Rect): void {
  const found = leftOut(sheet, cells)
  if (!found) return
  // It may have been protected since the notice came.
  if (sheet.protection) {
    app.protectedWarning()
    return
  }
  const { records } = found
  app.act(INCLUDE, WORKBOOK, () => {
    takeInRecords(found)
    refilter(sheet, records)
    widenForNumbers(app, sheet, records)
  })
}

/** What a window said last. Who goes on typing in that row or column knows it; further rows are added to it. */
interface Told {
  readonly text: string
  readonly uid: number
  readonly rows: Readonly<Rect>
  notice: HTMLElement | null
  /** Not said yet: the record is only begun, or its formulas may still be typed. */
  waits: boolean
  readonly isTrue: (sheet: Sheet, rows: Rect) => boolean
  /** Where the rows went when others came or went above them; undoing that brings them back. The latest are last. */
  places: readonly Readonly<Rect>[]
  /** How often it was said while these rows became more. */
  times: number
}
const MOST_PLACES = 10
/** Who has let it pass so often means it, such as the next chapter below the total of another one. */
const MOST_TIMES = 3
const toldLast = new WeakMap<Workbook, Told>()

followers.push(shift => {
  const last = toldLast.get(shift.wb)
  if (last?.uid !== shift.sheet.uid) return
  const moved = last.places.flatMap(place => shift.rect(place) ?? [])
  const news = moved.filter(place => !last.places.some(known => sameRect(known, place)))
  last.places = [...last.places, ...news].slice(-MOST_PLACES)
})

/**
 * Takes the notice back once it is no longer true: the formula was typed after all, or the entry was undone. Of the next
 * record there the same words are news.
 */
function takeBack(app: App): void {
  const { wb } = app
  const last = toldLast.get(wb)
  if (!last || wb.indexStale) return
  const sheet = wb.sheetByUid(last.uid)
  if (sheet && last.isTrue(sheet, last.rows)) return
  const now = sheet && last.places.find(place => last.isTrue(sheet, place))
  const isOpen = last.waits || last.notice?.isConnected === true
  if (now && !isOpen) return
  last.notice?.remove()
  toldLast.delete(wb)
  if (!now) return
  // Other rows have come or gone, and it is still true of these.
  tellLeftOut(app, sheet, now)
  const again = toldLast.get(wb)
  if (again) again.places = last.places
}
changeFollowers.push({ begin: () => {}, end: takeBack })

/** The records that a list leaves out among some cells, with those beside them of which the last notice spoke. */
function findLeftOut(sheet: Sheet, cells: Rect, last: Told | undefined): LeftOut | null {
  if (!last) return leftOut(sheet, cells) ?? leftOutSince(sheet, cells)
  const { r1, r2 } = last.rows
  const goesOn = cells.r1 > r1 && cells.r1 <= r2 + 1
  const below = goesOn ? leftOut(sheet, { ...cells, r1, r2: Math.max(r2, cells.r2) }) : null
  const found = below ?? leftOut(sheet, cells)
  // A row that was inserted above them has moved them down.
  const moved = found || cells.r1 !== r1 ? found : leftOut(sheet, { ...cells, r2: r2 + cells.r2 - cells.r1 + 1 })
  return moved ?? leftOutSince(sheet, cells)
}

/** Says something once nobody has typed for a while, unless it is no longer true then. */
function sayLater(app: App, told: Told, say: () => HTMLElement | null): void {
  setTimeout(() => {
    if (toldLast.get(app.wb) !== told) return
    if (app.editor.active) {
      sayLater(app, told, say)
      return
    }
    told.waits = false
    told.notice = say()
    told.times++
  }, GOING_ON)
}

/** Says which records among some cells that were just written a list leaves out, and offers to take them in. */
export function tellLeftOut(app: App, sheet: Sheet, cells: Rect): void {
  const { uid } = sheet
  const before = toldLast.get(app.wb)
  // Of another list the same words are news.
  const isSameList = before?.uid === uid && before.rows.c1 <= cells.c2 && before.rows.c2 >= cells.c1
  const last = isSameList ? before : undefined
  const found = findLeftOut(sheet, cells, last)
  const text = found ? textOf(found) : leftOutCell(sheet, cells)
  if (!text) return
  const rows = found?.records ?? cells
  if (text === last?.text && !last.waits) {
    // Below what was spoken of another record is begun.
    if (!sameRect(rows, last.rows)) toldLast.set(app.wb, { ...last, rows, places: [rows] })
    return
  }
  before?.notice?.remove()
  const say = (): HTMLElement | null => {
    if (!found) return notices.show(`${text} Click a total and press F2 to change what it adds up.`, 8000)
    // Formulas of a protected sheet stay as they are.
    if (sheet.protection) return notices.show(text, 8000)
    const label = found.by === 'formulas' ? 'Add them' : rows.r1 === found.end ? 'Include it' : 'Include them'
    const missed = { ...cells, r1: rows.r1, r2: found.end ?? rows.r2 }
    const run = (): void => app.withItsGroup(uid, INCLUDE, each => takeIn(app, each, missed))
    return notices.show(text, SHOWN, { label, run })
  }
  const isTrue = (now: Sheet, place: Rect): boolean => (found ? leftOut(now, place) : leftOutCell(now, place)) !== null
  const isBegun = found?.end === null
  // Of rows that become more it is said again once nobody types on.
  const times = last && found && overlaps(last.rows, rows) ? last.times : 0
  const told: Told = {
    text,
    uid,
    rows,
    notice: null,
    waits: times < MOST_TIMES && (isBegun || times > 0 || found?.by === 'formulas'),
    isTrue,
    places: [rows],
    times,
  }
  toldLast.set(app.wb, told)
  if (isBegun || times >= MOST_TIMES) return
  if (told.waits) {
    sayLater(app, told, say)
    return
  }
  told.notice = say()
  told.times++
}
