// What the grid paints, read back from its canvas pixel by pixel. Cells are 64 × 20 pixels behind
// headers of 28 × 20, so B2 begins at (92, 40); its gridlines are its last pixels.
import assert from 'node:assert/strict'
import { before, beforeEach, test } from 'node:test'
import type { ConditionalResult } from '../src/engine/rules/conditional-formats.ts'
import type { Rect, Style } from '../src/engine/types.ts'
import type { Sheet } from '../src/engine/workbook/sheet.ts'
import { THEMES } from '../src/ui/sheet/grid/colors.ts'
import { openPage, type Page } from './page.ts'

const WHITE = '#ffffff'
const GRID = '#e1e3e8'
const ORANGE = '#e8772e'
const RED = '#ff0000'
const BLUE = '#0000ff'

let page: Page
before(async () => {
  page = await openPage()
  await page.evaluate(() => document.fonts.ready)
})
beforeEach(() =>
  page.evaluate(() => {
    app.setWorkbook(new (app.wb.constructor as new () => typeof app.wb)())
    app.sel = { ranges: [{ r1: 9, c1: 9, r2: 9, c2: 9 }], active: { r: 9, c: 9 }, anchor: { r: 9, c: 9 } }
    app.options.darkCells = false
  }),
)

interface Scene {
  /** Typed texts and styles by row and column. */
  cells?: [r: number, c: number, text: string, style?: Style][]
  sheet?: Partial<Pick<Sheet, 'merges' | 'freeze' | 'view' | 'zoom' | 'showGrid' | 'split'>>
  select?: Rect[]
  dark?: boolean
  /** What conditional formats make of B2. */
  rule?: ConditionalResult
}

/** Paints a scene and reads the colours of some pixels. */
const colors = (scene: Scene, points: [x: number, y: number][]): Promise<string[]> =>
  page.evaluate(
    ([{ cells = [], sheet: change = {}, select, dark = false, rule }, places]) => {
      const { wb, sheet, grid } = app
      for (const [r, c, text, style] of cells) {
        if (style) wb.setStyle(sheet, r, c, style)
        wb.setInput(sheet, r, c, text)
      }
      Object.assign(sheet, change)
      app.options.darkCells = dark
      if (rule) {
        sheet.condFormats = [{ type: 'formula', ranges: [] }]
        Object.assign(app.cf, { evalUntil: (_: unknown, r: number, c: number) => (r === 1 && c === 1 ? rule : null) })
      }
      if (select) {
        const { r1: r, c1: c } = select.at(-1)!
        app.sel = { ranges: select, active: { r, c }, anchor: { r, c } }
      }
      grid.render()
      return places.map(([x, y]) => {
        const [r, g, b] = grid.ctx.getImageData(x, y, 1, 1).data
        return `#${[r!, g!, b!].map(part => part.toString(16).padStart(2, '0')).join('')}`
      })
    },
    [scene, points] as const,
  )

/** The last pixels of B2, and a pixel inside it. */
const RIGHT: [number, number] = [155, 45]
const BOTTOM: [number, number] = [120, 59]
const INSIDE: [number, number] = [97, 45]

test('a fill covers the gridlines of its cell and leaves those of the cells around it', async () => {
  const around: [number, number][] = [INSIDE, RIGHT, BOTTOM, [91, 45], [120, 39], [156, 45]]
  assert.deepEqual(await colors({}, around), [WHITE, GRID, GRID, GRID, GRID, WHITE])
  const filled = await colors({ cells: [[1, 1, '', { fill: RED }]] }, around)
  assert.deepEqual(filled, [RED, RED, RED, GRID, GRID, WHITE])
  assert.deepEqual(await colors({ cells: [[1, 1, '', {}]], sheet: { showGrid: false } }, [[219, 45]]), [WHITE])
  const dark = await colors({ dark: true, sheet: { showGrid: true } }, [
    [300, 45],
    [283, 45],
  ])
  assert.deepEqual(dark, ['#1e2026', '#30333b'])
})

