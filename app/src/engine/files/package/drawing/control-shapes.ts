// Form controls in a sheet's drawing of the older format, where other programs keep them.

import { esc, kid, parse, textOf, type XmlNode } from '../../../core/xml.ts'
import type { ControlObject, SheetControl } from '../../../drawing/controls.ts'
import type { Places, SheetPlaces } from '../../../drawing/pixel-places.ts'
import type { DrawingObject } from '../../../drawing/records.ts'

export type { ControlObject, SheetControl as ControlRecord } from '../../../drawing/controls.ts'

export const isControl = (o: object): o is ControlObject =>
  'kind' in o && o.kind === 'control' && 'control' in o && typeof o.control === 'object' && o.control !== null

/** Kinds of controls with their type in files and the name that new ones get. */
const KINDS = [
  ['checkbox', 'Checkbox', 'Check Box'],
  ['option', 'Radio', 'Option Button'],
  ['spin', 'Spin', 'Spinner'],
  ['scroll', 'Scroll', 'Scroll Bar'],
  ['list', 'List', 'List Box'],
  ['combo', 'Drop', 'Drop Down'],
  ['group', 'GBox', 'Group Box'],
  ['label', 'Label', 'Label'],
  ['button', 'Button', 'Button'],
] as const
type FormKind = (typeof KINDS)[number][0]
const VML_TYPE: ReadonlyMap<string, string> = new Map(KINDS.map(([kind, type]) => [kind, type]))
const FROM_VML: ReadonlyMap<string, FormKind> = new Map(KINDS.map(([kind, type]) => [type.toLowerCase(), kind]))
const NAMES: ReadonlyMap<string, string> = new Map(KINDS.map(([kind, , name]) => [kind, name]))

/** The form controls that other programs show for controls of the newer kind. */
const AX_AS: ReadonlyMap<string, FormKind> = new Map([
  ['commandbutton', 'button'],
  ['combobox', 'combo'],
  ['checkbox', 'checkbox'],
  ['listbox', 'list'],
  ['scrollbar', 'scroll'],
  ['spinbutton', 'spin'],
  ['optionbutton', 'option'],
  ['togglebutton', 'checkbox'],
])

// ---- writing ----

const CONTROL_TYPE =
  '<v:shapetype id="_x0000_t201" coordsize="21600,21600" o:spt="201" path="m,l,21600r21600,l21600,xe"><v:stroke joinstyle="miter"/><v:path shadowok="f" o:extrusionok="f" strokeok="f" fillok="f" o:connecttype="rect"/><o:lock v:ext="edit" shapetype="t"/></v:shapetype>'

/** The cells under a control's corners, with pixels from their edges. On a border it ends in the cell before. */
export function anchorOf(
  { anchor, w, h }: Pick<ControlObject, 'anchor' | 'w' | 'h'>,
  { cols, rows }: SheetPlaces,
): string {
  const { r, c, dx, dy } = anchor
  const endOf = (places: Places, start: number, length: number): [number, number] => {
    const end = places.before(start) + length
    const { i } = places.at(end - 0.01)
    return [i, end - places.before(i)]
  }
  return [c, dx, r, dy, ...endOf(cols, c, dx + w), ...endOf(rows, r, dy + h)].map(Math.round).join(', ')
}

const x = (name: string, value?: string | number): string =>
  value === undefined ? `<x:${name}/>` : `<x:${name}>${esc(value)}</x:${name}>`

