// The system's own Open and Save dialogs, shown by the small programs that each system has for scripts.
// Titles and paths reach them as arguments or environment, never inside script text. A system without
// such a program gets the file chooser of `own-dialogs.ts`, which also asks all questions.
import { execFile } from 'node:child_process'
import { basename, dirname, extname, join } from 'node:path'
import type { Desktop } from './desktop.ts'
import { OwnDialogs } from './own-dialogs.ts'
import { isFolder, isThere } from './system.ts'
import type { DesktopWindow } from './window.ts'

/** A line of a dialog's file-type list. Extensions have no dot; "*" stands for every file. */
export interface FileType {
  name: string
  extensions: string[]
}

export interface FileQuestion {
  /** The window that asks. */
  parent?: DesktopWindow
  title: string
  types: FileType[]
  /** Folder to start in, or full path of a suggested file. */
  start?: string
}

export interface Question {
  /** The window that asks; without one the question gets a window of its own. */
  parent?: DesktopWindow
  message: string
  /** Label of the button that means true. */
  yes: string
  /** Label of the button that means false, as closing the question does. */
  no: string
  /** Enter says yes: nothing is lost by it. Otherwise it says no. */
  isHarmless?: boolean
}

/** What a program asks its user outside its windows. Tests put their own answers here. */
export interface Dialogs {
  /** Full path of one existing file; null when cancelled. */
  openFile(question: FileQuestion): Promise<string | null>
  /** Full path to write to, with an extension; null when cancelled. Replacing a file was agreed to. */
  saveFile(question: FileQuestion): Promise<string | null>
  confirm(question: Question): Promise<boolean>
}

interface Program {
  name: string
  args: string[]
  env?: Record<string, string>
}

/** Where a dialog starts: an existing folder, or the folder and name of a suggested file. */
export interface StartingPoint {
  folder: string
  name: string
}

type Show = (kind: 'open' | 'save', question: FileQuestion, from: StartingPoint) => Program

/** The dialogs of this computer. */
export function systemDialogs(desktop: Desktop): Dialogs {
  const own = new OwnDialogs(desktop)
  const ask = async (kind: 'open' | 'save', question: FileQuestion): Promise<string | null> => {
    const from = await startingPoint(question.start)
    const { signal } = lastQuestionOf(question.parent)
    for (const show of PROGRAMS[process.platform] ?? [zenity, kdialog]) {
      const path = await answerOf(show(kind, question, from), signal)
      if (signal.aborted) return null
      if (path !== undefined) return path || null
    }
    return own.chooseFile(kind, question, from)
  }
  return {
    openFile: question => ask('open', question),
    async saveFile(question) {
      const chosen = await ask('save', question)
      const path = chosen && withExtension(chosen, question.types)
      if (!path || path === chosen || !(await isThere(path))) return path
      // The dialog asked about the name as it was typed, not about this one.
      const message = `"${basename(path)}" already exists. Do you want to replace it?`
      const { parent } = question
      return (await own.confirm({ message, yes: 'Replace', no: 'Cancel', ...(parent && { parent }) })) ? path : null
    },
    confirm: question => own.confirm(question),
  }
}

/** A name without an extension that one of the types has ("Plan", "Plan 1.5") gets that of the first type. */
export function withExtension(path: string, types: FileType[]): string {
  const typed = extname(path).slice(1).toLowerCase()
  const known = types.flatMap(type => type.extensions)
  const first = known[0] ?? '*'
  return first === '*' || (typed && (known.includes(typed) || known.includes('*'))) ? path : `${path}.${first}`
}

/** What ends the dialog that each window waits for. */
const questions = new WeakMap<DesktopWindow, AbortController>()

/** Ends the dialog that a window still waits for, and gives what ends its next one when the window goes. */
function lastQuestionOf(parent: DesktopWindow | undefined): AbortController {
  const question = new AbortController()
  if (!parent) return question
  questions.get(parent)?.abort()
  questions.set(parent, question)
  void parent.ended.then(() => question.abort())
  return question
}

