// ZIP archives, read from and written into one array of bytes. Deflating is the platform's work; it
// runs beside the page's own thread.
import { viewOf } from '../../core/bytes.ts'
import { CompressionStream, DecompressionStream, pause, utf8Bytes, utf8Text } from '../../core/platform.ts'

/** Bytes as an archive has them, and what it says of them: how they are packed, their checksum and size. */
export interface PackedData {
  data: Uint8Array
  method: number
  crc: number
  size: number
}

/** An entry to write: its text, its bytes, a long text in pieces of both, or what another archive had packed. */
export interface ZipEntry {
  name: string
  data: string | Uint8Array | readonly (string | Uint8Array)[] | PackedData
}

const NO_ARCHIVE = 'This file is not a valid workbook (no zip directory).'
const TOO_LARGE = 'This workbook unpacks to more than Quintabel can hold. It may be damaged, or made to do harm.'
const TOO_LARGE_TO_WRITE = 'The workbook is too large for this file format.'

const MB = 2 ** 20
/** What an archive may unpack to: enough for every sheet filled by people, too little for endless zeros. */
const mostUnpacked = (size: number): number => Math.min(32 * MB + size * 100, 3072 * MB)

// ---- checksums ----

/**
 * For eight bytes at a time: what each of them adds, by its distance from the last. Tables of 256 numbers, one behind
 * the other: of a single one the checksum reads quickest.
 */
const TABLE = makeTable()

function makeTable(): Int32Array {
  const table = new Int32Array(8 * 256)
  for (let n = 0; n < 256; n++) {
    let value = n
    for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1
    table[n] = value
  }
  for (let i = 256; i < table.length; i++) table[i] = (table[i - 256]! >>> 8) ^ table[table[i - 256]! & 255]!
  return table
}

/** Goes on with a checksum byte by byte. */
function addBytes(crc: number, bytes: Uint8Array, from: number, to: number): number {
  for (let i = from; i < to; i++) crc = (crc >>> 8) ^ TABLE[(crc ^ bytes[i]!) & 255]!
  return crc
}

/** The checksum of ZIP. `before` is the one of the bytes that stand in front. */
export function crc32(bytes: Uint8Array, before = 0): number {
  const { length, buffer, byteOffset } = bytes
  if (length < 16) return ~addBytes(~before, bytes, 0, length) >>> 0
  // Words of four bytes can only be read from every fourth place. The lowest byte comes first on every computer that
  // runs the program.
  const start = -byteOffset & 3
  let crc = addBytes(~before, bytes, 0, start)
  const words = new Int32Array(buffer, byteOffset + start, ((length - start) >>> 3) * 2)
  for (let i = 0; i < words.length; i += 2) {
    const a = words[i]! ^ crc
    const b = words[i + 1]!
    crc =
      TABLE[1792 + (a & 255)]! ^
      TABLE[1536 + ((a >>> 8) & 255)]! ^
      TABLE[1280 + ((a >>> 16) & 255)]! ^
      TABLE[1024 + (a >>> 24)]! ^
      TABLE[768 + (b & 255)]! ^
      TABLE[512 + ((b >>> 8) & 255)]! ^
      TABLE[256 + ((b >>> 16) & 255)]! ^
      TABLE[b >>> 24]!
  }
  return ~addBytes(crc, bytes, start + words.length * 4, length) >>> 0
}

// ---- deflate ----

/** Bytes that go through a stream between two pauses. */
const BYTES_A_STEP = 2 ** 20
/** Packed bytes are given to a stream in pieces of this size: each may unpack to a hundred times as much. */
const PACKED_PIECE = 2 ** 17

function* inPieces(bytes: Uint8Array, size: number): Generator<Uint8Array> {
  for (let at = 0; at < bytes.length; at += size) yield bytes.subarray(at, at + size)
}

type Stream = InstanceType<typeof CompressionStream>

