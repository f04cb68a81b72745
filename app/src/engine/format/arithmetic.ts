// The number formats of sums, differences, products and quotients, told from the formats of both sides: a date and 14
// days are a date, hours and hours go on past 24, three prices are money.
import { splitSections } from './code.ts'
import {
  type FormatKind,
  finerFormat,
  hoursFormat,
  kindOfFormat,
  showsDays,
  showsTimes,
  withDecimals,
  withFinerFractions,
} from './kinds.ts'

const isAmount = (kind: FormatKind): boolean => kind === 'money' || kind === 'unit'

/** Format of a day with a time of day behind it. */
const withTime = (day: string, time: string): string =>
  `${splitSections(day)[0]} ${kindOfFormat(time) === 'clock' ? time : 'h:mm'}`

type Operation = (a: string | null, b: string | null) => string | null

const plus: Operation = (a, b) => {
  const [kindA, kindB] = [kindOfFormat(a), kindOfFormat(b)]
  if (showsDays(b)) return showsDays(a) ? null : plus(b, a)
  if (kindA === 'day') return showsTimes(b) ? withTime(a!, b!) : a
  if (kindA === 'moment') return a
  // Later than a time of day is another one; hours and hours are more hours.
  if (showsTimes(a) && showsTimes(b)) return kindA === 'clock' ? a : kindB === 'clock' ? b : hoursFormat(a!)
  if (showsTimes(a) || showsTimes(b)) return showsTimes(a) ? a : b
  if (isAmount(kindA) && kindA === kindB) return finerFormat(a!, b!)
  if (isAmount(kindA) || isAmount(kindB)) {
    const [own, other] = kindA === 'money' || !isAmount(kindB) ? [a!, b] : [b!, a]
    return other === null ? own : withDecimals(own)
  }
  if (kindA === 'share' && kindB === 'share') return a!.length < b!.length ? b : a
  const finer = a && withFinerFractions(a)
  return finer && b && withFinerFractions(b) === finer ? finer : null
}

const minus: Operation = (a, b) => {
  const [kindA, kindB] = [kindOfFormat(a), kindOfFormat(b)]
  if (showsDays(b)) {
    // Days lie between days, hours and minutes between moments.
    return kindA === 'moment' && kindB === 'moment' ? '[h]:mm' : null
  }
  if (kindA === 'moment' || (kindA === 'day' && !showsTimes(b))) return a
  if (kindA === 'day') return withTime(a!, b!)
  if (showsTimes(a) && showsTimes(b)) {
    if (kindA === 'time') return a
    return kindB === 'time' ? a : hoursFormat(a!).replace('[h]', 'h')
  }
  return plus(a, b)
}

/** Three prices are money, and so are hours at a price; prices by prices are nothing that people write. */
const times: Operation = (a, b) => {
  const [kindA, kindB] = [kindOfFormat(a), kindOfFormat(b)]
  if (kindA === 'money' || kindB === 'money') return kindA === kindB ? null : withDecimals(kindA === 'money' ? a! : b!)
  return isAmount(kindA) === isAmount(kindB) ? null : withDecimals(isAmount(kindA) ? a! : b!)
}

/** Money for each piece is money, and hours for each day or kilometre are hours. */
const dividedBy: Operation = (a, b) => {
  const [kindA, kindB] = [kindOfFormat(a), kindOfFormat(b)]
  if (showsTimes(a)) return kindB === 'any' || kindB === 'number' ? hoursFormat(a!) : null
  return isAmount(kindA) && !isAmount(kindB) ? withDecimals(a!) : null
}

const OPERATIONS: ReadonlyMap<string, Operation> = new Map([
  ['+', plus],
  ['-', minus],
  ['*', times],
  ['/', dividedBy],
])

/**
 * The number format of a + b, a - b, a * b or a / b for values of two formats; null is General,
 * which all other operators get. As an operand, null is nothing or a whole number, and General any other number.
 */
export const formatOfOperation = (operator: string, a: string | null, b: string | null): string | null =>
  OPERATIONS.get(operator)?.(a, b) ?? null
