// What a package says about itself besides its contents: title, author and dates, the program that saved
// it, and the properties that people or other programs added.

import { esc, HDR, kid, parse, tag, textOf, type XmlNode } from '../../core/xml.ts'
import type { CustomProperty } from '../../workbook/custom-properties.ts'
import type { WorkbookProps } from '../../workbook/records.ts'

const CORE = 'docProps/core.xml'
const APP = 'docProps/app.xml'
const CUSTOM = 'docProps/custom.xml'
export const PROPERTY_PARTS = { core: CORE, app: APP, custom: CUSTOM }

/** Fields of the workbook's properties by the element that holds them. */
const OPTIONAL = [
  ['subject', 'subject'],
  ['keywords', 'keywords'],
  ['category', 'category'],
  ['status', 'contentStatus'],
  ['comments', 'description'],
] as const

/** Reads the core properties; without them the workbook is as new. */
export function readCoreProperties(xml: string | null): WorkbookProps {
  const props: WorkbookProps = { title: '', author: '', created: new Date().toISOString() }
  if (xml === null) return props
  const part = parse(xml)
  const text = (name: string): string => textOf(kid(part, name))
  props.title = text('title')
  props.author = text('creator')
  props.created = text('created') || props.created
  for (const [field, name] of OPTIONAL) {
    const value = text(name)
    if (value) props[field] = value
  }
  return props
}

/** Whether this program was the last one that saved a package. */
export const isOwnPackage = ({ get }: { get(path: string): string | null }): boolean =>
  /<(?:[\w.-]+:)?Application>([^<]*)/.exec(get(APP) ?? '')?.[1] === 'Quintabel'

/** Dates, and times with their zone, as files have them. */
const TIME = /^\d{4}-\d\d-\d\d(?:T\d\d:\d\d:\d\d(?:\.\d+)?(?:Z|[+-]\d\d:\d\d))?$/

const textField = (props: WorkbookProps, field: string): string => {
  const value = props[field]
  return typeof value === 'string' ? value : ''
}

export function corePropertiesXml(props: WorkbookProps, author: string, now: Date): string {
  const toSecond = (time: string): string => time.replace(/\.\d+Z$/, 'Z')
  const element = (name: string, text: string): string => (text ? tag(name, {}, esc(text)) : '')
  const always = (name: string, text: string): string => `<${name}>${esc(text)}</${name}>`
  const date = (name: string, time: string): string => tag(name, { 'xsi:type': 'dcterms:W3CDTF' }, esc(toSecond(time)))
  return (
    HDR +
    tag(
      'cp:coreProperties',
      {
        'xmlns:cp': 'http://schemas.openxmlformats.org/package/2006/metadata/core-properties',
        'xmlns:dc': 'http://purl.org/dc/elements/1.1/',
        'xmlns:dcterms': 'http://purl.org/dc/terms/',
        'xmlns:dcmitype': 'http://purl.org/dc/dcmitype/',
        'xmlns:xsi': 'http://www.w3.org/2001/XMLSchema-instance',
      },
      element('dc:title', props.title) +
        element('dc:subject', textField(props, 'subject')) +
        always('dc:creator', props.author || author) +
        element('cp:keywords', textField(props, 'keywords')) +
        element('dc:description', textField(props, 'comments')) +
        always('cp:lastModifiedBy', author) +
        date('dcterms:created', TIME.test(props.created) ? props.created : now.toISOString()) +
        date('dcterms:modified', now.toISOString()) +
        element('cp:category', textField(props, 'category')) +
        element('cp:contentStatus', textField(props, 'status')),
    )
  )
}

/** What people say of a workbook besides: fields of the workbook's properties, and their elements. */
const ABOUT = [
  ['manager', 'Manager'],
  ['company', 'Company'],
  ['linkBase', 'HyperlinkBase'],
] as const
/** Earlier versions named the program's maker as the company of everybody who had none. */
const NO_COMPANY = 'KestrelBayWorkshops'

export function readAppProperties(xml: string | null): Record<string, string> {
  const part = xml === null ? undefined : parse(xml)
  const found = ABOUT.map(([field, name]): [string, string] => [field, textOf(kid(part, name))])
  return Object.fromEntries(found.filter(([, text]) => text !== '' && text !== NO_COMPANY))
}

export const appPropertiesXml = (props: WorkbookProps): string =>
  HDR +
  tag(
    'Properties',
    {
      xmlns: 'http://schemas.openxmlformats.org/officeDocument/2006/extended-properties',
      'xmlns:vt': 'http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes',
    },
    '<Application>Quintabel</Application><DocSecurity>0</DocSecurity><ScaleCrop>false</ScaleCrop>' +
      ABOUT.map(([field, name]) => {
        const text = textField(props, field)
        return text && tag(name, {}, esc(text))
      }).join('') +
      '<AppVersion>16.0300</AppVersion>',
  )

// ---- custom properties ----

export const readCustomProps = (part: XmlNode): CustomProperty[] =>
  part.children.flatMap(({ attrs, children: [value] }) => {
    const name = attrs.get('name')
    return name && value ? [{ name, type: value.name, value: textOf(value) }] : []
  })

const WHOLE = /^-?\d+$/
/** Values by their type. Programs take others for damage: those are written as texts. */
const VALUE_TYPES: ReadonlyMap<string, RegExp> = new Map([
  ['lpwstr', /^/],
  ['lpstr', /^/],
  ['bool', /^(?:true|false|0|1)$/],
  ['i4', WHOLE],
  ['i8', WHOLE],
  ['ui4', /^\d+$/],
  ['r8', /^-?\d+(?:\.\d+)?(?:e[+-]?\d+)?$/i],
  ['filetime', TIME],
  ['date', TIME],
])
const typeOf = ({ type, value }: CustomProperty): string => (VALUE_TYPES.get(type)?.test(value) ? type : 'lpwstr')

/** The whole part of custom properties. */
export function writeCustomProps(properties: readonly CustomProperty[]): string {
  const elements = properties.map((property, i) => {
    const type = typeOf(property)
    return tag(
      'property',
      { fmtid: '{D5CDD505-2E9C-101B-9397-08002B2CF9AE}', pid: i + 2, name: property.name },
      `<vt:${type}>${esc(property.value)}</vt:${type}>`,
    )
  })
  return (
    HDR.replace('\n', '\r\n') +
    tag(
      'Properties',
      {
        xmlns: 'http://schemas.openxmlformats.org/officeDocument/2006/custom-properties',
        'xmlns:vt': 'http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes',
      },
      elements.join(''),
    )
  )
}
