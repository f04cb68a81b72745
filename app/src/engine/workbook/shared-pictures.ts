// A logo may stand on every sheet, and its text can have millions of letters. Records hold such a picture once, in a
// list of the workbook; the objects that show it name its place there.
import { isRecord } from './plain-data.ts'
import type { Sheet } from './sheet.ts'

/** Shorter texts are not worth a look-up. */
const LONG = 1000
const PLACE = /^picture:(\d+)$/

/** What may hold the picture of an object, at any depth of groups. */
function* picturesIn(objects: unknown): Generator<{ src: string }> {
  if (!Array.isArray(objects)) return
  for (const o of objects) {
    if (!isRecord(o)) continue
    if (o.kind === 'pic' && typeof o.src === 'string') yield o as { src: string }
    yield* picturesIn(o.children)
  }
}

/** Takes the pictures that several objects of saved sheets show out of them; gives the list that holds them now. */
export function takeShared(sheets: readonly { objects?: unknown }[]): string[] {
  const shownBy = new Map<string, { src: string }[]>()
  for (const { objects } of sheets) {
    for (const picture of picturesIn(objects)) {
      if (picture.src.length < LONG) continue
      const others = shownBy.get(picture.src)
      if (others) others.push(picture)
      else shownBy.set(picture.src, [picture])
    }
  }
  const shared = [...shownBy].filter(([, pictures]) => pictures.length > 1)
  for (const [place, [, pictures]] of shared.entries()) {
    for (const picture of pictures) picture.src = `picture:${place}`
  }
  return shared.map(([source]) => source)
}

/** Gives the objects of sheets that were read their pictures back. */
export function returnShared(sheets: readonly Sheet[], shared: unknown): void {
  if (!Array.isArray(shared)) return
  for (const { objects } of sheets) {
    for (const picture of picturesIn(objects)) {
      const source: unknown = shared[Number(PLACE.exec(picture.src)?.[1] ?? -1)]
      if (typeof source === 'string') picture.src = source
    }
  }
}
