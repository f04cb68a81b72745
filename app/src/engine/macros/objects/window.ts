// The Window object. A workbook has one window, so each of these speaks of the sheet that is active at the moment.
import { isWholeCol, isWholeRow } from '../../core/index.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { MacroArgs, MacroResult, MacroValue, Runtime, VObject } from '../language/index.ts'
import { XListOf } from './list.ts'
import { pxPt } from './measures.ts'
import { arg, bool, fixed, type Member, type Members, ModelObject, members, nothing, num } from './model-object.ts'
import type { ExcelOM } from './root.ts'

/** Where panes will be split once they are frozen: set before FreezePanes, and never saved. */
const pending = new WeakMap<Sheet, { rows: number; cols: number }>()

function freeze({ om }: XWindow, value: MacroValue, rt: Runtime): void {
  const sheet = om.activeSheet
  const { rows, cols } = sheet.freeze
  if (!bool(value, rt)) sheet.freeze = { rows: 0, cols: 0 }
  else if (rows === 0 && cols === 0) sheet.freeze = pending.get(sheet) ?? frozenBySelection(om.env.getSel(sheet))
  pending.delete(sheet)
  om.env.viewChanged(sheet)
}

function frozenBySelection({ ranges, active }: ReturnType<XWindow['om']['env']['getSel']>): Sheet['freeze'] {
  const [first] = ranges
  if (first && isWholeRow(first)) return { rows: first.r1, cols: 0 }
  if (first && isWholeCol(first)) return { rows: 0, cols: first.c1 }
  return { rows: active.r, cols: active.c }
}

const split = (side: 'rows' | 'cols'): Member<XWindow> => ({
  read: ({ om }) => om.activeSheet.freeze[side],
  write({ om }, v, rt) {
    const sheet = om.activeSheet
    const count = Math.max(0, Math.round(num(v, rt)))
    const wanted = { ...(pending.get(sheet) ?? sheet.freeze), [side]: count }
    pending.set(sheet, wanted)
    if (sheet.freeze.rows === 0 && sheet.freeze.cols === 0) return
    sheet.freeze = wanted
    om.env.viewChanged(sheet)
  },
})

const scroll = (side: 'top' | 'left'): Member<XWindow> => ({
  read: ({ om }) => (om.activeSheet.view?.[side] ?? 0) + 1,
  write({ om }, v, rt) {
    const sheet = om.activeSheet
    sheet.view = { top: 0, left: 0, ...sheet.view, [side]: Math.max(0, Math.round(num(v, rt)) - 1) }
    om.env.viewChanged(sheet)
  },
})

const flag = (field: 'showGrid' | 'showHeadings'): Member<XWindow> => ({
  read: ({ om }) => om.activeSheet[field],
  write({ om }, v, rt) {
    om.activeSheet[field] = bool(v, rt)
    om.env.viewChanged(om.activeSheet)
  },
})

const length = (side: 'width' | 'height'): Member<ModelObject> => ({
  read: ({ om }) => pxPt(om.env.windowSize()[side]),
  write: () => undefined,
})
const corner: Member<ModelObject> = { read: () => 0, write: () => undefined }
/** Where the program stands, in points: forms are put in its middle. Its window can't be moved by macros. */
export const WINDOW_PLACE: { readonly [name: string]: Member<ModelObject> } = {
  left: corner,
  top: corner,
  width: length('width'),
  height: length('height'),
  usablewidth: length('width'),
  usableheight: length('height'),
}

const MEMBERS = members<XWindow>({
  ...WINDOW_PLACE,
  freezepanes: {
    read: ({ om }) => om.activeSheet.freeze.rows > 0 || om.activeSheet.freeze.cols > 0,
    write: freeze,
  },
  splitrow: split('rows'),
  splitcolumn: split('cols'),
  zoom: {
    read: ({ om }) => om.activeSheet.zoom,
    write({ om }, v, rt) {
      om.activeSheet.zoom = typeof v === 'boolean' ? 100 : Math.min(400, Math.max(10, num(v, rt)))
      om.env.viewChanged(om.activeSheet)
    },
  },
  displaygridlines: flag('showGrid'),
  displayheadings: flag('showHeadings'),
  scrollrow: scroll('top'),
  scrollcolumn: scroll('left'),
  displayformulas: {
    read: ({ om }) => om.env.showFormulas(),
    write: ({ om }, v, rt) => om.env.setShowFormulas(bool(v, rt)),
  },
  activesheet: { read: ({ om }) => om.sheetObj(om.activeSheet) },
  activecell: { read: ({ om }) => om.activeCell },
  selection: { read: ({ om }) => om.selected },
  rangeselection: { read: ({ om }) => om.selection },
  caption: { read: ({ om }) => om.env.workbookName(), write: () => undefined },
  parent: { read: ({ om }) => om.app },
  application: { read: ({ om }) => om.app },
  selectedsheets: { read: ({ om }) => new XSelectedSheets('Sheets', [om.sheetObj(om.activeSheet)]) },
  windowstate: fixed(-4137),
  visible: fixed(true),
  displayzeros: fixed(true),
  displayworkbooktabs: fixed(true),
  displayhorizontalscrollbar: fixed(true),
  displayverticalscrollbar: fixed(true),
  displayoutline: fixed(true),
  displayruler: fixed(true),
  displaywhitespace: fixed(true),
  displayrighttoleft: fixed(false),
  enableresize: fixed(true),
  view: fixed(1),
  gridlinecolor: fixed(0),
  gridlinecolorindex: fixed(-4105),
  tabratio: fixed(0.6),
  split: {
    read: ({ om }) => om.activeSheet.freeze.rows > 0 || om.activeSheet.freeze.cols > 0,
    write: () => undefined,
  },
  index: { read: () => 1 },
  windownumber: { read: () => 1 },
  type: { read: () => 1 },
  activatenext: nothing,
  activateprevious: nothing,
  scrollintoview: nothing,
  smallscroll: nothing,
  largescroll: nothing,
  scrollworkbooktabs: nothing,
  activate: nothing,
  close: nothing,
})

export class XWindow extends ModelObject {
  override get typeName(): string {
    return 'Window'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
}

/** The sheet that is shown: macros select one at a time. What is asked of the selected sheets is asked of it. */
class XSelectedSheets extends XListOf {
  get #sheet(): VObject {
    return this.list[0] as VObject
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    return name === 'count' || name === 'item' ? super.get(name, args, rt) : this.#sheet.get(name, args, rt)
  }
  override set(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    return this.#sheet.set(name, args, value, rt)
  }
}

/** The Windows collection. Recorded macros name the window by the workbook: Windows("Budget.xlsm").Activate. */
export class XWindows extends XListOf {
  readonly #caption: string
  constructor(om: ExcelOM) {
    super('Windows', [new XWindow(om)])
    this.#caption = om.env.workbookName().toLowerCase()
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const index = arg(args, 0, 'index')
    return typeof index === 'string' && index.toLowerCase() === this.#caption
      ? this.list[0]!
      : super.defaultGet(args, rt)
  }
}
