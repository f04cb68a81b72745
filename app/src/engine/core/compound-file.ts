// Compound files: a small file system in one file, with storages for folders and streams for files. Old workbooks,
// macro projects and workbooks with a password are kept in them. The whole tree is read at once. Damage costs what
// it hits and nothing else, and no file makes the reader copy much more than the file holds.
import { viewOf } from './bytes.ts'
import { isSameName } from './index.ts'

/** A storage or a stream. Only storages have children, only streams have data. */
export interface CfbNode {
  name: string
  type: 'root' | 'storage' | 'stream'
  /** Sixteen bytes that tell which program the storage belongs to; zero for most. */
  clsid?: Uint8Array
  children?: CfbNode[]
  data?: Uint8Array
}

export const SIG: readonly number[] = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1]
export const FREESECT = 0xffffffff
export const ENDOFCHAIN = 0xfffffffe
export const FATSECT = 0xfffffffd
export const DIFSECT = 0xfffffffc
export const NOSTREAM = 0xffffffff
/** Size of an entry of the directory. */
export const ENTRY = 128
/** Where the header begins to list the sectors of the FAT, and how many it has room for. */
export const HEADER_LIST = { at: 76, length: 109 }

const SHORTEST = 512

/** Whether some bytes begin like a compound file. */
export const isCfb = (bytes: Uint8Array | null | undefined): boolean =>
  !!bytes && bytes.length >= SHORTEST && SIG.every((byte, i) => bytes[i] === byte)

/** The order of names in a storage: shorter ones first, those of one length without regard to case. */
export function cmpName(a: string, b: string): number {
  if (a.length !== b.length) return a.length - b.length
  const upperA = a.toUpperCase()
  const upperB = b.toUpperCase()
  if (upperA === upperB) return 0
  return upperA < upperB ? -1 : 1
}

/** Finds a node by a path such as "VBA/dir", in any case. */
export function cfbFind(node: CfbNode | null | undefined, path: string): CfbNode | null {
  let found = node ?? null
  for (const name of path.split('/')) {
    if (name === '') continue
    found = found?.children?.find(child => isSameName(child.name, name)) ?? null
  }
  return found
}

/** The sectors of one size: where they lie, and which follows which. */
interface Sectors {
  bytes: Uint8Array
  /** Where sector 0 begins. */
  start: number
  size: number
  next: Uint32Array
}

/** Whole words of some bytes, the lowest byte of each first. */
function wordsOf(bytes: Uint8Array): Uint32Array {
  const view = viewOf(bytes)
  return Uint32Array.from({ length: bytes.length >> 2 }, (_, i) => view.getUint32(4 * i, true))
}

/** Joins the sectors of a chain, at most `length` bytes. A loop or an impossible sector ends the chain. */
function readChain(sectors: Sectors, first: number, length: number): Uint8Array {
  const { bytes, start, size, next } = sectors
  const seen = new Set<number>()
  for (let sector = first; sector < next.length && !seen.has(sector) && seen.size * size < length; ) {
    seen.add(sector)
    sector = next[sector]!
  }
  const joined = new Uint8Array(Math.min(seen.size * size, length))
  let at = 0
  for (const sector of seen) {
    const from = start + sector * size
    joined.set(bytes.subarray(from, Math.min(from + size, from + joined.length - at)), at)
    at += size
  }
  return joined
}

/** The sectors that hold the FAT. The header names the first of them, a chain of sectors the others. */
function fatSectors(bytes: Uint8Array, size: number): number[] {
  const view = viewOf(bytes)
  const inFile = Math.floor(bytes.length / size)
  const count = Math.min(view.getUint32(44, true), inFile)
  const listed: number[] = []
  const take = (at: number, length: number): void => {
    for (let i = 0; i < length && listed.length < count; i++) {
      const sector = view.getUint32(at + 4 * i, true)
      if (sector !== FREESECT) listed.push(sector)
    }
  }
  take(HEADER_LIST.at, HEADER_LIST.length)
  const seen = new Set<number>()
  let sector = view.getUint32(68, true)
  while (listed.length < count && !seen.has(sector) && (sector + 2) * size <= bytes.length) {
    seen.add(sector)
    const at = (sector + 1) * size
    take(at, size / 4 - 1)
    sector = view.getUint32(at + size - 4, true)
  }
  return listed
}

