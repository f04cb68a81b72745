// Working with the keyboard in a large workbook, in a real browser. Counted is what the program makes the page
// do for a key, from the press to the new picture: scripts, styles and layout, not the browser's own painting.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

const times = await withPage(async page => {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  const busy = async (): Promise<number> => {
    const { metrics } = await session.send('Performance.getMetrics')
    const parts = metrics.filter(({ name }) => /^(?:Script|Layout|RecalcStyle)Duration$/.test(name))
    return 1000 * parts.reduce((sum, { value }) => sum + value, 0)
  }
  /** Milliseconds of work for one of the keys: the middle of seven runs. */
  const perKey = async (keys: readonly string[]): Promise<number> => {
    const runs: number[] = []
    for (let run = 0; run < 7; run++) {
      const before = await busy()
      for (const key of keys) {
        await page.keyboard.press(key)
        await page.evaluate(() => new Promise(requestAnimationFrame))
      }
      runs.push(((await busy()) - before) / keys.length)
    }
    return runs.sort((a, b) => a - b)[3]!
  }

  await page.evaluate(() => {
    const { wb, sheet } = app
    wb.batch(() => {
      for (let r = 0; r < 100_000; r++) {
        wb.setInput(sheet, r, 0, String(r))
        wb.setInput(sheet, r, 1, `=A${r + 1}*2+1`)
      }
    })
    app.grid.canvas.focus()
  })
  const typing = await perKey(['4', '2', 'Enter'])

  await page.evaluate(() => {
    const { wb, sheet } = app
    wb.batch(() => {
      for (let r = 0; r < 500_000; r++) wb.setValue(sheet, r, 3, r)
    })
  })
  // The column's average, count and sum are still being added up when the keys come.
  await page.evaluate(() => app.selectCols(3))
  const beside = await perKey(Array(30).fill('ArrowRight'))
  return { typing, beside }
})

expect('a key typed into 100,000 formulas', times.typing, 16, ' ms')
expect('an arrow key after selecting 500,000 values', times.beside, 4, ' ms')
