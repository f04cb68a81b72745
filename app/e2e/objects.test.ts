// Shapes, pictures and icons, made and changed as people do it: with the mouse and the keyboard. Cells are 64 × 20
// pixels behind headers of 28 × 20, so a point of the sheet lies that much further on the canvas.
import assert from 'node:assert/strict'
import { before, beforeEach, test } from 'node:test'
import type { DrawingObject, PictureObject, ShapeObject } from '../src/engine/drawing/records.ts'
import { openPage, type Page } from './page.ts'

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

let page: Page
let corner = { x: 0, y: 0 }
before(async () => {
  page = await openPage()
  await page.evaluate(() => document.fonts.ready)
  const { x, y } = (await page.locator('#grid').boundingBox())!
  corner = { x: x + 28, y: y + 20 }
})
beforeEach(() =>
  page.evaluate(() => {
    app.selectObjs([])
    app.leaveObjMode()
    app.setWorkbook(new (app.wb.constructor as new () => typeof app.wb)())
    // What is drawn lies where the mouse is, not at the nearest cell.
    app.settings.snapGrid = false
    app.grid.render()
  }),
)

type Place = readonly [x: number, y: number]
const move = ([x, y]: Place): Promise<void> => page.mouse.move(corner.x + x, corner.y + y)
async function drag(from: Place, ...way: Place[]): Promise<void> {
  await move(from)
  await page.mouse.down()
  for (const place of way) await move(place)
  await page.mouse.up()
}

/** What the objects of the sheet look like: the fields asked for and their place on the sheet in pixels. */
const objects = (...fields: ((keyof ShapeObject | keyof PictureObject) & string)[]): Promise<unknown[]> =>
  page.evaluate(
    names =>
      (app.sheet.objects as DrawingObject[]).map(o => {
        const { r, c, dx, dy } = o.anchor
        const place = [c * 64 + dx, r * 20 + dy, o.w, o.h]
        return names.length === 0 ? place : [...place, ...names.map(name => Reflect.get(o, name) ?? null)]
      }),
    fields,
  )
const undo = (): Promise<void> => page.keyboard.press('Control+z')

test('a shape is drawn, typed into, moved, resized, turned and deleted, each as one step', async () => {
  await page.evaluate(() => app.startDraw('roundRect'))
  const hint = page.getByText('Click and drag on the sheet')
  assert.equal(await hint.count(), 1)
  await drag([100, 50], [150, 80], [260, 130])
  assert.equal(await hint.count(), 0)
  assert.deepEqual(await objects('shape'), [[100, 50, 160, 80, 'roundRect']])
  await page.keyboard.type('Plan A')
  await page.keyboard.press('Control+i')
  await page.keyboard.press('Escape')
  assert.deepEqual(await objects('text', 'font'), [[100, 50, 160, 80, 'Plan A', { italic: true }]])
  await undo()
  await undo()
  await page.keyboard.type('Plan A')
  await page.keyboard.press('Escape')
  assert.deepEqual(await objects('text', 'font'), [[100, 50, 160, 80, 'Plan A', null]])

  await drag([180, 70], [200, 100], [230, 120])
  assert.deepEqual(await objects(), [[150, 100, 160, 80]])
  // The lower right corner, then the handle above the shape a quarter of the way round.
  await drag([310, 180], [330, 190], [350, 220])
  assert.deepEqual(await objects(), [[150, 100, 200, 120]])
  await drag([250, 76], [340, 120], [334, 160])
  assert.deepEqual(await objects('rot'), [[150, 100, 200, 120, 90]])

  await page.keyboard.press('Delete')
  assert.deepEqual(await objects(), [])
  for (const expected of [
    [150, 100, 200, 120, 'Plan A', 90],
    [150, 100, 200, 120, 'Plan A', null],
    [150, 100, 160, 80, 'Plan A', null],
    [100, 50, 160, 80, 'Plan A', null],
    [100, 50, 160, 80, null, null],
  ]) {
    await undo()
    assert.deepEqual(await objects('text', 'rot'), [expected])
  }
  await undo()
  assert.deepEqual(await objects(), [])
})

test('a click places a shape in its usual size; lines are pulled by their ends', async () => {
  await page.evaluate(() => app.startDraw('ellipse'))
  await drag([40, 40])
  await page.evaluate(() => app.startDraw('heart'))
  await page.keyboard.press('Enter')
  assert.deepEqual(await objects('shape'), [
    [40, 40, 96, 96, 'ellipse'],
    [0, 0, 96, 96, 'heart'],
  ])
  await undo()
  await page.evaluate(() => app.startDraw('arrow'))
  await drag([400, 200], [350, 150], [300, 100])
  assert.deepEqual(await objects('flipH', 'flipV'), [
    [40, 40, 96, 96, null, null],
    [300, 100, 100, 100, true, true],
  ])
  await drag([300, 100], [400, 80], [500, 60])
  assert.deepEqual((await objects('flipH', 'flipV'))[1], [400, 60, 100, 140, null, true])
})

