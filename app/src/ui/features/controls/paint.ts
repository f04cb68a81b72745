// How controls on a sheet look. They are painted with what their cells hold at that moment.
import { directionOf } from '../../../engine/core/direction.ts'
import {
  type Behaviour,
  behaves,
  type ControlObject,
  captionOf,
  ctlValue,
  type Entries,
  entriesOf,
  isOn,
  numberOf,
  optionOn,
  pictureIn,
} from '../../../engine/drawing/controls.ts'
import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { imageFor } from '../../sheet/painting/pictures.ts'
import { seen } from '../drawing/paint/theme.ts'

type Context = CanvasRenderingContext2D

/** Where the thumb of a scroll bar is while it is dragged: its value follows at the end. */
export const dragged: { id: string | null; value: number } = { id: null, value: 0 }

/** Length of the arrows and of the thumb of a scroll bar; a short and thick one has room to move, too. */
export const scrollPart = (length: number, thickness: number): number => Math.min(thickness, length / 4)

/** Height of an entry in a list, in pixels at 100% zoom. */
export const ROW = 15
const FACE = '#f0f0f0'
const EDGE = '#adadad'
const BOX_EDGE = '#7a7a7a'
const INK = '#111111'
const FAINT = '#9a9a9a'

/** What painting one control needs. */
interface Painting {
  ctx: Context
  o: ControlObject
  sheet: Sheet
  box: Box
  z: number
  /** Called when a picture can be painted that couldn't yet. */
  loaded: (() => void) | undefined
}

function boxAt(ctx: Context, { x, y, w, h }: Box, fill: string, edge: string): void {
  ctx.fillStyle = fill
  ctx.fillRect(x, y, w, h)
  ctx.strokeStyle = edge
  ctx.lineWidth = 1
  ctx.strokeRect(x + 0.5, y + 0.5, w - 1, h - 1)
}

/** The colour of letters; those that stand on the cells themselves must be seen on dark ones, too. */
function inkOf({ control }: ControlObject, onCells = false): string {
  if (control.enabled === false) return FAINT
  const color = control.foreColor ?? INK
  return onCells ? seen(color) : color
}

function write({ ctx, z }: Painting, text: string, x: number, y: number, most: number, color: string): void {
  if (most <= 0 || !text) return
  ctx.font = `${Math.round(11 * z)}px "Segoe UI", Carlito, sans-serif`
  ctx.textBaseline = 'middle'
  ctx.fillStyle = color
  const lines = text.split('\n')
  const height = 14 * z
  for (const [i, line] of lines.entries()) {
    ctx.direction = directionOf(line)
    ctx.fillText(line, x, y + (i - (lines.length - 1) / 2) * height, most)
  }
}

const DIRECTIONS = { up: 0, right: 90, down: 180, left: 270 } as const

function arrow({ ctx, z }: Painting, x: number, y: number, direction: keyof typeof DIRECTIONS): void {
  const a = 3.5 * z
  ctx.save()
  ctx.translate(x, y)
  ctx.rotate((DIRECTIONS[direction] * Math.PI) / 180)
  ctx.fillStyle = '#555555'
  ctx.beginPath()
  ctx.moveTo(0, -a)
  ctx.lineTo(a, 0.6 * a)
  ctx.lineTo(-a, 0.6 * a)
  ctx.fill()
  ctx.restore()
}

// ---- kinds ----

function button(painting: Painting): void {
  const { ctx, o, sheet, box } = painting
  const isDown = behaves(o) === 'toggle' && isOn(ctlValue(o, sheet))
  boxAt(ctx, box, o.control.backColor ?? (isDown ? '#cce4f7' : '#e1e1e1'), isDown ? '#005499' : EDGE)
  ctx.textAlign = 'center'
  write(painting, captionOf(o), box.x + box.w / 2, box.y + box.h / 2, box.w - 6, inkOf(o))
}

/** The caption beside a box or circle of side `s`. */
function beside(painting: Painting, s: number): void {
  const { o, box } = painting
  write(painting, captionOf(o), box.x + s + 7, box.y + box.h / 2, box.w - s - 8, inkOf(o, !o.control.backColor))
}

/** The face of a control that has a colour of its own. */
function ground({ ctx, o, box }: Painting): void {
  if (!o.control.backColor) return
  ctx.fillStyle = o.control.backColor
  ctx.fillRect(box.x, box.y, box.w, box.h)
}

