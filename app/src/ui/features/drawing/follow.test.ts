// Charts and objects follow the cells under them, and lines the objects that they hold on to. Columns are 64 pixels
// wide and rows 20 high.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { chartAbs } from '../../../engine/drawing/pixel-places.ts'
import type { CellPlacement, Chart, DrawingObject, ShapeObject } from '../../../engine/drawing/records.ts'
import { objectsOf } from '../../../engine/drawing/shape/order.ts'
import { renew } from '../../../engine/drawing/ties.ts'
import { reopened } from '../../../engine/files/package/package-fixture.ts'
import type { App } from '../../app.ts'
import { headlessApp, messagesOf } from '../../testing/headless.ts'
import { appWithRows } from '../../testing/sheet-fixture.ts'
import { besideCells } from '../../window/undo/index.ts'

const select = (app: App, r1: number, c1: number, r2: number, c2: number): void => {
  app.sel = { ranges: [{ r1, c1, r2, c2 }], active: { r: r1, c: c1 }, anchor: { r: r1, c: c1 } }
}
const ALL_ROWS = 1_048_575
const ALL_COLS = 16_383

type Place = [x: number, y: number, w: number, h: number]
const placeOf = (app: App, o: DrawingObject | Chart): Place => {
  const { x, y, w, h } = chartAbs(app.sheet, o)
  return [x, y, w, h]
}

/** From half of B to half of D, and from row 3 to the end of row 6. */
const place = { anchor: { r: 2, c: 1, dx: 32, dy: 0 }, w: 128, h: 80 }
const START: Place = [96, 40, 128, 80]

function appWith(placement?: CellPlacement): App {
  const app = headlessApp()
  const own = placement && { placement }
  const shape: ShapeObject = { id: 'o', kind: 'shape', shape: 'rect', ...structuredClone(place), ...own }
  const chart: Chart = { id: 'c', type: 'column', series: [], ...structuredClone(place), ...own }
  app.sheet.objects = [shape]
  app.sheet.charts = [chart]
  return app
}

const CHANGES: { readonly [name: string]: (app: App) => void } = {
  'A wider': app => app.setColWidths(0, 100),
  'C wider': app => app.setColWidths(2, 100),
  'B twice as wide': app => app.setColWidths(1, 128),
  'C hidden': app => {
    select(app, 0, 2, ALL_ROWS, 2)
    app.hideCols()
  },
  'column before C': app => {
    select(app, 0, 2, ALL_ROWS, 2)
    app.insertCols()
  },
  'row before 3': app => {
    select(app, 2, 0, 2, ALL_COLS)
    app.insertRows()
  },
  'row after 6': app => {
    select(app, 6, 0, 6, ALL_COLS)
    app.insertRows()
  },
  'rows 2 to 3 deleted': app => {
    select(app, 1, 0, 2, ALL_COLS)
    app.deleteRows()
  },
}

test('slicers keep their place and size beside rows that they hide', () => {
  const app = headlessApp()
  app.sheet.objects = [{ id: 's', kind: 'slicer', ...structuredClone(place) }]
  select(app, 1, 0, 4, ALL_COLS)
  app.hideRows()
  assert.deepEqual(placeOf(app, app.objList()[0]!), START)
  app.unhideRows()
  assert.deepEqual(placeOf(app, app.objList()[0]!), START)
})

