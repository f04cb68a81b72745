// Form controls in a sheet's drawing of the older format, where other programs keep them.

import { esc, escAttribute, kid, parse, textOf, type XmlNode } from '../../../core/xml.ts'
import { BUTTON_LOOK, type ControlObject, type SheetControl } from '../../../drawing/controls.ts'
import type { Places, SheetPlaces } from '../../../drawing/pixel-places.ts'
import type { DrawingObject, ShapeFont, ShapeObject } from '../../../drawing/records.ts'
import type { KeptElement } from '../../../workbook/kept.ts'
import { insideOf, TextEdits } from '../kept/text.ts'
import { placedControl } from './anchors.ts'
import { findDeep } from './units.ts'

export type { ControlObject, SheetControl as ControlRecord } from '../../../drawing/controls.ts'

export const isControl = (o: object): o is ControlObject =>
  'kind' in o && o.kind === 'control' && 'control' in o && typeof o.control === 'object' && o.control !== null

/** What a button may say besides its look and still be a form control in files. */
const OF_BUTTONS: ReadonlySet<string> = new Set(
  'kind id name anchor w h z over macro text font lineFonts vml'.split(' ').concat(Object.keys(BUTTON_LOOK)),
)

/** Whether a drawing is a button that files can keep as a form control, where macros of other programs look for it. */
export const isFormButton = (o: object): o is ShapeObject =>
  'kind' in o &&
  o.kind === 'shape' &&
  Object.entries(BUTTON_LOOK).every(([field, value]) => Reflect.get(o, field) === value) &&
  Object.entries(o).every(([field, value]) => value === undefined || OF_BUTTONS.has(field))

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

const LOOKS = [
  ['bold', 'b'],
  ['italic', 'i'],
  ['underline', 'u'],
] as const

/** A caption with its font, whose size counts twentieths of a point. */
function captionXml(text: string, font: ShapeFont = { name: 'Segoe UI', size: 8 }): string {
  const { name = 'Calibri', size = 11, color = 'auto' } = font
  const looks = LOOKS.filter(([look]) => font[look]).map(([, own]) => own)
  const words = looks.reduce((inner, own) => `<${own}>${inner}</${own}>`, esc(text).replaceAll('\n', '<br/>'))
  return `<font face="${escAttribute(name)}" size="${Math.round(size * 20)}" color="${color}">${words}</font>`
}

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
  const box =
    caption && WITH_CAPTION.has(kind)
      ? `<v:textbox style="mso-direction-alt:auto" o:singleclick="f"><div style="text-align:${align}">${captionXml(caption, control.font)}</div></v:textbox>`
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

/** What the shape of a control says of its record, and of its place. */
const OF_RECORD: ReadonlySet<string> = new Set(
  'Anchor FmlaMacro FmlaLink FmlaRange FirstButton Checked Val Min Max Inc Page Sel DropLines SelType'.split(' '),
)

const withBreaks = (vml: string): string => vml.replace(/<br\s*\/?>/gi, BREAK)

/** What people see of a control's words; only buttons have a font of their own here. */
function wordsOf(shape: XmlNode): string {
  const box = kid(shape, 'textbox')
  const isButton = /^button$/i.test(kid(shape, 'ClientData')?.attrs.get('ObjectType') ?? '')
  return JSON.stringify([captionOf(box), isButton && fontIn(box)])
}

/** The shape that a control had in its file, with all that it says now in the shape that the program makes of it. */
export function asInFile(kept: string, made: string): string {
  const [source, now] = [kept, made].map(withBreaks) as [string, string]
  const [before, after] = [parse(source), parse(now)]
  const client = kid(before, 'ClientData')
  const inside = client && insideOf(source, client)
  if (!inside) return made
  const edits = new TextEdits()
  const cut = (nodes: readonly XmlNode[] = []): string => nodes.map(({ from, to }) => now.slice(from, to)).join('')
  for (const { name, from, to } of client.children) if (OF_RECORD.has(name)) edits.replace(from, to, '')
  edits.replace(
    inside.from,
    inside.from,
    cut(kid(after, 'ClientData')?.children.filter(({ name }) => OF_RECORD.has(name))),
  )
  if (wordsOf(before) !== wordsOf(after)) {
    const { from, to } = kid(before, 'textbox') ?? { from: client.from, to: client.from }
    edits.replace(from, to, cut(after.children.filter(({ name }) => name === 'textbox')))
  }
  const [ids = ''] = /\sid="[^"]*"(?:\so:spid="[^"]*")?/.exec(made) ?? []
  return edits
    .apply(source)
    .replaceAll(BREAK, '<br/>')
    .replace(/\so:spid="[^"]*"/, '')
    .replace(/\sid="[^"]*"/, ids)
    .replace(/\stype="[^"]*"/, ' type="#_x0000_t201"')
}

/** A button as a control. */
const ofButton = ({ id, name, anchor, w, h, macro, text, font, vml }: ShapeObject): ControlObject => ({
  kind: 'control',
  ...{ id, name, anchor, w, h, macro, text, vml },
  control: { type: 'button', font },
})

/** The form controls among some objects, buttons included, in the order of their numbers. */
export const controlsIn = (objects: readonly object[]): ControlObject[] =>
  inGroups(objects.flatMap(o => (isControl(o) ? [o] : isFormButton(o) ? [ofButton(o)] : [])))

