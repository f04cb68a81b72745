// Pictures of other windows, and of a part of the screen.
import type { WindowPicture } from '../../../../bridge.ts'
import type { App } from '../../app.ts'
import { closeMenus, el, showMenuBelow } from '../../widgets/index.ts'
import { loadImg } from './painting.ts'

/** Pixels of the widest picture that is inserted. */
const WIDEST = 640
const LABEL = 'Insert Screenshot'
/** Drags shorter than this are clicks. */
const SHORTEST = 4

interface Area {
  x: number
  y: number
  w: number
  h: number
}

/** Covers the window with a picture of the screen; gives the part that is dragged out, or null. */
function choosePart(image: HTMLImageElement): Promise<Area | null> {
  const { promise, resolve } = Promise.withResolvers<Area | null>()
  const frame = el('div', { class: 'clipFrame', hidden: true })
  const tip = el('div', { class: 'clipTip' }, 'Drag to choose the part of the screen. Esc cancels.')
  const cover = el('div', { class: 'clipCover' }, image, tip, frame)
  let from: { x: number; y: number } | null = null
  const areaTo = ({ clientX, clientY }: MouseEvent): Area => {
    const { x, y } = from!
    return { x: Math.min(x, clientX), y: Math.min(y, clientY), w: Math.abs(clientX - x), h: Math.abs(clientY - y) }
  }
  const close = (area: Area | null): void => {
    cover.remove()
    removeEventListener('keydown', onKey, true)
    resolve(area)
  }
  const onKey = (event: KeyboardEvent): void => {
    event.stopImmediatePropagation()
    if (event.key !== 'Escape') return
    event.preventDefault()
    close(null)
  }
  const show = (event: MouseEvent): void => {
    const { x, y, w, h } = areaTo(event)
    Object.assign(frame.style, { left: `${x}px`, top: `${y}px`, width: `${w}px`, height: `${h}px` })
  }
  cover.addEventListener('mousedown', event => {
    event.preventDefault()
    from = { x: event.clientX, y: event.clientY }
    frame.hidden = false
    show(event)
  })
  cover.addEventListener('mousemove', event => {
    if (from) show(event)
  })
  cover.addEventListener('mouseup', event => {
    if (!from) return
    const area = areaTo(event)
    close(area.w < SHORTEST || area.h < SHORTEST ? null : area)
  })
  addEventListener('keydown', onKey, true)
  document.body.append(cover)
  return promise
}

/** The chosen part of a picture that fills the window as far as its proportions let it. */
function cutOut(image: HTMLImageElement, { x, y, w, h }: Area): HTMLCanvasElement {
  const { naturalWidth, naturalHeight } = image
  const scale = Math.min(innerWidth / naturalWidth, innerHeight / naturalHeight)
  const left = (innerWidth - naturalWidth * scale) / 2
  const top = (innerHeight - naturalHeight * scale) / 2
  const part = document.createElement('canvas')
  part.width = Math.max(1, Math.round(w / scale))
  part.height = Math.max(1, Math.round(h / scale))
  const source = [(x - left) / scale, (y - top) / scale, w / scale, h / scale] as const
  part.getContext('2d')!.drawImage(image, ...source, 0, 0, part.width, part.height)
  return part
}

export const screenshots = {
  /** Offers pictures of the other windows, and a part of the screen. */
  async screenshotMenu(this: App, anchor: HTMLElement | null = null): Promise<void> {
    if (this.drawingsLocked()) return
    const answer = await this.api.screenSources?.({ kind: 'windows' })
    if (!answer) {
      await this.dialogs.alert('Screenshots work in the Quintabel app.')
      return
    }
    if ('error' in answer) {
      await this.dialogs.alert(`Quintabel couldn't take a screenshot: ${answer.error}`)
      return
    }
    const windows = Array.isArray(answer) ? answer : []
    const insert = ({ dataUrl, width, height }: WindowPicture): void => {
      closeMenus()
      const w = Math.min(WIDEST, width)
      void this.insertPictureFromSrc(dataUrl, { w, h: Math.round((w * height) / width) }, LABEL)
    }
    const clip = (): void => {
      closeMenus()
      void this.screenClipping()
    }
    const tiles = windows.map(window =>
      el(
        'button',
        { type: 'button', class: 'windowTile', title: window.name, onClick: () => insert(window) },
        el('img', { src: window.dataUrl, alt: '' }),
        el('span', null, window.name),
      ),
    )
    const { platform } = await this.api.info()
    const ownOnly = platform !== 'win32'
    const none = ownOnly ? 'No other windows of Quintabel are open.' : 'No other windows are open.'
    const caption = windows.length > 0 ? 'Available Windows' : none
    const limit = "This system doesn't share the windows of other programs. Use Screen Clipping for them."
    const menu = el(
      'div',
      { class: 'windowTiles' },
      el('div', { class: 'muted' }, caption),
      tiles,
      ownOnly && el('div', { class: 'muted' }, limit),
      el('button', { type: 'button', class: 'menuItem', onClick: clip }, 'Screen Clipping'),
    )
    showMenuBelow(menu, anchor)
  },

  /** Has the user drag out a part of the screen, and inserts it. */
  async screenClipping(this: App): Promise<void> {
    const answer = await this.api.screenSources?.({ kind: 'screen' })
    if (!answer || Array.isArray(answer) || 'error' in answer) {
      const reason = answer && 'error' in answer && answer.error ? `: ${answer.error}` : '.'
      await this.dialogs.alert(`Quintabel couldn't take a screenshot${reason}`)
      return
    }
    const image = await loadImg(answer.dataUrl)
    const area = await choosePart(image)
    if (!area) return
    const part = cutOut(image, area)
    const scale = Math.min(1, WIDEST / part.width)
    const size = { w: Math.round(part.width * scale), h: Math.max(1, Math.round(part.height * scale)) }
    await this.insertPictureFromSrc(part.toDataURL(), size, LABEL)
  },
}
