// What reads all records of a list goes on reading all of them when the list gets more, wherever it is: formulas, names,
// rules, charts, sparklines, maps, controls and sources of pivot tables. Tables grow this way, and lists without a frame.
import type { DrawingObject } from '../drawing/records.ts'
import { mapRefs, moveNameAst, someNode } from '../parser/index.ts'
import { dataR1, dataR2 } from '../tables/index.ts'
import type { Node, Rect, RefNode, SheetRef, Table } from '../types.ts'
import { type Cell, formulasOf } from './cell.ts'
import { keptReferences, pointReferences } from './chart-references.ts'
import type { Formula } from './formula.ts'
import { formulasReading, reindexCells } from './indexing.ts'
import { moveMaps } from './map-reference.ts'
import { rewriteNames } from './names.ts'
import { copyOf, isRect } from './plain-data.ts'
import { mapConditionFormulas, mapRuleFormulas, mapValidationFormulas } from './rule-formulas.ts'
import type { Sheet } from './sheet.ts'

/** Records that a list had and those that it has now, all in the same columns. */
export interface Growth {
  readonly sheet: Sheet
  /** Where the earlier records stand now. */
  readonly from: Readonly<Rect>
  readonly to: Readonly<Rect>
  /** The row of their headings; the first record's without any. */
  readonly top: number
  /** Whether a row of totals stands below them, which came along. */
  readonly hasTotals: boolean
}

/** The rows that something reads now which read some rows of the list before; null when these were not all records. */
function rowsNow({ from, to, top, hasTotals }: Growth, r1: number, r2: number): [number, number] | null {
  if (r1 < top || r1 > from.r1) return null
  const first = r1 === from.r1 ? to.r1 : r1
  if (hasTotals && r2 === from.r2 + 1) return [first, to.r2 + 1]
  // It may have been made longer than the list was, to have room.
  if (r2 < from.r2) return null
  return [first, Math.max(r2, to.r2)]
}

/** The cells that something reads now which read some cells before; null when it goes on reading the same. */
function areaNow(growth: Growth, { r1, c1, r2, c2 }: Readonly<Rect>): Rect | null {
  const { from } = growth
  if (c1 < from.c1 || c2 > from.c2) return null
  const rows = rowsNow(growth, r1, r2)
  return rows && (rows[0] !== r1 || rows[1] !== r2) ? { r1: rows[0], c1, r2: rows[1], c2 } : null
}

// ---- formulas ----

/** A reference of a formula to all records, as it reads now. */
function referenceNow(growth: Growth, ref: RefNode, host: Sheet): RefNode {
  if (ref.deleted || ref.kind !== 'range') return ref
  const on = ref.sheet === undefined ? host : host.wb.getSheet(ref.sheet)
  const now = on === growth.sheet ? areaNow(growth, ref) : null
  return now ? { ...ref, ...now } : ref
}

const isFixed = ({ ar1, ar2 }: RefNode): boolean => ar1 && ar2

/**
 * How a cell's formula reads now. A reference that reads other rows in the cells above and below, as running totals do,
 * means the rows up to its own cell.
 */
function formulaNow(growth: Growth, cell: Cell): Node {
  const { sheet, r, c } = cell
  const tree = cell.f!
  const isRepeated = [r - 1, r + 1].some(row => sheet.getCell(row, c)?.formula?.isAt(r, tree))
  return mapRefs(tree, ref => {
    const endsHere = ref.ar1 && !ref.ar2 && ref.r2 === r
    return !isFixed(ref) && (isRepeated || endsHere) ? ref : referenceNow(growth, ref, sheet)
  })
}

/** Formulas that may read all records. */
function readersOf({ sheet, from }: Growth): Iterable<Cell> {
  const { wb } = sheet
  return wb.indexStale ? formulasOf(wb.sheets) : formulasReading(sheet, { ...from, r1: from.r2 })
}

