// The cells of a sheet: values, formats and formulas. A sheet may have millions, so their records are read where they
// stand in the stream.
import { areaOf, KC, KEY, KR, MAX_COLS, XLError } from '../../core/index.ts'
import { isKept, keep, keptFormula, mapAst } from '../../parser/index.ts'
import type { CellValue, Node, Rect, Style } from '../../types.ts'
import { CellBlock, ReadFormula } from '../../workbook/cell-block.ts'
import type { DataTable } from '../../workbook/records.ts'
import { RowSet } from '../../workbook/row-set.ts'
import { EMPTY_STYLE, internStyle } from '../../workbook/style.ts'
import { SINCE_1904, showsDay } from '../package/days-1904.ts'
import {
  isIncalculable,
  legacyIntersect,
  type NameLookup,
  parseLinkedFormula,
  withPrefixes,
} from '../package/formula.ts'
import { type ArrayFormula, KEPT_VALUES } from '../package/sheet/cells.ts'
import { decodeFormula, type Place } from './formula.ts'
import type { Globals } from './globals.ts'
import { Damage, errorValue, type RecordWalk, rk } from './records.ts'
import { readDataTable } from './what-if.ts'
import { readWords } from './words.ts'

/** A formula that other cells share, or an array over several cells. */
interface Group {
  isArray: boolean
  area: Rect
  tokens: Uint8Array
  extra: Uint8Array
  /** The values of an array that can't be calculated. */
  lost?: { formula: ReadFormula; rows: CellValue[][] }
}

/** Larger arrays that can't be calculated keep the value of their first cell. */
const MOST_KEPT = 100_000

/** Bytes of a shared formula from which on they count, and how many of those all cells of a file may take over. */
const LONG_FORMULA = 200
const MOST_TAKEN_OVER = 50_000_000

/** First bytes of formulas that stand elsewhere: with others, or in a what-if table. */
const IN_GROUP = 0x01
const IN_TABLE = 0x02

/** A cell of another workbook, as the text of a formula that is nothing else. */
const EXTERNAL_CELL = /^'?\[(\d+)\]((?:[^']|'')*?)'?!\$?([A-Z]{1,3})\$?(\d+)$/

/** A cell that shows something of another workbook. */
export interface ExternalCell {
  n: number
  r: number
  c: number
  srcSheet: string | null
  ref: string | null
}

export class CellReader {
  readonly block = new CellBlock()
  readonly styles: Style[] = []
  readonly arrays: ArrayFormula[] = []
  readonly dataTables: DataTable[] = []
  readonly external: ExternalCell[] = []
  /** Formulas that hold an error value where the file saved another result. */
  readonly doubtful: { r: number; c: number; saved: CellValue }[] = []
  private readonly globals: Globals
  private readonly names: NameLookup
  private readonly sheet: number
  private readonly stylePlaces = new Map<number, number>()
  private readonly groups = new Map<number, Group>()
  /** First cells of the results of what-if tables that were read. */
  private readonly tables = new Set<number>()
  /** Rows and columns with a format of their own. */
  readonly styledRows = new Set<number>()
  readonly styledColumns = new Set<number>()
  private plain: number | undefined
  private knowsAllGroups = false

  constructor(globals: Globals, names: NameLookup, sheet: number) {
    this.globals = globals
    this.names = names
    this.sheet = sheet
  }

  /** Place of a cell format in the sheet's list of styles; -1 when it formats nothing. */
  readonly styleAt = (xf: number): number => {
    let place = this.stylePlaces.get(xf)
    if (place === undefined) {
      const style = this.globals.styles[xf]
      place = style ? this.styles.push(style) - 1 : -1
      this.stylePlaces.set(xf, place)
    }
    return place
  }

  /** Reads a record; false when it is none of a cell. */
  read(walk: RecordWalk): boolean {
    const record = CELL_RECORDS.get(walk.type)
    if (!record) return false
    if (walk.end - walk.at < record.least) throw new Damage()
    record.read(this, walk)
    return true
  }

  private add(r: number, c: number, xf: number, value: CellValue): void {
    const style = this.placeOf(r, c, xf)
    if (c < MAX_COLS && (value !== null || style >= 0)) this.block.add(r, c, style, value)
  }

  /** The style of a cell; a plain one where that of its row, column or sheet would show through. */
  private placeOf(r: number, c: number, xf: number): number {
    const { usualStyle, styles } = this.globals
    const isLayered = this.styledRows.has(r) || this.styledColumns.has(c)
    if (!isLayered && (styles[xf] ?? null) === usualStyle) return -1
    const place = this.styleAt(xf)
    if (place >= 0) return place
    this.plain ??= this.styles.push(EMPTY_STYLE) - 1
    return this.plain
  }

