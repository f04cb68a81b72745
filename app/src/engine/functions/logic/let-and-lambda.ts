// Names inside a formula: LET gives names to values, LAMBDA makes a function of a formula.
import { ERR, Lambda } from '../../core/index.ts'
import { evaluate } from '../../evaluate/index.ts'
import { def } from '../../evaluate/services.ts'
import { shiftAst } from '../../parser/index.ts'
import type { Node, Value } from '../../types.ts'

/** The name that an argument declares, or null when it is anything but a plain name. */
const declared = (node: Node): string | null => (node.t === 'name' && node.sheet === undefined ? node.name : null)

def(
  'LET',
  (nodes, ctx) => {
    if (nodes.length < 3 || nodes.length % 2 === 0) return ERR.VALUE
    const scope = new Map<string, Value>(ctx.scope)
    const inner = { ...ctx, scope }
    const last = nodes.length - 1
    for (let i = 0; i < last; i += 2) {
      const name = declared(nodes[i]!)
      if (name === null) return ERR.VALUE
      scope.set(name.toLowerCase(), evaluate(nodes[i + 1]!, inner))
    }
    return evaluate(nodes[last]!, inner)
  },
  { lazy: true },
)

def(
  'LAMBDA',
  (nodes, ctx) => {
    const body = nodes.at(-1)
    const params = nodes.slice(0, -1).map(declared)
    if (!body || params.includes(null)) return ERR.VALUE
    return new Lambda(
      params.filter(name => name !== null),
      // The formula that calls the function may be another tree.
      shiftAst(body, ctx.down ?? 0, 0),
      // A copy: names that LET declares later are none of this function's business.
      ctx.scope && new Map(ctx.scope),
    )
  },
  { lazy: true },
)

def(
  'ISOMITTED',
  ([node], ctx) => {
    if (!node) return ERR.VALUE
    const name = declared(node)?.toLowerCase()
    return name !== undefined && ctx.scope?.has(name) === true && ctx.scope.get(name) === undefined
  },
  { lazy: true },
)
