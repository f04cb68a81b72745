// Draws a model pixel by pixel, each with its distance: that stays fast with hundreds of thousands of triangles, where
// sorting and filling them one by one does not.
import type { Model, Rgb } from './model.ts'
import { normalsOf } from './normals.ts'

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

/** How bright a surface is that faces a direction; z points towards the eye. */
function brightness(nx: number, ny: number, nz: number): number {
  const length = Math.sqrt(nx * nx + ny * ny + nz * nz) || 1
  const lit = (nx * LIGHT[0] + ny * LIGHT[1] + nz * LIGHT[2]) / length
  return 0.42 + 0.62 * Math.max(0, lit) + 0.06 * Math.abs(nz / length)
}

/**
 * How bright the three corners of a triangle are, whose numbers begin at `at`, for one that faces (nx, ny, nz) as it is
 * seen. Files don't agree on which side of a triangle is outside, so both are lit.
 */
function lighting(normals: Float32Array | null, { yaw, pitch }: ModelView): Lighting {
  const [cy, sy, cp, sp] = [Math.cos(yaw), Math.sin(yaw), Math.cos(pitch), Math.sin(pitch)]
  return (light, at, nx, ny, nz) => {
    const toEye = nz < 0 ? -1 : 1
    if (!normals) {
      light.fill(brightness(nx * toEye, ny * toEye, nz * toEye))
      return
    }
    for (let corner = 0; corner < 3; corner++) {
      const start = at + 3 * corner
      const y = normals[start + 1]!
      const depth = normals[start + 2]! * cy - normals[start]! * sy
      const x = normals[start]! * cy + normals[start + 2]! * sy
      const up = y * cp - depth * sp
      const out = y * sp + depth * cp
      const side = x * nx + up * ny + out * nz < 0 ? -toEye : toEye
      light[corner] = brightness(x * side, up * side, out * side)
    }
  }
}
type Lighting = (light: Float64Array, at: number, nx: number, ny: number, nz: number) => void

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
  const lightUp = lighting(normalsOf(model), view)
  const light = new Float64Array(3)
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
    lightUp(light, at, az * by - ay * bz, az * bx - ax * bz, -area)
    const [r, g, b] = one ?? model.col?.[at / 9] ?? PLAIN
    const light1 = light[0]! * 255
    const light2 = light[1]! * 255 - light1
    const light3 = light[2]! * 255 - light1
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
        const shade = light1 + share2 * light2 + share3 * light3
        pixels[byte] = r * shade
        pixels[byte + 1] = g * shade
        pixels[byte + 2] = b * shade
        pixels[byte + 3] = 255
      }
    }
  }
  return pixels
}
