// Controls of the newer kind, which have a part each that names their class.

import { kid, parse, type XmlNode } from '../../../core/xml.ts'
import type { SheetPlaces } from '../../../drawing/pixel-places.ts'
import { withValue } from '../../../macros/project/control-values.ts'
import { readOcxData } from '../../../macros/project/form-controls.ts'
import type { SheetReading } from '../features.ts'
import { placedControl } from './anchors.ts'
import type { ControlObject, ControlRecord } from './control-shapes.ts'

const OCX_TYPES: ReadonlyMap<string, string> = new Map([
  ['d7053240-ce69-11cd-a777-00dd01143c57', 'commandbutton'],
  ['8bd21d10-ec42-11ce-9e0d-00aa006002f3', 'textbox'],
  ['8bd21d20-ec42-11ce-9e0d-00aa006002f3', 'listbox'],
  ['8bd21d30-ec42-11ce-9e0d-00aa006002f3', 'combobox'],
  ['8bd21d40-ec42-11ce-9e0d-00aa006002f3', 'checkbox'],
  ['8bd21d50-ec42-11ce-9e0d-00aa006002f3', 'optionbutton'],
  ['8bd21d60-ec42-11ce-9e0d-00aa006002f3', 'togglebutton'],
  ['978c9e23-d4b0-11ce-bf2d-00aa003f40d0', 'label'],
  ['79176fb0-b7f2-11ce-97ef-00aa006d2776', 'spinbutton'],
  ['dfd181e0-5e2f-11ce-a449-00aa004a803d', 'scrollbar'],
  ['4c599241-6926-101b-9992-00000b65c6f9', 'image'],
])
export const FOREIGN = 'Some ActiveX controls of other programs were left out.'
const UNREADABLE = 'An ActiveX control could not be read and was left out.'
/** The `control` elements below an element, also those for programs that know more. */
const controlsIn = (node: XmlNode): XmlNode[] =>
  node.children.flatMap(child =>
    child.name === 'control' && child.attrs.has('id') ? [child] : child.name === 'controlPr' ? [] : controlsIn(child),
  )

/** Properties that a control on a sheet has under the same names. */
const KEPT = 'caption min max groupName passwordChar backColor foreColor picture pictureMode'.split(' ')
const HAS_STATE = new Set(['checkbox', 'optionbutton', 'togglebutton'])
const HAS_POSITION = new Set(['spinbutton', 'scrollbar'])
const HAS_TEXT = new Set(['textbox', 'combobox', 'listbox'])

function positionOrState(type: string, value: unknown): Partial<ControlRecord> {
  if (value === undefined || value === null || value === '') return {}
  if (HAS_STATE.has(type)) return { value: String(value) === '1' ? 1 : 0 }
  if (HAS_POSITION.has(type)) return { value: Number(value) || 0 }
  return { value: String(value), text: String(value) }
}

/** The saved bytes with the value that a control has now; null when they say so already, or a cell says it. */
export function changedBytes({ type, linked, multi, value, text }: ControlRecord, saved: string): Uint8Array | null {
  if (linked || multi) return null
  const bytes = Uint8Array.fromBase64(saved)
  const before = readOcxData(type, bytes).value ?? ''
  const isState = HAS_STATE.has(type)
  if (isState && (value ?? 2) === 2) return null
  if (HAS_POSITION.has(type))
    return Number(value) === Number(before) ? null : withValue(type, bytes, Number(value) || 0)
  if (!isState && !HAS_TEXT.has(type)) return null
  const now = isState ? (value === true || value === 1 ? '1' : '0') : String(value ?? text ?? '')
  return now === String(before) || (isState && now === '0' && before === '') ? null : withValue(type, bytes, now)
}

/** A control's record from its saved bytes and the cells that it is tied to. */
export function activeXRecord(type: string, bytes: Uint8Array | null, linked?: string, items?: string): ControlRecord {
  const saved = bytes ? readOcxData(type, bytes) : {}
  const kept = KEPT.filter(name => name in saved)
  return {
    type,
    activeX: true,
    ...Object.fromEntries(kept.map(name => [name, saved[name]])),
    ...positionOrState(type, saved.value),
    ...(saved.enabled === false && { enabled: false }),
    ...(linked && { linked }),
    ...(items && { items }),
  }
}

/** Saved properties that are longer hold pictures, which can't be changed here. */
const MOST_BYTES = 20_000

function controlOf(
  sheet: SheetReading,
  element: XmlNode,
  places: SheetPlaces,
  keep: (element: XmlNode) => ControlObject['ocx'],
): ControlObject | null {
  const path = sheet.rels.get(element.attrs.get('id') ?? '')?.target
  const xml = path === undefined ? null : sheet.get(path)
  const properties = kid(element, 'controlPr')
  const placed = placedControl(properties, places)
  if (path === undefined || xml === null || !placed) return null
  const { name, attrs } = parse(xml)
  // Form controls also stand in the drawing of the older format, with all that they show.
  if (name === 'formControlPr') return null
  const type = OCX_TYPES.get((attrs.get('classid') ?? '').replace(/[{}]/g, '').toLowerCase())
  if (!type) {
    sheet.warnings.add(FOREIGN)
    return null
  }
  const data = sheet.relsOf(path).get(attrs.get('id') ?? '')?.target
  const own = (name: string): string | undefined => properties?.attrs.get(name)
  const bytes = data === undefined ? null : sheet.getBin(data)
  const control = activeXRecord(type, bytes, own('linkedCell'), own('listFillRange'))
  const kept = keep(element)
  const ocx = kept && { ...kept, ...(bytes && bytes.length < MOST_BYTES && { bytes: bytes.toBase64() }) }
  return {
    kind: 'control',
    id: '',
    name: element.attrs.get('name') ?? '',
    ...placed,
    control,
    ...(ocx && { ocx }),
  }
}

/** The elements of a sheet's controls. */
export function controlElements({ part }: SheetReading): XmlNode[] {
  // Newer programs may keep the whole list from older ones.
  const holder = [part, kid(kid(part, 'AlternateContent'), 'Choice')].map(place => kid(place, 'controls')).find(Boolean)
  return holder ? controlsIn(holder) : []
}

/** The controls of a sheet that have parts; `keep` gives what has to go back of one. */
export function readActiveX(
  sheet: SheetReading,
  places: SheetPlaces,
  keep: (element: XmlNode) => ControlObject['ocx'],
): ControlObject[] {
  const found: ControlObject[] = []
  for (const element of controlElements(sheet)) {
    try {
      const own = controlOf(sheet, element, places, keep)
      if (own) found.push({ ...own, name: own.name || `${own.control.type}${found.length + 1}` })
    } catch (failure) {
      sheet.warnings.add(UNREADABLE, failure)
    }
  }
  return found
}
