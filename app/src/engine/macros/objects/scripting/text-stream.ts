// The TextStream object: a text file that is read, or written to.
import {
  fail,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  VbaError,
} from '../../language/index.ts'
import { bool, type Members, ModelObject, members, num, str } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'

const READING = 1
const WRITING = 2
const APPENDING = 8

/** Characters that wait before they are written. */
const PIECE = 65_536

const MEMBERS = members<XTextStream>({
  atendofstream: { read: stream => stream.isAtEnd },
  atendofline: { read: stream => stream.isAtEnd || stream.text[stream.at] === '\n' },
  line: { read: ({ line }) => line },
  readline: {
    call(stream) {
      if (stream.isAtEnd) throw new VbaError(62, 'Input past end of file')
      return stream.takeLine()
    },
  },
  readall: { call: stream => stream.take(stream.text.length).replaceAll('\n', '\r\n') },
  read: { call: (stream, args, rt) => stream.take(Math.max(0, Math.round(num(args[0], rt)))) },
  skipline: { call: stream => void stream.takeLine() },
  skip: { call: (stream, args, rt) => void stream.take(Math.max(0, Math.round(num(args[0], rt)))) },
  write: { call: (stream, args, rt) => stream.write(str(args[0], rt)) },
  writeline: { call: (stream, args, rt) => stream.write(`${args.length > 0 ? str(args[0], rt) : ''}\n`) },
  writeblanklines: { call: (stream, args, rt) => stream.write('\n'.repeat(Math.max(0, Math.round(num(args[0], rt))))) },
  close: { call: stream => stream.close() },
})

export class XTextStream extends ModelObject {
  readonly #path: string
  readonly #rt: Runtime
  readonly #isRead: boolean
  /** What was read, with line feeds alone between lines, and the place in it. */
  readonly text: string
  at = 0
  line = 1
  /** Text that is not written yet. */
  #pending = ''
  /** Writes what waits when the run ends, for macros that never close their files. */
  readonly #finish = (): void => this.#flush()

  /** Opens a file; `create` is for appending to one that may be missing. */
  constructor(om: ExcelOM, path: string, mode: number, create: boolean, rt: Runtime) {
    super(om)
    this.#path = path
    this.#rt = rt
    this.#isRead = mode === READING
    if (mode !== READING && mode !== WRITING && mode !== APPENDING) throw fail.badCall()
    const found = mode === READING ? rt.fs('read', path) : null
    if (found?.missing) throw new VbaError(53, 'File not found')
    this.text = (found?.text ?? '').replaceAll('\r\n', '\n')
    if (mode === WRITING || (mode === APPENDING && create && rt.fs('stat', path).missing)) rt.fs('write', path, '')
  }
  override get typeName(): string {
    return 'TextStream'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }

  get isAtEnd(): boolean {
    return this.at >= this.text.length
  }
  /** The next characters. */
  take(count: number): string {
    const taken = this.text.slice(this.at, this.at + count)
    this.at += taken.length
    return taken
  }
  takeLine(): string {
    const end = this.text.indexOf('\n', this.at)
    const taken = end < 0 ? this.text.slice(this.at) : this.text.slice(this.at, end)
    this.at = end < 0 ? this.text.length : end + 1
    this.line++
    return taken
  }

  write(text: string): void {
    if (this.#isRead) throw new VbaError(54, 'Bad file mode')
    this.#pending += text
    this.om.atEnd.add(this.#finish)
    // A line feed may still follow a last carriage return.
    if (this.#pending.length > PIECE && !this.#pending.endsWith('\r')) this.#flush()
  }
  #flush(): void {
    const text = this.#pending
    this.#pending = ''
    if (text !== '') this.#rt.fs('append', this.#path, text.replace(/\r?\n/g, '\r\n'))
  }
  close(): void {
    this.om.atEnd.delete(this.#finish)
    this.#flush()
  }
}

/** Opens a file by the arguments of a member: the mode at a place, and behind it whether to create the file. */
export function openStream(om: ExcelOM, path: string, args: MacroArgs, place: number, rt: Runtime): MacroResult {
  const given = (i: number, name: string): MacroValue | undefined => args[i] ?? args.named?.get(name)
  const mode = given(place, 'iomode')
  const create = given(place + 1, 'create')
  return new XTextStream(om, path, mode === undefined ? READING : num(mode, rt), bool(create ?? false, rt), rt)
}