function readFat(bytes: Uint8Array, size: number): Uint32Array {
  const parts = fatSectors(bytes, size)
  // What a cut file lacks leads nowhere, and leaves the other sectors their numbers.
  const fat = new Uint32Array((parts.length * size) / 4).fill(FREESECT)
  for (const [i, sector] of parts.entries()) {
    fat.set(wordsOf(bytes.subarray((sector + 1) * size, (sector + 2) * size)), (i * size) / 4)
  }
  return fat
}

interface Entry {
  node: CfbNode
  left: number
  right: number
  child: number
  start: number
  size: number
}

const TYPES: Readonly<Record<number, CfbNode['type']>> = { 2: 'stream', 5: 'root' }

function readEntry(bytes: Uint8Array, at: number, hasLongSizes: boolean): Entry {
  const view = viewOf(bytes)
  const units = Math.min(32, Math.max(0, (view.getUint16(at + 64, true) >> 1) - 1))
  const name = String.fromCharCode(...Array.from({ length: units }, (_, i) => view.getUint16(at + 2 * i, true)))
  const type = TYPES[bytes[at + 66]!] ?? 'storage'
  return {
    node: { name, type, clsid: bytes.slice(at + 80, at + 96) },
    left: view.getUint32(at + 68, true),
    right: view.getUint32(at + 72, true),
    child: view.getUint32(at + 76, true),
    start: view.getUint32(at + 116, true),
    size: view.getUint32(at + 120, true) + (hasLongSizes ? view.getUint32(at + 124, true) * 0x1_0000_0000 : 0),
  }
}

/** The entries of a storage in the order of their names. `seen` keeps a damaged file from naming one twice. */
function entriesBelow(directory: readonly Entry[], top: number, seen: Set<number>): Entry[] {
  const found: Entry[] = []
  const path: Entry[] = []
  let at = top
  for (;;) {
    while (at < directory.length && !seen.has(at)) {
      seen.add(at)
      path.push(directory[at]!)
      at = directory[at]!.left
    }
    const entry = path.pop()
    if (!entry) return found
    found.push(entry)
    at = entry.right
  }
}

/** Reads a compound file; the root's node holds all others. */
export function readCfbTree(bytes: Uint8Array): CfbNode {
  if (!isCfb(bytes)) throw new Error('This is not a compound file.')
  const header = viewOf(bytes)
  const shift = header.getUint16(30, true)
  const miniShift = header.getUint16(32, true)
  if ((shift !== 9 && shift !== 12) || miniShift !== 6) throw new Error('This compound file is damaged.')
  const size = 1 << shift
  const sectors: Sectors = { bytes, start: size, size, next: readFat(bytes, size) }

  const listing = readChain(sectors, header.getUint32(48, true), bytes.length)
  const directory = Array.from({ length: Math.floor(listing.length / ENTRY) }, (_, i) =>
    readEntry(listing, i * ENTRY, size !== 512),
  )
  const root = directory[0]
  // Where a cut file ends before its list, it reads as zeros: the root would be in itself.
  if (!root || root.child === 0) throw new Error('This compound file is damaged: its list of contents is missing.')
  root.node.type = 'root'

  const cutoff = header.getUint32(56, true)
  const hasMini = header.getUint32(64, true) !== 0
  const mini: Sectors = {
    bytes: readChain(sectors, root.start, root.size),
    start: 0,
    size: 1 << miniShift,
    next: wordsOf(hasMini ? readChain(sectors, header.getUint32(60, true), bytes.length) : new Uint8Array()),
  }
  // Sound streams share no sectors, so all of them together are no longer than the file.
  let room = 2 * bytes.length
  const dataOf = (entry: Entry): Uint8Array => {
    const data = readChain(entry.size < cutoff ? mini : sectors, entry.start, Math.min(entry.size, room))
    room -= data.length
    return data
  }

  const seen = new Set([0])
  const waiting = [root]
  for (let storage = waiting.pop(); storage; storage = waiting.pop()) {
    const entries = entriesBelow(directory, storage.child, seen)
    storage.node.children = entries.map(entry => entry.node)
    for (const entry of entries) {
      if (entry.node.type === 'stream') entry.node.data = dataOf(entry)
      else waiting.push(entry)
    }
  }
  return root.node
}
