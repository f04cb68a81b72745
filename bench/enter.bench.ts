// Enter beside 100,000 formulas that depend on the cell, in a real browser: from the entry to the painted frame. What
// is in view is calculated for it, the rest between later frames.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

const FORMULAS = {
  'running totals': 'SUM(B$1:B#)',
  ranks: 'RANK(B#,B$1:B$100000)',
  'totals of groups': 'SUMIFS(B$1:B$100000,A$1:A$100000,A#)',
  'totals of groups up to a day': 'SUMIFS(B$1:B$100000,A$1:A$100000,A#,C$1:C$100000,"<="&C#)',
}

for (const [what, formula] of Object.entries(FORMULAS)) {
  const times = await withPage(page =>
    page.evaluate(async formula => {
      const { wb, sheet } = app
      wb.batch(() => {
        for (let r = 0; r < 100_000; r++) {
          wb.setValue(sheet, r, 0, `Group ${r % 100}`)
          wb.setValue(sheet, r, 1, (r * 7919) % 10_007)
          wb.setValue(sheet, r, 2, 40_000 + Math.floor(r / 50))
          wb.setInput(sheet, r, 3, `=${formula.replaceAll('#', String(r + 1))}`)
        }
      })
      const painted = (): Promise<void> =>
        new Promise(resolve => {
          requestAnimationFrame(() => {
            const { port1, port2 } = new MessageChannel()
            port1.onmessage = () => resolve()
            port2.postMessage(null)
          })
        })
      await painted()
      const entered: number[] = []
      const finished: number[] = []
      for (let run = 0; run < 9; run++) {
        await painted()
        const start = performance.now()
        app.commitEdit({ uid: sheet.uid, r: 3, c: 1 }, String(run))
        await painted()
        entered.push(performance.now() - start)
        wb.finishResults()
        finished.push(performance.now() - start)
      }
      return { entered: Math.min(...entered), finished: Math.min(...finished) }
    }, formula),
  )
  expect(`Enter beside 100,000 ${what}, to the painted frame`, times.entered, 50, ' ms')
  console.log(`     all results after ${times.finished.toFixed(0)} ms`)
}
