// Questions in small windows of the program's own: a file chooser for systems that offer none, and
// every question that must not depend on the page it is about.
import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, extname, join, resolve } from 'node:path'
import type { Desktop } from './desktop.ts'
import { DIALOG_PATH, DIALOG_REQUEST } from './dialog-page.ts'
import { type FileQuestion, type FileType, type Question, type StartingPoint, withExtension } from './dialogs.ts'
import { isFolder, isThere } from './system.ts'
import type { DesktopWindow } from './window.ts'

/** What the dialog's page shows. */
export type Shown = Omit<Question, 'parent'> | (FolderView & { title: string; types: string[] })

/** A folder as the chooser lists it. */
export interface FolderView {
  folder: string
  /** Suggested file name. */
  name: string
  folders: string[]
  files: string[]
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
  ): Promise<string | null> {
    let folder = (await isFolder(from.folder)) ? from.folder : homedir()
    let type = 0
    const view = async (name: string): Promise<Shown> => ({
      ...(await listFolder(folder, types[type]?.extensions ?? ['*'])),
      name,
      title,
      types: types.map(entry => entry.name),
    })
    const answer = await this.show(parent, { width: 720, height: 520 }, async (request, [text, chosenType, typed]) => {
      if (request === 'dialog') return view(from.name)
      type = Number(chosenType)
      const path = resolve(folder, String(text))
      if (await isFolder(path)) {
        folder = path
        return view(kind === 'save' ? nameAs(types[type], String(typed), types) : '')
      }
      if (kind === 'open') return (await isThere(path)) ? path : 'missing'
      if (!(await isThere(dirname(path)))) return 'missing'
      const full = withExtension(path, types.slice(type, type + 1).concat(types))
      return (await isThere(full)) ? { replace: full } : full
    })
    return typeof answer === 'string' ? answer : null
  }

  /** Shows the dialog until it is answered or closed: over the window that asks, or in one of its own. */
  private async show(parent: DesktopWindow | undefined, size: Size, answer: Answer): Promise<unknown> {
    let finish: (value: unknown) => void = () => {}
    const finished = new Promise(resolve => {
      finish = resolve
    })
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

/** A name with the extension of the chosen type in place of that of another. */
function nameAs(chosen: FileType | undefined, name: string, types: FileType[]): string {
  const extension = extname(name)
  const has = (type: FileType) => type.extensions.includes(extension.slice(1).toLowerCase())
  if (!name || !chosen || has(chosen) || chosen.extensions.includes('*')) return name
  return withExtension(types.some(has) ? basename(name, extension) : name, [chosen])
}

async function listFolder(folder: string, extensions: string[]): Promise<FolderView> {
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
  return { folder, name: '', folders, files }
}
