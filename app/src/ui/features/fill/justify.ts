// Justify: the words of some cells below each other, spread over as many lines as the selection is wide.
import { numToText } from '../../../engine/core/index.ts'
import type { CellValue } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'

const OCCUPIED = "There's already data here. Do you want to replace it?"
/** Pixels of a line that stay free. */
const PADDING = 6

/** Words side by side in lines; a word that no line can hold stands alone. */
function linesOf(words: readonly string[], fits: (text: string) => boolean): string[] {
  const lines: string[] = []
  for (const word of words) {
    const joined = lines.length > 0 ? `${lines.at(-1)} ${word}` : word
    if (lines.length > 0 && fits(joined)) lines[lines.length - 1] = joined
    else lines.push(word)
  }
  return lines
}

const textOf = (value: CellValue): string => (typeof value === 'number' ? numToText(value) : String(value ?? ''))

const operations = {
  /** Fills the words of the selection's first column into lines as wide as the selection. */
  async justifyFill(this: App): Promise<void> {
    const { sheet, grid } = this
    const { r1, c1, r2, c2 } = this.clipRange(this.range)
    const words: string[] = []
    for (let r = r1; r <= r2; r++) words.push(...textOf(sheet.getValue(r, c1)).split(/\s+/).filter(Boolean))
    if (words.length === 0) return
    let width = -PADDING
    for (let c = c1; c <= c2; c++) width += sheet.colWidth(c)
    const font = this.cssFont(sheet.getStyle(r1, c1))
    const lines = linesOf(words, text => grid.textWidth(text, font) <= width)
    const last = Math.max(r2, r1 + lines.length - 1)
    const isBelowFilled = sheet.iterValues({ r1: r2 + 1, c1, r2: last, c2: c1 }).length > 0
    if (last > r2 && isBelowFilled && !(await this.dialogs.confirm(OCCUPIED))) return
    this.act('Justify', { type: 'cells', sheet, rects: [{ r1, c1, r2: last, c2: c1 }] }, () => {
      for (let r = r1; r <= last; r++) sheet.wb.setValue(sheet, r, c1, lines[r - r1] ?? null, { recalc: false })
    })
  },
}
type Justifying = typeof operations
declare module '../../app.ts' {
  interface App extends Justifying {}
}

export function installJustify(app: typeof App): void {
  extend(app, operations)
}
