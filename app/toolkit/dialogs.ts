// The system's own Open and Save dialogs, shown by the small programs that each system has for scripts.
// Titles and paths reach them as arguments or environment, never inside script text. Where no such program
// runs, or none that does the job, there is the file chooser of `own-dialogs.ts`, which also asks all questions.
import { execFile } from 'node:child_process'
import { basename, dirname, extname, join } from 'node:path'
import { promisify } from 'node:util'
import type { Desktop } from './desktop.ts'
import { OwnDialogs } from './own-dialogs.ts'
import { scriptArgs } from './powershell.ts'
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
  /** How it ends after Cancel, if not like after OK but without a path. */
  cancelled?: number
  /** It prints the chosen type below the path, as its place in the list, counted from one. */
  tellsType?: boolean
}

interface Chosen {
  path: string
  /** Undefined where none could be chosen. */
  type?: FileType | undefined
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
  const ask = async (kind: 'open' | 'save', question: FileQuestion): Promise<Chosen | null> => {
    const from = await startingPoint(question.start)
    const { signal } = lastQuestionOf(question.parent)
    for (const show of programsFor(kind, question)) {
      const program = show(kind, question, from)
      const answer = await answerOf(program, signal)
      if (signal.aborted || answer === '') return null
      if (answer !== undefined) return chosenIn(answer, program, question.types)
    }
    const path = await own.chooseFile(kind, question, from, signal)
    return path === null ? null : { path }
  }
  const saveFile = async (question: FileQuestion): Promise<string | null> => {
    const chosen = await ask('save', question)
    if (!chosen) return null
    const path = savedAs(chosen, question)
    if (path === chosen.path || !(await isThere(path))) return path
    // The dialog asked about the name as it was typed, not about this one.
    const message = `"${basename(path)}" already exists. Do you want to replace it?`
    const { parent, types } = question
    if (await own.confirm({ message, yes: 'Replace', no: 'Cancel', ...(parent && { parent }) })) return path
    const first = chosen.type ? [chosen.type] : []
    return saveFile({ ...question, start: path, types: [...first, ...types.filter(type => type !== chosen.type)] })
  }
  return {
    openFile: async question => (await ask('open', question))?.path ?? null,
    saveFile,
    confirm: question => own.confirm(question),
  }
}

function programsFor(kind: 'open' | 'save', { types }: FileQuestion): Show[] {
  if (process.platform === 'win32') return [powershell]
  if (process.platform === 'darwin') return [osascript]
  // These only tell the path: of several types the chosen one would stay unknown.
  return kind === 'save' && types.length > 1 ? [] : [zenity, kdialog]
}

function chosenIn(answer: string, { tellsType }: Program, types: FileType[]): Chosen {
  if (!tellsType) return { path: answer }
  const [path = '', type] = answer.split(/\r?\n/)
  return { path, type: types[Number(type) - 1] }
}

/** The path to write to: a name that still has the suggested extension gets that of the chosen type. */
export function savedAs({ path, type }: Chosen, { types, start = '' }: FileQuestion): string {
  const isUntouched = extname(path).toLowerCase() === extname(start).toLowerCase()
  return withExtension(isUntouched ? asType(path, type, types) : path, type ? [type, ...types] : types)
}

/** A name or path with the extension of a type in place of that of another one. */
export function asType(path: string, type: FileType | undefined, types: FileType[]): string {
  const extension = extname(path)
  const has = ({ extensions }: FileType) => extensions.includes(extension.slice(1).toLowerCase())
  if (!path || !type || has(type) || type.extensions.includes('*')) return path
  return withExtension(types.some(has) ? path.slice(0, -extension.length) : path, [type])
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

/** Ends the dialog of the system that a window waits for, if there is one: it counts as cancelled. */
export const endDialogOf = (parent: DesktopWindow): void => questions.get(parent)?.abort()

/** Ends the dialog that a window still waits for, and gives what ends its next one when the window goes. */
function lastQuestionOf(parent: DesktopWindow | undefined): AbortController {
  const question = new AbortController()
  if (!parent) return question
  endDialogOf(parent)
  questions.set(parent, question)
  void parent.ended.then(() => question.abort())
  return question
}

const run = promisify(execFile)

/** What the program printed, empty when the user cancelled; undefined when it is missing or fails. */
async function answerOf({ name, args, env, cancelled }: Program, signal: AbortSignal): Promise<string | undefined> {
  try {
    const { stdout } = await run(name, args, { env: { ...process.env, ...env }, windowsHide: true, signal })
    return stdout.replace(/\r?\n$/, '')
  } catch (failure) {
    const isCancelled = failure instanceof Error && 'code' in failure && failure.code === cancelled
    return isCancelled ? '' : undefined
  }
}

const everyFile = (type: FileType): boolean => type.extensions.includes('*')

/** The dialog is sharp on every screen, and leaves the letters of a path as they are. */
const WINDOWS_DIALOG = `
$ErrorActionPreference = 'Stop'
try {
  Add-Type -Namespace Quintabel -Name Screen -MemberDefinition '[DllImport("user32.dll")] public static extern bool SetProcessDPIAware();'
  [void][Quintabel.Screen]::SetProcessDPIAware()
} catch {}
Add-Type -AssemblyName System.Windows.Forms
$save = $env:DIALOG_KIND -eq 'save'
$dialog = if ($save) { New-Object System.Windows.Forms.SaveFileDialog } else { New-Object System.Windows.Forms.OpenFileDialog }
$dialog.Title = $env:DIALOG_TITLE
$dialog.Filter = $env:DIALOG_TYPES
$dialog.DefaultExt = $env:DIALOG_EXTENSION
$dialog.InitialDirectory = $env:DIALOG_FOLDER
$dialog.FileName = $env:DIALOG_NAME
$front = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
if ($dialog.ShowDialog($front) -eq 'OK') {
  $answer = [Text.Encoding]::UTF8.GetBytes($dialog.FileName + [char]10 + $dialog.FilterIndex)
  [Console]::OpenStandardOutput().Write($answer, 0, $answer.Length)
}`

const powershell: Show = (kind, { title, types }, { folder, name }) => ({
  name: 'powershell.exe',
  args: scriptArgs(WINDOWS_DIALOG),
  tellsType: true,
  env: {
    DIALOG_KIND: kind,
    DIALOG_TITLE: title,
    DIALOG_TYPES: types
      .map(type => [type.name, everyFile(type) ? '*.*' : type.extensions.map(e => `*.${e}`).join(';')].join('|'))
      .join('|'),
    // With one to begin with, the name follows the type that is chosen.
    DIALOG_EXTENSION: (kind === 'save' && types.find(type => !everyFile(type))?.extensions[0]) || '',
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
  cancelled: 1,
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
  cancelled: 1,
  args: [
    ...['--title', title, kind === 'save' ? '--getsavefilename' : '--getopenfilename', start || '.'],
    types.map(type => `${type.name} (${type.extensions.map(anyCase).join(' ')})`).join(';;'),
  ],
})

async function startingPoint(start = ''): Promise<StartingPoint> {
  if (!start || (await isFolder(start))) return { folder: start, name: '' }
  const folder = dirname(start)
  return { folder: folder === '.' ? '' : folder, name: basename(start) }
}
