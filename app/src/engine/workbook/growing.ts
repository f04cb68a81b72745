// What reads all records of a list goes on reading all of them when the list gets more, wherever it is:
// formulas, names, rules, charts, sparklines, maps, controls and sources of pivot tables. Tables grow this
// way, and lists without a frame.
import { numbersFrom } from '../core/numbers.ts'
import { inOrder, mapAst, mapRefs, mayBeList, moveNameAst, someNode } from '../parser/index.ts'
import type { Node, Rect, RefNode, SheetRef } from '../types.ts'
import { type Cell, formulasOf } from './cell.ts'
import { keepPoints } from './chart-points.ts'
import { shownReferences } from './chart-references.ts'
import { Formula } from './formula.ts'
import { sheetOf } from './formula-references.ts'
import { formulasReading, reindexCells } from './indexing.ts'
import { withPrintAreas } from './kept.ts'
import type { Movement, Place } from './movement.ts'
import { rewriteNames } from './names.ts'
import { copyOf, isRect } from './plain-data.ts'
import { mapConditionFormulas, mapValidationFormulas } from './rule-formulas.ts'
import type { CellPos } from './selection.ts'
import type { Sheet } from './sheet.ts'
import { followInSheets, type SheetField } from './sheet-fields.ts'
import type { Workbook } from './workbook.ts'

/** What stands around the records of a list. */
export interface ListFrame {
  /** The row of its headings; without any, that of the first record. */
  readonly top: number
  /** Whether a row of totals stands below the records, which came along. */
  readonly hasTotals: boolean
  /** The new records were inserted: those below them have moved down, but nothing above them. */
  readonly isInserted?: boolean
  /** All records are new. There may be fewer than before: what ended with the last one ends there again. */
  readonly isRenewed?: boolean
  /** Formulas of its sheet that go on reading what they read: of chapters and months that end above the new records. */
  readonly isEnded?: (at: CellPos) => boolean
}

const isFixed = ({ ar1, ar2 }: RefNode): boolean => ar1 && ar2
/** Whether a reference means what stands side by side in a record: when that is the only one, it is the whole list. */
const isAcross = ({ r1, c1, r2, c2, ar1, ar2 }: RefNode): boolean => r1 === r2 && c1 !== c2 && !ar1 && !ar2

/** Functions that go through their ranges row by row, and give an error when one has more rows than another. */
const ROW_BY_ROW: ReadonlySet<string> = new Set(['SUMIFS', 'COUNTIFS', 'AVERAGEIFS', 'MAXIFS', 'MINIFS', 'SUMPRODUCT'])
/** A call with some of its ranges replaced; what other functions in it read stays. */
const mapOperands = (call: Node, replace: (ref: RefNode) => RefNode): Node =>
  mapAst(call, node => {
    if (node === call) return null
    if (node.t === 'ref') return replace(node)
    return node.t === 'fn' || node.t === 'call' ? node : null
  })

/**
 * Records that a list got above its first or below its last one. No cell moves: whatever read all
 * records ends now where they end.
 */
export class Growth implements Movement {
  readonly wb: Workbook
  readonly sheet: Sheet
  readonly to: Sheet
  /** Where the earlier records stand, and where all of them do; in the same columns. */
  readonly before: Readonly<Rect>
  readonly now: Readonly<Rect>
  readonly frame: ListFrame
  onFollow: () => void = () => {}

  constructor(sheet: Sheet, before: Readonly<Rect>, now: Pick<Rect, 'r1' | 'r2'>, frame: ListFrame) {
    this.wb = sheet.wb
    this.sheet = sheet
    this.to = sheet
    this.before = before
    this.now = { ...before, r1: now.r1, r2: now.r2 }
    this.frame = frame
  }

