// Working days: how many lie between two dates, and which day a number of them leads to. Both count
// whole weeks at once, so the length of the span does not matter.
import { countPassing, ERR, firstPassing, isErr, LAST_DAY, toNum, wholePart, type XLError } from '../../core/index.ts'
import { def, deref1, eachArg, num, type Reader, takes } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { asDate, date, weekdayOf } from './calendar.ts'

/** Whether a weekday is free, Sunday first. */
type Weekend = readonly boolean[]

const freeOn = (...days: number[]): Weekend => Array.from({ length: 7 }, (_, wd) => days.includes(wd))

const SATURDAY_SUNDAY = freeOn(6, 0)

/** Weekends by number: two days from Saturday and Sunday on, then single days from Sunday on. */
const WEEKENDS: ReadonlyMap<number, Weekend> = new Map(
  Array.from({ length: 7 }, (_, i): [number, Weekend][] => [
    [i + 1, freeOn((i + 6) % 7, i)],
    [i + 11, freeOn(i)],
  ]).flat(),
)

/** A weekend as a number, or as seven digits from Monday on where 1 marks a free day. */
const weekend: Reader<Weekend> = v => {
  if (v === undefined) return SATURDAY_SUNDAY
  const given = deref1(v)
  if (typeof given === 'string' && /^[01]{7}$/.test(given)) {
    return Array.from({ length: 7 }, (_, wd) => given[(wd + 6) % 7] === '1')
  }
  const code = toNum(given)
  return (isErr(code) ? undefined : WEEKENDS.get(code)) ?? ERR.NUM
}

/** The holidays of an argument as whole days in ascending order; texts that are no dates are passed over. */
const holidays: Reader<number[]> = v => {
  const days = new Set<number>()
  let failed: XLError | undefined
  eachArg(v, value => {
    if (isErr(value)) failed = value
    const serial = typeof value === 'string' ? toNum(value) : value
    if (typeof serial === 'number') days.add(Math.floor(serial))
    return failed !== undefined
  })
  return failed ?? [...days].sort((a, b) => a - b)
}

/** Working days from serial 0 up to and including a day. */
type WorkdaysUpTo = (serial: number) => number

function workdayCount(free: Weekend, freeDays: readonly number[]): WorkdaysUpTo {
  const off = freeDays.filter(d => d >= 0 && !free[weekdayOf(d)])
  const perWeek = free.filter(isFree => !isFree).length
  // Working days among the first n days of a week that begins like serial 0.
  const sinceStart = [0]
  for (let n = 0; n < 7; n++) sinceStart.push(sinceStart[n]! + (free[weekdayOf(n)] ? 0 : 1))
  return serial => {
    const days = serial + 1
    return Math.floor(days / 7) * perWeek + sinceStart[days % 7]! - countPassing(off, day => day <= serial)
  }
}

function netdays(start: number, end: number, upTo: WorkdaysUpTo): number {
  const [first, last] = start <= end ? [start, end] : [end, start]
  const count = upTo(Math.floor(last)) - upTo(Math.floor(first) - 1)
  return start <= end || count === 0 ? count : -count
}

/** The day on which the count of working days from the start is used up; #NUM! when no date is. */
function workday(start: number, days: number, upTo: WorkdaysUpTo): Value {
  const from = Math.floor(start)
  const steps = wholePart(days)
  if (steps === 0) return asDate(from)
  // The day looked for is the first on which this many working days have passed since serial 0.
  const wanted = steps > 0 ? upTo(from) + steps : upTo(from - 1) + steps + 1
  if (wanted < 1 || wanted > upTo(LAST_DAY)) return ERR.NUM
  return firstPassing(0, LAST_DAY, day => upTo(day) >= wanted)
}

def(
  'NETWORKDAYS',
  takes([date, date, holidays], ([start, end, off]) => netdays(start, end, workdayCount(SATURDAY_SUNDAY, off))),
  { min: 2, max: 3, lift: [0, 1] },
)
def(
  'NETWORKDAYS.INTL',
  takes([date, date, weekend, holidays], ([start, end, free, off]) => netdays(start, end, workdayCount(free, off))),
  { min: 2, max: 4, lift: [0, 1] },
)
def(
  'WORKDAY',
  takes([date, num, holidays], ([start, days, off]) => workday(start, days, workdayCount(SATURDAY_SUNDAY, off))),
  { min: 2, max: 3, lift: [0, 1] },
)
def(
  'WORKDAY.INTL',
  takes([date, num, weekend, holidays], ([start, days, free, off]) => workday(start, days, workdayCount(free, off))),
  { min: 2, max: 4, lift: [0, 1] },
)
