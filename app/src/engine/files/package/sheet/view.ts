// The sheet's own properties, and how its window shows it: gridlines, zoom, frozen and split panes, its place and
// its selection.
import { addr } from '../../../core/index.ts'
import { wholeWithin } from '../../../core/numbers.ts'
import { kid, kids, parse, tag, type XmlAttributes, type XmlNode } from '../../../core/xml.ts'
import type { Rect } from '../../../types.ts'
import type { KeptSheet } from '../../../workbook/kept.ts'
import { pageSetupOf } from '../../../workbook/page-setup.ts'
import type { ForeignRecord } from '../../../workbook/records.ts'
import { savedSelection } from '../../../workbook/selection.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { isOff, isOn } from '../reading.ts'
import { areasOf, decodeRef, encodeRange } from '../references.ts'
import { rgb } from '../styles/pools.ts'

/** Split bars are placed in twentieths of a point, from behind the headers. */
const PER_PIXEL = 15
const ROW_HEADERS = 390
const COLUMN_HEADERS = 300

const countOf = (text: string | undefined): number => Math.max(0, Math.round(Number(text) || 0))
const paneSize = (text: string | undefined, headers: number): number =>
  Number(text) > 0 ? Math.max(0, Math.round((Number(text) - headers) / PER_PIXEL)) : 0

/** The pane that the keyboard is in: the one below and right of what is frozen or split off. */
const activePane = (below: boolean, right: boolean): string =>
  below && right ? 'bottomRight' : below ? 'bottomLeft' : 'topRight'

/** How many rows and columns a pane element freezes. */
export const frozenBy = (pane: ReadonlyMap<string, string> | undefined): { rows: number; cols: number } | null =>
  /^frozen(?:Split)?$/.test(pane?.get('state') ?? '')
    ? { rows: countOf(pane?.get('ySplit')), cols: countOf(pane?.get('xSplit')) }
    : null

/** More rows or columns than these are not frozen with those below them: they would leave no room for others. */
const MOST_ABOVE = 30

/**
 * What was scrolled away before some rows and columns were frozen, of which a cell is the first. It can't be seen in
 * the file's own program; here it is frozen as well, because sheets are frozen from their first row on.
 */
export function scrolledAway(frozen: Sheet['freeze'], first: { r: number; c: number }): KeptSheet['above'] {
  const top = frozen.rows > 0 && first.r <= MOST_ABOVE ? first.r : 0
  const left = frozen.cols > 0 && first.c <= MOST_ABOVE ? first.c : 0
  return top + left > 0 ? { top, left, rows: top + frozen.rows, cols: left + frozen.cols } : undefined
}

export function aboveFrozen(part: XmlNode): KeptSheet['above'] {
  const view = kid(kid(part, 'sheetViews'), 'sheetView')
  const frozen = frozenBy(kid(view, 'pane')?.attrs)
  const first = decodeRef(view?.attrs.get('topLeftCell') ?? '')
  return frozen && first ? scrolledAway(frozen, first) : undefined
}

/** A zoom as sheets can have it. */
export const zoomOf = (text: string): number => Math.min(400, Math.max(10, Number(text) || 100))

function readSplit(data: SheetReading['data'], view: XmlNode, pane: XmlNode): void {
  const h = paneSize(pane.attrs.get('ySplit'), COLUMN_HEADERS)
  const w = paneSize(pane.attrs.get('xSplit'), ROW_HEADERS)
  if (h === 0 && w === 0) return
  const upper = decodeRef(view.attrs.get('topLeftCell') ?? '')
  const lower = decodeRef(pane.attrs.get('topLeftCell') ?? '')
  data.split = { h, w, top: h ? (upper?.r ?? 0) : 0, left: w ? (upper?.c ?? 0) : 0 }
  if (lower) data.view = { top: (h ? lower.r : upper?.r) ?? 0, left: (w ? lower.c : upper?.c) ?? 0 }
}

/** Selected areas that are taken over; of more, only the active cell is. */
const MOST_AREAS = 1000