  /** The last row of what ended at a row among or below the records. */
  private lastNow(r2: number): number {
    const { before, now, frame } = this
    if (frame.hasTotals && r2 === before.r2 + 1) return now.r2 + 1
    return frame.isRenewed && r2 === before.r2 ? now.r2 : Math.max(r2, now.r2)
  }
  /**
   * Whether a range reads all records, of all columns or of some. It may be longer than the list, to have room, and pass
   * over the first record where that has nothing there: the one with the opening balance has no amounts.
   */
  isAll({ r1, c1, r2, c2 }: Readonly<Rect>): boolean {
    const { before, frame, sheet } = this
    if (c1 < before.c1 || c2 > before.c2 || r1 < frame.top || r2 < before.r2) return false
    const first = before.r1
    const isSecond = r1 === first + 1 && r1 < before.r2
    return r1 <= first || (isSecond && sheet.filled().columnsIn({ r1: first, c1, r2: first, c2 }).length === 0)
  }
  /** What a range reads now that read all records; null for others, and when it goes on reading the same. */
  read(range: Readonly<Rect>): Rect | null {
    if (!this.isAll(range)) return null
    const { before, now } = this
    const { r1, c1, r2, c2 } = range
    const area = { r1: r1 === before.r1 ? now.r1 : r1, c1, r2: this.lastNow(r2), c2 }
    return area.r1 === r1 && area.r2 === r2 ? null : area
  }
  /**
   * What a range reads now that begins at some distance from its cell and ends with the last record, as what is left to
   * pay does in each row; null for others, and when it goes on reading the same.
   */
  private readOn({ r1, c1, r2, c2 }: Readonly<Rect>): Rect | null {
    const { before, now, frame } = this
    const isInside = c1 >= before.c1 && c2 <= before.c2 && r1 >= frame.top && r1 <= now.r2
    const last = isInside && r2 >= before.r2 ? this.lastNow(r2) : r2
    return last === r2 ? null : { r1, c1, r2: last, c2 }
  }
  /**
   * The same for one that begins with the first record and ends at some distance from its cell, as running totals do.
   */
  private readUpTo({ r1, c1, r2, c2 }: Readonly<Rect>): Rect | null {
    const { before, now } = this
    const isInside = c1 >= before.c1 && c2 <= before.c2 && r2 <= before.r2
    return isInside && r1 === before.r1 && now.r1 < r1 ? { r1: now.r1, c1, r2, c2 } : null
  }
  /**
   * What an area covers now that lay over the last records or the first ones, as those of rules do; null for others.
   * One that is wider than the list goes on, too.
   */
  cover({ r1, c1, r2, c2 }: Readonly<Rect>): Rect | null {
    const { before, now } = this
    const isInside = c1 >= before.c1 && c2 <= before.c2
    if (!isInside && (c1 > before.c1 || c2 < before.c2)) return null
    // A rule for a single record of many is about that one.
    const least = Math.min(2, before.r2 - before.r1 + 1)
    const last = r2 >= before.r2 && r1 <= before.r2 - least + 1 ? this.lastNow(r2) : r2
    const first = r1 === before.r1 && r2 >= before.r1 + least - 1 ? now.r1 : r1
    return first === r1 && last === r2 ? null : { r1: first, c1, r2: last, c2 }
  }

  /** Whether a reference is that of a running total which came above the first record, and still begins with this. */
  private endsAbove({ deleted, sheet, ar1, ar2, r1, c1, r2, c2 }: RefNode, host: Sheet, r: number): boolean {
    const { before, now } = this
    const isUpToCell = !deleted && sheet === undefined && host === this.sheet && ar1 && !ar2 && r2 === r
    return isUpToCell && r1 === before.r1 && r >= now.r1 && r < r1 && c1 >= before.c1 && c2 <= before.c2
  }

