// A report that is laid out again is a movement of cells: whatever read the figure of an item or a total reads
// it at its new place. For what doesn't show at the moment there is a blank cell far below, from where it comes
// back when a filter is cleared.
import { numbersFrom } from '../../core/numbers.ts'
import { sameRect } from '../../core/rects.ts'
import { inOrder, mapRefs } from '../../parser/index.ts'
import type { Node, Rect, RefNode } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import type { Movement, Place } from '../../workbook/movement.ts'
import type { Pivot, PivotReading } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { BlankCells } from './blank-cells.ts'
import { ItemOrder } from './item-order.ts'
import { KeptLines, type KeptPart, LinesNow, type Part } from './lines-now.ts'
import { type Reader, Readings } from './readings.ts'
import {
  type Ends,
  endsOf,
  haveSameEnds,
  isOfAll,
  isOfLines,
  isPlain,
  isRange,
  isSingle,
  type Means,
  nameOf,
  placeIn,
  type Range,
  type ReportBefore,
  rangeMeaning,
} from './report-before.ts'
import { type Line, type Lines, nameLine, pathOf, ReportLines, sumUpOne, valueIn, withValue } from './report-lines.ts'
import { type Use, usesIn } from './uses.ts'

/**
 * A reference that means what stands in its row, in its column or in its cell, or who comes first, second and so on.
 */
export type PlaceMeant = 'row' | 'column' | 'cell' | 'rank'

const areLike = (a: Lines, b: Lines): boolean =>
  a.keys.length === b.keys.length && a.keys.every((key, i) => key === b.keys[i])
const at = ({ r, c }: Place): Rect => ({ r1: r, c1: c, r2: r, c2: c })

/** Where something is now, and what is remembered of it unless its cells say it by themselves. */
interface Found {
  readonly now: Rect
  readonly reading: PivotReading
  readonly isSaid: boolean
}

type Single = Exclude<Means, Range>
/** Where it is now, if it shows, what it means from now on, and whether its cells say that by themselves. */
interface Now<M extends Means> {
  readonly found: Rect | null
  readonly means: M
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
  private readonly order: ItemOrder
  private readonly blanks: BlankCells
  /** What a formula makes of the cells that are looked for. */
  private use: Use | undefined
  private readonly known = new Map<string, Found>()

  constructor(before: ReportBefore, sheet: Sheet, pivot: Pivot) {
    this.wb = sheet.wb
    this.sheet = sheet
    this.to = sheet
    this.before = before
    this.order = new ItemOrder(sheet.wb, pivot)
    this.blanks = new BlankCells(sheet)
    this.now = new ReportLines(sheet, pivot)
    this.rows = new LinesNow(this.now.rows)
    this.cols = new LinesNow(this.now.cols)
  }

  /** Whether every row and column stands where it stood, so that nothing has to follow. */
  get isStill(): boolean {
    const { lines, hasKept } = this.before
    return !hasKept && areLike(lines.rows, this.now.rows) && this.hasSameColumns
  }
  get hasSameColumns(): boolean {
    return areLike(this.before.lines.cols, this.now.cols)
  }

