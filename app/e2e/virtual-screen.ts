// A screen in memory, for windows that must not be headless.
import { type ChildProcess, spawn } from 'node:child_process'

export interface VirtualScreen {
  /** What programs find it by, in `DISPLAY`. */
  name: string
  end(): void
}

/** What a program prints first on a stream; null when it ends without a word, or is not there. */
function firstWords(program: ChildProcess, stream: number): Promise<string | null> {
  return new Promise(resolve => {
    program.once('error', () => resolve(null))
    program.once('exit', () => resolve(null))
    program.stdio[stream]?.once('data', text => resolve(String(text).trim()))
  })
}

/** Starts a screen, with a window manager if wanted; null on a computer that lacks one of them. */
export async function virtualScreen(managed: boolean): Promise<VirtualScreen | null> {
  const args = ['-displayfd', '3', '-screen', '0', '1600x1000x24']
  const server = spawn('Xvfb', args, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] })
  const number = await firstWords(server, 3)
  if (number === null) return null
  const name = `:${number}`
  if (managed) {
    const env = { ...process.env, DISPLAY: name }
    const manager = spawn('openbox', ['--startup', 'echo ready'], { env, stdio: ['ignore', 'pipe', 'ignore'] })
    if ((await firstWords(manager, 1)) === null) {
      server.kill()
      return null
    }
  }
  // The window manager ends with its screen.
  return { name, end: () => void server.kill() }
}
