// Writes the rows of a worksheet: stored cells, the values of spilled arrays, and rows that have a size
// or format of their own, in the order of the sheet.
import { addr, isErr, KC, KEY, KR } from '../../../core/index.ts'
import type { CellValue, Rect, Style } from '../../../types.ts'
import type { Cell } from '../../../workbook/cell.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { internStyle } from '../../../workbook/style.ts'
import { esc, escText } from '../../../xml.ts'
import { fileFormula, type NameLookup } from '../formula.ts'
import { encodeRange } from '../references.ts'
import type { PackageWriting } from '../writing.ts'
import { rowAttributes, shapedRows } from './sizes.ts'

/** The output of a pivot table, which its own part formats. */
export interface PivotZone extends Rect {
  /** The pivot table has no fields: none of its cells are written. */
  empty: boolean
}

/** Letters of columns are written a million times. */
const columnNames: string[] = []
const columnName = (c: number): string => (columnNames[c] ??= addr(0, c).slice(0, -1))

/** `t` and `v` of a value, as a blank-led attribute and an element; texts of formulas stand in place. */
function valueXml(value: CellValue): { t: string; v: string } {
  if (value === null) return { t: '', v: '' }
  if (typeof value === 'number') return { t: '', v: `<v>${value}</v>` }
  if (typeof value === 'boolean') return { t: ' t="b"', v: value ? '<v>1</v>' : '<v>0</v>' }
  if (isErr(value)) return { t: ' t="e"', v: `<v>${value.code}</v>` }
  return { t: ' t="str"', v: `<v>${escText(value)}</v>` }
}

class RowWriter {
  private readonly sheet: Sheet
  private readonly out: PackageWriting
  private readonly names: NameLookup
  private readonly zones: readonly PivotZone[]
  private readonly layered: boolean

  constructor(sheet: Sheet, out: PackageWriting) {
    this.sheet = sheet
    this.out = out
    this.names = out.namesFor(sheet)
    this.zones = out.pivotZones.get(sheet) ?? []
    this.layered = sheet.colStyles.size > 0 || sheet.rowStyles.size > 0 || sheet.allStyle !== undefined
  }

  /** The element of a stored cell; "" for one that says nothing. */
  cell(cell: Cell): string {
    const { r, c } = cell
    let style = cell.style ?? (this.layered && cell.hasInput ? this.sheet.layerStyle(r, c) : undefined)
    if (!cell.hasInput && !style) return ''
    if (this.zones.length > 0) {
      const zone = this.zones.find(({ r1, c1, r2, c2 }) => r >= r1 && r <= r2 && c >= c1 && c <= c2)
      if (zone) {
        style = numberFormatOnly(style)
        if (zone.empty || (!cell.hasInput && !style)) return ''
      }
    }
    const xf = this.out.styles.xfOf(style)
    const start = `<c r="${columnName(c)}${r + 1}"${xf > 0 ? ` s="${xf}"` : ''}`
    if (cell.f) return start + this.formula(cell)
    const { value } = cell
    if (!cell.hasInput || value === null) return `${start}/>`
    if (typeof value === 'string') return `${start} t="s"><v>${this.out.strings.sIdx(value)}</v></c>`
    const { t, v } = valueXml(value)
    return `${start}${t}>${v}</c>`
  }

  private formula(cell: Cell): string {
    const { sheet, out } = this
    const value = sheet.getValue(cell.r, cell.c)
    const { t, v } = valueXml(value)
    const area = sheet.spills.get(cell.key)
    let file: { text: string; array: boolean }
    try {
      file = fileFormula(cell.f!, this.names)
    } catch {
      file = { text: (cell.input ?? '').replace(/^=/, ''), array: false }
    }
    const text = esc(file.text)
    if (!area && !file.array) return `${t}><f>${text}</f>${v}</c>`
    out.spills = true
    const ref = area ? encodeRange(area) : addr(cell.r, cell.c)
    return `${t} cm="1"><f t="array" ref="${ref}">${text}</f>${v}</c>`
  }

  /** The element of a value that an array spilled into a cell without anything of its own. */
  spilled(key: number): string {
    const r = KR(key)
    const c = KC(key)
    const { t, v } = valueXml(this.sheet.getValue(r, c))
    return v && `<c r="${columnName(c)}${r + 1}"${t}>${v}</c>`
  }
}

function numberFormatOnly(style: Style | undefined): Style | undefined {
  const numFmt = style?.numFmt
  return numFmt && numFmt !== 'General' ? internStyle({ numFmt }) : undefined
}

/** Cells of a sheet in the order of rows and columns. */
function sortedCells(sheet: Sheet): Cell[] {
  const cells = [...sheet.cells.values()]
  const isSorted = cells.every((cell, i) => i === 0 || cells[i - 1]!.key < cell.key)
  return isSorted ? cells : cells.sort((a, b) => a.key - b.key)
}

/** Positions that hold nothing but a spilled value, in order. */
function spilledKeys(sheet: Sheet): Float64Array {
  const keys = [...sheet.spillCells.keys()].filter(key => !sheet.cells.has(key))
  return Float64Array.from(keys).sort()
}

/** Characters that are collected before a piece of text is complete. */
const PIECE = 2 ** 16

/** Writes the rows into `pieces`; pauses after each piece, telling the last row written. */
export function* writeRows(sheet: Sheet, out: PackageWriting, pieces: string[]): Generator<number> {
  const writer = new RowWriter(sheet, out)
  const cells = sortedCells(sheet)
  const spilled = spilledKeys(sheet)
  const shaped = Float64Array.from(new Set(shapedRows(sheet).flatMap(rows => [...rows]))).sort()
  const hasShapes = shaped.length > 0
  let text = ''
  let i = 0
  let j = 0
  let k = 0
  for (;;) {
    const r = Math.min(cells[i]?.r ?? Infinity, j < spilled.length ? KR(spilled[j]!) : Infinity, shaped[k] ?? Infinity)
    if (r === Infinity) break
    const isShaped = shaped[k] === r
    if (isShaped) k++
    // The row's format takes its place before those of its cells.
    const attributes = hasShapes ? rowAttributes(sheet, r, out.styles) : ''
    let inner = ''
    const end = KEY(r + 1, 0)
    while (cells[i]?.r === r || spilled[j]! < end) {
      const cell = cells[i]
      if (cell?.r === r && !(spilled[j]! < cell.key)) {
        inner += writer.cell(cell)
        i++
      } else inner += writer.spilled(spilled[j++]!)
    }
    if (inner) text += `<row r="${r + 1}"${attributes}>${inner}</row>`
    else if (isShaped) text += `<row r="${r + 1}"${attributes}/>`
    if (text.length < PIECE) continue
    pieces.push(text)
    text = ''
    yield r
  }
  pieces.push(text)
}
