// How page code talks to the program: a request is a POST to an address that only the program itself
// answers, so that the same road serves requests that wait (a synchronous XMLHttpRequest) and those that
// do not. The browser closes its pipe on messages beyond 100 MB, therefore long texts go in pieces. Files
// take roads of their own: a page reads those of the disk itself, and sends along as bytes what it writes.
import { DIALOG_HTML, DIALOG_PATH, DIALOG_REQUEST, dialogPage } from './dialog-page.ts'

/** What page code can do with the program that owns its window. */
export interface Link {
  /** Bytes that are sent along reach the program after the arguments, as one buffer. */
  ask(name: string, args: unknown[], along?: ReadableStream<Uint8Array>): Promise<unknown>
  /** The page does nothing else until the answer is there. */
  askAndWait(name: string, args: unknown[]): unknown
  /** Calls the listener with what each message of this name carries. */
  listen(name: string, listener: (payload: unknown) => void): void
  /** The file that an answer names; it can be taken once. */
  takeFile(name: unknown): File
}

/** Addresses below this one are requests of page code; all others are files. */
export const REQUEST_PATH = '/-/'

/** Splits a text into pieces of a size the pipe takes, never inside a character. */
function cut(text: string, size: number): string[] {
  const pieces = []
  let start = 0
  while (text.length - start > size) {
    const last = text.charCodeAt(start + size - 1)
    const end = start + size - (last >= 0xd800 && last < 0xdc00 ? 1 : 0)
    pieces.push(text.slice(start, end))
    start = end
  }
  pieces.push(text.slice(start))
  return pieces
}

/**
 * The page's end. This function is put into pages as text: it uses nothing of this module but its arguments.
 * The first character of a reply says what it is: "+" a piece with more to come, "=" the last one, "!" a failure.
 */
function openLink(path: string, split: typeof cut): Link {
  const PIECE = 8_000_000
  /** Bytes that are posted at once, and posts that are under way together. */
  const BYTES = 1_000_000
  const TOGETHER = 3
  /** Characters of all texts in one request: beyond twice as many the browser ends the page. */
  const MOST = 2 ** 27
  let calls = 0

  const lengthOf = (value: unknown): number =>
    typeof value === 'string'
      ? value.length
      : typeof value === 'object' && value
        ? Object.values(value).reduce((sum: number, field) => sum + (typeof field === 'string' ? field.length : 0), 0)
        : 0

  /** The steps of one request: gives address and body to post, takes the text that comes back. */
  function* steps(call: string, name: string, args: unknown[]): Generator<[string, string], unknown, string> {
    while (args.length > 0 && args.at(-1) === undefined) args = args.slice(0, -1)
    if (args.reduce((sum: number, arg) => sum + lengthOf(arg), 0) > MOST) throw new Error('This is too much at once.')
    const pieces = split(JSON.stringify(args), PIECE)
    const last = pieces.pop() ?? ''
    for (const piece of pieces) yield [`${call}/+`, piece]
    let reply = yield [`${call}/${name}`, last]
    let answer = reply.slice(1)
    while (reply[0] === '+') {
      reply = yield [`${call}/-`, '']
      answer += reply.slice(1)
    }
    if (reply[0] !== '=') throw new Error(reply.slice(1) || 'Quintabel is closing.')
    return JSON.parse(answer)
  }

  /** Posts bytes as they come, each with its place. */
  async function send(call: string, along: ReadableStream<Uint8Array>): Promise<void> {
    const under: Promise<unknown>[] = []
    let body = new Uint8Array(BYTES)
    let filled = 0
    let place = 0
    const post = async () => {
      if (under.length >= TOGETHER) await under.shift()
      const posted = fetch(`${call}/*${place++}`, { method: 'POST', body: body.subarray(0, filled) })
      posted.catch(() => {})
      under.push(posted)
      body = new Uint8Array(BYTES)
      filled = 0
    }
    const reader = along.getReader()
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      for (let start = 0; start < next.value.length; ) {
        const part = next.value.subarray(start, start + BYTES - filled)
        body.set(part, filled)
        filled += part.length
        start += part.length
        if (filled === BYTES) await post()
      }
    }
    // Nothing is something, too: an empty file.
    if (filled > 0 || place === 0) await post()
    await Promise.all(under)
  }

  const files = new Map<unknown, HTMLInputElement>()
  addEventListener('host:file', event => {
    if (event instanceof CustomEvent) files.set(event.detail.name, event.detail.input)
  })

  return {
    async ask(name, args, along) {
      const call = path + ++calls
      if (along) {
        try {
          await send(call, along)
        } catch (failure) {
          void fetch(`${call}/!`, { method: 'POST' })
          throw failure
        }
      }
      const talk = steps(call, name, args)
      let step = talk.next()
      while (!step.done) {
        const [address, body] = step.value
        const response = await fetch(address, { method: 'POST', body })
        step = talk.next(await response.text())
      }
      return step.value
    },
    askAndWait(name, args) {
      const talk = steps(path + ++calls, name, args)
      let step = talk.next()
      while (!step.done) {
        const [address, body] = step.value
        const request = new XMLHttpRequest()
        request.open('POST', address, false)
        request.send(body)
        step = talk.next(request.responseText)
      }
      return step.value
    },
    listen(name, listener) {
      addEventListener(`host:${name}`, event => {
        event.preventDefault()
        if (event instanceof CustomEvent) listener(event.detail)
      })
    },
    takeFile(name) {
      const file = files.get(name)?.files?.[0]
      files.delete(name)
      if (!file) throw new Error('The file could not be read.')
      return file
    },
  }
}

