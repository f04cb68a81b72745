// The saved properties of each kind of control. Controls of forms and of sheets save the same.
import type { ForeignRecord } from '../../workbook/records.ts'
import {
  colorText,
  type Field,
  type FormFont,
  groundText,
  Mask,
  type Pair,
  PropertyReader,
  readPicture,
  readText,
} from './form-properties.ts'

export type ControlType =
  | 'label'
  | 'commandbutton'
  | 'textbox'
  | 'listbox'
  | 'combobox'
  | 'checkbox'
  | 'optionbutton'
  | 'togglebutton'
  | 'spinbutton'
  | 'frame'
  | 'multipage'

/** What a control saved; properties that it left alone are absent. */
export interface ControlProperties {
  type: ControlType
  size?: Pair
  caption?: string
  value?: string | number
  groupName?: string
  passwordChar?: string
  multiSelect?: number
  enabled?: boolean
  locked?: boolean
  multiLine?: boolean
  min?: number
  max?: number
  maxLength?: number
  /** Only entries of the list may be chosen. */
  listOnly?: boolean
  columnCount?: number
  boundColumn?: number
  backColor?: string
  foreColor?: string
  font?: FormFont
  align?: 'right' | 'center'
  /** The address of a picture, with its data. */
  picture?: string
  /** A picture that isn't shown at its own size. */
  pictureMode?: 'stretch' | 'zoom'
}

/** Numbers of the classes that controls are saved under. */
export const CLASS = {
  frame: 7,
  image: 12,
  form: 14,
  morph: 15,
  spin: 16,
  button: 17,
  tabs: 18,
  label: 21,
  scroll: 47,
  pages: 57,
} as const

const MORPH_CLASSES: Readonly<Record<number, ControlType>> = {
  23: 'textbox',
  24: 'listbox',
  25: 'combobox',
  26: 'checkbox',
  27: 'optionbutton',
  28: 'togglebutton',
}
const MORPH_STYLES: Readonly<Record<number, ControlType>> = {
  1: 'textbox',
  2: 'listbox',
  3: 'combobox',
  4: 'checkbox',
  5: 'optionbutton',
  6: 'togglebutton',
  7: 'combobox',
}
const LIST_ONLY = 7

// The properties of each kind in the order in which they are saved.
export const MORPH: readonly Field[] = [
  [0, 4, 'bits'],
  [1, 4, 'back'],
  [2, 4, 'fore'],
  [3, 4, 'maxLength'],
  [4, 1],
  [5, 1],
  [6, 1, 'style'],
  [7, 1],
  [9, 2, 'password'],
  [10, 4],
  [11, 2, 'boundColumn'],
  [12, 2],
  [13, 2, 'columnCount'],
  [14, 2],
  [15, 2],
  [16, 1],
  [17, 1],
  [18, 1],
  [20, 1],
  [21, 1, 'multiSelect'],
  [22, 4, 'value'],
  [23, 4, 'caption'],
  [24, 4],
  [25, 4],
  [26, 4],
  [27, 2],
  [28, 2],
  [29, 2],
  [32, 4, 'group'],
]
const CAPTIONED: readonly Field[] = [
  [0, 4, 'fore'],
  [1, 4, 'back'],
  [2, 4, 'bits'],
  [3, 4, 'caption'],
  [4, 4],
  [6, 1],
]
const BUTTON: readonly Field[] = [...CAPTIONED, [7, 2], [8, 2], [10, 2]]
const LABEL: readonly Field[] = [...CAPTIONED, [7, 4], [8, 2], [9, 2], [10, 2], [11, 2], [12, 2]]
const LIMITS: readonly Field[] = [
  [5, 4, 'min'],
  [6, 4, 'max'],
  [7, 4, 'position'],
]
const COLORED: readonly Field[] = [
  [0, 4, 'fore'],
  [1, 4, 'back'],
  [2, 4, 'bits'],
]
export const SPIN: readonly Field[] = [
  ...COLORED,
  ...LIMITS,
  [8, 4],
  [9, 4],
  [10, 4],
  [11, 4],
  [12, 4],
  [13, 2],
  [14, 1],
]
export const SCROLL: readonly Field[] = [
  ...COLORED,
  [4, 1],
  ...LIMITS,
  [9, 4],
  [10, 4],
  [11, 4],
  [12, 4],
  [13, 4],
  [14, 2],
  [15, 4],
  [16, 2],
]
const IMAGE: readonly Field[] = [
  [3, 4],
  [4, 4, 'back'],
  [5, 1],
  [6, 1],
  [7, 1, 'mode'],
  [8, 1],
  [10, 2],
  [11, 1],
  [13, 4, 'bits'],
  [14, 2],
]

