// A control on a sheet, as macros see it. It works on the record that the window shows; what a macro changes runs
// neither the control's macro nor its events.
import {
  allOf,
  behaves,
  type ControlObject,
  chosenAt,
  controlKind,
  ctlValue,
  entriesOf,
  isControlObject,
  linkOf,
  numberOf,
  optionGroup,
  optionOn,
  putValue,
} from '../../../drawing/controls.ts'
import { objectsOf } from '../../../drawing/shape/order.ts'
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
import { bgr, ownColor, systemColor } from '../colors.ts'
import {
  arg,
  bool,
  err1004,
  has,
  type Member,
  type Members,
  type ModelObject,
  members,
  nothing,
  num,
  str,
} from '../model-object.ts'
import type { ExcelOM } from '../root.ts'
import { SheetObject } from '../sheet-object.ts'
import { XShape } from './shape.ts'

const OFF = -4146
const MIXED = 2

/** The controls of a sheet, in the order in which they were made. */
const controlsOf = (sheet: Sheet): ControlObject[] => objectsOf(sheet).filter(isControlObject)

/** Members that controls share with all shapes. */
const OF_SHAPES: ReadonlySet<string> = new Set(
  `left top width height incrementleft incrementtop topleftcell bottomrightcell delete zorder placement locked select
  alternativetext printobject shaperange parent`.split(/\s+/),
)

// ---- values ----

const isForm = ({ record }: XSheetControl): boolean => !record.control.activeX
const isTicked = (value: unknown): boolean => value === true || value === 1

function readValue(control: XSheetControl): MacroValue {
  const { record, sheet } = control
  const behaviour = behaves(record)
  const value = ctlValue(record, sheet, 'cells')
  if (behaviour === 'option') {
    const isOn = optionOn(record, sheet)
    return isForm(control) ? (isOn ? 1 : OFF) : isOn
  }
  if (behaviour === 'checkbox' && isForm(control)) {
    return isTicked(value) ? 1 : value === false || value === 0 || value === null ? OFF : MIXED
  }
  if (behaviour === 'checkbox' || behaviour === 'toggle') return isTicked(value)
  if (behaviour === 'textbox' || (behaviour === 'combo' && !isForm(control))) return value ?? record.control.text ?? ''
  return value ?? (isForm(control) || !linkOf(record, sheet, 'cells') ? 0 : '')
}

/** Puts a value into the control and its cell; the sheet may have event procedures for that. */
function store({ om, record, sheet }: XSheetControl, value: boolean | number | string): MacroResult {
  const link = putValue(record, sheet, value, 'cells')
  if (!link) return undefined
  return om.wrote(link.sheet, { r1: link.r, c1: link.c, r2: link.r, c2: link.c })
}

function writeValue(control: XSheetControl, v: MacroValue, rt: Runtime): MacroResult {
  const { record, sheet } = control
  const plain = scalar(v, rt)
  const behaviour = behaves(record)
  const isLinked = linkOf(record, sheet, 'cells') !== null
  if (behaviour === 'option') {
    const isOn = typeof plain === 'boolean' ? plain : num(plain, rt) === 1
    if (!isForm(control)) return store(control, isOn)
    const group = optionGroup(record, sheet)
    if (isOn) for (const other of group) other.control.value = other === record ? 1 : 0
    if (!isLinked) record.control.value = isOn ? 1 : 0
    else if (isOn || optionOn(record, sheet)) return store(control, isOn ? group.indexOf(record) + 1 : 0)
    return undefined
  }
  if (behaviour === 'checkbox' && isForm(control)) {
    const state = typeof plain === 'boolean' ? Number(plain) : num(plain, rt)
    if (!isLinked) return store(control, state === 1 || state === MIXED ? state : 0)
    return store(control, state === MIXED ? '#N/A' : state === 1)
  }
  return store(control, typeof plain === 'boolean' || typeof plain === 'number' ? plain : str(plain, rt))
}

// ---- lists ----

const entries = ({ record, sheet }: XSheetControl) => entriesOf(record, sheet)

function setList({ record: { control } }: XSheetControl, list: string[]): void {
  control.list = list
  delete control.items
}

