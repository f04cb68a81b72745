// Pauses before statements, and what can be asked and done while a procedure stands still.
import { Body, read } from '../compile/body.ts'
import { expr } from '../compile/expressions.ts'
import { Names } from '../compile/resolved-names.ts'
import { block } from '../compile/statements.ts'
import { StopSignal, VbaError } from '../errors.ts'
import type { Coroutine, PausedFrame } from '../macro-values.ts'
import { parseModule } from '../parse/module.ts'
import type { StatementNode } from '../parse/tree.ts'
import { Frame, LEAVE, Run, Slot, type Step, UNSET } from './frame.ts'
import type { VbaProgram } from './program.ts'

/** Where a run pauses. Set it on the program before the run; it can be changed while the run goes on. */
export interface DebugRecord {
  /** "module:line", the module in lower case. */
  bps: ReadonlySet<string>
  mode: 'into' | 'over' | 'out' | null
  /** How deep the calls were at the last pause; 0 at first. */
  depth: number
}

/** What the frames of paused procedures know besides their variables. */
const pausedIn = new WeakMap<PausedFrame, { names: Names | null; around: Body['withObject'] }>()

/** The step before a statement in code for the debugger. */
export function pauseStep(b: Body, s: StatementNode): Step {
  const { m, withObject } = b
  const next = b.here + 1
  const { line } = s
  const key = `${b.code.low}:${line}`
  const isStop = s.type === 'stop'
  const isFirst = b.lastStop !== line
  b.lastStop = line
  if (b.code.low === 'immediate') return () => next
  return f => {
    const { dbg } = m
    const { run } = f
    if (!dbg) return next
    const { mode, depth } = dbg
    const stops =
      isStop ||
      mode === 'into' ||
      (mode === 'over' && run.depth <= depth) ||
      (mode === 'out' && run.depth < depth) ||
      (isFirst && dbg.bps.has(key))
    if (!stops) return next
    pausedIn.set(f, { names: pausedIn.get(f)?.names ?? null, around: withObject })
    f.pc = next
    run.out = { pause: { module: f.mod.name, line, proc: f.proc.name, frame: f, depth: run.depth, prog: m } }
    run.onAnswer = answer => {
      if (answer === 'stop') throw new StopSignal()
      dbg.mode = answer === 'into' || answer === 'over' || answer === 'out' ? answer : null
      dbg.depth = run.depth
    }
    return LEAVE
  }
}

/** Runs code over the variables of a paused procedure. */
function inFrame(m: VbaProgram, frame: PausedFrame, write: (b: Body) => void): Coroutine {
  if (!(frame instanceof Frame)) throw new VbaError(0, 'No macro is paused.')
  const { proc, mod, s, t } = frame
  const state = pausedIn.get(frame) ?? { names: null, around: null }
  state.names ??= new Names(m, mod.code, proc.node)
  pausedIn.set(frame, state)
  const b = new Body(m, mod.code, state.names, false, t.length)
  b.withObject = state.around
  write(b)
  // Names that were new to the procedure get a place behind its own.
  while (s.length < state.names.params.length + state.names.locals.length) s.push(new Slot(UNSET, undefined))
  const run = new Run(1)
  run.frame = new Frame(run, { ...proc, code: b.finish() }, mod, null, s, -1)
  run.frame.t.push(...t)
  return m.drive(() => run)
}

const parsed = (text: string): readonly StatementNode[] =>
  parseModule(`Sub X()\n${text}\nEnd Sub`, 'Immediate').procs[0]!.body

export function evaluateIn(m: VbaProgram, source: string, frame: PausedFrame): Coroutine {
  const first = parsed(`__r = (${source})`)[0]
  return inFrame(m, frame, b => {
    if (first?.type !== 'let') return
    const value = expr(b, first.value)
    b.emit(f => {
      f.run.result = read(value, f)
      f.run.frame = null
      return LEAVE
    })
  })
}

export function executeIn(m: VbaProgram, source: string, frame: PausedFrame): Coroutine {
  const body = parsed(source)
  return inFrame(m, frame, b => {
    b.names.addLooseOf(body)
    block(b, body)
    b.emit(f => {
      f.run.frame = null
      return LEAVE
    })
  })
}
