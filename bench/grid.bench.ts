// Scrolling repaints everything at every frame. What a frame costs is compared, in a real browser, with
// a bare canvas on which a plain loop draws as many texts and lines.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

const times = await withPage(page =>
  page.evaluate(async () => {
    const { wb, sheet, grid } = app
    const fill = (rows: number, columns: number): void =>
      wb.batch(() => {
        for (let r = 0; r < rows; r++) {
          for (let c = 0; c < columns; c++) wb.setValue(sheet, r, c, c === 0 ? `Item ${r}` : r * 1.25 + c)
        }
      })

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
    /** Draws what a frame shows when this many columns are filled. */
    const drawer = (columns: number) => (top: number) => {
      const { rows, cols, z } = grid.layout!
      ctx.font = `${14.67 * z}px Calibri, Carlito, sans-serif`
      ctx.fillStyle = '#fff'
      ctx.fillRect(0, 0, bare.width, bare.height)
      ctx.fillStyle = '#000'
      // The cells and the number of each row, then the letters of the columns.
      for (const { r, y } of rows) {
        for (let c = 0; c < columns; c++) ctx.fillText(String((top + r) * 1.25 + c), 30 + c * 64 * z, y + 14)
        ctx.fillText(String(top + r), 2, y + 14)
      }
      for (const { c, x } of cols) ctx.fillText(String(c), x, 14)
      // A gridline and a header line for each row and column.
      for (const { y } of rows) for (let i = 0; i < 2; i++) ctx.fillRect(0, y, bare.width, 1)
      for (const { x } of cols) for (let i = 0; i < 2; i++) ctx.fillRect(x, 0, 1, bare.height)
    }

    fill(1_000_000, 4)
    scroll(0)
    const measure = () => ({ bare: time(drawer(4), 10), top: time(scroll, 10), deep: time(scroll, 900_000) })
    measure()
    const times = measure()

    fill(800, 90)
    sheet.zoom = 25
    scroll(0)
    return { ...times, far: time(scroll, 10), bareFar: time(drawer(90), 10) }
  }),
)

expect('a frame while scrolling a million rows, against a bare canvas', times.top / times.bare, 2.4)
expect('a frame at row 900,000, against row 10', times.deep / times.top, 1.5)
expect('one frame', times.deep, 2, ' ms')
expect('a frame of 12,000 filled cells at 25%, against a bare canvas', times.far / times.bareFar, 2.8)
