// Pasting cells that were copied in this program. A block is read as a whole before anything is written, so
// that it may be pasted over itself, and any number of times.
import { addr, KC, KEY, KR, MAX_COLS, MAX_ROWS, parseInput, quoteSheet } from '../../core/index.ts'
import { areaAt, areaOf, contains, holdsCell, holdsKey, movedBy, overlaps } from '../../core/rects.ts'
import { calculate } from '../../evaluate/operators.ts'
import { isKept, parse, shiftAst, transposeAst } from '../../parser/index.ts'
import { type CopiedRules, pasteConditions, pasteValidations, readRules } from '../../rules/copying.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { BinaryOp, CellValue, Node, Rect, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { writeCalculated } from '../../workbook/formats-of-cells.ts'
import { rectsRead } from '../../workbook/indexing.ts'
import { BlockMove, seenFrom } from '../../workbook/movement.ts'
import { copyOf } from '../../workbook/plain-data.ts'
import type { SparklineRecord } from '../../workbook/records.ts'
import { adoptFormat } from '../../workbook/result-format.ts'
import { RowSet } from '../../workbook/row-set.ts'
import { linkThrough } from '../../workbook/rule-formulas.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { ShownRows } from '../../workbook/shown.ts'
import { EMPTY_STYLE, mergeStyle } from '../../workbook/style.ts'
import { keepsForm, keepsFormats } from '../locked.ts'
import { besideIn, copiedSparklines, keysIn } from './beside.ts'
import { BLANK, type Contents, copiedFrom, keepHours, showNumber, WITHOUT_RECALC, writeInput } from './contents.ts'
import { type CopiedDrawings, copyDrawings, pasteDrawings } from './drawings.ts'
import { addMerges, losesValues, mayMerge, unmergeWhere } from './merges.ts'
import type { Picked } from './picked.ts'
import { copiedWithTables, nameColumns, pasteTables, tablesIn } from './tables.ts'

export type PasteMode =
  | 'all'
  | 'formulas'
  | 'values'
  | 'formats'
  | 'notes'
  | 'validation'
  | 'noBorders'
  | 'colWidths'
  | 'formulasNumFmt'
  | 'valuesNumFmt'
  | 'valuesSrcFmt'
  | 'transpose'
  | 'link'
export interface PasteOptions {
  /** Computes with the values that are there. */
  op?: 'add' | 'sub' | 'mul' | 'div'
  skipBlanks?: boolean
  transpose?: boolean
  /** Rows that keep what they hold, because they are hidden. */
  unseen?: RowSet
  /** Rows that the block passes over on its way down, instead of losing what would come there. */
  passed?: RowSet
}

/** What pasting in a mode takes from a cell. */
interface Taken {
  /** All that belongs to it: its note, link and sparkline, the table around it, and drawings that lie on it. */
  whole?: true
  /** Rules for what may be typed. */
  validations?: true
  content?: 'input' | 'value'
  /** The whole format, or only the number format; "missing" is that one where the cell has none. */
  format?: 'all' | 'number' | 'missing'
}
const MODES: { readonly [mode in PasteMode]: Taken } = {
  all: { whole: true, content: 'input', format: 'all', validations: true },
  formulas: { content: 'input' },
  values: { content: 'value' },
  formats: { format: 'all' },
  notes: {},
  validation: { validations: true },
  noBorders: { content: 'input', format: 'all', validations: true },
  colWidths: {},
  formulasNumFmt: { content: 'input', format: 'number' },
  valuesNumFmt: { content: 'value', format: 'number' },
  valuesSrcFmt: { content: 'value', format: 'all' },
  transpose: { whole: true, content: 'input', format: 'all', validations: true },
  link: {},
}

/** Whether cells hold after a paste what they held before: only what belongs to them changes. */
export const keepsEntries = (mode: PasteMode): boolean => mode !== 'link' && !MODES[mode].content

