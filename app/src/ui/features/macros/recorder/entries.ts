// Typed entries as macro lines.
import { isWholeCol, isWholeRow } from '../../../../engine/core/rects.ts'
import { toR1C1 } from '../../../../engine/parser/r1c1.ts'
import { dataR1, dataR2 } from '../../../../engine/tables/index.ts'
import type { CellPos } from '../../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import { differences } from '../changed-cells.ts'
import { tableNamed, tablesAfterEntry } from './lists.ts'
import { endOf, type Place } from './script.ts'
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

/** Texts in a formula, and the ranges above its cell, or beside it. */
const ABOVE = /"[^"]*"|\bR\[(-\d+)\](C(?:\[-?\d+\]|\d*):R\[(-\d+)\])/g
const BESIDE = /"[^"]*"|\b(R(?:\[-?\d+\]|\d*))C\[(-\d+)\](:R(?:\[-?\d+\]|\d*)C\[(-\d+)\])/g
/** Texts in a formula, and the ranges above its cell in the same column. */
const OWN_ABOVE = /"[^"]*"|\bR\[(-\d+)\]C:R\[(-\d+)\]C(?![[\d])/g
/** Stands for a distance that the macro counts; no formula has such characters. */
const ROW = '\u0001'
const COLUMN = '\u0002'
const TOP = '\u0003'

/** Whether a range ends right before the formula, or where the data end. */
const isWhole = (to: string, own: number, end: number): boolean => to === '-1' || own + Number(to) >= end

/**
 * A formula at the end of the data, such as their total: it reads them from where they begin, however many there are.
 * Blank cells may part it from them.
 */
function fromFirst(formula: string, at: Place, { r, c }: CellPos): string {
  const [bottom, right] = [endOf(at, 'row'), endOf(at, 'column')]
  const down =
    bottom === null
      ? formula
      : formula.replace(ABOVE, (whole, by, rest, to) =>
          by && isWhole(to, r, bottom) ? `R[${ROW}${r + 1 + Number(by)}]${rest}` : whole,
        )
  return right === null
    ? down
    : down.replace(BESIDE, (whole, row, by, rest, to) =>
        by && isWhole(to, c, right) ? `${row}C[${COLUMN}${c + 1 + Number(by)}]${rest}` : whole,
      )
}
/** The first of the filled cells right above one, where a macro finds it by End(xlUp); null where that leads elsewhere. */
function topAbove(sheet: Sheet, { r, c }: CellPos): number | null {
  const isFilled = (row: number): boolean => sheet.getCell(row, c)?.hasInput === true
  let top = r - 1
  if (!isFilled(top) || !isFilled(top - 1)) return null
  while (isFilled(top - 1)) top--
  return top
}
/**
 * The first row of a range that ends right above a cell, as a macro finds it from there, however many rows there are: it
 * leaves out as many headings as the range does. Null where it can't be found, and for the last few of more numbers.
 */
export function firstAbove(sheet: Sheet, home: CellPos, first: number, cell: string): string | null {
  const top = topAbove(sheet, home)
  if (top === null || first < top) return null
  for (let r = top; r < first; r++) if (typeof sheet.getValue(r, home.c) === 'number') return null
  return `${cell}.Offset(-1, 0).End(xlUp).Row${first === top ? '' : ` + ${first - top}`}`
}
/** The same where places are counted from the active cell. */
function fromTop(formula: string, { sheet, at }: RecordedStep, home: CellPos): string {
  const bottom = endOf(at, 'row')
  if (bottom === null) return formula
  return formula.replace(OWN_ABOVE, (whole, by, to) => {
    const isMeant = by && isWhole(to, home.r, bottom)
    const first = isMeant ? firstAbove(sheet, home, home.r + Number(by), 'ActiveCell') : null
    return first === null ? whole : whole.replace(by, `${TOP}${first}${TOP}`)
  })
}
/** The literal of such a formula, with what the macro counts. */
const counted = (literal: string): string =>
  literal
    .replace(new RegExp(`${TOP}(.+?)${TOP}`, 'g'), '" & $1 - ActiveCell.Row & "')
    .replace(new RegExp(`${ROW}(\\d+)`, 'g'), '" & $1 - ActiveCell.Row & "')
    .replace(new RegExp(`${COLUMN}(\\d+)`, 'g'), '" & $1 - ActiveCell.Column & "')

/** The text that gives a cell the same when a macro enters it: formulas as they were understood. */
function enteredText(step: RecordedStep, { home, text, isPicked, fills }: TypedEntry): string {
  const { sheet, at, relative } = step
  const { r, c } = home
  const cell = sheet.getCell(r, c)
  const input = String(cell?.input ?? text)
  if (cell?.formula && input.startsWith('=')) {
    const formula = toR1C1(input, r, c)
    if (fills) return formula
    return relative ? fromTop(formula, step, home) : fromFirst(formula, at, home)
  }
  // Among texts like it, an entry stays one: the macro says so with an apostrophe.
  return isPicked || input === `'${text}` ? input : text
}

/** The rest of a table's column that an entry filled with its formula; null when it only went into its cell. */
function filledColumn(recorded: RecordedStep, { r, c }: CellPos): string | null {
  const { app, sheet, step } = recorded
  if (step.label !== 'Typing' || !sheet.getCell(r, c)?.formula) return null
  const changed = differences(app.wb, step).find(own => own.sheet === sheet)?.rects ?? []
  const column = changed.filter(({ c1, c2 }) => c1 === c && c2 === c)
  const table = app.wb.tableAt(sheet, r, c)
  if (!table || !column.some(({ r1, r2 }) => r1 !== r || r2 !== r)) return null
  const r1 = Math.min(r, ...column.map(area => area.r1))
  const r2 = Math.max(r, ...column.map(area => area.r2))
  // Next week's table has more records.
  const isWhole = r1 <= dataR1(table) && r2 >= dataR2(table)
  if (isWhole) return `${tableNamed(table.name)}.ListColumns(${c - table.c1 + 1}).DataBodyRange`
  return recorded.cells({ r1, c1: c, r2, c2: c })
}

/** The selected cells that an entry for all of them reaches: whole rows and columns as far as the sheet is used. */
function filledCells({ at: { ranges }, shown }: RecordedStep): string {
  const [rows, columns] = [ranges.some(isWholeRow), ranges.some(isWholeCol)]
  if (shown !== 'Selection' || !(rows || columns)) return shown
  const lines = rows && columns ? '' : rows ? '.EntireColumn' : '.EntireRow'
  return `Intersect(Selection, Range("A1", ActiveSheet.UsedRange)${lines})`
}

/** The lines for an entry. `step` is null for one that left its cell as it was. */
export function entryLines(step: RecordedStep, entry: TypedEntry, isOwnStep: boolean): string[] {
  const property = entry.isArray ? 'FormulaArray' : 'FormulaR1C1'
  const text = counted(textLiteral(enteredText(step, entry)))
  const column = isOwnStep && !entry.fills && !entry.isArray ? filledColumn(step, entry.home) : null
  const cells = entry.fills ? filledCells(step) : (column ?? 'ActiveCell')
  const line = `${cells}.${property} = ${text}`
  if (!isOwnStep) return [line]
  const tables = tablesAfterEntry(step, entry.fills ? 'Selection' : 'ActiveCell')
  // A formula fills the column once the table has it.
  return [...(column ? [...tables, line] : [line, ...tables]), ...linkLines(step)]
}
