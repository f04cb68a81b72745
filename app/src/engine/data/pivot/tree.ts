// The items of an axis, one inside the other. Nodes are numbers while records are placed and added up; only what is
// shown gets a record of its own.
import type { FieldItems, Item } from './items.ts'
import { Pairs } from './pairs.ts'

/** An item inside its outer items. The root holds them all. */
export interface TreeNode {
  /** Counts the nodes of the tree; the root is 0. */
  readonly id: number
  readonly item: Item | null
  readonly parent: TreeNode | null
  /** In the order in which they are shown. */
  readonly children: readonly TreeNode[]
  /** It has inner items that are folded away. */
  readonly isFolded: boolean
}

/** How the items of a field are shown. */
export interface FieldOrder {
  /** For each item of the field its place. */
  readonly places: ArrayLike<number>
  /** Compares two nodes by their totals first; null when only the places decide. */
  readonly compare: ((a: number, b: number) => number) | null
  readonly isFolded: (item: Item) => boolean
}

export class AxisTree {
  /** For each record its innermost node. */
  readonly leaves: Int32Array
  /** For each node the one that it is in. The root comes first. */
  readonly parents: number[] = [0]
  /** For each node the place of its item in its field. */
  private readonly codes: number[] = [-1]
  private readonly fields: readonly FieldItems[]

  /** The items of some fields, the outermost first, that `size` records have; 0 in `passing` leaves one out. */
  constructor(fields: readonly FieldItems[], size: number, passing: Uint8Array | null) {
    this.fields = fields
    this.leaves = new Int32Array(size)
    let first = 0
    for (const field of fields) {
      const next = this.parents.length
      this.place(field, first, passing)
      first = next
    }
  }
  /** Moves each record from an outer node, of which `first` is the first one, into the node of its item there. */
  private place({ items, codes }: FieldItems, first: number, passing: Uint8Array | null): void {
    const { leaves, parents } = this
    const before = parents.length
    const pairs = new Pairs(before - first, items.length)
    for (let i = 0; i < leaves.length; i++) {
      if (passing !== null && passing[i] === 0) continue
      const outer = leaves[i]!
      const code = codes[i]!
      let number = pairs.find(outer - first, code)
      if (number === 0) {
        number = pairs.add(outer - first, code)
        parents.push(outer)
        this.codes.push(code)
      }
      leaves[i] = before + number - 1
    }
  }

  get size(): number {
    return this.parents.length
  }
  /** How many fields there are. */
  get depth(): number {
    return this.fields.length
  }

  /** Whether a test holds for the root or any other node. */
  some(test: (id: number) => boolean): boolean {
    for (let id = 0; id < this.size; id++) if (test(id)) return true
    return false
  }

  /** Keys of the items from the outermost one to that of a node. */
  keysOf(id: number): string[] {
    const keys: string[] = []
    let depth = 0
    for (let at = id; at !== 0; at = this.parents[at]!) depth++
    for (let at = id; at !== 0; at = this.parents[at]!) keys.unshift(this.fields[--depth]!.items[this.codes[at]!]!.key)
    return keys
  }

  /** The tree as it is shown; an order for each field. Items without a value are left out if `hasValue` tells them. */
  shown(orders: readonly FieldOrder[], hasValue: ((id: number) => boolean) | null = null): TreeNode {
    const inner: number[][] = Array.from(this.parents, () => [])
    // Inner nodes come after their outer ones.
    for (let id = this.size - 1; id > 0; id--) {
      if (!hasValue || inner[id]!.length > 0 || hasValue(id)) inner[this.parents[id]!]!.push(id)
    }
    for (const nodes of inner) nodes.reverse()
    const make = (id: number, depth: number, parent: TreeNode | null): TreeNode => {
      const item = depth === 0 ? null : this.fields[depth - 1]!.items[this.codes[id]!]!
      const isFolded = item !== null && inner[id]!.length > 0 && orders[depth - 1]!.isFolded(item)
      const children: TreeNode[] = []
      const node: TreeNode = { id, item, parent, children, isFolded }
      if (!isFolded)
        for (const child of this.sorted(inner[id]!, orders[depth])) children.push(make(child, depth + 1, node))
      return node
    }
    return make(0, 0, null)
  }
  private sorted(nodes: number[], order: FieldOrder | undefined): number[] {
    if (!order || nodes.length < 2) return nodes
    const { places, compare } = order
    const { codes } = this
    const byPlace = (a: number, b: number): number => places[codes[a]!]! - places[codes[b]!]!
    return nodes.sort(compare ? (a, b) => compare(a, b) || byPlace(a, b) : byPlace)
  }
}

/** Keys of the items from the outermost one to this one. */
export function keysOf(node: TreeNode): string[] {
  const keys: string[] = []
  for (let at: TreeNode | null = node; at?.item; at = at.parent) keys.unshift(at.item.key)
  return keys
}
