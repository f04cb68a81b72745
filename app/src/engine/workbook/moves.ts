// How each thing that a sheet keeps follows cells that moved, on its own sheet or on one that it refers to: merged
// areas, notes, rules, charts and the like. Cells and their formulas are moved by the caller.
import { KC, KEY, KR } from '../core/index.ts'
import { sharedPart, without } from '../core/rects.ts'
import type { Chart, DrawingObject } from '../drawing/records.ts'
import { followEditInRule, shiftAst } from '../parser/index.ts'
import type { AutoFilter, Node, Rect, RefNode } from '../types.ts'
import { keepPoints } from './chart-points.ts'
import { chartReferences } from './chart-references.ts'
import { chosenAreas } from './kept.ts'
import type { KeptPivot } from './kept-pivots.ts'
import { BlockMove, followReference, goesAlong, type Movement, type Place, reachOf } from './movement.ts'
import { followInObjects } from './object-moves.ts'
import type { Pivot } from './pivot-records.ts'
import { isRecord, isRect } from './plain-data.ts'
import type {
  AdvancedFilter,
  AllowRange,
  ConditionalFormat,
  DataTable,
  ForeignRecord,
  ObjectRecord,
  PageBreaks,
  Scenario,
  SparklineRecord,
  Validation,
} from './records.ts'
import { RowSet } from './row-set.ts'
import {
  linkThrough,
  mapConditionFormulas,
  mapSolverLimits,
  mapValidationFormulas,
  rewriteBareFormula,
} from './rule-formulas.ts'
import type { Sheet } from './sheet.ts'
import { Shift } from './shift.ts'
import { untieControls } from './table-followers.ts'
import { moveCriteria } from './table-shift.ts'

// ---- what is kept by row, column or cell ----

function moveMap<T>(byIndex: Map<number, T>, index: (i: number) => number | null): Map<number, T> {
  const moved = new Map<number, T>()
  for (const [i, value] of byIndex) {
    const now = index(i)
    if (now !== null) moved.set(now, value)
  }
  return moved
}
const moveAll = (indexes: Iterable<number>, shift: Shift): number[] =>
  [...indexes].map(shift.index).filter(i => i !== null)

export const mapOfRows = <T>(byRow: Map<number, T>, shift: Shift): Map<number, T> =>
  shift.axis === 'row' ? moveMap(byRow, shift.index) : byRow
export const mapOfCols = <T>(byCol: Map<number, T>, shift: Shift): Map<number, T> =>
  shift.axis === 'col' ? moveMap(byCol, shift.index) : byCol
export const mapOfCells = <T>(byKey: Map<number, T>, shift: Shift): Map<number, T> =>
  moveMap(byKey, key => {
    const now = shift.cell(KR(key), KC(key))
    return now && KEY(now.r, now.c)
  })
export const setOfRows = (rows: Set<number>, shift: Shift): Set<number> =>
  shift.axis === 'row' ? new Set(moveAll(rows, shift)) : rows
export const setOfCols = (cols: Set<number>, shift: Shift): Set<number> =>
  shift.axis === 'col' ? new Set(moveAll(cols, shift)) : cols

/** Outline levels: what is inserted inside a group belongs to it. */
function movedLevels(levels: Map<number, number>, shift: Shift): Map<number, number> {
  const moved = moveMap(levels, shift.index)
  for (const { at, count } of shift.places) {
    const level = count > 0 ? Math.min(levels.get(at - 1) ?? 0, levels.get(at) ?? 0) : 0
    const next = level > 0 ? shift.index(at) : null
    if (next !== null) for (let i = next - count; i < next; i++) moved.set(i, level)
  }
  return moved
}
export const levelsOfRows = (levels: Map<number, number>, shift: Shift): Map<number, number> =>
  shift.axis === 'row' ? movedLevels(levels, shift) : levels
export const levelsOfCols = (levels: Map<number, number>, shift: Shift): Map<number, number> =>
  shift.axis === 'col' ? movedLevels(levels, shift) : levels

/** Moves whole runs of rows; what is inserted inside a run is not part of the set. */
export function runsOfRows(rows: RowSet, shift: Shift): RowSet {
  if (shift.axis === 'col') return rows
  const { places } = shift
  const { runs } = rows
  const moved: number[] = []
  let next = 0
  for (let i = 0; i < runs.length; i += 2) {
    const end = runs[i + 1]!
    for (let from = runs[i]!; from < end; ) {
      while (next < places.length && places[next]!.at <= from) next++
      const until = Math.min(end, places[next]?.at ?? end)
      const span = shift.span(from, until - 1)
      if (span) moved.push(span[0], span[1] + 1)
      from = until
    }
  }
  return RowSet.ofRuns(moved)
}