test('every kind of object is moved, resized and deleted with the mouse', async () => {
  const kinds: { [field: string]: unknown }[] = [
    { kind: 'shape', shape: 'rect', textBox: true, text: 'Note', fill: '#ffffff' },
    { kind: 'pic', src: PIXEL },
    { kind: 'icon', icon: 'house' },
    {
      kind: 'ink',
      iw: 100,
      ih: 80,
      strokes: [{ tool: 'pen', color: '#000000', width: 9, points: [0, 0, 50, 40, 100, 80] }],
    },
    {
      kind: 'group',
      cw: 100,
      ch: 80,
      children: [{ id: 'm', kind: 'shape', shape: 'rect', fill: '#ff0000', gw: 100, gh: 80 }],
    },
  ]
  for (const record of kinds) {
    await page.evaluate(o => {
      const place = { anchor: { r: 5, c: 2, dx: 0, dy: 0 }, w: 100, h: 80 }
      app.sheet.objects = JSON.parse(JSON.stringify([{ id: 'o1', ...place, ...o }]))
      app.selectObjs([])
      app.markDirty()
      app.grid.render()
    }, record)
    await drag([178, 140], [190, 150], [208, 160])
    assert.deepEqual(await objects(), [[158, 120, 100, 80]], `moved ${record.kind}`)
    await drag([258, 200], [270, 210], [308, 240])
    assert.deepEqual(await objects(), [[158, 120, 150, 120]], `resized ${record.kind}`)
    await page.mouse.click(corner.x + 233, corner.y + 180, { button: 'right' })
    await page.getByRole('menuitem', { name: 'Delete' }).click()
    assert.deepEqual(await objects(), [], `deleted ${record.kind}`)
  }
})

test('a dialog for several objects changes what was changed in it, and leaves the rest to each', async () => {
  await page.evaluate(() => {
    const place = { kind: 'shape', shape: 'rect', anchor: { r: 2, c: 2, dx: 0, dy: 0 }, h: 48, line: '#000000' }
    app.sheet.objects = [
      { ...place, id: 'a', w: 96, fill: '#ff0000', dash: 'dot' },
      { ...place, id: 'b', w: 48, fill: '#00ff00', rot: 90, fillAlpha: 0.5 },
    ]
    app.selectObjs(['a', 'b'])
  })
  const change = async (command: 'formatObjDialog' | 'objSizeDialog', ...steps: [string, string][]): Promise<void> => {
    await page.evaluate(name => void app[name](), command)
    const dialog = page.getByRole('dialog')
    await dialog.waitFor()
    await page.clock.runFor(50)
    for (const [label, value] of steps) {
      if (value === 'on') await dialog.getByLabel(label).check()
      else await dialog.getByLabel(label).fill(value)
    }
    await dialog.getByRole('button', { name: 'OK' }).click()
  }
  await change('formatObjDialog', ['Width:', '3'])
  const looks = ['lineW', 'fill', 'dash', 'rot', 'fillAlpha'] as const
  assert.deepEqual(await objects(...looks), [
    [128, 40, 96, 48, 3, '#ff0000', 'dot', null, null],
    [128, 40, 48, 48, 3, '#00ff00', null, 90, 0.5],
  ])
  await change('objSizeDialog', ['Lock aspect ratio', 'on'], ['Height:', '1'])
  assert.deepEqual(
    (await page.evaluate(() => app.selectedObjs())).map(({ w, h, rot }) => [w, h, rot]),
    [
      [192, 96, undefined],
      [96, 96, 90],
    ],
  )
})

test('a size that was typed counts as it stands there, also when the proportions are locked after that', async () => {
  await page.evaluate(() => {
    app.selectObjs([app.addShapeBetween('rect', 1, 1, 4, 2).id])
    void app.objSizeDialog()
  })
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Height:').fill('2')
  await dialog.getByLabel('Width:').fill('1')
  await dialog.getByLabel('Lock aspect ratio').check()
  await dialog.getByRole('button', { name: 'OK' }).click()
  assert.deepEqual(await page.evaluate(() => app.selectedObjs().map(({ w, h }) => [w, h])), [[96, 192]])
})

test('after a size in the ribbon, the keys are those of the object again', async () => {
  await page.evaluate(() => app.selectObjs([app.addShapeBetween('rect', 1, 1, 4, 2).id]))
  const [[x, y, w] = []] = (await objects()) as number[][]
  await page.getByRole('tab', { name: 'Shape Format' }).click()
  await page.locator('.objectSizes').getByLabel('Height').fill('2')
  await page.keyboard.press('Enter')
  await page.keyboard.press('ArrowDown')
  assert.deepEqual(await objects(), [[x, y! + 8, w, 192]])
})