/** The selection of the pane that the keyboard was in. */
function readSelection(data: SheetReading['data'], view: XmlNode, pane: XmlNode | undefined): void {
  const name = pane?.attrs.get('activePane') ?? 'topLeft'
  const all = kids(view, 'selection')
  const own = all.find(({ attrs }) => (attrs.get('pane') ?? 'topLeft') === name) ?? all.at(-1)
  const active = decodeRef(own?.attrs.get('activeCell') ?? 'A1')
  if (own && active) selectIn(data, active, areasOf(own.attrs.get('sqref')))
}

/** Gives a sheet's record the selection of a file. */
export function selectIn(data: SheetReading['data'], active: { r: number; c: number }, areas: readonly Rect[]): void {
  const { r, c } = active
  const around = areas.find(({ r1, c1, r2, c2 }) => r >= r1 && r <= r2 && c >= c1 && c <= c2)
  const isAlone = !around || areas.length > MOST_AREAS
  if (isAlone && r === 0 && c === 0) return
  // The area with the active cell is the current one.
  const ranges = isAlone ? [{ r1: r, c1: c, r2: r, c2: c }] : [...areas.filter(area => area !== around), around]
  data.sel = { ranges, active, anchor: active }
}

/** The areas of a saved selection as text; empty for a single cell. */
export function areasSaid(selection: ForeignRecord | undefined): string {
  const ranges = (selection?.['ranges'] ?? []) as readonly Rect[]
  const text = ranges.map(encodeRange).join(' ')
  return /[: ]/.test(text) ? text : ''
}

/** Where the sheet was scrolled to; sheets with frozen panes say it of the one that moves. */
function readPlace(data: SheetReading['data'], view: XmlNode, pane: XmlNode | undefined): void {
  const above = decodeRef(view.attrs.get('topLeftCell') ?? '')
  // Rows frozen far down would be out of sight.
  const isFar = above !== null && Math.max(above.r, above.c) > MOST_ABOVE
  const first = isFar ? above : decodeRef((pane ?? view).attrs.get('topLeftCell') ?? '')
  if (first && first.r + first.c > 0) data.view = { top: first.r, left: first.c }
}

const LEFT_TO_RIGHT =
  'Sheets that begin at the right side are shown from the left here. The file keeps their direction.'

function read({ part, data, color, remarks }: SheetReading): void {
  const properties = kid(part, 'sheetPr')
  const tabColor = color(kid(properties, 'tabColor'))
  if (tabColor) data.tabColor = tabColor
  const codeName = properties?.attrs.get('codeName')
  if (codeName) data.codeName = codeName
  const outline = kid(properties, 'outlinePr')?.attrs
  if (isOff(outline?.get('summaryBelow'))) data.summaryAbove = true
  if (isOff(outline?.get('summaryRight'))) data.summaryLeft = true

  const view = kid(kid(part, 'sheetViews'), 'sheetView')
  if (!view) return
  const { attrs } = view
  if (isOn(attrs.get('rightToLeft'))) remarks.add(LEFT_TO_RIGHT)
  if (isOff(attrs.get('showGridLines'))) data.showGrid = false
  if (isOff(attrs.get('showRowColHeaders'))) data.showHeadings = false
  const zoom = attrs.get('zoomScale')
  if (zoom !== undefined) data.zoom = zoomOf(zoom)
  const pane = kid(view, 'pane')
  readSelection(data, view, pane)
  const frozen = frozenBy(pane?.attrs)
  if (frozen) {
    const { rows, cols } = aboveFrozen(part) ?? frozen
    data.freeze = { rows, cols }
  }
  if (frozen || !pane) readPlace(data, view, pane)
  else if ((pane.attrs.get('state') ?? 'split') === 'split') readSplit(data, view, pane)
}

/** Where the outline has its summaries, with what else the file said about it. */
function outlineXml({ kept, summaryAbove, summaryLeft }: Sheet): string {
  const known = kept?.properties ? Object.fromEntries(parse(kept.properties).attrs) : {}
  const { summaryBelow: _below, summaryRight: _right, ...others } = known
  const own = { ...others, ...(summaryAbove && { summaryBelow: '0' }), ...(summaryLeft && { summaryRight: '0' }) }
  return Object.keys(own).length > 0 ? tag('outlinePr', own) : ''
}

