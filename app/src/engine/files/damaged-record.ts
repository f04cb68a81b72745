// What can still be read of the program's own file when it is damaged: its packed text up to the fault, and of that
// text every record that is whole. Readers of records leave out what is unusable, so that pieces of one are enough.
import { utf8Text } from '../core/platform.ts'
import { inflateDamaged } from './package/zip.ts'

/** Bytes of gzip before the packed text, as this program writes them, and after it. */
const HEADER = 10
const TRAILER = 8

/** The text of a packed file as far as it unpacks. */
export const unpackDamaged = async (bytes: Uint8Array): Promise<string> =>
  utf8Text(await inflateDamaged(bytes.subarray(HEADER, -TRAILER)))

/** Fields with which a record goes on after a fault, by how deep it is: those of the workbook, and of its sheets. */
const PARTS: ReadonlyMap<number, readonly string[]> = new Map([
  [1, ['sheets']],
  [3, ['cells', 'styles']],
])
const NEXT_SHEET = /\{"name":"[^"]*","uid":\d/g

interface Found {
  value: unknown
  isWhole: boolean
}

/** Reads JSON text that may be wrong anywhere. What is wrong ends the list or record that it is in. */
class DamagedJson {
  private readonly text: string
  private at = 0

  constructor(text: string) {
    this.text = text
  }

  private takes(sign: string): boolean {
    if (this.text[this.at] !== sign) return false
    this.at++
    return true
  }
  private literal(): Found | undefined {
    const { text, at } = this
    let end = at + 1
    /** What a text lacks in which the file ends. */
    let missing = ''
    if (text[at] === '"') {
      while (end < text.length && text[end] !== '"') end += text[end] === '\\' ? 2 : 1
      if (end < text.length) end++
      else missing = '"'
    } else while (end < text.length && !',]}'.includes(text[end]!)) end++
    try {
      const value: unknown = JSON.parse(text.slice(at, end) + missing)
      this.at = end
      return { value, isWhole: missing === '' }
    } catch {
      return undefined
    }
  }

  read(depth = 1): Found | undefined {
    if (this.takes('[')) return this.list(depth)
    return this.takes('{') ? this.record(depth) : this.literal()
  }

  private list(depth: number): Found {
    const value: unknown[] = []
    if (this.takes(']')) return { value, isWhole: true }
    for (;;) {
      const sign = this.text[this.at]
      const item = this.read(depth + 1)
      // Of a damaged record the rest may do; of a damaged list it isn't known what is missing.
      if (item && (item.isWhole || sign === '{')) value.push(item.value)
      if (item?.isWhole && this.takes(',')) continue
      if (item?.isWhole && this.takes(']')) return { value, isWhole: true }
      if (!this.skipToNext(sign)) return { value, isWhole: false }
    }
  }
  /** Goes on with the next record or list beside a damaged one. */
  private skipToNext(sign: string | undefined): boolean {
    if (sign !== '{' && sign !== '[') return false
    const next = this.text.indexOf(sign === '{' ? '},{' : '],[', this.at)
    const last = sign === '[' ? this.text.indexOf(']]', this.at) : -1
    if (next < 0 || (last >= 0 && last < next)) return false
    this.at = next + 2
    return true
  }

  private record(depth: number): Found {
    const value: { [name: string]: unknown } = {}
    if (this.takes('}')) return { value, isWhole: true }
    for (;;) {
      const name = this.literal()?.value
      const field = typeof name === 'string' && this.takes(':') ? this.read(depth + 1) : undefined
      if (field) value[String(name)] = field.value
      if (field?.isWhole && this.takes(',')) continue
      if (field?.isWhole && this.takes('}')) return { value, isWhole: true }
      if (!this.skipToPart(PARTS.get(depth)?.find(part => !(part in value)))) return { value, isWhole: false }
    }
  }
  private skipToPart(part: string | undefined): boolean {
    if (part === undefined) return false
    const next = this.text.indexOf(`"${part}":`, this.at)
    NEXT_SHEET.lastIndex = this.at
    const other = part === 'sheets' ? undefined : NEXT_SHEET.exec(this.text)?.index
    if (next < 0 || (other !== undefined && other < next)) return false
    this.at = next
    return true
  }
}

/** The record in a damaged text, with all that can be read of it. */
export const readDamaged = (text: string): unknown => new DamagedJson(text.trim()).read()?.value
