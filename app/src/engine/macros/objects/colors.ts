// Colours as macros give them: numbers (red + 256 × green + 65536 × blue), places in a palette of 56, and colours of
// the workbook's theme. Cells keep "#" and six lower-case digits.
import { colorFrom, hex } from '../../core/colors.ts'
import { applyTint, CELL_COLOR_KEYS, type Theme } from '../../styles/themes.ts'

/** The colours of ColorIndex 1 to 56. */
const PALETTE: readonly string[] = (
  '000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF 800000 008000 000080 808000 800080 008080 C0C0C0 808080 ' +
  '9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF 000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF ' +
  '00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99 3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696 ' +
  '003366 339966 003300 333300 993300 993366 333399 333333'
)
  .toLowerCase()
  .split(' ')

/** The number that a macro sees for a stored colour; 0 without one. */
export function bgr(color: string | null | undefined): number {
  if (!color) return 0
  const [red, green, blue] = hex(color)
  return red + green * 256 + blue * 65536
}
/**
 * A colour that the system chooses, by its place in the system's list. Macros write it &H80000005, which is negative.
 */
export const systemColor = (place: number): number => place - 0x80000000
const SYSTEM: ReadonlyMap<number, string> = new Map([
  [5, '#ffffff'],
  [8, '#000000'],
  [13, '#0078d7'],
  [14, '#ffffff'],
  [15, '#f0f0f0'],
  [16, '#a0a0a0'],
  [17, '#6d6d6d'],
  [18, '#000000'],
  [24, '#ffffe1'],
])

/** The colour to store for a macro's number. */
export function hexOf(number: number): string {
  const n = Math.round(number) >>> 0
  return colorFrom([n & 255, (n >> 8) & 255, (n >> 16) & 255])
}
/** The same for something that has a colour of the system by itself; null stands for that. */
export function ownColor(number: number, usual: number): string | null {
  const n = Math.round(number) | 0
  if (n === usual) return null
  return n < 0 ? (SYSTEM.get(n & 0xff) ?? null) : hexOf(n & 0xffffff)
}
/** The same for colours that cells may do without: xlNone and xlAutomatic take theirs away. */
export const colorOrNone = (number: number): string | null =>
  number === -4142 || number === -4105 ? null : hexOf(number)
/** The colour at a place in the palette, 1 to 56; undefined for any other number. */
export function colorIndexHex(index: number): string | undefined {
  const entry = PALETTE[Math.round(index) - 1]
  return entry && `#${entry}`
}
/** The place of the nearest palette colour. */
export function nearestIndex(color: string): number {
  const [red, green, blue] = hex(color)
  let best = 0
  let least = Number.POSITIVE_INFINITY
  for (const [i, entry] of PALETTE.entries()) {
    const [r, g, b] = hex(entry)
    const distance = (r - red) ** 2 + (g - green) ** 2 + (b - blue) ** 2
    if (distance < least) {
      least = distance
      best = i + 1
    }
  }
  return best
}

/** The theme's colour for a ThemeColor number, 1 to 12 (1 is white paper, 2 black text); undefined for any other. */
export function themeHex(theme: Theme, index: number): string | undefined {
  const key = CELL_COLOR_KEYS[Math.round(index) - 1]
  return key && `#${theme.colors[key].toLowerCase()}`
}

/** A colour made lighter (t from 0 to 1) or darker (from -1 to 0). */
export const tint = (color: string, t: number): string =>
  `#${applyTint(color, Math.min(1, Math.max(-1, t))).toLowerCase()}`