  /** A constant as the workbook keeps it, whose days count from 1900. An empty text stays one: formulas read it so. */
  private constant(value: CellValue, xf: number): CellValue {
    if (typeof value !== 'number' || !this.globals.date1904) return value
    return showsDay(this.globals.styles[xf]?.numFmt) ? value + SINCE_1904 : value
  }

  // ---- what the table of records is made of ----

  value(walk: RecordWalk, value: CellValue): void {
    const { view, at } = walk
    const xf = view.getUint16(at + 4, true)
    this.add(view.getUint16(at, true), view.getUint16(at + 2, true), xf, this.constant(value, xf))
  }

  /** Cells side by side: a format for each, and `size` bytes behind it. */
  row({ view, at, end }: RecordWalk, size: number, read: (at: number) => CellValue): void {
    const r = view.getUint16(at, true)
    let c = view.getUint16(at + 2, true)
    for (let i = at + 4; i + 2 + size <= end - 2; i += 2 + size) {
      const xf = view.getUint16(i, true)
      this.add(r, c++, xf, this.constant(read(i + 2), xf))
    }
  }

  /** A text that cells share. */
  sharedText(walk: RecordWalk): void {
    const place = walk.view.getUint32(walk.at + 6, true)
    const { strings, stringFonts } = this.globals
    this.text(walk, strings[place] ?? null, stringFonts.get(place))
  }

  /** A text of its own; where its fonts change stands behind it. */
  ownText(walk: RecordWalk, hasFonts: boolean): void {
    const fields = walk.fields().skip(6)
    const text = fields.text()
    this.text(
      walk,
      text,
      hasFonts && fields.left > 2 ? fields.take(Math.min(4 * fields.u16(), fields.left)) : undefined,
    )
  }

  private text(walk: RecordWalk, text: string | null, changes: Uint8Array | undefined): void {
    const words = text && changes && readWords(text, changes, this.globals.tables)
    if (!words) {
      this.value(walk, text)
      return
    }
    const { view, at } = walk
    const [r, c, xf] = [view.getUint16(at, true), view.getUint16(at + 2, true), view.getUint16(at + 4, true)]
    const style = internStyle({ ...this.globals.styles[xf], words }) ?? EMPTY_STYLE
    if (c < MAX_COLS) this.block.add(r, c, this.styles.push(style) - 1, text)
  }

  // ---- formulas ----

  formula(walk: RecordWalk): void {
    const fields = walk.fields()
    const r = fields.u16()
    const c = fields.u16()
    const xf = fields.u16()
    const saved = savedResult(fields.take(8), walk)
    const tokens = fields.skip(6).take(fields.u16())
    const extra = fields.take(fields.left)
    const base = tokens.length >= 5 ? KEY(tokens[1]! | (tokens[2]! << 8), tokens[3]! | (tokens[4]! << 8)) : -1
    if (tokens[0] === IN_TABLE && this.isInTable(walk, base)) this.add(r, c, xf, this.constant(saved, xf))
    else if (tokens[0] === IN_GROUP && base >= 0) {
      const group = this.groupAt(walk, base)
      if (group?.isArray) this.arrayCell(r, c, xf, group, saved)
      else
        this.addFormula(
          r,
          c,
          xf,
          saved,
          group && this.hasRoomFor(group) && (() => this.decode(group.tokens, group.extra, { r, c, relative: true })),
        )
    } else {
      const isReadable = tokens[0] !== IN_TABLE
      this.addFormula(r, c, xf, saved, isReadable ? () => this.decode(tokens, extra, { r, c }) : undefined)
    }
  }

  /** Whether a cell can take over a shared formula: long ones for very many cells would fill the memory. */
  private hasRoomFor({ tokens }: Group): boolean {
    this.globals.takenOver += Math.max(0, tokens.length - LONG_FORMULA)
    return this.globals.takenOver <= MOST_TAKEN_OVER
  }

  private decode(tokens: Uint8Array, extra: Uint8Array, place: Place): string {
    return decodeFormula(tokens, extra, this.globals, { isSingle: true, ...place, sheet: this.sheet })
  }

  /** Whether a cell is a result of a what-if table, which stands behind the first of them. */
  private isInTable(walk: RecordWalk, base: number): boolean {
    const behind = walk.ahead()
    if (!this.tables.has(base) && behind.step() && behind.type === TABLE) {
      const table = readDataTable(behind.fields())
      if (table) this.dataTables.push(table)
      if (table) this.tables.add(base)
    }
    return this.tables.has(base)
  }

