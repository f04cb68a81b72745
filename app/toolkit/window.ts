// One window on the screen: its page, its place, pictures of it, and the clipboard as it sees it.
import { setTimeout as wait } from 'node:timers/promises'
import { DIALOG_PATH, DIALOG_REQUEST, layOver } from './dialog-page.ts'
import { dialogHtml, fileInputScript, LinkHost, messageScript, REQUEST_PATH } from './link.ts'
import type { Bounds, Connection, Events, Report, WindowState } from './protocol.ts'

export type { Bounds } from './protocol.ts'

/** How long a window manager usually takes over a change of a window's state, in milliseconds. */
const SETTLING = 200
/** How long a window may be seen on its way off the screen. */
const LEAVING = 400
/** How often a place is asked for again, and a state: managers have their own mind, and computers are busy. */
const PLACINGS = 3
const STEPS = 50

declare global {
  interface Clipboard {
    read(options: { unsanitized: string[] }): Promise<ClipboardItem[]>
  }
}

/** Where a window stands, and whether it fills its screen there. */
export interface Placement {
  bounds: Bounds
  isMaximized: boolean
}

/** A file for a page: its bytes and what they are ("text/html; charset=utf-8"). */
export interface PageFile {
  type: string
  bytes: Uint8Array | string
  /** Content security policy, for what must not reach out. */
  policy?: string
}

/** What the owner of a window is told, and asked. */
export interface WindowEvents {
  /** The answer to a request of the page, or a promise of it; what it throws makes the request fail. */
  request(name: string, args: unknown[]): unknown
  /** The file at a path of the program's address, null when there is none. */
  file(path: string): PageFile | null | Promise<PageFile | null>
  /** Something wants to close the window. It stays until `close` is called. */
  closeAsked(): void
  /** The page wants to show an address that is not the program's. */
  link(address: string): void
  /** The window is gone. */
  ended(): void
}

/** Takes a new window before its page runs, and says who hears of it. */
export type WindowOwner = (window: DesktopWindow) => WindowEvents

export interface ClipboardContent {
  text: string
  html: string
  /** A picture as PNG, in base64; empty for none. */
  png: string
  /** A text without quotes that only windows of this program see: it begins the HTML, or stands beside a picture. */
  own: string
}

/** A window as its owner uses it. All of it rejects once the window is gone. */
export class DesktopWindow {
  /** Hidden by `hide`: its user cannot see it and finds it only in the program's own lists. */
  hidden = false
  /** Fulfilled when the page stands, or the window is gone without it. */
  private readonly loaded: Promise<void>
  private isLoaded: () => void = () => {}
  /** Fulfilled when nothing of the page can run before the script that links it. */
  private linked: Promise<unknown> = Promise.resolve()
  private served = false
  /** Answers the dialog that lies over the page. */
  private answerDialogPage: ((name: string, args: unknown[]) => unknown) | null = null
  /** Fulfilled when the window is gone. */
  readonly ended: Promise<void>
  private isEnded: () => void = () => {}
  /** Files that the page was given. */
  private handed = 0
  /** How the window stands when it is neither minimised nor in full screen. */
  private usual: 'normal' | 'maximized' = 'maximized'
  /** Height of a title bar that the system puts above what the browser takes for the window. */
  private titleBar: Promise<number> = Promise.resolve(0)
  private readonly connection: Connection
  private readonly targetId: string
  private readonly sessionId: string
  private readonly events: WindowEvents
  private readonly link: LinkHost

  constructor(connection: Connection, targetId: string, sessionId: string, own: WindowOwner) {
    this.connection = connection
    this.targetId = targetId
    this.sessionId = sessionId
    this.loaded = new Promise(resolve => {
      this.isLoaded = resolve
    })
    this.ended = new Promise(resolve => {
      this.isEnded = resolve
    })
    this.link = new LinkHost((name, args) => this.request(name, args))
    this.events = own(this)
  }

