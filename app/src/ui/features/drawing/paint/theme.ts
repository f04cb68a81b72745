// What the document theme gives to shapes that have no look of their own: the font of their text and effects.
import type { ShapeFont } from '../../../../engine/drawing/records.ts'
import type { ShapeEffects } from '../../../../engine/styles/themes.ts'
import { standInsFor } from '../../../sheet/grid/fonts.ts'

/** Counts the changes of what is not written in the objects themselves. */
let changes = 0
/** Measures and paints texts again, after fonts have loaded. */
export const forgetTexts = (): void => void changes++
/** Differs whenever objects may look different although their records are the same. */
export const lookStamp = (): number => (onDark ? -1 - changes : changes)

/** Font of shape text that names none. */
export let shapeFont = 'Calibri'
export function setShapeFont(name: string | null | undefined): void {
  shapeFont = name || 'Calibri'
  changes++
}

/** Effects of shapes without any of their own. */
export let themeEffects: ShapeEffects | null = null
export function setThemeEffects(effects: ShapeEffects | null | undefined): void {
  themeEffects = effects ?? null
  changes++
}

/** A font for the canvas at a size in pixels. */
export function fontOf(font: ShapeFont | undefined, pixels: number): string {
  const look = `${font?.italic ? 'italic ' : ''}${font?.bold ? '700' : '400'}`
  const name = typeof font?.name === 'string' ? font.name : shapeFont
  return `${look} ${pixels.toFixed(2)}px "${name.replace(/["\\]/g, '')}", ${standInsFor(name)}`
}

let onDark = false
/** Whether what is painted now lies on dark cells. */
export const isOnDark = (): boolean => onDark
export function paintOnDark(dark: boolean): void {
  onDark = dark
}

/** A colour that can be seen on the cells: on dark ones, black lines and letters are light. */
export function seen(color: string): string {
  const digits = /^#([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})$/i.exec(color)
  const isBlack = digits?.slice(1).every(part => Number.parseInt(part, 16) < 0x50)
  return onDark && isBlack ? '#e4e6ea' : color
}
