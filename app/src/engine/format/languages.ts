// Languages of dates: a code such as [$-407]dddd shows the names of days and months in the language that its number
// means, whatever language the program has.

/** Languages by the lowest ten bits of their numbers in files; the others tell countries and scripts apart. */
const LANGUAGES: ReadonlyMap<number, string> = new Map(
  Object.entries({
    ar: 0x01,
    bg: 0x02,
    ca: 0x03,
    zh: 0x04,
    cs: 0x05,
    da: 0x06,
    de: 0x07,
    el: 0x08,
    es: 0x0a,
    fi: 0x0b,
    fr: 0x0c,
    he: 0x0d,
    hu: 0x0e,
    is: 0x0f,
    it: 0x10,
    ja: 0x11,
    ko: 0x12,
    nl: 0x13,
    nb: 0x14,
    pl: 0x15,
    pt: 0x16,
    ro: 0x18,
    ru: 0x19,
    hr: 0x1a,
    sk: 0x1b,
    sq: 0x1c,
    sv: 0x1d,
    th: 0x1e,
    tr: 0x1f,
    id: 0x21,
    uk: 0x22,
    be: 0x23,
    sl: 0x24,
    et: 0x25,
    lv: 0x26,
    lt: 0x27,
    vi: 0x2a,
    eu: 0x2d,
    af: 0x36,
    hi: 0x39,
    ms: 0x3e,
    gl: 0x56,
  }).map(([tag, number]) => [number, tag]),
)

/** The language that a code means by its number or its tag, such as 407 or de-DE; null for English and unknown ones. */
export function languageOf(code: string): string | null {
  if (/^[0-9a-f]{3,8}$/i.test(code)) return LANGUAGES.get(Number.parseInt(code, 16) & 0x3ff) ?? null
  const tag = /^([a-z]{2})(?:-[a-z]{2,4})*$/i.exec(code)?.[1]?.toLowerCase()
  return tag && [...LANGUAGES.values()].includes(tag) ? tag : null
}

/** What a language calls days, from Sunday on, and months. */
export interface DateNames {
  readonly days: readonly string[]
  readonly shortDays: readonly string[]
  readonly months: readonly string[]
  readonly shortMonths: readonly string[]
}

const known = new Map<string, DateNames>()

/** The names of a language. Some call a month by another form behind the number of a day. */
export function namesIn(language: string, withDay: boolean): DateNames {
  const key = `${language} ${withDay}`
  const found = known.get(key)
  if (found) return found
  const texts = (count: number, options: Intl.DateTimeFormatOptions): string[] => {
    const format = new Intl.DateTimeFormat(language, { timeZone: 'UTC', ...options })
    // The first of January 2023 was a Sunday.
    const dates = Array.from({ length: count }, (_, i) =>
      Date.UTC(2023, count === 12 ? i : 0, count === 12 ? 1 : i + 1),
    )
    return dates.map(date => {
      const month = options.day && format.formatToParts(date).find(({ type }) => type === 'month')?.value
      return month ?? format.format(date)
    })
  }
  const months = (month: 'long' | 'short'): string[] => {
    const alone = texts(12, { month })
    // Where months are numbers, their sign stands behind them.
    const behind = withDay ? texts(12, { month, day: 'numeric' }) : alone
    return behind.some(name => /^\d+$/.test(name)) ? alone : behind
  }
  const names = {
    days: texts(7, { weekday: 'long' }),
    shortDays: texts(7, { weekday: 'short' }),
    months: months('long'),
    shortMonths: months('short'),
  }
  known.set(key, names)
  return names
}
