// Taking characters from a text, counting and repeating them, and tidying spaces and letter case.
import { ERR, wholePart } from '../../core/index.ts'
import { def, MAX_TEXT, num, numberOr, takes } from '../../evaluate/services.ts'
import { charCount, sliceChars, text } from './characters.ts'

const left = takes([text, numberOr(1)], ([s, count]) => (count < 0 ? ERR.VALUE : sliceChars(s, 0, wholePart(count))))
def('LEFT', left, { min: 1, max: 2, lift: 'all', emptyIsZero: true })
def('LEFTB', left, { lift: 'all', emptyIsZero: true })
def(
  'RIGHT',
  takes([text, numberOr(1)], ([s, count]) =>
    count < 0 ? ERR.VALUE : sliceChars(s, Math.max(0, charCount(s) - wholePart(count)), s.length),
  ),
  { min: 1, max: 2, lift: 'all', emptyIsZero: true },
)
def(
  'MID',
  takes([text, num, num], ([s, start, count]) =>
    start < 1 || count < 0 ? ERR.VALUE : sliceChars(s, wholePart(start) - 1, wholePart(count)),
  ),
  { min: 3, max: 3, lift: 'all' },
)

const len = takes([text], ([s]) => charCount(s))
def('LEN', len, { min: 1, max: 1, lift: 'all' })
def('LENB', len, { lift: 'all' })

def(
  'REPT',
  takes([text, num], ([s, times]) =>
    times < 0 || s.length * times > MAX_TEXT ? ERR.VALUE : s === '' ? '' : s.repeat(wholePart(times)),
  ),
  { min: 2, max: 2, lift: 'all' },
)
def(
  'EXACT',
  takes([text, text], ([a, b]) => a === b),
  { min: 2, max: 2, lift: 'all' },
)

const properCase = (s: string): string =>
  s.toLowerCase().replace(/[\p{L}\p{M}]+/gu, word => {
    const first = String.fromCodePoint(word.codePointAt(0)!)
    return first.toUpperCase() + word.slice(first.length)
  })

/** Functions that turn one text into another. */
const REWRITES: [string, (s: string) => string][] = [
  ['TRIM', s => s.replace(/ {2,}/g, ' ').trim()],
  ['UPPER', s => s.toUpperCase()],
  ['LOWER', s => s.toLowerCase()],
  ['PROPER', properCase],
]
for (const [name, rewrite] of REWRITES) {
  def(
    name,
    takes([text], ([s]) => rewrite(s)),
    { min: 1, max: 1, lift: 'all' },
  )
}
def(
  'CLEAN',
  takes([text], ([s]) => s.replace(/[\0-\x1f]/g, '')),
  { lift: 'all' },
)
