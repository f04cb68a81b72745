// Colours between the colours of a scale.

/** Red, green and blue of a colour such as "#63be7b"; black for any other text. */
export function hex(color: string): readonly [r: number, g: number, b: number] {
  const digits = /^#?([\da-f]{6})$/i.exec(color)?.[1] ?? '000000'
  const n = Number.parseInt(digits, 16)
  return [n >> 16, (n >> 8) & 255, n & 255]
}

/** The colour a part of the way (0 to 1) from one colour to another. */
export function mix(from: string, to: string, part: number): string {
  const t = Math.min(1, Math.max(0, part))
  const end = hex(to)
  const channels = hex(from).map((value, i) => Math.round(value + (end[i]! - value) * t))
  return `#${channels.map(value => value.toString(16).padStart(2, '0')).join('')}`
}
