// Everything a workbook keeps that points at cells without being a formula in one: merged areas,
// notes, rules, charts and the like. When cells change their places, each follows.
import { KC, KEY, KR } from '../core/index.ts'
import { shiftAst } from '../parser/index.ts'
import type { Node, Rect, SheetRef } from '../types.ts'
import { isCol, isRecord, isRect, isRow } from './plain-data.ts'
import type { ForeignRecord } from './records.ts'
import { mapConditionFormulas, mapRuleFormulas, mapValidationFormulas, rewriteBareFormula } from './rule-formulas.ts'
import type { Sheet } from './sheet.ts'
import type { Movement, Place } from './shift.ts'

/**
 * Called in this order after cells have moved and before formulas follow. A feature that keeps
 * positions of its own adds itself.
 */
export const followers: ((move: Movement) => void)[] = [
  merges,
  notesAndLinks,
  rules,
  pivots,
  allowRanges,
  watches,
  drawings,
  chartsAndSparklines,
  analysis,
  printing,
]

// ---- on the sheet itself ----

function merges(move: Movement): void {
  const { sheet } = move
  sheet.merges = sheet.merges.flatMap(area => {
    const now = move.rect(area)
    return now && (now.r1 !== now.r2 || now.c1 !== now.c2) ? [now] : []
  })
}

function moveKeys<T>(byKey: ReadonlyMap<number, T>, move: Movement): Map<number, T> {
  const moved = new Map<number, T>()
  for (const [key, value] of byKey) {
    const now = move.cell(KR(key), KC(key))
    if (now) moved.set(KEY(now.r, now.c), value)
  }
  return moved
}

function notesAndLinks(move: Movement): void {
  const { sheet } = move
  sheet.comments = moveKeys(sheet.comments, move)
  sheet.links = moveKeys(sheet.links, move)
}

/**
 * How a rule's formulas read after a movement. Their relative references count from the rule's first
 * cell, so when that one is gone they are first written as the first cell that is left sees them.
 */
function rebased(move: Movement, from: Place, first: Readonly<Rect>): (tree: Node) => Node {
  const to = move.firstKept(first)
  return tree => move.formula(shiftAst(tree, to.r - from.r, to.c - from.c), move.sheet)
}

function rules(move: Movement): void {
  const { wb, sheet } = move
  sheet.condFormats = sheet.condFormats.filter(rule => {
    const kept = rule.ranges.filter(range => move.rect(range))
    const [base] = rule.ranges
    const [first] = kept
    if (!base || !first) return false
    mapConditionFormulas(rule, rebased(move, { r: base.r1, c: base.c1 }, first))
    rule.ranges = kept.map(range => ({ ...range, ...move.rect(range) }))
    return true
  })
  sheet.validations = sheet.validations.filter(rule => {
    const now = move.rect(rule.range)
    if (!now) return false
    mapValidationFormulas(rule, rebased(move, { r: rule.range.r1, c: rule.range.c1 }, rule.range))
    rule.range = now
    return true
  })
  for (const other of wb.sheets) {
    if (other !== sheet) mapRuleFormulas(other, tree => move.formula(tree, other))
  }
}

function allowRanges(move: Movement): void {
  const { sheet } = move
  sheet.allowRanges = sheet.allowRanges.filter(entry => {
    const now = move.rect(entry.range)
    if (now) entry.range = now
    return now !== null
  })
}

function watches(move: Movement): void {
  const { wb, sheet } = move
  wb.props.watches = wb.props.watches?.filter(watch => {
    if (watch.s !== sheet.uid) return true
    const now = move.cell(watch.r, watch.c)
    if (now) Object.assign(watch, now)
    return now !== null
  })
}

/** An object over a deleted row or column stays where it was. */
function drawings(move: Movement): void {
  const { objects, charts } = move.sheet
  for (const { anchor } of [...objects, ...charts]) Object.assign(anchor, move.cell(anchor.r, anchor.c))
}

// ---- references from any sheet ----

/** Moves a reference kept by something on the sheet `own`. One whose cells are all gone stays as it was. */
function moveRef(move: Movement, ref: unknown, own: Sheet): void {
  if (!isReference(ref) || (ref.s ?? own.uid) !== move.sheet.uid) return
  Object.assign(ref, move.rect(ref))
  const cells = ref.cells?.map(([r, c]) => move.cell(r, c)).filter(now => now !== null)
  if (cells && cells.length > 0) ref.cells = cells.map(({ r, c }) => [r, c])
}
const isReference = (data: unknown): data is SheetRef => isRect(data)

