// Workbook files and the dialogs that choose them. The host tells the page what kind of file it has read
// and hands over the content; it never looks into a workbook.
import { constants } from 'node:buffer'
import { existsSync } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join } from 'node:path'
import { promisify } from 'node:util'
import { gunzip, gzip } from 'node:zlib'
import type { FileFilter, FileToWrite, OpenedFile, UnreadFile } from '../bridge.ts'
import type { Handlers, Host } from './requests.ts'
import { reasonOf, writeWhole } from './write-file.ts'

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

const beginsWith = (bytes: Uint8Array, ...start: number[]): boolean => start.every((byte, i) => bytes[i] === byte)

/** Reads a text file: UTF-16 by its byte-order mark, else UTF-8, and what is not that in the old Western code page. */
export function decodeText(bytes: Uint8Array): string {
  if (beginsWith(bytes, 0xff, 0xfe)) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

type Content = { kind: 'xlsx' | 'xls'; base64: string } | { kind: 'quinta' | 'csv' | 'txt'; text: string }

async function contentOf(extension: string, bytes: Buffer): Promise<Content> {
  // The program's own files, whatever they are called.
  if (beginsWith(bytes, 0x1f, 0x8b)) {
    const text = await promisify(gunzip)(bytes, { maxOutputLength: constants.MAX_STRING_LENGTH })
    return { kind: 'quinta', text: text.toString('utf8') }
  }
  if (/^xl[st][xm]$/.test(extension)) {
    // A workbook with a password is a compound file, which the page asks the password for.
    if (!beginsWith(bytes, 0x50, 0x4b) && !beginsWith(bytes, 0xd0, 0xcf, 0x11, 0xe0)) {
      throw new Error('This file is not a valid Excel workbook, or it is password-protected.')
    }
    return { kind: 'xlsx', base64: bytes.toString('base64') }
  }
  if (extension === 'xls') return { kind: 'xls', base64: bytes.toString('base64') }
  if (extension === 'quinta') return { kind: 'quinta', text: bytes.toString('utf8') }
  return { kind: extension === 'csv' ? 'csv' : 'txt', text: decodeText(bytes) }
}

/** Reads a file for opening as a workbook; a failure comes back as data. */
export async function readWorkbookFile(path: string): Promise<OpenedFile | UnreadFile> {
  try {
    // Asked before: what another program saves while this one reads must count as changed.
    const { mtimeMs } = await stat(path)
    return { path, mtime: mtimeMs, ...(await contentOf(extensionOf(path), await readFile(path))) }
  } catch (failure) {
    return { error: reasonOf(failure), path }
  }
}

async function bytesOf({ text = '', base64, gzip: compress, bom }: FileToWrite): Promise<Buffer> {
  const bytes = base64 === undefined ? Buffer.from(bom ? `\uFEFF${text}` : text) : Buffer.from(base64, 'base64')
  return compress ? promisify(gzip)(bytes) : bytes
}

/** The filters with the one for the suggested name first, which a dialog shows as chosen. */
export function filtersFor(name: string, filters: FileFilter[]): FileFilter[] {
  const fitting = filters.find(filter => filter.extensions.includes(extensionOf(name)))
  return fitting ? [fitting, ...filters.filter(filter => filter !== fitting)] : filters
}

/** Reading, writing and choosing files. */
export function files(host: Host): Handlers {
  let folder = host.folders.documents

  const chooseFile = async (title: string, types: FileFilter[]): Promise<string | null> => {
    const path = await host.dialogs.openFile({ title, types, start: folder })
    if (path) folder = dirname(path)
    return path
  }

  return {
    async openDialog(_, options) {
      const path = await chooseFile(options?.title ?? 'Open', options?.filters ?? OPEN_FILTERS)
      return path ? readWorkbookFile(path) : null
    },
    readFile: (_, path) => readWorkbookFile(path),
    exists: (_, path) => existsSync(path),
    async stat(_, path) {
      const found = await stat(path).catch(() => null)
      return found && { size: found.size, mtime: found.mtimeMs, ctime: found.birthtimeMs }
    },
    async saveDialog(_, options) {
      const name = options?.defaultPath ?? ''
      const path = await host.dialogs.saveFile({
        title: options?.title ?? 'Save As',
        types: filtersFor(name, options?.filters ?? SAVE_FILTERS),
        start: isAbsolute(name) ? name : join(folder, name),
      })
      if (path) folder = dirname(path)
      return path
    },
    async writeFile(_, file) {
      try {
        await writeWhole(file.path, await bytesOf(file))
        const { size, mtimeMs } = await stat(file.path)
        return { ok: true, size, mtime: mtimeMs }
      } catch (failure) {
        return { error: reasonOf(failure) }
      }
    },
    async openImage() {
      const path = await chooseFile('Insert Picture', PICTURE_FILTERS)
      if (!path) return null
      try {
        if ((await stat(path)).size > MAX_PICTURE) return { error: 'That picture is larger than 40 MB.' }
        const type = PICTURE_TYPES.get(extensionOf(path)) ?? 'image/png'
        const dataUrl = `data:${type};base64,${(await readFile(path)).toString('base64')}`
        return { path, name: basename(path), dataUrl }
      } catch (failure) {
        return { error: reasonOf(failure) }
      }
    },
    async pickAnyFile(_, options) {
      const path = await chooseFile(options?.title ?? 'Browse', options?.filters ?? [ALL_FILES])
      if (!path) return null
      try {
        const { size } = await stat(path)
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
