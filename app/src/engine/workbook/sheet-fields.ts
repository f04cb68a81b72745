// What a sheet keeps beside its cells, one row a field: what is usable of a saved value, how it is saved,
// which undo steps remember it, and how it follows cells that move. Loading, saving, undo and movement all read this
// table. Its order is that of saved records.
import type { Style } from '../types.ts'
import * as by from './field.ts'
import {
  type AllIn,
  type DataOf,
  type Field,
  field,
  onSheet,
  type SavedStyles,
  type StyleTable,
  stays,
  type UndoneWith,
  withLines,
} from './field.ts'
import { keptSheet, moveKept } from './kept.ts'
import { isKeptPivot } from './kept-pivots.ts'
import type { Movement } from './movement.ts'
import * as move from './moves.ts'
import { copyOf } from './plain-data.ts'
import { savedStyle } from './saved-style.ts'
import type { Sheet } from './sheet.ts'
import { internStyle } from './style.ts'
import { followTables } from './table-shift.ts'
import * as usable from './usable.ts'
import type { SheetRecords } from './workbook.ts'

const wholeStyle = (saved: unknown): Style | undefined => internStyle(savedStyle(saved))

/** Each row: what is usable of a saved value, how it is saved, the steps that remember it, how it follows cells. */
export const SHEET_FIELDS = {
  codeName: field(by.text, by.ifSet, 'sheet', stays),
  links: field(by.byCell(by.isText), by.pairs, 'cells', move.links),
  colWidths: field(by.byCol(by.isSize), by.pairs, 'cells', withLines(move.mapOfCols)),
  rowHeights: field(by.byRow(by.isSize), by.pairs, 'cells', withLines(move.mapOfRows)),
  hiddenRows: field(by.rowRuns, by.listed, 'cells', withLines(move.runsOfRows)),
  filteredRows: field(by.runsOfRows, by.runs, 'cells', withLines(move.runsOfRows)),
  hiddenCols: field(by.cols, by.listed, 'cells', withLines(move.setOfCols)),
  colStyles: field(by.stylesByCol, by.placesOfStyles, 'cells', withLines(move.mapOfCols)),
  rowStyles: field(by.stylesByRow, by.placesOfStyles, 'cells', withLines(move.mapOfRows)),
  merges: field(usable.merges, by.copied, 'cells', withLines(move.areas)),
  freeze: field(usable.freeze, by.copied, 'cells', withLines(move.frozen)),
  tabColor: field(by.text, by.asIs, 'cells', stays),
  hidden: field(by.flag, by.asIs, 'cells', stays),
  veryHidden: field(by.flag, by.ifSet, 'cells', stays),
  scrollArea: field(by.text, by.ifSet, 'sheet', withLines(move.scrollArea)),
  showGrid: field(by.flag, by.asIs, 'cells', stays),
  showHeadings: field(by.flag, by.asIs, 'sheet', stays),
  zoom: field(by.between(10, 400), by.asIs, 'view', stays),
  filter: field(usable.filter, by.copied, 'cells', onSheet(move.filter)),
  comments: field(by.byCell(usable.isNote), by.pairs, 'cells', withLines(move.mapOfCells)),
  condFormats: field(usable.condFormats, by.copied, 'cells', move.condFormats),
  validations: field(by.list(usable.isValidation), by.copied, 'cells', move.validations),
  protection: field(by.record, by.copied, 'cells', stays),
  defaultColW: field(by.size, by.asIs, 'cells', stays),
  defaultRowH: field(by.size, by.asIs, 'cells', stays),
  pageSetup: field(by.record, by.copied, 'cells', onSheet(move.pageSetup)),
  view: field(usable.view, by.copied, 'view', stays),
  allStyle: field(wholeStyle, by.asIs, 'cells', stays),
  autoRows: field(by.rows, by.listed, 'cells', withLines(move.setOfRows)),
  // What a file holds was fitted before.
  unfitted: field(by.never, by.never, 'cells', withLines(move.runsOfRows)),
  insertedRows: field(by.runsOfRows, by.runsIfAny, 'cells', withLines(move.runsOfRows)),
  autoCols: field(by.cols, by.listedIfAny, 'cells', withLines(move.setOfCols)),
  printArea: field(by.rect, by.copied, 'cells', onSheet(move.printArea)),
  breaks: field(usable.pageBreaks, by.copied, 'cells', withLines(move.breaks)),
  tables: field(usable.tables, by.ifAny, 'cells', followTables),
  rowLevels: field(by.byRow(usable.isLevel), by.pairsIfAny, 'cells', withLines(move.levelsOfRows)),
  colLevels: field(by.byCol(usable.isLevel), by.pairsIfAny, 'cells', withLines(move.levelsOfCols)),
  rowCollapsed: field(by.rows, by.listedIfAny, 'cells', withLines(move.setOfRows)),
  colCollapsed: field(by.cols, by.listedIfAny, 'cells', withLines(move.setOfCols)),
  summaryAbove: field(by.flag, by.ifSet, 'cells', stays),
  summaryLeft: field(by.flag, by.ifSet, 'cells', stays),
  advFilter: field(usable.advancedFilter, by.ifSet, 'cells', onSheet(move.advFilter)),
  solver: field(by.record, by.ifSet, 'cells', move.solver),
  scenarios: field(usable.scenarios, by.ifAny, 'cells', onSheet(move.scenarios)),
  dataTables: field(usable.dataTables, by.ifAny, 'cells', onSheet(move.dataTables)),
  allowRanges: field(by.list(usable.isAllowRange), by.ifAny, 'cells', onSheet(move.allowRanges)),
  pivots: field(usable.pivots, by.ifAny, 'cells', move.pivots),
  keptPivots: field(by.list(isKeptPivot), by.ifAny, 'cells', move.keptPivots),
  charts: field(by.list(usable.isChart), by.ifAny, 'cells', move.charts),
  background: field(usable.background, by.copied, 'cells', stays),
  kept: field(keptSheet, by.ifSet, 'cells', onSheet(moveKept)),
  split: field(usable.split, usable.split, 'view', stays),
  objects: field(by.list(usable.isObject), by.ifAny, 'cells', move.objects),
  sparklines: field(by.list(usable.isSparkline), by.ifAny, 'cells', move.sparklines),
} satisfies { [K in keyof Sheet]?: Field<Sheet[K], unknown> }

