// Makes pictures from equations, diagrams and the like, and keeps them as they should be: what is edited is drawn first
// and then stored with its new picture in one step, so that undo brings back both.
import type { Size } from '../../../engine/drawing/follow-cells.ts'
import type { Drawn, PictureObject } from '../../../engine/drawing/records.ts'
import { accentsOf } from '../../../engine/drawing/rich/index.ts'
import {
  KEEPS_SHAPE,
  payloadOf,
  type RichData,
  type RichPayload,
  type RichType,
  richIn,
} from '../../../engine/drawing/rich/payload.ts'
import { cropOf, wholeBox } from '../../../engine/drawing/shape/crop.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { madeFor, matchOf, renderRich, wholeSize } from './painting.ts'

/** What names of new ones begin with. */
const LABELS: { readonly [type in RichType]: string } = {
  equation: 'Equation',
  smartart: 'Diagram',
  map: 'Map',
  signature: 'Signature Line',
  embed: 'Object',
  model3d: '3D Model',
}

/** A short text that differs when a long one does. */
function digest(text: string): string {
  let [a, b] = [0x811c9dc5, 0x1000193]
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    a = Math.imul(a ^ code, 0x01000193)
    b = Math.imul(b ^ code, 0x85ebca6b)
  }
  return ((a >>> 0) * 2 ** 21 + (b >>> 11)).toString(36)
}

/** What a picture shows of the cells and the theme, in short; nothing for those that show neither. */
function shownBy(app: App, sheet: Sheet, payload: RichPayload): string | undefined {
  if (payload.type !== 'map' && payload.type !== 'smartart') return undefined
  const accents = accentsOf(app.wb.theme)
  if (payload.type === 'smartart') return digest(accents.join())
  const { region, data } = matchOf(payload.data, sheet, app.version)
  return digest(JSON.stringify([accents[0], region, ...data]))
}

/** The record of what a picture is made from, with what it shows now. */
function recordOf(app: App, sheet: Sheet, { type, data }: { type: string; data: object }): PictureObject['rich'] {
  const rich = { type, data }
  const payload = payloadOf({ kind: 'pic', rich })
  const shows = payload && shownBy(app, sheet, payload)
  return shows === undefined || shows === null ? rich : { type, data: { ...data, shows } }
}

/** Counts the pictures that were begun, by the ids of their objects: of several, only the last one is stored. */
const begun = new Map<string, number>()

const pictureIn = (app: App, sheet: Sheet, id: string): PictureObject | null => {
  const found = app.wb.sheets.includes(sheet) ? app.findObj(id, sheet) : null
  return found?.kind === 'pic' ? found : null
}

/** Draws a picture again without a step to undo: what it was made from stays the same. */
async function redraw(app: App, sheet: Sheet, o: PictureObject): Promise<void> {
  const { id, rich } = o
  const number = (begun.get(id) ?? 0) + 1
  begun.set(id, number)
  const now = rich && recordOf(app, sheet, rich as { type: string; data: object })
  const { src } = await renderRich({ ...o, ...(now && { rich: now }) }, { app, sheet })
  if (!app.wb.sheets.includes(sheet) || begun.get(id) !== number) return
  // Undo and edits put other records in its place: they get their picture in their own time. Copies of a group have
  // members with the same ids.
  const current = richIn(app.objList(sheet)).filter(other => other.id === id && other.rich === rich)
  if (current.length === 0) return
  for (const picture of current) Object.assign(picture, { src }, now && { rich: now })
  app.version++
  app.grid.invalidate()
}

/** Whether a picture was made for a size, which may be rounded. */
const isFor = (made: Size, { w, h }: Size): boolean => Math.abs(made.w - w) <= 1 && Math.abs(made.h - h) <= 1

/** Whether a picture was made for another size than its frame has. Among hidden cells it waits for these. */
function isStretched(o: PictureObject): boolean {
  if (o.over) return false
  const made = madeFor(o.src)
  return made !== null && !isFor(made, wholeSize(o))
}

/**
 * The frame of a new picture that is as much larger or smaller than made as the one before it, and of which as much is
 * cut off.
 */
