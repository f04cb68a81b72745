// Long lists: filling, sorting and filtering cost what the list holds, and the drop-down of a filter opens at
// once whatever its column holds.
import { headlessApp } from '../app/src/ui/testing/headless.ts'
import { expect, time, worked } from './measure.ts'
import { withPage } from './page.ts'

type App = ReturnType<typeof headlessApp>

/** A list with headers over a text, a number and a formula in each record. */
function listOf(rows: number): App {
  const app = headlessApp()
  const { wb, sheet } = app
  wb.batch(() => {
    for (const [c, header] of ['Name', 'Amount', 'Double'].entries()) wb.setInput(sheet, 0, c, header)
    for (let r = 1; r <= rows; r++) {
      wb.setValue(sheet, r, 0, `No ${(r * 7919) % 99_991}`)
      wb.setValue(sheet, r, 1, (r * 31_337) % 99_991)
      wb.setInput(sheet, r, 2, `=B${r + 1}*2`)
    }
  })
  return app
}
/** Milliseconds of a command on a fresh list. */
const onList = (rows: number, command: (app: App) => void): number => time(command, () => listOf(rows))

const fill = (app: App): void => {
  const r2 = app.sheet.usedBounds().r2
  app.fillDrag({ r1: 1, c1: 2, r2: 1, c2: 2 }, { r1: 1, c1: 2, r2, c2: 2 }, false)
}
expect('fill a formula down 100,000 rows, against 50,000', onList(100_000, fill) / onList(50_000, fill), 3)

let calculations = 0
const counted = listOf(10_000)
counted.wb.onChange(() => void calculations++)
fill(counted)
expect('calculations for 10,000 filled formulas', calculations, 1, '')

const series = (stop: number) => (app: App) => {
  app.wb.setValue(app.sheet, 1, 4, 40_000)
  app.setSelection({ r1: 1, c1: 4, r2: 1, c2: 4 })
  app.fillSeries({ rows: false, type: 'linear', step: '1', stop: String(stop) })
}
expect('a series of 90,000 cells, against 45,000', onList(1, series(130_000)) / onList(1, series(80_000)), 4)

const longTable = listOf(100_000)
longTable.doCreateTable({ r1: 0, c1: 0, r2: 100_000, c2: 2 }, true, null)
longTable.commitEdit({ uid: longTable.sheet.uid, r: 1, c: 3 }, '=[@Amount]*3')
let newRow = 100_000
const addRow = (): boolean => longTable.commitEdit({ uid: longTable.sheet.uid, r: ++newRow, c: 1 }, '5')
const work = Math.min(...Array.from({ length: 5 }, () => worked(addRow)))
expect('type a new row below a table of 100,000', work, 16, ' ms')

/** A table of which a filter shows every second record. */
function filteredTable(rows: number): App {
  const app = listOf(rows)
  for (let r = 1; r <= rows; r++) app.wb.setValue(app.sheet, r, 0, r % 2 ? 'open' : 'done')
  app.doCreateTable({ r1: 0, c1: 0, r2: rows, c2: 2 }, true, null)
  app.selectCell(2, 0)
  app.filterBySelected()
  app.setSelection({ r1: 1, c1: 0, r2: rows, c2: 0 })
  return app
}
const deleteShown = (rows: number): number =>
  time(
    app => app.deleteTableRows(),
    () => filteredTable(rows),
  )
expect('delete every second of 40,000 records, against 20,000', deleteShown(40_000) / deleteShown(20_000), 3)

const sort = (app: App): void => app.sortQuick(1)
expect('sort 100,000 rows by their texts, against 50,000', onList(100_000, sort) / onList(50_000, sort), 3)

const topTen = (app: App): void => {
  app.toggleFilter()
  app.setFilterCriteria(1, { top: { n: 10 } })
}
expect('show the top 10 of 100,000 rows, against of 10,000', onList(100_000, topTen) / onList(10_000, topTen), 25)

const filtered = listOf(100_000)
filtered.wb.setInput(filtered.sheet, 0, 5, '=SUBTOTAL(9,B:B)')
topTen(filtered)
const total = filtered.sheet.getCell(0, 5)!
const before = filtered.sheet.stamp
filtered.reapplyFilter()
expect('values computed when nothing new is hidden', Number(total.dirty) + filtered.sheet.stamp - before, 0, '')

const times = await withPage(page =>
  page.evaluate(async () => {
    const { wb, sheet } = app
    wb.batch(() => {
      for (let r = 0; r <= 100_000; r++) wb.setValue(sheet, r, 0, r === 0 ? 'Name' : `No ${(r * 7919) % 100_003}`)
    })
    app.toggleFilter()
    /** Milliseconds until the page is laid out again: the middle of five runs. */
    const timed = (run: () => void): number => {
      const runs = Array.from({ length: 5 }, () => {
        const start = performance.now()
        run()
        document.body.getBoundingClientRect()
        return performance.now() - start
      })
      return runs.sort((a, b) => a - b)[2]!
    }
    const open = timed(() => app.openFilterMenu(0, 100, 150))
    const search = document.querySelector<HTMLInputElement>('.filterForm input')!
    const key = timed(() => {
      search.value = search.value === '1' ? '12' : '1'
      search.dispatchEvent(new Event('input'))
    })
    return { open, key }
  }),
)
expect("open a filter's drop-down on 100,000 texts", times.open, 300, ' ms')
expect('a key in its search box', times.key, 50, ' ms')
