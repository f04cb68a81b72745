// Charts and sparklines over the result of an array formula go on with it: the result of FILTER has another length
// whenever its list or its conditions change.
import type { SheetRef } from '../types.ts'
import { pointReferences, shownReferences } from './chart-references.ts'
import { isRecord, isRect } from './plain-data.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

const sheetOf = (home: Sheet, { s }: SheetRef): Sheet | null =>
  s === null || s === undefined ? home : home.wb.sheetByUid(s)

/** The area of the array that a reference begins in; null outside of all. */
function areaAt(sheet: Sheet, { r1, c1 }: SheetRef): SheetRef | null {
  const owner = sheet.spills.size > 0 ? sheet.spillOwnerAt(r1, c1) : null
  return owner ? (sheet.spills.get(owner.key) ?? null) : null
}

const isRef = (ref: unknown): ref is SheetRef => isRect(ref) && !('cells' in ref)

/** Has references of something on the sheet `home` follow the arrays with which they end at the moment. */
export function tieToArrays(home: Sheet, refs: readonly unknown[]): void {
  for (const ref of refs.filter(isRef)) {
    const sheet = sheetOf(home, ref)
    const area = sheet && areaAt(sheet, ref)
    if (area && ref.r1 < ref.r2 && ref.r2 === area.r2) ref.follows = 'rows'
    else if (area && ref.r1 === ref.r2 && ref.c1 < ref.c2 && ref.c2 === area.c2) ref.follows = 'columns'
  }
}

/** Where a reference ends that follows an array; null when it stays as it is. */
function endOf(sheet: Sheet, ref: SheetRef): number | null {
  const isDown = ref.follows === 'rows'
  const area = areaAt(sheet, ref)
  if (area) return isDown ? area.r2 : area.c2
  // Results that were made values stay; of a single one, or none, only its place is left.
  const cell = sheet.getCell(ref.r1, ref.c1)
  return cell?.hasInput && !cell.isFormula ? null : isDown ? ref.r1 : ref.c1
}

function follow(home: Sheet, refs: readonly SheetRef[], around: unknown): void {
  for (const ref of refs) {
    const sheet = sheetOf(home, ref)
    const end = sheet && endOf(sheet, ref)
    const side = ref.follows === 'rows' ? 'r2' : 'c2'
    if (end === null || end === ref[side]) continue
    // The block from which a chart was made ends with its series.
    if (isRef(around) && around[side] === ref[side]) around[side] = end
    ref[side] = end
  }
}

const follows = (ref: unknown): ref is SheetRef => isRecord(ref) && ref.follows !== undefined && isRef(ref)

/** Has everything that shows the result of an array show all of it, after arrays have got other lengths. */
export function followArrays({ sheets }: Workbook): void {
  for (const home of sheets) {
    for (const chart of home.charts) {
      const refs = chart.series.flatMap(pointReferences).filter(follows)
      if (refs.length > 0) follow(home, refs, chart.range)
    }
    for (const { src, dates } of home.sparklines) {
      // Thousands of sparklines are looked at after every calculation.
      if (follows(src)) follow(home, [src], null)
      if (follows(dates)) follow(home, [dates], null)
    }
  }
}

/** The same references for all charts and sparklines of a workbook that was read. */
export function tieAllToArrays({ sheets }: Workbook): void {
  for (const home of sheets) {
    const { charts, sparklines } = home
    tieToArrays(
      home,
      charts.flatMap(chart => chart.series.flatMap(pointReferences)),
    )
    tieToArrays(home, shownReferences({ charts: [], sparklines }))
  }
}
