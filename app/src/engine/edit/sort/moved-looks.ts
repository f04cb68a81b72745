// What rows or columns look like that change places: formats and heights go with them, borders stay where they are.
import { KC, KR } from '../../core/index.ts'
import type { Rect, Style } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { EMPTY_STYLE, mergeStyle } from '../../workbook/style.ts'
import type { Moves } from './moves.ts'

type Borders = Style['borders']

/**
 * Remembers the borders of a block whose rows or columns change places. What is returned gives them back to the places:
 * the frame around a list stays whole.
 */
export function keepBorders(sheet: Sheet, block: Rect, isMoved: (cell: Cell) => boolean): () => void {
  const kept = new Map<number, Borders>()
  const bordered = (): Cell[] => {
    const cells: Cell[] = []
    for (let c = block.c1; c <= Math.min(block.c2, sheet.usedBounds().c2); c++) {
      sheet.cells.eachDown(c, block.r1, block.r2, cell => {
        if (cell.style?.borders && isMoved(cell)) cells.push(cell)
      })
    }
    return cells
  }
  for (const { key, style } of bordered()) kept.set(key, style?.borders)
  if (kept.size === 0) return () => {}
  // Most cells of a list look alike.
  const made = new Map<Borders, Map<Style | undefined, Style | null>>()
  const withBorders = (style: Style | undefined, borders: Borders): Style | null => {
    let styles = made.get(borders)
    if (!styles) made.set(borders, (styles = new Map()))
    let own = styles.get(style)
    if (own === undefined) {
      own = mergeStyle(mergeStyle(style, { borders: null }), { borders }) ?? null
      styles.set(style, own)
    }
    return own
  }
  return () => {
    for (const { key } of bordered()) if (!kept.has(key)) kept.set(key, undefined)
    for (const [key, borders] of kept) {
      const style = sheet.cells.get(key)?.style
      if (style?.borders !== borders) sheet.wb.setStyleObj(sheet, KR(key), KC(key), withBorders(style, borders))
    }
  }
}

/** Blank cells that get formats of their own, at most. */
const MOST_BLANKS = 100_000

/**
 * Remembers what cells look like that have their formats from whole rows, or columns, and are going to others. What is
 * returned gives it to them there: a marked row marks its record. Borders stay, as everywhere.
 */
export function keepLooks(sheet: Sheet, { r1, c1, r2, c2 }: Rect, moves: Moves, byRows: boolean): () => void {
  const layer = byRows ? sheet.rowStyles : sheet.colStyles
  if (layer.size === 0) return () => {}
  const used = sheet.usedBounds()
  const [first, last] = byRows ? [c1, Math.min(c2, used.c2)] : [r1, Math.min(r2, used.r2)]
  const lines: [from: number, to: number][] = []
  moves.each((from, to) => {
    if (layer.get(from) !== layer.get(to)) lines.push([from, to])
  })
  const hasBlanks = lines.length * (last - first + 1) <= MOST_BLANKS
  const looks: [r: number, c: number, style: Style][] = []
  for (const [from, to] of lines) {
    for (let i = first; i <= last; i++) {
      const [r, c, row, col] = byRows ? [from, i, to, i] : [i, from, i, to]
      const cell = sheet.getCell(r, c)
      if (cell ? cell.style : !hasBlanks) continue
      const { borders = null } = sheet.layerStyle(row, col) ?? EMPTY_STYLE
      looks.push([row, col, mergeStyle(sheet.layerStyle(r, c), { borders }) ?? EMPTY_STYLE])
    }
  }
  return () => {
    for (const [r, c, style] of looks) sheet.wb.setStyleObj(sheet, r, c, style)
  }
}

/** Has the formats of a column's cells go with their rows, and nothing else. */
export function moveFormats(sheet: Sheet, c: number, moves: Moves): void {
  const styles = new Map<number, Style>()
  sheet.cells.eachDown(c, moves.first, moves.last, ({ r, style }) => {
    if (style) styles.set(r, style)
  })
  if (styles.size === 0) return
  moves.each((from, to) => {
    if (styles.get(from) !== styles.get(to)) sheet.wb.setStyleObj(sheet, to, c, styles.get(from) ?? null)
  })
}

/** Rows with pictures take their height along, as these need it. */
export function moveAllHeights({ rowHeights, autoRows }: Sheet, moves: Moves): void {
  const heights: [r: number, height: number | undefined, isAuto: boolean][] = []
  moves.each((from, to) => void heights.push([to, rowHeights.get(from), autoRows.has(from)]))
  for (const [r, height, isAuto] of heights) {
    if (height === undefined) rowHeights.delete(r)
    else rowHeights.set(r, height)
    if (isAuto) autoRows.add(r)
    else autoRows.delete(r)
  }
}

/** Rows whose height follows their contents take it along; heights that a person has set stay. */
export function moveHeights({ rowHeights, autoRows }: Sheet, moves: Moves): void {
  if (autoRows.size === 0) return
  const heights = new Map<number, number | undefined>()
  moves.each((from, to) => void heights.set(to, autoRows.has(from) ? rowHeights.get(from) : undefined))
  for (const [r, height] of heights) {
    if (rowHeights.has(r) && !autoRows.has(r)) continue
    if (height === undefined) {
      rowHeights.delete(r)
      autoRows.delete(r)
    } else {
      rowHeights.set(r, height)
      autoRows.add(r)
    }
  }
}
