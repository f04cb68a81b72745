// Writes compound files. All streams are laid out first, then each part is copied to its place: the FAT, the
// directory, the short streams in one stream of small sectors, and the long ones.
import {
  type CfbNode,
  cmpName,
  DIFSECT,
  ENDOFCHAIN,
  ENTRY,
  FATSECT,
  FREESECT,
  HEADER_LIST,
  NOSTREAM,
  SIG,
} from './compound-file.ts'

const SECTOR = 512
const MINI = 64
/** Streams shorter than this share the stream of small sectors. */
const CUTOFF = 4096
const LONGEST_NAME = 31
const WORDS = SECTOR / 4

interface Entry {
  node: CfbNode
  type: 1 | 2 | 5
  isBlack: boolean
  left: number
  right: number
  child: number
  start: number
  size: number
}

const newEntry = (node: CfbNode, type: Entry['type']): Entry => ({
  node,
  type,
  isBlack: true,
  left: NOSTREAM,
  right: NOSTREAM,
  child: NOSTREAM,
  start: type === 2 ? ENDOFCHAIN : 0,
  size: 0,
})

/** Links sorted siblings as a balanced tree whose deepest level is red; returns the number of its top. */
function linkSiblings(directory: readonly Entry[], first: number, count: number): number {
  const deepest = Math.floor(Math.log2(count))
  const link = (low: number, high: number, level: number): number => {
    if (low > high) return NOSTREAM
    const middle = (low + high) >> 1
    const entry = directory[first + middle]!
    entry.isBlack = level === 0 || level < deepest
    entry.left = link(low, middle - 1, level + 1)
    entry.right = link(middle + 1, high, level + 1)
    return first + middle
  }
  return link(0, count - 1, 0)
}

function listEntries(root: CfbNode): Entry[] {
  const directory = [newEntry({ ...root, name: 'Root Entry' }, 5)]
  const list = (storage: Entry): void => {
    const children = [...(storage.node.children ?? [])].sort((a, b) => cmpName(a.name, b.name))
    const first = directory.length
    const entries = children.map(child => newEntry(child, child.type === 'stream' ? 2 : 1))
    directory.push(...entries)
    storage.child = linkSiblings(directory, first, entries.length)
    for (const entry of entries) if (entry.type !== 2) list(entry)
  }
  list(directory[0]!)
  return directory
}

/** A run of sectors that follow each other. */
interface Run {
  bytes: Uint8Array
  start: number
}
const sectorsOf = (length: number): number => Math.ceil(length / SECTOR)

/** Numbers as bytes, in whole sectors. */
function wordSectors(words: readonly number[]): Uint8Array {
  const bytes = new Uint8Array(sectorsOf(4 * words.length) * SECTOR).fill(0xff)
  const view = new DataView(bytes.buffer)
  for (const [i, word] of words.entries()) view.setUint32(4 * i, word, true)
  return bytes
}

/** Joins the short streams; each starts at a small sector of its own. */
function packShort(directory: readonly Entry[]): { bytes: Uint8Array; fat: number[] } {
  const fat: number[] = []
  const packed: { data: Uint8Array; at: number }[] = []
  for (const entry of directory) {
    const { data } = entry.node
    if (entry.type !== 2 || !data?.length || data.length >= CUTOFF) continue
    entry.start = fat.length
    packed.push({ data, at: fat.length * MINI })
    const count = Math.ceil(data.length / MINI)
    for (let i = 1; i < count; i++) fat.push(fat.length + 1)
    fat.push(ENDOFCHAIN)
  }
  const bytes = new Uint8Array(fat.length * MINI)
  for (const { data, at } of packed) bytes.set(data, at)
  return { bytes, fat }
}

/**
 * How many sectors the FAT takes, which counts its own sectors too, and how many the list of those beyond the header's.
 */
function fatSize(dataSectors: number): { fat: number; lists: number } {
  for (let fat = 1; ; ) {
    const lists = Math.max(0, Math.ceil((fat - HEADER_LIST.length) / (WORDS - 1)))
    const needed = Math.ceil((dataSectors + fat + lists) / WORDS)
    if (needed <= fat) return { fat, lists }
    fat = needed
  }
}