test('a picture is cropped by its black handles while it stays in its place, and gets everything back', async () => {
  await page.evaluate(async () => {
    const ctx = document.createElement('canvas').getContext('2d')!
    Object.assign(ctx.canvas, { width: 200, height: 100 })
    for (const [i, color] of ['#ff0000', '#00ff00', '#0000ff', '#ffff00'].entries()) {
      ctx.fillStyle = color
      ctx.fillRect(i * 50, 0, 50, 100)
    }
    await app.insertPictureFromSrc(ctx.canvas.toDataURL(), null, 'Insert Picture', { x: 100, y: 60 })
    app.selectObjs([])
    app.grid.render()
  })
  const colorAt = ([left, top]: Place): Promise<number[]> =>
    page.evaluate(
      ([x, y]) => {
        app.grid.render()
        const { scale } = app.grid.painter
        const ctx = app.grid.canvas.getContext('2d')!
        return [...ctx.getImageData((x! + 28) * scale, (y! + 20) * scale, 1, 1).data.slice(0, 3)]
      },
      [left, top],
    )
  const choose = async (name: string): Promise<void> => {
    await page.mouse.click(corner.x + 180, corner.y + 110, { button: 'right' })
    await page.getByRole('menuitem', { name, exact: true }).click()
  }
  await choose('Crop')
  await drag([100, 110], [130, 110], [150, 110])
  await drag([300, 160], [280, 150], [260, 140])
  assert.deepEqual(await objects('crop'), [[150, 60, 110, 80, { left: 0.25, top: 0, right: 0.2, bottom: 0.2 }]])
  assert.notDeepEqual(await colorAt([120, 110]), [255, 255, 255], 'what is cut off shows dimmed')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  assert.deepEqual(await objects(), [[150, 60, 110, 88]])
  assert.deepEqual(
    [await colorAt([120, 110]), await colorAt([175, 110])],
    [
      [255, 255, 255],
      [0, 255, 0],
    ],
  )
  await undo()
  await undo()
  assert.deepEqual(await objects('crop'), [[150, 60, 150, 100, { left: 0.25, top: 0, right: 0, bottom: 0 }]])
  await choose('Reset Crop')
  assert.deepEqual(await objects('crop'), [[100, 60, 200, 100, null]])
  // A click on the cells ends cropping: the next drag on the picture moves it.
  await choose('Crop')
  await drag([500, 300])
  await drag([180, 110], [190, 120], [200, 130])
  assert.deepEqual(await objects('crop'), [[120, 80, 200, 100, null]])
})

test('a line holds on to the shapes that its ends are drawn to, and follows them until it is pulled away', async () => {
  await page.evaluate(() => {
    app.addShapeBetween('rect', 2, 1, 5, 2)
    app.addShapeBetween('ellipse', 9, 6, 12, 7)
    app.startDraw('arrow')
  })
  const lineNow = async (): Promise<unknown> => (await objects('flipV', 'from', 'to'))[2]
  const ids = await page.evaluate(() => app.objList().map(({ id }) => id))
  // From the right of the rectangle to the left of the oval; both are hit only nearly.
  await drag([190, 78], [300, 150], [386, 226])
  const start = [186, 80, 204, 140, null, { id: ids[0], point: 3 }, { id: ids[1], point: 2 }]
  assert.deepEqual(await lineNow(), start)
  // The rectangle goes under the oval; the line comes along.
  await drag([120, 80], [120, 200], [120, 380])
  const moved = [186, 220, 204, 160, true, start[5], start[6]]
  assert.deepEqual(await lineNow(), moved)
  await undo()
  assert.deepEqual(await lineNow(), start)
  await page.keyboard.press('Control+y')
  assert.deepEqual(await lineNow(), moved)

  // The line is selected by its middle; its end is pulled to the bottom of the oval, then away from it.
  await drag([288, 300])
  await drag([390, 220], [440, 250], [450, 262])
  assert.deepEqual(await lineNow(), [186, 256, 262, 124, true, start[5], { id: ids[1], point: 4 }])
  await drag([448, 256], [500, 350], [560, 380])
  assert.deepEqual(await lineNow(), [186, 380, 374, 0, null, start[5], null])
  await page.evaluate(id => {
    app.selectObjs([id!])
    app.deleteObjs()
  }, ids[0])
  assert.deepEqual((await objects('from'))[1], [186, 380, 374, 0, null])
})

test('several objects are selected by a box, lined up, grouped, copied with Ctrl and taken apart', async () => {
  await page.evaluate(() => {
    for (const [c, shape] of (['rect', 'diamond', 'star5'] as const).entries()) {
      app.addShapeBetween(shape, 2 + c, 2 * c + 1, 4 + c, 2 * c + 1)
    }
    app.selectObjs([])
    app.toggleSelectObjects()
  })
  await drag([10, 10], [300, 100], [500, 300])
  assert.equal(await page.evaluate(() => app.selObjs.length), 3)
  await page.keyboard.press('Escape')
  await page.evaluate(() => app.alignObjs('top'))
  assert.deepEqual(
    (await objects()).map(place => (place as number[])[1]),
    [44, 44, 44],
  )
  await page.keyboard.press('Control+g')
  assert.deepEqual(await objects('kind'), [[70, 44, 308, 52, 'group']])
  await page.keyboard.down('Control')
  await drag([90, 60], [150, 200], [190, 260])
  await page.keyboard.up('Control')
  assert.deepEqual(await objects('name'), [
    [70, 44, 308, 52, 'Group 1'],
    [170, 244, 308, 52, 'Group 2'],
  ])
  await page.keyboard.press('Control+Shift+g')
  assert.deepEqual((await objects('shape')).slice(1), [
    [170, 244, 52, 52, 'rect'],
    [298, 244, 52, 52, 'diamond'],
    [426, 244, 52, 52, 'star5'],
  ])
})

