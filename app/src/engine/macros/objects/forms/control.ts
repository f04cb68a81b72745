// A control of a loaded user form, as macros see it. Macros measure in points, the form's state in pixels. What a macro
// changes shows at once. A new value or choice runs the control's events, on which forms count to fill other controls.
import { isSameName } from '../../../core/index.ts'
import { pictureIn } from '../../../drawing/controls.ts'
import {
  EMPTY,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  NULLV,
  type Runtime,
  scalar,
  VArray,
  VbaError,
  VObject,
} from '../../language/index.ts'
import { bgr, ownColor, systemColor } from '../colors.ts'
import { XListOf } from '../list.ts'
import { pxPt } from '../measures.ts'
import { arg, bool, has, type Members, ModelObject, members, noSuch, num, str } from '../model-object.ts'
import { SIZE_MODES, XFont, XPicture } from './control-looks.ts'
import {
  boundText,
  chooseOption,
  controlState,
  entryOf,
  type FormControlState,
  pagesOf,
  pixelsOf,
  SWITCHES,
  shownText,
} from './state.ts'
import type { XUserForm } from './user-form.ts'

const CLASS_NAMES: ReadonlyMap<string, string> = new Map(
  'Label TextBox CommandButton CheckBox OptionButton ComboBox ListBox Frame ToggleButton SpinButton MultiPage'
    .split(' ')
    .map(name => [name.toLowerCase(), name]),
)
/** System colours that controls have until they get one of their own. */
const WINDOW = systemColor(5)
const BUTTON_TEXT = systemColor(18)

/** Properties that change nothing visible: they can be set and read back. */
export const LOOKS: ReadonlySet<string> = new Set(
  `font backstyle borderstyle bordercolor specialeffect style autosize picturealignment pictureposition
  picturetiling wordwrap scrollbars scrollheight scrollwidth scrolltop scrollleft mousepointer mouseicon
  alignment showdropbuttonwhen matchentry matchrequired liststyle columnheads listwidth listrows textcolumn
  enterkeybehavior tabkeybehavior enterfieldbehavior hideselection autotab autowordselect dragbehavior integralheight
  selectionmargin imemode accelerator helpcontextid takefocusonclick tabstyle taborientation tabfixedwidth
  tabfixedheight zoom cycle keepscrollbarsvisible orientation proportionalthumb delay smallchange largechange
  triplestate drawbuffer righttoleft whatsthisbutton whatsthishelp layouteffect multirow topindex curline`.split(/\s+/),
)

const fail380 = (name: string): VbaError =>
  new VbaError(380, `Could not set the ${name} property. Invalid property value.`)
const fail381 = (): VbaError => new VbaError(381, 'Could not get the List property. Invalid property array index.')

type Key<T> = { [K in keyof FormControlState]: FormControlState[K] extends T ? K : never }[keyof FormControlState]

const texts = (key: 'caption' | 'passwordChar' | 'groupName' | 'tip' | 'tag' | 'columnWidths') =>
  ({
    read: (c: XFormControl) => c.state[key],
    write: (c: XFormControl, v: MacroValue, rt: Runtime) => void (c.state[key] = str(v, rt)),
  }) as const
const flags = (key: 'enabled' | 'visible' | 'locked' | 'multiLine' | 'tabStop') =>
  ({
    read: (c: XFormControl) => c.state[key],
    write: (c: XFormControl, v: MacroValue, rt: Runtime) => void (c.state[key] = bool(v, rt)),
  }) as const
const numbers = (key: Key<number> & ('min' | 'max' | 'maxLength' | 'columnCount' | 'boundColumn' | 'multiSelect')) =>
  ({
    read: (c: XFormControl) => c.state[key],
    write: (c: XFormControl, v: MacroValue, rt: Runtime) => void (c.state[key] = num(v, rt)),
  }) as const
const points = (key: 'left' | 'top' | 'width' | 'height') =>
  ({
    read: (c: XFormControl) => pxPt(c.state[key]),
    write: (c: XFormControl, v: MacroValue, rt: Runtime) => c.resize(key, pixelsOf(num(v, rt))),
  }) as const
