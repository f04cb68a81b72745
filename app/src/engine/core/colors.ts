// Colours as red, green and blue, and colours between two others.

/** Whether a value is a colour as workbooks keep them: "#" and six digits. */
export const isColor = (value: unknown): value is string => typeof value === 'string' && /^#[\da-f]{6}$/i.test(value)

/** Red, green and blue, 0 to 255, of a colour such as "#63be7b", with or without its "#"; black for any other text. */
export function hex(color: string): readonly [r: number, g: number, b: number] {
  const digits = /^#?([\da-f]{6})/i.exec(color)?.[1] ?? '000000'
  const n = Number.parseInt(digits, 16)
  return [n >> 16, (n >> 8) & 255, n & 255]
}

/** The colour with this much red, green and blue; what is beyond 0 to 255 counts as that end. */
export const colorFrom = (channels: readonly number[]): string =>
  `#${channels
    .map(value =>
      Math.round(Math.min(255, Math.max(0, value)))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`

/** The colour a part of the way (0 to 1) from one colour to another. */
export function mix(from: string, to: string, part: number): string {
  const t = Math.min(1, Math.max(0, part))
  const end = hex(to)
  return colorFrom(hex(from).map((value, i) => value + (end[i]! - value) * t))
}

/** How bright a colour is to the eye, 0 to 1. */
export function luminance(color: string): number {
  const [r = 0, g = 0, b = 0] = hex(color).map(channel => {
    const part = channel / 255
    return part <= 0.03928 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}
