// Which cells a rule belongs to: giving cells rules, and taking them away. A rule's formulas are kept as the first
// cell of its first range sees them, so they are rewritten whenever that cell is another one.
import { KEY } from '../core/index.ts'
import { contains, joined, overlaps, sharedPart, without, withoutRows } from '../core/rects.ts'
import { moveNameAst } from '../parser/index.ts'
import type { Rect } from '../types.ts'
import { copyOf, isRecord } from '../workbook/plain-data.ts'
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

/** Files and copied sheets have the fields of a record in another order. */
const inOrder = (_: string, value: unknown): unknown =>
  isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value

/** What a rule says, apart from its cells. */
const saying = ({ id, ranges, range, kept, element, ...rule }: Partial<ConditionalFormat & Validation>): string =>
  JSON.stringify(rule, inOrder)

/** Whether two ranges make a larger one together. */
const areBeside = (a: Rect, b: Rect): boolean => joined([a, b]).length === 1

/** Makes rules one that say the same of cells side by side; `added` are those that may have such neighbours. */
function joinValidations(sheet: Sheet, added: readonly Validation[]): void {
  const waiting = [...added]
  for (let rule = waiting.pop(); rule; rule = waiting.pop()) {
    const { range } = rule
    const said = saying(rule)
    const other = sheet.validations.find(
      own =>
        own !== rule &&
        own.type === rule!.type &&
        areBeside(own.range, range) &&
        saying(movedRule(own, firstCell(own.range), firstCell(range))) === said,
    )
    if (!other) continue
    const [both] = joined([other.range, range])
    Object.assign(other, movedRule(other, firstCell(other.range), firstCell(both!)), { range: both })
    sheet.validations = sheet.validations.filter(own => own !== rule)
    waiting.push(other)
  }
}

/** For each of some rules for what may be typed the ranges of all that say the same of their cells. */
export function rangesOfSame(rules: readonly Validation[]): ReadonlyMap<Validation, readonly Rect[]> {
  const origin = { r: 0, c: 0 }
  const saidOf = new Map(rules.map(rule => [rule, saying(movedRule(rule, firstCell(rule.range), origin))]))
  const ranges = Map.groupBy(rules, rule => saidOf.get(rule)!)
  return new Map(rules.map(rule => [rule, ranges.get(saidOf.get(rule)!)!.map(({ range }) => range)]))
}

/** Leaves the rules for what may be typed to parts of their cells; what returns the same rectangle keeps the rule. */
function partValidations(sheet: Sheet, partsOf: (range: Rect) => Rect[]): void {
  sheet.validations = sheet.validations.flatMap(rule => {
    const parts = partsOf(rule.range)
    if (parts[0] === rule.range) return [rule]
    return parts.map(range => ({ ...movedRule(rule, firstCell(rule.range), firstCell(range)), range }))
  })
}

/** Takes the rules for what may be typed from the cells of a rectangle. */
export const clearValidations = (sheet: Sheet, area: Rect): void =>
  partValidations(sheet, range => without(range, area))

/**
 * Gives the cells of some ranges a rule for what may be typed; it counts before those they have. Its formulas are
 * written for the cell `from`. Where cells beside them have the same rule, it stays one.
 */
