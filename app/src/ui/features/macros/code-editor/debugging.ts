// Finding mistakes: lines that can't be read, breakpoints, and a macro that stands still while its user looks at what
// its variables hold.
import { proceduresOf, stoppingLine } from '../../../../engine/macros/code/index.ts'
import {
  type DebugCommand,
  type Pause,
  parseModule,
  undeclaredName,
  VbaProgram,
  VbaSyntax,
} from '../../../../engine/macros/language/index.ts'
import type { MacroModule } from '../../../../engine/workbook/macro-project.ts'
import type { LineMark } from '../../../widgets/code-box.ts'
import { el } from '../../../widgets/index.ts'
import { lowerSurfaces } from '../../../widgets/surface.ts'
import { breakpointsOf } from '../running.ts'
import { localRows } from './locals.ts'
import { type ModuleName, VB_TITLE, type Vbe } from './window.ts'

const NO_STOP = 'Put a breakpoint on a line that runs (not a comment, a Dim, or the first or last line of a procedure).'

interface Paused extends Pause {
  personal: boolean
  resolve: (command: DebugCommand) => void
}

const mistakeText = ({ line, message }: VbaSyntax): string => `Compile error (line ${line}): ${message}`

export class Debugger {
  private readonly editor: Vbe
  /** The macro that stands still. */
  paused: Paused | null = null
  private mark: { line: number; kind: Exclude<LineMark, 'breakpoint'> } | null = null
  /** A line that can't be read, found while typing. */
  private mistake: VbaSyntax | null = null
  private checking = 0
  /** A macro that stood still goes on. */
  private isRunning = false
  readonly locals = el('section', { class: 'vbe-locals', 'aria-label': 'Locals', hidden: true })

  constructor(editor: Vbe) {
    this.editor = editor
  }

  // ---- marks ----

  setMark(mark: { line: number; kind: Exclude<LineMark, 'breakpoint'> } | null): void {
    this.mark = mark
    this.render()
  }
  /** Another text is in the box. */
  forget(): void {
    clearTimeout(this.checking)
    this.mistake = null
    this.render()
  }
  /** Another workbook comes, whose lines are others. */
  leaveWorkbook(): void {
    const { app } = this.editor
    app.breakpoints = new Set([...app.breakpoints].filter(text => text.startsWith('p:')))
  }
  onInput(): void {
    if (this.mark) this.setMark(null)
  }
  private render(): void {
    const { mark, mistake } = this
    const { box } = this.editor
    for (const kind of ['error', 'current', 'compile'] as const) {
      const bad = kind === 'compile' && mistake ? [mistake.line] : []
      box.mark(kind, mark?.kind === kind ? [mark.line] : bad)
    }
    box.mark('breakpoint', this.bpSet())
  }

  // ---- reading the code ----

