// The drawing objects and charts of a sheet.
import { BUTTON_LOOK } from '../../../drawing/controls.ts'
import { anchorAt } from '../../../drawing/pixel-places.ts'
import type { DrawingObject, Drawn, ShapeObject } from '../../../drawing/records.ts'
import { nextZ, objectsOf } from '../../../drawing/shape/order.ts'
import { newId, shapeRecord } from '../../../edit/objects/adding.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import {
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  scalar,
  VArray,
  VbaError,
  VObject,
} from '../../language/index.ts'
import { ptPx } from '../measures.ts'
import { allUnsupported, arg, type Member, type Members, type ModelObject, members, num } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'
import { SheetObject } from '../sheet-object.ts'
import { XShape } from './shape.ts'

/** Shapes by the numbers that macros give them; all others are rectangles. */
const PRESETS: ReadonlyMap<number, string> = new Map([
  [2, 'parallelogram'],
  [3, 'trapezoid'],
  [4, 'diamond'],
  [5, 'roundRect'],
  [6, 'octagon'],
  [7, 'triangle'],
  [8, 'rtTriangle'],
  [9, 'ellipse'],
  [10, 'hexagon'],
  [11, 'plus'],
  [12, 'pentagon'],
  [13, 'can'],
  [14, 'cube'],
  [15, 'bevel'],
  [16, 'foldedCorner'],
  [17, 'smileyFace'],
  [18, 'donut'],
  [21, 'heart'],
  [22, 'lightningBolt'],
  [23, 'sun'],
  [24, 'moon'],
  [33, 'rightArrow'],
  [34, 'leftArrow'],
  [35, 'upArrow'],
  [36, 'downArrow'],
  [37, 'leftRightArrow'],
  [38, 'upDownArrow'],
  [51, 'homePlate'],
  [52, 'chevron'],
  [92, 'star5'],
  [105, 'wedgeRectCallout'],
  [106, 'wedgeRoundRectCallout'],
  [107, 'wedgeEllipseCallout'],
  [108, 'cloudCallout'],
])

// ---- adding ----

function place(sheet: Sheet, parts: Partial<ShapeObject>, x: number, y: number): ShapeObject {
  const record = shapeRecord({ lineW: 1, ...parts, id: newId(), z: nextZ(sheet), anchor: anchorAt(sheet, x, y) })
  objectsOf(sheet).push(record)
  return record
}

/** How the next button of a sheet looks, and what it is called. */
export function buttonLook(sheet: Sheet): Partial<ShapeObject> {
  const buttons = objectsOf(sheet).filter(record => record.kind === 'shape' && record.button)
  const name = `Button ${buttons.length + 1}`
  return {
    ...BUTTON_LOOK,
    text: name,
    name,
    font: { color: '#000000', size: 11 },
  }
}

/** Puts a button on a sheet; sizes are pixels. It starts a macro when it is pressed. */
function makeButton(sheet: Sheet, x: number, y: number, w: number, h: number, macro = ''): ShapeObject {
  const size = { w: Math.max(20, Math.round(w)), h: Math.max(14, Math.round(h)) }
  return place(sheet, { ...buttonLook(sheet), macro, ...size }, x, y)
}

/** Left, Top, Width and Height of an adding member in pixels. */
const boxOf = (args: MacroArgs, rt: Runtime, first = 1): [x: number, y: number, w: number, h: number] => {
  const pixels = (at: number, name: string): number => ptPx(num(arg(args, first + at, name), rt))
  return [pixels(0, 'left'), pixels(1, 'top'), pixels(2, 'width'), pixels(3, 'height')]
}

function add(shapes: XShapes, label: string, parts: Partial<ShapeObject>, args: MacroArgs, rt: Runtime): XShape {
  const { om, sheet, list } = shapes
  const [x, y, w, h] = boxOf(args, rt)
  const names = new Set(list.map(({ name }) => name))
  let n = list.length + 1
  while (names.has(`${label} ${n}`)) n++
  const shape = new XShape(om, sheet, place(sheet, { ...parts, w, h, name: `${label} ${n}` }, x, y))
  shape.told()
  return shape
}
const addTextBox: Member<XShapes> = {
  call: (shapes, args, rt) =>
    add(shapes, 'TextBox', { shape: 'rect', fill: null, line: null, textBox: true }, args, rt),
}

// ---- several at once ----

