// What a package holds besides cells, formulas and styles. Each feature is a module of its own that
// reads and writes its elements, and a row in one of the two lists here.
import type { SheetData } from '../../workbook/record.ts'
import { drawing } from './drawing/index.ts'
import { autoFilter, filterCriteria } from './filters.ts'
import { keptParts } from './kept/book.ts'
import { keptElements } from './kept/sheet.ts'
import { dataModel } from './model/index.ts'
import { ownItems } from './own-items.ts'
import { pivotTablesAndSlicers, sheetPivots } from './pivot/index.ts'
import type { BookReading, PackageReading, SheetReading } from './reading.ts'
import { advancedFilter } from './sheet/advanced-filter.ts'
import { background } from './sheet/background.ts'
import { conditionalFormats } from './sheet/conditional-formats.ts'
import { controls } from './sheet/controls.ts'
import { embedded } from './sheet/embedded.ts'
import { links } from './sheet/links.ts'
import { merges } from './sheet/merges.ts'
import { notes } from './sheet/notes.ts'
import { outlines } from './sheet/outlines.ts'
import { printSettings } from './sheet/print.ts'
import { protection } from './sheet/protection.ts'
import { scenarios } from './sheet/scenarios.ts'
import { solver } from './sheet/solver.ts'
import { sparklines } from './sheet/sparklines.ts'
import { tables } from './sheet/tables.ts'
import { validations } from './sheet/validations.ts'
import { sheetView } from './sheet/view.ts'
import { customViews, sheetViewsOfViews } from './views.ts'
import { watchedCells, watches } from './watches.ts'
import type { PackageWriting, SheetWriting } from './writing.ts'

/**
 * Elements of the worksheet part that features write, in the order that the format asks for. Those
 * with a prefix are extensions and stand inside `extLst`.
 */
export const SHEET_ELEMENTS = [
  'sheetPr',
  'sheetViews',
  'sheetCalcPr',
  'sheetProtection',
  'protectedRanges',
  'scenarios',
  'autoFilter',
  'sortState',
  'dataConsolidate',
  'customSheetViews',
  'mergeCells',
  'phoneticPr',
  'conditionalFormatting',
  'dataValidations',
  'hyperlinks',
  'printOptions',
  'pageMargins',
  'pageSetup',
  'headerFooter',
  'rowBreaks',
  'colBreaks',
  'customProperties',
  'cellWatches',
  'ignoredErrors',
  'smartTags',
  'drawing',
  'legacyDrawing',
  'legacyDrawingHF',
  'picture',
  'oleObjects',
  'controls',
  'webPublishItems',
  'tableParts',
  'pivotTables',
  'x14:conditionalFormattings',
  'x14:sparklineGroups',
  'x14:slicerList',
  'x15:slicerList',
  'x15:timelineRefs',
  'x14:others',
] as const
export type SheetElement = (typeof SHEET_ELEMENTS)[number]

/** Something that sheets have, such as merged cells or notes. */
export interface SheetFeature {
  /** Takes its elements out of the worksheet part and puts what they say into the sheet's record. */
  read?(sheet: SheetReading): void | Promise<void>
  /**
   * Takes a defined name that belongs to a sheet, such as its print area; true when the name is the
   * feature's. `text` is a formula as people write it, `raw` as the file has it.
   */
  readName?(sheet: SheetData, name: string, text: string, raw: string): boolean
  /** Gives the XML of its elements, "" for none. An extension gives its whole `ext` element. */
  write?: { readonly [element in SheetElement]?: (sheet: SheetWriting) => string }
  /** Gives the `definedName` elements that it keeps with the workbook. */
  writeNames?(sheet: SheetWriting): string
}

/** In the order in which they read; names are written in this order too. */
export const SHEET_FEATURES: readonly SheetFeature[] = [
  sheetView,
  merges,
  autoFilter,
  advancedFilter,
  sheetViewsOfViews,
  protection,
  scenarios,
  watchedCells,
  links,
  conditionalFormats,
  validations,
  printSettings,
  notes,
  drawing,
  controls,
  embedded,
  sparklines,
  background,
  tables,
  solver,
  sheetPivots,
  keptElements,
]

/** Elements of the workbook part that features write, in the order that the format asks for. */
export const BOOK_ELEMENTS = [
  'customWorkbookViews',
  'pivotCaches',
  'x14:pivotCaches',
  'x14:slicerCaches',
  'x15:slicerCaches',
  'x15:pivotCaches',
  'x15:pivotTableReferences',
  'x15:timelineCachePivotCaches',
  'x15:timelineCacheRefs',
  'x15:dataModel',
] as const
export type BookElement = (typeof BOOK_ELEMENTS)[number]

/** Something that the workbook has as a whole, or that needs the finished workbook, such as pivot tables. */
export interface BookFeature {
  /** Runs once the workbook is built and calculated. */
  read?(book: BookReading): void | Promise<void>
  /** Runs before any sheet is written: takes number formats and names, and decides what will be written. */
  prepare?(out: PackageWriting): void
  /** Runs after all sheets: adds parts, and the workbook's relationships to them. */
  addParts?(out: PackageWriting): void
  /** Gives the XML of its elements in the workbook part; the relationships are there by then. */
  write?: { readonly [element in BookElement]?: (out: PackageWriting) => string }
}

/** In the order in which they read and write. */
export const BOOK_FEATURES: readonly BookFeature[] = [
  outlines,
  filterCriteria,
  dataModel,
  pivotTablesAndSlicers,
  customViews,
  watches,
  ownItems,
  keptParts,
]

export type { BookReading, PackageReading, PackageWriting, SheetReading, SheetWriting }
