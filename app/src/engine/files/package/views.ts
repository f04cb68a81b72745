// Custom views: named ways of looking at the workbook. Files spread each over the workbook part, every sheet's part
// and hidden names, and tie them together by a number. Workbooks with tables are saved without them.
import { absRange, addr, colToName, MAX_COLS, nameToCol, runsOf } from '../../core/index.ts'
import { inApostrophes } from '../../core/texts.ts'
import { escText, kid, kids, tag, type XmlNode } from '../../core/xml.ts'
import type { AutoFilter, Rect } from '../../types.ts'
import { PAGE_DEFAULTS, type PageSetup } from '../../workbook/page-setup.ts'
import type { CustomView, ForeignRecord, SheetLook } from '../../workbook/records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { BookFeature, BookReading, PackageWriting, SheetFeature, SheetWriting } from './features.ts'
import { filterColumnsXml } from './filter-columns.ts'
import { filterWriting, readCriteria, rowsHiddenBy } from './filters.ts'
import { isOn } from './reading.ts'
import { decodeRange, decodeRef, encodeRange, splitAreas, splitSheet } from './references.ts'
import { printParts, readPrint, readTitles, titlesFormula } from './sheet/print.ts'
import { frozenBy, frozenPane, zoomOf } from './sheet/view.ts'

/** Longer lists of hidden rows fit into no name. */
const LONGEST_NAME = 8000
const MOST_ROWS = 200_000
const GUID = /^\{[\dA-F]{8}(?:-[\dA-F]{4}){3}-[\dA-F]{12}\}$/i

const isView = (data: unknown): data is CustomView =>
  typeof data === 'object' && data !== null && 'sheets' in data && Array.isArray(data.sheets)
const viewsOf = ({ props }: Workbook): CustomView[] =>
  Array.isArray(props.customViews) ? props.customViews.filter(isView) : []

/** The number of a view: its own, or one made of its name and place, the same at every saving. */
export function viewGuid({ guid, name }: { guid?: string; name?: string }, index: number): string {
  if (guid && GUID.test(guid)) return guid.toUpperCase()
  const states = [2166136261, (16777619 ^ index) >>> 0, 2654435769, 2246822507]
  const factors = [16777619, 2246822507, 3266489909, 668265263]
  const text = `${name || 'View'}\u0000${index}`
  for (let i = 0; i < text.length; i++) {
    for (const [at, factor] of factors.entries()) states[at] = Math.imul(states[at]! ^ text.charCodeAt(i), factor) >>> 0
  }
  const digits = [...states.map(state => state.toString(16).toUpperCase().padStart(8, '0')).join('')]
  digits[12] = '4'
  digits[16] = ((Number.parseInt(digits[16]!, 16) & 3) | 8).toString(16).toUpperCase()
  return `{${digits.join('').replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')}}`
}

const zName = (guid: string, what: string): string => `Z_${guid.slice(1, -1).replaceAll('-', '_')}_.wvu.${what}`

// ---- writing ----

function linesText(sheet: string, list: readonly number[] | undefined, nameOf: (i: number) => string): string {
  const areas = runsOf(list ?? []).map(([first, last]) => `${inApostrophes(sheet)}!$${nameOf(first)}:$${nameOf(last)}`)
  const text = areas.join(',')
  return text.length < LONGEST_NAME ? text : ''
}

const whole = (setup: ForeignRecord | null | undefined): PageSetup => ({
  ...PAGE_DEFAULTS,
  ...setup,
  margins: { ...PAGE_DEFAULTS.margins, ...(typeof setup?.margins === 'object' ? setup.margins : {}) },
})