/** Sends bytes through a stream and joins what comes out. Fails beyond `most` bytes. */
async function through(
  stream: Stream,
  input: Iterable<Uint8Array>,
  expected: number,
  most: number,
): Promise<Uint8Array> {
  const { bytes, failure } = await asFarAsPossible(stream, input, expected, most)
  if (failure !== undefined) throw failure
  return bytes
}

/** The same for bytes that may be damaged: gives what came out before the failure, and that. */
async function asFarAsPossible(
  stream: Stream,
  input: Iterable<Uint8Array>,
  expected: number,
  most: number,
): Promise<{ bytes: Uint8Array; failure?: unknown }> {
  const writer = stream.writable.getWriter()
  const feeding = (async () => {
    let untilPause = BYTES_A_STEP
    for (const bytes of input) {
      await writer.write(bytes)
      untilPause -= bytes.length
      if (untilPause > 0) continue
      await pause()
      untilPause = BYTES_A_STEP
    }
    await writer.close()
  })()
  // Its failure shows in the reading, too, which is awaited first.
  feeding.catch(() => {})
  const reader = stream.readable.getReader()
  let out = new Uint8Array(Math.min(expected, most))
  let length = 0
  const soFar = (): Uint8Array => (length === out.length ? out : out.subarray(0, length))
  for (;;) {
    const read = await reader.read().catch((failure: unknown) => ({ failure }))
    if ('failure' in read) return { bytes: soFar(), failure: read.failure }
    const { done, value } = read
    if (done || !value) break
    const end = length + value.length
    if (end > most) {
      reader.cancel().catch(() => {})
      throw new Error(TOO_LARGE)
    }
    if (end > out.length) {
      const longer = new Uint8Array(Math.min(most, Math.max(end, out.length * 2)))
      longer.set(out.subarray(0, length))
      out = longer
    }
    out.set(value, length)
    length = end
  }
  await feeding
  return { bytes: soFar() }
}

/** Unpacks raw deflate data; `expected` is its size as far as known. */
export const inflateRaw = (bytes: Uint8Array, expected = bytes.length * 4, most = Infinity): Promise<Uint8Array> =>
  through(new DecompressionStream('deflate-raw'), inPieces(bytes, PACKED_PIECE), expected, most)

/** The same for damaged data, as far as it goes. Small pieces lose little beside the fault. */
export const inflateDamaged = async (bytes: Uint8Array): Promise<Uint8Array> =>
  (await asFarAsPossible(new DecompressionStream('deflate-raw'), inPieces(bytes, 64), bytes.length * 4, Infinity)).bytes

export const deflateRaw = (bytes: Uint8Array): Promise<Uint8Array> =>
  through(new CompressionStream('deflate-raw'), inPieces(bytes, BYTES_A_STEP), Math.ceil(bytes.length / 4), Infinity)

// ---- reading ----

const LOCAL = 0x04034b50
const CENTRAL = 0x02014b50
const END = 0x06054b50
const END64 = 0x06064b50
const END64_LOCATOR = 0x07064b50
const LONGEST_COMMENT = 65_535

interface Directory {
  count: number
  offset: number
  /** How many bytes stand before the archive: blank lines of a web page, or a program that unpacks it. */
  before: number
}

function findDirectory(view: DataView): Directory {
  const last = view.byteLength - 22
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--) {
    if (view.getUint32(at, true) !== END) continue
    const count = view.getUint16(at + 10, true)
    const offset = view.getUint32(at + 16, true)
    const isLarge = offset === 0xffffffff || count === 0xffff
    if (!isLarge || at < 20 || view.getUint32(at - 20, true) !== END64_LOCATOR) {
      const start = at - view.getUint32(at + 12, true)
      const isMoved = start > offset && view.getUint32(start, true) === CENTRAL
      return { count, offset, before: isMoved ? start - offset : 0 }
    }
    const end64 = Number(view.getBigUint64(at - 12, true))
    if (end64 + 56 > view.byteLength) throw new Error(NO_ARCHIVE)
    const [many, from] = [end64 + 32, end64 + 48].map(place => Number(view.getBigUint64(place, true)))
    return { count: many!, offset: from!, before: 0 }
  }
  throw new Error(NO_ARCHIVE)
}