const color = (key: 'backColor' | 'foreColor', usual: number) =>
  ({
    read: ({ state }: XFormControl) => (state[key] === null ? usual : bgr(state[key])),
    write: ({ state }: XFormControl, v: MacroValue, rt: Runtime) => void (state[key] = ownColor(num(v, rt), usual)),
  }) as const
const role = (key: 'defaultButton' | 'cancelButton') =>
  ({
    read: ({ form, state }: XFormControl) => form.loaded[key]?.toLowerCase() === state.name.toLowerCase(),
    write({ form, state }: XFormControl, v: MacroValue, rt: Runtime) {
      if (bool(v, rt)) form.loaded[key] = state.name
      else if (form.loaded[key] === state.name) form.loaded[key] = ''
    },
  }) as const

// ---- values ----

function readValue({ state }: XFormControl): MacroValue {
  const { type, text, listIndex, caption, value } = state
  if (type === 'combobox') return listIndex >= 0 && shownText(state, listIndex) === text ? boundValue(state) : text
  if (type === 'textbox') return text
  if (type === 'listbox') return listIndex < 0 ? NULLV : boundValue(state)
  if (type === 'label' || type === 'frame') return caption
  return value ?? NULLV
}
/** With the bound column 0, the place of the entry is the value. */
const boundValue = (state: FormControlState): MacroValue =>
  state.boundColumn === 0 ? state.listIndex : boundText(state, state.listIndex)

/** Puts a text into a box; a combo box then stands on the entry that it names. */
function writeText({ state }: XFormControl, text: string): void {
  if (state.type !== 'combobox') {
    state.text = text
    return
  }
  state.listIndex = entryOf(state, text)
  state.text = state.listIndex < 0 ? text : shownText(state, state.listIndex)
}

function writeValue(control: XFormControl, v: MacroValue, rt: Runtime): void {
  const { state, form } = control
  const { type } = state
  const plain = scalar(v, rt)
  const text = plain === NULLV ? '' : str(plain, rt)
  if (type === 'textbox' || type === 'combobox') writeText(control, text)
  else if (type === 'listbox') {
    state.listIndex = plain === NULLV ? -1 : entryOf(state, text)
    if (state.multiSelect === 0) state.selected.clear()
  } else if (type === 'label' || type === 'frame') state.caption = text
  else if (SWITCHES.has(type)) {
    state.value = plain === NULLV ? null : bool(plain, rt)
    if (type === 'optionbutton' && state.value) chooseOption(form.loaded, state)
  } else if (type === 'multipage') state.value = Math.trunc(num(plain, rt))
  else state.value = typeof plain === 'number' || typeof plain === 'boolean' ? plain : text
}

function setListIndex({ state }: XFormControl, v: MacroValue, rt: Runtime): void {
  const i = Math.trunc(num(v, rt))
  if (i < -1 || i >= state.list.length) throw fail380('ListIndex')
  state.listIndex = i
  if (state.type === 'combobox') state.text = i < 0 ? '' : shownText(state, i)
}

// ---- lists ----

const textOf = (v: MacroValue | undefined, rt: Runtime | null): string =>
  v === undefined || v === NULLV || v === null ? '' : str(scalar(v, rt), rt)

/** The rows that an array holds: one entry for each element, or a row of columns. */
function rowsIn(array: VArray, rt: Runtime | null): string[][] {
  const [rows, columns] = array.bounds.map(([lo, hi]) => ({ lo, n: hi - lo + 1 }))
  if (!rows) return []
  if (!columns) return array.data.map(v => [textOf(v, rt)])
  return Array.from({ length: rows.n }, (_, i) =>
    Array.from({ length: columns.n }, (_, k) => textOf(array.get([rows.lo + i, columns.lo + k]), rt)),
  )
}

