// Equations, diagrams, maps, signatures, files and models, made and changed as people do it.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import type { PictureObject } from '../src/engine/drawing/records.ts'
import { openPage, type Page } from './page.ts'

let page: Page
before(async () => {
  page = await openPage()
  await page.evaluate(() => {
    const triangle = 'v 0 0 0\nv 2 0 0\nv 0 2 0\nf 1 2 3'
    const picked = { path: '/home/ann/part.obj', name: 'part.obj', base64: btoa(triangle), size: triangle.length }
    const asked: string[] = []
    Object.assign(window, { asked })
    app.api.pickAnyFile = async () => picked
    app.api.openLinked = async path => {
      asked.push(path)
      return { error: 'The file is not there any more.' }
    }
  })
})

const insert = async (command: string): Promise<void> => {
  await page.getByRole('tab', { name: 'Insert', exact: true }).click()
  await page.getByRole('button', { name: command, exact: true }).click()
}
const press = (name: string): Promise<void> =>
  page.locator('.dialog').getByRole('button', { name, exact: true }).click()
const closed = (): Promise<unknown> => page.waitForFunction(() => !app.dialogs.anyOpen)

/** What the last object was made from, and its name. */
const last = (): Promise<{ name: string; w: number; h: number; src: string; data: { [field: string]: unknown } }> =>
  page.evaluate(() => {
    const { name, w, h, src, rich } = app.objList().at(-1) as PictureObject
    return { name: name!, w, h, src, data: rich?.data as { [field: string]: unknown } }
  })
/** Double-clicks the middle of the last object. */
async function open(): Promise<void> {
  const at = await page.evaluate(() => {
    const { x, y, w, h } = app.grid.chartRect(app.objList().at(-1)!)
    const { left, top } = app.grid.canvas.getBoundingClientRect()
    return { x: left + x + w / 2, y: top + y + h / 2 }
  })
  await page.mouse.dblclick(at.x, at.y)
}

test('an equation is typed with the help of buttons, and edited in one step', async () => {
  await insert('Equation')
  await page.locator('.equationSource').fill('A = ')
  await press('π')
  await page.keyboard.type('r^2/')
  await press('√ Radical')
  await page.keyboard.type('x')
  await press('OK')
  await closed()
  const first = await last()
  assert.deepEqual([first.name, first.data.src], ['Equation 1', 'A = \\pi r^2/\\sqrt{x}'])

  await open()
  await page.locator('.equationSource').fill('{'.repeat(300))
  await press('OK')
  await page.getByText("There's a problem with this equation").waitFor()
  await page.locator('.equationSource').fill('a_1 + a_2 + a_3 + a_4 + a_5')
  await press('OK')
  await closed()
  const second = await last()
  assert.ok(second.w > first.w && second.src !== first.src)
  await page.keyboard.press('Control+z')
  assert.deepEqual(await last(), first)

  // One that was made larger stays so.
  await page.evaluate(() => {
    app.selectObjs([app.objList().at(-1)!.id])
    app.objAct('Size', o => Object.assign(o, { w: 2 * o.w, h: 2 * o.h }))
  })
  await open()
  await page.locator('.equationSource').fill('a_1 + a_2 + a_3 + a_4 + a_5')
  await press('OK')
  await closed()
  assert.ok(Math.abs((await last()).w - 2 * second.w) <= 1)
  // So does one of which only half shows.
  await page.evaluate(() => {
    app.selectObjs([app.objList().at(-1)!.id])
    app.objAct('Crop', o => Object.assign(o, { w: o.w / 2, crop: { left: 0.5, top: 0, right: 0, bottom: 0 } }))
  })
  const half = await last()
  await open()
  await page.locator('.equationSource').fill('a_1 + a_2 + a_3 + a_4 + a_5')
  await press('OK')
  await closed()
  const now = await last()
  assert.ok(Math.abs(now.w - half.w) <= 1 && Math.abs(now.h - half.h) <= 1)

  await page.evaluate(() => app.selectObjs([app.objList().at(-1)!.id]))
  await page.keyboard.press('F2')
  await page.locator('.equationSource').waitFor()
  await press('Cancel')
  await closed()
})

test('the text of a diagram is set in with Tab, and another layout keeps what was typed', async () => {
  await insert('SmartArt')
  await press('Organization Chart')
  const text = page.locator('.diagramDialog textarea')
  assert.match(await text.inputValue(), /\n\t\t/)
  await text.fill('Head\nSales')
  await page.keyboard.press('Tab')
  await press('Basic Process')
  assert.equal(await text.inputValue(), 'Head\n\tSales')
  await page.getByText("This layout doesn't show 1 of the lines.").waitFor()
  await press('Organization Chart')
  await press('OK')
  await closed()
  const { data } = await last()
  assert.deepEqual([data.layout, data.text], ['orgChart', 'Head\n\tSales'])
})

