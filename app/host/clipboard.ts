// The system's clipboard, and pictures of windows and the screen.
import { setTimeout as wait } from 'node:timers/promises'
import type { ScreenPicture, WindowPicture } from '../bridge.ts'
import type { ClipboardContent } from '../toolkit/index.ts'
import { openWindows } from './open-windows.ts'
import type { Handlers, Host, HostWindow } from './requests.ts'
import { reasonOf } from './write-file.ts'

/** Pictures of windows are made to fit into this, in pixels. */
const THUMBNAIL = { width: 1600, height: 1000 }

/** How long the system may take for a picture of the screen: some ask their user which one. */
const SCREEN_LIMIT = 60_000

/** The browser ends when it is sent more than 100 MB at once. */
const MAX_COPY = 90_000_000

const pngUrl = (base64: string): string => `data:image/png;base64,${base64}`

/** Size of a PNG picture, which stands at the same place in each. */
const sizeOf = (png: Buffer) => ({ width: png.readUInt32BE(16), height: png.readUInt32BE(20) })

/** Runs in a page: any picture as PNG, made smaller when it does not fit. Comes to its data URL. */
async function redraw(url: string, width = Infinity, height = Infinity): Promise<string> {
  const picture = new Image()
  picture.src = url
  await picture.decode()
  const scale = Math.min(1, width / picture.naturalWidth, height / picture.naturalHeight)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.naturalWidth * scale))
  canvas.height = Math.max(1, Math.round(picture.naturalHeight * scale))
  canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL()
}

const redrawn = async (window: HostWindow, ...args: Parameters<typeof redraw>): Promise<string> =>
  String(await window.view.evaluate(`(${redraw})(${args.map(arg => JSON.stringify(arg)).join()})`)).split(',')[1] ?? ''

/** Characters that are measured at once: the runtime ends the whole program over a JSON text without bounds. */
const MEASURED = 1_000_000

/** Whether texts can be sent to the browser, which gets them as JSON within JSON. */
function fits(...texts: string[]): boolean {
  let size = 0
  for (const text of texts) {
    for (let i = 0; i < text.length && size <= MAX_COPY; i += MEASURED) {
      size += Buffer.byteLength(JSON.stringify(JSON.stringify(text.slice(i, i + MEASURED))))
    }
  }
  return size <= MAX_COPY
}

/**
 * What fits on the clipboard. Other programs can do without the HTML; windows of this one would get numbers as they
 * show without its own text, which goes last.
 */
function fitting(text: string, html: string, own: string): Partial<ClipboardContent> {
  if (fits(text, html, own)) return { text, html, ...(own && { own }) }
  if (own && fits(text, own)) return { text, own }
  // Browsers would paste HTML without anything in it instead of the text.
  if (fits(text)) return { text }
  throw new Error('This is too much for the clipboard.')
}

const windowPicture = (id: string, name: string, png: string): WindowPicture => ({
  id,
  name,
  dataUrl: pngUrl(png),
  ...sizeOf(Buffer.from(png, 'base64')),
})

interface Copy {
  window: HostWindow
  content: Partial<ClipboardContent>
  /** The beginning of the copy that it completes, if any. */
  completes?: string | undefined
}

/** Whether HTML shows nothing but pictures. */
const isPicture = (html: string): boolean =>
  html.length < 1_000_000 &&
  /<img\b/i.test(html) &&
  !/<t[dh]\b/i.test(html) &&
  html.replace(/<!--.*?-->|<(style|script|title)\b.*?<\/\1\s*>|<[^>]*>|&nbsp;/gis, '').trim() === ''

/** Writes what is copied; while one copy is being written, only the newest of those that follow counts. */
function newestOnly(): { write(copy: Copy): Promise<void>; settled(): Promise<void> } {
  let next: Copy | null = null
  let writing: Promise<void> | null = null

  const writeAll = async () => {
    try {
      while (next) {
        const { window, content, completes } = next
        next = null
        try {
          if (completes && !(await window.view.clipboardHolds(completes))) continue
          await window.view.writeClipboard(content)
        } catch (failure) {
          if (!next) throw failure
        }
      }
    } finally {
      writing = null
    }
  }
  return {
    write(copy) {
      next = copy
      writing ??= writeAll()
      return writing
    },
    settled: async () => writing?.catch(() => {}),
  }
}

/** Copying, pasting and taking pictures of what is on the screen. */
export function clipboard(host: Host, platform: string = process.platform): Handlers {
  const copies = newestOnly()

  const pictureOf = async (asking: HostWindow, window: HostWindow): Promise<WindowPicture | null> => {
    const whole = await window.view.picture().catch(() => '')
    if (!whole || !window.title) return null
    const png = await redrawn(asking, pngUrl(whole), THUMBNAIL.width, THUMBNAIL.height)
    return windowPicture(`own-${window.id}`, window.title, png)
  }
  const windows = async (asking: HostWindow): Promise<WindowPicture[]> => {
    const own = host.windows.filter(window => window !== asking && !window.view.hidden)
    const [pictures, all] = await Promise.all([
      Promise.all(own.map(window => pictureOf(asking, window))),
      openWindows(platform).catch(() => []),
    ])
    const titles = new Set(host.windows.map(window => window.title))
    const others = all.filter(({ title }) => !titles.has(title))
    return [
      ...pictures.filter(picture => picture !== null),
      ...others.map(({ id, title, png }) => windowPicture(id, title, png)),
    ]
  }
  const screen = async (asking: HostWindow): Promise<ScreenPicture> => {
    const late = wait(SCREEN_LIMIT, null, { ref: false })
    const picture = await Promise.race([asking.view.screenPicture(), late])
    if (!picture?.png) throw new Error('No screen to capture.')
    return { dataUrl: pngUrl(picture.png), width: picture.width, height: picture.height }
  }

  return {
    async clipWrite(window, { text = '', html = '', own = '', completes }) {
      const content = fitting(text, html, own)
      await copies.write({ window, content, completes })
      return content.own === own || own === ''
    },
    async clipRead(window, beginning) {
      await copies.settled()
      if (beginning && (await window.view.clipboardHolds(beginning))) return { isHeld: true as const }
      const { text, html: found, png, own } = await window.view.readClipboard()
      const html = png && isPicture(found) ? '' : found
      return { text, html, image: text || html || !png ? null : pngUrl(png), own }
    },
    async clipWriteImage(window, dataUrl, own = '') {
      if (dataUrl.length > MAX_COPY) return false
      const png = await redrawn(window, dataUrl).catch(() => '')
      if (!png || png.length + own.length > MAX_COPY) return false
      await copies.write({ window, content: { png, own } })
      return true
    },
    async screenSources(window, options) {
      try {
        return options?.kind === 'screen' ? await screen(window) : await windows(window)
      } catch (failure) {
        return { error: reasonOf(failure) }
      }
    },
  }
}
