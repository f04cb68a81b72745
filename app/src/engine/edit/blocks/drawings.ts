// Charts and objects that lie within moved or copied cells, and go along with them.
import { MAX_COLS } from '../../core/index.ts'
import { contains, overlaps, rectAround } from '../../core/rects.ts'
import { newChartId } from '../../drawing/chart/new-chart.ts'
import { isSideways } from '../../drawing/covered.ts'
import {
  cellsInRow,
  cellsOfRow,
  forgetLeftCells,
  fullSizeOf,
  liesWithin,
  moveWithCells,
  placementOf,
  type Size,
} from '../../drawing/follow-cells.ts'
import { placesNow, placesOf, type SheetPlaces } from '../../drawing/pixel-places.ts'
import type { Chart, DrawingObject, Drawn } from '../../drawing/records.ts'
import { nextZ, objectsOf } from '../../drawing/shape/order.ts'
import { renew } from '../../drawing/ties.ts'
import type { Rect } from '../../types.ts'
import { chartReferences } from '../../workbook/chart-references.ts'
import { BlockMove, followReference, type Movement, NewHome } from '../../workbook/movement.ts'
import { followInObjects } from '../../workbook/object-moves.ts'
import { copyOf } from '../../workbook/plain-data.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { renameSlicerTable } from '../../workbook/table-followers.ts'
import { addObjects, freeName, newId } from '../objects/adding.ts'
import { showsData } from '../room.ts'

export interface Drawings {
  readonly charts: readonly Chart[]
  readonly objects: readonly DrawingObject[]
}
const NO_DRAWINGS: Drawings = { charts: [], objects: [] }

const isNone = ({ charts, objects }: Drawings): boolean => charts.length + objects.length === 0

/**
 * Whether a drawing may begin in a rectangle, by the cells that its record names. Where it lies is only measured then:
 * sheets have thousands of photos, and each run of rows asks for its own.
 */
function mayBeginIn({ r1, c1, r2, c2 }: Rect, drawn: Drawn): boolean {
  const isNear = (r: number, c: number): boolean => r > r1 - 2 && r < r2 + 1 && c > c1 - 2 && c < c2 + 1
  const { anchor, over, rot } = drawn
  const isTurned = typeof rot === 'number' && isSideways(rot)
  return isNear(anchor.r, anchor.c) || (over !== undefined && isNear(over.r1, over.c1)) || isTurned
}

/**
 * The cells by which a drawing belongs to those of its row; null when it lies over several rows. Photos are often wider
 * than the column that they are put into: this one counts.
 */
function homeOf(places: SheetPlaces, drawn: Drawn): Rect | null {
  const under = cellsInRow(places, drawn)
  return under && drawn.kind === 'pic' ? { ...under, c2: under.c1 } : under
}

/**
 * The same where cells make room or close up: controls go with the cells that they are linked to. Sorted records change
 * places under them.
 */
export function homeWhereCellsShift(places: SheetPlaces, drawn: Drawn): Rect | null {
  const under = drawn.kind === 'control' ? cellsOfRow(places, drawn) : null
  return under ? { ...under, c2: under.c1 } : homeOf(places, drawn)
}

/** Those that belong to the cells of a rectangle and move with them; the records are those of the sheet. */
export function drawingsIn(sheet: Sheet, rect: Rect): Drawings {
  const isNear = (drawn: Drawn): boolean => mayBeginIn(rect, drawn)
  const [charts, objects] = [sheet.charts.filter(isNear), objectsOf(sheet).filter(isNear)]
  if (charts.length + objects.length === 0) return NO_DRAWINGS
  const places = placesOf(sheet)
  const isIn = (drawn: Drawn): boolean => {
    if (placementOf(drawn) === 'absolute') return false
    const home = homeOf(places, drawn)
    return home ? contains(rect, home) : liesWithin(places, drawn, rect)
  }
  return { charts: charts.filter(isIn), objects: objects.filter(isIn) }
}

