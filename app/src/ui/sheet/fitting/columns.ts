// How wide columns must be: for numbers that were just typed or got another look, which would show as "####",
// and for everything that stands in them.
import { KC, KR, serialToDate } from '../../../engine/core/index.ts'
import { showsButton } from '../../../engine/edit/filter/rows.ts'
import { isDateFormat } from '../../../engine/format/index.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import type { Rect, Style } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { displayOf } from '../grid/display.ts'
import { ICON_ROOM } from '../grid/icons.ts'
import { INDENT } from '../grid/text-layout.ts'

/** Free pixels beside a number, and beside the widest text of a column that is fitted to all it holds. */
const MARGIN = 6
const WIDE_MARGIN = 10
/** Pixels of a filter's button. */
const FILTER_BUTTON = 18

/** A number without decimals that shows all its digits where there is room. */
const WHOLE = /^-?\d+$/

/** Whether the user has made a column narrower than usual, or hidden it. */
const isNarrowed = (sheet: Sheet, c: number): boolean =>
  sheet.ownColWidth(c) < sheet.defaultColW && (sheet.hiddenCols.has(c) || !sheet.autoCols.has(c))

function widthFor(app: App, sheet: Sheet, r: number, c: number): number {
  const style = app.cf.styleOf(sheet, r, c)
  if (style.wrap || style.shrink || style.rotate || sheet.mergeAt(r, c)) return 0
  const shown = displayOf(sheet, r, c, style)
  const icon = roomOfIcon(app, sheet, r, c)
  // Texts run on beside their cell, and numbers without a format lose decimals. 5551234567 would show as 5.55E+09.
  if (!shown?.isNum || (shown.fmt === 'General' && icon === 0 && !WHOLE.test(shown.text))) return 0
  return Math.ceil(app.grid.textWidth(shown.text, app.cssFont(style))) + MARGIN + icon
}

/** Pixels that a conditional format's icon takes beside the contents of a cell. */
function roomOfIcon(app: App, sheet: Sheet, r: number, c: number): number {
  const icon = sheet.condFormats.length > 0 && app.cf.eval(sheet, r, c)?.icon
  return icon && !icon.only && icon.idx >= 0 ? ICON_ROOM : 0
}

/**
 * Makes columns wider whose typed date or amount would show as "####", as far as the first row of a range
 * tells. Columns that the user has made narrower than usual stay as they are.
 */
export function widenColumns(app: App, sheet: Sheet, { r1, c1, c2 }: Rect): void {
  for (let c = c1; c <= c2; c++) {
    const width = sheet.ownColWidth(c)
    const needed = isNarrowed(sheet, c) ? 0 : widthFor(app, sheet, r1, c)
    if (needed > width) sheet.colWidths.set(c, needed)
  }
}

/** Rows of the smallest and the largest number of a column in one style, and of each kind of date. */
interface Extremes {
  low: number
  lowRow: number
  high: number
  highRow: number
  /** Null where the style shows no dates. */
  readonly dates: Map<number, number> | null
}

/** What makes a date as wide as others: its month, its weekday, and how many digits its day has. */
function kindOfDate(serial: number): number {
  const { m, d, wd } = serialToDate(serial)
  return (m * 7 + wd) * 2 + Number(d > 9)
}

/**
 * Makes columns wider whose numbers a new format would turn into "####". In a column of one format the largest
 * and the smallest number take the most room, so only those are measured; of dates one of each kind.
 */
export function widenForNumbers(app: App, sheet: Sheet, range: Rect): void {
  const columns = new Map<number, Map<Style, Extremes>>()
  sheet.eachValue(app.clipRange(range), (value, r, c) => {
    if (typeof value !== 'number' || isNarrowed(sheet, c)) return undefined
    const style = sheet.getStyle(r, c)
    let styles = columns.get(c)
    if (!styles) columns.set(c, (styles = new Map()))
    let known = styles.get(style)
    if (!known) {
      const dates = isDateFormat(style.numFmt) ? new Map<number, number>() : null
      styles.set(style, (known = { low: value, lowRow: r, high: value, highRow: r, dates }))
    } else if (value > known.high) Object.assign(known, { high: value, highRow: r })
    else if (value < known.low) Object.assign(known, { low: value, lowRow: r })
    if (value >= 1) known.dates?.set(kindOfDate(value), r)
    return undefined
  })
  for (const [c, styles] of columns) {
    for (const { lowRow, highRow, dates } of styles.values()) {
      const rows = new Set([lowRow, highRow, ...(dates?.values() ?? [])])
      const needed = Math.max(...Array.from(rows, r => widthFor(app, sheet, r, c)))
      if (needed > sheet.ownColWidth(c)) sheet.colWidths.set(c, needed)
    }
  }
}

