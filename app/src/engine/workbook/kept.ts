// What a file held and the program has no record for, as it was read: parts of a package, and elements with the parts
// that they refer to. It is plain data that travels with the record it belongs to, so undo, copies and saved files
// carry it like anything else.
import { sameRect } from '../core/rects.ts'
import type { Rect, SheetRef, Style } from '../types.ts'
import type { Movement } from './movement.ts'
import { isCol, isRecord, isRect, isRow } from './plain-data.ts'
import type { ForeignRecord } from './records.ts'
import { savedStyle } from './saved-style.ts'
import type { Sheet } from './sheet.ts'

export interface KeptPart {
  /** Its path in the package that it came with. */
  path: string
  /** Its content type. */
  type: string
  /** The text of a part that names cells or other things that may change. */
  text?: string
  /** The bytes of any other part as they were packed, as base64, and what the archive says of them. */
  packed?: { data: string; method: number; crc: number; size: number }
  /** New bytes, only while the part is written. */
  bytes?: Uint8Array
  rels?: KeptRelationship[]
}

/** What a part or element refers to by an id: another part, or an address outside of the package. */
export interface KeptRelationship {
  id: string
  /** A part names it by this id, too. */
  isFixed?: true
  type: string
  address?: string
  part?: KeptPart
}

export interface KeptElement {
  /** The element with the namespaces that it needs. */
  xml: string
  rels: KeptRelationship[]
}

/**
 * A chart as its file has it. Of each reference in it stands here what it means now: the place of one that the chart's
 * record has too among `ownReferences`, other cells, or null for what names no cells.
 */
export interface KeptChart {
  part: KeptPart
  refs: (number | SheetRef | null)[]
  /** What the record said when it was read, without its place and its references. */
  said: string
  /** The same without its series, and for each series alone: those of pivot tables come and go. */
  around?: string
  series?: string[]
  /** The record as it was read, to tell what was edited since. */
  was?: ForeignRecord
}

/** An element of a drawing. `said` and the size are those of its object's record when it was read. */
export interface KeptObject {
  element: KeptElement
  said: string
  /** The same without what it is called. */
  look?: string
  /** The record as it was read, to tell what was edited since; shapes have it. */
  was?: ForeignRecord
  /** Where the links of the object and its members led, in their order. */
  links?: string[]
  /** Attributes that say what a program must know to show it; others pass it by. */
  requires?: string
  w: number
  h: number
}

/** An element of a sheet that no feature reads. */
export interface KeptSheetElement {
  /** Its name; that of an extension begins with "ext". */
  name: string
  element: KeptElement
  /** The areas that its attributes name, attribute by attribute. */
  areas: (Rect | null)[][]
  /** What the record of its feature said when it was read. */
  said?: string
}
/** Sizes as a file gives them, in points and characters, by the pixels that they are here. */
export interface ExactSizes {
  heights: { [pixels: string]: string }
  widths: { [pixels: string]: string }
}

/** What a sheet keeps of its part. */
export interface KeptSheet {
  elements: KeptSheetElement[]
  /** Parts that the sheet refers to without naming them, such as queries that fill its cells. */
  rels?: KeptRelationship[]
  /** Conversations about cells, with the cell of each remark. */
  threads?: { rel: KeptRelationship; cells: (Rect | null)[] }
  /** Attributes of its view and sizes, and elements of its properties, that say more than the program knows. */
  view?: string
  /** The selected areas, where those are more than one cell. */
  selection?: string
  /** Rows and columns that were scrolled away above and beside frozen ones, which are frozen with them here. */
  above?: { top: number; left: number; rows: number; cols: number }
  sizes?: string
  exact?: ExactSizes
  properties?: string
  /** The part of a chart sheet, which shows here as a sheet without cells. */
  chartSheet?: KeptPart
}

/** The tables of a styles part, with the text of each entry. */
export interface KeptStyles {
  tables: {
    fonts: string[]
    fills: string[]
    borders: string[]
    cellStyleXfs: string[]
    cellXfs: string[]
    cellStyles: string[]
  }
  /** Number formats with their numbers. */
  formats: [id: number, code: string][]
  /** What each cell format is here. */
  looks: (Style | null)[]
  /** Elements behind the tables. */
  more: string
  /** Pixels of a digit in the font of the Normal style. */
  digit?: number
  /** What the workbook's theme and cell styles said when they were read. */
  said: string
}

