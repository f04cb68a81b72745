// Dates and times made of their parts, of text, or taken from the clock.
import { ERR, isErr, nowSerial, parseDate, SECONDS_A_DAY, timeOfDay } from '../../core/index.ts'
import { def, roundedDown, takes } from '../../evaluate/services.ts'
import { text } from '../text/characters.ts'
import { asDate, monthStart } from './calendar.ts'

def('NOW', () => nowSerial(), { min: 0, max: 0, volatile: true })
def('TODAY', () => Math.floor(nowSerial()), { min: 0, max: 0, volatile: 'day' })

def(
  'DATE',
  args => {
    const [year, month, dayOfMonth] = [roundedDown(args[0]), roundedDown(args[1]), roundedDown(args[2])]
    if (isErr(year) || isErr(month) || isErr(dayOfMonth)) return ERR.VALUE
    const fullYear = year < 1900 ? year + 1900 : year
    return fullYear > 9999 ? ERR.NUM : asDate(monthStart(fullYear, month) + dayOfMonth - 1)
  },
  { min: 3, max: 3, lift: 'all' },
)

def(
  'TIME',
  takes([roundedDown, roundedDown, roundedDown], ([hours, minutes, seconds]) => {
    const total = hours * 3600 + minutes * 60 + seconds
    return total < 0 ? ERR.NUM : (total % SECONDS_A_DAY) / SECONDS_A_DAY
  }),
  { min: 3, max: 3, lift: 'all' },
)

def(
  'DATEVALUE',
  takes([text], ([s]) => {
    const typed = parseDate(s)
    return typed ? Math.floor(typed.v) : ERR.VALUE
  }),
  { lift: 'all' },
)

def(
  'TIMEVALUE',
  takes([text], ([s]) => timeOfDay(s) ?? ERR.VALUE),
  { lift: 'all' },
)