export type { UndoneWith }
export type SheetField = keyof typeof SHEET_FIELDS

/** What a sheet has besides: what it is, its cells, and what is worked out from them. */
type NotKept =
  | 'wb'
  | 'name'
  | 'uid'
  | 'cells'
  | 'depCells'
  | 'bigDeps'
  | 'spills'
  | 'spillCells'
  | 'spillReach'
  | 'blockedSpills'
  | 'savedSel'
  | 'stamp'
  | 'formatStamp'
  | '_bounds'
  | 'cache'
/** A new field of a sheet needs a row: it can't be added without saying which cells it refers to. */
export type EveryFieldHasRow = AllIn<DataOf<Sheet>, SheetField | NotKept>

/** The table as code reads it that treats all fields alike. */
const TABLE: { readonly [K in SheetField]: Field<Sheet[K], unknown> } = SHEET_FIELDS

export const FIELD_NAMES = Object.keys(SHEET_FIELDS) as readonly SheetField[]

type SavedForm<F> = F extends { save(value: never, styles: StyleTable): infer S } ? Exclude<S, undefined> : never
/** The saved form of the fields. What a reader of foreign files leaves out has its default. */
export type SavedFields = { [K in SheetField]?: SavedForm<(typeof SHEET_FIELDS)[K]> }

/** The saved form of everything that a sheet keeps beside its cells; `styles` gets what is used. */
export function saveFields(sheet: Sheet, styles: StyleTable): SavedFields {
  const data: { [name in SheetField]?: unknown } = {}
  const save = <K extends SheetField>(name: K): unknown => TABLE[name].save(sheet[name], styles)
  for (const name of FIELD_NAMES) {
    const saved = save(name)
    if (saved !== undefined) data[name] = saved
  }
  return data as SavedFields
}

/** Gives a new sheet what is usable of a saved record; `styles` is the record's list, read. */
export function loadFields(sheet: Sheet, data: SavedFields, styles: SavedStyles): void {
  const load = <K extends SheetField>(name: K): void => {
    const value = TABLE[name].read(data[name], styles)
    if (value !== undefined) sheet[name] = value
  }
  FIELD_NAMES.forEach(load)
}

/**
 * Has what sheets keep beside their cells follow a movement, all or some of it. What a block or a list changes on other
 * sheets is noted for undo.
 */
export function followInSheets(movement: Movement, names: readonly SheetField[] = FIELD_NAMES): void {
  const { wb } = movement
  for (const own of wb.sheets) {
    const noted: SheetRecords = {}
    followOn(own, movement, own === movement.sheet ? null : noted, names)
    if (hasKeys(noted)) wb.journal?.push({ uid: own.uid, records: noted })
  }
}

const hasKeys = (record: object): boolean => Object.keys(record).length > 0

/** A copy of a field's value that shares nothing which can change. */
export const copyOfField = <T>(value: T): T =>
  (value instanceof Map ? new Map([...value].map(([key, entry]) => [key, copyOf(entry)])) : copyOf(value)) as T

/** The same for one sheet; `noted` gets what its fields held that such a movement changes. */
export function followOn(
  own: Sheet,
  movement: Movement,
  noted: SheetRecords | null = null,
  names: readonly SheetField[] = FIELD_NAMES,
): void {
  const isNoting = noted !== null && movement.onFollow !== undefined
  const follow = <K extends SheetField>(name: K): void => {
    if (isNoting) {
      movement.onFollow = () => {
        noted[name] ??= copyOfField(own[name]) as SheetRecords[K]
      }
    }
    own[name] = TABLE[name].follow(own[name], movement, own)
  }
  names.forEach(follow)
  if (isNoting) movement.onFollow = () => {}
}