test('in Page Layout a text goes on over the next page where it stopped', async () => {
  const { starts, gap } = await page.evaluate(() => {
    const { wb, sheet, grid } = app
    const text = 'The tenth column is the last one of a page, and this goes on behind it'
    wb.setInput(sheet, 0, 9, text)
    app.setViewMode('pagelayout')
    grid.render()
    const [last, next] = [grid.rectOf(0, 9, 0, 9), grid.rectOf(0, 10, 0, 10)]
    const { painter } = grid
    const { fillText } = painter.ctx
    const starts: number[] = []
    painter.ctx.fillText = (shown, x) => void (shown === text && starts.push(x))
    grid.render()
    painter.ctx.fillText = fillText
    app.setViewMode('normal')
    return { starts, gap: next.x - last.x - last.w }
  })
  assert.equal(starts.length, 2)
  assert.ok(gap > 100 && Math.abs(starts[1]! - starts[0]! - gap) < 1, `${starts} ${gap}`)
})

test('text takes the gridlines of the blank cells it runs over, up to the next value', async () => {
  const long = 'Text that is far too long for one cell and needs three of them'
  const lines: [number, number][] = [
    [91, 22],
    [155, 22],
    [219, 22],
    [283, 22],
    [120, 39],
  ]
  const cells: Scene['cells'] = [
    [0, 0, long],
    [0, 3, 'x'],
  ]
  assert.deepEqual(await colors({ cells }, lines), [WHITE, WHITE, WHITE, GRID, GRID])
  const filled = await colors({ cells: [[0, 1, '', { fill: RED }]] }, [
    [91, 22],
    [93, 22],
    [155, 22],
  ])
  assert.deepEqual(filled, [GRID, RED, RED])
})

test('texts that run into each other end where they meet', async () => {
  const cells: Scene['cells'] = [
    [0, 0, '█'.repeat(30), { color: RED }],
    [0, 6, '█'.repeat(30), { color: BLUE, hAlign: 'right' }],
  ]
  const row = Array.from({ length: 440 }, (_, i): [number, number] => [30 + i, 31])
  const painted = await colors({ cells }, row)
  const [lastRed, firstBlue] = [painted.lastIndexOf(RED), painted.indexOf(BLUE)]
  assert.ok(lastRed > 0 && firstBlue > lastRed + 2, `${lastRed} ${firstBlue}`)
})

test('headings end before their filter buttons, in the line beside these', async () => {
  const inks = await page.evaluate(() => {
    const { wb, sheet, grid } = app
    wb.setStyle(sheet, 1, 1, { wrap: true })
    wb.setInput(sheet, 1, 1, 'MMMMM\nMMMMM')
    wb.setStyle(sheet, 1, 2, { hAlign: 'right' })
    wb.setInput(sheet, 1, 2, 'MMM')
    wb.setStyle(sheet, 1, 3, { hAlign: 'right', wrap: true })
    wb.setInput(sheet, 1, 3, 'MMM\nMMM')
    for (const c of [1, 2, 3]) wb.setInput(sheet, 2, c, 5)
    sheet.rowHeights.set(1, 40)
    app.selectCell(1, 1)
    app.toggleFilter()
    grid.render()
    // The upper line, the lower one in the two pixels behind the button, and the first letters beside other buttons.
    return [
      [138, 45, 16],
      [154, 62, 1],
      [160, 62, 8],
      [224, 62, 8],
    ].map(([x, y, w]) => {
      const { data } = grid.ctx.getImageData(x!, y!, w!, 10)
      return data.some((part, i) => i % 4 === 0 && part < 100)
    })
  })
  assert.deepEqual(inks, [true, false, true, true])
})

test('text of cells that are scrolled away runs into view; a title in a frozen column is not cut off', async () => {
  // Of row 1 only the gridline under the text is left; row 2 has all of them.
  const places: [number, number][] = [
    [91, 22],
    [155, 22],
    [91, 42],
  ]
  const long = 'Text that is far too long for one cell and needs many, many of them to be shown'
  const left: Scene['cells'] = [[0, 1, long]]
  assert.deepEqual(await colors({ cells: left, sheet: { view: { top: 0, left: 3 } } }, places), [WHITE, WHITE, GRID])
  const frozen = { freeze: { rows: 0, cols: 2 }, view: { top: 0, left: 2 } }
  assert.deepEqual(await colors({ sheet: frozen }, [[219, 22]]), [WHITE])
  const far: Scene['cells'] = [[1, 30, long, { hAlign: 'right' }]]
  const right = { freeze: { rows: 0, cols: 0 }, view: { top: 0, left: 8 } }
  const edge: [number, number] = [28 + 21 * 64 - 1, 42]
  assert.deepEqual(await colors({ cells: far, sheet: right }, [edge]), [WHITE])
})

