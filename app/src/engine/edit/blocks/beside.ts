// What stands in cells beside their contents and formats: notes, links and sparklines. Wherever cells are moved, copied,
// filled or deleted, these go with them.
import { KC, KEY, KR } from '../../core/index.ts'
import { areaOf, holdsCell, holdsKey, WHOLE_SHEET } from '../../core/rects.ts'
import type { Rect, SheetRef } from '../../types.ts'
import { seenFrom } from '../../workbook/movement.ts'
import { copyOf } from '../../workbook/plain-data.ts'
import type { CellNote, SparklineRecord } from '../../workbook/records.ts'
import { linkThrough } from '../../workbook/rule-formulas.ts'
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

/** Puts it on a sheet, some rows down and columns to the right of where it was; what would lie beyond its end is dropped. */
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
