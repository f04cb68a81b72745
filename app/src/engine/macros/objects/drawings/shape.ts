// One drawing object or chart of a sheet. Macros see points, records have pixels.
import { isControlObject } from '../../../drawing/controls.ts'
import { anchorAt, chartAbs } from '../../../drawing/pixel-places.ts'
import type { Chart, DrawingObject, Drawn, ShapeObject } from '../../../drawing/records.ts'
import { objectsOf, reorder } from '../../../drawing/shape/order.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { MacroArgs, MacroValue, Runtime, VObject } from '../../language/index.ts'
import { ptPx, pxPt } from '../measures.ts'
import {
  arg,
  bool,
  fail,
  fixed,
  type Member,
  type Members,
  type ModelObject,
  members,
  noSuch,
  num,
  str,
} from '../model-object.ts'
import { XLooks } from '../records/looks.ts'
import type { ExcelOM } from '../root.ts'
import { SheetObject } from '../sheet-object.ts'
import { XFillFormat } from './colors.ts'
import { XSheetControl } from './sheet-control.ts'
import { XTextFrame, XTextRange } from './text.ts'

const isChart = (record: Drawn): record is Chart => 'series' in record

/** A number for an id, which is a text. */
function numberOf(id: string): number {
  let n = 7
  for (let i = 0; i < id.length; i++) n = (Math.imul(n, 31) + id.charCodeAt(i)) | 0
  return Math.abs(n)
}

function typeOf(record: Drawn): number {
  if (isChart(record)) return 3
  if (record.kind === 'pic') return 13
  if (record.kind === 'group') return 6
  if (isControlObject(record)) return record.control.activeX ? 12 : 8
  return record.kind === 'shape' && record.button ? 8 : 1
}

/** Where the record is on the sheet, in pixels. */
const place = ({ sheet, record }: XShape): { x: number; y: number } =>
  chartAbs(sheet, { anchor: record.anchor ?? { r: 0, c: 0, dx: 0, dy: 0 }, w: 0, h: 0 })

function moveTo(shape: XShape, x: number, y: number): void {
  const { sheet, record } = shape
  record.anchor = anchorAt(sheet, Math.max(0, x), Math.max(0, y))
  delete record.over
  shape.told()
}

const side = (axis: 'x' | 'y'): Member<XShape> => ({
  read: shape => pxPt(place(shape)[axis]),
  write(shape, v, rt) {
    const at = { ...place(shape), [axis]: ptPx(num(v, rt)) }
    moveTo(shape, at.x, at.y)
  },
})
const size = (key: 'w' | 'h'): Member<XShape> => ({
  read: ({ record }) => pxPt(record[key] ?? 0),
  write(shape, v, rt) {
    shape.record[key] = ptPx(num(v, rt))
    delete shape.record.over
    shape.told()
  },
})
const moveBy = (axis: 'x' | 'y'): Member<XShape> => ({
  call(shape, args, rt) {
    const at = place(shape)
    at[axis] += (num(arg(args, 0, 'increment'), rt) * 4) / 3
    moveTo(shape, at.x, at.y)
  },
})

/** The objects without one of them; groups that hold it are replaced by others. */
function without(objects: readonly DrawingObject[], gone: Drawn): DrawingObject[] {
  return objects
    .filter(record => record !== gone)
    .map(record => (record.kind === 'group' ? { ...record, children: without(record.children, gone) } : record))
}

/** Makes a shape larger by a factor, of what it is now. */
const scale = (key: 'w' | 'h'): Member<XShape> => ({
  call(shape, args, rt) {
    const { record } = shape
    record[key] = Math.max(1, Math.round((record[key] ?? 0) * num(arg(args, 0, 'factor'), rt)))
    delete record.over
    shape.told()
  },
})

const STEPS = ['front', 'back', 'forward', 'backward'] as const

/** The text of a shape, or an error for something that has none. */
function textOwner({ record }: XShape, name: string): ShapeObject {
  if (isChart(record) || record.kind !== 'shape') throw noSuch('Shape', name)
  return record
}
const frame = (name: string): Member<XShape> => ({
  read: shape => controlOf(shape) ?? new XTextFrame(shape.om, textOwner(shape, name), shape.told),
})
/** Buttons and text boxes have members of their text themselves. */
const ofText = (name: 'text' | 'font'): Member<XShape> => ({
  read: (shape, rt) => new XTextRange(shape.om, textOwner(shape, name), shape.told).get(name, [], rt),
  write: (shape, v, rt) => new XTextRange(shape.om, textOwner(shape, name), shape.told).set(name, [], v, rt),
})
/** The control that a shape is; null for all others. */
const controlOf = ({ om, sheet, record }: XShape): XSheetControl | null =>
  !isChart(record) && isControlObject(record) ? new XSheetControl(om, sheet, record) : null
