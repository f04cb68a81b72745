// The colours of slicers and timelines: twelve styles from the accent colours of the workbook's theme, and what lies
// around the buttons, on white and on dark cells.
import { directionOf } from '../../../engine/core/direction.ts'
import { textOn } from '../../../engine/styles/readable.ts'
import { accents, applyTint, shadeHex, type Theme } from '../../../engine/styles/themes.ts'
import { standInsFor } from '../../sheet/grid/fonts.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'
import { isOnDark, shapeFont } from '../drawing/paint/theme.ts'

export interface SlicerStyle {
  id: string
  name: string
  /** A selected button: its fill, text and border. */
  sel: string
  selText: string
  selLine: string
  /** The selected periods of a timeline. */
  bar: string
  dark: boolean
}

const hx = (color: string): string => `#${color.replace('#', '').toUpperCase()}`

/** The styles in the colours of a theme, six light ones and six dark ones. */
export function slicerStyles(theme: Theme): SlicerStyle[] {
  const colors = accents(theme)
  const light = colors.map((bar, i) => ({
    id: `light${i + 1}`,
    name: `Light ${i + 1}`,
    sel: hx(applyTint(bar, 0.6)),
    selText: '#1f1f1f',
    selLine: hx(applyTint(bar, 0.2)),
    bar,
    dark: false,
  }))
  const dark = colors.map((bar, i) => ({
    id: `dark${i + 1}`,
    name: `Dark ${i + 1}`,
    sel: bar,
    selText: textOn(bar),
    selLine: shadeHex(bar, -0.25),
    bar,
    dark: true,
  }))
  return [...light, ...dark]
}

/** The styles of the theme that was asked for last: every frame asks again. */
let latest: { colors: Theme['colors']; styles: SlicerStyle[] } | null = null

/** A style by its id; the first one when there is no such style. */
export function styleOf(theme: Theme, id: string | undefined): SlicerStyle {
  if (latest?.colors !== theme.colors) latest = { colors: theme.colors, styles: slicerStyles(theme) }
  const { styles } = latest
  return styles.find(style => style.id === id) ?? styles[0]!
}

/** A selected style as it looks on dark cells: light fills would shine there. */
const onDark = (style: SlicerStyle): SlicerStyle =>
  style.dark
    ? style
    : { ...style, sel: shadeHex(style.bar, -0.4), selText: '#ffffff', selLine: shadeHex(style.bar, -0.1) }

interface ButtonLook {
  fill: string
  line: string
  text: string
}

/** Everything but the style's own colours. */
export interface Surround {
  back: string
  frame: string
  caption: string
  rule: string
  /** Texts beside the caption, and the lighter ones. */
  text: string
  faint: string
  button: ButtonLook
  /** A button without data. */
  empty: ButtonLook
  /** Border and text of a selected one without data. */
  selEmpty: Omit<ButtonLook, 'fill'>
  /** A period that is not selected. */
  block: string
  track: string
  thumb: string
  /** A button of the header that has nothing to do. */
  off: string
  cross: string
}

const LIGHT: Surround = {
  back: '#ffffff',
  frame: '#bfbfbf',
  caption: '#404040',
  rule: '#e1e1e1',
  text: '#595959',
  faint: '#7a7a7a',
  button: { fill: '#ffffff', line: '#d9d9d9', text: '#404040' },
  empty: { fill: '#f7f7f7', line: '#e6e6e6', text: '#b3b3b3' },
  selEmpty: { line: '#d9d9d9', text: '#9a9a9a' },
  block: '#e3e3e3',
  track: '#f0f0f0',
  thumb: '#c4c4c4',
  off: '#bfbfbf',
  cross: '#c0392b',
}
const DARK: Surround = {
  back: '#25282f',
  frame: '#454a55',
  caption: '#e6e7ea',
  rule: '#3b3f49',
  text: '#b9bdc7',
  faint: '#9a9fab',
  button: { fill: '#2e323a', line: '#4a505c', text: '#dfe1e6' },
  empty: { fill: '#282b32', line: '#363a43', text: '#717784' },
  selEmpty: { line: '#4a505c', text: '#a2a7b3' },
  block: '#3b3f49',
  track: '#2e323a',
  thumb: '#5b616e',
  off: '#5b616e',
  cross: '#ef7a6d',
}

/** The colours around buttons and periods where the painter paints now: paper is always white. */
export const surround = (): Surround => (isOnDark() ? DARK : LIGHT)
/** A style where the painter paints now. */
export const shownStyle = (style: SlicerStyle): SlicerStyle => (isOnDark() ? onDark(style) : style)

/** The font of texts on slicers, at a size in pixels. */
export const fontAt = (pixels: number, weight = 400): string =>
  `${weight} ${pixels.toFixed(2)}px "${shapeFont.replace(/["\\]/g, '')}", ${standInsFor(shapeFont)}`

/** The text, or its beginning with "…" when it is wider than that. */
export function fitted(context: PaintContext, text: string, width: number): string {
  const fits = (part: string): boolean => context.measureText(part).width <= width
  if (fits(text)) return text
  const letters = [...text]
  let [low, high] = [1, letters.length - 1]
  while (low < high) {
    const middle = (low + high + 1) >>> 1
    if (fits(`${letters.slice(0, middle).join('')}…`)) low = middle
    else high = middle - 1
  }
  return `${letters.slice(0, low).join('')}…`
}

/** Half the height of capital letters, as a part of the font's size. */
const HALF_CAPITAL = 0.32

/** Writes a text whose capital letters have their middle at a height. Paper knows no other baseline than this one. */
export function write(context: PaintContext, text: string, x: number, middle: number, pixels: number): void {
  context.textBaseline = 'alphabetic'
  context.direction = directionOf(text)
  context.fillText(text, x, middle + pixels * HALF_CAPITAL)
}
