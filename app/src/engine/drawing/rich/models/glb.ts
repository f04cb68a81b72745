// Models as the web uses them: a scene of parts, each with its place, over one block of numbers. The file says itself
// how far its parts go, so everything is checked against the bytes that are there.
import { viewOf } from '../../../core/bytes.ts'
import { utf8Text } from '../../../core/platform.ts'
import { isRecord } from '../../../workbook/plain-data.ts'
import { type Matrix, placing, STILL, times } from './matrix.ts'
import { checkCount, finish, type Model, type Rgb } from './model.ts'

const UNREADABLE = "This GLB file stores its shapes in a way Quintabel can't read."
const DAMAGED = 'This GLB file is damaged.'

const MAGIC = 0x46546c67
const JSON_CHUNK = 0x4e4f534a
const BINARY_CHUNK = 0x004e4942
const GRAY: Rgb = [0.75, 0.77, 0.8]

/** Nodes and their parts that a scene may have. */
const MOST_VISITS = 100_000

type Data = { readonly [field: string]: unknown }

/** Numbers of an element by its type. */
const COMPONENTS = new Map([
  ['SCALAR', 1],
  ['VEC2', 2],
  ['VEC3', 3],
  ['VEC4', 4],
  ['MAT4', 16],
])

interface Format {
  size: number
  read(view: DataView, at: number): number
  /** What stands for 1 where whole numbers mean shares. */
  one: number
}
const FORMATS: ReadonlyMap<unknown, Format> = new Map<unknown, Format>([
  [5120, { size: 1, read: (view, at) => view.getInt8(at), one: 127 }],
  [5121, { size: 1, read: (view, at) => view.getUint8(at), one: 255 }],
  [5122, { size: 2, read: (view, at) => view.getInt16(at, true), one: 32767 }],
  [5123, { size: 2, read: (view, at) => view.getUint16(at, true), one: 65535 }],
  [5125, { size: 4, read: (view, at) => view.getUint32(at, true), one: 1 }],
  [5126, { size: 4, read: (view, at) => view.getFloat32(at, true), one: 1 }],
])

const numbers = (data: unknown): number[] => (Array.isArray(data) ? data.map(Number) : [])
const whole = (data: unknown): number => (typeof data === 'number' && data >= 0 ? Math.floor(data) : 0)

interface List {
  values: Float64Array
  width: number
}

class Scene {
  private readonly json: Data
  private readonly binary: DataView | null
  private readonly pos: number[] = []
  private readonly col: Rgb[] = []

  constructor(json: Data, binary: DataView | null) {
    this.json = json
    this.binary = binary
  }

  private entry(list: string, index: unknown): Data {
    const entries = this.json[list]
    const found: unknown = Array.isArray(entries) && typeof index === 'number' ? entries[index] : undefined
    if (!isRecord(found)) throw new Error(DAMAGED)
    return found
  }

  /** The numbers of a list, and how many make an element. Parts that share one don't read it again. */
  private list(index: unknown): List {
    const list = this.lists.get(index) ?? this.read(index)
    this.lists.set(index, list)
    return list
  }
  private readonly lists = new Map<unknown, List>()

  private read(index: unknown): List {
    const accessor = this.entry('accessors', index)
    const width = COMPONENTS.get(String(accessor.type))
    if (!width) throw new Error(DAMAGED)
    const count = whole(accessor.count)
    const { sparse } = accessor
    // Without a place of their own they are 0 until others replace them; alone that means another way to store them.
    if (accessor.bufferView === undefined && !isRecord(sparse)) throw new Error(UNREADABLE)
    if (accessor.bufferView === undefined) checkCount(count / 3)
    const values =
      accessor.bufferView === undefined
        ? new Float64Array(count * width)
        : this.elements(accessor, accessor, width, count)
    if (isRecord(sparse)) this.replace(values, sparse, accessor, width)
    return { values, width }
  }

  /** Puts others in the place of some elements of a list. */
  private replace(values: Float64Array, { indices, values: others, count }: Data, accessor: Data, width: number): void {
    if (!isRecord(indices) || !isRecord(others)) throw new Error(DAMAGED)
    const places = this.elements(indices, indices, 1, whole(count))
    const now = this.elements(others, accessor, width, places.length)
    places.forEach((place, i) => {
      if ((place + 1) * width > values.length) throw new Error(DAMAGED)
      values.set(now.subarray(i * width, (i + 1) * width), place * width)
    })
  }

