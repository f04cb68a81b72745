// The saved form of a workbook: texts, numbers, booleans, lists and records only. Native files, undo
// steps, recovery copies and copied sheets all go through it, and every file reader builds one. What
// comes from outside may be damaged anywhere: whatever is unusable is left out, and the rest loads.
import { isErr, MAX_COLS, Matrix } from '../core/index.ts'
import { TEXT_FORMAT } from '../format/index.ts'
import { follows, isKept, parseSaved, printSaved, shiftAst } from '../parser/index.ts'
import { bindImplicit } from '../tables/index.ts'
import type { CellValue, Style, Value } from '../types.ts'
import { loadBookFields, propsOf, type SavedBookFields, saveBookFields } from './book-fields.ts'
import { Cell } from './cell.ts'
import type { CellBlock, CellContent } from './cell-block.ts'
import { earlierValue } from './earlier-entries.ts'
import { StyleTable } from './field.ts'
import type { Formula } from './formula.ts'
import { guardedText, isFormulaInput, literalValue, valueText } from './input.ts'
import { isShortest } from './input-text.ts'
import { nameKey } from './names.ts'
import { copyOf, isCol, isIndex, isRecord, isRow } from './plain-data.ts'
import { recalculating } from './recalc.ts'
import type { ForeignRecord, WorkbookProps } from './records.ts'
import { savedStyle } from './saved-style.ts'
import { returnShared, takeShared } from './shared-pictures.ts'
import { claimUid, nextUid, Sheet } from './sheet.ts'
import { loadFields, type SavedFields, saveFields } from './sheet-fields.ts'
import { applySpill } from './spill.ts'
import { EMPTY_STYLE } from './style.ts'
import { Workbook } from './workbook.ts'

export { type MacroProject, type SavedMacroProject, vbaFromData, vbaToData } from './macro-project.ts'

/** The version of new records; those of version 1 have no values beside typed numbers and dates. */
export const RECORD_VERSION = 2

/**
 * Row, column, input (null for a styled blank cell) and place of the style in the sheet's list, -1
 * without one. The value goes along where the text alone might be read as another one some day, as with dates;
 * file readers may add it for all, for a formula its last saved result. Where circles may go on from their results,
 * formulas have theirs, arrays as rows.
 */
export type CellEntry = [
  r: number,
  c: number,
  input: string | null,
  style: number,
  value?: CellValue | readonly (readonly Value[])[],
]

/** A sheet: what is said here, and what it keeps beside its cells. */
export interface SheetData extends SavedFields {
  name: string
  uid?: number
  cells: CellEntry[]
  /** Further cells, from a file reader that knows what they hold. Never saved. */
  block?: CellBlock
  /** Keys of cells formatted as Text that hold something else, because it was typed before. */
  asTyped?: number[]
  styles?: Style[]
  /** The window's selection on the sheet. */
  sel?: ForeignRecord
}

export interface SavedName {
  name: string
  formula: string
  /** Name of the sheet it belongs to. */
  sheet?: string | null
  comment?: string
  /** Lists of names leave it out. */
  hidden?: boolean
}

/** A workbook: what is said here, and its other records. */
export interface WorkbookData extends SavedBookFields {
  app?: string
  version?: number
  sheets: SheetData[]
  names?: SavedName[]
  calcMode?: 'auto' | 'manual'
  iterative?: { enabled: boolean; max: number; change: number }
  props?: WorkbookProps
  /** Place of the active sheet. */
  active?: number
  /** Pictures that several objects show; these name them as "picture:" and the place in this list. */
  pictures?: string[]
  /** Formulas may take the results that their cell entries bring along. */
  useCached?: boolean
}

// ---- writing ----

/** A formula's result as its entry holds it; null where it is an error, or has one: those are computed again. */
function savedResult({ result }: Cell): CellEntry[4] {
  if (!(result instanceof Matrix)) return isErr(result) ? null : result
  const rows = result.data
  return rows.some(row => row.some(value => typeof value === 'object' && value !== null)) ? null : rows
}

/** Whether a formula keeps its result when it can't be worked out any more. */
const mayKeepResult = ({ isSavedAsShown, tree }: Formula): boolean => !isSavedAsShown && isKept(tree) && follows(tree)

