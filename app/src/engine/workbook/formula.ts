// A formula as the cells of a column share it. Filled down a million rows it is one tree and a few
// entries in the dependency index; each cell only knows how far down it stands.
import { addr, MAX_ROWS } from '../core/index.ts'
import {
  isKept,
  isSameDown,
  mapRefs,
  print,
  printAs,
  refToString,
  sheetPrefix,
  shiftAst,
  someNode,
} from '../parser/index.ts'
import { srefToString, tableAt } from '../tables/index.ts'
import type { Node, RefNode } from '../types.ts'
import type { FormulaIndex } from './indexing.ts'
import type { Sheet } from './sheet.ts'

/** Stands around row numbers that change from cell to cell. No text of a workbook holds it. */
const MARK = '\uffff'

/** A reference with marks around its relative rows. */
function markedRef(node: RefNode): string {
  const { kind, r1, c1, r2, c2, ar1, ac1, ar2, ac2 } = node
  if (node.deleted || kind === 'cols') return refToString(node)
  const row = (r: number, fixed: boolean): string => (fixed ? `$${r + 1}` : MARK + (r + 1) + MARK)
  const end = (r: number, c: number, fixedRow: boolean, fixedCol: boolean): string =>
    (kind === 'rows' ? '' : addr(0, c, false, fixedCol).slice(0, -1)) + row(r, fixedRow)
  const first = sheetPrefix(node.sheet) + end(r1, c1, ar1, ac1)
  return kind === 'cell' ? first : `${first}:${end(r2, c2, ar2, ac2)}`
}
const MARKED = { ref: markedRef, sref: (node: Parameters<typeof srefToString>[0]) => srefToString(node, false) }

/** Its tree never changes: a formula that is rewritten is another one. */
export class Formula {
  readonly sheet: Sheet
  readonly c: number
  /** As the cell in row `r` reads it. */
  readonly tree: Node
  readonly r: number
  /** Texts, and between them the row numbers of `tree`'s text; null until it is needed. */
  private parts: readonly (string | number)[] | null = null
  /** The table around its cells, when it refers to that one without a name; undefined until it is needed. */
  private table: { name: string | undefined } | null | undefined = undefined
  /** The rows that it fits in; null until it is needed. */
  private rows: { lowest: number; highest: number } | null = null
  private savedAsShown: boolean | null = null
  private lastRow = -1
  private lastTree: Node | null = null
  /** One of its cells has had an array for a result, or one without room, and may have one again. */
  hasGivenArray = false
  /** What the dependency index knows about it; null when none of its cells is listed. */
  index: FormulaIndex | null = null

  constructor(sheet: Sheet, r: number, c: number, tree: Node) {
    this.sheet = sheet
    this.c = c
    this.r = r
    this.tree = tree
  }

  /** The tree as the cell in some row reads it. Asked twice in a row, it is the same one. */
  treeAt(r: number): Node {
    if (r === this.r) return this.tree
    if (this.lastRow !== r || !this.lastTree) {
      this.lastTree = shiftAst(this.tree, r - this.r, 0)
      this.lastRow = r
    }
    return this.lastTree
  }
  /** Whether a cell in some row can have it: all that it refers to is on the sheet, and in the table around it. */
  fitsAt(r: number): boolean {
    if (!this.rows) {
      let lowest = 0
      let highest = MAX_ROWS - 1
      mapRefs(this.tree, ref => {
        if (ref.deleted || ref.kind === 'cols') return ref
        for (const [row, fixed] of [[ref.r1, ref.ar1] as const, [ref.r2, ref.ar2] as const]) {
          if (fixed) continue
          lowest = Math.max(lowest, this.r - row)
          highest = Math.min(highest, this.r + MAX_ROWS - 1 - row)
        }
        return ref
      })
      this.rows = { lowest, highest }
    }
    return r >= this.rows.lowest && r <= this.rows.highest && this.isBoundAt(r)
  }
  /** Whether references without a table's name mean the same table in some row. */
  isBoundAt(r: number): boolean {
    const { ownTable } = this
    return ownTable === null || tableAt(this.sheet, r, this.c)?.name === ownTable
  }

  /** Whether a tree in some row is this formula. */
  isAt(r: number, tree: Node): boolean {
    return isSameDown(this.tree, tree, r - this.r)
  }

  private textParts(): readonly (string | number)[] {
    if (!this.parts) {
      const text = print(this.tree)
      const parts = text.includes(MARK) ? [text] : printAs(this.tree, MARKED).split(MARK)
      this.parts = parts.map((part, i) => (i % 2 === 0 ? part : Number(part)))
    }
    return this.parts
  }
  /** Whether saved records have the text that people see. */
  get isSavedAsShown(): boolean {
    this.savedAsShown ??= !someNode(this.tree, node => isKept(node) || (node.t === 'sref' && node.isBare === true))
    return this.savedAsShown
  }

  /** What stands in the cell of some row, "=" included. */
  inputAt(r: number): string {
    const down = r - this.r
    let text = '='
    for (const part of this.textParts()) text += typeof part === 'string' ? part : part + down
    return text
  }
  /** The table that references without a name mean; null when there are no such references. */
  private get ownTable(): string | undefined | null {
    if (this.table === undefined) {
      let table: { name: string | undefined } | null = null
      someNode(this.tree, node => {
        if (node.t === 'sref' && node.implicit) table = { name: node.table }
        return table !== null
      })
      this.table = table
    }
    return this.table === null ? null : this.table.name
  }
  /** Whether a typed text is this formula in some row. Quicker than parsing it. */
  isInputAt(r: number, input: string): boolean {
    if (isKept(this.tree) || !this.isBoundAt(r)) return false
    const down = r - this.r
    let at = 1
    for (const part of this.textParts()) {
      const text = typeof part === 'string' ? part : String(part + down)
      if (!input.startsWith(text, at)) return false
      at += text.length
    }
    return at === input.length
  }
}
