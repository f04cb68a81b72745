// Whether two formulas are the same one, filled down.
import type { CellValue, Node } from '../types.ts'

type Ref = Extract<Node, { t: 'ref' }>

const isSameRef = (a: Ref, b: Ref, dr: number): boolean => {
  const down = a.deleted || a.kind === 'cols' ? 0 : dr
  return (
    a.kind === b.kind &&
    a.c1 === b.c1 &&
    a.c2 === b.c2 &&
    a.ar1 === b.ar1 &&
    a.ar2 === b.ar2 &&
    (a.ar1 ? a.r1 : a.r1 + down) === b.r1 &&
    (a.ar2 ? a.r2 : a.r2 + down) === b.r2 &&
    a.ac1 === b.ac1 &&
    a.ac2 === b.ac2 &&
    a.sheet === b.sheet &&
    Boolean(a.deleted) === Boolean(b.deleted)
  )
}

const isSameList = (a: readonly Node[], b: readonly Node[], dr: number): boolean =>
  a.length === b.length && a.every((node, i) => isSameDown(node, b[i]!, dr))

const isSameArray = (a: readonly (readonly CellValue[])[], b: readonly (readonly CellValue[])[]): boolean =>
  a === b ||
  (a.length === b.length &&
    a.every((row, r) => row.length === b[r]!.length && row.every((value, c) => Object.is(value, b[r]![c]))))

/** Whether two nodes were typed with the same blanks. */
const isSameLayout = ({ gaps: a }: Node, { gaps: b }: Node): boolean =>
  a === b || (a?.length === b?.length && !!a?.every((gap, i) => gap === b![i]))

/** Whether tree `b` reads as `a` does when it is copied `dr` rows down. */
export function isSameDown(a: Node, b: Node, dr: number): boolean {
  while (a.t === 'bin' && b.t === 'bin') {
    if (a.op !== b.op || !isSameLayout(a, b) || !isSameDown(a.b, b.b, dr)) return false
    a = a.a
    b = b.a
  }
  if (a === b && dr === 0) return true
  if (!isSameLayout(a, b)) return false
  if (a.t === 'ref') return b.t === 'ref' && isSameRef(a, b, dr)
  switch (a.t) {
    case 'num':
      return b.t === 'num' && Object.is(a.v, b.v) && a.text === b.text
    case 'str':
    case 'bool':
    case 'err':
      return b.t === a.t && a.v === b.v
    case 'fn':
      return b.t === 'fn' && a.name === b.name && a.label === b.label && isSameList(a.args, b.args, dr)
    case 'name':
      return b.t === 'name' && a.name === b.name && a.sheet === b.sheet
    case 'sref':
      return (
        b.t === 'sref' &&
        a.table === b.table &&
        a.c1 === b.c1 &&
        a.c2 === b.c2 &&
        Boolean(a.implicit) === Boolean(b.implicit) &&
        Boolean(a.deleted) === Boolean(b.deleted) &&
        a.isBare === b.isBare &&
        a.items.join() === b.items.join()
      )
    case 'call':
      return b.t === 'call' && isSameDown(a.fn, b.fn, dr) && isSameList(a.args, b.args, dr)
    case 'neg':
    case 'plus':
    case 'at':
    case 'pct':
    case 'spill':
    case 'paren':
      return b.t === a.t && isSameDown(a.a, b.a, dr)
    case 'empty':
      return b.t === 'empty'
    case 'arr':
      return b.t === 'arr' && isSameArray(a.rows, b.rows)
    case 'bin':
      return false
  }
}
