// Reads the data model that other programs put into a workbook: its tables with all their values, relationships,
// measures and hierarchies. XML files of the archive describe it.

import { kid, kids, parse, textOf, type XmlNode } from '../../../core/xml.ts'
import type { DaxValue } from '../../../data/model/index.ts'
import { type Archive, abfFiles, fileText, MISSING, ModelError } from './archive.ts'
import { type Dictionary, decodeDictionary, decodeIdf, type Segment } from './column-data.ts'

export interface FileColumn {
  name: string
  id: string
  /** The type as the file names it, such as "Date"; "" when it doesn't. */
  type: string
  hidden: boolean
  /** The formula of a calculated column. */
  expr?: string
  /** One value for each row. */
  values?: DaxValue[]
  /** Why there are no values. */
  error?: string
}
export interface FileTable {
  name: string
  id: string
  visible: boolean
  columns: FileColumn[]
  /** Names of the columns of each hierarchy that a user made, the outermost first. */
  hierarchies: ReadonlyMap<string, readonly string[]>
}
export interface FileRelationship {
  ft: string
  fc: string
  tt: string
  tc: string
  active: boolean
}
export interface FileMeasure {
  table: string
  name: string
  expr: string
  fmt: string
  /** Made by dragging a field into a pivot table. */
  isImplicit: boolean
}
export interface DataModelFile {
  tables: FileTable[]
  rels: FileRelationship[]
  measures: FileMeasure[]
}

// ---- objects ----

const childText = (node: XmlNode | undefined, name: string): string => textOf(kid(node, name)).trim()
const property = (object: XmlNode | undefined, name: string): string => childText(kid(object, 'Properties'), name)
const member = (object: XmlNode | undefined, name: string): XmlNode | undefined =>
  kid(
    kids(kid(object, 'Members'), 'Member').find(each => childText(each, 'Name') === name),
    'XMObject',
  )
const collection = (object: XmlNode | undefined, name: string): XmlNode[] =>
  kids(
    kids(kid(object, 'Collections'), 'Collection').find(each => childText(each, 'Name') === name),
    'XMObject',
  )
const classOf = ({ attrs }: XmlNode): string => attrs.get('class') ?? ''

class ModelFiles {
  readonly archive: Archive
  constructor(archive: Archive) {
    this.archive = archive
  }
  /** The root of an XML file. */
  root(name: string | undefined): XmlNode | undefined {
    const bytes = name === undefined ? null : this.archive.read(name)
    return bytes ? parse(fileText(bytes)) : undefined
  }
  /** The files whose names end so, by what stands before the number in them. */
  byId(ending: string): Map<string, string> {
    const pattern = new RegExp(`^(.*)\\.\\d+\\.${ending}\\.xml$`)
    return new Map(
      this.archive.names.flatMap(name => {
        const id = pattern.exec(name)?.[1]
        return id === undefined ? [] : [[id, name] as const]
      }),
    )
  }
}

// ---- values ----

/** Values that no row of other ones can be: a blank, then the first entry of the dictionary. */
const BLANK = 2
const FIRST = 3

function converter(type: string): (value: number | string) => DaxValue {
  if (type === 'Boolean') return value => value !== 0 && value !== ''
  if (type === 'Currency') return value => Number(value) / 10_000
  return value => value
}

const segmentOf = (segment: XmlNode): Segment => {
  const packing = member(member(segment, 'SubSegment'), 'CompressionInfo')
  const bits = Array.from((packing ? classOf(packing) : '').matchAll(/<(\d+)>/g)).at(-1)?.[1]
  return {
    records: Number(property(segment, 'Records')) || 0,
    min: Number(property(packing, 'Min')) || 0,
    bits: Number(bits) || 0,
  }
}

/** The numbers of a column's values, from all its files. */
function codesOf(column: XmlNode, files: readonly XmlNode[], archive: Archive): Float64Array[] {
  const segments = collection(column, 'Segments').map(segmentOf)
  let first = 0
  return files.map(file => {
    const count = Number(property(file, 'SegmentCount')) || 1
    const data = archive.read(file.attrs.get('name') ?? '')
    if (!data) throw new ModelError(MISSING)
    first += count
    return decodeIdf(data, segments.slice(first - count, first))
  })
}