/** Shapes that a macro names together, or their fills, texts and the like: what it does to them, it does to each. */
class XShapeRange extends VObject {
  readonly om: ExcelOM
  readonly all: readonly VObject[]
  constructor(om: ExcelOM, all: readonly VObject[]) {
    super()
    this.om = om
    this.all = all
  }
  override get typeName(): string {
    return 'ShapeRange'
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    if (name === 'count') return this.all.length
    if (name === 'item') return this.defaultGet(args, rt)
    if (name === 'shaperange') return this
    if (name === 'select') {
      this.om.selectedShape = this
      return undefined
    }
    const results = this.all.map(object => object.get(name, args, rt))
    const objects = results.filter(result => result instanceof VObject)
    return objects.length === results.length ? new XShapeRange(this.om, objects) : results[0]
  }
  override set(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    for (const object of this.all) object.set(name, args, value, rt)
    return undefined
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const object = this.all[Math.round(num(arg(args, 0, 'index'), rt)) - 1]
    if (!object) throw notFound()
    return object
  }
  override items(): Iterable<MacroValue> {
    return this.all
  }
}

// ---- the collection ----

const notFound = (): VbaError => new VbaError(-2147024809, "The item with the specified name wasn't found.")

/** Objects with the members of groups behind them. */
const withMembers = (objects: readonly DrawingObject[]): DrawingObject[] =>
  objects.flatMap(record => (record.kind === 'group' ? [record, ...withMembers(record.children)] : [record]))

const MEMBERS = members<XShapes>({
  count: { read: ({ sheet }) => sheet.objects.length + sheet.charts.length },
  item: { call: (shapes, args, rt) => shapes.defaultGet(args, rt) },
  range: {
    call(shapes, args, rt) {
      const index = scalar(arg(args, 0, 'index'), rt)
      if (!(index instanceof VArray)) return shapes.find(index, rt)
      const [first, ...others] = index.data.map(entry => shapes.find(scalar(entry, rt), rt))
      if (!first) throw notFound()
      return others.length === 0 ? first : new XShapeRange(shapes.om, [first, ...others])
    },
  },
  addshape: {
    call(shapes, args, rt) {
      const shape = PRESETS.get(Math.round(num(arg(args, 0, 'type') ?? 1, rt))) ?? 'rect'
      return add(shapes, 'Rectangle', { shape, fill: '#4472c4', line: '#2f528f' }, args, rt)
    },
  },
  addtextbox: addTextBox,
  addlabel: addTextBox,
  addformcontrol: {
    call({ om, sheet }, args, rt) {
      const shape = new XShape(om, sheet, makeButton(sheet, ...boxOf(args, rt)))
      shape.told()
      return shape
    },
  },
  selectall: { call: () => undefined },
  ...allUnsupported(
    'Shapes',
    `AddChart AddChart2 AddPicture AddPicture2 AddLine AddConnector AddPolyline AddCurve AddTextEffect AddSmartArt
    AddOLEObject BuildFreeform`,
  ),
  parent: { read: ({ om, sheet }) => om.sheetObj(sheet) },
})

export class XShapes extends SheetObject {
  get list(): Drawn[] {
    return [...withMembers(objectsOf(this.sheet)), ...this.sheet.charts]
  }
  override get typeName(): string {
    return 'Shapes'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  /** A shape by its number or name. */
  find(index: MacroValue, rt: Runtime | null): XShape {
    const { om, sheet, list } = this
    const record =
      typeof index === 'string'
        ? list.find(({ name }) => name?.toLowerCase() === index.toLowerCase())
        : list[Math.round(num(index, rt)) - 1]
    if (!record) throw notFound()
    return new XShape(om, sheet, record)
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    return this.find(scalar(arg(args, 0, 'index'), rt), rt)
  }
  override items(): Iterable<MacroValue> {
    return this.list.map(record => new XShape(this.om, this.sheet, record))
  }
}

/** The collections that older macros use: Buttons, Pictures and DrawingObjects. */
export type OldKind = 'Buttons' | 'Pictures' | 'DrawingObjects'

const BELONGS: { readonly [kind in OldKind]: (record: Drawn) => boolean } = {
  Buttons: record => record.kind === 'shape' && record.button === true,
  Pictures: record => record.kind === 'pic',
  DrawingObjects: () => true,
}

export class XOldShapes extends XShapes {
  readonly kind: OldKind
  constructor(om: ExcelOM, sheet: Sheet, kind: OldKind) {
    super(om, sheet)
    this.kind = kind
  }
  override get typeName(): string {
    return this.kind
  }
  override get list(): Drawn[] {
    return super.list.filter(BELONGS[this.kind])
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    const { om, sheet, list } = this
    if (name === 'count') return list.length
    if (name === 'delete') {
      for (const record of list) new XShape(om, sheet, record).get(name, args, rt)
      return undefined
    }
    if (name !== 'add' || this.kind !== 'Buttons') return super.get(name, args, rt)
    const [x, y, w, h] = boxOf(args, rt, 0)
    const button = new XShape(om, sheet, makeButton(sheet, x, y, w, h))
    button.told()
    return button
  }
}
