// Scrolling repaints everything at every frame. What a frame costs is compared, in a real browser, with
// a bare canvas on which a plain loop draws as many texts and lines.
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
  const COLS = 4
  wb.batch(() => {
    for (let r = 0; r < 1_000_000; r++) {
      for (let c = 0; c < COLS; c++) wb.setValue(sheet, r, c, c === 0 ? `Item ${r}` : r * 1.25 + c)
    }
  })
  await document.fonts.ready

  /** Milliseconds of a frame: the middle of nine runs of 60 frames. */
  const time = (paint: (top: number) => void, from: number): number => {
    const runs = Array.from({ length: 9 }, (_, run) => {
      const start = performance.now()
      for (let i = 0; i < 60; i++) paint(from + run * 60 + i)
      return (performance.now() - start) / 60
    })
    return runs.sort((a, b) => a - b)[4]!
  }
  const scroll = (top: number): void => {
    sheet.view = { top, left: 0 }
    grid.render()
  }

  const bare = document.createElement('canvas')
  bare.width = grid.canvas.width
  bare.height = grid.canvas.height
  const ctx = bare.getContext('2d', { alpha: false })!
  ctx.font = '14.67px Calibri, Carlito, sans-serif'
  scroll(0)
  const { rows, cols } = grid.layout!
  const draw = (top: number): void => {
    ctx.fillStyle = '#fff'
    ctx.fillRect(0, 0, bare.width, bare.height)
    ctx.fillStyle = '#000'
    // The cells and the number of each row, then the letters of the columns.
    for (const { r, y } of rows) {
      for (let c = 0; c < COLS; c++) ctx.fillText(String((top + r) * 1.25 + c), 30 + c * 64, y + 14)
      ctx.fillText(String(top + r), 2, y + 14)
    }
    for (const { c, x } of cols) ctx.fillText(String(c), x, 14)
    // A gridline and a header line for each row and column.
    for (const { y } of rows) for (let i = 0; i < 2; i++) ctx.fillRect(0, y, bare.width, 1)
    for (const { x } of cols) for (let i = 0; i < 2; i++) ctx.fillRect(x, 0, 1, bare.height)
  }

  const measure = () => ({ bare: time(draw, 10), top: time(scroll, 10), deep: time(scroll, 900_000) })
  measure()
  return measure()
})
await browser.close()

expect('a frame while scrolling a million rows, against a bare canvas', times.top / times.bare, 2.5)
expect('a frame at row 900,000, against row 10', times.deep / times.top, 1.5)
expect('one frame', times.deep, 16, ' ms')
