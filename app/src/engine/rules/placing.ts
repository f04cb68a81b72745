// Which cells a rule belongs to: giving cells rules, and taking them away. A rule's formulas are kept as the first
// cell of its first range sees them, so they are rewritten whenever that cell is another one.
import { contains, without } from '../core/rects.ts'
import { moveNameAst } from '../parser/index.ts'
import type { Rect } from '../types.ts'
import { copyOf } from '../workbook/plain-data.ts'
import type { ConditionalFormat, Validation } from '../workbook/records.ts'
import { mapConditionFormulas, mapValidationFormulas } from '../workbook/rule-formulas.ts'
import type { CellPos } from '../workbook/selection.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** Conditional formats are told apart by the moment when they were made. */
const newId = (): string => String(Date.now() + Math.random())

const firstCell = ({ r1, c1 }: Rect): CellPos => ({ r: r1, c: c1 })

/** A copy of a validation rule for one cell, which reads in another cell as it does there. */
function movedRule<R extends Partial<Validation>>(rule: R, from: CellPos, to: CellPos): R {
  const copy = copyOf(rule)
  mapValidationFormulas(copy, tree => moveNameAst(tree, to.r - from.r, to.c - from.c))
  return copy
}

/** A validation rule with its formulas as they read in a cell. */
export const ruleSeenFrom = <R extends Partial<Validation>>(rule: R, cell: CellPos): R =>
  rule.range ? movedRule(rule, firstCell(rule.range), cell) : rule

/** Takes the rules for what may be typed from the cells of a rectangle. */
export function clearValidations(sheet: Sheet, area: Rect): void {
  sheet.validations = sheet.validations.flatMap(rule => {
    const parts = without(rule.range, area)
    if (parts[0] === rule.range) return [rule]
    return parts.map(range => ({ ...movedRule(rule, firstCell(rule.range), firstCell(range)), range }))
  })
}

/**
 * Gives the cells of some ranges a rule for what may be typed; it counts before those they have. Its formulas are
 * written for the cell `from`.
 */
export function validate(sheet: Sheet, ranges: readonly Rect[], rule: Omit<Validation, 'range'>, from: CellPos): void {
  const others = sheet.validations.filter(({ range }) => !ranges.some(own => contains(own, range)))
  const added = ranges.map(range => ({ ...movedRule(rule, from, firstCell(range)), range: { ...range } }))
  sheet.validations = [...added.reverse(), ...others]
}

/** A conditional format for some ranges. Its formulas are written for the cell `from`. */
export function conditionFor(
  ranges: readonly Rect[],
  rule: Omit<ConditionalFormat, 'id' | 'ranges'>,
  from: CellPos,
): ConditionalFormat {
  const added = { ...copyOf(rule), id: newId(), ranges: ranges.map(range => ({ ...range })) }
  const to = firstCell(ranges[0]!)
  mapConditionFormulas(added, tree => moveNameAst(tree, to.r - from.r, to.c - from.c))
  return added
}

/** Cuts a rectangle out of a rule's ranges; its formulas go on meaning the same cells. False when nothing is left. */
function cutOut(rule: ConditionalFormat, area: Rect): boolean {
  const [before] = rule.ranges
  rule.ranges = rule.ranges.flatMap(range => without(range, area))
  const [first] = rule.ranges
  if (first && before && first !== before) {
    // They are written for the first cell of the first range; what lies above it is at the far end of the sheet.
    mapConditionFormulas(rule, tree => moveNameAst(tree, first.r1 - before.r1, first.c1 - before.c1))
  }
  return first !== undefined
}

/** Takes the conditional formats from the cells of a rectangle. */
export function clearConditions(sheet: Sheet, area: Rect): void {
  sheet.condFormats = sheet.condFormats.filter(rule => cutOut(rule, area))
}

/** Takes all rules from the cells of a rectangle. */
export function clearRules(sheet: Sheet, area: Rect): void {
  clearConditions(sheet, area)
  clearValidations(sheet, area)
}
