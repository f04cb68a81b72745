// Conditional formats: with many rules over many cells, the first frame may pay for what the rules must know
// about all their cells; scrolling on may cost little more than without rules. Measured in a real browser.
import { readFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { bundlePage } from '../app/host/page-files.ts'
import type { App } from '../app/src/ui/app.ts'
import { findBrowser, MISSING_BROWSER } from '../app/toolkit/find-browser.ts'
import { expect } from './measure.ts'

declare const app: App

const ORIGIN = 'https://quintabel.localhost'
const executablePath = findBrowser()
if (!executablePath) throw new Error(MISSING_BROWSER)
const files = await bundlePage()
const frame = readFileSync(new URL('../app/src/ui/index.html', import.meta.url), 'utf8')
const browser = await chromium.launch({ executablePath, args: process.getuid?.() === 0 ? ['--no-sandbox'] : [] })
const page = await browser.newPage({ viewport: { width: 1400, height: 900 } })
await page.route(`${ORIGIN}/**`, route => {
  const path = new URL(route.request().url()).pathname
  const file = files.get(path)
  if (file) return route.fulfill({ contentType: file.type, body: Buffer.from(file.bytes) })
  return path === '/' ? route.fulfill({ contentType: 'text/html', body: frame }) : route.fulfill({ status: 404 })
})
await page.goto(ORIGIN)

const times = await page.evaluate(async () => {
  const { wb, sheet, grid } = app
  const ROWS = 10_000
  const COLS = 10
  wb.batch(() => {
    for (let r = 0; r < ROWS; r++) for (let c = 0; c < COLS; c++) wb.setInput(sheet, r, c, (r * 7919 + c * 31) % 5000)
  })
  await document.fonts.ready
  const ranges = [{ r1: 0, c1: 0, r2: ROWS - 1, c2: COLS - 1 }]
  const style = { italic: true }
  const rules = Array.from({ length: 5 }, (_, i) => [
    { type: 'top', n: 10 * (i + 1), ranges, style },
    { type: 'dup', ranges, style },
    { type: 'iconSet', set: '3Arrows', ranges },
    { type: 'formula', formula: `=AND(A1>${i},$A1<100)`, ranges, style },
  ]).flat()

  const show = (top: number): void => {
    sheet.view = { top, left: 0 }
    grid.render()
  }
  /** Milliseconds of a frame, each a row further down than the one before. */
  const scroll = (from: number): number => {
    const runs = Array.from({ length: 5 }, (_, run) => {
      const start = performance.now()
      for (let i = 0; i < 100; i++) show(from + run * 100 + i)
      return (performance.now() - start) / 100
    })
    return runs.sort((a, b) => a - b)[2]!
  }
  /** Icons cost what drawing them costs, so both sheets have them. */
  const measure = (from: number) => {
    sheet.condFormats = [{ type: 'iconSet', set: '3Arrows', ranges }]
    app.markDirty()
    const plain = scroll(from)
    sheet.condFormats = rules
    app.markDirty()
    const start = performance.now()
    show(from + 1000)
    const first = performance.now() - start
    return { plain, first, ruled: scroll(from + 1001) }
  }
  measure(0)
  return measure(5000)
})
await browser.close()

expect('a frame while scrolling under 20 rules, against one rule that draws as much', times.ruled / times.plain, 1.5)
expect('the first frame after an edit of 100,000 cells under 20 rules', times.first, 60, ' ms')