function dictionaryOf(object: XmlNode, archive: Archive): Dictionary['values'] {
  const name = object.attrs.get('name')
  // A column without any value has none.
  if (!name) return []
  const data = archive.read(name)
  if (!data) throw new ModelError(MISSING)
  return decodeDictionary(data).values
}

/** The values of a column, row by row. */
function columnValues(column: XmlNode, archive: Archive, type: string): DaxValue[] {
  const objects = kids(kid(column, 'DataObjects'), 'DataObject').flatMap(each => kids(each, 'XMObject'))
  const files = objects.filter(object => classOf(object) === 'XMRawColumnPartitionDataObject')
  const codes = codesOf(column, files, archive)
  const convert = converter(type)
  const ofClass = (name: string): XmlNode | undefined => objects.find(object => classOf(object).includes(name))
  const dictionary = ofClass('HashDataDictionary')
  let decode: (code: number) => DaxValue
  if (dictionary) {
    const values = dictionaryOf(dictionary, archive).map(convert)
    decode = code => values[code - FIRST] ?? null
  } else {
    const encoding = ofClass('ValueDataDictionary')
    const base = Number(property(encoding, 'BaseId')) || 0
    const magnitude = Number(property(encoding, 'Magnitude')) || 1
    decode = code => (code === BLANK ? null : convert((code + base) / magnitude))
  }
  return codes.flatMap(block => Array.from(block, decode))
}

// ---- tables ----

const UNREADABLE = "A column of the Data Model couldn't be read."

function columnOf(attribute: XmlNode, raw: ReadonlyMap<string, XmlNode>, archive: Archive): FileColumn | null {
  const id = childText(attribute, 'ID')
  if (id === 'RowNumber' || childText(attribute, 'Type') === 'RowNumber') return null
  const key = kid(kid(attribute, 'KeyColumns'), 'KeyColumn')
  const source = kid(key, 'Source')
  const type = childText(key, 'DataType')
  const column: FileColumn = {
    name: childText(attribute, 'Name'),
    id,
    type,
    hidden: childText(attribute, 'AttributeHierarchyVisible') === 'false',
  }
  if (source?.attrs.get('type')?.includes('ExpressionBinding')) column.expr = childText(source, 'Expression')
  const data = raw.get(id)
  if (!data) return column
  try {
    column.values = columnValues(data, archive, type)
  } catch (error) {
    column.error = error instanceof ModelError ? error.message : UNREADABLE
  }
  return column
}

function hierarchiesOf(dimension: XmlNode, columns: readonly FileColumn[]): Map<string, string[]> {
  const nameOf = (id: string): string => columns.find(column => column.id === id)?.name ?? ''
  return new Map(
    kids(kid(dimension, 'Hierarchies'), 'Hierarchy').map(hierarchy => {
      const levels = kids(kid(hierarchy, 'Levels'), 'Level')
      return [childText(hierarchy, 'Name'), levels.map(level => nameOf(childText(level, 'SourceAttributeID')))]
    }),
  )
}

/** A relationship by the ids of its ends. */
interface RawRelationship {
  id: string
  from: string
  fc: string
  to: string
  tc: string
}
const relationshipsOf = (from: string, table: XmlNode): RawRelationship[] =>
  collection(table, 'Relationships')
    .filter(object => classOf(object) === 'XMRelationship')
    .map(object => ({
      id: object.attrs.get('name') ?? '',
      from,
      fc: property(object, 'ForeignColumn'),
      to: property(object, 'PrimaryTable'),
      tc: property(object, 'PrimaryColumn'),
    }))

/** The ids of the relationships that are active; null when the file doesn't say. */
function activeIds(files: ModelFiles): Set<string> | null {
  const details = files.archive.names.filter(name => name.endsWith('.det.xml'))
  const ids = new Set<string>()
  const collect = (node: XmlNode): void => {
    if (node.name === 'RelationshipID') ids.add(textOf(node).trim())
    else node.children.forEach(collect)
  }
  for (const name of details) {
    const root = files.root(name)
    if (root) collect(root)
  }
  return details.length > 0 ? ids : null
}

// ---- measures ----

const MEASURE =
  /\bCREATE\s+MEASURE\s+(\[[^\]]*\]\s*\.\s*)?(?:'((?:[^']|'')*)'|([^\s[]+))\s*\[((?:[^\]]|\]\])*)\]\s*=([\s\S]*?)(?:;(?=\s*CREATE\s|\s*$)|$)/gi

