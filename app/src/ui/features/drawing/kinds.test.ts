// A new kind of object needs no more than its row: here a gauge, whose needle turns with the wheel and jumps to a
// press.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'
import { addKind } from './kinds.ts'

declare module '../../../engine/drawing/records.ts' {
  interface FeatureKinds {
    gauge: { level: number }
  }
  interface KindsWithoutCells {
    gauge: true
  }
}

const painted: number[][] = []
const opened: string[] = []
addKind('gauge', {
  label: 'Gauge',
  paint: (_, { level }, { x, y, w, h }, scale) => void painted.push([x, y, w, h, scale, level]),
  hits: (_, { x, y }, { w, h }) => Math.hypot(x - w / 2, y - h / 2) <= w / 2,
  // The hub in the middle is for setting it.
  press(app, { id, w, h }, { point }) {
    const { x, y } = app.grid.chartRect(app.findObj(id)!)
    if (Math.hypot(point.x - x - w / 2, point.y - y - h / 2) > 10) return false
    setLevel(app, id, 50)
    return true
  },
  hover: () => 'pointer',
  wheel(app, { id, level }, _, { deltaY }) {
    setLevel(app, id, level + Math.sign(deltaY))
    return true
  },
  open: (_, { name = '' }) => void opened.push(name),
  tab: { label: 'Gauge', groups: [] },
})
const levelOf = (o: DrawingObject | null): number | null => (o?.kind === 'gauge' ? o.level : null)
function setLevel(app: App, id: string, level: number): void {
  app.drawingAct('Gauge', () => {
    const o = app.findObj(id)
    if (o?.kind === 'gauge') o.level = level
  })
}

const mouse = (event: Partial<WheelEvent> = {}): WheelEvent =>
  ({ shiftKey: false, ctrlKey: false, metaKey: false, altKey: false, deltaY: 0, ...event }) as WheelEvent

function drag(app: App, from: [number, number], to: [number, number]): void {
  const [start, end] = [from, to].map(([x, y]) => ({ x, y })) as [{ x: number; y: number }, { x: number; y: number }]
  assert.equal(app.objMouseDown(start, mouse()), true)
  const { drag: held } = app.grid
  if (!held || !('move' in held)) return
  app.objDragMove(held, end, mouse())
  app.grid.drag = null
  app.objDragUp(held, mouse())
}

test('a new kind of object is painted, hit, pressed, dragged, wheeled, named, copied and deleted', () => {
  const app = headlessApp()
  app.settings.snapGrid = false
  const { hdrW, hdrH } = app.grid.computeLayout()
  const at = (x: number, y: number): [number, number] => [hdrW + x, hdrH + y]
  const { id } = app.addObject({ id: '', kind: 'gauge', level: 5, anchor: { r: 5, c: 1, dx: 0, dy: 0 }, w: 80, h: 80 })
  const gauge = (): DrawingObject => app.findObj(id)!
  assert.equal(gauge().name, 'Gauge 1')
  assert.equal(app.objFormatLabel(), 'Gauge')
  app.selectObjs([])

  // Its corners are not hit; its hub acts without selecting it.
  assert.equal(app.objMouseDown({ x: hdrW + 66, y: hdrH + 102 }, mouse()), false)
  drag(app, at(104, 140), at(104, 140))
  assert.deepEqual([levelOf(gauge()), app.selObjs], [50, []])

  drag(app, at(80, 140), at(110, 160))
  assert.deepEqual(app.selObjs, [id])
  assert.deepEqual(gauge().anchor, { r: 6, c: 1, dx: 30, dy: 0 })
  drag(app, at(174, 200), at(194, 230))
  assert.deepEqual([gauge().w, gauge().h], [100, 110])

  // The frame around it is painted, too; nothing of that matters here.
  const context: unknown = new Proxy({}, { get: () => () => {}, set: () => true })
  Object.assign(app.grid, { ctx: context })
  app.drawDrawings(app.grid)
  assert.deepEqual(painted, [[...at(94, 120), 100, 110, 1, 50]])

  const [x, y] = at(120, 180)
  assert.equal(app.objHover({ x, y }), true)
  assert.equal(app.grid.canvas.style.cursor, 'pointer')
  assert.equal(app.objWheel({ x, y }, mouse({ deltaY: 120 })), true)
  assert.equal(app.objWheel({ x: x + 300, y }, mouse({ deltaY: 120 })), false)
  assert.equal(levelOf(gauge()), 51)
  app.objDblClick({ x, y })
  assert.deepEqual(opened, ['Gauge 1'])

  app.duplicateObjs()
  assert.deepEqual(
    app.objList().map(({ name }) => name),
    ['Gauge 1', 'Gauge 2'],
  )
  app.deleteObjs()
  app.selectObjs([id])
  app.deleteObjs()
  assert.deepEqual(app.objList(), [])
  app.undo.undo()
  assert.equal(levelOf(gauge()), 51)
})