  takes(rect: Readonly<Rect>): boolean {
    return rect.r1 < rect.r2 && this.read(rect) !== null
  }
  cell(r: number, c: number): Place {
    return { r, c }
  }
  rect(rect: Readonly<Rect>): Rect {
    const now = this.takes(rect) ? this.read(rect) : null
    if (now) this.onFollow()
    return now ?? { ...rect }
  }
  formula(tree: Node, host: Sheet): Node {
    return this.references(tree, host, ref => (isAcross(ref) ? ref : this.reference(ref, host)))
  }
  name(tree: Node, home: Sheet | null): Node {
    return mapRefs(tree, ref => (isFixed(ref) ? this.reference(ref, home ?? this.sheet) : ref))
  }
  /**
   * How a cell's formula reads now. A reference that reads other rows in the cells above and below means the rows up to
   * its own cell, as running totals do, or from there to the last record.
   */
  formulaIn({ sheet, r, c, f }: Cell): Node {
    const tree = f!
    const isRepeated = [r - 1, r + 1].some(row => sheet.getCell(row, c)?.formula?.isAt(r, tree))
    return this.references(tree, sheet, ref => {
      if (this.endsAbove(ref, sheet, r)) return { ...ref, r1: this.now.r1 }
      const { ar1, ar2, r1, r2 } = inOrder(ref)
      if (r2 === r && isAcross(ref)) return ref
      if (!ar1 && ar2 && (isRepeated || r1 === r)) return this.reference(ref, sheet, range => this.readOn(range))
      if (ar1 && !ar2 && (isRepeated || r2 === r)) return this.reference(ref, sheet, range => this.readUpTo(range))
      return !isFixed(ref) && isRepeated ? ref : this.reference(ref, sheet)
    })
  }
  /** A tree with its references as they read now. */
  private references(tree: Node, host: Sheet, read: (ref: RefNode) => RefNode): Node {
    return mapAst(tree, node => {
      if (node.t === 'ref') return read(node)
      const even = node.t === 'fn' && ROW_BY_ROW.has(node.name) ? this.evened(node, host, read) : node
      return even === node ? null : this.references(even, host, read)
    })
  }
  /**
   * A call whose ranges beside the list are as long as those that grow with it. Dates that a blank column parts from
   * their amounts are no part of the list, but without one for each amount there is no result.
   */
  private evened(call: Node, host: Sheet, read: (ref: RefNode) => RefNode): Node {
    let grown: readonly [before: RefNode, now: RefNode] | undefined
    mapOperands(call, ref => {
      const now = read(ref)
      if (now !== ref) grown ??= [ref, now]
      return ref
    })
    if (!grown) return call
    const [before, { r1, r2 }] = grown
    const next = r2 > before.r2 ? before.r2 + 1 : r1
    return mapOperands(call, ref => {
      const isAsLong = ref.kind === 'range' && ref.r1 === before.r1 && ref.r2 === before.r2
      if (!isAsLong || sheetOf(ref, host) !== this.sheet || read(ref) !== ref) return ref
      // The total of another list is no record.
      return this.sheet.getCell(next, ref.c1)?.isFormula ? ref : { ...ref, r1, r2 }
    })
  }
  private reference(ref: RefNode, host: Sheet, read = (range: Rect): Rect | null => this.read(range)): RefNode {
    if (ref.deleted || ref.kind !== 'range' || sheetOf(ref, host) !== this.sheet) return ref
    const range = inOrder(ref)
    const now = read(range)
    if (!now) return ref
    this.onFollow()
    return { ...range, ...now }
  }
}

// ---- formulas ----

const isRange = (node: Node): boolean => node.t === 'ref' && node.kind === 'range'
/** What means something else in each row: such a formula is looked at cell by cell. */
const dependsOnRow = (node: Node): boolean =>
  node.t === 'sref' || (node.t === 'ref' && node.kind === 'range' && !isFixed(node))

/** A formula as all its cells read it now; itself when they read the same as before, null when each must be asked. */
function grownFormula(growth: Growth, formula: Formula): Formula | null {
  const { sheet, r, c, tree } = formula
  if (!someNode(tree, isRange)) return formula
  if (someNode(tree, dependsOnRow)) return null
  const now = growth.formula(tree, sheet)
  return now === tree ? formula : new Formula(sheet, r, c, now)
}

