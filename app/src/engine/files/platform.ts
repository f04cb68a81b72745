// What reading and writing files needs of the platform, and every one offers: texts as bytes, and
// deflate streams. The engine's types know no platform, so they are named here once.

interface ByteStream {
  readonly readable: {
    getReader(): { read(): Promise<{ done: boolean; value?: Uint8Array }>; cancel(): Promise<void> }
  }
  readonly writable: { getWriter(): { write(bytes: Uint8Array): Promise<void>; close(): Promise<void> } }
}
interface Platform {
  TextDecoder: new (encoding?: string) => { decode(bytes?: Uint8Array, options?: { stream: boolean }): string }
  TextEncoder: new () => {
    encode(text: string): Uint8Array
    encodeInto(text: string, bytes: Uint8Array): { written: number }
  }
  setTimeout(run: () => void, ms: number): unknown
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

/** The text of an XML part. Its line ends are line feeds, however they were written. */
export function xmlText(bytes: Uint8Array): string {
  const text = utf8Text(bytes)
  return bytes.includes(13) ? text.replace(/\r\n?/g, '\n') : text
}

/** Lets everything else have its turn: some platforms pack and unpack on the thread that asks. */
export const pause = (): Promise<void> => new Promise(resolve => platform.setTimeout(resolve, 0))
