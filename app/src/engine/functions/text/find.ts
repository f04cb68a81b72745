// Finding and replacing inside texts. Positions count characters, as LEFT and MID do.
import { ERR, foldCase, isErr, wholePart } from '../../core/index.ts'
import { asGiven, def, num, numberOr, takes } from '../../evaluate/services.ts'
import { findPattern } from '../../filters/index.ts'
import { charCount, text, unitOfChar } from './characters.ts'

type Search = (wanted: string, within: string, start: number) => number

/** FIND and SEARCH: `search` returns the place of the character found, from 0, or -1. */
const finder = (search: Search) =>
  takes([text, text, numberOr(1)], ([wanted, within, start]) => {
    if (start < 1 || start > charCount(within) + 1) return ERR.VALUE
    const from = wholePart(start) - 1
    const at = wanted === '' ? from : search(wanted, within, from)
    return at < 0 ? ERR.VALUE : at + 1
  })

function findExact(wanted: string, within: string, start: number): number {
  const at = within.indexOf(wanted, unitOfChar(within, start))
  return at < 0 ? -1 : charCount(within, at)
}

def('FIND', finder(findExact), { min: 2, max: 3, lift: 'all', emptyIsZero: true })
def(
  'SEARCH',
  finder((wanted, within, start) =>
    /[*?~]/.test(wanted) ? findPattern(wanted, within, start) : findExact(foldCase(wanted), foldCase(within), start),
  ),
  { min: 2, max: 3, lift: 'all', emptyIsZero: true },
)

/** Replaces one occurrence; occurrences may overlap, so the second "aa" of "aaaa" starts at its second letter. */
function replaceOccurrence(s: string, old: string, fresh: string, instance: number): string {
  let at = -1
  for (let i = 0; i < instance; i++) {
    at = s.indexOf(old, at + 1)
    if (at < 0) return s
  }
  return s.slice(0, at) + fresh + s.slice(at + old.length)
}

def(
  'SUBSTITUTE',
  takes([text, text, text, asGiven], ([s, old, fresh, { given }]) => {
    if (old === '') return s
    // Quicker than replacing, and the result takes no more room than its letters.
    if (given === undefined) return s.split(old).join(fresh)
    const instance = num(given)
    if (isErr(instance)) return instance
    return instance < 1 ? ERR.VALUE : replaceOccurrence(s, old, fresh, wholePart(instance))
  }),
  { min: 3, max: 4, lift: 'all', emptyIsZero: true },
)

def(
  'REPLACE',
  takes([text, num, num, text], ([s, startNum, countNum, fresh]) => {
    const start = wholePart(startNum)
    const count = wholePart(countNum)
    if (start < 1 || count < 0) return ERR.VALUE
    const from = unitOfChar(s, start - 1)
    const rest = s.slice(from)
    return s.slice(0, from) + fresh + rest.slice(unitOfChar(rest, count))
  }),
  { min: 4, max: 4, lift: 'all' },
)