/** All entries as the columns of a list: each has a text for every entry. */
function columnsIn({ list, columnCount }: FormControlState): string[][] {
  const wide = list.reduce((most, row) => Math.max(most, row.length), Math.max(1, columnCount))
  return Array.from({ length: wide }, (_, k) => list.map(row => row[k] ?? ''))
}
/** A row for each entry, also in a list with one column: cells take it as it stands. */
function listArray(state: FormControlState): VArray {
  const columns = columnsIn(state)
  return VArray.from2D(
    state.list.map((_, i) => columns.map(column => column[i]!)),
    0,
  )
}

/** The entry that arguments name, and the column in it. */
function cellOf(
  state: FormControlState,
  row: MacroValue,
  column: MacroValue | undefined,
  rt: Runtime,
): [number, number] {
  const i = Math.trunc(num(row, rt))
  const k = column === undefined ? 0 : Math.trunc(num(column, rt))
  if (i < 0 || i >= state.list.length || k < 0 || k > 255) throw fail381()
  return [i, k]
}

function readCell(state: FormControlState, row: MacroValue, column: MacroValue | undefined, rt: Runtime): string {
  const [i, k] = cellOf(state, row, column, rt)
  return state.list[i]![k] ?? ''
}
function writeCell(
  state: FormControlState,
  row: MacroValue,
  column: MacroValue | undefined,
  v: MacroValue,
  rt: Runtime,
): void {
  const [i, k] = cellOf(state, row, column, rt)
  const entry = state.list[i]!
  while (entry.length < k) entry.push('')
  entry[k] = textOf(v, rt)
}

function replaceList(state: FormControlState, rows: string[][]): void {
  state.list = rows
  state.listIndex = -1
  state.selected.clear()
}

/** Has the places of chosen entries follow an entry that comes or goes. */
function moveSelected(state: FormControlState, at: number, by: 1 | -1): void {
  const kept = [...state.selected].filter(i => by > 0 || i !== at)
  state.selected = new Set(kept.map(i => (i > at || (by > 0 && i === at) ? i + by : i)))
}

function addItem(control: XFormControl, args: MacroArgs, rt: Runtime): void {
  const { state } = control
  const entry = [textOf(arg(args, 0, 'pvargitem'), rt)]
  if (!has(args, 1, 'pvargindex')) state.list.push(entry)
  else {
    const at = Math.trunc(num(arg(args, 1, 'pvargindex'), rt))
    if (at < 0 || at > state.list.length) throw new VbaError(381, 'Invalid argument.')
    state.list.splice(at, 0, entry)
    moveSelected(state, at, 1)
  }
  control.changed()
}

function removeItem(control: XFormControl, args: MacroArgs, rt: Runtime): void {
  const { state } = control
  const at = Math.trunc(num(arg(args, 0), rt))
  if (at < 0 || at >= state.list.length) throw new VbaError(381, 'Invalid argument.')
  state.list.splice(at, 1)
  moveSelected(state, at, -1)
  state.listIndex = Math.min(state.listIndex, state.list.length - 1)
  control.changed()
}

function clear(control: XFormControl): void {
  replaceList(control.state, [])
  if (control.state.type === 'combobox') control.state.text = ''
  control.changed()
}

const isSelected = ({ multiSelect, listIndex, selected }: FormControlState, i: number): boolean =>
  multiSelect === 0 ? i === listIndex : selected.has(i)

function select(state: FormControlState, i: number, isOn: boolean): void {
  if (i < 0 || i >= state.list.length) throw fail380('Selected')
  if (!isOn) {
    state.selected.delete(i)
    if (state.multiSelect === 0 && state.listIndex === i) state.listIndex = -1
    return
  }
  if (state.multiSelect === 0) {
    state.selected.clear()
    state.listIndex = i
  }
  state.selected.add(i)
}

/** Whether a control with a state of its own is clicked when that state changes: option buttons only when chosen. */
const isPressed = ({ type, value }: FormControlState): boolean =>
  SWITCHES.has(type) && (type !== 'optionbutton' || value === true)

// ---- members ----

const ALIGNMENTS = ['left', 'center', 'right'] as const