/** One sheet in one view: its element, and the names that say more. */
function lookXml(
  writing: SheetWriting,
  view: CustomView,
  guid: string,
  look: SheetLook,
): { xml: string; names: string } {
  const { sheet, index } = writing
  const hasHidden = view.hidden !== false
  const hasPrint = view.print !== false
  const rows = hasHidden ? linesText(sheet.name, look.hiddenRows, r => String(r + 1)) : ''
  const cols = hasHidden ? linesText(sheet.name, look.hiddenCols, colToName) : ''
  const filter = hasHidden ? look.filter : null
  const setup = whole(hasPrint ? look.pageSetup : null)
  const area = hasPrint ? look.printArea : null
  const isFrozen = look.freeze.rows > 0 || look.freeze.cols > 0
  const { top = 0, left = 0 } = look.view ?? {}
  const { r = 0, c = 0 } = look.sel?.active ?? {}
  const pane = isFrozen ? frozenPane(look.freeze) : null
  const print = printParts(setup)
  const columns = filter ? filterColumnsXml(filter, filterWriting(writing, filter)) : ''
  const xml = tag(
    'customSheetView',
    {
      guid,
      scale: look.zoom === 100 ? undefined : String(look.zoom),
      showGridLines: look.showGrid ? undefined : '0',
      showRowCol: look.showHeadings ? undefined : '0',
      fitToPage: Boolean(setup.fitWide || setup.fitTall),
      printArea: Boolean(area),
      filter: Boolean(filter),
      showAutoFilter: Boolean(filter),
      hiddenRows: rows !== '',
      hiddenColumns: cols !== '',
      state: look.hidden ? 'hidden' : undefined,
      topLeftCell: !isFrozen && (top > 0 || left > 0) ? addr(top, left) : undefined,
    },
    (pane?.xml ?? '') +
      tag('selection', { pane: pane?.name, activeCell: addr(r, c), sqref: addr(r, c) }) +
      (hasPrint ? print.margins + print.options + print.setup + print.header : '') +
      (filter ? tag('autoFilter', { ref: encodeRange(filter) }, columns) : ''),
  )
  const named = (what: string, text: string): string =>
    text && tag('definedName', { name: zName(guid, what), localSheetId: String(index), hidden: 1 }, escText(text))
  const place = `${inApostrophes(sheet.name)}!`
  const names =
    named('Rows', rows) +
    named('Cols', cols) +
    named('FilterData', filter ? place + absRange(filter) : '') +
    named('PrintArea', area ? place + absRange(area) : '') +
    named('PrintTitles', hasPrint ? titlesFormula(sheet.name, setup) : '')
  return { xml, names }
}

/** The views that a package gets: a workbook with tables goes without. */
const written = ({ wb }: PackageWriting): CustomView[] => (wb.allTables().length > 0 ? [] : viewsOf(wb))

function looksOf(writing: SheetWriting): { xml: string; names: string }[] {
  const { sheet, out } = writing
  return written(out).flatMap((view, i) => {
    const look = view.sheets.find(({ uid }) => uid === sheet.uid) ?? view.sheets.find(({ name }) => name === sheet.name)
    return look ? [lookXml(writing, view, viewGuid(view, i), look)] : []
  })
}

// ---- reading ----

/** The parts of a name's formula, without their sheet and "$". */
const refsOf = (text: string): string[] =>
  splitAreas(text.replace(/^=/, ''))
    .map(area => splitSheet(area).range.replaceAll('$', ''))
    .filter(Boolean)

function linesOf(text: string, isLine: RegExp, indexOf: (line: string) => number, most: number): number[] {
  const lines: number[] = []
  for (const ref of refsOf(text)) {
    const [first = '', last = first] = ref.split(':')
    if (!isLine.test(first) || !isLine.test(last)) continue
    for (let i = indexOf(first); i <= indexOf(last) && lines.length < most; i++) lines.push(i)
  }
  return lines
}
export const rowsOf = (text: string): number[] => linesOf(text, /^\d{1,7}$/, row => Number(row) - 1, MOST_ROWS)
export const colsOf = (text: string): number[] => linesOf(text, /^[A-Z]{1,3}$/i, nameToCol, MAX_COLS)

const cornersOf = (text: string): Rect | null => {
  const [area = ''] = refsOf(text)
  return /^[A-Z]+\d+(?::[A-Z]+\d+)?$/i.test(area) ? decodeRange(area) : null
}

function filterOf(book: BookReading, sheet: Sheet, element: XmlNode, named: string): AutoFilter | null {
  const own = kid(element, 'autoFilter')
  if (!isOn(element.attrs.get('filter')) && !own) return null
  const range = cornersOf(named) ?? cornersOf(own?.attrs.get('ref') ?? '')
  return range && { ...range, criteria: own ? readCriteria(book, sheet, own, range).criteria : {} }
}

