// Criteria of COUNTIF and similar functions: a value, or a text such as >=10, <> or a*.
import {
  compareNumbers,
  compareTexts,
  ERR,
  ERROR_CODES,
  foldCase,
  hasTwoKeys,
  isErr,
  isSameNumber,
  numberKey,
  ORDER_TESTS,
  toNum,
} from '../core/index.ts'
import { deref1 } from '../evaluate/services.ts'
import type { Value } from '../types.ts'
import { plainText, wildcardRegex } from './wildcard.ts'

/** Whether a cell value meets a criterion; blanks are given as blank. */
export type Test = (v: Value) => boolean

const isBlank = (v: Value) => v === null || v === undefined

/** The number that a text stands for, when it stands for one. */
function numberIn(text: string): number | null {
  // Without a digit no text is a number, and most texts have none.
  if (!/\d/.test(text)) return null
  const n = toNum(text)
  return typeof n === 'number' ? n : null
}

/** The operator at the start of a criterion's text, "=" without one, and what follows it. */
function readOperator(criterion: string): [operator: string, operand: string] {
  const operator = /^(?:<=|>=|<>|[=<>])/.exec(criterion)?.[0]
  return operator ? [operator, criterion.slice(operator.length)] : ['=', criterion]
}

function numberTest(operator: string, operand: string, n: number): Test {
  const holds = ORDER_TESTS.get(operator)
  if (holds) return v => typeof v === 'number' && holds(compareNumbers(v, n))
  const isSame: Test = v => typeof v === 'number' && isSameNumber(v, n)
  return operator === '=' ? v => isSame(v) || v === operand : v => !isSame(v)
}

function textTest(operator: string, operand: string): Test {
  const holds = ORDER_TESTS.get(operator)
  if (holds) return v => typeof v === 'string' && holds(compareTexts(v, operand))
  const pattern = wildcardRegex(operand)
  const matches: Test = v => typeof v === 'string' && pattern.test(v)
  return operator === '=' ? matches : v => !matches(v)
}

function written(criterion: string): Test {
  const [operator, operand] = readOperator(criterion)
  if (operand === '') {
    if (operator === '=') return v => isBlank(v) || v === ''
    if (operator === '<>') return v => !isBlank(v) && v !== ''
  }
  const n = numberIn(operand)
  if (n !== null) return numberTest(operator, operand, n)
  const word = operand.toUpperCase()
  const error = ERROR_CODES.get(word)
  if (error) return operator === '=' ? v => v === error : v => v !== error
  if (word === 'TRUE' || word === 'FALSE') {
    const wanted = word === 'TRUE'
    return operator === '<>' ? v => v !== wanted : v => v === wanted
  }
  return textTest(operator, operand)
}

/**
 * The test that a criterion stands for. A reference to one cell counts as its value, an array as its
 * first element, a larger reference as #VALUE!: callers give an array's criteria one by one.
 */
export function makeCriteria(criteria: Value): Test {
  const wanted = deref1(criteria)
  if (typeof wanted === 'number') {
    const isSame = (n: number | null): boolean => n !== null && isSameNumber(n, wanted)
    return v => (typeof v === 'number' ? isSame(v) : typeof v === 'string' && isSame(numberIn(v)))
  }
  if (typeof wanted === 'boolean' || isErr(wanted)) return v => v === wanted
  return typeof wanted === 'string' || isBlank(wanted) ? written(String(wanted ?? '')) : v => v === ERR.VALUE
}

/**
 * The key under which `valueKey` files every value that an equality criterion can accept; null for
 * criteria that are no such equality. For an index of a column that many criteria are asked of: the
 * criterion's test still decides among the values filed there.
 */
export function criterionKey(criteria: Value): number | string | null {
  const wanted = deref1(criteria)
  if (typeof wanted === 'number') return soleKey(wanted)
  if (typeof wanted !== 'string') return null
  const [operator, operand] = readOperator(wanted)
  if (operator !== '=' || operand === '') return null
  const word = operand.toUpperCase()
  if (ERROR_CODES.has(word) || word === 'TRUE' || word === 'FALSE') return null
  const plain = numberIn(operand) ?? plainText(operand)
  return typeof plain === 'number' ? soleKey(plain) : valueKey(plain)
}

/** The key of all numbers that are the same as one; null when they have two. */
const soleKey = (n: number): number | null => (hasTwoKeys(n) ? null : numberKey(n))

/** The key of a cell value in an index that criteria are looked up in; null for values no such criterion accepts. */
export function valueKey(v: Value): number | string | null {
  const n = typeof v === 'string' ? numberIn(v) : v
  if (typeof n === 'number') return numberKey(n)
  return typeof v === 'string' ? foldCase(v) : null
}
