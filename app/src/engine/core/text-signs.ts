// The two signs that differ between delimited texts: where fields are cut, and what parts a number from its decimals.
// Where the comma is the decimal sign, programs cut at semicolons.

export interface TextSigns {
  readonly separator: string
  readonly decimal: '.' | ','
}
export const COMMAS: TextSigns = { separator: ',', decimal: '.' }
export const TABS: TextSigns = { separator: '\t', decimal: '.' }

/** Some programs name the separator in a first line of its own, as in "sep=;". */
export const NAMED_SEPARATOR = /^"?sep=(.)"?(?:\r?\n|\r|$)/i

/** Lines that are looked at to find the separator, and characters of very long ones. */
const MOST_LINES = 20
const MOST_CHARACTERS = 200_000

/** How often some signs stand in the first lines of a text, quoted fields apart; blank lines are left out. */
function countsIn(text: string, signs: string): number[][] {
  const lines: number[][] = []
  const end = Math.min(text.length, MOST_CHARACTERS)
  const none = [...signs].map(() => 0)
  let counts = [...none]
  let start = 0
  let isQuoted = false
  for (let i = 0; i <= end && lines.length < MOST_LINES; i++) {
    const sign = text[i]
    if (sign === '"') isQuoted = !isQuoted
    else if (i === end || (!isQuoted && (sign === '\n' || (sign === '\r' && text[i + 1] !== '\n')))) {
      if (text.slice(start, i).trim() !== '') lines.push(counts)
      counts = [...none]
      start = i + 1
    } else if (!isQuoted && signs.includes(sign!)) counts[signs.indexOf(sign!)]!++
  }
  return lines
}

/** Beside this many numbers with one decimal sign, a number with the other is a slip. */
const NUMBERS_A_SLIP = 10

