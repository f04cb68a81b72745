// The design of a user form: its size and title, and its controls in one list. Controls in a frame or on a page name it
// and are placed on the form itself.
import { type CfbNode, cfbFind } from '../../core/compound-file.ts'
import { decodeText } from './code-pages.ts'
import { CLASS, type ControlProperties, type ControlType, readControl, tabTitles } from './form-controls.ts'
import { type Field, groundText, Mask, type Pair, PropertyReader, px, skipObject } from './form-properties.ts'

export interface FormControlDesign {
  [field: string]: unknown
  type: ControlType
  name: string
  x: number
  y: number
  w: number
  h: number
  caption?: string
  value?: string | number | boolean
  /** The frame or page around it. */
  frame?: string
  /** Its place in the order of the Tab key. */
  tab?: number
  /** False when the Tab key passes it by. */
  tabStop?: boolean
  /** Titles of pages, one a line. */
  items?: string
}

export interface FormDesign {
  [field: string]: unknown
  caption: string
  w: number
  h: number
  backColor?: string
  /** The buttons that Enter and Escape press; empty when there is none. */
  defaultButton: string
  cancelButton: string
  /** False when the form leaves the window free. */
  modal?: boolean
  controls: FormControlDesign[]
}

type Warn = (sentence: string) => void

const AS_LABELS = 'Some controls on a UserForm (like tab strips, multipages or ActiveX controls) are shown as labels.'
const LOST_CONTROL = "A control on a UserForm couldn't be read and is shown as a label."
const LOST_FRAME = "A frame on a UserForm couldn't be read completely."

const DEFAULT_SIZE: Pair = { x: 2540, y: 600 }
const SMALLEST = 6
/** Height of the band that the title of a frame takes. */
const BAND = 14
const MAX_DEPTH = 30

// ---- the stream with the form and the places of its controls ----

interface Site {
  readonly id: number
  readonly cls: number
  readonly name: string
  readonly tag: string
  readonly tip: string
  readonly rowSource: string
  /** Bytes of its properties in the other stream. */
  readonly length: number
  readonly tab: number
  readonly flags: number
  readonly place: Pair
}

interface FormStream {
  readonly caption: string
  readonly size: Pair | null
  readonly back: string | undefined
  readonly sites: readonly Site[]
}

const FORM: readonly Field[] = [
  [1, 4, 'back'],
  [2, 4],
  [3, 4],
  [6, 4, 'bits'],
  [7, 1],
  [8, 1],
  [9, 1],
  [13, 4],
  [15, 2],
  [16, 1],
  [17, 1],
  [18, 4],
  [19, 4, 'caption'],
  [20, 2],
  [21, 2],
  [22, 4],
  [23, 1],
  [25, 1],
  [26, 4],
  [27, 4],
]
/** Objects behind the properties: icon, font and picture. */
const OBJECTS = [15, 20, 21]
const NO_CLASS_TABLE = 1 << 15

const SITE: readonly Field[] = [
  [0, 4, 'name'],
  [1, 4, 'tag'],
  [2, 4, 'id'],
  [3, 4],
  [4, 4, 'flags'],
  [5, 4, 'length'],
  [6, 2, 'tab'],
  [7, 2, 'cls'],
  [9, 2],
  [11, 4, 'tip'],
  [12, 4, 'licence'],
  [13, 4, 'source'],
  [14, 4, 'rowSource'],
]
const FLAG = { tabStop: 1, visible: 2, isDefault: 4, isCancel: 8 } as const
const USUAL_FLAGS = FLAG.tabStop | FLAG.visible
const NO_CLASS = 0x7fff

