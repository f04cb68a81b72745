// What people gave to single cells of a query's data: notes and formats. A refresh leaves them in their cells, as it
// does with entries beside the data, and counts those whose records are elsewhere then.
import { KEY, KR } from '../../core/index.ts'
import { keysIn } from '../../edit/blocks/beside.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { Rect, Style, Table } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { mergeStyle } from '../../workbook/style.ts'
import type { LoadPlan } from './load-plan.ts'

/** The formats of a query's data, by the columns that it gives now. */
export interface Formats {
  /** What most cells of a column have. */
  readonly usual: readonly (Style | undefined)[]
  /** Those of other cells, by their keys. */
  readonly own: ReadonlyMap<number, Style | undefined>
}

/** How many cells of a column have each format. */
function countFormats(sheet: Sheet, c: number, r1: number, r2: number): Map<Style | undefined, number> {
  const counts = new Map<Style | undefined, number>()
  let last: Style | undefined
  let run = 0
  const close = (): void => {
    if (run > 0) counts.set(last, (counts.get(last) ?? 0) + run)
  }
  for (let r = r1; r <= r2; r++) {
    const cell = sheet.getCell(r, c)
    if (!cell) continue
    if (cell.style !== last) {
      close()
      last = cell.style
      run = 0
    }
    run++
  }
  close()
  return counts
}

/** The formats before a refresh. Queries may be told to keep none. */
export function readFormats({ query, cols, from }: LoadPlan, sheet: Sheet, table: Table): Formats {
  const [r1, r2] = [dataR1(table), dataR2(table)]
  const own = new Map<number, Style | undefined>()
  const usual = cols.map((_, i) => {
    const was = from[i]!
    if (was < 0) return undefined
    const c = table.c1 + was
    const counts = countFormats(sheet, c, r1, r2)
    // Between equals, the one that comes first.
    let [style, most] = [undefined as Style | undefined, 0]
    for (const [format, count] of counts) if (count > most) [style, most] = [format, count]
    if (query.keepFormat === false || counts.size < 2) return style
    // Texts with several lines have it by themselves.
    const wrapped = mergeStyle(style, { wrap: true })
    for (let r = r1; r <= r2; r++) {
      const cell = sheet.getCell(r, c)
      if (cell && cell.style !== style && cell.style !== wrapped) own.set(KEY(r, c), cell.style)
    }
    return style
  })
  return { usual, own }
}

/** Where more of the records have formats of their own, these are a pattern of the sheet and belong to no record. */
const MOST_MARKED = 0.25

/** How many cells with notes or formats of their own will stand in other records than before, or in none. */
export function countStrayedMarks(sheet: Sheet, data: Rect, formats: Formats, isOther: (r: number) => boolean): number {
  const marked = new Set(keysIn(sheet.comments, data))
  const rows = new Set(formats.own.keys().map(KR))
  if (rows.size <= Math.max(1, MOST_MARKED * (data.r2 - data.r1 + 1))) {
    for (const key of formats.own.keys()) marked.add(key)
  }
  return marked.values().reduce((sum, key) => sum + Number(isOther(KR(key))), 0)
}
