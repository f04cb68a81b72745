// Characters and their numbers.
import { ERR } from '../../core/index.ts'
import { def, num, takes } from '../../evaluate/services.ts'
import { text } from './characters.ts'

const character = (highest: number) =>
  takes([num], ([code]) => (code >= 1 && code <= highest ? String.fromCodePoint(Math.floor(code)) : ERR.VALUE))

def('CHAR', character(255), { lift: 'all' })
def('UNICHAR', character(0x10ffff), { lift: 'all' })
def(
  'CODE',
  takes([text], ([s]) => (s === '' ? ERR.VALUE : s.charCodeAt(0))),
  { lift: 'all' },
)
def(
  'UNICODE',
  takes([text], ([s]) => s.codePointAt(0) ?? ERR.VALUE),
  { lift: 'all' },
)
