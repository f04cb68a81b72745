// What is read of a report, as its pivot table remembers it until the report is laid out again. While filters hide
// items, the sum of all and that of the first three may read the same cells: then it is noted who means what.
import type { Rect, SheetRef } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { PivotReading } from '../../workbook/pivot-records.ts'

/** A formula, or what a name, a chart or the like is called. */
export type Reader = Cell | string

interface Meant {
  readonly reading: PivotReading
  /** The cells tell it by themselves. */
  readonly isSaid: boolean
  readonly by: SheetRef[]
  readonly records: Set<string>
  /** Something else means it, too. */
  hasOthers: boolean
}

export class Readings {
  /** By the cells that are read, and by what they stand for. */
  private readonly found = new Map<string, Map<string, Meant>>()

  /** Notes what some cells stand for to a reader; to all other readers where none is given. */
  add(name: string, reading: PivotReading, reader: Reader | null, isSaid = false): void {
    let meanings = this.found.get(name)
    if (!meanings) this.found.set(name, (meanings = new Map()))
    let meant = meanings.get(reading.means)
    if (!meant) meanings.set(reading.means, (meant = { reading, isSaid, by: [], records: new Set(), hasOthers: false }))
    if (reader === null) meant.hasOthers = true
    else if (typeof reader === 'string') meant.records.add(reader)
    else meant.by.push(cellAt(reader))
  }

  /** All that the cells don't tell by themselves. */
  list(): PivotReading[] {
    return [...this.found.values()].flatMap(meanings => {
      const all = [...meanings.values()]
      if (all.length === 1) return all.flatMap(({ reading, isSaid }) => (isSaid ? [] : [reading]))
      return all.flatMap(({ reading, by, records, hasOthers }) => [
        ...(by.length + records.size > 0 ? [{ ...reading, by, records: [...records] }] : []),
        ...(hasOthers ? [reading] : []),
      ])
    })
  }
}

const cellAt = ({ sheet, r, c }: Cell): Rect & { s: number } => ({ s: sheet.uid, r1: r, c1: c, r2: r, c2: c })
