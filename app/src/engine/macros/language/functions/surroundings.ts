// Built-in functions that reach what is around the macro: boxes for the user, and files.
import { nowSerial } from '../../../core/index.ts'
import { given, toStr } from '../convert.ts'
import { fail, VbaError } from '../errors.ts'
import type { FileReply, Runtime } from '../host.ts'
import { type MacroValue, VDate, waitFor } from '../values.ts'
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
def('doevents', '', () => 0)
def('environ environ$', 'expression', () => '')

def('freefile', 'rangenumber', (_, rt) => rt.files.free())
def('eof', 'filenumber', ([n], rt) => rt.files.atEnd(n))
def('lof', 'filenumber', ([n], rt) => rt.files.length(n))
def('loc', 'filenumber', ([n], rt) => rt.files.position(n))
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