  /** Reads elements from where `place` says, written as `type` says. */
  private elements(place: Data, type: Data, width: number, count: number): Float64Array {
    const view = this.entry('bufferViews', place.bufferView)
    const buffers = this.json.buffers
    const buffer: unknown = Array.isArray(buffers) ? buffers[whole(view.buffer)] : undefined
    if (whole(view.buffer) !== 0 || (isRecord(buffer) && buffer.uri !== undefined)) throw new Error(UNREADABLE)
    const { binary } = this
    const format = FORMATS.get(type.componentType)
    if (!binary || !format) throw new Error(DAMAGED)
    const stride = whole(view.byteStride) || width * format.size
    const start = whole(view.byteOffset) + whole(place.byteOffset)
    if (count > 0 && start + (count - 1) * stride + width * format.size > binary.byteLength) throw new Error(DAMAGED)
    checkCount(count / 3)
    const one = type.normalized === true ? format.one : 1
    const values = new Float64Array(count * width)
    for (let k = 0; k < count; k++) {
      for (let c = 0; c < width; c++) {
        const value = format.read(binary, start + k * stride + c * format.size)
        values[k * width + c] = one === 1 ? value : Math.max(-1, value / one)
      }
    }
    return values
  }

  private color(material: unknown): Rgb {
    if (material === undefined || !Array.isArray(this.json.materials)) return GRAY
    const look = this.entry('materials', material).pbrMetallicRoughness
    const factor = isRecord(look) ? look.baseColorFactor : undefined
    if (!Array.isArray(factor)) return GRAY
    const [r = 0, g = 0, b = 0] = numbers(factor)
    return [r, g, b]
  }

  /**
   * Counts what is looked at: a scene that names the same parts over and over would never end, even without a triangle.
   */
  private countVisit(): void {
    if (++this.visited > MOST_VISITS) throw new Error(DAMAGED)
  }
  private visited = 0

  private primitive(part: Data, place: Matrix): void {
    this.countVisit()
    if (part.mode !== undefined && part.mode !== 4) return
    const { attributes } = part
    if (!isRecord(attributes)) throw new Error(DAMAGED)
    const { values, width } = this.list(attributes.POSITION)
    if (width !== 3) throw new Error(DAMAGED)
    const order = part.indices === undefined ? null : this.list(part.indices).values
    const corners = order ? order.length : values.length / 3
    const triangles = Math.floor(corners / 3)
    checkCount(this.col.length + triangles)
    const color = this.color(part.material)
    for (let i = 0; i < triangles * 3; i++) {
      const at = 3 * (order ? order[i]! : i)
      const [x, y, z] = [values[at], values[at + 1], values[at + 2]]
      if (x === undefined || y === undefined || z === undefined) throw new Error(DAMAGED)
      for (let row = 0; row < 3; row++) {
        this.pos.push(place[row]! * x + place[row + 4]! * y + place[row + 8]! * z + place[row + 12]!)
      }
    }
    for (let t = 0; t < triangles; t++) this.col.push(color)
  }

  /** Adds a node with all below it; `above` are the nodes that it stands in. */
  private visit(index: unknown, outer: Matrix, above: readonly unknown[]): void {
    this.countVisit()
    if (above.includes(index) || above.length > 200) throw new Error(DAMAGED)
    const node = this.entry('nodes', index)
    const own = numbers(node.matrix)
    const place = times(
      outer,
      own.length === 16 ? own : placing(numbers(node.translation), numbers(node.rotation), numbers(node.scale)),
    )
    if (node.mesh !== undefined) {
      const { primitives } = this.entry('meshes', node.mesh)
      for (const part of Array.isArray(primitives) ? primitives : []) if (isRecord(part)) this.primitive(part, place)
    }
    for (const child of Array.isArray(node.children) ? node.children : []) this.visit(child, place, [...above, index])
  }

  model(): Model {
    const { scenes, scene, nodes, extensionsRequired } = this.json
    const required = Array.isArray(extensionsRequired) ? extensionsRequired : []
    if (required.some(name => String(name).includes('compression'))) throw new Error(UNREADABLE)
    const every = Array.isArray(nodes) ? nodes.map((_, i) => i) : []
    const roots = Array.isArray(scenes) ? this.entry('scenes', scene ?? 0).nodes : every
    for (const root of Array.isArray(roots) ? roots : []) this.visit(root, STILL, [])
    if (this.col.length === 0) throw new Error('No meshes in this GLB file.')
    return finish(new Float32Array(this.pos), this.col)
  }
}

/** Reads a GLB file. */
export function glb(bytes: Uint8Array): Model {
  const view = viewOf(bytes)
  if (bytes.length < 4 || view.getUint32(0, true) !== MAGIC) throw new Error('Not a GLB file.')
  let json: unknown = null
  let binary: DataView | null = null
  for (let at = 12; at + 8 <= bytes.length; ) {
    const [length, type] = [view.getUint32(at, true), view.getUint32(at + 4, true)]
    const data = bytes.subarray(at + 8, at + 8 + length)
    if (type === JSON_CHUNK) json = parsed(data)
    if (type === BINARY_CHUNK) binary = viewOf(data)
    at += 8 + length
  }
  if (!isRecord(json)) throw new Error('This GLB file has no scene.')
  return new Scene(json, binary).model()
}

function parsed(data: Uint8Array): unknown {
  try {
    // Some programs fill the scene up with zeros instead of blanks.
    return JSON.parse(utf8Text(data.subarray(0, data.findLastIndex(byte => byte !== 0) + 1)))
  } catch {
    throw new Error(DAMAGED)
  }
}
