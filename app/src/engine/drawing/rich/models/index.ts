// Reads files with 3D models.
import { utf8Text } from '../../../core/platform.ts'
import { glb } from './glb.ts'
import type { Model } from './model.ts'
import { obj } from './obj.ts'
import { stl } from './stl.ts'

/** Reads a model; the name only tells its format. Fails with a sentence for the user. */
export function parseModel(bytes: Uint8Array, name = ''): Model {
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  const head = utf8Text(bytes.subarray(0, 80))
  if (extension === 'glb' || head.startsWith('glTF')) return glb(bytes)
  if (extension === 'obj') return obj(utf8Text(bytes))
  if (extension === 'stl' || /^solid/i.test(head) || bytes.length > 84) return stl(bytes)
  throw new Error('Quintabel reads 3D models in .glb, .stl and .obj files.')
}
