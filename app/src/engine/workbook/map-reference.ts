// The cells that a map shows, written as a text that names their sheet. It follows rows, columns and the sheet's name.
import { parseArea, rangeToString } from '../core/index.ts'
import { inApostrophes } from '../core/texts.ts'
import type { DrawingObject } from '../drawing/records.ts'
import type { Rect } from '../types.ts'
import { isRecord } from './plain-data.ts'

export interface MapCells {
  /** Name of the sheet; the one that the map lies on without. */
  sheet: string | null
  rect: Rect
}

/** The cells that a text such as 'My Sales'!A2:B20 means; null when it means none. */
export function parseMapRef(text: unknown): MapCells | null {
  const parts = typeof text === 'string' ? /^(?:'((?:[^']|'')+)'!|([^!]+)!)?([^!]+)$/.exec(text.trim()) : null
  if (!parts) return null
  const [, quoted, plain, range] = parts
  const rect = parseArea(range!)
  return rect && { sheet: quoted?.replaceAll("''", "'") ?? plain ?? null, rect }
}

/** Always quotes the sheet, as all maps do. */
export function mapRefText({ sheet, rect: { r1, c1, r2, c2 } }: MapCells): string {
  const cells = rangeToString(r1, c1, r2, c2)
  return sheet === null ? cells : `${inApostrophes(sheet)}!${cells}`
}

/** Gives the maps among some objects the cells that a function puts in the place of theirs; null leaves them. */
export function moveMaps(objects: readonly DrawingObject[], moved: (cells: MapCells) => MapCells | null): void {
  for (const o of objects) {
    if (o.kind === 'group' && Array.isArray(o.children)) moveMaps(o.children, moved)
    if (o.kind !== 'pic' || o.rich?.type !== 'map' || !isRecord(o.rich.data)) continue
    const cells = parseMapRef(o.rich.data.ref)
    const now = cells && moved(cells)
    if (now) o.rich = { ...o.rich, data: { ...o.rich.data, ref: mapRefText(now) } }
  }
}

/** Has the maps that show cells of a sheet follow its new name. */
export const renameInMaps = (objects: readonly DrawingObject[], from: string, to: string): void =>
  moveMaps(objects, ({ sheet, rect }) => (sheet === from ? { sheet: to, rect } : null))
