// Tools for lists and models as a person uses them: each dialog changes something that one Undo takes back, and an
// outline folds by a click at the sheet's edge.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { press, start, tryAll } from './dialog-cases.ts'
import { openPage } from './page.ts'

const LIST = ['Town|Points', 'Gent|1', 'Gent|2', 'Ilion|4']

test('each tool does in one step what its dialog says', async () => {
  const page = await openPage()
  await tryAll(page, {
    Subtotal: {
      inputs: LIST,
      open: () => app.subtotalDialog(),
      look: () => [3, 5, 6].map(r => app.sheet.getValue(r, 1)),
      before: [4, null, null],
      after: [3, 4, 7],
    },
    'Advanced Filter': {
      inputs: ['Town|Points||Points', 'Gent|1||>1', 'Gent|2', 'Ilion|4'],
      open: () => app.advancedFilterDialog(),
      async fillIn(dialog) {
        await dialog.getByLabel('Criteria range:').fill('D1:D2')
      },
      look: () => [...app.sheet.filteredRows],
      before: [],
      after: [1],
    },
    Consolidate: {
      inputs: ['1|10', '2|20'],
      open: async () => {
        app.selectCell(4, 0)
        await app.consolidateDialog()
      },
      async fillIn(dialog, page) {
        await dialog.getByLabel('Reference:').fill('A1:A2')
        await press(page, 'Add')
        await dialog.getByLabel('Reference:').fill('B1:B2')
      },
      look: () => [4, 5].map(r => app.sheet.getValue(r, 0)),
      before: [null, null],
      after: [11, 22],
    },
    'Data Table': {
      inputs: ['5|=A1*2', '', '|=B1', '3', '4'],
      open: async () => {
        app.setSelection({ r1: 2, c1: 0, r2: 4, c2: 1 })
        await app.dataTableDialog()
      },
      async fillIn(dialog) {
        await dialog.getByLabel('Column input cell:').fill('A1')
      },
      look: () => [3, 4].map(r => app.sheet.getValue(r, 1)),
      before: [null, null],
      after: [6, 8],
    },
    'Create Forecast Worksheet': {
      inputs: ['Day|Sales', '1|10', '2|11', '3|12', '4|13'],
      open: () => app.forecastSheetDialog(),
      ok: 'Create',
      look: () => [app.wb.getSheet('Forecast')?.charts.length, app.sheet.getValue(0, 2)],
      before: [undefined, null],
      after: [1, 'Forecast(Sales)'],
    },
  })
})

test('subtotals fold at the edge of the sheet, and go again with one press', async () => {
  const page = await openPage()
  await start(page, LIST, () => app.subtotalDialog())
  await page.keyboard.press('Enter')
  await page.clock.runFor(50)
  const shown = (): Promise<string> =>
    page.evaluate(() => [0, 1, 2, 3, 4, 5, 6].filter(r => !app.sheet.isRowHidden(r)).join(' '))
  /** Clicks the sign of a level, beside a row or above them all. */
  const click = async (level: number, row: number | null): Promise<void> => {
    const { x, y } = await page.evaluate(row => {
      const canvas = app.grid.canvas.getBoundingClientRect()
      const place = row === null ? null : app.grid.rectOf(row, 0, row, 0)
      return { x: canvas.x, y: canvas.y + (place ? place.y + place.h / 2 : app.grid.layout!.hdrH - 7) }
    }, row)
    await page.mouse.click(x + 14 * level - 7, y)
    await page.clock.runFor(50)
  }
  await click(2, null)
  assert.equal(await shown(), '0 3 5 6')
  await click(2, 3)
  assert.equal(await shown(), '0 1 2 3 5 6')
  await click(1, 6)
  assert.equal(await shown(), '0 6')
  await page.evaluate(() => void app.subtotalDialog())
  await press(page, 'Remove All')
  assert.equal(await shown(), '0 1 2 3 4 5 6')
  assert.deepEqual(await page.evaluate(() => [app.sheet.usedBounds().r2, app.sheet.rowLevels.size]), [3, 0])
})

test('subtotals are proposed for amounts by texts, and no column can be both', async () => {
  const page = await openPage()
  const list = ['Town|Item|Sales|Due|Year|Zip', 'Gent|a|1|1/5/2027|2026|9000', 'Ilion|b|4|1/6/2027|2026|17100']
  const dialog = await start(page, list, () => {
    app.selectCell(1, 2)
    return app.subtotalDialog()
  })
  const by = dialog.getByLabel('At each change in:')
  const ticked = (): Promise<string[]> => dialog.locator('.checkList label:has(:checked)').allTextContents()
  assert.deepEqual([await by.inputValue(), await ticked()], ['0', ['Sales']])
  await by.selectOption('Sales')
  await press(page, 'OK')
  await dialog.getByText('"Sales" can\'t be both').waitFor()
  await by.selectOption('Town')
  await press(page, 'OK')
  assert.equal(await page.evaluate(() => app.sheet.getValue(5, 2)), 5)
})