function growFormulas(growth: Growth, readers: Iterable<Cell>): void {
  const { wb } = growth.sheet
  const hasRange = new Map<Formula, boolean>()
  for (const cell of readers) {
    const { formula } = cell
    if (!formula) continue
    let has = hasRange.get(formula)
    if (has === undefined) {
      has = someNode(formula.tree, node => node.t === 'ref' && node.kind === 'range')
      hasRange.set(formula, has)
    }
    const tree = has ? formulaNow(growth, cell) : null
    if (!tree || tree === cell.f) continue
    wb.rewriteFormula(cell, tree)
    wb.pendingDirty(cell)
  }
}

/** Has names grow; the formulas that go by them are among the readers. */
function growNames(growth: Growth, readers: Iterable<Cell>): void {
  const { wb } = growth.sheet
  let changed = false
  rewriteNames(wb, (tree, { sheet }) => {
    const now = mapRefs(tree, ref => (isFixed(ref) ? referenceNow(growth, ref, sheet ?? growth.sheet) : ref))
    changed ||= now !== tree
    return now
  })
  if (!changed) return
  const goingByNames = [...readers].filter(({ formula }) => formula && someNode(formula.tree, ({ t }) => t === 'name'))
  if (!wb.indexStale) reindexCells(wb, goingByNames)
  for (const cell of goingByNames) wb.pendingDirty(cell)
}

// ---- what sheets keep ----

/** What a sheet keeps that may read cells of others. */
const READING = ['charts', 'sparklines', 'objects', 'keptControls', 'condFormats', 'validations', 'pivots'] as const

/** The references that charts and sparklines of a sheet keep. */
const drawnRefs = ({ charts, sparklines }: Sheet): unknown[] => [
  ...charts.flatMap(chart => [chart.range, ...chart.series.flatMap(pointReferences), ...keptReferences(chart)]),
  ...sparklines.flatMap(({ src, dates }) => [src, dates]),
]
/** The cells that pivot tables of a sheet read, where these are no table. */
const pivotSources = ({ pivots, keptPivots }: Sheet): unknown[] =>
  [...pivots, ...keptPivots].map(({ src }) => (src.table === undefined ? src : undefined))

/** Some references of a sheet that change, with what they read now. */
function changing(
  growth: Growth,
  own: Sheet,
  refs: readonly unknown[],
  areaOf: (growth: Growth, ref: Rect) => Rect | null,
): { ref: Rect; now: Rect }[] {
  return refs.flatMap(ref => {
    if (!isRect(ref) || 'cells' in ref || ((ref as SheetRef).s ?? own.uid) !== growth.sheet.uid) return []
    const now = areaOf(growth, ref)
    return now ? [{ ref, now }] : []
  })
}

/** Has what a sheet shows and checks grow. Nothing is copied for undo before something is there to change. */
function growRecords(growth: Growth, own: Sheet): void {
  const { sheet } = growth
  const objects = own.objects as DrawingObject[]
  const refs = changing(growth, own, [...drawnRefs(own), ...pivotSources(own)], areaNow)
  let reads = refs.length > 0
  const formula = (tree: Node): Node => mapRefs(tree, ref => referenceNow(growth, ref, own))
  const mapCells: Parameters<typeof moveMaps>[1] = ({ sheet: name, rect }) => {
    const now = (name ?? own.name) === sheet.name ? areaNow(growth, rect) : null
    return now && { sheet: name, rect: now }
  }
  mapRuleFormulas(own, tree => {
    reads ||= formula(tree) !== tree
    return tree
  })
  moveMaps(objects, cells => {
    reads ||= mapCells(cells) !== null
    return null
  })
  if (!reads) return
  if (own !== sheet) noteRecords(own)
  for (const { ref, now } of refs) Object.assign(ref, now)
  mapRuleFormulas(own, formula)
  moveMaps(objects, mapCells)
}

/** Notes for undo what a sheet keeps that may read cells of others. */
function noteRecords(own: Sheet): void {
  const records = Object.fromEntries(READING.map(name => [name, own[name]]))
  own.wb.journal?.push({ uid: own.uid, records: copyOf(records) })
}

// ---- rules and other areas over the records ----

