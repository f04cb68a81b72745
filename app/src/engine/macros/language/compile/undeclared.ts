// Undeclared names, found before anything runs. Only modules that ask for declarations are looked at, and
// only those whose names don't depend on what they belong to: forms and sheets have their controls as names.
import { VbaError, VbaSyntax } from '../errors.ts'
import type { ExpressionNode } from '../parse/tree.ts'
import type { VbaProgram } from '../run/program.ts'
import { Names } from './resolved-names.ts'

type NameNode = Extract<ExpressionNode, { readonly type: 'name' }>

const isNode = (value: unknown): value is object => typeof value === 'object' && value !== null
const isName = (node: object): node is NameNode => 'type' in node && node.type === 'name' && 'low' in node

/**
 * The names in a piece of the tree, in their order, except for those in front of a point: these may be enumerations.
 */
function* namesIn(node: object): Generator<NameNode> {
  if (isName(node)) {
    yield node
    return
  }
  const isMember = 'type' in node && (node.type === 'member' || node.type === 'bang')
  for (const part of Object.values(node)) {
    if (isNode(part) && !(isMember && isName(part))) yield* namesIn(part)
  }
}

/**
 * The first name in a module that will fail because it was never declared, as a mistake in its line; null without one.
 */
export function undeclaredName(m: VbaProgram, module: string): VbaSyntax | null {
  const code = m.modules.find(({ name }) => name === module)?.code
  if (!code?.explicit || (code.kind !== 'std' && code.kind !== 'class')) return null
  for (const node of code.ast.procs) {
    const names = new Names(m, code, node)
    const known = new Set<string>()
    for (const { low, name, line } of namesIn(node.body)) {
      if (known.has(low)) continue
      known.add(low)
      if (names.meaning(low).is === 'global' && !isHostName(m, low)) {
        return new VbaSyntax(`Variable not defined: ${name}`, line, module)
      }
    }
  }
  return null
}

function isHostName(m: VbaProgram, low: string): boolean {
  try {
    return m.host.global?.(low, m) !== undefined || m.moduleObject(low) !== undefined
  } catch (e) {
    // It is one that can't be had now.
    if (e instanceof VbaError) return true
    throw e
  }
}
