// Where Get Data reads: files, web addresses and databases. Pages get whole files, responses and rows, and
// make tables of them.
import { readFile, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Handlers, Host, HostWindow } from '../requests.ts'
import { friendly } from './failures.ts'
import { runSqlite, sqliteTables } from './sqlite.ts'
import { fetchAddress } from './web.ts'

const MAX_FILE = 512 * 1024 * 1024

/** Bytes whose base64 still is one text with room for the rest of the answer: no text may be longer. */
const MAX_AS_TEXT = (0x1fffffe8 - 1000) * (3 / 4)

const TOO_BIG = { error: 'This file is too big for Quintabel to read (over 512 MB).' }

const NO_FILE = { error: 'This is a folder or a device, not a file.' }

/** The data sources of queries. */
export function dataSources(host: Host): Handlers {
  let folder = host.folders.documents
  const gone = new WeakMap<HostWindow, AbortController>()

  /** Ends what a window has asked for when the window is gone. */
  const signalFor = (window: HostWindow): AbortSignal => {
    const known = gone.get(window)
    if (known) return known.signal
    const controller = new AbortController()
    gone.set(window, controller)
    window.onEnd(() => controller.abort())
    host.onQuit(() => controller.abort())
    return controller.signal
  }

  return {
    async dataPick(window, options) {
      const path = await host.dialogs.openFile({
        title: options?.title ?? 'Import Data',
        types: options?.filters ?? [{ name: 'All Files', extensions: ['*'] }],
        start: folder,
        parent: window.view,
      })
      if (path) folder = dirname(path)
      return path
    },
    async dataRead(_, path) {
      try {
        const found = await stat(path)
        // Devices and pipes may never end.
        if (!found.isFile()) return NO_FILE
        const { size, mtimeMs } = found
        if (size > Math.min(MAX_FILE, MAX_AS_TEXT)) return TOO_BIG
        return { base64: (await readFile(path)).toString('base64'), size, mtime: mtimeMs }
      } catch (failure) {
        return { error: friendly(failure) }
      }
    },
    dataFetch: (_, address) => fetchAddress(address),
    dataSqlite: (window, query) => runSqlite(query, signalFor(window)),
    dataSqliteTables: (window, path) => sqliteTables(path, signalFor(window)),
  }
}
