// Hands files and addresses to the programs that the system has for them, and asks drives that may not answer.
import { spawn } from 'node:child_process'
import { access, stat } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

/** A program that still runs after this long has taken the file. */
const PATIENCE = 3000

/** Milliseconds that a drive may take for an answer: one on the network can hang for good. */
const DRIVE_LIMIT = 10_000

const inTime = (answer: Promise<unknown>, late: boolean, limit = DRIVE_LIMIT): Promise<boolean> => {
  const told = answer.then(Boolean, () => false)
  return Promise.race([told, wait(limit, late, { ref: false })])
}

/**
 * Whether there is something at a path. A drive that takes longer than `limit` may have it: whoever opens it waits and
 * can say so.
 */
export const isThere = (path: string, limit?: number): Promise<boolean> =>
  inTime(
    access(path).then(() => true),
    true,
    limit,
  )

/** Whether a path is that of a folder that can be shown. */
export const isFolder = (path: string): Promise<boolean> =>
  inTime(
    stat(path).then(found => found.isDirectory()),
    false,
  )

function openers(target: string): [string, string[]] {
  if (process.platform === 'win32') return ['rundll32.exe', ['url.dll,FileProtocolHandler', target]]
  return [process.platform === 'darwin' ? 'open' : 'xdg-open', [target]]
}

/** Opens a full path or an address with the system's program for it; returns why that failed, or null. */
export function openWithSystem(target: string): Promise<string | null> {
  const [program, args] = openers(target)
  return new Promise(resolve => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true })
    const timer = setTimeout(() => resolve(null), PATIENCE)
    const end = (reason: string | null) => {
      clearTimeout(timer)
      resolve(reason)
    }
    child.once('error', () => end('This computer has no program that opens files.'))
    child.once('exit', code => end(code ? 'No program on this computer can open this.' : null))
    child.unref()
  })
}

/** Shows a file in the system's file manager, selected where the system can do that. */
export function showInFolder(path: string, folder: string): void {
  const [program, args] =
    process.platform === 'win32'
      ? ['explorer.exe', [`/select,"${path}"`]]
      : process.platform === 'darwin'
        ? ['open', ['-R', path]]
        : ['xdg-open', [folder]]
  spawn(program, args, { stdio: 'ignore', detached: true, windowsVerbatimArguments: true })
    .once('error', () => {})
    .unref()
}
