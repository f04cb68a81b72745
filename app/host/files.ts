// Workbook files and the dialogs that choose them. The host tells the page what kind of file it has read
// and hands over the content; it never looks into a workbook.
import { open, readFile, stat } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join, resolve } from 'node:path'
import type { FileFilter, UnreadFile } from '../bridge.ts'
import { endDialogOf, isThere } from '../toolkit/index.ts'
import type { FoundFile } from './page-contents.ts'
import type { Handlers, Host, HostWindow } from './requests.ts'
import { ChangedFile, ordinaryFile, reasonOf, writeWhole } from './write-file.ts'

const MB = 1024 * 1024
const MAX_PICTURE = 40 * MB
const MAX_INSERTED_FILE = 30 * MB

const ALL_FILES: FileFilter = { name: 'All Files', extensions: ['*'] }

const OPEN_FILTERS: FileFilter[] = [
  { name: 'All Spreadsheets', extensions: ['quinta', 'xlsx', 'xlsm', 'xltx', 'xltm', 'xls', 'csv', 'txt', 'tsv'] },
  { name: 'Quintabel Workbook', extensions: ['quinta'] },
  { name: 'Excel Workbook', extensions: ['xlsx', 'xlsm', 'xltx', 'xltm'] },
  { name: 'Excel 97-2003 Workbook', extensions: ['xls'] },
  { name: 'CSV (Comma delimited)', extensions: ['csv'] },
  { name: 'Text (Tab delimited)', extensions: ['txt', 'tsv'] },
  ALL_FILES,
]

const SAVE_FILTERS: FileFilter[] = [
  { name: 'Quintabel Workbook', extensions: ['quinta'] },
  { name: 'Excel Workbook', extensions: ['xlsx'] },
  { name: 'Excel Macro-Enabled Workbook', extensions: ['xlsm'] },
  { name: 'CSV UTF-8 (Comma delimited)', extensions: ['csv'] },
  { name: 'Text (Tab delimited)', extensions: ['txt'] },
  { name: 'PDF', extensions: ['pdf'] },
  { name: 'Web Page', extensions: ['html', 'htm'] },
]

const PICTURE_FILTERS: FileFilter[] = [
  { name: 'Pictures', extensions: ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp', 'svg', 'ico'] },
  ALL_FILES,
]

const PICTURE_TYPES = new Map([
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['bmp', 'image/bmp'],
  ['webp', 'image/webp'],
  ['svg', 'image/svg+xml'],
  ['ico', 'image/x-icon'],
])

/** Extension of a path in lower case, without its dot. */
const extensionOf = (path: string): string => extname(path).slice(1).toLowerCase()

const GZIP = [0x1f, 0x8b]

const beginsWith = (bytes: Uint8Array, ...start: number[]): boolean => start.every((byte, i) => bytes[i] === byte)

/** Whether a file begins with a blank, a line end or the mark of UTF-8. */
const isBlank = ([first = 0]: Uint8Array): boolean => [9, 10, 13, 32, 0xef].includes(first)

const isPackage = (extension: string): boolean => /^xl[st][xm]$/.test(extension)

async function firstBytes(path: string): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(4), 0, 4, 0)
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

function kindOf(extension: string, start: Uint8Array): FoundFile['kind'] {
  // The program's own files, whatever they are called.
  if (beginsWith(start, ...GZIP)) return 'quinta'
  if (isPackage(extension)) {
    // A workbook with a password is a compound file, which the page asks the password for. Some web pages send
    // blank lines before a package.
    if (beginsWith(start, 0x50, 0x4b) || beginsWith(start, 0xd0, 0xcf, 0x11, 0xe0) || isBlank(start)) return 'xlsx'
    throw new Error('This file is not a valid Excel workbook, or it is password-protected.')
  }
  if (extension === 'xls' || extension === 'quinta' || extension === 'csv') return extension
  return 'txt'
}

/** Hands a page a file that it opens as a workbook; a failure comes back as data. */
async function handFile(window: HostWindow, path: string): Promise<FoundFile | UnreadFile> {
  try {
    // Asked before: what another program saves while the page reads must count as changed.
    const { mtimeMs } = await ordinaryFile(path)
    const start = await firstBytes(path)
    const kind = kindOf(extensionOf(path), start)
    const content = await window.view.handFile(resolve(path))
    return { path, mtime: mtimeMs, kind, packed: beginsWith(start, ...GZIP), content }
  } catch (failure) {
    return { error: reasonOf(failure), path }
  }
}

/** The filters with the one for the suggested name first, which a dialog shows as chosen. */
function filtersFor(name: string, filters: FileFilter[]): FileFilter[] {
  const fitting = filters.find(filter => filter.extensions.includes(extensionOf(name)))
  return fitting ? [fitting, ...filters.filter(filter => filter !== fitting)] : filters
}

/** Reading, writing and choosing files. */
export function files(host: Host): Handlers {
  let folder = host.folders.documents

  const chooseFile = async (window: HostWindow, title: string, types: FileFilter[]): Promise<string | null> => {
    const path = await host.dialogs.openFile({ title, types, start: folder, parent: window.view })
    if (path) folder = dirname(path)
    return path
  }

  return {
    async openDialog(window, options) {
      const path = await chooseFile(window, options?.title ?? 'Open', options?.filters ?? OPEN_FILTERS)
      return path ? handFile(window, path) : null
    },
    readFile: handFile,
    exists: (_, path) => isThere(path),
    async stat(_, path) {
      const found = await stat(path).catch(() => null)
      return found && { size: found.size, mtime: found.mtimeMs, ctime: found.birthtimeMs }
    },
    async saveDialog(window, options) {
      const name = options?.defaultPath ?? ''
      const path = await host.dialogs.saveFile({
        title: options?.title ?? 'Save As',
        types: filtersFor(name, options?.filters ?? SAVE_FILTERS),
        start: isAbsolute(name) ? name : join(folder, name),
        parent: window.view,
      })
      if (path) folder = dirname(path)
      return path
    },
    endDialog(window) {
      endDialogOf(window.view)
      return true
    },
    async writeFile(_, { path, seen }, content) {
      try {
        const { size, mtimeMs } = await writeWhole(path, content, seen)
        return { ok: true, size, mtime: mtimeMs }
      } catch (failure) {
        return { error: reasonOf(failure), ...(failure instanceof ChangedFile && { changed: true }) }
      }
    },
    async openImage(window) {
      const path = await chooseFile(window, 'Insert Picture', PICTURE_FILTERS)
      if (!path) return null
      try {
        if ((await ordinaryFile(path)).size > MAX_PICTURE) return { error: 'That picture is larger than 40 MB.' }
        const type = PICTURE_TYPES.get(extensionOf(path)) ?? 'image/png'
        const dataUrl = `data:${type};base64,${(await readFile(path)).toString('base64')}`
        return { path, name: basename(path), dataUrl }
      } catch (failure) {
        return { error: reasonOf(failure) }
      }
    },
    async pickAnyFile(window, options) {
      const path = await chooseFile(window, options?.title ?? 'Browse', options?.filters ?? [ALL_FILES])
      if (!path) return null
      try {
        const { size } = await ordinaryFile(path)
        if (size > MAX_INSERTED_FILE) {
          return { error: 'That file is larger than 30 MB, too big to put in a workbook.' }
        }
        return { path, name: basename(path), base64: (await readFile(path)).toString('base64'), size }
      } catch (failure) {
        return { error: reasonOf(failure) }
      }
    },
  }
}
