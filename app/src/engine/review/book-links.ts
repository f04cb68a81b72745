// Links to other workbooks: their cells show what comes out of the values that the other workbook had when it was last
// read. They can be read again from there, or become plain values.
import { Matrix } from '../core/index.ts'
import { following, follows, isElsewhere, isKept, keep, keptFormula, readingOf, someNode } from '../parser/index.ts'
import type { Node, RefNode } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'
import {
  isReadable,
  knownSource,
  partsElsewhere,
  readsFixedCells,
  rememberSource,
  rowsOf,
  type Sources,
  workOut,
} from '../workbook/known-sources.ts'
import type { DefinedName } from '../workbook/names.ts'
import type { LinkRecord } from '../workbook/records.ts'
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

/** How many of the cells that read another workbook were worked out again, and its sheets that are missing there. */
export interface LinkUpdate {
  updated: number
  all: number
  missing: readonly string[]
}

/** What a formula is kept with. */
const textOf = (tree: Node): string => JSON.stringify(tree.t === 'fn' ? tree.args.slice(1) : null)

/** Formulas that read each other are worked out again until nothing changes, at most this many times. */
const MOST_ROUNDS = 20

/**
 * Works out every formula again that reads another workbook; those that read a sheet which it lacks keep their values.
 */
export function updateLinkedCells(wb: Workbook, link: LinkRecord, source: Workbook): LinkUpdate {
  const cells = linkedCells(wb, link)
  const { n = 1 } = link
  const sourceOf: Sources = number => (number === n ? source : knownSource(wb, number))
  const missing = new Set<string>()
  const refs: RefNode[] = []
  const readable = cells.filter(({ f, sheet }) => {
    const formula = keptFormula(f!)
    const parts = partsElsewhere(wb, formula, sheet)
    for (const part of parts) {
      if (part.t !== 'ref' || !part.sheet!.startsWith(`[${n}]`)) continue
      refs.push(part)
      const name = part.sheet!.slice(part.sheet!.indexOf(']') + 1)
      if (!source.getSheet(name)) missing.add(name)
    }
    return isReadable(wb, formula, parts, sourceOf)
  })
  rememberSource(wb, link, source, refs)
  const reading = 1 + cells.reduce((most, { f }) => Math.max(most, readingOf(f!) ?? 0), 0)
  for (let round = 0, isChanged = true; isChanged && round < MOST_ROUNDS; round++) {
    isChanged = false
    wb.batch(() => {
      for (const cell of readable) {
        const tree = cell.f!
        const formula = keptFormula(tree)
        const kept = keep(formula, rowsOf(workOut(tree, wb.ctxFor(cell), sourceOf)))
        const now = readsFixedCells(formula) ? following(kept, reading) : kept
        if (textOf(now) === textOf(tree)) continue
        const { result } = cell
        const updated = wb.setFormulaAst(cell.sheet, cell.r, cell.c, now, WITHOUT_RECALC)
        // Rows of a form that were not filled in stay as they look.
        if (follows(now) && !(result instanceof Matrix)) updated.result = result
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
