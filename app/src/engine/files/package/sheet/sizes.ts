// Columns and rows of a worksheet part: sizes, hidden ones, formats and outline levels. The file counts heights in
// points and widths in digits of the workbook's standard font, which are as many pixels as `digit` says.
import { MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import { kid, kids, tag, type XmlNode } from '../../../core/xml.ts'
import { standardWidth } from '../../../styles/digits.ts'
import type { ExactSizes } from '../../../workbook/kept.ts'
import type { SheetData } from '../../../workbook/record.ts'
import { DEFAULT_COL_W, DEFAULT_ROW_H, type Sheet } from '../../../workbook/sheet.ts'
import { isOn } from '../reading.ts'
import type { StylePools } from '../styles/pools.ts'

const POINT = 4 / 3
const DEEPEST_LEVEL = 7
const USUAL_DIGITS = 8

const toPixels = (points: string | undefined): number => Math.round(Number(points) * POINT)
/** What files can hold, in points and characters; programs take larger sizes for damage. */
const HIGHEST = 409
const WIDEST = 255
const toPoints = (pixels: number): string => String(Math.min(Number((pixels / POINT).toFixed(2)), HIGHEST))
const toDigits = (pixels: number, digit: number): string => Math.min(pixels / digit, WIDEST).toFixed(4)
const fromDigits = (width: string | undefined, digit: number): number => Math.round(Number(width) * digit)

/** What a file gives for a size. The first text counts for all sizes that are as many pixels. */
function noteSize(data: SheetData, kind: keyof ExactSizes, pixels: number, text: string | undefined): void {
  if (!(pixels > 0) || !text) return
  const kept = (data.kept ??= { elements: [] })
  const exact = (kept.exact ??= { heights: {}, widths: {} })
  exact[kind][pixels] ??= text
}

/** The noted sizes that the program would write in another way; undefined without any. */
export function exactSizes({ kept }: SheetData, digit: number): ExactSizes | undefined {
  const others = (sizes: { [pixels: string]: string } = {}, own: (pixels: number) => string): [string, string][] =>
    Object.entries(sizes).filter(([pixels, text]) => Number(text) !== Number(own(Number(pixels))))
  const heights = others(kept?.exact?.heights, toPoints)
  const widths = others(kept?.exact?.widths, pixels => toDigits(pixels, digit))
  return heights.length + widths.length > 0
    ? { heights: Object.fromEntries(heights), widths: Object.fromEntries(widths) }
    : undefined
}
const heightIn = ({ kept }: Sheet, pixels: number): string => kept?.exact?.heights[pixels] ?? toPoints(pixels)
function widthIn({ kept }: Sheet, pixels: number, digit: number): string {
  const exact = kept?.exact?.widths[pixels]
  // The standard font may be another one by now.
  return exact !== undefined && fromDigits(exact, digit) === pixels ? exact : toDigits(pixels, digit)
}

// ---- reading ----

/** Gives the place of a cell format in the sheet's list of styles; -1 when it formats nothing. */
type StylePlace = (xf: number) => number

/** The width of columns for which the file gives none; it may say how many digits they fit. */
const baseWidth = (digits: string | undefined, digit: number): number =>
  standardWidth(Number(digits) > 0 ? Number(digits) : USUAL_DIGITS, digit)

export function readDefaultSizes(part: XmlNode, data: SheetData, digit: number): void {
  const attrs = kid(part, 'sheetFormatPr')?.attrs
  const height = toPixels(attrs?.get('defaultRowHeight'))
  const width = fromDigits(attrs?.get('defaultColWidth'), digit)
  const base = baseWidth(attrs?.get('baseColWidth'), digit)
  noteSize(data, 'heights', height, attrs?.get('defaultRowHeight'))
  noteSize(data, 'widths', width, attrs?.get('defaultColWidth'))
  if (height > 0) data.defaultRowH = height
  if (width > 0) data.defaultColW = width
  else if (base !== DEFAULT_COL_W) data.defaultColW = base
}

export function readColumns(
  part: XmlNode,
  data: SheetData,
  digit: number,
  styleAt: StylePlace,
  usualAt: () => number,
): void {
  const usual = data.defaultColW ?? DEFAULT_COL_W
  // Files may say the same columns again and again: each is taken once.
  const taken = new Uint8Array(MAX_COLS)
  let hasRest = false
  for (const { attrs } of kids(kid(part, 'cols'), 'col').slice(0, MAX_COLS)) {
    const first = Number(attrs.get('min')) - 1
    const last = Math.min(Number(attrs.get('max')) - 1, MAX_COLS - 1)
    if (!(first >= 0) || !(last >= first)) continue
    const width = fromDigits(attrs.get('width'), digit)
    noteSize(data, 'widths', width, attrs.get('width'))
    const isSet = width > 0 && (isOn(attrs.get('customWidth')) || Math.abs(width - usual) > 1)
    const level = Math.min(Number(attrs.get('outlineLevel')) || 0, DEEPEST_LEVEL)
    const xf = Number(attrs.get('style')) || 0
    const isRest = last === MAX_COLS - 1 && first < last
    if (isRest && hasRest) continue
    hasRest ||= isRest
    const style = xf > 0 ? styleAt(xf) : -1
    // What formats all columns up to the last one is the format of the sheet; the columns before it keep theirs.
    if (isRest && style >= 0) {
      data.allStyle = data.styles![style]!
      const formatted = new Set(data.colStyles!.map(([c]) => c))
      for (let c = 0; c < first; c++) if (!formatted.has(c)) data.colStyles!.push([c, usualAt()])
    }
    if (isRest && level === 0 && !isOn(attrs.get('hidden'))) {
      if (isSet) {
        const sized = new Set(data.colWidths!.map(([c]) => c))
        for (let c = 0; c < first; c++) if (!sized.has(c)) data.colWidths!.push([c, usual])
        data.defaultColW = width
      }
      continue
    }
    for (let c = first; c <= last; c++) {
      if (taken[c]) continue
      taken[c] = 1
      if (level > 0) (data.colLevels ??= []).push([c, level])
      if (isOn(attrs.get('collapsed'))) (data.colCollapsed ??= []).push(c)
      if (isOn(attrs.get('hidden'))) data.hiddenCols!.push(c)
      if (isSet) data.colWidths!.push([c, width])
      if (isSet && isOn(attrs.get('bestFit'))) (data.autoCols ??= []).push(c)
      if (style >= 0) data.colStyles!.push([c, style])
    }
  }
}

/** Takes what a row element says of its row; gives the place of the row's style, -1 without one. */
export function readRow(r: number, attrs: ReadonlyMap<string, string>, data: SheetData, styleAt: StylePlace): number {
  if (attrs.size === 0) return -1
  const height = toPixels(attrs.get('ht'))
  const level = Math.min(Number(attrs.get('outlineLevel')) || 0, DEEPEST_LEVEL)
  noteSize(data, 'heights', height, attrs.get('ht'))
  const isSet = isOn(attrs.get('customHeight'))
  if (height > 0 && (isSet || height !== (data.defaultRowH ?? DEFAULT_ROW_H))) {
    data.rowHeights!.push([r, height])
    // Other programs found it by what the row holds.
    if (!isSet) (data.autoRows ??= []).push(r)
  }
  if (isOn(attrs.get('hidden'))) data.hiddenRows!.push(r)
  if (level > 0) (data.rowLevels ??= []).push([r, level])
  if (isOn(attrs.get('collapsed'))) (data.rowCollapsed ??= []).push(r)
  const xf = isOn(attrs.get('customFormat')) ? Number(attrs.get('s') ?? -1) : -1
  const style = xf >= 0 ? styleAt(xf) : -1
  if (style >= 0) data.rowStyles!.push([r, style])
  return style
}

// ---- writing ----

const highest = (levels: ReadonlyMap<number, number>): number | undefined =>
  levels.values().reduce((most, level) => Math.max(most, level), 0) || undefined

/** Whether all rows below the used ones are hidden: such a file lists the rows that show, not a million others. */
const hidesRest = ({ hiddenRows }: Sheet): boolean => hiddenRows.has(MAX_ROWS - 1)

function* shownRows({ hiddenRows: { runs } }: Sheet): Generator<number> {
  let r = 0
  for (let i = 0; i < runs.length; i += 2) {
    while (r < runs[i]!) yield r++
    r = runs[i + 1]!
  }
}

export function defaultSizesXml(sheet: Sheet, digit: number): string {
  const { defaultRowH, defaultColW, rowLevels, colLevels } = sheet
  const sizes = sheet.kept?.sizes ?? ''
  const isUsual = defaultColW === baseWidth(/baseColWidth="(\d+)"/.exec(sizes)?.[1], digit)
  const xml = tag('sheetFormatPr', {
    defaultColWidth: isUsual ? undefined : widthIn(sheet, defaultColW, digit),
    defaultRowHeight: heightIn(sheet, defaultRowH || DEFAULT_ROW_H),
    zeroHeight: hidesRest(sheet),
    outlineLevelRow: highest(rowLevels),
    outlineLevelCol: highest(colLevels),
    'x14ac:dyDescent': '0.25',
  })
  return xml.replace('/>', `${sizes}/>`)
}

export function columnsXml(sheet: Sheet, styles: StylePools): string {
  const { colWidths, autoCols, hiddenCols, colStyles, colLevels, colCollapsed, defaultColW, allStyle } = sheet
  const columns = new Set([colWidths, hiddenCols, colStyles, colLevels, colCollapsed].flatMap(set => [...set.keys()]))
  const usual = styles.xfOf(allStyle)
  let elements = ''
  let run = { first: 0, last: -1, says: '' }
  const close = (): void => {
    if (run.says) elements += `<col min="${run.first + 1}" max="${run.last + 1}"${run.says}/>`
  }
  const add = (first: number, last: number, says: string): void => {
    if (first === run.last + 1 && says === run.says) run.last = last
    else {
      close()
      run = { first, last, says }
    }
  }
  const rest = usual > 0 ? ` width="${widthIn(sheet, defaultColW, styles.digit)}" style="${usual}"` : ''
  for (const c of [...columns].sort((a, b) => a - b)) {
    if (c > run.last + 1) add(run.last + 1, c - 1, rest)
    const own = {
      style: styles.xfOf(colStyles.get(c) ?? allStyle) || undefined,
      hidden: hiddenCols.has(c),
      bestFit: colWidths.has(c) && autoCols.has(c),
      customWidth: colWidths.has(c),
      outlineLevel: colLevels.get(c),
      collapsed: colCollapsed.has(c),
    }
    // A format that plain cells have anyway needs no words.
    const isPlain = usual === 0 && !Object.values(own).some(Boolean)
    const width = widthIn(sheet, colWidths.get(c) ?? defaultColW, styles.digit)
    add(c, c, isPlain ? '' : tag('', { width, ...own }).slice(1, -2))
  }
  if (run.last < MAX_COLS - 1) add(run.last + 1, MAX_COLS - 1, rest)
  close()
  return elements && tag('cols', {}, elements)
}

/** Attributes of a row element behind its number, each with a blank in front. */
export function rowAttributes(sheet: Sheet, r: number, styles: StylePools): string {
  const height = sheet.rowHeights.get(r)
  const style = sheet.rowStyles.get(r)
  const level = sheet.rowLevels.get(r)
  return (
    (height === undefined
      ? ''
      : ` ht="${heightIn(sheet, height)}"${sheet.autoRows.has(r) ? '' : ' customHeight="1"'}`) +
    (sheet.isRowHidden(r) ? ' hidden="1"' : '') +
    (level ? ` outlineLevel="${level}"` : '') +
    (sheet.rowCollapsed.has(r) ? ' collapsed="1"' : '') +
    (style ? ` s="${styles.xfOf(style)}" customFormat="1"` : '')
  )
}

/** Rows that have something of their own to say besides their cells. */
export const shapedRows = (sheet: Sheet): Iterable<number>[] => [
  sheet.rowHeights.keys(),
  hidesRest(sheet) ? shownRows(sheet) : sheet.hiddenRows,
  sheet.filteredRows,
  sheet.rowStyles.keys(),
  sheet.rowLevels.keys(),
  sheet.rowCollapsed,
]
