// The program's windows, shown by the Chromium-family browser of the computer: one process with a profile
// of the program's own, told what to do over a private pipe. It starts with the first window and ends
// with the last.
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Readable, Writable } from 'node:stream'
import { EMPTY_DOCUMENT, type Paper, renderPdf, writingScripts } from './documents.ts'
import { pageScript } from './link.ts'
import { Connection, type Events, PIPE_FLAG, type Report, START_FLAGS } from './protocol.ts'
import { preventPinning } from './taskbar.ts'
import { DesktopWindow, type WindowOwner } from './window.ts'

/** The address of the program's own files. Only the program answers it; such names never leave the computer. */
export const ORIGIN = 'https://quintabel.localhost'

export interface DesktopOptions {
  /** Full path of the browser. */
  browser: string
  /** Folder for what the browser keeps: local storage, window places. */
  profile: string
  /** Shows nothing, for tests. */
  headless?: boolean
  /** Opens the browser's developer tools beside each window. */
  devTools?: boolean
  /** Text of a function that runs in every page before the page's own code and gets the page's `Link`. */
  install: string
}

/** What of a profile a browser would otherwise offer or ask in a window of the program. */
const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  browser: { enable_spellchecking: false },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
}

// The browser warns in every window about some flags, though not when it runs as root: none of those here.
const FLAGS = [
  // A picture of the screen needs no choice where there is only one.
  '--auto-select-desktop-capture-source=Entire screen',
  '--class=Quintabel',
  '--disable-background-mode',
  '--disable-background-networking',
  // Macros and saving go on at full speed in windows that are not visible.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-component-update',
  '--disable-extensions',
  '--disable-print-preview',
  '--disable-renderer-backgrounding',
  '--disable-sync',
  '--hide-crash-restore-bubble',
  // Room for new objects, in MB: the start alone would fill the usual room five times, and clean it each time.
  '--js-flags=--min-semi-space-size=8',
  '--no-default-browser-check',
  '--no-first-run',
  // Its talk of profiles and signing in means nothing here.
  '--noerrdialogs',
  '--password-store=basic',
  '--start-maximized',
  '--use-mock-keychain',
]

/**
 * How long a page may take to appear after the browser was told to show it. The first start takes long on a slow
 * computer that has much else to do, and giving up would end the program.
 */
const OPEN_LIMIT = 120_000

/** A browser that ends before it shows a page is started again: the last one may still have been closing. */
const TRIES = 5
const TRY_AGAIN_AFTER = 300

interface Opening {
  url: string
  own: WindowOwner
  tries: number
  resolve(window: DesktopWindow): void
  reject(failure: Error): void
}

interface Browser {
  process: ChildProcess
  connection: Connection
}

export class Desktop {
  private readonly options: DesktopOptions
  private readonly script: string
  private browser: Promise<Browser> | null = null
  private readonly opening = new Set<Opening>()
  private readonly windows = new Map<string, DesktopWindow>()

  constructor(options: DesktopOptions) {
    this.options = options
    this.script = pageScript(options.install)
  }

  /** Name and version of what shows the windows. */
  async version(): Promise<string> {
    const { connection } = await this.running()
    return (await connection.send('Browser.getVersion', {})).product
  }

  /** Opens a window for an address below the program's own ("/?book=1"). */
  async open(path: string, own: WindowOwner): Promise<DesktopWindow> {
    if (!this.browser) this.prepareProfile()
    const window = new Promise<DesktopWindow>((resolve, reject) => {
      const opening = { url: ORIGIN + path, own, tries: 0, resolve, reject }
      this.opening.add(opening)
      this.show(opening)
    })
    return await withLimit(window, OPEN_LIMIT, 'The browser did not open a window.')
  }

  private show(opening: Opening): void {
    opening.tries++
    const { url } = opening
    if (!this.browser) {
      this.browser = this.start(url)
      this.browser.catch(() => {})
    } else if (this.options.headless) {
      const create = ({ connection }: Browser) => connection.send('Target.createTarget', { url, newWindow: true })
      this.browser.then(create).catch(() => {})
    } else {
      // A second start with the same profile hands its address to the running browser.
      const again = () => spawn(this.options.browser, this.flags(url), { stdio: 'ignore' }).on('error', () => {})
      this.browser.then(again).catch(() => {})
    }
  }

  /** A document, or several as one, as PDF, laid out of sight; page sizes that they name come before the paper. */
  pdf(html: string | readonly string[], paper: Paper): Promise<Buffer> {
    return renderPdf(this.options.browser, this.options.profile, html, paper)
  }

  /** Shows the system's print dialog for a document, and ends with it. */
  async printDialog(html: string): Promise<void> {
    const file = { type: 'text/html; charset=utf-8', bytes: EMPTY_DOCUMENT.html, policy: EMPTY_DOCUMENT.policy }
    const window = await this.open('/document', () => ({
      request: () => null,
      file: () => file,
      closeAsked: () => void window.close().catch(() => {}),
      link: () => {},
      ended: () => {},
    }))
    for (const script of writingScripts(html)) await window.evaluate(script)
    await window.evaluate('print()')
    await window.close().catch(() => {})
  }