const MEMBERS = members<XFormControl>({
  font: { read: control => new XFont(control) },
  textalign: {
    read: ({ state }) => ALIGNMENTS.indexOf(state.align) + 1,
    write: ({ state }, v, rt) => void (state.align = ALIGNMENTS[num(v, rt) - 1] ?? 'left'),
  },
  value: { read: readValue, write: writeValue },
  text: {
    read: ({ state }) => (state.type === 'listbox' ? shownText(state, state.listIndex) : state.text),
    write: (control, v, rt) => writeText(control, textOf(v, rt)),
  },
  caption: texts('caption'),
  name: { read: ({ state }) => state.name },
  enabled: flags('enabled'),
  visible: flags('visible'),
  locked: flags('locked'),
  multiline: flags('multiLine'),
  tabstop: flags('tabStop'),
  left: points('left'),
  top: points('top'),
  width: points('width'),
  height: points('height'),
  insidewidth: { read: ({ state }) => pxPt(state.width) },
  insideheight: { read: ({ state }) => pxPt(state.height) },
  move: {
    call(control, args, rt) {
      for (const [i, key] of (['left', 'top', 'width', 'height'] as const).entries()) {
        if (has(args, i, key)) control.resize(key, pixelsOf(num(arg(args, i, key), rt)))
      }
      control.changed()
    },
  },
  listcount: { read: ({ state }) => state.list.length },
  listindex: { read: ({ state }) => state.listIndex, write: setListIndex },
  list: {
    call({ state }, args, rt) {
      return has(args, 0) ? readCell(state, args[0]!, arg(args, 1), rt) : listArray(state)
    },
    write({ state }, v, rt, args) {
      const plain = scalar(v, rt)
      if (has(args, 0)) writeCell(state, args[0]!, arg(args, 1), plain, rt)
      else if (plain instanceof VArray) replaceList(state, rowsIn(plain, rt))
    },
  },
  column: {
    call({ state }, args, rt) {
      const row = arg(args, 1) ?? state.listIndex
      if (!has(args, 0)) return VArray.from2D(columnsIn(state), 0)
      return num(row, rt) < 0 ? NULLV : readCell(state, row, args[0], rt)
    },
    write({ state }, v, rt, args) {
      const plain = scalar(v, rt)
      if (has(args, 0)) writeCell(state, arg(args, 1) ?? state.listIndex, args[0], plain, rt)
      else if (plain instanceof VArray) {
        const columns = rowsIn(plain, rt)
        replaceList(
          state,
          (columns[0] ?? []).map((_, i) => columns.map(column => column[i] ?? '')),
        )
      }
    },
  },
  selected: {
    call: ({ state }, args, rt) => isSelected(state, Math.trunc(num(arg(args, 0), rt))),
    write: ({ state }, v, rt, args) => select(state, Math.trunc(num(arg(args, 0), rt)), bool(v, rt)),
  },
  additem: { call: addItem },
  removeitem: { call: removeItem },
  clear: { call: clear },
  setfocus: { call: ({ form, state }) => form.focus(state.name) },
  dropdown: { call: ({ form, state }) => form.focus(state.name) },
  zorder: { call: () => undefined },
  passwordchar: texts('passwordChar'),
  groupname: texts('groupName'),
  controltiptext: texts('tip'),
  tag: texts('tag'),
  columnwidths: texts('columnWidths'),
  rowsource: {
    read: ({ state }) => state.rowSource,
    write({ form, state }, v, rt) {
      state.rowSource = str(v, rt)
      replaceList(state, form.rowsFrom(state.rowSource))
    },
  },
  min: numbers('min'),
  max: numbers('max'),
  maxlength: numbers('maxLength'),
  columncount: numbers('columnCount'),
  boundcolumn: numbers('boundColumn'),
  multiselect: numbers('multiSelect'),
  tabindex: {
    read: ({ state }) => state.tab,
    write: ({ state }, v, rt) => void (state.tab = num(v, rt)),
  },
  style: {
    read: ({ state }) => (state.listOnly ? 2 : 0),
    write: ({ state }, v, rt) => void (state.listOnly = num(v, rt) === 2),
  },
  default: role('defaultButton'),
  cancel: role('cancelButton'),
  picture: {
    read: ({ state }) => new XPicture(state.picture),
    // What came from a file isn't there: the picture before stays.
    write({ state }, v) {
      const address = v instanceof XPicture ? v.address : v
      if (typeof address === 'string') state.picture = pictureIn(address)
    },
  },
  picturesizemode: {
    read: ({ state }) => SIZE_MODES[state.pictureMode],
    write({ state }, v, rt) {
      const mode = num(v, rt)
      state.pictureMode = mode === SIZE_MODES.stretch ? 'stretch' : mode === SIZE_MODES.zoom ? 'zoom' : 'clip'
    },
  },
  object: { read: control => control },
  matchfound: { read: ({ state }) => state.listIndex >= 0 },
  textlength: { read: ({ state }) => state.text.length },
  linecount: { read: ({ state }) => state.text.split('\n').length },
  selstart: {
    read: ({ state }) => state.selStart,
    write({ form, state }, v, rt) {
      state.selStart = Math.max(0, num(v, rt))
      form.markText(state.name)
    },
  },
  sellength: {
    read: ({ state }) => state.selLength,
    write({ form, state }, v, rt) {
      state.selLength = Math.max(0, num(v, rt))
      form.markText(state.name)
    },
  },
  seltext: {
    read: ({ state }) => state.text.slice(state.selStart, state.selStart + state.selLength),
    write({ state }, v, rt) {
      const { text, selStart, selLength } = state
      state.text = text.slice(0, selStart) + textOf(v, rt) + text.slice(selStart + selLength)
    },
  },
  backcolor: color('backColor', WINDOW),
  forecolor: color('foreColor', BUTTON_TEXT),
  controls: {
    call(control, args, rt) {
      const { form, state } = control
      if (state.type !== 'frame' && state.type !== 'multipage') throw noSuch(control.typeName, 'controls')
      const inside = new XControls(form, pagesOf(form.loaded.controls.values(), state.name), state.name)
      return has(args, 0) ? inside.defaultGet(args, rt) : inside
    },
  },
  activecontrol: { read: ({ form }) => form.activeControl },
  pages: {
    call({ form, state }, args, rt) {
      const pages = new XPages(
        'Pages',
        pagesOf(form.loaded.controls.values(), state.name).map(page => form.controlOf(page)),
        0,
      )
      return has(args, 0) ? pages.defaultGet(args, rt) : pages
    },
  },
  selecteditem: {
    read({ form, state }) {
      const page = pagesOf(form.loaded.controls.values(), state.name)[Number(state.value)]
      return page ? form.controlOf(page) : null
    },
  },
  index: {
    read({ form, state }) {
      return pagesOf(form.loaded.controls.values(), state.frame).indexOf(state)
    },
  },
  parent: {
    read({ form, state }) {
      const around = state.frame ? form.loaded.controls.get(state.frame.toLowerCase()) : undefined
      return around ? form.controlOf(around) : form
    },
  },
})

