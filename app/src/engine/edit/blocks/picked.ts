// Copying and moving only some rows and columns of a rectangle: those that show, or that were marked. They are
// closed up on the way, as if nothing had stood between them.
import { KEY, numbersFrom } from '../../core/index.ts'
import { contains, overlaps, rectAround, WHOLE_SHEET } from '../../core/rects.ts'
import { cellsInRow } from '../../drawing/follow-cells.ts'
import { placesOf } from '../../drawing/pixel-places.ts'
import type { DrawingObject } from '../../drawing/records.ts'
import { inOrder, mapAst, mapRefs, shiftAst, someNode } from '../../parser/index.ts'
import type { CopiedRules } from '../../rules/copying.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { tableAt } from '../../tables/index.ts'
import type { Node, Rect, RefNode } from '../../types.ts'
import { rectsRead, subtotalCellsIn } from '../../workbook/indexing.ts'
import type { SparklineRecord } from '../../workbook/records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { ShownRows, unseenRows } from '../../workbook/shown.ts'
import { inPlainReferences } from '../../workbook/table-operations.ts'
import { isTotalRow } from '../lists/totals.ts'
import type { Contents } from './contents.ts'
import { moveBlock } from './move.ts'
import type { Block } from './paste.ts'
import { withPlainRows } from './tables.ts'

/** Rows and columns of a rectangle, counted from its first ones, ascending. */
export interface Picked {
  readonly rows: readonly number[]
  readonly cols: readonly number[]
  /** They were marked one by one: formulas are copied as their values. */
  readonly areMarked: boolean
}

/** The rows and columns that some marked ranges share, and the rectangle around them; null when they share none. */
export function pickedOf(ranges: readonly Rect[]): { rect: Rect; picked: Picked } | null {
  const rect = rectAround(ranges)
  const linesOf = (spans: readonly (readonly [first: number, last: number])[], from: number): number[] | null => {
    const lines: number[] = []
    const known = new Set<string>()
    for (const [first, last] of spans.toSorted((a, b) => a[0] - b[0])) {
      if (known.has(`${first} ${last}`)) continue
      known.add(`${first} ${last}`)
      if (first - from <= (lines.at(-1) ?? -1)) return null
      for (let i = first; i <= last; i++) lines.push(i - from)
    }
    return lines
  }
  const rows = linesOf(
    ranges.map(({ r1, r2 }) => [r1, r2]),
    rect.r1,
  )
  const cols = linesOf(
    ranges.map(({ c1, c2 }) => [c1, c2]),
    rect.c1,
  )
  // Each run of rows has to meet each run of columns.
  const cells = ranges.reduce((sum, { r1, c1, r2, c2 }) => sum + (r2 - r1 + 1) * (c2 - c1 + 1), 0)
  return rows && cols && cells === rows.length * cols.length ? { rect, picked: { rows, cols, areMarked: true } } : null
}

/**
 * The rows of a rectangle without those that a filter or a folded group hides, or without others;
 * null when these are none, or all.
 */
export function shownIn(sheet: Sheet, { r1, c1, r2, c2 }: Rect, unseen = unseenRows(sheet)): Picked | null {
  const shown = new ShownRows(unseen, r1)
  const count = shown.count(r1, r2)
  if (count === 0 || count === r2 - r1 + 1) return null
  const rows = Array.from({ length: count }, (_, i) => shown.at(i) - r1)
  return { rows, cols: Array.from({ length: c2 - c1 + 1 }, (_, i) => i), areMarked: false }
}

/** Where the lines of a block are among those that are picked. */
class Places {
  private readonly first: number
  /** How many picked lines come before each. */
  private readonly before: Int32Array

  constructor(first: number, last: number, picked: readonly number[]) {
    this.first = first
    this.before = new Int32Array(last - first + 2)
    for (const i of picked) this.before[i + 1] = 1
    for (let i = 1; i < this.before.length; i++) this.before[i]! += this.before[i - 1]!
  }

  /** The new place of a line; null for one that isn't picked. */
  of(line: number): number | null {
    const i = line - this.first
    return this.before[i + 1]! > this.before[i]! ? this.first + this.before[i]! : null
  }
  /** The new places of the picked lines from one to another; null without any. */
  span(from: number, to: number): [number, number] | null {
    const [first, end] = [this.before[from - this.first]!, this.before[to - this.first + 1]!]
    return first < end ? [this.first + first, this.first + end - 1] : null
  }
}

/** The formula of a cell when it reads only some cells of its own row, and what is the same for all; else null. */
function ownRowFormula(sheet: Sheet, { r, c, f }: Contents, read: Rect): Node | null {
  if (!f || sheet.spills.has(KEY(r, c))) return null
  const plain = withPlainRows(f, { sheet, r, c }, () => false)
  const own = tableAt(sheet, r, c)?.name
  const readsOthers = someNode(plain, node => {
    if (node.t === 'spill') return true
    // The columns of another table are the same ones for all records.
    if (node.t === 'sref') return node.table === undefined || node.table === own || node.items.includes('#This Row')
    if (node.t !== 'ref') return false
    const isInRow = !node.ar1 && !node.ar2 && node.r1 === r && node.r2 === r
    const isOwn = node.sheet === undefined && isInRow && contains(read, inOrder(node))
    const isFixed = node.sheet !== undefined && node.ar1 && node.ar2
    return !isOwn && !isFixed
  })
  return readsOthers ? null : plain
}

