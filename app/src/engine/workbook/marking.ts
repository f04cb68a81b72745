// After an edit: finds every formula that depends on what changed, level by level, each once. The
// order is always the same, because it decides which cell of a circle counts as the first.
import { areaOf, countPassing, KEY } from '../core/index.ts'
import type { Rect, SheetRect } from '../types.ts'
import type { Cell } from './cell.ts'
import { eachCellRead, eachReader, type RangeIndex, type RangeRecord } from './dependencies.ts'
import type { Sheet } from './sheet.ts'

/** Changed rectangles of a sheet that are tested one by one against its large dependencies. */
const FEW_RECTS = 8

let markings = 0

/** Changed rows of each column as ascending runs, so that a tall rectangle is tested by a search. */
class ChangedColumns {
  private readonly runs = new Map<number, { from: number; to: number }[]>()

  constructor(rects: readonly Rect[]) {
    for (const { r1, r2, c1, c2 } of rects) {
      for (let c = c1; c <= c2; c++) {
        const column = this.runs.get(c)
        if (column) column.push({ from: r1, to: r2 })
        else this.runs.set(c, [{ from: r1, to: r2 }])
      }
    }
    for (const [c, column] of this.runs) {
      column.sort((a, b) => a.from - b.from)
      const merged: { from: number; to: number }[] = []
      for (const run of column) {
        const last = merged[merged.length - 1]
        if (last && run.from <= last.to + 1) last.to = Math.max(last.to, run.to)
        else merged.push(run)
      }
      this.runs.set(c, merged)
    }
  }
  private columnTouches(c: number, r1: number, r2: number): boolean {
    const runs = this.runs.get(c)
    if (!runs) return false
    const next = runs[countPassing(runs, run => run.to < r1)]
    return next !== undefined && next.from <= r2
  }
  touches({ r1, c1, r2, c2 }: Readonly<Rect>): boolean {
    if (c2 - c1 >= this.runs.size) {
      for (const c of this.runs.keys()) if (c >= c1 && c <= c2 && this.columnTouches(c, r1, r2)) return true
      return false
    }
    for (let c = c1; c <= c2; c++) if (this.columnTouches(c, r1, r2)) return true
    return false
  }
}

/** Rectangles wider than this are not spread over columns. */
const WIDE = 65

class Marking {
  readonly marked: Cell[] = []
  private readonly run = ++markings

  private mark = (cell: Cell): void => {
    if (cell.dirty || cell.f === null) return
    cell.dirty = true
    this.marked.push(cell)
    cell.sheet.dropValueCache(cell)
  }

  /** Marks the readers of one cell, in the order in which they were indexed. */
  touchCell(sheet: Sheet, r: number, c: number): void {
    const single = sheet.depCells.get(KEY(r, c))
    if (sheet.depRanges.size === 0) {
      if (single) eachReader(single, this.mark)
      return
    }
    const readers: Cell[] = []
    const collect = (cell: Cell): void => {
      if (!cell.dirty) readers.push(cell)
    }
    if (single) eachReader(single, collect)
    sheet.depRanges.eachAt(r, c, record => {
      if (record.marking === this.run) return
      record.marking = this.run
      eachReader(record.readers, collect)
    })
    if (readers.length > 1) readers.sort((a, b) => a.order - b.order)
    readers.forEach(this.mark)
  }

  /** Marks the readers of a rectangle: by the first changed cell that each reads, row by row. */
  touchRect(sheet: Sheet, rect: Rect): void {
    if (areaOf(rect) === 1) {
      this.touchCell(sheet, rect.r1, rect.c1)
      return
    }
    const found: { at: number; cell: Cell }[] = []
    const collect = (at: number) => (cell: Cell) => {
      if (!cell.dirty) found.push({ at, cell })
    }
    eachCellRead(sheet.depCells, rect, (readers, at) => eachReader(readers, collect(at)))
    sheet.depRanges.eachTouching(rect, record => {
      if (record.marking === this.run) return
      record.marking = this.run
      eachReader(record.readers, collect(KEY(Math.max(record.r1, rect.r1), Math.max(record.c1, rect.c1))))
    })
    found.sort((a, b) => a.at - b.at || a.cell.order - b.cell.order)
    for (const { cell } of found) this.mark(cell)
  }

  /** Marks the readers of large rectangles that hold any of the changed ones. */
  touchLarge(large: RangeIndex, rects: readonly Rect[]): void {
    const hits: RangeRecord[] = []
    const hit = (record: RangeRecord): void => {
      if (record.marking !== this.run) hits.push(record)
    }
    const single = rects.every(({ r1, c1, r2, c2 }) => r1 === r2 && c1 === c2)
    if (single && (rects.length <= FEW_RECTS || rects.length < large.size / 16)) {
      for (const { r1, c1 } of rects) large.eachAt(r1, c1, hit)
    } else if (rects.length <= FEW_RECTS) for (const rect of rects) large.eachTouching(rect, hit)
    else {
      const wide = rects.filter(rect => rect.c2 - rect.c1 >= WIDE)
      const narrow = new ChangedColumns(rects.filter(rect => rect.c2 - rect.c1 < WIDE))
      for (const rect of wide) large.eachTouching(rect, hit)
      large.each(record => {
        if (record.marking !== this.run && narrow.touches(record)) hits.push(record)
      })
    }
    if (hits.length === 0) return
    const readers: Cell[] = []
    for (const record of new Set(hits)) {
      record.marking = this.run
      eachReader(record.readers, cell => {
        if (!cell.dirty) readers.push(cell)
      })
    }
    readers.sort((a, b) => a.order - b.order)
    readers.forEach(this.mark)
  }
}

/** The changed rectangles of a level on sheets where formulas read large rectangles. */
class LargeReads {
  private readonly bySheet = new Map<Sheet, Rect[]>()
  note(sheet: Sheet, rect: Rect): void {
    if (sheet.bigDeps.size === 0) return
    const rects = this.bySheet.get(sheet)
    if (rects) rects.push(rect)
    else this.bySheet.set(sheet, [rect])
  }
  mark(marking: Marking): void {
    for (const [sheet, rects] of this.bySheet) marking.touchLarge(sheet.bigDeps, rects)
    this.bySheet.clear()
  }
}

/** Marks every formula that depends on the rectangles as dirty; gives the newly dirty cells in marking order. */
export function markDirtyFrom(rects: readonly SheetRect[]): Cell[] {
  const marking = new Marking()
  const { marked } = marking
  const large = new LargeReads()
  for (const rect of rects) {
    marking.touchRect(rect.sheet, rect)
    large.note(rect.sheet, rect)
  }
  large.mark(marking)
  let done = 0
  while (done < marked.length) {
    const end = marked.length
    for (; done < end; done++) {
      const cell = marked[done]!
      const { sheet, r, c } = cell
      marking.touchCell(sheet, r, c)
      if (sheet.bigDeps.size > 0) large.note(sheet, { r1: r, c1: c, r2: r, c2: c })
      const area = sheet.spills.size > 0 ? sheet.spills.get(cell.key) : undefined
      if (area) {
        marking.touchRect(sheet, area)
        large.note(sheet, area)
      }
    }
    large.mark(marking)
  }
  return marked
}
