// AutoCorrect at work: typed text is mended on its way into the cell, before anything else sees it.
import { type AutoCorrectOptions, applyAutoCorrect, autoCorrectOptions } from '../../../engine/review/autocorrect.ts'
import { listItems } from '../../../engine/rules/validation.ts'
import type { CellAt } from '../../../engine/workbook/selection.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'

declare module '../../window/options.ts' {
  interface Options {
    autoCorrect?: AutoCorrectOptions
  }
}

/** Whether a text is one of those that the cell offers in its list. */
function isOffered(app: App, { uid, r, c }: CellAt, text: string): boolean {
  const sheet = app.wb.sheetByUid(uid)
  const rule = sheet?.validations.find(
    ({ type, range }) => type === 'list' && r >= range.r1 && r <= range.r2 && c >= range.c1 && c <= range.c2,
  )
  return rule !== undefined && listItems(sheet!, rule, { r, c }).includes(text)
}

const operations = {
  /** What the user has chosen for AutoCorrect and for what follows typing. */
  autoCorrectOptions(this: App): AutoCorrectOptions {
    return autoCorrectOptions(this.options.autoCorrect)
  },
}
type AutoCorrect = typeof operations
declare module '../../app.ts' {
  interface App extends AutoCorrect {}
}

export function installAutoCorrect(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'commitEdit',
    'autoCorrect',
    previous =>
      function (home, text, options = {}) {
        const isTyped = !options.array && !options.picked && text !== this.editor.originalOf(home)
        const corrected =
          isTyped && !isOffered(this, home, text) ? applyAutoCorrect(text, this.autoCorrectOptions(), this.words) : text
        return previous.call(this, home, corrected, options)
      },
  )
  wrap(
    app,
    'tableEditPlan',
    previous =>
      function (home, text) {
        const plan = previous.call(this, home, text)
        const { tableGrow, tableFill } = this.autoCorrectOptions()
        const isOff = {
          header: false,
          calc: tableFill === false,
          record: tableFill === false,
          growRow: tableGrow === false,
          growCol: tableGrow === false,
        }
        return plan && isOff[plan.kind] ? null : plan
      },
  )
  // The word list comes while the first text is typed.
  wrap(
    app,
    'setMode',
    'autoCorrect',
    previous =>
      function (text) {
        previous.call(this, text)
        if (!this.words && this.editor?.active) void this.loadWords()
      },
  )
}
