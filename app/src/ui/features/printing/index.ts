// Sheets on paper. What everything asks for, where the pages of a sheet begin and end, is here; painting them for the
// preview, printers and PDF files loads with the first printing.

import { MAX_ROWS } from '../../../engine/core/index.ts'
import { type PageFacts, printedParts, type ThreeTexts } from '../../../engine/pages/header-texts.ts'
import { layOutPages, type PageLayout } from '../../../engine/pages/layout.ts'
import { printedArea } from '../../../engine/pages/printed-area.ts'
import { markHeaderFooter } from '../../../engine/workbook/labels.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { textEnds } from './text-ends.ts'

export class Printer {
  readonly app: App
  private known: { sheet: Sheet; version: number; stamp: number; layout: PageLayout | null } | null = null

  constructor(app: App) {
    this.app = app
  }

  /** How a sheet falls into pages; null when it has nothing to print or cannot be laid out. */
  pageBreaks(sheet: Sheet): PageLayout | null {
    this.app.fitRows(sheet, 0, MAX_ROWS - 1)
    const { version } = this.app
    const { known } = this
    if (known?.sheet === sheet && known.version === version && known.stamp === sheet.stamp) return known.layout
    let layout: PageLayout | null = null
    try {
      layout = layOutPages(sheet, textEnds(this.app, sheet))
    } catch (failure) {
      console.error(failure)
    }
    this.known = { sheet, version, stamp: sheet.stamp, layout }
    return layout
  }
  /** Why a sheet has no pages, for the user. */
  whyNoPages(sheet: Sheet): string {
    return printedArea(sheet)
      ? `"${sheet.name}" would take far too many pages. Set a print area first.`
      : `There is nothing to print on "${sheet.name}".`
  }
  /** The texts of a page's header or footer as they are printed, with that of the workbook's label. */
  headerTexts(which: 'header' | 'footer', text: string, facts: PageFacts): ThreeTexts {
    return markHeaderFooter(printedParts(text, facts), this.app.wb.sensitivity?.[which] ?? '')
  }
}
