// What reading and writing files needs of the platform, and every one offers: texts as bytes, and
// deflate streams. The engine's types know no platform, so they are named here once.

interface ByteStream {
  readonly readable: {
    getReader(): { read(): Promise<{ done: boolean; value?: Uint8Array }>; cancel(): Promise<void> }
  }
  readonly writable: { getWriter(): { write(bytes: Uint8Array): Promise<void>; close(): Promise<void> } }
}
interface MessagePort {
  onmessage: (() => void) | null
  postMessage(message: null): void
  close(): void
}
interface Platform {
  TextDecoder: new (
    encoding?: string,
    options?: { fatal: boolean },
  ) => { decode(bytes?: Uint8Array, options?: { stream: boolean }): string }
  TextEncoder: new () => {
    encode(text: string): Uint8Array
    encodeInto(text: string, bytes: Uint8Array): { written: number }
  }
  MessageChannel: new () => { port1: MessagePort; port2: MessagePort }
  CompressionStream: new (format: 'deflate-raw') => ByteStream
  DecompressionStream: new (format: 'deflate-raw') => ByteStream
}
const platform = globalThis as unknown as Platform

export const { CompressionStream, DecompressionStream } = platform

const encoder = new platform.TextEncoder()
const decoder = new platform.TextDecoder()

export const utf8Bytes = (text: string): Uint8Array => encoder.encode(text)
/** Writes a text to the start of some bytes, which must have room for it; gives the number of bytes written. */
export const encodeInto = (text: string, bytes: Uint8Array): number => encoder.encodeInto(text, bytes).written
export const utf8Text = (bytes: Uint8Array): string => decoder.decode(bytes)

/** An XML part as UTF-8: a few writers use UTF-16, which the first two bytes tell. */
export function utf8Part(bytes: Uint8Array): Uint8Array {
  const mark = bytes.length > 1 ? bytes[0]! * 256 + bytes[1]! : 0
  if (mark !== 0xfffe && mark !== 0xfeff) return bytes
  return utf8Bytes(new platform.TextDecoder(mark === 0xfffe ? 'utf-16le' : 'utf-16be').decode(bytes))
}

/** The text of an XML part. Its line ends are line feeds, however they were written. */
export function xmlText(bytes: Uint8Array): string {
  const text = utf8Text(bytes)
  return bytes.includes(13) ? text.replace(/\r\n?/g, '\n') : text
}

/**
 * Lets everything else have its turn: some platforms pack and unpack on the thread that asks. Unlike a timer it is on
 * time while the window is not visible.
 */
export const pause = (): Promise<void> =>
  new Promise(resolve => {
    const { port1, port2 } = new platform.MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })

/** Names of the code pages that are not called "windows-" and their number. */
const CODE_PAGES: ReadonlyMap<number, string> = new Map([
  [932, 'shift_jis'],
  [936, 'gbk'],
  [949, 'euc-kr'],
  [950, 'big5'],
  [1200, 'utf-16le'],
  [10_000, 'macintosh'],
  [65_001, 'utf-8'],
])

/** A text in one of the code pages of older programs; unknown ones are read as Western European. */
export function codePageText(bytes: Uint8Array, codePage: number): string {
  try {
    return new platform.TextDecoder(CODE_PAGES.get(codePage) ?? `windows-${codePage}`).decode(bytes)
  } catch {
    return new platform.TextDecoder('windows-1252').decode(bytes)
  }
}

/** A text in the encoding of a name such as "utf-16le" or "koi8-r"; null when it isn't one, or the name is unknown. */
export function textIn(encoding: string, bytes: Uint8Array): string | null {
  try {
    return new platform.TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch {
    return null
  }
}
