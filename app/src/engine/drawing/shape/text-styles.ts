// How text on shapes looks: the styles of WordArt, and the colour that stays readable on a fill.
import type { ShapeFont, ShapeObject } from '../records.ts'

export interface WordArt {
  readonly id: string
  /** null: only an outline. A gradient takes its place. */
  readonly fill: string | null
  /** From the top to the bottom. */
  readonly gradient?: readonly [top: string, bottom: string]
  readonly outline?: string
  /** Points. */
  readonly outlineW?: number
  readonly shadow?: boolean
  /** Colour of a glow around the letters. */
  readonly glow?: string
  readonly reflection?: boolean
}

/** The styles in the order of their gallery. */
export const WORDART: readonly WordArt[] = [
  { id: 'wa1', fill: '#222222', shadow: true },
  { id: 'wa2', fill: '#e8772e', shadow: true },
  { id: 'wa3', fill: '#2f6fb5', outline: '#ffffff', outlineW: 1.5, shadow: true },
  { id: 'wa4', fill: '#ffffff', outline: '#e8772e', outlineW: 2 },
  { id: 'wa5', fill: '#f2c14e', outline: '#7a4a12', outlineW: 1.5 },
  { id: 'wa6', fill: null, gradient: ['#ffb347', '#d7263d'], shadow: true },
  { id: 'wa7', fill: null, gradient: ['#2ec4b6', '#2f6fb5'] },
  { id: 'wa8', fill: '#3a9d23', glow: '#b8f0a0' },
  { id: 'wa9', fill: null, outline: '#222222', outlineW: 1.5 },
  { id: 'wa10', fill: '#6b6f78', reflection: true },
]

export const wordArtOf = (id: string | undefined): WordArt | undefined => WORDART.find(style => style.id === id)

export const fontSaid = (font: ShapeFont | undefined): string => JSON.stringify(font ?? {})

/** The font of each line of a shape's text: what its file says, until the font or the number of lines changes. */
export function fontsOfLines({ text = '', font, lineFonts }: ShapeObject): readonly (ShapeFont | undefined)[] {
  const lines = text.split('\n')
  const stands = lineFonts?.said === fontSaid(font) && lineFonts.fonts.length === lines.length
  return lines.map((_, i) => (stands ? lineFonts.fonts[i] : font))
}

/** Share of the full light that a colour "#rrggbb" gives; anything else counts as white. */
function luminance(color: string | null | undefined): number {
  const digits = /^#([0-9a-f]{6})/i.exec(color ?? '')?.[1]
  if (!digits) return 1
  const part = (at: number): number => Number.parseInt(digits.slice(at, at + 2), 16) / 255
  return 0.2126 * part(0) + 0.7152 * part(2) + 0.0722 * part(4)
}

/** The colour of text that names none, on a fill. */
export const automaticTextColor = (fill: string | null | undefined): string =>
  luminance(fill) < 0.62 ? '#ffffff' : '#222222'
