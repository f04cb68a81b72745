// Finished documents out of sight: an invisible browser of its own lays one out and gives a PDF. It has no
// network, runs no scripts of the document, and is gone with the document.
import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { Readable, Writable } from 'node:stream'
import { joinPdfs } from './join-pdf.ts'
import { Connection, PIPE_FLAG, type Report, START_FLAGS } from './protocol.ts'

/** Paper for documents that name none themselves; sizes in inches. */
export interface Paper {
  width: number
  height: number
  landscape: boolean
}

/** A page that shows what is written into it, and nothing from elsewhere. */
export const EMPTY_DOCUMENT = {
  html: '<!doctype html>',
  policy: "default-src 'none'; img-src data: blob:; font-src data:; style-src 'unsafe-inline' data:",
}

const ADDRESS = 'https://document.localhost/'
const PIECE = 8_000_000

/** Script texts that put a document into an empty page; in pieces, because documents hold pictures. */
export function writingScripts(html: string): string[] {
  const scripts = ['document.open(); 0']
  for (let i = 0; i < html.length; i += PIECE) {
    scripts.push(`document.write(${JSON.stringify(html.slice(i, i + PIECE))}); 0`)
  }
  return [
    ...scripts,
    'document.close(); 0',
    `new Promise(done => document.readyState === 'complete' ? done() : addEventListener('load', done))`,
    // By itself the browser begins to load a font when it first draws a letter, which may be too late.
    'Promise.all([...document.fonts].map(font => font.load())).then(() => 0, () => 0)',
  ]
}

/**
 * Lays documents out, one after the other, and gives them as one PDF. Their own page sizes come before the paper.
 * Divide thousands of pages: the browser needs megabytes for each one while it lays out.
 */
export async function renderPdf(
  browser: string,
  profile: string,
  html: string | readonly string[],
  paper: Paper,
): Promise<Buffer> {
  const folder = mkdtempSync(`${profile}-document-`)
  const root = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const flags = ['--headless=new', PIPE_FLAG, ...START_FLAGS, `--user-data-dir=${folder}`, '--no-first-run', ...root]
  const child = spawn(browser, [...flags, 'about:blank'], { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] })
  const ended = new Promise(resolve => child.once('close', resolve))
  try {
    return joinPdfs(await printIn(child, typeof html === 'string' ? [html] : html, paper))
  } finally {
    child.kill()
    await ended
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function printIn(child: ChildProcess, documents: readonly string[], paper: Paper): Promise<Buffer[]> {
  const [, , , input, output] = child.stdio
  if (!(input instanceof Writable) || !(output instanceof Readable)) throw new Error('The browser cannot be reached.')
  let session = ''
  let attached: () => void = () => {}
  let empty = Promise.withResolvers<void>()
  const isAttached = new Promise<void>(resolve => {
    attached = resolve
  })

  const receive = (report: Report): void => {
    if (report.method === 'Target.attachedToTarget' && report.params.targetInfo.type === 'page') {
      session = report.params.sessionId
      attached()
    }
    if (report.method === 'Page.loadEventFired') empty.resolve()
    if (report.method !== 'Fetch.requestPaused') return
    const { requestId, request } = report.params
    const answer =
      request.url === ADDRESS
        ? connection.send('Fetch.fulfillRequest', { requestId, responseCode: 200, ...emptyPage() }, session)
        : connection.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' }, session)
    answer.catch(() => {})
  }
  const connection = new Connection(input, output, receive)
  await connection.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true })
  await isAttached
  await connection.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }, session)
  await connection.send('Page.enable', {}, session)
  const pdfs: Buffer[] = []
  for (const html of documents) {
    // A new page each time: the browser lets go of the one before it.
    empty = Promise.withResolvers()
    await connection.send('Page.navigate', { url: ADDRESS }, session)
    await empty.promise
    for (const expression of writingScripts(html)) {
      await connection.send('Runtime.evaluate', { expression, awaitPromise: true }, session)
    }
    pdfs.push(await printPage(connection, session, paper))
  }
  return pdfs
}

async function printPage(
  connection: Connection,
  session: string,
  { width, height, landscape }: Paper,
): Promise<Buffer> {
  const { stream } = await connection.send(
    'Page.printToPDF',
    {
      landscape,
      printBackground: true,
      preferCSSPageSize: true,
      paperWidth: width,
      paperHeight: height,
      marginTop: 0,
      marginBottom: 0,
      marginLeft: 0,
      marginRight: 0,
      // Marks for every single text of a sheet take several times as long as the text itself.
      generateTaggedPDF: false,
      transferMode: 'ReturnAsStream',
    },
    session,
  )
  const pieces: Buffer[] = []
  for (let end = false; !end; ) {
    const { data, base64Encoded, eof } = await connection.send('IO.read', { handle: stream, size: PIECE }, session)
    pieces.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'))
    end = eof
  }
  return madeByUs(Buffer.concat(pieces))
}

/** What a document says of the program that made it; brackets inside are escaped. */
const CREATOR = /^\/Creator \((?:\\[\s\S]|[^\\()])*\)/

/**
 * Names Quintabel as the program that made a document. Its length stays: the document lists the places of its parts.
 */
function madeByUs(pdf: Buffer): Buffer {
  const at = pdf.indexOf('/Creator (')
  const [own] = (at >= 0 && CREATOR.exec(pdf.toString('latin1', at, at + 1000))) || []
  // Without the blank it fits in the place of the shortest name of a browser.
  const ours = '/Creator(Quintabel)'
  if (own && own.length >= ours.length) pdf.write(ours.padEnd(own.length), at, 'latin1')
  return pdf
}

const emptyPage = () => ({
  responseHeaders: [
    { name: 'Content-Type', value: 'text/html; charset=utf-8' },
    { name: 'Content-Security-Policy', value: EMPTY_DOCUMENT.policy },
  ],
  body: Buffer.from(EMPTY_DOCUMENT.html).toString('base64'),
})
