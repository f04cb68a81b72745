// Hands files and addresses to the programs that the system has for them, and asks drives that may not answer.
import { type SpawnOptions, spawn, spawnSync } from 'node:child_process'
import { access, stat } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { scriptArgs } from './powershell.ts'

/**
 * Has the browser and the system's dialogs read and write the names of files as Unicode. Without a locale, or with one
 * that isn't installed, they understand none with letters such as "ö", and could not open these files. The language
 * that the user asked for stays.
 */
export function useUnicodeNames(): void {
  if (process.platform !== 'linux') return
  const { status, stdout } = spawnSync('locale', ['charmap'], { encoding: 'utf8' })
  if (status !== 0 || stdout.trim() === 'UTF-8') return
  const { env } = process
  const language = env['LC_ALL'] || env['LC_MESSAGES'] || env['LANG'] || 'C'
  if (!/^(C|POSIX)\b/.test(language)) env['LANGUAGE'] ||= language
  env['LC_ALL'] = 'C.UTF-8'
}

/** A program that still runs after this long has taken the file. */
const PATIENCE = 3000

/** Milliseconds that a drive may take for an answer: one on the network can hang for good. */
const DRIVE_LIMIT = 10_000

const inTime = (answer: Promise<unknown>, late: boolean, limit = DRIVE_LIMIT): Promise<boolean> => {
  const told = answer.then(Boolean, () => false)
  return Promise.race([told, wait(limit, late, { ref: false })])
}

/**
 * Whether there is something at a path. A drive that takes longer than `limit` may have it: opening it then waits and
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

/** Milliseconds for PowerShell, which opens the file only after a while and then ends. */
const SCRIPT_PATIENCE = 20_000
/** The script's own exit code. Another one means that PowerShell is blocked. */
const REFUSED = 3
const OPEN_SCRIPT = `try { Start-Process -FilePath $env:OPEN_TARGET -ErrorAction Stop } catch { exit ${REFUSED} }`

/** What every program of Windows takes as it is; PowerShell would need a second for it. */
const PLAIN_ADDRESS = /^(https?|mailto):[!-~]*$/i

/** How a program ended: its exit code, zero if it still runs after `patience`, null if it could not start. */
function endOf(name: string, args: string[], patience: number, options: SpawnOptions): Promise<number | null> {
  const code = new Promise<number | null>(resolve => {
    const child = spawn(name, args, { stdio: 'ignore', ...options })
    const timer = setTimeout(() => resolve(0), patience)
    const end = (code: number | null) => {
      clearTimeout(timer)
      resolve(code)
    }
    child.once('error', () => end(null))
    child.once('exit', code => end(code ?? 1))
    child.unref()
  })
  // Where a policy forbids the program, the attempt itself fails.
  return code.catch(() => null)
}

/** Opens a full path or an address with the system's program for it; returns why that failed, or null. */
export async function openWithSystem(target: string): Promise<string | null> {
  if (process.platform === 'win32' && !PLAIN_ADDRESS.test(target)) {
    const options = { env: { ...process.env, OPEN_TARGET: target }, windowsHide: true }
    const script = await endOf('powershell.exe', scriptArgs(OPEN_SCRIPT), SCRIPT_PATIENCE, options)
    if (script === REFUSED) return 'Windows did not open this.'
    if (script === 0) return null
    // The second best: it says nothing of a failure, and loses letters that the computer's old code page lacks.
  }
  const [name, ...args] = OPENERS[process.platform] ?? ['xdg-open']
  const code = await endOf(name, [...args, target], PATIENCE, { detached: true })
  if (code === null) return 'This computer has no program that opens files.'
  return code ? 'No program on this computer can open this.' : null
}

const OPENERS: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  win32: ['rundll32.exe', 'url.dll,FileProtocolHandler'],
  darwin: ['open'],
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
