// After an edit: finds every formula that depends on what changed, level by level, each once. The
// order is always the same, because it decides which cell of a circle counts as the first.
import { areaOf, countPassing, KEY, Pieces } from '../core/index.ts'
import type { Rect, SheetRect } from '../types.ts'
import type { Cell } from './cell.ts'
import type { Read, RectIndex } from './dependencies.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

/** Changed rectangles of a sheet that are tested one by one against its large dependencies. */
const FEW_RECTS = 8

let markings = 0

/** Changed rows of each column as ascending runs, so that a tall rectangle is tested by a search. */
class ChangedColumns {
  private readonly runs = new Map<number, { from: number; to: number }[]>()

  /** The rectangle around all that changed. */
  readonly around: Rect = { r1: 0, c1: 0, r2: -1, c2: -1 }

  constructor(rects: readonly Rect[]) {
    const [first] = rects
    if (first) this.around = { ...first }
    for (const { r1, r2, c1, c2 } of rects) {
      const { around } = this
      around.r1 = Math.min(around.r1, r1)
      around.c1 = Math.min(around.c1, c1)
      around.r2 = Math.max(around.r2, r2)
      around.c2 = Math.max(around.c2, c2)
    }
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
  /** Visits the changed runs of rows that a rectangle holds some of. */
  eachRun({ r1, c1, r2, c2 }: Readonly<Rect>, visit: (from: number, to: number) => void): void {
    const inColumn = (c: number): void => {
      const runs = this.runs.get(c)
      if (!runs) return
      for (let i = countPassing(runs, run => run.to < r1); i < runs.length && runs[i]!.from <= r2; i++) {
        visit(runs[i]!.from, runs[i]!.to)
      }
    }
    if (c2 - c1 < this.runs.size) for (let c = c1; c <= c2; c++) inColumn(c)
    else for (const c of this.runs.keys()) if (c >= c1 && c <= c2) inColumn(c)
  }
}

/** Rectangles wider than this are not spread over columns. */
const WIDE = 65

class Marking {
  readonly marked = new Pieces<Cell>()
  private readonly run = ++markings
  /** Readers that were found and are not marked yet. */
  private readonly readers = new Pieces<Cell>()
  private readonly reads: Read[] = []

  private mark = (cell: Cell): void => {
    if (cell.dirty || cell.formula === null) return
    cell.dirty = true
    this.marked.push(cell)
    cell.sheet.dropValueCache(cell)
  }
  private collect = (cell: Cell): void => {
    if (!cell.dirty) this.readers.push(cell)
  }
  /** Marks what was collected, in the order in which it was indexed. */
  private markCollected(): void {
    const { readers, mark } = this
    const { length } = readers
    let sorted = 1
    while (sorted < length && readers.at(sorted - 1).order < readers.at(sorted).order) sorted++
    if (sorted < length) {
      const inOrder = readers.toArray().sort((a, b) => a.order - b.order)
      for (const cell of inOrder) mark(cell)
    } else for (let i = 0; i < length; i++) mark(readers.at(i))
    readers.empty()
  }

  /** Visits the readers of some rows, except for those that the same reference has led to before. */
  private eachNew(read: Read, r1: number, r2: number, visit: (cell: Cell) => void): void {
    const found = read.readersOf(r1, r2)
    const { from, to } = found
    if (from > to) return
    const { marked } = read
    if (read.marking !== this.run || from > marked.to + 1 || to < marked.from - 1) {
      // Of two stretches apart the longer one is worth remembering.
      if (read.marking !== this.run || to - from > marked.to - marked.from) read.marked = found
      read.marking = this.run
      read.eachReader(from, to, visit)
      return
    }
    if (from < marked.from) read.eachReader(from, marked.from - 1, visit)
    if (to > marked.to) read.eachReader(marked.to + 1, to, visit)
    if (from < marked.from || to > marked.to) {
      read.marked = { from: Math.min(from, marked.from), to: Math.max(to, marked.to) }
    }
  }

  /** Marks the readers of one cell, in the order in which they were indexed. */
  touchCell(sheet: Sheet, r: number, c: number): void {
    const { reads } = this
    const count = sheet.depCells.collectAt(r, c, reads)
    if (count === 1 && reads[0]!.formula.index?.isInOrder) {
      this.eachNew(reads[0]!, r, r, this.mark)
      return
    }
    for (let i = 0; i < count; i++) this.eachNew(reads[i]!, r, r, this.collect)
    if (count > 0) this.markCollected()
  }

  /** Marks the readers of a rectangle: by the first changed cell that each reads, row by row. */
  touchRect(sheet: Sheet, rect: Rect): void {
    const { r1, c1, r2 } = rect
    if (areaOf(rect) === 1) {
      this.touchCell(sheet, r1, c1)
      return
    }
    const found: { at: number; cell: Cell }[] = []
    sheet.depCells.eachTouching(rect, read => {
      const c = Math.max(read.c1, c1)
      this.eachNew(read, r1, r2, cell => {
        if (!cell.dirty) found.push({ at: KEY(Math.max(read.rowsOf(cell.r).from, r1), c), cell })
      })
    })
    found.sort((a, b) => a.at - b.at || a.cell.order - b.cell.order)
    for (const { cell } of found) this.mark(cell)
  }

  /** Marks the readers of large rectangles that hold any of the changed ones. */
  touchLarge(large: RectIndex<Read>, rects: readonly Rect[]): void {
    if (rects.length <= FEW_RECTS) {
      for (const rect of rects) {
        large.eachTouching(rect, read => this.eachNew(read, rect.r1, rect.r2, this.collect))
      }
    } else {
      const isWide = (rect: Rect): boolean => rect.c2 - rect.c1 >= WIDE
      const narrow = new ChangedColumns(rects.filter(rect => !isWide(rect)))
      for (const rect of rects.filter(isWide)) {
        large.eachTouching(rect, read => this.eachNew(read, rect.r1, rect.r2, this.collect))
      }
      large.eachTouching(narrow.around, read => {
        narrow.eachRun(read, (from, to) => this.eachNew(read, from, to, this.collect))
      })
    }
    this.markCollected()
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
    if (this.bySheet.size === 0) return
    for (const [sheet, rects] of this.bySheet) marking.touchLarge(sheet.bigDeps, rects)
    this.bySheet.clear()
  }
}

/** Marks every formula that depends on the rectangles as dirty; gives the newly dirty cells in marking order. */
export function markDirtyFrom(rects: readonly SheetRect[]): Pieces<Cell> {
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
      const cell = marked.at(done)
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

/**
 * Inside a change: has every formula that depends on what was written so far computed again when it is
 * read. Without it, such formulas give old results until the change is complete.
 */
export function markDependents(wb: Workbook): void {
  for (const cell of wb._markDirtyFrom(wb.pendingRects)) wb.pendingDirty(cell)
}
