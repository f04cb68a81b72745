// The colours of chart series. Neighbours in a palette can be told apart by people who see no difference
// between red and green; on a dark background they get lighter.
import { hex, luminance, mix } from '../../core/colors.ts'
import { accents, type Theme } from '../../styles/themes.ts'
import type { Chart } from '../records.ts'

const split = (colors: string): readonly string[] => colors.split(' ')

/** The chart palettes by key, beside that of the document theme, which new charts have. */
export const PALETTES: Readonly<Record<string, readonly string[]>> = {
  lagoon: split('#12858a #e8772e #2f5fa8 #f0b429 #1f3f73 #5aa469 #8a5fb0 #f3a36f'),
  ocean: split('#0b4f78 #4fb39b #2e8fc4 #12695f #86b9de #6c5bd4 #0d2f4f #7fc7d0'),
  earth: split('#7d4e24 #d39a3d #2f4a3f #cfa878 #6f8f86 #c25b38 #3f3026 #a3ad63'),
  mono: split('#2b3440 #8b95a3 #56616f #b3bcc6 #3f4a57 #a0a9b5 #6f7a88 #c6cdd5'),
  bright: split('#1f77ff #ff7a00 #444b59 #5bd08a #0b3d91 #e6274c #00a5c2 #7a1f3d'),
}
export const DEFAULT_PALETTE = 'lagoon'

/** Colours brighter than this get darker when they are used again, the others lighter. */
const BRIGHT = 0.25

/** A palette with further shades, so that more series than it has colours can be told apart. */
function extended(colors: readonly string[]): readonly string[] {
  const shaded = (lighter: number, darker: number): string[] =>
    colors.map(color => (luminance(color) > BRIGHT ? mix(color, '#000000', darker) : mix(color, '#ffffff', lighter)))
  return [...colors, ...shaded(0.5, 0.4), ...shaded(0.72, 0.62)]
}

/**
 * The colours that series and points take in turn, by a palette's key; "theme" takes those of the document
 * theme, unknown keys the default.
 */
export function paletteColors(key: string | undefined, theme: Theme): readonly string[] {
  if (key === 'theme') return extended(accents(theme))
  return extended((key !== undefined && Object.hasOwn(PALETTES, key) && PALETTES[key]) || PALETTES[DEFAULT_PALETTE]!)
}

/**
 * The palette that most colours of a file's chart come from, and the places of its series there: what is added takes
 * colours that none of them has. It is the theme's, with these accents, unless another one has more of the colours.
 */
export function inPalette(
  { series, pointColors = [] }: Pick<Chart, 'series' | 'pointColors'>,
  accents: readonly string[],
): Pick<Chart, 'palette' | 'series'> {
  const used = [...series.map(({ color }) => color), ...pointColors].map(color => color?.toLowerCase())
  let best = { palette: 'theme', colors: accents.map(color => color.toLowerCase()) }
  const count = ({ colors }: { colors: readonly string[] }): number =>
    colors.filter(color => used.includes(color)).length
  for (const [palette, colors] of Object.entries(PALETTES)) {
    if (count({ colors }) > count(best)) best = { palette, colors: [...colors] }
  }
  const shadeOf = (i: number): number => best.colors.indexOf(used[i] ?? '')
  const isElsewhere = (i: number): boolean => shadeOf(i) >= 0 && shadeOf(i) !== i
  return {
    palette: best.palette,
    series: series.map((one, i) => (isElsewhere(i) ? { ...one, shade: shadeOf(i) } : one)),
  }
}

/** Least contrast between a series and the chart's background. */
const LEAST_CONTRAST = 2.6

/** A series colour as it shows on a background: dark ones get lighter where the chart is dark. */
export function visibleOn(background: string, color: string): string {
  const behind = luminance(background)
  if (behind > 0.2) return color
  let shown = color
  for (let part = 0.1; part < 0.8 && (luminance(shown) + 0.05) / (behind + 0.05) < LEAST_CONTRAST; part += 0.1) {
    shown = mix(color, '#ffffff', part)
  }
  return shown
}

/** Colours of a palette up to this many places apart must differ, by this much of red, green and blue together. */
const NEAR = 3
const LEAST_DIFFERENCE = 40

const areAlike = (a: string, b: string): boolean => {
  const other = hex(b)
  return Math.hypot(...hex(a).map((channel, i) => channel - other[i]!)) < LEAST_DIFFERENCE
}

/** A palette as it shows on a background. Dark colours that would become the same grey get lighter still. */
export function paletteOn(background: string, colors: readonly string[]): readonly string[] {
  const shown = colors.map(color => visibleOn(background, color))
  for (const [i, color] of shown.entries()) {
    if (color === colors[i]) continue
    const near = shown.filter((_, k) => k !== i && Math.abs(k - i) <= NEAR)
    const shades = Array.from({ length: 9 }, (_, part) => mix(color, '#ffffff', part / 10))
    shown[i] = shades.find(shade => !near.some(other => areAlike(shade, other))) ?? color
  }
  return shown
}

/** Text over a filled part of a chart: white or nearly black, whichever is easier to read. */
export const textOver = (fill: string): string =>
  fill === 'transparent' || luminance(fill) > 0.25 ? '#262626' : '#ffffff'
