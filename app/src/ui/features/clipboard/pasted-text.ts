// Texts of other programs on their way into cells: lists with tabs between their fields, and tables of web pages.
import { parseDelimited } from '../../../engine/core/delimited.ts'
import { KEY, MAX_COLS } from '../../../engine/core/index.ts'
import { overlaps } from '../../../engine/core/rects.ts'
import { plainLines, withWholeLetters } from '../../../engine/core/texts.ts'
import { copiedLinks, copiedRows } from '../../../engine/data/query/sources/web-page.ts'
import { isTransposed, type PasteMode, type PasteOptions, unmergeWhere } from '../../../engine/edit/blocks/index.ts'
import { asTypedHere } from '../../../engine/edit/entries/signs.ts'
import { columnsOf, storeListed } from '../../../engine/edit/entries/store.ts'
import { obstacleTo } from '../../../engine/edit/obstacles.ts'
import { showsData } from '../../../engine/edit/room.ts'
import type { Rect } from '../../../engine/types.ts'
import { isFormulaText } from '../../../engine/workbook/input.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { areaPassing, ShownRows, unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { widenForCodes, widenForNumbers } from '../../sheet/fitting/columns.ts'
import { replacing } from '../../window/hidden-cells.ts'
import { linkFor, mistakeIn } from '../entry/typed-text.ts'
import { tellLongTexts } from '../files/long-texts.ts'
import { tellListReading } from '../notices/index.ts'
import { canPasteInto } from './paste-cells.ts'

/** Rows of texts, one for each column. */
type Fields = readonly (readonly string[])[]

/** How texts are pasted with their links. */
const WITH_LINKS: ReadonlySet<PasteMode> = new Set(['all', 'transpose'])

const swapped = (records: Fields): string[][] =>
  (records[0] ?? []).map((_, c) => records.map(record => record[c] ?? ''))

const isFormula = (text: string): boolean => isFormulaText(text) && mistakeIn(text) === null

/** Whether a text of several lines is one formula, whose first line can't stand alone. */
function isLongFormula(text: string): boolean {
  const [first = ''] = text.split(/[\t\r\n]/, 1)
  return first.startsWith('=') && first.length < text.length && !isFormula(first) && isFormula(text)
}

/**
 * A text as people type it: with whole letters, and no soft hyphens. Web pages tell where a long word may be divided:
 * it looks the same, but no lookup would find it.
 */
const asTyped = (text: string): string => withWholeLetters(text.replaceAll('\u00ad', ''))

/** What was copied elsewhere as rows of fields. Only the HTML tells what belongs into one cell of a page's table. */
function fieldsOf(text: string, html: string): Fields {
  const rows = html === '' ? null : copiedRows(html)
  if (rows) return rows
  const whole = plainLines(text.trim())
  return isLongFormula(whole) ? [[whole]] : parseDelimited(text.replace(/(?:\r?\n|\r)$/, ''), '\t')
}

// ---- merged cells ----

/** Whether a cell is hidden under a merged area. */
function isCovered(sheet: Sheet, r: number, c: number): boolean {
  const merged = sheet.mergeAt(r, c)
  return merged !== null && (merged.r1 !== r || merged.c1 !== c)
}

/**
 * The column for each field of some rows, from a cell on. Where columns are merged alike in all rows, fields go into
 * those that show; blank rows below such a list go on with it. Null when the merged areas are in the way.
 */