export const areas = (list: Rect[], shift: Shift): Rect[] =>
  list.flatMap(area => {
    const now = shift.rect(area)
    return now && (now.r1 !== now.r2 || now.c1 !== now.c2) ? [now] : []
  })

/** What is inserted among frozen rows or columns is frozen too. */
export function frozen({ rows, cols }: Sheet['freeze'], shift: Shift): Sheet['freeze'] {
  const moved = (count: number): number => {
    const span = count > 0 ? shift.span(0, count - 1) : null
    return span ? span[1] + 1 : 0
  }
  return shift.axis === 'row' ? { rows: moved(rows), cols } : { rows, cols: moved(cols) }
}

/** Where the columns of a list are after a movement that takes it along. */
export const columnsOf =
  (movement: Movement, list: Readonly<Rect>) =>
  (c: number): number | null =>
    movement instanceof Shift && movement.axis === 'row' ? c : (movement.cell(list.r1, c)?.c ?? null)

/** A filter ends with its headings: the first record would take their place, and might be hidden. */
export function filter(filter: AutoFilter | null, movement: Movement): AutoFilter | null {
  if (!filter || !movement.takes(filter)) return filter
  const now = movement.rect({ ...filter, r2: filter.r1 }) && movement.rect(filter)
  return now && moveCriteria({ ...filter, ...now }, columnsOf(movement, filter))
}

/** Links go with their cells, and lead to the cells that they led to. */
export function links(targets: Map<number, string>, movement: Movement, own: Sheet): Map<number, string> {
  if (targets.size === 0) return targets
  const isShifted = own === movement.sheet && movement instanceof Shift && movement.isOfLines
  const moved = isShifted ? mapOfCells(targets, movement) : targets
  for (const [key, target] of moved) {
    const now = linkThrough(target, tree => movement.formula(tree, own))
    if (now !== target) moved.set(key, now)
  }
  return moved
}

// ---- rules ----

/**
 * How a rule's formulas read after rows or columns came or went. Their relative references count from the rule's first
 * cell, so when that one is gone they are first written as the first cell that is left sees them.
 */
function rebased(shift: Shift, from: Place, range: Readonly<Rect>): (tree: Node) => Node {
  const to = shift.firstKept(range)
  const now = shift.cell(to.r, to.c) ?? to
  const left = { ...range, r1: to.r, c1: to.c }
  const takes = (ref: RefNode): boolean => shift.takes(reachOf(ref, [left]))
  const lines =
    shift.axis === 'row'
      ? { first: to.r, now: now.r, reach: range.r2 - range.r1, takes }
      : { first: to.c, now: now.c, reach: range.c2 - range.c1, takes }
  return tree => followEditInRule(shiftAst(tree, to.r - from.r, to.c - from.c), shift.sheet.name, shift, lines)
}

export function condFormats(rules: ConditionalFormat[], movement: Movement, own: Sheet): ConditionalFormat[] {
  if (own !== movement.sheet || !(movement instanceof Shift)) {
    for (const rule of rules) mapConditionFormulas(rule, tree => movement.formula(tree, own, rule.ranges))
    return rules
  }
  return rules.filter(rule => {
    const kept = rule.ranges.filter(range => movement.rect(range))
    const [base] = rule.ranges
    const [first] = kept
    if (!base || !first) return false
    mapConditionFormulas(rule, rebased(movement, { r: base.r1, c: base.c1 }, first))
    rule.ranges = kept.map(range => ({ ...range, ...movement.rect(range) }))
    return true
  })
}

export function validations(rules: Validation[], movement: Movement, own: Sheet): Validation[] {
  if (own !== movement.sheet || !(movement instanceof Shift)) {
    for (const rule of rules) mapValidationFormulas(rule, tree => movement.formula(tree, own, [rule.range]))
    return rules
  }
  return rules.filter(rule => {
    const now = movement.rect(rule.range)
    if (!now) return false
    mapValidationFormulas(rule, rebased(movement, { r: rule.range.r1, c: rule.range.c1 }, rule.range))
    rule.range = now
    return true
  })
}

export const allowRanges = (list: AllowRange[], movement: Movement): AllowRange[] =>
  list.filter(entry => {
    const now = movement.rect(entry.range)
    if (now) entry.range = now
    return now !== null
  })

