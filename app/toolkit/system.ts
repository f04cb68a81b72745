// Hands files and addresses to the programs that the system has for them.
import { spawn } from 'node:child_process'

/** A program that still runs after this long has taken the file. */
const PATIENCE = 3000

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
