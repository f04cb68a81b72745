// Running macros. One runs at a time and the others wait; while it works, the window is covered and repaints every now
// and then, and the person can stop it. What a run changed is one step to undo.
import { messageOf } from '../../../engine/core/texts.ts'
import { watchDrawings } from '../../../engine/macros/calls/drawings.ts'
import { hasProc } from '../../../engine/macros/code/index.ts'
import {
  type Coroutine,
  type DebugCommand,
  type DebugRecord,
  EndSignal,
  type MacroEntry,
  type MacroValue,
  type Pause,
  type RunControl,
  runAsync,
  StopSignal,
  VbaError,
  VbaSyntax,
} from '../../../engine/macros/language/index.ts'
import { reconcileVba } from '../../../engine/macros/project/index.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { type Cover, coverWindow } from '../../widgets/busy.ts'
import { el, toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { forgetBoxes } from './asking.ts'
import type { MacroProgram } from './programs.ts'
import { fitWritten, noteRun } from './run-results.ts'
import { type RunState, runStateOf } from './state.ts'

/** A macro as lists show it. */
export interface ListedMacro {
  /** By which it is found in its project. */
  readonly name: string
  /** The name as it is shown, which also runs it. */
  readonly label: string
  readonly personal: boolean
  readonly module: string
  readonly proc: string
  readonly kind: MacroEntry['kind']
}

export interface RunOptions {
  /** The macro is one of the user's own. */
  personal?: boolean
  /** It runs because of something else, such as saving: what it changes is no step of its own. */
  isAside?: boolean
  /** The user didn't start it, so it waits until the open cell edit has ended. */
  isPlanned?: boolean
  /** The name of the shape that started it. */
  caller?: string | null
}

const PERSONAL = 'PERSONAL!'
const VB_TITLE = 'Quintabel Visual Basic'
/** Milliseconds until the cover says what runs, and between two refreshes of all around the grid. */
const COVER_AFTER = 600
const REFRESH_AFTER = 300
/** Milliseconds between two looks whether a cell edit has ended. */
const EDIT_CHECK = 100

const sleep = (ms: number): Promise<void> => new Promise(resolve => void setTimeout(resolve, ms))

async function editEnded({ editor }: App): Promise<void> {
  while (editor.active) await sleep(EDIT_CHECK)
}

/** The same code, which tells when it has ended. */
function* telling(code: Coroutine<MacroValue | undefined>, ended: () => void): Coroutine<MacroValue | undefined> {
  try {
    return yield* code
  } finally {
    ended()
  }
}

function listOf(program: MacroProgram | null, personal: boolean): ListedMacro[] {
  const macros = program?.macros() ?? []
  const counts = new Map<string, number>()
  for (const { name } of macros) counts.set(name.toLowerCase(), (counts.get(name.toLowerCase()) ?? 0) + 1)
  return macros.map(({ module, name: proc, kind }) => {
    const isPlain = kind === 'std' && counts.get(proc.toLowerCase()) === 1
    const name = isPlain ? proc : `${module}.${proc}`
    return { name, label: personal ? PERSONAL + name : name, personal, module, proc, kind }
  })
}

function showWhatIsLeft(app: App, state: RunState): void {
  const { wb } = app
  state.copied?.().catch(() => {})
  if (!wb.sheets.includes(app.sheet)) {
    app.sheet = wb.sheets.find(({ hidden }) => !hidden) ?? wb.sheets[0]!
    wb.activeIndex = wb.sheets.indexOf(app.sheet)
  }
  app.refreshUdfs()
  if (!state.changed && !state.paint && !state.tabs) return
  app.version++
  app.refreshUI()
}

// ---- telling of errors ----

const placeText = (module: string | undefined, line: number | undefined): string =>
  [module, line === undefined ? undefined : `line ${line}`].filter(Boolean).join(', ')

/** Shows an error; with the code editor, one button leads to its place. */
async function tell(
  app: App,
  [heading, message, place]: readonly [string, string, string],
  [show, end]: readonly [string, string],
  open: (() => void) | null,
): Promise<void> {
  const body = el(
    'div',
    { class: 'dialogMessage' },
    el('b', null, heading),
    el('p', null, message),
    place && el('p', { class: 'muted' }, place),
  )
  const buttons = [
    ...(open ? [{ label: show, primary: true, value: true }] : []),
    { label: end, primary: !open, value: false },
  ]
  if ((await app.dialogs.modal(VB_TITLE, body, buttons, { width: 420 }).promise) === true) open?.()
}

interface FoundMacro {
  own: string
  personal: boolean
  program: MacroProgram
}

/** The program that has a macro; null when it can't run, and the user has been told why. */
function programFor(app: App, name: string, isOwn: boolean): FoundMacro | null {
  if (app.macroRunning) {
    toast('A macro is already running.')
    return null
  }
  const hasPrefix = name.toUpperCase().startsWith(PERSONAL)
  const personal = isOwn || hasPrefix
  // Files name the workbook, too: 'My Book.xlsm'!Module1.Main.
  const own = hasPrefix ? name.slice(PERSONAL.length) : name.replace(/^(?:'(?:[^']|'')*'|[^!']*)!/, '')
  if ((!personal && app.macrosBlocked(own)) || app.refusesChange(WORKBOOK)) return null
  const program = personal ? app.personalProgram() : app.vbaProgram()
  if (program?.findProc(own)) return { own, personal, program }
  const modules = (personal ? app.personalVba() : app.wb.vba)?.modules ?? []
  const unread = program?.errors.find(error => {
    const module = modules.find(({ name: module }) => module === error.module)
    return module && hasProc(module.code, own.replace(/^.*\./, ''))
  })
  if (unread) void app.compileError(unread, personal)
  else void app.dialogs.alert(`Cannot run the macro "${own}". The macro may not be available in this workbook.`)
  return null
}

