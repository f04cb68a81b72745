// The file steps of macros. The macro's page waits for each step, other windows go on. Failures carry the
// run-time error numbers that macros test for.
import { constants } from 'node:fs'
import {
  appendFile,
  copyFile,
  mkdir,
  readdir,
  readFile,
  rename,
  rmdir,
  stat,
  unlink,
  writeFile,
} from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, sep } from 'node:path'
import type { FileStepFailure, FileSteps } from '../bridge.ts'
import type { Handlers, Host, HostWindow } from './requests.ts'

const MAX_READ = 64 * 1024 * 1024
const FOLDER_BIT = 16

/** Run-time errors of the macro language. */
const BAD_NAME = { error: 'Bad file name or number', code: 52 }
const NOT_FOUND = { error: 'File not found', code: 53 }
const BAD_MODE = { error: 'Bad file mode', code: 54 }
const EXISTS = { error: 'File already exists', code: 58 }
const DENIED = { error: 'Permission denied', code: 70 }
const NO_PATH = { error: 'Path not found', code: 76 }

const SYSTEM_FAILURES = new Map([
  ['ENOENT', NOT_FOUND],
  ['EEXIST', EXISTS],
  ['EACCES', DENIED],
  ['EPERM', DENIED],
])

/** Thrown by a step to answer with a failure of its own. */
class StepFailure extends Error {
  readonly record: FileStepFailure

  constructor(record: FileStepFailure) {
    super(record.error)
    this.record = record
  }
}

function failureOf(failure: unknown): FileStepFailure {
  if (failure instanceof StepFailure) return failure.record
  if (!(failure instanceof Error)) return { error: String(failure), code: 75 }
  return ('code' in failure && SYSTEM_FAILURES.get(String(failure.code))) || { error: failure.message, code: 75 }
}

const found = (path: string) => stat(path).catch(() => null)

/** Whether a name has the form of a mask, where * stands for any characters and ? for one; letter case is ignored. */
function fitsMask(name: string, mask: string): boolean {
  const [text, pattern] = [name.toLowerCase(), mask.toLowerCase()]
  let at = 0
  let star = -1
  let resume = 0
  for (let i = 0; i < text.length; ) {
    if (pattern[at] === '*') {
      star = at++
      resume = i
    } else if (pattern[at] === '?' || pattern[at] === text[i]) {
      at++
      i++
    } else {
      if (star < 0) return false
      at = star + 1
      i = ++resume
    }
  }
  return /^\**$/.test(pattern.slice(at))
}

const isMask = (path: string): boolean => /[*?]/.test(basename(path))

/** Names in a folder that fit a mask, in the system's order: files, and with `folders` everything else too. */
async function matches(folder: string, mask: string, folders: boolean): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const names: string[] = []
  for (const entry of entries) {
    if (!fitsMask(entry.name, mask)) continue
    // Files kept in the cloud look like links.
    const isFile = entry.isFile() || (entry.isSymbolicLink() && (await found(join(folder, entry.name)))?.isFile())
    if (folders || isFile) names.push(entry.name)
  }
  return names
}