function readForm(bytes: Uint8Array): FormStream {
  if (bytes[1] !== 4) throw new Error('This is no form.')
  const size = new PropertyReader(bytes, 2).take(2)
  const mask = new Mask(new PropertyReader(bytes, 4).take(4))
  const reader = new PropertyReader(bytes, 8)
  const { back, bits = 0, caption: length = 0 } = reader.fields(mask, FORM)
  reader.align(4)
  const displayed = mask.has(10) ? reader.pair() : null
  if (mask.has(11)) reader.pair()
  if (mask.has(12)) reader.pair()
  const caption = mask.has(19) ? reader.text(length) : ''

  let at = 4 + size
  for (const bit of OBJECTS) if (mask.has(bit)) at = skipObject(bytes, at)
  if ((bits & NO_CLASS_TABLE) === 0) {
    let left = new PropertyReader(bytes, at).take(2)
    for (at += 2; left > 0 && at < bytes.length; left--) at += 4 + new PropertyReader(bytes, at + 2).take(2)
  }
  return { caption, size: displayed, back: groundText(back), sites: readSites(bytes, at) }
}

function readSites(bytes: Uint8Array, start: number): Site[] {
  const count = new PropertyReader(bytes, start).take(4)
  const area = start + 8
  const end = Math.min(area + new PropertyReader(bytes, start + 4).take(4), bytes.length)
  // How deep each control lies, which frames tell as well.
  let at = area
  for (let told = 0; told < count && at < end; ) {
    const type = bytes[at + 1] ?? 0
    told += type & 0x80 ? type & 0x7f : 1
    at += type & 0x80 ? 3 : 2
  }
  at = area + Math.ceil((at - area) / 4) * 4
  const sites: Site[] = []
  while (sites.length < count && at + 4 <= end) {
    const size = new PropertyReader(bytes, at + 2).take(2)
    sites.push(readSite(bytes, at))
    at += 4 + size
  }
  return sites
}

function readSite(bytes: Uint8Array, at: number): Site {
  const mask = new Mask(new PropertyReader(bytes, at + 4).take(4))
  const reader = new PropertyReader(bytes, at + 8)
  const found = reader.fields(mask, SITE)
  const text = (bit: number, name: string): string => (mask.has(bit) ? reader.text(found[name]!) : '')
  const name = text(0, 'name')
  const tag = text(1, 'tag')
  reader.align(4)
  const place = mask.has(8) ? reader.pair() : { x: 0, y: 0 }
  const tip = text(11, 'tip')
  text(12, 'licence')
  text(13, 'source')
  const rowSource = text(14, 'rowSource')
  const { id = 0, cls = NO_CLASS, length = 0, tab = 0, flags = USUAL_FLAGS } = found
  return { id, cls, name, tag, tip, rowSource, length, tab, flags, place }
}

// ---- controls ----

/** What is the same for all controls of a form while it is read. */
interface Reading {
  readonly warn: Warn
  readonly controls: FormControlDesign[]
  defaultButton: string
  cancelButton: string
}

/** The storage that surrounds a list of controls, and where its corner lies on the form. */
interface Container {
  readonly store: CfbNode
  readonly x: number
  readonly y: number
  readonly frame: string | undefined
  readonly depth: number
  /** Whether the frames in it are the pages of one control. */
  readonly isPages?: boolean
}

/** The storage of a frame or pages: named by the number of the site, with two digits at least. */
function innerStorage(store: CfbNode, id: number): CfbNode | null {
  return cfbFind(store, `i${String(id).padStart(2, '0')}`) ?? cfbFind(store, `i${id}`)
}

const CAPTIONED: ReadonlySet<ControlType> = new Set([
  'label',
  'commandbutton',
  'checkbox',
  'optionbutton',
  'togglebutton',
  'frame',
])
const SWITCHES: ReadonlySet<ControlType> = new Set(['checkbox', 'optionbutton', 'togglebutton'])

function shownValue({ type, value }: ControlProperties): string | number | boolean | undefined {
  if (value === undefined || value === '') return undefined
  return SWITCHES.has(type) ? /^(?:1|true)$/i.test(String(value)) || undefined : value
}

/** The fields that hold something. */
const filled = (fields: { readonly [name: string]: unknown }): { [name: string]: unknown } =>
  Object.fromEntries(Object.entries(fields).filter(([, v]) => v !== undefined && v !== false && v !== ''))

