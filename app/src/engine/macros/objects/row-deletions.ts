// Macros go through lists and delete rows one by one: For i = last To 1 Step -1 … Rows(i).Delete. Each deletion moves
// every cell below, so such rows are collected and go together, as soon as the macro does anything for which it matters.
// Until then the macro counts them as gone, and single values are read where they still stand.
import { MAX_ROWS } from '../../core/index.ts'
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { VObject } from '../language/index.ts'

/** More rows than this go at once. */
const FEW = 100

const words = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/))

/** Members that only say which cells are meant, or know about collected rows. The name of a default member is empty. */
const HARMLESS: ReadonlyMap<string, ReadonlySet<string>> = new Map([
  [
    'Range',
    new Set([
      '',
      ...words('cells item rows columns row column count entirerow offset resize value value2 select delete'),
    ]),
  ],
  ['Worksheet', words('cells rows columns range name')],
  ['Sheets', new Set(['', 'item', 'count'])],
  ['Workbook', words('sheets worksheets activesheet name')],
  ['Application', words('cells rows columns range sheets worksheets activesheet activecell selection activeworkbook')],
])
const SWITCHES = words('statusbar screenupdating displayalerts')

/** Whether a macro may use a member while rows are collected. */
export const isHarmless = ({ typeName }: VObject, member: string, isSet: boolean): boolean =>
  isSet ? typeName === 'Application' && SWITCHES.has(member) : (HARMLESS.get(typeName)?.has(member) ?? false)

export class RowDeletions {
  /** The sheet whose rows are to go; null while there are none. */
  sheet: Sheet | null = null
  /** The rows, ascending, as they are counted on the sheet. */
  private rows: number[] = []

  /** Takes rows that a macro deletes; false when they must go at once. */
  take(sheet: Sheet, { r1, r2 }: Readonly<Rect>): boolean {
    if (this.sheet !== null && this.sheet !== sheet) return false
    if (r2 - r1 >= FEW || this.place(r2) >= MAX_ROWS) return false
    if (sheet.tables.length + sheet.merges.length + sheet.spills.size > 0) return false
    this.sheet = sheet
    // Once a row is gone, the next one has its number.
    for (let r = r1; r <= r2; r++) this.rows.splice(this.before(r1), 0, this.place(r1))
    return true
  }

  /** Where a row stands that a macro counts without those that are to go. */
  place(r: number): number {
    return r + this.before(r)
  }
  /** How many of the rows stand before a row that a macro counts. */
  private before(r: number): number {
    const { rows } = this
    let [low, high] = [0, rows.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (rows[middle]! - middle <= r) low = middle + 1
      else high = middle
    }
    return low
  }

  /** Deletes the rows; false when there were none. */
  settle(): boolean {
    const { sheet, rows } = this
    if (!sheet) return false
    this.sheet = null
    this.rows = []
    sheet.wb.later(() => sheet.wb.deleteEachRow(sheet, rows))
    return true
  }
}
