// Borders around all cells, and data bars in them: what a frame costs is compared, in a real browser, with a bare
// canvas on which a plain loop draws as much.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

const times = await withPage(page =>
  page.evaluate(() => {
    const { wb, sheet, grid } = app
    const ROWS = 2000
    const COLS = 30
    wb.batch(() => {
      for (let r = 0; r < ROWS; r++) for (let c = 0; c < COLS; c++) wb.setValue(sheet, r, c, (r * 7919 + c * 31) % 5000)
    })
    const ranges = [{ r1: 0, c1: 0, r2: ROWS - 1, c2: COLS - 1 }]
    /** Milliseconds of a frame: the best of many short runs, which others on the machine disturb least. */
    const time = (paint: (top: number) => void): number => {
      let least = Number.POSITIVE_INFINITY
      for (let run = 0; run < 60; run++) {
        const start = performance.now()
        for (let i = 0; i < 10; i++) paint(run * 10 + i)
        least = Math.min(least, (performance.now() - start) / 10)
      }
      return least
    }
    const scroll = (top: number): void => {
      sheet.view = { top, left: 0 }
      grid.render()
    }

    const bare = document.createElement('canvas')
    bare.width = grid.canvas.width
    bare.height = grid.canvas.height
    const ctx = bare.getContext('2d', { alpha: false })!
    const LINE = '#ff0000'
    type Draw = (x: number, y: number, w: number, h: number, value: number) => void
    const drawer = (draw: Draw) => (top: number) => {
      const { rows, cols, z } = grid.layout!
      ctx.font = `${14.67 * z}px Calibri, Carlito, sans-serif`
      ctx.fillStyle = '#fff'
      ctx.fillRect(0, 0, bare.width, bare.height)
      for (const { r, y, h } of rows) {
        for (const { c, x, w } of cols) draw(x, y, w, h, ((top + r) * 7919 + c * 31) % 5000)
      }
      ctx.fillStyle = '#000'
      for (const { r, y } of rows) {
        for (const { c, x } of cols) ctx.fillText(String(((top + r) * 7919 + c * 31) % 5000), x + 20, y + 14)
        ctx.fillText(String(top + r), 2, y + 14)
      }
      for (const { c, x } of cols) ctx.fillText(String(c), x, 14)
    }
    const borders: Draw = (x, y, w, h) => {
      ctx.fillStyle = LINE
      ctx.fillRect(x, y + h - 1, w, 1)
      ctx.fillRect(x + w - 1, y, 1, h)
    }
    const bars: Draw = (x, y, w, h, value) => {
      const width = ((w - 4) * value) / 5000
      const colors = ctx.createLinearGradient(x + 2, 0, x + 2 + width, 0)
      colors.addColorStop(0, LINE)
      colors.addColorStop(1, '#fff')
      ctx.fillStyle = colors
      ctx.fillRect(x + 2, y + 2, width, h - 4)
      ctx.strokeStyle = LINE
      ctx.strokeRect(x + 2.5, y + 2.5, width, h - 5)
    }

    const bordered = (style: 'thin' | 'dashed'): void => {
      const line = { style, color: LINE }
      const borders = { t: line, b: line, l: line, r: line }
      wb.batch(() => {
        for (let r = 0; r < ROWS; r++) for (let c = 0; c < COLS; c++) wb.setStyle(sheet, r, c, { borders })
      })
    }
    const measure = (draw: Draw): number => {
      time(scroll)
      return time(scroll) / time(drawer(draw))
    }
    const texts = measure(() => {})
    bordered('thin')
    const thin = measure(borders)
    bordered('dashed')
    const dashed = measure(borders)
    wb.batch(() => {
      for (let r = 0; r < ROWS; r++) for (let c = 0; c < COLS; c++) wb.setStyleObj(sheet, r, c, undefined)
    })
    sheet.condFormats = [{ type: 'dataBar', color: LINE, ranges }]
    app.markDirty()
    return { texts, thin, dashed, bars: measure(bars) }
  }),
)

expect('a frame of texts, against a bare canvas', times.texts, 2.5)
expect('a frame of cells with borders, against a bare canvas', times.thin, 2.5)
expect('a frame of cells with dashed borders, against a bare canvas with plain ones', times.dashed, 2.5)
expect('a frame of cells with data bars, against a bare canvas', times.bars, 2.5)