/** What the workbook as a whole keeps of its file. */
export interface KeptBook {
  /** Other workbooks with the values that they had, in the order of the numbers by which formulas call them. */
  links: (KeptPart | null)[]
  /** Parts that belong to the workbook, or to the package around it, without being named anywhere. */
  rels: KeptRelationship[]
  packageRels: KeptRelationship[]
  /** What the macro project refers to: signatures, which hold as long as it stays as it is. */
  macroRels?: KeptRelationship[]
  /** The theme's part, and what the workbook's theme said when it was read. */
  theme?: { part: KeptPart; said: string }
  /** Table styles that people made, and by their numbers the formats that they use. */
  tableStyles?: { xml: string; formats: { [id: string]: string } }
  styles?: KeptStyles
  /** The same under the theme that the workbook got last; undoing that brings the first ones back. */
  themedStyles?: KeptStyles
  /** What cells have besides their values: pictures, and records of data types. */
  metadata?: string
  /** Attributes of the workbook's elements that the program has no setting for, by the names of those. */
  settings?: { [element: string]: string }
  /** How texts are read aloud, as the elements of shared texts say it. */
  readings?: [text: string, xml: string][]
  /** The file counts days from 1904: other workbooks that read it do the same. */
  from1904?: true
}

export const isKeptPart = (data: unknown): data is KeptPart =>
  isRecord(data) &&
  typeof data.path === 'string' &&
  typeof data.type === 'string' &&
  (typeof data.text === 'string' || (isRecord(data.packed) && typeof data.packed.data === 'string')) &&
  (data.rels === undefined || isRelationships(data.rels))

const isRelationships = (data: unknown): data is KeptRelationship[] =>
  Array.isArray(data) &&
  data.every(
    rel =>
      isRecord(rel) &&
      typeof rel.id === 'string' &&
      typeof rel.type === 'string' &&
      (typeof rel.address === 'string' || isKeptPart(rel.part)),
  )

const isSheetElement = (data: unknown): data is KeptSheetElement =>
  isRecord(data) &&
  typeof data.name === 'string' &&
  isKeptElement(data.element) &&
  Array.isArray(data.areas) &&
  data.areas.every(areas => Array.isArray(areas) && areas.every(area => area === null || isRect(area)))

/** Whether a sheet is a chart sheet in files: nothing but a chart was put there. */
export const isChartSheet = ({ kept, cells, charts }: Sheet): boolean =>
  kept?.chartSheet !== undefined && cells.size === 0 && charts.length > 0

const exactSizes = (data: unknown): { [pixels: string]: string } =>
  isRecord(data)
    ? Object.fromEntries(Object.entries(textsIn(data)).filter(([, size]) => /^\d+(\.\d+)?$/.test(size)))
    : {}

const isAbove = (data: unknown): data is KeptSheet['above'] & {} =>
  isRecord(data) && isRow(data.top) && isCol(data.left) && isRow(data.rows) && isCol(data.cols)

/** The usable part of what a saved sheet keeps. */
export function keptSheet(data: unknown): KeptSheet | undefined {
  if (!isRecord(data)) return undefined
  const { elements, chartSheet, rels, threads, view, selection, above, sizes, exact, properties } = data
  return {
    elements: Array.isArray(elements) ? elements.filter(isSheetElement) : [],
    ...(isKeptPart(chartSheet) && { chartSheet }),
    ...(isRelationships(rels) && { rels }),
    ...(isRecord(threads) &&
      isRelationships([threads.rel]) &&
      Array.isArray(threads.cells) && { threads: { rel: threads.rel as KeptRelationship, cells: threads.cells } }),
    ...(typeof view === 'string' && { view }),
    ...(typeof selection === 'string' && { selection }),
    ...(isAbove(above) && { above }),
    ...(typeof sizes === 'string' && { sizes }),
    ...(isRecord(exact) && { exact: { heights: exactSizes(exact.heights), widths: exactSizes(exact.widths) } }),
    ...(typeof properties === 'string' && { properties }),
  }
}

/** Under this name a sheet keeps all areas that its file prints, of which `printArea` is the first. */
export const PRINT_AREAS = 'printAreas'

/** The areas that were chosen for printing: all those of the file, unless another one was set since. */
export function chosenAreas({ printArea, kept }: Sheet): Rect[] {
  if (!printArea) return []
  const [all = []] = kept?.elements.find(({ name }) => name === PRINT_AREAS)?.areas ?? []
  const areas = all.filter(area => area !== null)
  return areas[0] && sameRect(areas[0], printArea) ? areas : [printArea]
}

