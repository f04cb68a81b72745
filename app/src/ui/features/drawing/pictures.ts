// Pictures on the sheet: from files, from the clipboard, dropped onto the cells. They are kept as data addresses, and
// a drawing that could run scripts or call other computers loses those parts first: the workbook may go on to
// programs that are less careful.
import type { ClipContent } from '../../../../bridge.ts'
import { picturesIn } from '../../../engine/drawing/pictures.ts'
import { anchorAt } from '../../../engine/drawing/pixel-places.ts'
import type { DrawingObject, PictureObject } from '../../../engine/drawing/records.ts'
import { objectsOf } from '../../../engine/drawing/shape/order.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { Point } from '../../sheet/grid/index.ts'
import {
  forgetPictures,
  hasPictures,
  loadImageSize,
  type PickedPicture,
  pickPicture,
} from '../../sheet/painting/pictures.ts'
import { inputWaitsFor } from '../../widgets/early-keys.ts'
import { pagePoint } from './scene.ts'

/** Largest size of a new picture, in pixels at 100% zoom. */
const MOST = { w: 480, h: 360 }
const NO_PICTURE = 'That file is not a picture Quintabel can read.'

interface Size {
  w: number
  h: number
}

/** A picture's own size, smaller when it would cover the window. */
function fitted({ w, h }: Size): Size {
  const factor = Math.min(1, MOST.w / w, MOST.h / h)
  return { w: Math.max(1, Math.round(w * factor)), h: Math.max(1, Math.round(h * factor)) }
}

// ---- drawings in SVG ----