/**
 * Gives the formulas of totals that pass over what a filter hides, and of what is calculated from them below, such as a
 * tax: they go on with the records that come along. It gives null for all others.
 */
function totalsOfShown({ sheet, rect }: Block, down: Places): (cell: Contents) => Node | null {
  const totals = subtotalCellsIn(sheet, rect)
  // They do add up what a folded group hides.
  const isPassed = (r: number): boolean => down.of(r) !== null || sheet.isRowFiltered(r)
  if (totals.length === 0 || !numbersFrom(rect.r1, rect.r2).every(isPassed)) return () => null
  const first = totals.reduce((row, { r }) => Math.min(row, r), rect.r2)
  return ({ r, c, f }) => {
    const tree = f && r >= first && !sheet.spills.has(KEY(r, c)) ? inPlainReferences(sheet.getCell(r, c)!) : null
    let isWhole = tree !== null
    const closed = (ref: RefNode, isTotal: boolean): Node => {
      const area = inOrder(ref)
      const comes = ref.sheet === undefined && !ref.deleted && contains(rect, area)
      const span = comes && (isTotal || (ref.kind === 'cell' && ref.r1 >= first)) && down.span(area.r1, area.r2)
      if (!span) isWhole = false
      return span ? { ...ref, r1: span[0], r2: span[1], ar1: false, ac1: false, ar2: false, ac2: false } : ref
    }
    const moved =
      tree &&
      mapAst(tree, node => {
        if (node.t === 'ref') return closed(node, false)
        return node.t === 'fn' && node.name === 'SUBTOTAL' ? mapRefs(node, ref => closed(ref, true)) : null
      })
    return isWhole ? moved : null
  }
}

/** The pictures that belong to picked rows, where these come to stand. */
function closedPictures({ sheet, drawings }: Block, down: Places, across: Places): DrawingObject[] {
  const { objects } = drawings.drawings
  if (objects.length === 0) return []
  const places = placesOf(sheet)
  return objects.flatMap((o): DrawingObject[] => {
    const under = cellsInRow(places, o)
    const [r, c] = under ? [down.of(under.r1), across.of(under.c1)] : [null, null]
    if (!under || r === null || c === null) return []
    const [dr, dc] = [r - under.r1, c - under.c1]
    const { anchor, over } = o
    const span = over && { r1: over.r1 + dr, c1: over.c1 + dc, r2: over.r2 + dr, c2: over.c2 + dc }
    return [{ ...o, anchor: { ...anchor, r: anchor.r + dr, c: anchor.c + dc }, ...(span && { over: span }) }]
  })
}

/** Whether a block has drawings that belong to none of its rows: they stay behind when it is closed up. */
export function hasDrawingsOverRows({ sheet, drawings }: Block): boolean {
  const { charts, objects } = drawings.drawings
  const places = placesOf(sheet)
  return charts.length > 0 || objects.some(o => cellsInRow(places, o) === null)
}

/**
 * Which formulas stay some when only a part of a block is copied: those that read nothing but copied cells of their own
 * row, those that read any of it, which people ask for when they paste formulas, or all.
 */
export type KeptFormulas = 'complete' | 'ofRow' | 'all'

/**
 * A copied block with only some of its rows and columns. Other formulas than those that are kept become values, except
 * for totals of what shows: what they read doesn't come along, or stands elsewhere then. Where records stay in their
 * table, all are kept: they go on from one another as its others do.
 */
