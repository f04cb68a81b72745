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
const CODE_OF: ReadonlyMap<string, string> = new Map(
  FIELDS.map(([code, name]) => [`&[${name.toLowerCase()}]`, `&${code}`]),
)

const SIDES = 'LCR'
/** Codes and the texts between them. */
const piecesOf = (text: string): string[] =>
  text.match(/&&|&"[^"]*"|&\d+|&K(?:[\dA-F]{6}|\d\d[+-]\d{3})|&[A-Z]|[^&]+|&/gi) ?? []
/** Fonts and colours. */
const isLook = (piece: string): boolean => /^&(?:"|\d|K.|[BIUSEXYOH]$)/.test(piece)
const isPicture = (piece: string): boolean => piece === '&G'

/** The pieces of the left, centre and right text of a file's header. */
function sidesOf(text: string): [left: string[], center: string[], right: string[]] {
  const sides: [string[], string[], string[]] = [[], [], []]
  let at = 1
  for (const piece of piecesOf(text)) {
    const side = /^&[LCR]$/i.test(piece) ? SIDES.indexOf(piece[1]!.toUpperCase()) : -1
    if (side < 0) sides[at]!.push(piece)
    else at = side
  }
  return sides
}

function plainPiece(piece: string): string {
  if (piece === '&&') return '&'
  const field = piece.length === 2 && piece.startsWith('&') && FIELD_OF.get(piece[1]!.toUpperCase())
  if (field) return field
  return isLook(piece) || isPicture(piece) || piece === '&Z' ? '' : piece
}
const plainText = (pieces: readonly string[]): string => pieces.map(plainPiece).join('')

/** A header or footer of a file as it is stored here. Fonts, colours, pictures and folders are left out. */
export const hfFrom = (text: string): string => joinParts(sidesOf(text).map(plainText))

/** One of the three texts as files write it. */
export const sectionTo = (text: string): string =>
  text.replace(/&(?!\[)/g, '&&').replace(/&\[\w+\]/g, field => CODE_OF.get(field.toLowerCase()) ?? field)

/** Another text in the place of one of a file: it looks as that began, and stands beside its picture. */
function inPlaceOf(had: readonly string[], text: string): string {
  const picture = had.some(isPicture) ? '&G' : ''
  if (!text) return picture
  const pieces = had.filter(piece => !isPicture(piece))
  const end = pieces.findIndex(piece => !isLook(piece))
  const looks = pieces.slice(0, end < 0 ? pieces.length : end).join('')
  // The digits of a text would count as those of the size before it.
  const gap = !picture && /&\d+$/.test(looks) && /^\d/.test(text) ? ' ' : ''
  return looks + picture + gap + sectionTo(text)
}

/**
 * A stored header or footer as files write it. `had` is what its file had there: texts that are still the same go back
 * as they were, and pictures stay.
 */
export function hfTo(text: string, had = ''): string {
  const before = sidesOf(had)
  const sides = headerParts(text).map((part, i) => {
    const own = before[i]!
    return plainText(own) === part ? own.join('') : inPlaceOf(own, part)
  })
  return sides.map((side, i) => (side ? `&${SIDES[i]}${side}` : '')).join('')
}