interface Entry {
  name: string
  method: number
  /** Checksum of the unpacked bytes. */
  crc: number
  /** Packed and unpacked sizes, and where the entry begins. */
  packed: number
  size: number
  offset: number
}

/** The entries of a directory; `isWhole` tells in the end whether there are as many as it says. */
function entriesOf(bytes: Uint8Array, view: DataView): { entries: Entry[]; isWhole: boolean } {
  const { count, offset, before } = findDirectory(view)
  const entries: Entry[] = []
  let at = offset + before
  while (at + 46 <= view.byteLength && view.getUint32(at, true) === CENTRAL) {
    const nameEnd = at + 46 + view.getUint16(at + 28, true)
    const extraEnd = nameEnd + view.getUint16(at + 30, true)
    const entry: Entry = {
      name: utf8Text(bytes.subarray(at + 46, nameEnd)),
      method: view.getUint16(at + 10, true),
      crc: view.getUint32(at + 16, true),
      packed: view.getUint32(at + 20, true),
      size: view.getUint32(at + 24, true),
      offset: view.getUint32(at + 42, true),
    }
    readLargeSizes(view, nameEnd, Math.min(extraEnd, view.byteLength), entry)
    entry.offset += before
    entries.push(entry)
    at = extraEnd + view.getUint16(at + 32, true)
  }
  const ends = at + 4 <= view.byteLength ? view.getUint32(at, true) : 0
  return { entries, isWhole: entries.length === count && (ends === END || ends === END64) }
}

/** Takes sizes that need more than 32 bits from where they are kept then. */
function readLargeSizes(view: DataView, at: number, end: number, entry: Entry): void {
  while (at + 4 <= end) {
    const id = view.getUint16(at, true)
    const fieldEnd = at + 4 + view.getUint16(at + 2, true)
    let value = at + 4
    for (const field of id === 1 ? (['size', 'packed', 'offset'] as const) : []) {
      if (entry[field] !== 0xffffffff || value + 8 > Math.min(fieldEnd, end)) continue
      entry[field] = Number(view.getBigUint64(value, true))
      value += 8
    }
    at = fieldEnd
  }
}

/** What came out of an entry, and whether that is all that was packed. */
export interface Unpacked {
  bytes: Uint8Array
  isWhole: boolean
}
const NOTHING: Unpacked = { bytes: new Uint8Array(), isWhole: false }

/** An archive whose entries are unpacked one by one, when they are needed. */
export class Archive {
  /** Entries by name, in the order of the directory. Folders are left out. */
  private readonly entries: ReadonlyMap<string, Entry>
  /** Its directory lists as many entries as it says, by the names that they have. */
  readonly isWhole: boolean
  private readonly bytes: Uint8Array
  private readonly view: DataView
  private room: number

  /** Throws a sentence for the user when the bytes are no archive. */
  constructor(archive: Uint8Array | ArrayBuffer) {
    const bytes = archive instanceof Uint8Array ? archive : new Uint8Array(archive)
    this.bytes = bytes
    this.view = viewOf(bytes)
    this.room = mostUnpacked(bytes.length)
    const { entries, isWhole } = entriesOf(bytes, this.view)
    this.entries = new Map(entries.filter(({ name }) => !name.endsWith('/')).map(entry => [entry.name, entry]))
    this.isWhole = isWhole && entries.every(entry => this.isNamed(entry))
  }

  /** Whether an entry has the same name where it stands as in the directory. */
  private isNamed({ offset, name }: Entry): boolean {
    const { bytes, view } = this
    if (offset + 30 > bytes.length) return false
    return utf8Text(bytes.subarray(offset + 30, offset + 30 + view.getUint16(offset + 26, true))) === name
  }