function chartsAndSparklines(move: Movement): void {
  const { wb, sheet } = move
  for (const own of wb.sheets) {
    for (const chart of own.charts) {
      moveRef(move, chart.range, own)
      for (const { name, cat, val } of chart.series) for (const ref of [name, cat, val]) moveRef(move, ref, own)
    }
    for (const sparkline of own.sparklines) moveRef(move, sparkline.src, own)
  }
  sheet.sparklines = sheet.sparklines.filter(sparkline => {
    const now = move.cell(sparkline.r, sparkline.c)
    if (now) Object.assign(sparkline, now)
    return now !== null
  })
}

function pivots(move: Movement): void {
  const { wb, sheet } = move
  for (const own of wb.sheets) {
    for (const pivot of own.pivots) {
      const { anchor, out, src } = pivot
      if (own === sheet) {
        Object.assign(anchor, move.cell(anchor.r, anchor.c))
        if (out) pivot.out = move.rect(out)
      }
      if (src.table === undefined && src.s === sheet.uid && isRect(src)) Object.assign(src, move.rect(src))
    }
  }
}

// ---- analysis and printing ----

/** Reference texts separated by commas, without those whose cells are gone. */
function moveRefTexts(move: Movement, texts: unknown): unknown {
  if (typeof texts !== 'string') return texts
  const moved = texts.split(',').map(text => rewriteBareFormula(text.trim(), tree => move.formula(tree, move.sheet)))
  return moved.filter(text => !text.includes('#REF!')).join(',')
}

function solver(move: Movement, model: ForeignRecord): void {
  model.obj = moveRefTexts(move, model.obj)
  model.vars = moveRefTexts(move, model.vars)
  if (!Array.isArray(model.cons)) return
  model.cons = model.cons.filter(constraint => {
    if (!isRecord(constraint)) return false
    constraint.lhs = moveRefTexts(move, constraint.lhs)
    const { rhs } = constraint
    if (typeof rhs === 'string') constraint.rhs = rewriteBareFormula(rhs, tree => move.formula(tree, move.sheet))
    return constraint.lhs !== ''
  })
}

const isPlace = (data: unknown): data is Place => isRecord(data) && isRow(data.r) && isCol(data.c)

/** Moves a data table with its input cells; false when one of them is gone or too little is left. */
function dataTable(move: Movement, table: ForeignRecord): boolean {
  const now = isRect(table) && move.rect(table)
  if (!now || now.r1 === now.r2 || now.c1 === now.c2) return false
  Object.assign(table, now)
  return ['row', 'col'].every(input => {
    const place = table[input]
    if (!isPlace(place)) return true
    table[input] = move.cell(place.r, place.c)
    return table[input] !== null
  })
}

function analysis(move: Movement): void {
  const { sheet } = move
  if (sheet.solver) solver(move, sheet.solver)
  sheet.dataTables = sheet.dataTables.filter(table => dataTable(move, table))
  sheet.scenarios = sheet.scenarios.filter(scenario => {
    if (!Array.isArray(scenario.cells)) return true
    scenario.cells = scenario.cells.flatMap(cell => {
      const now = isPlace(cell) ? move.cell(cell.r, cell.c) : null
      return now ? [{ ...cell, ...now }] : []
    })
    return Array.isArray(scenario.cells) && scenario.cells.length > 0
  })
  const { advFilter } = sheet
  if (!advFilter || !isRect(advFilter)) return
  const list = move.rect(advFilter)
  if (!list) {
    sheet.advFilter = null
    return
  }
  Object.assign(advFilter, list)
  if (isRect(advFilter.crit)) advFilter.crit = move.rect(advFilter.crit)
}

function printing(move: Movement): void {
  const { sheet } = move
  sheet.printArea &&= move.rect(sheet.printArea)
  if (sheet.scrollArea) sheet.scrollArea = String(moveRefTexts(move, sheet.scrollArea)) || undefined
  if (!sheet.pageSetup) return
  for (const title of ['titleRows', 'titleCols']) {
    if (title in sheet.pageSetup) sheet.pageSetup[title] = moveRefTexts(move, sheet.pageSetup[title])
  }
}
