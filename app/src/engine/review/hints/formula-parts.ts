// What a part of a formula names or asks for, as the hints about formulas need it.
import { addr, isErr } from '../../core/index.ts'
import { isComparison, someNode } from '../../parser/index.ts'
import { resolveSref } from '../../tables/index.ts'
import type { CellValue, Node, SheetRect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { cellsMeant } from '../../workbook/formula-references.ts'
import type { TypingHint } from './typed.ts'

/** Says what may surprise in one part of the formula of a cell; null when nothing does. */
export type Check = (node: Node, cell: Cell) => TypingHint | null

/** Functions that only ask what kind of result there is. */
const ASKING: ReadonlySet<string> = new Set([
  'ISNUMBER',
  'ISNA',
  'ISERROR',
  'ISERR',
  'ISTEXT',
  'NOT',
  'AND',
  'OR',
  'COUNT',
])

/** Whether a formula only asks for a part: IF(COUNT(A1:B1),…), ISNUMBER(MATCH(…)). */
export const isAsked = ({ f }: Cell, part: Node): boolean =>
  f !== null &&
  someNode(f, node => {
    if (node.t !== 'fn') return isComparison(node) && (node.a === part || node.b === part)
    return node.name === 'IF' ? node.args[0] === part : ASKING.has(node.name) && node.args.includes(part)
  })

/** Entries that are looked at. */
export const MOST_ENTRIES = 5000

/** Rows of a range that are looked at. */
export const MOST_ROWS = 5000

/** The cells that an argument of a formula names; null for all that has to be calculated. */
export function areaOf(node: Node | undefined, { sheet, r, c }: Cell): SheetRect | null {
  if (node?.t === 'sref') {
    const area = resolveSref(sheet.wb, node, sheet, r, c)
    return isErr(area) ? null : area
  }
  return node?.t === 'ref' ? cellsMeant(node, sheet) : null
}

/** The value of a part that is a number or a single cell; undefined for all that has to be calculated. */
export function knownValue(node: Node, cell: Cell): CellValue | undefined {
  if (node.t === 'num') return node.v
  const area = areaOf(node, cell)
  return area && area.r1 === area.r2 && area.c1 === area.c2 ? area.sheet.getValue(area.r1, area.c1) : undefined
}

/** Where a list begins: each is told once, however its range is written. */
export const placeOf = ({ sheet, r1, c1, c2 }: SheetRect): string => `${sheet.uid} ${c1 === c2 ? c1 : addr(r1, c1)}`