  /** Ends the browser and with it every window, without asking the pages. */
  async quit(): Promise<void> {
    const browser = await this.browser?.catch(() => null)
    if (!browser || browser.process.exitCode !== null) return
    const ended = new Promise<void>(resolve => browser.process.once('exit', () => resolve()))
    browser.connection.send('Browser.close', {}).catch(() => {})
    const kill = setTimeout(() => browser.process.kill('SIGKILL'), 3000)
    await ended
    clearTimeout(kill)
  }

  private running(): Promise<Browser> {
    return this.browser ?? Promise.reject(new Error('No window is open.'))
  }

  private flags(url: string): string[] {
    const flags = [...START_FLAGS, ...FLAGS, `--user-data-dir=${this.options.profile}`, `--app=${url}`]
    if (this.options.headless) flags.push('--headless=new')
    if (this.options.devTools) flags.push('--auto-open-devtools-for-tabs')
    // The sandbox cannot be set up by root, and the browser would say so in every window.
    if (process.getuid?.() === 0) flags.push('--no-sandbox', '--test-type')
    return flags
  }

  private async start(url: string): Promise<Browser> {
    const child = spawn(this.options.browser, [PIPE_FLAG, ...this.flags(url)], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // Ctrl+C in the terminal is for the host, which asks the windows first.
      detached: process.platform !== 'win32',
    })
    const [, , , input, output] = child.stdio
    if (!(input instanceof Writable) || !output) throw new Error('The browser cannot be reached.')
    const connection = new Connection(input, output as Readable, report => this.receive(connection, report))
    // A browser that can't be reached any more would keep its windows open for ever.
    output.once('close', () => child.kill())
    child.once('exit', () => this.ended())
    child.once('error', () => this.ended())
    await connection.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true })
    const permissions = ['clipboardReadWrite', 'clipboardSanitizedWrite', 'localFonts']
    await connection.send('Browser.grantPermissions', { origin: ORIGIN, permissions })
    return { process: child, connection }
  }

  private prepareProfile(): void {
    const folder = join(this.options.profile, 'Default')
    const file = join(folder, 'Preferences')
    if (existsSync(file)) return
    mkdirSync(folder, { recursive: true })
    writeFileSync(file, JSON.stringify(PREFERENCES))
  }

  private ended(): void {
    this.browser = null
    const windows = [...this.windows.values()]
    this.windows.clear()
    for (const window of windows) window.receive({ method: 'Target.detachedFromTarget', params: { sessionId: '' } })
    setTimeout(() => this.tryAgain(), TRY_AGAIN_AFTER)
  }

  private tryAgain(): void {
    for (const opening of this.opening) {
      if (opening.tries < TRIES) {
        this.show(opening)
      } else {
        this.opening.delete(opening)
        opening.reject(new Error(`The browser ended without showing a window: ${whyNone(this.options.browser)}`))
      }
    }
  }

  private receive(connection: Connection, report: Report): void {
    if (report.method === 'Target.attachedToTarget') {
      void this.attach(connection, report.params).catch(() => {})
    } else if (report.method === 'Target.detachedFromTarget') {
      const window = this.windows.get(report.params.sessionId)
      this.windows.delete(report.params.sessionId)
      window?.receive(report)
    } else if (report.sessionId) {
      this.windows.get(report.sessionId)?.receive(report)
    }
  }

  private async attach(connection: Connection, target: Events['Target.attachedToTarget']): Promise<void> {
    const { sessionId, targetInfo } = target
    if (targetInfo.type !== 'page' || targetInfo.url.startsWith('devtools:')) {
      return void (await connection.send('Runtime.runIfWaitingForDebugger', {}, sessionId))
    }
    const opening = [...this.opening].find(({ url }) => url === targetInfo.url)
    if (!opening) {
      await connection.send('Target.closeTarget', { targetId: targetInfo.targetId })
      return
    }
    this.opening.delete(opening)
    const window = new DesktopWindow(connection, targetInfo.targetId, sessionId, opening.own)
    this.windows.set(sessionId, window)
    try {
      await window.show(opening.url, this.script)
    } catch (failure) {
      // A window that its user closes so early has been opened all the same.
      if (this.windows.has(sessionId)) {
        await window.close().catch(() => {})
        return opening.reject(new Error(`The browser could not show a page: ${failure}`))
      }
    }
    opening.resolve(window)
    if (process.platform === 'win32' && !this.options.headless) preventPinning((await this.running()).process.pid)
  }
}

/** What keeps a browser from showing windows, as far as the program can tell. */
function whyNone(browser: string): string {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  const hasScreen = process.platform !== 'linux' || DISPLAY || WAYLAND_DISPLAY
  return hasScreen ? `start ${browser} by itself to see why.` : 'Quintabel needs a desktop with a screen.'
}

function withLimit<T>(promise: Promise<T>, limit: number, message: string): Promise<T> {
  let timer: NodeJS.Timeout
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(message)), limit)
  })
  return Promise.race([promise, late]).finally(() => clearTimeout(timer))
}
