// Changing cells in place: selecting, clearing, inserting, deleting, merging, filling, grouping.

import { isWholeCol, isWholeRow, KEY } from '../../../core/index.ts'
import { contains, holdsCell, overlaps } from '../../../core/rects.ts'
import {
  blocksToMerge,
  clearCell,
  mayMerge,
  mergeBlocks,
  pasteInto,
  readBlock,
  unmergeWhere,
} from '../../../edit/blocks/index.ts'
import { Formatter } from '../../../edit/formatter.ts'
import { writeBetween } from '../../../edit/lists/passed-over.ts'
import { clearConditions, clearValidations } from '../../../rules/placing.ts'
import { cellsIn } from '../../../snapshot/cells.ts'
import type { Rect } from '../../../types.ts'
import { changeLevels, setLevel } from '../../../workbook/outline.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { MacroArgs, MacroResult, Runtime } from '../../language/index.ts'
import { clipToUsed } from '../cells.ts'
import { colorIndexHex, hexOf } from '../colors.ts'
import { putBorder } from '../formats/borders.ts'
import { borderLook } from '../measures.ts'
import {
  allUnsupported,
  arg,
  bool,
  err1004,
  type Member,
  type Members,
  members,
  num,
  str,
  unsupported,
} from '../model-object.ts'
import type { XRange } from './range.ts'
import { clearInputs } from './range-values.ts'

// ---- selecting ----

/** Selects the cells; their sheet comes to the front, as if it had been activated. */
function select(range: XRange): MacroResult {
  const { om, sheet, areas, first } = range
  om.selectedShape = null
  const events = om.activate(sheet)
  // What is merged is selected whole.
  const whole = areas.map(area => {
    const merged = range.isOneCell ? sheet.mergeAt(area.r1, area.c1) : null
    return { ...(merged ?? area) }
  })
  om.env.setSel(sheet, whole, { r: first.r1, c: first.c1 })
  return events
}

/** Activating a cell of the selection keeps the selection. */
function activate(range: XRange): MacroResult {
  const { om, sheet, first } = range
  const { ranges } = om.env.getSel(sheet)
  if (!ranges.some(area => holdsCell(area, first.r1, first.c1))) return select(range)
  om.selectedShape = null
  const events = om.activate(sheet)
  om.env.setSel(sheet, ranges, { r: first.r1, c: first.c1 })
  return events
}

// ---- clearing ----

/** Takes the formats of whole rows and columns away. */
function clearLayers(sheet: Sheet, area: Readonly<Rect>): void {
  const { r1, c1, r2, c2 } = area
  if (isWholeCol(area)) for (const c of [...sheet.colStyles.keys()]) if (c >= c1 && c <= c2) sheet.colStyles.delete(c)
  if (isWholeRow(area)) for (const r of [...sheet.rowStyles.keys()]) if (r >= r1 && r <= r2) sheet.rowStyles.delete(r)
  if (isWholeCol(area) && isWholeRow(area)) sheet.allStyle = undefined
}

function dropEntries(range: XRange, entries: Map<number, unknown>): void {
  for (const key of [...entries.keys()]) if (range.holds(key)) entries.delete(key)
}

/** Empties rectangles of everything that belongs to their cells. */
export function clearAll(range: XRange): void {
  const { sheet, areas } = range
  for (const area of areas) {
    for (const cell of cellsIn(sheet, clipToUsed(sheet, area))) clearCell(cell)
    clearLayers(sheet, area)
    unmergeWhere(sheet, merged => contains(area, merged))
    clearConditions(sheet, area)
    clearValidations(sheet, area)
  }
  dropEntries(range, sheet.comments)
  dropEntries(range, sheet.links)
  sheet.invalidateBounds()
}

function clearFormats(range: XRange): void {
  const { om, sheet, areas } = range
  for (const area of areas) {
    new Formatter(sheet, () => undefined).format(area)
    unmergeWhere(sheet, merged => contains(area, merged))
    clearConditions(sheet, area)
  }
  sheet.invalidateBounds()
  om.changed(sheet, 'style')
}

const clearNotes: Member<XRange> = {
  call(range) {
    dropEntries(range, range.sheet.comments)
    range.om.changed(range.sheet, 'notes')
  },
}

// ---- merging ----

function merge(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const { sheet, areas } = range
  const across = bool(arg(args, 0, 'across') ?? false, rt)
  if (!areas.every(area => mayMerge(sheet, area))) throw err1004("Cells of a table can't be merged.")
  for (const area of areas) {
    const blocks =
      isWholeCol(area) && across ? blocksToMerge(clipToUsed(sheet, area), true) : blocksToMerge(area, across)
    mergeBlocks(sheet, area, blocks)
  }
  return range.wrote()
}

function unmerge({ om, sheet, areas }: XRange): void {
  unmergeWhere(sheet, merged => areas.some(area => overlaps(merged, area)))
  om.noteChange()
  om.changed(sheet, 'style')
}

// ---- filling ----

/** The row or column that others between two are filled from. A single one gets what stands before it. */
function sourceOf(first: number, last: number, step: 1 | -1): { source: number; from: number; to: number } {
  if (first === last) return { source: Math.max(0, first - step), from: first, to: last }
  return step > 0 ? { source: first, from: first + 1, to: last } : { source: last, from: first, to: last - 1 }
}

/** Copies the first or last row or column of each area over the others. */
const fill = (down: boolean, step: 1 | -1): Member<XRange> => ({
  call(range) {
    const { sheet, areas } = range
    for (const given of areas) {
      const area = clipToUsed(sheet, given)
      const { source, from, to } = down ? sourceOf(area.r1, area.r2, step) : sourceOf(area.c1, area.c2, step)
      const line = down ? { ...area, r1: source, r2: source } : { ...area, c1: source, c2: source }
      const others = down ? { ...area, r1: from, r2: to } : { ...area, c1: from, c2: to }
      const options = { unseen: sheet.filteredRows }
      writeBetween(sheet, others, () => pasteInto(readBlock(sheet, line), sheet, others, 'all', options))
    }
    return range.wrote()
  },
})