/** The sizes that drawings among hidden cells have when these show. */
type FullSizes = ReadonlyMap<Drawn, Size | undefined>
function fullSizes(sheet: Sheet, drawings: readonly Drawn[]): FullSizes {
  const places = placesNow(sheet)
  return new Map(drawings.map(drawn => [drawn, fullSizeOf(places, drawn)]))
}

/** Drawings whose cells are going to move. */
export interface GoingDrawings extends Drawings {
  readonly sizes: FullSizes
}

/** The drawings that go with a rectangle. It comes before rows and columns change their sizes. */
export function drawingsToMove(sheet: Sheet, rect: Rect): GoingDrawings {
  const going = drawingsIn(sheet, rect)
  const all = [...going.charts, ...going.objects]
  if (all.length > 0) forgetLeftCells(placesNow(sheet), all)
  return { ...going, sizes: all.length > 0 ? fullSizes(sheet, all) : new Map() }
}

/** Has drawings that stand on `own`, or come there, follow the cells that they refer to. */
function follow({ charts, objects }: Drawings, movement: Movement, own: Sheet): void {
  for (const chart of charts) for (const ref of chartReferences(chart)) followReference(ref, movement, own)
  followInObjects(objects, movement, own)
}

/** Puts drawings over the cells that are some rows down and columns to the right of those under them. */
function shift(drawings: readonly Drawn[], sizes: FullSizes, to: Sheet, dr: number, dc: number): void {
  const now = placesNow(to)
  for (const drawn of drawings) moveWithCells(drawn, dr, dc, now, sizes.get(drawn))
}

/** Takes the pictures of other rows away that new ones come to lie on: their cells are replaced, too. */
function replacePictures(sheet: Sheet, coming: readonly DrawingObject[]): void {
  const places = placesOf(sheet)
  const taken = coming.flatMap(o => cellsInRow(places, o) ?? [])
  if (taken.length === 0) return
  const rows = { ...rectAround(taken), c1: 0, c2: MAX_COLS - 1 }
  const own = new Set(coming)
  const isReplaced = (o: DrawingObject): boolean => {
    const under = own.has(o) || !mayBeginIn(rows, o) ? null : cellsInRow(places, o)
    return under !== null && taken.some(cells => overlaps(cells, under))
  }
  sheet.objects = objectsOf(sheet).filter(o => !isReplaced(o))
}

/**
 * Call it before pictures that belong to their rows go to others, and what it returns when they are there. Over several
 * rows they would belong to none: where one has no room, its new row gets the height of the old one.
 */
export function keepInRows(sheet: Sheet, objects: readonly DrawingObject[] = objectsOf(sheet)): (to: Sheet) => void {
  const places = objects.length > 0 ? placesOf(sheet) : null
  const rows = objects.flatMap(o => {
    const under = places && cellsInRow(places, o)
    return under ? [{ o, height: sheet.rowHeights.get(under.r1) ?? sheet.defaultRowH }] : []
  })
  return to => {
    const now = rows.length > 0 ? placesOf(to) : null
    const tooLow = rows.filter(({ o }) => now && !cellsInRow(now, o))
    for (const { o, height } of tooLow) {
      const { r } = o.anchor
      if (height <= (to.rowHeights.get(r) ?? to.defaultRowH)) continue
      to.rowHeights.set(r, height)
      to.autoRows.delete(r)
    }
  }
}

function put({ charts, objects }: Drawings, sheet: Sheet): void {
  for (const chart of charts) {
    chart.z = nextZ(sheet)
    if (sheet.charts.some(({ name }) => name === chart.name)) chart.name = freeName(sheet, 'Chart')
    sheet.charts.push(chart)
  }
  addObjects(sheet, objects, ({ kind }) => kind.charAt(0).toUpperCase() + kind.slice(1))
}

/** Moves drawings with the cells under them. What they refer to follows afterwards, like anything on a sheet. */
export function moveDrawings(going: GoingDrawings, { sheet, to, dr, dc }: BlockMove): void {
  if (isNone(going)) return
  const keep = keepInRows(sheet, going.objects)
  shift([...going.charts, ...going.objects], going.sizes, to, dr, dc)
  keep(to)
  replacePictures(to, going.objects)
  if (to === sheet) return
  follow(going, new NewHome(sheet, to), sheet)
  sheet.charts = sheet.charts.filter(chart => !going.charts.includes(chart))
  sheet.objects = sheet.objects.filter(o => !going.objects.includes(o as DrawingObject))
  put(going, to)
}