  /** Checks the code some milliseconds after the last call. */
  checkSoon(ms: number): void {
    clearTimeout(this.checking)
    this.checking = window.setTimeout(() => this.compileCurrent(), ms)
  }
  /**
   * Marks the first line in the box that can't be read; whether there is none. What stands below the caret is left
   * alone while its user types: a block that was just begun has no end yet.
   */
  compileCurrent(): boolean {
    this.editor.saveCode()
    const { box, loadedMod, surface, cur } = this.editor
    const failure = loadedMod && (syntaxError(box.text, loadedMod.name) ?? this.undeclared(cur!))
    const isTold = failure && (document.activeElement !== box.input || failure.line <= box.caret.line)
    const before = this.mistake
    this.mistake = isTold ? failure : null
    if (this.mistake?.line !== before?.line) this.render()
    if (isTold) surface.setStatus(mistakeText(failure), 'bad')
    else if (before) this.editor.caretMoved()
    return !failure
  }
  /** What is wrong in a line, if it is marked. */
  mistakeIn(line: number): string | null {
    return this.mistake?.line === line ? mistakeText(this.mistake) : null
  }
  /** A name that will fail because it was never declared. Code that isn't allowed to run isn't looked at. */
  private undeclared({ personal, name }: ModuleName): VbaSyntax | null {
    const { app } = this.editor
    const program = personal ? app.personalProgram() : app.macrosEnabled ? app.vbaProgram() : null
    return program && undeclaredName(program, name)
  }
  /** Shows the first mistake of a module; whether there is none. With `names`, undeclared ones are mistakes, too. */
  private check({ personal, name }: ModuleName, { code }: MacroModule, names = false): boolean {
    const failure = syntaxError(code, name) ?? (names ? this.undeclared({ personal, name }) : null)
    if (!failure) return true
    const { editor } = this
    if (editor.cur?.name !== name || editor.cur.personal !== personal) editor.open({ personal, name })
    this.setMark({ line: failure.line, kind: 'compile' })
    editor.box.goToLine(failure.line)
    const text = `Compile error:\n\n${failure.message}\n\n${name}, line ${failure.line}`
    void editor.app.dialogs.alert(text, VB_TITLE)
    return false
  }
  /** Checks every module, and shows the first mistake; whether there is none. */
  compileAll(reports = false): boolean {
    const { editor } = this
    editor.saveCode()
    for (const personal of [false, true]) {
      if (editor.isLocked(personal)) continue
      for (const module of editor.project(personal)?.modules ?? []) {
        if (!this.check({ personal, name: module.name }, module, reports)) return false
      }
    }
    if (reports) editor.surface.setStatus('No mistakes found: the code is ready to run.', 'good')
    return true
  }

  // ---- running ----

  /** Runs on, or runs the Sub at the caret. */
  run(): void {
    if (this.paused) this.resume('continue')
    else this.runHere()
  }
  step(mode: 'into' | 'over' | 'out'): void {
    if (this.paused) this.resume(mode)
    else if (mode === 'into') this.runHere(true)
  }

  /**
   * Runs the Sub at the caret, or shows the form whose code that is; when stepping, it stops before the first
   * statement.
   */
  private runHere(stepping = false): void {
    const { editor } = this
    const { app, cur, box } = editor
    editor.saveCode()
    const { module } = editor
    if (!cur || !module || editor.locked) {
      editor.openMacros()
      return
    }
    if (!this.check(cur, module)) return
    // Procedures of a form mean nothing without it.
    if (module.kind === 'form') {
      app.stepStart = stepping
      editor.runForm(module)
      return
    }
    const { line } = box.caret
    const here = proceduresOf(module.code).find(({ first, last }) => first < line && line <= last + 1)
    const procedure = here && parseModule(module.code, module.name).procs.find(proc => proc.line === here.first + 1)
    if (procedure?.kind !== 'sub' || procedure.params.some(({ optional }) => !optional)) {
      editor.openMacros()
      return
    }
    const program = cur.personal ? app.personalProgram() : app.vbaProgram()
    const isFound = program?.findProc(procedure.name)?.mod.name === module.name
    const name = isFound ? procedure.name : `${module.name}.${procedure.name}`
    if (!cur.personal && app.macrosBlocked(name)) return
    if (!stepping && app.breakpoints.size === 0) editor.close()
    app.stepStart = stepping
    void app.runMacro(name, { personal: cur.personal })
  }
  /** Ends the macro that stands still; without one, macros forget what they kept. */
  reset(): void {
    if (this.paused) {
      this.resume('stop')
      return
    }
    const { app, surface } = this.editor
    app.dropPrograms()
    surface.setStatus("Reset: the macros' saved variables were cleared.")
  }

  // ---- breakpoints ----

