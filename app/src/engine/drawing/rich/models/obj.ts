// Models in the text format of most modelling programs: corners first, then faces that name them.
import { checkCount, finish, type Model } from './model.ts'

/** Reads an OBJ file; fails when it has no faces. */
export function obj(text: string): Model {
  const places: number[] = []
  /** Numbers of corners, three for each triangle; 0 is the first one. */
  const corners: number[] = []
  // A backslash at the end of a line continues it.
  for (const written of text.replace(/\\\r?\n/g, ' ').split(/\r?\n|\r/)) {
    const comment = written.indexOf('#')
    const line = comment < 0 ? written : written.slice(0, comment)
    if (line.startsWith('v ')) {
      const [, x, y, z] = line.trimEnd().split(/\s+/)
      places.push(Number(x), Number(y), Number(z))
    } else if (line.startsWith('f ')) {
      const count = places.length / 3
      const face = line
        .trimEnd()
        .split(/\s+/)
        .slice(1)
        .map(reference => Number.parseInt(reference.split('/')[0]!, 10))
        .map(n => (n < 0 ? count + n : n - 1))
      checkCount(corners.length / 3 + face.length)
      for (let i = 2; i < face.length; i++) corners.push(face[0]!, face[i - 1]!, face[i]!)
    }
  }
  if (corners.length === 0) throw new Error('No faces in this OBJ file.')
  const pos = new Float32Array(corners.length * 3)
  corners.forEach((corner, i) => {
    const start = corner * 3
    if (!(start >= 0 && start < places.length)) return
    for (let axis = 0; axis < 3; axis++) pos[i * 3 + axis] = places[start + axis]!
  })
  return finish(pos, null)
}
