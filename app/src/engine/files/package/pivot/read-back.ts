// Writes pivot tables back as they were read: with names, places and numbers as they are in the new file.
import { foldCase } from '../../../core/index.ts'
import { inApostrophes } from '../../../core/texts.ts'
import { esc, kid, kids, markedText, parse, tag, tagEnd, unx, type XmlNode } from '../../../core/xml.ts'
import {
  controlsAmong,
  type Pivot,
  type PivotSrc,
  pivotsOf,
  type Slicer,
  type Timeline,
} from '../../../data/pivot/index.ts'
import { uniqueColumnNames } from '../../../tables/index.ts'
import type { Rect } from '../../../types.ts'
import type { KeptPart } from '../../../workbook/kept.ts'
import {
  type CacheReader,
  cellsDigest,
  type KeptCache,
  type KeptNumbers,
  type KeptTable,
} from '../../../workbook/kept-pivots.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import { TextEdits } from '../kept/text.ts'
import { encodeRange } from '../references.ts'
import { RelationshipList, relativeTo } from '../relationships.ts'
import type { PackageWriting } from '../writing.ts'
import { NO_SHEET } from './control-xml.ts'
import { saidBy } from './read-controls.ts'
import { sourceIn } from './read-pivot.ts'

/** A pivot table that goes back as it came. */
export interface ReadBackTable {
  id: string
  name: string
  /** Place of its sheet, from 1; `NO_SHEET` for one behind a chart. */
  tabId: number
  /** From where it is seen what it reads. */
  sheet: Sheet
  src: PivotSrc
  /** Its cells below the report filters. */
  area?: Rect
  table: KeptTable
}

/** Whether what the file says of a slicer or timeline still holds. */
const isUnchanged = (control: Slicer | Timeline): boolean => control.keptCache?.said === saidBy(control)

const knownColumns = new WeakMap<KeptPart, readonly string[]>()

/**
 * Names of a cache's fields that its source has, not those that were calculated or grouped from them. They are looked
 * up once: a cache may list every name of a long list, and a dozen pivot tables may share it.
 */
function columnsOf(part: KeptPart): readonly string[] {
  let names = knownColumns.get(part)
  if (!names) {
    const fields = kids(kid(parse(part.text ?? ''), 'cacheFields'), 'cacheField')
    names = fields.flatMap(({ attrs }) => (attrs.get('databaseField') === '0' ? [] : [unx(attrs.get('name') ?? '')]))
    knownColumns.set(part, names)
  }
  return names
}

/**
 * Whether a pivot table's cache can go back with it. Over cells it should have a field for each column, or
 * strict readers may take it for damage. Over a table it needs the fields that are shown, by their names of
 * now. Those that can't be made again go back all the same: a cache is what its source held at the last
 * refresh, and its table is sound with it.
 */
function hasItsColumns(wb: Workbook, { src, rows, cols, filters, vals }: Pivot, { cache }: KeptTable): boolean {
  const isOfCells = src.c1 !== undefined && src.c2 !== undefined && src.s !== undefined
  const part = wb.pivotCaches.find(({ part }) => part.path === cache)?.part
  if (part?.text === undefined || !(isOfCells || src.table !== undefined)) return true
  const fields = columnsOf(part)
  if (isOfCells) return fields.length === src.c2! - src.c1! + 1
  const renamed = renamedFields({ wb }, part, src)
  const known = new Set(fields.map(name => foldCase(renamed.get(name) ?? name)))
  return [...rows, ...cols, ...filters, ...vals.map(({ f }) => f)].every(name => known.has(foldCase(name)))
}

/**
 * The pivot tables whose definitions in the file still hold. A slicer or timeline that was changed or added brings the
 * tables that it filters to their records, and with them whatever else filters those.
 */