function writeEntry(bytes: Uint8Array, at: number, entry: Entry | undefined): void {
  const view = new DataView(bytes.buffer, bytes.byteOffset + at, ENTRY)
  const links = entry ? [entry.left, entry.right, entry.child] : [NOSTREAM, NOSTREAM, NOSTREAM]
  for (const [i, link] of links.entries()) view.setUint32(68 + 4 * i, link, true)
  if (!entry) return
  const { clsid } = entry.node
  const name = entry.node.name.slice(0, LONGEST_NAME)
  for (let i = 0; i < name.length; i++) view.setUint16(2 * i, name.charCodeAt(i), true)
  view.setUint16(64, (name.length + 1) * 2, true)
  view.setUint8(66, entry.type)
  view.setUint8(67, entry.isBlack ? 1 : 0)
  if (clsid?.length === 16) bytes.set(clsid, at + 80)
  view.setUint32(116, entry.start, true)
  view.setUint32(120, entry.size, true)
}

interface Header {
  fat: number
  lists: number
  directory: number
  miniFat: Run
}

function writeHeader(bytes: Uint8Array, { fat, lists, directory, miniFat }: Header): void {
  const view = new DataView(bytes.buffer)
  bytes.set(SIG)
  for (const [at, value] of [
    [24, 0x3e],
    [26, 3],
    [28, 0xfffe],
    [30, 9],
    [32, 6],
  ] as const) {
    view.setUint16(at, value, true)
  }
  for (const [at, value] of [
    [44, fat],
    [48, directory],
    [56, CUTOFF],
    [60, miniFat.start],
    [64, sectorsOf(miniFat.bytes.length)],
    [68, lists ? fat : ENDOFCHAIN],
    [72, lists],
  ] as const) {
    view.setUint32(at, value, true)
  }
  for (let i = 0; i < HEADER_LIST.length; i++) {
    view.setUint32(HEADER_LIST.at + 4 * i, i < fat ? i : FREESECT, true)
  }
}

/** Where the sectors of the FAT lie that the header has no room for. */
function sectorLists(fat: number, lists: number): number[] {
  const words: number[] = []
  for (let list = 0; list < lists; list++) {
    const first = HEADER_LIST.length + list * (WORDS - 1)
    for (let i = 0; i < WORDS - 1; i++) words.push(first + i < fat ? first + i : FREESECT)
    words.push(list + 1 < lists ? fat + list + 1 : ENDOFCHAIN)
  }
  return words
}

/** Writes a tree of storages and streams as a compound file. */
export function writeCfb(root: CfbNode): Uint8Array {
  const directory = listEntries(root)
  const short = packShort(directory)
  const long = directory.filter(entry => entry.type === 2 && (entry.node.data?.length ?? 0) >= CUTOFF)
  const listing = new Uint8Array(sectorsOf(directory.length * ENTRY) * SECTOR)

  const parts = [listing, wordSectors(short.fat), short.bytes, ...long.map(entry => entry.node.data!)]
  const counts = fatSize(parts.reduce((sum, part) => sum + sectorsOf(part.length), 0))
  const fat: number[] = [...Array<number>(counts.fat).fill(FATSECT), ...Array<number>(counts.lists).fill(DIFSECT)]
  const runs = parts.map((bytes): Run => {
    const start = bytes.length ? fat.length : ENDOFCHAIN
    const count = sectorsOf(bytes.length)
    for (let i = 1; i < count; i++) fat.push(fat.length + 1)
    if (count) fat.push(ENDOFCHAIN)
    return { bytes, start }
  })

  const [listed, miniFat, mini, ...longRuns] = runs as [Run, Run, Run, ...Run[]]
  for (const entry of directory) if (entry.type === 2) entry.size = entry.node.data?.length ?? 0
  for (const [i, entry] of long.entries()) entry.start = longRuns[i]!.start
  directory[0]!.start = mini.start
  directory[0]!.size = mini.bytes.length
  for (let i = 0; i * ENTRY < listing.length; i++) writeEntry(listing, i * ENTRY, directory[i])

  const file = new Uint8Array((1 + fat.length) * SECTOR)
  writeHeader(file, { ...counts, directory: listed.start, miniFat })
  file.set(wordSectors(fat), SECTOR)
  file.set(wordSectors(sectorLists(counts.fat, counts.lists)), (1 + counts.fat) * SECTOR)
  for (const { bytes, start } of runs) if (bytes.length) file.set(bytes, (1 + start) * SECTOR)
  return file
}
