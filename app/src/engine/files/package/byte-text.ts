// Text that is written straight into bytes. A worksheet of a million cells is some forty million
// characters: as strings joined to strings they would cost more than everything else about saving.

import { encodeInto } from '../../core/platform.ts'
import { escText } from '../../core/xml.ts'

/** Bytes that are collected before a piece is complete. */
const PIECE = 2 ** 18
/** Longer texts are turned into bytes by the platform, shorter ones are quicker one by one. */
const SHORT = 48

/**
 * Characters that an element holds as they are, by their codes: those that neither XML nor its readers give a meaning.
 */
const IS_PLAIN = Uint8Array.from({ length: 128 }, (_, code) =>
  /[^\0-\x1f&<>"_]/.test(String.fromCharCode(code)) ? 1 : 0,
)

export class ByteText {
  /** Most sheets are small, and some workbooks have a hundred. */
  private bytes = new Uint8Array(2 ** 12)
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

  /** Adds the text of a cell as the inside of an element. */
  inside(text: string): void {
    const { length } = text
    if (length > SHORT) {
      this.add(escText(text))
      return
    }
    this.reserve(length)
    const { bytes, at } = this
    for (let i = 0; i < length; i++) {
      const code = text.charCodeAt(i)
      if (code > 127 || IS_PLAIN[code] === 0) {
        this.add(escText(text))
        return
      }
      bytes[at + i] = code
    }
    this.at += length
  }

  /** Adds a number as the shortest text that reads back as the same number. */
  number(value: number): void {
    if (value >= 0 && value < 1e9 && Number.isInteger(value)) this.whole(value)
    else this.add(String(value))
  }

  private whole(value: number): void {
    this.reserve(10)
    // Whole numbers of 32 bits are divided much faster than others.
    let rest = value | 0
    let at = this.at
    for (let left = rest; left >= 10; left = (left / 10) | 0) at++
    this.at = at + 1
    const { bytes } = this
    for (; at >= 0; at--) {
      const tenth = (rest / 10) | 0
      bytes[at] = 48 + rest - tenth * 10
      if (tenth === 0) return
      rest = tenth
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