/** What the program printed, empty when the user cancelled; undefined when the computer has no such program. */
function answerOf({ name, args, env }: Program, signal: AbortSignal): Promise<string | undefined> {
  return new Promise(resolve => {
    const options = { env: { ...process.env, ...env }, windowsHide: true, encoding: 'utf8', signal } as const
    execFile(name, args, options, (failure, output) => {
      resolve(failure && failure.code === 'ENOENT' ? undefined : output.replace(/\r?\n$/, ''))
    })
  })
}

const everyFile = (type: FileType): boolean => type.extensions.includes('*')

const WINDOWS_DIALOG = `
Add-Type -AssemblyName System.Windows.Forms
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
$save = $env:DIALOG_KIND -eq 'save'
$dialog = if ($save) { New-Object System.Windows.Forms.SaveFileDialog } else { New-Object System.Windows.Forms.OpenFileDialog }
$dialog.Title = $env:DIALOG_TITLE
$dialog.Filter = $env:DIALOG_TYPES
$dialog.InitialDirectory = $env:DIALOG_FOLDER
$dialog.FileName = $env:DIALOG_NAME
$front = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
if ($dialog.ShowDialog($front) -eq 'OK') { [Console]::Out.Write($dialog.FileName) }`

const powershell: Show = (kind, { title, types }, { folder, name }) => ({
  name: 'powershell.exe',
  args: ['-NoProfile', '-STA', '-EncodedCommand', Buffer.from(WINDOWS_DIALOG, 'utf16le').toString('base64')],
  env: {
    DIALOG_KIND: kind,
    DIALOG_TITLE: title,
    DIALOG_TYPES: types
      .map(type => [type.name, everyFile(type) ? '*.*' : type.extensions.map(e => `*.${e}`).join(';')].join('|'))
      .join('|'),
    DIALOG_FOLDER: folder,
    DIALOG_NAME: name,
  },
})

const MAC_DIALOGS = {
  open: `on run argv
  try
    if (count of argv) is 3 then return POSIX path of (choose file with prompt (item 1 of argv))
    return POSIX path of (choose file with prompt (item 1 of argv) of type (items 4 thru -1 of argv))
  on error number -128
    return ""
  end try
end run`,
  save: `on run argv
  try
    if (item 2 of argv) is "" then return POSIX path of (choose file name with prompt (item 1 of argv) default name (item 3 of argv))
    return POSIX path of (choose file name with prompt (item 1 of argv) default name (item 3 of argv) default location (POSIX file (item 2 of argv)))
  on error number -128
    return ""
  end try
end run`,
}

const osascript: Show = (kind, { title, types }, { folder, name }) => ({
  name: 'osascript',
  args: [
    ...['-e', MAC_DIALOGS[kind], title, folder, name],
    ...(types.some(everyFile) ? [] : types.flatMap(type => type.extensions)),
  ],
})

/** Patterns that match an extension in any letter case, for dialogs that tell the cases apart. */
const anyCase = (extension: string): string =>
  extension === '*' ? '*' : `*.${extension.replace(/[a-z]/gi, c => `[${c.toLowerCase()}${c.toUpperCase()}]`)}`

const zenity: Show = (kind, { title, types, start }, { folder, name }) => ({
  name: 'zenity',
  args: [
    ...['--file-selection', `--title=${title}`],
    ...(kind === 'save' ? ['--save', '--confirm-overwrite'] : []),
    // Without the bar at its end a folder would be shown as chosen.
    ...(start ? [`--filename=${join(folder, '/', name)}`] : []),
    ...types.map(type => `--file-filter=${type.name} | ${type.extensions.map(anyCase).join(' ')}`),
  ],
})

const kdialog: Show = (kind, { title, types, start }) => ({
  name: 'kdialog',
  args: [
    ...['--title', title, kind === 'save' ? '--getsavefilename' : '--getopenfilename', start || '.'],
    types.map(type => `${type.name} (${type.extensions.map(anyCase).join(' ')})`).join(';;'),
  ],
})

const PROGRAMS: Partial<Record<NodeJS.Platform, Show[]>> = { win32: [powershell], darwin: [osascript] }

async function startingPoint(start = ''): Promise<StartingPoint> {
  if (!start || (await isFolder(start))) return { folder: start, name: '' }
  const folder = dirname(start)
  return { folder: folder === '.' ? '' : folder, name: basename(start) }
}