const queues = new WeakMap<App, Promise<unknown>>()
let refreshedAt = 0

const NO_BREAKPOINTS: ReadonlySet<string> = new Set()
const state: {
  /** Where runs pause: "module:line" with the module in lower case, and "p:" in front for the user's own. */
  breakpoints: ReadonlySet<string>
  /** The next run pauses at its first statement. */
  stepStart: boolean
} = { breakpoints: NO_BREAKPOINTS, stepStart: false }

/** The breakpoints in one of the two projects, without what tells them apart. */
export const breakpointsOf = ({ breakpoints }: App, personal: boolean): ReadonlySet<string> =>
  new Set(
    [...breakpoints]
      .filter(text => text.startsWith('p:') === personal)
      .map(text => (personal ? text.slice('p:'.length) : text)),
  )

const operations = {
  ...state,

  /** The macros that can be run by name: the workbook's, then the user's own. */
  macroList(this: App): ListedMacro[] {
    return [...listOf(this.vbaProgram(), false), ...listOf(this.personalProgram(), true)]
  },

  /** Runs a macro by its name; the user is told when it can't run. Resolves with its result. */
  async runMacro(
    this: App,
    name: string,
    { args = [], ...options }: RunOptions & { args?: readonly MacroValue[] } = {},
  ): Promise<MacroValue | undefined> {
    const found = programFor(this, name, options.personal === true)
    if (!found) {
      this.stepStart = false
      return undefined
    }
    const { own, personal, program } = found
    return this.macroRun(own, () => program.run(own, args), { ...options, personal })
  },
  /** Whether the workbook's macros wait for the user to allow them; the user is told. */
  macrosBlocked(this: App, name: string): boolean {
    if (this.macrosEnabled || !this.hasMacroCode()) return false
    void this.dialogs.alert(
      `Cannot run the macro "${name}". Macros are turned off for this workbook.\n\nClick Enable Content on the security bar if you trust where this file came from.`,
    )
    return true
  },

  /** Runs macro code when all that was asked for before has ended. Resolves with its result. */
  macroRun(
    this: App,
    label: string,
    make: () => Coroutine<MacroValue | undefined>,
    options: RunOptions = {},
  ): Promise<MacroValue | undefined> {
    const run = this.macrosDone().then(() => this.macroRun0(label, make, options))
    queues.set(
      this,
      run.catch(() => {}),
    )
    return run
  },
  /** Resolves when no macro runs or waits to run. */
  async macrosDone(this: App): Promise<void> {
    await queues.get(this)
  },
  /** One run, at once. */
  async macroRun0(
    this: App,
    label: string,
    make: () => Coroutine<MacroValue | undefined>,
    { personal = false, isAside = false, isPlanned = false, caller = null }: RunOptions = {},
  ): Promise<MacroValue | undefined> {
    if (isPlanned) await editEnded(this)
    else if (this.editor.active && !this.editor.commit()) return undefined
    // Sheets that came since have no name in code yet.
    if (this.wb.vba && this.wb.sheets.some(({ codeName }) => !codeName)) reconcileVba(this.wb)
    const om = this.vbaOM()
    const state = runStateOf(this)
    om.startRun()
    om.caller = caller
    forgetBoxes(this)
    const recordRun = noteRun(this, isAside, isAside && isPlanned)

    const followDrawings = watchDrawings(this.wb)
    this.macroRunning = true
    state.reset()
    const control: RunControl = {
      stopped: false,
      turn: () => sleep(0),
      onBreathe: () => this.macroBreathe(),
      onPause: async pause => {
        isPaused = true
        om.settle()
        busy?.close()
        const command = await this.debugPause(pause, personal)
        isPaused = false
        busy = this.macroBusy(label)
        return command
      },
    }
    state.onStop.clear()
    state.onStop.add(() => {
      control.stopped = true
      busy?.say('Stopping...')
    })
    this.prepareDebugging(personal)

    let busy: Cover | null = null
    let isOver = false
    let isPaused = false
    let result: MacroValue | undefined
    let failure: { readonly reason: unknown } | null = null
    try {
      const run = runAsync(
        telling(make(), () => (isOver = true)),
        control,
      )
      // Most event procedures are over by now.
      if (!isOver && !isPaused) busy = this.macroBusy(label)
      result = await run
    } catch (reason) {
      failure = { reason }
    }
    try {
      om.endRun()
    } catch (reason) {
      failure ??= { reason }
    }
    om.caller = null
    busy?.close()
    this.macroRunning = false
    if (om.statusText === false && this.macroStatus !== null) {
      this.macroStatus = null
      this.showMacroStatus()
    }
    fitWritten(this)
    followDrawings(state.changed)
    recordRun()
    showWhatIsLeft(this, state)
    for (const next of state.afterwards.splice(0)) next()
    if (failure) this.macroError(failure.reason, personal)
    return result
  },
  /** Does something once the macro that runs has ended; at once when none does. */
  afterMacro(this: App, next: () => Promise<void>): void {
    const run = (): void => void setTimeout(() => void next(), 0)
    if (this.macroRunning) runStateOf(this).afterwards.push(run)
    else run()
  },

  /** Shows what a running macro has done so far, unless it doesn't want that. */
  macroBreathe(this: App): void {
    const om = this.vbaOM()
    if (!om.screenUpdating) return
    om.settle()
    const state = runStateOf(this)
    if (state.paint) {
      state.paint = false
      this.version++
      this.grid.invalidate()
    }
    const now = performance.now()
    if (!state.tabs && now - refreshedAt < REFRESH_AFTER) return
    state.tabs = false
    refreshedAt = now
    this.refreshUI()
  },
  /** Covers the window while a macro runs. What is typed meanwhile comes afterwards. */
  macroBusy(this: App, label: string): Cover {
    return coverWindow(this, `Running macro "${label}"...`, () => this.stopMacro(), COVER_AFTER, {
      button: 'Stop',
      isEndless: true,
      isBelow: true,
      keepsEntries: true,
    })
  },

  // ---- the debugger's side ----

  /** Has the next run pause where the user wants it. */
  prepareDebugging(this: App, personal: boolean): void {
    const isWanted = this.breakpoints.size > 0 || this.stepStart
    const record = (own: boolean): DebugRecord | null =>
      isWanted
        ? { bps: breakpointsOf(this, own), mode: this.stepStart && own === personal ? 'into' : null, depth: 0 }
        : null
    const [workbook, own] = [this.vbaProgram(), this.personalProgram()]
    if (workbook) workbook.dbg = record(false)
    if (own) own.dbg = record(true)
    this.stepStart = false
  },
  /** Has a run that is under way follow changes of the breakpoints, and the events of forms that are open. */
  syncBreakpoints(this: App): void {
    for (const personal of [false, true]) {
      const program = personal ? this.personalProgram() : this.vbaProgram()
      const bps = breakpointsOf(this, personal)
      if (program?.dbg) program.dbg.bps = bps
      else if (program && bps.size > 0) program.dbg = { bps, mode: null, depth: 0 }
    }
  },
  /** A run pauses: resolves with how it goes on. The code editor shows where it is. */
  async debugPause(this: App, _pause: Pause, _personal: boolean): Promise<DebugCommand> {
    return 'continue'
  },

  // ---- errors ----

  /** Tells how a run ended, if it is worth telling. */
  macroError(this: App, error: unknown, personal = false): void {
    if (error instanceof EndSignal) return
    if (error instanceof StopSignal) toast('The macro was stopped.')
    else if (error instanceof VbaSyntax) void this.compileError(error, personal)
    else if (error instanceof VbaError) {
      const { number, description, module, line } = error
      const heading = number ? `Run-time error '${number}':` : 'Run-time error:'
      const { modules = [] } = (personal ? this.personalVba() : this.wb.vba) ?? {}
      // Lines that were only tried out stand in no module.
      const isThere = modules.some(({ name }) => name === module)
      const open =
        module && isThere
          ? () => void this.openVbe({ module, ...(line !== undefined && { line }), mark: 'error', personal })
          : null
      void tell(this, [heading, description, placeText(module, line)], ['Debug', 'End'], open)
    } else {
      console.error(error)
      const text = messageOf(error)
      void this.dialogs.alert(`Quintabel had a problem running this macro.\n\n${text}`, VB_TITLE)
    }
  },
  /** Tells why a module can't be read. */
  async compileError(this: App, { message, module, line }: VbaSyntax, personal = false): Promise<void> {
    const open = (): void => void this.openVbe({ module, line, mark: 'compile', personal })
    await tell(this, ['Compile error:', message, module && placeText(module, line)], ['Show Me', 'OK'], open)
  },
}
type Running = typeof operations
declare module '../../app.ts' {
  interface App extends Running {}
}

export function installRunning(app: typeof App): void {
  extend(app, operations)
  // What is kept by itself waits until macros and functions in cells have done all they do.
  wrap(
    app,
    'save',
    'runningMacro',
    previous =>
      async function (request = {}) {
        if (request.quiet && (this.macroRunning || this.areFunctionsWaiting())) return false
        return previous.call(this, request)
      },
  )
  wrap(
    app,
    'autoRecover',
    previous =>
      async function () {
        if (!this.macroRunning) await previous.call(this)
      },
  )
}
