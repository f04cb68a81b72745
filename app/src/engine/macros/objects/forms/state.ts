// What a user form holds while it is loaded: macros read and write it, and the form's window shows it. It is made from
// the form's design and lets that alone.
import { isSameName } from '../../../core/index.ts'
import { pictureIn } from '../../../drawing/controls.ts'
import { isRecord } from '../../../workbook/plain-data.ts'
import type { MacroValue } from '../../language/index.ts'
import type { FormFont } from '../../project/form-properties.ts'
import { XLooks } from '../records/looks.ts'

/** Sizes and places are pixels. */
export interface FormControlState {
  readonly type: string
  readonly name: string
  /** The frame or page around it; "" on the form itself. */
  readonly frame: string
  caption: string
  text: string
  value: boolean | number | string | null
  /** Entries of a list: each has a text for every column. */
  list: string[][]
  listIndex: number
  /** What is chosen in a list of several. */
  selected: Set<number>
  enabled: boolean
  visible: boolean
  locked: boolean
  multiLine: boolean
  left: number
  top: number
  width: number
  height: number
  passwordChar: string
  groupName: string
  tip: string
  rowSource: string
  multiSelect: number
  min: number
  max: number
  backColor: string | null
  foreColor: string | null
  font: FormFont
  align: 'left' | 'center' | 'right'
  /** The address of a picture, with its data; "" for none. */
  picture: string
  pictureMode: 'clip' | 'stretch' | 'zoom'
  tag: string
  tab: number
  tabStop: boolean
  maxLength: number
  /** Only entries of the list may be chosen. */
  listOnly: boolean
  columnCount: number
  /** The column that Value means, counted from 1. */
  boundColumn: number
  /** Widths of columns in points, as macros write them. */
  columnWidths: string
  selStart: number
  selLength: number
  /** Properties that can be set and read back. */
  readonly looks: Map<string, MacroValue>
}

/** Points as macros measure, in pixels. Small steps add up, so nothing is rounded. */
export const pixelsOf = (points: number): number => (points * 4) / 3

export interface FormState {
  caption: string
  width: number
  height: number
  backColor: string | null
  /** The buttons that Enter and Escape press; null where the design doesn't say. */
  defaultButton: string | null
  cancelButton: string | null
  modal: boolean
  tag: string
  /** Where its window opens: 0 at `left` and `top`, else in the middle. */
  startUpPosition: number
  left: number
  top: number
  /** By lower-case names, in the order of the design. */
  readonly controls: Map<string, FormControlState>
  readonly looks: Map<string, MacroValue>
}

const CAPTIONLESS: ReadonlySet<string> = new Set(['textbox', 'listbox', 'combobox', 'multipage'])
/** Controls that are on or off. */
export const SWITCHES: ReadonlySet<string> = new Set(['checkbox', 'optionbutton', 'togglebutton'])

type Saved = Readonly<Record<string, unknown>>

const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean' ? String(value) : ''
const numberIn = (value: unknown, usual: number): number => {
  const n = typeof value === 'number' || (typeof value === 'string' && value.trim()) ? Number(value) : Number.NaN
  return Number.isFinite(n) ? n : usual
}
const colorIn = (value: unknown): string | null =>
  typeof value === 'string' && /^#[\da-f]{6}$/i.test(value) ? value.toLowerCase() : null
function fontIn(saved: unknown): FormFont {
  if (!isRecord(saved)) return {}
  return {
    ...(typeof saved.name === 'string' && { name: saved.name }),
    ...(typeof saved.size === 'number' && { size: saved.size }),
    ...(saved.bold === true && { bold: true }),
    ...(saved.italic === true && { italic: true }),
    ...(saved.underline === true && { underline: true }),
  }
}
/** People type False and 0 into designs, too. */
const isTicked = (value: unknown): boolean =>
  value === true || value === 1 || (typeof value === 'string' && !/^\s*(?:false|0|no|off)?\s*$/i.test(value))

function valueIn(type: string, value: unknown): FormControlState['value'] {
  if (SWITCHES.has(type)) return isTicked(value)
  if (type === 'spinbutton' || type === 'multipage') return numberIn(value, 0)
  return typeof value === 'number' || typeof value === 'boolean' ? value : textOf(value)
}

const linesOf = (text: unknown): string[] =>
  textOf(text)
    .split(/\r\n?|\n/)
    .filter(line => line !== '')