export function validate(sheet: Sheet, ranges: readonly Rect[], rule: Omit<Validation, 'range'>, from: CellPos): void {
  const others = sheet.validations.filter(({ range }) => !ranges.some(own => contains(own, range)))
  const added = ranges.map(range => ({ ...movedRule(rule, from, firstCell(range)), range: { ...range } }))
  sheet.validations = [...added.reverse(), ...others]
  joinValidations(sheet, added)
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

/** Whether a conditional format says of its cells what another one, written for the cell `from`, says of its own. */
export function isSameCondition(own: ConditionalFormat, rule: ConditionalFormat, from: CellPos): boolean {
  const [base] = own.ranges
  if (!base || own.type !== rule.type) return false
  const moved = copyOf(rule)
  mapConditionFormulas(moved, tree => moveNameAst(tree, base.r1 - from.r, base.c1 - from.c))
  return saying(own) === saying(moved)
}

/** Gives a rule other cells; its formulas go on meaning the same beside each. False when there are none. */
export function giveRanges(rule: ConditionalFormat, ranges: readonly Rect[]): boolean {
  const [before] = rule.ranges
  const now = joined(ranges)
  // They are written for the first cell of the first range, which stays the first where it can.
  const same = now.findIndex(({ r1, c1 }) => r1 === before?.r1 && c1 === before.c1)
  if (same > 0) now.unshift(...now.splice(same, 1))
  const [first] = now
  rule.ranges = now
  if (first && before && same < 0) {
    // What lies above the first cell is at the far end of the sheet.
    mapConditionFormulas(rule, tree => moveNameAst(tree, first.r1 - before.r1, first.c1 - before.c1))
  }
  return first !== undefined
}

/** Takes the conditional formats from the cells of a rectangle, except for those that are `staying`. */
export function clearConditions(sheet: Sheet, area: Rect, staying: ReadonlySet<ConditionalFormat> = new Set()): void {
  sheet.condFormats = sheet.condFormats.filter(
    rule =>
      staying.has(rule) ||
      !rule.ranges.some(range => overlaps(range, area)) ||
      giveRanges(
        rule,
        rule.ranges.flatMap(range => without(range, area)),
      ),
  )
}

/** Takes all rules from the cells of a rectangle. */
export function clearRules(sheet: Sheet, area: Rect): void {
  clearConditions(sheet, area)
  clearValidations(sheet, area)
}

/** Takes all rules from the cells of some ascending rows in some columns. */
export function clearRulesInRows(sheet: Sheet, rows: readonly number[], columns: Pick<Rect, 'c1' | 'c2'>): void {
  const partsOf = (range: Rect): Rect[] => withoutRows(range, rows, columns)
  sheet.condFormats = sheet.condFormats.filter(rule => {
    const parts = rule.ranges.map(partsOf)
    return parts.every(([part], i) => part === rule.ranges[i]) || giveRanges(rule, parts.flat())
  })
  partValidations(sheet, partsOf)
}

/** Makes the rules of an area whole again, whose cells were parted by rows that have gone. */
export function joinRules(sheet: Sheet, area: Rect): void {
  for (const rule of sheet.condFormats) {
    if (rule.ranges.length > 1 && rule.ranges.some(range => overlaps(range, area))) giveRanges(rule, rule.ranges)
  }
  const whole: Validation[] = []
  for (const rule of sheet.validations) {
    // The parts of a rule follow each other.
    const last = whole.at(-1)
    const isPart =
      last?.type === rule.type &&
      overlaps(rule.range, area) &&
      areBeside(last.range, rule.range) &&
      saying(movedRule(rule, firstCell(rule.range), firstCell(last.range))) === saying(last)
    if (!isPart) whole.push(rule)
    else {
      const [range] = joined([last.range, rule.range])
      whole[whole.length - 1] = { ...movedRule(last, firstCell(last.range), firstCell(range!)), range: range! }
    }
  }
  sheet.validations = whole
}

/**
 * Has the rules that all records of an area follow hold for its blank rows, too: a record that was moved away left them
 * without, and others may come to stand there.
 */
export function spanBlankRows(sheet: Sheet, area: Rect): void {
  const isBlank = ({ r1, r2 }: Rect): boolean => sheet.filled().columnsIn({ ...area, r1, r2 }).length === 0
  /** The rows that ranges of the same columns leave out if all of them are blank; none otherwise. */
  const blankBetween = (parts: readonly Rect[]): Rect[] => {
    const left: Rect[] = []
    let r1 = area.r1
    for (const part of [...parts].sort((a, b) => a.r1 - b.r1)) {
      if (part.r1 > r1) left.push({ ...part, r1, r2: part.r1 - 1 })
      r1 = Math.max(r1, part.r2 + 1)
    }
    if (r1 <= area.r2) left.push({ ...parts[0]!, r1, r2: area.r2 })
    return left.every(isBlank) ? left : []
  }
  const leftOut = (ranges: readonly Rect[]): Rect[] => {
    const parts = ranges.flatMap(range => sharedPart(range, area))
    return [...Map.groupBy(parts, ({ c1, c2 }) => KEY(c1, c2)).values()].flatMap(blankBetween)
  }
  for (const rule of sheet.condFormats) {
    const blank = leftOut(rule.ranges)
    if (blank.length > 0) giveRanges(rule, [...rule.ranges, ...blank])
  }
  const own = sheet.validations.filter(({ range }) => overlaps(range, area))
  for (const [rule, ranges] of rangesOfSame(own)) {
    if (ranges[0] !== rule.range) continue
    const blank = leftOut(ranges)
    const { range, ...rest } = rule
    if (blank.length > 0) validate(sheet, blank, rest, firstCell(range))
  }
}
