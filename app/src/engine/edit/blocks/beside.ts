// What stands in cells beside their contents and formats: notes, links and sparklines. Wherever cells are moved,
// copied, filled or deleted, these go with them.
import { KC, KEY, KR } from '../../core/index.ts'
import { areaOf, contains, holdsCell, holdsKey, movedBy, WHOLE_SHEET } from '../../core/rects.ts'
import type { Rect, SheetRef } from '../../types.ts'
import { seenFrom } from '../../workbook/movement.ts'
import { copyOf } from '../../workbook/plain-data.ts'
import type { CellNote, SparklineRecord } from '../../workbook/records.ts'
import { linkThrough } from '../../workbook/rule-formulas.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** Notes and links by the keys of their cells. */
export interface Beside {
  readonly notes: readonly (readonly [key: number, note: CellNote])[]
  readonly links: readonly (readonly [key: number, target: string])[]
  readonly sparklines: readonly SparklineRecord[]
}

/** Keys of a map's cells inside a rectangle. */
export function keysIn(map: Pick<ReadonlyMap<number, unknown>, 'size' | 'keys' | 'has'>, rect: Rect): number[] {
  if (map.size <= areaOf(rect)) return [...map.keys()].filter(key => holdsKey(rect, key))
  const keys: number[] = []
  for (let r = rect.r1; r <= rect.r2; r++) {
    for (let c = rect.c1; c <= rect.c2; c++) if (map.has(KEY(r, c))) keys.push(KEY(r, c))
  }
  return keys
}

const entriesIn = <T>(map: ReadonlyMap<number, T>, rect: Rect): (readonly [number, T])[] =>
  keysIn(map, rect).map(key => [key, map.get(key)!] as const)

/** What stands in the cells of a rectangle; the records are those of the sheet. */
export const besideIn = ({ comments, links, sparklines }: Sheet, rect: Rect): Beside => ({
  notes: entriesIn(comments, rect),
  links: entriesIn(links, rect),
  sparklines: sparklines.filter(({ r, c }) => holdsCell(rect, r, c)),
})

/** Takes it off the sheet. */
export function clearBeside(sheet: Sheet, rect: Rect): void {
  for (const map of [sheet.comments, sheet.links]) for (const key of keysIn(map, rect)) map.delete(key)
  if (sheet.sparklines.some(({ r, c }) => holdsCell(rect, r, c))) {
    sheet.sparklines = sheet.sparklines.filter(({ r, c }) => !holdsCell(rect, r, c))
  }
}

/**
 * Puts it on a sheet, some rows down and columns to the right of where it was; what would lie beyond its end is
 * dropped.
 */
export function putBeside({ notes, links, sparklines }: Beside, sheet: Sheet, dr: number, dc: number): void {
  const put = <T>(map: Map<number, T>, entries: readonly (readonly [number, T])[]): void => {
    for (const [key, entry] of entries) {
      const [r, c] = [KR(key) + dr, KC(key) + dc]
      if (holdsCell(WHOLE_SHEET, r, c)) map.set(KEY(r, c), entry)
    }
  }
  put(sheet.comments, notes)
  put(sheet.links, links)
  const moved = sparklines
    .map(sparkline => ({ ...sparkline, r: sparkline.r + dr, c: sparkline.c + dc }))
    .filter(({ r, c }) => holdsCell(WHOLE_SHEET, r, c))
  if (moved.length > 0) sheet.sparklines = [...sheet.sparklines, ...moved]
}

/** The same things as they are kept on another sheet: they go on meaning the same cells. */
export function besideSeenFrom({ notes, links, sparklines }: Beside, from: Sheet, to: Sheet): Beside {
  const named = (ref: SheetRef): SheetRef => ({ ...ref, s: ref.s ?? from.uid })
  return {
    notes,
    links: links.map(([key, target]) => [key, linkThrough(target, tree => seenFrom(tree, from, to))] as const),
    sparklines: sparklines.map(sparkline => ({
      ...copyOf(sparkline),
      src: named(sparkline.src),
      ...(sparkline.dates && { dates: named(sparkline.dates) }),
    })),
  }
}

/** What a copied sparkline reads: the cells that are beside it there as the others are here. Null off the sheet. */
function besideCopy(ref: SheetRef, from: Sheet, to: Sheet, dr: number, dc: number): SheetRef | null {
  const area = movedBy(ref, dr, dc)
  if (!contains(WHOLE_SHEET, area)) return null
  const cells = ref.cells?.map(([r, c]): [number, number] => [r + dr, c + dc])
  const { s } = ref
  return { ...area, ...(cells && { cells }), ...(s != null && { s: s === from.uid ? to.uid : s }) }
}

/**
 * Copies of the sparklines of a block, as they stand where it is copied to. Each reads the cells beside it, as a
 * formula would; the days that several have in common stay the same unless they come along.
 */
export function copiedSparklines(
  sparklines: readonly SparklineRecord[],
  { sheet: from, rect }: { sheet: Sheet; rect: Rect },
  to: Sheet,
  at: CellPos,
  transposed: boolean,
): SparklineRecord[] {
  const [dr, dc] = [at.r - rect.r1, at.c - rect.c1]
  const turned = ({ r1, c1, r2, c2 }: Rect): Rect => ({
    r1: at.r + c1 - rect.c1,
    c1: at.c + r1 - rect.r1,
    r2: at.r + c2 - rect.c1,
    c2: at.c + r2 - rect.r1,
  })
  const isAlong = (ref: SheetRef): boolean => (ref.s ?? from.uid) === from.uid && contains(rect, ref)
  const readBy = (ref: SheetRef): SheetRef | null => {
    if (!transposed) return besideCopy(ref, from, to, dr, dc)
    return isAlong(ref) && !ref.cells ? { ...turned(ref), s: to.uid } : null
  }
  return sparklines.flatMap(({ r, c, src, dates, ...look }) => {
    const place = transposed ? turned({ r1: r, c1: c, r2: r, c2: c }) : { r1: r + dr, c1: c + dc }
    const now = readBy(src)
    const days = dates && (isAlong(dates) ? readBy(dates) : { ...dates, s: dates.s ?? from.uid })
    if (!now || !holdsCell(WHOLE_SHEET, place.r1, place.c1)) return []
    return [{ ...copyOf(look), r: place.r1, c: place.c1, src: now, ...(days && { dates: days }) }]
  })
}