/** What ends in digits: R-2026-0017, cut off behind R-2026-001, would be another one. */
const NUMBERED = /^.{1,23}\d$/u

/** Makes columns wider whose numbered texts the cells beside them would cut off. */
export function widenForCodes(app: App, sheet: Sheet, range: Rect): void {
  const longest = new Map<number, { r: number; length: number }>()
  sheet.eachValue(app.clipRange(range), (value, r, c) => {
    const isLonger = typeof value === 'string' && value.length > (longest.get(c)?.length ?? 0)
    if (isLonger && NUMBERED.test(value) && sheet.getValue(r, c + 1) !== null)
      longest.set(c, { r, length: value.length })
    return undefined
  })
  for (const [c, { r }] of longest) {
    const style = app.cf.styleOf(sheet, r, c)
    if (isNarrowed(sheet, c) || style.wrap || style.shrink || style.rotate || sheet.mergeAt(r, c)) continue
    const needed = Math.ceil(app.grid.textWidth(String(sheet.getValue(r, c)), app.cssFont(style))) + MARGIN
    if (needed > sheet.ownColWidth(c)) sheet.colWidths.set(c, needed)
  }
}

const DIGITS = '0123456789'

/**
 * A function that measures texts. In most fonts all digits are equally wide: numbers that differ only in them are one.
 */
function measuring(app: App): (text: string, font: string, isNumber: boolean) => number {
  const fonts = new Map<string, { known: Map<string, number>; areEven: boolean }>()
  return (text, font, isNumber) => {
    let own = fonts.get(font)
    if (!own) {
      const widths = new Set(Array.from(DIGITS, digit => app.grid.textWidth(digit.repeat(DIGITS.length), font)))
      fonts.set(font, (own = { known: new Map(), areEven: widths.size === 1 }))
    }
    if (!isNumber || !own.areEven) return app.grid.textWidth(text, font)
    const shape = text.replace(/[1-9]/g, '0')
    let width = own.known.get(shape)
    if (width === undefined) own.known.set(shape, (width = app.grid.textWidth(shape, font)))
    return width
  }
}

/**
 * Pixels that the contents of columns need between two rows; columns without contents are left out. All columns
 * are measured in one walk over the sheet's cells, because a whole sheet may be fitted at once.
 */
export function measureColumns(
  app: App,
  sheet: Sheet,
  cols: ReadonlySet<number>,
  r1: number,
  r2: number,
): Map<number, number> {
  const targets = app.filterTargets(sheet)
  const widest = new Map<number, number>()
  const widthOf = measuring(app)

  const measure = (r: number, c: number): void => {
    const style = app.cf.styleOf(sheet, r, c)
    const shown = displayOf(sheet, r, c, style, app.showFormulas)
    if (!shown) return
    const hasButton = targets.some(target => showsButton(target, r, c))
    const font = app.cssFont(hasButton ? app.tableStyled(sheet, r, c, style) : style)
    let width = INDENT * (style.indent ?? 0)
    if (hasButton) width += FILTER_BUTTON
    width += roomOfIcon(app, sheet, r, c)
    width += Math.max(...shown.text.split('\n').map(line => widthOf(line, font, shown.isNum)))
    if (width <= (widest.get(c) ?? 0)) return
    // Merged areas have room beside the column. They are looked for last: few cells are wider than all before.
    if (!sheet.mergeAt(r, c)) widest.set(c, width)
  }

  // Lists made beforehand: showing a value may compute a formula whose array takes or leaves cells.
  for (const { r, c, hasInput } of cellsIn(sheet, { r1, c1: Math.min(...cols), r2, c2: Math.max(...cols) })) {
    if (hasInput && cols.has(c)) measure(r, c)
  }
  for (const key of [...sheet.spillCells.keys()]) {
    const r = KR(key)
    const c = KC(key)
    if (r >= r1 && r <= r2 && cols.has(c) && !sheet.getCell(r, c)?.hasInput) measure(r, c)
  }
  return new Map([...widest].map(([c, width]) => [c, Math.ceil(width + WIDE_MARGIN)]))
}

/** Pixels up to which columns are made wider for texts that were not typed there. */
const WIDEST = 300

/** Makes columns wide enough for the labels in a range, which cells beside them would cut off. */
export function widenForTexts(app: App, sheet: Sheet, { r1, c1, r2, c2 }: Rect): void {
  const cols = new Set(Array.from({ length: c2 - c1 + 1 }, (_, i) => c1 + i))
  for (const [c, needed] of measureColumns(app, sheet, cols, r1, r2)) {
    const width = sheet.ownColWidth(c)
    if (needed > width && !isNarrowed(sheet, c)) sheet.colWidths.set(c, Math.max(width, Math.min(needed, WIDEST)))
  }
}
