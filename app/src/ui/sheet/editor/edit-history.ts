// Undo and redo inside one edit. A browser undoes only what was typed, and forgets even that when the program
// writes into the text box: references that were pointed at, completions, "$" signs.

import type { WordFormats } from '../../../engine/types.ts'

/** A text and what is selected in it, with the formats of its words where some have their own. */
export interface EditedText {
  text: string
  start: number
  end: number
  words?: WordFormats | null
}

/** Letters typed one after the other are one step, and so are letters erased. */
type Kind = 'typed' | 'erased' | 'other'

function kindOf(before: EditedText, { text, end }: EditedText): Kind {
  if (text.length === before.text.length - 1) return 'erased'
  const ahead = text.slice(0, Math.max(0, end - 1))
  const behind = text.slice(end)
  // One letter may have taken the place of many.
  const isTyped = before.text.startsWith(ahead) && before.text.slice(ahead.length).endsWith(behind)
  return isTyped ? 'typed' : 'other'
}

export class EditHistory {
  private steps: EditedText[] = []
  private at = 0
  private last: Kind = 'other'

  /** Forgets everything; an edit begins with this text. */
  begin(edited: EditedText): void {
    this.steps = [edited]
    this.at = 0
    this.last = 'other'
  }

  /** Takes note of a changed text. `again`: it only says otherwise what the last change said. */
  add(edited: EditedText, again = false): void {
    const before = this.steps[this.at]
    if (!before || (before.text === edited.text && before.words === edited.words)) return
    const kind = again || before.text === edited.text ? 'other' : kindOf(before, edited)
    const longer = edited.text.length - before.text.length
    const isNext = Math.abs(longer) === 1 && edited.end - before.end === longer
    const goesOn = again || (isNext && kind !== 'other' && kind === this.last)
    if (this.at === 0 || !goesOn) this.at++
    this.steps.splice(this.at, Number.POSITIVE_INFINITY, edited)
    this.last = kind
  }

  /** The text one step back (-1) or on again (1); null where there is none. */
  step(by: 1 | -1): EditedText | null {
    const found = this.steps[this.at + by]
    if (!found) return null
    this.at += by
    this.last = 'other'
    return found
  }
}
