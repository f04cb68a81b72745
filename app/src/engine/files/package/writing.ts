// What the writers of one package share: the parts made so far, the tables that all of them refer to,
// the numbers of parts, and those that are carried on from the file that was opened.
import type { Rect, Table } from '../../types.ts'
import type { Selection } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { ContentTypes } from './content-types.ts'
import { countsFrom1904 } from './days-1904.ts'
import { mayBeArea, type NameLookup } from './formula.ts'
import { KeptParts } from './kept/carried-parts.ts'
import { goesBack, sheetsToWrite } from './model/kept.ts'
import { OWN_ITEMS } from './own-items.ts'
import type { PivotJobs } from './pivot/jobs.ts'
import { RelationshipList } from './relationships.ts'
import type { PivotZone } from './sheet/cells-xml.ts'
import { tableCells } from './sheet/table-cells.ts'
import { StringPool } from './strings.ts'
import { standingStyles } from './styles/keep.ts'
import { StylePools } from './styles/pools.ts'
import type { ZipEntry } from './zip.ts'

export interface WritingOptions {
  /** Place of the active sheet. */
  activeIndex?: number
  /** Selections by sheet number. */
  selections?: ReadonlyMap<number, Selection>
  /** Name of the person who saves. */
  author?: string
  /** Renders a drawing object as a PNG picture, given as a data URL. */
  iconPng?: ((object: unknown) => string | null) | undefined
  /** The package may hold macros. */
  macros?: boolean
  /** Told, in a sentence each, what the file can't hold of the workbook. */
  onLoss?: ((sentence: string) => void) | undefined
  /** Told how much is written, from 0 to 1, and awaited each time: the window paints meanwhile. */
  progress?: ((done: number) => unknown) | undefined
}

/** A part of the package: an entry of the archive. */
export type Part = ZipEntry

/** A picture as it is stored. */
export interface Media {
  /** Extension without its dot: png, jpeg, … */
  ext: string
  bytes: Uint8Array
}

/** Parts that are numbered through the whole package. */
export type NumberedPart = 'image' | 'ink' | 'file' | 'drawing' | 'chart' | 'chartEx' | 'table' | 'slicer' | 'timeline'

export class PackageWriting {
  readonly wb: Workbook
  readonly options: WritingOptions
  readonly parts: Part[] = []
  readonly contentTypes = new ContentTypes()
  readonly styles: StylePools
  readonly strings: StringPool
  /** `definedName` elements, in the order they are written. */
  readonly names: string[] = []
  /** Relationships of the workbook part. */
  readonly rels = new RelationshipList()
  /** Numbers of the workbook's tables, from 1 in tab order. */
  readonly tableNumbers: ReadonlyMap<Table, number>
  /** The sheets that are written, in tab order. */
  readonly sheets: readonly Sheet[]
  /** Where pivot tables that are written as such have put their cells. */
  readonly pivotZones = new Map<Sheet, PivotZone[]>()
  /** Pivot tables, slicers and timelines that are written as such. */
  pivotJobs: PivotJobs = {
    caches: [],
    pivots: [],
    back: { tables: [], caches: [] },
    own: new Set(),
    controls: new Map(),
  }
  /** Days count from 1904 in the file. */
  readonly from1904: boolean
  /** The data model of another program is written as it was read, and with it what reads it. */
  readonly modelGoesBack: boolean
  /** The package gets a macro project. */
  hasMacros = false
  /** Some formula spills: the package explains what its mark means. */
  spills = false
  /** Parts of the file that the workbook came with. */
  readonly kept: KeptParts = new KeptParts(this)
  private readonly counters = new Map<string, number>()
  private readonly sheetNames: ReadonlySet<string>
  private readonly tableNames: ReadonlySet<string>
  /** Pictures by their format and length: a logo that stands on every sheet is stored once. */
  private readonly pictures = new Map<string, { name: string; bytes: Uint8Array }[]>()

  constructor(wb: Workbook, options: WritingOptions) {
    this.wb = wb
    this.strings = new StringPool(wb.kept?.readings)
    this.options = options
    this.from1904 = countsFrom1904(wb)
    this.modelGoesBack = goesBack(wb)
    this.sheets = sheetsToWrite(wb, this.modelGoesBack)
    this.sheetNames = new Set(wb.sheets.map(({ name }) => name.toLowerCase()))
    this.tableNames = new Set(wb.allTables().map(({ t }) => t.name.toLowerCase()))
    this.styles = new StylePools(wb.theme.fonts.minor, commonSize(wb), standingStyles(wb))
    this.tableNumbers = new Map(wb.allTables().map(({ t }, i) => [t, i + 1]))
  }

