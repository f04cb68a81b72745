// Pictures of what lies on the sheet: of objects and charts as they are, and of cells as the screen shows them.
import type { Chart, DrawingObject, Drawn } from '../../../engine/drawing/records.ts'
import { around } from '../../../engine/drawing/shape/boxes.ts'
import { isObject } from '../../../engine/edit/objects/adding.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { radios, remark, stack } from '../../widgets/dialogs.ts'
import { inputWaitsFor } from '../../widgets/early-keys.ts'
import { toast } from '../../widgets/index.ts'
import { drawObject } from './paint/index.ts'

/** Pixels around an object in its picture. */
export const RIM = 4
/** Largest side of a picture of cells, in pixels at 100% zoom. */
const MOST = 4000
/** Pixels of a picture of cells to one at 100% zoom, and how many it has in all at most. */
const SHARP = 2
const MOST_PIXELS = 50_000_000

const state: {
  lastCopiedPicture: string | null
  /** In pixels at 100% zoom; null for that of the picture itself. */
  lastCopiedSize: { w: number; h: number } | null
  /** A picture of cells is being taken: nothing that belongs to the window is drawn. */
  capturing: boolean
  /** The picture is to look as printed: without the sheet's background. */
  withoutBackground: boolean
} = { lastCopiedPicture: null, lastCopiedSize: null, capturing: false, withoutBackground: false }

function canvasOf(w: number, h: number): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.ceil(w))
  canvas.height = Math.max(1, Math.ceil(h))
  return canvas.getContext('2d')!
}

/** A picture of an object as it stands on the sheet: turned, with room for shadows and tips. */
function portrait(app: App, o: DrawingObject, scale: number): [picture: string, size: { w: number; h: number }] {
  const frame = around({ x: 0, y: 0, w: o.w, h: o.h }, o.rot)
  const rim = 12 + (o.kind === 'shape' && /Callout/.test(o.shape) ? o.h * 0.15 : 0)
  const size = { w: Math.ceil(frame.w + 2 * rim), h: Math.ceil(frame.h + 2 * rim) }
  const ctx = canvasOf(size.w * scale, size.h * scale)
  const box = { x: (rim - frame.x) * scale, y: (rim - frame.y) * scale, w: o.w * scale, h: o.h * scale }
  drawObject(ctx, { ...o, hidden: false }, box, scale, { app, sheet: app.sheet })
  return [ctx.canvas.toDataURL('image/png'), size]
}