function inProportion(o: PictureObject, size: Size): Size {
  const made = madeFor(o.src)
  if (!made) return size
  const whole = wholeBox({ x: 0, y: 0, w: o.w, h: o.h }, cropOf(o))
  const scale = isFor(made, whole) ? 1 : Math.min(whole.w / made.w, whole.h / made.h)
  const length = (side: 'w' | 'h'): number => Math.max(1, Math.round((size[side] * scale * o[side]) / whole[side]))
  return { w: length('w'), h: length('h') }
}

/** What could not be drawn; it isn't tried again. */
const failed = new WeakSet<object>()

/** Draws those of a sheet's pictures again that no longer show their cells, the theme or their size. */
export async function keepCurrent(app: App, sheet: Sheet, pictures: readonly PictureObject[]): Promise<void> {
  const drawn: Promise<void>[] = []
  for (const o of pictures) {
    const payload = payloadOf(o)
    if (!payload || !o.rich || failed.has(payload)) continue
    const isResized = payload.type !== 'equation' && isStretched(o)
    const shows = shownBy(app, sheet, payload)
    const before = 'shows' in payload.data ? payload.data.shows : undefined
    if (isResized || (before !== undefined && shows !== before)) {
      const done = redraw(app, sheet, o).catch(failure => {
        failed.add(payload)
        console.error(failure)
      })
      drawn.push(done)
    }
    // Saved without a note: the picture counts as right.
    else if (shows !== before) o.rich = recordOf(app, sheet, o.rich as { type: string; data: object })
  }
  await Promise.all(drawn)
}

export const refreshing = {
  /** Has all pictures show their cells as they are now, also on sheets that weren't shown since these changed. */
  async refreshPictures(this: App): Promise<void> {
    await Promise.all(this.wb.sheets.map(sheet => keepCurrent(this, sheet, richIn(this.objList(sheet)))))
  },

  /**
   * Adds a picture made from something, in a size, as one step; equations have their own size. Fails with a sentence
   * when it can't be drawn, and adds nothing. It lies beside the cells that it shows, if any, else at the active cell.
   */
  async addRich<T extends RichType>(
    this: App,
    type: T,
    data: RichData[T],
    w: number,
    h: number,
    label: string,
    cells?: Rect,
  ): Promise<PictureObject> {
    const { sheet } = this
    const o: PictureObject = {
      id: '',
      kind: 'pic',
      src: '',
      rich: recordOf(this, sheet, { type, data }),
      lockAspect: KEEPS_SHAPE.has(type),
      placement: 'oneCell',
      ...this.placeAtActive(w, h),
      ...(cells && { anchor: this.placeBeside(cells, w, h) }),
    }
    const { src, size } = await renderRich(o, { app: this, sheet })
    const name = `${LABELS[type]} ${this.objList().length + 1}`
    const added = this.addObject({ ...o, ...size, src, name }, label)
    if (cells) this.showWhole(added)
    return added
  },

  /**
   * Draws a picture from new data and stores both as one step. Fails with a sentence when it can't be drawn, and
   * changes nothing.
   */
  async refreshRich<T extends RichType>(this: App, o: Drawn, label: string, type: T, data: RichData[T]): Promise<void> {
    const { sheet } = this
    const current = pictureIn(this, sheet, o.id)
    if (!current) return
    const rich = recordOf(this, sheet, { type, data })
    const { src, size } = await renderRich({ ...current, ...(rich && { rich }) }, { app: this, sheet })
    if (this.sheet !== sheet || !pictureIn(this, sheet, o.id)) return
    const frame = size && inProportion(current, size)
    begun.set(o.id, (begun.get(o.id) ?? 0) + 1)
    this.drawingAct(label, () => {
      const now = pictureIn(this, sheet, o.id)
      if (now) Object.assign(now, { rich, src }, frame)
    })
  },

  /** Opens what a picture was made from; nothing for other pictures. */
  async editRich(this: App, o: Drawn): Promise<void> {
    const payload = payloadOf(o)
    if (!payload) return
    if (payload.type === 'embed') return this.openEmbed(payload.data)
    if (this.drawingsLocked([o])) return
    switch (payload.type) {
      case 'equation':
        return this.equationDialog(o)
      case 'smartart':
        return this.smartArtDialog(o)
      case 'map':
        return this.mapDialog(o)
      case 'signature':
        return this.signDialog(o)
      case 'model3d':
        return this.model3dDialog(o)
    }
  },
}
