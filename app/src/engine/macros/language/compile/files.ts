// Statements that read and write files.
import { toInt, toStr } from '../convert.ts'
import { VbaError } from '../errors.ts'
import type { MacroValue } from '../macro-values.ts'
import type { ExpressionNode, StatementNode } from '../parse/tree.ts'
import type { Frame } from '../run/frame.ts'
import { assign } from './assign.ts'
import { type Body, kept, type Operand, read, readAll } from './body.ts'
import { expr, keep, list } from './expressions.ts'
import { printed } from './print.ts'

/** A step that does something and goes on. */
function act(b: Body, run: (f: Frame) => void): void {
  const next = b.here + 1
  b.emit(f => {
    run(f)
    return next
  })
}

/** Reads a value in a step of its own and assigns it. */
function receive(b: Body, target: ExpressionNode, value: (f: Frame) => MacroValue): void {
  const at = b.temp()
  act(b, f => {
    f.t[at] = value(f)
  })
  assign(b, target, kept(at), false)
}

/** Declared type of a variable, which decides how its value lies in a file. */
function declaredType(b: Body, e: ExpressionNode): string | undefined {
  if (e.type !== 'name') return undefined
  const meaning = b.names.meaning(e.low)
  if (meaning.is === 'local') return meaning.local.type
  return meaning.is === 'field' ? meaning.field.type : undefined
}

const at = (o: Operand | undefined, f: Frame): MacroValue | undefined => o && read(o, f)

export function fileStatement(b: Body, s: StatementNode): void {
  const { files } = b.m
  switch (s.type) {
    case 'fopen': {
      const [path, n, len] = list(b, s.len ? [s.path, s.n, s.len] : [s.path, s.n])
      act(b, f => {
        const length = len && toInt(read(len, f), b.m)
        files.open(toStr(read(path!, f), b.m), s.mode, toInt(read(n!, f), b.m), length)
      })
      return
    }
    case 'fclose': {
      const numbers = list(b, s.nums)
      act(b, f => {
        const chosen = numbers.length > 0 ? numbers.map(n => toInt(read(n, f), b.m)) : files.numbers
        for (const n of chosen) files.close(n)
      })
      return
    }
    case 'fprint': {
      const n = keep(b, expr(b, s.n))
      const text = printed(b, s.items, false)
      const last = s.items.at(-1)
      const endsLine = !last || !('sep' in last)
      act(b, f => files.print(read(n, f), text(f), endsLine))
      return
    }
    case 'fwrite': {
      const [n, ...values] = list(b, [s.n, ...s.items])
      act(b, f => files.writeList(read(n!, f), readAll(values, f)))
      return
    }
    case 'flineinput': {
      const n = expr(b, s.n)
      receive(b, s.target, f => files.line(read(n, f)))
      return
    }
    case 'finput': {
      const n = keep(b, expr(b, s.n))
      for (const target of s.targets) {
        const asText = declaredType(b, target) === 'string'
        receive(b, target, f => files.field(read(n, f), asText))
      }
      return
    }
    case 'fget': {
      const [n, current, record] = list(b, s.rec ? [s.n, s.target, s.rec] : [s.n, s.target])
      const type = declaredType(b, s.target)
      receive(b, s.target, f => files.get(read(n!, f), at(record, f), read(current!, f), type))
      return
    }
    case 'fput': {
      const [n, value, record] = list(b, s.rec ? [s.n, s.value, s.rec] : [s.n, s.value])
      const type = declaredType(b, s.value)
      act(b, f => files.put(read(n!, f), at(record, f), read(value!, f), type))
      return
    }
    case 'fseek': {
      const [n, position] = list(b, [s.n, s.pos])
      act(b, f => files.seek(read(n!, f), read(position!, f)))
      return
    }
    case 'fname': {
      const paths = list(b, [s.from, s.to])
      act(b, f => void b.m.fs('name', ...paths.map(path => toStr(read(path, f), b.m))))
      return
    }
    default:
      throw new VbaError(0, `Quintabel can't run "${s.type}" yet.`)
  }
}