// ---- drawings, and references from any sheet ----

/**
 * Has what lies over whole rows and columns go with these; single cells don't take it along. An object over a deleted
 * row or column stays where it was.
 */
function anchors<T extends { anchor: Place }>(list: T[], movement: Movement, own: Sheet): void {
  if (own !== movement.sheet || !(movement instanceof Shift && movement.isOfLines)) return
  for (const { anchor } of list) Object.assign(anchor, movement.cell(anchor.r, anchor.c))
}
export function objects(list: ObjectRecord[], movement: Movement, own: Sheet): ObjectRecord[] {
  anchors(list, movement, own)
  followInObjects(list as DrawingObject[], movement, own)
  return list
}

export function charts(list: Chart[], movement: Movement, own: Sheet): Chart[] {
  anchors(list, movement, own)
  const follow = (): void => {
    for (const chart of list) {
      const lost = new Set(chartReferences(chart).filter(ref => !followReference(ref, movement, own)))
      if (lost.size > 0) loseCells(chart, lost)
    }
  }
  keepPoints(list, follow, (ref, cell) => (goesAlong(ref, movement, own) ? movement.cell(cell.r, cell.c) : cell))
  return list
}

/**
 * Leaves out of a chart what it showed of cells that are gone: others are in their place now. One that has lost the
 * cells of all series stays as it is.
 */
function loseCells(chart: Chart, lost: ReadonlySet<unknown>): void {
  const left = chart.series.filter(({ val }) => !lost.has(val))
  if (left.length === 0) return
  if (left.length < chart.series.length) {
    // The others keep their colours.
    for (const [i, series] of chart.series.entries()) series.shade ??= i
    chart.series = left
  }
  for (const series of left) {
    if (lost.has(series.name)) series.name = null
    if (lost.has(series.cat)) series.cat = null
  }
  if (lost.has(chart.title)) chart.title = 'auto'
  for (const axis of ['x', 'y'] as const) if (lost.has(chart.axisTitles?.[axis])) delete chart.axisTitles![axis]
}

export function sparklines(list: SparklineRecord[], movement: Movement, own: Sheet): SparklineRecord[] {
  for (const { src, dates } of list) for (const ref of [src, dates]) followReference(ref, movement, own, true)
  if (own !== movement.sheet || !(movement instanceof Shift && movement.isOfLines)) return list
  return list.filter(sparkline => {
    const now = movement.cell(sparkline.r, sparkline.c)
    if (now) Object.assign(sparkline, now)
    return now !== null
  })
}

/** The part of a list that went with a block, when only blank cells of it stayed; null when others did. */
function listWithin({ block, sheet }: BlockMove, list: Rect): Rect | null {
  const [gone] = sharedPart(block, list)
  if (!gone || gone.r1 !== list.r1 || gone.c1 !== list.c1) return null
  let isLeft = false
  for (const rest of without(list, block)) sheet.eachValue(rest, () => (isLeft = true))
  return isLeft ? null : gone
}

/**
 * Has what a pivot table reads follow; a table that it reads follows by itself. Sources often have blank rows to grow
 * into, which are not moved along.
 */
function pivotSource({ src }: Pick<Pivot, 'src'>, movement: Movement, own: Sheet): void {
  if (src.table !== undefined) return
  const isRead = src.s === movement.sheet.uid && isRect(src)
  const list = isRead && movement instanceof BlockMove && !movement.takes(src) ? listWithin(movement, src) : null
  if (list) {
    // Told before anything changes.
    movement.onFollow?.()
    Object.assign(src, list)
  }
  followReference(src, movement, own)
}

/**
 * Pivot tables, without those whose cells are all gone: laid out again, they would cover what moved there. The charts
 * that show them go with them.
 */
export function pivots(list: Pivot[], movement: Movement, own: Sheet): Pivot[] {
  return list.filter(pivot => {
    const { id, out, anchor } = pivot
    pivotSource(pivot, movement, own)
    for (const { by = [] } of pivot.reads ?? []) for (const cell of by) followReference(cell, movement, own)
    if (own !== movement.sheet || own !== movement.to) return true
    for (const read of pivot.reads ?? []) Object.assign(read, movement.rect(read))
    if (pivot.beside) {
      pivot.beside = pivot.beside.flatMap(own => {
        const now = movement.rect(own)
        return now ? { ...own, ...now } : []
      })
    }
    if (out && !movement.takes(out)) return true
    Object.assign(anchor, movement.cell(anchor.r, anchor.c))
    if (!out) return true
    pivot.out = movement.rect(out)
    if (pivot.out) return true
    own.charts = own.charts.filter(chart => chart.pivot !== id)
    untieControls(movement.wb, id)
    return false
  })
}

