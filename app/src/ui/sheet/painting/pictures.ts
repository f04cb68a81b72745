// Pictures of a workbook: decoded once for the whole window, and picked from files.
import type { Bridge } from '../../../../bridge.ts'
import { isEndlessSvg } from '../../../engine/drawing/svg-size.ts'

interface CachedPicture {
  im: HTMLImageElement
  /** It can be painted; null while it loads, false when it can't be read. */
  ok: boolean | null
  /** Called once when it can. */
  waiting: (() => void)[]
  /** It was asked for since pictures were last forgotten. */
  isAsked: boolean
}

/** Pictures that were painted, by their source. */
const IMAGES = new Map<string, CachedPicture>()

/** Whether a source may be loaded: a workbook must not make the window call other computers. */
function isLocal(source: string): boolean {
  const { protocol, origin } = URL.parse(source, location.href) ?? { protocol: '', origin: '' }
  return protocol === 'data:' || protocol === 'blob:' || (origin !== 'null' && origin === location.origin)
}

/** The file in a data address; null for other sources. */
async function fileIn(source: string): Promise<Blob | null> {
  const [head, type = ''] = /^data:([^,]*);base64,/i.exec(source) ?? []
  if (head) return new Blob([Uint8Array.fromBase64(source.slice(head.length))], { type })
  return source.startsWith('data:') ? (await fetch(source)).blob() : null
}

const SVG = 'image/svg'
/** Pixels of the largest photos that cameras take; more would take gigabytes, however small their file is. */
const MOST_PIXELS = 300_000_000

/** The picture of a source; null when it is none that can be read, or would call another computer. */
async function decode(source: string): Promise<HTMLImageElement | null> {
  if (!isLocal(source)) return null
  // The browser keeps what it loads from a data address for good, long after the picture is gone.
  const file = await fileIn(source)
  if (file?.type.startsWith(SVG) && isEndlessSvg(await file.text())) return null
  const address = file && URL.createObjectURL(file)
  const image = new Image()
  const isLoaded = await new Promise<boolean>(answer => {
    image.addEventListener('load', () => answer(true))
    image.addEventListener('error', () => answer(false))
    image.src = address ?? source
  })
  if (address) URL.revokeObjectURL(address)
  return isLoaded && image.naturalWidth * image.naturalHeight <= MOST_PIXELS ? image : null
}

/** Pixels of a picture from which its first smaller copy is made. */
const LARGE = 1_000_000
const firstPixels = new WeakMap<HTMLImageElement, ImageBitmap>()

/**
 * The pixels of a large picture that was just loaded, for the code that paints it first, and closes them. The browser
 * keeps those that it decodes for an image itself, long after the picture is gone.
 */
export function takePixels(image: HTMLImageElement): ImageBitmap | null {
  const pixels = firstPixels.get(image) ?? null
  firstPixels.delete(image)
  return pixels
}

async function load(source: string, picture: CachedPicture): Promise<void> {
  const image = await decode(source).catch(() => null)
  if (image && image.naturalWidth * image.naturalHeight > LARGE) {
    const file = await fileIn(source).catch(() => null)
    const pixels = file && (await createImageBitmap(file).catch(() => null))
    if (pixels) firstPixels.set(image, pixels)
  }
  picture.ok = image !== null
  if (image) picture.im = image
  for (const call of picture.waiting.splice(0)) {
    try {
      call()
    } catch (failure) {
      // One painter's trouble is not that of the others.
      console.error(failure)
    }
  }
}

/** The picture of a source, or null until it has loaded; `loaded` is called once when it has, or can't be read. */
export function imageFor(source: string | null | undefined, loaded?: () => void): HTMLImageElement | null {
  if (!source) return null
  let picture = IMAGES.get(source)
  if (!picture) {
    picture = { im: new Image(), ok: null, waiting: [], isAsked: true }
    IMAGES.set(source, picture)
    void load(source, picture)
  }
  picture.isAsked = true
  if (picture.ok) return picture.im
  if (loaded && picture.ok === null && !picture.waiting.includes(loaded)) picture.waiting.push(loaded)
  return null
}

/** Resolves once a picture can be painted, or can never be. */
export const pictureReady = (source: string): Promise<void> =>
  new Promise(done => {
    if (imageFor(source, done) || isUnreadable(source)) done()
  })

/** Whether a source was asked for and can't be read. */
export const isUnreadable = (source: string): boolean => IMAGES.get(source)?.ok === false

export const hasPictures = (): boolean => IMAGES.size > 0

/**
 * Forgets pictures that are not shown any more and were not asked for since the last time. Those that come back, with
 * undo, load again. Returns whether some must be looked at again later.
 */
export function forgetPictures(isShown: (source: string) => boolean): boolean {
  let isLeft = false
  for (const [source, picture] of IMAGES) {
    if (isShown(source)) continue
    if (picture.isAsked) isLeft = true
    else IMAGES.delete(source)
    picture.isAsked = false
  }
  return isLeft
}

/** Natural size of a picture in pixels, or null when it is none that can be read. */
export async function loadImageSize(source: string): Promise<{ w: number; h: number } | null> {
  const image = await decode(source).catch(() => null)
  return image && { w: image.naturalWidth, h: image.naturalHeight }
}

export type PickedPicture = { dataUrl: string; name: string } | { error: string } | null

/** Lets the user choose a picture file; null when nothing was chosen. */
export async function pickPicture(api: Bridge): Promise<PickedPicture> {
  if (!api.openImage) return pickInPage()
  const answer = await api.openImage()
  if (!answer) return null
  return 'error' in answer ? { error: answer.error } : { dataUrl: answer.dataUrl, name: answer.name }
}

/** The browser's own file chooser, where no host can show one. */
async function pickInPage(): Promise<PickedPicture> {
  const field = document.createElement('input')
  field.type = 'file'
  field.accept = 'image/*'
  field.hidden = true
  document.body.append(field)
  const file = await new Promise<File | null>(answer => {
    field.addEventListener('change', () => answer(field.files?.[0] ?? null))
    field.addEventListener('cancel', () => answer(null))
    field.click()
  })
  field.remove()
  if (!file) return null
  const reader = new FileReader()
  return new Promise(answer => {
    reader.addEventListener('load', () => answer({ dataUrl: String(reader.result), name: file.name }))
    reader.addEventListener('error', () => answer({ error: 'The picture could not be read.' }))
    reader.readAsDataURL(file)
  })
}
