// Looking into formulas: arrows to what a cell reads and to what reads it, cells with errors, and values that
// break their rules. Nothing of it changes the workbook.
import { addr, isErr, numToText } from '../../../engine/core/index.ts'
import { hidesFormula } from '../../../engine/edit/locked.ts'
import { mapRefs, moveNameAst, someNode } from '../../../engine/parser/index.ts'
import { accepts, type KnownLists } from '../../../engine/rules/validation.ts'
import type { Node, SheetRect } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import { type DefinedName, getName } from '../../../engine/workbook/names.ts'
import { readersOf } from '../../../engine/workbook/readers.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { spillObstacle } from '../../../engine/workbook/spill.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { TraceArrow } from '../../sheet/grid/auditing.ts'
import { toast } from '../../widgets/index.ts'
import { relativeText } from '../../widgets/reference-field.ts'

const NO_PRECEDENTS =
  'The active cell does not contain a formula that refers to another cell, or the cells it refers to are empty.'

const EXPLANATIONS: ReadonlyMap<string, string> = new Map([
  ['#DIV/0!', 'The formula or function divides by zero or by an empty cell.'],
  ['#N/A', 'A value is not available to the formula or function (often a lookup that found no match).'],
  ['#NAME?', "The formula contains text Quintabel doesn't recognize — check spelling of function and range names."],
  ['#REF!', 'The formula refers to cells that were deleted or are not valid.'],
  ['#VALUE!', 'A value used in the formula is of the wrong type (for example text where a number is needed).'],
  ['#NUM!', 'The formula has numbers that are not valid for the calculation.'],
  ['#SPILL!', "The formula's results need empty cells to spill into."],
  ['#CALC!', 'The calculation produced an empty array or could not finish.'],
  ['#NULL!', 'The ranges in the formula do not intersect.'],
])

/** What stands in the cells that an array needs, as a sentence. */
function obstacleText(cell: Cell): string {
  const obstacle = spillObstacle(cell)
  if (!obstacle) return ''
  if (obstacle.kind === 'end') return ' They reach beyond the end of the sheet.'
  if (obstacle.kind === 'merged') return ` The merged cells ${relativeText(obstacle.area)} are in the way.`
  const at = addr(obstacle.cell.r, obstacle.cell.c)
  return obstacle.kind === 'input'
    ? ` Cell ${at} is in the way.`
    : ` The results of the formula in ${at} are in the way.`
}

const state: { arrows: readonly TraceArrow[]; invalidCircles: readonly CellPos[] } = { arrows: [], invalidCircles: [] }

const cellRect = (sheet: Sheet, r: number, c: number): SheetRect => ({ sheet, r1: r, c1: c, r2: r, c2: c })

/** The next of some cells in reading order, after the last one the first again. */
function nextAfter<T extends CellPos>(cells: readonly T[], { r, c }: CellPos): T | undefined {
  const ordered = cells.toSorted((a, b) => a.r - b.r || a.c - b.c)
  return ordered.find(cell => cell.r > r || (cell.r === r && cell.c > c)) ?? ordered[0]
}

/** The cells whose values break a rule of the sheet. */
function invalidCells(sheet: Sheet): CellPos[] {
  const invalid: CellPos[] = []
  const lists: KnownLists = new Map()
  for (const rule of sheet.validations) {
    if (rule.showError === false) continue
    // Listed first: looking at a value may compute others.
    for (const [r, c, value] of sheet.iterValues(rule.range)) {
      const text = typeof value === 'number' ? numToText(value) : String(value)
      if (!accepts(sheet, rule, text, { r, c }, lists)) invalid.push({ r, c })
    }
  }
  return invalid
}

/** What the names in a cell's formula stand for, and the names in those, each once and as the cell sees it. */
function namedFormulas(wb: Workbook, { f, sheet, r, c }: Cell): Node[] {
  const names = new Set<DefinedName>()
  const collect = (formula: Node): void => {
    someNode(formula, node => {
      const name = node.t === 'name' ? getName(wb, node.name, wb.getSheet(node.sheet ?? '') ?? sheet) : null
      if (name && !names.has(name)) {
        names.add(name)
        collect(name.ast)
      }
      return false
    })
  }
  if (f) collect(f)
  return [...names].map(({ ast }) => moveNameAst(ast, r, c))
}

const operations = {
  ...state,

  /** The cells and ranges that a formula reads, by address or by defined name, as far down as their sheet is used. */
  precedentsOf(this: App, cell: Cell | null | undefined): SheetRect[] {
    const found: SheetRect[] = []
    if (!cell?.f) return found
    for (const formula of [cell.f, ...namedFormulas(this.wb, cell)]) {
      mapRefs(formula, ref => {
        const sheet = ref.sheet === undefined ? cell.sheet : this.wb.getSheet(ref.sheet)
        if (sheet && !ref.deleted) {
          const { r1, c1, r2, c2 } = this.normRange(ref)
          found.push({ sheet, r1, c1, r2: Math.max(r1, Math.min(r2, sheet.usedBounds().r2)), c2 })
        }
        return ref
      })
    }
    return found
  },
  /** The formulas that read a cell directly. */
  dependentsOf(this: App, sheet: Sheet, r: number, c: number): Cell[] {
    return readersOf(sheet, r, c)
  },
  /** Adds arrows to the active cell from what it reads, or from it to its readers; without a kind all arrows go. */
  traceArrows(this: App, kind?: 'prec' | 'dep'): void {
    const { sheet } = this
    const { r, c } = this.sel.active
    const here = cellRect(sheet, r, c)
    let added: TraceArrow[] = []
    if (kind === 'prec') {
      const precedents = this.precedentsOf(sheet.getCell(r, c))
      added = precedents.map(from => ({ from, to: here, offSheet: from.sheet !== sheet }))
      if (added.length === 0) void this.dialogs.alert(NO_PRECEDENTS)
    } else if (kind === 'dep') {
      added = this.dependentsOf(sheet, r, c).map(cell => ({
        from: here,
        to: cellRect(cell.sheet, cell.r, cell.c),
        offSheet: cell.sheet !== sheet,
      }))
      if (added.length === 0) void this.dialogs.alert('No formulas refer to the active cell.')
    }
    this.arrows = kind ? [...this.arrows, ...added] : []
    this.grid.invalidate()
  },
  /** Goes to the next formula of the active sheet that gives an error, and explains it. */
  errorCheck(this: App): void {
    const { sheet } = this
    const wrong = [...sheet.cells.values()].filter(cell => cell.f && isErr(sheet.getValue(cell.r, cell.c)))
    const next = nextAfter(wrong, this.sel.active)
    if (!next) {
      void this.dialogs.alert('The error check is complete for the entire sheet.', 'Error Checking')
      return
    }
    const { r, c, input } = next
    this.goToCell(sheet, r, c)
    const code = String(sheet.getValue(r, c))
    const formula = hidesFormula(sheet, r, c) ? '' : `\n${input}`
    const told = `Error in cell ${addr(r, c)}${formula}\n\n${code}: ${EXPLANATIONS.get(code) ?? ''}${obstacleText(next)}`
    void this.dialogs.alert(told, 'Error Checking')
  },
  /** Circles the values of the active sheet that break their rules, or takes the circles away. */
  circleInvalid(this: App, on: boolean): void {
    this.invalidCircles = on ? invalidCells(this.sheet) : []
    if (on && this.invalidCircles.length === 0) toast('No invalid data was found.')
    this.grid.invalidate()
  },
}
type Auditing = typeof operations
declare module '../../app.ts' {
  interface App extends Auditing {}
}

export function installAuditing(app: typeof App): void {
  extend(app, operations)
}
