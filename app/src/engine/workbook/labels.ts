// Sensitivity labels: how confidential a workbook is. Files carry a label in their custom properties,
// where other programs may have put one of their own, too.
import { isColor } from '../core/colors.ts'
import { isSameName } from '../core/index.ts'
import { type CustomProperty, customPropertiesOf } from './custom-properties.ts'
import { isRecord } from './plain-data.ts'
import type { ForeignRecord } from './records.ts'
import type { Workbook } from './workbook.ts'

export interface SensitivityLabel extends ForeignRecord {
  name: string
  /** "#" and six digits. */
  color: string
  /** Printed on every page. */
  header: string
  footer: string
  /** When it was applied, and by whom. */
  set?: string
  by?: string
  /** The label came from another program, which knows it by this id. */
  source?: 'msip'
  msipId?: string
}

export interface OfferedLabel extends SensitivityLabel {
  desc: string
}

const offered = (name: string, color: string, header: string, footer: string, desc: string): OfferedLabel => ({
  name,
  color,
  header,
  footer,
  desc,
})

/** From the least to the most strict. */
export const DEFAULT_LABELS: readonly OfferedLabel[] = [
  offered('Public', '#4caf50', '', '', 'Anyone can see this, inside or outside your business.'),
  offered('General', '#4f8cc9', '', '', "Business information that isn't meant for the public."),
  offered(
    'Confidential',
    '#e8772e',
    'Confidential',
    '',
    'Sensitive business information. Share it only with people who need it.',
  ),
  offered(
    'Highly Confidential',
    '#d9534f',
    'Highly Confidential',
    'Do not share',
    'Very sensitive information. Only certain people should see it.',
  ),
]

const NEUTRAL = '#8a8f9a'
const NAME = 'Sensitivity'
const RECORD = 'Quintabel Sensitivity'
const PLAIN_NAMES = [NAME, 'Classification']
const OF_OTHERS = /^MSIP_Label_/i
/** Other programs also write the number of a label where its name should be. */
const NUMBER = /^[\da-f-]{36}$/i

const textOf = (value: unknown, longest = Infinity): string =>
  value === undefined || value === null ? '' : String(value).slice(0, longest)

/** A stored label within its limits. */
export function clean(record: ForeignRecord): SensitivityLabel {
  const { name, color, header, footer, set, by, source, msipId } = record
  const label: SensitivityLabel = {
    name: textOf(name, 60),
    color: isColor(color) ? color : NEUTRAL,
    header: textOf(header, 120),
    footer: textOf(footer, 120),
  }
  if (set) label.set = textOf(set)
  if (by) label.by = textOf(by, 80)
  return source === 'msip' && msipId ? { ...label, source, msipId: textOf(msipId) } : label
}

/** Value of a property by its name in any letter case; "" without one. */
const propertyNamed = (properties: readonly CustomProperty[], name: string): string =>
  properties.find(property => isSameName(property.name, name) && property.value)?.value ?? ''

function storedRecord(properties: readonly CustomProperty[]): ForeignRecord | null {
  try {
    const record: unknown = JSON.parse(propertyNamed(properties, RECORD))
    return isRecord(record) && typeof record.name === 'string' ? record : null
  } catch {
    return null
  }
}

/** The label that a file's properties describe; null without one. */
export function labelFromProps(properties: readonly CustomProperty[]): SensitivityLabel | null {
  const stored = storedRecord(properties)
  // A record without a name says that the label was taken off, whatever older properties say.
  if (stored) return textOf(stored.name).trim() ? clean(stored) : null
  for (const { name, value } of properties) {
    const id = /^MSIP_Label_([\da-f-]+)_Enabled$/i.exec(name)?.[1]
    const labelName = id && value.toLowerCase() === 'true' ? propertyNamed(properties, `MSIP_Label_${id}_Name`) : ''
    if (!id || !labelName || NUMBER.test(labelName)) continue
    const color = DEFAULT_LABELS.find(known => isSameName(known.name, labelName))?.color ?? NEUTRAL
    return { name: labelName, color, header: '', footer: '', source: 'msip', msipId: id }
  }
  const name = PLAIN_NAMES.map(plain => propertyNamed(properties, plain)).find(Boolean)
  if (!name) return null
  const { color, header, footer } = DEFAULT_LABELS.find(known => isSameName(known.name, name)) ?? clean({ name })
  return { name, color, header, footer }
}

/**
 * The properties to save with a workbook that has this label, or none. Those of labels that other programs gave stay as
 * they were read.
 */
export function propsToSave(properties: readonly CustomProperty[], label: ForeignRecord | null): CustomProperty[] {
  const kept = properties.filter(({ name }) => name !== NAME && name !== RECORD)
  const text = (name: string, value: string): CustomProperty => ({ name, type: 'lpwstr', value })
  if (label) {
    const { name, color, header, footer, set, by, source, msipId } = label
    const record = { name, color, header: textOf(header), footer: textOf(footer), set, by, source, msipId }
    return [...kept, text(NAME, textOf(name)), text(RECORD, JSON.stringify(record))]
  }
  // Without this the next opening would find the label again that was taken off.
  return labelFromProps(kept) ? [...kept, text(RECORD, '{"name":""}')] : kept
}

/** Gives a workbook another label, or takes it off. What other programs said of its label goes with the old one. */
export function setLabel(wb: Workbook, label: SensitivityLabel | null): void {
  wb.sensitivity = label
  wb.props['custom'] = customPropertiesOf(wb).filter(({ name }) => !OF_OTHERS.test(name))
  wb.props['ownLabel'] = true
}
/** Whether a part of a package that describes its label still holds. */
export const isLabelAsRead = ({ props }: Workbook): boolean => props['ownLabel'] !== true

/** The left, centre and right part of a page's header or footer, with the label's text in a free place. */
export function markHeaderFooter(
  parts: readonly [left: string, center: string, right: string],
  text: string,
): [left: string, center: string, right: string] {
  const [left, center, right] = parts
  if (!text) return [left, center, right]
  if (!center) return [left, text, right]
  return right ? [left, `${center} · ${text}`, right] : [left, center, text]
}
