// Questions about a formula while it is typed: a text that need not parse yet, and the caret in it.
import { inCapitals } from '../../../engine/core/index.ts'
import type { EditedText } from './edit-history.ts'

/** Whether references can be pointed at for a text: formulas, also those begun with "+" or "-". */
export const isFormula = (text: string): boolean =>
  text.startsWith('=') || (text.startsWith('+') && text.length > 1) || /^-[A-Za-z(]/.test(text)

/** Whether the caret stands inside a text literal. */
function inLiteral(text: string, caret: number): boolean {
  let inside = false
  for (let i = text.indexOf('"'); i >= 0 && i < caret; i = text.indexOf('"', i + 1)) inside = !inside
  return inside
}

/** Characters after which a formula goes on with a reference. */
export const POINT_CHARS = '=(+-*/^&,<>:;{'

/** Whether a reference may stand at the caret. */
export function expectsReference(text: string, caret: number): boolean {
  const before = text.slice(0, caret).trimEnd()
  return before !== '' && POINT_CHARS.includes(before.at(-1)!) && !inLiteral(text, caret)
}

/** A part of the text before the caret and where it begins. */
export interface Word {
  word: string
  start: number
}

/** The name being typed at the caret, or null. */
export function wordBefore(text: string, caret: number): Word | null {
  if (!text.startsWith('=') || inLiteral(text, caret)) return null
  const word = /(?<=[=(+\-*/^&,<>:;{\s])[\p{L}_][\p{L}\p{M}\p{N}_.]*$/u.exec(text.slice(0, caret))?.[0]
  return word === undefined ? null : { word, start: caret - word.length }
}

/** A reference to a part of a table that is being typed, from the table's name to the caret. */
export interface TableFragment {
  start: number
  /** As typed; empty for the table around the formula. */
  table: string
  /** "@" when this row is meant, else empty. */
  at: string
  /** What is typed of the column's name. */
  part: string
}

/** The table reference that is open at the caret, or null. */
export function tableFragment(text: string, caret: number): TableFragment | null {
  if (!text.startsWith('=') || inLiteral(text, caret)) return null
  const m = /([\p{L}_\\][\p{L}\p{M}\p{N}_.]*)?\[(@?)\[?([^[\]]*)$/u.exec(text.slice(0, caret))
  return m && { start: m.index, table: m[1] ?? '', at: m[2]!, part: m[3]! }
}

/** A function call and the argument that the caret stands in, from 0. */
export interface OpenCall {
  /** In upper case. */
  name: string
  argument: number
  /** Where the name begins. */
  start: number
}

const CLOSING = ')}]'
const OPENING = '({['

/** The innermost named call whose parentheses hold the caret, or null. */
export function callAround(text: string, caret: number): OpenCall | null {
  let literal = inLiteral(text, caret)
  let depth = 0
  let argument = 0
  for (let i = caret - 1; i > 0; i--) {
    const ch = text[i]!
    if (ch === '"') literal = !literal
    else if (literal) continue
    else if (CLOSING.includes(ch)) depth++
    else if (ch === ',' && depth === 0) argument++
    else if (OPENING.includes(ch) && depth-- === 0) {
      if (ch === '(') {
        const name = /[\p{L}_][\p{L}\p{M}\p{N}_.]*$/u.exec(text.slice(0, i))?.[0]
        return name === undefined ? null : { name: inCapitals(name), argument, start: i - name.length }
      }
      // The commas so far stood in an array or in the brackets of a table.
      depth = 0
      argument = 0
    }
  }
  return null
}

/**
 * The parameters of a function that a formula names itself, as in LET(add,LAMBDA(a,b,a+b),add(1,2)); null without one.
 */
export function parametersIn(text: string, name: string): string[] | null {
  const definitions = text.matchAll(/([\p{L}_][\p{L}\p{M}\p{N}_.]*)\s*,\s*LAMBDA\s*\(/giu)
  for (const { 0: found, 1: own, index } of definitions) {
    if (inCapitals(own!) !== name) continue
    const list = /^(?:\s*[\p{L}_][\p{L}\p{M}\p{N}_.]*\s*,)*/u.exec(text.slice(index + found.length))![0]
    return list
      .split(',')
      .slice(0, -1)
      .map(parameter => parameter.trim())
  }
  return null
}

/** What follows each combination of "$" before column and row when F4 is pressed. */
const NEXT_FORM = new Map([
  ['', ['$', '$']],
  ['$$', ['', '$']],
  ['row', ['$', '']],
  ['col', ['', '']],
])

/** Addresses of cells, but not what looks like one in the name of a function or a sheet. */
const CELLS = /(?<![\p{L}\p{N}_.])(\$?)([A-Za-z]{1,3})(\$?)(\d+)(?![\p{L}\p{N}_.(!])(?![^']*'!)/gu
/** Whole columns and rows: A:C, 1:4. */
const LINES = /(?<![\p{L}\p{N}_.$])(?:\$?[A-Za-z]{1,3}:\$?[A-Za-z]{1,3}|\$?\d+:\$?\d+)(?![\p{L}\p{N}_.(!])/gu

/** Whether a match is at the caret, or reaches into what is selected. */
const isMeant = (m: RegExpExecArray, start: number, end: number): boolean => {
  const behind = m.index + m[0].length
  return start === end ? behind >= start && m.index <= start : behind > start && m.index < end
}

/** The same for whole columns or rows, which have both their "$" signs or none. */
function cycleLines(text: string, start: number, end: number): EditedText | null {
  const found = [...text.matchAll(LINES)].find(m => isMeant(m, start, end))
  if (!found) return null
  const [lines] = found
  const written = lines.includes('$') ? lines.replaceAll('$', '') : `$${lines.replace(':', ':$')}`
  const caret = found.index + written.length
  return {
    text: text.slice(0, found.index) + written + text.slice(found.index + lines.length),
    start: start === end ? caret : found.index,
    end: caret,
  }
}

/** The name or address of a formula of which a part is selected; anything else stays selected as it is. */
export function wordAround(text: string, start: number, end: number): { start: number; end: number } {
  // Windows selects the blanks behind a word too.
  const part = text.slice(start, end).trimEnd()
  if (!/^[$_.\\\p{L}\p{M}\p{N}]+$/u.test(part)) return { start, end }
  const before = /[$_.\\\p{L}\p{M}\p{N}]*$/u.exec(text.slice(0, start))![0]
  const word = /^[$_.\\\p{L}\p{M}\p{N}]*/u.exec(text.slice(start))![0]
  return { start: start - before.length, end: start + word.length }
}

/**
 * The text with the "$" signs of the address at the caret moved on, and the caret behind it; null without one.
 * In a selected part all addresses take the form that follows the first one's, and stay selected.
 */
export function cycleAbsolute(text: string, start: number, end = start): EditedText | null {
  const isCaret = start === end
  let next: readonly string[] | undefined
  let written = ''
  let at = 0
  let first = start
  for (const m of text.matchAll(CELLS)) {
    if (!isMeant(m, start, end)) continue
    const [, col, letters, row, digits] = m
    if (!next) first = m.index
    next ??= NEXT_FORM.get(col ? (row ? '$$' : 'col') : row ? 'row' : '')!
    written += `${text.slice(at, m.index)}${next[0]}${letters}${next[1]}${digits}`
    at = m.index + m[0].length
    if (isCaret) break
  }
  if (!next) return cycleLines(text, start, end)
  const caret = written.length
  return { text: written + text.slice(at), start: isCaret ? caret : first, end: caret }
}