test('charts and objects move and are sized with cells as they say, and undo brings everything back', () => {
  const [x, y, w, h] = START
  const expected: { readonly [change: string]: [sized: Place, moved: Place] } = {
    'A wider': [
      [x + 36, y, w, h],
      [x + 36, y, w, h],
    ],
    'C wider': [
      [x, y, w + 36, h],
      [x, y, w, h],
    ],
    'B twice as wide': [
      [x + 32, y, w + 32, h],
      [x + 32, y, w, h],
    ],
    'C hidden': [
      [x, y, w - 64, h],
      [x, y, w, h],
    ],
    'column before C': [
      [x, y, w + 64, h],
      [x, y, w, h],
    ],
    'row before 3': [
      [x, y + 20, w, h],
      [x, y + 20, w, h],
    ],
    'row after 6': [START, START],
    'rows 2 to 3 deleted': [
      [x, y - 20, w, h - 20],
      [x, y - 20, w, h],
    ],
  }
  for (const [name, change] of Object.entries(CHANGES)) {
    const [sized, moved] = expected[name]!
    for (const [placement, to] of [
      [undefined, sized],
      ['twoCell', sized],
      ['oneCell', moved],
      ['absolute', START],
    ] as const) {
      const app = appWith(placement)
      change(app)
      const [o] = app.objList()
      const [chart] = app.sheet.charts
      assert.deepEqual([placeOf(app, o!), placeOf(app, chart!)], [to, to], `${name}, ${placement}`)
      app.doUndo()
      assert.deepEqual(app.objList()[0]!.anchor, place.anchor, `${name} undone`)
      assert.deepEqual(placeOf(app, app.objList()[0]!), START, `${name} undone`)
    }
  }
})

test('a picture within a row keeps its proportions when the row gets another height', () => {
  const app = headlessApp()
  const anchor = { r: 2, c: 1, dx: 4, dy: 0 }
  const looks = { lockAspect: true, placement: 'twoCell' } as const
  app.sheet.objects = [{ id: 'p', kind: 'pic', src: '', anchor, w: 36, h: 18, ...looks }]
  const size = (): Place => placeOf(app, app.objList()[0]!)
  const steps: readonly [change: () => void, shown: Place][] = [
    [() => app.setRowHeights(2, 100), [68, 40, 36, 18]],
    [() => app.setColWidths(1, 20), [65, 40, 36, 18]],
    [() => app.setRowHeights(2, 9), [65, 40, 18, 9]],
    [() => app.setRowHeights(2, 30), [65, 40, 36, 18]],
    [() => app.setRowHeights(2, 9), [65, 40, 18, 9]],
    // The user sizes it.
    [() => app.objAct('Size', o => Object.assign(o, { w: 10, h: 5 })), [65, 40, 10, 5]],
    [() => app.setRowHeights(2, 50), [65, 40, 10, 5]],
  ]
  app.selectObjs(['p'])
  for (const [i, [change, shown]] of steps.entries()) {
    change()
    assert.deepEqual(size(), shown, String(i))
  }
  select(app, 2, 0, 2, ALL_COLS)
  app.hideRows()
  assert.equal(size()[3], 0)
  app.unhideRows()
  assert.deepEqual(size(), [65, 40, 10, 5])
})

test('a picture goes with its row as soon as this is high enough for it', () => {
  const app = headlessApp()
  const photo = (id: string, r: number): DrawingObject => ({
    ...{ id, kind: 'pic', src: '', anchor: { r, c: 0, dx: 0, dy: 0 }, w: 60, h: 50 },
    ...{ lockAspect: true, placement: 'oneCell' },
  })
  const icon: DrawingObject = { ...photo('c', 1), kind: 'icon', icon: 'star' } as DrawingObject
  app.sheet.objects = [photo('a', 1), photo('b', 2), icon]
  const heights = (): number[] => app.objList().map(o => o.h)
  // Row 3 comes to the top with its picture, and that of row 2 lies over it: it isn't its own.
  select(app, 1, 0, 1, ALL_COLS)
  app.hideRows()
  app.setRowHeights(2, 60)
  app.unhideRows()
  assert.deepEqual(heights(), [50, 50, 50])
  app.setRowHeights(1, 60)
  select(app, 1, 0, 1, ALL_COLS)
  app.hideRows()
  assert.deepEqual(heights(), [0, 50, 0])
  app.unhideRows()
  assert.deepEqual(heights(), [50, 50, 50])
})

