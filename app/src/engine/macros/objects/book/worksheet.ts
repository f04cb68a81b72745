// The Worksheet object, and its tab.
import { queryOfTable } from '../../../data/query/references.ts'
import { refilter } from '../../../edit/filter/refilter.ts'
import { codeChanged } from '../../../workbook/macro-project.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { isLastVisible, LAST_VISIBLE } from '../../../workbook/sheets.ts'
import {
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type RunningModule,
  type Runtime,
  scalar,
  VbaError,
  type VObject,
  waitFor,
} from '../../language/index.ts'
import { copySheetCode } from '../../project/documents.ts'
import { OF_WORKSHEET } from '../attached.ts'
import { bgr, colorIndexHex, hexOf, nearestIndex, themeHex, tint } from '../colors.ts'
import { sheetControl } from '../drawings/sheet-control.ts'
import { unreached, XListOf } from '../list.ts'
import { colPx, pxChars, pxPt } from '../measures.ts'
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
  nothing,
  num,
  refusing,
  str,
  unsupported,
} from '../model-object.ts'
import { paste, pasteSpecial } from '../range/copying.ts'
import { wholeSheet, XRange } from '../range/range.ts'
import type { ExcelOM } from '../root.ts'
import { checkPassword, sheetProtection } from './protecting.ts'
import { rangeOn } from './ranges.ts'
import { assignCodeNames, tabAt } from './sheets.ts'
import { XWorkbook } from './workbook.ts'

const VISIBLE = -1
const HIDDEN = 0
const VERY_HIDDEN = 2

// ---- sheets that come, go and hide ----

const isOnlyVisible = (sheet: Sheet): boolean => !sheet.hidden && isLastVisible(sheet)

/** The visible sheet nearest to a tab. */
function nearestVisible({ wb }: ExcelOM, index: number): Sheet | undefined {
  return wb.sheets
    .filter(({ hidden }) => !hidden)
    .sort((a, b) => Math.abs(wb.sheets.indexOf(a) - index) - Math.abs(wb.sheets.indexOf(b) - index))[0]
}

function remove({ om, sheet }: XWorksheet): void {
  const { wb } = om
  if (isOnlyVisible(sheet)) throw err1004(LAST_VISIBLE)
  const index = wb.sheets.indexOf(sheet)
  const wasActive = om.activeSheet === sheet
  const next = wb.sheets[index + 1] ?? wb.sheets[index - 1]
  refusing(() => wb.deleteSheet(sheet))
  const shown = next && !next.hidden ? next : nearestVisible(om, index)
  if (wasActive && shown) om.env.setActiveSheet(shown)
  om.env.structureChanged()
}

function deleteSheet(worksheet: XWorksheet): MacroResult {
  const { om, sheet } = worksheet
  if (!om.displayAlerts) {
    remove(worksheet)
    return undefined
  }
  const question = `Quintabel will permanently delete this sheet (${sheet.name}). Do you want to continue?`
  return waitFor(
    om.env.confirm(question).then(isSure => {
      if (isSure) remove(worksheet)
      return isSure
    }),
  )
}

/** The copy of a sheet has its code, too, and its events run from now on. */
function copyCode({ wb }: ExcelOM, sheet: Sheet, copied: Sheet, rt: Runtime): void {
  const module = copySheetCode(wb, sheet, copied)
  if (!module) return
  // A program that runs keeps its variables.
  if (documentModule(rt, sheet.codeName ?? '')) rt.addModule(module)
  else codeChanged(wb.vba!)
}

function copy({ om, sheet }: XWorksheet, args: MacroArgs, rt: Runtime): void {
  const at = tabAt(om, args)
  if (at === undefined) throw err1004("Copying a sheet to a new workbook isn't supported. Use Before:= or After:=.")
  const copied = om.wb.copySheet(sheet, at)
  copyCode(om, sheet, copied, rt)
  assignCodeNames([copied])
  copied.hidden = false
  copied.veryHidden = false
  refilter(copied)
  om.env.setActiveSheet(copied)
  om.env.structureChanged()
}

function move({ om, sheet }: XWorksheet, args: MacroArgs): void {
  const { wb } = om
  const from = wb.sheets.indexOf(sheet)
  const at = tabAt(om, args) ?? wb.sheets.length
  wb.moveSheet(sheet, at > from ? at - 1 : at)
  om.env.structureChanged()
}

function setVisible({ om, sheet }: XWorksheet, value: MacroValue, rt: Runtime): void {
  const v = scalar(value, rt)
  const wanted = typeof v === 'boolean' ? (v ? VISIBLE : HIDDEN) : num(v, rt)
  const hide = wanted !== VISIBLE && wanted !== 1
  if (hide && isOnlyVisible(sheet)) throw err1004(LAST_VISIBLE)
  sheet.hidden = hide
  sheet.veryHidden = wanted === VERY_HIDDEN
  if (hide && om.activeSheet === sheet) {
    const shown = om.wb.sheets.find(({ hidden }) => !hidden)
    if (shown) om.env.setActiveSheet(shown)
  }
  om.env.structureChanged()
}

