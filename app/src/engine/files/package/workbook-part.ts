// The workbook part lists the sheets and keeps what belongs to the whole workbook: names, protection,
// how it calculates, and links to other workbooks. Read here; written in write.ts.
import { solverFromNames } from '../../analysis/solver/names.ts'
import { parse as parseFormula } from '../../parser/index.ts'
import type { SavedName, SheetData } from '../../workbook/record.ts'
import type { ForeignRecord, LinkRecord } from '../../workbook/records.ts'
import { kid, kids, textOf, type XmlNode } from '../../xml.ts'
import { SHEET_FEATURES } from './features.ts'
import { fromExcelFormula, mayBeArea, type NameLookup } from './formula.ts'
import { unescapedAddress } from './parts.ts'
import { type ExternalCell, isOn, type PackageReading, type Relationships } from './reading.ts'

// ---- sheets ----

export interface SheetEntry {
  name: string
  sheetId: string
  state: string
  /** Path of the worksheet part; null for sheets of other kinds, and where the file doesn't tell. */
  path: string | null
  /** It is a chart sheet or the like. */
  isOther: boolean
}

/** All sheets in tab order, those of other kinds included. */
export function sheetEntries(part: XmlNode, rels: Relationships): SheetEntry[] {
  return kids(kid(part, 'sheets'), 'sheet').map(({ attrs }) => {
    const rel = rels.get(attrs.get('id') ?? '')
    return {
      name: attrs.get('name') ?? '',
      sheetId: attrs.get('sheetId') ?? '',
      state: attrs.get('state') ?? 'visible',
      path: rel?.type.endsWith('/worksheet') ? rel.target : null,
      isOther: rel !== undefined && !rel.type.endsWith('/worksheet'),
    }
  })
}

/** Place of the active sheet among those that were read; the first visible one when it can't be shown. */
export function activeSheet(part: XmlNode, read: readonly (SheetData | null)[]): number {
  const wanted = read[Number(kid(kid(part, 'bookViews'), 'workbookView')?.attrs.get('activeTab') ?? 0)]
  const sheets = read.filter(sheet => sheet !== null)
  const place = wanted ? sheets.indexOf(wanted) : -1
  return place >= 0 && !sheets[place]!.hidden
    ? place
    : Math.max(
        0,
        sheets.findIndex(sheet => !sheet.hidden),
      )
}

// ---- names ----

interface NameEntry {
  name: string
  raw: string
  /** The formula as people write it. */
  text: string
  comment: string
  hidden: boolean
  /** Name of the sheet that it belongs to; null for the workbook. */
  scope: string | null
}

const OF_A_VIEW = /^Z_[\da-f_]+_\.wvu\./i
const OF_SOLVER = /^solver_/i
const OF_A_CACHE = /^(Slicer|NativeTimeline)_/i
const BUILT_IN = /^_xlnm\./i
const WORD = /[\p{L}_\\][\p{L}\p{N}_.\\]*/gu

const unreadableNames = ({ length, 0: first }: readonly string[]): string =>
  length === 1
    ? `The name "${first}" uses a formula Quintabel can't read yet and was skipped.`
    : `${length} names, "${first}" among them, use formulas Quintabel can't read yet and were skipped.`

/** The defined names of a package. Some of them are settings of sheets, kept as names. */
export class NameReader {
  private readonly entries: NameEntry[]
  private readonly hidden: ReadonlySet<string>
  /** Hidden names that some formula uses. */
  private readonly used = new Set<string>()
  private readonly areas: ReadonlySet<string>
  /** Texts of the names that belong to custom views: by lower-case name, "|" and the sheet's name. */
  readonly viewNames = new Map<string, string>()

  constructor(part: XmlNode, sheets: readonly SheetEntry[]) {
    this.entries = kids(kid(part, 'definedNames'), 'definedName').map(node => {
      const { attrs } = node
      const raw = textOf(node)
      const place = attrs.get('localSheetId')
      return {
        name: attrs.get('name') ?? '',
        raw,
        text: fromExcelFormula(raw),
        comment: attrs.get('comment') ?? '',
        hidden: isOn(attrs.get('hidden')),
        scope: place === undefined ? null : (sheets[Number(place)]?.name ?? ''),
      }
    })
    const keys = (some: readonly NameEntry[]): Set<string> => new Set(some.map(({ name }) => name.toLowerCase()))
    this.hidden = keys(this.entries.filter(({ hidden, name }) => hidden && !BUILT_IN.test(name)))
    this.areas = keys(this.entries.filter(({ text }) => isAreaText(text)))
    const defined = keys(this.entries)
    this.lookup = {
      isDefined: name => defined.has(name.toLowerCase()),
      isArea: name => this.areas.size > 0 && this.areas.has(name.toLowerCase()),
    }
    const lost = keys(this.entries.filter(({ name, text }) => !BUILT_IN.test(name) && !parses(text)))
    if (lost.size > 0) this.lookup.isLost = name => lost.has(name.toLowerCase())
  }

  /** What formulas see of the names. */
  readonly lookup: NameLookup

  /** To be told of every formula, when some names are kept only if they are used. */
  get onFormula(): ((text: string) => void) | undefined {
    if (this.hidden.size === 0) return undefined
    return text => {
      for (const [word] of text.matchAll(WORD)) {
        const key = word.toLowerCase()
        if (this.hidden.has(key)) this.used.add(key)
      }
    }
  }

