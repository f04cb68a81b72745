// A large part whose bytes come while it is read. To unpack a sheet takes about as long as to read its rows, and can
// be done on another thread. That thread also tells whether the bytes are those that were packed, but only at the end:
// then all that was read of a damaged part must be thrown away.

import type { PackedData } from './zip.ts'

/**
 * Gives the unpacked bytes of a part in pieces, each to be used before the next one is read. Fails when they are not of
 * the size and checksum that the part names.
 */
export interface PartReader {
  read(): Promise<{ done: boolean; value?: Uint8Array | undefined }>
}
/** Begins to unpack a part on another thread. */
export type UnpackBeside = (part: PackedData) => PartReader

const BROKEN = 'The part is not as it was packed.'

export class ArrivingPart {
  /** As long as the part is; those that have not come yet are zeros. */
  readonly bytes: Uint8Array
  /** All bytes are there, and as they were packed. */
  isWhole: boolean
  /** The part can't be read while it comes: what was read of the package so far may be wrong. */
  isSpoilt = false
  private count = 0
  private readonly reader: PartReader | undefined
  private readonly isFinished: (bytes: Uint8Array) => boolean

  /** Without a reader all bytes are there. `isFinished` tells whether their text goes on to its end. */
  constructor(bytes: Uint8Array, reader?: PartReader, isFinished = (_: Uint8Array): boolean => true) {
    this.bytes = bytes
    this.reader = reader
    this.isFinished = isFinished
    this.isWhole = reader === undefined
  }

  /** Waits for the first bytes, at least this many. Throws when the part is spoilt. */
  async first(count: number): Promise<void> {
    while (this.count < count && !this.isWhole) await this.take()
  }

  /** Waits for all bytes. Throws when the part is spoilt. */
  async whole(): Promise<void> {
    while (!this.isWhole) await this.take()
  }

  /** Gives the memory of all bytes back, once they are no longer needed. */
  release(): void {
    const { buffer } = this.bytes
    if (buffer instanceof ArrayBuffer) buffer.transfer(0)
  }

  /** Notes that the part is spoilt, and gives what to throw. */
  spoil(): Error {
    this.isSpoilt = true
    return new Error(BROKEN)
  }

  private async take(): Promise<void> {
    const { bytes, count } = this
    const value = await this.reader?.read().then(
      read => read.value,
      () => {
        throw this.spoil()
      },
    )
    if (value && count + value.length <= bytes.length) {
      bytes.set(value, count)
      this.count += value.length
    } else if (!value && count === bytes.length && this.isFinished(bytes)) this.isWhole = true
    else throw this.spoil()
  }
}
