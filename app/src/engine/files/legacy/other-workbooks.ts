// Other workbooks that formulas read, as packages hold them: formulas call them by their number.
import type { KeptBook, KeptPart } from '../../workbook/kept.ts'
import { HDR, tag } from '../../xml.ts'
import type { SupportingBook } from './formula.ts'

const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const RELATIONSHIPS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.externalLink+xml'

/** A path as an address. */
function addressOf(path: string): string {
  const slashed = path.replaceAll('\\', '/')
  const start = slashed.startsWith('//') ? 'file:' : /^[a-z]:/i.test(slashed) ? 'file:///' : ''
  return start + encodeURI(slashed)
}

function partOf({ target, sheets, names }: SupportingBook, number: number): KeptPart {
  const listed = (list: string, item: string, attribute: string, own: readonly string[]): string =>
    own.length > 0 ? tag(list, {}, own.map(name => tag(item, { [attribute]: name })).join('')) : ''
  const book = tag(
    'externalBook',
    { 'xmlns:r': RELATIONSHIPS, 'r:id': 'rId1' },
    listed('sheetNames', 'sheetName', 'val', sheets) + listed('definedNames', 'definedName', 'name', names),
  )
  return {
    path: `xl/externalLinks/externalLink${number}.xml`,
    type: TYPE,
    text: HDR + tag('externalLink', { xmlns: MAIN }, book),
    rels: [{ id: 'rId1', type: `${RELATIONSHIPS}/externalLinkPath`, address: addressOf(target) }],
  }
}

/** What the workbook keeps of the others; null when its formulas read none. */
export function keptLinks(books: readonly SupportingBook[]): KeptBook | null {
  const others = books.filter(({ kind }) => kind === 'other')
  if (others.length === 0) return null
  return { links: others.map((book, i) => partOf(book, i + 1)), rels: [], packageRels: [] }
}