/** The same for those that are kept as their file has them, which they are only while their cells stay together. */
export const keptPivots = (list: KeptPivot[], movement: Movement, own: Sheet): KeptPivot[] =>
  list.filter(pivot => {
    pivotSource(pivot, movement, own)
    const isHere = own === movement.sheet && own === movement.to
    const out = isHere ? movement.rect(pivot.out) : pivot.out
    if (!out) return false
    pivot.out = out
    return true
  })

// ---- analysis and printing ----

/** Reference texts separated by commas, without those whose cells are gone. */
function referenceTexts(texts: unknown, movement: Movement): unknown {
  if (typeof texts !== 'string') return texts
  const follow = (tree: Node): Node => movement.formula(tree, movement.sheet)
  const moved = texts.split(',').map(text => rewriteBareFormula(text.trim(), follow))
  return moved.filter(text => !text.includes('#REF!')).join(',')
}

/** A Solver model follows its own sheet, and its limits also the others that they stand on. */
export function solver(model: ForeignRecord | null, movement: Movement, own: Sheet): ForeignRecord | null {
  if (!model) return null
  mapSolverLimits(model, tree => movement.formula(tree, own))
  if (own !== movement.sheet || own !== movement.to) return model
  model.obj = referenceTexts(model.obj, movement)
  model.vars = referenceTexts(model.vars, movement)
  if (!Array.isArray(model.cons)) return model
  model.cons = model.cons.filter(constraint => {
    if (!isRecord(constraint)) return false
    constraint.lhs = referenceTexts(constraint.lhs, movement)
    return constraint.lhs !== ''
  })
  return model
}

/** The cells of a data table that it fills. */
export const resultsOf = ({ r1, c1, r2, c2 }: Rect): Rect => ({ r1: r1 + 1, c1: c1 + 1, r2, c2 })

/** Data tables with their input cells, without those that lost their edge or have too little left. */
export const dataTables = (list: DataTable[], movement: Movement): DataTable[] =>
  list.flatMap(table => {
    const now = movement.rect(table)
    if (!now || now.r1 === now.r2 || now.c1 === now.c2 || !movement.cell(table.r1, table.c1)) return []
    const [row, col] = [table.row, table.col].map(input => input && movement.cell(input.r, input.c))
    const isLost = (table.row && !row) || (table.col && !col)
    return [{ ...table, ...now, row: (!isLost && row) || null, col: (!isLost && col) || null }]
  })

export const scenarios = (list: Scenario[], movement: Movement): Scenario[] =>
  list.flatMap(scenario => {
    const cells = scenario.cells.flatMap(cell => {
      const now = movement.cell(cell.r, cell.c)
      return now ? [{ ...cell, ...now }] : []
    })
    return cells.length > 0 ? [{ ...scenario, cells }] : []
  })

export function advFilter(filter: AdvancedFilter | null, movement: Movement): AdvancedFilter | null {
  const list = filter && movement.rect(filter)
  return list && { ...filter, ...list, crit: filter.crit && movement.rect(filter.crit) }
}

/** Where the first of several areas is gone, the next one takes its place. */
export function printArea(area: Rect | null, movement: Movement): Rect | null {
  if (!area) return null
  for (const chosen of chosenAreas(movement.sheet)) {
    const now = movement.rect(chosen)
    if (now) return now
  }
  return null
}

export const scrollArea = (area: string | undefined, shift: Shift): string | undefined =>
  area && (String(referenceTexts(area, shift)) || undefined)

export function pageSetup(setup: ForeignRecord | null, movement: Movement): ForeignRecord | null {
  if (!setup) return null
  for (const title of ['titleRows', 'titleCols']) {
    if (title in setup) setup[title] = referenceTexts(setup[title], movement)
  }
  return setup
}

export function breaks(lines: PageBreaks | null, shift: Shift): PageBreaks | null {
  if (!lines) return null
  // Where everything before a break was deleted, a page begins there anyway.
  const moved = (indexes: readonly number[]): number[] => moveAll(indexes, shift).filter(i => i > 0)
  return shift.axis === 'row' ? { ...lines, rows: moved(lines.rows) } : { ...lines, cols: moved(lines.cols) }
}
