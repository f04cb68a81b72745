// The workbook part lists the sheets and keeps what belongs to the whole workbook: names, protection,
// how it calculates, and links to other workbooks. Read here; written in write.ts.
import { solverFromNames } from '../../analysis/solver/saved-model.ts'
import { ERR } from '../../core/index.ts'
import { kid, kids, textOf, type XmlNode } from '../../core/xml.ts'
import { keep, parseSaved, printSaved } from '../../parser/index.ts'
import type { Node } from '../../types.ts'
import type { SavedName, SheetData } from '../../workbook/record.ts'
import type { ForeignRecord, LinkRecord } from '../../workbook/records.ts'
import { SHEET_FEATURES } from './features.ts'
import { fromExcelFormula, isIncalculable, mayBeArea, type NameLookup } from './formula.ts'
import { type ExternalCell, isOff, isOn, type PackageReading, type Relationships } from './reading.ts'
import { NO_ADDRESS, pathOfAddress } from './relationships.ts'

// ---- sheets ----

/** A sheet as the workbook part lists it. */
export interface SheetEntry {
  name: string
  sheetId: string
  state: string
  /** Path of the worksheet part; null for sheets of other kinds, and where the file doesn't tell. */
  path: string | null
  /** Path of the part of a chart sheet. */
  chartPath: string | null
  /** It is a sheet of an older kind, such as a dialog. */
  isOther: boolean
}

/** No program allows sheet names of more letters. */
const LONGEST_NAME = 255

