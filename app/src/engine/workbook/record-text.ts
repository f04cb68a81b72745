// The saved record of a workbook as JSON text in pieces, between which its user goes on working. The text holds
// the workbook as it was when it was begun: cells that are about to change are noted before.
import { KEY } from '../core/index.ts'
import { areaOf } from '../core/rects.ts'
import type { Rect } from '../types.ts'
import type { Cell } from './cell.ts'
import { StyleTable } from './field.ts'
import { isRecord } from './plain-data.ts'
import {
  type CellEntry,
  cellEntry,
  isAsTyped,
  type SheetData,
  serialize,
  sheetRecord,
  type WorkbookData,
} from './record.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

/** The workbook has changed too much since its text was begun: it must be begun again. */
export class OutdatedText extends Error {
  constructor() {
    super('The workbook was changed while it was written.')
  }
}

/** Cells that go into one piece. */
const PIECE = 1000
/** Changes of more cells than this have the text begun again. */
const MOST_NOTED = 10_000

/** A cell's part of the record; null for nothing. */
interface Saved {
  entry: CellEntry | null
  asTyped: boolean
}

/** An object's JSON text up to its last field, so that more can follow. */
const open = (record: object): string => {
  const text = JSON.stringify(record).slice(0, -1)
  return text === '{' ? text : `${text},`
}

/** Characters after which a piece ends that holds objects. */
const LONG = 2 ** 20

/**
 * The same in pieces that end between objects: the photos of a sheet make hundreds of megabytes. The last piece is the
 * result.
 */
function* opened(record: object): Generator<string, string> {
  let text = '{'
  for (const [field, value] of Object.entries(record)) {
    if (value === undefined) continue
    text += `${JSON.stringify(field)}:`
    if (!Array.isArray(value) || !isRecord(value[0])) {
      text += `${JSON.stringify(value)},`
      continue
    }
    let before = '['
    for (const entry of value) {
      text += before + JSON.stringify(entry)
      before = ','
      if (text.length < LONG) continue
      yield text
      text = ''
    }
    text += '],'
  }
  return text
}

class SheetText {
  readonly data: SheetData
  private readonly sheet: Sheet
  private readonly styles = new StyleTable()
  /** Cells that have changed since, as they were; those that are written leave it. */
  private readonly noted = new Map<number, Saved>()
  private readonly written = new Set<number>()

  constructor(sheet: Sheet) {
    this.sheet = sheet
    this.data = sheetRecord(sheet, this.styles, [], [])
    // Their results are in the record, and change with cells elsewhere.
    if (!sheet.wb.iterative.enabled) return
    for (const cell of sheet.cells.values()) if (cell.formula) this.noted.set(cell.key, this.saved(cell))
  }

  /** Notes the cells of a rectangle as they are; false when they are too many. */
  note(rect: Rect): boolean {
    if (areaOf(rect) + this.noted.size > MOST_NOTED) return false
    for (let r = rect.r1; r <= rect.r2; r++) {
      for (let c = rect.c1; c <= rect.c2; c++) {
        const cell = this.sheet.getCell(r, c)
        const key = KEY(r, c)
        if (!this.noted.has(key)) this.noted.set(key, cell ? this.saved(cell) : { entry: null, asTyped: false })
      }
    }
    return true
  }

  private saved(cell: Cell): Saved {
    return { entry: cellEntry(cell, this.styles), asTyped: isAsTyped(cell) }
  }

  /**
   * Every cell as it was at the beginning. One that was given and cleared meanwhile may come twice, which
   * loads as one.
   */
  private *cells(): Generator<readonly [key: number, saved: Saved]> {
    for (const cell of this.sheet.cells.values()) {
      const { key } = cell
      const noted = this.noted.get(key)
      if (!noted) yield [key, this.saved(cell)]
      else if (!this.written.has(key)) {
        this.written.add(key)
        yield [key, noted]
      }
    }
    for (const [key, noted] of this.noted) {
      if (!this.written.has(key) && !this.sheet.cells.has(key)) yield [key, noted]
    }
  }

  *pieces(): Generator<string> {
    const { cells: _, styles, ...fields } = this.data
    yield `${yield* opened(fields)}"cells":[`
    const asTyped: number[] = []
    let entries: CellEntry[] = []
    let before = ''
    for (const [key, saved] of this.cells()) {
      if (!saved.entry) continue
      entries.push(saved.entry)
      if (saved.asTyped) asTyped.push(key)
      if (entries.length < PIECE) continue
      yield before + JSON.stringify(entries).slice(1, -1)
      before = ','
      entries = []
    }
    if (entries.length > 0) yield before + JSON.stringify(entries).slice(1, -1)
    yield `],${open({ styles, ...(asTyped.length > 0 && { asTyped }) }).slice(1, -1)}}`
  }
}

/** The text of a workbook's record. */
export class RecordText {
  /** The record without the cells; what is changed in it before the first piece goes into the text. */
  readonly data: WorkbookData
  private readonly sheets = new Map<Sheet, SheetText>()
  private outdated = false

  constructor(wb: Workbook) {
    this.data = serialize(wb, sheet => {
      const text = new SheetText(sheet)
      this.sheets.set(sheet, text)
      return text.data
    })
  }

  /** Must hear of every change before it is made: of the cells that it can touch, or null for anything else. */
  beforeChange(cells: { sheet: Sheet; rects: readonly Rect[] } | null): void {
    if (this.outdated) return
    const text = cells && this.sheets.get(cells.sheet)
    this.outdated = !text || !cells.rects.every(rect => text.note(rect))
  }

  /** The text from beginning to end. Throws `OutdatedText` when it cannot be finished as it was begun. */
  *pieces(): Generator<string> {
    const { sheets: _, ...fields } = this.data
    yield `${open(fields)}"sheets":[`
    let before = ''
    for (const sheet of this.sheets.values()) {
      yield before
      before = ','
      for (const piece of sheet.pieces()) {
        if (this.outdated) throw new OutdatedText()
        yield piece
      }
    }
    yield ']}'
  }
}
