// What a sheet has besides cells, lines and drawings: merged cells, its window, notes and links.
import { KEY } from '../../core/index.ts'
import { plainLines } from '../../core/texts.ts'
import type { Rect } from '../../types.ts'
import type { CellNote } from '../../workbook/records.ts'
import { ownText } from '../package/sheet/notes.ts'
import { scrolledAway, selectIn } from '../package/sheet/view.ts'
import { readLink } from './links.ts'
import { type Fields, twipsPx } from './records.ts'
import type { RecordReaders, SheetReading } from './sheet-reading.ts'

function readMerges(fields: Fields, { data }: SheetReading): void {
  const count = fields.u16()
  for (let i = 0; i < count && fields.left >= 8; i++) {
    const [r1, r2, c1, c2] = [fields.u16(), fields.u16(), fields.u16(), fields.u16()]
    if (r2 > r1 || c2 > c1) data.merges!.push({ r1, r2, c1, c2 })
  }
}

// ---- the window ----

/** What windows show that the program has no setting for, by its flag: packages take it along. */
const OTHERS: readonly (readonly [flag: number, isOn: boolean, attribute: string])[] = [
  [0x800, true, 'view="pageBreakPreview"'],
  [0x01, true, 'showFormulas="1"'],
  [0x10, false, 'showZeros="0"'],
  [0x40, true, 'rightToLeft="1"'],
]

function readWindow(fields: Fields, sheet: SheetReading): void {
  const flags = fields.u16()
  if (!(flags & 2)) sheet.data.showGrid = false
  if (!(flags & 4)) sheet.data.showHeadings = false
  const others = OTHERS.filter(([flag, isOn]) => ((flags & flag) !== 0) === isOn)
  if (others.length > 0) sheet.data.kept = { elements: [], view: others.map(([, , text]) => ` ${text}`).join('') }
  sheet.isFrozen = (flags & 8) !== 0
  sheet.topLeft = { top: fields.u16(), left: fields.u16() }
  const { top, left } = sheet.topLeft
  if (top + left > 0) sheet.data.view = { top, left }
}

/** Sizes of the headers in twentieths of a point: split bars are placed from behind them. */
const COLUMN_HEADERS = 300
const ROW_HEADERS = 390

function readPanes(fields: Fields, sheet: SheetReading): void {
  const { data, isFrozen, topLeft } = sheet
  const [x, y, top, left] = [fields.u16(), fields.u16(), fields.u16(), fields.u16()]
  sheet.activePane = fields.u16()
  if (isFrozen) {
    const frozen = { rows: y, cols: x }
    const { rows, cols } = scrolledAway(frozen, { r: topLeft.top, c: topLeft.left }) ?? frozen
    data.freeze = { rows, cols }
    data.view = { top: Math.max(top, rows), left: Math.max(left, cols) }
    return
  }
  const h = y && Math.max(0, twipsPx(y - COLUMN_HEADERS))
  const w = x && Math.max(0, twipsPx(x - ROW_HEADERS))
  if (!h && !w) return
  data.split = { h, w, top: h ? topLeft.top : 0, left: w ? topLeft.left : 0 }
  data.view = { top: h ? top : topLeft.top, left: w ? left : topLeft.left }
}

function readSelection(fields: Fields, { data, activePane }: SheetReading): void {
  if (fields.u8() !== activePane) return
  const active = { r: fields.u16(), c: fields.u16() }
  const count = fields.skip(2).u16()
  const areas: Rect[] = []
  for (let i = 0; i < count && fields.left >= 6; i++) {
    const [r1, r2, c1, c2] = [fields.u16(), fields.u16(), fields.u8(), fields.u8()]
    if (r1 <= r2 && c1 <= c2) areas.push({ r1, c1, r2, c2 })
  }
  selectIn(data, active, areas)
}

function readZoom(fields: Fields, { data }: SheetReading): void {
  const zoom = Math.round((100 * fields.u16()) / fields.u16())
  if (Number.isFinite(zoom) && zoom > 0 && zoom !== 100) data.zoom = Math.min(Math.max(zoom, 10), 400)
}

function readTabColor(fields: Fields, { data, globals }: SheetReading): void {
  const color = globals.tables.colorHex(fields.skip(16).u32() & 0x7f)
  if (color) data.tabColor = color
}

// ---- notes and links ----

function readNote(fields: Fields, { notes }: SheetReading): void {
  const [r, c, , object] = [fields.u16(), fields.u16(), fields.u16(), fields.u16()]
  let author = ''
  try {
    author = fields.text()
  } catch {
    // The note is worth more than its author.
  }
  notes.push({ r, c, object, author })
}

/** Puts the notes with a text on their cells. */
export function finishNotes({ data, notes, texts }: SheetReading): void {
  for (const { r, c, object, author } of notes) {
    const text = texts.get(object)?.text
    if (text === undefined) continue
    const note: CellNote = { text: ownText(plainLines(text), author), author, note: true }
    data.comments!.push([KEY(r, c), note])
  }
}

/** Links on more cells than this are put on the first cell of their area only. */
const MOST_LINKS = 65_530

/** Gives every cell of a link its target, as far as the sheet is used. */
export function finishLinks({ data, links, cells }: SheetReading): void {
  const used = cells.usedArea()
  let room = MOST_LINKS
  for (const { r1, r2, c1, c2, url } of links) {
    const lastRow = Math.min(r2, Math.max(used.r2, r1))
    const lastColumn = Math.min(c2, Math.max(used.c2, c1))
    const fits = (lastRow - r1 + 1) * (lastColumn - c1 + 1) <= room
    for (let r = r1; r <= (fits ? lastRow : r1); r++) {
      for (let c = c1; c <= (fits ? lastColumn : c1); c++) {
        data.links!.push([KEY(r, c), url])
        room--
      }
    }
  }
}

export const SHEET_RECORDS: RecordReaders = [
  [0x00e5, readMerges],
  [0x023e, readWindow],
  [0x0041, readPanes],
  [0x001d, readSelection],
  [0x00a0, readZoom],
  [0x0862, readTabColor],
  [0x01ba, (fields, { data }) => (data.codeName = fields.text())],
  [0x001c, readNote],
  // How formulas are computed stands in every sheet and counts for the workbook.
  [0x000d, (fields, { globals }) => (globals.calcMode = fields.u16() === 0 ? 'manual' : 'auto')],
  [0x0011, (fields, { globals }) => (globals.iterative.enabled ||= fields.u16() === 1)],
  [0x000c, (fields, { globals }) => (globals.iterative.max = fields.u16() || 100)],
  [0x0010, (fields, { globals }) => (globals.iterative.change = Math.max(0, fields.f64()))],
  [
    0x01b8,
    (fields, { links }) => {
      const link = readLink(fields)
      if (link) links.push(link)
    },
  ],
]