/** What a paste takes. Transposed entries bring their looks along in every mode. */
function takenIn(mode: PasteMode, { transpose, op }: PasteOptions): Taken {
  const taken = MODES[mode]
  return transpose && taken.content && !op ? { ...taken, format: 'all' } : taken
}

const OPERATORS: { readonly [op in NonNullable<PasteOptions['op']>]: BinaryOp } = {
  add: '+',
  sub: '-',
  mul: '*',
  div: '/',
}

/** The number that a cell stands for in a calculation: texts may read as one. Null for what is none. */
function numberIn(value: CellValue): number | null {
  const read = typeof value === 'string' ? parseInput(value).value : value
  return read === null ? 0 : typeof read === 'number' ? read : null
}

/** A rectangle as it was when it was read. */
export interface Block {
  readonly sheet: Sheet
  readonly rect: Rect
  /** What holds or shows anything. */
  readonly cells: readonly Contents[]
  readonly merges: readonly Rect[]
  readonly colWidths: ReadonlyMap<number, number>
  readonly rules: CopiedRules
  readonly sparklines: readonly SparklineRecord[]
  /** Those that lie in it with all their cells. */
  readonly tables: readonly Table[]
  readonly drawings: CopiedDrawings
  /** The rows and columns that it has of a larger rectangle, counted from the first ones there. */
  readonly picked?: Pick<Picked, 'rows' | 'cols'>
}

/** Blank cells of larger rectangles are left out, whatever format their rows and columns give them. */
const MOST_BLANKS = 5_000_000

/** Whether a map has an entry for any of some rows or columns. */
function hasBetween(map: ReadonlyMap<number, unknown>, first: number, last: number): boolean {
  if (map.size < last - first) return [...map.keys()].some(index => index >= first && index <= last)
  for (let index = first; index <= last; index++) if (map.has(index)) return true
  return false
}

/** Whether rows, columns or the sheet give blank cells of a rectangle a format. */
const formatsBlanks = ({ allStyle, rowStyles, colStyles }: Sheet, rect: Rect): boolean =>
  areaOf(rect) <= MOST_BLANKS &&
  (allStyle !== undefined || hasBetween(rowStyles, rect.r1, rect.r2) || hasBetween(colStyles, rect.c1, rect.c2))

/** Keys of the cells of a rectangle that are stored, or have a format from elsewhere. */
function formattedKeys(sheet: Sheet, rect: Rect): number[] {
  if (!formatsBlanks(sheet, rect)) return cellsIn(sheet, rect).map(({ key }) => key)
  const keys: number[] = []
  for (let r = rect.r1; r <= rect.r2; r++) for (let c = rect.c1; c <= rect.c2; c++) keys.push(KEY(r, c))
  return keys
}

/** Reads a rectangle, rows that a filter hides among the rest. */
export function readBlock(sheet: Sheet, rect: Rect): Block {
  const beside = [sheet.spillCells, sheet.comments, sheet.links].flatMap(map => keysIn(map, rect))
  return {
    sheet,
    rect,
    cells: [...new Set([...formattedKeys(sheet, rect), ...beside])]
      .filter(key => holdsKey(rect, key))
      .map(copiedFrom(sheet, rect)),
    merges: sheet.merges.filter(area => contains(rect, area)),
    colWidths: new Map(sheet.colWidths),
    rules: readRules(sheet, rect),
    ...readAround(sheet, rect),
  }
}

/** What belongs to a block besides its single cells. */
export const readAround = (sheet: Sheet, rect: Rect): Pick<Block, 'sparklines' | 'tables' | 'drawings'> => ({
  sparklines: copyOf([...besideIn(sheet, rect).sparklines]),
  tables: copyOf(tablesIn(sheet, rect)),
  drawings: copyDrawings(sheet, rect),
})

/** Whether a merged area is in the way of what is pasted. One that takes a single cell shows it. */
const isInWay = (area: Rect, target: Rect): boolean =>
  overlaps(area, target) && !(areaOf(target) === 1 && area.r1 === target.r1 && area.c1 === target.c1)

