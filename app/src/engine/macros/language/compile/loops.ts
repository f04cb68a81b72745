// Loops. What a loop needs to remember (its end, its step, how far it came) stays in the frame, so that it can be left
// and entered again between any two steps.
import { VArray } from '../array.ts'
import { coerceTo, toBool, toNumber } from '../convert.ts'
import { fail, VbaError } from '../errors.ts'
import type { LoopTest, Statement, StatementNode } from '../parse/tree.ts'
import type { Frame, Variable } from '../run/frame.ts'
import { type MacroValue, VObject } from '../values.ts'
import { type Body, type Operand, read, type Target } from './body.ts'
import { expr, list, variableOperand } from './expressions.ts'
import { block } from './statements.ts'

/** Ends are passed by less than this: 0.1 added ten times still reaches 1. */
const TOLERANCE = 1e-10

/** What a round costs of the steps between two turns of the window. */
const weight = (body: readonly StatementNode[]): number => body.length + 1

function inLoop(b: Body, what: 'for' | 'do' | null, body: readonly StatementNode[], end: Target): void {
  if (what) b.exits.push({ what, target: end })
  block(b, body)
  if (what) b.exits.pop()
}

/** The variable that counts, or holds the element. */
function counter(b: Body, { v }: Statement<'for' | 'foreach'>): { k: number; ref: (f: Frame) => Variable } {
  if (v.type !== 'name') throw fail.mismatch()
  const meaning = b.names.meaning(v.low)
  if (meaning.is !== 'local' && meaning.is !== 'field') throw new VbaError(0, `Variable not defined: ${v.name}`)
  const { k, ref } = variableOperand(b, meaning, v.low)
  if (!ref) throw fail.mismatch()
  return { k, ref }
}

export function forLoop(b: Body, s: Statement<'for'>): void {
  const { m } = b
  const [from, to, step] = list(b, [s.from, s.to, s.step ?? { type: 'lit', v: 1 }])
  const { k, ref } = counter(b, s)
  const loop = b.loop()
  const behind: Target = { pc: 0 }
  const start = b.here + 1
  const store = (slot: Variable, n: number): void => {
    slot.v = slot.type === undefined ? n : coerceTo(slot.type, n, m)
  }
  b.emit(f => {
    const first = toNumber(read(from!, f), m)
    const size = toNumber(read(step!, f), m)
    const last = toNumber(read(to!, f), m) + (size >= 0 ? TOLERANCE : -TOLERANCE)
    f.loops[loop] = { last, by: size, elements: null }
    const slot = ref(f)
    store(slot, first)
    const n = toNumber(slot.v)
    return (size >= 0 ? n > last : n < last) ? behind.pc : start
  })
  inLoop(b, 'for', s.body, behind)
  const cost = weight(s.body)
  b.emit(f => {
    const slot = k >= 0 ? f.s[k]! : ref(f)
    const { last, by } = f.loops[loop]!
    const old = slot.v
    const { type } = slot
    let n = (typeof old === 'number' ? old : toNumber(old, m)) + by
    // Whole numbers fit what the counter is declared as; anything else is converted.
    if (typeof old === 'number' && (type === undefined || type === 'double' || (type === 'long' && n === (n | 0))))
      slot.v = n
    else {
      store(slot, n)
      n = toNumber(slot.v)
    }
    if (by >= 0 ? n > last : n < last) return behind.pc
    return (m.left -= cost) < 0 ? m.tick(f, start) : start
  })
  b.land(behind)
}

export function forEachLoop(b: Body, s: Statement<'foreach'>): void {
  const { m } = b
  const coll = expr(b, s.coll)
  const { ref } = counter(b, s)
  const loop = b.loop()
  const behind: Target = { pc: 0 }
  const next = b.here + 1
  b.emit(f => {
    f.loops[loop] = { last: 0, by: 0, elements: elementsOf(read(coll, f), m)[Symbol.iterator]() }
    return next
  })
  const cost = weight(s.body)
  const start = b.here
  b.emit(f => {
    const element = f.loops[loop]!.elements!.next()
    if (element.done) return behind.pc
    ref(f).v = element.value
    return (m.left -= cost) < 0 ? m.tick(f, start + 1) : start + 1
  })
  inLoop(b, 'for', s.body, behind)
  b.emit(() => start)
  b.land(behind)
}

function elementsOf(v: MacroValue, m: Body['m']): Iterable<MacroValue> {
  if (v instanceof VArray) return elements(v)
  if (v instanceof VObject) return v.items(m)
  throw new VbaError(424, 'Object required (For Each needs a collection, a range or an array)')
}

function* elements(array: VArray): Iterable<MacroValue> {
  for (let i = 0; i < array.data.length; i++) yield array.data[i]!
}

/** Do and While loops; only Do can be left by Exit Do. */
export function whileLoop(
  b: Body,
  pre: LoopTest | undefined,
  post: LoopTest | undefined,
  body: readonly StatementNode[],
  isDo: boolean,
): void {
  const { m } = b
  const behind: Target = { pc: 0 }
  const start = b.here
  if (pre) test(b, pre, behind)
  inLoop(b, isDo ? 'do' : null, body, behind)
  if (post) test(b, post, behind)
  const cost = weight(body)
  b.emit(f => ((m.left -= cost) < 0 ? m.tick(f, start) : start))
  b.land(behind)
}

/** Goes on while the test lets the loop run, else behind it. */
function test(b: Body, { until, cond }: LoopTest, behind: Target): void {
  const value: Operand = expr(b, cond)
  const next = b.here + 1
  b.emit(f => {
    const v = read(value, f)
    return (typeof v === 'boolean' ? v : toBool(v, b.m)) !== until ? next : behind.pc
  })
}
