// Date and time sections. The value is first rounded to the smallest unit the section shows, so
// that 0.999999 of a day reads 0:00 of the next one and never 23:60.
import { type CalendarDate, DAY_NAMES, LAST_DAY, MONTH_NAMES, SECONDS_A_DAY, serialToDate } from '../core/index.ts'
import type { SectionCode, Token } from './code.ts'
import { type DateNames, namesIn } from './languages.ts'

/** A moment as the parts of a section read it. */
interface Moment {
  /** Whole seconds since serial 0. */
  total: number
  /** Fraction of the second, as a whole number of the section's smallest unit. */
  fraction: number
  hour: number
  minute: number
  second: number
  date: CalendarDate
}
type Part = (t: Moment) => string

/** More digits of a second than a number can tell apart are shown as zeros. */
const MOST_DECIMALS = 9

const pad = (n: number, width: number) => (n < 10 && width === 2 ? `0${n}` : String(n).padStart(width, '0'))

const ENGLISH: DateNames = {
  days: DAY_NAMES,
  shortDays: DAY_NAMES.map(name => name.slice(0, 3)),
  months: MONTH_NAMES,
  shortMonths: MONTH_NAMES.map(name => name.slice(0, 3)),
}

const monthIn = ({ months, shortMonths }: DateNames): readonly Part[] => [
  t => String(t.date.m),
  t => pad(t.date.m, 2),
  t => shortMonths[t.date.m - 1]!,
  t => months[t.date.m - 1]!,
  t => months[t.date.m - 1]![0]!,
  t => months[t.date.m - 1]!,
]
const dayIn = ({ days, shortDays }: DateNames): readonly Part[] => [
  t => String(t.date.d),
  t => pad(t.date.d, 2),
  t => shortDays[t.date.wd]!,
  t => days[t.date.wd]!,
]
const YEAR: readonly Part[] = [t => pad(t.date.y % 100, 2), t => pad(t.date.y % 100, 2), t => String(t.date.y)]
const HOUR: readonly Part[] = [t => String(t.hour), t => pad(t.hour, 2)]
const HOUR_OF_12: readonly Part[] = [t => String(t.hour % 12 || 12), t => pad(t.hour % 12 || 12, 2)]
const MINUTE: readonly Part[] = [t => String(t.minute), t => pad(t.minute, 2)]
const SECOND: readonly Part[] = [t => String(t.second), t => pad(t.second, 2)]

/** How each letter is shown, by its number of repetitions; longer runs are shown as the last. */
const lettersFor = (twelve: boolean, names: DateNames): ReadonlyMap<string, readonly Part[]> =>
  new Map([
    ['y', YEAR],
    ['m', monthIn(names)],
    ['d', dayIn(names)],
    ['h', twelve ? HOUR_OF_12 : HOUR],
    ['M', MINUTE],
    ['s', SECOND],
  ])

function elapsed(letters: string): Part {
  const unit = letters[0] === 'h' ? 3600 : letters[0] === 'm' ? 60 : 1
  return t => pad(Math.floor(t.total / unit), letters.length)
}

/** Signs that print themselves. */
const PLAIN: ReadonlyMap<string, string> = new Map([
  ['dot', '.'],
  ['pct', '%'],
  ['comma', ','],
  ['slash', '/'],
])

/** The number of "0" places of a fraction of a second whose point is at `dot`. */
function fractionPlaces(tokens: readonly Token[], dot: number): number {
  const before = tokens[dot - 1]
  if (tokens[dot]?.k !== 'dot' || !before) return 0
  if (!((before.k === 'date' || before.k === 'elapsed') && before.v[0] === 's')) return 0
  let n = 0
  for (let next = tokens[dot + 1]; next?.k === 'ph' && next.v === '0'; next = tokens[dot + 1 + n]) n++
  return n
}

/** The layout of a date section; it gives null for moments that have no date: negative or past 9999. */
export function dateLayout({
  tokens,
  language,
}: Pick<SectionCode, 'tokens' | 'language'>): (value: number) => string | null {
  const hasDay = tokens.some(t => t.k === 'date' && t.v === 'd' && t.n <= 2)
  const letters = lettersFor(
    tokens.some(t => t.k === 'ampm'),
    language ? namesIn(language, hasDay) : ENGLISH,
  )
  const places = tokens.reduce((most, _, i) => Math.max(most, fractionPlaces(tokens, i)), 0)
  const decimals = Math.min(places, MOST_DECIMALS)
  const units = 10 ** decimals
  const parts: Part[] = []
  for (let i = 0; i < tokens.length; i++) {
    const token = tokens[i]!
    const zeros = fractionPlaces(tokens, i)
    if (zeros > 0) {
      parts.push(t => `.${pad(t.fraction, decimals).padEnd(places, '0').slice(0, zeros)}`)
      i += zeros
    } else if (token.k === 'date') {
      const forms = letters.get(token.v)!
      parts.push(forms[Math.min(token.n, forms.length) - 1]!)
    } else if (token.k === 'elapsed') parts.push(elapsed(token.v))
    else if (token.k === 'ampm') {
      const [am, pm] = token.v === 'AM/PM' ? ['AM', 'PM'] : token.lower ? ['a', 'p'] : ['A', 'P']
      parts.push(t => (t.hour < 12 ? am! : pm!))
    } else {
      const text = token.k === 'lit' || token.k === 'ph' ? token.v : PLAIN.get(token.k)
      if (text) parts.push(() => text)
    }
  }
  return value => {
    if (value < 0) return null
    const ticks = Math.round(value * SECONDS_A_DAY * units)
    const total = Math.floor(ticks / units)
    const day = Math.floor(total / SECONDS_A_DAY)
    if (!(day <= LAST_DAY)) return null
    const second = total - day * SECONDS_A_DAY
    const moment: Moment = {
      total,
      fraction: ticks % units,
      hour: Math.floor(second / 3600),
      minute: Math.floor(second / 60) % 60,
      second: second % 60,
      date: serialToDate(day),
    }
    let text = ''
    for (const part of parts) text += part(moment)
    return text
  }
}
