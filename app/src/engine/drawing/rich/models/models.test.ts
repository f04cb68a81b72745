import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseModel } from './index.ts'
import { modelPixels } from './paint.ts'

const bytes = (text: string): Uint8Array => new TextEncoder().encode(text)

/** A GLB file of one triangle, with changes to its scene. */
function glbOf(change: object): Uint8Array {
  const scene = {
    accessors: [{ bufferView: 0, componentType: 5126, count: 3, type: 'VEC3' }],
    bufferViews: [{ buffer: 0, byteLength: 36 }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    nodes: [{ mesh: 0 }],
    ...change,
  }
  const json = bytes(JSON.stringify(scene).padEnd(1000))
  const file = new Uint8Array(28 + json.length + 36)
  const view = new DataView(file.buffer)
  const corners = [0, 0, 0, 2, 0, 0, 0, 2, 0]
  view.setUint32(0, 0x46546c67, true)
  view.setUint32(12, json.length, true)
  view.setUint32(16, 0x4e4f534a, true)
  file.set(json, 20)
  view.setUint32(20 + json.length, 36, true)
  view.setUint32(24 + json.length, 0x004e4942, true)
  corners.forEach((value, i) => {
    view.setFloat32(28 + json.length + 4 * i, value, true)
  })
  return file
}

/** The three corners of the file in the place of the first ones; its last bytes, all 0, tell which. */
const SPARSE = {
  count: 1,
  indices: { bufferView: 1, componentType: 5121 },
  values: { bufferView: 0, byteOffset: 12 },
}
const TWO_VIEWS = { bufferViews: [{ byteLength: 36 }, { byteOffset: 35, byteLength: 1 }] }

test('models are read from all three kinds of files', () => {
  const vertices = Array.from({ length: 10 }, (_, i) => `VERTEX ${i} ${i * i} 1e0`).join('\n')
  const cases: [name: string, file: Uint8Array, triangles: number][] = [
    ['scan.stl', bytes(`solid x\n${vertices}`), 3],
    ['hole.stl', bytes(`solid x\nvertex nan -inf 1.#QNAN\n${vertices}`), 2],
    ['empty.stl', new Uint8Array(84), 0],
    ['plan.obj', bytes('v 0 0 0\r\nv 2 0 0\r\nv 2 2 0\r\nv 0 2 0\r\nf 1/1/1 2/2/2 3 -1 # floor\r\nf 1 2 \\\n9'), 3],
    ['part.glb', glbOf({}), 1],
    [
      'sparse.glb',
      glbOf({ accessors: [{ count: 6, componentType: 5126, type: 'VEC3', sparse: SPARSE }], ...TWO_VIEWS }),
      2,
    ],
  ]
  for (const [name, file, triangles] of cases) {
    const { tris, pos } = parseModel(file, name)
    assert.equal(tris, triangles, name)
    assert.ok(
      pos.every(value => Math.abs(value) <= 1),
      name,
    )
  }
})

test('a model that would hang the window or is not all there is refused', () => {
  const cases: [name: string, file: Uint8Array, reason: RegExp][] = [
    ['a.txt', bytes('x'), /reads 3D models in/],
    ['a.obj', bytes('v 0 0 0'), /No faces/],
    ['a.glb', bytes('x'), /Not a GLB/],
    ['a.glb', glbOf({ nodes: [{ mesh: 0, children: [0] }] }), /damaged/],
    ['a.glb', glbOf({ accessors: [{ bufferView: 0, componentType: 5126, count: 9e9, type: 'VEC3' }] }), /damaged/],
    ['a.glb', glbOf({ extensionsRequired: ['EXT_meshopt_compression'] }), /can't read/],
    ['a.glb', glbOf({ meshes: [{ primitives: [{ mode: 1, attributes: { POSITION: 0 } }] }] }), /No meshes/],
  ]
  for (const [name, file, reason] of cases) assert.throws(() => parseModel(file, name), reason)
})

test('round models are shaded evenly, edges stay sharp', () => {
  // Eight sides around an upright axis: 45° between them, or 16 sides with 22.5°.
  const shades = (sides: number): number => {
    const corners: string[] = []
    const at = (i: number, z: number): string =>
      `vertex ${Math.cos((i * 2 * Math.PI) / sides).toFixed(6)} ${Math.sin((i * 2 * Math.PI) / sides).toFixed(6)} ${z}`
    for (let i = 0; i < sides; i++) {
      const next = (i + 1) % sides
      corners.push(at(i, 0), at(next, 0), at(next, 1), at(i, 0), at(next, 1), at(i, 1))
    }
    const model = parseModel(bytes(corners.join('\n')), 'tube.stl')
    const pixels = modelPixels(model, 200, 100, { yaw: 0, pitch: 0 })
    const row = pixels.subarray(50 * 800, 51 * 800).filter((_, i) => i % 4 === 0)
    return new Set(row).size
  }
  assert.ok(shades(8) <= 6, `${shades(8)} shades`)
  assert.ok(shades(16) > 20, `${shades(16)} shades`)
})

test('each view shows the side that its name says', () => {
  // A plate at each side of a box, told apart by its colour.
  const plates: [normal: [number, number, number], color: [number, number, number]][] = [
    [
      [0, 0, 1],
      [1, 0, 0],
    ],
    [
      [0, 0, -1],
      [0, 1, 0],
    ],
    [
      [-1, 0, 0],
      [0, 0, 1],
    ],
    [
      [1, 0, 0],
      [1, 1, 0],
    ],
    [
      [0, 1, 0],
      [0, 1, 1],
    ],
  ]
  const corners = plates.flatMap(([[x, y, z]]) => {
    const [u, v] =
      y === 0
        ? [
            [z, 0, x],
            [0, 1, 0],
          ]
        : [
            [1, 0, 0],
            [0, 0, 1],
          ]
    const at = (a: number, b: number): number[] => [x, y, z].map((n, i) => 0.5 * n + 0.4 * (a * u![i]! + b * v![i]!))
    return [...at(-1, -1), ...at(1, -1), ...at(0, 1)]
  })
  const model = { pos: new Float32Array(corners), col: plates.map(([, color]) => color), tris: plates.length }
  const views: [yaw: number, pitch: number][] = [
    [0, 0],
    [Math.PI, 0],
    [Math.PI / 2, 0],
    [-Math.PI / 2, 0],
    [0, 1.5],
  ]
  views.forEach(([yaw, pitch], i) => {
    const pixels = modelPixels(model, 21, 21, { yaw, pitch })
    const middle = [...pixels.slice(4 * (10 * 21 + 10), 4 * (10 * 21 + 10) + 3)]
    assert.deepEqual(
      middle.map(value => (value > 0 ? 1 : 0)),
      plates[i]![1],
    )
  })
})