test('what lies over hidden rows alone is gone with them and comes back with them', () => {
  for (const [placement, height] of [
    ['twoCell', 0],
    ['oneCell', 80],
  ] as const) {
    const app = appWith(placement)
    select(app, 1, 0, 7, 0)
    app.hideRows()
    assert.deepEqual(placeOf(app, app.objList()[0]!), [96, 20, 128, height], placement)
    // A step in between changes nothing.
    app.setColWidths(0, 100)
    select(app, 0, 0, 9, 0)
    app.unhideRows()
    assert.deepEqual(placeOf(app, app.objList()[0]!), [132, 40, 128, 80], placement)
    assert.equal(app.objList()[0]!.over, undefined)
  }
})

test('pictures in a list are filtered with their rows, and found again in a file that was saved meanwhile', async () => {
  const app = appWithRows('Name|N', 'a|1', 'b|2', 'a|3', 'b|4')
  const picture = (i: number): DrawingObject => ({
    id: `p${i}`,
    kind: 'shape',
    shape: 'rect',
    anchor: { r: i, c: 3, dx: 2, dy: 2 },
    w: 30,
    h: 16,
    ...(i < 3 && { placement: 'oneCell' }),
  })
  app.sheet.objects = [1, 2, 3, 4].map(picture)
  const places = (of: App): unknown[] => of.objList().map(o => [o.anchor, o.w, o.h])
  const before = places(app)
  select(app, 0, 0, 4, 1)
  app.toggleFilter()
  app.setFilterCriteria(0, { values: ['a'] })
  assert.deepEqual(app.objList()[3]!.h, 0)
  const other = headlessApp()
  other.setWorkbook(await reopened(app.wb))
  other.computeFilteredRows()
  assert.deepEqual(places(other), places(app))
  other.clearAllFilters()
  assert.deepEqual(places(other), before)
})

test('an icon and ink in a hidden row are in the package that is saved meanwhile, in their own size', async () => {
  const app = headlessApp()
  app.sheet.rowHeights.set(2, 60)
  const at = (c: number) => ({ anchor: { r: 2, c, dx: 5, dy: 5 }, w: 45, h: 35 })
  const strokes = [{ tool: 'pen' as const, color: '#d93025', width: 2, points: [5, 5, 15, 30, 40, 2] }]
  const objects: DrawingObject[] = [
    { kind: 'icon', id: 'i', icon: 'phone', ...at(1) },
    { kind: 'ink', id: 'k', iw: 45, ih: 35, strokes, ...at(3) },
  ]
  app.sheet.objects = structuredClone(objects)
  select(app, 2, 0, 2, ALL_COLS)
  app.hideRows()
  const drawn: unknown[] = []
  const iconPng = (o: unknown): string => {
    const { w, h } = o as DrawingObject
    drawn.push([w, Math.round(h)])
    return 'data:image/png;base64,iVBORw0KGgo='
  }
  const other = headlessApp()
  other.setWorkbook(await reopened(app.wb, { iconPng }))
  assert.deepEqual(drawn, [
    [45, 35],
    [45, 35],
  ])
  select(other, 1, 0, 3, ALL_COLS)
  other.unhideRows()
  assert.deepEqual(
    other.objList().map(({ kind, anchor, w, h }) => ({ kind, anchor, w, h })),
    objects.map(({ kind, anchor, w, h }) => ({ kind, anchor, w, h })),
  )
  const [, ink] = other.objList()
  const points = ink?.kind === 'ink' ? ink.strokes[0]!.points.map(Math.round) : []
  assert.deepEqual(points, strokes[0]!.points)
})