/** Script text that makes an input for a file whose name the page will hear, and comes to the input. */
export const fileInputScript = (name: string): string => `(() => {
  const input = Object.assign(document.createElement('input'), { type: 'file' })
  dispatchEvent(new CustomEvent('host:file', { detail: { name: ${JSON.stringify(name)}, input } }))
  return input
})()`

/** What keeps a browser's page a window of the program. Put into pages as text, like `openLink`. */
function behaveLikeAWindow(link: Link): void {
  const openElsewhere = (address: string) => void link.ask('window:link', [address]).catch(() => {})

  addEventListener('beforeunload', event => event.preventDefault())
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') link.ask('window:shown', []).catch(() => {})
  })
  document.addEventListener('DOMContentLoaded', () => {
    document.documentElement.spellcheck = false
  })

  window.open = address => {
    if (address) openElsewhere(new URL(address, location.href).href)
    return null
  }
  const followOutside = (event: MouseEvent) => {
    const anchor = event.composedPath().find(target => target instanceof HTMLAnchorElement)
    if (!anchor?.href || anchor.hasAttribute('download') || event.defaultPrevented) return
    event.preventDefault()
    openElsewhere(anchor.href)
  }
  addEventListener('click', followOutside)
  addEventListener('auxclick', event => event.button === 1 && followOutside(event))

  // What the page itself has no use for must not reach the browser: it would reload the workbook away,
  // or show a dropped file in its place.
  const browserKeys = new Set([...'rpsofghjiutndw0+-='])
  addEventListener('keydown', event => {
    const key = event.key.toLowerCase()
    const command = (event.ctrlKey || event.metaKey) && (browserKeys.has(key) || (event.shiftKey && key === 'c'))
    // With Shift, F10 opens the menu of what has the focus.
    const isMenuKey = event.key === 'F10' && event.shiftKey
    if (command || (/^F(3|5|6|7|10|11|12)$/.test(event.key) && !isMenuKey)) event.preventDefault()
  })
  const keepZoom = (event: WheelEvent) => event.ctrlKey && event.preventDefault()
  addEventListener('wheel', keepZoom, { passive: false })
  addEventListener('contextmenu', event => {
    const target = event.composedPath()[0]
    const typing = target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
    if (!typing) event.preventDefault()
  })
  for (const name of ['dragover', 'drop'] as const) addEventListener(name, event => event.preventDefault())
}

/**
 * The script for a window's pages: opens the link, hands it to `install`, and turns off what a browser does
 * and a window must not, on the program's own pages. `install` is the text of a function.
 */
export function pageScript(install: string): string {
  const link = `(${openLink})('${REQUEST_PATH}', ${cut})`
  return `if (top === self && location.protocol === 'https:') {
    const link = ${link}
    ;(${behaveLikeAWindow})(link)
    if (location.pathname !== '${DIALOG_PATH}') (${install})(link)
  }`
}

/**
 * The page of the program's own dialogs. It may lie over the page of a window and ask through its connection,
 * so its requests have numbers of their own.
 */
