// How to write an object
//
// An object that macros use is a class over `ModelObject` with a table of its members. It holds references to the
// records that it stands for (a sheet, a table, a rule) and reads and changes those; it keeps no copies.
//
//   const MEMBERS = members<XComment>({
//     author: { read: c => c.note.author },                       // property without arguments
//     text: { call: (c, args, rt) => c.text(args, rt) },          // method, or property with arguments
//     visible: { read: c => c.note.shown, write: (c, v, rt) => c.show(bool(v, rt)) },
//   })
//
//   export class XComment extends ModelObject {
//     readonly note: NoteRecord
//     constructor(om: ExcelOM, note: NoteRecord) { super(om); this.note = note }
//     override get typeName() { return 'Comment' }
//     override get members() { return MEMBERS }
//   }
//
// - Names in the table are lower case, and so are names of arguments. Read arguments with `arg(args, 0, 'text')`: by
//   name or by place; `undefined` when the macro left it out. Turn them into values with `num`, `str`, `bool`.
// - `read` members take no arguments: those that a macro writes behind them index into the result, as in
//   ListObjects(1) or DataBodyRange(2, 1). So collections are `read` members that return an object with `defaultGet`.
// - After a change of the workbook call `om.env.changed(sheet, rect, kind)`; after a change of cells return
//   `om.wrote(sheet, rect)`, which also runs the workbook's change events.
// - Something that takes time returns `waitFor(promise)`; more macro code returns `runHere(coroutine)`.
// - Refuse with `err1004(text)`. What the engine throws for the user goes through `refusing(() => ...)`.
// - Make ranges with `om.range(sheet, rects)`, sheets with `om.sheetObj(sheet)`. Tell them by `instanceof`.
// - How macros get there: a row in `attached.ts`, which adds members to Range, Worksheet, Workbook and Application,
//   and classes for New and CreateObject.
import {
  fail,
  given,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  toBool,
  toNumber,
  toStr,
  VbaError,
  VObject,
} from '../language/index.ts'
import type { ExcelOM } from './root.ts'

/** One member of a class of objects: how it is read, called or assigned to. */
export interface Member<T> {
  /** A property without arguments. */
  read?(self: T, rt: Runtime): MacroResult
  /** A method, or a property with arguments. */
  call?(self: T, args: MacroArgs, rt: Runtime): MacroResult
  /** Takes a value that is assigned. `args` are those behind the member's name, usually none. */
  write?(self: T, value: MacroValue, rt: Runtime, args: MacroArgs): MacroResult
}
export type Members<T> = ReadonlyMap<string, Member<T>>

/** A setting that this program has no choice about; macros may set it without effect. */
export const fixed = (value: MacroValue): Member<unknown> => ({ read: () => value, write: () => undefined })
/** A method that has nothing to do here. */
export const nothing: Member<unknown> = { call: () => undefined }

/** A table of members by their lower-case names. */
export const members = <T>(table: { readonly [name: string]: Member<T> }): Members<T> => new Map(Object.entries(table))

export abstract class ModelObject extends VObject {
  readonly om: ExcelOM
  constructor(om: ExcelOM) {
    super()
    this.om = om
  }
  abstract get members(): Members<ModelObject>
  /** Members that other files add to the class, or ways to read those that it can only assign to. */
  get attached(): Members<ModelObject> | null {
    return null
  }
  /** A member that can be read or called. */
  readable(name: string): Member<ModelObject> | undefined {
    const own = this.members.get(name)
    return own?.read || own?.call ? own : this.attached?.get(name)
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    const member = this.readable(name)
    if (member?.call) return member.call(this, args, rt)
    if (member?.read) return member.read(this, rt)
    return this.unknown(name, args, rt)
  }
  override set(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    const write = this.members.get(name)?.write ?? this.attached?.get(name)?.write
    if (write) return write(this, value, rt, args)
    // An object that can't be replaced takes the value itself: sheet.UsedRange = 5 fills its cells.
    const object = this.readable(name)?.read?.(this, rt)
    if (object instanceof VObject && object.defaultSet !== VObject.prototype.defaultSet) {
      return object.defaultSet([], value, rt)
    }
    return this.unknownWrite(name, args, value, rt)
  }
  override indexes(name: string): boolean {
    const member = this.readable(name)
    return member?.read !== undefined && member.call === undefined
  }
  /** What a name that is in no table reads as. */
  unknown(name: string, _args: MacroArgs, _rt: Runtime): MacroResult {
    throw noSuch(this.typeName, name)
  }
  unknownWrite(name: string, _args: MacroArgs, _value: MacroValue, _rt: Runtime): MacroResult {
    throw noSuch(this.typeName, name)
  }
}

// ---- arguments ----

/** The argument of that name, else the one at that place; undefined when the macro left it out. */
export function arg(args: MacroArgs, place: number, name?: string): MacroValue | undefined {
  const named = name === undefined ? undefined : args.named?.get(name)
  const value = named ?? args[place]
  return given(value) ? value : undefined
}
export const has = (args: MacroArgs, place: number, name?: string): boolean => arg(args, place, name) !== undefined

/** A value as a number, text or boolean; an object counts with its default value. */
export const num = (value: MacroValue | undefined, rt: Runtime | null): number => toNumber(value, rt)
export const str = (value: MacroValue | undefined, rt: Runtime | null): string => toStr(value, rt)
export const bool = (value: MacroValue | undefined, rt: Runtime | null): boolean => toBool(value, rt)

// ---- errors ----

export const err1004 = (text = 'Application-defined or object-defined error'): VbaError => new VbaError(1004, text)
/** A class has no member of that name. */
export const noSuch = (kind: string, name: string): VbaError => new VbaError(438, `${kind} doesn't have "${name}".`)
/** A method that macros know and this program doesn't have yet. `name` is the whole of it, such as "Range.Table". */
export const unsupported = (name: string): { call(): never } => ({
  call() {
    throw err1004(`${name} isn't supported in Quintabel macros yet.`)
  },
})
/** Several of them, as entries of a class's table. */
export const allUnsupported = (kind: string, names: string): { [name: string]: { call(): never } } =>
  Object.fromEntries(names.split(/\s+/).map(name => [name.toLowerCase(), unsupported(`${kind}.${name}`)]))
export const udfBlocked = (): VbaError =>
  err1004("A function used in a cell can't change the workbook (Application-defined or object-defined error).")
/** Macros ask which file is meant only in words. */
export const noFileDialogs = (): VbaError =>
  new VbaError(75, 'Quintabel macros have no dialogs for files yet. Ask for the path with InputBox, or write it down.')
export const noPrograms = (number = 75): VbaError =>
  new VbaError(number, "Quintabel macros can't start other programs.")
export { fail }

/** Runs an operation of the engine; its message for the user becomes error 1004 of the macro. */
export function refusing<T>(run: () => T): T {
  try {
    return run()
  } catch (error) {
    if (error instanceof VbaError || !(error instanceof Error)) throw error
    throw err1004(error.message)
  }
}
