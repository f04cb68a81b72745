// Questions in small windows of the program's own: a file chooser for systems that offer none, and
// every question that must not depend on the page it is about.
import { mkdir, readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import nodePath, { dirname, extname, join } from 'node:path'
import type { Desktop } from './desktop.ts'
import { DIALOG_PATH, DIALOG_REQUEST } from './dialog-page.ts'
import { asType, type FileQuestion, type Question, type StartingPoint, withExtension } from './dialogs.ts'
import { isFolder, isThere } from './system.ts'
import type { DesktopWindow } from './window.ts'

/** What the dialog's page shows. */
export type Shown = Omit<Question, 'parent'> | (FolderView & { title: string; types: string[]; saves: boolean })

/** A folder as the chooser lists it. */
export interface FolderView {
  /** The folders that lead to this one, which is the last. */
  path: { name: string; folder: string }[]
  /** Suggested file name. */
  name: string
  folders: string[]
  files: string[]
}

/** Stands for the list of drives, above all folders of Windows, where no name has such a sign. */
const DRIVES = ':'
/** Milliseconds that a drive may take to say that it is not there. */
const DRIVE_PATIENCE = 500

/** What leads to a folder, the outermost first. */
export function pathTo(folder: string, path = nodePath): FolderView['path'] {
  const drives = path.sep === '\\' ? [{ name: 'This PC', folder: DRIVES }] : []
  if (folder === DRIVES) return drives
  const above = path.dirname(folder)
  if (above === folder) return [...drives, { name: folder, folder }]
  return [...pathTo(above, path), { name: path.basename(folder), folder }]
}

/** The folder or file that a text means which was chosen or typed while a folder is shown. */
export function meantIn(folder: string, text: string, path = nodePath): string {
  if (path.sep === '\\') {
    if (text === DRIVES || (folder === DRIVES && text === '.')) return DRIVES
    // A letter alone would be the folder in which the program last was on that drive.
    if (/^[a-z]:$/i.test(text)) return `${text}\\`
  }
  return path.resolve(folder, text)
}

async function drives(): Promise<string[]> {
  const all = Array.from({ length: 26 }, (_, i) => `${String.fromCharCode(65 + i)}:\\`)
  const found = await Promise.all(all.map(drive => isThere(drive, DRIVE_PATIENCE)))
  return all.filter((_, i) => found[i])
}

type Answer = (name: string, args: unknown[]) => unknown
interface Size {
  width: number
  height: number
}

export class OwnDialogs {
  private readonly desktop: Desktop

  constructor(desktop: Desktop) {
    this.desktop = desktop
  }

  async confirm({ parent, ...question }: Question): Promise<boolean> {
    const size = { width: 460, height: 200 }
    const answer = await this.show(parent, size, name => (name === 'dialog' ? question : null))
    return answer === true
  }

  async chooseFile(
    kind: 'open' | 'save',
    { title, types, parent }: FileQuestion,
    from: StartingPoint,
    signal?: AbortSignal,
  ): Promise<string | null> {
    let folder = (await isFolder(from.folder)) ? from.folder : homedir()
    let type = 0
    const view = async (name: string): Promise<Shown> => ({
      ...(await listFolder(folder, types[type]?.extensions ?? ['*'])),
      name,
      title,
      types: types.map(entry => entry.name),
      saves: kind === 'save',
    })
    const choose: Answer = async (request, [text, chosenType, typed]) => {
      if (request === 'dialog') return view(from.name)
      if (request === 'newFolder') return newFolder(join(folder, String(text)))
      type = Number(chosenType)
      const path = meantIn(folder, String(text))
      if (path === DRIVES || (await isFolder(path))) {
        folder = path
        return view(kind === 'save' ? asType(String(typed), types[type], types) : '')
      }
      if (kind === 'open') return (await isThere(path)) ? path : 'missing'
      if (!(await isThere(dirname(path)))) return 'missing'
      const full = withExtension(path, types.slice(type, type + 1).concat(types))
      return (await isThere(full)) ? { replace: full } : full
    }
    const answer = await this.show(parent, { width: 720, height: 520 }, choose, signal)
    return typeof answer === 'string' ? answer : null
  }

  /** Shows the dialog until it is answered or closed: over the window that asks, or in one of its own. */
  private async show(
    parent: DesktopWindow | undefined,
    size: Size,
    answer: Answer,
    signal?: AbortSignal,
  ): Promise<unknown> {
    let finish: (value: unknown) => void = () => {}
    const finished = new Promise(resolve => {
      finish = resolve
    })
    signal?.addEventListener('abort', () => finish(null))
    const request: Answer = (name, args) => (name === 'answer' ? finish(args[0]) : answer(name, args))
    try {
      if (parent && !parent.hidden && (await parent.showDialog(size, request, finished))) {
        // Without an answer the window has gone.
        finish(null)
        return await finished
      }
    } catch {
      // A page that cannot show it must not keep the question back.
    }
    return this.showAlone(size, request, finish, finished)
  }

  private async showAlone(
    { width, height }: Size,
    request: Answer,
    finish: (value: unknown) => void,
    finished: Promise<unknown>,
  ): Promise<unknown> {
    const window = await this.desktop.open(DIALOG_PATH, () => ({
      request: (name, args) => request(name.slice(DIALOG_REQUEST.length), args),
      file: () => null,
      closeAsked: () => finish(null),
      link: () => {},
      ended: () => finish(null),
    }))
    try {
      const area = await window.workArea()
      const left = Math.round(area.left + (area.width - width) / 2)
      const top = Math.round(area.top + (area.height - height) / 3)
      await window.place({ left, top, width, height })
    } catch {
      // Closed already: there is an answer.
    }
    const value = await finished
    await window.close().catch(() => {})
    return value
  }
}

/** Makes a folder; gives why that failed, or nothing. */
async function newFolder(path: string): Promise<string> {
  const isMade = mkdir(path).then(() => '')
  return isMade.catch(async () =>
    (await isThere(path)) ? 'That name is taken.' : 'No folder of that name can be made here.',
  )
}

async function listFolder(folder: string, extensions: string[]): Promise<FolderView> {
  if (folder === DRIVES) return { path: pathTo(folder), name: '', folders: await drives(), files: [] }
  const folders: string[] = dirname(folder) === folder ? [] : ['..']
  const files: string[] = []
  const fits = (name: string) => extensions.includes('*') || extensions.includes(extname(name).slice(1).toLowerCase())
  // A folder that cannot be read shows as empty; its user can go back up.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  for (const entry of entries.sort((a, b) => a.name.localeCompare(b.name))) {
    const { name } = entry
    if (name.startsWith('.')) continue
    const path = join(folder, name)
    // Only links are followed: a drive that hangs must not hold up the folder it is in.
    if (entry.isSymbolicLink() ? await isFolder(path) : entry.isDirectory()) folders.push(name)
    else if (fits(name) && (!entry.isSymbolicLink() || (await isThere(path)))) files.push(name)
  }
  return { path: pathTo(folder), name: '', folders, files }
}