/** An area without some rows. */
export function shownParts({ runs }: RowSet, area: Rect): Rect[] {
  const parts: Rect[] = []
  let { r1 } = area
  for (let i = 0; i < runs.length; i += 2) {
    const [start, end] = [runs[i]!, runs[i + 1]!]
    if (end <= r1 || start > area.r2) continue
    if (start > r1) parts.push({ ...area, r1, r2: start - 1 })
    r1 = end
  }
  return r1 <= area.r2 ? [...parts, { ...area, r1 }] : parts
}

/** Pastes one block in one mode, at any number of places. */
class Paster {
  private readonly block: Block
  private readonly sheet: Sheet
  private readonly mode: PasteMode
  private readonly options: PasteOptions
  private readonly taken: Taken
  private readonly transposed: boolean
  /** Where the block is pasted at the moment, and there the names of copied tables by those of the first ones. */
  private place: CellPos = { r: 0, c: 0 }
  /** The rows that it is pasted into, when it passes over others. */
  private shown: { rows: ShownRows; top: number } | null = null
  private tables: ReadonlyMap<string, string> = new Map()
  /** With an operation: the rows that it changes in each column, and the numbers for the formulas among them. */
  private readonly changed = new Map<number, RowSet>()
  private readonly formulas = new Map<Cell, number>()

  constructor(block: Block, sheet: Sheet, mode: PasteMode, options: PasteOptions) {
    this.block = block
    this.sheet = sheet
    this.mode = mode
    this.options = options
    this.transposed = isTransposed(mode, options)
    const taken = takenIn(mode, options)
    // Numbers that are added to others change those, and not what they are: a date some days later is a date.
    const { content } = taken
    if (!content) this.taken = keepsFormats(sheet) ? {} : taken
    else if (options.op && content === 'input') this.taken = { content }
    else if (keepsFormats(sheet)) this.taken = { content, ...(taken.format && !options.op && { format: 'missing' }) }
    else this.taken = taken
  }

  get bringsFormats(): boolean {
    return this.taken.format === 'all'
  }

  get bringsFormulas(): boolean {
    return this.taken.content === 'input'
  }

  /** Has rows from one on be counted without those that are passed over. */
  passOver(rows: ShownRows, top: number): void {
    this.shown = { rows, top }
  }
  /** Where a row is that is counted without those. */
  private rowAt(r: number): number {
    return this.shown ? this.shown.rows.at(r - this.shown.top) : r
  }

  /**
   * Gives an area the rules that come with the block, when whole cells are pasted and not only some or their numbers.
   */
  bringRules(area: Rect): void {
    const { block, sheet, taken, transposed, options } = this
    if (options.op || options.skipBlanks || keepsForm(sheet)) return
    const { shown } = this
    const spread = ({ r1, c1, r2, c2 }: Rect): Rect[] =>
      shown!.rows.runs(r1 - shown!.top, r2 - shown!.top).map(([first, last]) => ({ r1: first, c1, r2: last, c2 }))
    const parts = shown ? spread(area) : options.unseen ? shownParts(options.unseen, area) : [area]
    const place = { area, transposed, parts, ...(shown && { spread }) }
    if (taken.format === 'all') pasteConditions(block.rules, sheet, place)
    if (taken.validations) pasteValidations(block.rules, sheet, place)
  }

