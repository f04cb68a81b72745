import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, win32 } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { deserialize, serialize } from 'node:v8'
import { bundlePage, keptBundle, outputIn, UI } from './bundle.ts'

const folder = mkdtempSync(join(tmpdir(), 'quintabel-bundle-'))
after(() => rmSync(folder, { recursive: true }))
const path = join(folder, 'page.bundle')
/** Waits until a whole page is kept. */
async function keptAnew(): Promise<ReturnType<typeof deserialize>> {
  for (;;) {
    try {
      const kept = deserialize(readFileSync(path))
      if (kept.files.size > 1) return kept
    } catch {
      // Not yet.
    }
    await wait(10)
  }
}

test('the kept page is used as long as its sources are the same', { timeout: 300_000 }, async () => {
  const made = await keptBundle(path)
  assert.ok(made.has('/main.js') && made.has('/style.css'))
  const kept = await keptAnew()
  const marked = new Map([['/main.js', { type: 'text/javascript', bytes: 'kept' }]])

  writeFileSync(path, serialize({ ...kept, files: marked }))
  assert.deepEqual(await keptBundle(path), marked)
  const others = [
    serialize({ ...kept, files: marked, state: 'older' }),
    serialize({ ...kept, files: marked, ui: '/another copy/app/src/ui' }),
    serialize(kept).subarray(0, 99),
  ]
  for (const other of others) {
    writeFileSync(path, other)
    assert.deepEqual([...(await keptBundle(path)).keys()], [...made.keys()])
    await keptAnew()
  }
})

test('on Windows the page has the same addresses', () => {
  const { folder, addressOf } = outputIn('D:\\Quintabel\\app\\src\\ui', win32)
  assert.equal(win32.resolve('C:\\', folder), folder)
  assert.equal(addressOf(`${folder}\\main.js`), '/main.js')
  assert.equal(addressOf(`${folder}\\assets\\a-1.woff2`), '/assets/a-1.woff2')
})

test('the start is two files, and parts that load later use them instead of copies', { timeout: 300_000 }, async () => {
  const files = [...(await bundlePage())].filter(([path]) => path.endsWith('.js'))
  const textOf = (path: string): string => String(Buffer.from(files.find(([own]) => own === path)![1].bytes))
  const importsOf = (text: string): string[] => Array.from(text.matchAll(/^\} from "\.(.+)";$/gm), ([, path]) => path!)
  assert.deepEqual(importsOf(textOf('/main.js')), ['/engine.js'])
  assert.deepEqual(importsOf(textOf('/engine.js')), [])
  // The browser is told of both at once.
  const page = readFileSync(join(UI, 'index.html'), 'utf8')
  assert.ok(page.includes('<link rel="modulepreload" href="engine.js">') && page.includes('src="main.js"'))

  const dialogs = files.find(([path]) => path.startsWith('/dialogs'))![0]
  assert.ok(importsOf(textOf(dialogs)).includes('/main.js'))
  const holders = files.filter(([path]) => /\bWorkbook = class\b/.test(textOf(path))).map(([path]) => path)
  assert.deepEqual(holders, ['/engine.js'])
})