export function tablesToReadBack({
  wb,
  modelGoesBack,
  options,
}: Pick<PackageWriting, 'wb' | 'modelGoesBack' | 'options'>): ReadBackTable[] {
  const hasSource = ({ src }: Pick<ReadBackTable, 'src'>): boolean => !src.model || modelGoesBack
  const controls = wb.sheets.flatMap(({ objects }) => controlsAmong(objects))
  const live = new Map(
    wb.sheets.flatMap(sheet =>
      sheet.pivots.flatMap(pivot =>
        pivot.kept && hasSource(pivot) && hasItsColumns(wb, pivot, pivot.kept) ? [[pivot.id, pivot]] : [],
      ),
    ),
  )
  for (let size = -1; size !== live.size; ) {
    size = live.size
    for (const control of controls) {
      const ids = pivotsOf(control)
      const isOwn = (id: string): boolean => wb.sheets.some(({ pivots }) => pivots.some(pivot => pivot.id === id))
      if (isUnchanged(control) && ids.every(id => live.has(id) || !isOwn(id))) continue
      for (const id of ids) live.delete(id)
    }
  }
  const ofCharts = wb.chartPivots.filter(hasSource).map(pivot => ({ ...pivot, tabId: NO_SHEET, sheet: wb.sheets[0]! }))
  const ofSheets = wb.sheets.flatMap((sheet, i): ReadBackTable[] => [
    ...sheet.pivots.flatMap(pivot =>
      live.has(pivot.id) && pivot.kept ? [ofRecord(sheet, i + 1, pivot, pivot.kept)] : [],
    ),
    ...sheet.keptPivots.flatMap(({ id, name, src, out, top, table, cells }) => {
      if (hasSource({ src }) && cellsDigest(sheet, out) === cells) {
        return [{ id, name, tabId: i + 1, sheet, src, area: { ...out, r1: out.r1 + top }, table }]
      }
      const why = hasSource({ src }) ? 'its cells were' : 'the Data Model was'
      options.onLoss?.(`The PivotTable "${name}" was saved as its values, because ${why} changed.`)
      return []
    }),
  ])
  return [...ofSheets, ...ofCharts]
}

function ofRecord(sheet: Sheet, tabId: number, pivot: Pivot, table: KeptTable): ReadBackTable {
  const { id, name, src, filters } = pivot
  const out = pivot.out!
  const top = pivot.top ?? (filters.length > 0 ? filters.length + 1 : 0)
  return { id, name, tabId, sheet, src, area: { ...out, r1: out.r1 + top }, table }
}

// ---- texts ----

/** Gives an element other values of attributes that it has. */
function setAttributes(
  edits: TextEdits,
  source: string,
  { from }: XmlNode,
  values: { [name: string]: string | number },
): void {
  const to = tagEnd(source, from + 1)
  const now = source
    .slice(from, to)
    .replace(/(\s)([\w:]+)=("[^"]*"|'[^']*')/g, (whole, space: string, name: string) =>
      Object.hasOwn(values, name) ? `${space}${name}="${esc(String(values[name]))}"` : whole,
    )
  edits.replace(from, to, now)
}

/** Formats have other numbers in the new file. */
function renumbered({ styles }: PackageWriting, text: string, { formats, dxfs }: KeptNumbers): string {
  return text.replace(/(\s)(numFmtId|dxfId)="(\d+)"/g, (whole, space: string, name: string, id: string) => {
    const known = name === 'dxfId' ? dxfs[id] : formats[id]
    if (known === undefined) return name === 'dxfId' ? '' : whole
    return `${space}${name}="${name === 'dxfId' ? styles.keptDxf(known) : styles.numFmtId(known)}"`
  })
}

function tableText(out: PackageWriting, { name, area, table }: ReadBackTable, cacheId: number): string {
  const { text } = table
  const root = parse(text)
  const edits = new TextEdits()
  setAttributes(edits, text, root, { name: markedText(name), cacheId })
  const location = kid(root, 'location')
  if (location && area) setAttributes(edits, text, location, { ref: encodeRange(area) })
  return renumbered(out, edits.apply(text), table)
}

const isSameSource = (a: PivotSrc, b: PivotSrc): boolean =>
  a.table === b.table && a.s === b.s && a.r1 === b.r1 && a.c1 === b.c1 && a.r2 === b.r2 && a.c2 === b.c2

