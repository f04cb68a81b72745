// Sheets as pages: page breaks, printable documents and PDF files.
import type { Rect } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { markAsStandIns } from '../compose.ts'

/** How a sheet falls into pages. */
export interface PageLayout {
  area: Rect
  /** Pages in print order. */
  list: Rect[]
  /** First row and column of every page row and page column but the first. */
  rowBreaks: number[]
  colBreaks: number[]
}

export class Printer {
  readonly app: App
  constructor(app: App) {
    this.app = app
  }
  /** Null when the sheet cannot be laid out. */
  pageBreaks(sheet: Sheet): PageLayout | null {
    return null
  }
  /** The sheet as an HTML document, in pages unless `page` is false. */
  htmlForSheet(sheet: Sheet, options?: { page?: boolean }): string {
    return ''
  }
  /** Writes the active sheet as a PDF file; tells the user when that fails. */
  async exportPdf(path: string): Promise<boolean> {
    return false
  }
}
markAsStandIns(Printer.prototype.exportPdf, Printer.prototype.htmlForSheet)
