// How the cells of a range look: their formats, and the sizes and hiding of their rows and columns.

import { isWholeCol, isWholeRow } from '../../../core/index.ts'
import { heightBefore, widthBefore } from '../../../drawing/pixel-places.ts'
import { sizeColumns, sizeRows } from '../../../edit/sizes.ts'
import { styleNamed } from '../../../styles/cell-styles.ts'
import type { Rect } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { type MacroValue, NULLV, type Runtime } from '../../language/index.ts'
import { XBorder, XBorders } from '../formats/borders.ts'
import { charactersOf } from '../formats/characters.ts'
import { XFont } from '../formats/font.ts'
import { XInterior } from '../formats/interior.ts'
import { colPx, H_ALIGN, hAlignNumber, ptPx, pxChars, pxPt, V_ALIGN, vAlignNumber } from '../measures.ts'
import { arg, bool, err1004, type Member, type Members, members, num, str } from '../model-object.ts'
import type { XRange } from './range.ts'

const span = function* (first: number, last: number): Generator<number> {
  for (let i = first; i <= last; i++) yield i
}

// ---- formats ----

/** A format that is on or off. */
const flag = (key: 'wrap' | 'shrink' | 'hidden'): Member<XRange> => ({
  read: ({ style }) => style[key] === true,
  write: (range, v, rt) => range.format({ [key]: bool(v, rt) || null }),
})

const ORIENTATIONS: ReadonlyMap<number, number | null> = new Map([
  [-4171, 90],
  [-4170, -90],
  [-4166, 255],
  [-4128, null],
])
function orientation(value: MacroValue, rt: Runtime): number | null {
  const n = num(value, rt)
  const named = ORIENTATIONS.get(n)
  return named === undefined ? Math.min(90, Math.max(-90, n)) || null : named
}

const numberFormat: Member<XRange> = {
  read: ({ style }) => style.numFmt ?? 'General',
  write(range, v, rt) {
    const code = str(v, rt)
    range.format({ numFmt: code === 'General' || code === '' ? null : code })
  },
}

const ignored: Member<XRange>['write'] = () => undefined

// ---- sizes ----

/** The size that some rows or columns share; Null when they differ. */
function sharedSize(first: number, last: number, sizeOf: (i: number) => number): number | null {
  const size = sizeOf(first)
  for (const i of span(first, Math.min(last, first + 1000))) if (sizeOf(i) !== size) return null
  return size
}

const columnWidth = ({ sheet, first }: XRange): MacroValue => {
  const width = sharedSize(first.c1, first.c2, c => sheet.ownColWidth(c))
  return width === null ? NULLV : pxChars(width)
}
const rowHeight = ({ sheet, first }: XRange): MacroValue => {
  const height = sharedSize(first.r1, first.r2, r => sheet.rowHeight(r))
  return height === null ? NULLV : pxPt(height)
}

function setColumnWidth({ om, sheet, areas }: XRange, value: MacroValue, rt: Runtime): void {
  const width = colPx(num(value, rt))
  for (const area of areas) {
    if (isWholeRow(area) && width > 0) {
      sheet.defaultColW = width
      sheet.colWidths.clear()
    } else sizeColumns(sheet, span(area.c1, area.c2), width)
  }
  om.changed(sheet, 'size')
}

function setRowHeight({ om, sheet, areas }: XRange, value: MacroValue, rt: Runtime): void {
  const height = ptPx(num(value, rt))
  for (const area of areas) {
    if (isWholeCol(area) && height > 0) {
      sheet.defaultRowH = height
      sizeRows(sheet, [...sheet.rowHeights.keys()], height)
    } else sizeRows(sheet, span(area.r1, area.r2), height)
  }
  om.noteChange()
  om.changed(sheet, 'size')
}

