// Unpacks large parts of workbook packages in a worker, while the window reads what has come of them.
import type { PartReader } from '../../../engine/files/package/index.ts'
import type { PackedData } from '../../../engine/files/package/zip.ts'

/** What the worker sends: some pieces of a part, or whether they were all and right. */
type Answer = Uint8Array<ArrayBuffer>[] | boolean

/** Runs in the worker. It is put there as a text, so it uses nothing of this module. */
function work(): void {
  /** Packed bytes that are given to a stream at once: they may unpack to a thousand times as many. */
  const PACKED_PIECE = 2 ** 17
  /** Unpacked bytes that are sent at once. */
  const ENOUGH = 2 ** 20

  /** A part in the format that has the platform compare its checksum and its size. */
  function* checked({ data, crc, size }: PackedData): Generator<Uint8Array<ArrayBuffer>> {
    yield Uint8Array.of(31, 139, 8, 0, 0, 0, 0, 0, 0, 255)
    for (let at = 0; at < data.length; at += PACKED_PIECE) yield data.slice(at, at + PACKED_PIECE)
    const end = new DataView(new ArrayBuffer(8))
    end.setUint32(0, crc, true)
    end.setUint32(4, size, true)
    yield new Uint8Array(end.buffer)
  }

  async function unpack(part: PackedData, port: MessagePort): Promise<void> {
    const { readable, writable } = new DecompressionStream('gzip')
    const writer = writable.getWriter()
    const feed = async (): Promise<void> => {
      for (const piece of checked(part)) await writer.write(piece)
      await writer.close()
    }
    // Its failure shows in the reading, too.
    feed().catch(() => {})
    let left = part.size
    let pieces: Uint8Array<ArrayBuffer>[] = []
    let length = 0
    const send = (): void => {
      const buffers = pieces.map(({ buffer }) => buffer)
      port.postMessage(pieces, buffers)
      pieces = []
      length = 0
    }
    const reader = readable.getReader()
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      left -= next.value.length
      if (left < 0) throw new Error('The part is longer than it says.')
      pieces.push(next.value)
      length += next.value.length
      if (length >= ENOUGH) send()
    }
    send()
  }

  // One after the other, as they are read.
  let last = Promise.resolve()
  addEventListener('message', ({ data, ports: [port] }: MessageEvent<PackedData>) => {
    last = last
      .then(() => unpack(data, port!))
      .then(
        () => port!.postMessage(true),
        () => port!.postMessage(false),
      )
  })
}

export class Unpacker {
  private worker: Worker | null = null
  /** Those that the worker has not finished. */
  private readonly parts = new Set<ReadableStreamDefaultController<Uint8Array<ArrayBuffer>>>()

  /** Begins to unpack a part. Where no worker can be started, reading it fails. */
  readonly unpack = (part: PackedData): PartReader => {
    const { port1, port2 } = new MessageChannel()
    const data = part.data.slice()
    const stream = new ReadableStream<Uint8Array<ArrayBuffer>>({
      start: pieces => {
        this.parts.add(pieces)
        port1.onmessage = ({ data }: MessageEvent<Answer>) => {
          if (typeof data !== 'boolean') {
            for (const piece of data) pieces.enqueue(piece)
            return
          }
          if (data) pieces.close()
          else pieces.error(new Error('The part is damaged.'))
          port1.close()
          this.parts.delete(pieces)
          if (this.parts.size === 0) this.close()
        }
      },
    })
    this.worker ??= this.start()
    this.worker.postMessage({ ...part, data }, [data.buffer, port2])
    const reader = stream.getReader()
    let last: Uint8Array<ArrayBuffer> | undefined
    return {
      async read() {
        // Gives its memory back at once: there may be thousands of them.
        last?.buffer.transfer(0)
        const next = await reader.read()
        last = next.value
        return next
      },
    }
  }

  private start(): Worker {
    const address = URL.createObjectURL(new Blob([`(${work})()`], { type: 'text/javascript' }))
    const worker = new Worker(address)
    worker.onerror = event => {
      event.preventDefault()
      for (const part of this.parts) part.error(new Error('The worker failed.'))
    }
    return worker
  }

  /** Ends the worker, also in the middle of a part. */
  close(): void {
    this.worker?.terminate()
    this.worker = null
  }
}
