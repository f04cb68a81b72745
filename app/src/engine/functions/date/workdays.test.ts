import assert from 'node:assert/strict'
import { test } from 'node:test'
import { serialToDate } from '../../core/index.ts'
import { filledWorkbook } from '../formula-cases.ts'

/** A repeatable stream of small whole numbers. */
function dice(seed: number): (sides: number) => number {
  let state = seed
  return sides => {
    state = (state * 48_271) % 2_147_483_647
    return state % sides
  }
}

test('working days are those that a walk day by day meets', () => {
  const wb = filledWorkbook([])
  const sheet = wb.sheets[0]!
  const roll = dice(7)
  for (let i = 0; i < 500; i++) {
    const weekend = Array.from({ length: 7 }, () => (roll(3) ? '0' : '1')).join('')
    if (weekend === '1111111') continue
    const holidays = Array.from({ length: 5 }, () => roll(120))
    const isFree = (day: number) => weekend[(serialToDate(day).wd + 6) % 7] === '1' || holidays.includes(day)
    const start = 60 + roll(60)
    const days = roll(21) - 10
    let end = start
    for (let left = Math.abs(days); left > 0; ) {
      end += Math.sign(days)
      if (!isFree(end)) left--
    }
    const between = Array.from({ length: Math.abs(end - start) + 1 }, (_, n) => Math.min(start, end) + n)
    const count = between.filter(day => !isFree(day)).length
    const rest = `"${weekend}",{${holidays}}`
    const { result } = wb.setInput(sheet, 0, 0, `=WORKDAY.INTL(${start},${days},${rest})`)
    assert.equal(result, end)
    const counted = wb.setInput(sheet, 0, 0, `=NETWORKDAYS.INTL(${start},${end},${rest})`).result
    assert.equal(counted, start > end && count > 0 ? -count : count)
  }
})