/** The entry of a stored cell; null when there is nothing to save of it. */
export function cellEntry(cell: Cell, styles: StyleTable): CellEntry | null {
  const { formula, style } = cell
  const input = formula?.isSavedAsShown === false ? `=${printSaved(cell.f!)}` : cell.input
  if (input === null && !style) return null
  const { r, c, value } = cell
  const place = styles.place(style)
  if (formula && (cell.sheet.wb.iterative.enabled || mayKeepResult(formula))) {
    return [r, c, input, place, savedResult(cell)]
  }
  return typeof value === 'number' && !isShortest(input!) ? [r, c, input, place, value] : [r, c, input, place]
}

/** Whether a cell is formatted as Text but holds something else. */
export const isAsTyped = ({ style, hasInput, value }: Cell): boolean =>
  style?.numFmt === TEXT_FORMAT && hasInput && typeof value !== 'string'

export function serializeSheet(sheet: Sheet): SheetData {
  const styles = new StyleTable()
  const cells: CellEntry[] = []
  const asTyped: number[] = []
  for (const cell of sheet.cells.values()) {
    const entry = cellEntry(cell, styles)
    if (!entry) continue
    cells.push(entry)
    if (isAsTyped(cell)) asTyped.push(cell.key)
  }
  return sheetRecord(sheet, styles, cells, asTyped)
}

/** A sheet's record with these cells; the styles of cells that are placed later come into it as well. */
export function sheetRecord(sheet: Sheet, styles: StyleTable, cells: CellEntry[], asTyped: number[]): SheetData {
  const { codeName, ...fields } = saveFields(sheet, styles)
  return {
    name: sheet.name,
    uid: sheet.uid,
    ...(codeName !== undefined && { codeName }),
    cells,
    ...(asTyped.length > 0 && { asTyped }),
    styles: styles.styles,
    ...fields,
  }
}

/** The record of a workbook; `saveSheet` makes those of its sheets. */
export function serialize(wb: Workbook, saveSheet: (sheet: Sheet) => SheetData = serializeSheet): WorkbookData {
  const data: WorkbookData = {
    app: 'Quintabel',
    version: RECORD_VERSION,
    sheets: wb.sheets.map(saveSheet),
    names: [...wb.names.values()].map(({ name, ast, sheet, comment, hidden }) => ({
      name,
      formula: printSaved(ast),
      sheet: sheet?.name ?? null,
      comment,
      ...(hidden && { hidden }),
    })),
    calcMode: wb.calcMode,
    iterative: { ...wb.iterative },
    // Computed from nothing, circles come to other results: running totals begin again, and times of entry are lost.
    ...(wb.iterative.enabled && { useCached: true }),
    props: copyOf(wb.props),
    active: wb.activeIndex,
    ...saveBookFields(wb),
  }
  const pictures = takeShared(data.sheets)
  if (pictures.length > 0) data.pictures = pictures
  return data
}

// ---- reading ----

/** Work that pauses now and then, telling how many cells it loaded since, and what comes of it. */
type Steps<T> = Generator<number, T>

/** Does in one go what may pause. */
export function atOnce<T>(steps: Steps<T>): T {
  let step = steps.next()
  while (!step.done) step = steps.next()
  return step.value
}

/** Gives a formula the result that came along with it. Errors are computed again. */
function takeResult(cell: Cell, saved: CellContent | CellEntry[4]): void {
  if (saved === undefined || typeof saved === 'object') return
  cell.result = saved
  cell.dirty = false
}

/** A cell with the array that came along with its formula. */
interface LoadedArray {
  cell: Cell
  result: Matrix
}

/** Gives formulas their arrays, once the other cells are there: they need room among those. */
function takeArrays(arrays: readonly LoadedArray[]): void {
  for (const { cell, result } of arrays) {
    applySpill(cell, result)
    cell.dirty = cell.result !== result
  }
}

/** The array that an entry holds as rows; null for anything else. */
function arrayOf(saved: unknown): Matrix | null {
  if (!Array.isArray(saved) || saved.length === 0) return null
  const [first] = saved
  const isRow = (row: unknown): boolean =>
    Array.isArray(row) && row.length === first.length && row.every(v => v === null || typeof v !== 'object')
  return Array.isArray(first) && first.length > 0 && saved.every(isRow) ? new Matrix(saved) : null
}

/** Makes a cell the formula that its input says; what does not parse stays text. */
function loadFormula(cell: Cell, input: string): void {
  const above = cell.sheet.cells.at(cell.r - 1, cell.c)?.formula
  if (above?.isInputAt(cell.r, input)) {
    cell.formula = above
    cell.dirty = true
    return
  }
  try {
    cell.f = bindImplicit(parseSaved(input), cell.sheet, cell.r, cell.c)
    cell.dirty = true
  } catch {
    cell.input = input
    cell.value = input
  }
}

