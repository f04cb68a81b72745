// R1C1 notation: references told by their distance from the formula's own cell (R[-1]C is the cell
// above) or by number (R3C2). Formulas are kept in A1 notation; these are the ways there and back.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import type { Node, RefNode } from '../types.ts'
import { isWord } from './characters.ts'
import { parse, printAs, refToString, sheetPrefix } from './index.ts'
import { srefToString } from './structured-reference.ts'

/** A formula's text in R1C1 notation as seen from the cell (r, c); text that is no readable formula stays. */
export function toR1C1(text: string, r: number, c: number): string {
  if (!text.startsWith('=') || text.length === 1) return text
  try {
    return `=${printR1C1(parse(text), r, c)}`
  } catch {
    return text
  }
}

/** Canonical formula text without "=", with references in R1C1 notation. */
export const printR1C1 = (tree: Node, r: number, c: number): string =>
  printAs(tree, { ref: ref => refR1C1(ref, r, c), sref: sref => srefToString(sref, false) })

/** One row or column of a reference, `from` being the formula's own. */
function part(letter: 'R' | 'C', index: number, absolute: boolean, from: number): string {
  if (absolute) return letter + (index + 1)
  return index === from ? letter : `${letter}[${index - from}]`
}

/** R1C1 text of a reference as seen from the cell (r, c). */
export function refR1C1(ref: RefNode, r: number, c: number): string {
  const prefix = sheetPrefix(ref.sheet)
  if (ref.deleted) return `${prefix}#REF!`
  const row1 = part('R', ref.r1, ref.ar1, r)
  const row2 = part('R', ref.r2, ref.ar2, r)
  const col1 = part('C', ref.c1, ref.ac1, c)
  const col2 = part('C', ref.c2, ref.ac2, c)
  switch (ref.kind) {
    case 'rows':
      return prefix + (row1 === row2 ? row1 : `${row1}:${row2}`)
    case 'cols':
      return prefix + (col1 === col2 ? col1 : `${col1}:${col2}`)
    case 'cell':
      return prefix + row1 + col1
    case 'range':
      return `${prefix}${row1}${col1}:${row2}${col2}`
  }
}

/** One end of a reference in R1C1 text. */
interface Corner {
  kind: 'cell' | 'rows' | 'cols'
  r: number
  c: number
  ar: boolean
  ac: boolean
  /** What was written lies beyond the sheet. */
  isOff: boolean
  end: number
}

const CELL = /R(\[-?\d+\]|\d+)?C(\[-?\d+\]|\d+)?/iy
const ROW = /R(\[-?\d+\]|\d+)?/iy
const COLUMN = /C(\[-?\d+\]|\d+)?/iy

/** The index a row or column part means, kept on the sheet; whether it is absolute, and whether it lay beyond. */
function indexOf(
  written: string | undefined,
  from: number,
  size: number,
): [index: number, absolute: boolean, isOff: boolean] {
  const absolute = written !== undefined && !written.startsWith('[')
  const index = written === undefined ? from : absolute ? Number(written) - 1 : from + Number(written.slice(1, -1))
  const kept = Math.min(Math.max(index, 0), size - 1)
  return [kept, absolute, kept !== index]
}

function readCorner(text: string, pos: number, host: { r: number; c: number }): Corner | null {
  for (const [kind, pattern] of [
    ['cell', CELL],
    ['rows', ROW],
    ['cols', COLUMN],
  ] as const) {
    pattern.lastIndex = pos
    const match = pattern.exec(text)
    if (!match) continue
    const end = pattern.lastIndex
    // A longer word, or the name of a function, a table or a sheet.
    if (isWord(text.charCodeAt(end)) || '([!'.includes(text[end] ?? ' ')) continue
    const [r, ar, isOffRows] = indexOf(kind === 'cols' ? undefined : match[1], host.r, MAX_ROWS)
    const [c, ac, isOffColumns] = indexOf(
      kind === 'cell' ? match[2] : kind === 'cols' ? match[1] : undefined,
      host.c,
      MAX_COLS,
    )
    return { kind, r, c, ar, ac, isOff: isOffRows || isOffColumns, end }
  }
  return null
}