  get names(): IterableIterator<string> {
    return this.entries.keys()
  }

  /** An entry as it is packed; null when there is none. Unpack it before you take it over. */
  packed(name: string): PackedData | null {
    const { bytes, view } = this
    const entry = this.entries.get(name)
    if (!entry || entry.offset + 30 > bytes.length) return null
    const { offset, packed, method, crc, size } = entry
    const start = offset + 30 + view.getUint16(offset + 26, true) + view.getUint16(offset + 28, true)
    return { data: bytes.subarray(start, start + packed), method, crc, size }
  }

  /** A packed entry of at least this size, for which room is kept; null when there is none, or too little room. */
  takeLarge(name: string, least: number): PackedData | null {
    const packed = this.packed(name)
    if (packed?.method !== 8 || packed.size < least || packed.size > this.room) return null
    this.room -= packed.size
    return packed
  }

  /** What an entry of that name holds. Throws when all that was unpacked so far is more than there is room for. */
  async unpack(name: string): Promise<Unpacked> {
    const { room } = this
    const packed = this.packed(name)
    if (!packed || (packed.method !== 0 && packed.method !== 8)) return NOTHING
    const { data, method, size, crc } = packed
    if (size > room) throw new Error(TOO_LARGE)
    if (data.length > room) throw new Error(TOO_LARGE)
    const found =
      method === 0
        ? { bytes: data.slice() }
        : await asFarAsPossible(new DecompressionStream('deflate-raw'), inPieces(data, PACKED_PIECE), size, room)
    this.room -= found.bytes.length
    return { bytes: found.bytes, isWhole: !('failure' in found) && crc32(found.bytes) === crc }
  }
}

/** The entries of an archive by name, unpacked, in the order of its directory. Throws when one is damaged. */
export async function readZip(archive: Uint8Array | ArrayBuffer): Promise<Map<string, Uint8Array>> {
  const opened = new Archive(archive)
  const unpacked = new Map<string, Uint8Array>()
  for (const name of opened.names) {
    const { bytes, isWhole } = await opened.unpack(name)
    if (!isWhole) throw new Error(`This file is damaged: its part ${name} can't be unpacked.`)
    unpacked.set(name, bytes)
  }
  return unpacked
}

// ---- writing ----

/** Shorter entries are stored as they are. */
const WORTH_PACKING = 65
/** Pictures that are packed in themselves: photos would take long, and get no smaller. */
const IS_PACKED = /\.(?:jpe?g|png|gif|webp)$/i
const MOST_ENTRIES = 65_535
const MOST_BYTES = 2 ** 32 - 1
/** Characters of a long text that are turned into bytes at a time. */
const PIECE = 2 ** 18

/** A text in pieces as bytes, some at a time. */
function* bytesOf(pieces: readonly (string | Uint8Array)[]): Generator<Uint8Array> {
  let text = ''
  for (const piece of pieces) {
    if (typeof piece === 'string') text += piece
    if (text && (text.length >= PIECE || typeof piece !== 'string')) {
      yield utf8Bytes(text)
      text = ''
    }
    if (typeof piece !== 'string') yield piece
  }
  if (text) yield utf8Bytes(text)
}

interface Packed {
  name: Uint8Array
  method: number
  crc: number
  size: number
  data: Uint8Array
}

