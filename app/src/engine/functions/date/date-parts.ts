// What a date says: its year, month, day, hour, weekday and week number.
import { ERR, isErr, MS_DAY, SECONDS_A_DAY } from '../../core/index.ts'
import { def, numberOr, takes } from '../../evaluate/services.ts'
import { type Day, date, day, monthStart, weekdayOf } from './calendar.ts'

const DATE_PARTS: [string, (d: Day) => number][] = [
  ['YEAR', d => d.y],
  ['MONTH', d => d.m],
  ['DAY', d => d.d],
]
for (const [name, part] of DATE_PARTS) {
  def(
    name,
    takes([day], ([d]) => part(d)),
    { min: 1, max: 1, lift: 'all' },
  )
}

/** Parts of a time of day, of its whole seconds. */
const TIME_PARTS: [string, (seconds: number) => number][] = [
  ['HOUR', s => Math.floor(s / 3600) % 24],
  ['MINUTE', s => Math.floor(s / 60) % 60],
  ['SECOND', s => s % 60],
]
for (const [name, part] of TIME_PARTS) {
  def(
    name,
    takes([date], ([serial]) => part(Math.round((serial - Math.floor(serial)) * SECONDS_A_DAY))),
    { lift: 'all' },
  )
}

/** First weekday (0 for Sunday) of the week that a return type of WEEKDAY and WEEKNUM stands for. */
const WEEK_STARTS: ReadonlyMap<number, number> = new Map([
  [1, 0],
  [2, 1],
  [11, 1],
  [12, 2],
  [13, 3],
  [14, 4],
  [15, 5],
  [16, 6],
  [17, 0],
])

def(
  'WEEKDAY',
  ([serialNumber, returnType]) => {
    const d = day(serialNumber)
    if (isErr(d)) return d
    const type = numberOr(1)(returnType)
    if (type === 3) return (d.wd + 6) % 7
    const start = isErr(type) ? undefined : WEEK_STARTS.get(type)
    return start === undefined ? ERR.NUM : ((d.wd - start + 7) % 7) + 1
  },
  { min: 1, max: 2, lift: 'all', emptyIsZero: true },
)

/** ISO 8601 week: weeks begin on Monday, and week 1 holds the year's first Thursday. */
function isoWeek(d: Day): number {
  const at = Date.UTC(d.y, d.m - 1, d.d)
  const thursday = at + (3 - ((new Date(at).getUTCDay() + 6) % 7)) * MS_DAY
  return Math.floor((thursday - Date.UTC(new Date(thursday).getUTCFullYear(), 0, 1)) / MS_DAY / 7) + 1
}

def(
  'ISOWEEKNUM',
  takes([day], ([d]) => isoWeek(d)),
  { lift: 'all' },
)
def(
  'WEEKNUM',
  takes([day, numberOr(1)], ([d, type]) => {
    if (type === 21) return isoWeek(d)
    const start = WEEK_STARTS.get(type)
    if (start === undefined) return ERR.NUM
    const newYear = monthStart(d.y, 1)
    const before = (weekdayOf(newYear) - start + 7) % 7
    return Math.floor((Math.floor(d.serial) - newYear + before) / 7) + 1
  }),
  { lift: 'all', emptyIsZero: true },
)
