// Records that are written right beside a list are missing from all that reads the list. A
// notice says so and offers to take them in.
import { nameOfRows } from '../../../engine/core/index.ts'
import { contains, overlaps, sameRect } from '../../../engine/core/rects.ts'
import { refilter } from '../../../engine/edit/filter/refilter.ts'
import { takeInRecords } from '../../../engine/edit/lists/taking-in.ts'
import { type LeftOut, leftOut, leftOutSince } from '../../../engine/edit/readers/unread-records.ts'
import { unsummedIn } from '../../../engine/review/hints/unsummed.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { followers } from '../../../engine/workbook/structure.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { widenForNumbers } from '../../sheet/fitting/columns.ts'
import { toastOfCells } from '../../widgets/index.ts'
import { changeFollowers, WORKBOOK } from '../../window/undo/index.ts'
import { noteNearest } from './nearest.ts'

/** Milliseconds: long enough to finish the entry and to go to the button. */
const SHOWN = 15_000
/** Milliseconds in which people go on and type the formulas of a new record themselves. */
const GOING_ON = 5000

const READERS: { readonly [by in Exclude<LeftOut['by'], 'formulas' | 'group' | 'table'>]: (row: number) => string } = {
  totalsBelow: row => `The totals in row ${row}`,
  totals: () => 'The totals of this list',
  lookups: () => 'The formulas that read this list',
  others: () => 'The charts and PivotTables of this list',
}

function textOf({ records, growth, by, end }: LeftOut): string {
  const rows = nameOfRows(records.r1, end ?? records.r2)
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
  const { records, growth } = found
  const tellNearest = growth && noteNearest(sheet, growth.before)
  app.act(INCLUDE, WORKBOOK, () => {
    takeInRecords(found)
    refilter(sheet, records)
    widenForNumbers(app, sheet, records)
  })
  tellNearest?.()
  // Who looks at the pivot table that lacked them sees its old total until it is refreshed.
  app.tellOldPivots()
}