/** Names for formats that only other programs know. */
const DATE_FORMATS = new Set(['General Date', 'Short Date'])

/** The number formats of measures by their names in small letters. */
function formatsOf(script: XmlNode | undefined): Map<string, string> {
  const formats = new Map<string, string>()
  for (const own of kids(kid(script, 'CalculationProperties'), 'CalculationProperty')) {
    const reference = childText(own, 'CalculationReference')
    const name = /\[((?:[^\]]|\]\])*)\]$/.exec(reference)?.[1]?.replaceAll(']]', ']') ?? reference
    const code = childText(own, 'FormatString')
      .replace(/^'([\s\S]*)'$/, '$1')
      .replaceAll("''", "'")
    if (code) formats.set(name.toLowerCase(), DATE_FORMATS.has(code) ? 'm/d/yyyy' : code)
  }
  return formats
}

function measuresOf(files: ModelFiles): FileMeasure[] {
  const name = files.archive.names.find(name => /^MdxScript\.\d+\.scr\.xml$/.test(name))
  const script = kid(kid(files.root(name), 'ObjectDefinition'), 'MdxScript')
  const formats = formatsOf(script)
  return kids(kid(script, 'Commands'), 'Command').flatMap(command => {
    const text = textOf(kid(command, 'Text'))
    return Array.from(text.matchAll(MEASURE), ([, model, quoted, plain, name = '', expr = '']) => {
      const measure = name.replaceAll(']]', ']')
      return {
        table: quoted?.replaceAll("''", "'") ?? plain ?? '',
        name: measure,
        expr: expr.trim(),
        fmt: formats.get(measure.toLowerCase()) ?? '',
        isImplicit: model !== undefined,
      }
    })
  })
}

// ---- the whole model ----

/** Reads `xl/model/item.data`. Throws a `ModelError` that says why it can't be read. */
export function readDataModel(bytes: Uint8Array): DataModelFile {
  const archive = abfFiles(bytes)
  const files = new ModelFiles(archive)
  const cubeName =
    archive.names.find(name => /^Model\.\d+\.cub\.xml$/.test(name)) ??
    archive.names.find(name => name.endsWith('.cub.xml'))
  const cube = kid(kid(files.root(cubeName), 'ObjectDefinition'), 'Cube')
  if (!cube) throw new ModelError('The Data Model in this file has no tables.')

  const dimensions = files.byId('dim')
  const tableFiles = files.byId('tbl')
  const tables: FileTable[] = []
  const found: RawRelationship[] = []
  for (const each of kids(kid(cube, 'Dimensions'), 'Dimension')) {
    const id = childText(each, 'DimensionID') || childText(each, 'ID')
    const dimension = kid(kid(files.root(dimensions.get(id)), 'ObjectDefinition'), 'Dimension')
    const table = files.root(tableFiles.get(id))
    if (!dimension || !table) continue
    const raw = new Map(
      collection(table, 'Columns')
        .filter(column => classOf(column) === 'XMRawColumn')
        .map(column => [column.attrs.get('name') ?? '', column]),
    )
    const attributes = kids(kid(dimension, 'Attributes'), 'Attribute')
    const columns = attributes.map(attribute => columnOf(attribute, raw, archive)).filter(column => column !== null)
    tables.push({
      name: childText(dimension, 'Name') || childText(each, 'Name'),
      id,
      visible: childText(each, 'Visible') !== 'false',
      columns,
      hierarchies: hierarchiesOf(dimension, columns),
    })
    found.push(...relationshipsOf(id, table))
  }

  const active = activeIds(files)
  const end = (table: string, column: string): [string, string] | null => {
    const owner = tables.find(({ id }) => id === table)
    const name = owner?.columns.find(({ id }) => id === column)?.name
    return owner && name !== undefined ? [owner.name, name] : null
  }
  const rels = found.flatMap(({ id, from, fc, to, tc }) => {
    const [many, one] = [end(from, fc), end(to, tc)]
    if (!many || !one) return []
    return [{ ft: many[0], fc: many[1], tt: one[0], tc: one[1], active: active?.has(id) ?? true }]
  })
  return { tables, rels, measures: measuresOf(files) }
}