const isPlainValue = (data: unknown): data is number | boolean =>
  typeof data === 'boolean' || (typeof data === 'number' && Number.isFinite(data))

/** What a record says about the entries of its cells. */
interface EntryKind {
  /** Formulas may take the results that came along. */
  hasResults?: boolean
  /** Typed texts were read by fewer rules. */
  isEarlier?: boolean
}

/** Gives a cell the value that typing its input would give, or the one that came along. */
function loadLiteral(cell: Cell, input: string, numFmt: string | undefined, saved: unknown, isEarlier: boolean): void {
  const value = literalValue(input, numFmt)
  cell.value = value
  // Most numbers say by themselves how they were typed: a million texts less to keep.
  const isShort = typeof value === 'number' && isShortest(input)
  if (!isShort) cell.input = input
  if (isEarlier && !isShort && typeof value === 'number') saved ??= earlierValue(input, value)
  if (saved === undefined || saved === value) return
  // The input must read back as the value, also after the next saving.
  if (typeof saved === 'string') {
    cell.value = saved
    cell.input = guardedText(saved, numFmt)
  } else if (numFmt !== TEXT_FORMAT && isPlainValue(saved)) {
    cell.value = saved
    cell.input = valueText(saved)
  }
}

/** Cells that are loaded between two pauses. */
const CELLS_A_STEP = 5000

function* loadCells(
  sheet: Sheet,
  data: SheetData,
  styles: readonly (Style | undefined)[],
  { hasResults = false, isEarlier = false }: EntryKind,
): Steps<void> {
  const asTyped = new Set(Array.isArray(data.asTyped) ? data.asTyped : [])
  const arrays: LoadedArray[] = []
  for (const [i, entry] of data.cells.entries()) {
    if (i % CELLS_A_STEP === CELLS_A_STEP - 1) yield CELLS_A_STEP
    if (!Array.isArray(entry)) continue
    const r = entry[0]
    const c = entry[1]
    if (!isRow(r) || !isCol(c)) continue
    let style = typeof entry[3] === 'number' ? styles[entry[3]] : undefined
    if (style === EMPTY_STYLE && !sheet.layerStyle(r, c)) style = undefined
    const saved: unknown = entry[2]
    const key = r * MAX_COLS + c
    const numFmt = style?.numFmt === TEXT_FORMAT && !asTyped.has(key) ? TEXT_FORMAT : undefined
    const input = typeof saved === 'string' ? saved : isPlainValue(saved) ? valueText(saved) : null
    // Only a cell formatted as Text can hold a text without characters as such.
    const isBlank = input === null || (input === '' && numFmt !== TEXT_FORMAT)
    if (isBlank && !style) continue
    const cell = new Cell(sheet, r, c)
    cell.style = style
    sheet.cells.add(cell)
    if (isBlank) continue
    if (isFormulaInput(input, numFmt)) {
      loadFormula(cell, input)
      if (!cell.formula) continue
      if (!hasResults) {
        if (mayKeepResult(cell.formula)) takeResult(cell, entry[4])
        cell.dirty = true
        continue
      }
      const result = arrayOf(entry[4])
      if (result) arrays.push({ cell, result })
      else takeResult(cell, entry[4])
    } else loadLiteral(cell, input, numFmt, entry[4], isEarlier)
  }
  takeArrays(arrays)
}

function* loadBlock(
  sheet: Sheet,
  { keys, styles: places, contents, formulas }: CellBlock,
  styles: readonly (Style | undefined)[],
  { hasResults = false }: EntryKind,
): Steps<void> {
  const arrays: LoadedArray[] = []
  for (let i = 0; i < keys.length; i++) {
    if (i % CELLS_A_STEP === CELLS_A_STEP - 1) yield CELLS_A_STEP
    const key = keys[i]!
    const c = key % MAX_COLS
    const r = (key - c) / MAX_COLS
    const cell = new Cell(sheet, r, c)
    const place = places[i]!
    const style = place < 0 ? undefined : styles[place]
    if (style !== EMPTY_STYLE || sheet.layerStyle(r, c)) cell.style = style
    const formula = formulas[i]!
    const content = contents[i]
    if (formula) {
      const down = r - formula.r
      const above = down > 0 ? sheet.getCell(r - 1, c)?.formula : null
      if (above?.fitsAt(r)) cell.formula = above
      else cell.f = bindImplicit(shiftAst(formula.tree, down, 0), sheet, r, c)
      cell.dirty = true
      if (hasResults && content instanceof Matrix) arrays.push({ cell, result: content })
      else if (hasResults) takeResult(cell, content)
    } else cell.value = content instanceof Matrix ? null : (content ?? null)
    sheet.cells.add(cell)
  }
  takeArrays(arrays)
}

