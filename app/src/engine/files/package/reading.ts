// What the readers of one package share: its parts by path, the tables that all parts refer to, and
// the warnings that the person sees in the end. Readers of sheet features get a `SheetReading` and
// fill the sheet's record; readers that need the finished workbook get a `BookReading`.

import type { Warnings } from '../../core/warnings.ts'
import type { XmlNode } from '../../core/xml.ts'
import type { Node } from '../../types.ts'
import type { SheetData, WorkbookData } from '../../workbook/record.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { UnpackBeside } from './arriving-part.ts'
import type { SlicerAnchor } from './drawing/index.ts'
import type { FileModel } from './model/index.ts'
import type { StyleTables } from './styles/tables.ts'
import type { PackedData } from './zip.ts'

/** Where a part points to. */
export interface Relationship {
  /** Path of the part inside the package; for any other target its address as written. */
  target: string
  /** Address of the kind of relationship; its last word tells the kinds apart. */
  type: string
  /** It leads to no part: out of the package, or with "#" to a place in the workbook. */
  external: boolean
}
/** Relationships of one part by their id. */
export type Relationships = ReadonlyMap<string, Relationship>

/** A formula whose cell kept its saved value, because it reads another workbook. */
export interface ExternalCell {
  /** Number of the other workbook among the package's external references, from 1. */
  n: number
  sheet: string
  r: number
  c: number
  /** The cell that it shows, when the formula is nothing but that; else null. */
  srcSheet: string | null
  ref: string | null
}

export interface PackageReading {
  /** Text of a part; null when the package has no such part. A leading "/" does not matter. */
  get(path: string): string | null
  getBin(path: string): Uint8Array | null
  /** A part as it is packed, to be carried on. */
  packed(path: string): PackedData | null
  /** The content type of a part. */
  typeOf(path: string): string
  /** Relationships of a part; an empty map when it has none. */
  relsOf(path: string): Relationships
  /** Texts of cells that refer to the shared table. */
  sst: readonly string[]
  /** Of those in which words have formats of their own, the inside of their elements. */
  formatted: ReadonlyMap<number, string>
  /** How plain texts are read aloud. */
  readings?: ReadonlyMap<string, string> | undefined
  /** Cell formats and differential formats by their number in the package. */
  st: StyleTables
  /** Colour of a `color`, `fgColor`, `bgColor` or `tabColor` element: "#" and six lower-case digits, or null. */
  color(element: XmlNode | undefined): string | null
  /** Dates count from 1904. Cells are converted already. */
  date1904: boolean
  /** Colours of the theme by the names that drawings use (bg1, tx1, accent1, …): six digits without "#". */
  themeMap: ReadonlyMap<string, string>
  /** Sentences that tell what was lost; one that is added twice stands once. */
  warnings: Warnings
  /** Further sentences, about what is kept in the file though it can't be used here, or reads differently now. */
  remarks: Set<string>
  /** Sheets and tables that were read. Damaged files name one over and over: it belongs where it was named first. */
  taken: Set<string>
  /** What is wrong with the file itself, each as the end of "This file is damaged: …". */
  damage: Set<string>
  extLinks: ExternalCell[]
}

/** What only the readers that run after loading need of a sheet. */
export interface SheetExtras {
  /** `sheetId` of the workbook part. */
  sheetId: string
  /** The sheet's `autoFilter` element, when it has one. */
  afSpec?: XmlNode
  /** `customSheetView` elements. */
  csv?: XmlNode[]
  /** Cells of the sheet whose values stay in view. */
  watched?: CellPos[]
  /** Paths of the sheet's pivot table, slicer and timeline parts. */
  pivots: string[]
  slicerParts: string[]
  timelineParts: string[]
  /** Per table, in the order of the sheet's tables: its number and its columns' in the file, and its filter. */
  tables: TableExtras[]
  /** Places of slicers and timelines in the sheet's drawing. */
  slicerAnchors?: SlicerAnchor[]
}
export interface TableExtras {
  id: string
  colIds: number[]
  /** What the table's columns calculate, as its first record has it; null where people type. */
  formulas: (Node | null)[]
  /** The table's `autoFilter` element, when it has one. */
  spec?: XmlNode
}

export interface SheetReading extends PackageReading {
  name: string
  /** The worksheet part without its rows, and its text. */
  part: XmlNode
  source: string
  /** Relationships of the worksheet part. */
  rels: Relationships
  /** The sheet's record; cells, columns and rows are in it before any feature reads. */
  data: SheetData
  extra: SheetExtras
}

/** For readers that run once the workbook is built and calculated. */
export interface BookReading extends PackageReading {
  wb: Workbook
  record: WorkbookData
  /** The workbook part, and its relationships. */
  part: XmlNode
  rels: Relationships
  /** One per sheet of the workbook, in the same order. */
  extras: SheetExtras[]
  /** Texts of the names that belong to custom views: by lower-case name, "|" and the sheet's name. */
  viewNames: ReadonlyMap<string, string>
  /** The data model of another program, once it has been read. */
  model?: FileModel
}

/** Progress of reading: the sheet that is read (from 1), how many there are, and the part of it that is done. */
export type ReadingProgress = { sheet: number; sheets: number; done: number } | { phase: 'calc' }
export interface ReadingOptions {
  /** Awaited each time: the window paints meanwhile. What it throws ends the reading. */
  progress?: ((report: ReadingProgress) => unknown) | undefined
  /** Unpacks large worksheets while others, and their own first rows, are read. The result is the same. */
  unpackBeside?: UnpackBeside | undefined
}

/** Whether a flag attribute is set. */
export const isOn = (text: string | undefined): boolean => text === '1' || text === 'true'
/** Whether a flag that is on by itself is switched off. */
export const isOff = (text: string | undefined): boolean => text === '0' || text === 'false'

/** The first relationship of a kind, by the last word of its type. */
export function relationshipOf(rels: Relationships, kind: string): Relationship | undefined {
  for (const rel of rels.values()) if (rel.type.endsWith(`/${kind}`)) return rel
  return undefined
}
