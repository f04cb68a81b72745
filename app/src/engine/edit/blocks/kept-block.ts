// A copied block that is kept for long: cells as undo keeps them, in lists that share formulas and formats, so that
// copying a large block is quick and keeping some of them takes little memory.
import { KEY } from '../../core/index.ts'
import { contains } from '../../core/rects.ts'
import { CellContext, evaluate, finalize } from '../../evaluate/index.ts'
import { isKept } from '../../parser/index.ts'
import { type CopiedRules, readRules } from '../../rules/copying.ts'
import { cellsIn, type SavedCells, saveCells } from '../../snapshot/cells.ts'
import type { CellValue, Node, Rect, Style } from '../../types.ts'
import { Formula } from '../../workbook/formula.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { hidesFormula } from '../locked.ts'
import { keysIn } from './beside.ts'
import { BLANK, type Contents, copiedFrom } from './contents.ts'
import { type Block, readAround } from './paste.ts'

/** Larger blocks are not kept. */
export const MOST_KEPT = 200_000

export class KeptBlock {
  readonly rect: Rect
  private readonly sheet: Sheet
  private readonly cells: SavedCells
  /** What shows or has something without being typed: results of arrays and of secret formulas, notes and links. */
  private readonly others: readonly Contents[]
  private readonly merges: readonly Rect[]
  private readonly rules: CopiedRules
  private readonly around: ReturnType<typeof readAround>
  private readonly rowStyles: ReadonlyMap<number, Style>
  private readonly colStyles: ReadonlyMap<number, Style>
  private readonly allStyle: Style | undefined

  constructor(sheet: Sheet, rect: Rect) {
    const beside = [sheet.spillCells, sheet.comments, sheet.links].flatMap(map => keysIn(map, rect))
    const secret = sheet.protection ? cellsIn(sheet, rect).filter(({ f, r, c }) => f && hidesFormula(sheet, r, c)) : []
    this.sheet = sheet
    this.rect = { ...rect }
    this.cells = saveCells(sheet, [rect])
    this.others = [...new Set([...beside, ...secret.map(({ key }) => key)])].map(copiedFrom(sheet, rect))
    this.merges = sheet.merges.filter(area => contains(rect, area)).map(area => ({ ...area }))
    this.rules = readRules(sheet, rect)
    this.around = readAround(sheet, rect)
    this.rowStyles = new Map([...sheet.rowStyles].filter(([r]) => r >= rect.r1 && r <= rect.r2))
    this.colStyles = new Map([...sheet.colStyles].filter(([c]) => c >= rect.c1 && c <= rect.c2))
    this.allStyle = sheet.allStyle
  }

  private layerAt(r: number, c: number): Style | undefined {
    return this.rowStyles.get(r) ?? this.colStyles.get(c) ?? this.allStyle
  }
  /** The value of a formula that only keeps it. */
  private keptValue(tree: Node, r: number, c: number): CellValue {
    const value = finalize(evaluate(tree, new CellContext(this.sheet.wb, this.sheet, r, c)))
    const first = typeof value === 'object' && value && 'get' in value ? value.get(0, 0) : value
    return finalize(first) as CellValue
  }

  /** The block as it is pasted. */
  get block(): Block {
    const { rect, sheet, merges, rules, around } = this
    const found = new Map<number, Contents>()
    if (this.allStyle || this.rowStyles.size + this.colStyles.size > 0) {
      for (let r = rect.r1; r <= rect.r2; r++) {
        for (let c = rect.c1; c <= rect.c2; c++) {
          const style = this.layerAt(r, c)
          if (style) found.set(KEY(r, c), { ...BLANK, r, c, style })
        }
      }
    }
    for (const { rows, cols, contents, typed, styles } of this.cells) {
      for (const [i, r] of rows.entries()) {
        const c = cols[i]!
        const content = contents[i]!
        const f = content instanceof Formula ? content.treeAt(r) : null
        const value = content instanceof Formula ? (isKept(f) ? this.keptValue(f!, r, c) : null) : content
        found.set(KEY(r, c), { ...BLANK, r, c, f, input: typed[i]!, value, style: styles[i] ?? this.layerAt(r, c) })
      }
    }
    for (const cell of this.others) found.set(KEY(cell.r, cell.c), cell)
    return { sheet, rect, cells: [...found.values()], merges, colWidths: new Map(), rules, ...around }
  }
}
