// The contents of files as a window's page reads and writes them. The host only names a file to read, and
// the page reads it itself; what the page writes is packed in a worker and travels as bytes.
import type {
  FileToWrite,
  HostBridge,
  OpenedFile,
  RecoveredWork,
  RecoveryToSave,
  TextEncoding,
  UnreadFile,
} from '../bridge.ts'
import type { Link } from '../toolkit/index.ts'

/** The members whose contents travel beside them. */
export type ContentMembers = Pick<
  HostBridge,
  'readFile' | 'openDialog' | 'writeFile' | 'recoverSave' | 'recoverLoad' | 'recoverDelete'
>

/** A file that the host has found: the page takes its content by a name. */
export interface FoundFile {
  path: string
  mtime: number
  kind: OpenedFile['kind']
  /** Compressed with gzip. */
  packed: boolean
  content: string
}

type Bytes = ReadableStream<Uint8Array<ArrayBuffer>>
type Texts = Iterable<string> | AsyncIterable<string>

// Each of these functions runs in the page. They are put there as texts, so they use nothing of this module: what one
// needs of another it gets as an argument.

/** Texts of packed files. */
function unpacking() {
  const unpacked = (file: File): Bytes => file.stream().pipeThrough(new DecompressionStream('gzip'))

  async function textOf(stream: Bytes): Promise<string> {
    const decoder = new TextDecoder()
    const reader = stream.getReader()
    let text = ''
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      text += decoder.decode(next.value, { stream: true })
    }
    return text + decoder.decode()
  }

  return { unpacked, textOf }
}

/** Texts on their way into files. */
function packing() {
  /** Characters that are handled at once. */
  const PIECE = 1_000_000

  const cut = function* (text: string): Generator<string> {
    for (let start = 0; start < text.length; start += PIECE) yield text.slice(start, start + PIECE)
  }
  const before = async function* (start: string, texts: Texts): AsyncGenerator<string> {
    yield start
    yield* texts
  }
  /** Characters that a JSON text can have, with room for its beginning. */
  const LONGEST = 2 ** 29 - 100_000
  /** Texts as the inside of a JSON text, which must be short enough to be read again. */
  const quoted = async function* (texts: Texts): AsyncGenerator<string> {
    let length = 0
    for await (const text of texts) {
      const part = JSON.stringify(text).slice(1, -1)
      length += part.length
      if (length > LONGEST) throw new Error('The copy is too long.')
      yield part
    }
  }
  const within = async function* (start: string, texts: Texts, end: string): AsyncGenerator<string> {
    yield* before(start, texts)
    yield end
  }

  /** A stream of texts; what goes wrong in making them ends it. */
  function streamOf(texts: AsyncIterable<string>): ReadableStream<string> {
    const all = texts[Symbol.asyncIterator]()
    return new ReadableStream({
      async pull(stream) {
        const { done, value } = await all.next()
        if (done) stream.close()
        else stream.enqueue(value)
      },
    })
  }

  /** Runs in a worker. */
  function work(): void {
    addEventListener('message', ({ data }: MessageEvent<{ texts: ReadableStream<string>; packed: WritableStream }>) => {
      const bytes = data.texts.pipeThrough(new TextEncoderStream())
      bytes
        .pipeThrough(new CompressionStream('gzip'))
        .pipeTo(data.packed)
        .catch(() => {})
    })
  }
  let worker: Worker | null = null

  /** Packs texts in the background, so that the window stays usable. */
  function packed(texts: ReadableStream<string>): ReadableStream<Uint8Array> {
    worker ??= new Worker(URL.createObjectURL(new Blob([`(${work})()`], { type: 'text/javascript' })))
    const way = new TransformStream<Uint8Array, Uint8Array>()
    worker.postMessage({ texts, packed: way.writable }, [texts, way.writable])
    return way.readable
  }

  /** What the making of texts failed with comes back as it was, which no stream between would let through. */
  async function noting<T>(texts: Texts, send: (texts: AsyncIterable<string>) => Promise<T>): Promise<T> {
    const failures: unknown[] = []
    const noted = async function* (): AsyncGenerator<string> {
      try {
        yield* texts
      } catch (failure) {
        failures.push(failure)
        throw failure
      }
    }
    try {
      return await send(noted())
    } catch (failure) {
      throw failures.length > 0 ? failures[0] : failure
    }
  }

  return { cut, before, quoted, within, streamOf, packed, noting }
}

