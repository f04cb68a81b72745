// Sheets as printed pages. One layout and one painter serve the preview, printers and PDF files.
import type { PaperName, PrintRequest } from '../../../../bridge.ts'
import { nowSerial } from '../../../engine/core/index.ts'
import { messageOf } from '../../../engine/core/texts.ts'
import { picturesIn } from '../../../engine/drawing/pictures.ts'
import { objectsOf } from '../../../engine/drawing/shape/order.ts'
import type { ThreeTexts } from '../../../engine/pages/header-texts.ts'
import type { PageLayout } from '../../../engine/pages/layout.ts'
import { PAPERS } from '../../../engine/pages/paper.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { extend } from '../../compose.ts'
import { pictureReady } from '../../sheet/painting/pictures.ts'
import { toast } from '../../widgets/index.ts'
import { cutTexts } from './cut-texts.ts'
import { documentEnd, documentStart, ownFonts, pageMarkup, sharedMarkup, titleOf } from './document.ts'
import { Printer } from './index.ts'
import { PagePainter } from './page-painter.ts'
import { PaperContext } from './paper-context.ts'
import { webPage } from './web-page.ts'

/** What the Print view asks for. */
export type PrintSettings = Pick<PrintRequest, 'copies' | 'duplex' | 'collate' | 'deviceName'>

/** Called while a long document is made. */
export type Progress = (done: number, pages: number) => void

/** Pages of one document: laying it out needs megabytes for each. */
const PAGES_AT_ONCE = 150
/** Milliseconds of work between two moments in which people can go on typing. */
const STEP = 25

/** Waits for other work of the window whenever a step has taken long enough; else there is nothing to wait for. */
function pacer(): () => Promise<void> | undefined {
  let since = performance.now()
  return () => {
    if (performance.now() - since < STEP) return undefined
    return new Promise(resolve =>
      setTimeout(() => {
        since = performance.now()
        resolve()
      }, 0),
    )
  }
}

/** Resolves once all pictures of a sheet can be painted, or can never be. */
export async function picturesReady(sheet: Sheet): Promise<void> {
  await Promise.all(picturesIn(objectsOf(sheet)).map(pictureReady))
}

const isPaper = (name: string): name is PaperName => PAPERS.has(name)

/** The pages of a sheet, each painted when it is asked for. */
export class PrintedPages {
  readonly layout: PageLayout
  private readonly printer: Printer
  private readonly sheet: Sheet
  private readonly context: PaperContext
  private readonly painter: PagePainter
  private readonly now = nowSerial()

  constructor(printer: Printer, sheet: Sheet, layout: PageLayout, prefix: string) {
    this.printer = printer
    this.sheet = sheet
    this.layout = layout
    this.context = new PaperContext(prefix)
    this.painter = new PagePainter(printer.app, sheet, layout, this.context)
  }
  get count(): number {
    return this.layout.list.length
  }
  /** The markup of a page, with the pictures that no page before it has shown. */
  page(i: number): string {
    const { printer, sheet, layout, now } = this
    const first = Math.trunc(Number(layout.setup.firstPage)) || 1
    const facts = { page: first + i, pages: this.count, file: printer.app.fileName, sheet: sheet.name, now }
    const texts = (which: 'header' | 'footer'): ThreeTexts => printer.headerTexts(which, layout.setup[which], facts)
    const content = this.painter.paint(layout.list[i]!, texts('header'), texts('footer'))
    return sharedMarkup(this.painter.takePictures()) + pageMarkup(layout, content)
  }
  /** The next page begins a document of its own. */
  startDocument(): void {
    this.painter.forgetPictures()
  }
  /** The styles of all texts painted so far. */
  styles(): string {
    return this.context.styleSheet()
  }
}

let lastPrefix = 0

