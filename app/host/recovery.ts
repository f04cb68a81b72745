// Recovery copies of unsaved work, one compressed file per window. The pages write and delete them;
// a copy whose window crashed stays until its user has dealt with it.
import { mkdirSync } from 'node:fs'
import { mkdir, readdir, readFile, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import { gunzip, gzip } from 'node:zlib'
import type { RecoveredWork, RecoveryEntry } from '../bridge.ts'
import type { Handlers, Host } from './requests.ts'
import { removeFile, writeWhole } from './write-file.ts'

const EXTENSION = '.quinta'

function isRecoveredWork(value: unknown): value is RecoveredWork {
  if (typeof value !== 'object' || !value) return false
  return 'name' in value && 'saved' in value && 'text' in value && typeof value.text === 'string'
}

async function readCopy(path: string): Promise<RecoveredWork | null> {
  try {
    const copy: unknown = JSON.parse((await promisify(gunzip)(await readFile(path))).toString('utf8'))
    return isRecoveredWork(copy) ? copy : null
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
    const copy = await readCopy(path)
    const entry = copy && { id: file.slice(0, -EXTENSION.length), name: copy.name, saved: copy.saved }
    known.set(file, { state, entry })
    return entry
  }

  return {
    async recoverSave(_, { id, name, text }) {
      const path = pathOf(id)
      if (!path) return false
      try {
        mkdirSync(folder, { recursive: true })
        // Packed in its turn: a copy that is deleted meanwhile must not come back.
        await writeWhole(path, () => promisify(gzip)(JSON.stringify({ name, saved: Date.now(), text })))
        return true
      } catch {
        return false
      }
    },
    async recoverList() {
      await mkdir(folder, { recursive: true })
      const files = (await readdir(folder)).filter(file => file.endsWith(EXTENSION))
      const entries: RecoveryEntry[] = []
      // One after the other: copies can be large, and only one needs to be in memory.
      for (const file of files) {
        const entry = await entryOf(file)
        if (entry) entries.push(entry)
      }
      return entries.sort((a, b) => b.saved - a.saved)
    },
    async recoverLoad(_, id) {
      const path = pathOf(id)
      return path ? readCopy(path) : null
    },
    async recoverDelete(_, id) {
      const path = pathOf(id)
      if (path) await removeFile(path).catch(() => {})
      return true as const
    },
  }
}
