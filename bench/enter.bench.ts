// Enter beside 100,000 formulas that depend on the cell, in a real browser: from the key to the painted frame. What is
// in view is calculated for it, the rest between later frames.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

const FORMULAS: readonly (readonly [what: string, formula: string, most: number])[] = [
  ['running totals', 'SUM(B$1:B#)', 70],
  ['ranks', 'RANK(B#,B$1:B$100000)', 90],
  ['totals of groups', 'SUMIFS(B$1:B$100000,A$1:A$100000,A#)', 70],
  ['totals of groups up to a day', 'SUMIFS(B$1:B$100000,A$1:A$100000,A#,C$1:C$100000,"<="&C#)', 90],
]
const RUNS = 9

for (const [what, formula, most] of FORMULAS) {
  const [first, next] = await withPage(async page => {
    await page.evaluate(formula => {
      const { wb, sheet } = app
      wb.batch(() => {
        for (let r = 0; r < 100_000; r++) {
          wb.setValue(sheet, r, 0, `Group ${r % 100}`)
          wb.setValue(sheet, r, 1, (r * 7919) % 10_007)
          wb.setValue(sheet, r, 2, 40_000 + Math.floor(r / 50))
          wb.setInput(sheet, r, 3, `=${formula.replaceAll('#', String(r + 1))}`)
        }
      })
      app.grid.canvas.focus()
      const painted = (since: number): void => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => performance.measure('enter', { start: since, end: performance.now() })
        port2.postMessage(null)
      }
      const measure = ({ key, timeStamp }: KeyboardEvent): void => {
        if (key === 'Enter') requestAnimationFrame(() => painted(timeStamp))
      }
      addEventListener('keydown', measure, true)
    }, formula)
    for (let run = 0; run < RUNS; run++) {
      await page.evaluate(() => {
        app.setSelection({ r1: 3, c1: 1, r2: 3, c2: 1 })
        app.wb.finishResults()
      })
      for (const key of [run, run + 1]) {
        await page.keyboard.type(String(key))
        await page.keyboard.press('Enter')
      }
      await page.waitForTimeout(300)
    }
    const times = await page.evaluate(() => performance.getEntriesByName('enter').map(({ duration }) => duration))
    if (times.length < 2 * RUNS) throw new Error('Not every Enter was painted.')
    return [0, 1].map(nth => Math.min(...times.filter((_, i) => i % 2 === nth)))
  })
  expect(`Enter beside 100,000 ${what}, to the painted frame`, first!, most, ' ms')
  expect('the next entry, right after it', next!, most, ' ms')
}
