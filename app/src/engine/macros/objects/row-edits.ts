// Macros go through lists and delete or insert rows one by one: For i = last To 1 Step -1 … Rows(i).Delete.
// Each time every cell below moves, so such edits are collected and made together, as soon as the macro does
// anything for which it matters. Until then the macro counts the rows as if they were made, and single values
// are read where they still stand.
import { MAX_ROWS } from '../../core/index.ts'
import { deleteSheetRows } from '../../edit/tables/records.ts'
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { VObject } from '../language/index.ts'

/** More rows than this are edited at once. */
const FEW = 100

const words = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/))

/**
 * Members that only say which cells are meant, or know about collected edits. The name of a default member is empty.
 */
const HARMLESS: ReadonlyMap<string, ReadonlySet<string>> = new Map([
  [
    'Range',
    new Set([
      '',
      ...words(
        'cells item rows columns row column count entirerow offset resize value value2 text select delete insert',
      ),
    ]),
  ],
  ['Worksheet', words('cells rows columns range name')],
  ['Sheets', new Set(['', 'item', 'count'])],
  ['Workbook', words('sheets worksheets activesheet name')],
  ['Application', words('cells rows columns range sheets worksheets activesheet activecell selection activeworkbook')],
])
const SWITCHES = words('statusbar screenupdating displayalerts')

/** Whether a macro may use a member while edits are collected. */
export const isHarmless = ({ typeName }: VObject, member: string, isSet: boolean): boolean =>
  isSet ? typeName === 'Application' && SWITCHES.has(member) : (HARMLESS.get(typeName)?.has(member) ?? false)

export class RowEdits {
  /** The sheet whose rows are edited; null while nothing waits. */
  sheet: Sheet | null = null
  private inserts = false
  /** The deleted rows, or those above which one is inserted, ascending, as they are counted on the sheet. */
  private rows: number[] = []

  /** Whether an edit can wait together with those that do. */
  suits(sheet: Sheet, inserts: boolean): boolean {
    return this.sheet === null || (this.sheet === sheet && this.inserts === inserts)
  }
  /** Takes rows that a macro deletes or inserts; false when that must be done at once. */
  take(sheet: Sheet, { r1, r2 }: Readonly<Rect>, inserts: boolean): boolean {
    const { rows } = this
    if (r2 - r1 >= FEW || sheet.tables.length + sheet.merges.length + sheet.spills.size > 0) return false
    if (Math.max(r2, sheet.usedBounds().r2) + rows.length + FEW >= MAX_ROWS) return false
    this.sheet = sheet
    this.inserts = inserts
    for (let r = r1; r <= r2; r++) {
      // Once a row is gone, the next one has its number.
      const at = inserts ? this.passed(r - 1) : this.passed(r1)
      rows.splice(at, 0, inserts ? r1 - this.passed(r1 - 1) : r1 + at)
    }
    return true
  }

  /** Where a row stands that a macro counts as if the edits were made; null for a new one. */
  place(r: number): number | null {
    const passed = this.passed(r)
    if (!this.inserts) return r + passed
    return passed > 0 && this.rows[passed - 1]! + passed - 1 === r ? null : r - passed
  }
  /** How many of the edits lie before or at a row that a macro counts. */
  private passed(r: number): number {
    const { rows, inserts } = this
    let [low, high] = [0, rows.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (rows[middle]! + (inserts ? middle : -middle) <= r) low = middle + 1
      else high = middle
    }
    return low
  }

  /** Makes the edits; false when there were none. */
  settle(): boolean {
    const { sheet, rows, inserts } = this
    if (!sheet) return false
    this.sheet = null
    this.rows = []
    const { wb } = sheet
    wb.later(() => (inserts ? wb.insertRowsAbove(sheet, rows) : deleteSheetRows(sheet, rows)))
    if (inserts) for (const [i, r] of rows.entries()) sheet.insertedRows.add(r + i)
    return true
  }
}