  /** Pastes the block with its first cell at a position. */
  at(r0: number, c0: number): void {
    const { sheet, block, transposed, options } = this
    const { r1, c1 } = block.rect
    if (this.mode === 'colWidths') {
      this.setWidths(c0)
      return
    }
    if (this.mode === 'validation') return
    if (this.mode === 'link') {
      this.link(r0, c0)
      return
    }
    const size = sizeOf(block.rect, transposed)
    const r2 = Math.min(MAX_ROWS, r0 + size.rows) - 1
    const c2 = Math.min(MAX_COLS, c0 + size.cols) - 1
    const target = { r1: r0, c1: c0, r2, c2 }
    this.place = { r: r0, c: c0 }
    const isBlock = this.bringsBlock(target)
    const isWhole = isBlock && this.bringsFormulas && !this.shown
    // Before the cells: their formulas look for the table around them.
    this.tables = isWhole && !transposed ? pasteTables(block.tables, sheet, r0 - r1, c0 - c1) : new Map()
    const blanks = new Set(options.skipBlanks || options.op ? [] : this.keysUnder(target))
    for (const from of block.cells) {
      const row = r0 + (transposed ? from.c - c1 : from.r - r1)
      const c = c0 + (transposed ? from.r - r1 : from.c - c1)
      if (row > r2 || c > c2) continue
      const r = this.rowAt(row)
      blanks.delete(KEY(r, c))
      this.paste(from, r, c)
    }
    // Blank cells of the block empty what lies under them.
    for (const key of blanks) this.paste({ r: r0, c: c0, ...BLANK }, KR(key), KC(key))
    if (isBlock && !transposed) this.mergeAgain(target)
    if (isWhole) this.bringAround(target)
  }

  /** Keys of the cells that a place has. */
  private keysUnder({ r1, c1, r2, c2 }: Rect): number[] {
    const { sheet, shown } = this
    if (!shown) return formattedKeys(sheet, { r1, c1, r2, c2 })
    const runs = shown.rows.runs(r1 - shown.top, r2 - shown.top)
    return runs.flatMap(([first, last]) => formattedKeys(sheet, { r1: first, c1, r2: last, c2 }))
  }

  /** Whether a place comes to look like the block, and not only some of its cells. */
  private bringsBlock({ r1, r2 }: Rect): boolean {
    const { op, skipBlanks, unseen } = this.options
    return this.bringsFormats && !op && !skipBlanks && !unseen?.hasAny(r1, r2) && !keepsForm(this.sheet)
  }

  /** Merges what is merged in the block, unless rows that are passed over lie between. Formats alone hide no values. */
  private mergeAgain({ r1, c1 }: Rect): void {
    const { sheet, block, taken } = this
    for (const merged of block.merges) {
      const place = movedBy(merged, r1 - block.rect.r1, c1 - block.rect.c1)
      const area = { ...place, r1: this.rowAt(place.r1), r2: this.rowAt(place.r2) }
      const hidesValues = !taken.content && losesValues(sheet, area, false)
      if (areaOf(area) === areaOf(place) && mayMerge(sheet, area) && !hidesValues) addMerges(sheet, [area])
    }
  }

  /** Brings sparklines and drawings. */
  private bringAround(target: Rect): void {
    const { sheet, block, taken, transposed, place, tables } = this
    if (!taken.whole) return
    const sparklines = copiedSparklines(
      block.sparklines,
      { sheet: block.sheet, rect: block.rect },
      sheet,
      place,
      transposed,
    )
    if (sparklines.length > 0 || sheet.sparklines.some(({ r, c }) => holdsCell(target, r, c))) {
      sheet.sparklines = [...sheet.sparklines.filter(({ r, c }) => !holdsCell(target, r, c)), ...sparklines]
    }
    if (!transposed) pasteDrawings(block.drawings, sheet, place, tables)
  }

  private isSpared(r: number): boolean {
    return this.options.unseen?.has(r) === true
  }

  private setWidths(c0: number): void {
    const { sheet, block } = this
    const { c1, c2 } = block.rect
    const isSame = block.sheet.defaultColW === sheet.defaultColW
    for (let c = c1; c <= c2 && c0 + c - c1 < MAX_COLS; c++) {
      const to = c0 + c - c1
      const width = block.colWidths.get(c) ?? (isSame ? undefined : block.sheet.defaultColW)
      if (width === undefined) sheet.colWidths.delete(to)
      else sheet.colWidths.set(to, width)
      sheet.autoCols.delete(to)
    }
  }