function valuesXml(kind: FormKind, { control, w, h }: ControlObject): string {
  const {
    value,
    min = 0,
    max = 100,
    inc = 1,
    page = 10,
    dropLines = 8,
    items,
    multi,
    activeX,
    listIndex = -1,
  } = control
  const whole = Math.round(Number(value) || 0)
  const chosen = activeX ? listIndex + 1 : whole
  const range = (kind === 'list' || kind === 'combo') && items ? x('FmlaRange', items) : ''
  switch (kind) {
    case 'checkbox':
    case 'option': {
      const state = value === true || value === 1 ? 1 : value === 2 ? 2 : 0
      return (state ? x('Checked', state) : '') + x('NoThreeD')
    }
    case 'spin':
    case 'scroll': {
      const limits = x('Val', whole) + x('Min', min) + x('Max', max) + x('Inc', inc) + x('Page', page)
      return limits + (w > h ? x('Horiz') : '') + x('Dx', 16)
    }
    case 'combo':
      return range + x('Sel', chosen) + x('DropLines', dropLines) + x('DropStyle', 'Combo') + x('Dx', 16)
    case 'list':
      return range + x('Sel', chosen) + x('SelType', multi ? 'Multi' : 'Single') + x('Dx', 16)
    default:
      return x('TextHAlign', 'Center') + x('TextVAlign', 'Center')
  }
}

const WITH_CAPTION: ReadonlySet<FormKind> = new Set(['button', 'checkbox', 'option', 'group', 'label'])

const encodedName = (name: string): string =>
  name.replace(
    /[^\w.-]|_(?=x[\dA-F]{4}_)/gi,
    ch => `_x${ch.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}_`,
  )
const decodedName = (id: string): string =>
  id.replace(/_x([\dA-F]{4})_/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))

/** What a shape is found by: its name, and its number. */
const shapeId = (name: string | undefined, id: number): string =>
  name ? `id="${encodedName(name)}" o:spid="_x0000_s${id}"` : `id="_x0000_s${id}"`

/** Only the first option button of a group names their cell. */
function linkXml(o: ControlObject, isFirst: boolean): string {
  const { linked } = o.control
  const isOption = kindOf(o) === 'option'
  return (isOption && isFirst ? x('FirstButton') : '') + (linked && (!isOption || isFirst) ? x('FmlaLink', linked) : '')
}
const kindOf = ({ control }: ControlObject): string =>
  control.activeX ? (AX_AS.get(control.type) ?? 'label') : control.type

function shapeXml(o: ControlObject, places: SheetPlaces, id: number, isFirst: boolean): string {
  const { control, macro } = o
  const kind = control.activeX ? (AX_AS.get(control.type) ?? 'label') : ((control.type as FormKind) ?? 'label')
  const type = VML_TYPE.get(kind) ?? 'Label'
  const caption = String(o.text || control.caption || '')
  const isButton = kind === 'button'
  const align = isButton ? 'center' : 'left'
  const font = `<font face="Segoe UI" size="160" color="auto">${esc(caption).replaceAll('\n', '<br/>')}</font>`
  const box =
    caption && WITH_CAPTION.has(kind)
      ? `<v:textbox style="mso-direction-alt:auto" o:singleclick="f"><div style="text-align:${align}">${font}</div></v:textbox>`
      : ''
  const client =
    x('MoveWithCells') +
    x('SizeWithCells') +
    x('Anchor', anchorOf(o, places)) +
    x('AutoFill', 'False') +
    (macro ? x('FmlaMacro', macro.includes('!') ? macro : `[0]!${macro}`) : '') +
    linkXml(o, isFirst) +
    valuesXml(kind, o)
  const [w, h] = [o.w, o.h].map(size => Math.round(size * 0.75))
  const style = `position:absolute;margin-left:0;margin-top:0;width:${w}pt;height:${h}pt;z-index:${id + 1}`
  const look = isButton
    ? 'fillcolor="buttonFace [67]" strokecolor="windowText [64]" o:insetmode="auto"'
    : 'filled="f" fillcolor="window [65]" stroked="f" strokecolor="windowText [64]" o:insetmode="auto"'
  return (
    `<v:shape ${shapeId(o.name, id)} type="#_x0000_t201" style="${style}" ${look}>` +
    `<v:path shadowok="t" strokeok="t" fillok="t"/><o:lock v:ext="edit" rotation="t"/>${box}` +
    `<x:ClientData ObjectType="${type}">${client}</x:ClientData></v:shape>`
  )
}

/**
 * The shapes of some controls with their common type, numbered from `first` on; "" without any. `kept` gives the shape
 * that a control had in its file, if it goes back.
 */
