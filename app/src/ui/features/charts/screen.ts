// Charts as the sheet shows them. Each keeps a picture of itself in the size of the screen, so that scrolling past
// charts costs no more than copying pictures; it is painted again when the chart has changed or the zoom is another.
import { DARK, LIGHT } from '../../../engine/drawing/chart/index.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import type { Box } from '../../sheet/grid/index.ts'
import { type LaidOut, laidOut } from './paint.ts'
import { paintScene } from './paint-marks.ts'

interface Picture {
  readonly chart: Chart
  readonly sheet: Sheet
  /** What was painted, in which size, and when that was last compared with the workbook. */
  readonly laid: LaidOut
  readonly isDark: boolean
  readonly scale: number
  readonly density: number
  version: number
  readonly bitmap: ImageBitmap
}

/** Pixels that all pictures together may have; the ones not seen for longest go first. */
const MOST_PIXELS = 40_000_000
/** Larger charts are painted each time. */
const LARGEST = 12_000_000

const pictures = new Map<string, Picture>()

function keep(key: string, picture: Picture): void {
  pictures.delete(key)
  pictures.set(key, picture)
  let pixels = [...pictures.values()].reduce((sum, { bitmap }) => sum + bitmap.width * bitmap.height, 0)
  for (const [old, { bitmap }] of pictures) {
    if (pixels <= MOST_PIXELS || old === key) break
    pixels -= bitmap.width * bitmap.height
    pictures.delete(old)
    bitmap.close()
  }
}

function paintPicture({ scene, look, font }: LaidOut, scale: number, density: number): ImageBitmap {
  const width = Math.max(1, Math.round(scene.w * scale * density))
  const height = Math.max(1, Math.round(scene.h * scale * density))
  const canvas = new OffscreenCanvas(width, height)
  // Without transparency letters are drawn at their sharpest.
  const context = canvas.getContext('2d', { alpha: scene.isClear === true })!
  context.scale(density, density)
  paintScene(context, scene, look, font, { x: 0, y: 0, w: 0, h: 0 }, scale)
  return canvas.transferToImageBitmap()
}

/** A chart in the colours of the cells: dark over dark ones. Paper and pictures are always light. */
export const laidOutOnSheet = ({ options, capturing }: App, chart: Chart, sheet: Sheet): LaidOut =>
  laidOut(chart, sheet, options.darkCells && !capturing ? DARK : LIGHT)

/** Paints a chart on the grid at a place in pixels of the page. */
export function paintOnSheet(app: App, chart: Chart, sheet: Sheet, box: Box, scale: number): void {
  const context = app.grid.ctx
  const { version } = app
  const density = context.getTransform().a || 1
  const key = `${sheet.uid}/${chart.id}`
  const isDark = app.options.darkCells === true && !app.capturing
  let picture = pictures.get(key)
  const isKnown =
    picture?.version === version &&
    picture.chart === chart &&
    picture.sheet === sheet &&
    picture.isDark === isDark &&
    picture.scale === scale &&
    picture.density === density
  if (!isKnown) {
    const laid = laidOutOnSheet(app, chart, sheet)
    if (box.w * box.h * density * density > LARGEST) {
      paintScene(context, laid.scene, laid.look, laid.font, box, scale)
      return
    }
    const isSame = picture?.laid === laid && picture.scale === scale && picture.density === density
    const bitmap = isSame ? picture!.bitmap : paintPicture(laid, scale, density)
    if (!isSame) picture?.bitmap.close()
    picture = { chart, sheet, isDark, laid, scale, density, version, bitmap }
    keep(key, picture)
  }
  const { bitmap } = picture!
  const x = Math.round(box.x * density) / density
  const y = Math.round(box.y * density) / density
  context.drawImage(bitmap, x, y, bitmap.width / density, bitmap.height / density)
}

/** Forgets every picture, after fonts were loaded or another workbook. */
export function forgetPictures(): void {
  for (const { bitmap } of pictures.values()) bitmap.close()
  pictures.clear()
}