function designOf(site: Site, properties: ControlProperties, around: Container, number: number): FormControlDesign {
  const { type, size = DEFAULT_SIZE, caption = '', value: _, enabled, ...rest } = properties
  const { tag, tip, rowSource, tab, flags, place } = site
  const value = shownValue(properties)
  return {
    type,
    name: site.name || `${type}${number}`,
    x: around.x + px(place.x),
    y: around.y + px(place.y),
    w: Math.max(SMALLEST, px(size.x)),
    h: Math.max(SMALLEST, px(size.y)),
    ...(CAPTIONED.has(type) && { caption }),
    ...(value !== undefined && { value }),
    ...filled({ ...rest, tag, tip, rowSource, frame: around.frame }),
    tab,
    ...((flags & FLAG.tabStop) === 0 && { tabStop: false }),
    ...(enabled === false && { enabled: false }),
    ...((flags & FLAG.visible) === 0 && { visible: false }),
  }
}

function readControls(around: Container, reading: Reading): FormStream {
  const { store, depth } = around
  const f = store.children?.find(({ name, type }) => name === 'f' && type === 'stream')?.data
  if (!f || depth > MAX_DEPTH) throw new Error('There is no form here.')
  const form = readForm(f)
  const data = cfbFind(store, 'o')?.data ?? new Uint8Array()
  let at = 0
  for (const site of form.sites) {
    const bytes = data.subarray(at, at + site.length)
    at += site.length
    if (site.flags & FLAG.isDefault) reading.defaultButton = site.name
    if (site.flags & FLAG.isCancel) reading.cancelButton = site.name
    if (site.cls === CLASS.frame || site.cls === CLASS.form) readFrame(site, around, reading)
    else if (site.cls === CLASS.pages) readPages(site, around, reading)
    else {
      const properties = readProperties(site, bytes, reading.warn)
      reading.controls.push(designOf(site, properties, around, reading.controls.length + 1))
    }
  }
  return form
}

function readProperties({ cls, name }: Site, bytes: Uint8Array, warn: Warn): ControlProperties {
  try {
    const found = readControl(bytes, cls)
    if (found) return found
    warn(AS_LABELS)
  } catch {
    warn(LOST_CONTROL)
  }
  return { type: 'label', caption: name }
}

function readFrame(site: Site, around: Container, reading: Reading): void {
  const store = innerStorage(around.store, site.id)
  const header = store && headerOf(store)
  // The titles of pages stand above all of them.
  const isPage = around.isPages === true
  const caption = isPage ? '' : header ? header.caption : site.name
  const frame = designOf(
    site,
    {
      type: 'frame',
      caption,
      ...(header?.size && { size: header.size }),
      ...(header?.back && { backColor: header.back }),
    },
    around,
    reading.controls.length + 1,
  )
  const inside = { x: frame.x, y: frame.y + (caption ? BAND : 0), frame: frame.name, depth: around.depth + 1 }
  // What lies in it is painted over it.
  reading.controls.push(frame)
  readInside(store, inside, reading)
}

/** Reads what a container holds; what can't be read is told, and the rest stays. */
function readInside(store: CfbNode | null, inside: Omit<Container, 'store'>, reading: Reading): void {
  try {
    if (!store) throw new Error('The frame has no storage.')
    readControls({ ...inside, store }, reading)
  } catch {
    reading.warn(LOST_FRAME)
  }
}

function headerOf(store: CfbNode): FormStream | null {
  try {
    return readForm(cfbFind(store, 'f')?.data ?? new Uint8Array())
  } catch {
    return null
  }
}

