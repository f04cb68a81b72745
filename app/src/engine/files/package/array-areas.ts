// Array formulas from before arrays spilled fill exactly the area that was selected for them: a smaller
// result is repeated over it, a larger one is cut. Here an array takes the size of its result, so those
// few formulas whose result has another size are written so that they fill their area.
import { Matrix } from '../../core/index.ts'
import { evaluate, finalize } from '../../evaluate/index.ts'
import type { Node } from '../../types.ts'
import { dropIfBare } from '../../workbook/input.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { ArrayFormula } from './sheet/cells.ts'
import { keepArrays } from './sheet/kept-arrays.ts'

/** At most this many formulas are added to a sheet; areas beyond that show what their first cell gives. */
const MOST_FORMULAS = 100_000

const number = (v: number): Node => ({ t: 'num', v })

/**
 * Has the array formulas of a calculated sheet fill the areas that their file gives them, and notes how it marked them.
 */
export function fitArrays(sheet: Sheet, arrays: readonly ArrayFormula[]): void {
  if (arrays.length > 0) keepArrays(sheet, arrays, fitted(sheet, arrays))
}

/** Gives those formulas that had to be changed as their file has them. */
function fitted(sheet: Sheet, arrays: readonly ArrayFormula[]): Map<ArrayFormula, Node> {
  const typed = new Map<ArrayFormula, Node>()
  let added = 0
  for (const array of arrays) {
    const { r, c, area, dynamic } = array
    const cell = sheet.getCell(r, c)
    if (dynamic || !cell?.f || area.r1 !== r || area.c1 !== c) continue
    // Where calculation is manual it has no result yet.
    if (cell.dirty) sheet.getValue(r, c)
    // One without room shows an error in place of its array.
    const result = sheet.blockedSpills.has(cell) ? finalize(evaluate(cell.f, sheet.wb.ctxFor(cell))) : cell.result
    const rows = result instanceof Matrix ? result.rows : 1
    const cols = result instanceof Matrix ? result.cols : 1
    const height = area.r2 - r + 1
    const width = area.c2 - c + 1
    let tree = cell.f
    if (rows > height || cols > width) {
      const size = [number(Math.min(rows, height)), number(Math.min(cols, width))]
      tree = { t: 'fn', name: 'TAKE', args: [tree, ...size] }
    }
    const down = rows === 1 ? height : 1
    const across = cols === 1 ? width : 1
    if (tree === cell.f && down === 1 && across === 1) continue
    added += down * across
    if (added > MOST_FORMULAS) return typed
    typed.set(array, cell.f)
    for (let i = 0; i < down; i++) {
      for (let j = 0; j < across; j++) sheet.wb.setFormulaAst(sheet, r + i, c + j, tree, { recalc: false })
    }
  }
  return typed
}

/**
 * Files say of every cell of an array what it looks like. Cells get the formats that they would have anyway back from
 * where they came: their column, row or sheet, and the array's formula.
 */
export function inheritFormats(sheet: Sheet): void {
  const { spillCells } = sheet
  if (spillCells.size === 0) return
  for (const cell of [...sheet.cells.values()]) {
    const { r, c, style } = cell
    if (!style || cell.hasInput || !spillCells.ownerAt(r, c)) continue
    cell.style = undefined
    if (sheet.getStyle(r, c) !== style) cell.style = style
    dropIfBare(cell)
  }
}
