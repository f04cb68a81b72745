// Characters and their numbers.
import { ERR, wholePart } from '../../core/index.ts'
import { def, num, takes } from '../../evaluate/services.ts'
import { text } from './characters.ts'

/** The characters 128 to 159 of the Western European code page; five of them are control characters. */
const WESTERN = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'
const FIRST = 128

def(
  'CHAR',
  takes([num], ([code]) => {
    if (code < 1 || code >= 256) return ERR.VALUE
    const place = wholePart(code)
    return WESTERN[place - FIRST] ?? String.fromCharCode(place)
  }),
  { lift: 'all' },
)
def(
  'UNICHAR',
  takes([num], ([code]) => (code >= 1 && code <= 0x10ffff ? String.fromCodePoint(wholePart(code)) : ERR.VALUE)),
  { lift: 'all' },
)
def(
  'CODE',
  takes([text], ([s]) => {
    if (s === '') return ERR.VALUE
    const place = WESTERN.indexOf(s.charAt(0))
    return place < 0 ? s.charCodeAt(0) : place + FIRST
  }),
  { lift: 'all' },
)
def(
  'UNICODE',
  takes([text], ([s]) => s.codePointAt(0) ?? ERR.VALUE),
  { lift: 'all' },
)
