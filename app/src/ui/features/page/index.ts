// How a sheet goes on paper: page setup, print area and page breaks.
import { choosePrintArea, hasAreaFormula } from '../../../engine/pages/printed-area.ts'
import { type PageSetup, type PageSetupChange, pageSetupOf } from '../../../engine/workbook/page-setup.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { besideCells, WORKBOOK } from '../../window/undo/index.ts'

/** Positions in order, each once. */
const ordered = (positions: Iterable<number>): number[] => [...new Set(positions)].sort((a, b) => a - b)

const operations = {
  /** The page setup that the active sheet keeps: changing the record changes the sheet. */
  pageSetup(this: App): PageSetup {
    const setup = { ...pageSetupOf(this.sheet) }
    this.sheet.pageSetup = setup
    return setup
  },
  /** Changes some of the active sheet's page setup; margins that are not given stay. */
  setPageSetup(this: App, change: PageSetupChange): void {
    const { sheet } = this
    this.act(
      'Page Setup',
      besideCells(sheet),
      () => {
        const setup = pageSetupOf(sheet)
        sheet.pageSetup = { ...setup, ...change, margins: { ...setup.margins, ...change.margins } }
      },
      () => this.setPageSetup(change),
    )
    this.pagesChanged()
  },
  /** Prints only the selected cells of the active sheet, or all of it again. */
  setPrintArea(this: App, set: boolean): void {
    if (set && this.refusesCells()) return
    const { sheet } = this
    const area = set ? this.clipRange(this.range) : null
    const label = set ? 'Set Print Area' : 'Clear Print Area'
    const done = this.act(
      label,
      // Such a formula is a name of the workbook.
      hasAreaFormula(sheet) ? WORKBOOK : besideCells(sheet),
      () => choosePrintArea(sheet, area),
      () => this.setPrintArea(set),
    )
    if (set && done) this.tellOthersLeft()
    this.pagesChanged()
  },
  /** Starts a new page at the active cell, takes that back, or takes all such breaks back. */
  pageBreak(this: App, change: 'insert' | 'remove' | 'reset'): void {
    if (change !== 'reset' && this.refusesCells()) return
    const { sheet } = this
    const { r, c } = this.startOfRange()
    const apply = (): void => {
      const { rows, cols } = sheet.breaks ?? { rows: [], cols: [] }
      if (change === 'reset') sheet.breaks = null
      else if (change === 'remove') sheet.breaks = { rows: rows.filter(i => i !== r), cols: cols.filter(i => i !== c) }
      else sheet.breaks = { rows: ordered(r > 0 ? [...rows, r] : rows), cols: ordered(c > 0 ? [...cols, c] : cols) }
    }
    this.act('Page Break', besideCells(sheet), apply, () => this.pageBreak(change))
    this.pagesChanged()
    if (this.viewMode !== 'pagebreak') toast('Page break set. Use View > Page Break Preview to see the pages.')
  },
}
type PageCommands = typeof operations
declare module '../../app.ts' {
  interface App extends PageCommands {}
}

export function installPageCommands(app: typeof App): void {
  extend(app, operations)
}
