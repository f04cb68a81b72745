// The directory of a macro project: records about the project and its references, then about each module. What this
// program has no use for is kept as bytes and written back.
import { viewOf } from '../../core/bytes.ts'
import { concat, le32, utf16le } from '../../encryption/bytes.ts'
import type { MacroModule } from '../../workbook/macro-project.ts'
import { decodeText, encodeText, WESTERN } from './code-pages.ts'

const ID = {
  sysKind: 0x01,
  codePage: 0x03,
  projectName: 0x04,
  version: 0x09,
  modules: 0x0f,
  end: 0x10,
  moduleName: 0x19,
  streamName: 0x1a,
  docString: 0x1c,
  procedural: 0x21,
  other: 0x22,
  readOnly: 0x25,
  private: 0x28,
  moduleEnd: 0x2b,
  offset: 0x31,
  moduleNameUnicode: 0x47,
} as const

/** Records that a second one follows with the same text in Unicode, and the id of that one. */
const PAIRED: ReadonlyMap<number, number> = new Map([
  [0x05, 0x40],
  [0x06, 0x3d],
  [0x0c, 0x3c],
  [0x16, 0x3e],
  [0x1a, 0x32],
  [0x1c, 0x48],
])

export interface DirectoryModule {
  name: string
  streamName: string
  /** Whether it is a standard module. */
  isProcedural: boolean
  /** Where the compressed text begins in the module's stream. */
  offset: number
  readOnly: boolean
  private: boolean
  doc: string
}

export interface Directory {
  codePage: number
  projectName: string
  /** Everything before the modules. */
  info: Uint8Array | null
  modules: DirectoryModule[]
}

const u16 = (n: number): Uint8Array => Uint8Array.of(n, n >> 8)

interface DirectoryRecord {
  readonly id: number
  readonly at: number
  readonly data: Uint8Array
  /** The same text in Unicode, when the record has one. */
  readonly unicode: Uint8Array | null
}

function* records(bytes: Uint8Array): Generator<DirectoryRecord> {
  const view = viewOf(bytes)
  const sized = (at: number): Uint8Array => bytes.subarray(at + 6, at + 6 + view.getUint32(at + 2, true))
  for (let at = 0; at + 6 <= bytes.length; ) {
    const start = at
    const id = view.getUint16(at, true)
    const data = sized(at)
    // The version is two bytes longer than its size says.
    at += 6 + data.length + (id === ID.version ? 2 : 0)
    const partner = PAIRED.get(id)
    let unicode: Uint8Array | null = null
    if (partner !== undefined && at + 6 <= bytes.length && view.getUint16(at, true) === partner) {
      unicode = sized(at)
      at += 6 + unicode.length
    }
    yield { id, at: start, data, unicode }
  }
}

const number = (data: Uint8Array): number => data.reduceRight((n, byte) => n * 256 + byte, 0)
const unicodeText = (data: Uint8Array): string => decodeText(data.subarray(0, data.length & ~1), 1200)

export function parseDir(bytes: Uint8Array): Directory {
  const dir: Directory = { codePage: WESTERN, projectName: 'VBAProject', info: null, modules: [] }
  let module: DirectoryModule | null = null
  for (const { id, at, data, unicode } of records(bytes)) {
    if (id === ID.end) break
    if (id === ID.codePage) dir.codePage = number(data)
    else if (id === ID.projectName) dir.projectName = decodeText(data, dir.codePage)
    else if (id === ID.modules) dir.info = bytes.slice(0, at)
    else if (id === ID.moduleName) {
      const name = decodeText(data, dir.codePage)
      module = { name, streamName: '', isProcedural: true, offset: 0, readOnly: false, private: false, doc: '' }
      dir.modules.push(module)
    } else if (id === ID.moduleEnd) module = null
    else if (module) moduleRecord(module, id, data, unicode, dir.codePage)
  }
  return dir
}

function moduleRecord(
  module: DirectoryModule,
  id: number,
  data: Uint8Array,
  unicode: Uint8Array | null,
  codePage: number,
): void {
  const text = (): string => (unicode?.length ? unicodeText(unicode) : decodeText(data, codePage))
  if (id === ID.moduleNameUnicode) module.name = unicodeText(data) || module.name
  else if (id === ID.streamName) module.streamName = text()
  else if (id === ID.docString) module.doc = text()
  else if (id === ID.offset) module.offset = number(data)
  else if (id === ID.procedural || id === ID.other) module.isProcedural = id === ID.procedural
  else if (id === ID.readOnly) module.readOnly = true
  else if (id === ID.private) module.private = true
}

// ---- writing ----

const record = (id: number, data: Uint8Array): Uint8Array => concat(u16(id), le32(data.length), data)
const paired = (id: number, data: Uint8Array, unicode: Uint8Array): Uint8Array =>
  concat(record(id, data), record(PAIRED.get(id)!, unicode))
const NONE = new Uint8Array()

const AUTOMATION = '*\\G{00020430-0000-0000-C000-000000000046}#2.0#0#C:\\Windows\\System32\\stdole2.tlb#OLE Automation'

/** The records before the modules for a project that was never in a file. */
export function newInfo(name: string, codePage: number): Uint8Array {
  const library = encodeText(AUTOMATION)
  return concat(
    record(ID.sysKind, le32(3)),
    record(0x02, le32(1033)),
    record(0x14, le32(1033)),
    record(ID.codePage, u16(codePage)),
    record(ID.projectName, encodeText(name, codePage)),
    paired(0x05, NONE, NONE),
    paired(0x06, NONE, NONE),
    record(0x07, le32(0)),
    record(0x08, le32(0)),
    concat(u16(ID.version), le32(4), le32(1), u16(1)),
    paired(0x0c, NONE, NONE),
    paired(0x16, encodeText('stdole'), utf16le('stdole')),
    record(0x0d, concat(le32(library.length), library, le32(0), u16(0))),
  )
}

/** The records of an opened project with another code page. */
export function patchCodePage(info: Uint8Array, codePage: number): Uint8Array {
  const patched = info.slice()
  for (const { id, at, data } of records(info)) {
    if (id !== ID.codePage || data.length !== 2) continue
    patched.set(u16(codePage), at + 6)
    break
  }
  return patched
}

/** The records of one module; `offset` is where its compressed text begins. */
function moduleRecords(module: MacroModule, codePage: number, offset: number): Uint8Array {
  const { name, stream, doc, kind } = module
  return concat(
    record(ID.moduleName, encodeText(name, codePage)),
    record(ID.moduleNameUnicode, utf16le(name)),
    paired(ID.streamName, encodeText(stream, codePage), utf16le(stream)),
    paired(ID.docString, encodeText(doc, codePage), utf16le(doc)),
    record(ID.offset, le32(offset)),
    record(0x1e, le32(0)),
    record(0x2c, u16(0xffff)),
    record(kind === 'std' ? ID.procedural : ID.other, NONE),
    module.readOnly ? record(ID.readOnly, NONE) : NONE,
    module.private ? record(ID.private, NONE) : NONE,
    record(ID.moduleEnd, NONE),
  )
}

/** The whole directory, not yet compressed. */
export function directoryBytes(
  info: Uint8Array,
  modules: readonly { readonly module: MacroModule; readonly offset: number }[],
  codePage: number,
): Uint8Array {
  return concat(
    info,
    record(ID.modules, u16(modules.length)),
    record(0x13, u16(0xffff)),
    ...modules.map(({ module, offset }) => moduleRecords(module, codePage, offset)),
    record(ID.end, NONE),
  )
}
