// The object records of a sheet: one for each shape, with what it does. Its place and look stand in the drawing.
import { type Fields, fieldsOf, type RecordWalk } from '../records.ts'
import type { RecordReaders, SheetReading } from '../sheet-reading.ts'

/** Kinds of objects that are no plain shapes. */
export const KIND = { group: 0, chart: 5, picture: 8, editBox: 13, dialogFrame: 15, dropDown: 20, note: 25 }

export interface ObjectText {
  text: string
  /** The formula of the cell whose text it is. */
  cell: Uint8Array | undefined
  /** Number of its first font; undefined where the text is plain. */
  font: number | undefined
  align: 'l' | 'c' | 'r'
  valign: 't' | 'm' | 'b'
}

/** An object as its record describes it. Formulas are tokens. */
export interface ObjectEntry {
  id: number
  kind: number
  isPrinted: boolean
  /** Whether a protected sheet protects it, too. */
  isLocked: boolean
  macro?: Uint8Array
  /** The cell that holds a control's value, and those with the entries of a list. */
  linked?: Uint8Array
  items?: Uint8Array
  state?: number
  scroll?: { value: number; min: number; max: number; inc: number; page: number }
  list?: { lines: number; selected: number; isMulti: boolean }
  /** Option buttons: the next one of its group, and whether it is the first. */
  option?: { next: number; isFirst: boolean }
  /** A control of the newer kind: its class, and where its properties stand in their stream. */
  activeX?: { className: string; at: number; size: number }
}

const readTokens = (fields: Fields): Uint8Array => {
  const size = fields.u16() & 0x7fff
  return fields.skip(4).take(size)
}

/** The formula of a control's cell. Some writers say its size twice. */
function readLinked(body: Uint8Array, entry: ObjectEntry): void {
  const isPlain = 6 + (fieldsOf(body).u16() & 0x7fff) <= body.length
  entry.linked = readTokens(fieldsOf(isPlain ? body : body.subarray(2)))
}

function readScroll(fields: Fields, entry: ObjectEntry): void {
  fields.skip(4)
  const [value, min, max, inc, page] = [fields.i16(), fields.i16(), fields.i16(), fields.i16(), fields.i16()]
  entry.scroll = { value, min, max, inc: inc || 1, page: page || 10 }
}

/** The class and place of a control stand behind a formula that is none. */
function readActiveX(fields: Fields, entry: ObjectEntry): void {
  const size = fields.u16()
  const left = fields.left
  const tokens = readTokens(fields)
  if (tokens[0] !== 2 || fields.u8() !== 3) return
  const length = fields.u8()
  const className = fields.skip(1).characters(length, (fields.u8() & 1) === 1)
  fields.skip(size - (left - fields.left))
  entry.activeX = { className, at: fields.u32(), size: fields.u32() }
  // Behind a licence key stand the formulas of its cell and of its list.
  fields.skip(fields.u32())
  for (const name of ['linked', 'items'] as const) {
    const formula = fields.piece(fields.u16())
    if (formula.left > 0) entry[name] = readTokens(formula)
  }
}

type PartReader = (fields: Fields, entry: ObjectEntry, body: Uint8Array) => unknown
const readState: PartReader = (fields, entry) => (entry.state = fields.u16())
const readLink: PartReader = (_, entry, body) => readLinked(body, entry)

/** The parts of an object record by their numbers. */
const PARTS: ReadonlyMap<number, PartReader> = new Map<number, PartReader>([
  [0x04, (fields, entry) => (entry.macro = readTokens(fields))],
  [0x09, readActiveX],
  [0x0a, readState],
  [0x0c, readScroll],
  [0x0e, readLink],
  [0x11, (fields, entry) => (entry.option = { next: fields.u16(), isFirst: fields.u16() === 1 })],
  [0x12, readState],
  [0x14, readLink],
])

const COMMON = 0x15
const LIST = 0x13

function readParts(fields: Fields, entry: ObjectEntry): void {
  while (fields.left >= 4) {
    const type = fields.u16()
    const size = fields.u16()
    if (type === 0) return
    if (type === LIST) {
      // Always the last part; its size is wrong in many files.
      const formula = fields.u16()
      const items = formula > 0 ? fieldsOf(fields.take(formula)) : null
      if (items) entry.items = readTokens(items)
      const [lines, selected, flags] = [fields.u16(), fields.u16(), fields.u16()]
      entry.list = { lines, selected, isMulti: (flags & 0x30) !== 0 }
      return
    }
    const body = fields.take(size)
    PARTS.get(type)?.(fieldsOf(body), entry, body)
  }
}

function readObject(fields: Fields, sheet: SheetReading): void {
  // A long drawing goes on behind the objects.
  sheet.drawing.push(...fields.behind())
  if (fields.u16() !== COMMON) return
  const size = fields.u16()
  const common = fieldsOf(fields.take(size))
  const kind = common.u16()
  const id = common.u16()
  const flags = common.u16()
  const entry: ObjectEntry = { id, kind, isPrinted: (flags & 0x10) !== 0, isLocked: (flags & 1) !== 0 }
  sheet.objects.push(entry)
  if (kind === KIND.editBox || kind === KIND.dialogFrame) {
    sheet.globals.warnings.add(
      'Edit boxes and dialog frames in older .xls files (from Excel 5 dialog sheets) are brought over as plain shapes.',
    )
  }
  try {
    readParts(fields, entry)
  } catch {
    // What was read of it stays.
  }
}

const ALIGN = ['l', 'l', 'c', 'r', 'l'] as const
const VALIGN = ['t', 't', 'm', 'b', 't'] as const

/** Some writers leave out the end of the record. */
const LONG_TEXT = 18

function readText(fields: Fields, { objects, texts, drawing }: SheetReading, { at, end }: RecordWalk): void {
  const flags = fields.u16()
  const count = fields.skip(8).u16()
  const runs = fields.u16()
  const formula = end - at >= LONG_TEXT ? fields.skip(2).piece(fields.u16()) : null
  const cell = formula?.left ? readTokens(formula) : undefined
  const text = count > 0 ? fields.nextPiece().characters(count, false) : ''
  const font = runs >= 8 ? fields.nextPiece().skip(2).u16() : undefined
  if (runs >= 8) fields.skip(runs - 4)
  drawing.push(...fields.behind())
  const owner = objects.at(-1)
  if (!owner) return
  texts.set(owner.id, {
    text,
    cell,
    font,
    align: ALIGN[(flags >> 1) & 7] ?? 'l',
    valign: VALIGN[(flags >> 4) & 7] ?? 't',
  })
}

export const OBJECT_RECORDS: RecordReaders = [
  [0x005d, readObject],
  [0x01b6, readText],
  [0x00ec, (fields, { drawing }) => drawing.push(fields.take(fields.left))],
]