/** Shows or hides whole rows or columns. */
function setHidden(range: XRange, value: MacroValue, rt: Runtime): void {
  const { om, sheet, areas } = range
  const hide = bool(value, rt)
  if (range.isColumns && range.mode !== 'rows') {
    for (const { c1, c2 } of areas) {
      for (const c of span(c1, c2)) {
        if (hide) sheet.hiddenCols.add(c)
        else sheet.hiddenCols.delete(c)
      }
    }
  } else if (range.isRows) {
    for (const { r1, r2 } of areas) {
      if (hide) sheet.hiddenRows.add(r1, r2)
      else sheet.hiddenRows.delete(r1, r2)
    }
    sheet.wb.rowsHiddenChanged(sheet)
    om.noteChange()
  } else throw err1004('Unable to set the Hidden property of the Range class')
  om.changed(sheet, 'size')
}

function isHidden(range: XRange): boolean {
  const { sheet, first } = range
  if (range.isColumns && range.mode !== 'rows') return sheet.hiddenCols.has(first.c1)
  if (range.isRows) return sheet.isRowHidden(first.r1)
  throw err1004('Unable to get the Hidden property of the Range class')
}

const widthOf = (sheet: Sheet, { c1, c2 }: Readonly<Rect>): number =>
  widthBefore(sheet, c2) + sheet.colWidth(c2) - widthBefore(sheet, c1)
const heightOf = (sheet: Sheet, { r1, r2 }: Readonly<Rect>): number =>
  heightBefore(sheet, r2) + sheet.rowHeight(r2) - heightBefore(sheet, r1)

export const LOOK: Members<XRange> = members<XRange>({
  font: { read: range => new XFont(range) },
  interior: { read: range => new XInterior(range) },
  characters: { call: charactersOf },
  borders: {
    call(range, args, rt) {
      const index = arg(args, 0, 'index')
      return index === undefined ? new XBorders(range) : new XBorder(range, num(index, rt))
    },
  },
  numberformat: numberFormat,
  numberformatlocal: numberFormat,
  horizontalalignment: {
    read: ({ style }) => hAlignNumber(style.hAlign),
    write: (range, v, rt) => range.format({ hAlign: H_ALIGN.get(num(v, rt)) ?? null }),
  },
  verticalalignment: {
    read: ({ style }) => vAlignNumber(style.vAlign),
    write: (range, v, rt) => range.format({ vAlign: V_ALIGN.get(num(v, rt)) ?? null }),
  },
  wraptext: flag('wrap'),
  shrinktofit: flag('shrink'),
  formulahidden: flag('hidden'),
  indentlevel: {
    read: ({ style }) => style.indent ?? 0,
    write: (range, v, rt) => range.format({ indent: Math.min(250, Math.max(0, Math.round(num(v, rt)))) || null }),
  },
  orientation: {
    read: ({ style: { rotate = 0 } }) => (rotate === 255 ? -4166 : rotate === 0 ? -4128 : rotate),
    write: (range, v, rt) => range.format({ rotate: orientation(v, rt) }),
  },
  locked: {
    read: ({ style }) => style.locked !== false,
    write: (range, v, rt) => range.format({ locked: bool(v, rt) ? null : false }),
  },
  // Recorded with every alignment; no cell looks different for them.
  addindent: { read: () => false, write: ignored },
  readingorder: { read: () => -5002, write: ignored },
  style: {
    read: () => 'Normal',
    write(range, v, rt) {
      const patch = styleNamed(range.sheet.wb, str(v, rt))
      if (!patch) throw err1004(`There is no cell style named "${str(v, rt)}".`)
      range.format(patch)
    },
  },

  columnwidth: { read: columnWidth, write: setColumnWidth },
  rowheight: { read: rowHeight, write: setRowHeight },
  hidden: { read: isHidden, write: setHidden },
  width: { read: ({ sheet, first }) => pxPt(widthOf(sheet, first)) },
  height: { read: ({ sheet, first }) => pxPt(heightOf(sheet, first)) },
  left: { read: ({ sheet, first }) => pxPt(widthBefore(sheet, first.c1)) },
  top: { read: ({ sheet, first }) => pxPt(heightBefore(sheet, first.r1)) },
})