function growFormulas(growth: Growth, readers: Iterable<Cell>): void {
  const { wb } = growth
  const known = new Map<Formula, Formula | null>()
  const grown: { cell: Cell; now: Node | Formula }[] = []
  for (const cell of readers) {
    const { formula } = cell
    if (!formula || (cell.sheet === growth.sheet && growth.frame.isEnded?.(cell))) continue
    let shared = known.get(formula)
    if (shared === undefined) known.set(formula, (shared = grownFormula(growth, formula)))
    const now = shared ?? growth.formulaIn(cell)
    if (now !== (shared ? formula : cell.f)) grown.push({ cell, now })
  }
  // Only now: each is compared with those above and below it as they were.
  for (const { cell, now } of grown) {
    wb.rewriteFormula(cell, now)
    wb.pendingDirty(cell)
  }
}

/** Has names grow; the formulas that go by them are among the readers. */
function growNames(growth: Growth, readers: Iterable<Cell>): void {
  const { wb } = growth
  if (!rewriteNames(wb, (tree, { sheet }) => growth.name(tree, sheet))) return
  const goingByNames = [...readers].filter(({ formula }) => formula && someNode(formula.tree, ({ t }) => t === 'name'))
  if (!wb.indexStale) reindexCells(wb, goingByNames)
  for (const cell of goingByNames) wb.pendingDirty(cell)
}

// ---- what sheets keep ----

/** What follows as it does when cells move. Charts may show a single record, and areas go on by another rule. */
const FOLLOWING: readonly SheetField[] = [
  'links',
  'filter',
  'tables',
  'condFormats',
  'validations',
  'advFilter',
  'solver',
  'pivots',
  'keptPivots',
  'objects',
]

/**
 * The single cells that a chart shows, with the new records beside the others; null unless it shows all of those.
 * Charts leave out the totals between chapters that way.
 */
function cellsWithNew({ before, now }: Growth, cells: NonNullable<SheetRef['cells']>): SheetRef['cells'] | null {
  const isBelow = now.r2 > before.r2
  const edge = isBelow ? before.r2 : before.r1
  const shown = cells.filter(([r, c]) => r >= before.r1 && r <= before.r2 && c >= before.c1 && c <= before.c2)
  const isBeside = ([r, c]: readonly [number, number]): boolean => r === edge && c >= before.c1 && c <= before.c2
  const columns = shown.filter(isBeside).map(([, c]) => c)
  const [first, last] = isBelow ? [before.r2 + 1, now.r2] : [now.r1, before.r1 - 1]
  const isAll = columns.length > 0 && shown.length === columns.length * (before.r2 - before.r1 + 1)
  if (!isAll || cells.some(([r]) => r >= first && r <= last)) return null
  const added = numbersFrom(first, last).flatMap(r => columns.map((c): [number, number] => [r, c]))
  const at = isBelow ? cells.findLastIndex(isBeside) + 1 : cells.findIndex(isBeside)
  return cells.toSpliced(at, 0, ...added)
}

/** Has charts and sparklines that show all records end with them, also when a list has fewer than before. */
function followDrawn(growth: Growth): void {
  const { wb, sheet, before, now } = growth
  const isOver = now.r2 < before.r2
  for (const own of wb.sheets) {
    const { charts, sparklines } = own
    const refs = shownReferences(own).flatMap(ref => {
      if (!isRect(ref) || ((ref as SheetRef).s ?? own.uid) !== sheet.uid) return []
      const { cells } = ref as SheetRef
      if (cells) {
        const grown = isOver ? null : cellsWithNew(growth, cells)
        return grown ? { ref, area: { r1: Math.min(ref.r1, now.r1), r2: Math.max(ref.r2, now.r2), cells: grown } } : []
      }
      // A series, or a sparkline, of the only record so far is that of this one.
      const isOfRecord = ref.r1 === ref.r2 && ref.c1 < ref.c2
      if (!isOver) return { ref, area: isOfRecord ? null : growth.read(ref) }
      const isAll = ref.r2 === before.r2 && growth.isAll(ref)
      return { ref, area: isAll ? { ...ref, r2: Math.max(ref.r1, now.r2) } : null }
    })
    if (refs.every(({ area }) => area === null)) continue
    if (own !== sheet) wb.journal?.push({ uid: own.uid, records: copyOf({ charts, sparklines }) })
    keepPoints(charts, () => {
      for (const { ref, area } of refs) if (area) Object.assign(ref, area)
    })
  }
}

