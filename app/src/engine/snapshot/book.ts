// Whole sheets and the whole workbook, as undo remembers them. They are put back into the objects that
// are there: only what differs is written, and only what depends on it is calculated.

import { WHOLE_SHEET } from '../edit/rects.ts'
import { Sheet, type Workbook } from '../index.ts'
import type { Node } from '../types.ts'
import { nameKey } from '../workbook/names.ts'
import { restoreCells, type SavedCells, saveAllCells } from './cells.ts'
import { fresh, share } from './share.ts'
import { restoreSideData, type SideData, sideDataOf } from './side-data.ts'

/** A sheet at one moment. */
export interface SavedSheet {
  readonly uid: number
  readonly own: ReturnType<typeof ownOf>
  readonly side: SideData
  readonly cells: SavedCells
}

/** A defined name at one moment; its sheet is named by number. */
interface SavedName {
  readonly name: string
  readonly formula: string
  readonly ast: Node
  readonly uid: number | null
  readonly comment: string
}

/** The workbook at one moment. */
export interface SavedBook {
  /** In tab order. */
  readonly sheets: readonly SavedSheet[]
  readonly names: readonly SavedName[]
  readonly records: ReturnType<typeof recordsOf>
}

/** What a sheet is called, and how it is looked at. */
const ownOf = ({ name, codeName, scrollArea, showHeadings, zoom, split, view }: Sheet) => ({
  name,
  codeName,
  scrollArea,
  showHeadings,
  look: { zoom, split, view },
})

/**
 * Records of the workbook that its commands change. The way of calculating, the workbook's protection and
 * its macros are set beside the undo stack, so no step takes them back.
 */
const recordsOf = ({ props, theme, queries, model, sensitivity, codeName }: Workbook) => ({
  props,
  theme,
  queries,
  model,
  sensitivity,
  codeName,
})

export function saveSheet(sheet: Sheet, earlier?: SavedSheet): SavedSheet {
  const own = share(ownOf(sheet), earlier?.own)
  const side = sideDataOf(sheet, earlier?.side)
  const cells = saveAllCells(sheet, earlier?.cells)
  if (earlier && own === earlier.own && side === earlier.side && cells === earlier.cells) return earlier
  return { uid: sheet.uid, own, side, cells }
}

function saveNames(wb: Workbook, earlier: readonly SavedName[] = []): readonly SavedName[] {
  const names = [...wb.names.values()].map(({ name, formula, ast, sheet, comment }, i): SavedName => {
    const before = earlier[i]
    const uid = sheet?.uid ?? null
    const same = before?.name === name && before.ast === ast && before.uid === uid && before.comment === comment
    return same ? before : { name, formula, ast, uid, comment }
  })
  return names.length === earlier.length && names.every((one, i) => one === earlier[i]) ? earlier : names
}

export function saveBook(wb: Workbook, earlier?: SavedBook): SavedBook {
  const before = new Map(earlier?.sheets.map(sheet => [sheet.uid, sheet]))
  return {
    sheets: wb.sheets.map(sheet => saveSheet(sheet, before.get(sheet.uid))),
    names: saveNames(wb, earlier?.names),
    records: share(recordsOf(wb), earlier?.records),
  }
}

/** Puts sheets back as they were saved; `withLook` also brings back zoom, scrolling and split. */
export function restoreSheets(wb: Workbook, saved: readonly (readonly [Sheet, SavedSheet])[], withLook: boolean): void {
  let renamed = false
  let tablesChanged = false
  for (const [sheet, { own, side }] of saved) {
    const { look, ...rest } = own
    renamed ||= sheet.name !== own.name
    Object.assign(sheet, rest, withLook ? fresh(look) : {})
    if (restoreSideData(wb, sheet, side)) tablesChanged = true
  }
  // Formulas come last: how they read depends on sheets, tables and names.
  for (const [sheet, { cells }] of saved) restoreCells(wb, sheet, [WHOLE_SHEET], cells.flat())
  if (renamed) rekeyNames(wb)
  if (tablesChanged) wb.tablesChanged()
}

/** Names are filed under the name of their sheet. */
function rekeyNames(wb: Workbook): void {
  const names = [...wb.names.values()]
  wb.names.clear()
  for (const defined of names) wb.names.set(nameKey(defined.name, defined.sheet), defined)
  wb.fullRecalc()
}

/** Puts the workbook back as it was saved. Sheets that are there stay the objects they are. */
export function restoreBook(wb: Workbook, saved: SavedBook, withLook: boolean): void {
  const pairs = saved.sheets.map(state => {
    return [wb.sheetByUid(state.uid) ?? new Sheet(wb, state.own.name, state.uid), state] as const
  })
  const sheets = pairs.map(([sheet]) => sheet)
  const sameSheets = sheets.length === wb.sheets.length && sheets.every((sheet, i) => sheet === wb.sheets[i])
  const sameNames = saveNames(wb, saved.names) === saved.names
  wb.sheets = sheets
  if (!sameNames) {
    wb.names.clear()
    for (const { name, formula, ast, uid, comment } of saved.names) {
      const sheet = uid === null ? null : wb.sheetByUid(uid)
      wb.names.set(nameKey(name, sheet), { name, formula, ast, sheet, comment })
    }
  }
  if (share(recordsOf(wb), saved.records) !== saved.records) Object.assign(wb, fresh(saved.records))
  restoreSheets(wb, pairs, withLook)
  if (!sameSheets || !sameNames) wb.fullRecalc()
}
