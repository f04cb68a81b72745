// Copied cells and drawings on their way to another workbook. They travel as a small workbook of one sheet, in the form
// of all saved ones, on which everything has the place that it had. Any program can write one to the clipboard, so it
// is read like a file from anywhere.
import { KC, KEY, KR, MAX_ROWS } from '../../core/index.ts'
import { movedBy } from '../../core/rects.ts'
import { cellsInRow } from '../../drawing/follow-cells.ts'
import { anchorAt, chartAbs, placesOf } from '../../drawing/pixel-places.ts'
import type { Chart, DrawingObject } from '../../drawing/records.ts'
import { canGoOn, mapRefs, someNode } from '../../parser/index.ts'
import { printR1C1 } from '../../parser/r1c1.ts'
import type { Node, Rect } from '../../types.ts'
import { CellBlock, ReadFormula } from '../../workbook/cell-block.ts'
import { StyleTable } from '../../workbook/field.ts'
import { isShortest } from '../../workbook/input-text.ts'
import { copyOf, isIndex, isRecord, isRect } from '../../workbook/plain-data.ts'
import { deserializing, type SheetData, type WorkbookData } from '../../workbook/record.ts'
import { RecordText } from '../../workbook/record-text.ts'
import type { ObjectRecord } from '../../workbook/records.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { Workbook } from '../../workbook/workbook.ts'
import { BLANK, type Contents } from './contents.ts'
import { type CopiedLines, putLines, readLines } from './lines.ts'
import { moveBlock } from './move.ts'
import type { Block } from './paste.ts'
import { StandingAlone } from './standing-alone.ts'
import { withPlainRows } from './tables.ts'

/** What was copied, on a sheet of its own workbook. */
export interface Carried {
  readonly sheet: Sheet
  /** The copied cells; null when only drawings were copied. */
  readonly range: Rect | null
  /** Whole rows, or whole columns, were selected; `range` is their used part. */
  readonly areRows: boolean
  readonly areCols: boolean
  /** They were cut, which moves them only within their own window. */
  readonly isCut?: boolean
  /**
   * Formulas that became values, as they read cells that stayed behind, and rules and
   * sparklines that were left out for it.
   */
  readonly valued: number
  readonly leftOut: number
  /** The texts of these formulas as every row of a list has them, with the cells that had them. */
  readonly lost?: readonly LostFormula[]
  /**
   * What the cells with formulas showed when they were copied. Elsewhere, numbers of rows or random ones come out new.
   */
  readonly shown?: readonly ShownResult[]
  /** The file of their workbook: links name others from its folder. */
  readonly filePath?: string
}
type ShownResult = readonly [key: number, value: string | number | boolean]
interface LostFormula {
  readonly text: string
  readonly cells: readonly number[]
}

/** How cells were copied. */
type Copying = Pick<Carried, 'areRows' | 'areCols' | 'isCut'>

/** Cells between two pauses. */
const CELLS_A_STEP = 2000

/** The heights of copied rows in which pictures lie: without them, these would reach into other rows on their way. */
function heightsForPictures({ sheet, drawings, picked }: Block): Map<number, number> {
  const { objects } = drawings.drawings
  const places = objects.length > 0 ? placesOf(sheet) : null
  const heights = new Map<number, number>()
  for (const o of objects) {
    const { r, dy } = o.anchor
    // Rows that were closed up are not those of the sheet any more.
    const height = picked ? Math.ceil(dy + o.h) : places && cellsInRow(places, o) ? sheet.rowHeight(r) : 0
    if (height > (heights.get(r) ?? sheet.defaultRowH)) heights.set(r, height)
  }
  return heights
}

/** Copied cells as they were when they were copied. Later changes of their workbook don't touch them. */
export class Departure {
  private readonly block: Block
  private readonly copying: Copying
  private readonly alone: StandingAlone
  private readonly lines: CopiedLines
  private readonly reach: Rect
  private readonly record: Partial<SheetData>
  private readonly widths: ReadonlyMap<number, number>
  /** Of rows that need it for their pictures. */
  private readonly heights: ReadonlyMap<number, number>
  /** The cells with the formulas of arrays by those that they fill. */
  private readonly arrays: ReadonlyMap<number, number>
  private leftOut = 0

