// A report that is laid out again is a movement of cells: whatever read the figure of an item or a total reads
// it at its new place. For what doesn't show at the moment there is a blank cell far below, from where it comes
// back when a filter is cleared.
import { foldCase, MAX_ROWS } from '../../core/index.ts'
import { contains } from '../../core/rects.ts'
import { inOrder, mapRefs } from '../../parser/index.ts'
import type { Node, Rect, RefNode } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import type { Movement, Place } from '../../workbook/movement.ts'
import { type Pivot, type PivotReading, shownRects } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { itemsByPlace } from './filter.ts'
import { KeptLines, type KeptPart, LinesNow, linesOf, type Part } from './lines-now.ts'
import { type Reader, Readings } from './readings.ts'
import {
  type Line,
  type Lines,
  type Meaning,
  type Path,
  pathOf,
  ReportLines,
  sumUpOne,
  withValue,
} from './report-lines.ts'

/**
 * From this row on blank cells stand for what doesn't show: nobody comes there, and there is room for more rows above.
 */
const FAR = 1_000_000
const ROOM = 40_000
/** Rows between two of them, while there is room: a formula that is filled from one reads no other. */
const APART = 40

const TOO_MANY = 'Too many formulas read what this PivotTable would no longer show. Delete some of them first.'

/**
 * The rows or columns at which a range begins and ends. One that reaches over all items of a field goes on doing so.
 */
