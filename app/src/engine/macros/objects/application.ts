// The Application object: what the program is, the switches of a run, and shortcuts to what is active.
import { MS_DAY } from '../../core/dates.ts'
import { nowSerial } from '../../core/index.ts'
import { fromR1C1, toR1C1 } from '../../parser/r1c1.ts'
import { resolveText } from '../../workbook/written-references.ts'
import {
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  runHere,
  scalar,
  VbaError,
  waitFor,
} from '../language/index.ts'
import { OF_APPLICATION } from './attached.ts'
import { intersect, rangeOn, union } from './book/ranges.ts'
import { XSheets } from './book/sheets.ts'
import { XWorkbook, XWorkbooks } from './book/workbook.ts'
import {
  allUnsupported,
  arg,
  bool,
  err1004,
  fixed,
  type Member,
  type Members,
  ModelObject,
  members,
  noFileDialogs,
  nothing,
  num,
  str,
} from './model-object.ts'
import { a1Text } from './range/address.ts'
import { wholeSheet, XRange } from './range/range.ts'
import { WINDOW_PLACE, XWindow, XWindows } from './window.ts'
import { callWorksheetFunction, isWorksheetFunction, XWorksheetFunction } from './worksheet-function.ts'

const MANUAL = -4135
const AUTOMATIC = -4105
const R1C1 = -4150

// ---- running, waiting, asking ----

/** Runs a procedure by its name, which may have that of the workbook in front: 'My Book.xlsm'!Module1.Main. */
export function run(args: MacroArgs, rt: Runtime): MacroResult {
  const name = str(arg(args, 0, 'macro'), rt).replace(/^(?:'(?:[^']|'')*'|[^!']*)!/, '')
  return runHere(rt.run(name, args.named?.has('macro') ? args : args.slice(1)))
}

const MOST_WAITED = 600_000

/** A time of day without a date means today. */
const onDay = (serial: number, today: number): number =>
  serial < 1 && serial >= 0 ? Math.floor(today) + serial : serial

function wait({ om }: XApplication, args: MacroArgs, rt: Runtime): MacroResult {
  const now = nowSerial()
  const ms = (onDay(num(arg(args, 0, 'time'), rt), now) - now) * MS_DAY
  return waitFor(om.env.wait(Math.min(MOST_WAITED, Math.max(0, ms))).then(() => true))
}

function onTime({ om }: XApplication, args: MacroArgs, rt: Runtime): void {
  const now = nowSerial()
  const given = num(arg(args, 0, 'earliesttime'), rt)
  const today = onDay(given, now)
  // Once that time has passed, tomorrow is meant.
  const serial = given !== today && today < now ? today + 1 : today
  om.env.onTime(serial, str(arg(args, 1, 'procedure'), rt), bool(arg(args, 3, 'schedule') ?? true, rt))
}

/** Kinds of answers that InputBox asks for; they may be added up. */
const NUMBER = 1
const BOOLEAN = 4
const RANGE = 8

function inputBox({ om }: XApplication, args: MacroArgs, rt: Runtime): MacroResult {
  const initial = arg(args, 2, 'default')
  const type = num(arg(args, 7, 'type') ?? 2, rt)
  const title = arg(args, 1, 'title')
  const sheet = om.activeSheet
  const shown = initial instanceof XRange ? a1Text(initial.first) : initial === undefined ? '' : str(initial, rt)
  const answer = om.env.inputBox(str(arg(args, 0, 'prompt'), rt), title === undefined ? 'Input' : str(title, rt), shown)
  const read = (text: string | null): MacroValue => {
    if (text === null) return false
    if (type & RANGE) {
      const found = resolveText(text.trim().replace(/^=/, ''), sheet)
      if (!found) throw new VbaError(424, "That isn't a valid reference.")
      return om.range(found.sheet, found.areas)
    }
    if (type === NUMBER) {
      try {
        if (text.trim() !== '') return num(text, rt)
      } catch {
        // Said below, in words for the person who typed.
      }
      throw new VbaError(13, 'Type mismatch (a number is needed)')
    }
    return type === BOOLEAN ? text.trim().toLowerCase() === 'true' : text
  }
  return waitFor(answer.then(read))
}

function goTo(app: XApplication, args: MacroArgs, rt: Runtime): MacroResult {
  const { om } = app
  const given = arg(args, 0, 'reference')
  if (given === undefined) return undefined
  const range = given instanceof XRange ? given : rangeOn(om, om.activeSheet, [r1c1Address(str(given, rt))], rt, true)
  const events = range.call('select', [], rt)
  if (bool(arg(args, 1, 'scroll') ?? false, rt)) om.env.scrollTo(range.sheet, range.first.r1, range.first.c1)
  return events
}
/** Recorded references are written R1C1:R5C3. */
const r1c1Address = (text: string): string =>
  /(?:^|!)R\d+C\d+(?::R\d+C\d+)?$/i.test(text) ? fromR1C1(`=${text}`, 0, 0).slice(1) : text

