// Rows, columns and panes as a person changes them: by their headers, with the mouse, and by the menus there.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { openPage, type Page } from './page.ts'

let page: Page

before(async () => {
  page = await openPage({ width: 1500, height: 700 })
  await page.evaluate(() => {
    for (let r = 0; r < 60; r++) app.wb.setInput(app.sheet, r, 1, `Entry number ${r + 1}`)
    app.wb.setInput(app.sheet, 0, 3, '=COUNTA(B:B)')
    app.grid.render()
  })
})

/** A place on the page: on the right border, or in the middle, of a column's header; the same for rows. */
function headerAt(axis: 'col' | 'row', index: number, place: 'border' | 'middle'): Promise<{ x: number; y: number }> {
  return page.evaluate(
    ([axis, index, place]) => {
      const isCol = axis === 'col'
      app.grid.computeLayout()
      const box = app.grid.rectOf(isCol ? 0 : index, isCol ? index : 0, isCol ? 0 : index, isCol ? index : 0)
      const canvas = app.grid.canvas.getBoundingClientRect()
      const part = place === 'border' ? 1 : 0.5
      if (isCol) return { x: canvas.x + box.x + box.w * part, y: canvas.y + 8 }
      return { x: canvas.x + 8, y: canvas.y + box.y + box.h * part }
    },
    [axis, index, place] as const,
  )
}
async function pullBorder(axis: 'col' | 'row', index: number, by: number): Promise<void> {
  const { x, y } = await headerAt(axis, index, 'border')
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + (axis === 'col' ? by : 0), y + (axis === 'row' ? by : 0), { steps: 4 })
  await page.mouse.up()
}
async function chooseAt(axis: 'col' | 'row', index: number, label: string): Promise<void> {
  const { x, y } = await headerAt(axis, index, 'middle')
  await page.mouse.click(x, y, { button: 'right' })
  await page.getByRole('menuitem', { name: label, exact: true }).click()
}
const sizes = (): Promise<[number, number]> =>
  page.evaluate(() => [app.sheet.colWidth(1), app.sheet.rowHeight(2)] as [number, number])
const texts = (...rows: number[]): Promise<unknown[]> =>
  page.evaluate(rows => rows.map(r => app.sheet.getValue(r, 1)), rows)

test('borders of headers are dragged and double-clicked', async () => {
  await pullBorder('col', 1, 80)
  await pullBorder('row', 2, 15)
  assert.deepEqual(await sizes(), [144, 35])
  const { x, y } = await headerAt('col', 1, 'border')
  await page.mouse.dblclick(x, y)
  const [fitted] = await sizes()
  assert.ok(fitted > 90 && fitted < 130, `${fitted}`)
  // Further than to its left end: the column goes, and comes back from the menu of its neighbours.
  await pullBorder('col', 1, -200)
  assert.deepEqual(await sizes(), [0, 35])
  await page.evaluate(() => app.setSelection({ r1: 0, c1: 0, r2: 1_048_575, c2: 2 }))
  await chooseAt('col', 2, 'Unhide')
  assert.deepEqual(await sizes(), [64, 35])

  const undone: [number, number][] = []
  for (let i = 0; i < 5; i++) {
    await page.keyboard.press('Control+z')
    undone.push(await sizes())
  }
  assert.deepEqual(undone, [
    [0, 35],
    [fitted, 35],
    [144, 35],
    [144, 20],
    [64, 20],
  ])
})

test('Escape gives up sizing a column or row before the mouse lets go', async () => {
  for (const [axis, index] of [
    ['col', 1],
    ['row', 2],
  ] as const) {
    const { x, y } = await headerAt(axis, index, 'border')
    await page.mouse.move(x, y)
    await page.mouse.down()
    await page.mouse.move(x + 50, y + 30, { steps: 3 })
    assert.notDeepEqual(await sizes(), [64, 20])
    await page.keyboard.press('Escape')
    assert.deepEqual(await sizes(), [64, 20])
    await page.mouse.move(x + 60, y + 40)
    await page.mouse.up()
  }
  assert.deepEqual([await sizes(), await page.evaluate(() => app.undo.undos.length)], [[64, 20], 0])
})

