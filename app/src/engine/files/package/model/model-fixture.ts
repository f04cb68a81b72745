// Builds data models as other programs store them, for tests.
import { utf8Bytes } from '../../../core/platform.ts'

export interface FixtureColumn {
  name: string
  values: (number | string | null)[]
  type?: string
  /** How the values are stored: in a dictionary, whose texts may be packed, or as the numbers themselves. */
  as?: 'dictionary' | 'packed' | 'numbers'
  expr?: string
}
export interface FixtureTable {
  name: string
  columns: FixtureColumn[]
  /** Relationships by their names: own column, other table, its column. */
  rels?: { [name: string]: [column: string, table: string, other: string] }
  hierarchies?: { [name: string]: string[] }
}
export interface FixtureModel {
  tables: FixtureTable[]
  /** Statements such as CREATE MEASURE. */
  script?: string
  /** Number formats by measure. */
  formats?: { [measure: string]: string }
  /** Names of the active relationships; without them the file says nothing. */
  active?: string[]
  isPacked?: boolean
}

const wide = (text: string): Uint8Array =>
  Uint8Array.from({ length: text.length * 2 }, (_, i) => (text.charCodeAt(i >> 1) >> (i % 2 === 0 ? 0 : 8)) & 255)
const joined = (parts: readonly (Uint8Array | readonly number[])[]): Uint8Array =>
  Uint8Array.from(parts.flatMap(part => [...part]))
const int = (value: number): number[] => [0, 8, 16, 24].map(shift => (value >> shift) & 255)
const long = (value: number): number[] => [...int(value), ...int(value < 0 ? -1 : 0)]
const zeros = (count: number): number[] => Array<number>(count).fill(0)
const real = (value: number): number[] => [...new Uint8Array(Float64Array.of(value).buffer)]

/** A page of texts in which each character is the eight bits of its code. */
function packedPage(texts: readonly string[]): { page: number[]; starts: number[] } {
  const text = texts.join('')
  const starts = texts.map((_, i) => texts.slice(0, i).join('').length * 8)
  const even = text.length % 2 === 0 ? text : `${text}\0`
  const stream = Array.from(even, (_, i) => even.charCodeAt(i ^ 1))
  const page = [...zeros(25), 1, ...zeros(4), ...int(text.length * 8), ...int(703_121), ...long(stream.length), 0]
  return { page: [...page, ...zeros(4), ...Array<number>(128).fill(0x88), ...zeros(8), ...stream, ...zeros(4)], starts }
}

function dictionary(values: readonly (number | string)[], isPacked: boolean): Uint8Array {
  if (values.some(value => typeof value === 'number')) {
    const areWhole = values.every(Number.isInteger)
    const encoded = values.flatMap(value => (areWhole ? long(Number(value)) : real(Number(value))))
    return joined([int(areWhole ? 0 : 1), zeros(24), long(values.length), int(8), encoded])
  }
  const texts = values.map(String)
  const head = joined([int(2), zeros(24), zeros(17), long(1)])
  if (isPacked) {
    const { page, starts } = packedPage(texts)
    return joined([head, page, long(starts.length), zeros(4), starts.flatMap(start => [...int(start), ...int(0)])])
  }
  const text = wide(texts.map(each => `${each}\0`).join(''))
  const page = [...zeros(25), 0, ...zeros(4), ...zeros(8), ...long(text.length / 2), ...long(text.length), ...text]
  return joined([head, page, zeros(4)])
}

/** The first half of the rows as runs, the others packed in 16 bits each. */
function segment(codes: readonly number[], min: number): Uint8Array {
  const half = codes.length >> 1
  const packed = codes.slice(half)
  const runs = codes.slice(0, half).flatMap(code => [...int(code), ...int(1)])
  const bits = packed.flatMap(code => [(code - min) & 255, (code - min) >> 8])
  const words = Math.ceil(packed.length / 4)
  const all = [...runs, ...int(-1), ...int(packed.length)]
  return joined([long(half + 1), all, long(words), bits, zeros(words * 8 - bits.length)])
}

const element = (name: string, inner: string, attributes = ''): string => `<${name}${attributes}>${inner}</${name}>`
const escaped = (text: string): string => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
const object = (kind: string, name: string, inner: string): string =>
  element('XMObject', inner, ` class="${escaped(kind)}"${name && ` name="${name}"`}`)
const properties = (values: { [name: string]: unknown }): string =>
  element(
    'Properties',
    Object.entries(values)
      .map(([name, value]) => element(name, String(value)))
      .join(''),
  )
const collection = (name: string, objects: string): string => element('Collection', element('Name', name) + objects)

type Files = Map<string, Uint8Array>

function columnXml({ name, values, as = 'dictionary' }: FixtureColumn, table: string, files: Files): string {
  const entries = [...new Set(values.filter(value => value !== null))]
  const isNumbers = as === 'numbers'
  const codes = values.map(value =>
    value === null ? 2 : isNumbers ? Number(value) * 10 + 5 : entries.indexOf(value) + 3,
  )
  const min = Math.min(...codes)
  const data = `${table}.${name}.0.idf`
  files.set(data, segment(codes, min))
  const words = `${table}.${name}.dictionary`
  if (!isNumbers && entries.length > 0) files.set(words, dictionary(entries, as === 'packed'))
  const values10 = object('XMValueDataDictionary', '', properties({ BaseId: -5, Magnitude: 10 }))
  const encoding = isNumbers ? values10 : object('XMHashDataDictionary<long>', entries.length > 0 ? words : '', '')
  const packing = object('XMCompressionInfo<XMRENoSplit<16>>', '', properties({ Min: min }))
  const part = object('XMSub', '', element('Members', element('Member', element('Name', 'CompressionInfo') + packing)))
  const members = element('Members', element('Member', element('Name', 'SubSegment') + part))
  const segments = collection('Segments', object('XMSegment', '', properties({ Records: values.length }) + members))
  const objects = [encoding, object('XMRawColumnPartitionDataObject', data, properties({ SegmentCount: 1 }))]
  return object(
    'XMRawColumn',
    name,
    element('Collections', segments) +
      element('DataObjects', objects.map(each => element('DataObject', each)).join('')),
  )
}