// ---- notes, borders, outline ----

function addNote(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const { om, sheet, first } = range
  const key = KEY(first.r1, first.c1)
  if (sheet.comments.has(key)) throw err1004('This cell already has a note.')
  const text = arg(args, 0, 'text')
  sheet.comments.set(key, { text: text === undefined ? '' : str(text, rt), author: om.env.userName(), note: true })
  om.changed(sheet, 'notes')
  return range.get('comment', [], rt)
}

function borderAround(range: XRange, args: MacroArgs, rt: Runtime): void {
  const lineStyle = arg(args, 0, 'linestyle')
  const weight = arg(args, 1, 'weight')
  const index = arg(args, 2, 'colorindex')
  const color = arg(args, 3, 'color')
  const look = borderLook(lineStyle === undefined ? 1 : num(lineStyle, rt), weight === undefined ? 2 : num(weight, rt))
  const shown = color !== undefined ? hexOf(num(color, rt)) : index !== undefined ? colorIndexHex(num(index, rt)) : null
  for (const edge of [8, 9, 7, 10]) putBorder(range, edge, look, shown ?? null)
}

/** Moves the rows or columns of the first area one outline level in or out. */
const group = (by: 1 | -1): Member<XRange> => ({
  call({ om, sheet, first, isRows }) {
    if (isRows) changeLevels(sheet, 'row', first.r1, first.r2, by)
    else changeLevels(sheet, 'col', first.c1, first.c2, by)
    om.changed(sheet, 'outline')
  },
})

// ---- fitting ----

function autofit(range: XRange): void {
  const { om, sheet, areas } = range
  const asRows = range.mode === 'rows' || (range.mode !== 'cols' && range.isRows)
  if (!asRows && !range.isColumns) throw err1004('AutoFit method of Range class failed')
  om.fresh()
  for (const { r1, c1, r2, c2 } of areas) {
    if (asRows) om.env.autofit(sheet, 'row', r1, r2)
    else om.env.autofit(sheet, 'col', c1, c2)
  }
  om.changed(sheet, 'size')
}

export const EDITING: Members<XRange> = members<XRange>({
  select: { call: select },
  activate: { call: activate },
  show: {
    call({ om, sheet, first }) {
      const events = om.activate(sheet)
      om.env.scrollTo(sheet, first.r1, first.c1)
      return events
    },
  },
  clearcontents: {
    call(range) {
      for (const area of range.areas) clearInputs(range.sheet, area)
      return range.wrote()
    },
  },
  clear: {
    call(range) {
      clearAll(range)
      return range.wrote()
    },
  },
  clearformats: { call: clearFormats },
  clearcomments: clearNotes,
  clearnotes: clearNotes,
  clearhyperlinks: {
    call(range) {
      dropEntries(range, range.sheet.links)
      range.om.changed(range.sheet)
    },
  },
  merge: { call: merge },
  unmerge: { call: unmerge },
  mergecells: {
    read: ({ sheet, first }) => sheet.mergeAt(first.r1, first.c1) !== null,
    write: (range, v, rt) => (bool(v, rt) ? merge(range, [], rt) : unmerge(range)),
  },
  mergearea: {
    read: range => {
      const { r1, c1 } = range.first
      return range.sub([{ ...(range.sheet.mergeAt(r1, c1) ?? { r1, c1, r2: r1, c2: c1 }) }])
    },
  },
  filldown: fill(true, 1),
  fillup: fill(true, -1),
  fillright: fill(false, 1),
  fillleft: fill(false, -1),
  addcomment: { call: addNote },
  addcommentthreaded: { call: addNote },
  borderaround: { call: borderAround },
  insertindent: {
    call(range, args, rt) {
      const by = Math.round(num(arg(args, 0, 'insertamount'), rt))
      range.format(({ indent = 0 }) => ({ indent: Math.min(250, Math.max(0, indent + by)) || null }))
    },
  },
  // Rows that belong to no group have level 1.
  outlinelevel: {
    read: ({ sheet, first, isRows }) =>
      1 + ((isRows ? sheet.rowLevels.get(first.r1) : sheet.colLevels.get(first.c1)) ?? 0),
    write({ om, sheet, first, isRows }, v, rt) {
      const level = Math.round(num(v, rt)) - 1
      if (isRows) for (let r = first.r1; r <= first.r2; r++) setLevel(sheet, 'row', r, level)
      else for (let c = first.c1; c <= first.c2; c++) setLevel(sheet, 'col', c, level)
      om.changed(sheet, 'outline')
    },
  },
  group: group(1),
  ungroup: group(-1),
  autofit: { call: autofit },
  calculate: { call: ({ om }) => om.calculate() },
  dirty: { call: ({ om }) => om.noteChange() },
  ...allUnsupported(
    'Range',
    'CopyPicture ExportAsFixedFormat DisplayFormat DataSeries CopyFromRecordset Parse Justify',
  ),
  texttocolumns: unsupported('Range.Texttocolumns'),
  consolidate: unsupported('Range.Consolidate'),
  goalseek: unsupported('Range.Goalseek'),
  printout: unsupported('Range.Printout'),
  printpreview: unsupported('Range.Printpreview'),
  createnames: unsupported('Range.Createnames'),
  advancedfilter: unsupported('Range.Advancedfilter'),
  subtotal: unsupported('Range.Subtotal'),
  table: unsupported('Range.Table'),
  flashfill: unsupported('Range.Flashfill'),
})
