// Laid-out documents on paper and in PDF files.
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { PaperName, PrintRequest } from '../bridge.ts'
import { CAN_PRINT_FILES, listPrinters, type Paper, type PrintJob, printFile } from '../toolkit/index.ts'
import type { Handlers, Host, HostWindow } from './requests.ts'
import { reasonOf, writeWhole } from './write-file.ts'

const MM = 1 / 25.4

/** Width and height in inches, and what printers call it. */
const PAPERS: Record<PaperName, [width: number, height: number, media: string]> = {
  Letter: [8.5, 11, 'na_letter_8.5x11in'],
  Legal: [8.5, 14, 'na_legal_8.5x14in'],
  Tabloid: [11, 17, 'na_ledger_11x17in'],
  Executive: [7.25, 10.5, 'na_executive_7.25x10.5in'],
  A3: [297 * MM, 420 * MM, 'iso_a3_297x420mm'],
  A4: [210 * MM, 297 * MM, 'iso_a4_210x297mm'],
  A5: [148 * MM, 210 * MM, 'iso_a5_148x210mm'],
  B5: [176 * MM, 250 * MM, 'iso_b5_176x250mm'],
}

const paperOf = (name: PaperName | undefined) => PAPERS[name ?? 'Letter'] ?? PAPERS.Letter

/** Paper for a document; a page size that the document names itself comes first. */
function paper(name: PaperName | undefined, landscape = false): Paper {
  const [width, height] = paperOf(name)
  return { width, height, landscape }
}

const SIDES = {
  simplex: 'one-sided',
  longEdge: 'two-sided-long-edge',
  shortEdge: 'two-sided-short-edge',
} as const

const jobOf = ({ name, pageSize, deviceName, copies, duplex, collate }: PrintRequest): PrintJob => ({
  name: name || 'Quintabel',
  media: paperOf(pageSize)[2],
  printer: deviceName ?? '',
  copies: Math.max(1, Math.round(copies ?? 1) || 1),
  collate: collate !== false,
  sides: SIDES[duplex ?? 'simplex'] ?? SIDES.simplex,
})

function questionFor({ printer, copies }: PrintJob): string {
  const what = copies === 1 ? 'this document' : `${copies} copies of this document`
  return `Print ${what} on ${printer ? `"${printer}"` : 'the default printer'}?`
}

/** Why a printer did not take a job, in the words of the system's printing program. */
function refusalOf(failure: unknown): string {
  if (failure instanceof Error && 'code' in failure && failure.code === 'ENOENT') {
    return 'This computer has no printing service.'
  }
  const words = failure instanceof Error && 'stderr' in failure ? String(failure.stderr).trim() : ''
  return words.replace(/^lp: /, '') || reasonOf(failure)
}

/** Writing PDF files and printing. */
export function printing(host: Host): Handlers {
  const printAsFile = async (
    { view }: HostWindow,
    request: PrintRequest,
  ): Promise<{ ok: boolean; reason?: string }> => {
    const job = jobOf(request)
    if (!job.printer && (await listPrinters().catch(() => null))?.length === 0) {
      return { ok: false, reason: 'This computer has no printer.' }
    }
    const question = { message: questionFor(job), yes: 'Print', no: 'Cancel', isHarmless: true, parent: view }
    if (!(await host.dialogs.confirm(question))) {
      return { ok: false, reason: 'Printing was cancelled.' }
    }
    const pdf = await host.desktop.pdf(request.html, paper(request.pageSize, request.landscape))
    const folder = await mkdtemp(join(tmpdir(), 'quintabel-print-'))
    try {
      const path = join(folder, 'document.pdf')
      await writeFile(path, pdf)
      await printFile(path, job)
      return { ok: true }
    } catch (failure) {
      return { ok: false, reason: refusalOf(failure) }
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }

  return {
    async printPdf(_, { html, path, landscape, pageSize }) {
      try {
        await writeWhole(path, await host.desktop.pdf(html, paper(pageSize, landscape)))
        return { ok: true }
      } catch (failure) {
        return { error: reasonOf(failure) }
      }
    },
    async print(window, request) {
      if (CAN_PRINT_FILES) return printAsFile(window, request)
      // One page takes them all: the browser reads on over the beginnings of the others.
      await host.desktop.printDialog(typeof request.html === 'string' ? request.html : request.html.join(''))
      return { ok: true }
    },
    async printers() {
      if (!CAN_PRINT_FILES) return null
      const printers = await listPrinters().catch(() => [])
      return printers.map(({ name, isDefault }) => ({ name, displayName: name, isDefault }))
    },
  }
}
