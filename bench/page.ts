// The program's page in a real browser, for benchmarks of what a person sees.
import { readFileSync } from 'node:fs'
import { chromium, type Page } from 'playwright-core'
import { bundlePage } from '../app/host/bundle.ts'
import type { App } from '../app/src/ui/app.ts'
import { findBrowser, MISSING_BROWSER } from '../app/toolkit/find-browser.mjs'

declare global {
  /** The application object of the page that a benchmark evaluates in. */
  var app: App
}

const ORIGIN = 'https://quintabel.localhost'

/** Runs something with a window's page, and closes the browser. */
export async function withPage<T>(run: (page: Page) => Promise<T>): Promise<T> {
  const executablePath = findBrowser()
  if (!executablePath) throw new Error(MISSING_BROWSER)
  const files = await bundlePage()
  const frame = readFileSync(new URL('../app/src/ui/index.html', import.meta.url), 'utf8')
  const browser = await chromium.launch({ executablePath, args: process.getuid?.() === 0 ? ['--no-sandbox'] : [] })
  try {
    const page = await browser.newPage({ viewport: { width: 1400, height: 900 } })
    await page.route(`${ORIGIN}/**`, route => {
      const path = new URL(route.request().url()).pathname
      const file = files.get(path)
      if (file) return route.fulfill({ contentType: file.type, body: Buffer.from(file.bytes) })
      return path === '/' ? route.fulfill({ contentType: 'text/html', body: frame }) : route.fulfill({ status: 404 })
    })
    await page.goto(ORIGIN)
    await page.evaluate(() => document.fonts.ready)
    return await run(page)
  } finally {
    await browser.close()
  }
}
