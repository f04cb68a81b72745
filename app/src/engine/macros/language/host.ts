// The two sides that meet while a macro runs: the host, which the object model is, gives names, objects and boxes;
// the runtime, which the program is, is passed to every member that a macro uses.
import type { Coroutine, MacroArgs, MacroResult, MacroValue, VObject } from './macro-values.ts'
import type { FileTable } from './run/files.ts'

export type ModuleKind = 'std' | 'class' | 'form' | 'document'

/** One module of a macro project, as it is stored. */
export interface ModuleSource {
  readonly name: string
  readonly kind?: ModuleKind
  readonly code?: string
}

/** A module of the running program. An instance of a class or form has a record of its own, with its own variables. */
export interface RunningModule {
  readonly name: string
  /** The name in lower case. */
  readonly low: string
  readonly kind: ModuleKind
  /** The object that this record belongs to: what Me is in its procedures. */
  readonly instance: VObject | null
}

/** A procedure as `findProc` returns it, to be handed to `callProc`. */
export interface FoundProcedure {
  readonly mod: RunningModule
  readonly proc: ProcedureHandle
}
export interface ProcedureHandle {
  readonly name: string
  readonly kind: 'sub' | 'function' | 'property'
  readonly priv: boolean
  readonly line: number
}

/** An argument for `callProc`: a value, or a pair that reads and writes the caller's variable (ByRef). */
export type ArgumentItem =
  { readonly v: MacroValue } | { readonly ref: { get(): MacroValue; set(value: MacroValue): void } }

/** The error that `Err` shows. */
export interface ErrorRecord {
  number: number
  description: string
  source: string
  /** The line number before the statement that failed. */
  label: number
}

/** What objects, built-in functions and the window may ask of a running program. `VbaProgram` is the one that is. */
export interface Runtime {
  readonly host: Host
  /** The modules that could be read, in their order. */
  readonly modules: readonly RunningModule[]
  /** The module whose procedure runs now. */
  readonly curMod: RunningModule | null
  /** Whether that module compares texts without regard to case. */
  readonly textCompare: boolean
  /** The lower bound of arrays in that module. */
  readonly optionBase: number
  readonly err: ErrorRecord
  /** The files that macros have open. */
  readonly files: FileTable
  /** A procedure by name, or by "Module.Name"; `from` is the module that asks, whose private ones count too. */
  findProc(name: string, from?: RunningModule | null): FoundProcedure | null
  /** A procedure of this very module, private or not; event procedures are found so. */
  procOf(mod: RunningModule, name: string): ProcedureHandle | null
  /** The procedures for an event of an object, in the modules and objects whose variables WithEvents hold it. */
  handlersFor(object: VObject, event: string): FoundProcedure[]
  run(name: string, args?: readonly MacroValue[]): Coroutine
  callProc(
    mod: RunningModule,
    proc: ProcedureHandle,
    args?: readonly ArgumentItem[],
    named?: ReadonlyMap<string, ArgumentItem>,
  ): Coroutine
  /** Takes a module that came while its macros run: the code of a copied sheet. */
  addModule(source: ModuleSource): void
  /** A record with variables of its own for one more object of a class or form module. */
  newInstance(mod: RunningModule, instance: VObject): RunningModule
  /**
   * A public procedure, property or variable of a module, used as a member of its object: ThisWorkbook.Tidy,
   * UserForm1.Total. Null when the module has no such member.
   */
  readMember(mod: RunningModule, name: string, args: MacroArgs): { readonly result: MacroResult } | null
  writeMember(
    mod: RunningModule,
    name: string,
    args: MacroArgs,
    value: MacroValue,
  ): { readonly result: MacroResult } | null
  /** One file step of the host; its failure is raised as an error of the macro. */
  fs(step: string, ...args: readonly (string | number | null)[]): FileReply
}

/** The host's reply to a file step; which fields are there depends on the step. */
export interface FileReply {
  readonly error?: string
  readonly code?: number
  readonly missing?: boolean
  readonly text?: string
  readonly b64?: string
  readonly path?: string
  readonly names?: readonly string[]
  readonly size?: number
  /** Milliseconds since 1970. */
  readonly mtime?: number
  readonly dir?: boolean
}

/** A name of the object model that is used as a function: Range, Union, Evaluate. */
export type HostFunction = (args: MacroArgs, rt: Runtime) => MacroResult

/** What surrounds a program: the object model fills it in. Every member may be left out, as tests do. */
export interface Host {
  /** A name that is no variable, procedure, built-in function or constant; lower case. */
  global?(name: string, rt: Runtime): MacroValue | HostFunction | undefined
  /** A named constant. It must always have the same value: programs remember it. */
  constant?(name: string): MacroValue | undefined
  /** An object for New, by the lower-case class name. */
  newObject?(name: string, rt: Runtime): VObject | null | undefined
  /** What Me is in a form or document module that no instance belongs to. */
  me?(mod: RunningModule, rt: Runtime): VObject | null | undefined
  /** What the name of a form or document module means as an object. */
  moduleObject?(mod: RunningModule, rt: Runtime): VObject | null | undefined
  /** A text in square brackets. */
  evaluate?(text: string, rt: Runtime): MacroValue | undefined
  /** One line of Debug.Print. */
  print?(text: string): void
  fs?(step: string, ...args: readonly (string | number | null)[]): FileReply
  /**
   * Raises an error where a function in a cell may not use a member; asked before each use of a member of objects that
   * aren't `udfSafe`. The name of a default member is empty.
   */
  guard?(object: VObject, member: string, isSet: boolean, rt: Runtime): void
  /** Resolves with the number of the button. */
  msgBox?(prompt: string, buttons: number, title: string): Promise<number>
  /** Resolves with the text, or null when the box was cancelled. */
  inputBox?(prompt: string, title: string, initial: string): Promise<string | null>
}