  /** `reach` is the block, with whole rows and columns to their ends. */
  constructor(block: Block, reach: Rect, copying: Copying) {
    const { sheet, rect, cells, rules, sparklines, tables, drawings } = block
    const alone = new StandingAlone(sheet, reach, tables, block.picked !== undefined)
    const kept = <T>(parts: readonly (T | null)[]): T[] => {
      const found = parts.filter(part => part !== null)
      this.leftOut += parts.length - found.length
      return found
    }
    this.block = block
    this.reach = reach
    this.copying = copying
    this.alone = alone
    this.lines = readLines(sheet, reach)
    this.widths = new Map([...sheet.colWidths].filter(([c]) => c >= rect.c1 && c <= rect.c2))
    this.heights = heightsForPictures(block)
    this.arrays = new Map(
      cells.flatMap(({ r, c, isFilled }) => (isFilled ? [[KEY(r, c), sheet.spillCells.get(KEY(r, c))!]] : [])),
    )
    this.record = {
      defaultColW: sheet.defaultColW,
      defaultRowH: sheet.defaultRowH,
      merges: copyOf([...block.merges]),
      tables: tables.map(({ sort: _, query: __, ...table }) => ({ ...copyOf(table), criteria: {} })),
      condFormats: kept(rules.conditions.map(({ rule, parts, from }) => alone.condition(rule, parts, from))),
      validations: kept(
        rules.validations.flatMap(({ rule, parts }) => parts.map(part => alone.validation(rule, part))),
      ),
      sparklines: kept(sparklines.map(sparkline => alone.sparkline(sparkline))),
      charts: drawings.drawings.charts.map(chart => alone.chart(chart)),
      objects: drawings.drawings.objects.flatMap(o => alone.object(o) ?? []) as ObjectRecord[],
    }
  }

  /** Packs them, with pauses that tell the share that is done. */
  *pack(): Generator<number, Carried> {
    const { block, copying, record, lines, alone } = this
    const { cells } = block
    const styles = new StyleTable()
    const packed = new CellBlock()
    const typed: Contents[] = []
    const arrays = new Set(this.arrays.values())
    const isOpen = ({ r, c, f }: Contents): boolean => f !== null && alone.formula(f, r, c) === null
    const openArrays = new Set(cells.filter(cell => arrays.has(KEY(cell.r, cell.c)) && isOpen(cell)).map(keyOf))
    let valued = 0
    const lost = new Map<string, number[]>()
    for (const [i, cell] of cells.entries()) {
      if (i % CELLS_A_STEP === CELLS_A_STEP - 1) yield i / cells.length / 2
      const { r, c, f, value, input, style, isFilled } = cell
      const tree = f && alone.formula(f, r, c)
      if (f && !tree) {
        valued++
        const isRecord = !arrays.has(keyOf(cell)) && readsRecord(block.sheet, f, r, c, this.reach)
        const text = isRecord ? textInRow(f, r, c) : null
        if (text !== null) lost.getOrInsertComputed(text, () => []).push(keyOf(cell))
      }
      const isSpilled = isFilled && !openArrays.has(this.arrays.get(keyOf(cell))!)
      // Without a result, the formula of an array fills its cells again.
      const result = tree && arrays.has(keyOf(cell)) ? undefined : value
      packed.add(r, c, styles.place(style), isSpilled ? null : result, tree && new ReadFormula(r, tree))
      if (!f && typeof value === 'number' && input !== null && !isShortest(input)) typed.push(cell)
    }
    const data: SheetData = {
      ...record,
      name: 'Sheet1',
      cells: [],
      block: packed,
      styles: styles.styles,
      comments: cells.flatMap(cell => (cell.note ? [[keyOf(cell), copyOf(cell.note)]] : [])),
      links: cells.flatMap(cell => {
        const target = cell.link === undefined ? undefined : alone.link(cell.link)
        return target === undefined ? [] : [[keyOf(cell), target]]
      }),
    }
    const wb = yield* deserializing({ sheets: [data], useCached: true })
    const [sheet] = wb.sheets as [Sheet]
    for (const { r, c, input } of typed) sheet.getCell(r, c)!.input = input
    for (const [c, width] of this.widths) sheet.colWidths.set(c, width)
    for (const [r, height] of this.heights) sheet.rowHeights.set(r, height)
    putLines(lines, sheet, this.reach)
    const texts = [...lost].map(([text, cells]) => ({ text, cells }))
    const shown = cells.flatMap(cell => {
      const { f, isFilled, value } = cell
      return (f || isFilled) && value !== null && typeof value !== 'object' ? [[keyOf(cell), value] as const] : []
    })
    return { sheet, range: block.rect, ...copying, valued, leftOut: this.leftOut, lost: texts, shown }
  }
}

