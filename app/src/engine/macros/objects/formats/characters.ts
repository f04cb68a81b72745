// The text of a cell, or a stretch of it, with the font of its letters.
import { formatStretch, lookAt, replaceStretch, wordsAt } from '../../../edit/words.ts'
import type { Style, StylePatch, WordFormats } from '../../../types.ts'
import { type MacroArgs, type MacroResult, type Runtime, toStr } from '../../language/index.ts'
import type { PatchOf } from '../cells.ts'
import { arg, type Members, ModelObject, members, num, str } from '../model-object.ts'
import type { XRange } from '../range/range.ts'
import { readRange, writeRange } from '../range/range-values.ts'
import { XFont } from './font.ts'
import type { StyleTarget } from './target.ts'

function write(characters: XCharacters, text: string, from: number, to: number, rt: Runtime): MacroResult {
  const { range, text: whole } = characters
  const { r1, c1 } = range.first
  if (!characters.isPart) return writeRange(range, whole.slice(0, from) + text + whole.slice(to), 'value', rt)
  replaceStretch(range.sheet, r1, c1, from, to, text)
  return range.wrote()
}

const text = {
  read: ({ text: whole, from, to }: XCharacters) => whole.slice(from, to),
  write: (characters: XCharacters, v: Parameters<typeof str>[0], rt: Runtime) =>
    write(characters, str(v, rt), characters.from, characters.to, rt),
}

const CHARACTERS = members<XCharacters>({
  text,
  caption: text,
  font: { read: characters => new XFont(characters.isPart ? characters : characters.range) },
  count: { read: ({ from, to }) => to - from },
  insert: { call: (characters, args, rt) => text.write(characters, arg(args, 0, 'string'), rt) },
  delete: { call: (characters, _args, rt) => write(characters, '', characters.from, characters.to, rt) },
  parent: { read: ({ range }) => range },
})

class XCharacters extends ModelObject implements StyleTarget {
  readonly range: XRange
  /** Whether some letters of a typed text are meant. Numbers and results have one font. */
  readonly isPart: boolean
  readonly from: number
  readonly to: number

  constructor(range: XRange, start = 1, length = Number.POSITIVE_INFINITY) {
    super(range.om)
    this.range = range
    const { text: whole } = this
    this.from = Math.min(Math.max(0, start - 1), whole.length)
    this.to = Math.min(whole.length, this.from + Math.max(0, length))
    const cell = range.sheet.getCell(range.first.r1, range.first.c1)
    this.isPart = typeof cell?.value === 'string' && !cell.formula && this.to - this.from < whole.length
  }
  override get typeName(): string {
    return 'Characters'
  }
  override get members(): Members<ModelObject> {
    return CHARACTERS
  }
  get text(): string {
    const { om, sheet, first } = this.range
    return toStr(readRange(om.cellRange(sheet, first.r1, first.c1), false))
  }

  get #words(): WordFormats {
    const { sheet, first } = this.range
    const { text } = this
    return wordsAt(sheet, first.r1, first.c1) ?? { text, runs: [{ n: text.length }], xml: '' }
  }
  /** The font of the first letter. */
  get style(): Style {
    return lookAt(this.#words, this.from, this.to) ?? this.range.style
  }
  format(patch: StylePatch | PatchOf): void {
    const { om, sheet, first, style } = this.range
    const change = (letters: Style): StylePatch | null | undefined =>
      typeof patch === 'function' ? patch(letters, first.r1, first.c1) : patch
    const words = formatStretch(this.#words, this.from, this.to, style, change)
    sheet.wb.setStyle(sheet, first.r1, first.c1, { words })
    om.changed(sheet, 'style')
  }
  formatEdge(): void {
    // Letters have no edges.
  }
}

export const charactersOf = (range: XRange, args: MacroArgs, rt: Runtime): XCharacters => {
  const [start, length] = [arg(args, 0, 'start'), arg(args, 1, 'length')]
  return new XCharacters(
    range,
    start === undefined ? undefined : Math.round(num(start, rt)),
    length === undefined ? undefined : Math.round(num(length, rt)),
  )
}
