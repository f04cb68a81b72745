// Flash Fill: finds out how the texts that a person typed follow from the cells to their left, and does the
// same for the rest of the column.
import { toStr } from '../../../engine/core/index.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'

const NO_SOURCE = 'Flash Fill needs data in the column to the left.'
const NO_EXAMPLE = 'Type an example of the result in the first cell, then use Flash Fill.'
const NO_PATTERN = "Quintabel couldn't find a pattern to fill. Try typing one or two more examples first."

type Transform = (text: string, words: readonly string[]) => string

const initial = (word = ''): string => Array.from(word)[0] ?? ''

const PHONE = /\(?(\d{3})\)?[\s.-]?(\d{3})[\s.-]?(\d{4})/

/** What a text may be turned into; the first way that fits all examples is taken. */
const TRANSFORMS: readonly Transform[] = [
  (_, words) => words[0] ?? '',
  (_, words) => words[1] ?? '',
  (_, words) => words.at(-1) ?? '',
  (_, words) => words.slice(1).join(' '),
  text => text.toUpperCase(),
  text => text.toLowerCase(),
  text => text.replace(/\b\w/g, letter => letter.toUpperCase()),
  (_, words) => words.map(initial).join(''),
  (_, words) => words.map(word => `${initial(word)}.`).join(''),
  text => text.split('@')[0]!,
  text => text.split('@')[1] ?? '',
  text => text.replace(/\D/g, ''),
  text => text.replace(/\d/g, '').trim(),
  (_, words) => `${words.at(-1) ?? ''}, ${words[0] ?? ''}`,
  (_, words) => (initial(words[0]) + (words.at(-1) ?? '')).toLowerCase(),
  text => {
    const [, area, exchange, line] = PHONE.exec(text) ?? []
    return area ? `(${area}) ${exchange}-${line}` : ''
  },
]

const apply = (transform: Transform, text: string): string =>
  transform(
    text,
    text.split(/[\s,;]+/).filter(word => word !== ''),
  )

type Example = readonly [source: string, wanted: string]

const patternOf = (examples: readonly Example[]): Transform | undefined =>
  TRANSFORMS.find(transform => examples.every(([source, wanted]) => apply(transform, source) === wanted))

/** The rows around one whose left cells hold something. */
function rowsOf(sheet: Sheet, row: number, left: number): [top: number, bottom: number] {
  let top = row
  let bottom = row
  while (top > 0 && sheet.getValue(top - 1, left) !== null) top--
  while (sheet.getValue(bottom + 1, left) !== null) bottom++
  return [top, bottom]
}

const operations = {
  /** Fills the blank cells of the active cell's column by the example of those that are filled. */
  flashFill(this: App): void {
    if (!this.editor.commit()) return
    const { sheet, wb } = this
    const { r, c } = this.sel.active
    if (c === 0) {
      toast(NO_SOURCE)
      return
    }
    const [top, bottom] = rowsOf(sheet, r, c - 1)
    const sourceAt = (row: number): string => String(toStr(sheet.getValue(row, c - 1)))
    const examples: Example[] = []
    const blanks: number[] = []
    for (let row = top; row <= bottom; row++) {
      const value = sheet.getValue(row, c)
      if (typeof value === 'string') examples.push([sourceAt(row), value])
      else if (value === null) blanks.push(row)
    }
    if (examples.length === 0) {
      toast(NO_EXAMPLE)
      return
    }
    // The top row may hold headers, which follow from nothing.
    const transform = patternOf(examples) ?? (examples.length > 1 ? patternOf(examples.slice(1)) : undefined)
    if (!transform) {
      void this.dialogs.alert(NO_PATTERN, 'Flash Fill')
      return
    }
    const filled = this.act(
      'Flash Fill',
      { type: 'cells', sheet, rects: [{ r1: top, c1: c, r2: bottom, c2: c }] },
      () => {
        for (const row of blanks) wb.setValue(sheet, row, c, apply(transform, sourceAt(row)), { recalc: false })
        return true
      },
      () => this.flashFill(),
    )
    if (filled) toast(`Flash Fill changed ${blanks.length} cells.`)
  },
}
type FlashFill = typeof operations
declare module '../../app.ts' {
  interface App extends FlashFill {}
}

export function installFlashFill(app: typeof App): void {
  extend(app, operations)
}
