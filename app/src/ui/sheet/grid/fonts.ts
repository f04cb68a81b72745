// The fonts that cells and headers are painted in.
import type { Style } from '../../../engine/types.ts'

/** Family of cells whose format names no font: the body font of the document theme. */
export let DEFAULT_FONT = 'Calibri'
export function setDefaultFont(family: string | null | undefined): void {
  DEFAULT_FONT = family || 'Calibri'
  fonts.clear()
}

/** Points, for cells whose format names no size. */
export const DEFAULT_SIZE = 11

/** Families that stand in for a missing one. Carlito has Calibri's measures and comes with the program. */
export const FONT_FALLBACK = 'Carlito, "Segoe UI", Inter, Arial, sans-serif'

const SERIF =
  /times|georgia|cambria|garamond|palatino|antiqua|bookman|constantia|sitka|bodoni|baskerville|caslon|didot|schoolbook|roman|(?<!sans )serif/i
const FIXED_WIDTH = /courier|consolas|console|menlo|monaco|typewriter|\bmono\b|monospace/i

/** The families after a font's own in a list: where the computer lacks it, one of its kind stands in for it. */
export function standInsFor(family: string): string {
  if (FIXED_WIDTH.test(family)) return 'monospace'
  return SERIF.test(family) ? 'serif' : FONT_FALLBACK
}

/** From one line of a text to the next, as a part of the font's height. */
export const LINE_HEIGHT = 1.22

/** Height of a style's font in pixels. */
export const fontPixels = (style: Style, z: number): number => ((style.size ?? DEFAULT_SIZE) * 96 * z) / 72

function fontText(style: Style, z: number): string {
  const look = `${style.italic ? 'italic ' : ''}${style.bold ? '700' : '400'}`
  const family = style.font ?? DEFAULT_FONT
  return `${look} ${fontPixels(style, z).toFixed(2)}px "${family}", ${standInsFor(family)}`
}

/** Fonts by zoom factor and style: cells share their styles, and a frame asks for every cell's font. */
const fonts = new Map<number, WeakMap<Style, string>>()

/** The font of a cell for the canvas, at a zoom factor. */
export function cssFont(style: Style, z = 1): string {
  let known = fonts.get(z)
  if (!known) fonts.set(z, (known = new WeakMap()))
  let font = known.get(style)
  if (font === undefined) known.set(style, (font = fontText(style, z)))
  return font
}

/** The font of header labels and other texts of the grid itself, at a whole number of pixels. */
export const labelFont = (px: number, z: number): string => `${Math.round(px * z)}px ${FONT_FALLBACK}`

/** The fonts that lists offer, the default first; a box beside them takes any other name. */
export const FONTS: readonly string[] = [
  'Calibri',
  'Aptos',
  'Arial',
  'Arial Black',
  'Bahnschrift',
  'Book Antiqua',
  'Calibri Light',
  'Cambria',
  'Candara',
  'Century Gothic',
  'Comic Sans MS',
  'Consolas',
  'Constantia',
  'Corbel',
  'Courier New',
  'Ebrima',
  'Franklin Gothic Medium',
  'Gabriola',
  'Gadugi',
  'Garamond',
  'Georgia',
  'Impact',
  'Lucida Console',
  'Lucida Sans Unicode',
  'Palatino Linotype',
  'Segoe Print',
  'Segoe Script',
  'Segoe UI',
  'Segoe UI Black',
  'Segoe UI Light',
  'Segoe UI Semibold',
  'Sitka Text',
  'Sylfaen',
  'Tahoma',
  'Times New Roman',
  'Trebuchet MS',
  'Verdana',
]

/** Font sizes in points that are offered, and that size commands step through. */
export const SIZES: readonly number[] = [8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72]