/**
 * The copied cells of another workbook as they are pasted at a place: there they have moved to it, so that all of them
 * still mean each other. Gives where they are now.
 */
export function bringTo(sheet: Sheet, range: Rect, at: CellPos): Rect {
  if (range.r1 === at.r && range.c1 === at.c) return range
  moveBlock(sheet, range, sheet, at)
  // Arrays fill their cells again.
  sheet.wb.recalc()
  return movedBy(range, at.r - range.r1, at.c - range.c1)
}

/**
 * A block of copied cells, wherever they were brought to, with the values that they showed when they were copied:
 * arrays may fill other cells there.
 */
export function withShownValues(block: Block, { range, shown = [] }: Carried): Block {
  if (!range || shown.length === 0) return block
  const [down, right] = [block.rect.r1 - range.r1, block.rect.c1 - range.c1]
  const values = new Map(shown.map(([key, value]) => [KEY(KR(key) + down, KC(key) + right), value]))
  const cells = block.cells.map(cell => {
    const key = keyOf(cell)
    const value = values.get(key)
    values.delete(key)
    return value === undefined ? cell : { ...cell, value }
  })
  return {
    ...block,
    cells: [
      ...cells,
      ...values.entries().map(([key, value]) => ({ ...BLANK, isFilled: true, r: KR(key), c: KC(key), value })),
    ],
  }
}

/**
 * Whether a formula reads cells of its record, and these come along. Who copies the results alone, as those of this
 * year into the column of the last one, means these and not what is calculated there.
 */
function readsRecord(sheet: Sheet, tree: Node, r: number, c: number, { c1, c2 }: Rect): boolean {
  let readsOwn = false
  const staysBehind = (node: Node): boolean => {
    if (node.t !== 'ref' || node.deleted || node.kind === 'cols' || (node.ar1 && node.ar2)) return false
    if (node.sheet !== undefined || node.c1 < c1 || node.c2 > c2) return true
    readsOwn = true
    return false
  }
  const plain = withPlainRows(tree, { sheet, r, c }, () => false)
  return !someNode(plain, staysBehind) && readsOwn
}

/**
 * What a formula says in any row and any copy of its list: cells by their distance, and lists to whatever row they go.
 * Null for one that can't go on in other rows.
 */
export function textInRow(tree: Node, r: number, c: number): string | null {
  if (!canGoOn(tree)) return null
  return printR1C1(
    mapRefs(tree, ref => (ref.ar2 && ref.r2 > ref.r1 ? { ...ref, r2: MAX_ROWS - 1 } : ref)),
    r,
    c,
  )
}

const keyOf = ({ r, c }: { r: number; c: number }): number => KEY(r, c)

/** Charts and objects of a sheet by themselves; null when nothing is left of them without it. */
export function carryDrawings(
  from: Sheet,
  charts: readonly Chart[],
  objects: readonly DrawingObject[],
): Carried | null {
  const alone = new StandingAlone(from, null, [])
  const { sheets } = new Workbook()
  const [sheet] = sheets as [Sheet]
  sheet.charts = charts.map(chart => alone.chart(chart))
  sheet.objects = objects.flatMap(o => alone.object(o) ?? []) as ObjectRecord[]
  const drawn = [...sheet.charts, ...(sheet.objects as DrawingObject[])]
  const places = [...charts, ...objects].map(({ id, anchor, w, h }) => [id, chartAbs(from, { anchor, w, h })] as const)
  const placeOf = new Map(places)
  // Its columns and rows have other sizes.
  for (const own of drawn) own.anchor = anchorAt(sheet, placeOf.get(own.id)!.x, placeOf.get(own.id)!.y)
  return drawn.length === 0 ? null : { sheet, range: null, areRows: false, areCols: false, valued: 0, leftOut: 0 }
}

