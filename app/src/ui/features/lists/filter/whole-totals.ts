// A total below a filtered list may count all rows, also those that are hidden: on paper it stands below the others as
// if it were theirs.
import { addr } from '../../../../engine/core/index.ts'
import { MOST_OF_SUBTOTAL, subtotalNumber } from '../../../../engine/core/numbered-functions.ts'
import { holdsCell } from '../../../../engine/core/rects.ts'
import { print } from '../../../../engine/parser/index.ts'
import type { TypingHint } from '../../../../engine/review/hints/typed.ts'
import type { Node, Rect } from '../../../../engine/types.ts'
import { rectsRead, subtotalCellsIn } from '../../../../engine/workbook/indexing.ts'
import { readersOf } from '../../../../engine/workbook/readers.ts'
import type { CellPos } from '../../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { App } from '../../../app.ts'
import { tellHow } from '../../notices/index.ts'

/** Rows below a list in which its totals may stand. */
const BELOW = 2
/** Rows below it in which people go on calculating with them: a tax, and the sum with it. */
const FOOTER = 6
/** Totals that are named one by one. */
const MOST_NAMED = 5

/**
 * Whether a total is meant to count all records of a list: another one beside it counts those that show, or the
 * records' shares of it, a sum of several lists or another sheet need the whole.
 */
function isMeantWhole(sheet: Sheet, { r1, c1, r2, c2 }: Rect, r: number, c: number): boolean {
  const reads = (own: number): boolean => {
    const cell = sheet.getCell(r1 + 1, own)
    return !!cell?.isFormula && rectsRead(cell).some(rect => rect.sheet === sheet && holdsCell(rect, r, c))
  }
  for (let own = c1; own <= c2; own++) if (reads(own)) return true
  const around = { r1: r2 + 1, c1: c, r2: r2 + BELOW, c2: c }
  if (subtotalCellsIn(sheet, around).some(other => other.r !== r)) return true
  return readersOf(sheet, r, c).some(cell => {
    if (cell.sheet === sheet && cell.r >= r1 && cell.r <= r2 + FOOTER) return false
    // Who reads the whole column, as SUMIFS does, wants its records.
    return rectsRead(cell).some(rect => rect.sheet === sheet && holdsCell(rect, r, c) && !holdsCell(rect, r2, c))
  })
}

/** What SUBTOTAL calls the function of a total that counts hidden rows, and what this adds up; 0 for other formulas. */
function summingUp(f: Node | null | undefined): { number: number; args: readonly Node[] } {
  if (f?.t !== 'fn') return { number: 0, args: [] }
  const [code, option, ...args] = f.args
  // A list that had subtotals has such totals.
  if (f.name === 'AGGREGATE' && code?.t === 'num' && option?.t === 'num' && option.v === 0) {
    return { number: code.v <= MOST_OF_SUBTOTAL ? code.v : 0, args }
  }
  return { number: subtotalNumber(f.name), args: f.args }
}

/** Each total below a filtered list that counts its hidden rows, too, with the formula for those that show. */
function* wholeTotals(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Generator<CellPos & { instead: string }> {
  for (let r = r2 + 1; r <= r2 + BELOW; r++) {
    for (const [, c] of sheet.iterValues({ r1: r, c1, r2: r, c2 })) {
      const { number, args } = summingUp(sheet.getCell(r, c)?.f)
      const [range, more] = args
      if (number === 0 || more || range?.t !== 'ref' || range.sheet !== undefined) continue
      if (!holdsCell(range, r1 + 1, c) || !holdsCell(range, r2, c)) continue
      if (isMeantWhole(sheet, { r1, c1, r2, c2 }, r, c)) continue
      yield { r, c, instead: `=SUBTOTAL(${number},${print(range)})` }
    }
  }
}

/** Names the totals below a filtered list that count its hidden rows, too; null without any. */
function wholeTotalsHint(sheet: Sheet, list: Rect): TypingHint | null {
  const totals = sheet.filteredRows.hasAny(list.r1, list.r2) ? [...wholeTotals(sheet, list)] : []
  const [first] = totals
  if (!first) return null
  const names = totals.slice(0, MOST_NAMED).map(({ r, c }) => addr(r, c))
  if (totals.length > MOST_NAMED) names.push(`${totals.length - MOST_NAMED} more`)
  const cells = new Intl.ListFormat('en').format(names)
  const [count, write] = totals.length > 1 ? ['count', 'write formulas like'] : ['counts', 'write']
  const text = `${cells} also ${count} the rows that are hidden. For those that show, ${write} ${first.instead}.`
  return { kind: `wholeTotal ${sheet.uid} ${cells}`, text }
}

/** Says it of a list that was just filtered. */
export function tellWholeTotals(app: App, sheet: Sheet, list: Rect): void {
  const find = (): TypingHint | null => wholeTotalsHint(sheet, list)
  tellHow(app, find(), undefined, find)
}
