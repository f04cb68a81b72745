// Opening and saving a workbook of 1,000,000 rows and of a tenth of that in the real program, against what the
// platform needs for the same text, and how long a recovery copy keeps a person who types waiting. Opening a
// workbook package with a worker that unpacks it, against without one.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gunzipSync, gzipSync } from 'node:zlib'
import { installBridge } from '../app/host/bridge-script.ts'
import { WorkbookHost } from '../app/host/host.ts'
import { pageFiles } from '../app/host/page-files.ts'
import { services } from '../app/host/services.ts'
import { writeXlsx } from '../app/src/engine/files/package/index.ts'
import { Workbook } from '../app/src/engine/index.ts'
import { Desktop, findBrowser, MISSING_BROWSER } from '../app/toolkit/index.ts'
import { expect } from './measure.ts'

const root = mkdtempSync(join(tmpdir(), 'quintabel-large-'))
const documents = join(root, 'Documents')
mkdirSync(documents)
const folders = { data: join(root, 'data'), documents, resources: join(root, 'resources') }

/** Three constants and two formulas in each row. */
function writeWorkbook(path: string, rows: number): void {
  const cells: string[] = []
  for (let r = 0; r < rows; r++) {
    const inputs = [r + 1, `Order ${r % 977}`, (r * 7919) % 100_003, `=A${r + 1}*2`, `=C${r + 1}+D${r + 1}`]
    for (const [c, input] of inputs.entries()) cells.push(`[${r},${c},"${input}",-1]`)
  }
  writeFileSync(path, gzipSync(`{"app":"Quintabel","version":1,"sheets":[{"name":"Sheet1","cells":[${cells}]}]}`))
}

/** Runs in the page: milliseconds that the platform takes to read and to pack the text of a file. */
async function platform(path: string): Promise<[number, number]> {
  const file = await quintabel?.readFile(path)
  const text = file && 'text' in file ? file.text : ''
  const start = performance.now()
  JSON.parse(text)
  const parsed = performance.now()
  const packed = new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))
  await new Response(packed).arrayBuffer()
  return [parsed - start, performance.now() - parsed]
}

/** Runs in the page: milliseconds of reading a package, with a worker that unpacks its sheet and without one. */
async function packages(path: string): Promise<[number, number]> {
  const file = await quintabel?.readFile(path)
  if (!file || 'error' in file) return [0, 0]
  const { Worker } = globalThis
  const quickest: [number, number] = [Infinity, Infinity]
  for (let i = 0; i < 16; i++) {
    Object.assign(globalThis, { Worker: i % 2 ? undefined : Worker })
    const start = performance.now()
    await app.workbookFromFile(file)
    quickest[i % 2 ? 1 : 0] = Math.min(quickest[i % 2 ? 1 : 0], performance.now() - start)
  }
  return quickest
}

/** Runs in the page: milliseconds of opening and saving, and the longest wait during a recovery copy. */
async function program(path: string): Promise<[number, number, number]> {
  const start = performance.now()
  await app.openPath(path)
  const opened = performance.now()
  app.markDirty()
  await app.save()
  const saved = performance.now()
  app.markDirty()
  let longest = 0
  let last = performance.now()
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = () => {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
    port2.postMessage(null)
  }
  port2.postMessage(null)
  await app.keepCopy()
  port1.close()
  return [opened - start, saved - opened, longest]
}

const browser = findBrowser()
if (!browser) throw new Error(MISSING_BROWSER)
const host = new WorkbookHost({
  desktop: new Desktop({ browser, profile: join(root, 'profile'), headless: true, install: installBridge }),
  dialogs: { openFile: async () => null, saveFile: async () => null, confirm: async () => false },
  folders,
  services,
  file: pageFiles({ ...folders, local: folders.data }, false),
  openLink() {},
})

/** Has a new window work on a file; gives the milliseconds that it tells. */
async function run(work: (path: string) => Promise<number[]>, path: string): Promise<number[]> {
  const window = await host.openWindow()
  const code = `new Promise(done => { const wait = () => globalThis.app ? done() : setTimeout(wait, 20); wait() })
    .then(() => (${work})(${JSON.stringify(path)}))`
  const times = await window.view.evaluate(code)
  await window.close()
  return Array.isArray(times) ? times.map(Number) : []
}

try {
  // The host ends with its last window.
  await host.openWindow()
  for (const rows of [100_000, 1_000_000]) {
    const path = join(documents, `${rows}.quinta`)
    writeWorkbook(path, rows)
    const [parse = 0, pack = 0] = await run(platform, path)
    const [open = 0, save = 0, longest = 0] = await run(program, path)
    console.log(
      `     ${rows} rows: ${[open, save].map(time => (time / 1000).toFixed(1)).join(' s to open, ')} s to save`,
    )
    expect(`open ${rows} rows, against reading and packing their text`, open / (parse + pack), 2.5)
    expect(`save ${rows} rows, against reading and packing their text`, save / (parse + pack), 1.5)
    expect(`longest wait while a recovery copy of ${rows} rows is written`, longest, 100, ' ms')
  }

  const own = join(documents, 'own.quinta')
  const path = join(documents, 'package.xlsx')
  writeWorkbook(own, 200_000)
  writeFileSync(path, await writeXlsx(Workbook.deserialize(JSON.parse(gunzipSync(readFileSync(own)).toString()))))
  const [beside = 0, before = 0] = await run(packages, path)
  console.log(`     a package of 200,000 rows: ${(beside / 1000).toFixed(1)} s to open`)
  expect('open it with a worker that unpacks it, against without one', beside / before, 0.95)
} finally {
  await host.quit()
  rmSync(root, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
}
