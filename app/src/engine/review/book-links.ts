// Links to other workbooks: their cells show what they showed when the file was saved. They can be read again from the
// other workbook, or become plain values.
import { parseAddr } from '../core/index.ts'
import { isElsewhere, isKept, keep, keptFormula, someNode } from '../parser/index.ts'
import type { Node } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'
import type { DefinedName } from '../workbook/names.ts'
import type { LinkRecord } from '../workbook/records.ts'
import type { Workbook } from '../workbook/workbook.ts'

export const linksOf = ({ props }: Workbook): readonly LinkRecord[] => props.links ?? []

const WITHOUT_RECALC = { recalc: false }
const ONE_CELL = /^\$?[A-Z]{1,3}\$?\d+$/i

/** Reads the values of cells again that show just one cell of another workbook; returns how many that were. */
export function updateLinkedCells(wb: Workbook, link: LinkRecord, source: Workbook): number {
  let count = 0
  wb.batch(() => {
    for (const { sheet: name, r, c, srcSheet, ref } of link.cells) {
      const sheet = wb.sheets.find(own => own.name === name)
      const from = source.sheets.find(own => own.name === srcSheet)
      const tree = sheet?.getCell(r, c)?.f
      // Something else may have been typed there since.
      if (!sheet || !from || !ref || !ONE_CELL.test(ref) || !tree || !isKept(tree)) continue
      const at = parseAddr(ref.replaceAll('$', ''))
      if (!at) continue
      wb.setFormulaAst(sheet, r, c, keep(keptFormula(tree), from.getValue(at.r, at.c)), WITHOUT_RECALC)
      count++
    }
  })
  return count
}

/** Whether a formula reads the workbook that files call by a number. */
function reads(formula: Node, n: number): boolean {
  const start = `[${n}]`
  if (formula.t === 'str') return new RegExp(`(?<![\\w\\]])\\[${n}\\]`).test(formula.v)
  return someNode(
    formula,
    node => (node.t === 'ref' || node.t === 'name') && isElsewhere(node.sheet) && node.sheet!.startsWith(start),
  )
}

/** Leaves a formula's values in its cells, and nothing of the formula. */
function keepValues({ sheet, r, c, key }: Cell): void {
  const { r1, c1, r2, c2 } = sheet.spills.get(key) ?? { r1: r, c1: c, r2: r, c2: c }
  const values = sheet.iterValues({ r1, c1, r2, c2 })
  sheet.wb.setValue(sheet, r, c, null, WITHOUT_RECALC)
  for (const [row, col, value] of values) sheet.wb.setValue(sheet, row, col, value, WITHOUT_RECALC)
}

/** The names that read another workbook, and then those that read such names. */
function namesReading({ names }: Workbook, n: number): { direct: DefinedName[]; all: ReadonlySet<string> } {
  const direct = [...names.values()].filter(({ ast }) => reads(isKept(ast) ? keptFormula(ast) : ast, n))
  const all = new Set(direct.map(({ name }) => name.toLowerCase()))
  for (let size = -1; size !== all.size; ) {
    size = all.size
    for (const { name, ast } of names.values()) if (usesName(ast, all)) all.add(name.toLowerCase())
  }
  return { direct, all }
}
const usesName = (formula: Node, names: ReadonlySet<string>): boolean =>
  names.size > 0 && someNode(formula, node => node.t === 'name' && names.has(node.name.toLowerCase()))

/**
 * Forgets another workbook: the cells that read it keep their values. Names that read it have none to keep and go;
 * returns these.
 */
export function breakLink(wb: Workbook, link: LinkRecord): string[] {
  const { n } = link
  const { direct, all } = n === undefined ? { direct: [], all: new Set<string>() } : namesReading(wb, n)
  const linked = new Set(link.cells.map(({ sheet, r, c }) => wb.getSheet(sheet)?.getCell(r, c)))
  wb.batch(() => {
    wb.forEachFormula(cell => {
      const tree = cell.f
      if (!tree || !isKept(tree)) return
      const formula = keptFormula(tree)
      if (linked.has(cell) || (n !== undefined && reads(formula, n)) || usesName(formula, all)) keepValues(cell)
    })
    for (const { name, sheet } of direct) wb.deleteName(name, sheet)
  })
  const left = linksOf(wb).filter(other => other !== link)
  if (left.length > 0) wb.props.links = left
  else delete wb.props.links
  return direct.map(({ name }) => name)
}
