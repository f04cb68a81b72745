import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from '../../../../../e2e/page.ts'

type Cells = { readonly [address: string]: string | number }

const MIX: Cells = {
  B3: 45,
  C3: 80,
  D3: '=SUMPRODUCT(B2:C2,B3:C3)',
  B5: 5,
  C5: 20,
  D5: '=SUMPRODUCT(B$2:C$2,B5:C5)',
  F5: 400,
  B6: 10,
  C6: 15,
  D6: '=SUMPRODUCT(B$2:C$2,B6:C6)',
  F6: 450,
}

async function pageWith(cells: Cells): Promise<Page> {
  const page = await openPage()
  await page.evaluate(all => {
    for (const [address, input] of Object.entries(all)) {
      app.wb.setInput(app.sheet, Number(address.slice(1)) - 1, address.charCodeAt(0) - 65, String(input))
    }
  }, cells)
  return page
}

const title = (page: Page): Promise<string | null> => page.locator('.dialogTitle').last().textContent()
const press = (page: Page, name: string): Promise<void> =>
  page.locator('.dialog').last().getByRole('button', { name, exact: true }).click()

/** Lets timers of dialogs run until one with this title is on top. */
async function untilTitled(page: Page, wanted: string): Promise<void> {
  for (const end = Date.now() + 120_000; Date.now() < end; ) {
    await page.clock.runFor(50)
    if ((await page.locator('.dialogTitle').count()) > 0 && (await title(page)) === wanted) return
    await page.waitForTimeout(20)
  }
  assert.fail(`No dialog "${wanted}" came.`)
}

/** Drags over cells of the sheet, from column and row to column and row. */
async function drag(page: Page, c1: number, r1: number, c2: number, r2: number): Promise<void> {
  const { x, y } = (await page.locator('#grid').boundingBox())!
  const at = (c: number, r: number): [number, number] => [x + 58 + c * 64, y + 30 + r * 20]
  await page.mouse.move(...at(c1, r1))
  await page.mouse.down()
  await page.mouse.move(...at(c2, r2), { steps: 3 })
  await page.mouse.up()
}

const amounts = (page: Page): Promise<unknown[]> =>
  page.evaluate(() => [app.sheet.getValue(1, 1), app.sheet.getValue(1, 2)])

test('a model is built by pointing at cells, solved, kept as one step and taken back', async () => {
  const page = await pageWith(MIX)
  await page.evaluate(() => {
    app.selectCell(2, 3)
    void app.solverDialog()
  })
  await untilTitled(page, 'Solver Parameters')
  await page.getByLabel('By Changing Variable Cells:').click()
  await drag(page, 1, 1, 2, 1)
  await press(page, 'Add')
  await untilTitled(page, 'Add Constraint')
  await drag(page, 3, 4, 3, 5)
  for (const key of ['Tab', 'Tab']) await page.keyboard.press(key)
  await drag(page, 5, 4, 5, 5)
  await page.keyboard.press('Enter')
  await untilTitled(page, 'Solver Parameters')
  assert.deepEqual(await page.locator('.sv-cons .mac-item').allTextContents(), ['$D$5:$D$6 <= $F$5:$F$6'])
  assert.equal(await page.getByLabel('Set Objective:').inputValue(), '$D$3')
  await press(page, 'Solve')
  await untilTitled(page, 'Solver Results')
  assert.deepEqual(await amounts(page), [null, null])
  await page.getByLabel('Answer', { exact: true }).click()
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => app.sheet.name === 'Answer Report 1')
  await page.evaluate(() => app.activateSheet(app.wb.sheets[1]!))
  assert.deepEqual(await amounts(page), [24, 14])
  await page.evaluate(() => {
    app.doUndo()
    app.doUndo()
  })
  assert.deepEqual(await amounts(page), [null, null])
  assert.deepEqual(await page.evaluate(() => [app.wb.sheets.length, app.sheet.solver?.vars]), [1, '$B$2:$C$2'])
})

