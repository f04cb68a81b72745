// What charts, sparklines, maps and shapes with the text of a cell do when a block of cells moves: they go on showing the
// same cells, and the sparklines in the block go with it. References that only reach into the block stay, as those of
// formulas do.

import { contains, holdsCell, movedBy, WHOLE_SHEET } from '../../core/rects.ts'
import type { DrawingObject } from '../../drawing/records.ts'
import type { Rect, SheetRef } from '../../types.ts'
import { cellShapes } from '../../workbook/cell-text.ts'
import { chartReferences } from '../../workbook/chart-references.ts'
import { type MapCells, moveMaps } from '../../workbook/map-reference.ts'
import { copyOf, isRect } from '../../workbook/plain-data.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** The references of a sheet's charts, sparklines and shapes that read only cells of a block. */
function readersOn(own: Sheet, sheet: Sheet, block: Rect): SheetRef[] {
  const references = [
    ...own.charts.flatMap(chartReferences),
    ...own.sparklines.flatMap(({ src, dates }) => [src, dates]),
    ...[...cellShapes(own.objects as DrawingObject[])].map(({ textCell }) => textCell),
  ]
  return references.filter((ref): ref is SheetRef => {
    if (!isRect(ref)) return false
    const { s, cells } = ref as SheetRef
    if ((s ?? own.uid) !== sheet.uid) return false
    return cells ? cells.every(([r, c]) => holdsCell(block, r, c)) : contains(block, ref)
  })
}

/** Whether a map among some objects would follow. */
function hasMap(objects: readonly DrawingObject[], moved: (cells: MapCells) => MapCells | null): boolean {
  let found = false
  moveMaps(objects, cells => {
    found ||= moved(cells) !== null
    return null
  })
  return found
}

/** Has what shows cells follow a block that moved to another place on its sheet. */
export function moveDrawn(sheet: Sheet, block: Rect, dr: number, dc: number): void {
  const { wb } = sheet
  const target = movedBy(block, dr, dc)
  for (const own of wb.sheets) {
    const readers = readersOn(own, sheet, block).filter(ref => contains(WHOLE_SHEET, movedBy(ref, dr, dc)))
    const objects = own.objects as DrawingObject[]
    const mapCells = ({ sheet: name, rect }: MapCells): MapCells | null => {
      const now = movedBy(rect, dr, dc)
      const follows = (name ?? own.name) === sheet.name && contains(block, rect) && contains(WHOLE_SHEET, now)
      return follows ? { sheet: name, rect: now } : null
    }
    if (readers.length === 0 && !hasMap(objects, mapCells)) continue
    if (own !== sheet) {
      const { charts, sparklines } = own
      wb.journal?.push({ uid: own.uid, records: copyOf({ charts, sparklines, objects: own.objects }) })
    }
    moveMaps(objects, mapCells)
    for (const ref of readers) {
      Object.assign(ref, movedBy(ref, dr, dc))
      if (ref.cells) ref.cells = ref.cells.map(([r, c]) => [r + dr, c + dc])
    }
  }
  if (sheet.sparklines.length === 0) return
  const moving = sheet.sparklines.filter(({ r, c }) => holdsCell(block, r, c))
  const staying = sheet.sparklines.filter(({ r, c }) => !holdsCell(block, r, c) && !holdsCell(target, r, c))
  const moved = moving.map(sparkline => ({ ...sparkline, r: sparkline.r + dr, c: sparkline.c + dc }))
  sheet.sparklines = [...staying, ...moved.filter(({ r, c }) => holdsCell(WHOLE_SHEET, r, c))]
}
