// Conditional formats: with many rules over many cells, the first frame may pay for what the rules must know
// about all their cells; scrolling on may cost little more than without rules. Measured in a real browser.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

const times = await withPage(page =>
  page.evaluate(async () => {
    const { wb, sheet, grid } = app
    const ROWS = 10_000
    const COLS = 10
    wb.batch(() => {
      for (let r = 0; r < ROWS; r++) for (let c = 0; c < COLS; c++) wb.setInput(sheet, r, c, (r * 7919 + c * 31) % 5000)
    })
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
      const edits = Array.from({ length: 15 }, (_, i) => {
        wb.setInput(sheet, 7, 3, i)
        const start = performance.now()
        show(from + 1000)
        return performance.now() - start
      })
      return { plain, first: edits.sort((a, b) => a - b)[7]!, ruled: scroll(from + 1001) }
    }
    measure(0)
    return measure(5000)
  }),
)

expect('a frame while scrolling under 20 rules, against one rule that draws as much', times.ruled / times.plain, 1.5)
expect('the first frame after an edit among 100,000 cells under 20 rules', times.first, 16, ' ms')