/**
 * An area over the last records or the first ones as it is now, when it goes on over the new ones; null for others. One
 * that is wider than the list goes on, too.
 */
function coverNow(growth: Growth, { r1, c1, r2, c2 }: Readonly<Rect>): Rect | null {
  const { from, to, hasTotals } = growth
  const isInside = c1 >= from.c1 && c2 <= from.c2
  if (!isInside && (c1 > from.c1 || c2 < from.c2)) return null
  // A rule for a single record of many is about that one.
  const least = Math.min(2, from.r2 - from.r1 + 1)
  const last = hasTotals && r2 === from.r2 + 1 ? to.r2 + 1 : to.r2
  const reachesEnd = r2 >= from.r2 && r2 < last && r1 <= from.r2 - least + 1
  const reachesStart = r1 === from.r1 && r1 > to.r1 && r2 >= from.r1 + least - 1
  if (!reachesEnd && !reachesStart) return null
  return { r1: reachesStart ? to.r1 : r1, c1, r2: reachesEnd ? last : r2, c2 }
}

/** How the formulas of a rule read when its first cell is another one. */
const seenFrom =
  (from: Rect, to: Rect) =>
  (tree: Node): Node =>
    moveNameAst(tree, to.r1 - from.r1, to.c1 - from.c1)

/** Has the rules of a list's sheet, and what else holds for areas of it, go on over the new records. */
function growAreas(growth: Growth): void {
  const { sheet } = growth
  for (const rule of sheet.condFormats) {
    const [first] = rule.ranges
    const now = rule.ranges.map(range => coverNow(growth, range) ?? range)
    if (!first || now.every((range, i) => range === rule.ranges[i])) continue
    mapConditionFormulas(rule, seenFrom(first, now[0]!))
    rule.ranges = now
  }
  for (const rule of sheet.validations) {
    const now = coverNow(growth, rule.range)
    if (!now) continue
    mapValidationFormulas(rule, seenFrom(rule.range, now))
    rule.range = now
  }
  for (const entry of sheet.allowRanges) entry.range = coverNow(growth, entry.range) ?? entry.range
  const { printArea } = sheet
  if (printArea) sheet.printArea = coverNow(growth, printArea) ?? printArea
}

/** Has charts and sparklines that show all records of a list end with it when it has fewer than before. */
function shrinkDrawn(growth: Growth): void {
  const { from, to, sheet } = growth
  const longer = { ...growth, to: { ...from, r2: from.r2 + 1 } }
  const shorter = (_: Growth, ref: Rect): Rect | null =>
    ref.r2 === from.r2 && areaNow(longer, ref) ? { ...ref, r2: Math.max(ref.r1, to.r2) } : null
  for (const own of sheet.wb.sheets) {
    const refs = changing(growth, own, drawnRefs(own), shorter)
    if (refs.length > 0 && own !== sheet) noteRecords(own)
    for (const { ref, now } of refs) ref.r2 = now.r2
  }
}

/**
 * Has everything that read all records of a list read those that it has now. Call it when the list has its new place, and
 * before the new records get formulas of their own. The caller recalculates.
 */
export function growReaders(growth: Growth): void {
  const { from, to, sheet } = growth
  if (to.r2 < from.r2) shrinkDrawn(growth)
  if (to.r1 >= from.r1 && to.r2 <= from.r2) return
  const readers = [...readersOf(growth)]
  growFormulas(growth, readers)
  growNames(growth, readers)
  for (const own of sheet.wb.sheets) growRecords(growth, own)
  growAreas(growth)
}

const recordsOf = (table: Table): Rect => ({ r1: dataR1(table), c1: table.c1, r2: dataR2(table), c2: table.c2 })

/** Call it before a table gets other rows, and what it returns when it has them: all that reads the table follows. */
export function followTableRows(sheet: Sheet, table: Table): () => void {
  const from = recordsOf(table)
  const { r1: top, totals: hasTotals } = table
  return () => {
    const { r1, r2 } = recordsOf(table)
    growReaders({ sheet, from, to: { ...from, r1, r2 }, top, hasTotals })
  }
}