test('damaged records of files keep nobody from resizing columns', () => {
  const app = appWith()
  const anchor = { r: 1, c: 1 }
  const damaged = [
    { kind: 'shape' },
    { kind: 'shape', shape: 'line', from: 'x', to: { id: 'd0' }, w: 9, h: 9 },
    {
      kind: 'shape',
      shape: 'line',
      from: null,
      to: { id: 'o', point: 99 },
      anchor: { ...anchor, dx: 0, dy: 0 },
      w: 9,
      h: 9,
    },
    { kind: 'pic', src: 7, over: 'x', anchor: { ...anchor, dx: 0, dy: 0 }, w: 9, h: 9, crop: 5 },
    { kind: 'group', w: 9, h: 9, children: [{ kind: 'shape', anchor }] },
    { kind: 'unheard of', placement: 'x', w: 'x' },
  ]
  const records = damaged.map((record, i) => ({ id: `d${i}`, anchor, ...record }))
  app.sheet.objects.push(...(JSON.parse(JSON.stringify(records)) as DrawingObject[]))
  app.setColWidths(0, 100)
  assert.deepEqual(placeOf(app, app.objList()[0]!), [132, 40, 128, 80])
  assert.deepEqual(app.objList()[1], records[0])
  assert.deepEqual(messagesOf(app), [])
})

// ---- lines ----

/** Two boxes, the right middle of the first joined with the left middle of the second by an arrow. */
function joined(): App {
  const app = headlessApp()
  const box = (id: string, c: number, r: number): ShapeObject => ({
    id,
    kind: 'shape',
    shape: 'rect',
    anchor: { r, c, dx: 0, dy: 0 },
    w: 100,
    h: 40,
  })
  app.sheet.objects = [
    box('a', 1, 1),
    box('b', 5, 6),
    {
      id: 'line',
      kind: 'shape',
      shape: 'arrow',
      anchor: { r: 2, c: 2, dx: 36, dy: 0 },
      w: 156,
      h: 100,
      from: { id: 'a', point: 3 },
      to: { id: 'b', point: 1 },
    } satisfies ShapeObject as DrawingObject,
  ]
  return app
}
const lineOf = (app: App): unknown[] => {
  const line = app.findObj('line') as ShapeObject
  return [...placeOf(app, line), line.flipH === true, line.flipV === true, line.from?.id, line.to?.id]
}

test('a line follows the objects that it holds on to, in the same step, and lets go when it is pulled away', () => {
  const START = [164, 40, 156, 100, false, false, 'a', 'b']
  const cases: { readonly [name: string]: [change: (app: App) => void, expected: unknown[]] } = {
    'the first moves': [
      app => {
        app.selectObjs(['a'])
        app.nudgeObjs(0, 200)
      },
      [164, 140, 156, 100, false, true, 'a', 'b'],
    ],
    'the second is turned': [
      app => {
        app.selectObjs(['b'])
        app.rotateObjs(90)
      },
      [164, 40, 206, 50, false, false, 'a', 'b'],
    ],
    'a column under the first is wider': [app => app.setColWidths(1, 128), [228, 40, 156, 100, false, false, 'a', 'b']],
    'all move': [
      app => {
        app.selectObjs(['a', 'b', 'line'])
        app.nudgeObjs(10, 10)
      },
      [174, 50, 156, 100, false, false, 'a', 'b'],
    ],
    'only the line moves': [
      app => {
        app.selectObjs(['line'])
        app.nudgeObjs(0, 30)
      },
      [164, 70, 156, 100, false, false, undefined, undefined],
    ],
    'the first is deleted': [
      app => {
        app.selectObjs(['a'])
        app.deleteObjs()
      },
      [164, 40, 156, 100, false, false, undefined, 'b'],
    ],
    'both are grouped and moved': [
      app => {
        app.selectObjs(['a', 'b'])
        app.groupObjs()
        app.nudgeObjs(0, 60)
        app.ungroupObjs()
      },
      [164, 100, 156, 100, false, false, 'a', 'b'],
    ],
    'something else changes': [
      app => app.drawingAct('Name', () => Object.assign(app.findObj('a')!, { name: 'First' })),
      START,
    ],
  }
  for (const [name, [change, expected]] of Object.entries(cases)) {
    const app = joined()
    assert.deepEqual(lineOf(app), START)
    change(app)
    assert.deepEqual(lineOf(app), expected, name)
    while (app.undo.undos.length > 0) app.doUndo()
    assert.deepEqual(lineOf(app), START, `${name}, undone`)
  }
})