test('the text of a cell on a shape is edited as it stands there, and stays tied unless it is changed', async () => {
  const card = (): Promise<unknown> =>
    page.evaluate(() => {
      const [o] = app.objList()
      return o?.kind === 'shape' && [o.text, o.textCell !== undefined]
    })
  await page.evaluate(() => {
    app.wb.setInput(app.sheet, 0, 0, '410')
    const textCell = { s: null, r1: 0, c1: 0, r2: 0, c2: 0 }
    const card = { id: 'a', kind: 'shape', shape: 'rect', text: 'Old', textCell }
    app.sheet.objects = [{ ...card, anchor: { r: 2, c: 2, dx: 0, dy: 0 }, w: 128, h: 48 }]
    app.selectObjs(['a'])
  })
  await page.keyboard.press('F2')
  assert.equal(await page.locator('.objectText').inputValue(), '410')
  await page.keyboard.press('Escape')
  assert.deepEqual(await card(), ['Old', true])
  await page.keyboard.type(' pieces')
  await page.keyboard.press('Escape')
  assert.deepEqual(await card(), ['410 pieces', false])
})

test('formats of the Home tab mean the text of a selected shape, not the cells', async () => {
  await page.evaluate(() => {
    app.addShapeBetween('rect', 1, 1, 6, 3, { text: 'Hello' })
    app.grid.canvas.focus()
  })
  await page.keyboard.press('Control+b')
  await page.evaluate(() => {
    app.fontSizeStep(1)
    app.setAlign('right')
    app.applyStyle({ fill: '#00ff00', color: null }, 'Fill Color')
  })
  assert.deepEqual(await objects('font', 'align', 'fill'), [
    [70, 24, 180, 112, { bold: true, size: 12 }, 'r', '#00ff00'],
  ])
  await page.keyboard.press('Control+b')
  assert.deepEqual(await objects('font'), [[70, 24, 180, 112, { size: 12 }]])
  assert.deepEqual(await page.evaluate(() => app.sheet.getStyle(0, 0)), {})
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+b')
  assert.deepEqual(await page.evaluate(() => app.sheet.getStyle(0, 0)), { bold: true })
})

test('what lies on top is hit first, gaps are not hit, and the order can be changed', async () => {
  await page.evaluate(() => {
    app.addShapeBetween('rect', 1, 1, 6, 3)
    app.addShapeBetween('donut', 1, 1, 6, 3)
    app.selectObjs([])
  })
  const hit = async (place: Place): Promise<unknown> => {
    await drag(place)
    return page.evaluate(() => app.selectedObjs().map(({ name }) => name))
  }
  const ring: Place = [80, 80]
  assert.deepEqual(await hit(ring), ['Ring 1'])
  assert.deepEqual(await hit([160, 80]), ['Rectangle 1'])
  await page.evaluate(() => app.zOrder('front'))
  assert.deepEqual(await hit(ring), ['Rectangle 1'])
  assert.deepEqual(await hit([600, 400]), [])
})

test('a click runs the macro or follows the link of what it hits in a group, else that of the group', async () => {
  await page.evaluate(() => {
    const member = (id: string, gx: number, more: object) => ({
      ...{ kind: 'shape', shape: 'rect', fill: '#dddddd', anchor: { r: 0, c: 0, dx: 0, dy: 0 } },
      ...{ id, name: id, gx, gy: 0, gw: 50, gh: 40, w: 50, h: 40, ...more },
    })
    const inner = member('inner', 100, {
      kind: 'group',
      children: [member('deep', 0, { link: '#C7' })],
      cw: 50,
      ch: 40,
    })
    const children = [member('plain', 0, {}), member('one', 50, { macro: 'One' }), inner]
    const group = { id: 'g', kind: 'group', macro: 'All', w: 300, h: 80, cw: 150, ch: 40, rot: 180, children }
    app.sheet.objects = [{ ...group, anchor: { r: 1, c: 1, dx: 0, dy: 0 } }]
    const place = { anchor: { r: 6, c: 1, dx: 0, dy: 0 }, w: 300, h: 100 }
    app.sheet.charts = [{ id: 'c', type: 'column', name: 'Chart', macro: 'Draw', series: [], ...place }]
    app.runObjectMacro = async o => void app.wb.setInput(app.sheet, 0, 0, `${o.name ?? ''} ${o.macro}`)
    app.markDirty()
    app.grid.render()
  })
  const after = async (x: number, y = 60): Promise<unknown> => {
    await page.mouse.click(corner.x + 64 + x, corner.y + y)
    await page.clock.runFor(50)
    return page.evaluate(() => [app.sheet.getValue(0, 0), app.sel.active, app.selObjs])
  }
  // The group stands on its head.
  assert.deepEqual(await after(250), [' All', { r: 0, c: 0 }, []])
  assert.deepEqual(await after(150), ['one One', { r: 0, c: 0 }, []])
  assert.deepEqual(await after(50), ['one One', { r: 6, c: 2 }, []])
  assert.deepEqual(await after(50, 180), ['Chart Draw', { r: 6, c: 2 }, []])
})

