// 3D models as lists of triangles.

export interface Model {
  /** x, y, z of the three corners of each triangle, within 1 of the middle; y points up. */
  pos: Float32Array
  /** Red, green and blue of each triangle from 0 to 1; null when the file has no colours. */
  col: Rgb[] | null
  tris: number
}
export type Rgb = readonly [r: number, g: number, b: number]

/** Larger models would hold up the window each time they are drawn. */
const MAX_TRIANGLES = 2_000_000

/** Refuses a model that has too many triangles. */
export function checkCount(triangles: number): void {
  if (triangles > MAX_TRIANGLES) {
    throw new Error('This model has more than 2 million triangles, too many to turn it smoothly.')
  }
}

/** Leaves out triangles with a corner that has no place: one of them would take the whole model along. */
function placed(pos: Float32Array, col: readonly Rgb[] | null): { pos: Float32Array; col: Rgb[] | null } {
  const isPlaced = (start: number): boolean => {
    for (let i = start; i < start + 9; i++) if (!Number.isFinite(pos[i])) return false
    return true
  }
  const colors: Rgb[] = []
  let end = 0
  for (let start = 0; start + 9 <= pos.length; start += 9) {
    if (!isPlaced(start)) continue
    if (end !== start) pos.copyWithin(end, start, start + 9)
    if (col) colors.push(col[start / 9]!)
    end += 9
  }
  return { pos: pos.subarray(0, end), col: col && colors }
}

/** A model of triangles in any size and place. The list of corners becomes the model's own. */
export function finish(corners: Float32Array, colors: readonly Rgb[] | null): Model {
  const { pos, col } = placed(corners, colors)
  const low = [Infinity, Infinity, Infinity]
  const high = [-Infinity, -Infinity, -Infinity]
  for (let i = 0; i < pos.length; i++) {
    const value = pos[i]!
    if (value < low[i % 3]!) low[i % 3] = value
    if (value > high[i % 3]!) high[i % 3] = value
  }
  const radius = Math.max(1e-9, Math.hypot(...high.map((value, axis) => value - low[axis]!)) / 2)
  const middle = high.map((value, axis) => (value + low[axis]!) / 2)
  for (let i = 0; i < pos.length; i++) pos[i] = (pos[i]! - middle[i % 3]!) / radius
  return { pos, col, tris: pos.length / 9 }
}

/** Stands a model up whose height is z. */
export function swapYZ(model: Model): Model {
  const { pos } = model
  for (let i = 0; i < pos.length; i += 3) {
    const y = pos[i + 1]!
    pos[i + 1] = pos[i + 2]!
    pos[i + 2] = -y
  }
  return model
}