test('the keyboard groups rows or columns and asks which', async () => {
  const page = await openPage()
  await page.evaluate(() => app.setSelection({ r1: 1, c1: 1, r2: 2, c2: 3 }))
  await page.keyboard.press('Shift+Alt+ArrowRight')
  await page.clock.runFor(50)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await page.clock.runFor(50)
  const levels = (): Promise<string> =>
    page.evaluate(() => JSON.stringify([[...app.sheet.rowLevels], [...app.sheet.colLevels]]))
  assert.equal(await levels(), '[[],[[1,1],[2,1],[3,1]]]')
  await page.keyboard.press('Shift+Space')
  await page.keyboard.press('Shift+Alt+ArrowRight')
  await page.clock.runFor(50)
  assert.equal(await levels(), '[[[1,1]],[[1,1],[2,1],[3,1]]]')
  await page.keyboard.press('Shift+Alt+ArrowLeft')
  await page.clock.runFor(50)
  assert.equal(await levels(), '[[],[[1,1],[2,1],[3,1]]]')
})

test('scenarios are added, shown and compared from their manager', async () => {
  const page = await openPage()
  const manager = await start(page, ['5|=A1*2'], () => app.scenarioManager())
  for (const [name, value] of [
    ['Best', '1,000'],
    ['Worst', '1'],
  ] as const) {
    await press(page, 'Add...')
    await page.getByLabel('Scenario name:').fill(name)
    await press(page, 'OK')
    await page.getByLabel('$A$1').fill(value)
    await press(page, 'OK')
  }
  await manager.getByRole('listbox').selectOption('Best')
  await press(page, 'Show')
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 1)), 2000)
  await press(page, 'Summary...')
  await page.getByLabel('Result cells').fill('B1')
  await press(page, 'OK')
  assert.deepEqual(await page.evaluate(() => [1, 2, 3].map(c => app.sheet.getValue(7, c))), [2000, 2000, 2])
  await manager.getByRole('listbox').selectOption('Worst')
  await press(page, 'Show')
  assert.deepEqual(await page.evaluate(() => [app.sheet.scenarios.length, app.sheet.getValue(0, 1)]), [2, 2])

  // A formula is no cell to change, and one that came later isn't replaced without a question.
  await press(page, 'Add...')
  await page.getByLabel('Scenario name:').fill('All')
  await page.getByLabel('Changing cells').fill('A1:B1')
  await press(page, 'OK')
  await page.getByText('B1 holds a formula.').waitFor()
  await press(page, 'Cancel')
  await page.evaluate(() => app.wb.setInput(app.sheet, 0, 0, '=3+4'))
  await press(page, 'Show')
  await press(page, 'Cancel')
  assert.equal(await page.evaluate(() => app.sheet.getCell(0, 0)?.input), '=3+4')
})

test('a question about the list at the active cell is answered, and becomes a pivot table with a chart', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    const rows = ['Takings', 'Town|Product|Sales', 'Gent|Tea|5', 'Cork|Tea|9', 'Gent|Rye|2', 'Cork|Rye|1', 'Total||17']
    for (const [r, row] of rows.entries()) {
      for (const [c, text] of row.split('|').entries()) app.wb.setInput(app.sheet, r, c, text)
    }
    app.selectCell(2, 0)
  })
  await page.getByRole('button', { name: 'Analyze Data' }).click()
  const pane = page.getByRole('region', { name: 'Analyze Data' })
  await pane.getByText('Sheet1!A2:C6 · 4 rows · 3 columns').waitFor()
  await pane.getByLabel('Ask a question about your data').fill('which town has the highest sales?')
  await page.keyboard.press('Enter')
  await pane.getByText('Cork has the highest total Sales: 10.').waitFor()
  await pane.locator('.az-answer').getByText('Insert PivotChart').click()
  const made = await page.evaluate(() => [
    app.sheet.getValue(3, 0),
    app.sheet.getValue(3, 1),
    app.sheet.charts[0]?.title,
    app.isPaneOpen('analyze'),
  ])
  assert.deepEqual(made, ['Cork', 10, 'Town with the highest total Sales', false])
})
