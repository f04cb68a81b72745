// Hands links and files of a workbook to the system's own programs. A workbook may come from anywhere, so
// whatever would start a program or reach for another computer is only opened after its user agreed.
import { mkdtemp, open, readdir, realpath, rm, stat, writeFile } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { dirname, extname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Done, Failure } from '../bridge.ts'
import { isRunnableName } from '../runnable.ts'
import { openWithSystem, showInFolder } from '../toolkit/index.ts'
import { plainAddress } from './address.ts'
import type { Handlers, Host, HostWindow } from './requests.ts'
import { reasonOf } from './write-file.ts'

const MAX_NAME = 120

/** Begins the names of the folders in which files of workbooks are opened. */
const COPIES = 'quintabel-embedded-'
/** Those of encrypted workbooks: other users may not find there what a password protects. */
const SECRET_COPIES = `${COPIES}secret-`
/** Milliseconds after which such a copy is no longer needed. */
const COPY_LASTS = 86_400_000

const RUNS = 'This can run a program on your computer:'
const ELSEWHERE = 'This is on another computer:'
const GONE = { error: 'The file is not there any more.' }

const isNetworkPath = (path: string): boolean => /^[\\/]{2}/.test(path)

/** Whether a file marked as a program is one, which some systems run whatever its name says. */
async function isMarkedProgram(path: string): Promise<boolean> {
  const entry = await stat(path)
  if (process.platform === 'win32' || !entry.isFile() || !(entry.mode & 0o111)) return false
  const file = await open(path)
  try {
    const { buffer } = await file.read(Buffer.alloc(4), 0, 4, 0)
    const start = buffer.toString('latin1')
    return (
      start.startsWith('#!') ||
      start === '\x7fELF' ||
      /^(\xca\xfe\xba\xbe|\xfe\xed\xfa|[\xce\xcf]\xfa\xed\xfe)/.test(start)
    )
  } finally {
    await file.close()
  }
}

/** A text without characters that can't be seen: some turn what follows around, and a program looks like a text. */
const plain = (text: string): string => text.replace(/[\p{Cf}\p{Zl}\p{Zp}\x7f-\x9f]/gu, '')

/** A file name that every system takes; a long one keeps its extension. */
export function safeFileName(name: string | undefined): string {
  const safe = plain(name ?? '').replace(/[\\/:*?"<>|\0-\x1f]/g, '_')
  if (/^\.*$/.test(safe)) return 'object'
  if (safe.length <= MAX_NAME) return safe
  const extension = extname(safe)
  if (extension.length > MAX_NAME / 2) return safe.slice(0, MAX_NAME)
  return safe.slice(0, MAX_NAME - extension.length) + extension
}

/** Links of old workbooks name files as addresses ("file:///C:/Plans/a.pdf"). */
function pathOf(target: string): string {
  if (!/^file:/i.test(target)) return target
  try {
    return fileURLToPath(target)
  } catch {
    return ''
  }
}

/**
 * The paths that the target of a link may mean: as it stands, as an address, and without the place in the file. Names
 * of files may have all these signs.
 */
function pathsOf(target: string): string[] {
  const path = pathOf(target)
  const decoded = (text: string): string => {
    try {
      return decodeURIComponent(text)
    } catch {
      return text
    }
  }
  return [...new Set([path, decoded(path), decoded(path.split('#')[0]!)])].filter(one => one !== '')
}

/** Gives a path or address to the program for it. */
async function hand(target: string): Promise<Done | Failure> {
  const refusal = await openWithSystem(target)
  return refusal === null ? { ok: true } : { error: refusal }
}

/**
 * Deletes the copies of files of workbooks that earlier starts left: those of encrypted ones, and those that were
 * opened long ago. Other programs may still need the rest.
 */
export async function removeOldCopies(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => [])
  for (const path of names.filter(name => name.startsWith(COPIES)).map(name => join(folder, name))) {
    const since = await stat(path).catch(() => null)
    const isOld = since !== null && since.mtimeMs < Date.now() - COPY_LASTS
    if (isOld || path.includes(SECRET_COPIES)) await removeCopy(path)
  }
}

/** Another program may hold a copy open. Then the next start tries again. */
const removeCopy = (folder: string): Promise<void> => rm(folder, { recursive: true, force: true }).catch(() => {})

/** Opening links, linked files and files kept inside workbooks. */
export function shell(host: Host): Handlers {
  void removeOldCopies(tmpdir())

  const agrees = ({ view }: HostWindow, path: string, why: string): Promise<boolean> =>
    host.dialogs.confirm({
      message: `${why}\n\n${plain(path)}\n\nOnly open it if you trust where this workbook comes from.`,
      yes: 'Open',
      no: 'Cancel',
      parent: view,
    })

  /** Opens a path if the user agrees; returns null when there is nothing at it. */
  const openPath = async (window: HostWindow, path: string): Promise<Done | Failure | null> => {
    // Merely looking at a network path tells the other computer who is here.
    const network = isNetworkPath(path)
    if (network && !(await agrees(window, path, isRunnableName(path) ? RUNS : ELSEWHERE))) return { ok: true }
    const real = await realpath(path).catch(() => null)
    if (!real) return null
    const runs = isRunnableName(path) || isRunnableName(real) || (await isMarkedProgram(real).catch(() => true))
    if (!network && runs && !(await agrees(window, path, RUNS))) return { ok: true }
    return hand(path)
  }
  const fullPath = (window: HostWindow, path: string): string => {
    if (isNetworkPath(path)) return path
    if (/^~[\\/]/.test(path)) return join(homedir(), path.slice(2))
    return resolve(window.doc ? dirname(window.doc) : host.folders.documents, path)
  }

  return {
    async openExternal(window, target) {
      const open = async () => {
        if (/^(https?|mailto):/i.test(target)) return hand(plainAddress(target))
        for (const path of pathsOf(target)) {
          const answer = await openPath(window, fullPath(window, path))
          if (answer) return answer
        }
        return null
      }
      const answer = (await open()) ?? GONE
      if ('error' in answer) throw new Error(answer.error)
      return true as const
    },
    showItem(_, path) {
      showInFolder(path, dirname(path))
      return true as const
    },
    async openLinked(window, path) {
      return (await openPath(window, fullPath(window, path))) ?? GONE
    },
    async openEmbedded(window, { name, base64, secret = false }) {
      const safe = safeFileName(name)
      if (isRunnableName(safe) && !(await agrees(window, safe, RUNS))) return { ok: true }
      try {
        // A folder of its own, which no other user of the computer can look into or replace.
        const folder = await mkdtemp(join(tmpdir(), secret ? SECRET_COPIES : COPIES))
        if (secret) window.onEnd(() => void removeCopy(folder))
        const path = join(folder, safe)
        // The copy is not read again: users who change it are asked for another name.
        await writeFile(path, base64, { encoding: 'base64', mode: 0o444 })
        return await hand(path)
      } catch (failure) {
        return { error: reasonOf(failure) }
      }
    },
  }
}
