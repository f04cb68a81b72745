// How a sheet is printed. Macros set much that this program doesn't know: that reads as 0 and may be assigned.
import { hfFrom, sectionTo } from '../../../pages/header-codes.ts'
import { headerParts, joinParts } from '../../../pages/header-texts.ts'
import { PAPER2 } from '../../../pages/paper.ts'
import { choosePrintArea } from '../../../pages/printed-area.ts'
import { type Margins, type PageSetupChange, pageSetupOf } from '../../../workbook/page-setup.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { type MacroArgs, type MacroResult, type MacroValue, type Runtime, scalar } from '../../language/index.ts'
import { bool, type Member, type Members, type ModelObject, members, num, str } from '../model-object.ts'
import { a1Text } from '../range/address.ts'
import { XRange } from '../range/range.ts'
import { SheetObject } from '../sheet-object.ts'
import { XLooks } from './looks.ts'

const LANDSCAPE = 2

/** Codes such as &P are what macros write and read; the program has its own. */
const section = (where: 'header' | 'footer', place: 0 | 1 | 2): Member<XPageSetup> => ({
  read: ({ sheet }) => sectionTo(headerParts(pageSetupOf(sheet)[where])[place]),
  write(setup, v, rt) {
    const parts = headerParts(pageSetupOf(setup.sheet)[where])
    parts[place] = headerParts(hfFrom(str(v, rt))).join('')
    setup.change({ [where]: joinParts(parts) })
  },
})

const POINTS = 72
const margin = (edge: keyof Margins): Member<XPageSetup> => ({
  read: ({ sheet }) => Math.round(pageSetupOf(sheet).margins[edge] * POINTS * 1e6) / 1e6,
  write({ sheet, change }, v, rt) {
    change({ margins: { ...pageSetupOf(sheet).margins, [edge]: num(v, rt) / POINTS } })
  },
})

/** Whether a sheet is made to fit pages, instead of printed in its own size. */
const fitsPages = (sheet: Sheet): boolean => {
  const { fitWide, fitTall } = pageSetupOf(sheet)
  return Boolean(fitWide || fitTall)
}

const fitTo = (key: 'fitWide' | 'fitTall'): Member<XPageSetup> => ({
  read: ({ sheet }) => pageSetupOf(sheet)[key] || 1,
  write({ change }, v, rt) {
    const pages = scalar(v, rt)
    change({ [key]: pages === false ? null : num(pages, rt) })
  },
})

function setZoom({ change, sheet }: XPageSetup, value: MacroValue, rt: Runtime): void {
  const zoom = scalar(value, rt)
  if (zoom !== false) change({ scale: num(zoom, rt), fitWide: null, fitTall: null })
  else if (!fitsPages(sheet)) change({ fitWide: 1, fitTall: 1 })
}

function setPrintArea({ om, sheet }: XPageSetup, value: MacroValue, rt: Runtime): void {
  const text = value instanceof XRange ? a1Text(value.first) : str(value, rt).replace(/^=/, '')
  const found = text === '' ? null : om.resolve(text, sheet)
  if (text !== '' && !found) return
  choosePrintArea(sheet, found ? { ...found.areas[0]! } : null)
  om.changed(sheet)
}

const titles = (key: 'titleRows' | 'titleCols'): Member<XPageSetup> => ({
  read: ({ sheet }) => pageSetupOf(sheet)[key],
  write: ({ change }, v, rt) => change({ [key]: str(v, rt) }),
})

/** Members that can only be assigned: they read as 0, like all that isn't known here. */
const setting = (fields: (value: MacroValue, rt: Runtime) => PageSetupChange): Member<XPageSetup> => ({
  read: () => 0,
  write: ({ change }, v, rt) => change(fields(v, rt)),
})

const MEMBERS = members<XPageSetup>({
  orientation: {
    read: ({ sheet }) => (pageSetupOf(sheet).landscape ? LANDSCAPE : 1),
    write: ({ change }, v, rt) => change({ landscape: num(v, rt) === LANDSCAPE }),
  },
  printarea: { read: ({ sheet }) => wholeAddress(sheet), write: setPrintArea },
  zoom: {
    read: ({ sheet }) => (fitsPages(sheet) ? false : pageSetupOf(sheet).scale),
    write: setZoom,
  },
  fittopageswide: fitTo('fitWide'),
  fittopagestall: fitTo('fitTall'),
  printtitlerows: titles('titleRows'),
  printtitlecolumns: titles('titleCols'),
  leftheader: section('header', 0),
  centerheader: section('header', 1),
  rightheader: section('header', 2),
  leftfooter: section('footer', 0),
  centerfooter: section('footer', 1),
  rightfooter: section('footer', 2),
  topmargin: margin('top'),
  bottommargin: margin('bottom'),
  leftmargin: margin('left'),
  rightmargin: margin('right'),
  headermargin: margin('header'),
  footermargin: margin('footer'),
  evenpage: { read: () => new XLooks() },
  firstpage: { read: () => new XLooks() },
  papersize: setting((v, rt) => {
    const paper = PAPER2.get(num(v, rt))
    return paper ? { paper } : {}
  }),
  printgridlines: setting((v, rt) => ({ gridlines: bool(v, rt) })),
  printheadings: setting((v, rt) => ({ headings: bool(v, rt) })),
  centerhorizontally: setting((v, rt) => ({ centerH: bool(v, rt) })),
  centervertically: setting((v, rt) => ({ centerV: bool(v, rt) })),
  blackandwhite: setting((v, rt) => ({ blackWhite: bool(v, rt) })),
  order: setting((v, rt) => ({ order: num(v, rt) === 2 ? 'over' : 'down' })),
  firstpagenumber: setting((v, rt) => {
    const page = num(v, rt)
    return { firstPage: page > 0 ? String(page) : '' }
  }),
})

/** The print area with both of its corners, also of one cell; empty without one. */
function wholeAddress({ printArea }: Sheet): string {
  if (!printArea) return ''
  const text = a1Text(printArea)
  return text.includes(':') ? text : `${text}:${text}`
}

export class XPageSetup extends SheetObject {
  override get typeName(): string {
    return 'PageSetup'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override unknown(_name: string, _args: MacroArgs, _rt: Runtime): MacroResult {
    return 0
  }
  override unknownWrite(_name: string, _args: MacroArgs, _value: MacroValue, _rt: Runtime): MacroResult {
    return undefined
  }
  /** Changes fields of the record. */
  readonly change = (changes: PageSetupChange): void => {
    const { om, sheet } = this
    sheet.pageSetup = { ...pageSetupOf(sheet), ...changes }
    om.changed(sheet)
  }
}