export const dialogHtml = (): string =>
  `${DIALOG_HTML}<script>(${dialogPage})((${openLink})('${REQUEST_PATH}over', ${cut}), '${DIALOG_REQUEST}')</script>`

/** Script text that hands a message to a page's listeners; it comes to whether anyone listens. */
export const messageScript = (name: string, payload: unknown): string =>
  `!dispatchEvent(new CustomEvent(${JSON.stringify(`host:${name}`)}, { cancelable: true, detail: ${JSON.stringify(payload) ?? 'null'} }))`

/** Longer texts, and lists of more entries, are turned into JSON piece by piece. */
const LONG = 10_000_000
const MANY = 10_000

/**
 * The JSON text of an answer in pieces. The runtime ends the whole program when one JSON text grows beyond
 * 268 million characters, which a large file in base64 does.
 */
function* jsonPieces(value: unknown): Generator<string> {
  if (typeof value === 'string' && value.length > LONG) {
    yield '"'
    for (const piece of cut(value, LONG)) yield JSON.stringify(piece).slice(1, -1)
    yield '"'
  } else if (Array.isArray(value) && value.length > MANY) {
    for (let i = 0; i < value.length; i += MANY) {
      yield (i === 0 ? '[' : ',') + JSON.stringify(value.slice(i, i + MANY)).slice(1, -1)
    }
    yield ']'
  } else if (typeof value === 'object' && value && !Array.isArray(value)) {
    let before = '{'
    for (const [key, field] of Object.entries(value)) {
      if (field === undefined) continue
      yield `${before}${JSON.stringify(key)}:`
      yield* jsonPieces(field)
      before = ','
    }
    yield before === '{' ? '{}' : '}'
  } else {
    yield JSON.stringify(value) ?? 'null'
  }
}

/** The texts of an answer as they cross the pipe: each as long as it takes at once. */
function answerPieces(answer: unknown): string[] {
  const pieces = ['']
  for (const piece of jsonPieces(answer)) {
    if ((pieces.at(-1)?.length ?? 0) + piece.length < LONG) pieces.push((pieces.pop() ?? '') + piece)
    else pieces.push(...cut(piece, 2 * LONG))
  }
  return pieces
}

/** The program's end of the link to one page: puts pieces together and cuts answers. */
export class LinkHost {
  private readonly asked = new Map<string, string[]>()
  private readonly answers = new Map<string, string[]>()
  /** Bytes that came along, in their order. */
  private readonly along = new Map<string, Buffer[]>()
  private readonly answer: (name: string, args: unknown[]) => unknown

  /** `answer` gives the answer of a request or a promise of it; what it throws makes the request fail. */
  constructor(answer: (name: string, args: unknown[]) => unknown) {
    this.answer = answer
  }

  /** Replies to one post of the page; `path` begins with `REQUEST_PATH`. */
  async reply(path: string, body: Buffer): Promise<string> {
    const [call = '', name = ''] = path.slice(REQUEST_PATH.length).split('/')
    if (name === '-') return this.nextPiece(call)
    const along = this.along.get(call)
    if (name === '!') {
      this.along.delete(call)
      return '+'
    }
    if (name.startsWith('*')) {
      const buffers = along ?? []
      buffers[Number(name.slice(1))] = body
      this.along.set(call, buffers)
      return '+'
    }
    const pieces = this.asked.get(call) ?? []
    pieces.push(body.toString())
    if (name === '+') {
      this.asked.set(call, pieces)
      return '+'
    }
    this.asked.delete(call)
    this.along.delete(call)
    try {
      const args: unknown = JSON.parse(pieces.join(''))
      const all = [...(Array.isArray(args) ? args : []), ...(along ? [Buffer.concat(along)] : [])]
      const answer = await this.answer(decodeURIComponent(name), all)
      this.answers.set(call, answerPieces(answer))
    } catch (failure) {
      return `!${failure instanceof Error ? failure.message : String(failure)}`
    }
    return this.nextPiece(call)
  }

  private nextPiece(call: string): string {
    const pieces = this.answers.get(call) ?? ['null']
    const piece = pieces.shift() ?? ''
    if (pieces.length > 0) return `+${piece}`
    this.answers.delete(call)
    return `=${piece}`
  }
}
