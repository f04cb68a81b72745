// Categories within categories, with their values: what treemaps and sunbursts show.
import type { ChartData } from './data.ts'
import { partsOf } from './shares.ts'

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

/** At most this many points have areas of their own: more can't be seen on any screen. */
export const MOST_AREAS = 2000
/** What all the small ones are together. */
export const OTHER = 'Other'

/** Branches of a category by their names; the outermost are those of `null`. */
type Known = Map<Branch | null, Map<string, Branch>>

function branchIn(known: Known, parent: Branch | null, name: string): Branch | undefined {
  return known.get(parent)?.get(name)
}
function remember(known: Known, parent: Branch | null, branch: Branch): void {
  const siblings = known.get(parent)
  if (siblings) siblings.set(branch.name, branch)
  else known.set(parent, new Map([[branch.name, branch]]))
}

/** The branches that the rows name, in their order. A blank name means that of the row above. */
function branchesOf({ series, categories }: ChartData): Branch[] {
  const roots: Branch[] = []
  const parts = partsOf(series[0]!)
  const levels = Math.max(1, categories.levels)
  const known: Known = new Map()
  /** The branches of the row before, the outermost first. */
  let path: Branch[] = []
  for (let i = 0; i < parts.length; i++) {
    const next: Branch[] = []
    let isSame = true
    for (let depth = 0; depth < levels; depth++) {
      const name = categories.text(i, depth)
      const above = path[depth]
      const isLast = depth === levels - 1
      if (isSame && above && !isLast && (name === '' || name === above.name)) {
        next.push(above)
        continue
      }
      // A row that names only outer categories is a leaf of the last one that it names.
      if (name === '' && (!isLast || next.length > 0)) continue
      isSame = false
      const parent = next.at(-1) ?? null
      let branch = isLast ? undefined : branchIn(known, parent, name)
      if (!branch) {
        branch = { name, value: 0, branches: [], top: parent?.top ?? roots.length, point: i, depth: next.length }
        const siblings = parent?.branches ?? roots
        siblings.push(branch)
        if (!isLast) remember(known, parent, branch)
      }
      next.push(branch)
    }
    for (const branch of next) branch.value += parts[i]!
    path = next
  }
  return roots
}

const leavesOf = (branches: readonly Branch[]): Branch[] =>
  branches.flatMap(branch => (branch.branches.length > 0 ? leavesOf(branch.branches) : [branch]))

/** The leaves of some branches that get no area of their own; null when all do. */
function smallest(branches: readonly Branch[]): ReadonlySet<Branch> | null {
  const leaves = leavesOf(branches).filter(({ value }) => value > 0)
  return leaves.length > MOST_AREAS ? new Set(leaves.sort((a, b) => b.value - a.value).slice(MOST_AREAS)) : null
}

function largestFirst(list: readonly Branch[], small: ReadonlySet<Branch> | null): Branch[] {
  const shown = list
    .filter(branch => branch.value > 0 && !small?.has(branch))
    .sort((a, b) => b.value - a.value)
    .map(branch => ({ ...branch, branches: largestFirst(branch.branches, small) }))
  const others = small ? list.filter(branch => small.has(branch)) : []
  return others.length > 0 ? [...shown, together(others)] : shown
}

/** Some siblings as one. */
export const together = (others: readonly Branch[]): Branch => ({
  ...others[0]!,
  name: OTHER,
  value: others.reduce((sum, { value }) => sum + value, 0),
  branches: [],
})

const trees = new WeakMap<ChartData, Branch[]>()

/** The outermost categories, largest first. What has no room for an area of its own is together in the last one. */
export function treeOf(data: ChartData): Branch[] {
  let tree = trees.get(data)
  if (!tree) {
    const roots = data.series.length > 0 ? branchesOf(data) : []
    trees.set(data, (tree = largestFirst(roots, smallest(roots))))
  }
  return tree
}
