// What colours are called in words: a number says nothing to those who hear it.

/** The standard colours of the palette, which have names of their own. */
const KNOWN: ReadonlyMap<string, string> = new Map([
  ['#c00000', 'Dark Red'],
  ['#ff0000', 'Red'],
  ['#ffc000', 'Orange'],
  ['#ffff00', 'Yellow'],
  ['#92d050', 'Light Green'],
  ['#00b050', 'Green'],
  ['#00b0f0', 'Light Blue'],
  ['#0070c0', 'Blue'],
  ['#002060', 'Dark Blue'],
  ['#7030a0', 'Purple'],
])

/** Hues up to these degrees. */
const HUES = [
  [15, 'Red'],
  [48, 'Orange'],
  [68, 'Yellow'],
  [165, 'Green'],
  [195, 'Turquoise'],
  [252, 'Blue'],
  [292, 'Purple'],
  [342, 'Pink'],
  [360, 'Red'],
] as const

/** A colour such as #1f77b4 in words; anything else stays as it is. */
export function colorName(color: string): string {
  const known = KNOWN.get(color.toLowerCase())
  if (known) return known
  const channels = /^#(..)(..)(..)$/
    .exec(color)
    ?.slice(1)
    .map(part => Number.parseInt(part, 16) / 255)
  if (!channels || channels.some(Number.isNaN)) return color
  const [red, green, blue] = channels as [number, number, number]
  const [least, most] = [Math.min(...channels), Math.max(...channels)]
  const light = (least + most) / 2
  const range = most - least
  if (light > 0.98) return 'White'
  if (light < 0.03) return 'Black'
  const shade = light > 0.72 ? 'Light ' : light < 0.33 ? 'Dark ' : ''
  if (range < 0.08) return `${shade}Gray`
  const sixth =
    most === red ? (green - blue) / range : most === green ? 2 + (blue - red) / range : 4 + (red - green) / range
  const hue = (sixth * 60 + 360) % 360
  return shade + HUES.find(([end]) => hue <= end)![1]
}
