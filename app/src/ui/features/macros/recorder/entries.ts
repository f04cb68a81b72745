// Typed entries as macro lines.
import { toR1C1 } from '../../../../engine/parser/r1c1.ts'
import type { Rect } from '../../../../engine/types.ts'
import type { CellPos } from '../../../../engine/workbook/selection.ts'
import { differences } from '../changed-cells.ts'
import { tableLines } from './lists.ts'
import { linkLines } from './sheets.ts'
import type { RecordedStep } from './step.ts'
import { textLiteral } from './writing.ts'

/** What was typed, and how it was entered. */
export interface TypedEntry {
  readonly home: CellPos
  readonly text: string
  /** It went into all selected cells. */
  readonly fills: boolean
  readonly isArray: boolean
  /** It was chosen from a list: signs in it mean nothing. */
  readonly isPicked: boolean
}

/** The text that gives a cell the same when a macro enters it: formulas as they were understood. */
function enteredText({ sheet }: RecordedStep, { home: { r, c }, text, isPicked }: TypedEntry): string {
  const cell = sheet.getCell(r, c)
  const input = String(cell?.input ?? text)
  if (cell?.formula && input.startsWith('=')) return toR1C1(input, r, c)
  // Among texts like it, an entry stays one: the macro says so with an apostrophe.
  return isPicked || input === `'${text}` ? input : text
}

/** The rest of a table's column that an entry filled with its formula; null when it only went into its cell. */
function filledColumn({ app, sheet, step }: RecordedStep, { r, c }: CellPos): Rect | null {
  if (step.label !== 'Typing' || !sheet.getCell(r, c)?.formula) return null
  const changed = differences(app.wb, step).find(own => own.sheet === sheet)?.rects ?? []
  const column = changed.filter(({ c1, c2 }) => c1 === c && c2 === c)
  const table = app.wb.tableAt(sheet, r, c)
  if (!table || !column.some(({ r1, r2 }) => r1 !== r || r2 !== r)) return null
  const r1 = Math.min(r, ...column.map(area => area.r1))
  const r2 = Math.max(r, ...column.map(area => area.r2))
  return { r1, c1: c, r2, c2: c }
}

/** The lines for an entry. `step` is null for one that left its cell as it was. */
export function entryLines(step: RecordedStep, entry: TypedEntry, isOwnStep: boolean): string[] {
  const property = entry.isArray ? 'FormulaArray' : 'FormulaR1C1'
  const text = textLiteral(enteredText(step, entry))
  const column = isOwnStep && !entry.fills && !entry.isArray ? filledColumn(step, entry.home) : null
  const cells = entry.fills ? step.shown : column ? step.cells(column) : 'ActiveCell'
  const line = `${cells}.${property} = ${text}`
  if (!isOwnStep) return [line]
  const tables = tableLines(step)
  // A formula fills the column once the table has it.
  return [...(column ? [...tables, line] : [line, ...tables]), ...linkLines(step)]
}