test('a line stays on both its objects when columns and rows come or go between them', () => {
  const insertCols = (c1: number, c2: number) => (app: App) => {
    select(app, 0, c1, ALL_ROWS, c2)
    app.insertCols()
  }
  const changes: { readonly [name: string]: (app: App) => void } = {
    ...CHANGES,
    'a column where it begins': insertCols(3, 3),
    'columns where it begins': insertCols(3, 6),
    'a column before all': insertCols(0, 0),
    'a column through the second': insertCols(6, 6),
  }
  for (const [name, change] of Object.entries(changes)) {
    const app = joined()
    // The first box ends where a column does: the line lies in the next one.
    Object.assign(app.findObj('a')!, { w: 128 })
    Object.assign(app.findObj('line')!, { anchor: { r: 2, c: 3, dx: 0, dy: 0 }, w: 128 })
    change(app)
    const [x, , w] = placeOf(app, app.findObj('a')!)
    const [x2] = placeOf(app, app.findObj('b')!)
    const [left, , width, , ...ties] = lineOf(app) as [number, number, number, number]
    assert.deepEqual([left, left + width, ...ties], [x + w, x2, false, false, 'a', 'b'], name)
    app.doUndo()
    assert.deepEqual(lineOf(app), [192, 40, 128, 100, false, false, 'a', 'b'], `${name}, undone`)
  }
})

test('a level line between shapes stays when its rows are deleted, unless these go with them', () => {
  const left = (rows: number, h: number): string[] => {
    const app = joined()
    for (const id of ['a', 'b']) Object.assign(app.findObj(id)!, { h })
    app.findObj('b')!.anchor.r = 1
    Object.assign(app.findObj('line')!, { anchor: { r: 1, c: 2, dx: 36, dy: h / 2 }, h: 0 })
    select(app, 1, 0, rows, ALL_COLS)
    app.deleteRows()
    return objectsOf(app.sheet).map(({ id }) => id)
  }
  assert.deepEqual(left(1, 60), ['a', 'b', 'line'])
  assert.deepEqual(left(3, 60), ['a', 'b', 'line'])
  assert.deepEqual(left(1, 16), [])
})

test('copies of a line and its objects hold on to each other; a copied line alone holds on to nothing', () => {
  const { sheet } = joined()
  let n = 0
  const copies = (ids: string[]): ShapeObject[] => {
    const copied = objectsOf(sheet).filter(({ id }) => ids.includes(id))
    const fresh = structuredClone(copied) as ShapeObject[]
    renew(fresh, () => `new${n++}`)
    return fresh
  }
  const [a, b, line] = copies(['a', 'b', 'line'])
  assert.deepEqual(
    [line?.from, line?.to],
    [
      { id: a?.id, point: 3 },
      { id: b?.id, point: 1 },
    ],
  )
  const [alone] = copies(['line'])
  assert.deepEqual([alone?.from, alone?.to], [undefined, undefined])
})

test('a tick that no cell keeps stays with the record that it stands beside', () => {
  for (const linked of [undefined, 'B']) {
    const app = appWithRows('Thing|Packed', 'Socks|', 'Camera|', 'Book|')
    const boxes = [1, 2, 3].map(r => ({
      id: `${r}`,
      name: `${r}`,
      kind: 'control' as const,
      control: { type: 'checkbox', value: r === 1, ...(linked && { linked: `${linked}${r + 1}` }) },
      anchor: { r, c: 1, dx: 2, dy: 2 },
      w: 60,
      h: 16,
    }))
    app.sheet.objects.push(...boxes)
    const rows = (): number[] => objectsOf(app.sheet).map(({ anchor }) => anchor.r)
    app.selectCell(1, 0)
    app.sortQuick(1)
    assert.deepEqual(rows(), linked ? [1, 2, 3] : [3, 2, 1])
    app.doUndo()
    assert.deepEqual(rows(), [1, 2, 3])
    select(app, 3, 0, 3, ALL_COLS)
    app.deleteRows()
    assert.deepEqual(rows(), [1, 2], 'the box of a deleted record is gone with it')
    app.doUndo()
    assert.deepEqual(rows(), [1, 2, 3])
  }
})