test('a model is typed and solved by keyboard alone', async () => {
  const page = await pageWith(MIX)
  const type = async (...keys: string[]): Promise<void> => {
    for (const key of keys) {
      if (key.startsWith('"')) await page.keyboard.type(key.slice(1))
      else await page.keyboard.press(key)
      await page.clock.runFor(50)
    }
  }
  await page.evaluate(() => void app.solverDialog())
  await untilTitled(page, 'Solver Parameters')
  await type('"D3', 'Tab', 'Tab', 'Tab', '"B2:C2', 'Tab', 'Enter')
  await untilTitled(page, 'Add Constraint')
  await type('"D5:D6', 'Tab', 'Tab', '"F5:F6', 'Enter', 'Enter')
  await untilTitled(page, 'Add Constraint')
  await type('"B2:C2', 'Tab', 'Tab', '"1,000', 'Enter', 'Enter')
  await untilTitled(page, 'Add Constraint')
  await type('"B2', 'Tab', 'i', 'Enter')
  await untilTitled(page, 'Solver Parameters')
  assert.deepEqual(await page.locator('.mac-item').allTextContents(), [
    'D5:D6 <= F5:F6',
    'B2:C2 <= 1000',
    'B2 = integer',
  ])
  await page.getByLabel('Set Objective:').focus()
  await type('Enter')
  await untilTitled(page, 'Solver Results')
  await type('Enter')
  assert.deepEqual(await amounts(page), [24, 14])
})

test('what keeps a model from being solved is said while its dialog stays open', async () => {
  const page = await pageWith({ ...MIX, A9: 1 })
  await page.evaluate(() => void app.solverDialog())
  await untilTitled(page, 'Solver Parameters')
  const complaint = async (): Promise<string | null> => {
    await press(page, 'Solve')
    await page.clock.runFor(50)
    const text = await page.locator('.dialogMessage').textContent()
    await page.keyboard.press('Enter')
    assert.equal(await title(page), 'Solver Parameters')
    return text
  }
  assert.equal(await complaint(), 'Objective Cell must be a single cell on the active sheet.')
  await page.getByLabel('Set Objective:').fill('D3')
  await page.getByLabel('By Changing Variable Cells:').fill('B2:D3')
  assert.match((await complaint()) ?? '', /^Variable cell \$D\$3 has a formula\./)
  await page.getByLabel('By Changing Variable Cells:').fill('B2:C2')
  // Options are numbers as cells take them.
  const iterations = async (text: string): Promise<void> => {
    if ((await title(page)) !== 'Options') await press(page, 'Options')
    await untilTitled(page, 'Options')
    await page.getByLabel('Iterations:').fill(text)
    await press(page, 'OK')
    await page.clock.runFor(50)
  }
  await iterations('many')
  assert.equal(await title(page), 'Options')
  await iterations('2,000')
  assert.equal(await title(page), 'Solver Parameters')
  await press(page, 'Options')
  await untilTitled(page, 'Options')
  assert.equal(await page.getByLabel('Iterations:').inputValue(), '2000')
  await press(page, 'Cancel')
  await untilTitled(page, 'Solver Parameters')
  await page.evaluate(() => {
    app.sheet.protection = { on: true }
  })
  assert.match((await complaint()) ?? '', /protected/)
  await page.keyboard.press('Escape')
  assert.equal(await page.evaluate(() => app.sheet.solver), null)
})

test('a search that lasts can be stopped, and nobody sees its trials', async () => {
  const page = await pageWith({ D3: '=SIN(B2*C2)+COS(B2)*RAND()*0+ABS(SIN(C2*7))' })
  await page.evaluate(() => {
    const { sheet } = app
    sheet.solver = {
      obj: '$D$3',
      vars: '$B$2:$C$2',
      method: 'evolutionary',
      cons: [
        { lhs: '$B$2:$C$2', rel: '<=', rhs: '1000' },
        { lhs: '$D$3', rel: '>=', rhs: '5' },
      ],
    }
    void app.solverDialog()
  })
  await untilTitled(page, 'Solver Parameters')
  await page.clock.resume()
  await press(page, 'Solve')
  await page.locator('.coverBox', { hasText: 'trials so far' }).waitFor()
  assert.deepEqual(await amounts(page), [null, null])
  await page.keyboard.press('Escape')
  await page.locator('.sv-message').waitFor()
  assert.equal(await page.locator('.sv-message').textContent(), "Solver stopped at user's request.")
  assert.equal(await page.getByLabel('Restore Original Values').isChecked(), true)
})