function lookFrom(book: BookReading, sheet: Sheet, element: XmlNode, view: CustomView): SheetLook {
  const { attrs } = element
  const nameText = (what: string): string =>
    book.viewNames.get(`${zName(view.guid!, what).toLowerCase()}|${sheet.name}`) ?? ''
  const topLeft = decodeRef(attrs.get('topLeftCell') ?? '')
  const active = decodeRef(kid(element, 'selection')?.attrs.get('activeCell') ?? '')
  const look: SheetLook = {
    uid: sheet.uid,
    name: sheet.name,
    zoom: attrs.has('scale') ? zoomOf(attrs.get('scale')!) : 100,
    view: topLeft && { top: topLeft.r, left: topLeft.c },
    sel: active && {
      ranges: [{ r1: active.r, c1: active.c, r2: active.r, c2: active.c }],
      active: { ...active },
      anchor: { ...active },
    },
    freeze: frozenBy(kid(element, 'pane')?.attrs) ?? { rows: 0, cols: 0 },
    split: null,
    showGrid: !attrs.has('showGridLines') || isOn(attrs.get('showGridLines')),
    showHeadings: !attrs.has('showRowCol') || isOn(attrs.get('showRowCol')),
    hidden: /^(?:very)?hidden$/i.test(attrs.get('state') ?? ''),
  }
  if (view.hidden !== false) {
    look.filter = filterOf(book, sheet, element, nameText('FilterData'))
    look.hiddenCols = colsOf(nameText('Cols'))
    look.tables = []
    const rows = rowsOf(nameText('Rows'))
    const byFilter = look.filter ? rowsHiddenBy(sheet, look.filter.criteria, look.filter.r1, look.filter.r2, rows) : []
    const taken = new Set(byFilter)
    look.hiddenRows = rows.filter(r => !taken.has(r))
  }
  if (view.print !== false) {
    const setup = readPrint(element, isOn(attrs.get('fitToPage')))
    const titles = readTitles(nameText('PrintTitles'))
    look.pageSetup = setup || titles.titleRows || titles.titleCols ? { ...setup, ...titles } : null
    look.printArea = cornersOf(nameText('PrintArea'))
  }
  return look
}

const isNotOff = (text: string | undefined): boolean => text === undefined || isOn(text)

export const customViews: BookFeature = {
  read(book) {
    const { wb, extras, part } = book
    const views = kids(kid(part, 'customWorkbookViews'), 'customWorkbookView').map(({ attrs }): CustomView => {
      const guid = (attrs.get('guid') ?? '').toUpperCase()
      const at = extras.findIndex(({ sheetId }) => sheetId === attrs.get('activeSheetId'))
      const view: CustomView = {
        name: attrs.get('name') ?? 'View',
        guid,
        active: (wb.sheets[at] ?? wb.sheets[0]!).uid,
        print: isNotOff(attrs.get('includePrintSettings')),
        hidden: isNotOff(attrs.get('includeHiddenRowCol')),
        sheets: [],
      }
      view.sheets = wb.sheets.flatMap((sheet, i) => {
        const own = extras[i]?.csv?.find(element => element.attrs.get('guid')?.toUpperCase() === guid)
        return own ? [lookFrom(book, sheet, own, view)] : []
      })
      return view
    })
    const complete = views.filter(({ sheets }) => sheets.length > 0)
    if (complete.length > 0) wb.props.customViews = complete
  },
  write: {
    customWorkbookViews(out) {
      const views = written(out).map((view, i) =>
        tag('customWorkbookView', {
          name: view.name,
          guid: viewGuid(view, i),
          includePrintSettings: view.print === false ? '0' : undefined,
          includeHiddenRowCol: view.hidden === false ? '0' : undefined,
          maximized: '1',
          xWindow: '-8',
          yWindow: '-8',
          windowWidth: '1936',
          windowHeight: '1048',
          activeSheetId: String(
            Math.max(
              0,
              out.sheets.findIndex(({ uid }) => uid === view.active),
            ) + 1,
          ),
        }),
      )
      return views.length > 0 ? tag('customWorkbookViews', {}, views.join('')) : ''
    },
  },
}

export const sheetViewsOfViews: SheetFeature = {
  read({ part, extra }) {
    const views = kids(kid(part, 'customSheetViews'), 'customSheetView')
    if (views.length > 0) extra.csv = views
  },
  write: {
    customSheetViews(writing) {
      const looks = looksOf(writing)
      return looks.length > 0 ? tag('customSheetViews', {}, looks.map(({ xml }) => xml).join('')) : ''
    },
  },
  writeNames: writing =>
    looksOf(writing)
      .map(({ names }) => names)
      .join(''),
}
