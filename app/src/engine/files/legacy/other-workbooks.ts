// Other workbooks that formulas read, as packages hold them: formulas call them by their number.

import { addr, isErr } from '../../core/index.ts'
import { escText, HDR, tag } from '../../core/xml.ts'
import type { KeptBook, KeptPart } from '../../workbook/kept.ts'
import { MAIN, R } from '../package/namespaces.ts'
import { addressOf } from '../package/relationships.ts'
import type { OtherCell, SupportingBook } from './formula.ts'
import { type Fields, readItem } from './records.ts'

const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.externalLink+xml'

/** Reads cells that stand side by side. */
export function readOtherCells(fields: Fields, cells: OtherCell[] | undefined): void {
  const last = fields.u8()
  const first = fields.u8()
  const r = fields.u16()
  for (let c = first; c <= last && fields.left > 0; c++) cells?.push({ r, c, value: readItem(fields) })
}

function valueXml({ r, c, value }: OtherCell): string {
  if (value === null || value === '') return ''
  const type = isErr(value) ? 'e' : typeof value === 'boolean' ? 'b' : typeof value === 'string' ? 'str' : undefined
  const text = isErr(value) ? value.code : typeof value === 'boolean' ? Number(value) : value
  return tag('cell', { r: addr(r, c), t: type }, `<v>${escText(text)}</v>`)
}

function valuesXml(values: SupportingBook['values']): string {
  const sheets = [...values].map(([sheet, cells]) => {
    const rows = Map.groupBy(cells, ({ r }) => r)
    const own = [...rows].map(([r, row]) => tag('row', { r: r + 1 }, row.map(valueXml).join('')))
    return tag('sheetData', { sheetId: String(sheet) }, own.join(''))
  })
  return sheets.length > 0 ? tag('sheetDataSet', {}, sheets.join('')) : ''
}

function partOf({ target, sheets, names, values }: SupportingBook, number: number): KeptPart {
  const listed = (list: string, item: string, attribute: string, own: readonly string[]): string =>
    own.length > 0 ? tag(list, {}, own.map(name => tag(item, { [attribute]: name })).join('')) : ''
  const book = tag(
    'externalBook',
    { 'xmlns:r': R, 'r:id': 'rId1' },
    listed('sheetNames', 'sheetName', 'val', sheets) +
      listed('definedNames', 'definedName', 'name', names) +
      valuesXml(values),
  )
  return {
    path: `xl/externalLinks/externalLink${number}.xml`,
    type: TYPE,
    text: HDR + tag('externalLink', { xmlns: MAIN }, book),
    rels: [{ id: 'rId1', type: `${R}/externalLinkPath`, address: addressOf(target) }],
  }
}

/** What the workbook keeps of the others; null when its formulas read none. */
export function keptLinks(books: readonly SupportingBook[]): KeptBook | null {
  const others = books.filter(({ kind }) => kind === 'other')
  if (others.length === 0) return null
  return { links: others.map((book, i) => partOf(book, i + 1)), rels: [], packageRels: [] }
}