test('a map shows the list around the selected cell, says what it left out, and follows its cells', async () => {
  await page.evaluate(() => {
    const rows = ['State|Sales', 'NY|5', 'Ohio|7', 'Gotham|1']
    for (const [r, row] of rows.entries()) {
      for (const [c, value] of row.split('|').entries()) app.wb.setInput(app.sheet, r, c, value)
    }
    app.selectObjs([])
  })
  await insert('Maps')
  await page.getByText("1 name didn't match a state: Gotham").waitFor()
  const first = await last()
  assert.deepEqual([first.data.ref, first.data.title], ["'Sheet1'!A2:B4", 'Sales'])
  await page.clock.runFor(1000)
  await page.evaluate(() => {
    app.wb.setInput(app.sheet, 1, 1, '50')
    app.grid.render()
  })
  await page.clock.runFor(1000)
  await page.waitForFunction(src => (app.objList().at(-1) as PictureObject).src !== src, first.src)
  const second = await last()
  assert.notEqual(second.data.shows, first.data.shows)
  // Files have it as it is, though it was never shown.
  await page.evaluate(async () => {
    const home = app.sheet
    app.insertSheet()
    app.wb.setInput(home, 1, 1, '500')
    await app.refreshPictures()
    app.activateSheet(home)
  })
  assert.notEqual((await last()).src, second.src)
})

test('a map in a group follows its cells, too', async () => {
  const inGroup = (): Promise<string | null> =>
    page.evaluate(() => {
      const group = app.objList().at(-1)!
      return group.kind === 'group' ? (group.children.at(-1) as PictureObject).src : null
    })
  await page.evaluate(() => {
    app.selectObjs(app.objList().map(({ id }) => id))
    app.groupObjs()
  })
  const before = await inGroup()
  assert.match(before!, /^data:image/)
  await page.evaluate(() => {
    app.wb.setInput(app.sheet, 2, 1, '500')
    app.grid.render()
  })
  await page.clock.runFor(1000)
  await page.waitForFunction(src => {
    const group = app.objList().at(-1)!
    return group.kind === 'group' && (group.children.at(-1) as PictureObject).src !== src
  }, before)
  await page.evaluate(() => app.ungroupObjs())
})

test('a signature line is signed by typing, and a drawn signature wins', async () => {
  await insert('Signature Line')
  await press('OK')
  await closed()
  await open()
  await press('Sign')
  await page.getByText('Type your name or sign in the box first.').waitFor()
  await page.keyboard.type('Ann')
  await press('Sign')
  await closed()
  assert.deepEqual([(await last()).data.typed, (await last()).data.image], ['Ann', ''])
  await open()
  await page.keyboard.type('Ann')
  await page.locator('.signingPad').click()
  await press('Sign')
  await closed()
  const { data } = await last()
  assert.deepEqual([data.typed, String(data.image).slice(0, 14)], ['', 'data:image/png'])
})

test('files are only opened by the host, which looks at linked ones itself', async () => {
  await insert('Object')
  await press('Browse...')
  await page.getByText('Link to file').click()
  await press('OK')
  await closed()
  await open()
  await page.getByText('Quintabel can\'t find the linked file "/home/ann/part.obj".').waitFor()
  await press('OK')
  assert.deepEqual(await page.evaluate(() => Reflect.get(window, 'asked')), ['/home/ann/part.obj'])
})

test('a model is turned with the mouse and the arrow keys', async () => {
  await insert('3D Models')
  await page.waitForFunction(() => app.objList().at(-1)?.name?.startsWith('3D Model'))
  await open()
  const { x, y } = (await page.locator('.modelView').boundingBox())!
  await page.mouse.move(x + 50, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + 150, y + 270)
  await page.mouse.up()
  await page.keyboard.press('ArrowRight')
  await press('OK')
  await closed()
  const { data } = await last()
  assert.deepEqual([Number(data.yaw).toFixed(2), data.pitch], ['1.70', 1.5])
})

test('a diagram among hidden rows keeps its picture', async () => {
  await insert('SmartArt')
  await press('OK')
  await closed()
  const { src } = await last()
  await page.evaluate(() => {
    app.objAct('Placement', o => void (o.placement = 'twoCell'))
    app.selectObjs([])
    app.setSelection({ r1: 0, c1: 0, r2: 60, c2: 16_383 })
    app.hideRows()
  })
  await page.clock.runFor(2000)
  assert.ok((await last()).src === src)
})