export class XFormControl extends ModelObject {
  readonly form: XUserForm
  readonly state: FormControlState
  constructor(form: XUserForm, state: FormControlState) {
    super(form.om)
    this.form = form
    this.state = state
  }
  override get typeName(): string {
    return CLASS_NAMES.get(this.state.type) ?? 'Control'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  changed(): void {
    this.form.changed()
  }
  /** What lies in a frame moves with it. */
  resize(key: 'left' | 'top' | 'width' | 'height', pixels: number): void {
    const { state, form } = this
    const by = pixels - state[key]
    state[key] = pixels
    if (key === 'left' || key === 'top') for (const inner of form.inside(state.name)) inner[key] += by
  }
  override set(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    const { form, state } = this
    const { text, listIndex, value: before } = state
    const result = super.set(name, args, value, rt)
    this.changed()
    if (state.text === text && state.listIndex === listIndex && state.value === before) return result
    const isChoice = state.type === 'listbox' || state.type === 'combobox' ? state.listIndex >= 0 : isPressed(state)
    return form.fireFor(state, isChoice ? ['Change', 'Click'] : ['Change']) ?? result
  }
  /** List(1, 2) = "x", Selected(3) = True. */
  override setIndexed(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): boolean {
    if (name !== 'list' && name !== 'column' && name !== 'selected') return false
    this.set(name, args, value, rt)
    return true
  }
  override unknown(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    const { looks } = this.state
    return LOOKS.has(name) ? (looks.get(name) ?? EMPTY) : super.unknown(name, args, rt)
  }
  override unknownWrite(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    if (!LOOKS.has(name)) return super.unknownWrite(name, args, value, rt)
    this.state.looks.set(name, value)
    return undefined
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const { type } = this.state
    if (args.length > 0 && (type === 'listbox' || type === 'combobox') && rt) {
      return readCell(this.state, args[0]!, args[1], rt)
    }
    return readValue(this)
  }
  override defaultSet(_args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    return this.set('value', [], value, rt)
  }
  override same(other: VObject): boolean {
    return other instanceof XFormControl && other.state === this.state
  }
}

class XPages extends XListOf {
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const index = scalar(arg(args, 0, 'index'), rt)
    if (typeof index !== 'string') return super.defaultGet(args, rt)
    const low = index.toLowerCase()
    const page = this.list.find(p => p instanceof XFormControl && p.state.name.toLowerCase() === low)
    if (!page) throw new VbaError(-2147024809, 'Could not find the specified object.')
    return page
  }
}