// ---- filters, protection, pasting ----

function showAllData({ om, sheet }: XWorksheet): void {
  if (sheet.filter) sheet.filter.criteria = {}
  for (const table of sheet.tables) table.criteria = {}
  om.refilter(sheet)
}

const isFiltered = ({ filter, tables }: Sheet): boolean =>
  [filter, ...tables].some(target => target && Object.keys(target.criteria).length > 0)

const selectionOn = ({ om }: XWorksheet): XRange => om.selection

function pasteHere(worksheet: XWorksheet, args: MacroArgs, rt: Runtime): MacroResult {
  const destination = arg(args, 0, 'destination')
  const mode = bool(arg(args, 1, 'link') ?? false, rt) ? 'link' : 'all'
  return paste(destination instanceof XRange ? destination : selectionOn(worksheet), mode)
}

/** Whether a query fills cells of the sheet: one of this workbook, or one that its file keeps. */
const isQueried = ({ wb, tables, kept }: Sheet): boolean =>
  tables.some(({ name, query }) => query !== undefined || queryOfTable(wb, name) !== null) ||
  (kept?.rels?.some(({ type }) => type.endsWith('/queryTable')) ?? false)

/** Macros reach charts among the shapes. */
class XChartObjects extends XListOf {
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    return name === 'add' ? unsupported('ChartObjects.Add').call() : super.get(name, args, rt)
  }
  override defaultGet(): never {
    throw new VbaError(9, "Subscript out of range (charts can't be changed by macros in Quintabel yet)")
  }
}

// ---- members ----

const activate: Member<XWorksheet> = { call: ({ om, sheet }) => om.activate(sheet) }

const neighbour = (by: 1 | -1): Member<XWorksheet> => ({
  read({ om, sheet }) {
    const next = om.wb.sheets[om.wb.sheets.indexOf(sheet) + by]
    return next ? om.sheetObj(next) : null
  },
})

const MEMBERS = members<XWorksheet>({
  name: {
    read: ({ sheet }) => sheet.name,
    write({ om, sheet }, v, rt) {
      const name = str(v, rt)
      if (name === sheet.name) return
      refusing(() => om.wb.renameSheet(sheet, name))
      om.env.structureChanged()
    },
  },
  codename: { read: ({ sheet }) => sheet.codeName ?? '' },
  index: { read: ({ om, sheet }) => om.wb.sheets.indexOf(sheet) + 1 },
  range: { call: ({ om, sheet }, args, rt) => rangeOn(om, sheet, args, rt, false) },
  cells: { read: ({ om, sheet }) => wholeSheet(om, sheet) },
  rows: { read: ({ om, sheet }) => wholeSheet(om, sheet, 'rows') },
  columns: { read: ({ om, sheet }) => wholeSheet(om, sheet, 'cols') },
  usedrange: {
    read({ om, sheet }) {
      om.fresh()
      const { r1, c1, r2, c2 } = sheet.usedBounds()
      return r2 < 0 ? om.cellRange(sheet, 0, 0) : om.range(sheet, [{ r1, c1, r2, c2 }])
    },
  },
  visible: {
    read: ({ sheet }) => (sheet.veryHidden ? VERY_HIDDEN : sheet.hidden ? HIDDEN : VISIBLE),
    write: setVisible,
  },
  next: neighbour(1),
  previous: neighbour(-1),
  parent: { read: ({ om }) => new XWorkbook(om) },
  application: { read: ({ om }) => om.app },
  type: { read: () => -4167 },

  activate,
  select: activate,
  calculate: { call: ({ om }) => om.calculate() },
  delete: { call: deleteSheet },
  copy: { call: copy },
  move: { call: move },
  paste: { call: pasteHere },
  pastespecial: { call: (worksheet, args, rt) => pasteSpecial(selectionOn(worksheet), args, rt) },
  evaluate: { call: ({ om, sheet }, args, rt) => om.evaluate(str(args[0], rt), rt, sheet) },

  protect: {
    call({ om, sheet }, args, rt) {
      sheet.protection = sheetProtection(sheet.protection, args, rt)
      om.changed(sheet, 'protect')
    },
  },
  unprotect: {
    call({ om, sheet }, args, rt) {
      checkPassword(sheet.protection, args, rt)
      sheet.protection = null
      om.changed(sheet, 'protect')
    },
  },
  protectcontents: { read: ({ sheet }) => sheet.protection !== null },
  protectdrawingobjects: { read: ({ sheet }) => sheet.protection !== null && sheet.protection.editObjects !== true },
  protectionmode: { read: ({ sheet }) => sheet.protection?.userInterfaceOnly === true },

  autofiltermode: {
    read: ({ sheet }) => sheet.filter !== null,
    write({ om, sheet }, v, rt) {
      if (bool(v, rt) || !sheet.filter) return
      sheet.filter = null
      om.refilter(sheet)
    },
  },
  filtermode: { read: ({ sheet }) => isFiltered(sheet) },
  showalldata: { call: showAllData },

  tab: { read: ({ om, sheet }) => new XTab(om, sheet) },
  standardwidth: {
    read: ({ sheet }) => pxChars(sheet.defaultColW),
    write({ om, sheet }, v, rt) {
      sheet.defaultColW = colPx(num(v, rt))
      om.changed(sheet, 'size')
    },
  },
  standardheight: { read: ({ sheet }) => pxPt(sheet.defaultRowH) },
  chartobjects: { read: () => new XChartObjects('ChartObjects', []) },
  enablecalculation: fixed(true),
  enableformatconditionscalculation: fixed(true),
  displaypagebreaks: fixed(false),
  displayautomaticpagebreaks: fixed(false),
  displayrighttoleft: fixed(false),
  transitionexpeval: fixed(false),
  transitionformentry: fixed(false),
  enableselection: fixed(0),
  scrollarea: { read: ({ sheet }) => sheet.scrollArea ?? '', write: () => undefined },
  enableautofilter: fixed(false),
  enableoutlining: fixed(false),
  pivottables: unreached('Worksheet', 'PivotTables', ({ sheet }) =>
    [...sheet.pivots, ...sheet.keptPivots].map(({ name }) => name),
  ),
  querytables: unreached('Worksheet', 'QueryTables', ({ sheet }) => isQueried(sheet)),
  ...allUnsupported(
    'Worksheet',
    'HPageBreaks VPageBreaks ResetAllPageBreaks ExportAsFixedFormat PivotTableWizard SetBackgroundPicture',
  ),
  printout: unsupported('Worksheet.Printout'),
  printpreview: unsupported('Worksheet.Printpreview'),
  circleinvalid: nothing,
  clearcircles: nothing,
  saveas: unsupported('Worksheet.SaveAs'),
})

