// Formats of the letters that are marked in an edited text. They wait with the text until it is stored, and its box
// shows them as far as that moves no letter: the caret would stand elsewhere.
import { followedWords, formatStretch, lookAt, wordsAt } from '../../../engine/edit/words.ts'
import type { Style, StylePatch } from '../../../engine/types.ts'
import { asLetters, EMPTY_STYLE, mergeStyle } from '../../../engine/workbook/style.ts'
import { cellsOf } from '../../window/undo/index.ts'
import { textColor } from '../grid/colors.ts'
import type { Editor } from './index.ts'
import type { ColoredPart } from './reference-colors.ts'

/** What a text box can show of letters. */
function cssOf(
  { bold, italic, underline, strike, color }: Style,
  shown: (color: string) => string,
): ColoredPart['css'] {
  const lines = [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ')
  return {
    ...(color && { color: shown(color) }),
    // Bold letters would be wider.
    ...(bold && { webkitTextStroke: '0.6px currentcolor' }),
    ...(italic && { fontStyle: 'italic' }),
    ...(lines && { textDecoration: lines }),
  }
}

const operations = {
  /** Takes up the formats that the words of the edited cell have, for a text that goes on from its own. */
  takeWords(this: Editor, isOwnText: boolean): void {
    const sheet = this.app.wb.sheetByUid(this.home.uid)
    const words = isOwnText && sheet ? wordsAt(sheet, this.home.r, this.home.c) : undefined
    this.words = (words && followedWords(words, this.original)) ?? null
    this.wordsBefore = this.words
  },

  /** The marked letters of a text that is being typed into a cell; null without any, and in formulas. */
  marked(this: Editor): { from: number; to: number } | null {
    const { active, input } = this
    if (!active || !this.isOfCell() || this.isFormula()) return null
    const { selectionStart: from, selectionEnd: to } = input
    return from < to ? { from, to } : null
  },
  /** The look of the first of them; null without any. */
  markedStyle(this: Editor): Style | null {
    const marked = this.marked()
    if (!marked) return null
    const own = this.ownStyle()
    const look = this.words && lookAt(this.words, marked.from, marked.to)
    return look ? (mergeStyle(own, asLetters(look)) ?? EMPTY_STYLE) : own
  },
  /** Changes the look of the marked letters; false when there are none. */
  formatMarked(this: Editor, change: (letters: Style) => StylePatch | null | undefined): boolean {
    const marked = this.marked()
    const sheet = this.app.wb.sheetByUid(this.home.uid)
    if (!marked || !sheet) return false
    const { r, c } = this.home
    if (this.app.refusesChange(cellsOf(sheet, [{ r1: r, c1: c, r2: r, c2: c }], 'formats'))) return true
    const { text } = this
    const words = this.words ?? { text, runs: [{ n: text.length }], xml: '' }
    this.words = formatStretch(words, marked.from, marked.to, this.ownStyle(), change)
    this.remember()
    this.computeRefs()
    this.focus()
    return true
  },

  /** How the words show that have a look of their own. */
  wordParts(this: Editor): ColoredPart[] {
    const { theme } = this.app.grid
    const { fill } = this.ownStyle()
    const parts: ColoredPart[] = []
    let start = 0
    for (const { n, look } of this.words?.runs ?? []) {
      const css = look && cssOf(look, color => textColor(theme, color, fill))
      if (css && Object.keys(css).length > 0) parts.push({ start, end: start + n, css })
      start += n
    }
    return parts
  },
}
type MarkedLetters = typeof operations
declare module './index.ts' {
  interface Editor extends MarkedLetters {}
}
export const markedLetters: MarkedLetters = operations
