// Recovery copies of unsaved work, one compressed file per window. The pages write and delete them;
// a copy whose window crashed stays until its user has dealt with it.
import { createReadStream, existsSync, mkdirSync } from 'node:fs'
import { mkdir, readdir, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'
import type { RecoveryEntry } from '../bridge.ts'
import type { Handlers, Host } from './requests.ts'
import { removeFile, removeLeftOvers, writeWhole } from './write-file.ts'

const EXTENSION = '.quinta'

/** Characters in which a copy has said its name and time. */
const HEAD = 70_000

/** Name and time of a copy, null when it is not whole. All of it is unpacked, but only the start is kept. */
async function readHead(path: string): Promise<Omit<RecoveryEntry, 'id'> | null> {
  let start = ''
  try {
    await pipeline(createReadStream(path), createGunzip(), async (texts: AsyncIterable<Buffer>) => {
      for await (const text of texts) if (start.length < HEAD) start += text.toString('latin1')
    })
    const head = /^\{"name":"(?:[^"\\]|\\.)*","saved":\d+(?=,"text":")/.exec(start)?.[0]
    return head ? JSON.parse(Buffer.from(`${head}}`, 'latin1').toString()) : null
  } catch {
    return null
  }
}

/** Keeping, listing and handing out recovery copies. */
export function recovery(host: Host): Handlers {
  const folder = join(host.folders.data, 'AutoRecover')
  /** What each copy held when it was last unpacked, and the state it had then: copies can be large. */
  const known = new Map<string, { state: string; entry: RecoveryEntry | null }>()

  /** Null for an id that would lead out of the folder. */
  const pathOf = (id: string): string | null => (id && basename(id) === id ? join(folder, id + EXTENSION) : null)

  const entryOf = async (file: string): Promise<RecoveryEntry | null> => {
    const path = join(folder, file)
    const found = await stat(path).catch(() => null)
    if (!found) return null
    const state = `${found.mtimeMs} ${found.size}`
    const before = known.get(file)
    if (before?.state === state) return before.entry
    const head = await readHead(path)
    const entry = head && { id: file.slice(0, -EXTENSION.length), ...head }
    known.set(file, { state, entry })
    return entry
  }

  return {
    async recoverSave(_, id, copy) {
      const path = pathOf(id)
      if (!path) return false
      try {
        mkdirSync(folder, { recursive: true })
        await writeWhole(path, copy)
        return true
      } catch {
        return false
      }
    },
    async recoverList() {
      await mkdir(folder, { recursive: true })
      // Each is as large as its workbook.
      await removeLeftOvers(folder)
      const files = (await readdir(folder)).filter(file => file.endsWith(EXTENSION))
      const entries: RecoveryEntry[] = []
      // One after the other: copies can be large, and only one needs to be in memory.
      for (const file of files) {
        const entry = await entryOf(file)
        if (entry) entries.push(entry)
      }
      return entries.sort((a, b) => b.saved - a.saved)
    },
    async recoverLoad(window, id) {
      const path = pathOf(id)
      return path && existsSync(path) ? window.view.handFile(path) : null
    },
    async recoverDelete(_, id) {
      const path = pathOf(id)
      if (path) await removeFile(path).catch(() => {})
      return true as const
    },
  }
}
