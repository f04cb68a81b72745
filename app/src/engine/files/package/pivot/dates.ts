// Dates and numbers as pivot parts write them.
import { dateToSerial, LAST_DAY, SECONDS_A_DAY, serialToDate } from '../../../core/index.ts'

const two = (n: number): string => String(n).padStart(2, '0')

/** Days that only spreadsheets know, and the dates that files have for them: times of day lie on the first. */
const ODD_DAYS: ReadonlyMap<number, string> = new Map([
  [0, '1899-12-30'],
  [60, '1900-03-01'],
])

/** Whether a number is a date that files can hold. */
export const isDay = (serial: number): boolean => serial >= 0 && serial < LAST_DAY + 1

/** The date and time of a serial, such as 2024-03-05T12:00:00. */
export function isoDate(serial: number): string {
  const day = Math.floor(serial)
  const { y, m, d } = serialToDate(day)
  const seconds = Math.min(SECONDS_A_DAY - 1, Math.round((serial - day) * SECONDS_A_DAY))
  const time = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60].map(two)
  return `${ODD_DAYS.get(day) ?? `${y}-${two(m)}-${two(d)}`}T${time.join(':')}`
}

/** The serial of such a text; null for any other. */
export function fromIsoDate(text: string | undefined): number | null {
  const parts = /^(\d{4})-(\d\d)-(\d\d)(?:T(\d\d):(\d\d)(?::(\d\d))?)?/.exec(text ?? '')
  if (!parts) return null
  const [y, m, d, hours = 0, minutes = 0, seconds = 0] = parts.slice(1).map(part => Number(part || 0))
  return Math.max(0, dateToSerial(y!, m!, d!)) + (hours * 3600 + minutes * 60 + seconds) / SECONDS_A_DAY
}

export const numText = (n: number): string => (Number.isFinite(n) ? String(n) : '0')
