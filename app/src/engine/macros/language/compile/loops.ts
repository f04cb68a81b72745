// Loops. What a loop needs to remember (its end, its step, how far it came) stays in the frame, so that it can be left
// and entered again between any two steps.
import { VArray } from '../array.ts'
import { coerceTo, scalar, toNumber } from '../convert.ts'
import { fail, VbaError } from '../errors.ts'
import { type MacroValue, VDate, VObject } from '../macro-values.ts'
import type { LoopTest, Statement, StatementNode } from '../parse/tree.ts'
import { NO_ARGUMENTS } from '../run/bind.ts'
import type { Frame, Variable } from '../run/frame.ts'
import { readerOf, VInstance } from '../run/instance.ts'
import { callInstance } from '../run/members.ts'
import { type Body, kept, type Operand, read, type Target } from './body.ts'
import { expr, fieldRef, list, unwrapped } from './expressions.ts'
import { again, rangeOf, unless } from './quick.ts'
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

/** Someone jumped into a loop that never began. */
function notBegun(): never {
  throw new VbaError(92, 'For loop not initialized')
}

/** Stores a counter or element; a declared type converts it. */
function store(slot: Variable, v: MacroValue, m: Body['m']): void {
  slot.v = slot.type === undefined ? v : coerceTo(slot.type, v, m)
}

/** The variable that counts, or holds the element. */
function counter(b: Body, { v }: Statement<'for' | 'foreach'>): { k: number; ref: (f: Frame) => Variable } {
  if (v.type !== 'name') throw fail.mismatch()
  const meaning = b.names.meaning(v.low)
  if (meaning.is !== 'local' && meaning.is !== 'field') throw new VbaError(0, `Variable not defined: ${v.name}`)
  if (meaning.is === 'field') return { k: -1, ref: fieldRef(b, meaning) }
  const { index } = meaning.local
  return { k: index, ref: f => f.s[index]! }
}

export function forLoop(b: Body, s: Statement<'for'>): void {
  const { m } = b
  const [from, to, step] = list(b, [s.from, s.to, s.step ?? { type: 'lit', v: 1 }])
  const { k, ref } = counter(b, s)
  const loop = b.loop()
  const behind: Target = { pc: 0 }
  const start = b.here + 1
  b.emit(f => {
    const given = scalar(read(from!, f), m)
    const first = toNumber(given)
    const by = toNumber(read(step!, f), m)
    const last = toNumber(read(to!, f), m) + (by >= 0 ? TOLERANCE : -TOLERANCE)
    const slot = ref(f)
    // A loop over dates counts in dates.
    store(slot, given instanceof VDate ? given : first, m)
    const [lowest, highest] = rangeOf(slot.type)
    const isPlain = last >= lowest && last <= highest && (Number.isInteger(by) || highest === Number.MAX_VALUE)
    f.loops[loop] = { last, by, isPlain, elements: null }
    const n = toNumber(slot.v)
    return (by >= 0 ? n > last : n < last) ? behind.pc : start
  })
  inLoop(b, 'for', s.body, behind)
  const cost = weight(s.body)
  b.emit(f => {
    const slot = k >= 0 ? f.s[k]! : ref(f)
    const { last, by, isPlain } = f.loops[loop] ?? notBegun()
    const old = slot.v
    if (isPlain && typeof old === 'number') {
      const n = old + by
      if (by >= 0 ? n <= last : n >= last) {
        slot.v = n
        return (m.left -= cost) < 0 ? m.tick(f, start) : start
      }
    }
    const n = toNumber(old, m) + by
    store(slot, old instanceof VDate ? new VDate(n) : n, m)
    const now = toNumber(slot.v)
    if (by >= 0 ? now > last : now < last) return behind.pc
    return (m.left -= cost) < 0 ? m.tick(f, start) : start
  })
  b.land(behind)
}

export function forEachLoop(b: Body, s: Statement<'foreach'>): void {
  const { m } = b
  const coll = enumerated(b, expr(b, unwrapped(s.coll)))
  const { ref } = counter(b, s)
  const loop = b.loop()
  const behind: Target = { pc: 0 }
  const next = b.here + 1
  b.emit(f => {
    f.loops[loop] = { last: 0, by: 0, isPlain: false, elements: elementsOf(read(coll, f), m)[Symbol.iterator]() }
    return next
  })
  const cost = weight(s.body)
  const start = b.here
  b.emit(f => {
    const element = (f.loops[loop] ?? notBegun()).elements!.next()
    if (element.done) return behind.pc
    store(ref(f), element.value, m)
    return (m.left -= cost) < 0 ? m.tick(f, start + 1) : start + 1
  })
  inLoop(b, 'for', s.body, behind)
  b.emit(() => start)
  b.land(behind)
}

/** What a loop walks: for an object of a class of the project, that is what its NewEnum returns. */
function enumerated(b: Body, coll: Operand): Operand {
  const { m } = b
  const at = b.temp()
  const next = b.here + 1
  b.emit(f => {
    const v = read(coll, f)
    if (v instanceof VInstance && readerOf(v.mod.code, 'newenum')) {
      return callInstance(m, f, v, 'newenum', NO_ARGUMENTS, at, next)
    }
    f.t[at] = v
    return next
  })
  return kept(at)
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
  const atTest: Target = { pc: 0 }
  const cost = weight(body)
  // The test at the top stands behind the body, so that a round passes one step less.
  if (pre) b.jump(atTest)
  const start = b.here
  inLoop(b, isDo ? 'do' : null, body, behind)
  if (post && pre) unless(b, expr(b, post.cond), behind, !post.until)
  b.land(atTest)
  const test = pre ?? post
  if (test) again(b, expr(b, test.cond), start, !test.until, cost)
  else b.emit(f => ((m.left -= cost) < 0 ? m.tick(f, start) : start))
  b.land(behind)
}
