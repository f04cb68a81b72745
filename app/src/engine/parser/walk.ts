// Walks over formula trees. Trees are values: a rewritten tree is a new one that shares what did not
// change, so callers can tell by identity whether anything did.
import type { Node, RefNode, SrefNode } from '../types.ts'

/** Two values with an operator between them. */
export type BinaryNode = Extract<Node, { t: 'bin' }>

/**
 * The tree with some of its nodes replaced. `replace` sees each node before what is inside it; where
 * it gives null the node stays and the walk goes on inside, otherwise nothing inside is visited.
 */
export function mapAst(tree: Node, replace: (node: Node) => Node | null): Node {
  const replaced = replace(tree)
  if (replaced) return replaced
  switch (tree.t) {
    case 'fn': {
      const args = mapList(tree.args, replace)
      return args === tree.args ? tree : { ...tree, args }
    }
    case 'call': {
      const fn = mapAst(tree.fn, replace)
      const args = mapList(tree.args, replace)
      return fn === tree.fn && args === tree.args ? tree : { ...tree, fn, args }
    }
    case 'neg':
    case 'plus':
    case 'at':
    case 'pct':
    case 'spill':
    case 'paren': {
      const a = mapAst(tree.a, replace)
      return a === tree.a ? tree : { ...tree, a }
    }
    case 'bin':
      return mapBinary(tree, replace)
    default:
      return tree
  }
}

function mapBinary(tree: BinaryNode, replace: (node: Node) => Node | null): Node {
  // Down the left side in a loop, then up again: a sum of thousands of terms must not nest calls.
  const chain = [tree]
  let left = tree.a
  let mapped = left.t === 'bin' ? replace(left) : null
  while (!mapped && left.t === 'bin') {
    chain.push(left)
    left = left.a
    mapped = left.t === 'bin' ? replace(left) : null
  }
  mapped ??= mapAst(left, replace)
  for (let i = chain.length - 1; i >= 0; i--) {
    const node = chain[i]!
    const b = mapAst(node.b, replace)
    mapped = mapped === node.a && b === node.b ? node : { ...node, a: mapped, b }
  }
  return mapped
}

function mapList(nodes: Node[], replace: (node: Node) => Node | null): Node[] {
  let changed: Node[] | null = null
  for (let i = 0; i < nodes.length; i++) {
    const node = mapAst(nodes[i]!, replace)
    if (node === nodes[i]) continue
    changed ??= nodes.slice()
    changed[i] = node
  }
  return changed ?? nodes
}

/** The tree with every cell reference replaced by what fn gives for it. */
export const mapRefs = (tree: Node, fn: (ref: RefNode) => Node): Node =>
  mapAst(tree, node => (node.t === 'ref' ? fn(node) : null))

/** The tree with every structured reference replaced by what fn gives for it. */
export const mapSrefs = (tree: Node, fn: (sref: SrefNode) => Node): Node =>
  mapAst(tree, node => (node.t === 'sref' ? fn(node) : null))

/** Whether a node of the tree passes the test; looks no further than the first. */
export function someNode(tree: Node, test: (node: Node) => boolean): boolean {
  let node = tree
  for (;;) {
    if (test(node)) return true
    switch (node.t) {
      case 'fn':
        return node.args.some(arg => someNode(arg, test))
      case 'call':
        if (node.args.some(arg => someNode(arg, test))) return true
        node = node.fn
        break
      case 'bin':
        if (someNode(node.b, test)) return true
        node = node.a
        break
      case 'neg':
      case 'plus':
      case 'at':
      case 'pct':
      case 'spill':
      case 'paren':
        node = node.a
        break
      default:
        return false
    }
  }
}

/** Whether a node is what the parser makes of a reference through several sheets, such as Jan:Mar!A1. */
export const spansSheets = (node: Node): boolean =>
  node.t === 'bin'
    ? node.op === ':' && node.a.t === 'name' && node.b.t === 'ref' && node.b.sheet !== undefined
    : node.t === 'ref' && node.sheet?.includes(':') === true

const VALUES: ReadonlySet<Node['t']> = new Set(['num', 'str', 'bool', 'arr'])

/** Whether a node joins something that is no reference with ":", as in A2:9. */
export const joinsValue = (node: Node): boolean =>
  node.t === 'bin' && node.op === ':' && (VALUES.has(node.a.t) || VALUES.has(node.b.t))

/** Two values that are compared. */
export type Comparison = BinaryNode & { op: '=' | '<>' | '<' | '>' | '<=' | '>=' }
const COMPARING: ReadonlySet<string> = new Set(['=', '<>', '<', '>', '<=', '>='] satisfies Comparison['op'][])

/** Whether a node compares two values, so that its result is TRUE or FALSE. */
export const isComparison = (node: Node): node is Comparison => node.t === 'bin' && COMPARING.has(node.op)

/** Whether a formula refers to cells that are gone. */
export const isBroken = (tree: Node): boolean => someNode(tree, node => node.t === 'ref' && node.deleted === true)
