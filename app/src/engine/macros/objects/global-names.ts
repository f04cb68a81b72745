// Names that macros use without an object in front, and what the language asks of the object model.
import { isErr } from '../../core/index.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import {
  EMPTY,
  type Host,
  type HostFunction,
  type MacroValue,
  type RunningModule,
  type Runtime,
  VbaError,
  VObject,
} from '../language/index.ts'
import { run } from './application.ts'
import { CREATABLE, OF_APPLICATION } from './attached.ts'
import { intersect, rangeOn, union } from './book/ranges.ts'
import { XSheets } from './book/sheets.ts'
import { XWorkbook, XWorkbooks } from './book/workbook.ts'
import { XL } from './constants.ts'
import { sheetControl } from './drawings/sheet-control.ts'
import { XPicture } from './forms/control-looks.ts'
import { ownMember } from './forms/own-member.ts'
import { formOf, loadedForms, XUserForm } from './forms/user-form.ts'
import { guardCell } from './guard.ts'
import { XListOf } from './list.ts'
import { noPrograms, str, udfBlocked, unsupported } from './model-object.ts'
import { wholeSheet } from './range/range.ts'
import { XLooks } from './records/looks.ts'
import type { ExcelOM } from './root.ts'
import { isHarmless } from './row-edits.ts'
import { XWindow, XWindows } from './window.ts'
import { callWorksheetFunction, XWorksheetFunction } from './worksheet-function.ts'

type Global = MacroValue | HostFunction

/** The language's financial functions, which worksheets have under the same names. */
const FINANCIAL = ['ddb', 'fv', 'ipmt', 'irr', 'mirr', 'nper', 'npv', 'pmt', 'ppmt', 'pv', 'rate', 'sln', 'syd']

const financial =
  (om: ExcelOM, name: string): HostFunction =>
  (args, rt) => {
    const result = callWorksheetFunction(om, name, args, false, rt)
    if (isErr(result)) throw new VbaError(5, 'Invalid procedure call or argument')
    return result
  }

/** Objects and functions by their lower-case names. */
const GLOBALS: ReadonlyMap<string, (om: ExcelOM, rt: Runtime) => Global> = new Map<
  string,
  (om: ExcelOM, rt: Runtime) => Global
>([
  ['cells', (om, rt) => wholeSheet(om, om.homeSheet(rt))],
  ['rows', (om, rt) => wholeSheet(om, om.homeSheet(rt), 'rows')],
  ['columns', (om, rt) => wholeSheet(om, om.homeSheet(rt), 'cols')],
  ['range', om => (args, rt) => rangeOn(om, om.homeSheet(rt), args, rt, rt.curMod?.kind !== 'document')],
  ['application', om => om.app],
  ['activeworkbook', om => new XWorkbook(om)],
  ['thisworkbook', om => new XWorkbook(om)],
  ['workbooks', om => new XWorkbooks(om)],
  ['activesheet', om => om.sheetObj(om.activeSheet)],
  ['sheets', om => new XSheets(om)],
  ['worksheets', om => new XSheets(om)],
  ['activecell', om => om.activeCell],
  ['selection', om => om.selected],
  ['activewindow', om => new XWindow(om)],
  ['windows', om => new XWindows(om)],
  ['worksheetfunction', om => new XWorksheetFunction(om)],
  ['union', om => args => union(om, args)],
  ['intersect', om => args => intersect(om, args)],
  ['evaluate', om => (args, rt) => om.evaluate(str(args[0], rt), rt)],
  [
    'calculate',
    om => () => {
      if (om.udfMode) throw udfBlocked()
      om.calculate()
      return EMPTY
    },
  ],
  ['run', () => run],
  ['userforms', (_, rt) => new XListOf('UserForms', loadedForms(rt), 0)],
  // Macros can't read files of pictures; without a name, it is the picture that shows nothing.
  ['loadpicture', () => (args, rt) => (args[0] && str(args[0], rt) ? new XLooks() : new XPicture(''))],
  ['createobject', om => (args, rt) => createObject(om, str(args[0], rt))],
  [
    'getobject',
    () => () => {
      throw new VbaError(429, "Quintabel macros can't reach other programs (GetObject).")
    },
  ],
  ...['ActiveChart', 'AddIns', 'Charts', 'Command', 'CommandBars', 'Dialogs', 'GetAttr', 'GetSetting'].map(
    (name): [string, () => Global] => [name.toLowerCase(), () => unsupported(name).call],
  ),
  [
    'shell',
    () => () => {
      throw noPrograms()
    },
  ],
  ...FINANCIAL.map((name): [string, (om: ExcelOM) => Global] => [name, om => financial(om, name)]),
])