type Ends = readonly [from: Line, to: Line]
const firstOf = ({ field = '' }: Lines): Line => JSON.stringify(['first', field])
const lastOf = ({ field = '' }: Lines): Line => JSON.stringify(['last', field])
const isOfAll = (end: Line): boolean => /^\["(first|last)"/.test(end)

/** Rows and columns from one to another, and which ones they were, where cells don't say it. */
interface Range {
  rows: Ends
  cols: Ends
  parts?: readonly [rows: readonly KeptPart[], cols: readonly KeptPart[]]
}
/** What a reference means: a single cell, rows and columns, or a place in a list that is sorted by totals. */
type Means = Meaning | Range | { rank: number; col: Line }

/**
 * A reference that means what stands in its row, in its column or in its cell, or who comes first, second and so on.
 */
export type PlaceMeant = 'row' | 'column' | 'cell' | 'rank'

const isSame = (a: Readonly<Rect>, b: Readonly<Rect>): boolean =>
  a.r1 === b.r1 && a.c1 === b.c1 && a.r2 === b.r2 && a.c2 === b.c2
const isSingle = ({ r1, c1, r2, c2 }: Readonly<Rect>): boolean => r1 === r2 && c1 === c2
const isRange = (means: Means): means is Range => 'rows' in means

/** Whether two ends say all that a range holds: one row or column, or all items. */
const isPlain = ([from, to]: Ends): boolean => from === to || isOfAll(from) || isOfAll(to)
const haveSameEnds = (a: Ends, b: Ends): boolean => (a[0] === b[0] && a[1] === b[1]) || (a[0] === b[1] && a[1] === b[0])
const at = ({ r, c }: Place): Rect => ({ r1: r, c1: c, r2: r, c2: c })

/** A reference as a text. A range may be a single cell, too. */
export const nameOf = ({ r1, c1, r2, c2 }: Readonly<Rect>, single: boolean): string =>
  `${r1},${c1},${r2},${c2},${single}`

const cellName = (uid: number | null | undefined, r: number, c: number): string => `${uid} ${r} ${c}`

/** The cells of a report, and those that stand for what it doesn't show. */
export function areasOf(record: Pivot): Rect[] {
  const shown = shownRects(record)
  const others = (record.reads ?? []).filter(read => !shown.some(area => contains(area, read)))
  return [...shown, ...others.map(({ r1, c1, r2, c2 }) => ({ r1, c1, r2, c2 }))]
}

/** A report as it stood before it was laid out again. */
export class ReportBefore {
  readonly lines: ReportLines
  /** Everything that others can refer to. */
  readonly areas: readonly Rect[]
  private readonly shown: readonly Rect[]
  /** What cells stand for that don't say it themselves, to a certain reader or to all. */
  private readonly kept = new Map<string, Means>()
  private readonly earlier: readonly Lines[]

  /** `record` is the one that laid it out. */
  constructor(sheet: Sheet, record: Pivot) {
    this.lines = new ReportLines(sheet, record)
    this.shown = shownRects(record)
    this.areas = areasOf(record)
    this.earlier = (record.lines ?? []).map(linesOf)
    for (const { means: text, by, records = [], ...rect } of record.reads ?? []) {
      const means = JSON.parse(text) as Means
      const name = nameOf(rect, !isRange(means))
      const readers = [...(by ?? []).map(({ s, r1, c1 }) => cellName(s, r1, c1)), ...records]
      for (const reader of readers) this.kept.set(`${name} ${reader}`, means)
      if (!by || !this.kept.has(name)) this.kept.set(name, means)
    }
  }

  get hasKept(): boolean {
    return this.kept.size > 0
  }
  takes(rect: Readonly<Rect>): boolean {
    return this.shown.some(area => contains(area, rect)) || this.isKept(rect)
  }
  /** Whether cells stand for something else than they show. */
  isKept(rect: Readonly<Rect>): boolean {
    return this.kept.has(nameOf(rect, true)) || this.isKeptList(rect)
  }
  /** Whether cells, which can be a single one at the moment, stand for others with them. */
  isKeptList(rect: Readonly<Rect>): boolean {
    return this.kept.has(nameOf(rect, false))
  }
  /** A name for some cells as somebody reads them: its own where others mean something else by the same cells. */
  nameFor(rect: Readonly<Rect>, single: boolean, reader: Reader | null): string {
    const name = nameOf(rect, single)
    if (reader === null) return name
    const own = `${name} ${typeof reader === 'string' ? reader : cellName(reader.sheet.uid, reader.r, reader.c)}`
    return this.kept.has(own) ? own : name
  }
  /** What some cells stand for to a reader; null for blank ones and those that the report shares with others. */
  meaningOf(rect: Readonly<Rect>, single = isSingle(rect), reader: Reader | null = null): Means | null {
    const kept = this.kept.get(this.nameFor(rect, single, reader))
    if (kept) return kept
    if (!this.shown.some(area => contains(area, rect))) return null
    return single ? this.lines.meaningAt(rect.r1, rect.c1) : rangeMeaning(this.lines, rect)
  }
  /**
   * The rows and columns of a range as they stood in this layout, if they showed, and in earlier ones that had more.
   */
  partsOf({ parts = [[], []] }: Range, { r1, c1, r2, c2 }: Readonly<Rect>): [rows: Part[], cols: Part[]] {
    const [rows, cols] = parts.map(own =>
      own.flatMap(([n, from, to]) => {
        const lines = this.earlier[n]
        return lines ? [{ lines, from, to: Math.min(to, lines.keys.length - 1) }] : []
      }),
    ) as [Part[], Part[]]
    if (this.shown.some(area => contains(area, { r1, c1, r2, c2 }))) {
      rows.push({ lines: this.lines.rows, from: r1, to: r2 })
      cols.push({ lines: this.lines.cols, from: c1, to: c2 })
    }
    return [rows, cols]
  }
}

function endsOf(lines: Lines, from: number, to: number): Ends | null {
  const { keys, first, last } = lines
  const [a, b] = [keys[from], keys[to]]
  if (a === undefined || b === undefined) return null
  const isWhole = from < to && from <= first && to >= last && last >= 0
  return [isWhole && from === first ? firstOf(lines) : a, isWhole && to === last ? lastOf(lines) : b]
}
/** The place of an end of a range; undefined when it doesn't show. */
function placeIn(lines: Lines, end: Line): number | undefined {
  if (lines.last >= 0 && end === firstOf(lines)) return lines.first
  return lines.last >= 0 && end === lastOf(lines) ? lines.last : lines.find(end)
}

function rangeMeaning({ rows, cols }: ReportLines, { r1, c1, r2, c2 }: Readonly<Rect>): Range | null {
  const [down, across] = [endsOf(rows, r1, r2), endsOf(cols, c1, c2)]
  if (!down || !across) return null
  return { rows: down, cols: across }
}

/** Where something is now, and what is remembered of it unless its cells say it by themselves. */
interface Found {
  readonly now: Rect
  readonly reading: PivotReading
  readonly isSaid: boolean
}

/** A movement that is told who it is whose references follow. */
export interface Following extends Movement {
  reader: Reader | null
}

/** Where the cells of a report are after it was laid out again. */
export class Relayout implements Following {
  readonly wb: Workbook
  readonly sheet: Sheet
  readonly to: Sheet
  onFollow: () => void = () => {}
  /** What the cells don't say by themselves from now on. */
  readonly reads = new Readings()
  readonly lines = new KeptLines()
  reader: Reader | null = null
  private readonly before: ReportBefore
  private readonly now: ReportLines
  private readonly rows: LinesNow
  private readonly cols: LinesNow
  /** Columns of earlier layouts with their value fields as they are now. */
  private readonly earlierCols = new Map<Lines, Lines>()
  private readonly pivot: Pivot
  private readonly known = new Map<string, Found>()
  private readonly places = new Map<string, ReadonlyMap<string, number>>()
  private readonly orders = new Map<Line, readonly (number | undefined)[] | null>()
  private readonly besides = new Map<string, number | null>()
  /** Far cells that are in use, and how many were given out in each column. */
  private taken: Set<string> | null = null
  private readonly blanks = new Map<number, number>()

  constructor(before: ReportBefore, sheet: Sheet, pivot: Pivot) {
    this.wb = sheet.wb
    this.sheet = sheet
    this.to = sheet
    this.before = before
    this.pivot = pivot
    this.now = new ReportLines(sheet, pivot)
    this.rows = new LinesNow(this.now.rows)
    this.cols = new LinesNow(this.now.cols)
  }

  /** Whether every row and column stands where it stood, so that nothing has to follow. */
  get isStill(): boolean {
    const isLike = (a: Lines, b: Lines): boolean =>
      a.keys.length === b.keys.length && a.keys.every((key, i) => key === b.keys[i])
    const { lines, hasKept } = this.before
    return !hasKept && isLike(lines.rows, this.now.rows) && isLike(lines.cols, this.now.cols)
  }

  takes(rect: Readonly<Rect>): boolean {
    return this.before.takes(rect)
  }
  cell(r: number, c: number): Place {
    const { r1, c1 } = this.whereIs(at({ r, c }))
    return { r: r1, c: c1 }
  }
  rect(rect: Readonly<Rect>, isList = false): Rect {
    return this.whereIs(rect, isSingle(rect) && !(isList && this.before.isKeptList(rect)))
  }
  /** Where an area is now that lies over cells of the report: over all items it stays so, also while only one shows. */
  area(rect: Readonly<Rect>): Rect {
    return this.whereIs(rect, false)
  }
  formula(tree: Node, host: Sheet, ranges?: readonly Readonly<Rect>[]): Node {
    return mapRefs(tree, ref => (ranges && !isFixed(ref) ? ref : this.reference(ref, host)))
  }
  name(tree: Node, home: Sheet | null): Node {
    return mapRefs(tree, ref => (isFixed(ref) ? this.reference(ref, home ?? this.sheet) : ref))
  }
  /** The same for the formula of a cell; `placeMeant` tells which of its references mean whatever stands at a place. */
  formulaIn(cell: Cell, placeMeant: (ref: RefNode) => PlaceMeant | null): Node {
    const { rows, cols } = this.before.lines
    this.reader = cell
    const now = mapRefs(cell.f!, written => {
      const ref = inOrder(written)
      const place = this.isHere(ref, cell.sheet) ? placeMeant(ref) : 'cell'
      if (place === 'cell') return written
      if (place === null) return this.reference(written, cell.sheet)
      const col = cols.keys[ref.c1]
      if (place === 'rank')
        return col === undefined ? written : this.moved(written, this.findRank(ref, ref.r1 - rows.first, col))
      const spanOf = (then: Lines, now: LinesNow, from: number, to: number): readonly [number, number] => {
        const ends = endsOf(then, from, to)
        return (ends && this.span(now, ends, [{ lines: then, from, to }])) ?? [from, to]
      }
      const [r1, r2] = place === 'row' ? [ref.r1, ref.r2] : spanOf(rows, this.rows, ref.r1, ref.r2)
      const [c1, c2] =
        place === 'column' ? [ref.c1, ref.c2] : spanOf(this.withValuesNow(cols), this.cols, ref.c1, ref.c2)
      return this.moved(written, { r1, c1, r2, c2 })
    })
    this.reader = null
    return now
  }

  private isHere({ deleted, kind, sheet }: RefNode, host: Sheet): boolean {
    return !deleted && sheetOf({ sheet }, host) === this.sheet && (kind === 'cell' || kind === 'range')
  }
  private reference(ref: RefNode, host: Sheet): RefNode {
    if (!this.isHere(ref, host)) return ref
    const { r1, c1, r2, c2 } = inOrder(ref)
    return this.moved(ref, this.whereIs({ r1, c1, r2, c2 }, ref.kind === 'cell'))
  }
  private moved(ref: RefNode, now: Rect): RefNode {
    const range = inOrder(ref)
    return isSame(range, now) ? ref : { ...range, ...now }
  }

  /** The place of a row that is known by how many stand above it. */
  private findRank(rect: Readonly<Rect>, rank: number, col: Line): Rect {
    const name = `${rect.r1},${rect.c1} rank`
    return this.foundAs(name, { rank, col }, rect)
  }
  /** Where some cells are now. */
  private whereIs(rect: Readonly<Rect>, single = isSingle(rect)): Rect {
    const { r1, c1, r2, c2 } = rect
    const means = this.before.meaningOf(rect, single, this.reader)
    if (!means) return { r1, c1, r2, c2 }
    const now = this.foundAs(this.before.nameFor(rect, single, this.reader), means, rect)
    if (!isSame(now, rect)) this.onFollow()
    return now
  }
  /** Where something is now that was read in some cells, which is looked for once. */
  private foundAs(name: string, means: Means, rect: Readonly<Rect>): Rect {
    let found = this.known.get(name)
    if (!found) this.known.set(name, (found = this.find(means, rect)))
    const { now, reading, isSaid } = found
    // Only ranges come to be the same while some of their items don't show.
    if (!isSaid || isRange(means)) this.reads.add(nameOf(now, !isRange(means)), reading, this.reader, isSaid)
    return now
  }
  private find(means: Means, rect: Readonly<Rect>): Found {
    const range = isRange(means) ? this.rangeNow(means, rect) : null
    const found = range ? range.found : this.placeOf(means as Exclude<Means, Range>)
    const now = found ?? this.blankFor(rect)
    const isGone = !found && !this.isFiltered(means)
    const reading = { ...now, means: JSON.stringify(range?.means ?? means), ...(isGone && { isGone }) }
    return { now, reading, isSaid: found !== null && (range?.isSaid ?? true) }
  }
  private placeOf(means: Exclude<Means, Range>): Rect | null {
    const { rows, cols } = this.now
    if ('rank' in means) {
      const c = cols.find(means.col)
      const r = rows.first + means.rank
      return c === undefined || r > rows.last ? null : at({ r, c })
    }
    const place = this.now.placeOf(
      'value' in means
        ? { ...means, value: this.valueNow(means.value) }
        : 'heading' in means
          ? { ...means, heading: this.valueNow(means.heading) }
          : means,
    )
    return place && at(place)
  }
  /** Where a range is now, what it means from now on, and whether its cells say that by themselves. */
  private rangeNow(before: Range, rect: Readonly<Rect>): { found: Rect | null; means: Range; isSaid: boolean } {
    const cols = before.cols.map(line => withValue(line, value => this.valueNow(value))) as [Line, Line]
    const [rowParts, allColParts] = this.before.partsOf(before, rect)
    const colParts = allColParts.map(part => ({ ...part, lines: this.withValuesNow(part.lines) }))
    const down = this.span(this.rows, before.rows, rowParts)
    const across = this.span(this.cols, cols, colParts)
    const found = down && across && { r1: down[0], c1: across[0], r2: down[1], c2: across[1] }
    const says = found && rangeMeaning(this.now, found)
    const rest = [
      isPlain(before.rows) ? [] : this.rows.toRemember(rowParts, found !== null),
      isPlain(cols) ? [] : this.cols.toRemember(colParts, found !== null),
    ] as const
    const isSaidBy = (ends: Ends, own: Ends, parts: readonly Part[]): boolean =>
      isPlain(own) ? haveSameEnds(ends, own) : parts.length === 0
    if (says && isSaidBy(says.rows, before.rows, rest[0]) && isSaidBy(says.cols, cols, rest[1])) {
      return { found, means: says, isSaid: true }
    }
    const parts = rest.map(own => own.map(part => this.lines.add(part))) as [KeptPart[], KeptPart[]]
    const hasParts = parts.some(own => own.length > 0)
    return { found, means: { rows: before.rows, cols, ...(hasParts && { parts }) }, isSaid: false }
  }

  /** A value field as it is now: one that is summed up in another way is the same. */
  private valueNow(value: string): string {
    const { vals } = this.now
    const { vals: before } = this.before.lines
    if (vals.includes(value)) return value
    return vals.find(other => !before.includes(other) && sumUpOne(other, value)) ?? value
  }
  /** The same columns with their value fields as they are now. */
  private withValuesNow(cols: Lines): Lines {
    if (this.before.lines.vals.every(value => this.valueNow(value) === value)) return cols
    let now = this.earlierCols.get(cols)
    if (!now) this.earlierCols.set(cols, (now = cols.map(line => withValue(line, value => this.valueNow(value)))))
    return now
  }
  /** The rows or columns of a range now; null when none of them shows, or others stand between them. */
  private span(now: LinesNow, ends: Ends, parts: readonly Part[]): readonly [number, number] | null {
    const { lines } = now
    const [from, to] = ends
    const [a, b] = [placeIn(lines, from), placeIn(lines, to)]
    if (from === to) return a === undefined ? null : [a, a]
    // Without an item on this side of an end the range would end before it begins.
    const first = a ?? this.nearest(lines, from, 1) ?? Infinity
    const last = b ?? this.nearest(lines, to, -1) ?? -1
    if (isPlain(ends) || parts.length === 0) return first <= last ? [first, last] : null
    const isKnown = (place: number | undefined, end: Line): boolean => place !== undefined || this.isInData(pathOf(end))
    const found = isKnown(a, from) && isKnown(b, to) ? now.placeOf(parts) : null
    if (!found || lines.ranked.length > 0) return found
    // New items may have come beside the last one that shows, before an end that doesn't.
    const isFree = (from: number, to: number): boolean => from <= to && !now.hasOthers(parts, from, to)
    return [isFree(first, found[0] - 1) ? first : found[0], isFree(found[1] + 1, last) ? last : found[1]]
  }
  /** The first item after one that doesn't show, or the last one before it; each is looked for once. */
  private nearest(now: Lines, line: Line, way: 1 | -1): number | null {
    const name = `${way} ${now === this.now.rows} ${line}`
    let place = this.besides.get(name)
    if (place === undefined) this.besides.set(name, (place = this.findNearest(now, line, way)))
    return place
  }
  private findNearest(now: Lines, line: Line, way: 1 | -1): number | null {
    const path = pathOf(line)
    if (!path) return null
    // A total that doesn't show has nothing after it.
    if (path.length === 0) return way < 0 ? now.last : null
    const isBeyond = (key: Line | undefined): boolean => {
      const order = key === undefined ? null : this.compare(key, line)
      return order !== null && order * way >= 0
    }
    for (let i = way > 0 ? now.first : now.last; i >= now.first && i <= now.last; i += way) {
      if (isBeyond(now.keys[i])) return i
    }
    return null
  }
  /** Negative when the items of a line come before those of another one; null when the data lacks one of them. */
  private compare(line: Line, other: Line): number | null {
    const [a, b] = [this.orderOf(line), this.orderOf(other)]
    if (!a || !b) return null
    for (let i = 0; i < Math.min(a.length, b.length); i++) {
      const [x, y] = [a[i], b[i]]
      if (x === undefined || y === undefined) return null
      if (x !== y) return x - y
    }
    return a.length - b.length
  }
  /** The place of each item of a line among those of its field. */
  private orderOf(line: Line): readonly (number | undefined)[] | null {
    let order = this.orders.get(line)
    if (order === undefined) {
      order = pathOf(line)?.map(([field, label]) => this.placesOf(field).get(foldCase(label))) ?? null
      this.orders.set(line, order)
    }
    return order
  }
  private placesOf(field: string): ReadonlyMap<string, number> {
    let places = this.places.get(field)
    if (!places) {
      const labels = itemsByPlace(this.wb, this.pivot, field)
      this.places.set(field, (places = new Map(labels.map((label, i) => [foldCase(label), i]))))
    }
    return places
  }

  /** Whether the data has some items; what isn't about items needs none. */
  private isInData(path: Path | null): boolean {
    return !path || path.every(([field, label]) => this.placesOf(field).has(foldCase(label)))
  }
  /** Whether only filters hide something, or no record has it at the moment. */
  private isFiltered(means: Means): boolean {
    if ('rank' in means) return true
    if (isRange(means)) {
      const { rows, cols } = this.now
      // With both ends in sight, others came between them.
      const hasField = (lines: Lines, ends: Ends): boolean =>
        ends.every(end => !isOfAll(end) || end === firstOf(lines) || end === lastOf(lines))
      const areShown = [...means.rows.map(end => placeIn(rows, end)), ...means.cols.map(end => placeIn(cols, end))]
      const isPossible = hasField(rows, means.rows) && hasField(cols, means.cols)
      return (
        isPossible &&
        [...means.rows, ...means.cols].every(end => this.isInData(pathOf(end))) &&
        areShown.includes(undefined)
      )
    }
    return this.now.hasFieldsOf(means) && this.isInData('item' in means ? means.item : 'of' in means ? means.of : [])
  }
  /** Blank cells in the place of some that don't show. Those that stand for them already go on doing so. */
  private blankFor(rect: Readonly<Rect>): Rect {
    const { r1, c1, c2 } = rect
    if (r1 >= FAR) return { r1, c1, r2: r1, c2 }
    this.taken ??= new Set(this.sheet.pivots.flatMap(({ reads = [] }) => reads.map(read => `${read.r1} ${read.c1}`)))
    for (let n = this.blanks.get(c1) ?? 0; FAR + n < MAX_ROWS; n++) {
      // When all of them are taken, those between follow, and then what is left below.
      const r = FAR + (n < ROOM ? ((n * APART) % ROOM) + Math.floor((n * APART) / ROOM) : n)
      if (this.taken.has(`${r} ${c1}`)) continue
      this.blanks.set(c1, n + 1)
      return { r1: r, c1, r2: r, c2 }
    }
    throw new Error(TOO_MANY)
  }
}

const isFixed = ({ ar1, ac1, ar2, ac2 }: RefNode): boolean => ar1 && ac1 && ar2 && ac2