/** The pages of a sheet, to look at or to print; null when there is nothing to print. */
export function pagesOf(printer: Printer, sheet: Sheet): PrintedPages | null {
  sheet.wb.finishResults()
  const layout = printer.pageBreaks(sheet)
  return layout && new PrintedPages(printer, sheet, layout, `p${++lastPrefix}-`)
}

/** The pages of a sheet as HTML documents with at most this many pages each; none when there is nothing to print. */
async function documents(printer: Printer, sheet: Sheet, most: number, progress?: Progress): Promise<string[]> {
  await picturesReady(sheet)
  const pages = pagesOf(printer, sheet)
  if (!pages) return []
  // A page painted for nothing: the texts of cells may need a font that has not been shown yet.
  pagesOf(printer, sheet)?.page(0)
  const start = documentStart(titleOf(sheet.wb, printer.app.fileName), pages.layout, await ownFonts())
  const pause = pacer()
  const documents: string[] = []
  let parts = [start]
  for (let i = 0; i < pages.count; i++) {
    if (i > 0 && i % most === 0) {
      documents.push(parts.join('') + documentEnd(pages.styles()))
      parts = [start]
      pages.startDocument()
    }
    parts.push(pages.page(i))
    const paused = pause()
    if (!paused) continue
    progress?.(i + 1, pages.count)
    await paused
  }
  progress?.(pages.count, pages.count)
  const cut = cutTexts(printer.app, sheet, pages.layout)
  if (cut) toast(cut, 10_000)
  return [...documents, parts.join('') + documentEnd(pages.styles())]
}

const operations = {
  /** A sheet as an HTML document: in pages, or with `page` false as one long table for browsers. */
  async htmlForSheet(this: Printer, sheet: Sheet, { page = true }: { page?: boolean } = {}): Promise<string> {
    await this.app.fitAllRows()
    if (page) return (await documents(this, sheet, Infinity))[0] ?? ''
    await picturesReady(sheet)
    return webPage(this.app, sheet, pacer())
  },

  /** Writes the active sheet as a PDF file; tells the user when that fails. */
  async exportPdf(this: Printer, path: string): Promise<boolean> {
    const { app } = this
    const failed = (reason: unknown): false => {
      void app.dialogs.alert(`Quintabel couldn't create the PDF.\n\n${messageOf(reason)}`)
      return false
    }
    const layout = this.pageBreaks(app.sheet)
    if (!layout) return failed(this.whyNoPages(app.sheet))
    const { landscape, paper } = layout.setup
    const count = layout.list.length
    if (count > PAGES_AT_ONCE) {
      toast(
        `This PDF has ${count.toLocaleString('en-US')} pages and takes a while to create. You can keep working.`,
        7000,
      )
    }
    try {
      const html = await documents(this, app.sheet, PAGES_AT_ONCE)
      const answer = await app.api.printPdf({ html, path, landscape, pageSize: isPaper(paper) ? paper : 'Letter' })
      return 'error' in answer ? failed(answer.error) : true
    } catch (failure) {
      return failed(failure)
    }
  },
  /** Prints the active sheet. Resolves to null when the printer has it, else to the reason why not. */
  async print(this: Printer, settings: PrintSettings, progress?: Progress): Promise<string | null> {
    const { app } = this
    const layout = this.pageBreaks(app.sheet)
    if (!layout) return this.whyNoPages(app.sheet)
    try {
      const html = await documents(this, app.sheet, PAGES_AT_ONCE, progress)
      const { landscape, paper } = layout.setup
      const pageSize = isPaper(paper) ? paper : 'Letter'
      const { ok, reason } = await app.api.print({ html, landscape, pageSize, name: app.fileName, ...settings })
      return ok ? null : (reason ?? 'The document could not be printed.')
    } catch (failure) {
      return messageOf(failure)
    }
  },
}
type Printing = typeof operations
declare module './index.ts' {
  interface Printer extends Printing {}
}

export function installPrinting(): void {
  extend(Printer, operations)
}
