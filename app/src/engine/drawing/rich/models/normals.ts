// The directions that a model's surface faces at the corners of its triangles. Where triangles meet almost flat they
// share one, so that round things look round; at edges each keeps its own.
import type { Model } from './model.ts'

/** Triangles of larger models are too small to be told apart. */
const MOST_TRIANGLES = 300_000
/** Triangles that meet at a wider angle than 40° have an edge between them. */
const FLAT = Math.cos((40 * Math.PI) / 180)
/** The middle of a fan can belong to thousands: a part of them tells enough. */
const MOST_NEIGHBORS = 32

/** The direction of each triangle, of length 1; 0 for those without an area. */
function facesOf(pos: Float32Array): Float32Array {
  const faces = new Float32Array(pos.length / 3)
  for (let at = 0, face = 0; at < pos.length; at += 9, face += 3) {
    const ax = pos[at + 3]! - pos[at]!
    const ay = pos[at + 4]! - pos[at + 1]!
    const az = pos[at + 5]! - pos[at + 2]!
    const bx = pos[at + 6]! - pos[at]!
    const by = pos[at + 7]! - pos[at + 1]!
    const bz = pos[at + 8]! - pos[at + 2]!
    const x = ay * bz - az * by
    const y = az * bx - ax * bz
    const z = ax * by - ay * bx
    const length = Math.sqrt(x * x + y * y + z * z) || 1
    faces[face] = x / length
    faces[face + 1] = y / length
    faces[face + 2] = z / length
  }
  return faces
}

/** For each corner the one before it in the same place, -1 for the first; and the last one by any of them. */
function samePlaces(pos: Float32Array): { before: Int32Array; lastAt: (corner: number) => number } {
  const count = pos.length / 3
  const size = 2 ** Math.ceil(Math.log2(count * 2 + 2))
  const last = new Int32Array(size).fill(-1)
  const before = new Int32Array(count).fill(-1)
  // Programs write the same place a little differently each time.
  const places = new Int32Array(pos.length)
  for (let i = 0; i < pos.length; i++) places[i] = Math.round(pos[i]! * 50_000)
  const slotOf = (corner: number): number => {
    const [x, y, z] = [places[corner * 3]!, places[corner * 3 + 1]!, places[corner * 3 + 2]!]
    const mixed = Math.imul(Math.imul(x, 0x9e3779b1) + y, 0x85ebca6b) + Math.imul(z, 0xc2b2ae35)
    const spread = Math.imul(mixed ^ (mixed >>> 15), 0x2c1b3c6d)
    let slot = (spread ^ (spread >>> 13)) & (size - 1)
    for (let known = last[slot]!; known >= 0; known = last[slot]!) {
      if (places[known * 3] === x && places[known * 3 + 1] === y && places[known * 3 + 2] === z) break
      slot = (slot + 1) & (size - 1)
    }
    return slot
  }
  for (let corner = 0; corner < count; corner++) {
    const slot = slotOf(corner)
    before[corner] = last[slot]!
    last[slot] = corner
  }
  return { before, lastAt: corner => last[slotOf(corner)]! }
}

function smoothed({ pos, tris }: Model): Float32Array | null {
  if (tris > MOST_TRIANGLES) return null
  const faces = facesOf(pos)
  const { before, lastAt } = samePlaces(pos)
  const normals = new Float32Array(pos.length)
  for (let corner = 0; corner < tris * 3; corner++) {
    const own = corner - (corner % 3)
    const [x, y, z] = [faces[own]!, faces[own + 1]!, faces[own + 2]!]
    let [sx, sy, sz] = [x, y, z]
    let left = MOST_NEIGHBORS
    for (let other = lastAt(corner); other >= 0 && left > 0; other = before[other]!, left--) {
      if (other === corner) continue
      const face = other - (other % 3)
      const [ox, oy, oz] = [faces[face]!, faces[face + 1]!, faces[face + 2]!]
      const turn = x * ox + y * oy + z * oz
      if (Math.abs(turn) < FLAT) continue
      // Files don't agree on which side of a triangle is outside.
      const side = Math.sign(turn)
      sx += side * ox
      sy += side * oy
      sz += side * oz
    }
    const length = Math.sqrt(sx * sx + sy * sy + sz * sz) || 1
    normals[corner * 3] = sx / length
    normals[corner * 3 + 1] = sy / length
    normals[corner * 3 + 2] = sz / length
  }
  return normals
}

const known = new WeakMap<Model, Float32Array | null>()

/** x, y and z of the direction at each corner, found once for each model; null when its triangles can stay flat. */
export function normalsOf(model: Model): Float32Array | null {
  let normals = known.get(model)
  if (normals === undefined) known.set(model, (normals = smoothed(model)))
  return normals
}