/** The controls of a form or frame. */
export class XControls extends VObject {
  readonly form: XUserForm
  readonly list: readonly FormControlState[]
  /** The frame that holds them; "" for the form itself. */
  readonly frame: string
  constructor(form: XUserForm, list: readonly FormControlState[], frame = '') {
    super()
    this.form = form
    this.list = list
    this.frame = frame
  }
  override get typeName(): string {
    return 'Controls'
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    if (name === 'count') return this.list.length
    if (name === 'item') return this.defaultGet(args, rt)
    if (name === 'add') return this.add(args, rt)
    if (name !== 'remove') throw noSuch('Controls', name)
    this.form.loaded.controls.delete(this.named(args, rt).state.name.toLowerCase())
    this.form.changed()
    return undefined
  }
  /** Adds a control of a class such as "Forms.TextBox.1". */
  private add(args: MacroArgs, rt: Runtime): XFormControl {
    const { controls } = this.form.loaded
    const cls = str(arg(args, 0, 'bstrprogid'), rt)
    const type = /^Forms\.(\w+)\.1$/i.exec(cls)?.[1]?.toLowerCase() ?? ''
    const label = CLASS_NAMES.get(type)
    if (!label) throw new VbaError(-2147221005, 'Invalid class string')
    let n = 1
    while (controls.has(`${label}${n}`.toLowerCase())) n++
    const name = has(args, 1, 'name') ? str(arg(args, 1, 'name'), rt) : `${label}${n}`
    const visible = !has(args, 2, 'visible') || bool(arg(args, 2, 'visible'), rt)
    const state = controlState({ type, name, visible, frame: this.frame }, controls.size, new Set())
    controls.set(name.toLowerCase(), state)
    this.form.changed()
    return this.form.controlOf(state)
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    return this.named(args, rt)
  }
  /** A control by its name or number, which counts from 0. */
  named(args: MacroArgs, rt: Runtime | null): XFormControl {
    const index = scalar(arg(args, 0, 'index'), rt)
    const found =
      typeof index === 'string'
        ? this.list.find(({ name }) => isSameName(name, index))
        : this.list[Math.round(num(index, rt))]
    if (!found) throw new VbaError(-2147024809, 'Could not find the specified object.')
    return this.form.controlOf(found)
  }
  override items(): Iterable<MacroValue> {
    return this.list.map(state => this.form.controlOf(state))
  }
}