/** The text of a file as macros get it. Files of old programs are in the Western code page. */
function decodeMacroText(bytes: Buffer): string {
  if (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf) return bytes.toString('utf8', 3)
  if (bytes.includes(0)) return bytes.toString('latin1')
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

async function readSmall(path: string, tooLarge: string): Promise<Buffer | null> {
  const file = await found(path)
  if (!file) return null
  // Pipes and devices may never end.
  if (!file.isFile() && !file.isDirectory()) throw new StepFailure(BAD_MODE)
  if (file.size > MAX_READ) throw new StepFailure({ error: tooLarge, code: 75 })
  return readFile(path)
}

async function move(source: string, target: string): Promise<void> {
  if (await found(target)) throw new StepFailure(EXISTS)
  try {
    await rename(source, target)
  } catch (failure) {
    const otherDisk = failure instanceof Error && 'code' in failure && failure.code === 'EXDEV'
    if (!otherDisk) throw failure
    await copyFile(source, target, constants.COPYFILE_EXCL)
    await unlink(source)
  }
}

/** What macros can do with files; each step fails by throwing. */
export type Steps = { [K in keyof FileSteps]: (...args: Parameters<FileSteps[K]>) => Promise<ReturnType<FileSteps[K]>> }

/** The steps of one window, whose macros have a current folder of their own. */
export function fileSteps(documents: string): Steps {
  let current: string | null = null
  const done = { ok: true } as const

  const resolve = (name: string | undefined): string => {
    if (!name) throw new StepFailure(BAD_NAME)
    // Macros put backslashes between folders, whatever computer they run on.
    const path = sep === '/' ? name.replaceAll('\\', '/') : name
    return isAbsolute(path) ? path : join(current ?? documents, path)
  }

  return {
    async setdir(folder) {
      current = folder && (await found(folder)) ? folder : null
      return done
    },
    curdir: async () => ({ path: current ?? documents }),
    async read(name) {
      const bytes = await readSmall(resolve(name), 'That file is too big to read in a macro.')
      return bytes ? { text: decodeMacroText(bytes) } : { missing: true }
    },
    async readbin(name) {
      const bytes = await readSmall(resolve(name), 'That file is too big to open in a macro.')
      return bytes ? { b64: bytes.toString('base64') } : { missing: true }
    },
    async write(name, text = '') {
      await writeFile(resolve(name), text)
      return done
    },
    async writebin(name, base64 = '') {
      await writeFile(resolve(name), base64, 'base64')
      return done
    },
    async append(name, text = '') {
      await appendFile(resolve(name), text)
      return done
    },
    async stat(name) {
      const entry = await found(resolve(name))
      return entry ? { size: entry.size, mtime: entry.mtimeMs, dir: entry.isDirectory() } : { missing: true }
    },
    async dir(pattern, attributes = 0) {
      const path = resolve(pattern)
      const folders = (attributes & FOLDER_BIT) !== 0
      const whole = !isMask(path) && (await found(path))?.isDirectory()
      // So macros ask whether a folder is there, also an empty one; some put a backslash behind its name.
      if (whole && folders) {
        return { names: /[\\/]$/.test(pattern) ? ['.', '..', ...(await matches(path, '*', true))] : [basename(path)] }
      }
      return {
        names: whole ? await matches(path, '*', folders) : await matches(dirname(path), basename(path), folders),
      }
    },
    async kill(pattern) {
      const path = resolve(pattern)
      if (!isMask(path)) {
        await unlink(path)
        return done
      }
      const names = await matches(dirname(path), basename(path), false)
      if (names.length === 0) throw new StepFailure(NOT_FOUND)
      for (const name of names) await unlink(join(dirname(path), name))
      return done
    },
    async mkdir(name) {
      await mkdir(resolve(name))
      return done
    },
    async rmdir(name) {
      await rmdir(resolve(name))
      return done
    },
    async chdir(name) {
      const path = resolve(name)
      if (!(await found(path))?.isDirectory()) throw new StepFailure(NO_PATH)
      current = path
      return done
    },
    async filecopy(source, target) {
      await copyFile(resolve(source), resolve(target))
      return done
    },
    async name(source, target) {
      await move(resolve(source), resolve(target))
      return done
    },
  }
}

/** Takes one step; a failure comes back as data. */
export async function takeStep<K extends keyof FileSteps>(
  steps: Steps,
  step: K,
  args: Parameters<FileSteps[K]>,
): Promise<ReturnType<FileSteps[K]> | FileStepFailure> {
  if (!Object.hasOwn(steps, step)) return { error: `Unknown file step: ${step}` }
  try {
    return await steps[step](...args)
  } catch (failure) {
    return failureOf(failure)
  }
}

/** Answers the file steps of macros. */
export function macroFiles(host: Host): Handlers {
  const stepsOf = new WeakMap<HostWindow, Steps>()
  return {
    fsSync<K extends keyof FileSteps>(window: HostWindow, step: K, ...args: Parameters<FileSteps[K]>) {
      const steps = stepsOf.get(window) ?? fileSteps(host.folders.documents)
      stepsOf.set(window, steps)
      return takeStep(steps, step, args)
    },
  }
}