/** A1 text of the reference between two ends; null when they are of different kinds. */
function toA1(first: Corner, last: Corner | null): string | null {
  const { kind, r: r1, c: c1, ar: ar1, ac: ac1 } = first
  const { r: r2, c: c2, ar: ar2, ac: ac2 } = last ?? first
  if (last && last.kind !== kind) return null
  return refToString({ t: 'ref', r1, c1, r2, c2, ar1, ac1, ar2, ac2, kind: last && kind === 'cell' ? 'range' : kind })
}

/** Position after the text literal, quoted sheet name or bracketed part that begins at `pos`; `pos` when none does. */
function verbatimEnd(text: string, pos: number): number {
  switch (text[pos]) {
    case '"': {
      let end = text.indexOf('"', pos + 1)
      while (end >= 0 && text[end + 1] === '"') end = text.indexOf('"', end + 2)
      return end < 0 ? text.length : end + 1
    }
    case "'": {
      const end = text.indexOf("'!", pos + 1)
      return end < 0 ? pos : end + 2
    }
    case '[': {
      let depth = 0
      for (let end = pos; end < text.length; end++) {
        if (text[end] === "'") end++
        else if (text[end] === '[') depth++
        else if (text[end] === ']' && --depth === 0) return end + 1
      }
      return text.length
    }
    default:
      return pos
  }
}

const PIECES = /"(?:[^"]|"")*"?|'(?:[^']|'')+'!|\[[^[\]]*\]|([\w.\\\u00c0-\uffff]+)\s*(\(?)|\S/g

/** Names that LET and LAMBDA give to values in a formula, in lower case: r and c are favourites. */
function declaredNames(text: string): Set<string> {
  const names = new Set<string>()
  const calls = [{ name: '', argument: 0 }]
  // The argument so far: empty, one word, or more than that.
  let argument: string | null = ''
  for (const [piece, word, paren] of text.matchAll(PIECES)) {
    const call = calls.at(-1)
    if (word !== undefined && !paren) argument = argument === '' ? word : null
    else if (paren || '({['.includes(piece)) {
      calls.push({ name: (word ?? '').toUpperCase(), argument: 0 })
      argument = ''
    } else if (')}]'.includes(piece)) {
      calls.pop()
      argument = null
    } else if (piece === ',' && call) {
      const declares = call.name === 'LAMBDA' || (call.name === 'LET' && call.argument % 2 === 0)
      if (declares && argument) names.add(argument.toLowerCase())
      call.argument++
      argument = ''
    } else argument = null
  }
  return names
}

/**
 * A1 text of a formula typed in R1C1 notation in the cell (r, c). References beyond the sheet's edges
 * are brought back to them, or are errors when `strict`; whatever is no R1C1 reference stays as typed.
 */
export function fromR1C1(text: string, r: number, c: number, strict = false): string {
  if (!text.startsWith('=')) return text
  const names = declaredNames(text)
  const host = { r, c }
  let out = ''
  let pos = 0
  while (pos < text.length) {
    const verbatim = verbatimEnd(text, pos)
    if (verbatim > pos) {
      out += text.slice(pos, verbatim)
      pos = verbatim
      continue
    }
    const previous = text.charCodeAt(pos - 1)
    const first =
      isWord(previous) || text[pos - 1] === '\\' || text[pos - 1] === '"' ? null : readCorner(text, pos, host)
    if (first && !names.has(text.slice(pos, first.end).toLowerCase())) {
      const last = text[first.end] === ':' ? readCorner(text, first.end + 1, host) : null
      const { end } = last ?? first
      out += strict && (first.isOff || last?.isOff) ? '#REF!' : (toA1(first, last) ?? text.slice(pos, end))
      pos = end
      continue
    }
    out += text[pos++]
  }
  return out
}