// No number has two decimal commas: 2,748,109 people live in one town, and 709,037 in another.
const GROUPED =
  /(?<=^|[;"\r\n])[^;"\r\n\d]{0,6}\d{1,3}(?:(?:[,'’\u00a0\u202f ]\d{3})+\.\d|(?:,\d{3}){2,}(?=\s*(?:[;"\r\n]|$)))/g
/** A whole field between semicolons that is one of some numbers, also with a currency or a percent sign. */
const between = (numbers: string): RegExp =>
  new RegExp(`(?<=^|[;"\\r\\n])\\s*(?:\\p{Sc}\\s?)?[-+]?(?:${numbers})\\s*(?=[;"\\r\\n%\\p{Sc}]|$)`, 'gu')
// Three digits may be thousands, but not behind a 0.
const WITH_COMMA = between("\\d+(?:[.'’\u00a0\u202f ]\\d{3})*,(?:\\d{1,2}|\\d{4,})|0,\\d+")
const WITH_POINT = between('\\d+\\.(?:\\d{1,2}|\\d{4,})|0\\.\\d+')

/** The decimal sign between semicolons: the comma, unless numbers such as 1,234.56 or 2.5 say otherwise. */
export function decimalOf(text: string): '.' | ',' {
  for (let at = 0; at < text.length; at += MOST_CHARACTERS) {
    const part = text.slice(at, at + MOST_CHARACTERS)
    const count = (numbers: RegExp): number => part.match(numbers)?.length ?? 0
    const [grouped, commas, points] = [count(GROUPED), count(WITH_COMMA), count(WITH_POINT)]
    // The first decimals tell.
    if (grouped + commas + points > 0) return grouped > commas || points > commas * NUMBERS_A_SLIP ? '.' : ','
  }
  return ','
}

/** A whole field between tabs that is one of some numbers, also with a currency, a percent sign or a unit. */
const fieldOf = (...numbers: string[]): RegExp =>
  new RegExp(
    `(?<=^|[\\t\\r\\n"]) *(?:\\p{Sc}\\s?)?(?:[-+−–] ?)?(?:${numbers.join('|')})-?(?:[^\\S\\t\\r\\n]?(?:%|\\p{Sc}|\\p{L}{1,3}[²³]?))?(?= *(?:$|[\\t\\r\\n"]))`,
    'gu',
  )
/**
 * Between tabs, numbers that can only have a decimal comma (1,2 may be two answers), and those with a decimal point. No
 * price ends in three decimals such as 220.500 €.
 */
const COMMA_FIELD = fieldOf(
  '\\d+,(?:\\d\\d|\\d{4,}|\\d+[eE][-+]?\\d+)',
  '\\d\\d+,\\d',
  '0,\\d+',
  "\\d{1,3}(?:[.'’\u00a0\u202f ]\\d{3})+,\\d+",
  "\\d{1,3}(?:[.'’\u00a0\u202f ]?\\d{3})*,[-–—]{1,2}",
  '[1-9]\\d{0,2}(?:\\.\\d{3})*\\.\\d00(?=\\s?(?:\\p{Sc}|EUR))',
  '(?<=\\p{Sc}\\s?)[1-9]\\d{0,2}(?:\\.\\d{3})*\\.\\d00',
)
const POINT_FIELD = fieldOf('\\d+\\.(?:\\d{1,2}|\\d{4,})', '0\\.\\d+', '\\d{1,3}(?:,\\d{3})+\\.\\d+')
/** Several answers to a question: 1,3,4. */
const PICKED = /(?<=^|[\t\r\n"])\d{1,2}(?:,\d{1,2}){2,}(?=$|[\t\r\n"])/g
/** Fewer such numbers may be anything else. */
const LEAST_COMMAS = 3
/** Cents below ten: two answers to a question, 3,12, don't look so. */
const FEW_CENTS = /\d,0\d(?!\d)/

/** The signs of a text with tabs: instruments, pages and other programs write numbers as people do in their country. */
export function tabsIn(text: string): TextSigns {
  const start = text.slice(0, MOST_CHARACTERS)
  const commas = start.match(COMMA_FIELD)?.length ?? 0
  const points = start.match(POINT_FIELD)?.length ?? 0
  // Beside each price, 12,05, there may be a day or a time with a point.
  const areMore = commas > points || (commas === points && FEW_CENTS.test(start))
  const areDecimal = commas >= LEAST_COMMAS && areMore && commas >= NUMBERS_A_SLIP * (start.match(PICKED)?.length ?? 0)
  return areDecimal ? { ...TABS, decimal: ',' } : TABS
}

/** Fields in quotes between commas, and a number with a decimal point there. */
const QUOTED_FIELD = /(?<=^|[,\r\n])"[^"\r\n]*"(?=$|[,\r\n])/g
const POINT_BETWEEN_COMMAS = /(?<=^|[,\r\n])(?:[-+]?\d+\.\d+|"[-+]?\d+\.\d+")(?=$|[,\r\n])/g

/** The signs of a text cut at commas: some banks and web services put amounts such as "1.250,00" in quotes there. */
function commasIn(text: string): TextSigns {
  const start = text.slice(0, MOST_CHARACTERS)
  const quoted = start.match(QUOTED_FIELD)?.join('\n') ?? ''
  const points = start.match(POINT_BETWEEN_COMMAS)?.length ?? 0
  const isSlip = points * NUMBERS_A_SLIP <= (quoted.match(COMMA_FIELD)?.length ?? 0)
  const areDecimal = FEW_CENTS.test(quoted) && isSlip && tabsIn(quoted).decimal === ','
  return areDecimal ? { ...COMMAS, decimal: ',' } : COMMAS
}

/**
 * The line from which on all have as many of a sign, and more than those above: banks put lines such as Account;1234 on
 * top of a list. Infinity when there is none.
 */
function listBegins(lines: readonly (readonly number[])[], sign: number): number {
  const count = lines.at(-1)?.[sign] ?? 0
  const begin = lines.findIndex(counts => counts[sign]! >= count)
  const isList = count > 0 && lines.length - begin > 1 && lines.slice(begin).every(counts => counts[sign] === count)
  return isList ? begin : Number.POSITIVE_INFINITY
}

/**
 * The signs of a text: semicolons or tabs cut it when each of its first lines has as many of them, else what is
 * usual for its kind of file does.
 */
export function signsOf(text: string, usual: TextSigns): TextSigns {
  const counted = countsIn(text, ';\t,')
  // Titles above a table hold none of them.
  const lines = counted.slice(counted.findIndex(counts => counts.some(count => count > 0)))
  const [first] = lines
  const cuts = (i: number): boolean => first![i]! > 0 && lines.every(counts => counts[i] === first![i])
  // A single line with commas, too, may be cut at either.
  const isUsual = !first || (lines.length === 1 && first[2]! > 0)
  // Two columns are too few to tell.
  const isBelow = lines.at(-1)?.[0] !== 1 && listBegins(lines, 0) < listBegins(lines, 2)
  if (!isUsual && (cuts(0) || isBelow)) return { separator: ';', decimal: decimalOf(text) }
  return usual.separator === '\t' || (!isUsual && cuts(1)) ? tabsIn(text) : commasIn(text)
}

const NUMBER = /^([-+−–]?)([1-9]\d{0,2}(?:\.\d{3})+|\d*)(?:,(\d*))?((?:[eE][-+]?\d+)?\s?%?)$/

function plainWithPoint(field: string): string | null {
  const m = NUMBER.exec(field)
  if (!m || !/\d/.test(field)) return null
  const [, sign = '', whole = '', decimals, rest = ''] = m
  return sign + whole.replaceAll('.', ',') + (decimals === undefined ? '' : `.${decimals}`) + rest
}

/**
 * An amount: perhaps in brackets, which say less than 0, and with its currency; some programs write a minus behind it.
 */
const AMOUNT =
  /^(\()?((?:[-+−–]?(?:\p{Sc}|CHF)\s?)?)(.*?)(\s?\p{Sc}|\s[A-Z]{3})?(?:(\))|(?<=[.,]\d+(?:\s?\p{Sc})?)(-))?$/su
/** +420 601 234 567 is a telephone number as people abroad dial it, and +1 250 000 an amount. */
export const PHONE_ABROAD = /^\+[1-9]\d{0,2}(?:[ \u00a0\u202f]\d{3}){3}$/
/** What parts thousands in some countries; points do, too. */
export const SPACED_GROUP = /(?<=\d)['’ \u00a0\u202f](?=\d{3}(?!\d))/g

/** In 89,- and 1 250,– a dash stands for the cents. */
const DASH_FOR_CENTS = /(?<=\d),[-–—]{1,2}(?!\d)/

/** Accounting formats put the currency apart from an amount in brackets: $ (5.00), (5.00) €. */
const APART: readonly [RegExp, together: string][] = [
  [/^(\p{Sc}|CHF)\s*\((.+)\)$/u, '($1$2)'],
  [/^\((.+)\)\s*(\p{Sc}|CHF)$/u, '($1 $2)'],
]
/** An amount in brackets with its currency in them, as people type it; any other text as it is. */
export const joinedAmount = (text: string): string =>
  text.includes('(') ? APART.reduce((joined, [pattern, together]) => joined.replace(pattern, together), text) : text

/**
 * Banks and accounting formats put a minus apart from an amount: - 5.00 €. Without cents and
 * currency it may be the dash of a list.
 */
const MINUS_APART = /^\s*[-−–]\s+(?=(?:(?:\p{Sc}|CHF)\s?)?\d)(?=.*(?:[.,]\d\d(?!\d)|\p{Sc}|CHF))/u
/** An amount of a list with its minus right before it; any other text as it is. */
export const withNearMinus = (text: string): string => text.replace(MINUS_APART, '-')

/** The lap 4:25,6, or 1:02:30,5. */
const LAP = /^(\d{1,4}(?::[0-5]\d){1,2}),(\d+)$/

/**
 * A number with a decimal comma as it is typed here, 1.234,5 as 1,234.5, also a time, an amount with its currency and
 * one with blanks around it; null for any other text.
 */
export function withPoint(field: string): string | null {
  // Most texts are words.
  if (!/\d/.test(field)) return null
  const text = withNearMinus(joinedAmount(field.trim())).replace(DASH_FOR_CENTS, '')
  if (LAP.test(text)) return text.replace(',', '.')
  const plain = plainWithPoint(text)
  if (plain !== null) return plain
  if (PHONE_ABROAD.test(text)) return null
  const [, open = '', before = '', number = '', after = '', close = '', minus = ''] = AMOUNT.exec(text) ?? []
  const typed = plainWithPoint(number.replace(SPACED_GROUP, '.'))
  if (typed === null || (open === '') !== (close === '')) return null
  return minus + open + before + typed + after + close
}

/**
 * Whether some numbers part their thousands by points: 850, 1.250 and 1.100. As decimals either all would have three of
 * them, or none would end in 0.
 */
export function havePoints(numbers: readonly string[]): boolean {
  const plain = numbers.map(text => text.replace(/[\s\p{Sc}]/gu, ''))
  const pointed = plain.filter(text => /^[-+]?\d*\.\d+$/.test(text))
  const areThousands = pointed.every(text => /^[-+]?[1-9]\d{0,2}\.\d{3}$/.test(text))
  return (
    areThousands &&
    pointed.filter(text => text.endsWith('0')).length > 1 &&
    plain.some(text => /^[1-9]\d\d$/.test(text))
  )
}

/** The same for a number of a list. Its minus stays behind it: that tells how whole numbers beside it are written. */
export function listedWithPoint(field: string): string | null {
  const typed = withPoint(field)
  return typed?.startsWith('-') && /^\s*[\d.,]+-\s*$/.test(field) ? `${typed.slice(1)}-` : typed
}

/** Between decimal commas, 2.5 is a date or the number of a chapter. */
const POINTED = /^[-+]?\d*\.\d+$/

/** A field of a text as it is typed here; null for one that stays as it is. */
export function typedField(field: string, decimal: TextSigns['decimal']): string | null {
  if (decimal === '.') return field
  return listedWithPoint(field) ?? (POINTED.test(field) ? null : field)
}

/** A number that shows with a decimal point as it reads with a comma. */
export const withComma = (shown: string): string => shown.replace(/[.,]/g, sign => (sign === '.' ? ',' : '.'))