test('the keyboard reaches, moves, edits and copies objects', async () => {
  await page.evaluate(() => {
    app.addShapeBetween('rect', 1, 1, 2, 1)
    app.addShapeBetween('ellipse', 5, 1, 6, 1)
    app.selectObjs([])
    app.grid.canvas.focus()
  })
  await page.keyboard.press('Control+Alt+5')
  assert.equal(await page.getByRole('status').getByText('Rectangle').textContent(), 'Rectangle 1, 1 of 2')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Control+ArrowDown')
  await page.keyboard.press('Tab')
  await page.keyboard.type('Hi')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+c')
  await page.keyboard.press('Control+v')
  await page.waitForFunction(() => app.sheet.objects.length === 3)
  assert.deepEqual(await objects('text', 'name'), [
    [78, 25, 52, 32, null, 'Rectangle 1'],
    [70, 104, 52, 32, 'Hi', 'Oval 1'],
    [86, 120, 52, 32, 'Hi', 'Oval 2'],
  ])
  await page.keyboard.press('Escape')
  await page.keyboard.type('7')
  await page.keyboard.press('Enter')
  // Keys that come right after a paste are pressed again when that is done.
  await page.waitForFunction(() => app.sheet.getCell(0, 0)?.input === '7')
})

test('the Selection pane names, hides and orders what lies on the sheet', async () => {
  await page.evaluate(() => {
    app.addShapeBetween('rect', 1, 1, 6, 3)
    app.addShapeBetween('ellipse', 2, 2, 7, 4)
    app.selectObjs([])
    app.toggleSelPane()
  })
  const pane = page.getByRole('region', { name: 'Selection' })
  const names = (): Promise<string[]> => pane.locator('.name').allTextContents()
  assert.deepEqual(await names(), ['Oval 1', 'Rectangle 1'])
  await pane.getByText('Rectangle 1').dblclick()
  await page.keyboard.type('Frame')
  await page.keyboard.press('Enter')
  await pane.getByRole('row', { name: 'Frame' }).dragTo(pane.getByText('Oval 1'), { targetPosition: { x: 5, y: 2 } })
  assert.deepEqual(await names(), ['Frame', 'Oval 1'])
  await pane.getByRole('row', { name: 'Frame' }).click()
  await pane.getByRole('button', { name: 'Hide Frame' }).click()
  // What is typed next belongs to the cells again.
  await page.keyboard.type('5')
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 0)), 5)
  assert.deepEqual(await objects('name', 'hidden'), [
    [70, 24, 180, 112, 'Frame', true],
    [134, 44, 180, 112, 'Oval 1', null],
  ])
  // What is hidden can't be hit.
  await drag([80, 40])
  assert.equal(await page.evaluate(() => app.selObjs.length), 0)
  await pane.getByRole('button', { name: 'Show All' }).click()
  await pane.getByTitle('Close').click()
  assert.deepEqual(await objects('hidden'), [
    [70, 24, 180, 112, null],
    [134, 44, 180, 112, null],
  ])
})

test('protected sheets keep their objects', async () => {
  await page.evaluate(() => {
    app.addShapeBetween('rect', 1, 1, 4, 2)
    app.sheet.protection = {}
  })
  const before = await objects()
  await drag([100, 60], [150, 90], [200, 120])
  await page.clock.runFor(100)
  assert.match((await page.locator('.dialog').textContent()) ?? '', /protected/)
  await page.keyboard.press('Escape')
  assert.deepEqual(await objects(), before)
})

test('the ribbon leads to every kind of object', async () => {
  const band = page.locator('#ribbon')
  await page.getByRole('tab', { name: 'Insert' }).click()
  await band.getByRole('button', { name: 'Shapes', exact: true }).first().click()
  await page.getByLabel('Speech Bubble: Oval').click()
  await drag([50, 50], [100, 80], [150, 110])
  await page.getByRole('tab', { name: 'Insert' }).click()
  await band.getByRole('button', { name: 'Icons', exact: true }).first().click()
  await page.clock.runFor(50)
  await page.keyboard.type('money')
  await page.keyboard.press('Enter')
  await page.getByRole('option', { name: 'coins' }).click()
  await page.getByRole('button', { name: 'Insert', exact: true }).click()
  await page.getByRole('tab', { name: 'Insert' }).click()
  await band.getByRole('button', { name: 'Text Box', exact: true }).first().click()
  await drag([300, 50], [350, 80], [420, 110])
  await page.keyboard.type('Note')
  // A click on a cell keeps what was typed.
  await drag([600, 300])
  assert.deepEqual(await objects('kind', 'name', 'text'), [
    [50, 50, 100, 60, 'shape', 'Speech Bubble 1', null],
    [0, 0, 72, 72, 'icon', 'Icon 1', null],
    [300, 50, 120, 60, 'shape', 'Text Box 1', 'Note'],
  ])
})

