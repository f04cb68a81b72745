// Built-in functions on numbers, and the conversions between kinds of value.
import { ERR, ERROR_CODES } from '../../../core/index.ts'
import {
  coerceTo,
  errorCode,
  roundHalfEven,
  scalar,
  toBool,
  toCurrency,
  toDate,
  toInt,
  toNumber,
  toStr,
} from '../convert.ts'
import { fail } from '../errors.ts'
import { VDate } from '../macro-values.ts'
import { def } from './registry.ts'
import { intOr } from './text.ts'

def('cstr', 'expression', ([v], rt) => toStr(v, rt))
def('cint', 'expression', ([v], rt) => coerceTo('integer', v, rt))
def('clng clnglng clngptr', 'expression', ([v], rt) => coerceTo('long', v, rt))
def('cbyte', 'expression', ([v], rt) => coerceTo('byte', v, rt))
def('cdbl csng cdec', 'expression', ([v], rt) => toNumber(v, rt))
def('ccur', 'expression', ([v], rt) => toCurrency(toNumber(v, rt)))
def('cbool', 'expression', ([v], rt) => toBool(v, rt))
def('cdate cvdate', 'expression', ([v], rt) => toDate(v, rt))
def('datevalue', 'date', ([v], rt) => new VDate(Math.floor(toDate(v, rt).v)))
def('timevalue', 'time', ([v], rt) => {
  const serial = toDate(v, rt).v
  return new VDate(serial - Math.floor(serial))
})
def('cvar', 'expression', ([v], rt) => scalar(v, rt))
def('cverr', 'expression', ([v], rt) => ERROR_CODES.get(errorCode(toInt(v, rt))) ?? ERR.VALUE)

def('int', 'number', ([n], rt) => Math.floor(toNumber(n, rt)))
def('fix', 'number', ([n], rt) => Math.trunc(toNumber(n, rt)) + 0)
def('abs', 'number', ([n], rt) => Math.abs(toNumber(n, rt)))
def('sgn', 'number', ([n], rt) => Math.sign(toNumber(n, rt)) + 0)
def('sqr', 'number', ([v], rt) => {
  const n = toNumber(v, rt)
  if (n < 0) throw fail.badCall()
  return Math.sqrt(n)
})
def('exp', 'number', ([n], rt) => Math.exp(toNumber(n, rt)))
def('log', 'number', ([v], rt) => {
  const n = toNumber(v, rt)
  if (n <= 0) throw fail.badCall()
  return Math.log(n)
})
def('sin', 'number', ([n], rt) => Math.sin(toNumber(n, rt)))
def('cos', 'number', ([n], rt) => Math.cos(toNumber(n, rt)))
def('tan', 'number', ([n], rt) => Math.tan(toNumber(n, rt)))
def('atn', 'number', ([n], rt) => Math.atan(toNumber(n, rt)))
def('round', 'number numdigitsafterdecimal', ([n, digits], rt) => {
  const factor = 10 ** intOr(digits, 0, rt)
  const number = toNumber(n, rt)
  return Number.isFinite(number * factor) ? roundHalfEven(Number((number * factor).toPrecision(15))) / factor : number
})
def('rnd', 'number', () => Math.random())

const lowByte = (n: number): number => Math.min(255, n)
def('rgb', 'red green blue', ([r, g, b], rt) => {
  const parts = [r, g, b].map(v => toInt(v, rt))
  if (parts.some(n => n < 0)) throw fail.badCall()
  return lowByte(parts[0]!) + lowByte(parts[1]!) * 256 + lowByte(parts[2]!) * 65_536
})
const OLD_COLORS = [
  0, 8388608, 32768, 8421376, 128, 8388736, 32896, 12632256, 8421504, 16711680, 65280, 16776960, 255, 16711935, 65535,
  16777215,
]
def('qbcolor', 'color', ([n], rt) => OLD_COLORS[toInt(n, rt)] ?? 0)