function propertiesXml({ sheet, out }: SheetWriting): string {
  const { fitWide, fitTall } = pageSetupOf(sheet)
  const inner =
    (sheet.tabColor ? tag('tabColor', { rgb: rgb(sheet.tabColor) }) : '') +
    outlineXml(sheet) +
    (fitWide || fitTall ? tag('pageSetUpPr', { fitToPage: 1 }) : '')
  const codeName = out.hasMacros && sheet.codeName ? sheet.codeName : undefined
  const attributes = { filterMode: sheet.advFilter && !sheet.filter ? 1 : undefined, codeName }
  return inner ? tag('sheetPr', attributes, inner) : `${tag('sheetPr', attributes).slice(0, -2)}></sheetPr>`
}

interface Pane {
  xml: string
  name: string
  /** First cell of the upper left pane, when it is scrolled. */
  topLeftCell?: string | undefined
}

/** The element of frozen rows and columns. */
export function frozenPane(
  { rows, cols }: { rows: number; cols: number },
  view: Sheet['view'] = null,
  above: KeptSheet['above'] = undefined,
): Pane {
  const name = activePane(rows > 0, cols > 0)
  const { top, left } = above?.rows === rows && above.cols === cols ? above : { top: 0, left: 0 }
  const topLeftCell = addr(Math.max(rows, view?.top ?? 0), Math.max(cols, view?.left ?? 0))
  const place: XmlAttributes = { xSplit: cols - left || undefined, ySplit: rows - top || undefined, topLeftCell }
  return {
    name,
    ...(top + left > 0 && { topLeftCell: addr(top, left) }),
    xml: tag('pane', { ...place, activePane: name, state: 'frozen' }),
  }
}

function paneOf({ freeze, split, view, kept }: Sheet): Pane | null {
  if (freeze.rows > 0 || freeze.cols > 0) return frozenPane(freeze, view, kept?.above)
  if (!split || (split.h <= 0 && split.w <= 0)) return null
  const { h, w, top, left } = split
  const name = activePane(h > 0, w > 0)
  const isScrolled = (h > 0 && top > 0) || (w > 0 && left > 0)
  return {
    name,
    topLeftCell: isScrolled ? addr(h > 0 ? top : 0, w > 0 ? left : 0) : undefined,
    xml: tag('pane', {
      xSplit: w > 0 ? Math.round(w * PER_PIXEL + ROW_HEADERS) : undefined,
      ySplit: h > 0 ? Math.round(h * PER_PIXEL + COLUMN_HEADERS) : undefined,
      topLeftCell: addr(h > 0 ? (view?.top ?? 0) : 0, w > 0 ? (view?.left ?? 0) : 0),
      activePane: name,
    }),
  }
}

function viewsXml({ sheet, index, out }: SheetWriting): string {
  const { zoom, showGrid, showHeadings, uid } = sheet
  const zoomed = zoom && zoom !== 100 ? wholeWithin(zoom, 10, 400) : undefined
  const pane = paneOf(sheet)
  const selection = out.options.selections?.get(uid) ?? savedSelection(sheet)
  const active = addr(selection?.active.r ?? 0, selection?.active.c ?? 0)
  // Other programs select whole areas again only where nothing else was selected since.
  const areas = selection?.ranges.map(encodeRange).join(' ')
  const sqref = areas !== undefined && areas === sheet.kept?.selection ? areas : active
  const { top = 0, left = 0 } = sheet.view ?? {}
  const place = !pane && top + left > 0 ? addr(top, left) : undefined
  const view = tag(
    'sheetView',
    {
      showGridLines: showGrid ? undefined : '0',
      showRowColHeaders: showHeadings ? undefined : '0',
      tabSelected: index === out.activeTab,
      topLeftCell: pane ? pane.topLeftCell : place,
      zoomScale: zoomed,
      zoomScaleNormal: zoomed,
      workbookViewId: '0',
    },
    (pane?.xml ?? '') + tag('selection', { pane: pane?.name, activeCell: active, sqref }),
  )
  return tag('sheetViews', {}, view.replace('<sheetView', `<sheetView${sheet.kept?.view ?? ''}`))
}

export const sheetView: SheetFeature = { read, write: { sheetPr: propertiesXml, sheetViews: viewsXml } }
