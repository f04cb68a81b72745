// Whether the data model of another program can go back into a package as it came, and with it the pivot tables that
// read it. Sheets that opening has made of its tables are left out then: opening makes them again.
import { isErr } from '../../../core/index.ts'
import { kid, kids, parse, type XmlNode } from '../../../core/xml.ts'
import { someNode } from '../../../parser/index.ts'
import type { Node } from '../../../types.ts'
import { StyleTable } from '../../../workbook/field.ts'
import type { KeptModel, MadeSheet } from '../../../workbook/kept-model.ts'
import type { DataModel } from '../../../workbook/model-record.ts'
import type { ObjectRecord } from '../../../workbook/records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { saveFields } from '../../../workbook/sheet-fields.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import { keepPart } from '../kept/carried-parts.ts'
import { cutOut, namespacesAt, TextEdits } from '../kept/text.ts'
import { type BookReading, isOn, relationshipOf } from '../reading.ts'

// ---- what is said ----

/** All that a model says except for the places of its diagram. */
export function modelSaid(model: DataModel | null): string {
  const { tables, rels, measures, cols } = model ?? { tables: [], rels: [], measures: [], cols: [] }
  return JSON.stringify([
    tables,
    rels.map(({ ft, fc, tt, tc, active = true }) => [ft, fc, tt, tc, active]),
    measures.map(({ name, table, expr, fmt }) => [name, table, expr, fmt]),
    cols.map(({ table, name, expr, fmt = '' }) => [table, name, expr, fmt]),
  ])
}

const number = new Float64Array(1)
const halves = new Int32Array(number.buffer)

/** A short text that is another one when a cell of the sheet is, or when one has a format or a formula. */
function cellsSaid(sheet: Sheet): string {
  let hash = 0
  const mix = (value: number): void => {
    hash = (Math.imul(hash, 16_777_619) + value) | 0
  }
  // Commands that were undone leave the cells in another order.
  for (const key of Float64Array.from(sheet.cells.keys()).sort()) {
    const cell = sheet.cells.get(key)!
    const value = sheet.getValue(cell.r, cell.c)
    mix(cell.r * 16_384 + cell.c)
    if (cell.style || cell.formula) mix(7)
    if (typeof value === 'number') {
      number[0] = value
      mix(halves[0]!)
      mix(halves[1]!)
    } else {
      const text = isErr(value) ? value.code : `${typeof value}${String(value)}`
      for (let i = 0; i < text.length; i++) mix(text.charCodeAt(i))
    }
  }
  return (hash >>> 0).toString(36)
}

/** What a sheet says beside its cells, whatever its view and the name of its module. */
function sheetSaid(sheet: Sheet): string {
  const { view, zoom, split, codeName, ...fields } = saveFields(sheet, new StyleTable())
  return JSON.stringify(fields)
}
export const madeSheet = (sheet: Sheet): MadeSheet => ({
  name: sheet.name,
  cells: cellsSaid(sheet),
  said: sheetSaid(sheet),
})

// ---- reading ----

const NEWER = 100
/** Whether a connection serves the data model alone. */
function isOfModel({ attrs, children }: XmlNode): boolean {
  const extensions = kids(
    children.find(({ name }) => name === 'extLst'),
    'ext',
  )
  return Number(attrs.get('type')) >= NEWER || extensions.some(ext => isOn(kid(ext, 'connection')?.attrs.get('model')))
}

/** Takes the data of the model along, with what the workbook says of it; null when the package has none. */
export function keepModel(book: BookReading, path: string): Omit<KeptModel, 'said' | 'made'> | null {
  const { rels, relsOf, get, part } = book
  const data = keepPart(book, path)
  if (!data) return null
  const own = [...rels.values()].find(({ target }) => target === path)
  const connections = relationshipOf(rels, 'connections')
  const kept = connections && keepPart(book, connections.target, true)
  const source = get(relationshipOf(relsOf(''), 'officeDocument')?.target ?? 'xl/workbook.xml') ?? ''
  const list = kid(part, 'extLst')
  const listed = kids(list, 'ext').find(ext => kid(ext, 'dataModel'))
  return {
    type: own?.type ?? 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/powerPivotData',
    data,
    connections: connections && kept ? { type: connections.type, part: kept } : null,
    listed: listed && list ? cutOut(source, listed, namespacesAt(source, [part, list])) : '',
  }
}

// ---- writing ----