export function controlsVml(
  objects: readonly object[],
  places: SheetPlaces,
  first: number,
  kept: (o: ControlObject, id: number) => string | null = () => null,
): string {
  const controls = inGroups(objects.filter(isControl))
  const groups = new Set<string>()
  const shapes = controls.map((o, i) => {
    const group = groupOf(o)
    const isFirst = !groups.has(group)
    groups.add(group)
    return kept(o, first + i) ?? shapeXml(o, places, first + i, isFirst)
  })
  return controls.length > 0 ? CONTROL_TYPE + shapes.join('') : ''
}

const groupOf = (o: ControlObject): string =>
  kindOf(o) === 'option' ? `${o.control.linked ?? ''}|${o.control.groupName ?? ''}` : `${o.id}|`

/** Controls in the order of their numbers: option buttons of a group follow each other. */
export function inGroups(controls: readonly ControlObject[]): ControlObject[] {
  const isOption = (o: ControlObject): boolean => kindOf(o) === 'option'
  const groups = new Map<string, ControlObject[]>()
  for (const o of controls.filter(isOption)) groups.set(groupOf(o), [...(groups.get(groupOf(o)) ?? []), o])
  if (groups.size < 2) return [...controls]
  const options = [...groups.values()].flat()
  let next = 0
  return controls.map(o => (isOption(o) ? options[next++]! : o))
}

// ---- reading ----

/** Controls are never smaller than this. */
const LEAST = 8

export function placeOf(text: string, { cols, rows }: SheetPlaces): Pick<ControlObject, 'anchor' | 'w' | 'h'> | null {
  const numbers = text.split(',').map(part => Number.parseInt(part, 10))
  if (numbers.length < 8 || numbers.slice(0, 8).some(Number.isNaN)) return null
  const [c, dx, r, dy, c2, dx2, r2, dy2] = numbers as [number, number, number, number, number, number, number, number]
  if (Math.min(c, r, c2, r2) < 0 || Math.max(c, c2) >= 16_384 || Math.max(r, r2) >= 1_048_576) return null
  const w = cols.before(c2) - cols.before(c) - dx + dx2
  const h = rows.before(r2) - rows.before(r) - dy + dy2
  return { anchor: { r, c, dx, dy }, w: Math.max(LEAST, Math.round(w)), h: Math.max(LEAST, Math.round(h)) }
}

function recordOf(kind: FormKind, client: XmlNode): SheetControl {
  const text = (name: string): string | undefined => {
    const node = kid(client, name)
    return node && textOf(node).trim()
  }
  const number = (name: string, usual: number): number => Number(text(name) || usual) || 0
  const reference = (name: string): string | undefined => text(name)?.replace(/^=/, '') || undefined
  const record: SheetControl = { type: kind }
  const linked = reference('FmlaLink')
  const items = reference('FmlaRange')
  if (linked) record.linked = linked
  if (items) record.items = items
  const checked = text('Checked')
  if (checked !== undefined) record.value = checked === '' || Number.isNaN(Number(checked)) ? 1 : Number(checked)
  if (kind === 'spin' || kind === 'scroll') {
    const max = text('Max')
    Object.assign(record, {
      value: number('Val', 0),
      min: number('Min', 0),
      max: max === undefined ? 30_000 : Number(max) || 0,
      inc: number('Inc', 1),
      page: number('Page', 10),
    })
  }
  if (kind === 'list' || kind === 'combo') {
    record.value = number('Sel', 0)
    if (text('DropLines')) record.dropLines = number('DropLines', 8)
    if (/^multi$/i.test(text('SelType') ?? '')) record.multi = true
  }
  return record
}

/** Stands for a line break, which these drawings write as a tag without an end. */
const BREAK = '\v'

/** What a text box shows: line feeds and runs of blanks between its words are no more than one blank. */
const captionOf = (box: XmlNode | undefined): string =>
  textOf(box)
    .replace(/[ \t\r\n]+/g, ' ')
    .replace(/ ?\v ?/g, '\n')
    .trim()