const format = (name: string): Member<XShape> => ({
  read(shape) {
    const control = controlOf(shape)
    if (control) return control
    if (!isChart(shape.record) && shape.record.kind === 'shape' && shape.record.button) return shape
    throw noSuch('Shape', name)
  },
})
const paint = (name: string, isLine: boolean): Member<XShape> => ({
  read({ om, record, told }) {
    if (isChart(record) || (record.kind !== 'shape' && record.kind !== 'pic' && record.kind !== 'icon')) {
      throw noSuch('Shape', name)
    }
    return new XFillFormat(om, record, isLine, told)
  },
})
const looks: Member<XShape> = { read: () => new XLooks() }
/** The shape itself, as people get at it behind Selection. */
const itself: Member<XShape> = { read: shape => shape }

const MEMBERS = members<XShape>({
  name: {
    read: ({ record }) => record.name ?? '',
    write(shape, v, rt) {
      shape.record.name = str(v, rt)
      shape.told()
    },
  },
  onaction: {
    read: ({ record }) => String(record.macro ?? ''),
    write(shape, v, rt) {
      // Without the name of the workbook: 'Budget.xlsm'!Print.
      shape.record.macro = str(v, rt).replace(/^'?[^!']+'?!/, '')
      shape.told()
    },
  },
  left: side('x'),
  top: side('y'),
  width: size('w'),
  height: size('h'),
  incrementleft: moveBy('x'),
  incrementtop: moveBy('y'),
  scalewidth: scale('w'),
  scaleheight: scale('h'),
  rotation: {
    read: ({ record }) => Number(record.rot ?? 0),
    write(shape, v, rt) {
      if (!isChart(shape.record)) shape.record.rot = ((num(v, rt) % 360) + 360) % 360
      shape.told()
    },
  },
  visible: {
    read: ({ record }) => (record.hidden ? 0 : -1),
    write(shape, v, rt) {
      if (bool(v, rt)) delete shape.record.hidden
      else shape.record.hidden = true
      shape.told()
    },
  },
  id: { read: ({ record }) => numberOf(record.id) },
  type: { read: ({ record }) => typeOf(record) },
  topleftcell: { read: ({ om, sheet, record }) => om.cellRange(sheet, record.anchor?.r ?? 0, record.anchor?.c ?? 0) },
  bottomrightcell: {
    read(shape) {
      const { x, y } = place(shape)
      const { w = 0, h = 0 } = shape.record
      const { r, c } = anchorAt(shape.sheet, Math.max(x, x + w - 1), Math.max(y, y + h - 1))
      return shape.om.cellRange(shape.sheet, r, c)
    },
  },
  textframe: frame('textframe'),
  textframe2: frame('textframe2'),
  hastextframe: { read: ({ record }) => (!isChart(record) && record.kind === 'shape' ? -1 : 0) },
  haschart: { read: ({ record }) => (isChart(record) ? -1 : 0) },
  characters: { call: shape => new XTextRange(shape.om, textOwner(shape, 'characters'), shape.told) },
  caption: ofText('text'),
  text: ofText('text'),
  font: ofText('font'),
  fill: paint('fill', false),
  line: paint('line', true),
  alternativetext: {
    read: ({ record }) => record.alt ?? '',
    write(shape, v, rt) {
      shape.record.alt = str(v, rt)
      shape.told()
    },
  },
  zorderposition: { read: ({ record }) => record.z ?? 0 },
  zorder: {
    call(shape, args, rt) {
      const step = STEPS[num(arg(args, 0, 'zordercmd') ?? 0, rt)]
      if (!step) throw fail.badCall()
      reorder(shape.sheet, new Set([shape.record.id]), step)
      shape.told()
    },
  },
  delete: {
    call(shape) {
      const { om, sheet, record } = shape
      sheet.objects = without(objectsOf(sheet), record)
      sheet.charts = sheet.charts.filter(chart => chart !== record)
      if (om.selectedShape?.same(shape)) om.selectedShape = null
      shape.told()
    },
  },
  select: {
    call(shape) {
      shape.om.selectedShape = shape
    },
  },
  shaperange: itself,
  item: itself,
  count: { read: () => 1 },
  parent: { read: ({ om, sheet }) => om.sheetObj(sheet) },
  controlformat: format('controlformat'),
  oleformat: format('oleformat'),
  formcontroltype: {
    read(shape) {
      const control = controlOf(shape)
      return control ? control.formType : 0
    },
  },
  shadow: looks,
  glow: looks,
  softedge: looks,
  reflection: looks,
  threed: looks,
  pictureformat: looks,
  adjustments: looks,
  shapestyle: fixed(0),
  placement: fixed(2),
  locked: fixed(true),
  lockaspectratio: fixed(0),
})

export class XShape extends SheetObject {
  readonly record: Drawn
  constructor(om: ExcelOM, sheet: Sheet, record: Drawn) {
    super(om, sheet)
    this.record = record
  }
  override get typeName(): string {
    return 'Shape'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  /** Behind Selection, ShapeRange(1) is the shape as well. */
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    if (args.length === 0) return this.record.name ?? ''
    if (num(args[0], rt) !== 1) throw fail.subscript()
    return this
  }
  override same(other: VObject): boolean {
    return other instanceof XShape && other.record === this.record
  }
  readonly told = (): void => this.om.changed(this.sheet, 'objects')
}