test('copied cells can be pasted as a picture, as the screen shows them when cells are light', async () => {
  const color = await page.evaluate(async () => {
    const select = (r: number, c: number): void => {
      app.sel = { ranges: [{ r1: r, c1: c, r2: r, c2: c + 1 }], active: { r, c }, anchor: { r, c } }
    }
    app.wb.setStyle(app.sheet, 30, 30, { fill: '#00ff00' })
    select(30, 30)
    await app.copy()
    select(2, 2)
    app.options.darkCells = true
    app.sheet.zoom = 60
    await app.pasteAsPicture()
    app.sheet.zoom = 100
    app.options.darkCells = false
    const [o] = app.sheet.objects as DrawingObject[]
    const picture = new Image()
    picture.src = o?.kind === 'pic' ? o.src : ''
    await picture.decode()
    const ctx = document.createElement('canvas').getContext('2d')!
    ctx.drawImage(picture, 0, 0)
    // Twice as many pixels as on the sheet, whatever its zoom.
    return [...ctx.getImageData(40, 20, 1, 1).data, ...ctx.getImageData(160, 20, 1, 1).data]
  })
  assert.deepEqual(await objects('kind'), [[128, 40, 128, 20, 'pic']])
  assert.deepEqual(color, [0, 255, 0, 255, 255, 255, 255, 255])
  assert.deepEqual(await page.evaluate(() => [app.sheet.view, app.capturing]), [{ top: 0, left: 0 }, false])
})

test('a picture of cells on two pages is the same in every view', async () => {
  const pictures = await page.evaluate(() => {
    const taken = (['normal', 'pagebreak', 'pagelayout'] as const).map(view => {
      app.setViewMode(view)
      return app.captureRange(app.sheet, { r1: 40, c1: 0, r2: 60, c2: 2 })
    })
    const isKept = app.viewMode === 'pagelayout'
    app.setViewMode('normal')
    return [...taken.map(picture => picture === taken[0]), isKept]
  })
  assert.deepEqual(pictures, [true, true, true, true])
})

test('the picture of a copied object is as large as the object', async () => {
  await page.evaluate(() => {
    app.selectObjs([app.addShapeBetween('rect', 1, 1, 4, 2).id])
    void app.copyAsPicture().then(() => app.pasteAsPicture())
  })
  await page.clock.runFor(100)
  await page.waitForFunction(() => app.objList().length === 2, null, { timeout: 10_000 })
  const [[w, h] = [], size] = await page.evaluate(() => app.objList().map(o => [o.w, o.h]))
  // There is room for a shadow around it.
  assert.deepEqual(size, [w! + 24, h! + 24])
})

test('black lines show on dark cells, also when they are copied from what was painted before', async () => {
  const colors = await page.evaluate(() => {
    const place = { anchor: { r: 2, c: 2, dx: 0, dy: 0 }, w: 100, h: 80 }
    app.sheet.objects = [{ id: 'o1', kind: 'shape', shape: 'rect', fill: null, line: '#000000', lineW: 9, ...place }]
    app.options.darkCells = true
    app.markDirty()
    const waiting: IdleRequestCallback[] = []
    const { requestIdleCallback } = window
    window.requestIdleCallback = run => waiting.push(run)
    const { x, y } = app.grid.chartRect(place)
    const seen = [0, 1].map(() => {
      app.grid.render()
      for (const run of waiting.splice(0)) run({ didTimeout: false, timeRemaining: () => 50 })
      return app.grid.ctx.getImageData(x, y + 30, 1, 1).data[0]
    })
    window.requestIdleCallback = requestIdleCallback
    app.options.darkCells = false
    return seen
  })
  assert.deepEqual(colors, [228, 228])
})

