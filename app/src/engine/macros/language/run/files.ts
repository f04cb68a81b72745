// The files that a macro has open, by number. Nothing here touches the disk: every step goes to the host. Text is
// written in pieces, files of bytes as a whole when they are closed.
import { decimalNumber } from '../../../core/index.ts'
import { VArray } from '../array.ts'
import { fmtDate, toInt, toStr } from '../convert.ts'
import { fail, VbaError } from '../errors.ts'
import type { FileReply } from '../host.ts'
import { type MacroValue, VDate } from '../macro-values.ts'
import type { FileMode } from '../parse/tree.ts'
import { BinaryReader, binaryOf } from './binary.ts'

type FileStep = (step: string, ...args: readonly (string | number | null)[]) => FileReply

/** Characters that wait before they are written. */
const PIECE = 65_536

interface OpenFile {
  readonly n: number
  readonly path: string
  readonly mode: FileMode
  /** Text that is not written yet, with line feeds alone between lines. */
  out: string
  /** Characters of `text`, or bytes, that were read. */
  pos: number
  readonly text: string
  /** Whether lines end with a carriage return and a line feed in the file. */
  readonly hasReturns: boolean
  /** Files of bytes only; may be longer than `size`. */
  bytes: Uint8Array
  size: number
  readonly recLen: number
  dirty: boolean
}

const isBinary = ({ mode }: OpenFile): boolean => mode === 'binary' || mode === 'random'

export class FileTable {
  readonly #files = new Map<number, OpenFile>()
  readonly #fs: FileStep
  constructor(fs: FileStep) {
    this.#fs = fs
  }

  /** The file that is open under a number. */
  of(number: MacroValue | undefined): OpenFile {
    const file = this.#files.get(toInt(number))
    if (!file) throw new VbaError(52, 'Bad file name or number')
    return file
  }
  /** The smallest number that is free. */
  free(): number {
    let n = 1
    while (this.#files.has(n)) n++
    return n
  }
  get numbers(): number[] {
    return [...this.#files.keys()]
  }

  open(path: string, mode: FileMode, n: number, len: number | undefined): void {
    if (this.#files.has(n)) throw new VbaError(55, 'File already open')
    const binary = mode === 'binary' || mode === 'random'
    const recLen = len ?? 128
    if (binary && recLen < 1) throw fail.badCall()
    const reads = binary || mode === 'input'
    const found = reads ? this.#fs('read', path) : null
    if (mode === 'input' && found?.missing) throw new VbaError(53, `File not found: ${path}`)
    if (mode === 'output') this.#fs('write', path, '')
    const base64 = binary ? this.#fs('readbin', path).b64 : undefined
    const bytes = base64 ? Uint8Array.fromBase64(base64) : new Uint8Array()
    const stored = found?.text ?? ''
    const text = stored.replaceAll('\r\n', '\n')
    const hasReturns = text.length < stored.length
    const size = bytes.length
    this.#files.set(n, { n, path, mode, out: '', pos: 0, text, hasReturns, bytes, size, recLen, dirty: false })
  }

  close(n: number): void {
    const file = this.#files.get(n)
    if (!file) return
    this.#flush(file)
    if (file.dirty) this.#fs('writebin', file.path, file.bytes.subarray(0, file.size).toBase64())
    this.#files.delete(n)
  }

  #flush(file: OpenFile): void {
    if (file.out === '') return
    this.#fs('append', file.path, file.out.replace(/\r?\n/g, '\r\n'))
    file.out = ''
  }

  #write(file: OpenFile, text: string): void {
    if (file.mode === 'input') throw new VbaError(54, 'Bad file mode')
    file.out += text
    // A line feed may still follow a last carriage return.
    if (file.out.length > PIECE && !file.out.endsWith('\r')) this.#flush(file)
  }
  print(n: MacroValue, text: string, endsLine: boolean): void {
    this.#write(this.of(n), endsLine ? `${text}\n` : text)
  }
  /** Write #: texts in quotes, dates and Booleans between #. */
  writeList(n: MacroValue, values: readonly MacroValue[]): void {
    const parts = values.map(v => {
      if (typeof v === 'string') return `"${v}"`
      if (typeof v === 'boolean') return v ? '#TRUE#' : '#FALSE#'
      return v instanceof VDate ? `#${fmtDate(v.v)}#` : toStr(v)
    })
    this.#write(this.of(n), `${parts.join(',')}\n`)
  }

  #reading(n: MacroValue): OpenFile {
    const file = this.of(n)
    if (file.pos >= file.text.length) throw new VbaError(62, 'Input past end of file')
    return file
  }
  line(n: MacroValue): string {
    const file = this.#reading(n)
    const end = file.text.indexOf('\n', file.pos)
    const line = file.text.slice(file.pos, end < 0 ? undefined : end)
    file.pos += line.length + 1
    return line
  }
  /** The next field of Input #; `asText` keeps what looks like a number as it stands. */
  field(n: MacroValue, asText: boolean): MacroValue {
    const file = this.#reading(n)
    const { text } = file
    while (text[file.pos] === ' ') file.pos++
    let value: MacroValue
    if (text[file.pos] === '"') {
      const end = text.indexOf('"', file.pos + 1)
      value = text.slice(file.pos + 1, end < 0 ? undefined : end)
      file.pos = end < 0 ? text.length : end + 1
    } else {
      const rest = /[^,\n]*/y
      rest.lastIndex = file.pos
      const found = rest.exec(text)![0]
      file.pos += found.length
      value = asText ? found.trim() : typed(found.trim())
    }
    if (text[file.pos] === ',' || text[file.pos] === '\n') file.pos++
    return value
  }