const PROGRAMS: readonly string[] = ['wscript.shell', 'shell.application']

function createObject(om: ExcelOM, progId: string): VObject {
  const low = progId.toLowerCase()
  const make = CREATABLE.get(low)
  if (make) return make(om)
  if (PROGRAMS.includes(low)) throw noPrograms(429)
  throw new VbaError(429, `Quintabel can't create "${progId}" (ActiveX component can't create object).`)
}

/** The object of a form or document module: what Me and the module's name mean. */
function objectOf(om: ExcelOM, mod: RunningModule, rt: Runtime): VObject | null {
  const { kind, low } = mod
  if (kind === 'form') return formOf(om, rt, mod)
  if (kind !== 'document') return null
  if (low === 'thisworkbook' || low === om.wb.codeName?.toLowerCase()) return new XWorkbook(om)
  const sheet: Sheet | undefined = om.sheetByCodeName(low)
  return sheet ? om.sheetObj(sheet) : null
}

/** A control that its own sheet or form names without an object in front. */
function ownControl(om: ExcelOM, name: string, rt: Runtime): VObject | HostFunction | null {
  const { curMod } = rt
  if (curMod?.kind === 'form') {
    const form = formOf(om, rt, curMod)
    return form.has(name) ? form.control(name) : ownMember(form, name)
  }
  const sheet = curMod?.kind === 'document' ? om.sheetByCodeName(curMod.low) : undefined
  return sheet && sheet.objects.length > 0 ? sheetControl(om, sheet, name) : null
}

const CELL_CANT_ASK = "A function used in a cell can't show a message or ask a question."

/** What a program needs of an object model: see `Host`. */
export function hostOf(om: ExcelOM): Host {
  const { env } = om
  const mayAsk = (): void => {
    if (om.udfMode) throw new VbaError(0, CELL_CANT_ASK)
  }
  return {
    global(name, rt) {
      const control = ownControl(om, name, rt)
      if (control) return control
      const found = GLOBALS.get(name)
      if (found) return found(om, rt)
      const object = OF_APPLICATION.get(name)?.read?.(om.app, rt)
      if (object instanceof VObject) return object
      const sheet = om.sheetByCodeName(name)
      return sheet && om.sheetObj(sheet)
    },
    constant: name => XL.get(name),
    newObject(name, rt) {
      const form = rt.modules.find(({ low, kind }) => low === name && kind === 'form')
      return form ? new XUserForm(om, rt, form, true) : (CREATABLE.get(name)?.(om) ?? null)
    },
    me: (mod, rt) => objectOf(om, mod, rt),
    moduleObject: (mod, rt) => objectOf(om, mod, rt),
    evaluate: (text, rt) => om.evaluate(text, rt),
    print: text => env.print(text),
    fs(step, ...args) {
      if (om.udfMode) return { error: "A function used in a cell can't read or write files.", code: 75 }
      if (!env.fs) {
        return { error: 'Reading and writing files works in macros run in the Quintabel app.', code: 75 }
      }
      return env.fs(step, ...args)
    },
    guard(object, member, isSet) {
      if (om.udfMode) guardCell(object, member, isSet)
      else if (om.rowEdits.sheet && !isHarmless(object, member, isSet)) om.settle()
    },
    msgBox(prompt, buttons, title) {
      mayAsk()
      om.settle()
      return env.msgBox(prompt, buttons, title)
    },
    inputBox(prompt, title, initial) {
      mayAsk()
      om.settle()
      return env.inputBox(prompt, title, initial)
    },
  }
}