function tableFiles({ name, columns, rels = {}, hierarchies = {} }: FixtureTable, files: Files): void {
  const raw = columns.map(column => columnXml(column, name, files)).join('')
  const links = Object.entries(rels).map(([id, [column, table, other]]) =>
    object('XMRelationship', id, properties({ ForeignColumn: column, PrimaryTable: table, PrimaryColumn: other })),
  )
  const collections = element('Collections', collection('Columns', raw) + collection('Relationships', links.join('')))
  files.set(`${name}.1.tbl.xml`, wide(element('XMObject', collections)))
  const attributes = columns.map(({ name, type = '', expr }) => {
    const source =
      expr === undefined ? '' : element('Source', element('Expression', escaped(expr)), ' type="ExpressionBinding"')
    const key = element('KeyColumns', element('KeyColumn', element('DataType', type) + source))
    return element('Attribute', element('ID', name) + element('Name', name) + key)
  })
  const levels = Object.entries(hierarchies).map(([name, columns]) => {
    const each = columns.map(column => element('Level', element('SourceAttributeID', column)))
    return element('Hierarchy', element('Name', name) + element('Levels', each.join('')))
  })
  const number = element('Attribute', element('ID', 'RowNumber'))
  const parts = element('Attributes', number + attributes.join('')) + element('Hierarchies', levels.join(''))
  const dimension = element('Dimension', element('Name', name) + parts)
  files.set(`${name}.1.dim.xml`, utf8Bytes(element('Load', element('ObjectDefinition', dimension))))
}

/** Bytes in chunks of which none is smaller for it. */
function asChunks(bytes: Uint8Array): Uint8Array {
  const chunks: number[][] = []
  for (let at = 0; at < bytes.length; at += 60_000) {
    const chunk = bytes.subarray(at, at + 60_000)
    const size = [chunk.length & 255, chunk.length >> 8]
    chunks.push([...size, ...size, ...chunk])
  }
  return joined(chunks)
}

/** The bytes of `xl/model/item.data`. */
export function dataModelBytes({
  tables,
  script = '',
  formats = {},
  active,
  isPacked = false,
}: FixtureModel): Uint8Array {
  const files: Files = new Map()
  for (const table of tables) tableFiles(table, files)
  const dimensions = tables.map(({ name }) => element('Dimension', element('DimensionID', name))).join('')
  const cube = element('Cube', element('Dimensions', dimensions))
  files.set('Model.1.cub.xml', utf8Bytes(element('Load', element('ObjectDefinition', cube))))
  const calculated = Object.entries(formats).map(([name, code]) =>
    element(
      'CalculationProperty',
      element('CalculationReference', `[${name}]`) + element('FormatString', `'${escaped(code)}'`),
    ),
  )
  const commands = element('Commands', element('Command', element('Text', escaped(script))))
  const mdx = element('MdxScript', commands + element('CalculationProperties', calculated.join('')))
  files.set('MdxScript.1.scr.xml', utf8Bytes(element('Load', element('ObjectDefinition', mdx))))
  if (active) {
    const ids = active.map(id => element('RelationshipID', id)).join('')
    files.set('Sales.1.det.xml', utf8Bytes(element('Details', ids)))
  }

  // Everything is stored after the header, each file with a checksum at its end.
  const stored: Uint8Array[] = []
  let at = 4096
  const place = (bytes: Uint8Array): { off: number; size: number } => {
    stored.push(bytes)
    at += bytes.length
    return { off: at - bytes.length, size: bytes.length }
  }
  const entry = (path: string, bytes: Uint8Array): string => {
    const { off, size } = place(joined([bytes, zeros(4)]))
    return element(
      'BackupFile',
      element('Path', path) + element('Size', String(size)) + element('m_cbOffsetHeader', String(off)),
    )
  }
  const names = [...files.keys()]
  const entries = names.map((name, i) => entry(`file${i}`, isPacked ? asChunks(files.get(name)!) : files.get(name)!))
  const logged = names.map((name, i) =>
    element('BackupFile', element('Path', `C:\\db\\${escaped(name)}`) + element('StoragePath', `file${i}`)),
  )
  const log = element('FileGroups', element('FileGroup', logged.join('')))
  const directory = utf8Bytes(element('VirtualDirectory', [...entries, entry('log', wide(log))].join('')))
  const { off, size } = place(directory)
  const flags = {
    ErrorCode: true,
    ApplyCompression: isPacked,
    EncryptionFlag: false,
    m_cbOffsetHeader: off,
    DataSize: size,
  }
  const header = Object.entries(flags).map(([name, value]) => element(name, String(value)))
  const start = new Uint8Array(4096)
  start.set(wide('STREAM_STORAGE_SIGNATURE_)!@#$%^&*('))
  start.set(wide(element('BackupLog', header.join(''))), 72)
  return joined([start, ...stored])
}
