import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from '../../../../../e2e/page.ts'
import type { Style } from '../../../../engine/types.ts'
import type { FormatPane } from './index.ts'

/** Opens the dialog for B2:C3, whose cells have these formats. */
async function open(page: Page, pane: FormatPane, styles: Style[] = []): Promise<void> {
  await page.evaluate(
    ([first, formats]) => {
      const { sheet, wb } = app
      for (const [i, style] of formats.entries()) wb.setStyle(sheet, 1 + (i >> 1), 1 + (i & 1), style)
      app.setSelection({ r1: 1, c1: 1, r2: 2, c2: 2 })
      app.undo.clear()
      void app.dialogs.formatCells(first)
    },
    [pane, styles] as const,
  )
  await page.clock.runFor(50)
}
const press = async (page: Page, name: string): Promise<void> => {
  await page.getByRole('button', { name, exact: true }).last().click()
  await page.clock.runFor(50)
}
/** Formats of the four cells, and the labels of the steps that made them. */
const result = (page: Page): Promise<[Style[], string[]]> =>
  page.evaluate(() => {
    const at = [0, 1, 2, 3].map(i => app.sheet.getStyle(1 + (i >> 1), 1 + (i & 1)))
    return [at, app.undo.undos.map(({ label }) => label)]
  })

test('only what was changed is applied, to every selected cell, as a step to undo', async () => {
  const page = await openPage()
  await open(page, 'font', [{ bold: true, size: 13 }, {}, { font: 'Arial' }])
  await press(page, 'OK')
  assert.deepEqual((await result(page))[1], [])

  await open(page, 'font')
  await page.getByLabel('Size:').selectOption('20')
  await press(page, 'OK')
  const [styles, steps] = await result(page)
  assert.deepEqual(styles, [{ bold: true, size: 20 }, { size: 20 }, { font: 'Arial', size: 20 }, { size: 20 }])
  assert.deepEqual(steps, ['Format Cells'])
  await page.evaluate(() => app.undo.undo())
  assert.deepEqual((await result(page))[0][0], { bold: true, size: 13 })

  // An active cell that names the usual font and size takes nothing from the others.
  await open(page, 'font', [{ font: 'Calibri', size: 11 }])
  await press(page, 'OK')
  assert.deepEqual((await result(page))[1], [])
})

test('a dark window shows text as it looks in white cells', async () => {
  const page = await openPage()
  await page.emulateMedia({ colorScheme: 'dark' })
  await open(page, 'font')
  const colorsOf = (selector: string): Promise<string[]> =>
    page.locator(selector).evaluate(element => {
      const { color, backgroundColor } = getComputedStyle(element)
      return [color, backgroundColor]
    })
  const black = 'rgb(0, 0, 0)'
  assert.deepEqual(await colorsOf('.fontSample'), [black, 'rgb(255, 255, 255)'])
  assert.equal((await colorsOf('.colorField:visible .sample'))[1], black)
})

test('each pane sets what its fields say', async () => {
  const page = await openPage()
  const cases: [FormatPane, (page: Page) => Promise<unknown>, Style][] = [
    [
      'number',
      async () => {
        await page.getByText('Currency', { exact: true }).click()
        await page.getByLabel('Decimal places:').fill('1')
        await page.getByText('($1,234.1)').first().click()
      },
      { numFmt: '$#,##0.0_);($#,##0.0)' },
    ],
    [
      'alignment',
      async () => {
        await page.getByLabel('Horizontal:').selectOption('Center')
        await page.getByLabel('Vertical text').check()
        await page.getByTitle('Click to turn the text').click({ position: { x: 70, y: 10 } })
      },
      { hAlign: 'center', rotate: 45 },
    ],
    ['protection', () => page.getByLabel('Locked').uncheck(), { locked: false }],
    [
      'fill',
      async () => {
        await page.locator('.inlinePalette [style*="rgb(255, 192, 0)"]').last().click()
        await press(page, 'Fill Effects...')
        await page.getByLabel('From corner').check()
        await page.getByTitle('Variant 4').click()
        await press(page, 'OK')
      },
      {
        fill: '#ffc000',
        gradient: {
          type: 'path',
          left: 1,
          right: 1,
          top: 1,
          bottom: 1,
          stops: [
            { pos: 0, color: '#ffc000' },
            { pos: 1, color: '#4472c4' },
          ],
        },
      },
    ],
  ]
  for (const [pane, fillIn, expected] of cases) {
    await open(page, pane)
    await fillIn(page)
    await press(page, 'OK')
    assert.deepEqual((await result(page))[0][3], expected, pane)
    await page.evaluate(() => app.undo.undo())
  }
})

test('borders go to the cells by their place in the range', async () => {
  const page = await openPage()
  await open(page, 'border', [{ borders: { t: { style: 'thick' }, dd: { style: 'thin' } } }])
  await press(page, 'None')
  await press(page, 'Inside')
  await page.getByTitle('double').click()
  await page.locator('.borderPreview').click({ position: { x: 100, y: 18 } })
  await press(page, 'OK')
  const thin = { style: 'thin' }
  const double = { style: 'double' }
  const borders = (await result(page))[0].map(style => style.borders)
  assert.deepEqual(borders, [
    { t: double, b: thin, r: thin },
    { t: double, b: thin, l: thin },
    { t: thin, r: thin },
    { t: thin, l: thin },
  ])
})
