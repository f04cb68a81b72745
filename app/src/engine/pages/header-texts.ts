// Headers and footers as they are stored: one text for the centre, or "left|center|right", with codes such as &[Page]
// for what only the printed page knows. A bar within one of the three texts is stored as &[|].
import { formatValue } from '../format/index.ts'

/** What the codes stand for on a page. */
export interface PageFacts {
  page: number
  pages: number
  file: string
  sheet: string
  /** Date and time as a cell would hold them. */
  now: number
}

export type ThreeTexts = [left: string, center: string, right: string]

/** The codes that a header may hold, with what people call them. */
export const HEADER_CODES = [
  ['&[Page]', 'Page Number'],
  ['&[Pages]', 'Number of Pages'],
  ['&[Date]', 'Current Date'],
  ['&[Time]', 'Current Time'],
  ['&[File]', 'File Name'],
  ['&[Sheet]', 'Sheet Name'],
] as const

/** Bars that part the texts. */
const BAR = /\|(?<!&\[\|(?=\]))/
const BARS = new RegExp(BAR, 'g')
const withBars = (text: string): string => text.replaceAll('&[|]', '|')

/** The left, centre and right text, with their codes. */
export function headerParts(text: unknown): ThreeTexts {
  const parts = String(text ?? '').split(BAR)
  const [left, center, right] =
    parts.length === 1 ? ['', parts[0]!, ''] : [parts[0]!, parts[1]!, parts.slice(2).join('|')]
  return [withBars(left), withBars(center), withBars(right)]
}

/** Three texts as one: the centre alone when the others are empty. */
export function joinParts(parts: readonly string[]): string {
  const [left = '', center = '', right = ''] = parts.map(part => part.replace(BARS, '&[|]'))
  return left === '' && right === '' ? center : [left, center, right].join('|')
}

/** The three texts of a header as they are printed on a page. */
export function printedParts(text: unknown, facts: PageFacts): ThreeTexts {
  const [left, center, right] = headerParts(text)
  return [fillCodes(left, facts), fillCodes(center, facts), fillCodes(right, facts)]
}

/** A text with its codes replaced. */
export function fillCodes(text: string, facts: PageFacts): string {
  return text.replace(/&\[(Page|Pages|Date|Time|File|Sheet)\]/gi, (_whole, code: string) => {
    switch (code.toLowerCase()) {
      case 'page':
        return String(facts.page)
      case 'pages':
        return String(facts.pages)
      case 'date':
        return formatValue(facts.now, 'm/d/yyyy').text
      case 'time':
        return formatValue(facts.now, 'h:mm AM/PM').text
      case 'file':
        return facts.file
      default:
        return facts.sheet
    }
  })
}
