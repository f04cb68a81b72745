// A logo may stand on every sheet, and its text can have millions of letters. Records hold such a picture once, in a
// list of the workbook; the objects that show it name its place there.
import { isRecord } from './plain-data.ts'
import type { Sheet } from './sheet.ts'

/** Shorter texts are not worth a look-up. */
const LONG = 1000
const PLACE = /^picture:(\d+)$/

/** A text that may be a picture, where it stands in a record. */
class PictureText {
  private readonly holder: { [key: string]: unknown }
  private readonly key: string

  constructor(holder: { [key: string]: unknown }, key: string) {
    this.holder = holder
    this.key = key
  }
  get src(): string {
    return String(this.holder[this.key] ?? '')
  }
  set src(text: string) {
    this.holder[this.key] = text
  }
}

/** The parts of a file that are kept with an object. */
function* partsIn(rels: unknown): Generator<PictureText> {
  for (const rel of Array.isArray(rels) ? rels : []) {
    const part: unknown = isRecord(rel) && rel.part
    if (!isRecord(part)) continue
    if (isRecord(part.packed)) yield new PictureText(part.packed, 'data')
    yield* partsIn(part.rels)
  }
}

/** What may hold the pictures of objects, at any depth of groups. */
function* picturesIn(objects: unknown): Generator<PictureText> {
  for (const o of Array.isArray(objects) ? objects : []) {
    if (!isRecord(o)) continue
    if (o.kind === 'pic') yield new PictureText(o, 'src')
    if (o.photo) yield new PictureText(o, 'photo')
    if (isRecord(o.kept) && isRecord(o.kept.element)) yield* partsIn(o.kept.element.rels)
    yield* picturesIn(o.children)
  }
}

/** Takes the pictures that several objects of saved sheets show out of them; gives the list that holds them now. */
export function takeShared(sheets: readonly { objects?: unknown }[]): string[] {
  const shownBy = new Map<string, PictureText[]>()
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