  private bpKey(): string {
    const { cur } = this.editor
    return cur ? `${cur.personal ? 'p:' : ''}${cur.name.toLowerCase()}` : ''
  }
  /** Lines of the current module with a breakpoint. */
  private bpSet(): number[] {
    const start = `${this.bpKey()}:`
    return [...this.editor.app.breakpoints].flatMap(text =>
      text.startsWith(start) ? [Number(text.slice(start.length))] : [],
    )
  }
  /** Sets a breakpoint, or takes it away; on the line of the caret unless said otherwise. */
  toggleBreakpoint(line = this.editor.box.caret.line): void {
    const { box, loadedMod, app, surface } = this.editor
    if (!loadedMod) return
    const known = this.bpSet()
    const stop = known.includes(line) ? line : stoppingLine(box.text, line)
    if (stop === null) {
      surface.setStatus(NO_STOP)
      return
    }
    const key = `${this.bpKey()}:${stop}`
    const others = [...app.breakpoints].filter(text => text !== key)
    this.setBreakpoints(known.includes(stop) ? others : [...others, key])
  }
  clearBreakpoints(): void {
    this.setBreakpoints([])
    this.editor.surface.setStatus('All breakpoints are cleared.')
  }
  private setBreakpoints(breakpoints: readonly string[]): void {
    const { app } = this.editor
    app.breakpoints = new Set(breakpoints)
    app.syncBreakpoints()
    // The macro that stands still may be of code that was changed since.
    const { paused } = this
    if (paused?.prog instanceof VbaProgram && paused.prog.dbg) paused.prog.dbg.bps = breakpointsOf(app, paused.personal)
    this.render()
  }

  // ---- a macro that stands still ----

  /** Shows where a macro stands; resolves with how it goes on. */
  pause(pause: Pause, personal: boolean): Promise<DebugCommand> {
    const { editor } = this
    const { module: name, line, proc } = pause
    const { promise, resolve } = Promise.withResolvers<DebugCommand>()
    this.paused = { ...pause, personal, resolve }
    editor.app.macroBreathe()
    const isShown = editor.cur?.name === name && editor.cur.personal === personal && editor.formView !== 'object'
    if (!editor.isOpen) editor.show({ module: name, personal, line })
    else if (!isShown) editor.open({ personal, name }, 'code')
    editor.surface.isRaised = true
    this.setMark({ line, kind: 'current' })
    this.showLocals()
    // The pane takes its room from the code, which then scrolls to the line.
    editor.immediate.show()
    editor.box.goToLine(line)
    editor.immediate.toggle(true)
    editor.surface.setStatus(`Stopped at line ${line} in ${proc}. F8 steps, F5 continues, Reset stops.`)
    return promise
  }
  /** Lists what the variables of the procedure hold. */
  showLocals(): void {
    const { paused, locals } = this
    locals.hidden = !paused
    if (!paused) return
    const cells = (tag: 'td' | 'th', texts: readonly string[]): HTMLElement =>
      el(
        'tr',
        null,
        texts.map(text => el(tag, { title: tag === 'td' && text }, text)),
      )
    const head = el('thead', null, cells('th', ['Expression', 'Value', 'Type']))
    const rows = localRows(paused).map(row => cells('td', row))
    locals.replaceChildren(el('h2', null, `Locals: ${paused.proc}`), el('table', null, head, el('tbody', null, rows)))
  }
  /** Lets the macro go on, or ends it. */
  resume(command: DebugCommand): void {
    const { paused, editor } = this
    if (!paused) return
    this.paused = null
    this.setMark(null)
    this.showLocals()
    this.isRunning = command !== 'stop'
    if (command === 'continue') lowerSurfaces()
    editor.surface.setStatus(this.isRunning ? 'Running...' : 'The macro was reset.')
    void editor.immediate.stop().then(() => paused.resolve(command))
  }
  /** A run has ended; whether the status line said that it was going on. */
  runEnded(): boolean {
    const { isRunning } = this
    this.isRunning = false
    return isRunning
  }
}

/** Why a text can't be read as a module; null when it can. */
export function syntaxError(code: string, module: string): VbaSyntax | null {
  try {
    parseModule(code, module)
    return null
  } catch (e) {
    if (e instanceof VbaSyntax) return e
    throw e
  }
}