test('conditional formats colour cells, under patterns too, and put bars and icons into them', async () => {
  const green = '#00ff00'
  const plain: Scene['cells'] = [[1, 1, '', { fill: RED }]]
  assert.deepEqual(await colors({ cells: plain, rule: { fill: green } }, [INSIDE]), [green])
  const stripes: Scene['cells'] = [[1, 1, '', { fill: RED, pattern: { type: 'darkHorizontal', color: BLUE } }]]
  const tile = [40, 42].map((y): [number, number] => [100, y])
  assert.deepEqual(await colors({ cells: stripes, rule: { fill: green } }, tile), [BLUE, green])
  const bar = { pct: 0.5, color: BLUE, gradient: false }
  const half = await colors({ cells: [[1, 1, '', { fill: RED }]], rule: { bar } }, [
    [110, 50],
    [130, 50],
  ])
  assert.deepEqual(half, [BLUE, RED])
  const icon = { set: '3TrafficLights1', idx: 9, only: true }
  assert.deepEqual(
    await colors({ cells: [[1, 1, '888888']], rule: { icon } }, [
      [102, 50],
      [150, 50],
    ]),
    ['#5aa469', RED],
  )
})

test('a black icon is light on dark cells', async () => {
  const rule = { icon: { set: '4RedToBlack', idx: 0, only: true } }
  const icons = [await colors({ rule }, [[102, 50]]), await colors({ rule, dark: true }, [[102, 50]])]
  assert.deepEqual(icons, [['#3a3a3a'], [THEMES.dark.text]])
})

test('numbers on dark cells are black where they lie on a bright bar', async () => {
  // A format that shows every number as a full block, at the right edge of its cell.
  const cells: Scene['cells'] = [[1, 1, '5', { numFmt: '"\u2588"' }]]
  const inks = await Promise.all(
    [0.5, 1].map(pct =>
      colors({ cells, dark: true, rule: { bar: { pct, color: '#ffb628', gradient: false } } }, [[148, 50]]),
    ),
  )
  assert.deepEqual(inks, [[THEMES.dark.text], [THEMES.light.text]])
})

test('a merged area is one cell, with the borders of all that end at its edges', async () => {
  const edge = { style: 'thin', color: BLUE } as const
  const scene: Scene = {
    cells: [
      [1, 1, '', { fill: RED }],
      [1, 2, '', { borders: { r: edge } }],
      [2, 1, '', { borders: { b: edge } }],
    ],
    sheet: { merges: [{ r1: 1, c1: 1, r2: 2, c2: 2 }] },
  }
  const expected = [RED, RED, RED, BLUE, BLUE, RED]
  assert.deepEqual(await colors(scene, [RIGHT, BOTTOM, [200, 70], [219, 45], [120, 79], [200, 79]]), expected)
})

test('of two borders on one edge the later cell’s shows; a thick one is three pixels', async () => {
  const cells: Scene['cells'] = [
    [1, 1, '', { borders: { r: { style: 'thin', color: RED }, b: { style: 'thick', color: RED } } }],
    [1, 2, '', { borders: { l: { style: 'thin', color: BLUE } } }],
  ]
  const thick: [number, number][] = [57, 58, 59, 60, 61].map(y => [120, y])
  assert.deepEqual(await colors({ cells }, [RIGHT, ...thick]), [BLUE, WHITE, RED, RED, RED, WHITE])
})