  /** This many characters from the position on, line ends as the file has them. */
  characters(n: MacroValue | undefined, count: number): string {
    const file = this.of(n)
    if (count < 0) throw fail.badCall()
    const end = file.pos + count
    if (isBinary(file)) {
      if (end > file.size) throw new VbaError(62, 'Input past end of file')
      return toStr(this.get(file.n, undefined, ' '.repeat(count), 'string'))
    }
    if (end > file.text.length) throw new VbaError(62, 'Input past end of file')
    const found = file.text.slice(file.pos, end)
    file.pos = end
    return file.hasReturns ? found.replaceAll('\n', '\r\n') : found
  }

  #record(n: MacroValue, record: MacroValue | undefined): OpenFile {
    const file = this.of(n)
    if (!isBinary(file)) throw new VbaError(54, 'Bad file mode')
    if (record !== undefined) {
      const at = toInt(record)
      if (at < 1) throw new VbaError(63, 'Bad record number')
      file.pos = (at - 1) * (file.mode === 'random' ? file.recLen : 1)
    }
    return file
  }
  seek(n: MacroValue, position: MacroValue): void {
    this.#record(n, position)
  }
  put(n: MacroValue, record: MacroValue | undefined, v: MacroValue, type: string | undefined): void {
    const file = this.#record(n, record)
    const sized = file.mode === 'random'
    const bytes = binaryOf(v, type, sized)
    if (sized && bytes.length > file.recLen) throw new VbaError(59, 'Bad record length')
    const start = file.pos
    const end = start + bytes.length
    if (end > file.bytes.length) {
      const larger = new Uint8Array(Math.max(end, file.bytes.length * 2, 64))
      larger.set(file.bytes.subarray(0, file.size))
      file.bytes = larger
    }
    file.bytes.set(bytes, start)
    file.size = Math.max(file.size, end)
    file.dirty = true
    file.pos = sized ? start + file.recLen : end
  }
  /** Reads into an array in place, or returns the value. */
  get(n: MacroValue, record: MacroValue | undefined, current: MacroValue, type: string | undefined): MacroValue {
    const file = this.#record(n, record)
    const sized = file.mode === 'random'
    const reader = new BinaryReader(file.bytes.subarray(0, file.size), file.pos)
    let value = current
    if (current instanceof VArray) {
      const data = current.own()
      for (let i = 0; i < data.length; i++) data[i] = reader.read(current.elemType, data[i]!, sized)
    } else value = reader.read(type, current, sized)
    file.pos = sized ? file.pos + file.recLen : reader.at
    return value
  }

  // ---- what built-in functions ask ----

  atEnd(n: MacroValue | undefined): boolean {
    const file = this.of(n)
    return file.pos >= (isBinary(file) ? file.size : file.text.length)
  }
  length(n: MacroValue | undefined): number {
    const file = this.of(n)
    if (isBinary(file)) return file.size
    return file.mode === 'input' ? file.text.length : (this.#fs('stat', file.path).size ?? 0) + file.out.length
  }
  /** Records or characters before the position. */
  position(n: MacroValue | undefined): number {
    const file = this.of(n)
    return file.mode === 'random' ? Math.floor(file.pos / file.recLen) : file.pos
  }
}

/** What a field without quotes stands for. */
function typed(field: string): MacroValue {
  if (/^#(?:true|false)#$/i.test(field)) return /true/i.test(field)
  return decimalNumber(field) ?? field
}
