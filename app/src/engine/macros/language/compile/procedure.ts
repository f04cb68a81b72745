// Makes a procedure ready to run. It happens at the first call, so a large project starts at once.
import type { Procedure } from '../run/frame.ts'
import type { ProcedureEntry } from '../run/module.ts'
import type { VbaProgram } from '../run/program.ts'
import { Body } from './body.ts'
import { Names } from './resolved-names.ts'
import { block } from './statements.ts'

/** `stepped` code asks the debugger before every statement. */
export function compileProcedure(m: VbaProgram, { node, home }: ProcedureEntry, stepped: boolean): Procedure {
  const names = new Names(m, home, node)
  const b = new Body(m, home, names, stepped)
  b.place = { line: node.line, label: 0, next: 0 }
  block(b, node.body)
  b.emit(f => m.leave(f))
  const { name, kind, priv, line } = node
  return {
    node,
    home,
    name,
    kind,
    priv,
    line,
    params: names.params,
    locals: names.locals,
    result: names.result,
    code: b.finish(),
  }
}
