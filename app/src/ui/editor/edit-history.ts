// Undo and redo inside one edit. A browser undoes only what was typed, and forgets even that when the program
// writes into the text box: references that were pointed at, completions, "$" signs.

/** A text and what is selected in it. */
export interface EditedText {
  text: string
  start: number
  end: number
}

/** Characters by which a text grew. Those typed or erased one after the other are one step. */
type Growth = 1 | -1 | null

function growth(before: EditedText, after: EditedText): Growth {
  const longer = after.text.length - before.text.length
  return longer === 1 || longer === -1 ? longer : null
}

export class EditHistory {
  private steps: EditedText[] = []
  private at = 0
  private last: Growth = null

  /** Forgets everything; an edit begins with this text. */
  begin(edited: EditedText): void {
    this.steps = [edited]
    this.at = 0
    this.last = null
  }

  /** Takes note of a changed text. `again`: it only says otherwise what the last change said. */
  add(edited: EditedText, again = false): void {
    const before = this.steps[this.at]
    if (!before || before.text === edited.text) return
    const grown = growth(before, edited)
    const goesOn = grown !== null && grown === this.last && edited.end === before.end + grown
    if (this.at === 0 || !(again || goesOn)) this.at++
    this.steps.splice(this.at, Number.POSITIVE_INFINITY, edited)
    this.last = grown
  }

  /** The text one step back (-1) or on again (1); null where there is none. */
  step(by: 1 | -1): EditedText | null {
    const found = this.steps[this.at + by]
    if (!found) return null
    this.at += by
    this.last = null
    return found
  }
}