/** Names that aren't among the known ones, in groups by the known ones around them. */
function unknownBetween(names: readonly string[], known: ReadonlySet<string>): Map<string, string[]> {
  const groups = new Map<string, string[]>()
  let before = ''
  let group: string[] = []
  for (const name of [...names, '']) {
    const folded = foldCase(name)
    if (folded && !known.has(folded)) {
      group.push(name)
      continue
    }
    groups.set(`${before}\n${folded}`, group)
    before = folded
    group = []
  }
  return groups
}

/**
 * The fields of a kept cache whose columns have another name now, with that name. Where columns came, went or moved
 * beside a renamed one, it isn't clear which it is, and it keeps the old name.
 */
function renamedFields({ wb }: Pick<PackageWriting, 'wb'>, cache: KeptPart, { table }: PivotSrc): Map<string, string> {
  const columns = uniqueColumnNames(wb.getTable(table ?? '')?.t.columns.map(({ name }) => name) ?? [])
  const fields = columnsOf(cache)
  const fresh = unknownBetween(columns, new Set(fields.map(foldCase)))
  const gone = unknownBetween(fields, new Set(columns.map(foldCase)))
  return new Map(
    [...gone].flatMap(([place, names]) => {
      const others = fresh.get(place)
      return others?.length === names.length ? names.map((name, i) => [name, others[i]!] as const) : []
    }),
  )
}

/** A formula over fields, which stand in it as words or in apostrophes, with their new names. */
const withNames = (formula: string, renamed: ReadonlyMap<string, string>): string =>
  formula.replace(/"[^"]*"|'((?:[^']|'')*)'|[\p{L}_][\p{L}\p{N}_.]*/gu, (word, quoted: string | undefined) => {
    const name = renamed.get(quoted?.replaceAll("''", "'") ?? word)
    return name === undefined ? word : inApostrophes(name)
  })

function cacheText(out: PackageWriting, cache: KeptCache, { sheet, src }: ReadBackTable): string {
  const text = cache.part.text ?? ''
  const edits = new TextEdits()
  const root = parse(text)
  const renamed = renamedFields(out, cache.part, src)
  for (const field of renamed.size > 0 ? kids(kid(root, 'cacheFields'), 'cacheField') : []) {
    const name = unx(field.attrs.get('name') ?? '')
    const formula = withNames(unx(field.attrs.get('formula') ?? ''), renamed)
    setAttributes(edits, text, field, { name: markedText(renamed.get(name) ?? name), formula: markedText(formula) })
  }
  const place = kid(kid(root, 'cacheSource'), 'worksheetSource')
  const isSomewhere = src.table !== undefined || src.s !== undefined
  if (place && isSomewhere && !isSameSource(sourceIn(sheet, text), src)) {
    const { r1 = 0, c1 = 0, r2 = 0, c2 = 0 } = src
    const from = sheet.wb.sheets.find(({ uid }) => uid === src.s)?.name
    const attributes =
      src.table === undefined ? { ref: encodeRange({ r1, c1, r2, c2 }), sheet: from } : { name: src.table }
    edits.replace(place.from, place.to, tag('worksheetSource', attributes))
  }
  return renumbered(out, edits.apply(text), cache)
}

const isOfTable = (o: Slicer | Timeline): boolean => o.kind === 'slicer' && o.src.table !== undefined

/**
 * The cache of a slicer or timeline as its file had it; null when it was changed or filters nothing that goes back.
 * Those of tables are always made again, since they name these by numbers.
 */
