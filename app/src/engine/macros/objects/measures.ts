// Sizes and alignments as macros give them, and as cells and objects keep them.
import { BORDER_STYLES, type BorderStyle } from '../../styles/border-lines.ts'
import type { BorderEdge, Style } from '../../types.ts'

/** A size with two decimals, as macros have it. */
export const hundredths = (n: number): number => Math.round(n * 100) / 100

/** Column widths: characters to pixels and back. */
export const colPx = (characters: number): number => Math.round(Math.max(0, characters) * 7)
export const pxChars = (pixels: number): number => hundredths(pixels / 7)
/** Places and sizes: points to pixels and back. */
export const ptPx = (points: number): number => Math.round((Math.max(0, points) * 4) / 3)
export const pxPt = (pixels: number): number => hundredths(pixels * 0.75)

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
export const V_ALIGN: ReadonlyMap<number, 'top' | 'middle' | 'justify'> = new Map([
  [-4108, 'middle'],
  [-4130, 'justify'],
  [-4117, 'middle'],
  [-4160, 'top'],
])
const H_NUMBERS = { left: -4131, center: -4108, right: -4152, justify: -4130, fill: 5, centerAcross: 7 } as const

export const hAlignNumber = (align: Style['hAlign'] | null): number => (align ? H_NUMBERS[align] : 1)
export const vAlignNumber = (align: Style['vAlign'] | null): number =>
  align === 'top' ? -4160 : align === 'middle' ? -4108 : align === 'justify' ? -4130 : -4107

const MEDIUM = -4138
/** LineStyle and Weight of each border, the plain one of each LineStyle first. */
const BORDER_NUMBERS: { readonly [style in BorderStyle]: readonly [lineStyle: number, weight: number] } = {
  thin: [1, 2],
  hair: [1, 1],
  medium: [1, MEDIUM],
  thick: [1, 4],
  dotted: [-4118, 2],
  dashed: [-4115, 2],
  mediumDashed: [-4115, MEDIUM],
  dashDot: [4, 2],
  mediumDashDot: [4, MEDIUM],
  dashDotDot: [5, 2],
  mediumDashDotDot: [5, MEDIUM],
  slantDashDot: [13, MEDIUM],
  double: [-4119, 2],
}
const NO_BORDER = -4142

export const lineStyleOf = (edge: BorderEdge | null | undefined): number =>
  edge ? BORDER_NUMBERS[edge.style][0] : NO_BORDER
export const weightOf = (edge: BorderEdge | null | undefined): number => (edge ? BORDER_NUMBERS[edge.style][1] : 2)

/** How a border looks by LineStyle and Weight; null for none. */
export function borderLook(lineStyle: number, weight: number): BorderStyle | null {
  if (lineStyle === NO_BORDER || lineStyle === 0) return null
  const withLine = (line: number): BorderStyle[] => BORDER_STYLES.filter(style => BORDER_NUMBERS[style][0] === line)
  const known = withLine(lineStyle)
  const looks = known.length > 0 ? known : withLine(1)
  const isHeavy = weight === MEDIUM || weight === 4
  return looks.find(style => BORDER_NUMBERS[style][1] === weight) ?? (isHeavy ? looks.at(-1)! : looks[0]!)
}