const UNSAFE = 'script, iframe, object, embed, foreignObject, handler, listener, link, meta, audio, video'
const isInside = (target: string): boolean => /^\s*(#|data:image\/(png|jpe?g|gif|webp|bmp)[;,])/i.test(target)
const CALLS = /@import|url\(\s*(?!['"]?\s*(#|data:image\/(png|jpe?g|gif|webp|bmp)[;,]))/i

/** An SVG drawing without scripts, event handlers and addresses outside itself; null when it is none. */
function safeSvg(text: string): string | null {
  const page = new DOMParser().parseFromString(text, 'image/svg+xml')
  const root = page.documentElement
  if (root.localName !== 'svg' || page.querySelector('parsererror')) return null
  for (const element of page.querySelectorAll(UNSAFE)) element.remove()
  for (const element of [root, ...root.querySelectorAll('*')]) {
    if (element.localName === 'style' && CALLS.test(element.textContent ?? '')) element.remove()
    for (const { name, value, localName } of [...element.attributes]) {
      const isCall = localName === 'href' || localName === 'src' ? !isInside(value) : CALLS.test(value)
      // Animations can write into attributes as well.
      const isWriter = localName === 'attributeName' && /^(on|(xlink:)?href$)/i.test(value)
      if (/^on/i.test(localName) || isCall || isWriter) element.removeAttribute(name)
    }
  }
  return new XMLSerializer().serializeToString(root)
}

const utf8 = new TextEncoder()
const toBase64 = (text: string): string =>
  btoa(Array.from(utf8.encode(text), byte => String.fromCharCode(byte)).join(''))

/** A picture as it may go into a workbook; null when it is none. */
export async function safePicture(source: string): Promise<string | null> {
  if (!/^data:image\//i.test(source)) return null
  if (!/^data:image\/svg/i.test(source)) return source
  const text = safeSvg(await (await fetch(source)).text())
  return text === null ? null : `data:image/svg+xml;base64,${toBase64(text)}`
}

/** A safe picture and its own size; null when it can't be read. */
async function sizedPicture(source: string): Promise<{ src: string; own: Size } | null> {
  const src = await safePicture(source).catch(() => null)
  const own = src === null ? null : await loadImageSize(src)
  return src === null || !own ? null : { src, own }
}

/** An object of another window with safe pictures; null when it is a picture that is none. */
export async function safeObject(o: DrawingObject): Promise<DrawingObject | null> {
  if (o.kind === 'group') {
    const children = await Promise.all(o.children.map(child => safeObject(child)))
    return { ...o, children: children.filter(child => child !== null) }
  }
  if (o.kind === 'shape' && o.photo !== undefined) return { ...o, photo: (await safePicture(o.photo)) ?? '' }
  if (o.kind !== 'pic') return o
  const src = await safePicture(o.src).catch(() => null)
  return src === null ? null : { ...o, src }
}

/** A file as a data address. */
function readAsAddress(file: Blob): Promise<string | null> {
  const reader = new FileReader()
  return new Promise(answer => {
    reader.addEventListener('load', () => answer(String(reader.result)))
    reader.addEventListener('error', () => answer(null))
    reader.readAsDataURL(file)
  })
}

/** Lets the user choose a picture; tells of a file that can't be read. */
async function choose(app: App): Promise<string | null> {
  const picked: PickedPicture = await pickPicture(app.api)
  if (!picked) return null
  if ('error' in picked) {
    await app.dialogs.alert(picked.error)
    return null
  }
  return picked.dataUrl
}

/** Milliseconds after a change until pictures that no sheet shows any more are forgotten. */
const TIDY = 5000

const tidying: {
  timer: ReturnType<typeof setTimeout> | null
  /** The version of the workbook for which there is nothing left to do. */
  version: number | null
} = { timer: null, version: null }

/** Forgets the pictures that are gone from all sheets, when there is time. */
function tidy(app: App): void {
  tidying.timer = null
  tidying.version = app.version
  const { sheets } = app.wb
  const shown = new Set(sheets.flatMap(sheet => [...picturesIn(objectsOf(sheet)), sheet.background?.src]))
  if (!forgetPictures(source => shown.has(source))) return
  tidying.version = null
  app.tidyPictures()
}

const operations = {
  /** Follows every paint: a workbook's photos take more memory than all else. */
  tidyPictures(this: App): void {
    if (tidying.timer || tidying.version === this.version || !hasPictures()) return
    tidying.timer = setTimeout(() => tidy(this), TIDY)
  },
  /**
   * Inserts a picture at the active cell, or with its corner at a point of the sheet, in a size or in its own; gives
   * the new object, or null when it can't be read.
   */
  async insertPictureFromSrc(
    this: App,
    source: string,
    size: Size | null = null,
    label = 'Insert Picture',
    at: Point | null = null,
  ): Promise<DrawingObject | null> {
    // Who pastes a picture and goes on elsewhere means the cell that was active.
    const read = await inputWaitsFor(sizedPicture(source))
    if (!read) {
      await this.dialogs.alert(NO_PICTURE)
      return null
    }
    const { src, own } = read
    // Drawings may have no size of their own.
    const { w, h } = size ?? fitted({ w: own.w || 200, h: own.h || 200 })
    const place = this.placeAtActive(w, h)
    const anchor = at ? anchorAt(this.sheet, at.x, at.y) : place.anchor
    // Sized with cells, it would lose its proportions as soon as a row gets higher.
    const looks = { lockAspect: true, placement: 'oneCell' } as const
    const picture: PictureObject = { id: '', kind: 'pic', src, ...looks, ...place, anchor }
    return this.addObject(picture, label)
  },
  async insertPicture(this: App): Promise<void> {
    if (this.drawingsLocked()) return
    const source = await choose(this)
    if (source) await this.insertPictureFromSrc(source)
  },
  /** Puts another picture in the place of the selected one, as wide and in its own proportions. */
  async changePicture(this: App): Promise<void> {
    const [first] = this.selectedObjs()
    if (first?.kind !== 'pic' || this.drawingsLocked([first])) return
    const { id } = first
    const source = await choose(this)
    if (!source) return
    const read = await sizedPicture(source)
    if (!read) {
      await this.dialogs.alert(NO_PICTURE)
      return
    }
    const { src, own } = read
    this.selectObjs([id])
    this.objAct('Change Picture', o => {
      if (o.kind !== 'pic') return
      o.src = src
      if (own.w > 0) o.h = Math.max(1, Math.round((o.w * own.h) / own.w))
      delete o.rich
      delete o.crop
      // Its file says how the old one was recoloured.
      delete o.kept
    })
  },

  /** Inserts the clipboard's picture when it holds nothing else; true when it did. */
  async pasteImageIfAny(this: App, { text, html, image, own }: Partial<ClipContent>): Promise<boolean> {
    if (!image || text || html) return false
    await this.insertPictureFromSrc(image, this.isOwnCopy(own) ? this.lastCopiedSize : null, 'Paste Picture')
    return true
  },

  /** Takes pictures that are dropped onto the cells; once per window. */
  takeDroppedPictures(this: App): void {
    const { grid } = this
    const picturesIn = (event: DragEvent): File[] =>
      [...(event.dataTransfer?.files ?? [])].filter(({ type }) => type.startsWith('image/'))
    const hasFiles = (event: DragEvent): boolean =>
      [...(event.dataTransfer?.items ?? [])].some(({ kind, type }) => kind === 'file' && type.startsWith('image/'))
    grid.wrap.addEventListener('dragover', event => {
      if (!hasFiles(event)) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy'
    })
    grid.wrap.addEventListener('drop', async event => {
      const files = picturesIn(event)
      if (files.length === 0) return
      event.preventDefault()
      if (this.drawingsLocked()) return
      const point = grid.pos(event)
      const at = grid.withPane(grid.paneAt(point.x, point.y), () => pagePoint(grid, point))
      for (const [i, file] of files.entries()) {
        const source = await readAsAddress(file)
        if (source)
          await this.insertPictureFromSrc(source, null, 'Insert Picture', { x: at.x + 16 * i, y: at.y + 16 * i })
      }
    })
  },
}
type Pictures = typeof operations
declare module '../../app.ts' {
  interface App extends Pictures {}
}

export function installPictures(app: typeof App): void {
  extend(app, operations)
}