function convertFormula(_app: XApplication, args: MacroArgs, rt: Runtime): string {
  const text = str(arg(args, 0, 'formula'), rt)
  const [from, to] = [arg(args, 1, 'fromreferencestyle'), arg(args, 2, 'toreferencestyle')].map(v => num(v ?? 1, rt))
  if ((from === R1C1) === (to === R1C1)) return text
  const formula = text.startsWith('=') ? text : `=${text}`
  const converted = from === R1C1 ? fromR1C1(formula, 0, 0, true) : toR1C1(formula, 0, 0)
  return text.startsWith('=') ? converted : converted.slice(1)
}

// ---- calculation ----

function setCalculation({ om }: XApplication, value: MacroValue, rt: Runtime): void {
  const { wb } = om
  if (num(value, rt) === MANUAL) {
    om.fresh()
    wb.calcMode = 'manual'
  } else {
    wb.calcMode = 'auto'
    om.calculate()
  }
  om.env.calcModeChanged()
}

const iterative = (field: 'max' | 'change'): Member<XApplication> => ({
  read: ({ om }) => om.wb.iterative[field],
  write({ om }, v, rt) {
    om.wb.iterative = { ...om.wb.iterative, [field]: num(v, rt) }
  },
})

/**
 * How numbers and dates are written here, by the numbers that International is asked with: xlListSeparator and others.
 */
const HABITS: ReadonlyMap<number, MacroValue> = new Map<number, MacroValue>([
  [1, 1],
  [2, 1],
  [3, '.'],
  [4, ','],
  [5, ','],
  [17, '/'],
  [18, ':'],
  [25, '$'],
  [33, false],
])

// ---- members ----

const flag = (field: 'screenUpdating' | 'displayAlerts' | 'enableEvents'): Member<XApplication> => ({
  read: ({ om }) => om[field],
  write({ om }, v, rt) {
    om[field] = bool(v, rt)
  },
})
const calculate: Member<XApplication> = { call: ({ om }) => om.calculate() }
const workbook: Member<XApplication> = { read: ({ om }) => new XWorkbook(om) }
const sheets: Member<XApplication> = { read: ({ om }) => new XSheets(om) }
const own: Member<XApplication> = { read: app => app }
const folder: Member<XApplication> = { read: ({ om }) => om.env.workbookPath() }
const fileDialog: Member<XApplication> = {
  call() {
    throw noFileDialogs()
  },
}
const caller: Member<XApplication> = {
  call({ om }) {
    if (om.caller === null) throw err1004('Application.Caller only works in a function used in a cell.')
    return om.caller
  },
}