test('damaged records of files do no harm', async () => {
  const failures: string[] = []
  page.on('pageerror', error => failures.push(error.message))
  const left = await page.evaluate(() => {
    const anchor = { r: 1, c: 1, dx: 0, dy: 0 }
    const size = { w: 100, h: 60 }
    const damaged = [
      { kind: 'shape' },
      { kind: 'shape', ...size, text: 7, font: null, fill: 3, geom: 'x', shape: 'freeform' },
      { kind: 'shape', ...size, shape: 'rect', fill: 'no colour', line: '', lineW: 'x', effects: 'x', rot: 'x' },
      { kind: 'pic', ...size },
      { kind: 'pic', ...size, src: 'https://example.com/a.png' },
      { kind: 'icon', ...size, icon: 'nothing' },
      { kind: 'ink', ...size, strokes: null },
      { kind: 'ink', ...size, iw: 0, ih: 0, strokes: [{}, { points: [1] }, { points: [1, 1, 2, 2], tool: 'x' }] },
      { kind: 'group', ...size },
      { kind: 'group', ...size, children: [{ kind: 'shape' }, {}] },
      { kind: 'unheard of', ...size },
    ]
    app.sheet.objects = JSON.parse(JSON.stringify(damaged.map((record, i) => ({ id: `d${i}`, anchor, ...record }))))
    app.markDirty()
    app.toggleSelPane()
    app.grid.render()
    for (let x = 90; x < 200; x += 9) app.drawingHit(x, 60)
    for (const { id } of app.sheet.objects) {
      app.selectObjs([id])
      app.grid.render()
      app.objMenu()
      app.nudgeObjs(1, 1)
    }
    app.toggleSelPane()
    app.selectObjs(app.objList().map(({ id }) => id))
    app.deleteObjs()
    return app.sheet.objects.length
  })
  assert.deepEqual([left, failures], [0, []])
})