/** Sheet numbers of damaged records may be too large to count on from. */
const MAX_UID = 2 ** 50

function* loadSheetInto(wb: Workbook, data: SheetData, index: number, kind: EntryKind = {}): Steps<Sheet> {
  if (!isRecord(data) || !Array.isArray(data.cells))
    throw new Error('A sheet of this workbook is damaged: it has no cells.')
  const name = typeof data.name === 'string' && data.name && !wb.getSheet(data.name) ? data.name : wb.uniqueSheetName()
  const keepsUid = isIndex(data.uid, MAX_UID) && data.uid > 0 && !wb.sheetByUid(data.uid)
  const sheet = new Sheet(wb, name, keepsUid ? data.uid : nextUid())
  claimUid(sheet.uid)
  wb.sheets.splice(index, 0, sheet)
  const styles = Array.isArray(data.styles) ? data.styles.map(savedStyle) : []
  loadFields(sheet, data, styles)
  if (isRecord(data.sel)) sheet.savedSel = copyOf(data.sel)
  yield* loadCells(sheet, data, styles, kind)
  if (data.block) yield* loadBlock(sheet, data.block, styles, kind)
  return sheet
}

export function loadSheet(wb: Workbook, data: SheetData, index: number): Sheet {
  return atOnce(loadSheetInto(wb, data, index, { hasResults: wb.iterative.enabled }))
}

function loadName(wb: Workbook, saved: unknown): void {
  if (!isRecord(saved)) return
  const { name, formula, comment } = saved
  if (typeof name !== 'string' || typeof formula !== 'string') return
  const sheet = typeof saved.sheet === 'string' ? wb.getSheet(saved.sheet) : null
  // A name that belonged to a sheet must not become one of the whole workbook.
  if (!sheet && typeof saved.sheet === 'string') return
  try {
    const ast = parseSaved(formula)
    wb.names.set(nameKey(name, sheet), {
      name,
      formula,
      ast,
      sheet,
      comment: typeof comment === 'string' ? comment : '',
      ...(saved.hidden === true && { hidden: true }),
    })
  } catch {
    // A name whose formula cannot be read is left out; formulas that use it show #NAME?.
  }
}

function iterativeOf(data: unknown): Workbook['iterative'] {
  const { enabled, max, change } = isRecord(data) ? data : {}
  return {
    enabled: enabled === true,
    max: typeof max === 'number' ? max : 100,
    change: typeof change === 'number' ? change : 0.001,
  }
}

/** How many cells a sheet's record holds; damaged ones have none. */
const cellsIn = (data: SheetData): number =>
  isRecord(data) && Array.isArray(data.cells) ? data.cells.length + (data.block?.size ?? 0) : 0

/**
 * Builds the workbook of a record with pauses, at which the window may paint. Each tells the share of the cells that is
 * loaded; from the first that gives 1 on, the formulas are calculated.
 */
export function* deserializing(data: WorkbookData): Generator<number, Workbook> {
  if (!isRecord(data) || !Array.isArray(data.sheets)) throw new Error('This workbook is damaged: it has no sheets.')
  const wb = new Workbook()
  wb.iterative = iterativeOf(data.iterative)
  wb.props = propsOf(data.props)
  loadBookFields(wb, data)
  const hasResults = data.useCached === true
  const kind = { hasResults, isEarlier: data.version === 1 }
  if (data.sheets.length > 0) wb.sheets = []
  const total = data.sheets.reduce((sum, sheet) => sum + cellsIn(sheet), 0)
  let loaded = 0
  for (const sheet of data.sheets) {
    for (const cells of loadSheetInto(wb, sheet, wb.sheets.length, kind)) {
      loaded += cells
      if (loaded < total) yield loaded / total
    }
  }
  returnShared(wb.sheets, data.pictures)
  for (const name of Array.isArray(data.names) ? data.names : []) loadName(wb, name)
  wb.calcMode = data.calcMode === 'manual' ? 'manual' : 'auto'
  wb.activeIndex = isIndex(data.active, wb.sheets.length) ? data.active : 0
  yield 1
  for (const _ of recalculating(wb, hasResults)) yield 1
  return wb
}

export const deserialize = (data: WorkbookData): Workbook => atOnce(deserializing(data))
