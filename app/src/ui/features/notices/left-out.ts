// Records that are written right beside a list are missing from all that reads the list. A
// notice says so and offers to take them in.
import { nameOfRows } from '../../../engine/core/index.ts'
import { contains, holdsCell, overlaps, sameRect } from '../../../engine/core/rects.ts'
import { refilter } from '../../../engine/edit/filter/refilter.ts'
import { takeInRecords } from '../../../engine/edit/lists/taking-in.ts'
import { lackingFormulas } from '../../../engine/edit/readers/missing-formulas.ts'
import { type LeftOut, leftOut, leftOutSince } from '../../../engine/edit/readers/unread-records.ts'
import { unsummedIn } from '../../../engine/review/hints/unsummed.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Growth } from '../../../engine/workbook/growing.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { cellFollowers, followers } from '../../../engine/workbook/structure.ts'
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

const totalsOf = ({ now }: Growth): string => `The totals in row ${now.r2 + 2}`

const READERS: { readonly [by in Exclude<LeftOut['by'], 'formulas' | 'group' | 'table'>]: (list: Growth) => string } = {
  totalsBelow: totalsOf,
  totals: () => 'The totals of this list',
  lookups: () => 'The formulas that read this list',
  others: () => 'The charts and PivotTables of this list',
}