/** How the formulas of a rule read when its first cell is another one than that of `from`. */
const seenFrom =
  ({ frame }: Growth, from: Rect, to: Rect) =>
  (tree: Node): Node => {
    const [dr, dc] = [to.r1 - from.r1, to.c1 - from.c1]
    if (dr === 0 || !frame.isInserted) return moveNameAst(tree, dr, dc)
    // What stands above the new rows is as far away from the first one as it was from the rule's first cell before: of
    // what some cells of the rule read in others, the distance was kept.
    const isAbove = (r: number): boolean => from.r1 - r > from.r2 - from.r1
    const row = (r: number, isFixed: boolean): number => (isFixed || isAbove(r) ? r : r + dr)
    return mapRefs(tree, ref => {
      if (ref.deleted || ref.kind === 'cols') return ref
      // What reads all records up to each cell begins with the first one.
      const isUpToCell = ref.ar1 && !ref.ar2 && ref.r1 === from.r1
      const isList = !ref.ar1 && !ref.ar2 && mayBeList(ref.r1, ref.r2, from.r1)
      return { ...ref, r1: isUpToCell ? to.r1 : row(ref.r1, ref.ar1 || isList), r2: row(ref.r2, ref.ar2) }
    })
  }

/** Has the rules of a list's sheet, and what else holds for areas of it, go on over the new records. */
export function growAreas(growth: Growth): void {
  const { sheet } = growth
  for (const rule of sheet.condFormats) {
    const [first] = rule.ranges
    const now = rule.ranges.map(range => growth.cover(range) ?? range)
    if (!first || now.every((range, i) => range === rule.ranges[i])) continue
    mapConditionFormulas(rule, seenFrom(growth, first, now[0]!))
    rule.ranges = now
  }
  for (const rule of sheet.validations) {
    const now = growth.cover(rule.range)
    if (!now) continue
    mapValidationFormulas(rule, seenFrom(growth, rule.range, now))
    rule.range = now
  }
  for (const entry of sheet.allowRanges) entry.range = growth.cover(entry.range) ?? entry.range
  const { printArea } = sheet
  if (!printArea) return
  const printed = (area: Rect): Rect => growth.cover(area) ?? area
  sheet.printArea = printed(printArea)
  sheet.kept = withPrintAreas(sheet.kept, printed)
}

/**
 * Has everything that read all records of a list read those that it has now. Call it when the list has its new place,
 * and before the new records get formulas of their own. The caller recalculates.
 */
export function growReaders(growth: Growth): void {
  const { wb, sheet, before, now } = growth
  const isLonger = now.r1 < before.r1 || now.r2 > before.r2
  if (isLonger || now.r2 < before.r2) followDrawn(growth)
  if (!isLonger && !(growth.frame.isRenewed && now.r2 < before.r2)) return
  // Running totals read the first record, but few of them the last one.
  const edge = now.r1 < before.r1 ? before.r1 : before.r2
  const readers = wb.indexStale ? formulasOf(wb.sheets) : [...formulasReading(sheet, { ...before, r1: edge, r2: edge })]
  growFormulas(growth, readers)
  growNames(growth, readers)
  followInSheets(growth, FOLLOWING)
  growAreas(growth)
}