/** Drawings as they were when their cells were copied. */
export interface CopiedDrawings {
  readonly sheet: Sheet
  readonly rect: Rect
  readonly drawings: Drawings
}

export function copyDrawings(sheet: Sheet, rect: Rect): CopiedDrawings {
  const drawings = copyOf(drawingsIn(sheet, rect))
  if (!isNone(drawings)) forgetLeftCells(placesNow(sheet), [...drawings.charts, ...drawings.objects])
  return { sheet, rect, drawings }
}

/**
 * Puts copies of drawings over copied cells. They refer to the copied cells where those came along, and else to the
 * same ones as before. Slicers come along with their tables, whose copies have the names that `tables` says.
 */
export function pasteDrawings(
  { sheet, rect, drawings }: CopiedDrawings,
  to: Sheet,
  at: CellPos,
  tables: ReadonlyMap<string, string>,
): void {
  if (isNone(drawings)) return
  const { charts, objects } = copyOf(drawings)
  const isBound = (o: DrawingObject): boolean => o.kind === 'slicer' || o.kind === 'timeline'
  const tableOf = (o: DrawingObject): string | undefined =>
    o.kind === 'slicer' ? o.src.table?.toLowerCase() : undefined
  const coming = { charts, objects: objects.filter(o => !isBound(o) || tables.has(tableOf(o) ?? '')) }
  for (const chart of charts) chart.id = newChartId()
  renew(coming.objects, newId)
  for (const o of coming.objects) {
    const table = tableOf(o)
    if (table !== undefined) renameSlicerTable(o, table, tables.get(table)!)
  }
  const movement = new BlockMove(sheet, rect, to, at)
  // Cells that are pasted over themselves have their drawings.
  if (to === sheet && movement.dr === 0 && movement.dc === 0) return
  if (to !== sheet) follow(coming, new NewHome(sheet, to), sheet)
  follow(coming, movement, to)
  const all = [...charts, ...coming.objects]
  const keep = keepInRows(sheet, coming.objects)
  shift(all, fullSizes(sheet, all), to, movement.dr, movement.dc)
  keep(to)
  replacePictures(to, coming.objects)
  put(coming, to)
}

/** A list with the columns beside it in which only pictures can be: its rows have no other cells there. */
export function withPicturesBeside(sheet: Sheet, list: Rect): Rect {
  const { c1, c2 } = list
  const isBlank = (c: number): boolean => c >= 0 && c < MAX_COLS && !showsData(sheet, { ...list, c1: c, c2: c })
  return { ...list, c1: isBlank(c1 - 1) ? c1 - 1 : c1, c2: isBlank(c2 + 1) ? c2 + 1 : c2 }
}

/**
 * Has the pictures in a block that belong to their rows go with these. `move` says how far the cells of one go, and
 * null when they are deleted. Comes before rows change their heights. True when there are any.
 */
export function movePictures(
  sheet: Sheet,
  block: Rect,
  move: (home: Rect, o: DrawingObject) => { dr: number; dc: number } | null,
  homeIn: (places: SheetPlaces, drawn: Drawn) => Rect | null = homeOf,
): boolean {
  const objects = objectsOf(sheet)
  if (objects.length === 0) return false
  const places = placesOf(sheet)
  const gone = new Set<DrawingObject>()
  const moved: (() => void)[] = []
  for (const o of objects) {
    const home = homeIn(places, o)
    if (!home || !contains(block, home)) continue
    const by = move(home, o)
    forgetLeftCells(places, [o])
    const sizes = fullSizes(sheet, [o])
    if (by) moved.push(() => shift([o], sizes, sheet, by.dr, by.dc))
    else gone.add(o)
  }
  for (const go of moved) go()
  if (gone.size > 0) sheet.objects = objects.filter(o => !gone.has(o))
  return moved.length + gone.size > 0
}
