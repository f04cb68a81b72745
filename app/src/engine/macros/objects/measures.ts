// Sizes and alignments as macros give them, and as cells and objects keep them.
import { MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import type { BorderEdge, Rect, Style } from '../../types.ts'

const hundredths = (n: number): number => Math.round(n * 100) / 100

/** Column widths: characters to pixels and back. */
export const colPx = (characters: number): number => Math.round(Math.max(0, characters) * 7)
export const pxChars = (pixels: number): number => hundredths(pixels / 7)
/** Places and sizes: points to pixels and back. */
export const ptPx = (points: number): number => Math.round((Math.max(0, points) * 4) / 3)
export const pxPt = (pixels: number): number => hundredths(pixels * 0.75)

export const isWholeCol = ({ r1, r2 }: Readonly<Rect>): boolean => r1 === 0 && r2 === MAX_ROWS - 1
export const isWholeRow = ({ c1, c2 }: Readonly<Rect>): boolean => c1 === 0 && c2 === MAX_COLS - 1

/** Horizontal alignment by the macro's number; numbers that are missing mean general. */
export const H_ALIGN: ReadonlyMap<number, NonNullable<Style['hAlign']>> = new Map([
  [-4131, 'left'],
  [-4108, 'center'],
  [-4152, 'right'],
  [-4130, 'justify'],
  [5, 'fill'],
  [7, 'centerAcross'],
  [-4117, 'center'],
])
/** Vertical alignment by the macro's number; numbers that are missing mean bottom. */
export const V_ALIGN: ReadonlyMap<number, 'top' | 'middle'> = new Map([
  [-4108, 'middle'],
  [-4130, 'middle'],
  [-4117, 'middle'],
  [-4160, 'top'],
])
const H_NUMBERS = { left: -4131, center: -4108, right: -4152, justify: -4130, fill: 5, centerAcross: 7 } as const

export const hAlignNumber = (align: Style['hAlign'] | null): number => (align ? H_NUMBERS[align] : 1)
export const vAlignNumber = (align: Style['vAlign'] | null): number =>
  align === 'top' ? -4160 : align === 'middle' ? -4108 : align === 'justify' ? -4130 : -4107

/** LineStyle of a border. */
export function lineStyleOf(edge: BorderEdge | null | undefined): number {
  if (!edge) return -4142
  const { style } = edge
  if (style === 'double') return -4119
  if (style === 'dotted') return -4118
  if (style === 'dashed' || style === 'mediumDashed') return -4115
  return style === 'dashDot' ? 4 : 1
}
/** Weight of a border. */
export function weightOf(edge: BorderEdge | null | undefined): number {
  if (edge?.style === 'medium' || edge?.style === 'mediumDashed') return -4138
  return edge?.style === 'thick' ? 4 : 2
}