function columnsFor(sheet: Sheet, { r, c }: CellPos, fields: Fields, shown: ShownRows): number[] | null {
  const count = fields.reduce((most, record) => Math.max(most, record.length), 1)
  const inTurn = Array.from({ length: count }, (_, j) => c + j)
  if (sheet.merges.length === 0) return inTurn
  const rows = fields.map((_, i) => shown.at(i))
  // What was copied from merged cells has blank fields for those under them.
  const isFree = fields.every((record, i) =>
    record.every((field, j) => field === '' || !isCovered(sheet, rows[i]!, c + j)),
  )
  if (isFree) return inTurn
  const isAcross = sheet.merges.every(({ r1, r2 }) => r1 === r2 || !rows.some(row => row >= r1 && row <= r2))
  const area = { c1: c, c2: Math.min(MAX_COLS - 1, c + count) }
  const isListPart = r > 0 && inTurn.every(col => isCovered(sheet, r - 1, col) === isCovered(sheet, r, col))
  const isListed = (row: Rect): boolean => sheet.merges.some(merged => overlaps(merged, row)) || showsData(sheet, row)
  const alike = isListPart ? rows.filter(r1 => isListed({ ...area, r1, r2: r1 })) : rows
  const columns: number[] = []
  for (let col = c; columns.length < count; col++) {
    const hidden = alike.filter(row => isCovered(sheet, row, col)).length
    if (!isAcross || (hidden > 0 && hidden < alike.length)) return null
    if (hidden === 0) columns.push(col)
  }
  return columns
}

// ---- into the cells ----

/** Gives a cell the link of what was pasted into it, if any. The one of another text before would lead elsewhere. */
function putLink(sheet: Sheet, { r, c }: CellPos, text: string, link: string | undefined, isNew: boolean): void {
  const key = KEY(r, c)
  const own = link || (isNew && sheet.links.has(key) && linkFor(text.trim()))
  if (own) sheet.links.set(key, own)
  else if (isNew) sheet.links.delete(key)
}

/** Types what another program has copied into cells, as a person would. */
export function pasteText(app: App, text: string, html: string, mode: PasteMode, options: PasteOptions): unknown {
  const { sheet } = app
  const { active } = app.sel
  const records = fieldsOf(asTyped(text), asTyped(html))
  if (records.length === 0) return undefined
  const fields = isTransposed(mode, options) ? swapped(records) : records
  const mayLink = WITH_LINKS.has(mode) && obstacleTo(app.wb, [{ type: 'links', sheet, rects: [app.range] }]) === null
  const found = html !== '' && mayLink ? copiedLinks(html) : null
  const links = found && isTransposed(mode, options) ? swapped(found) : found
  const { typed, read, haveCommas } = asTypedHere(fields)
  const rowsFrom = (r: number): ShownRows => new ShownRows(unseenRows(sheet), r)
  const width = (at: CellPos): number => {
    const columns = columnsFor(sheet, at, fields, rowsFrom(at.r))
    return columns ? columns.at(-1)! - at.c + 1 : fields.reduce((most, record) => Math.max(most, record.length), 1)
  }
  const area = areaPassing(unseenRows(sheet), active, fields.length, width(active))
  if (!canPasteInto(app, sheet, area)) return undefined
  const write = (place: Rect): Rect => {
    const at = { r: place.r1, c: place.c1 }
    const shown = rowsFrom(at.r)
    const free = columnsFor(sheet, at, fields, shown)
    if (!free) unmergeWhere(sheet, merged => overlaps(merged, place))
    const columns = columnsOf(sheet, at, read, haveCommas)
    for (const [i, record] of fields.entries()) {
      for (const [j, field] of record.entries()) {
        const r = shown.at(i)
        const c = free?.[j] ?? place.c1 + j
        if (r > place.r2 || c > place.c2 || (field === '' && options.skipBlanks)) continue
        // Word processors end lines with \v, some others with \r.
        const entry = typed[i]![j]!
        const before = sheet.getValue(r, c)
        const { value } = storeListed(
          sheet,
          r,
          c,
          field.replace(/\r\n?|\v/g, '\n'),
          entry === null ? null : columns.typed(j, entry),
        )
        if (WITH_LINKS.has(mode)) putLink(sheet, { r, c }, field, links?.[i]?.[j], value !== before)
      }
    }
    widenForNumbers(app, sheet, place)
    widenForCodes(app, sheet, place)
    return place
  }
  return replacing(app, sheet, area, undefined, () => {
    const pasted = app.writeRecords('Paste', sheet, area, write, { repeat: () => void app.paste(mode, options) })
    if (!pasted) return
    app.setSelection(pasted, { r: pasted.r1, c: pasted.c1 })
    tellListReading(app, { uid: sheet.uid, r: pasted.r1, c: pasted.c1 }, fields, read, haveCommas)
    tellLongTexts(app, fields)
  })
}
