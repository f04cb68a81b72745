// Drawing by hand: pens, erasers, the lasso and the ruler.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import type { DrawingObject } from '../src/engine/drawing/records.ts'
import type { DrawTool } from '../src/ui/features/ink/tools.ts'
import { openPage, type Page } from './page.ts'

let page: Page
let corner = { x: 0, y: 0 }
before(async () => {
  page = await openPage()
  const { x, y } = (await page.locator('#grid').boundingBox())!
  corner = { x: x + 28, y: y + 20 }
})

type Place = readonly [x: number, y: number]
async function draw(tool: DrawTool, ...places: Place[]): Promise<void> {
  await page.evaluate(wanted => {
    if (app.drawTool?.tool !== wanted.tool) app.setDrawTool(wanted)
  }, tool)
  for (const [i, [x, y]] of places.entries()) {
    await page.mouse.move(corner.x + x, corner.y + y)
    if (i === 0) await page.mouse.down()
  }
  await page.mouse.up()
}
const PEN: DrawTool = { tool: 'pen', penId: 'pen1' }

/** Strokes of each ink object, names of shapes for the others. */
const drawn = (): Promise<unknown[]> =>
  page.evaluate(() =>
    (app.sheet.objects as DrawingObject[]).map(o =>
      o.kind === 'ink' ? o.strokes.length : o.kind === 'shape' && o.shape,
    ),
  )
const undo = (): Promise<void> => page.evaluate(() => void app.undo.undo())

test('lines drawn one after the other are one object; erasers take parts or whole lines', async () => {
  await draw(PEN, [50, 50], [100, 52], [200, 50])
  await draw(PEN, [50, 70], [120, 72], [200, 70])
  await page.clock.runFor(2000)
  await draw(PEN, [50, 200], [120, 202], [200, 200])
  assert.deepEqual(await drawn(), [2, 1])
  await draw({ tool: 'pointEraser' }, [120, 30], [120, 100])
  assert.deepEqual(await drawn(), [4, 1])
  await draw({ tool: 'eraser' }, [60, 30], [60, 100], [60, 220])
  assert.deepEqual(await drawn(), [2])
  await undo()
  await undo()
  assert.deepEqual(await drawn(), [2, 1])
  await draw({ tool: 'lasso' }, [30, 30], [230, 30], [230, 100], [30, 100])
  assert.equal(await page.evaluate(() => app.selectedObjs().length), 1)
  await page.evaluate(() => app.deleteObjs())
  assert.deepEqual(await drawn(), [1])
})

for (const [mark, at, ...line] of [
  ['tick', [303, 213], [300, 200], [305, 225], [310, 200]],
  ['dash', [316, 203], [300, 200], [315, 201], [330, 200]],
] as const) {
  test(`a small ${mark} is moved by its middle, between its handles`, async () => {
    await page.evaluate(() => void (app.sheet.objects = []))
    await draw(PEN, ...line)
    const place = (): Promise<number[][]> =>
      page.evaluate(() =>
        (app.sheet.objects as DrawingObject[]).map(({ anchor, w, h }) => [anchor.c * 64 + anchor.dx, w, h]),
      )
    const [[x, w, h] = []] = await place()
    await page.evaluate(() => {
      app.setDrawTool(null)
      app.selectObjs([app.sheet.objects[0]!.id])
    })
    const [left, top] = [corner.x + at[0], corner.y + at[1]]
    await page.mouse.move(left, top)
    await page.mouse.down()
    await page.mouse.move(left + 27, top)
    await page.mouse.move(left + 100, top)
    await page.mouse.up()
    const [[nowX, ...size] = []] = await place()
    assert.deepEqual([Math.round((nowX! - x!) / 10), ...size], [10, w, h])
  })
}

test('a drawn circle becomes an ellipse, and a line beside the ruler is straight', async () => {
  await page.evaluate(() => {
    app.sheet.objects = []
    app.inkToShape = true
  })
  const circle = Array.from({ length: 40 }, (_, i): Place => {
    const angle = (i / 39) * 2 * Math.PI
    return [300 + 60 * Math.cos(angle), 150 + 58 * Math.sin(angle)]
  })
  await draw(PEN, ...circle)
  assert.deepEqual(await drawn(), ['ellipse'])
  const line = await page.evaluate(() => {
    app.inkToShape = false
    app.toggleRuler()
    app.ruler = { x: 400, y: 300, angle: 0 }
    return app.grid.layout!.hdrH
  })
  await draw(PEN, [200, 340 - line], [250, 330 - line], [300, 350 - line])
  const ys = await page.evaluate(() => {
    const ink = (app.sheet.objects as DrawingObject[]).at(-1)
    app.toggleRuler()
    return ink?.kind === 'ink' ? ink.strokes[0]!.points.filter((_, i) => i % 2 === 1) : []
  })
  assert.equal(new Set(ys).size, 1)
})

test("a pen's menu says its colours in words, and which one it has", async () => {
  const openMenu = async () => {
    await page.getByRole('tab', { name: 'Draw' }).click()
    await page.getByRole('button', { name: 'Pen 1 options' }).click()
  }
  const chosen = page.getByRole('menuitemradio', { checked: true })
  await openMenu()
  assert.equal(await chosen.getAttribute('title'), 'Black')
  await page.getByRole('menuitemradio', { name: 'Red' }).click()
  await openMenu()
  assert.equal(await chosen.getAttribute('title'), 'Red')
  await page.keyboard.press('Escape')
})
