// Rules for the selected cells: what may be typed into them, and formats that depend on their values.
import { contains } from '../../engine/edit/rects.ts'
import type { ConditionalFormat, Validation } from '../../engine/workbook/records.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { besideCells } from '../window/undo/index.ts'
import { withoutRanges } from './clear.ts'

/** Conditional formats are told apart by the moment when they were made. */
const newId = (): string => String(Date.now() + Math.random())

const operations = {
  /** Gives the selected cells a rule for what may be typed, in the place of those they have; none takes them away. */
  setValidation(this: App, rule?: Omit<Validation, 'range'>): void {
    const { sheet } = this
    const apply = (): void => {
      const ranges = this.sel.ranges.map(range => ({ ...range }))
      const kept = sheet.validations.filter(({ range }) => !ranges.some(own => contains(own, range)))
      const added = rule ? ranges.map(range => ({ ...structuredClone(rule), range })).reverse() : []
      sheet.validations = [...added, ...kept]
    }
    this.act('Data Validation', besideCells(sheet), apply, () => this.setValidation(rule))
  },
  /** Puts a rule for the selected cells before the others of the sheet. */
  cfAdd(this: App, rule: Omit<ConditionalFormat, 'ranges'>): void {
    const { sheet } = this
    const apply = (): void => {
      const ranges = this.sel.ranges.map(range => ({ ...range }))
      sheet.condFormats = [{ ...structuredClone(rule), id: newId(), ranges }, ...sheet.condFormats]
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
