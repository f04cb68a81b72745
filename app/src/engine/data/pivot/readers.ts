// Everything that refers to the cells of a report goes on reading the same items and totals when it is laid out again:
// formulas, names, charts, rules, watches. Some formulas mean whatever stands at a place, and stay.
import { MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { numbersFrom } from '../../core/numbers.ts'
import { contains, holdsCell, joined, overlaps } from '../../core/rects.ts'
import { readerOfNumbers } from '../../edit/readers/by-number.ts'
import { inOrder, mapRefs, moveNameAst } from '../../parser/index.ts'
import type { Node, Rect, RefNode } from '../../types.ts'
import { followInBook } from '../../workbook/book-fields.ts'
import type { Cell } from '../../workbook/cell.ts'
import { chartReferences, shownReferences } from '../../workbook/chart-references.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import { withPrintAreas } from '../../workbook/kept.ts'
import { followReference, type Place } from '../../workbook/movement.ts'
import { type DefinedName, namesChanged, rewriteNames } from '../../workbook/names.ts'
import { ofField, type Pivot, type PivotReading, shownRects } from '../../workbook/pivot-records.ts'
import { copyOf } from '../../workbook/plain-data.ts'
import { mapConditionFormulas } from '../../workbook/rule-formulas.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { followInSheets, type SheetField } from '../../workbook/sheet-fields.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { columnOf, type FormulasBeside } from './formulas-beside.ts'
import { type Reader, Readings } from './readings.ts'
import { type Following, type PlaceMeant, Relayout } from './relayout.ts'
import { areasOf, nameOf, ReportBefore } from './report-before.ts'
import type { Line } from './report-lines.ts'

/** Rows and columns between a figure and the label that tells what it is. */
const NEAR = 2

/**
 * How far a formula is from a cell that it reads, or that cell's own row or column where it is fixed: formulas that
 * were filled together have it in common.
 */
const distance = ({ sheet, r, c }: Cell, { r1, c1, ar1, ac1 }: RefNode): string =>
  `${sheet.uid} ${ar1 ? `row ${r1}` : r - r1} ${ac1 ? `column ${c1}` : c - c1}`

/** The cell at a position of a formula's sheet, as a reader of the label in a row of a report. */
const labelRead = (row: number, { sheet }: Cell, r: number, c: number): string => `${row} ${sheet.uid} ${r} ${c}`

/** The cells and ranges of a sheet that a formula reads. */
function cellsRead(cell: Cell, sheet: Sheet): RefNode[] {
  const found: RefNode[] = []
  mapRefs(cell.f!, ref => {
    if (!ref.deleted && sheetOf(ref, cell.sheet) === sheet) found.push(inOrder(ref))
    return ref
  })
  return found
}

const cellAt = ({ r, c }: Cell): Rect => ({ r1: r, c1: c, r2: r, c2: c })

/** What follows a report as it follows cells that move. */
const FOLLOWING: readonly SheetField[] = [
  'links',
  'condFormats',
  'validations',
  'solver',
  'printArea',
  'objects',
  'sparklines',
]

/** Moves nothing, and finds what is referred to among some cells. */
class Probe implements Following {
  readonly wb: Workbook
  readonly sheet: Sheet
  readonly to: Sheet
  readonly found: { rect: Rect; reader: Reader | null }[] = []
  reader: Reader | null = null
  private readonly areas: readonly Rect[]

  constructor(sheet: Sheet, areas: readonly Rect[]) {
    this.wb = sheet.wb
    this.sheet = sheet
    this.to = sheet
    this.areas = areas
  }
  takes(rect: Readonly<Rect>): boolean {
    const { r1, c1, r2, c2 } = rect
    if (this.areas.some(area => contains(area, rect))) {
      this.found.push({ rect: { r1, c1, r2, c2 }, reader: this.reader })
    }
    return false
  }
  cell(r: number, c: number): Place {
    this.takes({ r1: r, c1: c, r2: r, c2: c })
    return { r, c }
  }
  rect(rect: Readonly<Rect>): Rect {
    this.takes(rect)
    return { ...rect }
  }
  formula(tree: Node, host: Sheet): Node {
    return mapRefs(tree, ref => {
      if (sheetOf(ref, host) === this.sheet) this.takes(inOrder(ref))
      return ref
    })
  }
  name(tree: Node, home: Sheet | null): Node {
    return this.formula(tree, home ?? this.sheet)
  }
}

/** Has names, and what sheets and the workbook keep, follow a report. Its own charts get their series again. */
function followInRecords(movement: Following, { id }: Pivot): void {
  const { wb, sheet } = movement
  const follow = (tree: Node, { name, sheet: home }: DefinedName): Node => {
    movement.reader = home ? `name ${home.uid} ${name}` : `name ${name}`
    return movement.name(tree, home)
  }
  if (rewriteNames(wb, follow)) namesChanged(wb)
  movement.reader = null
  followInSheets(movement, FOLLOWING)
  sheet.kept = withPrintAreas(sheet.kept, area => movement.rect(area))
  for (const own of wb.sheets) {
    let isNoted = own === sheet
    movement.onFollow = () => {
      if (!isNoted) wb.journal?.push({ uid: own.uid, records: copyOf({ charts: own.charts, pivots: own.pivots }) })
      isNoted = true
    }
    const charts = own.charts.filter(chart => chart.pivot !== id)
    const lists = new Set([...shownReferences({ charts, sparklines: [] }), ...own.pivots.map(({ src }) => src)])
    const readers = new Map<unknown, string>([
      ...charts.flatMap(chart => chartReferences(chart).map(ref => [ref, `chart ${chart.id}`] as const)),
      ...own.pivots.map(({ id, src }) => [src, `pivot ${id}`] as const),
    ])
    for (const ref of new Set([...readers.keys(), ...lists])) {
      movement.reader = readers.get(ref) ?? null
      followReference(ref, movement, own, lists.has(ref))
    }
    movement.reader = null
  }
  movement.onFollow = () => {}
  followInBook(movement)
}

/** What names, charts and the like refer to among the cells of a report. */
function readByRecords(sheet: Sheet, record: Pivot): Probe['found'] {
  const { wb } = sheet
  const probe = new Probe(sheet, areasOf(record))
  const { journal } = wb
  // Nothing changes, so there is nothing to undo.
  wb.journal = null
  try {
    followInRecords(probe, record)
  } finally {
    wb.journal = journal
  }
  return probe.found
}

/** Has the rules of a sheet that colour cells of a report go along with these. */
function followAreas(movement: Relayout): void {
  for (const rule of movement.sheet.condFormats) {
    const [first] = rule.ranges
    const now = rule.ranges.map(range => movement.area(range))
    if (!first) continue
    const [dr, dc] = [now[0]!.r1 - first.r1, now[0]!.c1 - first.c1]
    if (dr !== 0 || dc !== 0) mapConditionFormulas(rule, tree => moveNameAst(tree, dr, dc))
    rule.ranges = now
  }
}

/** Whether anything refers to the cells of a report. */
function isRead(sheet: Sheet, record: Pivot): boolean {
  const areas = areasOf(record)
  const isInside = (rect: Readonly<Rect>): boolean => areas.some(area => contains(area, rect))
  return (
    areas.some(area => formulasReading(sheet, area).size > 0) ||
    sheet.condFormats.some(({ ranges }) => ranges.some(isInside)) ||
    readByRecords(sheet, record).length > 0
  )
}

/**
 * All that is read of a report, with what it means: for files that keep its cells, but not all that tells them apart.
 */
export function readingsOf(sheet: Sheet, record: Pivot): PivotReading[] {
  if (!record.out || !isRead(sheet, record)) return []
  const before = new ReportBefore(sheet, record)
  const formulas = new Set(before.areas.flatMap(area => [...formulasReading(sheet, area)]))
  const readings = new Readings()
  const note = ({ r1, c1, r2, c2 }: Rect, reader: Reader | null, isSingle = r1 === r2 && c1 === c2): void => {
    const rect = { r1, c1, r2, c2 }
    const means = before.meaningOf(rect, isSingle, reader)
    if (means) readings.add(nameOf(rect, isSingle), { ...rect, means: JSON.stringify(means) }, reader)
  }
  for (const cell of formulas) for (const ref of cellsRead(cell, sheet)) note(ref, cell, ref.kind === 'cell')
  for (const { rect, reader } of readByRecords(sheet, record)) {
    note(rect, reader)
    if (before.isKeptList(rect)) note(rect, reader, false)
  }
  return readings.list()
}

/**
 * Notes what reads a report before it is laid out again; null when nothing does. `record` is the one that laid it out,
 * and `beside` are formulas that the user filled right beside it.
 */
export const readersOf = (sheet: Sheet, record: Pivot, beside: FormulasBeside | null): ReportReaders | null =>
  record.out && (beside || isRead(sheet, record)) ? new ReportReaders(sheet, record, beside) : null

/** Columns that each formula reads, by their places. */
type ColumnsRead = ReadonlyMap<Cell, readonly number[]>

/**
 * Which columns formulas read by their places before others came to stand there, and which they read since: with the
 * fields as they were, they are right again.
 */
const readBefore = new WeakMap<Cell, { lines: readonly (Line | undefined)[]; since: readonly (Line | undefined)[] }>()
/** Whether a formula still reads another column of a report than it was written for. */
export const isMisled = (cell: Cell): boolean => readBefore.has(cell)

/** What reads a report. */
class ReportReaders {
  private readonly sheet: Sheet
  private readonly before: ReportBefore
  /**
   * Formulas that show a report cell by cell, and go on below or beside it to have room for more rows or columns: they
   * mean what stands in these, whatever that is.
   */
  private readonly mirrors = new Map<string, PlaceMeant>()
  /** The blank cells where they have room: other lists may come after these, with formulas just as far from theirs. */
  private readonly room: readonly Rect[] = []
  /**
   * Cells whose formulas read the label of a row in the order of totals, as `labelRead` says it: they show
   * who is first, also when the order changes.
   */
  private readonly ranks = new Set<string>()
  private readonly formulas: FormulasBeside | null
  /** The cells that it showed, without its filters. */
  private readonly body: Rect | undefined

  constructor(sheet: Sheet, record: Pivot, formulas: FormulasBeside | null) {
    this.sheet = sheet
    this.formulas = formulas
    this.before = new ReportBefore(sheet, record)
    this.body = shownRects(record).at(-1)
    const { out, rows, sort } = record
    if (!out) return
    const below = { ...out, r1: out.r2 + 1, r2: out.r2 + 1 }
    const beside = { ...out, c1: out.c2 + 1, c2: out.c2 + 1 }
    for (const strip of [below, beside]) {
      this.eachRead(strip, (cell, ref) => {
        const isFilled = strip === below ? !ref.ar1 : !ref.ac1
        if (!isFilled || sheet.getValue(ref.r1, ref.c1) !== null) return
        const line = strip === below ? 'row' : 'column'
        const name = distance(cell, ref)
        this.mirrors.set(name, (this.mirrors.get(name) ?? line) === line ? line : 'cell')
      })
    }
    if (this.mirrors.size > 0) {
      const rows = sheet.filled().span({ ...below, r2: MAX_ROWS - 1 })
      const [col = MAX_COLS] = sheet.filled().columnsIn({ ...beside, c2: MAX_COLS - 1 })
      this.room = [
        { ...below, r2: (rows?.r1 ?? MAX_ROWS) - 1 },
        { ...beside, c2: col - 1 },
      ].filter(({ r1, c1, r2, c2 }) => r1 <= r2 && c1 <= c2)
    }
    const [field, ...inner] = rows
    if (field === undefined || inner.length > 0 || ofField(sort, field)?.v === undefined) return
    const { first, last } = this.before.lines.rows
    if (last < first) return
    this.eachRead({ r1: first, r2: last, c1: out.c1, c2: out.c1 }, (cell, ref) => {
      this.ranks.add(labelRead(ref.r1, cell, cell.r, cell.c))
    })
  }
  private eachRead(area: Rect, tell: (cell: Cell, ref: RefNode) => void): void {
    for (const cell of formulasReading(this.sheet, area)) {
      for (const ref of cellsRead(cell, this.sheet)) {
        if (ref.kind === 'cell' && holdsCell(area, ref.r1, ref.c1)) tell(cell, ref)
      }
    }
  }

  /** Which references of a formula mean a place, and not what stands there. */
  private placeMeant(cell: Cell, ref: RefNode): PlaceMeant | null {
    const isHere = cell.sheet === this.sheet
    const column = isHere && this.formulas ? columnOf(this.formulas, cell) : undefined
    const lastRow = column?.r2 ?? this.before.lines.rows.last
    const isOfRow = isHere && (!ref.ar2 || (!ref.ar1 && ref.r2 === lastRow)) && this.readsOwnRow(cell)
    // Below a report with fewer rows, too.
    if (column && isOfRow && this.isOfColumns(ref)) return 'row'
    const isOfReport = this.before.takes(ref)
    if (!isOfReport && !this.room.some(area => contains(area, ref))) return 'cell'
    const mirrored = ref.kind === 'cell' ? this.mirrors.get(distance(cell, ref)) : undefined
    if (mirrored || !isOfReport) return mirrored ?? 'cell'
    // Formulas filled along a report are about the rows beside which they stand, or the columns.
    if (isOfRow && this.isFilled(cell, ref, 1, 0)) return 'row'
    if (isHere && ref.c1 === cell.c && ref.c2 === cell.c && !ref.ac1 && this.isFilled(cell, ref, 0, 1)) return 'column'
    return ref.kind === 'cell' && this.isBesideLabel(cell, ref.r1) ? 'rank' : null
  }

  /** Whether a formula near a cell shows the label of a row in the order of totals. */
  private isBesideLabel(cell: Cell, row: number): boolean {
    if (this.ranks.size === 0) return false
    const around = (at: number): number[] => numbersFrom(at - NEAR, at + NEAR)
    return around(cell.r).some(r => around(cell.c).some(c => this.ranks.has(labelRead(row, cell, r, c))))
  }

  /**
   * Whether a formula reads columns of the report in its own row, or from there on, or up to it as running totals do.
   * The report may have fewer rows at the moment.
   */
  private readsOwnRow(cell: Cell): boolean {
    const isOwn = ({ ar1, ar2, r1, r2 }: RefNode): boolean => (!ar1 && r1 === cell.r) || (!ar2 && r2 === cell.r)
    return cellsRead(cell, this.sheet).some(ref => isOwn(ref) && this.isOfColumns(ref))
  }
  private isOfColumns({ c1, c2 }: Rect): boolean {
    return this.before.areas.some(area => c1 >= area.c1 && c2 <= area.c2)
  }

  /** Whether the next formula reads the next row or column, and none has a label of its own. */
  private isFilled(cell: Cell, ref: RefNode, down: number, right: number): boolean {
    const { sheet, r, c } = cell
    const isLike = (way: 1 | -1): boolean => {
      const next = sheet.getCell(r + way * down, c + way * right)
      return next?.f ? cellsRead(next, sheet).some(other => distance(next, other) === distance(cell, ref)) : false
    }
    const label = sheet.getCell(r - right, c - down)
    const isLabeled =
      label !== undefined &&
      !label.f &&
      typeof sheet.getValue(label.r, label.c) === 'string' &&
      !this.before.takes(cellAt(label))
    return !isLabeled && (isLike(1) || isLike(-1))
  }

  /**
   * Has all of it follow the report as it stands now, and gives the formulas that read another column than before. Those
   * right beside it go down by some rows afterwards. The caller recalculates.
   */
  follow(pivot: Pivot, down: number): Cell[] {
    const { sheet, before } = this
    const { wb } = sheet
    const movement = new Relayout(before, sheet, pivot)
    if (movement.isStill) return []
    const below = (this.formulas?.columns ?? []).flatMap(({ r1, r2 }) =>
      before.areas.map(area => ({ ...area, r1, r2 })),
    )
    const read = joined([...before.areas, ...this.room, ...below])
    const cells = new Set(read.flatMap(area => [...formulasReading(sheet, area)]))
    const byPlace = movement.hasSameColumns ? [] : [...cells]
    const ranges = new Map(byPlace.map(cell => [cell, this.rangesPast(cell)]))
    const columnsBefore = this.columnsByPlace(this.body, ranges)
    // What a formula means is told from those beside it as they were.
    const goesDown = (cell: Cell): boolean =>
      cell.sheet === sheet && this.formulas !== null && columnOf(this.formulas, cell) !== undefined
    const trees = Array.from(cells, cell =>
      movement.formulaIn(cell, ref => this.placeMeant(cell, ref), goesDown(cell) ? down : 0),
    )
    for (const [i, cell] of [...cells].entries()) {
      const tree = trees[i]!
      if (tree === cell.f) continue
      wb.rewriteFormula(cell, tree)
      wb.pendingDirty(cell)
    }
    followInRecords(movement, pivot)
    followAreas(movement)
    const reads = movement.reads.list()
    const lines = movement.lines.list()
    delete pivot.reads
    delete pivot.lines
    if (reads.length > 0) pivot.reads = reads
    if (lines.length > 0) pivot.lines = lines
    return this.misled(movement, columnsBefore, this.columnsByPlace(shownRects(pivot).at(-1), ranges))
  }

  /**
   * Columns of the report that a formula reads by their places: by a number, as VLOOKUP does, or as ranges that reach
   * past the report and so don't follow it. Those above and below a formula are its own, whatever they show.
   */
  private columnsByPlace(body: Rect | undefined, ranges: ColumnsRead): ColumnsRead {
    const byNumber = body && readerOfNumbers(this.sheet, body)
    return new Map(Array.from(ranges, ([cell, columns]) => [cell, [...(byNumber?.(cell) ?? []), ...columns]]))
  }
  private rangesPast(cell: Cell): number[] {
    const { sheet, body, before } = this
    const isPast = (ref: RefNode): boolean =>
      ref.c1 === ref.c2 &&
      body !== undefined &&
      overlaps(ref, body) &&
      !before.takes(ref) &&
      !(cell.sheet === sheet && cell.c === ref.c1)
    return cellsRead(cell, sheet).flatMap(ref => (isPast(ref) ? [ref.c1] : []))
  }
  private misled(movement: Relayout, before: ColumnsRead, now: ColumnsRead): Cell[] {
    const misled: Cell[] = []
    for (const [cell, then] of before) {
      const columns = now.get(cell)!
      // Without any, it reads nothing of the report now, which is told of by itself.
      if (then.length === 0 || columns.length !== then.length) continue
      const noted = readBefore.get(cell)
      const taken = then.map(c => movement.columnBefore(c))
      // After an undo, or with another number, it isn't so any more.
      const known = noted?.since.every((line, i) => line === taken[i]) ? noted.lines : null
      const lines = known ?? taken
      const since = columns.map(c => movement.columnNow(c))
      const isOther = since.some((line, i) => lines[i] !== undefined && line !== lines[i])
      if (isOther) readBefore.set(cell, { lines, since })
      else readBefore.delete(cell)
      if (isOther && !known) misled.push(cell)
    }
    return misled
  }
}
