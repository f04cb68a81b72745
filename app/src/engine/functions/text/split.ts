// Texts cut at delimiters: the part before or after one, and all parts as an array.
import { ERR, foldCase, Matrix } from '../../core/index.ts'
import { asGiven, def, deref1, flag, MAX_ENTRIES, numberIfGiven, type Reader, takes } from '../../evaluate/services.ts'
import type { WorksheetFunction } from '../../types.ts'
import { text } from './characters.ts'
import { textList } from './join.ts'

/** Where a delimiter stands in a text. */
interface Cut {
  at: number
  length: number
}

/** Length of the delimiter that begins at a position of a text; 0 when none does. */
type DelimiterAt = (s: string, at: number) => number

/** Looks for the first listed delimiter that fits. Empty ones fit nowhere. */
function anyOf(delimiters: readonly string[]): DelimiterAt {
  const byFirst = new Map<string, string[]>()
  for (const delimiter of new Set(delimiters)) {
    if (delimiter === '') continue
    const alike = byFirst.get(delimiter[0]!)
    if (alike) alike.push(delimiter)
    else byFirst.set(delimiter[0]!, [delimiter])
  }
  return (s, at) => byFirst.get(s[at]!)?.find(delimiter => s.startsWith(delimiter, at))?.length ?? 0
}

/** How texts are compared: exactly, or without regard to letter case when match_mode asks for it. */
const comparing = (matchMode: number) => (matchMode === 0 ? (s: string) => s : foldCase)

/**
 * TEXTBEFORE and TEXTAFTER. Delimiters are counted at every position, so they may overlap; with
 * match_end the far end of the text is one more.
 */
const besideDelimiter = (side: (s: string, cut: Cut) => string): WorksheetFunction =>
  takes(
    [text, textList, numberIfGiven(1), numberIfGiven(0), numberIfGiven(0), asGiven],
    ([s, delimiters, instance, matchMode, matchEnd, ifNotFound]) => {
      if (instance === 0 || Math.abs(instance) > s.length + 1) return ERR.VALUE
      const fold = comparing(matchMode)
      const compared = fold(s)
      const delimiterAt = anyOf(delimiters.map(fold))
      const cuts: Cut[] = []
      if (matchEnd !== 0 && instance < 0) cuts.push({ at: 0, length: 0 })
      for (let at = 0; at < s.length; at++) {
        const length = delimiterAt(compared, at)
        if (length > 0) cuts.push({ at, length })
      }
      if (matchEnd !== 0 && instance > 0) cuts.push({ at: s.length, length: 0 })
      if (Math.abs(instance) > cuts.length) return ifNotFound.given === undefined ? ERR.NA : ifNotFound.given
      const cut = cuts.at(instance > 0 ? instance - 1 : instance)
      return cut && Number.isInteger(instance) ? side(s, cut) : ERR.VALUE
    },
  )

const LIMITS = { min: 2, max: 6, lift: [0, 2, 3, 4] } as const
def(
  'TEXTBEFORE',
  besideDelimiter((s, cut) => s.slice(0, cut.at)),
  LIMITS,
)
def(
  'TEXTAFTER',
  besideDelimiter((s, cut) => s.slice(cut.at + cut.length)),
  LIMITS,
)

/** Cuts texts at delimiters; without delimiters a text is its only part. */
const cutter =
  (delimiterAt: DelimiterAt, fold: (s: string) => string) =>
  (s: string): string[] => {
    const compared = fold(s)
    const parts: string[] = []
    let start = 0
    for (let at = 0; at < s.length; at++) {
      const length = delimiterAt(compared, at)
      if (length === 0) continue
      parts.push(s.slice(start, at))
      start = at + length
      at = start - 1
    }
    parts.push(s.slice(start))
    return parts
  }

const delimitersIfGiven: Reader<string[]> = v => (v === undefined ? [] : textList(v))

def(
  'TEXTSPLIT',
  takes(
    [text, delimitersIfGiven, delimitersIfGiven, flag, numberIfGiven(0), asGiven],
    ([s, colDelimiters, rowDelimiters, skipEmpty, matchMode, padWith]) => {
      const pad = padWith.given === undefined ? ERR.NA : deref1(padWith.given)
      const fold = comparing(matchMode)
      const cutAt = (delimiters: string[]) => cutter(anyOf(delimiters.map(fold)), fold)
      let rows = cutAt(rowDelimiters)(s).map(cutAt(colDelimiters))
      if (skipEmpty) rows = rows.map(row => row.filter(part => part !== '')).filter(row => row.length > 0)
      const width = rows.reduce((most, row) => Math.max(most, row.length), 0)
      if (width * rows.length > MAX_ENTRIES) return ERR.NUM
      return new Matrix(rows.map(row => Array.from({ length: width }, (_, c) => (c < row.length ? row[c] : pad))))
    },
  ),
  { min: 2, max: 6 },
)
