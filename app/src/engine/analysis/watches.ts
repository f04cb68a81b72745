// Cells whose values stay in view while the user works elsewhere. The list belongs to the workbook; adding to it is no
// step that could be undone, and undoing others leaves it alone.
import { addr, isErr, KEY } from '../core/index.ts'
import { hidesFormula } from '../edit/locked.ts'
import { newId } from '../edit/objects/adding.ts'
import { uncoloredText } from '../format/index.ts'
import type { Rect } from '../types.ts'
import type { WatchRecord } from '../workbook/records.ts'
import type { Sheet } from '../workbook/sheet.ts'
import type { Workbook } from '../workbook/workbook.ts'

/** A watched cell as a list shows it. */
export interface WatchedCell {
  watch: WatchRecord
  sheet: Sheet
  name: string
  address: string
  value: string
  formula: string
}

/** Watches the cells of rectangles, row by row; those that are watched already stay where they are in the list. */
export function addWatches({ props }: Workbook, sheet: Sheet, areas: Rect | readonly Rect[]): void {
  const watches = [...(props.watches ?? [])]
  const known = new Set(watches.filter(({ s }) => s === sheet.uid).map(({ r, c }) => KEY(r, c)))
  for (const { r1, c1, r2, c2 } of [areas].flat()) {
    for (let r = r1; r <= r2; r++) {
      for (let c = c1; c <= c2; c++) {
        if (known.has(KEY(r, c))) continue
        known.add(KEY(r, c))
        watches.push({ id: newId(), s: sheet.uid, r, c })
      }
    }
  }
  props.watches = watches
}

export function removeWatches({ props }: Workbook, gone: readonly WatchRecord[]): void {
  props.watches = props.watches?.filter(watch => !gone.includes(watch)) ?? []
}

/** The watched cells whose sheets are there, in the order of the list. */
export const watchesOf = (wb: Workbook): readonly WatchRecord[] =>
  (wb.props.watches ?? []).filter(({ s }) => wb.sheetByUid(s) !== null)

/** The names of single cells, by sheet and place; of several names the first one counts. */
export function namesOfCells(wb: Workbook): ReadonlyMap<string, string> {
  const names = new Map<string, string>()
  for (const { name, ast, sheet: scope, hidden } of wb.names.values()) {
    if (hidden || ast.t !== 'ref' || ast.kind !== 'cell' || ast.deleted) continue
    const sheets = ast.sheet === undefined ? (scope ? [scope] : wb.sheets) : [wb.getSheet(ast.sheet)]
    for (const sheet of sheets) {
      const place = sheet && `${sheet.uid}!${ast.r1}!${ast.c1}`
      if (place && !names.has(place)) names.set(place, name)
    }
  }
  return names
}

/** What a list shows of a watched cell. A formula that protection keeps secret is left out. */
export function watchedCell(wb: Workbook, watch: WatchRecord, names: ReadonlyMap<string, string>): WatchedCell | null {
  const { s, r, c } = watch
  const sheet = wb.sheetByUid(s)
  if (!sheet) return null
  const value = sheet.getValue(r, c)
  const { numFmt } = sheet.getStyle(r, c)
  const cell = sheet.getCell(r, c)
  return {
    watch,
    sheet,
    name: names.get(`${s}!${r}!${c}`) ?? '',
    address: addr(r, c),
    value: value === null ? '' : isErr(value) ? value.code : uncoloredText(value, numFmt),
    formula: cell?.isFormula && !hidesFormula(sheet, r, c) ? (cell.input ?? '') : '',
  }
}