function opening(
  link: Link,
  { unpacked, textOf }: ReturnType<typeof unpacking>,
): Pick<ContentMembers, 'readFile' | 'openDialog'> {
  /** Characters that one text can have. */
  const LONGEST = 2 ** 29 - 24
  /** Bytes that can be read at once: photos make large workbooks. */
  const MOST_BYTES = 2 ** 31 - 1
  const CHANGED = 'The file was changed or taken away while Quintabel read it. Open it again.'
  const TOO_BIG = 'The file is too big for Quintabel.'

  /** Text as other programs write it: UTF-16 by its byte-order mark, else UTF-8, else the old Western code page. */
  function decode(bytes: Uint8Array): { text: string; encoding?: TextEncoding } {
    const [a, b, c] = bytes
    if (a === 0xff && b === 0xfe) return { text: new TextDecoder('utf-16le').decode(bytes), encoding: 'utf-16le' }
    try {
      const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
      return a === 0xef && b === 0xbb && c === 0xbf ? { text, encoding: 'utf-8-bom' } : { text }
    } catch {
      return { text: new TextDecoder('windows-1252').decode(bytes), encoding: 'windows-1252' }
    }
  }

  /** The text of one of the program's own files; with its bytes when it is damaged, for what can still be read. */
  async function readOwn(file: File, packed: boolean): Promise<{ text: string; bytes?: Uint8Array<ArrayBuffer> }> {
    try {
      const text = await textOf(packed ? unpacked(file) : file.stream())
      if (packed || /^\s*\{/.test(text)) return { text }
    } catch (failure) {
      if (!(failure instanceof TypeError)) throw failure
    }
    return { text: '', bytes: new Uint8Array(await file.arrayBuffer()) }
  }

  async function read(found: FoundFile | UnreadFile | null): Promise<OpenedFile | UnreadFile | null> {
    if (!found || 'error' in found) return found
    const { path, mtime, kind, packed, content } = found
    try {
      const file = link.takeFile(content)
      if (kind === 'quinta') return { path, mtime, kind, ...(await readOwn(file, packed)) }
      const isText = kind === 'csv' || kind === 'txt'
      if (file.size > (isText ? LONGEST : MOST_BYTES)) return { path, error: TOO_BIG }
      const bytes = new Uint8Array(await file.arrayBuffer())
      if (isText) return { path, mtime, kind, ...decode(bytes) }
      return {
        path,
        mtime,
        kind,
        bytes,
        get base64() {
          return bytes.toBase64()
        },
      }
    } catch (failure) {
      if (failure instanceof RangeError) return { path, error: TOO_BIG }
      return { path, error: CHANGED }
    }
  }

  return {
    readFile: async path => read((await link.ask('readFile', [path])) as FoundFile | UnreadFile),
    async openDialog(options, chosen) {
      const found = (await link.ask('openDialog', [options])) as FoundFile | UnreadFile | null
      return found && !('error' in found) && chosen?.(found.path) === false ? null : read(found)
    },
  }
}

function writing(
  link: Link,
  { cut, before, streamOf, packed, noting }: ReturnType<typeof packing>,
): Pick<ContentMembers, 'writeFile'> {
  const bytesOf = ({ bytes, base64 }: FileToWrite): Uint8Array | undefined =>
    bytes ?? (base64 === undefined ? undefined : Uint8Array.fromBase64(base64))

  /** Bytes as a stream without a copy of them: photos make hundreds of megabytes. */
  const asStream = (bytes: Uint8Array): ReadableStream<Uint8Array> =>
    new ReadableStream({
      start(stream) {
        stream.enqueue(bytes)
        stream.close()
      },
    })

  return {
    async writeFile(file) {
      const write = async (content: ReadableStream<Uint8Array>) =>
        (await link.ask('writeFile', [{ path: file.path, seen: file.seen }], content)) as Awaited<
          ReturnType<HostBridge['writeFile']>
        >
      const bytes = bytesOf(file)
      if (bytes) return write(asStream(bytes))
      const texts = file.pieces ?? cut(file.text ?? '')
      return noting(texts, noted => {
        const stream = streamOf(before(file.bom ? '\uFEFF' : '', noted))
        return write(file.gzip ? packed(stream) : stream.pipeThrough(new TextEncoderStream()))
      })
    },
  }
}

function recovering(
  link: Link,
  { unpacked, textOf }: ReturnType<typeof unpacking>,
  { cut, quoted, within, streamOf, packed, noting }: ReturnType<typeof packing>,
): Pick<ContentMembers, 'recoverSave' | 'recoverLoad' | 'recoverDelete'> {
  /** A recovery copy that is being sent; one that is deleted meanwhile ends early. */
  interface Copying {
    deleted: boolean
    done: Promise<unknown>
  }
  const copying = new Map<string, Copying>()

  async function keepCopy({ id, name, text, pieces }: RecoveryToSave, state: Copying): Promise<boolean> {
    const start = `${JSON.stringify({ name, saved: Date.now() }).slice(0, -1)},"text":"`
    const wanted = async function* (): AsyncGenerator<string> {
      for await (const piece of pieces ?? cut(text ?? '')) {
        if (state.deleted) throw new Error('The copy is not wanted any more.')
        yield piece
      }
    }
    return noting(wanted(), async noted => {
      const copy = packed(streamOf(within(start, quoted(noted), '"}')))
      return (await link.ask('recoverSave', [id], copy)) === true
    })
  }

  return {
    async recoverSave(copy) {
      const before = copying.get(copy.id)?.done
      const kept: Copying = { deleted: false, done: Promise.resolve() }
      const saved = (async () => {
        await before
        try {
          return await keepCopy(copy, kept)
        } catch (failure) {
          if (kept.deleted) return true
          throw failure
        }
      })()
      const forget = (): unknown => copying.get(copy.id) === kept && copying.delete(copy.id)
      kept.done = saved.then(forget, forget)
      copying.set(copy.id, kept)
      return saved
    },
    async recoverDelete(id) {
      const copy = copying.get(id)
      if (copy) copy.deleted = true
      await copy?.done
      await link.ask('recoverDelete', [id])
      return true
    },
    async recoverLoad(id) {
      const content = await link.ask('recoverLoad', [id])
      if (content === null) return null
      try {
        const copy: Partial<RecoveredWork> | null = JSON.parse(await textOf(unpacked(link.takeFile(content))))
        if (typeof copy?.text !== 'string') return null
        return { name: String(copy.name), saved: Number(copy.saved), text: copy.text }
      } catch {
        return null
      }
    },
  }
}

/** The script that makes the members, as the function that gets a page's link to the host. */
export const contentMembers = `(link => {
  const [from, to] = [(${unpacking})(), (${packing})()]
  return { ...(${opening})(link, from), ...(${writing})(link, to), ...(${recovering})(link, from, to) }
})`