  /** Refers to each cell of the block, blank ones too. */
  private link(r0: number, c0: number): void {
    const { sheet, block, transposed, options } = this
    const prefix = block.sheet === sheet ? '' : `${quoteSheet(block.sheet.name)}!`
    const { r1, c1, r2, c2 } = block.rect
    const { rows, cols } = block.picked ?? {}
    for (let i = 0; i <= r2 - r1; i++) {
      const row = r1 + (rows?.[i] ?? i)
      for (let j = 0; j <= c2 - c1; j++) {
        const col = c1 + (cols?.[j] ?? j)
        const r = this.rowAt(r0 + (transposed ? j : i))
        const c = c0 + (transposed ? i : j)
        const skipped = options.skipBlanks && block.sheet.getValue(row, col) === null
        if (r >= MAX_ROWS || c >= MAX_COLS || skipped || this.isSpared(r)) continue
        sheet.wb.setFormulaAst(sheet, r, c, parse(`=${prefix}${addr(row, col)}`), WITHOUT_RECALC)
      }
    }
  }

  private paste(from: Contents, r: number, c: number): void {
    const { sheet, mode, options, taken } = this
    const { wb } = sheet
    if ((options.skipBlanks && from.value === null) || this.isSpared(r)) return
    // The format first: it decides how a text must be written.
    if (taken.format === 'all') {
      const style = mode === 'noBorders' && from.style ? mergeStyle(from.style, { borders: null }) : from.style
      wb.setStyleObj(sheet, r, c, style ?? EMPTY_STYLE)
    } else if (taken.format === 'missing') showNumber(sheet, r, c, from)
    else if (taken.format === 'number' && from.style?.numFmt) wb.setStyle(sheet, r, c, { numFmt: from.style.numFmt })
    else if (taken.content && !options.op) keepHours(sheet, r, c, from)
    if (taken.content) this.putContent(taken.content, from, r, c)
    if (taken.whole && !options.op) {
      putEntry(sheet.comments, KEY(r, c), from.note && { ...from.note })
      putEntry(sheet.links, KEY(r, c), from.link && this.linkThere(from.link))
    } else if (from.note && mode === 'notes') sheet.comments.set(KEY(r, c), { ...from.note })
  }

  /** The target of a copied link: to cells that come along it leads as to their copies. */
  private linkThere(target: string): string {
    const { block, sheet, place, transposed } = this
    const movement = new BlockMove(block.sheet, block.rect, sheet, place)
    return linkThrough(target, tree => {
      const seen = seenFrom(tree, block.sheet, sheet)
      return transposed ? seen : movement.formula(seen, sheet)
    })
  }

  private putContent(content: NonNullable<Taken['content']>, from: Contents, r: number, c: number): void {
    const { sheet, options } = this
    const { wb } = sheet
    if (options.op) {
      // Only numbers can be added to something.
      if (typeof from.value !== 'number') return
      const merged = sheet.mergeAt(r, c)
      if (merged && (merged.r1 !== r || merged.c1 !== c)) return
      const own = sheet.getValue(r, c)
      // Something times nothing would be 0 where no number was.
      if (own === null && (options.op === 'mul' || options.op === 'div')) return
      const number = numberIn(own)
      if (number === null) return
      const cell = sheet.getCell(r, c)
      this.changed.getOrInsertComputed(c, () => new RowSet()).add(r)
      if (cell?.f && !isKept(cell.f)) this.formulas.set(cell, from.value)
      else writeCalculated(sheet, r, c, calculate(OPERATORS[options.op], number, from.value))
    } else if (content === 'value') wb.setValue(sheet, r, c, from.value, WITHOUT_RECALC)
    // A spilled array is not transposed: its cells become values.
    else writeInput(sheet, r, c, this.written(from, r, c), 0, 0)
  }