  /** The formula for several cells that a cell belongs to. It stands behind the first of them. */
  private groupAt(walk: RecordWalk, base: number): Group | undefined {
    const behind = walk.ahead()
    if (behind.step()) this.readGroup(behind, base)
    if (!this.groups.has(base) && !this.knowsAllGroups) {
      // Few writers place it elsewhere.
      this.knowsAllGroups = true
      while (behind.step() && behind.type !== END) this.readGroup(behind)
    }
    return this.groups.get(base)
  }

  private readGroup(behind: RecordWalk, base?: number): void {
    if (behind.type !== ARRAY && !SHARED.has(behind.type)) return
    const isArray = behind.type === ARRAY
    const fields = behind.fields()
    const [r1, r2, c1, c2] = [fields.u16(), fields.u16(), fields.u8(), fields.u8()]
    const tokens = fields.skip(isArray ? 6 : 2).take(fields.u16())
    const group: Group = { isArray, area: { r1, c1, r2, c2 }, tokens, extra: fields.take(fields.left) }
    if (base !== undefined) this.groups.set(base, group)
    if (!this.groups.has(KEY(r1, c1))) this.groups.set(KEY(r1, c1), group)
  }

  private arrayCell(r: number, c: number, xf: number, group: Group, saved: CellValue): void {
    const { area, tokens, extra, lost } = group
    if (r !== area.r1 || c !== area.c1) {
      const row = lost?.rows[r - area.r1]
      if (row && c <= area.c2) row[c - area.c1] = this.constant(saved, xf)
      this.add(r, c, xf, null)
      return
    }
    const formula = this.addFormula(r, c, xf, saved, () => this.decode(tokens, extra, { r, c, isSingle: false }), true)
    if (formula && !isKept(formula.tree)) this.arrays.push({ r, c, area, dynamic: false, isOld: true })
    else if (formula && areaOf(area) <= MOST_KEPT) {
      const rows = Array.from({ length: area.r2 - area.r1 + 1 }, () =>
        Array<CellValue>(area.c2 - area.c1 + 1).fill(null),
      )
      rows[0]![0] = this.constant(saved, xf)
      group.lost = { formula, rows }
      this.arrays.push({ r, c, area, dynamic: true, isOld: true })
    }
  }

  /**
   * Adds a cell with its formula. One that can't be calculated keeps its value; where no text can say it, there is
   * nothing but the value. Null for the latter.
   */
  private addFormula(
    r: number,
    c: number,
    xf: number,
    saved: CellValue,
    decode: (() => string) | false | undefined,
    isArray = false,
  ): ReadFormula | null {
    let text = ''
    try {
      text = decode ? decode() : ''
    } catch {
      // Told below.
    }
    if (text === '') {
      this.globals.warnings.add(KEPT_VALUES)
      this.add(r, c, xf, this.constant(saved, xf))
      return null
    }
    const tree = this.treeOf(text, isArray)
    const formula = new ReadFormula(r, tree ?? this.kept(r, c, text, this.constant(saved, xf)))
    if (tree && text.includes('#') && !(saved instanceof XLError)) this.doubtful.push({ r, c, saved })
    if (c < MAX_COLS) this.block.add(r, c, this.placeOf(r, c, xf), undefined, formula)
    return formula
  }

  /** What a text says; null when the program can't calculate it. */
  private treeOf(text: string, isArray: boolean): Node | null {
    try {
      const tree = withoutNeedless(parseLinkedFormula(text), this.names)
      if (isIncalculable(tree, this.names)) return null
      return isArray ? tree : legacyIntersect(tree, this.names)
    } catch {
      return null
    }
  }

  /** A formula with its value, and a note of the cell in another workbook that it may show. */
  private kept(r: number, c: number, text: string, value: CellValue): Node {
    this.globals.remarks.add(KEPT_VALUES)
    const n = Number(/\[(\d+)\]/.exec(text)?.[1])
    if (n) {
      const [, , sheet, column, row] = EXTERNAL_CELL.exec(text) ?? []
      const ref = column && row ? column + row : null
      this.external.push({ n, r, c, srcSheet: ref && sheet ? sheet.replaceAll("''", "'") : null, ref })
    }
    try {
      const tree = parseLinkedFormula(text)
      return keep(withPrefixes(tree, text), value)
    } catch {
      return keep(text, value)
    }
  }

