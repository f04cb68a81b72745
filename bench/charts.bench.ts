// Charts in a real browser: one over a million numbers, and many on one sheet. What reading the cells or painting the
// empty sheet costs is the measure.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

const times = await withPage(page =>
  page.evaluate(async () => {
    const { wb, sheet, grid } = app
    const middle = (runs: number[]): number => runs.sort((a, b) => a - b)[Math.floor(runs.length / 2)]!
    /** The quickest run: the one that other programs on the computer disturbed least. */
    const best = (runs: readonly number[]): number => Math.min(...runs)
    const time = (run: () => void): number => {
      const start = performance.now()
      run()
      return performance.now() - start
    }

    const ROWS = 1_000_000
    wb.batch(() => {
      for (let r = 0; r < ROWS; r++) wb.setValue(sheet, r, 0, Math.sin(r / 5000) * 100 + (r % 17))
    })
    app.setSelection({ r1: 0, c1: 0, r2: ROWS - 1, c2: 0 })
    const read = (): void => {
      let sum = 0
      for (let r = 0; r < ROWS; r++) sum += sheet.getValue(r, 0) as number
      if (Number.isNaN(sum)) throw new Error('There are no numbers.')
    }
    const drawn: number[] = []
    const reading: number[] = []
    for (let i = 0; i < 12; i++) {
      reading.push(time(read))
      app.insertChart('line', 'plain')
      wb.setValue(sheet, i, 0, i)
      drawn.push(time(() => grid.render()))
      app.deleteChart()
    }
    app.insertChart('line', 'plain')
    grid.render()
    const again = best(Array.from({ length: 20 }, () => time(() => grid.render())))
    const elsewhere = best(
      Array.from({ length: 9 }, (_, i) => {
        wb.setValue(sheet, i, 5, 1)
        return time(() => grid.render())
      }),
    )
    const edited = best(
      Array.from({ length: 9 }, (_, i) => {
        wb.setValue(sheet, 500 + i, 0, 250 + i)
        return time(() => grid.render())
      }),
    )
    app.deleteChart()

    // Twenty charts of lists of their own, one below the other.
    const frame = (from: number): number =>
      middle(
        Array.from({ length: 9 }, (_, run) =>
          time(() => {
            for (let i = 0; i < 60; i++) {
              sheet.view = { top: (from + run * 60 + i) % 300, left: 20 }
              grid.render()
            }
          }),
        ),
      ) / 60
    frame(0)
    const empty = frame(0)
    for (let i = 0; i < 20; i++) {
      for (let r = 0; r < 12; r++) wb.setValue(sheet, i * 20 + r, 4, r * i)
      app.setSelection({ r1: i * 20, c1: 4, r2: i * 20 + 11, c2: 4 })
      app.insertChart(['column', 'line', 'pie', 'area'][i % 4]!, '')
      const chart = sheet.charts.at(-1)!
      chart.anchor = { r: i * 16, c: 21 + (i % 2) * 8, dx: 0, dy: 0 }
    }
    app.selectChart(null)
    frame(0)
    const full = frame(0)
    return { read: best(reading), drawn: best(drawn), again, elsewhere, edited, empty, full }
  }),
)

expect('a chart of a million rows, against reading them', times.drawn / times.read, 3)
expect('the same chart again', times.again, 16, ' ms')
expect('the same chart after another cell changed', times.elsewhere, 16, ' ms')
expect('the same chart after one of its cells changed, against reading them', times.edited / times.read, 2)
expect('a frame with charts, against one of the empty sheet', times.full / times.empty, 1.5)
