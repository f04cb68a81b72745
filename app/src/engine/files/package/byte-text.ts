// Text that is written straight into bytes. A worksheet of a million cells is some forty million
// characters: as strings joined to strings they would cost more than everything else about saving.
import { encodeInto } from '../platform.ts'

/** Bytes that are collected before a piece is complete. */
const PIECE = 2 ** 18
/** Longer texts are turned into bytes by the platform, shorter ones are quicker one by one. */
const SHORT = 48

export class ByteText {
  private bytes = new Uint8Array(PIECE * 2)
  /** Where the next character goes: after going back to an earlier place, what stood behind it is gone. */
  at = 0

  private reserve(count: number): void {
    if (this.at + count <= this.bytes.length) return
    const longer = new Uint8Array(Math.max(this.bytes.length * 2, this.at + count))
    longer.set(this.bytes.subarray(0, this.at))
    this.bytes = longer
  }

  add(text: string): void {
    const { length } = text
    this.reserve(length * 3)
    const { bytes } = this
    let { at } = this
    if (length <= SHORT) {
      let i = 0
      for (; i < length; i++) {
        const code = text.charCodeAt(i)
        if (code > 127) break
        bytes[at++] = code
      }
      if (i === length) {
        this.at = at
        return
      }
    }
    this.at += encodeInto(text, bytes.subarray(this.at))
  }

  /** Adds a number as the shortest text that reads back as the same number. */
  number(value: number): void {
    if (value >= 0 && value < 1e9 && Number.isInteger(value)) this.whole(value)
    else this.add(String(value))
  }

  private whole(value: number): void {
    this.reserve(10)
    let digits = 1
    for (let most = 10; value >= most; most *= 10) digits++
    this.at += digits
    for (let at = this.at - 1; digits > 0; digits--) {
      const rest = value % 10
      this.bytes[at--] = 48 + rest
      value = (value - rest) / 10
    }
  }

  /** Whether there is enough for a piece. */
  get isFull(): boolean {
    return this.at >= PIECE
  }
  /** What was written since the last piece. */
  take(): Uint8Array {
    const piece = this.bytes.slice(0, this.at)
    this.at = 0
    return piece
  }
}