export function controlText(
  out: Pick<PackageWriting, 'wb' | 'modelGoesBack'>,
  control: Slicer | Timeline,
  cacheName: string,
  tables: readonly ReadBackTable[],
): string | null {
  const { keptCache: kept } = control
  const own = pivotsOf(control).flatMap(id => tables.filter(table => table.id === id))
  const [first] = own
  if (!kept || isOfTable(control) || !isUnchanged(control) || (!first && pivotsOf(control).length > 0)) return null
  const { text } = kept
  const root = parse(text)
  // One that filters nothing may still read the data model.
  if (!first && kid(kid(root, 'data'), 'olap') && out.wb.keptModel && !out.modelGoesBack) return null
  const edits = new TextEdits()
  const cache = first && out.wb.pivotCaches.find(({ part }) => part.path === first.table.cache)
  const renamed = cache && renamedFields(out, cache.part, first.src)
  const sourceName = unx(root.attrs.get('sourceName') ?? '')
  setAttributes(edits, text, root, {
    name: cacheName,
    sourceName: markedText(renamed?.get(sourceName) ?? sourceName),
  })
  const listed = kid(root, 'pivotTables')
  const prefix = /^<([\w.-]+:)?/.exec(text.slice(listed?.from ?? 0))?.[1] ?? ''
  const entries = own.map(({ tabId, name }) => tag(`${prefix}pivotTable`, { tabId, name: markedText(name) }))
  if (listed) edits.replace(listed.from, listed.to, tag(`${prefix}pivotTables`, {}, entries.join('')))
  const state = kid(root, 'state')
  const filtered = own.find(({ name }) => name === state?.attrs.get('filterPivotName')) ?? first
  if (state && filtered)
    setAttributes(edits, text, state, { filterPivotName: markedText(filtered.name), filterTabId: filtered.tabId })
  return edits.apply(text)
}

// ---- parts ----

/** Where the parts of pivot tables that went back are. */
export interface ReadBackParts {
  tables: { id: string; tabId: number; path: string; name: string }[]
  caches: { cacheId: number; path: string; reader?: CacheReader | undefined }[]
}

/** The number by which slicers and timelines know a cache, in the part of either. */
export const cacheNumber = (text: string): string | undefined => /\spivotCacheId="(\d+)"/.exec(text)?.[1]

const cacheBy = ({ wb }: Pick<PackageWriting, 'wb'>, number: string | undefined): KeptCache | undefined =>
  number === undefined ? undefined : wb.pivotCaches.find(({ part }) => cacheNumber(part.text ?? '') === number)

/** Whether a cache that goes back could have this number. */
export const isNumberTaken = (out: Pick<PackageWriting, 'wb'>, number: number): boolean =>
  cacheBy(out, String(number)) !== undefined

/**
 * Adds the tables with their caches, whose numbers follow those of the package's own. `controls` are the caches of
 * slicers and timelines that go back: some read a cache that no pivot table does.
 */
export function addReadBack(
  out: PackageWriting,
  tables: readonly ReadBackTable[],
  controls: readonly string[],
  ownCaches: number,
): ReadBackParts {
  const caches = new Map<KeptCache, ReadBackParts['caches'][0]>()
  const parts: ReadBackParts = { tables: [], caches: [] }
  const add = (known: KeptCache, text: () => string): ReadBackParts['caches'][0] => {
    let cache = caches.get(known)
    if (!cache) {
      const { part, reader } = known
      cache = { cacheId: ownCaches + caches.size + 1, path: out.kept.add(part, text()), reader }
      caches.set(known, cache)
      parts.caches.push(cache)
    }
    return cache
  }
  for (const table of tables) {
    const known = out.wb.pivotCaches.find(({ part }) => part.path === table.table.cache)
    if (!known) continue
    const cache = add(known, () => cacheText(out, known, table))
    const type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.pivotTable+xml'
    const path = out.kept.add({ path: 'xl/pivotTables/pivotTable1.xml', type }, tableText(out, table, cache.cacheId))
    const rels = new RelationshipList()
    rels.add('pivotCacheDefinition', relativeTo(path, cache.path))
    out.addRelationships(path, rels)
    parts.tables.push({ id: table.id, tabId: table.tabId, path, name: table.name })
  }
  for (const text of controls) {
    const known = cacheBy(out, cacheNumber(text))
    if (known) add(known, () => renumbered(out, known.part.text ?? '', known))
  }
  return parts
}