/** Bits that most controls share. */
const ENABLED = 1 << 1
const LOCKED = 1 << 2
const OPAQUE = 1 << 3
const MULTI_LINE = 0x80000000

/** Colours and whether it can be used. A control that one can see through has no colour of its own. */
function common({ bits, back, fore }: Readonly<Record<string, number>>): Partial<ControlProperties> {
  const isClear = bits !== undefined && (bits & OPAQUE) === 0
  const backColor = isClear ? undefined : groundText(back)
  const foreColor = colorText(fore)
  return {
    ...(bits !== undefined && { enabled: (bits & ENABLED) !== 0 }),
    ...(backColor && { backColor }),
    ...(foreColor && { foreColor }),
  }
}

/** How many of some properties are there. */
const count = (mask: Mask, bits: readonly number[]): number => bits.filter(bit => mask.has(bit)).length

function readMorph(bytes: Uint8Array, cls: number): ControlProperties {
  const masks = new PropertyReader(bytes, 4)
  const mask = new Mask(masks.take(4), masks.take(4))
  const reader = new PropertyReader(bytes, 12)
  const found = reader.fields(mask, MORPH)
  const { bits, style, password, multiSelect, maxLength, columnCount, boundColumn } = found
  const size = mask.has(8) ? reader.pair() : undefined
  const value = mask.has(22) ? reader.text(found['value']!) : undefined
  const caption = mask.has(23) ? reader.text(found['caption']!) : undefined
  const groupName = mask.has(32) ? reader.text(found['group']!) : undefined
  return {
    type: MORPH_CLASSES[cls] ?? MORPH_STYLES[style ?? 0] ?? 'textbox',
    ...common(found),
    ...(size && { size }),
    ...(value !== undefined && { value }),
    ...(caption !== undefined && { caption }),
    ...(groupName !== undefined && { groupName }),
    ...(bits !== undefined && { locked: (bits & LOCKED) !== 0, multiLine: bits >= MULTI_LINE }),
    ...(password && { passwordChar: String.fromCharCode(password) }),
    ...(multiSelect && { multiSelect: 1 }),
    ...(maxLength && { maxLength }),
    ...(style === LIST_ONLY && { listOnly: true }),
    ...(columnCount !== undefined && { columnCount: (columnCount << 16) >> 16 }),
    ...(boundColumn !== undefined && { boundColumn }),
    ...readText(bytes, count(mask, [27, 28])),
  }
}

/** Controls whose mask is one number; `extra` reads what stands behind the other properties. */
function readPlain(
  bytes: Uint8Array,
  type: ControlType,
  fields: readonly Field[],
  extra: (reader: PropertyReader, mask: Mask, found: Readonly<Record<string, number>>) => Partial<ControlProperties>,
): ControlProperties {
  const mask = new Mask(new PropertyReader(bytes, 4).take(4))
  const reader = new PropertyReader(bytes, 8)
  const found = reader.fields(mask, fields)
  return { type, ...common(found), ...extra(reader, mask, found) }
}

