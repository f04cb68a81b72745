// The items along one axis of a pivot table, as a tree: years, below them their quarters.
import type { CellValue } from '../../types.ts'
import { cmpSort, type Item } from './source.ts'

export interface TreeNode {
  /** Counts the nodes of the tree; the root is 0. */
  id: number
  item: Item | null
  /** Keys and labels from the outermost item to this one. */
  keys: readonly string[]
  labels: readonly string[]
  children: Map<string, TreeNode>
}

/** Where a field's values stand in the records, and what they become. */
export interface Axis {
  at: number
  label: (value: CellValue) => Item
}

export class ItemTree {
  readonly root: TreeNode = { id: 0, item: null, keys: [], labels: [], children: new Map() }
  private size = 1
  private readonly axes: readonly Axis[]
  constructor(axes: readonly Axis[]) {
    this.axes = axes
  }
  /** The nodes of a record, from the root to its innermost item. */
  place(row: readonly CellValue[]): TreeNode[] {
    let node = this.root
    const path = [node]
    for (const { at, label } of this.axes) {
      const item = label(row[at] ?? null)
      let next = node.children.get(item.key)
      if (!next) {
        const { keys, labels } = node
        next = {
          id: this.size++,
          item,
          keys: [...keys, item.key],
          labels: [...labels, item.label],
          children: new Map(),
        }
        node.children.set(item.key, next)
      }
      path.push(next)
      node = next
    }
    return path
  }
  sort(node: TreeNode = this.root): void {
    const sorted = [...node.children].sort(([, a], [, b]) => cmpSort(a.item!.sort, b.item!.sort))
    node.children = new Map(sorted)
    for (const child of node.children.values()) this.sort(child)
  }
}