const NUMBER = /^_x0000_s(\d+)$/
/** Numbers of a sheet's shapes begin behind a multiple of this. */
const SHAPES_A_SHEET = 1024

function shapeNumber({ attrs }: XmlNode): number {
  const id = attrs.get('id') ?? ''
  return Number(NUMBER.exec(attrs.get('spid') ?? id)?.[1] ?? Number.NaN)
}

/** The name that macros know a control by; files leave out those that are only a kind with a number. */
function nameOf(shape: XmlNode, kind: FormKind, names: ReadonlyMap<number, string>, place: number): string {
  const number = shapeNumber(shape)
  const said = names.get(number)
  if (said) return said
  const id = shape.attrs.get('id') ?? ''
  if (shape.attrs.has('spid') && id && !NUMBER.test(id)) return decodedName(id)
  return `${NAMES.get(kind)} ${Number.isNaN(number) ? place : number % SHAPES_A_SHEET || place}`
}

function objectOf(
  shape: XmlNode,
  client: XmlNode,
  places: SheetPlaces,
  names: ReadonlyMap<number, string>,
  number: number,
): ControlObject | DrawingObject | null {
  const kind = FROM_VML.get((client.attrs.get('ObjectType') ?? '').toLowerCase())
  const place = kind && placeOf(textOf(kid(client, 'Anchor')), places)
  if (!kind || !place) return null
  const name = nameOf(shape, kind, names, number)
  const caption = captionOf(kid(shape, 'textbox'))
  const macro = textOf(kid(client, 'FmlaMacro'))
    .trim()
    .replace(/^\[0\]!/, '')
  const common = { ...place, id: '', name, ...(macro && { macro }) }
  if (kind !== 'button') {
    const control = { ...recordOf(kind, client), ...(caption && { caption }) }
    return { ...common, kind: 'control', control, ...(caption && { text: caption }) }
  }
  return {
    ...common,
    kind: 'shape',
    shape: 'roundRect',
    button: true,
    fill: '#e1e1e1',
    line: '#adadad',
    lineW: 1,
    text: caption || 'Button',
    font: { color: '#000000', size: 11 },
    align: 'c',
    valign: 'm',
  }
}

/** Gives the option buttons of a group the cell that only its first one names. */
function joinOptions(found: readonly { shape: XmlNode; object: ControlObject | DrawingObject }[]): void {
  const options = found
    .flatMap(({ shape, object }) => (isControl(object) && object.control.type === 'option' ? [{ shape, object }] : []))
    .sort((a, b) => shapeNumber(a.shape) - shapeNumber(b.shape))
  let linked: string | undefined
  let groups = 0
  for (const { shape, object } of options) {
    const { control } = object
    if (kid(kid(shape, 'ClientData'), 'FirstButton')) {
      linked = control.linked
      groups++
    } else if (linked && !control.linked) control.linked = linked
    // Groups without a cell would be one otherwise.
    if (groups > 1 && !control.linked) control.groupName = `Group ${groups}`
  }
}

/**
 * The controls and buttons of a drawing of the older format; its notes are passed by. `names` are those that the sheet
 * gives to shapes by their numbers.
 */
export function readVmlControls(
  vml: string,
  places: SheetPlaces,
  names: ReadonlyMap<number, string> = new Map(),
): (ControlObject | DrawingObject)[] {
  // Most of these drawings hold nothing but notes, sometimes thousands.
  if (!/ObjectType\s*=\s*["'](?!Note["'])/i.test(vml)) return []
  const found: { shape: XmlNode; object: ControlObject | DrawingObject }[] = []
  const walk = (node: XmlNode): void => {
    const client = node.name === 'shape' ? kid(node, 'ClientData') : undefined
    const object = client && objectOf(node, client, places, names, found.length + 1)
    if (object) found.push({ shape: node, object })
    else if (!client) node.children.forEach(walk)
  }
  walk(parse(vml.replace(/<br\s*\/?>/gi, BREAK).replace(/<\?xml[^>]*\?>/, '')))
  joinOptions(found)
  return found.map(({ object }) => object)
}
