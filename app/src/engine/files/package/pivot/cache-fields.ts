// The fields of a pivot table's cache: what their items are, and how a file groups them.

import { kid, unx, type XmlNode } from '../../../core/xml.ts'
import { formatValue, isDateFormat } from '../../../format/index.ts'
import { uniqueColumnNames } from '../../../tables/index.ts'
import type { CellValue } from '../../../types.ts'
import { isOff, isOn } from '../reading.ts'
import { fromIsoDate } from './dates.ts'

/** A field of a cache. */
export interface CacheField {
  name: string
  /** Its name in the file, where no two fields have one. */
  fileName: string
  /** The source has another field of its name further left, which is the one that the name means. */
  isSecond?: boolean
  /** The values of its items. */
  items: CellValue[]
  isCalculated: boolean
  isInDatabase: boolean
  group?: {
    base: number | null
    hasParent: boolean
    by: string | undefined
    start: number | null
    isDiscrete: boolean
    labels: CellValue[]
  }
}

function sharedValue({ name, attrs }: XmlNode): CellValue {
  const v = attrs.get('v')
  switch (name) {
    case 'm':
      return null
    case 'n':
      return Number(v)
    case 'b':
      return isOn(v)
    case 'd':
      return fromIsoDate(v)
    default:
      return unx(v ?? '')
  }
}

export function cacheField(element: XmlNode): CacheField {
  const { attrs } = element
  const group = kid(element, 'fieldGroup')
  const range = kid(group, 'rangePr')?.attrs
  const base = group?.attrs.get('base')
  const name = unx(attrs.get('name') ?? '')
  return {
    name,
    fileName: name,
    items: kid(element, 'sharedItems')?.children.map(sharedValue) ?? [],
    isCalculated: attrs.has('formula'),
    isInDatabase: !isOff(attrs.get('databaseField')),
    ...(group && {
      group: {
        base: base === undefined ? null : Number(base),
        hasParent: group.attrs.has('par'),
        by: range?.get('groupBy'),
        start: fromIsoDate(range?.get('startDate')),
        isDiscrete: kid(group, 'discretePr') !== undefined,
        labels: kid(group, 'groupItems')?.children.map(sharedValue) ?? [],
      },
    }),
  }
}

/** What the items of a field are called, as its cache alone tells; `formats` are the number formats of the file. */
export function savedLabels(element: XmlNode, formats: ReadonlyMap<number, string>): string[] {
  const groups = kid(kid(element, 'fieldGroup'), 'groupItems')?.children ?? []
  const items = groups.length > 0 ? groups : (kid(element, 'sharedItems')?.children ?? [])
  const numFmt = formats.get(Number(element.attrs.get('numFmtId')))
  return items.map(item => {
    const value = sharedValue(item)
    if (value === null || value === '') return '(blank)'
    const isDate = item.name === 'd' && !isDateFormat(numFmt)
    return formatValue(value, isDate ? 'm/d/yyyy' : numFmt).text
  })
}

/** The fields by the names that their columns have in the source; files number those that are alike. */
export function namedAsSource(fields: readonly CacheField[], source: readonly string[]): CacheField[] {
  const fileNames = uniqueColumnNames(source)
  return fields.map((field, i) => {
    const name = source[i]
    if (name === undefined || fileNames[i]!.toLowerCase() !== field.fileName.toLowerCase()) return field
    return { ...field, name, isSecond: source.indexOf(name) < i }
  })
}
