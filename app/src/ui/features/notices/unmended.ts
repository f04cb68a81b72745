// What is said of formulas that a command has misled stays until their user has written others there.
import type { Cell } from '../../../engine/workbook/cell.ts'

/** Notes some formulas. What it returns gives those that still stand where they stood. */
export function noteUnmended(formulas: readonly Cell[]): () => Cell[] {
  const before = formulas.map(({ formula }) => formula)
  return () => formulas.filter((cell, i) => cell.formula === before[i] && cell.sheet.getCell(cell.r, cell.c) === cell)
}