test('check boxes stay beside the cells that they are linked to when records of a table come and go', () => {
  const app = appWithRows('Thing|Packed', 'Socks|', 'Camera|', 'Book|')
  app.doCreateTable({ r1: 0, c1: 0, r2: 3, c2: 1 }, true, null)
  const box = (r: number) => ({
    ...{ id: `${r}`, kind: 'control' as const, control: { type: 'checkbox', linked: `B${r + 1}` } },
    // Wider than its column.
    ...{ anchor: { r, c: 1, dx: 2, dy: 2 }, w: 110, h: 16 },
  })
  const scrollBar = { ...box(2), id: 's', control: { type: 'scroll', linked: 'F1' } }
  app.sheet.objects.push(...[1, 2, 3].map(box), scrollBar)
  const places = (): string[] => {
    return objectsOf(app.sheet).map(o => `${o.anchor.r + 1} ${o.kind === 'control' && o.control.linked}`)
  }
  const before = places()
  app.selectCell(2, 0)
  app.insertTableRows()
  assert.deepEqual(places(), ['2 B2', '4 B4', '5 B5', '4 F1'])
  app.doUndo()
  app.deleteTableRows()
  assert.deepEqual(places(), ['2 B2', '3 B3', '3 F1'])
  app.doUndo()
  assert.deepEqual(places(), before)
})