/** Whether the model of the file still says what the workbook's own does. */
export function goesBack({ keptModel: kept, model, sheets }: Workbook): boolean {
  if (!kept || kept.said !== modelSaid(model)) return false
  return kept.made.every(({ name, cells }) => {
    const sheet = sheets.find(other => other.name === name)
    return sheet !== undefined && cellsSaid(sheet) === cells
  })
}

/** The connections that are left without the model; null when there is none. */
export function otherConnections({ connections }: KeptModel): string | null {
  const text = connections?.part.text ?? ''
  const all = kids(parse(text), 'connection')
  const gone = all.filter(isOfModel)
  if (gone.length === all.length) return null
  const edits = new TextEdits()
  for (const { from, to } of gone) edits.replace(from, to, '')
  return edits.apply(text)
}

/** What macros name by a text or between brackets; the names of modules and remarks are not among it. */
const namedInCode = ({ vba }: Workbook): string[] =>
  (vba?.modules ?? []).flatMap(({ code }) => {
    const lines = code.split(/\r?\n/).filter(line => !/^\s*(?:Attribute\s|'|Rem\s)/i.test(line))
    const found = lines.join('\n').match(/"(?:[^"]|"")*"|\[[^\]]*\]/g) ?? []
    return found.map(text => text.slice(1, -1).toLowerCase())
  })

/** Whether anything outside of some sheets speaks of them or their tables. */
function areNamed(wb: Workbook, made: readonly Sheet[]): boolean {
  const sheets = new Set(made.map(({ name }) => name.toLowerCase()))
  const tables = new Set(made.flatMap(sheet => sheet.tables.map(({ name }) => name.toLowerCase())))
  const isIt = (node: Node): boolean =>
    (node.t === 'ref' && sheets.has((node.sheet ?? '').toLowerCase())) ||
    (node.t === 'sref' && tables.has((node.table ?? '').toLowerCase()))
  for (const { ast, sheet } of wb.names.values())
    if ((sheet && made.includes(sheet)) || someNode(ast, isIt)) return true
  let isInFormula = false
  wb.forEachFormula(cell => {
    isInFormula ||= someNode(cell.f!, isIt)
  })
  if (isInFormula) return true
  const rest = wb.sheets.filter(sheet => !made.includes(sheet))
  const inReferences = [
    ...[...sheets].flatMap(name => [`${name}!`, `${name.replaceAll("'", "''")}'!`]),
    ...Array.from(tables, name => `${name}[`),
  ]
  const isSpoken = (text: string): boolean => inReferences.some(word => text.includes(word))
  // A text may also be the name of another sheet.
  const names = new Set([...sheets, ...tables]).difference(new Set(rest.map(({ name }) => name.toLowerCase())))
  if (namedInCode(wb).some(text => names.has(text) || isSpoken(text))) return true
  const modules = new Set(made.map(({ codeName }) => codeName?.toLowerCase()))
  if (wb.vba?.modules.some(({ name, code }) => modules.has(name.toLowerCase()) && code.trim() !== '')) return true
  const said = JSON.stringify([rest.map(saidOfCells), wb.props, wb.queries]).toLowerCase()
  const numbers = new RegExp(`"(?:s|sheet|uid)":(?:${made.map(({ uid }) => uid).join('|')})(?!\\d)`)
  return isSpoken(said) || numbers.test(said) || [...tables].some(name => said.includes(`"table":"${name}"`))
}

/** What a sheet says without its pivot tables over the model and their slicers, which name the model's tables. */
function saidOfCells(sheet: Sheet): unknown {
  const { pivots = [], keptPivots, objects = [], ...fields } = saveFields(sheet, new StyleTable())
  const isOfPivot = ({ src }: ObjectRecord): boolean => typeof src === 'object' && src.pivot !== undefined
  return [fields, pivots.filter(({ src }) => !src.model), objects.filter(object => !isOfPivot(object))]
}

/** The sheets of a workbook without those at its end that opening will make again. */
export function sheetsToWrite(wb: Workbook, isBack: boolean): Sheet[] {
  const made = new Map(isBack ? wb.keptModel?.made.map(each => [each.name, each.said]) : [])
  let end = wb.sheets.length
  while (end > 1 && made.get(wb.sheets[end - 1]!.name) === sheetSaid(wb.sheets[end - 1]!)) end--
  const left = wb.sheets.slice(end)
  return left.length === 0 || areNamed(wb, left) ? [...wb.sheets] : wb.sheets.slice(0, end)
}
