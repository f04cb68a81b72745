// Rules for the selected cells: what may be typed into them, and formats that depend on their values.
import { clearConditions, clearValidations, conditionFor, validate } from '../../../engine/rules/placing.ts'
import type { Rect } from '../../../engine/types.ts'
import type { ConditionalFormat, Validation } from '../../../engine/workbook/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenForNumbers } from '../../sheet/fitting/columns.ts'
import { besideCells, type Scope, settingOf } from '../../window/undo/index.ts'

/**
 * A conditional format for the selected cells. Its formulas are written for the first cell of the current range, and
 * kept as the first of all ranges sees them.
 */
export const ruleForSelection = (app: App, rule: Omit<ConditionalFormat, 'id' | 'ranges'>): ConditionalFormat =>
  conditionFor(app.sel.ranges, rule, { r: app.range.r1, c: app.range.c1 })

/** The scope of a change to the rules of some cells: it changes how those look. */
export const rulesOf = (sheet: Sheet, rects: readonly Rect[]): Scope => ({
  ...besideCells(sheet),
  changes: [{ type: 'formats', sheet, rects }],
})

const operations = {
  /**
   * Gives the selected cells a rule for what may be typed, in the place of those they have; none takes them away.
   * Its formulas are written for the active cell.
   */
  setValidation(this: App, rule?: Omit<Validation, 'range'>): void {
    const { sheet } = this
    const apply = (): void => {
      if (rule) validate(sheet, this.sel.ranges, rule, this.sel.active)
      else for (const range of this.sel.ranges) clearValidations(sheet, range)
    }
    this.act('Data Validation', settingOf(sheet, 'validations'), apply, () => this.setValidation(rule))
  },
  /** Puts a rule for the selected cells before the others of the sheet. */
  cfAdd(this: App, rule: Omit<ConditionalFormat, 'ranges'>): void {
    const { sheet } = this
    const apply = (): void => {
      sheet.condFormats = [ruleForSelection(this, rule), ...sheet.condFormats]
      if (rule.type !== 'iconSet') return
      // Icons take room from the numbers. Earlier results of the rules don't know them.
      this.version++
      for (const range of this.sel.ranges) widenForNumbers(this, sheet, range)
    }
    this.act('Conditional Formatting', rulesOf(sheet, this.sel.ranges), apply, () => this.cfAdd(rule))
  },
  /** Removes the conditional formats of the selected cells, or of the whole sheet. */
  cfClear(this: App, where: 'selection' | 'sheet'): void {
    const { sheet } = this
    const clear = (): void => {
      if (where === 'sheet') sheet.condFormats = []
      else for (const range of this.sel.ranges) clearConditions(sheet, range)
    }
    const cleared = where === 'sheet' ? sheet.condFormats.flatMap(({ ranges }) => ranges) : this.sel.ranges
    this.act('Clear Rules', rulesOf(sheet, cleared), clear, () => this.cfClear(where))
  },
}
type Rules = typeof operations
declare module '../../app.ts' {
  interface App extends Rules {}
}

export function installRuleOperations(app: typeof App): void {
  extend(app, operations)
}