  /** Place of the sheet that shows when the file is opened; never that of a hidden one. */
  get activeTab(): number {
    const isShown = (sheet: Sheet | undefined): boolean => !!sheet && !sheet.hidden && !sheet.veryHidden
    const { activeIndex = -1 } = this.options
    return isShown(this.sheets[activeIndex]) ? activeIndex : Math.max(0, this.sheets.findIndex(isShown))
  }
  /** What the formulas of a sheet see of the workbook's names; null for formulas that belong to no sheet. */
  namesFor(sheet: Sheet | null): NameLookup {
    const { wb, sheetNames, tableNames } = this
    return {
      hasSheet: name => sheetNames.has(name.toLowerCase()),
      hasTable: name => tableNames.has(name.toLowerCase()),
      isDefined: name => wb.getName(name, sheet) !== null,
      isArea: name => {
        const defined = wb.getName(name, sheet)
        return defined !== null && mayBeArea(defined.ast)
      },
    }
  }
  /** The same for the formulas of a rule over some cells, written for a row. Readers add no "@" in them. */
  ruleNamesFor(sheet: Sheet, ranges: readonly Rect[], row: number): NameLookup {
    return {
      ...this.namesFor(sheet),
      isArea: () => false,
      cellsOf: sref => tableCells(sref, sheet, ranges, row),
    }
  }
  /** Whether a pivot table of that name is written as one. */
  hasPivot(name: string): boolean {
    const { pivots, back } = this.pivotJobs
    return pivots.some(({ pivot }) => pivot.name === name) || back.tables.some(table => table.name === name)
  }
  /** Adds a part; with a content type unless its extension says enough. */
  addPart(name: string, data: Part['data'], contentType?: string): void {
    this.parts.push({ name, data })
    if (contentType) this.contentTypes.add(name, contentType)
  }
  /** Adds the relationships of the part at `name`, if it has any. */
  addRelationships(name: string, rels: RelationshipList): void {
    const slash = name.lastIndexOf('/') + 1
    if (rels.list.length > 0) this.addPart(`${name.slice(0, slash)}_rels/${name.slice(slash)}.rels`, rels.toXml())
  }
  /** The next number of a kind of part, from 1. */
  next(kind: NumberedPart): number {
    return this.count(kind, 0)
  }
  private count(word: string, taken: number): number {
    const n = (this.counters.get(word) ?? taken) + 1
    this.counters.set(word, n)
    return n
  }
  /** A name for a kept part that had this one elsewhere: it gets a number that no other part has. */
  freeName(path: string): string {
    const [, folder = '', word = '', digits, extension = ''] = /^(.*\/)?(.*?)(\d*)(\.\w+)?$/.exec(path) ?? []
    if (!digits && !this.parts.some(({ name }) => name === path)) return path
    return `${folder}${word}${this.count(word, this.takenNumbers(word))}${extension}`
  }
  /** Numbers up to this one belong to parts of a kind that the program makes itself. */
  private takenNumbers(word: string): number {
    const { wb, sheets, pivotJobs } = this
    if (/^(?:comments|vmlDrawing)$/.test(word)) return sheets.length
    if (/^item(?:Props)?$/.test(word)) return OWN_ITEMS
    if (/^pivot/.test(word)) return wb.sheets.reduce((sum, { pivots }) => sum + pivots.length, 0)
    return /Cache$/.test(word) ? pivotJobs.controls.size : 0
  }
  /** Stores a picture and gives the id by which the part with these relationships refers to it. */
  addMedia(rels: RelationshipList, { ext, bytes }: Media): string {
    const kind = `${ext} ${bytes.length}`
    const alike = this.pictures.get(kind) ?? []
    this.pictures.set(kind, alike)
    let picture = alike.find(known => known.bytes.every((byte, i) => byte === bytes[i]))
    if (!picture) {
      picture = { name: `image${this.next('image')}.${ext}`, bytes }
      alike.push(picture)
      this.addPart(`xl/media/${picture.name}`, bytes)
      this.contentTypes.addPicture(ext)
    }
    return rels.add('image', `../media/${picture.name}`)
  }
  /** Stores an ink drawing and gives its id likewise. */
  addInk(rels: RelationshipList, xml: string): string {
    const name = `ink${this.next('ink')}.xml`
    this.addPart(`xl/ink/${name}`, xml, 'application/inkml+xml')
    return rels.add('customXml', `../ink/${name}`)
  }
}

/** The size of texts without any format, when all sheets agree on one. */
function commonSize({ sheets }: Workbook): number | undefined {
  const [size, ...others] = new Set(sheets.map(({ allStyle }) => allStyle?.size))
  return others.length === 0 ? size : undefined
}

/** One sheet while its part is written. */
export interface SheetWriting {
  out: PackageWriting
  sheet: Sheet
  /** Place among the sheets, from 0. Its part is sheet<index + 1>.xml. */
  index: number
  /** Relationships of the worksheet part. */
  rels: RelationshipList
}