  /** Shows the page at an address of the program, in which `script` runs first. Waits until the page stands. */
  async show(url: string, script: string): Promise<void> {
    const { connection, sessionId } = this
    this.linked = Promise.all([
      connection.send('Fetch.enable', { patterns: [{ urlPattern: `${new URL(url).origin}/*` }] }, sessionId),
      connection.send('Page.enable', {}, sessionId),
      connection.send('Inspector.enable', {}, sessionId),
      connection.send('Page.addScriptToEvaluateOnNewDocument', { source: script }, sessionId),
    ])
    // The browser asked for the page before anyone could answer it.
    await Promise.all([
      this.linked,
      connection.send('Runtime.runIfWaitingForDebugger', {}, sessionId),
      connection.send('Page.navigate', { url }, sessionId),
    ])
    await this.loaded
  }

  /** Runs page code and gives what it comes to. For the toolkit's own snippets, never for texts of a user. */
  async evaluate(expression: string): Promise<unknown> {
    const { result, exceptionDetails } = await this.connection.send(
      'Runtime.evaluate',
      { expression, awaitPromise: true, returnByValue: true, userGesture: true },
      this.sessionId,
    )
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  /**
   * Lays one of the program's own dialogs over the page, whose requests `answer` answers, until `finished`. False
   * when another one lies there.
   */
  async showDialog(
    size: { width: number; height: number },
    answer: (name: string, args: unknown[]) => unknown,
    finished: Promise<unknown>,
  ): Promise<boolean> {
    if (this.answerDialogPage) return false
    this.answerDialogPage = answer
    try {
      const { width, height } = size
      await this.evaluate(`globalThis.takeDialogAway = (${layOver})('${DIALOG_PATH}', ${width}, ${height}); 0`)
      await Promise.race([finished, this.ended])
      await this.evaluate('takeDialogAway(); delete globalThis.takeDialogAway').catch(() => {})
    } finally {
      this.answerDialogPage = null
    }
    return true
  }

  /** Gives the page a file of the disk, which it takes by the name that this comes to. */
  async handFile(path: string): Promise<string> {
    const name = String(++this.handed)
    const expression = fileInputScript(name)
    const { result } = await this.connection.send('Runtime.evaluate', { expression }, this.sessionId)
    const { objectId } = result
    if (!objectId) throw new Error('The page takes no files.')
    await this.connection.send('DOM.setFileInputFiles', { files: [path], objectId }, this.sessionId)
    void this.connection.send('Runtime.releaseObject', { objectId }, this.sessionId).catch(() => {})
    return name
  }

  /** Hands the page a message; false when nothing in the page listens for it. */
  async tell(name: string, payload: unknown): Promise<boolean> {
    return (await this.evaluate(messageScript(name, payload))) === true
  }

  async setTitle(title: string): Promise<void> {
    await this.evaluate(`document.title = ${JSON.stringify(title)}; 0`)
  }

  /** The part of the window's screen that windows may cover. */
  async workArea(): Promise<Bounds> {
    const [left, top, width, height] = numbers(
      await this.evaluate('[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]'),
    )
    return { left, top, width, height }
  }

  /** Takes the window out of any other state and puts it there, with its title bar. */
  async place({ left, top, width, height }: Bounds): Promise<void> {
    const titleBar = await this.titleBar
    await this.putAt({ left, top: top + titleBar, width, height: height - titleBar })
  }

  /** Where the window stands, for `putBack`. */
  async placement(): Promise<Placement> {
    const { windowState, ...bounds } = await this.bounds()
    return { bounds, isMaximized: (windowState === 'normal' ? windowState : this.usual) === 'maximized' }
  }

  /** Puts the window back to where it stood. */
  async putBack({ bounds, isMaximized }: Placement): Promise<void> {
    if (isMaximized) await this.become('maximized')
    else await this.putAt(bounds)
  }

  private async putAt(bounds: Bounds): Promise<void> {
    const { windowState } = await this.bounds()
    await this.become('normal')
    this.hidden = false
    this.usual = 'normal'
    await this.setBounds(bounds)
    if (windowState === 'normal') return
    // A window manager may give the window its old place back after it has left its other state.
    for (let i = 0; i < PLACINGS; i++) {
      await wait(SETTLING)
      const { left, top, width, height } = await this.bounds()
      if (left === bounds.left && top === bounds.top && width === bounds.width && height === bounds.height) return
      await this.setBounds(bounds)
    }
  }

  async maximize(): Promise<void> {
    await this.become('maximized')
    this.titleBar = this.measureTitleBar().catch(() => 0)
  }

  /** What the maximised window leaves free above itself, once it rests. */
  private async measureTitleBar(): Promise<number> {
    await this.loaded
    const area = await this.workArea()
    for (let i = 0; i < STEPS; i++) {
      const { top, height } = await this.bounds()
      const above = top - area.top
      if (above <= 0) break
      if (above + height === area.height) return above
      await wait(SETTLING / 10)
    }
    return 0
  }

  async toggleFullScreen(): Promise<void> {
    if ((await this.bounds()).windowState === 'fullscreen') return this.become(this.usual)
    await this.leaveFor('fullscreen')
  }

  /** Takes the window off the screen; its page goes on. */
  async hide(): Promise<void> {
    await this.leaveFor('minimized')
    this.hidden = true
  }

  /** Brings a hidden or minimised window back, in front of the others. */
  async focus(): Promise<void> {
    if ((await this.bounds()).windowState === 'minimized') await this.become(this.usual)
    this.hidden = false
    await this.connection.send('Page.bringToFront', {}, this.sessionId)
  }

  /** Whether the window has the keyboard. */
  async focused(): Promise<boolean> {
    return (await this.evaluate('document.hasFocus()')) === true
  }

  /** Closes the window without asking its page. */
  async close(): Promise<void> {
    await this.connection.send('Target.closeTarget', { targetId: this.targetId })
  }

  /** What the window shows, as PNG in base64. */
  async picture(): Promise<string> {
    const params = { format: 'png', optimizeForSpeed: true } as const
    return (await this.connection.send('Page.captureScreenshot', params, this.sessionId)).data
  }

  /** The whole screen the window is on without the window itself, as PNG in base64, with its size in pixels. */
  async screenPicture(): Promise<{ png: string; width: number; height: number }> {
    // Where there are several screens, the browser first asks in the window which one.
    await this.evaluate(`(${openScreen})()`)
    const isShown = !this.hidden
    try {
      if (isShown) {
        await this.leaveFor('minimized')
        await wait(LEAVING)
      }
      const [url = '', width, height] = String(await this.evaluate(`(${takeScreenPicture})()`)).split(' ')
      return { png: url.split(',')[1] ?? '', width: Number(width), height: Number(height) }
    } finally {
      await this.evaluate(`(${closeScreen})()`).catch(() => {})
      if (isShown) await this.focus()
    }
  }

  /** Replaces the system's clipboard; all forms given go on it together. */
  async writeClipboard(content: Partial<ClipboardContent>): Promise<void> {
    await this.withFocus(`(${putOnClipboard})(${JSON.stringify(content)})`)
  }

  async readClipboard(): Promise<ClipboardContent> {
    const found = await this.withFocus(`(${takeFromClipboard})()`)
    const [text = '', html = '', png = '', own = ''] = Array.isArray(found) ? found.map(String) : []
    return { text, html, png, own }
  }
  /** Whether the text that only this program sees begins with some letters. Much quicker than reading what is there. */
  async clipboardHolds(beginning: string): Promise<boolean> {
    return String(await this.withFocus(`(${startOfClipboard})()`)).startsWith(beginning)
  }

  /** The clipboard is only open to a page with the focus; a dialog of the system may have it just then. */
  private async withFocus(expression: string): Promise<unknown> {
    const focus = (enabled: boolean) =>
      this.connection.send('Emulation.setFocusEmulationEnabled', { enabled }, this.sessionId)
    await focus(true)
    try {
      return await this.evaluate(expression)
    } finally {
      await focus(false)
    }
  }

  private async bounds(): Promise<Bounds & { windowState: WindowState }> {
    return (await this.connection.send('Browser.getWindowForTarget', { targetId: this.targetId })).bounds
  }

  private async setBounds(bounds: Partial<Bounds> & { windowState?: WindowState }): Promise<void> {
    const { windowId } = await this.connection.send('Browser.getWindowForTarget', { targetId: this.targetId })
    await this.connection.send('Browser.setWindowBounds', { windowId, bounds })
  }

  /** Full screen or the task bar, from which the window comes back as it is now. */
  private async leaveFor(state: 'fullscreen' | 'minimized'): Promise<void> {
    const { windowState } = await this.bounds()
    if (windowState === 'normal' || windowState === 'maximized') this.usual = windowState
    await this.become(state)
  }

  /** Every state is reached from the normal one, and a window manager takes its time over each step. */
  private async become(wanted: WindowState): Promise<void> {
    for (let i = 0; i < STEPS; i++) {
      const { windowState } = await this.bounds()
      if (windowState === wanted) return
      await this.setBounds({ windowState: windowState === 'normal' ? wanted : 'normal' })
      if (i > 0) await wait(SETTLING / 10)
    }
  }

  private request(name: string, args: unknown[]): unknown {
    if (name === 'window:shown') {
      this.hidden = false
      return true
    }
    if (name.startsWith(DIALOG_REQUEST) && this.answerDialogPage) {
      return this.answerDialogPage(name.slice(DIALOG_REQUEST.length), args)
    }
    if (name === 'window:link') return this.events.link(String(args[0]))
    return this.events.request(name, args)
  }

  /** Takes the browser's reports about this window. Only the toolkit calls it. */
  receive(report: Report): void {
    if (report.method === 'Fetch.requestPaused') void this.serve(report.params).catch(() => {})
    else if (report.method === 'Page.javascriptDialogOpening') this.answerDialog(report.params.type)
    else if (report.method === 'Inspector.targetCrashed') void this.close().catch(() => {})
    else if (report.method === 'Page.loadEventFired') this.pageLoaded()
    else if (report.method === 'Target.detachedFromTarget') {
      this.isLoaded()
      this.isEnded()
      this.events.ended()
    }
  }

  private pageLoaded(): void {
    if (!this.served) return
    this.isLoaded()
    // A page may only hold its window back after a user has touched it; this counts as a touch.
    void this.evaluate('0').catch(() => {})
  }

  private answerDialog(type: Events['Page.javascriptDialogOpening']['type']): void {
    const stay = { accept: type === 'alert' }
    void this.connection.send('Page.handleJavaScriptDialog', stay, this.sessionId).catch(() => {})
    if (type === 'beforeunload') this.events.closeAsked()
  }

  private async fileFor(path: string): Promise<PageFile | null> {
    if (path === DIALOG_PATH) return { type: 'text/html; charset=utf-8', bytes: dialogHtml() }
    try {
      return await this.events.file(path)
    } catch (failure) {
      console.error(failure)
      return null
    }
  }

  private async serve({ requestId, request }: Events['Fetch.requestPaused']): Promise<void> {
    this.served = true
    await this.linked
    const path = new URL(request.url).pathname
    const file: PageFile | null = path.startsWith(REQUEST_PATH)
      ? { type: 'text/plain; charset=utf-8', bytes: await this.link.reply(path, posted(request)) }
      : await this.fileFor(path)
    const type = file?.type ?? 'text/plain'
    await this.connection.send(
      'Fetch.fulfillRequest',
      {
        requestId,
        responseCode: file ? 200 : 404,
        responseHeaders: [
          { name: 'Content-Type', value: type },
          { name: 'Cache-Control', value: 'no-store' },
          ...(file?.policy ? [{ name: 'Content-Security-Policy', value: file.policy }] : []),
        ],
        body: Buffer.from(file?.bytes ?? 'Not found').toString('base64'),
      },
      this.sessionId,
    )
  }
}

const posted = (request: Events['Fetch.requestPaused']['request']): Buffer =>
  Buffer.concat((request.postDataEntries ?? []).map(entry => Buffer.from(entry.bytes ?? '', 'base64')))

function numbers(value: unknown): [number, number, number, number] {
  const [a, b, c, d] = Array.isArray(value) ? value.map(Number) : []
  return [a ?? 0, b ?? 0, c ?? 0, d ?? 0]
}

/** Runs in the page. */
async function putOnClipboard({ text, html, png, own }: Partial<ClipboardContent>): Promise<void> {
  // HTML without anything but the own text would be pasted in place of the plain one.
  if (png || (text && own && !html)) {
    const type = 'web application/x-own-data'
    const forms: Record<string, Blob> = png
      ? { 'image/png': await (await fetch(`data:image/png;base64,${png}`)).blob() }
      : { 'text/plain': new Blob([text ?? ''], { type: 'text/plain' }) }
    if (own) forms[type] = new Blob([own], { type })
    return navigator.clipboard.write([new ClipboardItem(forms)])
  }
  // A copy event takes HTML as it is; the other way would check each cell and drop number formats.
  const fill = (event: ClipboardEvent) => {
    event.stopImmediatePropagation()
    event.preventDefault()
    event.clipboardData?.setData('text/plain', text ?? '')
    // What stands in a page's head is no part of what others paste.
    const head = own ? `<meta name="own-data" content="${own}">` : ''
    if (head || html) event.clipboardData?.setData('text/html', head + (html ?? ''))
  }
  addEventListener('copy', fill, { capture: true, once: true })
  if (!document.execCommand('copy')) throw new Error('The clipboard is in use.')
}

/** Runs in the page: text, HTML, picture and the program's own text, empty where the clipboard has none. */
async function takeFromClipboard(): Promise<string[]> {
  // HTML as other programs wrote it, with their number formats.
  const items = await navigator.clipboard.read({ unsanitized: ['text/html'] })
  const blob = async (type: string) =>
    (await items.find(item => item.types.includes(type))?.getType(type)) ?? new Blob()
  const picture = await blob('image/png')
  const png = await new Promise<string>(resolve => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '')
    reader.readAsDataURL(picture)
  })
  const page = await (await blob('text/html')).text()
  const text = await (await blob('text/plain')).text()
  // Some systems put a few words before it.
  const start = /<meta name="own-data" content="/.exec(page.slice(0, 1000))
  if (!start) return [text, page, png, await (await blob('web application/x-own-data')).text()]
  const from = start.index + start[0].length
  const end = page.indexOf('"', from)
  return [text, page.slice(end + 2), png, page.slice(from, end)]
}

