// The host: the one process that touches the computer, for all windows of its user. It keeps the list of
// windows and hands each request of a page to the service that answers it.
import { userInfo } from 'node:os'
import packageJson from '../../package.json' with { type: 'json' }
import type { Desktop, Dialogs, PageFile } from '../toolkit/index.ts'
import { plainAddress } from './address.ts'
import type { Handlers, Host, HostWindow, Service } from './requests.ts'
import { WorkbookWindow } from './window.ts'

export interface HostOptions {
  desktop: Desktop
  dialogs: Dialogs
  folders: Host['folders']
  /** They may still be loading while the first window opens. */
  services: Service[] | Promise<Service[]>
  /** The files of the window page, by path. */
  file: (path: string) => Promise<PageFile | null>
  /** Shows a web or mail address with the system's program for it. */
  openLink: (address: string) => void
}

type AnyHandler = (window: HostWindow, ...args: unknown[]) => unknown

export class WorkbookHost implements Host {
  readonly desktop: Desktop
  readonly dialogs: Dialogs
  readonly folders: Host['folders']
  readonly windows: WorkbookWindow[] = []
  /** Fulfilled when the last window has closed and the browser is gone. */
  readonly ended: Promise<void>
  private readonly options: HostOptions
  private readonly handlers: Promise<Map<string, AnyHandler>>
  private readonly quitListeners: (() => void)[] = []
  private finish: () => void = () => {}
  /** No window can be opened any more. */
  isEnding = false
  private opening = 0
  private lastId = 0
  private books = 0

  constructor(options: HostOptions) {
    this.options = options
    this.desktop = options.desktop
    this.dialogs = options.dialogs
    this.folders = options.folders
    this.ended = new Promise(resolve => {
      this.finish = resolve
    })
    this.handlers = this.start(options.services)
  }

  private async start(services: HostOptions['services']): Promise<Map<string, AnyHandler>> {
    const all = [this.ownHandlers(), ...(await services).map(service => service(this))]
    // What a page sends is only as typed as the page: each handler gets its arguments as they came.
    return new Map(all.flatMap(handlers => Object.entries(handlers) as [string, AnyHandler][]))
  }

  async openWindow(target?: string | null): Promise<WorkbookWindow> {
    if (this.isEnding) throw new Error('Quintabel is closing.')
    const id = ++this.lastId
    const start = new URLSearchParams(target ? { open: target } : { book: String(++this.books) })
    let window: WorkbookWindow | undefined
    let maximized: Promise<void> | undefined
    this.opening++
    try {
      await this.desktop.open(`/?${start}`, view => {
        window = new WorkbookWindow(id, view, {
          answer: (asking, name, args) => this.answer(asking, name, args),
          file: this.options.file,
          openLink: address => this.openLink(address),
          ended: ended => this.windowEnded(ended),
          giveUp: hanging => this.giveUp(hanging),
        })
        this.windows.push(window)
        this.windows.sort((a, b) => a.id - b.id)
        maximized = view.maximize().catch(() => {})
        return window.events
      })
      await maximized
    } finally {
      this.opening--
      this.quitWithoutWindows()
    }
    if (!window) throw new Error('The window did not open.')
    return window
  }

  onQuit(listener: () => void): void {
    this.quitListeners.push(listener)
  }

  async quit(): Promise<void> {
    if (this.isEnding) return this.ended
    this.isEnding = true
    for (const listener of this.quitListeners) listener()
    await this.desktop.quit()
    this.finish()
  }

  /** Has every window keep its unsaved work, then asks it to close as if its user had clicked its close button. */
  async askToQuit(): Promise<void> {
    if (this.windows.length === 0) return this.quit()
    await Promise.all(this.windows.map(window => window.askToClose(true)))
  }

  private ownHandlers(): Handlers {
    return {
      newWindow: async (_, target) => {
        await this.openWindow(target)
        return true as const
      },
      setTitle: async (asking, title, doc) => {
        await this.windows.find(window => window === asking)?.rename(title, doc ?? null)
        return true as const
      },
      toggleFullScreen: async window => {
        await window.view.toggleFullScreen()
        return true as const
      },
      info: async () => ({
        version: packageJson.version,
        runtimeVersion: await this.desktop.version(),
        platform: process.platform,
        user: userInfo().username,
        docs: this.folders.documents,
      }),
      closeOk: asking => void this.windows.find(window => window === asking)?.close(),
    }
  }

  private async answer(window: HostWindow, name: string, args: unknown[]): Promise<unknown> {
    const handler = (await this.handlers).get(name)
    if (!handler) throw new Error(`This version of Quintabel cannot answer "${name}".`)
    return handler(window, ...args)
  }

  private windowEnded(window: WorkbookWindow): void {
    this.windows.splice(this.windows.indexOf(window), 1)
    if (this.isEnding) return
    this.quitWithoutWindows()
    const [first] = this.windows
    if (first && this.windows.every(other => other.view.hidden)) first.view.focus().catch(() => {})
  }

  private quitWithoutWindows(): void {
    if (this.windows.length === 0 && this.opening === 0) void this.quit()
  }

  /** Links of a page lead out of the program: only to the web and mail, never to a file. */
  private openLink(address: string): void {
    if (/^(https?|mailto):/.test(address)) this.options.openLink(plainAddress(address))
  }

  private giveUp({ title }: WorkbookWindow): Promise<boolean> {
    const message = `"${title}" has not answered for a while. It may be busy with a long calculation or macro.\n\nClosing it loses what was not saved.`
    return this.dialogs.confirm({ message, yes: 'Close the Window', no: 'Keep Waiting' })
  }
}