test('the selection frames its last range and colours all but the active cell', async () => {
  const tint = '#fcede4'
  const b2 = { r1: 1, c1: 1, r2: 1, c2: 1 }
  const b2c3 = { ...b2, r2: 2, c2: 2 }
  // Inside B2, its frame, inside C2, and the corner where the fill handle is.
  const single = await colors({ select: [b2] }, [INSIDE, [91, 50], [170, 45], [157, 61]])
  assert.deepEqual(single, [WHITE, ORANGE, WHITE, ORANGE])
  assert.deepEqual(await colors({ select: [b2c3] }, [INSIDE, [170, 45], [157, 61]]), [WHITE, tint, tint])
  const several = await colors({ select: [{ ...b2, r1: 5, r2: 5 }, b2c3] }, [INSIDE, [97, 125], [222, 82]])
  assert.deepEqual(several, [tint, tint, WHITE])
  const wholeColumn = { r1: 0, c1: 1, r2: 1_048_575, c2: 1 }
  const headers = await colors({ select: [wholeColumn] }, [
    [95, 4],
    [160, 4],
    [3, 45],
  ])
  assert.deepEqual(headers, [ORANGE, '#2b2e35', '#3d3530'])
})

test('frozen rows stay while the others scroll, behind a line', async () => {
  const cells: Scene['cells'] = [
    [0, 0, '', { fill: RED }],
    [50, 0, '', { fill: BLUE }],
  ]
  const sheet = { freeze: { rows: 1, cols: 0 }, view: { top: 50, left: 0 } }
  assert.deepEqual(
    await colors({ cells, sheet }, [
      [40, 25],
      [40, 39],
      [40, 45],
    ]),
    [RED, '#9aa0ab', BLUE],
  )
})

test('lines and fills stay sharp on every display and at every zoom', async () => {
  const session = await page.context().newCDPSession(page)
  for (const [deviceScaleFactor, zoom] of [
    [1, 110],
    [1.25, 100],
    [1.5, 85],
    [2, 130],
  ] as const) {
    const metrics = { width: 1400, height: 900, deviceScaleFactor, mobile: false }
    await session.send('Emulation.setDeviceMetricsOverride', metrics)
    const shown = await page.evaluate(percent => {
      const { wb, sheet, grid } = app
      sheet.zoom = percent
      for (let r = 0; r < 8; r++)
        for (let c = 0; c < 8; c++) if ((r + c) % 3) wb.setStyle(sheet, r, c, { fill: '#ff0000' })
      grid.render()
      const { hdrW, hdrH } = grid.layout!
      const scale = window.devicePixelRatio
      const { data } = grid.ctx.getImageData(Math.ceil(hdrW * scale), Math.ceil(hdrH * scale), 500, 200)
      const found = new Set<string>()
      for (let i = 0; i < data.length; i += 4) found.add(`${data[i]},${data[i + 1]},${data[i + 2]}`)
      return { scale, found: [...found].sort() }
    }, zoom)
    assert.deepEqual(shown, { scale: deviceScaleFactor, found: ['225,227,232', '255,0,0', '255,255,255'] })
  }
  await session.send('Emulation.clearDeviceMetricsOverride')
})

test('any number of requests is one paint', async () => {
  const paints = await page.evaluate(async () => {
    const nextFrame = (): Promise<number> => new Promise(requestAnimationFrame)
    // What was asked for earlier is painted first.
    await nextFrame()
    await nextFrame()
    const before = app.grid.frame
    for (let i = 0; i < 1000; i++) app.grid.invalidate()
    await nextFrame()
    return app.grid.frame - before
  })
  assert.equal(paints, 1)
})

test('a picture is loaded once for all who paint it, and never from another computer', async () => {
  const requests: string[] = []
  page.on('request', request => requests.push(request.url()))
  await page.evaluate(() => {
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = 8
    const ctx = canvas.getContext('2d')!
    ctx.fillStyle = '#00ff00'
    ctx.fillRect(0, 0, 8, 8)
    app.sheet.background = { src: canvas.toDataURL() }
    app.grid.render()
  })
  // It is painted by itself once it has arrived.
  await page.waitForFunction(
    () => {
      const [r, g] = app.grid.ctx.getImageData(40, 30, 1, 1).data
      return r === 0 && g === 255
    },
    null,
    { polling: 50 },
  )
  await page.evaluate(() => {
    for (const src of ['https://example.com/picture.png', '\\\\example.com\\picture.png']) {
      app.sheet.background = { src }
      app.grid.render()
    }
  })
  assert.deepEqual(
    requests.filter(url => url.includes('example.com')),
    [],
  )
})
