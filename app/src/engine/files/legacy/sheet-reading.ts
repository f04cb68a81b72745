// What the readers of one sheet share: its record, which they fill, and what only the whole sheet can tell.
import type { FilterCriterion } from '../../types.ts'
import type { SheetData } from '../../workbook/record.ts'
import type { ForeignRecord } from '../../workbook/records.ts'
import { RowSet } from '../../workbook/row-set.ts'
import type { CellReader } from './cells.ts'
import type { RuleBlock } from './conditions.ts'
import type { ObjectEntry, ObjectText } from './drawing/object-records.ts'
import type { Globals } from './globals.ts'
import type { Fields, RecordWalk } from './records.ts'
import type { ReadValidation } from './validations.ts'

export class SheetReading {
  readonly data: SheetData
  readonly cells: CellReader
  readonly globals: Globals
  /** Number of the sheet in the file, from 0. */
  readonly index: number
  /** Columns of which the file has told size and format. */
  readonly knownColumns = new Set<number>()
  /** Bytes of its records. */
  size = 0
  /** Rows that the file says show, and whether it hides all others. */
  readonly shownRows = new RowSet()
  hidesOthers = false
  /** Some of its rows are hidden by a filter. */
  isFiltered = false
  /** What the columns of its filter are filtered by, from its first one; null for what the program has not. */
  readonly criteria = new Map<number, FilterCriterion | null>()
  /** First visible row and column of the window. */
  topLeft = { top: 0, left: 0 }
  isFrozen = false
  /** Number of the pane that the keyboard was in; 3 is the upper left or only one. */
  activePane = 3
  /** Notes by the number of the object that holds their text. */
  readonly notes: { r: number; c: number; object: number; author: string }[] = []
  /** Objects in the order of their shapes in the drawing, and their texts by their numbers. */
  readonly objects: ObjectEntry[] = []
  readonly texts = new Map<number, ObjectText>()
  /** The pieces of the sheet's drawing. */
  readonly drawing: Uint8Array[] = []
  /** Where the records of charts begin in the stream, and the places of their objects. */
  readonly charts: { start: number; object: number }[] = []
  readonly links: { r1: number; r2: number; c1: number; c2: number; url: string }[] = []
  readonly rules: RuleBlock[] = []
  /** Those of the older kind by their numbers. */
  readonly blocks = new Map<number, RuleBlock>()
  readonly validations: ReadValidation[] = []
  readonly lock: Lock = { isOn: false, objects: false, scenarios: false, password: 0, allowed: null }
  readonly page: PageValues = { margins: {}, setup: null, fits: false, options: {} }

  constructor(data: SheetData, cells: CellReader, globals: Globals, index: number) {
    this.data = data
    this.cells = cells
    this.globals = globals
    this.index = index
  }
}

/** What the records say of protection, until all are read. */
export interface Lock {
  isOn: boolean
  objects: boolean
  scenarios: boolean
  /** Digest of the password; 0 without one. */
  password: number
  /** What a protected sheet still allows, where the file says so. */
  allowed: { [name: string]: boolean } | null
}

/** What the records say of printing, until all are read. */
export interface PageValues {
  margins: { [edge: string]: number }
  setup: Fields | null
  fits: boolean
  options: ForeignRecord
}

/** Readers of records by their numbers. */
export type RecordReaders = readonly (readonly [
  type: number,
  read: (fields: Fields, sheet: SheetReading, walk: RecordWalk) => unknown,
])[]
