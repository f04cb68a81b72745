// REGEXTEST, REGEXEXTRACT and REGEXREPLACE.
import { ERR, Matrix, wholePart } from '../../core/index.ts'
import { def, numberIfGiven, str, takes } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { isTooHard, type Match, type Regex, regexOf } from './index.ts'
import { expand, replaceAll } from './replacing.ts'

const IGNORE_CASE = '(?i)'

/** What a function makes of a compiled expression; #VALUE! when the text is none. */
function withRegex(pattern: string, caseSensitivity: number, compute: (regex: Regex) => Value): Value {
  if (caseSensitivity !== 0 && caseSensitivity !== 1) return ERR.VALUE
  const marked = pattern.startsWith(IGNORE_CASE)
  const regex = regexOf(marked ? pattern.slice(IGNORE_CASE.length) : pattern, marked || caseSensitivity === 1)
  if (!regex) return ERR.VALUE
  try {
    return compute(regex)
  } catch (error) {
    if (isTooHard(error)) return ERR.CALC
    throw error
  }
}

def(
  'REGEXTEST',
  takes([str, str, numberIfGiven(0)], ([s, pattern, caseSensitivity]) =>
    withRegex(pattern, caseSensitivity, regex => regex.first(s) !== null),
  ),
  { min: 2, max: 3, lift: [0] },
)

const row = (texts: readonly (string | undefined)[]): Matrix => new Matrix([texts.map(s => s ?? '')])

type Extraction = (regex: Regex, s: string) => Value

/** What REGEXEXTRACT returns, by its return_mode. */
const EXTRACTS: ReadonlyMap<number, Extraction> = new Map<number, Extraction>([
  [0, (regex, s) => regex.first(s)?.groups[0] ?? ERR.NA],
  [
    1,
    (regex, s) => {
      const found = regex.all(s)
      return found.length > 0 ? row(found.map(m => m.groups[0])) : ERR.NA
    },
  ],
  [
    2,
    (regex, s) => {
      const groups = regex.first(s)?.groups.slice(1) ?? []
      return groups.length > 0 ? row(groups) : ERR.NA
    },
  ],
])

def(
  'REGEXEXTRACT',
  takes([str, str, numberIfGiven(0), numberIfGiven(0)], ([s, pattern, mode, caseSensitivity]) => {
    const extract = EXTRACTS.get(mode)
    return extract ? withRegex(pattern, caseSensitivity, regex => extract(regex, s)) : ERR.VALUE
  }),
  { min: 2, max: 4, lift: [0] },
)

/** Replaces one match; positive numbers count from the first, negative ones from the last. */
function replaceOne(s: string, matches: readonly Match[], replacement: string, occurrence: number): string {
  const match = matches.at(occurrence > 0 ? occurrence - 1 : occurrence)
  if (!match) return s
  return s.slice(0, match.at) + expand(replacement, match, '', '') + s.slice(match.at + match.groups[0]!.length)
}

def(
  'REGEXREPLACE',
  takes([str, str, str, numberIfGiven(0), numberIfGiven(0)], ([s, pattern, replacement, which, caseSensitivity]) =>
    withRegex(pattern, caseSensitivity, regex => {
      const occurrence = wholePart(which)
      const matches = regex.all(s)
      return occurrence === 0 ? replaceAll(s, matches, replacement) : replaceOne(s, matches, replacement, occurrence)
    }),
  ),
  { min: 3, max: 5, lift: [0] },
)
