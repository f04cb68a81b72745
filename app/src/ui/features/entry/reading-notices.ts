// What a person is told when an entry may have been meant in another way than it was read. Each notice comes once in a
// window: who has read it knows.
import { isErr } from '../../../engine/core/index.ts'
import { formatValue } from '../../../engine/format/index.ts'
import type { CellAt } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { toast } from '../../widgets/index.ts'
import { showMessageBar } from '../../widgets/message-bars.ts'
import { howToCompute, howToType } from './typed-text.ts'

const BAR = 'typedDate'
/** Milliseconds that the notices stay. */
const READING_TIME = 10_000
const DECIDING_TIME = 30_000

/** A result such as 2-1, which is a day as well. */
const RESULT = /^\d{1,2}-\d{1,2}$/

/** The notices that each window has shown. */
const told = new WeakMap<App, Set<string>>()

function isFirst(app: App, notice: string): boolean {
  const known = told.get(app) ?? new Set()
  told.set(app, known)
  return !known.has(notice) && !!known.add(notice)
}

/** Offers to make a text of a result that has become a date. */
function offerText(app: App, { uid, r, c }: CellAt, typed: string, date: number): void {
  const keepOn = (sheet: Sheet): void => {
    if (sheet.getValue(r, c) !== date) return
    app.act('Typing', { type: 'cells', sheet, rects: [{ r1: r, c1: c, r2: r, c2: c }] }, () => {
      sheet.wb.setStyle(sheet, r, c, { numFmt: null })
      sheet.wb.setValue(sheet, r, c, typed)
    })
  }
  const keep = (): void => {
    app.withItsGroup(uid, 'Typing', keepOn)
    app.grid.canvas.focus()
  }
  const text = `"${typed}" was taken as a date, ${formatValue(date, 'mmmm d, yyyy').text}.`
  showMessageBar(BAR, { title: 'DATE', text, button: `Keep ${typed}`, run: keep, ms: DECIDING_TIME })
}

/** Says how to type what stayed a text because it was written in the way of another country. */
function tellHow(app: App, text: string, hint = howToType(text)): void {
  if (hint && isFirst(app, hint.kind)) toast(hint.text, READING_TIME)
}

/** Tells how the text that was typed into a cell was read, where that may surprise. */
export function tellReading(app: App, home: CellAt, typed: string): void {
  const value = app.wb.sheetByUid(home.uid)?.getValue(home.r, home.c)
  const text = typed.trim()
  if (typeof value === 'string' && value === typed) tellHow(app, text)
  else if (isErr(value) && value.code === '#NAME?') tellHow(app, text, howToCompute(text))
  else if (typeof value === 'number' && RESULT.test(text) && isFirst(app, BAR)) offerText(app, home, text, value)
}

/** Rows of a list that are looked at. */
const MOST_ROWS = 100

/** Tells the same of a list that arrived. */
export function tellListReading(app: App, rows: readonly (readonly string[])[]): void {
  for (const row of rows.slice(0, MOST_ROWS)) for (const text of row) tellHow(app, text.trim())
}