const MEMBERS = members<XApplication>({
  name: { read: () => 'Quintabel' },
  value: { read: () => 'Quintabel' },
  version: { read: () => '16.0' },
  build: { read: () => 0 },
  operatingsystem: { read: () => 'Windows (64-bit) NT 10.00' },
  pathseparator: { read: () => '\\' },
  decimalseparator: { read: () => '.' },
  thousandsseparator: { read: () => ',' },
  international: { call: (_app, args, rt) => HABITS.get(num(arg(args, 0, 'index'), rt)) ?? 0 },
  username: { read: ({ om }) => om.env.userName() },
  path: folder,
  defaultfilepath: { ...folder, write: () => undefined },
  application: own,
  parent: own,

  screenupdating: flag('screenUpdating'),
  displayalerts: flag('displayAlerts'),
  enableevents: flag('enableEvents'),
  statusbar: {
    read: ({ om }) => om.statusText,
    write({ om }, v, rt) {
      const value = scalar(v, rt)
      om.statusText = value === false ? false : str(value, rt)
      om.env.status(om.statusText === false ? null : om.statusText)
    },
  },
  cutcopymode: {
    read: ({ om }) => (om.clip ? (om.clip.cut ? 2 : 1) : false),
    write({ om }, v, rt) {
      if (num(v, rt) === 0) om.clip = null
      om.env.clearClip()
    },
  },
  calculation: {
    read: ({ om }) => (om.wb.calcMode === 'manual' ? MANUAL : AUTOMATIC),
    write: setCalculation,
  },
  iteration: {
    read: ({ om }) => om.wb.iterative.enabled,
    write({ om }, v, rt) {
      om.wb.iterative = { ...om.wb.iterative, enabled: bool(v, rt) }
    },
  },
  maxiterations: iterative('max'),
  maxchange: iterative('change'),

  activeworkbook: workbook,
  thisworkbook: workbook,
  workbooks: { read: ({ om }) => new XWorkbooks(om) },
  activesheet: { read: ({ om }) => om.sheetObj(om.activeSheet) },
  sheets,
  worksheets: sheets,
  activewindow: { read: ({ om }) => new XWindow(om) },
  windows: { read: ({ om }) => new XWindows(om) },
  activecell: { read: ({ om }) => om.activeCell },
  selection: { read: ({ om }) => om.selected },
  range: { call: ({ om }, args, rt) => rangeOn(om, om.activeSheet, args, rt, true) },
  cells: { read: ({ om }) => wholeSheet(om, om.activeSheet) },
  rows: { read: ({ om }) => wholeSheet(om, om.activeSheet, 'rows') },
  columns: { read: ({ om }) => wholeSheet(om, om.activeSheet, 'cols') },
  worksheetfunction: { read: ({ om }) => new XWorksheetFunction(om) },
  caller,
  thiscell: caller,

  calculate,
  calculatefull: calculate,
  calculatefullrebuild: calculate,
  evaluate: { call: ({ om }, args, rt) => om.evaluate(str(args[0], rt), rt) },
  run: { call: (_app, args, rt) => run(args, rt) },
  wait: { call: wait },
  ontime: { call: onTime },
  union: { call: ({ om }, args) => union(om, args) },
  intersect: { call: ({ om }, args) => intersect(om, args) },
  inchestopoints: { call: (_app, args, rt) => num(args[0], rt) * 72 },
  centimeterstopoints: { call: (_app, args, rt) => (num(args[0], rt) * 72) / 2.54 },
  volatile: {
    call({ om }, args, rt) {
      if (bool(arg(args, 0, 'volatile') ?? true, rt)) om.markVolatile()
    },
  },
  goto: { call: goTo },
  inputbox: { call: inputBox },
  convertformula: { call: convertFormula },
  converformula: { call: convertFormula },
  ...allUnsupported(
    'Application',
    `CommandBars Dialogs AddIns COMAddIns VBE Speech ExecuteExcel4Macro MacroOptions RegisterXLL DDEInitiate Charts
    FindFormat ReplaceFormat`,
  ),
  filedialog: fileDialog,
  getopenfilename: fileDialog,
  getsaveasfilename: fileDialog,
  findfile: fileDialog,
  quit: { call: ({ om }) => om.env.quit() },
  sendkeys: {
    call() {
      throw new VbaError(5, "SendKeys isn't supported in Quintabel.")
    },
  },
  onkey: nothing,
  undo: nothing,

  interactive: fixed(true),
  enablecancelkey: fixed(1),
  referencestyle: fixed(1),
  windowstate: fixed(-4137),
  visible: fixed(true),
  displayformulabar: fixed(true),
  displaystatusbar: fixed(true),
  displayfullscreen: fixed(true),
  displayscrollbars: fixed(true),
  cursor: fixed(-4143),
  asktoupdatelinks: fixed(true),
  printcommunication: fixed(true),
  enableanimations: fixed(true),
  enablesound: fixed(false),
  calculatebeforesave: fixed(true),
  caption: fixed('Quintabel'),
  activeprinter: fixed(''),
  usercontrol: fixed(true),
  hwnd: fixed(0),
  ...WINDOW_PLACE,
  ready: fixed(true),
  calculationstate: fixed(0),
  standardfont: { read: ({ om }) => om.env.defaultFont().name, write: () => undefined },
  standardfontsize: { read: ({ om }) => om.env.defaultFont().size, write: () => undefined },
  sheetsinnewworkbook: fixed(1),
  usesystemseparators: fixed(true),
  automationsecurity: fixed(1),
  displaycommentindicator: fixed(-1),
  moveafterreturn: fixed(true),
  moveafterreturndirection: fixed(-4121),
  celldraganddrop: fixed(true),
  copyobjectswithcells: fixed(true),
  editdirectlyincell: fixed(true),
  enableautocomplete: fixed(true),
  enablemacroanimations: fixed(false),
  extendlist: fixed(true),
  autopercententry: fixed(true),
  alertbeforeoverwriting: fixed(true),
  displayrecentfiles: fixed(true),
  displayfunctiontooltips: fixed(true),
  showwindowsintaskbar: fixed(true),
  showtooltips: fixed(true),
  onundo: nothing,
  onrepeat: nothing,
})

export class XApplication extends ModelObject {
  override get typeName(): string {
    return 'Application'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override get attached(): Members<ModelObject> {
    return OF_APPLICATION
  }
  override defaultGet(): MacroValue {
    return 'Quintabel'
  }
  /** Worksheet functions are members, too. An error that one gives is returned, not raised. */
  override unknown(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    if (isWorksheetFunction(name)) return callWorksheetFunction(this.om, name, args, false, rt)
    return super.unknown(name, args, rt)
  }
}
