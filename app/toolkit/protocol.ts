// The browser's control protocol over a private pipe, as far as the program uses it. Messages are JSON
// texts that end with a zero byte; each names the page it is for by a session id.
import type { Readable, Writable } from 'node:stream'

/**
 * Every start of a browser needs them: on Windows some would start themselves again at first, and lose what they got.
 */
export const START_FLAGS = ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch']

/** Opens the pipe of a browser. */
export const PIPE_FLAG = '--remote-debugging-pipe'

export interface Bounds {
  left: number
  top: number
  width: number
  height: number
}

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** The value that a piece of page code came to, or what it threw. */
interface Evaluated {
  result: { value?: unknown; objectId?: string }
  exceptionDetails?: { text: string; exception?: { description?: string } }
}

interface Header {
  name: string
  value: string
}

/** The commands used: what goes in, what comes back. */
interface Commands {
  'Browser.getVersion': [Record<never, never>, { product: string }]
  'Browser.getWindowForTarget': [
    { targetId: string },
    { windowId: number; bounds: Bounds & { windowState: WindowState } },
  ]
  'Browser.setWindowBounds': [{ windowId: number; bounds: Partial<Bounds> & { windowState?: WindowState } }, unknown]
  'Browser.grantPermissions': [{ origin: string; permissions: string[] }, unknown]
  'Browser.close': [Record<never, never>, unknown]
  'Target.setAutoAttach': [{ autoAttach: boolean; waitForDebuggerOnStart: boolean; flatten: boolean }, unknown]
  'Target.createTarget': [{ url: string; newWindow?: boolean; hidden?: boolean }, { targetId: string }]
  'Target.closeTarget': [{ targetId: string }, unknown]
  'Page.enable': [Record<never, never>, unknown]
  'Page.addScriptToEvaluateOnNewDocument': [{ source: string }, unknown]
  'Page.handleJavaScriptDialog': [{ accept: boolean }, unknown]
  'Page.navigate': [{ url: string }, unknown]
  'Page.bringToFront': [Record<never, never>, unknown]
  'Page.captureScreenshot': [{ format: 'png'; optimizeForSpeed?: boolean }, { data: string }]
  'Page.printToPDF': [
    {
      landscape: boolean
      printBackground: boolean
      preferCSSPageSize: boolean
      paperWidth: number
      paperHeight: number
      marginTop: number
      marginBottom: number
      marginLeft: number
      marginRight: number
      generateTaggedPDF: boolean
      transferMode: 'ReturnAsStream'
    },
    { stream: string },
  ]
  'IO.read': [{ handle: string; size?: number }, { data: string; base64Encoded?: boolean; eof: boolean }]
  'IO.close': [{ handle: string }, unknown]
  'DOM.setFileInputFiles': [{ files: string[]; objectId: string }, unknown]
  'Inspector.enable': [Record<never, never>, unknown]
  'Emulation.setFocusEmulationEnabled': [{ enabled: boolean }, unknown]
  'Runtime.evaluate': [
    { expression: string; awaitPromise?: boolean; returnByValue?: boolean; userGesture?: boolean },
    Evaluated,
  ]
  'Runtime.releaseObject': [{ objectId: string }, unknown]
  'Runtime.runIfWaitingForDebugger': [Record<never, never>, unknown]
  'Fetch.enable': [{ patterns: { urlPattern: string }[] }, unknown]
  'Fetch.fulfillRequest': [
    { requestId: string; responseCode: number; responseHeaders?: Header[]; body?: string },
    unknown,
  ]
  'Fetch.continueRequest': [{ requestId: string }, unknown]
  'Fetch.failRequest': [{ requestId: string; errorReason: 'BlockedByClient' }, unknown]
}

/** The browser's reports that are listened to. */
export interface Events {
  'Target.attachedToTarget': {
    sessionId: string
    targetInfo: { targetId: string; type: string; url: string; openerId?: string }
  }
  'Target.detachedFromTarget': { sessionId: string }
  'Page.loadEventFired': Record<never, never>
  'Page.javascriptDialogOpening': { type: 'alert' | 'confirm' | 'prompt' | 'beforeunload' }
  'Inspector.targetCrashed': Record<never, never>
  'Fetch.requestPaused': {
    requestId: string
    request: { url: string; method: string; postDataEntries?: { bytes?: string }[] }
  }
}

/** One report with the page it comes from; no page for those of the browser itself. */
export type Report = { [K in keyof Events]: { method: K; params: Events[K]; sessionId?: string } }[keyof Events]

type Message =
  | { id: number; result: unknown; error?: undefined }
  | { id: number; error: { message: string } }
  | (Report & { id?: undefined })

interface Waiting {
  /** The page it was sent to. */
  sessionId: string | undefined
  resolve(result: unknown): void
  reject(failure: Error): void
}

/** The two ends of the pipe, with one answer for every command. */
export class Connection {
  private readonly input: Writable
  private readonly waiting = new Map<number, Waiting>()
  private readonly listener: (report: Report) => void
  private lastId = 0
  private closed = false

  constructor(input: Writable, output: Readable, listener: (report: Report) => void) {
    this.input = input
    this.listener = listener
    input.on('error', () => this.close())
    output.on('error', () => this.close())
    output.on('close', () => this.close())
    this.readFrom(output)
  }

  /** Sends a command, to a page when a session is given. Rejects when the browser refuses it or is gone. */
  send<K extends keyof Commands>(method: K, params: Commands[K][0], sessionId?: string): Promise<Commands[K][1]> {
    if (this.closed) return Promise.reject(new Error('The window is closed.'))
    const id = ++this.lastId
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { sessionId, resolve, reject })
      this.input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  private readFrom(output: Readable): void {
    let pieces: Buffer[] = []
    output.on('data', (chunk: Buffer) => {
      let start = 0
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        pieces.push(chunk.subarray(start, end))
        this.receive(JSON.parse(Buffer.concat(pieces).toString()))
        pieces = []
        start = end + 1
      }
      if (start < chunk.length) pieces.push(chunk.subarray(start))
    })
  }

  private receive(message: Message): void {
    if (message.id === undefined) {
      if (message.method === 'Target.detachedFromTarget') this.giveUp(message.params.sessionId)
      this.listener(message)
      return
    }
    const waiting = this.waiting.get(message.id)
    this.waiting.delete(message.id)
    if (message.error) waiting?.reject(new Error(message.error.message))
    else waiting?.resolve(message.result)
  }

  /** Rejects what a page that has gone still owes: the browser never answers for it. */
  private giveUp(sessionId: string): void {
    for (const [id, waiting] of this.waiting) {
      if (waiting.sessionId !== sessionId) continue
      this.waiting.delete(id)
      waiting.reject(new Error('The window is closed.'))
    }
  }

  private close(): void {
    if (this.closed) return
    this.closed = true
    for (const { reject } of this.waiting.values()) reject(new Error('The window is closed.'))
    this.waiting.clear()
  }
}