test('a picture that lies within a row belongs to it', async () => {
  const items = ['Saw', 'Axe', 'Nut', 'Bolt']
  const row = (r: number) => ({ r1: r, c1: 0, r2: r, c2: ALL_COLS })
  /** The pictures that show, by the rows that they are in. */
  const photos = ({ sheet }: App): string =>
    objectsOf(sheet)
      .filter(({ h }) => h > 0)
      .sort((a, b) => a.anchor.r - b.anchor.r)
      .map(({ name, anchor }) => `${anchor.r + 1} ${name}`)
      .join(', ')
  const steps: [what: string, run: (app: App) => unknown, expected: string][] = [
    ['sorted', app => app.sortQuick(1), '2 Axe, 3 Bolt, 4 Nut, 5 Saw'],
    [
      'sorted in a table that their own heading stands beside',
      app => {
        app.wb.setInput(app.sheet, 0, 0, 'Photo')
        app.wb.addTable(app.sheet, { r1: 0, c1: 1, r2: 4, c2: 2 })
        app.sortQuick(1)
      },
      '2 Axe, 3 Bolt, 4 Nut, 5 Saw',
    ],
    [
      'cut',
      async app => {
        app.setSelection(row(1))
        await app.cut()
        app.selectCell(8, 0)
        await app.paste()
      },
      '3 Axe, 4 Nut, 5 Bolt, 9 Saw',
    ],
    [
      'copied',
      async app => {
        app.setSelection(row(2))
        await app.copy()
        app.selectCell(8, 0)
        await app.paste()
      },
      '2 Saw, 3 Axe, 4 Nut, 5 Bolt, 9 Axe 1',
    ],
    [
      'copied over another one',
      async app => {
        app.setSelection(row(2))
        await app.copy()
        app.selectCell(3, 0)
        await app.paste()
      },
      '2 Saw, 3 Axe, 4 Axe 1, 5 Bolt',
    ],
    [
      'copied while others are filtered out',
      async app => {
        app.setSelection({ r1: 0, c1: 1, r2: 4, c2: 2 })
        app.toggleFilter()
        app.setFilterCriteria(1, { values: ['Saw', 'Bolt'] })
        app.setSelection({ r1: 0, c1: 0, r2: 4, c2: 2 })
        await app.copy()
        app.selectCell(8, 0)
        await app.paste()
      },
      '2 Saw, 5 Bolt, 10 Saw 1, 11 Bolt 1',
    ],
    ['deleted', app => [app.setSelection(row(2)), app.deleteRows()], '2 Saw, 3 Nut, 4 Bolt'],
    ['its cells deleted', app => app.shiftCells({ r1: 2, c1: 0, r2: 2, c2: 2 }, 'down', false), '2 Saw, 3 Nut, 4 Bolt'],
    [
      'beside a table that gets a record',
      app => {
        app.wb.addTable(app.sheet, { r1: 0, c1: 1, r2: 4, c2: 2 })
        app.selectCell(2, 1)
        app.insertTableRows()
      },
      '2 Saw, 4 Axe, 5 Nut, 6 Bolt',
    ],
    [
      'beside a table that loses a record',
      app => {
        app.wb.addTable(app.sheet, { r1: 0, c1: 1, r2: 4, c2: 2 })
        app.selectCell(2, 1)
        app.deleteTableRows()
      },
      '2 Saw, 3 Nut, 4 Bolt',
    ],
    ['hidden', app => [app.setSelection(row(2)), app.hideRows()], '2 Saw, 4 Nut, 5 Bolt'],
    [
      'sorted while one is hidden',
      app => {
        app.setSelection(row(2))
        app.hideRows()
        app.selectCell(1, 1)
        app.sortQuick(1)
        app.setSelection({ ...row(0), r2: 9 })
        app.unhideRows()
      },
      '2 Axe, 3 Bolt, 4 Nut, 5 Saw',
    ],
    [
      'cells cut, of which only a hidden one has a picture',
      async app => {
        app.act('Delete', besideCells(app.sheet), () => void app.sheet.objects.shift())
        app.setSelection({ ...row(2), r2: 4 })
        app.hideRows()
        app.setSelection({ r1: 1, c1: 0, r2: 2, c2: 2 })
        await app.cut()
        app.selectCell(8, 0)
        await app.paste()
      },
      '10 Axe',
    ],
    [
      'cells cut, two of them hidden',
      async app => {
        app.setSelection({ ...row(2), r2: 3 })
        app.hideRows()
        app.setSelection({ r1: 1, c1: 0, r2: 3, c2: 2 })
        await app.cut()
        app.selectCell(8, 0)
        await app.paste()
      },
      '5 Bolt, 9 Saw, 10 Axe, 11 Nut',
    ],
  ]
  for (const [what, run, expected] of steps) {
    const app = headlessApp()
    const { sheet } = app
    for (const [c, heading] of ['Item', 'Price'].entries()) app.wb.setInput(sheet, 0, c + 1, heading)
    for (const [i, name] of items.entries()) {
      app.wb.setInput(sheet, i + 1, 1, name)
      app.wb.setInput(sheet, i + 1, 2, 10 - i)
      sheet.rowHeights.set(i + 1, 60)
      const anchor = { r: i + 1, c: 0, dx: 4, dy: 4 }
      // Pictures keep their size, but go with the row that they are put into.
      const photo: DrawingObject = {
        id: name,
        name,
        kind: 'pic',
        src: 'data:,',
        anchor,
        w: 50,
        h: 50,
        placement: 'oneCell',
      }
      app.act('Insert Picture', besideCells(sheet), () => void sheet.objects.push(photo))
    }
    const before = photos(app)
    app.selectCell(1, 1)
    const steps = app.undo.undos.length
    await run(app)
    assert.equal(photos(app), expected, what)
    while (app.undo.undos.length > steps) app.doUndo()
    assert.equal(photos(app), before, what)
  }
})

