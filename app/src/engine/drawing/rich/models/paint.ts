// Draws a model pixel by pixel, each with its distance: that stays fast with hundreds of thousands of triangles, where
// sorting and filling them one by one does not.
import type { Model, Rgb } from './model.ts'

export interface ModelView {
  /** Radians by which it is turned about its height, and tilted towards who looks at it. */
  yaw: number
  pitch: number
  /** One colour for all of it, as #rrggbb. */
  color?: string | undefined
}

const PLAIN: Rgb = [0.62, 0.68, 0.76]
/** Where the light comes from: from the left above, in front. */
const LIGHT = [-0.4, 0.62, 0.675] as const
/** Share of the area that the model takes. */
const ROOM = 0.94

function rgbOf(color: string | undefined): Rgb | null {
  const digits = /^#([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})$/i.exec(color ?? '')
  if (!digits) return null
  const [r = 0, g = 0, b = 0] = digits.slice(1).map(part => Number.parseInt(part, 16) / 255)
  return [r, g, b]
}

/** All corners as they are seen, in pixels: x to the right, y down, z towards the eye. */
function turned({ pos }: Model, { yaw, pitch }: ModelView, width: number, height: number): Float32Array {
  const scale = (Math.min(width, height) / 2) * ROOM
  const cy = Math.cos(yaw) * scale
  const sy = Math.sin(yaw) * scale
  const cp = Math.cos(pitch)
  const sp = Math.sin(pitch)
  const seen = new Float32Array(pos.length)
  for (let i = 0; i < pos.length; i += 3) {
    const x = pos[i]!
    const y = pos[i + 1]! * scale
    const z = pos[i + 2]!
    const depth = z * cy - x * sy
    seen[i] = width / 2 + x * cy + z * sy
    seen[i + 1] = height / 2 - y * cp + depth * sp
    seen[i + 2] = y * sp + depth * cp
  }
  return seen
}

/**
 * How bright a triangle is, by the direction that it faces. Files don't agree on which side of a triangle is outside,
 * so both are lit.
 */
function brightness(nx: number, ny: number, nz: number): number {
  const length = Math.sqrt(nx * nx + ny * ny + nz * nz) || 1
  const toEye = nz < 0 ? -1 : 1
  const lit = (toEye * (nx * LIGHT[0] + ny * LIGHT[1] + nz * LIGHT[2])) / length
  return 0.42 + 0.62 * Math.max(0, lit) + 0.06 * Math.abs(nz / length)
}

/** A picture of a model in a width and height, as red, green, blue and alpha of each pixel; clear around the model. */
export function modelPixels(
  model: Model,
  width: number,
  height: number,
  view: ModelView,
): Uint8ClampedArray<ArrayBuffer> {
  const pixels = new Uint8ClampedArray(width * height * 4)
  const depths = new Float32Array(width * height).fill(-Infinity)
  const seen = turned(model, view, width, height)
  const one = rgbOf(view.color)
  for (let at = 0; at < seen.length; at += 9) {
    const x1 = seen[at]!
    const y1 = seen[at + 1]!
    const z1 = seen[at + 2]!
    const x2 = seen[at + 3]!
    const y2 = seen[at + 4]!
    const x3 = seen[at + 6]!
    const y3 = seen[at + 7]!
    // Most triangles of large models lie between the middles of two pixels.
    const left = Math.max(0, Math.ceil(Math.min(x1, x2, x3) - 0.5))
    const right = Math.min(width - 1, Math.floor(Math.max(x1, x2, x3) - 0.5))
    if (left > right) continue
    const top = Math.max(0, Math.ceil(Math.min(y1, y2, y3) - 0.5))
    const bottom = Math.min(height - 1, Math.floor(Math.max(y1, y2, y3) - 0.5))
    if (top > bottom) continue
    const ax = x2 - x1
    const ay = y2 - y1
    const az = seen[at + 5]! - z1
    const bx = x3 - x1
    const by = y3 - y1
    const bz = seen[at + 8]! - z1
    const area = ax * by - bx * ay
    if (area === 0) continue
    const light = brightness(az * by - ay * bz, az * bx - ax * bz, -area) * 255
    const [r, g, b] = one ?? model.col?.[at / 9] ?? PLAIN
    const [red, green, blue] = [r * light, g * light, b * light]
    // Shares of the second and third corner at the first pixel of a row, and what a step to the right adds.
    const step2 = by / area
    const step3 = -ay / area
    for (let y = top; y <= bottom; y++) {
      const px = left + 0.5 - x1
      const py = y + 0.5 - y1
      let share2 = (px * by - py * bx) / area
      let share3 = (py * ax - px * ay) / area
      for (let x = left; x <= right; x++, share2 += step2, share3 += step3) {
        if (share2 < -1e-6 || share3 < -1e-6 || share2 + share3 > 1.000001) continue
        const depth = z1 + share2 * az + share3 * bz
        const pixel = y * width + x
        if (depth <= depths[pixel]!) continue
        depths[pixel] = depth
        const byte = pixel * 4
        pixels[byte] = red
        pixels[byte + 1] = green
        pixels[byte + 2] = blue
        pixels[byte + 3] = 255
      }
    }
  }
  return pixels
}