// ---- as text ----

/** The text of what was packed, in pieces between which the window may do other things. */
export function* carriedText({ sheet, ...carried }: Carried): Generator<string> {
  yield `${JSON.stringify(carried).slice(0, -1)},"book":`
  yield* new RecordText(sheet.wb).pieces()
  yield '}'
}

/** What a sheet may bring. Nothing of it runs, and nothing refers to anything outside. */
const BROUGHT = [
  ...(['cells', 'asTyped', 'styles', 'links', 'comments', 'merges', 'tables', 'condFormats', 'validations'] as const),
  ...(['charts', 'objects', 'sparklines', 'defaultColW', 'defaultRowH', 'allStyle'] as const),
  ...(['colWidths', 'colLevels', 'colStyles', 'autoCols', 'colCollapsed', 'hiddenCols', 'summaryLeft'] as const),
  ...(['rowHeights', 'rowLevels', 'rowStyles', 'autoRows', 'rowCollapsed', 'hiddenRows', 'summaryAbove'] as const),
] satisfies readonly (keyof SheetData)[]

/** What records say of the file that they came from means something else in another workbook. */
const OF_FILES = new Set(['kept', 'macro', 'vml', 'ocx', 'dxfs', 'query', 'pivot', 'rich', 'xf'])

/** A record without that, whatever is in it. What a picture can be made from again is no number of a file. */
function withoutFile(data: unknown): unknown {
  if (Array.isArray(data)) return data.map(withoutFile)
  if (!isRecord(data)) return data
  const own = Object.entries(data).filter(
    ([name, value]) => !OF_FILES.has(name) || (name === 'rich' && isRecord(value)),
  )
  // Formats of single words are written again: their file may have had other theme colours.
  return Object.fromEntries(own.map(([name, value]) => [name, name === 'xml' ? '' : withoutFile(value)]))
}

/** Texts are only compared with formulas, never read. */
function lostIn(data: unknown): LostFormula[] {
  const isLost = (one: unknown): one is LostFormula =>
    isRecord(one) && typeof one.text === 'string' && Array.isArray(one.cells)
  return Array.isArray(data) ? data.filter(isLost) : []
}

function shownIn(data: unknown): ShownResult[] {
  const isShown = (one: unknown): one is ShownResult =>
    Array.isArray(one) && typeof one[0] === 'number' && ['string', 'number', 'boolean'].includes(typeof one[1])
  return Array.isArray(data) ? data.filter(isShown) : []
}

const count = (data: unknown): number => (isIndex(data, Number.MAX_SAFE_INTEGER) ? data : 0)

/** Reads such a text from any program, with pauses that tell the share that is done. Null when it is none. */
export function* unpack(text: string): Generator<number, Carried | null> {
  let carried: unknown
  try {
    carried = JSON.parse(text)
  } catch {
    return null
  }
  if (!isRecord(carried) || !isRecord(carried.book) || !Array.isArray(carried.book.sheets)) return null
  const [saved]: unknown[] = carried.book.sheets
  if (!isRecord(saved) || !Array.isArray(saved.cells)) return null
  const brought = Object.fromEntries(
    BROUGHT.flatMap(name => {
      const data = saved[name]
      return data === undefined ? [] : [[name, name === 'cells' ? data : withoutFile(data)]]
    }),
  )
  const { version, pictures } = carried.book
  const data = { version, pictures, sheets: [{ ...brought, name: 'Sheet1' }] } as unknown as WorkbookData
  const { sheets } = yield* deserializing(data)
  const [sheet] = sheets as [Sheet]
  const { range, areRows, areCols, isCut, valued, leftOut, lost, shown, filePath } = carried
  return {
    sheet,
    range: isRect(range) ? { r1: range.r1, c1: range.c1, r2: range.r2, c2: range.c2 } : null,
    areRows: areRows === true,
    areCols: areCols === true,
    isCut: isCut === true,
    valued: count(valued),
    leftOut: count(leftOut),
    lost: lostIn(lost),
    shown: shownIn(shown),
    ...(typeof filePath === 'string' && { filePath }),
  }
}
