// Headers and footers as files and macros write them: one text with codes such as &P for the page's number.
import { headerParts, joinParts } from './header-texts.ts'

/** Fields in headers and footers: as files write them, and as people do. */
const FIELDS = [
  ['P', 'Page'],
  ['N', 'Pages'],
  ['D', 'Date'],
  ['T', 'Time'],
  ['F', 'File'],
  ['A', 'Sheet'],
] as const
const FIELD_OF: ReadonlyMap<string, string> = new Map(FIELDS.map(([code, name]) => [code, `&[${name}]`]))
const CODE_OF: ReadonlyMap<string, string> = new Map(FIELDS.map(([code, name]) => [`&[${name}]`, `&${code}`]))

/** A header or footer of a file as it is stored here. Fonts, colours, pictures and folders are left out. */
export function hfFrom(text: string): string {
  const parts = { L: '', C: '', R: '' }
  let at: keyof typeof parts = 'C'
  for (const [piece] of text.matchAll(/&&|&"[^"]*"|&\d+|&K(?:[\dA-F]{6}|\d\d[+-]\d{3})|&[A-Z]|[^&]+|&/gi)) {
    const code = piece.length === 2 && piece.startsWith('&') && piece !== '&&' ? piece[1]!.toUpperCase() : ''
    if (code === 'L' || code === 'C' || code === 'R') at = code
    else if (piece === '&&') parts[at] += '&'
    else if (FIELD_OF.has(code)) parts[at] += FIELD_OF.get(code)
    else if (!/^&(?:"|\d|K.|[BIUSEXYOHGZ]$)/.test(piece)) parts[at] += piece
  }
  return joinParts([parts.L, parts.C, parts.R])
}

/** One of the three texts as files write it. */
export const sectionTo = (text: string): string =>
  text.replace(/&(?!\[)/g, '&&').replace(/&\[\w+\]/g, field => CODE_OF.get(field) ?? field)

/** A stored header or footer as files write it. */
export const hfTo = (text: string): string =>
  headerParts(text)
    .map((part, i) => (part ? `&${'LCR'[i]}${sectionTo(part)}` : ''))
    .join('')
