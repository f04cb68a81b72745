// Whether text can be read on a colour: the contrast of two colours, from 1 for the same to 21 for black on white.
import { isColor, luminance } from '../core/colors.ts'

const BLACK = '#000000'
const WHITE = '#ffffff'
/** Text with less than this can hardly be read; with the other one it can. */
const UNREADABLE = 2
const READABLE = 3

/** The contrast between two colours "#rrggbb". */
export function contrast(one: string, other: string): number {
  const [darker, lighter] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number]
  return (lighter + 0.05) / (darker + 0.05)
}

/** Black or white, whichever is easier to read on a colour. */
export const textOn = (fill: string): string => (contrast(BLACK, fill) >= contrast(WHITE, fill) ? BLACK : WHITE)

/** White, or black where white can't be read. */
export const whiteOn = (fill: string): string => (contrast(WHITE, fill) < UNREADABLE ? BLACK : WHITE)

/** Text on a fill; black on white where a colour is missing. */
export interface Text {
  color?: string | null | undefined
  fill?: string | null | undefined
}
const contrastOf = ({ color, fill }: Text): number =>
  contrast(isColor(color) ? color : BLACK, isColor(fill) ? fill : WHITE)

/** Black text that suited a bright fill, on one where white reads better. */
const isDulled = (before: Text, { color, fill }: Text): boolean =>
  color?.toLowerCase() === BLACK && isColor(fill) && fill !== before.fill && textOn(fill) === WHITE

/**
 * The colour of text after it and its fill got other ones: what could be read before can still be, and headings that
 * became black for a bright theme are white again in the next one.
 */
export function stillReadable<T extends Text>(before: Text, after: T): T['color'] {
  const isLost = contrastOf(after) < UNREADABLE || isDulled(before, after)
  return isLost && contrastOf(before) >= READABLE ? textOn(isColor(after.fill) ? after.fill : WHITE) : after.color
}
