// What a file remembers of another workbook whose cells it reads: other programs calculate with these values until they
// are asked to look there again.
import { addr, isErr, parseAddr } from '../../../core/index.ts'
import { utf8Text } from '../../../core/platform.ts'
import { escText, tag } from '../../../core/xml.ts'
import type { CellValue } from '../../../types.ts'
import type { KeptPart } from '../../../workbook/kept.ts'
import type { LinkRecord } from '../../../workbook/records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import { inflateRaw } from '../zip.ts'

const SHEET = /(<sheetData sheetId="(\d+)"(?:\s[^>]*)?(?<!\/)>)(.*?)(?=<\/sheetData>|$)/gs
const CELL = /<cell r="([A-Z]+\d+)"(?:[^>]*\/>|.*?(?:<\/cell>|$))/gs

async function textOf({ text, packed }: KeptPart): Promise<string> {
  if (text !== undefined || !packed) return text ?? ''
  const bytes = Uint8Array.fromBase64(packed.data)
  return utf8Text(packed.method === 0 ? bytes : await inflateRaw(bytes, packed.size))
}

function cellXml(sheet: Sheet, address: string): string {
  const at = parseAddr(address)
  const value: CellValue = at && sheet.getValue(at.r, at.c)
  if (!at || value === null) return ''
  const r = addr(at.r, at.c)
  if (typeof value === 'number') return tag('cell', { r }, tag('v', {}, String(value)))
  if (typeof value === 'boolean') return tag('cell', { r, t: 'b' }, tag('v', {}, value ? '1' : '0'))
  if (isErr(value)) return tag('cell', { r, t: 'e' }, tag('v', {}, value.code))
  return tag('cell', { r, t: 'str' }, tag('v', { 'xml:space': 'preserve' }, escText(value)))
}

/** Has the file remember what the cells of another workbook hold now. */
export async function updateKeptLink(wb: Workbook, { n, sheets }: LinkRecord, source: Workbook): Promise<void> {
  const part = n === undefined ? null : wb.kept?.links[n - 1]
  if (n === undefined || !part) return
  const before = await textOf(part)
  const text = before.replace(SHEET, (whole, start: string, id: string, rows: string) => {
    const sheet = source.getSheet(sheets[Number(id)] ?? '')
    return sheet ? start + rows.replace(CELL, (_, address: string) => cellXml(sheet, address)) : whole
  })
  const { path, type, rels } = part
  const now: KeptPart = { path, type, text, ...(rels && { rels }) }
  if (wb.kept && text !== before) wb.kept = { ...wb.kept, links: wb.kept.links.with(n - 1, now) }
}