test('a photo belongs to its row also when it is wider than its column', async () => {
  const app = headlessApp()
  const { sheet } = app
  const prices = [3, 1, 2]
  for (const [c, heading] of ['Flat', 'Price', 'Photo'].entries()) app.wb.setInput(sheet, 0, c, heading)
  for (const [i, price] of prices.entries()) {
    const r = i + 1
    app.wb.setInput(sheet, r, 0, `Flat ${price}`)
    app.wb.setInput(sheet, r, 1, price)
    sheet.rowHeights.set(r, 120)
    const shared = { kind: 'pic', src: 'data:,', anchor: { r, c: 2, dx: 0, dy: 0 }, w: 160, h: 100 } as const
    sheet.objects.push({ ...shared, id: `p${price}`, name: `Photo ${price}`, placement: 'oneCell' })
  }
  const photos = (on = sheet): string[] =>
    objectsOf(on)
      .map(({ name, anchor }) => `${on.getValue(anchor.r, 0)}: ${name}`)
      .sort()
  const all = ['Flat 1: Photo 1', 'Flat 2: Photo 2', 'Flat 3: Photo 3']
  app.selectCell(1, 1)
  app.sortQuick(1)
  assert.deepEqual([sheet.getValue(1, 1), photos()], [1, all])

  // A flat that is let goes to another sheet, and its blank row is deleted.
  const record = { r1: 2, c1: 0, r2: 2, c2: 2 }
  app.setSelection(record)
  await app.cut()
  app.insertSheet()
  app.selectCell(4, 0)
  await app.paste()
  assert.deepEqual(photos(app.sheet), [all[1]])
  app.activateSheet(sheet)
  app.setSelection(record)
  app.shiftCells(record, 'down', false)
  assert.deepEqual(photos(), [all[0], all[2]])
})

test('lines along the edges of the sheet stay straight, and drawings whose hidden rows are deleted show again', () => {
  const frameOf = ({ anchor, w, h }: DrawingObject): unknown[] => [anchor.r, anchor.dx, anchor.dy, w, h]
  const row = (r1: number, r2: number) => ({ r1, c1: 0, r2, c2: ALL_COLS })
  const atTop = { r: 0, c: 0, dx: 0, dy: 0 }
  const cases: [o: Partial<DrawingObject>, run: (app: App) => unknown, expected: number[]][] = [
    [{ kind: 'shape', shape: 'line', anchor: atTop, w: 100, h: 0 }, app => app.hideRows(), [0, 0, 0, 100, 0]],
    [{ kind: 'shape', shape: 'line', anchor: atTop, w: 0, h: 50 }, app => app.hideRows(), [0, 0, 0, 0, 50]],
    [
      { kind: 'control', control: { type: 'check' }, anchor: { ...atTop, r: 2 }, w: 60, h: 20 },
      app => {
        app.setSelection(row(1, 3))
        app.hideRows()
        app.deleteRows()
      },
      [1, 0, 0, 60, 20],
    ],
  ]
  for (const [o, run, expected] of cases) {
    const app = headlessApp()
    app.act(
      'Insert',
      besideCells(app.sheet),
      () => void app.sheet.objects.push({ id: 'o', name: 'o', ...o } as DrawingObject),
    )
    app.setSelection(row(8, 8))
    run(app)
    assert.deepEqual(frameOf(objectsOf(app.sheet)[0]!), expected)
  }
})

test('a control keeps its cell wherever it is pasted', () => {
  const app = headlessApp()
  const control = { type: 'spin', linked: '$I$14' }
  const textCell = { r1: 2, c1: 0, r2: 2, c2: 0 }
  app.sheet.objects = [
    { id: 'a', kind: 'control', ...structuredClone(place), control },
    { id: 'b', kind: 'shape', shape: 'rect', ...structuredClone(place), textCell },
  ]
  const { uid } = app.sheet
  const other = app.wb.addSheet('Other')
  app.renderObjImage = () => null
  app.selectObjs(['a', 'b'])
  app.copyObjs(true)
  app.activateSheet(other)
  app.pasteObjs()
  const [spin, card] = other.objects
  assert.deepEqual(
    [spin?.control, card?.textCell],
    [
      { ...control, linked: 'Sheet1!$I$14' },
      { ...textCell, s: uid },
    ],
  )
  app.activateSheet(app.wb.sheets[0]!)
  app.pasteObjs()
  assert.deepEqual(app.sheet.objects[0]?.control, control)
})
