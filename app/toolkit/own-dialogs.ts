// Questions in small windows of the program's own: a file chooser for systems that offer none, and
// every question that must not depend on the page it is about.
import { existsSync, readdirSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, extname, join, resolve } from 'node:path'
import type { Desktop } from './desktop.ts'
import { DIALOG_PATH } from './dialog-page.ts'
import { type FileQuestion, type FileType, type Question, startingPoint, withExtension } from './dialogs.ts'

/** What the dialog's page shows. */
export type Shown = { message: string; yes: string; no: string } | (FolderView & { title: string; types: string[] })

/** A folder as the chooser lists it. */
export interface FolderView {
  folder: string
  /** Suggested file name. */
  name: string
  folders: string[]
  files: string[]
}

type Answer = (name: string, args: unknown[]) => unknown

const PAGE =
  '<!doctype html><meta charset="utf-8"><title>Quintabel</title><meta name="color-scheme" content="light dark"><body>'

export class OwnDialogs {
  private readonly desktop: Desktop

  constructor(desktop: Desktop) {
    this.desktop = desktop
  }

  async confirm(question: Question): Promise<boolean> {
    const answer = await this.show(460, 200, name => (name === 'dialog' ? question : null))
    return answer === true
  }

  async chooseFile(kind: 'open' | 'save', { title, types, start }: FileQuestion): Promise<string | null> {
    const suggested = startingPoint(start)
    let folder = suggested.folder || homedir()
    let type = 0
    const view = (name: string): Shown => ({
      ...listFolder(folder, types[type]?.extensions ?? ['*']),
      name,
      title,
      types: types.map(entry => entry.name),
    })
    const answer = await this.show(720, 520, (request, [text, chosenType, typed]) => {
      if (request === 'dialog') return view(suggested.name)
      type = Number(chosenType)
      const path = resolve(folder, String(text))
      if (existsSync(path) && statSync(path).isDirectory()) {
        folder = path
        return view(kind === 'save' ? nameAs(types[type], String(typed), types) : '')
      }
      if (kind === 'open') return existsSync(path) ? path : 'missing'
      if (!existsSync(dirname(path))) return 'missing'
      const full = withExtension(path, types.slice(type, type + 1).concat(types))
      return existsSync(full) ? { replace: full } : full
    })
    return typeof answer === 'string' ? answer : null
  }

  /** Shows the dialog's window until it is answered or closed. */
  private async show(width: number, height: number, answer: Answer): Promise<unknown> {
    let finish: (value: unknown) => void = () => {}
    const finished = new Promise(resolve => {
      finish = resolve
    })
    const window = await this.desktop.open(DIALOG_PATH, () => ({
      request: (name, args) => (name === 'answer' ? finish(args[0]) : answer(name, args)),
      file: () => ({ type: 'text/html; charset=utf-8', bytes: PAGE }),
      closeAsked: () => finish(null),
      link: () => {},
      ended: () => finish(null),
    }))
    const area = await window.workArea()
    const left = Math.round(area.left + (area.width - width) / 2)
    const top = Math.round(area.top + (area.height - height) / 3)
    await window.place({ left, top, width, height })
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

function listFolder(folder: string, extensions: string[]): FolderView {
  const folders: string[] = dirname(folder) === folder ? [] : ['..']
  const files: string[] = []
  const fits = (name: string) => extensions.includes('*') || extensions.includes(extname(name).slice(1).toLowerCase())
  try {
    for (const name of readdirSync(folder).sort((a, b) => a.localeCompare(b))) {
      if (name.startsWith('.')) continue
      const entry = statSync(join(folder, name), { throwIfNoEntry: false })
      if (entry?.isDirectory()) folders.push(name)
      else if (entry && fits(name)) files.push(name)
    }
  } catch {
    // A folder that cannot be read shows as empty; its user can go back up.
  }
  return { folder, name: '', folders, files }
}