function readIndex(control: XSheetControl): number {
  const { record, sheet } = control
  return isForm(control) ? numberOf(ctlValue(record, sheet, 'cells')) : chosenAt(record, sheet)
}
function writeIndex(control: XSheetControl, v: MacroValue, rt: Runtime): MacroResult {
  const i = Math.trunc(num(v, rt))
  if (isForm(control)) return store(control, i)
  control.record.control.listIndex = i
  return store(control, entries(control).at(i))
}

const itself: Member<XSheetControl> = { call: control => control }
const empty: Member<XSheetControl> = { call: control => setList(control, []) }

const caption: Member<XSheetControl> = {
  read: ({ record }) => record.text ?? record.control.caption ?? '',
  write({ record }, v, rt) {
    record.text = str(v, rt)
    record.control.caption = record.text
  },
}
const reference = (key: 'linked' | 'items'): Member<XSheetControl> => ({
  read: ({ record }) => record.control[key] ?? '',
  write({ om, record: { control } }, v, rt) {
    const text = om.local(str(v, rt)).trim().replace(/^=/, '')
    if (text) control[key] = text
    else delete control[key]
  },
})
const number = (key: 'min' | 'max' | 'inc' | 'page' | 'dropLines', usual: number): Member<XSheetControl> => ({
  read: ({ record }) => record.control[key] ?? usual,
  write: ({ record }, v, rt) => void (record.control[key] = num(v, rt)),
})
const color = (key: 'backColor' | 'foreColor', usual: number): Member<XSheetControl> => ({
  read: ({ record: { control } }) => (control[key] ? bgr(control[key]) : usual),
  write({ record: { control } }, v, rt) {
    const own = ownColor(num(v, rt), usual)
    if (own) control[key] = own
    else delete control[key]
  },
})

const MEMBERS = members<XSheetControl>({
  name: { read: ({ record }) => record.name ?? '', write: ({ record }, v, rt) => void (record.name = str(v, rt)) },
  value: { read: readValue, write: writeValue },
  text: {
    read(control) {
      const { record, sheet } = control
      const isBox = behaves(record) === 'textbox' || behaves(record) === 'combo'
      if (isBox && !isForm(control)) return String(ctlValue(record, sheet, 'cells') ?? record.control.text ?? '')
      return record.text ?? record.control.caption ?? ''
    },
    write(control, v, rt) {
      const isBox = behaves(control.record) === 'textbox' || behaves(control.record) === 'combo'
      return isBox ? writeValue(control, str(v, rt), rt) : caption.write!(control, v, rt, [])
    },
  },
  caption,
  linkedcell: reference('linked'),
  listfillrange: reference('items'),
  min: number('min', 0),
  max: number('max', 100),
  smallchange: number('inc', 1),
  largechange: number('page', 10),
  dropdownlines: number('dropLines', 8),
  backcolor: color('backColor', systemColor(5)),
  forecolor: color('foreColor', systemColor(18)),
  enabled: {
    read: ({ record }) => record.control.enabled !== false,
    write({ record: { control } }, v, rt) {
      if (bool(v, rt)) delete control.enabled
      else control.enabled = false
    },
  },
  visible: {
    read: ({ record }) => !record.hidden,
    write({ record }, v, rt) {
      if (bool(v, rt)) delete record.hidden
      else record.hidden = true
    },
  },
  listcount: { read: control => entries(control).length },
  listindex: { read: readIndex, write: writeIndex },
  list: {
    call(control, args, rt) {
      const list = entries(control)
      // It counts from 0 for all controls, although the ListIndex of form controls counts from 1.
      if (has(args, 0)) return list.at(Math.trunc(num(args[0], rt)))
      const texts = allOf(list)
      return isForm(control)
        ? VArray.from1D(texts)
        : VArray.from2D(
            texts.map(text => [text]),
            0,
          )
    },
    write(control, v, rt) {
      const plain = scalar(v, rt)
      if (plain instanceof VArray) setList(control, [...plain.data.map(entry => str(entry, rt))])
    },
  },
  additem: {
    call(control, args, rt) {
      const own = control.record.control.items ? [] : (control.record.control.list ?? [])
      const first = isForm(control) ? 1 : 0
      const at = has(args, 1, 'index') ? Math.trunc(num(arg(args, 1, 'index'), rt)) - first : own.length
      setList(control, own.toSpliced(Math.max(0, at), 0, str(arg(args, 0, 'text'), rt)))
      control.told()
    },
  },
  removeallitems: empty,
  clear: empty,
  object: itself,
  controlformat: itself,
  oleformat: itself,
  characters: itself,
  onaction: {
    read: ({ record }) => record.macro ?? '',
    write({ record }, v, rt) {
      const name = str(v, rt).replace(/^'?[^!']+'?!/, '')
      if (name) record.macro = name
      else delete record.macro
    },
  },
  select: nothing,
  activate: nothing,
})