  /** The last row and column with a cell. */
  usedArea(): { r2: number; c2: number } {
    const used = { r2: 0, c2: 0 }
    for (const key of this.block.keys) {
      used.r2 = Math.max(used.r2, KR(key))
      used.c2 = Math.max(used.c2, KC(key))
    }
    return used
  }

  /** Brings the cells into the order that sheets expect. Of two at one place the last counts. */
  finish(): CellBlock {
    const { keys, styles, contents, formulas } = this.block
    for (const { lost } of this.groups.values()) {
      if (lost) lost.formula.tree = keep(keptFormula(lost.formula.tree), lost.rows)
    }
    this.emptyArrays()
    if (keys.every((key, i) => i === 0 || key > keys[i - 1]!)) return this.block
    const last = this.block.places()
    const sorted = new CellBlock()
    for (const key of [...last.keys()].sort((a, b) => a - b)) {
      const i = last.get(key)!
      sorted.add(KR(key), KC(key), styles[i]!, contents[i], formulas[i])
    }
    return sorted
  }

  /** Arrays fill their cells by themselves: constants that stand there would be in their way. */
  private emptyArrays(): void {
    const { keys, styles, contents, formulas } = this.block
    const covered = new Map<number, RowSet>()
    for (const { area } of this.arrays) {
      for (let c = area.c1; c <= area.c2; c++) {
        covered.set(c, (covered.get(c) ?? new RowSet()).add(area.r1, area.r2))
      }
    }
    if (covered.size === 0) return
    this.block.keep(i => {
      const isFilled = formulas[i] === null && covered.get(KC(keys[i]!))?.has(KR(keys[i]!))
      if (isFilled) contents[i] = null
      return !isFilled || styles[i]! >= 0
    })
  }
}

/** The tree without "@" in front of names of single values. */
const withoutNeedless = (tree: Node, names: NameLookup): Node =>
  mapAst(tree, node => (node.t === 'at' && node.a.t === 'name' && !names.isArea(node.a.name) ? node.a : null))

/** The result of a formula when the file was saved. A text stands in a record of its own behind it. */
function savedResult(bytes: Uint8Array, walk: RecordWalk): CellValue {
  if (bytes[6] !== 0xff || bytes[7] !== 0xff) return new DataView(bytes.buffer, bytes.byteOffset).getFloat64(0, true)
  const [kind, , value = 0] = bytes
  if (kind === 1) return value !== 0
  if (kind === 2) return errorValue(value)
  if (kind === 3) return ''
  const behind = walk.ahead()
  while (behind.step()) {
    if (behind.type === STRING) return behind.fields().text()
    if (CELL_RECORDS.has(behind.type)) break
  }
  return ''
}

const END = 0x000a
const TABLE = 0x0236
const ARRAY = 0x0221
/** Some programs write the older of the two numbers. */
const SHARED: ReadonlySet<number> = new Set([0x04bc, 0x00bc])
const STRING = 0x0207

interface CellRecord {
  /** A shorter one is damaged. */
  least: number
  read: (cells: CellReader, walk: RecordWalk) => void
}

/** Each record of cells. */
const CELL_RECORDS: ReadonlyMap<number, CellRecord> = new Map<number, CellRecord>([
  [0x0203, { least: 14, read: (cells, walk) => cells.value(walk, walk.view.getFloat64(walk.at + 6, true)) }],
  [0x027e, { least: 10, read: (cells, walk) => cells.value(walk, rk(walk.view.getInt32(walk.at + 6, true))) }],
  [0x00bd, { least: 6, read: (cells, walk) => cells.row(walk, 4, at => rk(walk.view.getInt32(at, true))) }],
  [0x00fd, { least: 10, read: (cells, walk) => cells.sharedText(walk) }],
  [0x0204, { least: 8, read: (cells, walk) => cells.ownText(walk, false) }],
  [0x00d6, { least: 8, read: (cells, walk) => cells.ownText(walk, true) }],
  [0x0205, { least: 8, read: (cells, walk) => cells.value(walk, flagOrError(walk)) }],
  [0x0201, { least: 6, read: (cells, walk) => cells.value(walk, null) }],
  [0x00be, { least: 6, read: (cells, walk) => cells.row(walk, 0, () => null) }],
  [0x0006, { least: 22, read: (cells, walk) => cells.formula(walk) }],
])

const flagOrError = ({ view, at }: RecordWalk): CellValue =>
  view.getUint8(at + 7) ? errorValue(view.getUint8(at + 6)) : view.getUint8(at + 6) !== 0
