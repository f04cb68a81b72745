// A window's page in a real browser, for tests: bundled as the program bundles it, without the host
// process. What the host would answer is part of the test.
import { createHash } from 'node:crypto'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after } from 'node:test'
import { fileURLToPath } from 'node:url'
import { type Browser, chromium, type Page } from 'playwright-core'
import { keptBundle } from '../host/bundle.ts'
import type { App } from '../src/ui/app.ts'
import { findBrowser, MISSING_BROWSER } from '../toolkit/find-browser.mjs'

export type { Page }

const UI = new URL('../src/ui/', import.meta.url)
const ORIGIN = 'https://quintabel.localhost/'

/** Shared by all test files, which run side by side: bundling costs more than most of their tests. */
const BUNDLE = join(
  tmpdir(),
  `quintabel-tests-${createHash('sha256')
    .update(import.meta.filename)
    .digest('hex')
    .slice(0, 12)}`,
)
let bundle: ReturnType<typeof keptBundle> | undefined

/** Milliseconds to wait for anything on the page: much, because other tests keep the computer busy. */
const PATIENCE = 120_000

let browser: Promise<Browser> | undefined
after(async () => (await browser)?.close())
async function launch(): Promise<Browser> {
  const executablePath = findBrowser()
  if (!executablePath) throw new Error(MISSING_BROWSER)
  return chromium.launch({ executablePath, args: process.getuid?.() === 0 ? ['--no-sandbox'] : [] })
}

export interface PageOptions {
  /** Start arguments, such as "book=3". */
  start?: string
  /** Runs in the page before the program; it may install the host's object as `quintabel`. */
  before?: () => void
  /** Leaves the parts that load later for when they are asked for. */
  isFresh?: boolean
  width?: number
  height?: number
}

/** Opens a window's page once it stands. `page.evaluate(() => app…)` reaches its application object. */
export async function openPage({
  start = '',
  before,
  isFresh = false,
  width = 1400,
  height = 900,
}: PageOptions = {}): Promise<Page> {
  bundle ??= keptBundle(BUNDLE)
  browser ??= launch()
  const context = await (await browser).newContext({ viewport: { width, height } })
  context.setDefaultTimeout(PATIENCE)
  const page = await context.newPage()
  const errors: string[] = []
  page.on('pageerror', error => errors.push(error.message))
  const bundled = await bundle
  await page.route(`${ORIGIN}**`, route => {
    const { pathname } = new URL(route.request().url())
    const file = bundled.get(pathname)
    if (pathname === '/') return route.fulfill({ path: fileURLToPath(new URL('index.html', UI)) })
    return route.fulfill(file ? { contentType: file.type, body: Buffer.from(file.bytes) } : { status: 404 })
  })
  await page.clock.install()
  if (before) await page.addInitScript(before)
  await page.goto(`${ORIGIN}?${start}`)
  // What loads by itself while nothing happens would come in the middle of a test.
  if (errors.length === 0) {
    await page.evaluate(
      ([isPlain, isFresh]) => {
        // On a busy computer the hint for newcomers would come in the middle of a test.
        if (isPlain) app.settings.learnTip = true
        return isFresh ? undefined : app.loadRest()
      },
      [!before, isFresh],
    )
  }
  if (errors.length > 0) throw new Error(`The page failed: ${errors.join('\n')}`)
  return page
}

declare global {
  /** The application object of the page that a test evaluates in. */
  var app: App
}