function checkbox(painting: Painting): void {
  const { ctx, o, sheet, box, z } = painting
  const s = Math.min(13 * z, box.h - 2)
  const middle = box.y + box.h / 2
  const x = box.x + 2
  ground(painting)
  boxAt(ctx, { x, y: middle - s / 2, w: s, h: s }, '#ffffff', BOX_EDGE)
  const value = ctlValue(o, sheet)
  if (isOn(value)) {
    ctx.strokeStyle = '#1a1a1a'
    ctx.lineWidth = Math.max(1.5, 1.6 * z)
    ctx.beginPath()
    ctx.moveTo(x + 0.2 * s, middle)
    ctx.lineTo(x + 0.42 * s, middle + 0.25 * s)
    ctx.lineTo(x + 0.8 * s, middle - 0.28 * s)
    ctx.stroke()
  } else if (value === 2) {
    ctx.fillStyle = '#888888'
    ctx.fillRect(x + s / 4, middle - s / 4, s / 2, s / 2)
  }
  beside(painting, s)
}

function option(painting: Painting): void {
  const { ctx, o, sheet, box, z } = painting
  const s = Math.min(13 * z, box.h - 2)
  const [x, y] = [box.x + 2 + s / 2, box.y + box.h / 2]
  const circle = (radius: number): void => {
    ctx.beginPath()
    ctx.arc(x, y, radius, 0, 2 * Math.PI)
  }
  ground(painting)
  circle(s / 2 - 0.5)
  ctx.fillStyle = '#ffffff'
  ctx.fill()
  ctx.strokeStyle = BOX_EDGE
  ctx.lineWidth = 1
  ctx.stroke()
  if (optionOn(o, sheet)) {
    circle(s / 4.5)
    ctx.fillStyle = '#1a1a1a'
    ctx.fill()
  }
  beside(painting, s)
}

function spin(painting: Painting): void {
  const { ctx, box } = painting
  const { x, y, w, h } = box
  boxAt(ctx, box, FACE, EDGE)
  if (h >= w) {
    ctx.beginPath()
    ctx.moveTo(x, Math.round(y + h / 2) + 0.5)
    ctx.lineTo(x + w, Math.round(y + h / 2) + 0.5)
    ctx.stroke()
    arrow(painting, x + w / 2, y + h / 4, 'up')
    arrow(painting, x + w / 2, y + (3 * h) / 4, 'down')
  } else {
    arrow(painting, x + w / 4, y + h / 2, 'left')
    arrow(painting, x + (3 * w) / 4, y + h / 2, 'right')
  }
}

function scroll(painting: Painting): void {
  const { ctx, o, sheet, box } = painting
  const { x, y, w, h } = box
  const isUpright = h >= w
  const length = Math.max(w, h)
  const b = scrollPart(length, Math.min(w, h))
  const { min = 0, max = 100 } = o.control
  const now = dragged.id === o.id ? dragged.value : numberOf(ctlValue(o, sheet))
  const value = Math.min(max, Math.max(min, now))
  const share = max > min ? (value - min) / (max - min) : 0
  const at = b + share * Math.max(0, length - 3 * b)
  boxAt(ctx, box, FACE, EDGE)
  const thumb = isUpright ? { x: x + 2, y: y + at, w: w - 4, h: b } : { x: x + at, y: y + 2, w: b, h: h - 4 }
  boxAt(ctx, thumb, '#cdcdcd', '#a0a0a0')
  arrow(painting, x + (isUpright ? w : b) / 2, y + (isUpright ? b : h) / 2, isUpright ? 'up' : 'left')
  arrow(
    painting,
    isUpright ? x + w / 2 : x + w - b / 2,
    isUpright ? y + h - b / 2 : y + h / 2,
    isUpright ? 'down' : 'right',
  )
}

/** Which entry is chosen, without looking at those that don't show. */
function chosenIn({ o, sheet }: Painting, entries: Entries): (i: number) => boolean {
  const value = ctlValue(o, sheet)
  const { activeX, listIndex = -1 } = o.control
  if (!activeX) return i => i + 1 === numberOf(value)
  const text = String(value ?? '')
  if (text === '') return () => false
  return entries.at(listIndex) === text ? i => i === listIndex : i => entries.at(i) === text
}

function list(painting: Painting): void {
  const { ctx, o, sheet, box, z } = painting
  const { x, y, w, h } = box
  const { top = 0, selected = [], multi } = o.control
  boxAt(ctx, box, o.control.backColor ?? '#ffffff', BOX_EDGE)
  ctx.beginPath()
  ctx.rect(x + 1, y + 1, w - 2, h - 2)
  ctx.clip()
  const entries = entriesOf(o, sheet)
  const isChosenAt = chosenIn(painting, entries)
  const row = ROW * z
  for (let k = 0; 1 + k * row < h && top + k < entries.length; k++) {
    const i = top + k
    const isChosen = multi ? selected.includes(i + 1) : isChosenAt(i)
    const at = y + 1 + k * row
    if (isChosen) {
      ctx.fillStyle = '#0078d7'
      ctx.fillRect(x + 1, at, w - 2, row)
    }
    write(painting, entries.at(i), x + 4, at + row / 2, w - 8, isChosen ? '#ffffff' : inkOf(o))
  }
}

