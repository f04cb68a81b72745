// A window's page in a real browser, for tests: bundled as the program bundles it, without the host
// process. What the host would answer is part of the test.
import { readFileSync } from 'node:fs'
import { after } from 'node:test'
import { build } from 'esbuild'
import { type Browser, chromium, type Page } from 'playwright-core'
import type { App } from '../src/ui/app.ts'
import { findBrowser, MISSING_BROWSER } from '../toolkit/find-browser.ts'

export type { Page }

const UI = new URL('../src/ui/', import.meta.url)
const ORIGIN = 'https://quintabel.localhost/'

let bundle: Promise<string> | undefined
async function bundlePage(): Promise<string> {
  const { pathname } = new URL('main.ts', UI)
  const { outputFiles } = await build({ entryPoints: [pathname], bundle: true, format: 'esm', write: false })
  return outputFiles[0]!.text
}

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
  width?: number
  height?: number
}

/** Opens a window's page once it stands. `page.evaluate(() => app…)` reaches its application object. */
export async function openPage({ start = '', before, width = 1400, height = 900 }: PageOptions = {}): Promise<Page> {
  bundle ??= bundlePage()
  browser ??= launch()
  const context = await (await browser).newContext({ viewport: { width, height } })
  const page = await context.newPage()
  const errors: string[] = []
  page.on('pageerror', error => errors.push(error.message))
  const files = new Map([
    ['', { contentType: 'text/html', body: readFileSync(new URL('index.html', UI), 'utf8') }],
    ['style.css', { contentType: 'text/css', body: readFileSync(new URL('style.css', UI), 'utf8') }],
    ['main.js', { contentType: 'text/javascript', body: await bundle }],
  ])
  await page.route(`${ORIGIN}**`, route => {
    const file = files.get(new URL(route.request().url()).pathname.slice(1))
    return file ? route.fulfill(file) : route.fulfill({ status: 404 })
  })
  await page.clock.install()
  if (before) await page.addInitScript(before)
  await page.goto(`${ORIGIN}?${start}`)
  if (errors.length > 0) throw new Error(`The page failed: ${errors.join('\n')}`)
  return page
}

declare global {
  /** The application object of the page that a test evaluates in. */
  var app: App
}