/** Several pages in one place: each is a frame, and a tab strip among them has their titles. */
function readPages(site: Site, around: Container, reading: Reading): void {
  const store = innerStorage(around.store, site.id)
  const header = store && headerOf(store)
  const pages = designOf(
    site,
    {
      type: 'multipage',
      ...(header?.size && { size: header.size }),
      ...(header?.back && { backColor: header.back }),
    },
    around,
    reading.controls.length + 1,
  )
  reading.controls.push(pages)
  if (!store || !header) {
    reading.warn(LOST_FRAME)
    return
  }
  const { sites } = header
  const ids = pageOrder(store, sites)
  const strip = sites.find(({ cls }) => cls === CLASS.tabs)
  const titles = strip ? tabTitles(propertiesIn(store, sites, strip)) : []
  const found = ids.map(id => sites.find(inner => inner.id === id)!)
  // Only the page that shows first is visible.
  const first = found.findIndex(({ flags }) => flags & FLAG.visible)
  pages.value = Math.max(0, first)
  pages.items = found.map((page, i) => titles[i] || page.name).join('\n')
  const inside = { store, x: pages.x, y: pages.y, frame: pages.name, depth: around.depth + 1, isPages: true }
  for (const page of found) readFrame(page, inside, reading)
}

/** The numbers of the pages in their order, which the end of one stream tells. */
function pageOrder(store: CfbNode, sites: readonly Site[]): number[] {
  const ids = sites.filter(({ cls }) => cls === CLASS.frame).map(({ id }) => id)
  const order = cfbFind(store, 'x')?.data
  if (!order || order.length < ids.length * 4) return ids
  const reader = new PropertyReader(order, order.length - ids.length * 4)
  const told = ids.map(() => reader.take(4))
  return told.every(id => ids.includes(id)) && new Set(told).size === ids.length ? told : ids
}

function propertiesIn(store: CfbNode, sites: readonly Site[], wanted: Site): Uint8Array {
  const at = sites.slice(0, sites.indexOf(wanted)).reduce((sum, { length }) => sum + length, 0)
  return (cfbFind(store, 'o')?.data ?? new Uint8Array()).subarray(at, at + wanted.length)
}

// ---- the form ----

/** A number or text among the properties that are kept as text. */
const lineOf = (text: string, name: string): string | undefined =>
  new RegExp(`^\\s*${name}\\s*=\\s*(.+?)\\s*(?:'.*)?$`, 'im').exec(text)?.[1]

const pixels = (twips: string | undefined): number | undefined => {
  const n = twips === undefined ? Number.NaN : Number.parseFloat(twips)
  return Number.isFinite(n) ? Math.round(n / 15) : undefined
}

/** No screen shows things more times as large. */
const LARGEST_SCALE = 4

/**
 * Pixels of a side of the form. Its text counts in units of the screen on which it was made, so its properties count;
 * some writers leave a size there that means nothing.
 */
function lengthOf(saved: number | undefined, described: number | undefined): number | undefined {
  const own = saved === undefined ? undefined : px(saved)
  return own !== undefined && own * LARGEST_SCALE >= (described ?? 0) ? own : described
}

/** Reads the design in a form's storage. Throws when there is none; `warn` gets a sentence for each kind of loss. */
export function readFormDesign(store: CfbNode, name: string, warn: Warn = () => {}, codePage?: number): FormDesign {
  const reading: Reading = { warn, controls: [], defaultButton: '', cancelButton: '' }
  const { size, back, ...form } = readControls({ store, x: 0, y: 0, frame: undefined, depth: 0 }, reading)
  const isAround = ({ type }: FormControlDesign): boolean => type === 'frame' || type === 'multipage'
  const described = store.children?.find(child => child.name.endsWith('VBFrame'))?.data
  const text = described ? decodeText(described, codePage) : ''
  const caption = /^\s*Caption\s*=\s*"((?:[^"]|"")*)"/im.exec(text)?.[1]?.replaceAll('""', '"')
  return {
    caption: caption ?? (form.caption || name),
    w: lengthOf(size?.x, pixels(lineOf(text, 'ClientWidth'))) ?? 320,
    h: lengthOf(size?.y, pixels(lineOf(text, 'ClientHeight'))) ?? 220,
    ...(back && { backColor: back }),
    defaultButton: reading.defaultButton,
    cancelButton: reading.cancelButton,
    ...(lineOf(text, 'ShowModal') === '0' && { modal: false }),
    controls: [...reading.controls.filter(isAround), ...reading.controls.filter(control => !isAround(control))],
  }
}
