// Numbers written as text and read back from it.
import { decimalNumber, ERR, isErr, Matrix, numberOfText, wholePart } from '../../core/index.ts'
import { def, deref1, flag, lift1, num, numberOr, takes } from '../../evaluate/services.ts'
import { formatValue } from '../../format/index.ts'
import type { Value } from '../../types.ts'
import { text } from './characters.ts'

function asFormatted(value: Value, code: string): Value {
  if (value === undefined) return ''
  if (typeof value === 'number' || value === null) return formatValue(value ?? 0, code).text
  const s = text(value)
  if (isErr(s) || typeof value === 'boolean') return s
  // A text that reads as a number counts as that number.
  return formatValue(numberOfText(s) ?? s, code).text
}

def(
  'TEXT',
  ([value, format]) => {
    const code = text(format)
    return isErr(code) ? code : asFormatted(deref1(value), code || 'General')
  },
  { min: 2, max: 2, lift: 'all' },
)

def(
  'VALUE',
  ([arg]) => {
    const value = deref1(arg)
    if (typeof value === 'number') return value
    const s = text(value)
    if (isErr(s)) return s
    return (typeof value === 'boolean' ? null : numberOfText(s)) ?? ERR.VALUE
  },
  { min: 1, max: 1, lift: 'all' },
)

/** A separator; left out or empty it is the usual one. */
const separatorOr = (usual: string) => (v: Value) => (v === undefined ? usual : text(v))

def(
  'NUMBERVALUE',
  takes([text, separatorOr('.'), separatorOr(',')], ([s, decimal, group]) => {
    const plain = (group === '' ? s : s.replaceAll(group, '')).replace(decimal || '.', '.').replace(/\s/g, '')
    const digits = plain.replace(/%+$/, '')
    if (digits === '') return 0
    const value = decimalNumber(digits)
    return value === null ? ERR.VALUE : value / 100 ** (plain.length - digits.length)
  }),
  { lift: 'all' },
)

const MAX_DECIMALS = 100
const decimalPlaces = (count: number): string => (count >= 1 ? `.${'0'.repeat(count)}` : '')

def(
  'FIXED',
  takes([num, numberOr(2), flag], ([value, places, noCommas]) => {
    const count = wholePart(places)
    if (count > MAX_DECIMALS) return ERR.CALC
    return formatValue(value, (noCommas ? '0' : '#,##0') + decimalPlaces(count)).text
  }),
  { lift: 'all', emptyIsZero: true },
)
def(
  'DOLLAR',
  takes([num, numberOr(2)], ([value, places]) => {
    const count = wholePart(places)
    if (count > MAX_DECIMALS) return ERR.CALC
    const amount = `$#,##0${decimalPlaces(count)}`
    return formatValue(value, `${amount}_);(${amount})`).text.trim()
  }),
  { lift: 'all', emptyIsZero: true },
)

def('T', ([arg]) =>
  lift1(arg instanceof Matrix ? arg : deref1(arg), value => (typeof value === 'string' || isErr(value) ? value : '')),
)