test('rows are inserted and deleted by the menu of their headers', async () => {
  const from = await headerAt('row', 1, 'middle')
  const to = await headerAt('row', 2, 'middle')
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(to.x, to.y, { steps: 2 })
  await page.mouse.up()
  await chooseAt('row', 2, 'Insert')
  assert.deepEqual(await texts(0, 1, 2, 3), ['Entry number 1', null, null, 'Entry number 2'])
  await chooseAt('row', 5, 'Delete')
  assert.deepEqual(await texts(4, 5), ['Entry number 3', 'Entry number 5'])
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 3)), 59)
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  assert.deepEqual(await texts(1, 2, 59), ['Entry number 2', 'Entry number 3', 'Entry number 60'])
})

test('cells make room where the Insert dialog says', async () => {
  await page.evaluate(() => app.selectCell(1, 1))
  await page.keyboard.press('Control+Shift+Equal')
  await page.getByLabel('Shift cells right').check()
  await page.keyboard.press('Enter')
  assert.deepEqual(await page.evaluate(() => [1, 2].map(c => app.sheet.getValue(1, c))), [null, 'Entry number 2'])
  await page.keyboard.press('Control+z')
  assert.deepEqual(await texts(1), ['Entry number 2'])
})

test('panes are frozen and split, and show what they showed', async () => {
  const tops = (): Promise<unknown> =>
    page.evaluate(() => {
      const { panes } = app.grid.computeLayout()
      return panes.map(({ rows, cols }) => `${rows[0]!.r}:${cols[0]!.c}`)
    })
  const { x, y } = await headerAt('row', 14, 'middle')
  const scroll = async (top: number): Promise<void> => {
    await page.mouse.move(x + 300, y)
    await page.mouse.wheel(0, 330)
    await page.waitForFunction(top => app.grid.view.top === top, top)
  }
  await page.evaluate(() => app.selectCell(2, 1))
  await page.locator('[data-tab=view]').click()
  await page.locator('[data-command=freezeMenu]').click()
  await page.getByRole('menuitem', { name: 'Freeze Panes' }).click()
  await scroll(12)
  assert.deepEqual(await tops(), ['0:0', '0:1', '12:0', '12:1'])
  await page.evaluate(() => app.grid.setTop(0))
  await page.keyboard.press('Control+z')
  assert.deepEqual(await tops(), ['0:0'])

  await page.evaluate(() => app.selectCell(5, 0))
  await page.locator('[data-command=split]').click()
  assert.deepEqual(await tops(), ['0:0', '5:0'])
  await scroll(15)
  assert.deepEqual(await tops(), ['0:0', '15:0'])
  // A double click on the bar between the panes closes the upper one.
  const bar = await page.evaluate(() => {
    const { hdrH, frozenH } = app.grid.computeLayout()
    return app.grid.canvas.getBoundingClientRect().y + hdrH + frozenH
  })
  await page.mouse.dblclick(x + 300, bar)
  assert.deepEqual(await tops(), ['0:0'])
})

test('a text picked from a list is stored as it is', async () => {
  await page.evaluate(() => {
    app.sheet.validations = [{ range: { r1: 4, c1: 4, r2: 4, c2: 4 }, type: 'list', source: 'Yes,-None-' }]
    app.selectCell(4, 4)
  })
  await page.keyboard.press('Alt+ArrowDown')
  await page.getByRole('menuitem', { name: '-None-' }).click()
  assert.equal(await page.evaluate(() => app.sheet.getValue(4, 4)), '-None-')
  await page.evaluate(() => app.selectCell(5, 4))
  await page.evaluate(() => app.pickFromList())
  assert.deepEqual(await page.locator('.menuRow').allInnerTexts(), ['-None-'])
  await page.keyboard.press('Escape')
})

test('rows of an opened file make room for text that is larger than they are', async () => {
  const heights = await page.evaluate(async () => {
    const wb = new (app.wb.constructor as new () => typeof app.wb)()
    const [sheet] = wb.sheets
    for (const [r, size] of [10, 12, 24].entries()) {
      wb.setInput(sheet!, r, 0, 'Country')
      wb.setStyle(sheet!, r, 0, { size })
    }
    sheet!.defaultRowH = 17
    await app.loadWorkbook(wb)
    return [0, 1, 2].map(r => app.sheet.rowHeight(r))
  })
  assert.deepEqual(heights, [17, 22, 42])
})
