// Pictures of a workbook: decoded once for the whole window, and picked from files.
import type { Bridge } from '../../../../bridge.ts'

interface CachedPicture {
  im: HTMLImageElement
  /** It has finished loading. */
  ok: boolean
  /** Called once when it has. */
  waiting: (() => void)[]
}

/** Every picture that was painted, by its source. One that cannot be decoded never becomes ready. */
export const IMAGES = new Map<string, CachedPicture>()

/** Whether a source may be loaded: a workbook must not make the window call other computers. */
function isLocal(source: string): boolean {
  const { protocol, origin } = URL.parse(source, location.href) ?? { protocol: '', origin: '' }
  return protocol === 'data:' || protocol === 'blob:' || (origin !== 'null' && origin === location.origin)
}

function load(source: string): CachedPicture {
  const picture: CachedPicture = { im: new Image(), ok: false, waiting: [] }
  picture.im.addEventListener('load', () => {
    picture.ok = true
    for (const call of picture.waiting.splice(0)) {
      try {
        call()
      } catch (failure) {
        // One painter's trouble is not that of the others.
        console.error(failure)
      }
    }
  })
  if (isLocal(source)) picture.im.src = source
  return picture
}

/** The picture of a source, or null until it has loaded; `loaded` is called once when it has. */
export function imageFor(source: string | null | undefined, loaded?: () => void): HTMLImageElement | null {
  if (!source) return null
  let picture = IMAGES.get(source)
  if (!picture) {
    picture = load(source)
    IMAGES.set(source, picture)
  }
  if (picture.ok) return picture.im
  if (loaded && !picture.waiting.includes(loaded)) picture.waiting.push(loaded)
  return null
}

/** Natural size of a picture in pixels, or null when it is none that can be read. */
export async function loadImageSize(source: string): Promise<{ w: number; h: number } | null> {
  if (!isLocal(source)) return null
  const picture = new Image()
  return new Promise(answer => {
    picture.addEventListener('load', () => answer({ w: picture.naturalWidth, h: picture.naturalHeight }))
    picture.addEventListener('error', () => answer(null))
    picture.src = source
  })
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
