// Statements become steps. Each has a place for errors: where it stands, and where On Error Resume Next goes on.
import { EndSignal, VbaError } from '../errors.ts'
import { VObject } from '../macro-values.ts'
import type { Statement, StatementNode } from '../parse/tree.ts'
import { pauseStep } from '../run/debug.ts'
import type { Place } from '../run/frame.ts'
import { assign, erase, redim } from './assign.ts'
import { type Body, type Operand, read, type Target } from './body.ts'
import { callBuiltin, callMember, callName, readGlobal } from './calls.ts'
import { expr, keep, unwrapped } from './expressions.ts'
import { fileStatement } from './files.ts'
import { forEachLoop, forLoop, whileLoop } from './loops.ts'
import { printed } from './print.ts'
import { unless } from './quick.ts'
import { selectCase } from './select.ts'

/** Writes the steps of a list of statements. */
export function block(b: Body, list: readonly StatementNode[]): void {
  for (const s of list) statement(b, s)
}

function statement(b: Body, s: StatementNode): void {
  const outer = b.place
  if (s.type === 'label' && /^\d/.test(s.name)) b.label = Number(s.name)
  const place: Place = { line: s.line, label: b.label, next: 0 }
  b.place = place
  if (s.type === 'label') {
    const target = b.labelled(s.name)
    if (target.pc < 0) b.land(target)
  } else {
    if (b.stepped) b.emit(pauseStep(b, s))
    const { withObject } = b
    try {
      write(b, s)
    } catch (e) {
      if (!(e instanceof VbaError)) throw e
      // A statement that makes no sense fails when it runs: others may never reach it.
      b.withObject = withObject
      b.emit(() => {
        throw new VbaError(e.number, e.description)
      })
    }
  }
  place.next = b.here
  b.place = outer
}

function write(b: Body, s: StatementNode): void {
  const { m } = b
  switch (s.type) {
    case 'let':
      assign(b, s.target, expr(b, s.value), false)
      return
    case 'set':
      assign(b, s.target, expr(b, unwrapped(s.value)), true)
      return
    case 'call':
      call(b, s)
      return
    case 'if':
      conditional(b, s)
      return
    case 'for':
      forLoop(b, s)
      return
    case 'foreach':
      forEachLoop(b, s)
      return
    case 'do':
      whileLoop(b, s.pre, s.post, s.body, true)
      return
    case 'while':
      whileLoop(b, { until: false, cond: s.cond }, undefined, s.body, false)
      return
    case 'select':
      selectCase(b, s)
      return
    case 'with':
      withBlock(b, s)
      return
    case 'exit':
      exit(b, s)
      return
    case 'onerror':
      onError(b, s)
      return
    case 'resume':
      resume(b, s)
      return
    case 'goto': {
      const target = b.labelled(s.label)
      b.emit(f => {
        const pc = placeOf(target, s.label)
        return --m.left < 0 ? m.tick(f, pc) : pc
      })
      return
    }
    case 'redim':
      redim(b, s)
      return
    case 'erase':
      erase(b, s)
      return
    case 'print': {
      const text = printed(b, s.items, true)
      const last = s.items.at(-1)
      const endsLine = !last || !('sep' in last)
      const next = b.here + 1
      b.emit(f => {
        m.print(text(f), endsLine)
        return next
      })
      return
    }
    case 'evaluate': {
      const value = expr(b, s.e)
      const next = b.here + 1
      b.emit(f => {
        read(value, f)
        return next
      })
      return
    }
    case 'stop':
      // With a debugger, the run has already stopped before the statement.
      if (b.stepped && b.code.low !== 'immediate') return
      throw new VbaError(0, 'The macro reached a Stop statement.')
    case 'end':
      b.emit(() => {
        throw new EndSignal()
      })
      return
    case 'loadform':
      loadForm(b, s)
      return
    case 'unsupported':
      throw new VbaError(
        75,
        `Quintabel macros can't do "${s.what}": it reaches other programs or settings of your computer. Reading and writing text files works.`,
      )
    case 'raiseevent':
      throw new VbaError(0, `Quintabel can't run "RaiseEvent ${s.name}" yet.`)
    case 'dim':
    case 'const':
    case 'nop':
    case 'label':
      return
    default:
      fileStatement(b, s)
  }
}