function textOf({ records, growth, by, end }: LeftOut): string {
  const rows = nameOfRows(records.r1, end ?? records.r2)
  if (by === 'table') return `The table above doesn't include ${rows}.`
  if (by === 'group') return `The total of its group doesn't include ${rows}.`
  if (by === 'formulas' || !growth) return `The formulas of this list are missing in ${rows}.`
  return `${READERS[by](growth)} don't include ${rows}.`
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

/** What was found of some rows, and what became of it. */
interface Told {
  readonly text: string
  readonly uid: number
  rows: Readonly<Rect>
  /**
   * Nothing is said of a record that is only begun. Of others it waits until the user pauses, where the formulas that
   * are missing may be typed next. Those that inserted rows have parted from their list are told with what is written
   * into these.
   */
  state: 'begun' | 'waits' | 'said' | 'parted'
  notice: HTMLElement | null
  /** Others were inserted right above these rows. */
  isBelowNew?: boolean
  /** Something was changed since the waiting began. */
  goesOn?: boolean
  /** Whether the rows held numbers then: a name alone may be let pass, and the amount that comes later is news. */
  readonly hasNumbers: boolean
  readonly isTrue: (sheet: Sheet, rows: Rect) => boolean
  /** Where the rows went when others came or went above them; undoing that brings them back. The latest are last. */
  places: readonly Readonly<Rect>[]
  /** How often it was said while these rows became more. */
  times: number
}
const MOST_PLACES = 10
/** Who has let it pass so often means it, such as the next chapter below the total of another one. */
const MOST_TIMES = 3
/** All that waits or stands there, and behind it what came last: who goes on typing in that row or column knows it. */
const toldIn = new WeakMap<Workbook, readonly Told[]>()
const toldOf = (wb: Workbook): readonly Told[] => toldIn.get(wb) ?? []

/** Notes where the rows went of which something is said on a sheet. */
function follow(sheet: Sheet, now: (rect: Rect) => Rect | null): void {
  for (const told of toldOf(sheet.wb)) {
    if (told.uid !== sheet.uid) continue
    const moved = told.places.flatMap(place => now(place) ?? [])
    const others = told.places.filter(place => !moved.some(latest => sameRect(latest, place)))
    const last = told.places.at(-1)!
    const [from, above] = [now(last), now({ ...last, r1: last.r1 - 1 })]
    if (from && above && above.r1 < from.r1 - 1) told.isBelowNew = true
    told.places = [...others, ...moved].slice(-MOST_PLACES)
  }
}
followers.push(shift => follow(shift.sheet, rect => shift.rect(rect)))
// Who enters a record and sorts the list at once hears of it where it stands then.
cellFollowers.push(follow)

/** Where something is true now that was said of some rows: where they went last, unless that was undone. */
function placeNow(sheet: Sheet, { places, isTrue }: Told): Readonly<Rect> | undefined {
  const all = places.filter(place => isTrue(sheet, place))
  if (all.length < 2) return all[0]
  // Where they no longer are, some of them may still be, behind records that are read.
  return all.findLast(place => leftOut(sheet, place)?.records.r1 === place.r1) ?? all.at(-1)
}

const isOpen = ({ state, notice }: Told): boolean => state === 'waits' || notice?.isConnected === true

/** Whether a notice names a row in which the totals no longer stand: others have come or gone above them. */
function isOutdated(sheet: Sheet, { notice, text, rows }: Told): boolean {
  const found = notice?.isConnected ? leftOut(sheet, rows) : null
  return found?.by === 'totalsBelow' && !!found.growth && !text.startsWith(`${totalsOf(found.growth)} `)
}

function forget(wb: Workbook, told: Told): void {
  told.notice?.remove()
  toldIn.set(
    wb,
    toldOf(wb).filter(other => other !== told),
  )
}

/**
 * Takes notices back that are no longer true: the formula was typed after all, or the entry was undone. Of the next
 * record there the same words are news.
 */
function takeBack(app: App): void {
  const { wb } = app
  if (wb.indexStale) return
  for (const told of toldOf(wb)) {
    const sheet = wb.sheetByUid(told.uid)
    const now = sheet && placeNow(sheet, told)
    const last = told.places.at(-1)!
    const isBelowNew = told.isBelowNew && sheet?.insertedRows.has(last.r1 - 1)
    if (isBelowNew && (!now || told.state === 'parted')) {
      told.notice?.remove()
      told.state = 'parted'
      told.rows = last
    } else if (now && sameRect(now, told.rows) && !isOutdated(sheet, told)) told.goesOn = true
    else if (!now || isOpen(told) || told.state !== 'said') {
      forget(wb, told)
      // Other rows have come or gone, and it is still true of these.
      if (now) tellLeftOut(app, sheet, now, told.places)
    }
  }
}
changeFollowers.push({ end: takeBack })

/** Records that a list leaves out among some cells. Who takes them in gets what they lack of its formulas, too. */
function leftOutNow(sheet: Sheet, cells: Rect): LeftOut | null {
  const found = leftOut(sheet, cells)
  return found && found.by !== 'formulas' ? found : (leftOutSince(sheet, cells) ?? found)
}

/** Some cells with the records right below them that inserted rows have parted from their list. */
function withParted(sheet: Sheet, cells: Rect): Rect {
  const isBelow = ({ uid, state, rows }: Told): boolean =>
    uid === sheet.uid && state === 'parted' && rows.r1 === cells.r2 + 1
  const parted = toldOf(sheet.wb).find(isBelow)
  return { ...cells, r2: (parted && sheet.filled().span(parted.rows)?.r2) ?? cells.r2 }
}

/** The records that a list leaves out among some cells, with those beside them of which the last notice spoke. */
function findLeftOut(sheet: Sheet, cells: Rect, last: Told | undefined): LeftOut | null {
  if (!last) return leftOutNow(sheet, cells)
  const { r1, r2 } = last.rows
  const goesOn = cells.r1 >= r1 && cells.r1 <= r2 + 1
  const now = withParted(sheet, cells)
  const whole = goesOn ? { ...now, r1, r2: Math.max(r2, now.r2) } : now
  const found = (whole.r1 < whole.r2 ? leftOut(sheet, whole) : null) ?? leftOutNow(sheet, cells)
  if (found) return found
  // A row that was inserted above them has moved them down.
  const moved = last.places.some(place => place.r1 === cells.r2 + 1) ? placeNow(sheet, last) : undefined
  return moved ? leftOut(sheet, { ...cells, r2: moved.r2 }) : null
}

/**
 * Whether the cursor is on a blank cell of some records: what is missing there may be typed next, unless the record
 * above has nothing there, either, as in a column of remarks.
 */
function isOnBlankOf({ sheet, sel }: App, { uid, rows }: Told): boolean {
  const { r, c } = sel.active
  const isBlank = (row: number): boolean => sheet.getValue(row, c) === null
  return sheet.uid === uid && holdsCell(rows, r, c) && isBlank(r) && (r === 0 || !isBlank(r - 1))
}

/** Whether another sheet shows than the one of which something is said, or those that are grouped with it. */
const isElsewhere = (app: App, { uid }: Told): boolean =>
  app.sheet.uid !== uid && !app.groupSheets()?.some(sheet => sheet.uid === uid)

/** Whether some rows hold nothing but a text: it may as well be the name of a total, which is typed next. */
function isOnlyName(sheet: Sheet, rows: Rect): boolean {
  const values = sheet.iterValues(rows)
  return rows.c1 < rows.c2 && values.length === 1 && typeof values[0]![2] === 'string'
}

const holdsNumbers = (sheet: Sheet, rows: Rect): boolean =>
  sheet.iterValues(rows).some(([, , value]) => typeof value === 'number')

function sayNow(told: Told, say: () => HTMLElement | null): void {
  told.state = 'said'
  told.notice = say()
  told.times++
}

/** Says something once the user has not typed for a while, unless it is no longer true then. */
function sayLater(app: App, told: Told, say: () => HTMLElement | null): void {
  setTimeout(() => {
    if (told.state !== 'waits' || !toldOf(app.wb).includes(told)) return
    // Also who has just ended an entry goes on with the next one, or looks something up for it on another sheet.
    if (app.editor.active || told.goesOn || isOnBlankOf(app, told) || isElsewhere(app, told)) {
      told.goesOn = false
      sayLater(app, told, say)
      return
    }
    sayNow(told, say)
  }, GOING_ON)
}

/**
 * Records that charts and PivotTables leave out, with those right below them: of these it may only have been said that
 * their formulas are missing.
 */
function withThoseBelow(found: LeftOut): LeftOut {
  const { sheet, records, by } = found
  const isBelow = ({ uid, rows }: Told): boolean =>
    uid === sheet.uid && rows.r2 > records.r2 && overlaps(rows, { ...records, r2: records.r2 + 1 })
  const below = by === 'others' ? toldOf(sheet.wb).find(isBelow) : undefined
  const now = below ? leftOut(sheet, { ...records, r2: below.rows.r2 }) : null
  return now?.by === by ? now : found
}

/** Shows which records a list leaves out, with a button that takes them in. */
function show(app: App, found: LeftOut, cells: Rect): HTMLElement | null {
  const { sheet, records, by, end } = found
  // Formulas of a protected sheet stay as they are.
  if (sheet.protection) return toastOfCells(sheet, textOf(found), 8000)
  const label = by === 'formulas' ? 'Add them' : records.r1 === end ? 'Include it' : 'Include them'
  // A chart is to show all that the records have by then.
  const missed = { ...(by === 'others' ? records : cells), r1: records.r1, r2: end ?? records.r2 }
  const run = (): void => {
    app.withItsGroup(sheet.uid, INCLUDE, each => takeIn(app, each, missed))
    const now = app.wb.sheetByUid(sheet.uid)
    // Totals may leave out what is a record only now that it calculates as the others do, with those typed before it.
    const next = by === 'formulas' ? { ...cells, r1: Math.min(cells.r1, missed.r1) } : cells
    const mayLackMore = by === 'formulas' || cells.r1 < cells.r2
    if (now && mayLackMore && (leftOut(now, next) || unsummedIn(now, next))) tellLeftOut(app, now, next)
  }
  return toastOfCells(sheet, textOf(found), SHOWN, { label, run })
}

/**
 * Says which records among some cells that were just written a list leaves out, and offers to take them in. `places` are
 * those where the records stood before.
 */
export function tellLeftOut(app: App, sheet: Sheet, cells: Rect, places: Told['places'] = []): void {
  const { uid } = sheet
  const { wb } = app
  // Of another list the same words are news.
  const last = toldOf(wb).findLast(told => told.uid === uid && told.rows.c1 <= cells.c2 && told.rows.c2 >= cells.c1)
  const found = findLeftOut(sheet, cells, last)
  const text = found ? textOf(found) : unsummedIn(sheet, cells)
  if (!text) return
  const rows = found?.records ?? cells
  const hasNumbers = holdsNumbers(sheet, rows)
  const isFirstAmount = hasNumbers && last?.hasNumbers === false && !last.notice?.isConnected
  if (text === last?.text && last.state === 'said' && !isFirstAmount) {
    // Below what was spoken of another record is begun.
    if (sameRect(rows, last.rows)) return
    last.rows = rows
    last.places = [rows]
    return
  }
  const say = (): HTMLElement | null =>
    found
      ? show(app, withThoseBelow(found), cells)
      : toastOfCells(sheet, `${text} Click a total and press F2 to change what it adds up.`, 8000)
  const isTrue = (now: Sheet, place: Rect): boolean => {
    if (!found) return unsummedIn(now, place) !== null
    // Totals or a PivotTable may leave them out as well, with their formulas and without.
    return leftOut(now, place) !== null && (found.by !== 'formulas' || lackingFormulas(now, place) !== null)
  }
  // Of rows that become more it is said again once the user stops typing.
  const times = last && found && overlaps(last.rows, rows) ? last.times : 0
  const mayGoOn = times > 0 || found?.by === 'formulas' || isOnlyName(sheet, rows)
  const state = found?.end === null ? 'begun' : times < MOST_TIMES && mayGoOn ? 'waits' : 'said'
  const told: Told = {
    text,
    uid,
    rows,
    state,
    notice: null,
    hasNumbers,
    isTrue,
    places: [...places.filter(place => !sameRect(place, rows)), rows],
    times,
  }
  const isIncluded = (other: Told): boolean => {
    // Of a record that is only begun nothing is said instead.
    if (other.uid !== uid || (state === 'begun' && isOpen(other))) return false
    const place = other.state === 'parted' ? other.rows : placeNow(sheet, other)
    return place !== undefined && contains(rows, place)
  }
  for (const other of toldOf(wb)) {
    if ((!isOpen(other) && other.state !== 'parted') || isIncluded(other)) forget(wb, other)
  }
  toldIn.set(wb, [...toldOf(wb), told])
  if (state === 'waits') sayLater(app, told, say)
  else if (state === 'said' && times < MOST_TIMES) sayNow(told, say)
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
