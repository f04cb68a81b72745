// One workbook window: what the host knows of it, and the agreement with its page before it closes.
import type { DesktopWindow, PageFile, WindowEvents } from '../toolkit/index.ts'
import type { HostMessages, HostWindow } from './requests.ts'

/** What a window needs of the host. */
export interface WindowKeeper {
  answer(window: WorkbookWindow, name: string, args: unknown[]): unknown
  file(path: string): Promise<PageFile | null>
  openLink(address: string): void
  ended(window: WorkbookWindow): void
  /** Asks the user whether to close a window that no longer answers. */
  giveUp(window: WorkbookWindow): Promise<boolean>
}

const CHECK_EVERY = 10_000
/** Checks without an answer before the user is asked: long macros and large files are no reason. */
const PATIENCE = 6

export class WorkbookWindow implements HostWindow {
  readonly id: number
  readonly view: DesktopWindow
  title = 'Quintabel'
  doc: string | null = null
  private readonly keeper: WindowKeeper
  private readonly endListeners: (() => void)[] = []
  private readonly heartbeat: NodeJS.Timeout
  private agreed = false
  private ended = false

  constructor(id: number, view: DesktopWindow, keeper: WindowKeeper) {
    this.id = id
    this.view = view
    this.keeper = keeper
    this.heartbeat = this.watch()
  }

  /** What the toolkit tells of the window. */
  get events(): WindowEvents {
    return {
      request: (name, args) => this.keeper.answer(this, name, args),
      file: path => this.keeper.file(path),
      closeAsked: () => void this.askToClose(),
      link: address => this.keeper.openLink(address),
      ended: () => this.end(),
    }
  }

  async send<K extends keyof HostMessages>(message: K, payload: HostMessages[K]): Promise<boolean> {
    if (this.ended) return false
    return this.view.tell(message, payload).catch(() => false)
  }

  onEnd(listener: () => void): void {
    this.endListeners.push(listener)
  }

  async rename(title: string, doc: string | null): Promise<void> {
    this.title = title
    this.doc = doc
    await this.view.setTitle(title)
  }

  /**
   * Asks the page whether the window may close; a page that cannot hear has nothing to lose. With `atOnce`
   * the page first keeps its unsaved work, because there may be no time for an answer.
   */
  async askToClose(atOnce = false): Promise<void> {
    if (this.agreed || !(await this.send('closeRequest', atOnce))) await this.close()
  }

  /** Closes the window without asking its page. */
  async close(): Promise<void> {
    this.agreed = true
    await this.view.close().catch(() => {})
  }

  private end(): void {
    if (this.ended) return
    this.ended = true
    clearInterval(this.heartbeat)
    this.keeper.ended(this)
    for (const listener of this.endListeners) listener()
  }

  /** A page that hangs cannot agree to anything: after a while its user decides. */
  private watch(): NodeJS.Timeout {
    let silent = 0
    let patience = PATIENCE
    let isAsking = false
    return setInterval(async () => {
      if (isAsking) return
      if (silent > 0) {
        silent++
        if (silent !== patience) return
        patience *= 2
        isAsking = true
        const isGivenUp = await this.keeper.giveUp(this)
        isAsking = false
        // A page that answers again by now may have work to save.
        if (isGivenUp) await (silent > 0 ? this.close() : this.askToClose())
        return
      }
      silent = 1
      await this.view.evaluate('0').catch(() => {})
      silent = 0
      patience = PATIENCE
    }, CHECK_EVERY)
  }
}
