// Links to other workbooks: their cells show what they showed when the file was saved. They can be read again from the
// other workbook, or become plain values.
import { Matrix } from '../core/index.ts'
import { CellContext, evaluate, finalize } from '../evaluate/index.ts'
import { isElsewhere, isKept, keep, keptFormula, someNode } from '../parser/index.ts'
import type { CellValue, NameNode, Node, RefNode } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'
import type { DefinedName } from '../workbook/names.ts'
import type { LinkRecord } from '../workbook/records.ts'
import type { Sheet } from '../workbook/sheet.ts'
import type { Workbook } from '../workbook/workbook.ts'

export const linksOf = ({ props }: Workbook): readonly LinkRecord[] => props.links ?? []

const WITHOUT_RECALC = { recalc: false }

/** Whether a formula reads the workbook that files call by a number. */
function reads(formula: Node, n: number): boolean {
  const start = `[${n}]`
  if (formula.t === 'str') return new RegExp(`(?<![\\w\\]])\\[${n}\\]`).test(formula.v)
  return someNode(
    formula,
    node => (node.t === 'ref' || node.t === 'name') && isElsewhere(node.sheet) && node.sheet!.startsWith(start),
  )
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

/** The cells whose formulas read another workbook, directly or by a name. */
export function linkedCells(wb: Workbook, { n, cells }: LinkRecord): Cell[] {
  const { all } = n === undefined ? { all: new Set<string>() } : namesReading(wb, n)
  const listed = new Set(cells.map(({ sheet, r, c }) => wb.getSheet(sheet)?.getCell(r, c)))
  const found: Cell[] = []
  wb.forEachFormula(cell => {
    const tree = cell.f
    if (!tree || !isKept(tree)) return
    const formula = keptFormula(tree)
    if (n === undefined ? listed.has(cell) : reads(formula, n) || usesName(formula, all)) found.push(cell)
  })
  return found
}

/** A workbook in whose formulas [1]Prices!A1 is a cell of the other one, if that is called by the number 1. */
function joinedTo(wb: Workbook, n: number, source: Workbook): Workbook {
  const start = `[${n}]`
  const getSheet = (name: string | Sheet): Sheet | null =>
    typeof name === 'string' && name.startsWith(start) ? source.getSheet(name.slice(start.length)) : wb.getSheet(name)
  return Object.create(wb, { getSheet: { value: getSheet } }) as Workbook
}

/** Nodes of a formula, and of the formulas of names that it goes by, that name a part of another workbook. */
function partsElsewhere(wb: Workbook, formula: Node, sheet: Sheet, seen = new Set<string>()): (RefNode | NameNode)[] {
  const found: (RefNode | NameNode)[] = []
  someNode(formula, node => {
    if (node.t !== 'ref' && node.t !== 'name') return false
    if (isElsewhere(node.sheet)) found.push(node)
    else if (node.t === 'name' && !seen.has(node.name)) {
      seen.add(node.name)
      const defined = wb.getName(node.name, sheet)
      if (defined) found.push(...partsElsewhere(wb, defined.ast, sheet, seen))
    }
    return false
  })
  return found
}

/** How many of the cells that read another workbook were worked out again, and its sheets that are missing there. */
export interface LinkUpdate {
  updated: number
  all: number
  missing: readonly string[]
}

/** The new value of a formula, in the shape that it was kept in: an array where it filled several cells. */
function resultOf(formula: Node, cell: Cell, wb: Workbook, isArray: boolean): CellValue | CellValue[][] {
  const result = finalize(evaluate(formula, new CellContext(wb, cell.sheet, cell.r, cell.c)))
  if (!(result instanceof Matrix)) return result
  const rows = Array.from({ length: result.rows }, (_, r) =>
    Array.from({ length: result.cols }, (_, c) => result.get(r, c) as CellValue),
  )
  return isArray ? rows : rows[0]![0]!
}

const keptValue = (tree: Node): Node | undefined => (tree.t === 'fn' ? tree.args[1] : undefined)
const valueText = (tree: Node): string => JSON.stringify(keptValue(tree))

/** Formulas that read each other are worked out again until nothing changes, at most this many times. */
const MOST_ROUNDS = 20

/** Works out every formula again that reads another workbook; those that read a sheet which it lacks keep their values. */
export function updateLinkedCells(wb: Workbook, link: LinkRecord, source: Workbook): LinkUpdate {
  const cells = linkedCells(wb, link)
  const { n = 1 } = link
  const joint = joinedTo(wb, n, source)
  const missing = new Set<string>()
  const readable = cells.filter(({ f, sheet }) => {
    const formula = keptFormula(f!)
    const parts = partsElsewhere(wb, formula, sheet)
    const lacking = parts.filter(
      part => part.t === 'ref' && part.sheet!.startsWith(`[${n}]`) && !joint.getSheet(part.sheet!),
    )
    for (const { sheet: name } of lacking) missing.add(name!.slice(name!.indexOf(']') + 1))
    return formula.t !== 'str' && parts.every(part => part.t === 'ref' && joint.getSheet(part.sheet!))
  })
  for (let round = 0, isChanged = true; isChanged && round < MOST_ROUNDS; round++) {
    isChanged = false
    wb.batch(() => {
      for (const cell of readable) {
        const tree = cell.f!
        const formula = keptFormula(tree)
        const now = keep(formula, resultOf(formula, cell, joint, keptValue(tree)?.t === 'arr'))
        if (valueText(now) === valueText(tree)) continue
        wb.setFormulaAst(cell.sheet, cell.r, cell.c, now, WITHOUT_RECALC)
        isChanged = true
      }
    })
  }
  return { updated: readable.length, all: cells.length, missing: [...missing] }
}

/** Leaves a formula's values in its cells, and nothing of the formula. */
function keepValues({ sheet, r, c, key }: Cell): void {
  const { r1, c1, r2, c2 } = sheet.spills.get(key) ?? { r1: r, c1: c, r2: r, c2: c }
  const values = sheet.iterValues({ r1, c1, r2, c2 })
  sheet.wb.setValue(sheet, r, c, null, WITHOUT_RECALC)
  for (const [row, col, value] of values) sheet.wb.setValue(sheet, row, col, value, WITHOUT_RECALC)
}

/**
 * Forgets another workbook: the cells that read it keep their values. Names that read it have none to keep and go;
 * returns these.
 */
export function breakLink(wb: Workbook, link: LinkRecord): string[] {
  const { n } = link
  const { direct } = n === undefined ? { direct: [] } : namesReading(wb, n)
  wb.batch(() => {
    linkedCells(wb, link).forEach(keepValues)
    for (const { name, sheet } of direct) wb.deleteName(name, sheet)
  })
  const left = linksOf(wb).filter(other => other !== link)
  if (left.length > 0) wb.props.links = left
  else delete wb.props.links
  return direct.map(({ name }) => name)
}