async function pack({ name, data }: ZipEntry): Promise<Packed> {
  if (typeof data === 'object' && 'crc' in data) return { ...data, name: utf8Bytes(name) }
  if (data instanceof Uint8Array && IS_PACKED.test(name)) {
    if (data.length > BYTES_A_STEP) await pause()
    return { name: utf8Bytes(name), method: 0, crc: crc32(data), size: data.length, data }
  }
  const chunks = data instanceof Uint8Array ? [data] : bytesOf(typeof data === 'string' ? [data] : data)
  const measured = { name: utf8Bytes(name), crc: 0, size: 0 }
  const first: Uint8Array[] = []
  const counted = function* (): Generator<Uint8Array> {
    for (const chunk of chunks) {
      measured.crc = crc32(chunk, measured.crc)
      measured.size += chunk.length
      yield chunk
    }
  }
  const input = counted()
  // Only a text of a single short piece can be too short for packing.
  const start = input.next()
  if (!start.done) first.push(start.value)
  if (measured.size < WORTH_PACKING) {
    const rest = [...input]
    if (rest.length === 0) return { ...measured, method: 0, data: first[0] ?? new Uint8Array() }
    first.push(...rest)
  }
  const all = function* (): Generator<Uint8Array> {
    yield* first
    yield* input
  }
  const packed = await through(new CompressionStream('deflate-raw'), all(), PIECE, Infinity)
  return { ...measured, method: 8, data: packed }
}

/** Date and time as ZIP keeps them, to two seconds. */
const stampOf = (now: Date): { time: number; date: number } => ({
  time: now.getHours() * 2048 + now.getMinutes() * 32 + (now.getSeconds() >> 1),
  date: (now.getFullYear() - 1980) * 512 + (now.getMonth() + 1) * 32 + now.getDate(),
})

/** The archive of some entries, in their order. */
export async function writeZip(entries: readonly ZipEntry[]): Promise<Uint8Array> {
  if (entries.length > MOST_ENTRIES) throw new Error(TOO_LARGE_TO_WRITE)
  const stamp = stampOf(new Date())
  const packed: Packed[] = []
  for (const entry of entries) packed.push(await pack(entry))
  const headers = packed.reduce((sum, { name }) => sum + 30 + 46 + 2 * name.length, 22)
  const total = packed.reduce((sum, { data }) => sum + data.length, headers)
  if (total > MOST_BYTES || packed.some(({ size }) => size > MOST_BYTES)) throw new Error(TOO_LARGE_TO_WRITE)

  const out = new Writer(new Uint8Array(total))
  const offsets: number[] = []
  for (const entry of packed) {
    offsets.push(out.at)
    out.u32(LOCAL)
    writeCommon(out, entry, stamp)
    out.bytes(entry.name)
    out.bytes(entry.data)
  }
  const directory = out.at
  for (const [i, entry] of packed.entries()) {
    out.u32(CENTRAL)
    out.u16(20)
    writeCommon(out, entry, stamp)
    out.skip(10)
    out.u32(offsets[i]!)
    out.bytes(entry.name)
  }
  const size = out.at - directory
  out.u32(END)
  out.skip(4)
  out.u16(packed.length)
  out.u16(packed.length)
  out.u32(size)
  out.u32(directory)
  return out.target
}

/** What an entry's own header and its line in the directory share. */
function writeCommon(
  out: Writer,
  { name, method, crc, size, data }: Packed,
  { time, date }: ReturnType<typeof stampOf>,
) {
  out.u16(20)
  // Names are UTF-8.
  out.u16(0x0800)
  out.u16(method)
  out.u16(time)
  out.u16(date)
  out.u32(crc)
  out.u32(data.length)
  out.u32(size)
  out.u16(name.length)
  out.u16(0)
}

/** Fills an array of zeros from its start, lowest byte first. */
class Writer {
  readonly target: Uint8Array
  private readonly view: DataView
  at = 0

  constructor(target: Uint8Array) {
    this.target = target
    this.view = new DataView(target.buffer)
  }
  u16(value: number): void {
    this.view.setUint16(this.at, value, true)
    this.at += 2
  }
  u32(value: number): void {
    this.view.setUint32(this.at, value, true)
    this.at += 4
  }
  bytes(bytes: Uint8Array): void {
    this.target.set(bytes, this.at)
    this.at += bytes.length
  }
  skip(count: number): void {
    this.at += count
  }
}
