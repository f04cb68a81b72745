// How the file of a sheet marked its array formulas. Here every formula may give an array; other programs show braces
// around those from before arrays spilled, and look up in their marks how to calculate. A formula that stays what it
// was is marked as before, wherever it has moved.
import { addr, areaOf } from '../../../core/index.ts'
import { joined } from '../../../core/rects.ts'
import { isKept, keptFormula, mapAst, print } from '../../../parser/index.ts'
import type { Node, Rect } from '../../../types.ts'
import type { Cell } from '../../../workbook/cell.ts'
import { RectIndex } from '../../../workbook/dependencies.ts'
import type { Formula } from '../../../workbook/formula.ts'
import type { KeptSheetElement } from '../../../workbook/kept.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { fileFormula } from '../formula.ts'
import { encodeRange } from '../references.ts'
import type { ArrayFormula } from './cells.ts'

/** Kept marks of single cells, which some programs name as areas, and of an area that one formula fills. */
const MARKS = { old: 'arrays', long: 'arraysInFull', dynamic: 'dynamicArrays', area: 'arrayArea' } as const
type Mark = keyof typeof MARKS

/** Larger areas were not selected by people. */
const MOST_CELLS = 100_000

const ANY_CELL: Node = { t: 'name', name: '_' }

/** What a formula says, whichever cells it reads. */
const shapeOf = (tree: Node): string =>
  print(mapAst(isKept(tree) ? keptFormula(tree) : tree, node => (node.t === 'ref' ? ANY_CELL : null)))

/** The formula that was typed, without what cuts its result to the area that it had in its file. */
function withoutCut(tree: Node, shape: string): Node | null {
  if (shapeOf(tree) === shape) return tree
  const [inner] = tree.t === 'fn' && tree.name === 'TAKE' ? tree.args : []
  return inner && shapeOf(inner) === shape ? inner : null
}

/** Notes how the array formulas of a sheet that was read were marked; `typed` gives each as its file has it. */
export function keepArrays(
  sheet: Sheet,
  arrays: readonly ArrayFormula[],
  typed: ReadonlyMap<ArrayFormula, Node>,
): void {
  const shapes = new Map<Formula, string>()
  const groups = new Map<string, { mark: Mark; said: string; areas: Rect[] }>()
  for (const array of arrays) {
    const { r, c, area, isOld, isLong } = array
    const formula = sheet.getCell(r, c)?.formula
    const isSingle = areaOf(area) === 1
    if (!formula || (!isOld && !isSingle) || areaOf(area) > MOST_CELLS) continue
    // It is marked anyway.
    if (!isOld && fileFormula(formula.tree).array) continue
    const tree = typed.get(array)
    const said = tree ? shapeOf(tree) : (shapes.get(formula) ?? shapeOf(formula.tree))
    if (!tree) shapes.set(formula, said)
    const mark = tree || !isSingle ? 'area' : isOld ? (isLong ? 'long' : 'old') : 'dynamic'
    const key = `${mark} ${mark === 'area' ? `${r}:${c}` : ''} ${said}`
    const group = groups.get(key) ?? { mark, said, areas: [] }
    group.areas.push(area)
    groups.set(key, group)
  }
  if (groups.size === 0) return
  const elements = Array.from(groups.values(), ({ mark, said, areas }): KeptSheetElement => {
    return { name: MARKS[mark], element: { xml: '', rels: [] }, areas: [joined(areas)], said }
  })
  sheet.kept = { ...sheet.kept, elements: [...(sheet.kept?.elements ?? []), ...elements] }
}

interface MarkedArea extends Rect {
  mark: Mark
  said: string
}

/** How a formula is marked in the file that is written. */
export interface ArrayMark {
  /** The cells that it fills, as its file names them. */
  ref: string
  isDynamic: boolean
  tree: Node
}

/** The marks of a sheet that is written. */
export class KeptArrays {
  private readonly index = new RectIndex<MarkedArea>()
  private readonly shapes = new Map<Formula, string>()
  /** Cells that an area's first formula fills in the file, though they have formulas of their own here. */
  private readonly filled = new Set<number>()
  private readonly sheet: Sheet

  constructor(sheet: Sheet) {
    this.sheet = sheet
    for (const { name, areas, said = '' } of sheet.kept?.elements ?? []) {
      const mark = (Object.keys(MARKS) as Mark[]).find(own => MARKS[own] === name)
      for (const area of mark ? (areas[0] ?? []) : []) {
        if (area && (mark !== 'area' || this.isWhole(area, said))) this.index.add({ ...area, mark: mark!, said })
      }
    }
  }

  /** Whether all cells of an area still show what one formula gives; notes those that repeat it. */
  private isWhole({ r1, c1, r2, c2 }: Rect, said: string): boolean {
    const { sheet } = this
    const first = sheet.getCell(r1, c1)?.f
    if (!first || !withoutCut(first, said)) return false
    const text = print(first)
    const repeated: number[] = []
    for (let r = r1; r <= r2; r++) {
      for (let c = c1; c <= c2; c++) {
        const own = sheet.getCell(r, c)
        const owner = own?.formula ? own : sheet.spillCells.ownerAt(r, c)
        if (!owner?.f || (own?.hasInput && own !== owner) || print(owner.f) !== text) return false
        if (own?.formula && (r > r1 || c > c1)) repeated.push(own.key)
      }
    }
    for (const key of repeated) this.filled.add(key)
    return true
  }

  isFilled = ({ key }: Cell): boolean => this.filled.size > 0 && this.filled.has(key)

  /** The mark that the formula of a cell had; null where it had none, or is another one. */
  markOf({ r, c, f, formula }: Cell, spill: Rect | undefined): ArrayMark | null {
    if (this.index.size === 0 || !formula || !f) return null
    const found: MarkedArea[] = []
    const count = this.index.collectAt(r, c, found)
    if (count === 0) return null
    let shape = this.shapes.get(formula)
    if (shape === undefined) this.shapes.set(formula, (shape = shapeOf(formula.tree)))
    for (const { mark, said, r1, c1, r2, c2 } of found.slice(0, count)) {
      if (mark === 'area') {
        const tree = r === r1 && c === c1 ? withoutCut(f, said) : null
        if (tree) return { ref: encodeRange({ r1, c1, r2, c2 }), isDynamic: false, tree }
      } else if (said === shape && !spill) {
        const own = addr(r, c)
        return { ref: mark === 'long' ? `${own}:${own}` : own, isDynamic: mark === 'dynamic', tree: f }
      }
    }
    return null
  }
}