  /** Gives the sheets what is theirs, and returns the names that people know as names. */
  read(sheets: readonly SheetData[], warnings: Set<string>): SavedName[] {
    const byName = new Map(sheets.map(sheet => [sheet.name.toLowerCase(), sheet]))
    const solver = new Map<SheetData, Map<string, string>>()
    const names: SavedName[] = []
    const unreadable: string[] = []
    this.noteOtherUses(sheets)
    for (const entry of this.entries) {
      const { name, raw, text, scope, comment } = entry
      const sheet = scope === null ? undefined : byName.get(scope.toLowerCase())
      if (OF_A_VIEW.test(name)) {
        if (scope !== null) this.viewNames.set(`${name.toLowerCase()}|${scope}`, raw)
      } else if (OF_SOLVER.test(name)) {
        const texts = (sheet && solver.get(sheet)) ?? new Map<string, string>()
        if (sheet) solver.set(sheet, texts.set(name.toLowerCase(), raw))
      } else if (OF_A_CACHE.test(name) && /^#N\/A$/i.test(raw.trim())) {
        // Made again when the workbook is written.
      } else if (sheet && SHEET_FEATURES.some(({ readName }) => readName?.(sheet, name, text, raw))) {
        // A setting of the sheet.
      } else if (!BUILT_IN.test(name) && this.isKept(entry)) {
        if (parses(text)) names.push({ name, formula: text, sheet: scope, comment })
        else unreadable.push(name)
      }
    }
    if (unreadable.length > 0) warnings.add(unreadableNames(unreadable))
    for (const [sheet, texts] of solver) {
      const model = solverFromNames(texts)
      if (model) sheet.solver = { ...model }
    }
    return names
  }

  private isKept({ hidden, name }: NameEntry): boolean {
    return !hidden || this.used.has(name.toLowerCase())
  }

  /** Conditional formats, validations and other names use hidden names, too. */
  private noteOtherUses(sheets: readonly SheetData[]): void {
    const { onFormula } = this
    if (!onFormula) return
    for (const { condFormats = [], validations = [] } of sheets) {
      for (const { formula, v1, v2 } of condFormats) onFormula(`${formula} ${v1} ${v2}`)
      for (const { formula, source, v1, v2 } of validations) onFormula(`${formula} ${source} ${v1} ${v2}`)
    }
    let waiting = this.entries
    for (let kept = waiting; kept.length > 0; ) {
      kept = waiting.filter(entry => this.isKept(entry))
      waiting = waiting.filter(entry => !this.isKept(entry))
      for (const { text } of kept) onFormula(text)
    }
  }
}

function parses(text: string): boolean {
  try {
    parseFormula(`=${text}`)
    return true
  } catch {
    return false
  }
}

function isAreaText(text: string): boolean {
  if (!/[:([{]/.test(text)) return false
  try {
    return mayBeArea(parseFormula(`=${text}`))
  } catch {
    return false
  }
}

// ---- settings ----

/** The protection of the workbook's structure; null without one. */
export function workbookProtection(part: XmlNode): ForeignRecord | null {
  const attrs = kid(part, 'workbookProtection')?.attrs
  const structure = isOn(attrs?.get('lockStructure'))
  const windows = isOn(attrs?.get('lockWindows'))
  if (!attrs || (!structure && !windows)) return null
  const record: ForeignRecord = windows ? { structure, windows } : { structure }
  const hashValue = attrs.get('workbookHashValue')
  const legacy = attrs.get('workbookPassword')
  if (hashValue !== undefined) {
    const algorithmName = attrs.get('workbookAlgorithmName') ?? 'SHA-512'
    const spinCount = Number(attrs.get('workbookSpinCount')) || 0
    Object.assign(record, { algorithmName, hashValue, saltValue: attrs.get('workbookSaltValue'), spinCount })
  } else if (legacy !== undefined) record.legacy = legacy
  return record
}

export interface Calculation {
  calcMode: 'auto' | 'manual'
  iterative: { enabled: boolean; max: number; change: number }
  /** The program that saved the file asks for everything to be calculated. */
  fullCalcOnLoad: boolean
}

export function calculationOf(part: XmlNode): Calculation {
  const attrs = kid(part, 'calcPr')?.attrs
  const count = Number(attrs?.get('iterateCount') ?? 100)
  const delta = Number(attrs?.get('iterateDelta') ?? 0.001)
  return {
    calcMode: attrs?.get('calcMode') === 'manual' ? 'manual' : 'auto',
    iterative: {
      enabled: isOn(attrs?.get('iterate')),
      max: count > 0 ? count : 100,
      change: delta >= 0 ? delta : 0.001,
    },
    fullCalcOnLoad: isOn(attrs?.get('fullCalcOnLoad')?.toLowerCase()),
  }
}

// ---- links to other workbooks ----

/** The other workbooks that formulas read, with the cells that show them. */
export function externalLinks(
  part: XmlNode,
  rels: Relationships,
  { get, relsOf, extLinks }: Pick<PackageReading, 'get' | 'relsOf' | 'extLinks'>,
  read: (xml: string) => XmlNode,
): LinkRecord[] | null {
  const links = kids(kid(part, 'externalReferences'), 'externalReference').flatMap(({ attrs }, i) => {
    const path = rels.get(attrs.get('id') ?? '')?.target
    if (path === undefined) return []
    const xml = get(path)
    const book = xml === null ? undefined : kid(read(xml), 'externalBook')
    const target = book && relsOf(path).get(book.attrs.get('id') ?? '')?.target
    const cells = extLinks
      .filter(({ n }: ExternalCell) => n === i + 1)
      .map(({ sheet, r, c, srcSheet, ref }) => ({ sheet, r, c, srcSheet, ref }))
    return [
      {
        target: target
          ? unescapedAddress(target.replace(/^file:\/\/\/?/i, '')).replaceAll('/', '\\')
          : 'Unknown workbook',
        sheets: kids(kid(book, 'sheetNames'), 'sheetName').map(({ attrs: name }) => name.get('val') ?? ''),
        cells,
      },
    ]
  })
  return links.length > 0 ? links : null
}