const operations = {
  ...state,

  /**
   * A PNG of an object by itself, neither turned nor hidden, with a rim of 4 pixels; null when it has no size. It lies
   * on the active sheet unless another is given.
   */
  renderObjImage(this: App, o: Drawn, scale = 1, sheet?: Sheet): string | null {
    if (!(o.w >= 0 && o.h >= 0)) return null
    const ctx = canvasOf(o.w * scale + 2 * RIM, o.h * scale + 2 * RIM)
    const upright = { ...o, rot: 0, hidden: false }
    drawObject(ctx, upright, { x: RIM, y: RIM, w: o.w * scale, h: o.h * scale }, scale, {
      app: this,
      sheet: sheet ?? this.sheet,
    })
    return ctx.canvas.toDataURL('image/png')
  },
  /** A PNG of an icon or ink as workbook files keep it: exactly its frame, neither turned nor hidden. */
  objectPicture(this: App, data: unknown): string | null {
    if (!isObject(data) || !(data.w > 0 && data.h > 0)) return null
    const ctx = canvasOf(data.w * 2, data.h * 2)
    drawObject(
      ctx,
      { ...data, rot: 0, flipH: false, flipV: false, hidden: false },
      { x: 0, y: 0, w: data.w * 2, h: data.h * 2 },
      2,
      { app: this, sheet: this.sheet },
    )
    return ctx.canvas.toDataURL('image/png')
  },
  /** A PNG of a chart. */
  renderChartImage(this: App, chart: Chart, scale = 2): string {
    const ctx = canvasOf(chart.w * scale, chart.h * scale)
    this.paintChartAt(ctx, chart, this.sheet, { x: 0, y: 0, w: chart.w * scale, h: chart.h * scale }, scale)
    return ctx.canvas.toDataURL('image/png')
  },

  /**
   * A PNG of cells with all that lies on them, as the screen or as paper shows them; null when nothing is left of it.
   */
  captureRange(this: App, sheet: Sheet, range: Rect, options: { printed?: boolean } = {}): string | null {
    const { grid } = this
    const { canvas } = grid
    const { view, split, freeze, showGrid, zoom } = sheet
    const size = this.sizeOfRange(sheet, range)
    const sharp = Math.min(SHARP, Math.max(1, Math.sqrt(MOST_PIXELS / (size.w * size.h || 1))))
    const { sheet: shownSheet, viewMode } = this
    const { width, height } = canvas.style
    try {
      this.sheet = sheet
      this.capturing = true
      // No gaps, headers and lines between pages.
      this.viewMode = 'normal'
      Object.assign(sheet, { view: { top: range.r1, left: range.c1 }, split: undefined, freeze: { rows: 0, cols: 0 } })
      // The zoom of the window is for its user's eyes.
      sheet.zoom = (100 * sharp) / (window.devicePixelRatio || 1)
      if (options.printed) {
        sheet.showGrid = false
        this.withoutBackground = true
      }
      grid.computeLayout()
      const wanted = grid.rectOf(range.r1, range.c1, range.r2, range.c2)
      // The canvas is as large as the range for this one painting.
      const most = (MOST * sheet.zoom) / 100
      const w = Math.min(wanted.w, most)
      const h = Math.min(wanted.h, most)
      canvas.style.width = `${Math.ceil(wanted.x + w)}px`
      canvas.style.height = `${Math.ceil(wanted.y + h)}px`
      grid.render()
      const { scale } = grid.painter
      const ctx = canvasOf(w * scale, h * scale)
      if (wanted.w <= 0 || wanted.h <= 0) return null
      ctx.drawImage(canvas, -wanted.x * scale, -wanted.y * scale)
      if (w < wanted.w || h < wanted.h) toast('The range is too large for one picture: only its beginning was taken.')
      return ctx.canvas.toDataURL('image/png')
    } finally {
      this.sheet = shownSheet
      this.viewMode = viewMode
      this.capturing = false
      this.withoutBackground = false
      Object.assign(sheet, { view, split, freeze, showGrid, zoom })
      Object.assign(canvas.style, { width, height })
      grid.render()
    }
  },

  /** Puts a picture on the clipboard: of the first selected object, the selected chart, or the selected cells. */
  async copyAsPicture(this: App): Promise<void> {
    const [first] = this.selectedObjs()
    const chart = this.sheet.charts.find(({ id }) => id === this.selChart)
    if (first) {
      await this.keepPicture(...portrait(this, first, 2))
      toast('The object was copied as a picture.')
    } else if (chart) {
      await this.keepPicture(this.renderChartImage(chart), { w: chart.w, h: chart.h })
      toast('The chart was copied as a picture.')
    } else await this.copyCellsAsPicture()
  },
  async copyCellsAsPicture(this: App): Promise<void> {
    const look = radios(
      [
        ['screen', 'As shown on screen'],
        ['printed', 'As shown when printed (no gridlines)'],
      ],
      'screen',
    )
    if (!(await this.dialogs.form('Copy Picture', stack(remark('Appearance'), look.element)))) return
    const range = this.clipRange(this.range)
    const picture = this.captureRange(this.sheet, range, { printed: look.value === 'printed' })
    if (!picture) {
      await this.dialogs.alert('Nothing to copy.')
      return
    }
    await this.keepPicture(picture, this.sizeOfRange(this.sheet, range))
    toast('The cells were copied as a picture.')
  },
  /** Remembers a picture for Paste as Picture and offers it to other programs. */
  async keepPicture(this: App, picture: string, size: { w: number; h: number }): Promise<void> {
    this.lastCopiedPicture = picture
    this.lastCopiedSize = size
    this.clipAdd({ kind: 'picture', label: 'Picture', src: picture, thumb: picture })
    if (this.clip) this.clip.active = false
    this.forgetCopiedDrawing()
    await this.offerPicture(picture)
  },

  /** Inserts a picture of the copied cells, or the picture that was copied last. */
  async pasteAsPicture(this: App): Promise<void> {
    const { clip } = this
    const now = await inputWaitsFor(this.clipboardNow(clip?.active === true))
    const source = now.isOwn && clip?.active ? this.wb.sheetByUid(clip.uid) : null
    if (clip && source) {
      const picture = this.captureRange(source, clip.range)
      const size = this.sizeOfRange(source, clip.range)
      if (picture) await this.insertPictureFromSrc(picture, size, 'Paste as Picture')
      return
    }
    const { image, own } = now.isOwn ? await inputWaitsFor(this.clipboardContent()) : now
    const isLast = !image || this.isOwnCopy(own)
    const picture = image ?? this.lastCopiedPicture
    if (picture) await this.insertPictureFromSrc(picture, isLast ? this.lastCopiedSize : null, 'Paste as Picture')
    else await this.dialogs.alert('Copy some cells or a picture first, then use Paste as Picture.')
  },
  /** Size of cells in pixels at 100% zoom, at most as much as one picture holds. */
  sizeOfRange(this: App, sheet: Sheet, { r1, c1, r2, c2 }: Rect): { w: number; h: number } {
    let [w, h] = [0, 0]
    for (let c = c1; c <= c2 && w < MOST; c++) w += sheet.colWidth(c)
    for (let r = r1; r <= r2 && h < MOST; r++) h += sheet.rowHeight(r)
    return { w: Math.min(w, MOST), h: Math.min(h, MOST) }
  },
}
type Capturing = typeof operations
declare module '../../app.ts' {
  interface App extends Capturing {}
}

export function installCapturing(app: typeof App): void {
  extend(app, operations)
}