  /**
   * Has the formulas calculate with the pasted numbers, too. Totals and the like of cells that just did so follow these
   * by themselves.
   */
  changeFormulas(): void {
    const { sheet, formulas, changed } = this
    const sign = this.options.op && OPERATORS[this.options.op]
    if (!sign || formulas.size === 0) return
    const hasChanged = ({ sheet: on, r1, c1, r2, c2 }: Rect & { sheet: Sheet }): boolean =>
      on === sheet && changed.entries().some(([c, rows]) => c >= c1 && c <= c2 && rows.hasAny(r1, r2))
    // Asked for all before any of them is written.
    const staying = [...formulas].filter(([cell]) => !rectsRead(cell).some(hasChanged))
    const written = staying.map(([cell, v]) => {
      const { r, c } = cell
      const before = cell.f!
      const tree: Node = { t: 'bin', op: sign, a: { t: 'paren', a: before }, b: { t: 'num', v } }
      sheet.wb.setFormulaAst(sheet, r, c, tree, WITHOUT_RECALC)
      return { r, c, before }
    })
    // Afterwards: the formats of the columns that they read are looked for again after each change.
    for (const { r, c, before } of written) adoptFormat(sheet, r, c, before)
  }

  /** A copied cell as it is written into another one. */
  private written(from: Contents, r: number, c: number): Contents {
    const { block, sheet, transposed, place, tables } = this
    if (!from.f) return transposed ? { ...from, isFilled: false } : from
    const tree = copiedWithTables(from.f, { sheet: block.sheet, r: from.r, c: from.c }, { sheet, r, c }, tables)
    const f = transposed
      ? transposeAst(tree, { block: block.rect, ...place }, from, { r, c })
      : shiftAst(tree, r - from.r, c - from.c)
    return { ...from, f }
  }
}

/** Gives a cell an entry, or takes away the one that it has. */
function putEntry<T>(entries: Map<number, T>, key: number, entry: T | undefined): void {
  if (entry !== undefined) entries.set(key, entry)
  else if (entries.size > 0) entries.delete(key)
}

/** Whether rows become columns. */
export const isTransposed = (mode: PasteMode, options: PasteOptions): boolean =>
  mode === 'transpose' || options.transpose === true

/** Rows and columns that a rectangle takes where it is pasted. */
export function sizeOf({ r1, c1, r2, c2 }: Rect, transposed: boolean): { rows: number; cols: number } {
  const rows = r2 - r1 + 1
  const cols = c2 - c1 + 1
  return transposed ? { rows: cols, cols: rows } : { rows, cols }
}

/** Pastes a block into an area as often as it fits there. The caller makes it a step and recalculates. */
export function pasteInto(block: Block, sheet: Sheet, whole: Rect, mode: PasteMode, options: PasteOptions = {}): void {
  const paster = new Paster(block, sheet, mode, options)
  const { rows, cols } = sizeOf(block.rect, isTransposed(mode, options))
  if (paster.bringsFormats) unmergeWhere(sheet, merged => isInWay(merged, whole))
  let area = whole
  const { passed } = options
  if (passed?.hasAny(whole.r1, whole.r2)) {
    const shown = new ShownRows(passed, whole.r1)
    paster.passOver(shown, whole.r1)
    area = { ...whole, r2: whole.r1 + shown.count(whole.r1, whole.r2) - 1 }
  }
  for (let r = area.r1; r <= area.r2; r += rows) {
    for (let c = area.c1; c <= area.c2; c += cols) paster.at(r, c)
  }
  paster.changeFormulas()
  paster.bringRules(area)
  if (paster.bringsFormulas) nameColumns(sheet, whole)
  sheet.noteChange()
}

/** Pastes a rectangle of one sheet at a position of a sheet. */
export function pasteBlock(
  from: Sheet,
  rect: Rect,
  sheet: Sheet,
  r: number,
  c: number,
  mode: PasteMode = 'all',
  options: PasteOptions = {},
): void {
  const { rows, cols } = sizeOf(rect, isTransposed(mode, options))
  pasteInto(readBlock(from, rect), sheet, areaAt({ r, c }, rows, cols), mode, options)
}