/**
 * The same with other print areas, for where `printArea` changes without being set by the user: the further ones stay.
 */
export const withPrintAreas = (kept: KeptSheet | null, change: (area: Rect) => Rect | null): KeptSheet | null =>
  kept?.elements.some(({ name }) => name === PRINT_AREAS)
    ? {
        ...kept,
        elements: kept.elements.map(element =>
          element.name === PRINT_AREAS
            ? { ...element, areas: element.areas.map(areas => areas.map(area => area && change(area))) }
            : element,
        ),
      }
    : kept

/** Has the areas in kept elements follow cells that moved. */
export const moveKept = (kept: KeptSheet | null, movement: Movement): KeptSheet | null =>
  kept && {
    ...kept,
    ...(kept.threads && {
      threads: { ...kept.threads, cells: kept.threads.cells.map(cell => cell && movement.rect(cell)) },
    }),
    elements: kept.elements.map(element => ({
      ...element,
      areas: element.areas.map(areas => areas.map(area => area && movement.rect(area))),
    })),
  }

const textsIn = (data: { [name: string]: unknown }): { [name: string]: string } =>
  Object.fromEntries(Object.entries(data).filter((entry): entry is [string, string] => typeof entry[1] === 'string'))

const STYLE_TABLES = ['fonts', 'fills', 'borders', 'cellStyleXfs', 'cellXfs', 'cellStyles'] as const
const isTexts = (data: unknown): boolean => Array.isArray(data) && data.every(text => typeof text === 'string')

function keptStyles(data: unknown): KeptStyles | undefined {
  if (!isRecord(data) || !isRecord(data.tables) || typeof data.more !== 'string') return undefined
  const { tables, formats, looks } = data
  const isWhole =
    STYLE_TABLES.every(name => isTexts(tables[name])) &&
    Array.isArray(looks) &&
    Array.isArray(formats) &&
    formats.every(format => Array.isArray(format) && typeof format[0] === 'number' && typeof format[1] === 'string')
  return isWhole
    ? { ...(data as unknown as KeptStyles), looks: looks.map(look => savedStyle(look) ?? null) }
    : undefined
}

const isReading = (data: unknown): data is [text: string, xml: string] =>
  Array.isArray(data) && data.length === 2 && data.every(text => typeof text === 'string')

/** The usable part of a saved record. */
export function keptBook(data: unknown): KeptBook | undefined {
  if (!isRecord(data)) return undefined
  const { links, rels, packageRels, theme, tableStyles, metadata } = data
  const styles = keptStyles(data.styles)
  const themedStyles = keptStyles(data.themedStyles)
  return {
    links: Array.isArray(links) ? links.map(part => (isKeptPart(part) ? part : null)) : [],
    rels: isRelationships(rels) ? rels : [],
    packageRels: isRelationships(packageRels) ? packageRels : [],
    ...(isRecord(theme) && isKeptPart(theme.part) && { theme: { part: theme.part, said: String(theme.said) } }),
    ...(isRecord(tableStyles) &&
      typeof tableStyles.xml === 'string' && {
        tableStyles: {
          xml: tableStyles.xml,
          formats: isRecord(tableStyles.formats) ? textsIn(tableStyles.formats) : {},
        },
      }),
    ...(styles && { styles }),
    ...(themedStyles && { themedStyles }),
    ...(typeof metadata === 'string' && { metadata }),
    ...(isRelationships(data.macroRels) && { macroRels: data.macroRels }),
    ...(isRecord(data.settings) && { settings: textsIn(data.settings) }),
    ...(Array.isArray(data.readings) && { readings: data.readings.filter(isReading) }),
    ...(data.from1904 === true && { from1904: true }),
  }
}

export const isKeptElement = (data: unknown): data is KeptElement =>
  isRecord(data) && typeof data.xml === 'string' && isRelationships(data.rels)

export const isKeptObject = (data: unknown): data is KeptObject =>
  isRecord(data) &&
  isKeptElement(data.element) &&
  typeof data.said === 'string' &&
  [data.w, data.h].every(size => typeof size === 'number')

export const isKeptChart = (data: unknown): data is KeptChart =>
  isRecord(data) && isKeptPart(data.part) && Array.isArray(data.refs) && typeof data.said === 'string'
