// Built-in functions that reach what is around the macro: boxes for the user, and files.
import { nowSerial } from '../../../core/index.ts'
import { given, toInt, toStr } from '../convert.ts'
import { fail, VbaError } from '../errors.ts'
import type { FileReply, Runtime } from '../host.ts'
import { EMPTY, type MacroValue, MISSING, VDate, VObject, waitFor } from '../macro-values.ts'
import { def } from './registry.ts'
import { intOr } from './text.ts'

const textOr = (v: MacroValue | undefined, rt: Runtime): string => (given(v) ? toStr(v, rt) : '')
const noBoxes = (): VbaError => new VbaError(0, 'Boxes show in macros run in the Quintabel app.')

def(
  'msgbox',
  'prompt buttons title helpfile context',
  ([prompt, buttons, title], rt) => {
    if (!rt.host.msgBox) throw noBoxes()
    return waitFor(rt.host.msgBox(toStr(prompt, rt), intOr(buttons, 0, rt), textOr(title, rt)))
  },
  true,
)
def(
  'inputbox',
  'prompt title default xpos ypos helpfile context',
  ([prompt, title, initial], rt) => {
    if (!rt.host.inputBox) throw noBoxes()
    const answer = rt.host.inputBox(toStr(prompt, rt), textOr(title, rt), textOr(initial, rt))
    return waitFor(answer.then(text => text ?? ''))
  },
  true,
)
/** CallByName: 1 calls a method, 2 reads a property, 4 and 8 assign the last argument. */
def(
  'callbyname',
  'object procname calltype args',
  ([object, procedure, kind, ...args], rt) => {
    if (!(object instanceof VObject)) throw object === null ? fail.nothing() : fail.notObject()
    const name = toStr(procedure, rt).toLowerCase()
    const given = args.map(v => v ?? MISSING)
    const isSet = toInt(kind, rt) >= 4
    if (!object.udfSafe) rt.host.guard?.(object, name, isSet, rt)
    const result = isSet
      ? object.set(name, given.slice(0, -1), given.at(-1) ?? EMPTY, rt)
      : object[toInt(kind, rt) === 1 ? 'call' : 'get'](name, given, rt)
    return result === undefined ? EMPTY : result
  },
  true,
)
def('doevents', '', () => 0)
def('environ environ$', 'expression', () => '')

/** Does something to the files of a path or two. */
const onPaths = (step: string, params: string): void =>
  def(step, params, (paths, rt) => {
    rt.fs(step, ...paths.map(path => toStr(path, rt)))
    return EMPTY
  })
onPaths('kill', 'pathname')
onPaths('mkdir', 'path')
onPaths('rmdir', 'path')
onPaths('chdir', 'path')
onPaths('filecopy', 'source destination')
def('reset', '', (_, rt) => {
  for (const n of rt.files.numbers) rt.files.close(n)
  return EMPTY
})
def('beep', '', () => EMPTY)
def('randomize', 'number', () => EMPTY)

def('freefile', 'rangenumber', (_, rt) => rt.files.free())
def('eof', 'filenumber', ([n], rt) => rt.files.atEnd(n))
def('lof', 'filenumber', ([n], rt) => rt.files.length(n))
def('loc', 'filenumber', ([n], rt) => rt.files.position(n))
def('input', 'number filenumber', ([count, n], rt) => rt.files.characters(n, toInt(count, rt)))
def('seek', 'filenumber', ([n], rt) => rt.files.position(n) + 1)

function statOf(path: MacroValue | undefined, rt: Runtime): FileReply {
  const found = rt.fs('stat', toStr(path, rt))
  if (found.missing) throw new VbaError(53, 'File not found')
  return found
}
def('filelen', 'pathname', ([path], rt) => statOf(path, rt).size ?? 0)
def('filedatetime', 'pathname', ([path], rt) => new VDate(nowSerial(new Date(statOf(path, rt).mtime ?? 0))))
def('curdir curdir$', 'drive', (_, rt) => rt.fs('curdir').path ?? '')

/** What the last listing of each program still has to return. */
const listings = new WeakMap<Runtime, string[]>()
def('dir dir$', 'pathname attributes', ([pattern, attributes], rt) => {
  if (given(pattern) && toStr(pattern, rt) !== '') {
    listings.set(rt, [...(rt.fs('dir', toStr(pattern, rt), intOr(attributes, 0, rt)).names ?? [])])
  }
  const names = listings.get(rt)
  if (!names) throw fail.badCall()
  return names.shift() ?? ''
})