export class XSheetControl extends SheetObject {
  readonly record: ControlObject
  constructor(om: ExcelOM, sheet: Sheet, record: ControlObject) {
    super(om, sheet)
    this.record = record
  }
  override get typeName(): string {
    return controlKind(this.record)?.className ?? 'Control'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  /** The number of the kind, as xlCheckBox and the like have it. */
  get formType(): number {
    const types = ['button', 'checkbox', 'combo', 'textbox', 'group', 'label', 'list', 'option', 'scroll', 'spin']
    return Math.max(0, types.indexOf(behaves(this.record)))
  }
  told(): void {
    this.om.changed(this.sheet, 'objects')
  }
  private get shape(): XShape {
    return new XShape(this.om, this.sheet, this.record)
  }
  override set(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    const result = super.set(name, args, value, rt)
    this.told()
    return result
  }
  override unknown(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    return OF_SHAPES.has(name) ? this.shape.get(name, args, rt) : super.unknown(name, args, rt)
  }
  override unknownWrite(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    return OF_SHAPES.has(name) ? this.shape.set(name, args, value, rt) : super.unknownWrite(name, args, value, rt)
  }
  override defaultGet(): MacroValue {
    return readValue(this)
  }
  override defaultSet(_args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    return this.set('value', [], value, rt)
  }
  override same(other: VObject): boolean {
    return other instanceof XSheetControl && other.record === this.record
  }
}

/** A control of a sheet by its name; null when there is none. */
export function sheetControl(om: ExcelOM, sheet: Sheet, name: string): XSheetControl | null {
  const low = name.toLowerCase()
  const found = controlsOf(sheet).find(control => control.name?.toLowerCase() === low)
  return found ? new XSheetControl(om, sheet, found) : null
}

// ---- collections ----

/** All controls of a kind on a sheet. What a macro sets here, it sets in each. */
class XControlList extends VObject {
  readonly kind: string
  readonly list: readonly XSheetControl[]
  constructor(kind: string, list: readonly XSheetControl[]) {
    super()
    this.kind = kind
    this.list = list
  }
  override get typeName(): string {
    return this.kind
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    if (name === 'count') return this.list.length
    if (name === 'item') return this.defaultGet(args, rt)
    if (name === 'add') throw err1004(`${this.kind}.Add isn't supported in Quintabel macros yet.`)
    const results = this.list.map(control => control.get(name, args, rt))
    return results[0]
  }
  override set(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    for (const control of this.list) control.set(name, args, value, rt)
    return undefined
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const index = scalar(arg(args, 0, 'index'), rt)
    const found =
      typeof index === 'string'
        ? this.list.find(({ record }) => record.name?.toLowerCase() === index.toLowerCase())
        : this.list[Math.round(num(index, rt)) - 1]
    if (!found) throw new VbaError(1004, `Unable to get the ${this.kind} property of the Worksheet class`)
    return found
  }
  override items(): Iterable<MacroValue> {
    return this.list
  }
}

interface SheetHolder {
  readonly om: ExcelOM
  readonly sheet: Sheet
}
const collection = (kind: string, type: string | null): Member<SheetHolder> => ({
  call({ om, sheet }, args, rt) {
    const own = controlsOf(sheet).filter(({ control }) =>
      type === null ? control.activeX : !control.activeX && control.type === type,
    )
    const list = new XControlList(
      kind,
      own.map(record => new XSheetControl(om, sheet, record)),
    )
    return has(args, 0) ? list.defaultGet(args, rt) : list
  },
})

/** Members of Worksheet. */
export const controlCollections = {
  oleobjects: collection('OLEObjects', null),
  checkboxes: collection('CheckBoxes', 'checkbox'),
  optionbuttons: collection('OptionButtons', 'option'),
  dropdowns: collection('DropDowns', 'combo'),
  listboxes: collection('ListBoxes', 'list'),
  spinners: collection('Spinners', 'spin'),
  scrollbars: collection('ScrollBars', 'scroll'),
  groupboxes: collection('GroupBoxes', 'group'),
  labels: collection('Labels', 'label'),
} as const
