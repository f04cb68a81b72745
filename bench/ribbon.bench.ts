// The ribbon in a real browser: what it costs during work, a change of tabs, and a window that is made
// narrower.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

declare global {
  /** Milliseconds that one of some runs takes, with the layout of the page after it: the middle of nine tries. */
  var perRun: (count: number, run: (i: number) => void) => number
}

const times = await withPage(async page => {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  const layouts = async (): Promise<number> => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'LayoutCount')!.value
  }
  await page.evaluate(() => {
    globalThis.perRun = (count, run) => {
      const tries = Array.from({ length: 9 }, () => {
        const start = performance.now()
        for (let i = 0; i < count; i++) run(i)
        document.body.getBoundingClientRect()
        return (performance.now() - start) / count
      })
      return tries.sort((a, b) => a - b)[4]!
    }
  })
  const refresh = (): Promise<number> => page.evaluate(() => perRun(1000, () => app.refreshUI()))

  const home = await refresh()
  const before = await layouts()
  await refresh()
  const still = (await layouts()) - before

  const tab = await page.evaluate(() => perRun(2, i => app.ribbon.choose(i === 0 ? 'insert' : 'home')))
  const narrower = await page.evaluate(() => {
    const band = document.getElementById('ribbon')!
    return perRun(10, i => {
      band.style.width = `${1400 - 64 * (i + 1)}px`
      app.ribbon.fit()
    })
  })

  await page.evaluate(() => {
    for (let r = 0; r < 5; r++) app.wb.setInput(app.sheet, r, 0, `Row ${r}`)
    void app.createTable()
  })
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await page.evaluate(() => app.ribbon.choose('tableDesign'))
  return { home, still, tab, narrower, table: await refresh() }
})

expect('a refresh of the window with the Home tab', times.home, 2, ' ms')
expect('a refresh of the window with the Table Design tab', times.table, 2, ' ms')
expect('layouts of the page in 9,000 refreshes that change nothing', times.still, 10, '')
expect('another tab', times.tab, 16, ' ms')
expect('a step of a window that is made narrower', times.narrower, 16, ' ms')
