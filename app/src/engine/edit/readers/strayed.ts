// Records that were moved from the list of one sheet into the list of another. As with all moved cells their formulas
// go on reading what they read: the weights of the former list, and the rank among its records. Copies of some records
// come as values.
import { MAX_ROWS } from '../../core/index.ts'
import { mapAst, print, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, dataR2, tableAt } from '../../tables/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Block } from '../blocks/paste.ts'
import { continueFormula, type NewRows } from '../lists/continuing.ts'
import { firstRecord, isTotalRow, listAt } from '../lists/list.ts'
import {
  asIn,
  formulaIn,
  goesOnFrom,
  isAlike,
  type Known,
  sharedFormula,
  writeFormula,
} from '../lists/shared-formulas.ts'

/** A formula as the records around it have it. */
interface Own {
  readonly r: number
  readonly c: number
  readonly tree: Node
}

/** Whether a formula reads cells or names of another sheet. */
const reads = (sheet: Sheet, tree: Node, other: Sheet): boolean =>
  someNode(tree, node => {
    const named = node.t === 'ref' || node.t === 'name' ? node.sheet : undefined
    return named !== undefined && sheet.wb.getSheet(named) === other
  })

/** What a formula says in any row of any sheet. */
const inAnyRow = (tree: Node): string =>
  print(
    mapAst(tree, node => {
      if (node.t === 'name') return { t: 'name', name: node.name }
      if (node.t !== 'ref') return null
      const { sheet: _, ...ref } = node
      return ref.kind === 'cols' ? ref : { ...ref, r1: 0, r2: 0 }
    }),
  )

/** The rows of some moved cells as new ones of their list. */
function rowsOf(sheet: Sheet, { r1, c1, r2, c2 }: Rect): NewRows {
  const table = tableAt(sheet, r1, c1)
  const list = table ? null : listAt(sheet, r1, c1)
  const first = table ? dataR1(table) : list ? firstRecord(list) : 0
  const last = table ? dataR2(table) : (list?.r2 ?? MAX_ROWS - 1)
  const isInserted = sheet.insertedRows.has(r1)
  return { at: r1, count: r2 - r1 + 1, first, last, c1, c2, isInserted, isTable: table !== null }
}

/**
 * What the formulas of some moved cells would be if they read the list where they are now, as the same formulas of the
 * records around them do; only of those that still read the sheet that they came from.
 */
export function strayedFormulas(sheet: Sheet, cells: Rect, from: Sheet): Own[] {
  const rows = rowsOf(sheet, cells)
  const { r1, c1, r2, c2 } = cells
  return cellsIn(sheet, { r1, c1, r2, c2 }).flatMap(({ r, c, f }) => {
    if (!f || !reads(sheet, f, from)) return []
    const known = sharedFormula(sheet, rows, c)
    if (!known || reads(sheet, known.tree, from) || inAnyRow(known.tree) !== inAnyRow(f)) return []
    return { r, c, tree: asIn(known, r) }
  })
}

/**
 * Has moved records read the list where they are now, and those around them go on from them. The caller makes it a step
 * and recalculates.
 */
export function bringHome(sheet: Sheet, cells: Rect, from: Sheet): void {
  const strayed = strayedFormulas(sheet, cells, from)
  for (const { r, c } of strayed) sheet.wb.setInput(sheet, r, c, null, { recalc: false })
  for (const c of new Set(strayed.map(one => one.c))) continueFormula(sheet, rowsOf(sheet, cells), c)
}

/**
 * Has moved records that began the list from which they came go on as the others do among which they are now, as long
 * as these begin their list in the same way: a balance would begin again in the middle. In rows inserted on top of a
 * list, they begin it now, and the record below them goes on.
 */
export function goOnAmongOthers(sheet: Sheet, cells: Rect): void {
  const rows = rowsOf(sheet, cells)
  const { first, isTable, isInserted } = rows
  const isOnTop = first === cells.r1 && isInserted
  if (isTable || (first >= cells.r1 && !isOnTop)) return
  const [r1, r2] = isOnTop ? [cells.r2 + 1, cells.r2 + 1] : [cells.r1, cells.r2]
  for (const c of sheet.filled().columnsIn(cells)) {
    const tree = formulaIn(sheet, first, c)
    const known = tree && sharedFormula(sheet, rows, c)
    if (!known || isAlike(known, { r: first, tree }) || !goesOnFrom(known.tree, known.r - 1)) continue
    // Totals of money in and out are their difference, too, and no record.
    const begun = cellsIn(sheet, { r1, c1: c, r2, c2: c }).filter(
      ({ r, f }) => f && isAlike({ r: first, tree }, { r, tree: f }) && !isTotalRow(sheet, r, cells),
    )
    for (const { r } of begun) writeFormula(sheet, r, c, asIn(known, r))
  }
}

/**
 * Has copies that came as values, because only some rows of their list were copied, calculate what the records do among
 * which they are now, where that is the same: a balance would end with that of the other list.
 */
export function calculateAmongOthers(sheet: Sheet, cells: Rect, { rect, cells: copied }: Block): void {
  const rows = rowsOf(sheet, cells)
  const known = new Map<number, Known | null>()
  for (const { r, c, was } of copied) {
    if (!was) continue
    const at = { r: cells.r1 + r - rect.r1, c: cells.c1 + c - rect.c1 }
    if (!known.has(at.c)) known.set(at.c, sharedFormula(sheet, rows, at.c))
    const shared = known.get(at.c)
    if (!shared || inAnyRow(shared.tree) !== inAnyRow(was)) continue
    writeFormula(sheet, at.r, at.c, asIn(shared, at.r))
  }
}