export function closeUp(block: Block, { rows, cols, areMarked }: Picked, kept: KeptFormulas = 'complete'): Block {
  const { sheet, rect } = block
  const { r1, c1 } = rect
  const [down, across] = [new Places(r1, rect.r2, rows), new Places(c1, rect.c2, cols)]
  const keepsFormulas = !areMarked && cols.length === rect.c2 - c1 + 1
  const now = (area: Rect): Rect[] => {
    const [span, columns] = [down.span(area.r1, area.r2), across.span(area.c1, area.c2)]
    return span && columns ? [{ r1: span[0], c1: columns[0], r2: span[1], c2: columns[1] }] : []
  }
  const totalOf = totalsOfShown(block, down)
  const read = kept === 'ofRow' ? WHOLE_SHEET : rect
  const cells = block.cells.flatMap((cell): Contents[] => {
    const [r, c] = [down.of(cell.r), across.of(cell.c)]
    if (r === null || c === null) return []
    const formula = !keepsFormulas ? null : kept === 'all' ? cell.f : ownRowFormula(sheet, cell, read)
    if (formula) return [{ ...cell, r, c, f: shiftAst(formula, r - cell.r, c - cell.c) }]
    const total = keepsFormulas ? totalOf(cell) : null
    if (total) return [{ ...cell, r, c, f: total }]
    return [
      { ...cell, r, c, f: null, input: cell.f ? null : cell.input, isFilled: false, ...(cell.f && { was: cell.f }) },
    ]
  })
  const closed = <R extends { readonly parts: readonly Rect[] }>(rule: R): R[] => {
    const parts = rule.parts.flatMap(now)
    return parts.length > 0 ? [{ ...rule, parts }] : []
  }
  const rules: CopiedRules = {
    rect: { r1, c1, r2: r1 + rows.length - 1, c2: c1 + cols.length - 1 },
    validations: block.rules.validations.flatMap(closed),
    conditions: block.rules.conditions.flatMap(closed),
  }
  const sparklines = block.sparklines.flatMap((sparkline): SparklineRecord[] => {
    const [r, c] = [down.of(sparkline.r), across.of(sparkline.c)]
    const { src } = sparkline
    const isOfRow = src.r1 === sparkline.r && src.r2 === sparkline.r && contains(rect, src)
    const [area] = isOfRow ? now(src) : []
    return r !== null && c !== null && area ? [{ ...sparkline, r, c, src: { ...src, ...area } }] : []
  })
  const isArea = ({ r1, c1, r2, c2 }: Rect): boolean => r2 > r1 || c2 > c1
  return {
    sheet,
    rect: rules.rect,
    cells,
    merges: block.merges.flatMap(now).filter(isArea),
    colWidths: new Map(cols.map((col, i) => [c1 + i, block.colWidths.get(c1 + col) ?? sheet.defaultColW])),
    rules,
    sparklines,
    tables: [],
    drawings: { sheet, rect: rules.rect, drawings: { charts: [], objects: closedPictures(block, down, across) } },
    picked: { rows, cols },
  }
}

/** Moves of rows that go together, one after the other. */
interface Run {
  from: number
  to: number
  count: number
}

/**
 * The total rows among some rows of a rectangle that add up others there, too, which a filter hides; with the rows that
 * calculate from these totals.
 */
function totalsOfOthers(sheet: Sheet, rect: Rect, rows: readonly number[]): ReadonlySet<number> {
  const found = new Set<number>()
  const going = new Set(rows)
  const stays = (r: number): boolean => sheet.isRowFiltered(r) && !going.has(r - rect.r1)
  const addsUpOthers = ({ r1, r2 }: Rect): boolean =>
    numbersFrom(Math.max(r1, rect.r1), Math.min(r2, rect.r2)).some(stays)
  for (const row of rows) {
    const r = rect.r1 + row
    const isTotal = isTotalRow(sheet, r, rect)
    if (!isTotal && found.size === 0) continue
    const read = cellsIn(sheet, { ...rect, r1: r, r2: r }).flatMap(rectsRead)
    const here = read.filter(area => area.sheet === sheet && overlaps(area, rect))
    const isOfTotal = here.some(area => area.r1 === area.r2 && found.has(area.r1 - rect.r1))
    if (isOfTotal || (isTotal && here.some(addsUpOthers))) found.add(row)
  }
  return found
}

/**
 * Some rows of a rectangle without the totals of lists that keep other records of it: those go on adding up there.
 */
function withoutTotals(sheet: Sheet, rect: Rect, rows: readonly number[]): readonly number[] {
  const { r1, r2 } = rect
  const totals = sheet.tables
    .filter(table => table.totals && table.r2 <= r2 && rows.includes(table.r2 - r1))
    .filter(table => {
      const first = Math.max(0, table.r1 + 1 - r1)
      const last = table.r2 - r1 - 1
      const going = rows.filter(row => row >= first && row <= last).length
      return going > 0 && going <= last - first
    })
    .map(table => table.r2 - r1)
  const others = totalsOfOthers(sheet, rect, rows)
  return rows.filter(row => !totals.includes(row) && !others.has(row))
}

/**
 * Moves some rows of a rectangle to the rows of a sheet that show from a cell on. False when they would move onto each
 * other. The caller makes it a step and recalculates.
 */
export function movePicked(
  from: Sheet,
  rect: Rect,
  rows: readonly number[],
  to: Sheet,
  shown: ShownRows,
  c: number,
): boolean {
  const runs: Run[] = []
  for (const [i, row] of withoutTotals(from, rect, rows).entries()) {
    const [source, target] = [rect.r1 + row, shown.at(i)]
    const last = runs.at(-1)
    if (last && last.from + last.count === source && last.to + last.count === target) last.count++
    else runs.push({ from: source, to: target, count: 1 })
  }
  // On the same rows, the first must go before others come to their place, or the last. Elsewhere each goes on from the
  // one before it.
  const isUpward = runs.every(run => run.to <= run.from)
  const isElsewhere = from !== to || runs.every(run => run.to > rect.r2)
  if (!isElsewhere && !isUpward && !runs.every(run => run.to >= run.from)) return false
  for (const run of isUpward || isElsewhere ? runs : runs.toReversed()) {
    moveBlock(from, { ...rect, r1: run.from, r2: run.from + run.count - 1 }, to, { r: run.to, c })
  }
  return true
}