/**
 * The shapes of some controls with their common type, numbered from `first` on; "" without any. `finish` gets each
 * shape as the program makes it, and may give the one that the control had in its file.
 */
export function controlsVml(
  objects: readonly object[],
  places: SheetPlaces,
  first: number,
  finish: (made: string, o: ControlObject, id: number) => string = made => made,
): string {
  const controls = controlsIn(objects)
  const groups = new Set<string>()
  const shapes = controls.map((o, i) => {
    const group = groupOf(o)
    const isFirst = !groups.has(group)
    groups.add(group)
    return finish(shapeXml(o, places, first + i, isFirst), o, first + i)
  })
  return controls.length > 0 ? CONTROL_TYPE + shapes.join('') : ''
}

const groupOf = (o: ControlObject): string =>
  kindOf(o) === 'option' ? `${o.control.linked ?? ''}|${o.control.groupName ?? ''}` : `${o.id}|`

/** Option buttons of a group follow each other. */
function inGroups(controls: readonly ControlObject[]): ControlObject[] {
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

/** The font of a button's first word. */
function fontIn(box: XmlNode | undefined): ShapeFont {
  const own = findDeep(box, 'font')
  const [name, color = ''] = ['face', 'color'].map(field => own?.attrs.get(field))
  const size = Number(own?.attrs.get('size')) / 20
  return {
    color: /^#[\da-f]{6}$/i.test(color) ? color.toLowerCase() : '#000000',
    size: size > 0 ? size : 11,
    ...(name && { name }),
    ...(findDeep(box, 'b') && { bold: true }),
    ...(findDeep(box, 'i') && { italic: true }),
    ...(findDeep(box, 'u') && { underline: true }),
  }
}

/** The name that macros know a control by; files leave out those that are only a kind with a number. */
function nameOf(shape: XmlNode, kind: FormKind, said: string | undefined, place: number): string {
  const number = shapeNumber(shape)
  if (said) return said
  const id = shape.attrs.get('id') ?? ''
  if (shape.attrs.has('spid') && id && !NUMBER.test(id)) return decodedName(id)
  return `${NAMES.get(kind)} ${Number.isNaN(number) ? place : number % SHAPES_A_SHEET || place}`
}

/** What a sheet says of its controls beside their shapes, by the numbers of those. */
export interface ControlsSaid {
  elements: ReadonlyMap<number, XmlNode>
  /** A shape as it goes back into the file. */
  keep(number: number): KeptElement | undefined
}
const NOTHING: ControlsSaid = { elements: new Map(), keep: () => undefined }

function objectOf(
  shape: XmlNode,
  client: XmlNode,
  places: SheetPlaces,
  { elements, keep }: ControlsSaid,
  number: number,
): ControlObject | DrawingObject | null {
  const kind = FROM_VML.get((client.attrs.get('ObjectType') ?? '').toLowerCase())
  const element = elements.get(shapeNumber(shape))
  const place =
    kind && (placedControl(kid(element, 'controlPr'), places) ?? placeOf(textOf(kid(client, 'Anchor')), places))
  if (!kind || !place) return null
  const name = nameOf(shape, kind, element?.attrs.get('name'), number)
  const caption = captionOf(kid(shape, 'textbox'))
  const macro = textOf(kid(client, 'FmlaMacro'))
    .trim()
    .replace(/^\[0\]!/, '')
  const vml = keep(shapeNumber(shape))
  const common = { ...place, id: '', name, ...(macro && { macro }), ...(vml && { vml }) }
  if (kind !== 'button') {
    const control = { ...recordOf(kind, client), ...(caption && { caption }) }
    return { ...common, kind: 'control', control, ...(caption && { text: caption }) }
  }
  return {
    ...common,
    kind: 'shape',
    ...BUTTON_LOOK,
    ...(caption && { text: caption }),
    font: fontIn(kid(shape, 'textbox')),
  }
}

interface Found {
  shape: XmlNode
  object: ControlObject | DrawingObject
}

/**
 * Gives the option buttons of a group the cell that only its first one names, and puts them into the order of their
 * numbers, in which the cell counts them.
 */
function joinOptions(found: readonly Found[]): Found['object'][] {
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
  const isOption = new Set(options.map(({ object }): Found['object'] => object))
  let next = 0
  return found.map(({ object }) => (isOption.has(object) ? options[next++]!.object : object))
}

/** The controls and buttons of a drawing of the older format; its notes are passed by. */
export function readVmlControls(vml: string, places: SheetPlaces, said = NOTHING): (ControlObject | DrawingObject)[] {
  // Most of these drawings hold nothing but notes, sometimes thousands.
  if (!/ObjectType\s*=\s*["'](?!Note["'])/i.test(vml)) return []
  const found: Found[] = []
  const walk = (node: XmlNode): void => {
    const client = node.name === 'shape' ? kid(node, 'ClientData') : undefined
    const object = client && objectOf(node, client, places, said, found.length + 1)
    if (object) found.push({ shape: node, object })
    else if (!client) node.children.forEach(walk)
  }
  walk(parse(withBreaks(vml).replace(/<\?xml[^>]*\?>/, '')))
  return joinOptions(found)
}
