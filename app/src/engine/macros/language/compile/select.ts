// Select Case: the tests in their order, each with the steps that it needs, up to the first that holds.
import { compare } from '../convert.ts'
import { combine, holds } from '../operators.ts'
import type { CaseTest, Statement } from '../parse/tree.ts'
import { type Body, type Operand, read, type Target } from './body.ts'
import { expr, keep } from './expressions.ts'
import { block } from './statements.ts'

export function selectCase(b: Body, { subject, cases, els }: Statement<'select'>): void {
  const value = keep(b, expr(b, subject))
  const end: Target = { pc: 0 }
  for (const { tests, body } of cases) {
    const found: Target = { pc: 0 }
    const otherwise: Target = { pc: 0 }
    for (const test of tests) whenMatches(b, value, test, found)
    b.jump(otherwise)
    b.land(found)
    block(b, body)
    b.jump(end)
    b.land(otherwise)
  }
  if (els) block(b, els)
  b.land(end)
}

/** Goes to `found` when the value passes the test. */
function whenMatches(b: Body, value: Operand, test: CaseTest, found: Target): void {
  const text = b.code.textCompare
  if ('lo' in test) {
    const otherwise: Target = { pc: 0 }
    const lo = expr(b, test.lo)
    const above = b.here + 1
    b.emit(f => {
      const r = compare(read(value, f), read(lo, f), b.m, text)
      return r !== null && r >= 0 ? above : otherwise.pc
    })
    const hi = expr(b, test.hi)
    b.emit(f => {
      const r = compare(read(value, f), read(hi, f), b.m, text)
      return r !== null && r <= 0 ? found.pc : otherwise.pc
    })
    b.land(otherwise)
    return
  }
  const other = expr(b, test.e)
  const { op } = test
  const next = b.here + 1
  b.emit(f => {
    const x = read(value, f)
    const y = read(other, f)
    if (typeof x === 'number' && typeof y === 'number') return holds(op, x < y ? -1 : x === y ? 0 : 1) ? found.pc : next
    return combine(op, x, y, b.m, text) === true ? found.pc : next
  })
}