/** Runs in the page: the beginning of the program's own text. */
async function startOfClipboard(): Promise<string> {
  const items = await navigator.clipboard.read({ unsanitized: ['text/html'] })
  const start = async (type: string) =>
    (await (await items.find(item => item.types.includes(type))?.getType(type))?.slice(0, 1200).text()) ?? ''
  const own = /<meta name="own-data" content="([^"]*)/.exec(await start('text/html'))?.[1]
  return own ?? start('web application/x-own-data')
}

/** Runs in the page: keeps the screen open for the picture that follows. */
async function openScreen(): Promise<void> {
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: { displaySurface: 'monitor' } })
  Object.assign(window, { openedScreen: stream })
}

/** Runs in the page, also while it is not visible: a data URL, width and height. */
async function takeScreenPicture(): Promise<string> {
  const stream: MediaStream = Reflect.get(window, 'openedScreen')
  const frame = await new ImageCapture(stream.getVideoTracks()[0]!).grabFrame()
  const canvas = document.createElement('canvas')
  canvas.width = frame.width
  canvas.height = frame.height
  canvas.getContext('2d')?.drawImage(frame, 0, 0)
  return [canvas.toDataURL(), canvas.width, canvas.height].join(' ')
}

/** Runs in the page. */
function closeScreen(): void {
  const stream: MediaStream | undefined = Reflect.get(window, 'openedScreen')
  for (const track of stream?.getTracks() ?? []) track.stop()
  Reflect.deleteProperty(window, 'openedScreen')
}