/** A call as a statement; its result is dropped. */
function call(b: Body, { expr: e, args }: Statement<'call'>): void {
  const [callee, nodes] = args ? [e, args] : e.type === 'call' ? [e.fn, e.args] : [e, undefined]
  if (callee.type === 'member') {
    callMember(b, callee, nodes ?? [], true)
    return
  }
  if (callee.type !== 'name') {
    run(b, expr(b, nodes ? { type: 'call', fn: callee, args: nodes, spaced: false } : callee))
    return
  }
  const meaning = b.names.meaning(callee.low)
  if (meaning.is === 'local' && meaning.local.index === b.names.result) {
    const entry = b.code.entries.get(b.names.node)
    if (entry) callName(b, callee, { is: 'procedure', entry }, nodes ?? [], true)
  } else if (meaning.is === 'global' || meaning.is === 'module') readGlobal(b, callee, nodes ?? null, true)
  else if (meaning.is === 'builtin') run(b, callBuiltin(b, meaning.fn, nodes ?? []))
  else if (meaning.is === 'local' || meaning.is === 'field') run(b, expr(b, e))
  else run(b, callName(b, callee, meaning, nodes ?? [], true))
}

/** Reads an operand for what reading it does. */
function run(b: Body, o: Operand): void {
  if (o.fixed) return
  const next = b.here + 1
  b.emit(f => {
    read(o, f)
    return next
  })
}

function conditional(b: Body, { arms, els }: Statement<'if'>): void {
  const end: Target = { pc: 0 }
  arms.forEach(({ cond, body, line }, i) => {
    const otherwise: Target = { pc: 0 }
    // When the test fails with an error that is passed over, the language goes on with the first statement inside.
    b.head(line, () => unless(b, expr(b, cond), otherwise, true))
    block(b, body)
    if (i < arms.length - 1 || els) b.jump(end)
    b.land(otherwise)
  })
  if (els) block(b, els)
  b.land(end)
}

function withBlock(b: Body, { obj, body }: Statement<'with'>): void {
  const outer = b.withObject
  // An error in the object that is passed over leads into the block, whose members then fail.
  b.withObject = b.head(b.place.line, () => keep(b, expr(b, unwrapped(obj))))
  block(b, body)
  b.withObject = outer
}

function exit(b: Body, { what }: Statement<'exit'>): void {
  if (what === 'for' || what === 'do') {
    const loop = b.exits.findLast(e => e.what === what)
    if (!loop) throw new VbaError(0, `Exit ${what === 'for' ? 'For' : 'Do'} needs to be inside such a loop.`)
    b.jump(loop.target)
  } else b.emit(f => b.m.leave(f))
}

function placeOf({ pc }: Target, label: string): number {
  if (pc < 0) throw new VbaError(0, `The label "${label}" wasn't found.`)
  return pc
}

function onError(b: Body, { mode, label }: Statement<'onerror'>): void {
  const target = label === undefined ? null : b.labelled(label)
  const next = b.here + 1
  b.emit(f => {
    if (target) f.handler = placeOf(target, label!)
    b.m.clearErr()
    if (mode === 'forget') f.inHandler = false
    else f.onError = mode === 'next' ? 'next' : target ? 'label' : 'none'
    return next
  })
}

function resume(b: Body, { mode, label }: Statement<'resume'>): void {
  const { m } = b
  const target = label === undefined ? null : b.labelled(label)
  b.emit(f => {
    const { failed } = f
    const place = target && placeOf(target, label!)
    if (target === null) {
      if (!f.inHandler || !failed) throw new VbaError(20, 'Resume without error')
      if (mode === 'retry') {
        throw new VbaError(0, 'Resume (to try the same line again) is not supported. Use Resume Next.')
      }
    }
    f.inHandler = false
    f.failed = null
    m.clearErr()
    const pc = place ?? failed!.next
    return --m.left < 0 ? m.tick(f, pc) : pc
  })
}

function loadForm(b: Body, { e, unload, line }: Statement<'loadform'>): void {
  const name = unload ? 'Unload' : 'Load'
  if (b.names.meaning(name.toLowerCase()).is === 'procedure') {
    call(b, { type: 'call', expr: { type: 'name', name, low: name.toLowerCase(), line }, args: [e], line })
    return
  }
  const form = expr(b, e)
  const next = b.here + 1
  b.emit(f => {
    const v = read(form, f)
    if (!(v instanceof VObject) || !v.isForm) throw new VbaError(361, "Can't load or unload this object")
    return b.m.settle(f, v.call(unload ? 'unload' : 'load', [], b.m), -1, next)
  })
}