/** What a window said last. Who goes on typing in that row or column knows it; further rows are added to it. */
interface Told {
  readonly text: string
  readonly uid: number
  rows: Readonly<Rect>
  notice: HTMLElement | null
  /** Not said yet: the record is only begun, or its formulas may still be typed. */
  waits: boolean
  /** Something is missing, and there was no time yet to read of it. */
  isUnheard: boolean
  /** Something was changed since the waiting began. */
  goesOn?: boolean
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
/** What was not read yet when other records were written: it is said after what is said of those. */
const unheard = new WeakMap<Workbook, Set<Told>>()

followers.push(shift => {
  for (const told of [toldLast.get(shift.wb), ...(unheard.get(shift.wb) ?? [])]) {
    if (told?.uid !== shift.sheet.uid) continue
    const moved = told.places.flatMap(place => shift.rect(place) ?? [])
    const news = moved.filter(place => !told.places.some(known => sameRect(known, place)))
    told.places = [...told.places, ...news].slice(-MOST_PLACES)
  }
})

/** Where something is true now that was said of some rows: where they went last, unless that was undone. */
function placeNow(sheet: Sheet, { places, isTrue }: Told): Readonly<Rect> | undefined {
  const all = places.filter(place => isTrue(sheet, place))
  if (all.length < 2) return all[0]
  // Where they no longer are, some of them may still be, behind records that are read.
  return all.findLast(place => leftOut(sheet, place)?.records.r1 === place.r1) ?? all.at(-1)
}

/** Whether something is still to be said, or stands there. */
const isOpen = ({ waits, notice }: Told): boolean => waits || notice?.isConnected === true

/**
 * Takes the notice back once it is no longer true: the formula was typed after all, or the entry was undone. Of the
 * next record there the same words are news.
 */
function takeBack(app: App): void {
  const { wb } = app
  const last = toldLast.get(wb)
  if (!last || wb.indexStale) return
  const sheet = wb.sheetByUid(last.uid)
  const now = sheet && placeNow(sheet, last)
  if (now && sameRect(now, last.rows)) {
    last.goesOn = true
    return
  }
  if (now && !isOpen(last)) return
  last.notice?.remove()
  toldLast.delete(wb)
  if (!now) return
  // Other rows have come or gone, and it is still true of these.
  tellLeftOut(app, sheet, now)
  const again = toldLast.get(wb)
  if (again) again.places = last.places
}
changeFollowers.push({ begin: () => {}, end: takeBack })

/** Records that a list leaves out among some cells. Who takes them in gets what they lack of its formulas, too. */
function leftOutNow(sheet: Sheet, cells: Rect): LeftOut | null {
  const found = leftOut(sheet, cells)
  return found && found.by !== 'formulas' ? found : (leftOutSince(sheet, cells) ?? found)
}

/** The records that a list leaves out among some cells, with those beside them of which the last notice spoke. */
function findLeftOut(sheet: Sheet, cells: Rect, last: Told | undefined): LeftOut | null {
  if (!last) return leftOutNow(sheet, cells)
  const { r1, r2 } = last.rows
  const goesOn = cells.r1 > r1 && cells.r1 <= r2 + 1
  const below = goesOn ? leftOut(sheet, { ...cells, r1, r2: Math.max(r2, cells.r2) }) : null
  const found = below ?? leftOutNow(sheet, cells)
  if (found) return found
  // A row that was inserted above them has moved them down.
  const moved = last.places.find(place => place.r1 === cells.r2 + 1)
  return moved ? leftOut(sheet, { ...cells, r2: moved.r2 }) : null
}

/** Whether the cursor is on a blank cell of some rows: what is missing there may be typed next. */
function isOnBlankOf({ sheet, sel }: App, { uid, rows }: Told): boolean {
  const { r, c } = sel.active
  return sheet.uid === uid && r >= rows.r1 && r <= rows.r2 && sheet.getValue(r, c) === null
}

/** Whether another sheet shows than the one of which something is said, or those that are grouped with it. */
const isElsewhere = (app: App, { uid }: Told): boolean =>
  app.sheet.uid !== uid && !app.groupSheets()?.some(sheet => sheet.uid === uid)

/** Whether some rows hold nothing but a text: it may as well be the name of a total, which is typed next. */
function isOnlyName(sheet: Sheet, rows: Rect): boolean {
  const values = sheet.iterValues(rows)
  return rows.c1 < rows.c2 && values.length === 1 && typeof values[0]![2] === 'string'
}

/** Says what others came before, once what was said of those is gone and its sheet is open. */
function sayAfterOthers(app: App, told: Told): void {
  const all = unheard.get(app.wb) ?? new Set()
  unheard.set(app.wb, all.add(told))
  setTimeout(() => {
    const last = toldLast.get(app.wb)
    const sheet = app.wb.sheetByUid(told.uid)
    const place = sheet && placeNow(sheet, told)
    // Of a record that is only begun nothing is said: it may never be one.
    const isBegun = last?.waits && !last.isUnheard
    const isOthersTurn = last && !isBegun && !isElsewhere(app, last) && isOpen(last)
    if (place && (isOthersTurn || isElsewhere(app, told))) {
      sayAfterOthers(app, told)
      return
    }
    all.delete(told)
    if (place) tellLeftOut(app, sheet, place)
  }, GOING_ON)
}

/** Says something. Who goes on at once hasn't read it. */
function sayNow(told: Told, say: () => HTMLElement | null): void {
  told.notice = say()
  told.times++
  setTimeout(() => {
    told.isUnheard = false
  }, GOING_ON)
}

/** Says something once the user has not typed for a while, unless it is no longer true then. */
function sayLater(app: App, told: Told, say: () => HTMLElement | null): void {
  setTimeout(() => {
    if (toldLast.get(app.wb) !== told) return
    // Also who has just ended an entry goes on with the next one. On another sheet it isn't clear which rows are meant.
    if (app.editor.active || told.goesOn || isOnBlankOf(app, told) || isElsewhere(app, told)) {
      told.goesOn = false
      sayLater(app, told, say)
      return
    }
    told.waits = false
    sayNow(told, say)
  }, GOING_ON)
}

/**
 * Says which records among some cells that were just written a list leaves out, and offers to take them in. `written`
 * are all cells that were written with them: who has taken some records in hears of the next ones there.
 */
export function tellLeftOut(app: App, sheet: Sheet, cells: Rect, written = cells): void {
  const { uid } = sheet
  const before = toldLast.get(app.wb)
  // Of another list the same words are news.
  const isSameList = before?.uid === uid && before.rows.c1 <= cells.c2 && before.rows.c2 >= cells.c1
  const last = isSameList ? before : undefined
  const found = findLeftOut(sheet, cells, last) ?? (written === cells ? null : leftOut(sheet, written))
  const text = found ? textOf(found) : unsummedIn(sheet, cells)
  if (!text) return
  const rows = found?.records ?? cells
  if (text === last?.text && !last.waits) {
    // Below what was spoken of another record is begun.
    if (sameRect(rows, last.rows)) return
    last.rows = rows
    last.places = [rows]
    return
  }
  const placeBefore = before?.uid === uid ? placeNow(sheet, before) : undefined
  const isIncluded = placeBefore !== undefined && contains(rows, placeBefore)
  if (before?.isUnheard && isOpen(before) && !isIncluded) sayAfterOthers(app, before)
  before?.notice?.remove()
  const say = (): HTMLElement | null => {
    if (!found) return toastOfCells(sheet, `${text} Click a total and press F2 to change what it adds up.`, 8000)
    // Formulas of a protected sheet stay as they are.
    if (sheet.protection) return toastOfCells(sheet, text, 8000)
    const label = found.by === 'formulas' ? 'Add them' : rows.r1 === found.end ? 'Include it' : 'Include them'
    // A chart is to show all that the records have by then.
    const missed = { ...(found.by === 'others' ? rows : cells), r1: rows.r1, r2: found.end ?? rows.r2 }
    const run = (): void => {
      app.withItsGroup(uid, INCLUDE, each => takeIn(app, each, missed))
      const now = app.wb.sheetByUid(uid)
      // Totals may leave out what is a record only now that it calculates as the others do.
      const mayLackMore = found.by === 'formulas' || written.r1 < written.r2
      if (now && mayLackMore && (leftOut(now, written) || unsummedIn(now, written))) tellLeftOut(app, now, written)
    }
    return toastOfCells(sheet, text, SHOWN, { label, run })
  }
  const isTrue = (now: Sheet, place: Rect): boolean => {
    if (!found) return unsummedIn(now, place) !== null
    const still = leftOut(now, place)
    // Once they have their formulas, totals may still leave them out.
    return still !== null && (found.by !== 'formulas' || still.by === 'formulas')
  }
  const isBegun = found?.end === null
  // Of rows that become more it is said again once the user stops typing.
  const times = last && found && overlaps(last.rows, rows) ? last.times : 0
  const waits = times < MOST_TIMES && (isBegun || times > 0 || found?.by === 'formulas' || isOnlyName(sheet, rows))
  const told: Told = {
    text,
    uid,
    rows,
    notice: null,
    waits,
    isUnheard: !isBegun,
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
  sayNow(told, say)
}

/** Whether the readers of a list leave out something to be counted in one of its records. */
function isMissed(sheet: Sheet, record: Rect): boolean {
  const found = leftOutNow(sheet, record)
  return found !== null && found.by !== 'formulas' && found.end !== null
}

/** Whether a record has a blank cell. It is asked without results: those of a long list may still be on their way. */
function lacksEntry(sheet: Sheet, { r1, c1, c2 }: Rect): boolean {
  for (let c = c1; c <= c2; c++) if (!sheet.getCell(r1, c)?.input) return true
  return false
}

/**
 * Notes what is left out at the ends of some records. Call what this returns once they have changed places: where one
 * without an amount stood, which no total lacked, another may stand now.
 */
export function noteEnds(app: App, sheet: Sheet, records: Rect): () => void {
  const ends = [records.r2, records.r1].map(r => ({ ...records, r1: r, r2: r }))
  const complete = ends.filter(end => lacksEntry(sheet, end) && !isMissed(sheet, end))
  return () => {
    const missed = complete.find(end => isMissed(sheet, end))
    if (missed) tellLeftOut(app, sheet, missed)
  }
}