  /** What a column showed, and what one shows now: the same text as long as that is the same. */
  columnBefore(c: number): Line | undefined {
    return this.withValuesNow(this.before.lines.cols).keys[c]
  }
  columnNow(c: number): Line | undefined {
    return this.now.cols.keys[c]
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
  /**
   * The same for the formula of a cell; `placeMeant` tells which of its references mean whatever stands at a place. Those
   * to its row go along where the cell comes to stand some rows further down.
   */
  formulaIn(cell: Cell, placeMeant: (ref: RefNode) => PlaceMeant | null, by = 0): Node {
    const { rows, cols } = this.before.lines
    const uses = usesIn(cell.f!, range => this.areNames(range, cell))
    this.reader = cell
    const now = mapRefs(cell.f!, written => {
      const ref = inOrder(written)
      const place = this.isHere(ref, cell.sheet) ? placeMeant(ref) : 'cell'
      if (place === 'cell') return written
      this.use = uses.get(written)
      if (place === null) return this.reference(written, cell.sheet)
      const col = cols.keys[ref.c1]
      if (place === 'rank')
        return col === undefined ? written : this.moved(written, this.findRank(ref, ref.r1 - rows.first, col))
      const spanOf = (then: Lines, now: LinesNow, from: number, to: number): readonly [number, number] | null => {
        const ends = endsOf(then, from, to)
        return ends ? this.span(now, ends, [{ lines: then, from, to }]) : [from, to]
      }
      // What is left from each row on ends with the last item.
      const isOpen = !ref.ar1 && ref.ar2 && this.now.rows.last >= ref.r1 + by
      const here = [ref.r1 + by, isOpen ? this.now.rows.last : ref.r2 + by]
      const down = place === 'row' ? here : spanOf(rows, this.rows, ref.r1, ref.r2)
      const columns =
        place === 'column' ? ([ref.c1, ref.c2] as const) : spanOf(this.withValuesNow(cols), this.cols, ref.c1, ref.c2)
      const across = this.withoutOthers(columns, rangeMeaning(this.before.lines, ref)?.vals)
      if (!down || !across) return this.reference(written, cell.sheet)
      return this.moved(written, { r1: down[0]!, c1: across[0]!, r2: down[1]!, c2: across[1]! })
    })
    this.reader = null
    this.use = undefined
    return now
  }

  /** Whether a range that a cell reads begins with names of items, and not with figures; null outside the report. */
  private areNames(range: RefNode, cell: Cell): boolean | null {
    const means = this.isHere(range, cell.sheet) ? this.before.meaningOf(inOrder(range), false, cell) : null
    if (!means || !isRange(means)) return null
    const [first] = means.cols
    return !isOfAll(first) && valueIn(first) === undefined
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
    return sameRect(range, now) ? ref : { ...range, ...now }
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
    const name = this.before.nameFor(rect, single, this.reader)
    const now = this.foundAs(this.use ? `${name} ${this.use}` : name, means, rect)
    if (!sameRect(now, rect)) this.onFollow()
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
  private find(before: Means, rect: Readonly<Rect>): Found {
    const { found, means, isSaid } = isRange(before) ? this.rangeNow(before, rect) : this.singleNow(before)
    const now = found ?? this.blanks.insteadOf(rect)
    const isGone = !found && !this.isFiltered(means)
    const reading = { ...now, means: JSON.stringify(means), ...(isGone && { isGone }) }
    return { now, reading, isSaid: found !== null && isSaid }
  }
  private singleNow(before: Single): Now<Single> {
    const means =
      'value' in before
        ? { ...before, value: this.valueNow(before.value) }
        : 'heading' in before
          ? { ...before, heading: this.valueNow(before.heading) }
          : before
    return { found: this.placeOf(means), means, isSaid: true }
  }
  private placeOf(means: Single): Rect | null {
    const { rows, cols } = this.now
    if ('rank' in means) {
      const c = cols.find(means.col)
      const r = rows.first + means.rank
      return c === undefined || r > rows.last ? null : at({ r, c })
    }
    const place = this.now.placeOf(means)
    return place && at(place)
  }
  private rangeNow(before: Range, rect: Readonly<Rect>): Now<Range> {
    const cols = before.cols.map(line => withValue(line, value => this.valueNow(value))) as [Line, Line]
    const [rowParts, allColParts] = this.before.partsOf(before, rect)
    const colParts = allColParts.map(part => ({ ...part, lines: this.withValuesNow(part.lines) }))
    const down = this.span(this.rows, before.rows, rowParts)
    const vals = before.vals?.map(value => this.valueNow(value))
    const across = this.withoutOthers(this.span(this.cols, cols, colParts), vals)
    const isOther = this.meansOther(this.now.rows, down, rowParts) || this.meansOther(this.now.cols, across, colParts)
    const found = down && across && !isOther ? { r1: down[0], c1: across[0], r2: down[1], c2: across[1] } : null
    const says = found && rangeMeaning(this.now, found)
    const rest = [
      isPlain(before.rows) && found ? [] : this.rows.toRemember(rowParts, found !== null),
      isPlain(cols) && found ? [] : this.cols.toRemember(colParts, found !== null),
    ] as const
    const isSaidBy = (ends: Ends, own: Ends, parts: readonly Part[]): boolean =>
      isPlain(own) ? haveSameEnds(ends, own) : parts.length === 0
    const saysValues = !vals || vals.every(value => says?.vals?.includes(value))
    if (says && saysValues && isSaidBy(says.rows, before.rows, rest[0]) && isSaidBy(says.cols, cols, rest[1])) {
      return { found, means: says, isSaid: true }
    }
    const parts = rest.map(own => own.map(part => this.lines.add(part))) as [KeptPart[], KeptPart[]]
    const hasParts = parts.some(own => own.length > 0)
    return {
      found,
      means: { rows: before.rows, cols, ...(vals && { vals }), ...(hasParts && { parts }) },
      isSaid: false,
    }
  }

  /** Whether a formula would make something else of some rows or columns, because items stand in one another there now. */
  private meansOther(now: Lines, span: readonly [number, number] | null, parts: readonly Part[]): boolean {
    if (!span || !this.use) return false
    const hasTotals = now.holdTotals(...span)
    const hadTotals = parts.some(({ lines, from, to }) => lines.holdTotals(from, to))
    if (this.use === 'added') return hasTotals && !hadTotals
    if (parts.length === 0) return false
    const deeper = now.depthOf(...span) - Math.max(...parts.map(({ lines, from, to }) => lines.depthOf(from, to)))
    if (this.use === 'compared') return deeper > 0
    return !hasTotals && deeper >= (hadTotals && this.use === 'highest' ? 0 : 1)
  }
  /**
   * The columns of a range without those of other value fields at its ends, for a formula that calculates with their
   * numbers; null when these stand between them.
   */
  private withoutOthers(
    span: readonly [number, number] | null,
    vals: readonly string[] | undefined,
  ): readonly [number, number] | null {
    if (!span || !vals || !this.use) return span
    const { values } = this.now.cols
    const isOther = (c: number): boolean => {
      const value = values[c]
      return value !== undefined && !vals.includes(value)
    }
    let [from, to] = span
    while (from <= to && isOther(from)) from++
    while (from <= to && isOther(to)) to--
    return from > to || numbersFrom(from, to).some(isOther) ? null : [from, to]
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
    // It shows, but only by its inner items.
    const name = b === undefined ? nameLine(to) : null
    if (name !== null && lines.find(name) !== undefined) return null
    // Without an item on this side of an end the range would end before it begins.
    const first = a ?? this.order.nearest(lines, from, 1) ?? Infinity
    const last = b ?? this.order.nearest(lines, to, -1) ?? -1
    if (isPlain(ends) || parts.length === 0) return first <= last ? [first, last] : null
    const isKnown = (place: number | undefined, end: Line): boolean =>
      place !== undefined || this.order.isInData(pathOf(end))
    const found = isKnown(a, from) && isKnown(b, to) ? now.placeOf(parts) : null
    if (!found || lines.ranked.length > 0) return found
    // New items may have come beside the last one that shows, before an end that doesn't.
    const isFree = (from: number, to: number): boolean => from <= to && !now.hasOthers(parts, from, to)
    return [isFree(first, found[0] - 1) ? first : found[0], isFree(found[1] + 1, last) ? last : found[1]]
  }
  /** Whether only filters hide something, or no record has it at the moment. */
  private isFiltered(means: Means): boolean {
    if ('rank' in means) return true
    if (isRange(means)) {
      const { rows, cols } = this.now
      // With both ends in sight, others came between them.
      const hasFields = (lines: Lines, ends: Ends): boolean =>
        ends.every(end => (isOfAll(end) ? isOfLines(end, lines) : lines.hasFieldsOf(end)))
      const areShown = [...means.rows.map(end => placeIn(rows, end)), ...means.cols.map(end => placeIn(cols, end))]
      const values = means.cols.map(valueIn).filter(value => value !== undefined)
      const hasValues = values.every(value => this.now.vals.includes(value))
      const isPossible = hasValues && hasFields(rows, means.rows) && hasFields(cols, means.cols)
      return (
        isPossible &&
        [...means.rows, ...means.cols].every(end => this.order.isInData(pathOf(end))) &&
        areShown.includes(undefined)
      )
    }
    return (
      this.now.hasFieldsOf(means) && this.order.isInData('item' in means ? means.item : 'of' in means ? means.of : [])
    )
  }
}

const isFixed = ({ ar1, ac1, ar2, ac2 }: RefNode): boolean => ar1 && ac1 && ar2 && ac2
