// Blank cells far below a report that formulas read in the place of what a filter hides, until it shows again.
import { MAX_ROWS } from '../../core/index.ts'
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/**
 * From this row on blank cells stand for what doesn't show: these are otherwise unused, with room for more rows above.
 */
const FAR = 1_000_000
const ROOM = 40_000
/** Rows between two of them, while there is room: a formula that is filled from one reads no other. */
const APART = 40

const TOO_MANY = 'Too many formulas read what this PivotTable would no longer show. Delete some of them first.'

/** Gives out the blank cells of a sheet while a report is laid out again. */
export class BlankCells {
  private readonly sheet: Sheet
  /** Those in use, and how many were given out in each column. */
  private taken: Set<string> | null = null
  private readonly given = new Map<number, number>()

  constructor(sheet: Sheet) {
    this.sheet = sheet
  }

  /** Blank cells in the place of others that don't show. Those that stand for them already go on doing so. */
  insteadOf(rect: Readonly<Rect>): Rect {
    const { r1, c1, c2 } = rect
    if (r1 >= FAR) return { r1, c1, r2: r1, c2 }
    this.taken ??= new Set(this.sheet.pivots.flatMap(({ reads = [] }) => reads.map(read => `${read.r1} ${read.c1}`)))
    for (let n = this.given.get(c1) ?? 0; FAR + n < MAX_ROWS; n++) {
      // When all of them are taken, those between follow, and then what is left below.
      const r = FAR + (n < ROOM ? ((n * APART) % ROOM) + Math.floor((n * APART) / ROOM) : n)
      if (this.taken.has(`${r} ${c1}`)) continue
      this.given.set(c1, n + 1)
      return { r1: r, c1, r2: r, c2 }
    }
    throw new Error(TOO_MANY)
  }
}