test('a dropped picture lies where it was dropped; a drawing loses what could run or call out', async () => {
  const loaded: string[] = []
  page.on('request', request => loaded.push(request.url()))
  const source = await page.evaluate(async () => {
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:x="http://www.w3.org/1999/xlink" width="1000" height="500" onload="alert(1)">
      <script>alert(2)</script><style>@import "https://example.com/a.css";</style>
      <image x:href="https://example.com/a.png" width="9" height="9"/><use href="#a"/>
      <rect id="a" width="1000" height="500" fill="url(https://example.com/b)" stroke="red"/></svg>`
    const files = new DataTransfer()
    files.items.add(new File([drawing], 'a.svg', { type: 'image/svg+xml' }))
    const { left, top } = app.grid.canvas.getBoundingClientRect()
    const place = { clientX: left + 28 + 200, clientY: top + 20 + 100 }
    app.grid.canvas.dispatchEvent(
      new DragEvent('drop', { dataTransfer: files, bubbles: true, cancelable: true, ...place }),
    )
    while (app.sheet.objects.length === 0) await new Promise(requestAnimationFrame)
    const [picture] = app.sheet.objects as DrawingObject[]
    return picture?.kind === 'pic' ? atob(picture.src.slice(picture.src.indexOf(',') + 1)) : ''
  })
  assert.deepEqual(await objects('name'), [[200, 100, 480, 240, 'Picture 1']])
  assert.doesNotMatch(source, /alert|example\.com|onload/)
  assert.match(source, /<use href="#a"\/>/)
  assert.deepEqual(
    loaded.filter(url => url.includes('example.com')),
    [],
  )
})

test('what is pulled over the headers ends at the edge of the sheet', async () => {
  await page.evaluate(() => app.startDraw('rect'))
  await drag([100, 100], [50, 50], [-20, -15])
  assert.deepEqual(await objects(), [[0, 0, 100, 100]])
  await page.evaluate(() => {
    app.sheet.charts.push({
      id: 'c',
      type: 'column',
      anchor: { r: 10, c: 2, dx: 0, dy: 0 },
      w: 200,
      h: 100,
      series: [],
    })
    app.selectChart('c')
    app.markDirty()
    app.grid.render()
  })
  await drag([128, 250], [60, 250], [-20, 250])
  const place = await page.evaluate(() => {
    const { anchor, w } = app.sheet.charts[0]!
    return [anchor.c, anchor.dx, w]
  })
  assert.deepEqual(place, [0, 0, 328])
})

test('an object stays under the mouse while the sheet scrolls below frozen rows', async () => {
  await page.evaluate(() => {
    const place = { anchor: { r: 20, c: 3, dx: 0, dy: 0 }, w: 100, h: 80 }
    app.sheet.objects = [{ id: 'o1', kind: 'shape', shape: 'rect', fill: '#ff0000', ...place }]
    app.sheet.freeze = { rows: 2, cols: 1 }
    app.markDirty()
    app.grid.render()
  })
  const bottom = await page.evaluate(() => app.grid.canvas.clientHeight - 20)
  await move([242, 440])
  await page.mouse.down()
  await move([242, 460])
  await move([242, bottom])
  for (let i = 0; i < 40; i++) await page.clock.runFor(50)
  await page.mouse.up()
  const { top, y } = await page.evaluate(() => {
    app.grid.render()
    return { top: app.grid.view.top, y: app.grid.chartRect(app.findObj('o1')!).y - 20 }
  })
  assert.ok(top > 8, 'the sheet has scrolled')
  assert.ok(Math.abs(y + 40 - bottom) <= 20, `${y + 40} is at ${bottom}`)
})

test('the sheet scrolls under a chart that is dragged or made larger at its edge', async () => {
  const bottom = await page.evaluate(() => app.grid.canvas.clientHeight - 20)
  const dragDown = async (from: Place): Promise<{ top: number; row: number; h: number; end: number }> => {
    await page.evaluate(() => {
      const place = { anchor: { r: 5, c: 3, dx: 0, dy: 0 }, w: 300, h: 200 }
      app.sheet.charts = [{ id: 'c', type: 'column', series: [], ...place }]
      app.setSelection({ r1: 0, c1: 0, r2: 0, c2: 0 })
      app.grid.setTop(0)
      app.selectChart('c')
      app.markDirty()
      app.grid.render()
    })
    await move(from)
    await page.mouse.down()
    await move([from[0], from[1] + 20])
    await move([from[0], bottom])
    for (let i = 0; i < 60; i++) await page.clock.runFor(50)
    await page.mouse.up()
    return page.evaluate(() => {
      app.grid.render()
      const [chart] = app.sheet.charts
      const { y, h } = app.grid.chartRect(chart!)
      return { top: app.grid.view.top, row: chart!.anchor.r, h: chart!.h, end: y + h - 20 }
    })
  }
  const moved = await dragDown([400, 290])
  assert.ok(moved.top > 20 && moved.row > 40, JSON.stringify(moved))
  assert.equal(moved.h, 200)
  const larger = await dragDown([492, 300])
  assert.ok(larger.top > 20 && larger.row === 5 && larger.h > bottom, JSON.stringify(larger))
  assert.ok(Math.abs(larger.end - bottom) <= 20, JSON.stringify(larger))
})

test('a deleted picture is forgotten, and loads again when it comes back', async () => {
  const loads = await page.evaluate(() => {
    const counts = { made: 0, left: 0 }
    const { createObjectURL, revokeObjectURL } = URL
    URL.createObjectURL = file => {
      counts.made++
      counts.left++
      return createObjectURL.call(URL, file)
    }
    URL.revokeObjectURL = address => {
      counts.left--
      revokeObjectURL.call(URL, address)
    }
    return Object.assign(window, { counts }) && counts.made
  })
  assert.equal(loads, 0)
  /** How often pictures were loaded, once the sheet has been painted and nothing is under way. */
  const counted = async (): Promise<unknown> => {
    await page.evaluate(() => app.grid.render())
    await page.waitForFunction(() => (window as unknown as { counts: { left: number } }).counts.left === 0)
    return page.evaluate(() => (window as unknown as { counts: { made: number } }).counts.made)
  }
  await page.evaluate(source => app.insertPictureFromSrc(source), PIXEL)
  const first = await counted()
  await page.clock.runFor(20_000)
  assert.equal(await counted(), first)
  await page.keyboard.press('Delete')
  await counted()
  await page.clock.runFor(20_000)
  await undo()
  assert.equal(await counted(), Number(first) + 1)
})

test('on pages, what is drawn lies and grows where the mouse is, and goes on where the next page does', async () => {
  await page.evaluate(() => {
    app.setViewMode('pagelayout')
    app.grid.render()
  })
  // Pages begin behind margins, and have ten columns.
  const [first, second] = await page.evaluate(() =>
    app.grid.plPages().map(({ pane }): [number, number] => [pane.x - 28, pane.y - 20]),
  )
  const on = ([left, top]: Place, x: number, y: number): Place => [left + x, top + y]
  try {
    await page.evaluate(() => app.startDraw('rect'))
    await drag(on(first!, 500, 100), on(first!, 520, 120), on(first!, 600, 160))
    assert.deepEqual(await objects(), [[500, 100, 100, 60]])
    await drag(on(first!, 600, 160), on(first!, 610, 170), on(first!, 620, 180))
    assert.deepEqual(await objects(), [[500, 100, 120, 80]])
    // To the next page, where its right side is then pulled.
    await drag(on(first!, 550, 140), on(first!, 560, 140), on(second!, 50, 140))
    assert.deepEqual(await objects(), [[640, 100, 120, 80]])
    await drag(on(second!, 50, 140), on(second!, 30, 140), on(second!, -10, 140))
    assert.deepEqual(await objects(), [[580, 100, 120, 80]])
    await drag(on(second!, 60, 140), on(second!, 70, 140), on(second!, 100, 140))
    assert.deepEqual(await objects(), [[580, 100, 160, 80]])
    // The page is scrolled, and the upper part of the rectangle with it.
    await page.evaluate(() => {
      app.grid.setTop(7)
      app.grid.render()
    })
    const [left, top] = await page.evaluate(() => [app.grid.xOf(0) - 28, app.grid.yOf(0) - 20])
    await drag(on([left!, top!], 600, 165), on([left!, top!], 590, 165), on([left!, top!], 500, 225))
    assert.deepEqual(await objects(), [[480, 160, 160, 80]])
    // What begins over the header of a page begins at its first cells.
    await page.evaluate(() => {
      app.deleteObjs()
      app.grid.setTop(0)
      app.grid.render()
      app.startDraw('rect')
    })
    await drag(on(first!, 500, -30), on(first!, 520, 20), on(first!, 600, 60))
    assert.deepEqual(await objects(), [[500, 0, 100, 60]])
  } finally {
    await page.evaluate(() => app.setViewMode('normal'))
  }
})
