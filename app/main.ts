// The program's entry: becomes the one running instance or hands its arguments to it, then opens the first
// windows.
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { installBridge } from './host/bridge-script.ts'
import { systemFolders } from './host/folders.ts'
import { WorkbookHost } from './host/host.ts'
import { becomeInstance, type Start, startOf } from './host/instance.ts'
import { reopenAfterUpdate } from './host/reopen.ts'
import { reasonOf } from './host/write-file.ts'
import {
  Desktop,
  findBrowser,
  MISSING_BROWSER,
  openWithSystem,
  systemDialogs,
  useUnicodeNames,
} from './toolkit/index.ts'

async function main(): Promise<void> {
  const args = process.argv.slice(2)
  const dev = args.includes('--dev')
  const headless = args.includes('--headless')
  const folders = await systemFolders()
  // Looked for before the running instance hears of it: a drive that hangs must not hold up its windows.
  const start = await startOf(args)

  const laterStarts: Start[] = []
  let openLater = (later: Start): boolean => laterStarts.push(later) > 0
  const instance = await becomeInstance(folders.data, start, later => openLater(later))
  if (!instance) return

  const browser = findBrowser()
  if (!browser) throw new Error(MISSING_BROWSER)
  useUnicodeNames()
  const desktop = new Desktop({
    browser,
    profile: profileFor(browser, folders.local),
    devTools: dev,
    headless,
    install: installBridge,
  })
  // The browser needs a while to show a window: the rest of the program loads meanwhile.
  const services = import('./host/services.ts').then(({ services }) => services)
  const files = import('./host/page-files.ts').then(({ pageFiles }) => pageFiles(folders, dev))
  const host = new WorkbookHost({
    desktop,
    dialogs: systemDialogs(desktop),
    folders,
    services,
    file: async path => (await files)(path),
    openLink: address => void openWithSystem(address),
  })
  closeOnSignals(host)

  if (!(await reopenAfterUpdate(host)) || start) await host.openWindow(start)
  openLater = later => {
    // The later start then waits for this one to end, and opens its file itself.
    if (host.isEnding) return false
    host.openWindow(later).catch(report)
    return true
  }
  for (const later of laterStarts) openLater(later)

  await host.ended
  instance.release()
}

/** A browser installed as a snap may only write below its own folder. */
function profileFor(browser: string, folder: string): string {
  const snap = join(homedir(), 'snap', 'chromium', 'common')
  return /chromium/.test(browser) && existsSync('/snap/bin/chromium')
    ? join(snap, 'quintabel')
    : join(folder, 'Windows')
}

/**
 * A first signal has the windows keep their work and asks them to close, a second one ends the program at
 * once. A system that shuts down waits for no answer.
 */
function closeOnSignals(host: WorkbookHost): void {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => void host.askToQuit())
  }
}

function report(failure: unknown): void {
  console.error(reasonOf(failure))
}

// One request that goes wrong must not take all windows with it.
process.on('unhandledRejection', report)
process.on('uncaughtException', report)

/** Milliseconds that unfinished work with files may take at the end. */
const LAST_WORK = 5000

/** Ends the program. The runtime itself would wait for good for a drive that hangs. */
async function leave(code: number): Promise<void> {
  const until = Date.now() + LAST_WORK
  while (process.getActiveResourcesInfo().some(name => name.startsWith('FSReq'))) {
    if (Date.now() > until) process.kill(process.pid, 'SIGKILL')
    await wait(20)
  }
  process.exit(code)
}

main().then(
  () => leave(0),
  failure => {
    report(failure)
    return leave(1)
  },
)