/** The state of a control; `pages` are the lower-case names of all that have pages. */
export function controlState(saved: Saved, place: number, pages: ReadonlySet<string>): FormControlState {
  const type = textOf(saved['type']).toLowerCase()
  const name = textOf(saved['name'])
  const frame = textOf(saved['frame'])
  const { caption } = saved
  const isListed = type === 'listbox' || type === 'combobox'
  return {
    type,
    name,
    frame,
    caption: typeof caption === 'string' ? caption : CAPTIONLESS.has(type) ? '' : name,
    text: type === 'textbox' || type === 'combobox' ? textOf(saved['value']) : '',
    value: valueIn(type, saved['value']),
    list: isListed ? linesOf(saved['items']).map(line => [line]) : [],
    listIndex: -1,
    selected: new Set(),
    enabled: saved['enabled'] !== false,
    // Files hide the pages that don't show first.
    visible: saved['visible'] !== false || pages.has(frame.toLowerCase()),
    locked: saved['locked'] === true,
    multiLine: saved['multiLine'] === true,
    left: numberIn(saved['x'], 0),
    top: numberIn(saved['y'], 0),
    width: numberIn(saved['w'], 0) || 72,
    height: numberIn(saved['h'], 0) || 24,
    passwordChar: textOf(saved['passwordChar']),
    groupName: textOf(saved['groupName']),
    tip: textOf(saved['tip']),
    rowSource: textOf(saved['rowSource']),
    multiSelect: numberIn(saved['multiSelect'], 0),
    min: numberIn(saved['min'], 0),
    max: numberIn(saved['max'], 100),
    backColor: colorIn(saved['backColor']),
    foreColor: colorIn(saved['foreColor']),
    font: fontIn(saved['font']),
    align: saved['align'] === 'center' || saved['align'] === 'right' ? saved['align'] : 'left',
    picture: pictureIn(saved['picture']),
    pictureMode: saved['pictureMode'] === 'stretch' || saved['pictureMode'] === 'zoom' ? saved['pictureMode'] : 'clip',
    tag: textOf(saved['tag']),
    tab: numberIn(saved['tab'], place),
    tabStop: saved['tabStop'] !== false,
    maxLength: numberIn(saved['maxLength'], 0),
    listOnly: saved['listOnly'] === true,
    columnCount: numberIn(saved['columnCount'], 1),
    boundColumn: numberIn(saved['boundColumn'], 1),
    columnWidths: '',
    selStart: 0,
    selLength: 0,
    looks: new Map(),
  }
}

/** Gives the pages of a control the titles that stand above them. */
function entitle(controls: ReadonlyMap<string, FormControlState>, saved: readonly Saved[]): void {
  for (const { name, items, type } of saved) {
    if (type !== 'multipage') continue
    const titles = textOf(items).split('\n')
    for (const [i, page] of pagesOf(controls.values(), textOf(name)).entries()) page.caption = titles[i] || page.name
  }
}

/** The pages of a control, in their order. */
export const pagesOf = (controls: Iterable<FormControlState>, name: string): FormControlState[] =>
  [...controls].filter(({ frame }) => isSameName(frame, name))

/** The state of a form that is being loaded. */
export function newFormState(design: Saved | null | undefined): FormState {
  const { controls: list, caption, w, h, backColor, defaultButton, cancelButton, modal, tag } = design ?? {}
  const saved = Array.isArray(list) ? list.filter(isRecord) : []
  const pages = new Set(saved.filter(({ type }) => type === 'multipage').map(({ name }) => textOf(name).toLowerCase()))
  const controls = new Map(
    saved.map((own, i): [string, FormControlState] => [textOf(own.name).toLowerCase(), controlState(own, i, pages)]),
  )
  entitle(controls, saved)
  return {
    caption: textOf(caption) || 'UserForm1',
    width: numberIn(w, 0) || 320,
    height: numberIn(h, 0) || 220,
    backColor: colorIn(backColor),
    defaultButton: typeof defaultButton === 'string' ? defaultButton : null,
    cancelButton: typeof cancelButton === 'string' ? cancelButton : null,
    modal: modal !== false,
    tag: textOf(tag),
    startUpPosition: 1,
    left: 0,
    top: 0,
    controls,
    looks: new Map<string, MacroValue>([['font', new XLooks()]]),
  }
}

/** Whether a control is of a group of option buttons. */
const sameGroup = (a: FormControlState, b: FormControlState): boolean =>
  b.type === 'optionbutton' && isSameName(a.frame, b.frame) && isSameName(a.groupName, b.groupName)

/** Chooses an option button; the others of its group are off then. */
export function chooseOption({ controls }: FormState, chosen: FormControlState): void {
  for (const other of controls.values()) if (other !== chosen && sameGroup(chosen, other)) other.value = false
  chosen.value = true
}

/** The text of an entry that Value means. */
export const boundText = ({ list, boundColumn }: FormControlState, i: number): string =>
  list[i]?.[Math.max(0, boundColumn - 1)] ?? ''
/** The text of an entry that shows in the box: the first column that isn't hidden. */
export function shownText(control: FormControlState, i: number): string {
  const widths = widthsOf(control)
  const shown = Math.max(
    0,
    (control.list[i] ?? []).findIndex((_, k) => widths[k] !== 0),
  )
  return control.list[i]?.[shown] ?? ''
}
/** The place of the entry that a text stands for; -1 for none. */
export const entryOf = (control: FormControlState, text: string): number =>
  control.list.findIndex((_, i) => boundText(control, i) === text || shownText(control, i) === text)

/** Widths of columns in pixels; undefined where nothing is said. */
export const widthsOf = ({ columnWidths }: FormControlState): (number | undefined)[] =>
  columnWidths.split(/[;,]/).map(part => (part.trim() === '' ? undefined : (Number.parseFloat(part) * 4) / 3 || 0))