export class XWorksheet extends ModelObject {
  readonly #sheet: Sheet
  constructor(om: ExcelOM, sheet: Sheet) {
    super(om)
    this.#sheet = sheet
  }
  get sheet(): Sheet {
    return this.om.living(this.#sheet)
  }
  override get typeName(): string {
    return 'Worksheet'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override get attached(): Members<ModelObject> {
    return OF_WORKSHEET
  }
  override defaultGet(): MacroValue {
    return this.sheet.name
  }
  override same(other: VObject): boolean {
    return other instanceof XWorksheet && other.sheet === this.sheet
  }
  /** Procedures, properties and variables of the module behind the sheet are members of it. */
  override unknown(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    const mod = this.#module(rt)
    const found = mod && rt.readMember(mod, name, args)
    if (found) return found.result
    const control = sheetControl(this.om, this.sheet, name)
    if (control) return args.length > 0 ? control.defaultGet() : control
    const cells = this.#cells(name)
    if (!cells) return super.unknown(name, args, rt)
    return args.length > 0 ? cells.item(args, rt) : cells
  }
  override unknownWrite(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    const mod = this.#module(rt)
    const found = mod && rt.writeMember(mod, name, args, value)
    if (found) return found.result
    const control = sheetControl(this.om, this.sheet, name)
    const target = control ?? this.#cells(name)
    return target ? target.defaultSet([], value, rt) : super.unknownWrite(name, args, value, rt)
  }
  /** What a reference in brackets means: Sheet1.[A1:B2]. */
  #cells(name: string): XRange | null {
    const found = this.om.resolve(name, this.sheet)
    return found && this.om.range(found.sheet, found.areas)
  }
  #module(rt: Runtime): RunningModule | undefined {
    return documentModule(rt, this.sheet.codeName ?? '')
  }
}

/** The module behind a sheet or the workbook, by its code name. */
export const documentModule = (rt: Runtime, codeName: string): RunningModule | undefined =>
  rt.modules.find(({ kind, low }) => kind === 'document' && low === codeName.toLowerCase())

// ---- the tab ----

const setTab = ({ om, sheet }: XTab, color: string | null): void => {
  sheet.tabColor = color
  om.env.structureChanged()
}

const TAB = members<XTab>({
  color: {
    read: ({ sheet }) => (sheet.tabColor ? bgr(sheet.tabColor) : false),
    write: (tab, v, rt) => setTab(tab, scalar(v, rt) === false ? null : hexOf(num(v, rt))),
  },
  colorindex: {
    read: ({ sheet }) => (sheet.tabColor ? nearestIndex(sheet.tabColor) : -4142),
    write: (tab, v, rt) => setTab(tab, colorIndexHex(num(v, rt)) ?? null),
  },
  themecolor: {
    read: () => 0,
    write: (tab, v, rt) => setTab(tab, themeHex(tab.om.wb.theme, num(v, rt)) ?? tab.sheet.tabColor),
  },
  tintandshade: {
    read: () => 0,
    write: (tab, v, rt) => setTab(tab, tab.sheet.tabColor && tint(tab.sheet.tabColor, num(v, rt))),
  },
})

class XTab extends ModelObject {
  readonly sheet: Sheet
  constructor(om: ExcelOM, sheet: Sheet) {
    super(om)
    this.sheet = sheet
  }
  override get typeName(): string {
    return 'Tab'
  }
  override get members(): Members<ModelObject> {
    return TAB
  }
}