function textbox(painting: Painting): void {
  const { ctx, o, sheet, box, z } = painting
  const { x, y, w, h } = box
  const { passwordChar, activeX } = o.control
  const isCombo = behaves(o) === 'combo'
  boxAt(ctx, box, o.control.backColor ?? '#ffffff', BOX_EDGE)
  if (isCombo) {
    const drop = Math.min(16 * z, w / 3)
    ctx.fillStyle = '#e8e8e8'
    ctx.fillRect(x + w - drop - 1, y + 1, drop, h - 2)
    const [middle, a] = [x + w - 1 - drop / 2, 3 * z]
    ctx.fillStyle = '#444444'
    ctx.beginPath()
    ctx.moveTo(middle - a, y + h / 2 - a / 2)
    ctx.lineTo(middle + a, y + h / 2 - a / 2)
    ctx.lineTo(middle, y + h / 2 + a / 2)
    ctx.fill()
  }
  const value = ctlValue(o, sheet)
  const own = String(value ?? o.control.text ?? '')
  const text = isCombo && !activeX ? entriesOf(o, sheet).at(numberOf(value) - 1) : own
  const shown = passwordChar ? passwordChar.repeat([...text].length) : text
  write(painting, shown, x + 4, y + h / 2, w - (isCombo ? 22 * z : 8), inkOf(o))
}

function group(painting: Painting): void {
  const { ctx, o, box, z } = painting
  const { x, y, w, h } = box
  const caption = captionOf(o)
  ctx.font = `${Math.round(11 * z)}px "Segoe UI", Carlito, sans-serif`
  const wide = Math.min(w - 12 * z, caption ? ctx.measureText(caption).width + 6 : 0)
  const [left, top, right, bottom] = [x + 0.5, Math.round(y + 7 * z) + 0.5, x + w - 0.5, y + h - 0.5]
  ground(painting)
  // The line is open where the caption stands.
  ctx.strokeStyle = '#a8a8a8'
  ctx.lineWidth = 1
  ctx.beginPath()
  ctx.moveTo(x + 6 * z + wide, top)
  for (const [px, py] of [
    [right, top],
    [right, bottom],
    [left, bottom],
    [left, top],
    [x + 6 * z, top],
  ] as const) {
    ctx.lineTo(px, py)
  }
  ctx.stroke()
  write(painting, caption, x + 9 * z, y + 7 * z, w - 18 * z, inkOf(o, true))
}

/** The picture of an image control: in its own size, as large as fits, or stretched. */
function picture({ ctx, o, box, z, loaded }: Painting): void {
  const { picture, pictureMode } = o.control
  const image = imageFor(pictureIn(picture), loaded)
  if (!image) return
  const { naturalWidth: wide, naturalHeight: high } = image
  const fits = Math.min(box.w / wide, box.h / high)
  const [w, h] =
    pictureMode === 'stretch' ? [box.w, box.h] : [wide, high].map(size => size * (pictureMode === 'zoom' ? fits : z))
  ctx.beginPath()
  ctx.rect(box.x, box.y, box.w, box.h)
  ctx.clip()
  ctx.drawImage(image, box.x + (box.w - w!) / 2, box.y + (box.h - h!) / 2, w!, h!)
}

function label(painting: Painting): void {
  const { o, box } = painting
  ground(painting)
  if (o.control.type === 'image') {
    picture(painting)
    return
  }
  write(painting, captionOf(o), box.x + 2, box.y + box.h / 2, box.w - 4, inkOf(o, !o.control.backColor))
}

const PAINTERS: { readonly [kind in Behaviour]: (painting: Painting) => void } = {
  button,
  toggle: button,
  checkbox,
  option,
  spin,
  scroll,
  list,
  combo: textbox,
  textbox,
  group,
  label,
}

/** Paints a control into a box where `z` pixels make one at 100% zoom. */
export function drawControl(
  ctx: Context,
  o: ControlObject,
  box: Box,
  z: number,
  sheet: Sheet,
  isDesign: boolean,
  loaded?: () => void,
): void {
  ctx.save()
  ctx.textAlign = 'left'
  ctx.setLineDash([])
  PAINTERS[behaves(o)]({ ctx, o, sheet, box, z, loaded })
  ctx.restore()
  if (!isDesign || !o.control.activeX) return
  ctx.strokeStyle = BOX_EDGE
  ctx.lineWidth = 1
  ctx.setLineDash([3, 2])
  ctx.strokeRect(box.x + 0.5, box.y + 0.5, box.w - 1, box.h - 1)
}
