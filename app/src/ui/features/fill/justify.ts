// Justify: the words of some cells below each other, spread over as many lines as the selection is wide.
import { MAX_ROWS, toStr } from '../../../engine/core/index.ts'
import { overlaps } from '../../../engine/core/rects.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { losesHidden } from '../../window/hidden-cells.ts'
import { OCCUPIED } from '../../window/messages.ts'
import type { Scope } from '../../window/undo/index.ts'
import { MERGED } from '../lists/sort/index.ts'
import { tellNoRoom } from '../rows-columns/lines.ts'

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

const operations = {
  /** Fills the words of the selection's first column into lines as wide as the selection. */
  async justifyFill(this: App): Promise<void> {
    const { sheet, grid, dialogs } = this
    const { r1, c1, r2, c2 } = this.clipRange(this.range)
    if (losesHidden(this, { r1, c1, r2, c2: c1 })) return
    const texts: string[] = []
    for (let r = r1; r <= r2; r++) texts.push(String(toStr(sheet.getValue(r, c1))))
    const words = texts.flatMap(text => text.split(/\s+/)).filter(Boolean)
    if (words.length === 0) return
    let width = -PADDING
    for (let c = c1; c <= c2; c++) width += sheet.colWidth(c)
    const font = this.cssFont(sheet.getStyle(r1, c1))
    const lines = linesOf(words, text => grid.textWidth(text, font) <= width)
    const target = { r1, c1, r2: Math.max(r2, r1 + lines.length - 1), c2: c1 }
    if (target.r2 >= MAX_ROWS) {
      tellNoRoom(this)
      return
    }
    // Lines would disappear under them.
    if (sheet.merges.some(area => overlaps(area, target) && (area.r1 < area.r2 || area.c1 < c1))) {
      void dialogs.alert(MERGED)
      return
    }
    const isBelowFilled = target.r2 > r2 && sheet.iterValues({ ...target, r1: r2 + 1 }).length > 0
    if (isBelowFilled && !(await dialogs.confirm(OCCUPIED))) return
    const write = (): void => {
      for (let r = r1; r <= target.r2; r++) {
        const line = lines[r - r1] ?? ''
        // Numbers that stay where they are stay numbers.
        if (line !== texts[r - r1]) sheet.wb.setValue(sheet, r, c1, line || null, { recalc: false })
      }
    }
    const scope: Scope = { type: 'cells', sheet, rects: [target] }
    if (this.act('Justify', scope, write, () => void this.justifyFill())) this.tellOthersLeft()
  },
}
type Justifying = typeof operations
declare module '../../app.ts' {
  interface App extends Justifying {}
}

export function installJustify(app: typeof App): void {
  extend(app, operations)
}
