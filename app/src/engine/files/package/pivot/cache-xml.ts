// The cache of a pivot table: what its source holds, for programs that show the table before they read the source.

import { esc, HDR, markedText, tag } from '../../../core/xml.ts'
import type { PivotSource } from '../../../data/pivot/index.ts'
import type { CellValue } from '../../../types.ts'
import { MAIN, R, X14 } from '../namespaces.ts'
import { encodeRange } from '../references.ts'
import { isoDate, numText } from './dates.ts'
import type { FieldProfile } from './fields.ts'

/** The element of a value. */
function sharedItemXml(value: CellValue, isDate: boolean): string {
  if (value === null || value === '') return '<m/>'
  if (typeof value === 'number') return isDate ? `<d v="${isoDate(value)}"/>` : `<n v="${numText(value)}"/>`
  if (typeof value === 'boolean') return `<b v="${value ? 1 : 0}"/>`
  return tag('s', { v: markedText(String(value)) })
}

function sharedItems(field: FieldProfile): string {
  const { hasText, hasBool, hasBlank, numbers, dates, isWhole, isLong, items } = field
  const hasWords = hasText || hasBool
  const kinds = [hasWords, numbers, dates].filter(Boolean).length
  const yes = (is: unknown): '1' | undefined => (is ? '1' : undefined)
  const no = (is: unknown): '0' | undefined => (is ? undefined : '0')
  const attributes = {
    containsSemiMixedTypes: no(hasWords || hasBlank),
    containsNonDate: no(hasWords || numbers),
    containsDate: yes(dates),
    containsString: no(hasWords),
    containsBlank: yes(hasBlank),
    containsMixedTypes: yes(kinds > 1),
    containsNumber: yes(numbers),
    containsInteger: yes(numbers && isWhole),
    minValue: numbers ? numText(numbers.min) : undefined,
    maxValue: numbers ? numText(numbers.max) : undefined,
    minDate: dates ? isoDate(dates.min) : undefined,
    maxDate: dates ? isoDate(dates.max) : undefined,
    longText: yes(isLong),
    count: items?.length,
  }
  const listed = (items ?? []).map(({ value }) => sharedItemXml(value, field.isDate(value)))
  return tag('sharedItems', attributes, listed.join(''))
}

function groupXml(field: FieldProfile, base: number): string {
  if (!field.group) return ''
  const { lo, hi } = field.days
  const labels = field.groupLabels()
  const range = tag('rangePr', { groupBy: field.group, startDate: isoDate(lo), endDate: isoDate(hi) })
  const items = tag(
    'groupItems',
    { count: labels.length },
    labels.map(label => tag('s', { v: markedText(label) })).join(''),
  )
  return tag('fieldGroup', { base }, range + items)
}

export interface CacheOptions {
  pivotCacheId: number
  refreshed: string
  /** Number of a number format in the package. */
  numFmtId: (code: string) => number
  /** Name of the table behind the pivot table, when it is one. */
  table: string | undefined
}

export function cacheXml(source: PivotSource, profiles: readonly FieldProfile[], options: CacheOptions): string {
  const { pivotCacheId, refreshed, numFmtId, table } = options
  const range = source.range && encodeRange(source.range)
  const ref = range?.includes(':') ? range : `${range}:${range}`
  const place = tag('worksheetSource', table === undefined ? { ref, sheet: source.sheet?.name } : { name: table })
  const fieldsXml = profiles.map((profile, i) =>
    tag(
      'cacheField',
      { name: markedText(profile.fileName), numFmtId: numFmtId(profile.fmt) },
      sharedItems(profile) + groupXml(profile, i),
    ),
  )
  const extension = tag(
    'ext',
    { uri: '{725AE2AE-9491-48be-B2B4-4EB974FC3084}', 'xmlns:x14': X14 },
    tag('x14:pivotCacheDefinition', { pivotCacheId }),
  )
  return (
    HDR +
    tag(
      'pivotCacheDefinition',
      {
        xmlns: MAIN,
        'xmlns:r': R,
        'r:id': 'rId1',
        refreshOnLoad: '1',
        refreshedBy: 'Quintabel',
        refreshedDate: refreshed,
        createdVersion: '6',
        refreshedVersion: '6',
        minRefreshableVersion: '3',
        recordCount: source.size,
      },
      tag('cacheSource', { type: 'worksheet' }, place) +
        tag('cacheFields', { count: profiles.length }, fieldsXml.join('')) +
        tag('extLst', {}, extension),
    )
  )
}

/** The records in pieces: there may be many. */
export function recordsXml(source: PivotSource, profiles: readonly FieldProfile[]): string[] {
  const start = `${HDR}<pivotCacheRecords xmlns="${esc(MAIN)}" xmlns:r="${esc(R)}" count="${source.size}">`
  const columns = profiles.map((profile, at) => {
    const values = source.values(at)
    const { codes } = profile
    return (i: number): string =>
      codes ? `<x v="${codes[i]}"/>` : sharedItemXml(values[i]!, profile.isDate(values[i]!))
  })
  const records = Array.from({ length: source.size }, (_, i) => `<r>${columns.map(xml => xml(i)).join('')}</r>`)
  return [start, ...records, '</pivotCacheRecords>']
}
