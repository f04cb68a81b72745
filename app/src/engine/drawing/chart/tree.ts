// Categories within categories, with their values: what treemaps and sunbursts show.
import type { ChartData } from './data.ts'

export interface Branch {
  readonly name: string
  value: number
  readonly branches: Branch[]
  /** Position of the outermost category that it belongs to: its colour. */
  readonly top: number
  /** Position of the first point in it. */
  readonly point: number
  readonly depth: number
}

/** At most this many points are read: more can't be seen on any screen. */
const MOST_POINTS = 20_000

/** The outermost categories, largest first. A blank name means that of the row above. */
export function treeOf({ series, categories }: ChartData): Branch[] {
  const roots: Branch[] = []
  const [first] = series
  if (!first) return roots
  const { values } = first
  const levels = Math.max(1, categories.levels)
  /** The branches of the row before, the outermost first. */
  let path: Branch[] = []
  for (let i = 0; i < Math.min(values.length, MOST_POINTS); i++) {
    const value = values[i]!
    const names = Array.from({ length: levels }, (_, level) => categories.text(i, level))
    const next: Branch[] = []
    let isSame = true
    for (const [depth, name] of names.entries()) {
      const above = path[depth]
      const isLast = depth === levels - 1
      if (isSame && above && !isLast && (name === '' || name === above.name)) {
        next.push(above)
        continue
      }
      // A row that names only outer categories is a leaf of the last one that it names.
      if (name === '' && (!isLast || next.length > 0)) continue
      isSame = false
      const parent = next.at(-1)
      const siblings = parent?.branches ?? roots
      const known = isLast ? undefined : siblings.find(branch => branch.name === name)
      const branch = known ?? {
        name,
        value: 0,
        branches: [],
        top: parent?.top ?? roots.length,
        point: i,
        depth: next.length,
      }
      if (!known) siblings.push(branch)
      next.push(branch)
    }
    if (value > 0) for (const branch of next) branch.value += value
    path = next
  }
  return largestFirst(roots)
}

const largestFirst = (list: readonly Branch[]): Branch[] =>
  list
    .filter(({ value }) => value > 0)
    .sort((a, b) => b.value - a.value)
    .map(branch => ({ ...branch, branches: largestFirst(branch.branches) }))