const readCaptioned = (bytes: Uint8Array, type: 'label' | 'commandbutton'): ControlProperties =>
  readPlain(bytes, type, type === 'label' ? LABEL : BUTTON, (reader, mask, { caption }) => ({
    ...(mask.has(3) && { caption: reader.text(caption!) }),
    ...(mask.has(5) && { size: reader.pair() }),
    ...readText(bytes, count(mask, type === 'label' ? [10, 12] : [7, 10])),
  }))

/** Without limits of its own, a scroll bar ends at this. */
const LAST_POSITION = 32_767

const readSpin = (bytes: Uint8Array, isScrollBar: boolean): ControlProperties =>
  readPlain(bytes, 'spinbutton', isScrollBar ? SCROLL : SPIN, (reader, mask, { min, max, position }) => ({
    ...(min !== undefined && { min: min | 0 }),
    ...(max !== undefined ? { max: max | 0 } : isScrollBar && { max: LAST_POSITION }),
    ...(position !== undefined && { value: position | 0 }),
    ...(mask.has(3) && { size: reader.pair() }),
  }))

/** The properties of a control by the number of its class; null for an unknown class. */
export function readControl(bytes: Uint8Array, cls: number): ControlProperties | null {
  if (cls === CLASS.morph || cls in MORPH_CLASSES) return readMorph(bytes, cls)
  if (cls === CLASS.button) return readCaptioned(bytes, 'commandbutton')
  if (cls === CLASS.label) return readCaptioned(bytes, 'label')
  if (cls === CLASS.spin || cls === CLASS.scroll) return readSpin(bytes, cls === CLASS.scroll)
  if (cls !== CLASS.image) return null
  return readPlain(bytes, 'label', IMAGE, (reader, mask, { mode }) => {
    const picture = mask.has(10) ? readPicture(bytes) : undefined
    return {
      caption: '',
      ...(mask.has(9) && { size: reader.pair() }),
      ...(picture && { picture }),
      ...(picture && mode && { pictureMode: mode === 1 ? 'stretch' : 'zoom' }),
    }
  })
}

const CLASS_OF_TYPE: Readonly<Record<string, number>> = {
  commandbutton: CLASS.button,
  label: CLASS.label,
  image: CLASS.image,
  spinbutton: CLASS.spin,
  scrollbar: CLASS.scroll,
  textbox: 23,
  listbox: 24,
  combobox: 25,
  checkbox: 26,
  optionbutton: 27,
  togglebutton: 28,
}

/** How many bytes stand before the properties of a control on a sheet: the number of its class, or nothing. */
export const classBytes = (bytes: Uint8Array): 0 | 16 =>
  bytes.length <= 20 || (bytes[0] === 0 && (bytes[1] === 2 || bytes[1] === 0)) ? 0 : 16

/** The properties of a control on a sheet, by its kind; empty for unknown kinds. */
export function readOcxData(type: string, bytes: Uint8Array): ForeignRecord {
  const cls = CLASS_OF_TYPE[type]
  return cls === undefined ? {} : { ...readControl(bytes.subarray(classBytes(bytes)), cls) }
}

/** The titles of a tab strip, which are those of the pages around it. */
export function tabTitles(bytes: Uint8Array): string[] {
  const mask = new Mask(new PropertyReader(bytes, 4).take(4))
  const reader = new PropertyReader(bytes, 8)
  const fields: readonly Field[] = [
    [0, 4],
    [1, 4],
    [2, 4],
    [5, 4, 'items'],
    [6, 1],
    ...[8, 9, 11, 12, 15, 17, 18, 20, 21, 22, 23].map((bit): Field => [bit, 4]),
    [24, 2],
  ]
  const { items = 0 } = reader.fields(mask, fields)
  reader.align(4)
  if (mask.has(4)) reader.pair()
  const titles: string[] = []
  for (const end = reader.at + items; reader.at + 4 <= end; ) titles.push(reader.text(reader.take(4)))
  return titles
}
