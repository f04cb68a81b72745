// Models as 3D printers get them: a list of triangles, in bytes or as text.
import { viewOf } from '../../../core/bytes.ts'
import { utf8Text } from '../../../core/platform.ts'
import { checkCount, finish, type Model, swapYZ } from './model.ts'

/** Bytes before the first triangle, and of each. */
const HEAD = 84
const TRIANGLE = 50

function binary(view: DataView, count: number): Float32Array {
  checkCount(count)
  const pos = new Float32Array(count * 9)
  for (let t = 0; t < count; t++) {
    const start = HEAD + t * TRIANGLE + 12
    for (let i = 0; i < 9; i++) pos[t * 9 + i] = view.getFloat32(start + 4 * i, true)
  }
  return pos
}

/** Programs also write nan, inf or 1.#QNAN: such a corner has no place, but it counts. */
const NUMBER = String.raw`\s+([-+]?(?:nan|inf|\d\.#)\S*|[-+\d.e]+)`
const CORNER = new RegExp(`vertex${NUMBER.repeat(3)}`, 'gi')

function written(text: string): Float32Array {
  const numbers: number[] = []
  for (const [, x, y, z] of text.matchAll(CORNER)) {
    numbers.push(Number(x), Number(y), Number(z))
    if (numbers.length % 900_000 === 0) checkCount(numbers.length / 9)
  }
  return new Float32Array(numbers.slice(0, numbers.length - (numbers.length % 9)))
}

/** Reads an STL file; fails when it holds no triangles. */
export function stl(bytes: Uint8Array): Model {
  const view = viewOf(bytes)
  const count = bytes.length >= HEAD ? view.getUint32(80, true) : 0
  if (bytes.length === HEAD + count * TRIANGLE) return swapYZ(finish(binary(view, count), null))
  const pos = written(utf8Text(bytes))
  if (pos.length > 0) return swapYZ(finish(pos, null))
  // Some programs write something behind the last triangle.
  const hasRoom = count > 0 && bytes.length > HEAD + count * TRIANGLE
  if (!hasRoom) throw new Error('No triangles in this STL file.')
  return swapYZ(finish(binary(view, count), null))
}
