// Changed cells as macro lines, for commands that macros have no words for.
import { areaOf, sharedPart, WHOLE_SHEET } from '../../../../engine/core/rects.ts'
import { toR1C1 } from '../../../../engine/parser/r1c1.ts'
import type { Rect } from '../../../../engine/types.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import { differences } from '../changed-cells.ts'
import type { RecordedStep } from './step.ts'
import { textLiteral, trueOrFalse } from './writing.ts'

const MOST_LINES = 300
/** Steps that reach more cells are not compared with what was there before. */
const MOST_COMPARED = 20_000

/** What a macro assigns to a cell so that it holds what it holds now; null for nothing. */
function assigned(sheet: Sheet, r: number, c: number): string | null {
  const cell = sheet.getCell(r, c)
  if (!cell?.hasInput) return null
  const { formula, value } = cell
  const input = String(cell.input ?? '')
  if (formula) return `.FormulaR1C1 = ${textLiteral(toR1C1(input, r, c))}`
  // A date, a price or a percentage brings its format when it is written as it came.
  const isPlain = typeof value === 'number' && (input === '' || Number(input) === value)
  if (typeof value === 'number') return isPlain ? `.Value = ${value}` : `.FormulaR1C1 = ${textLiteral(input)}`
  if (typeof value === 'boolean') return `.Value = ${trueOrFalse(value)}`
  return input === '' ? null : `.Value = ${textLiteral(input)}`
}

/** The first cells of a step that reaches many: what they held before doesn't matter then. */
function firstLines(step: RecordedStep, size: number): string[] {
  const { r1, c1, r2, c2 } = step.rects[0]!
  const lines: string[] = []
  for (let r = r1; r <= r2 && lines.length < MOST_LINES; r++) {
    for (let c = c1; c <= c2 && lines.length < MOST_LINES; c++) {
      const text = assigned(step.sheet, r, c) ?? '.ClearContents'
      lines.push(step.cells({ r1: r, c1: c, r2: r, c2: c }) + text)
    }
  }
  return [`' ${size} cells changed; the first ${lines.length} are written here`, ...lines]
}

/**
 * A line for each changed cell of the active sheet, or of a part of it; those below each other that get the same are
 * one.
 */
export function contentLines(step: RecordedStep, part: Rect = WHOLE_SHEET): string[] {
  const { app, sheet } = step
  const size = step.rects.reduce((sum, rect) => sum + areaOf(rect), 0)
  if (size > MOST_COMPARED) return firstLines(step, size)
  const all = differences(app.wb, step.step).find(own => own.sheet === sheet)?.rects ?? []
  const changed = all.flatMap(rect => sharedPart(rect, part))
  const written: { area: Rect; text: string | null }[] = []
  let count = 0
  for (const { r1, c1, r2, c2 } of changed) {
    for (let c = c1; c <= c2; c++) {
      for (let r = r1; r <= r2; r++) {
        count++
        if (written.length >= MOST_LINES) continue
        const text = assigned(sheet, r, c)
        const last = written.at(-1)
        const isSame = last?.text === text && last.area.c1 === c && last.area.r2 === r - 1
        if (isSame) last.area.r2 = r
        else written.push({ area: { r1: r, c1: c, r2: r, c2: c }, text })
      }
    }
  }
  const lines = written
    .sort((a, b) => a.area.r1 - b.area.r1 || a.area.c1 - b.area.c1)
    .map(({ area, text }) => step.cells(area) + (text ?? '.ClearContents'))
  return written.length < MOST_LINES
    ? lines
    : [`' ${count} cells changed; the first ${lines.length} are written here`, ...lines]
}
