// Looking into formulas: arrows to what a cell reads and to what reads it, cells with errors, and values that
// break their rules. Nothing of it changes the workbook.
import { addr, isErr } from '../../../engine/core/index.ts'
import { hidesFormula } from '../../../engine/edit/locked.ts'
import { mapRefs, moveNameAst, someNode } from '../../../engine/parser/index.ts'
import { cellsAgainstRules } from '../../../engine/rules/validation.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import type { Node, SheetRect } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import { cellsMeant } from '../../../engine/workbook/formula-references.ts'
import { type DefinedName, getName } from '../../../engine/workbook/names.ts'
import { readersOf } from '../../../engine/workbook/readers.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { spillObstacle } from '../../../engine/workbook/spill.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { placeName, type TraceArrow } from '../../sheet/grid/auditing.ts'
import { toast } from '../../widgets/index.ts'
import { showLongMenu } from '../../widgets/menus.ts'
import { relativeText } from '../../widgets/reference-field.ts'
import { followPaused } from '../../window/undo/index.ts'
import { mayShow } from '../review/finding-places.ts'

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

const state: {
  arrows: readonly TraceArrow[]
  invalidCircles: readonly CellPos[]
  /** The uid of the sheet whose invalid data is circled. */
  circledSheet: number | null
} = { arrows: [], invalidCircles: [], circledSheet: null }

/** Milliseconds without a change before invalid data is looked for again: there may be many rules. */
const PAUSE = 200

const cellRect = (sheet: Sheet, r: number, c: number): SheetRect => ({ sheet, r1: r, c1: c, r2: r, c2: c })

/** The next of some cells in reading order, after the last one the first again. */
function nextAfter<T extends CellPos>(cells: readonly T[], { r, c }: CellPos): T | undefined {
  const ordered = cells.toSorted((a, b) => a.r - b.r || a.c - b.c)
  return ordered.find(cell => cell.r > r || (cell.r === r && cell.c > c)) ?? ordered[0]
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

/** Whether arrows show what a formula reads, or what reads a cell. */
type Traced = 'prec' | 'dep'

/** The arrows that begin or end at some cells. */
function arrowsAt(app: App, kind: Traced, area: SheetRect): TraceArrow[] {
  const { sheet } = area
  if (kind === 'dep') {
    const readers = app.dependentsOf(sheet, area.r1, area.c1)
    return readers.map(cell => ({ from: area, to: cellRect(cell.sheet, cell.r, cell.c) }))
  }
  // What a secret formula reads is a part of the secret.
  const shown = cellsIn(sheet, area).filter(({ r, c }) => !hidesFormula(sheet, r, c))
  return shown.flatMap(cell => app.precedentsOf(cell).map(from => ({ from, to: cellRect(sheet, cell.r, cell.c) })))
}

const keyOf = ({ sheet, r1, c1, r2, c2 }: SheetRect): string => [sheet.uid, r1, c1, r2, c2].join()
const arrowKey = ({ from, to }: TraceArrow): string => `${keyOf(from)} ${keyOf(to)}`

/** The arrows of the first level, counted from a cell, that is not drawn yet. */
function nextArrows(app: App, kind: Traced, here: SheetRect): TraceArrow[] {
  const drawn = new Set(app.arrows.map(arrowKey))
  const passed = new Set([keyOf(here)])
  let level = [here]
  while (level.length > 0) {
    const arrows = new Map(level.flatMap(area => arrowsAt(app, kind, area)).map(arrow => [arrowKey(arrow), arrow]))
    const added = [...arrows].flatMap(([key, arrow]) => (drawn.has(key) ? [] : [arrow]))
    if (added.length > 0) return added
    level = []
    for (const { from, to } of arrows.values()) {
      const next = kind === 'prec' ? from : to
      if (!passed.has(keyOf(next))) level.push(next)
      passed.add(keyOf(next))
    }
  }
  return []
}

/** Circles what is invalid now: entries may have been corrected or moved. */
function circleAgain(app: App): void {
  const sheet = app.circledSheet === null ? null : app.wb.sheetByUid(app.circledSheet)
  app.invalidCircles = sheet ? [...cellsAgainstRules(sheet)] : []
  app.grid.invalidate()
}

const operations = {
  ...state,

  /** The cells and ranges that a formula reads, by address or by defined name, as far down as their sheet is used. */
  precedentsOf(this: App, cell: Cell | null | undefined): SheetRect[] {
    const found: SheetRect[] = []
    if (!cell?.f) return found
    for (const formula of [cell.f, ...namedFormulas(this.wb, cell)]) {
      mapRefs(formula, ref => {
        const cells = cellsMeant(ref, cell.sheet)
        if (cells) found.push({ ...cells, r2: Math.max(cells.r1, Math.min(cells.r2, cells.sheet.usedBounds().r2)) })
        return ref
      })
    }
    return found
  },
  /** The formulas that read a cell directly. */
  dependentsOf(this: App, sheet: Sheet, r: number, c: number): Cell[] {
    return readersOf(sheet, r, c)
  },
  /**
   * Adds arrows to the active cell from what it reads, or from it to its readers; called again, those of the next
   * level. Without a kind all arrows go.
   */
  traceArrows(this: App, kind?: Traced): void {
    if (!kind) {
      this.arrows = []
      this.grid.invalidate()
      return
    }
    const { r, c } = this.sel.active
    const here = cellRect(this.sheet, r, c)
    const added = nextArrows(this, kind, here)
    if (added.length === 0) {
      if (arrowsAt(this, kind, here).length > 0) toast('There are no further levels.')
      else void this.dialogs.alert(kind === 'prec' ? NO_PRECEDENTS : 'No formulas refer to the active cell.')
    }
    this.arrows = [...this.arrows, ...added]
    this.grid.invalidate()
  },
  /** Goes to cells of another sheet that an arrow leads to; of several, people choose one at the mouse. */
  openTraced(this: App, cells: readonly SheetRect[], { clientX, clientY }: { clientX: number; clientY: number }): void {
    const open = ({ sheet, r1, c1, r2, c2 }: SheetRect): void => {
      if (!mayShow(sheet)) return
      this.goToCell(sheet, r1, c1)
      this.setSelection({ r1, c1, r2, c2 })
    }
    if (cells.length === 1) open(cells[0]!)
    else {
      const items = cells.map(area => ({ label: placeName(area), run: () => open(area) }))
      showLongMenu({ length: items.length, at: i => items[i]! }, 0, clientX, clientY)
    }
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
    this.circledSheet = on ? this.sheet.uid : null
    circleAgain(this)
    if (on && this.invalidCircles.length === 0) toast('No invalid data was found.')
  },
}
type Auditing = typeof operations
declare module '../../app.ts' {
  interface App extends Auditing {}
}

export function installAuditing(app: typeof App): void {
  extend(app, operations)
  followPaused(PAUSE, ({ circledSheet }) => circledSheet !== null, circleAgain)
}