/** All sheets in tab order, those of other kinds included. */
export function sheetEntries(part: XmlNode, rels: Relationships): SheetEntry[] {
  return kids(kid(part, 'sheets'), 'sheet').map(({ attrs }) => {
    const rel = rels.get(attrs.get('id') ?? '')
    return {
      name: (attrs.get('name') ?? '').slice(0, LONGEST_NAME),
      sheetId: attrs.get('sheetId') ?? '',
      state: attrs.get('state') ?? 'visible',
      path: rel?.type.endsWith('/worksheet') ? rel.target : null,
      chartPath: rel?.type.endsWith('/chartsheet') ? rel.target : null,
      isOther: rel !== undefined && !/\/(?:work|chart)sheet$/.test(rel.type),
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
  /** Null when it can't be parsed. */
  tree: Node | null
  comment: string
  hidden: boolean
  /** Name of the sheet that it belongs to; null for the workbook. */
  scope: string | null
}

const OF_A_VIEW = /^Z_[\da-f_]+_\.wvu\./i
const OF_SOLVER = /^solver_/i
const OF_A_CACHE = /^(Slicer|NativeTimeline)_/i
const BUILT_IN = /^_xlnm\./i

/** The defined names of a package. Some of them are settings of sheets, kept as names. */
export class NameReader {
  private readonly entries: NameEntry[]
  private readonly areas: ReadonlySet<string>
  /** Texts of the names that belong to custom views: by lower-case name, "|" and the sheet's name. */
  readonly viewNames = new Map<string, string>()

  constructor(part: XmlNode, sheets: readonly SheetEntry[]) {
    this.entries = kids(kid(part, 'definedNames'), 'definedName').map(node => {
      const { attrs } = node
      const raw = textOf(node)
      const text = fromExcelFormula(raw)
      const place = attrs.get('localSheetId')
      return {
        name: attrs.get('name') ?? '',
        raw,
        text,
        tree: treeOf(text),
        comment: attrs.get('comment') ?? '',
        hidden: isOn(attrs.get('hidden')),
        scope: place === undefined ? null : (sheets[Number(place)]?.name ?? ''),
      }
    })
    const keys = (some: readonly NameEntry[]): Set<string> => new Set(some.map(({ name }) => name.toLowerCase()))
    this.areas = keys(this.entries.filter(({ tree }) => tree && mayBeArea(tree)))
    const defined = keys(this.entries)
    this.lookup = {
      isDefined: name => defined.has(name.toLowerCase()),
      isArea: name => this.areas.size > 0 && this.areas.has(name.toLowerCase()),
    }
    const own = this.entries.filter(({ name }) => !BUILT_IN.test(name))
    // A name that uses a lost one is lost, too.
    for (let lost = keys(own.filter(({ tree }) => !tree)), before = -1; lost.size > before; ) {
      before = lost.size
      const known = lost
      if (known.size > 0) this.lookup.isLost = name => known.has(name.toLowerCase())
      lost = keys(own.filter(({ tree }) => !tree || isIncalculable(tree, this.lookup)))
    }
  }

  /** What formulas see of the names. */
  readonly lookup: NameLookup

  /** Gives the sheets what is theirs, and returns the names that people know as names. */
  read(sheets: readonly SheetData[]): SavedName[] {
    const byName = new Map(sheets.map(sheet => [sheet.name.toLowerCase(), sheet]))
    const solver = new Map<SheetData, Map<string, string>>()
    const names: SavedName[] = []
    for (const entry of this.entries) {
      const { name, raw, text, scope } = entry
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
      } else names.push(savedName(entry))
    }
    for (const [sheet, texts] of solver) {
      const model = solverFromNames(texts)
      // The cells of others are gone: their names stay as they are.
      if (model?.obj || model?.vars) sheet.solver = { ...model }
    }
    // Of a model without a goal there may be leftovers.
    const leftovers = this.entries.filter(
      ({ name, scope }) => OF_SOLVER.test(name) && !byName.get(scope?.toLowerCase() ?? '')?.solver,
    )
    return [...names, ...leftovers.map(savedName)]
  }
}

/** A name as the workbook has it. Those that programs made for themselves stay out of sight. */
function savedName({ name, raw, text, tree, scope, comment, hidden }: NameEntry): SavedName {
  const formula = tree ? text : printSaved(keep(raw, ERR.NAME))
  return { name, formula, sheet: scope, comment, ...((hidden || BUILT_IN.test(name)) && { hidden: true }) }
}

function treeOf(text: string): Node | null {
  try {
    return parseSaved(`=${text}`)
  } catch {
    return null
  }
}

// ---- settings ----

const SHARING = [
  'readOnlyRecommended',
  'userName',
  'reservationPassword',
  'algorithmName',
  'hashValue',
  'saltValue',
  'spinCount',
]

/**
 * What the file says to people who might change it, as it says it: that they should only read it, or that they need a
 * password. Null for nothing.
 */
export function fileSharing(part: XmlNode): ForeignRecord | null {
  const attrs = kid(part, 'fileSharing')?.attrs
  const hasPassword = attrs?.has('reservationPassword') || attrs?.has('hashValue')
  if (!attrs || !(hasPassword || isOn(attrs.get('readOnlyRecommended')))) return null
  return Object.fromEntries(SHARING.flatMap(name => (attrs.has(name) ? [[name, attrs.get(name)]] : [])))
}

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

export const AS_SHOWN =
  'This workbook calculated with the rounded numbers that cells show. Quintabel uses all their digits, so some results may differ.'

export interface Calculation {
  calcMode: 'auto' | 'manual'
  /** Data tables are only calculated when that is asked for. */
  isWithoutTables: boolean
  iterative: { enabled: boolean; max: number; change: number }
  /** The program that saved the file asks for everything to be calculated. */
  fullCalcOnLoad: boolean
  /** Cells hold the numbers that they show. */
  isAsShown: boolean
}

export function calculationOf(part: XmlNode): Calculation {
  const attrs = kid(part, 'calcPr')?.attrs
  const count = Number(attrs?.get('iterateCount') ?? 100)
  const delta = Number(attrs?.get('iterateDelta') ?? 0.001)
  return {
    calcMode: attrs?.get('calcMode') === 'manual' ? 'manual' : 'auto',
    isWithoutTables: attrs?.get('calcMode') === 'autoNoTable',
    iterative: {
      enabled: isOn(attrs?.get('iterate')),
      max: count > 0 ? count : 100,
      change: delta >= 0 ? delta : 0.001,
    },
    fullCalcOnLoad: isOn(attrs?.get('fullCalcOnLoad')?.toLowerCase()),
    isAsShown: isOff(attrs?.get('fullPrecision')),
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
    // It only holds the number of a workbook that was forgotten.
    if (target === NO_ADDRESS) return []
    const cells = extLinks
      .filter(({ n }: ExternalCell) => n === i + 1)
      .map(({ sheet, r, c, srcSheet, ref }) => ({ sheet, r, c, srcSheet, ref }))
    return [
      {
        target: target ? pathOfAddress(target) : 'Unknown workbook',
        n: i + 1,
        sheets: kids(kid(book, 'sheetNames'), 'sheetName').map(({ attrs: name }) => name.get('val') ?? ''),
        cells,
      },
    ]
  })
  return links.length > 0 ? links : null
}
