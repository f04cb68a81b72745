import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { openKit } from '../../../e2e/kit.ts'
import type { Page } from '../../../e2e/page.ts'

declare global {
  var table: import('./long-table.ts').LongTable
}

let page: Page
before(async () => {
  page = await openKit()
})

/** Shows a million rows and 300 columns. */
const show = (selects: 'cell' | 'rows' | 'columns'): Promise<void> =>
  page.evaluate(selects => {
    globalThis.table?.element.remove()
    globalThis.table = new kit.LongTable({ label: 'Rows', selects, numbers: true, onMenu: () => {} })
    table.element.style.cssText = 'position: fixed; inset: 100px 300px; z-index: 30'
    document.body.append(table.element)
    const columns = Array.from({ length: 300 }, (_, i) => ({ name: `Name ${i}`, width: 100 }))
    table.show(columns, 1_000_000, (r, c) => ({ text: `${r}:${c}`, class: r % 2 ? 'odd' : '' }))
  }, selects)
const seen = () =>
  page.evaluate(() => {
    const { left, top, right, bottom } = table.element.getBoundingClientRect()
    const at = (x: number, y: number) => document.elementFromPoint(x, y)?.textContent
    return { first: at(left + 70, top + 34), last: at(right - 30, bottom - 30) }
  })

test('a million rows scroll to the last one, and only those in view are there', async () => {
  await show('cell')
  assert.equal((await seen()).first, '0:0')
  await page.evaluate(() => table.element.focus())
  await page.keyboard.press('Control+End')
  assert.deepEqual(await page.evaluate(() => table.current), { row: 999_999, column: 299 })
  assert.match((await seen()).last!, /^99999\d:299$/)
  assert.ok((await page.locator('.tableCell').count()) < 500)

  await page.evaluate(() => table.goTo(500_000, 0))
  const before = Number.parseInt((await seen()).first!, 10)
  await page.mouse.move(600, 400)
  await page.mouse.wheel(0, 240)
  await page.waitForFunction(from => !document.elementFromPoint(372, 136)?.textContent?.startsWith(`${from}:`), before)
  assert.equal(Number.parseInt((await seen()).first!, 10), before + 10)
})

test('columns are wide enough for their cells, also in a table that is filled before it shows', async () => {
  await page.evaluate(() => {
    globalThis.table?.element.remove()
    globalThis.table = new kit.LongTable({ label: 'Rows', selects: 'cell' })
    table.show([{ name: 'Day' }], 1, () => 'Wednesday, 11/22/2026')
    table.element.style.cssText = 'position: fixed; inset: 100px 300px; z-index: 30'
    document.body.append(table.element)
  })
  const cell = page.getByText('Wednesday, 11/22/2026')
  assert.equal(await cell.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth), 0)
})

test('columns and rows are selected by mouse and keyboard', async () => {
  const name = (i: number) => page.locator(`.tableName[data-i="${i}"] .columnName`)
  const cell = (text: string) => page.getByText(text, { exact: true })
  const selection = () => page.evaluate(() => table.selection)

  await show('columns')
  await name(3).click({ modifiers: ['Shift'] })
  assert.deepEqual(await selection(), [3])
  await name(4).click({ modifiers: ['Control'] })
  await name(1).click({ modifiers: ['Control'] })
  assert.deepEqual(await selection(), [3, 4, 1])
  await name(3).click({ modifiers: ['Shift'] })
  assert.deepEqual(await selection(), [1, 2, 3])
  await name(2).click({ button: 'right' })
  assert.deepEqual(await selection(), [1, 2, 3])
  await name(0).click({ button: 'right' })
  assert.deepEqual(await selection(), [0])

  await show('rows')
  await cell('2:1').click()
  await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.press('Shift+ArrowDown')
  assert.deepEqual(await selection(), [2, 3, 4])
  assert.equal(
    await page.locator('.tableCell.sel.odd').count(),
    await page.locator('[aria-rowindex="5"] .tableCell').count(),
  )
})

test('a column dragged wider stays so when other rows are shown', async () => {
  await show('cell')
  const edge = (await page.locator('[data-i="0"] .columnEdge').boundingBox())!
  await page.mouse.move(edge.x + 3, edge.y + 5)
  await page.mouse.down()
  await page.mouse.move(edge.x + 63, edge.y + 5)
  await page.mouse.up()
  await page.evaluate(() =>
    table.show([{ name: 'Name 0', width: 100 }, { name: 'New' }], 3, () => 'a text that needs room'),
  )
  const widths = await page
    .locator('.tableName')
    .evaluateAll(names => names.map(name => name.getBoundingClientRect().width))
  assert.equal(widths[0], 160)
  assert.ok(widths[1]! > 100 && widths[1]! < 200)
})
