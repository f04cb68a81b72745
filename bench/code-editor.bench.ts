// Typing in the code editor, in a short module and in a long one. Counted is what the program makes the page do for a
// key: scripts, styles and layout.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

const KEYS = 40

const times = await withPage(async page => {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  const busy = async (): Promise<number> => {
    const { metrics } = await session.send('Performance.getMetrics')
    const parts = metrics.filter(({ name }) => /^(?:Script|Layout|RecalcStyle)Duration$/.test(name))
    return 1000 * parts.reduce((sum, { value }) => sum + value, 0)
  }
  /** Milliseconds of work for a key typed in the middle of a module. */
  const perKey = async (lines: number): Promise<number> => {
    await page.evaluate(async lines => {
      const module = app.newCodeModule(false)
      const procedure = (_: unknown, i: number): string =>
        `Sub Step${i}()\n    Dim x As Long ' counts\n    x = ${i} + Len("text")\n    Cells(x, 1).Value = x\nEnd Sub`
      module.code = Array.from({ length: lines / 5 }, procedure).join('\n')
      app.vbaChanged()
      await app.openVbe({ module: module.name, line: lines / 2 })
    }, lines)
    await page.keyboard.press('End')
    const runs: number[] = []
    for (let run = 0; run < 7; run++) {
      const before = await busy()
      for (let key = 0; key < KEYS; key++) await page.keyboard.press('x')
      runs.push(((await busy()) - before) / KEYS)
    }
    return runs.sort((a, b) => a - b)[3]!
  }
  await page.evaluate(() => app.openVbe())
  await perKey(100)
  return { short: await perKey(100), long: await perKey(10_000) }
})

expect('a key typed into 10,000 lines of code, against 100', times.long / times.short, 2)
expect('a key typed into 10,000 lines of code', times.long, 16, ' ms')
