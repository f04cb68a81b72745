// How values of the data model show, and the number formats that a measure can have.
import type { DaxValue } from '../../../engine/data/model/index.ts'
import { formatValue } from '../../../engine/format/index.ts'

type FormatId = 'general' | 'number' | 'currency' | 'percent' | 'date'

export interface MeasureFormat {
  id: FormatId
  /** Decimal places. */
  d: number
  /** Whether thousands are separated. */
  sep: boolean
}

const decimals = (d: number): string => (d > 0 ? `.${'0'.repeat(d)}` : '')

/** The categories of formats, in the order of their list. */
export const FORMATS: readonly { id: FormatId; label: string; code: (d: number, sep: boolean) => string }[] = [
  { id: 'general', label: 'General', code: () => '' },
  { id: 'number', label: 'Number', code: (d, sep) => (sep ? '#,##0' : '0') + decimals(d) },
  { id: 'currency', label: 'Currency', code: d => `$#,##0${decimals(d)}` },
  { id: 'percent', label: 'Percentage', code: d => `0${decimals(d)}%` },
  { id: 'date', label: 'Date', code: () => 'm/d/yyyy' },
]

/** What a measure's number format stands for. */
export function fmtKind(code = ''): MeasureFormat {
  if (code === '') return { id: 'general', d: 2, sep: true }
  const d = /\.(0+)/.exec(code)?.[1]?.length ?? 0
  if (code.endsWith('%')) return { id: 'percent', d, sep: false }
  if (code.startsWith('$')) return { id: 'currency', d, sep: true }
  if (/[dmy]/.test(code)) return { id: 'date', d: 0, sep: false }
  return { id: 'number', d, sep: code.includes(',') }
}

/** A value as people read it; without a format a number that is not whole has two decimals. */
export function show(value: DaxValue | undefined, code = ''): string {
  if (value === null || value === undefined || value === '') return '(blank)'
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  if (typeof value === 'string') return value
  return formatValue(value, code || (Number.isInteger(value) ? '#,##0' : '#,##0.00')).text
}
