// Rules for the selected cells: what may be typed into them, and formats that depend on their values.
import { contains } from '../../engine/edit/rects.ts'
import { moveNameAst } from '../../engine/parser/index.ts'
import type { Rect } from '../../engine/types.ts'
import type { ConditionalFormat, Validation } from '../../engine/workbook/records.ts'
import { mapConditionFormulas, mapValidationFormulas } from '../../engine/workbook/rule-formulas.ts'
import type { CellPos } from '../../engine/workbook/selection.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { besideCells } from '../window/undo/index.ts'
import { withoutRanges } from './clear.ts'

/** Conditional formats are told apart by the moment when they were made. */
const newId = (): string => String(Date.now() + Math.random())

/** A copy of a validation rule for one cell, which reads in another cell as it does there. */
function movedRule<R extends Partial<Validation>>(rule: R, from: CellPos, to: CellPos): R {
  const copy = structuredClone(rule)
  mapValidationFormulas(copy, tree => moveNameAst(tree, to.r - from.r, to.c - from.c))
  return copy
}
const firstCell = ({ r1, c1 }: Rect): CellPos => ({ r: r1, c: c1 })

/** A validation rule with its formulas as they read in a cell; they are kept as the first cell of its range sees them. */
export const ruleSeenFrom = <R extends Partial<Validation>>(rule: R, cell: CellPos): R =>
  rule.range ? movedRule(rule, firstCell(rule.range), cell) : rule

/**
 * A conditional format for the selected cells. Its formulas are written for the first cell of the current range, and
 * kept as the first of all ranges sees them.
 */
export function ruleForSelection(app: App, rule: Omit<ConditionalFormat, 'id' | 'ranges'>): ConditionalFormat {
  const ranges = app.sel.ranges.map(range => ({ ...range }))
  const added = { ...structuredClone(rule), id: newId(), ranges }
  const from = firstCell(app.range)
  const to = firstCell(ranges[0]!)
  mapConditionFormulas(added, tree => moveNameAst(tree, to.r - from.r, to.c - from.c))
  return added
}

const operations = {
  /**
   * Gives the selected cells a rule for what may be typed, in the place of those they have; none takes them away.
   * Its formulas are written for the active cell.
   */
  setValidation(this: App, rule?: Omit<Validation, 'range'>): void {
    const { sheet } = this
    const apply = (): void => {
      const { active } = this.sel
      const ranges = this.sel.ranges.map(range => ({ ...range }))
      const kept = sheet.validations.filter(({ range }) => !ranges.some(own => contains(own, range)))
      const added = rule ? ranges.map(range => ({ ...movedRule(rule, active, firstCell(range)), range })).reverse() : []
      sheet.validations = [...added, ...kept]
    }
    this.act('Data Validation', besideCells(sheet), apply, () => this.setValidation(rule))
  },
  /** Puts a rule for the selected cells before the others of the sheet. */
  cfAdd(this: App, rule: Omit<ConditionalFormat, 'ranges'>): void {
    const { sheet } = this
    const apply = (): void => {
      sheet.condFormats = [ruleForSelection(this, rule), ...sheet.condFormats]
    }
    this.act('Conditional Formatting', besideCells(sheet), apply, () => this.cfAdd(rule))
  },
  /** Removes the conditional formats of the selected cells, or of the whole sheet. */
  cfClear(this: App, where: 'selection' | 'sheet'): void {
    const { sheet } = this
    const clear = (): void => {
      if (where === 'sheet') sheet.condFormats = []
      else
        for (const range of this.sel.ranges) {
          sheet.condFormats = sheet.condFormats.filter(rule => withoutRanges(rule, range))
        }
    }
    this.act('Clear Rules', besideCells(sheet), clear, () => this.cfClear(where))
  },
}
type Rules = typeof operations
declare module '../app.ts' {
  interface App extends Rules {}
}

export function installRules(app: typeof App): void {
  extend(app, operations)
}
