// Finds out what a formula reads, and lists it with the cells and rectangles it depends on.
import { areaOf, isErr, KEY, MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { MAX_NAME_DEPTH } from '../evaluate/context.ts'
import { FUNCS } from '../evaluate/registry.ts'
import { moveNameAst } from '../parser/index.ts'
import { resolveSref } from '../tables/index.ts'
import type { FunctionEntry, NameNode, Node, Rect, SheetRect } from '../types.ts'
import type { Cell } from './cell.ts'
import {
  addReader,
  type DependencyEntry,
  eachCellRead,
  eachReader,
  type Readers,
  removeReader,
} from './dependencies.ts'
import type { DefinedName } from './names.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

/** Rectangles of more cells are kept apart as large dependencies. */
const SMALL_DEP = 4000

/** What the walk over a formula finds. */
interface Reading {
  rects: SheetRect[]
  volatile: boolean | 'day'
  /** It refers to parts of tables. */
  srefs: boolean
  /** It calls SUBTOTAL or AGGREGATE. */
  subtotal: boolean
  /** It calls a function that is neither registered nor a defined name. */
  unknownCalls: boolean
}

/** Functions that read a value range in the shape of their criteria range: [value, criteria] arguments. */
const SHAPED_BY_CRITERIA: ReadonlyMap<string, readonly [number, number]> = new Map([
  ['SUMIF', [2, 0]],
  ['AVERAGEIF', [2, 0]],
  ['SUMIFS', [0, 1]],
  ['AVERAGEIFS', [0, 1]],
  ['MINIFS', [0, 1]],
  ['MAXIFS', [0, 1]],
])

/** What the variables of LET refer to, by lower-case name; null for parameters of LAMBDA, which may be anything. */
type Variables = ReadonlyMap<string, readonly SheetRect[] | null>

const NO_VARIABLES: Variables = new Map()

const LAST = { r2: MAX_ROWS - 1, c2: MAX_COLS - 1 }

/** The smallest rectangle around others of one sheet. */
const around = (rects: readonly SheetRect[]): Rect => ({
  r1: Math.min(...rects.map(rect => rect.r1)),
  c1: Math.min(...rects.map(rect => rect.c1)),
  r2: Math.max(...rects.map(rect => rect.r2)),
  c2: Math.max(...rects.map(rect => rect.c2)),
})

/** One rectangle per sheet in place of several. */
const joined = (rects: readonly SheetRect[]): SheetRect[] =>
  Array.from(new Set(rects.map(rect => rect.sheet)), sheet => ({
    sheet,
    ...around(rects.filter(rect => rect.sheet === sheet)),
  }))

/** Each rectangle once. */
function distinct(rects: readonly SheetRect[]): readonly SheetRect[] {
  if (rects.length < 2) return rects
  return [...new Map(rects.map(rect => [[rect.sheet.uid, rect.r1, rect.c1, rect.r2, rect.c2].join(), rect])).values()]
}

class Collector {
  readonly found: Reading = { rects: [], volatile: false, srefs: false, subtotal: false, unknownCalls: false }
  private readonly wb: Workbook
  private readonly host: Cell
  private variables = NO_VARIABLES
  /** What names refer to, by the sheet that they are seen from. */
  private names: Map<DefinedName, Map<Sheet, readonly SheetRect[]>> | null = null
  private nameDepth = 0
  /** Rises with every operand whose cells are known only when it is computed. */
  private unknown = 0
  /** Some rectangle begins or ends where only a parameter tells. */
  private openEnded = false

  constructor(wb: Workbook, host: Cell) {
    this.wb = wb
    this.host = host
  }

  /** What a formula on the host's sheet reads. */
  read(tree: Node): Reading {
    const { found, host } = this
    this.walk(tree, host.sheet)
    if (this.openEnded) found.rects = joined(found.rects).map(rect => ({ ...rect, ...LAST }))
    return found
  }

  /** Walks a tree; unqualified references are on `sheet`. */
  private walk(node: Node, sheet: Sheet): void {
    // Long chains of operators lean left: follow them down instead of nesting.
    let at: Node = node
    const rightSides: Node[] = []
    while (at.t === 'bin' && at.op !== ':') {
      rightSides.push(at.b)
      at = at.a
    }
    this.visit(at, sheet)
    for (let i = rightSides.length - 1; i >= 0; i--) this.walk(rightSides[i]!, sheet)
  }

  /** Walks a tree and gives what it added, and whether there may be more than that. */
  private reads(node: Node, sheet: Sheet): { rects: SheetRect[]; isKnown: boolean } {
    const { rects } = this.found
    const from = rects.length
    const { unknown } = this
    this.walk(node, sheet)
    return { rects: rects.slice(from), isKnown: unknown === this.unknown }
  }

  private visit(node: Node, sheet: Sheet): void {
    switch (node.t) {
      case 'ref': {
        const on = node.sheet === undefined ? sheet : this.wb.getSheet(node.sheet)
        if (on && !node.deleted) this.add(on, node.r1, node.c1, node.r2, node.c2)
        return
      }
      case 'sref': {
        this.found.srefs = true
        const area = resolveSref(this.wb, node, sheet, this.host.r, this.host.c)
        if (!isErr(area)) this.add(area.sheet, area.r1, area.c1, area.r2, area.c2)
        return
      }
      case 'name':
        this.name(node, sheet)
        return
      case 'fn':
        if (node.name === 'LET') this.let(node.args, sheet)
        else if (node.name === 'LAMBDA') this.lambda(node.args, sheet)
        else this.call(node.name, node.args, sheet)
        return
      case 'call':
        this.walk(node.fn, sheet)
        for (const arg of node.args) this.walk(arg, sheet)
        return
      case 'bin':
        this.join(node.a, node.b, sheet)
        return
      case 'spill':
        this.walk(node.a, sheet)
        this.unknown++
        return
      case 'neg':
      case 'at':
      case 'pct':
      case 'paren':
        this.walk(node.a, sheet)
    }
  }

  private add(sheet: Sheet, r1: number, c1: number, r2: number, c2: number): void {
    this.found.rects.push({
      sheet,
      r1: Math.min(r1, r2),
      c1: Math.min(c1, c2),
      r2: Math.max(r1, r2),
      c2: Math.max(c1, c2),
    })
  }

  /** "A1:INDEX(…)" reads whatever lies between its two ends. */
  private join(a: Node, b: Node, sheet: Sheet): void {
    const { rects } = this.found
    const from = rects.length
    const ends = [this.reads(a, sheet), this.reads(b, sheet)]
    const parts = joined(rects.splice(from))
    const isKnown = ends.every(end => end.isKnown)
    if (ends.some(end => !end.isKnown && end.rects.length === 0)) this.openEnded = true
    for (const part of parts) rects.push(isKnown ? part : { ...part, ...LAST })
  }

  private let(args: readonly Node[], sheet: Sheet): void {
    const outer = this.variables
    for (let i = 0; i + 1 < args.length; i += 2) {
      const name = args[i]!
      const { rects, isKnown } = this.reads(args[i + 1]!, sheet)
      if (name.t === 'name') {
        const value = isKnown ? distinct(rects) : null
        this.variables = new Map(this.variables).set(name.name.toLowerCase(), value)
      }
    }
    if (args.length % 2 === 1) this.walk(args.at(-1)!, sheet)
    this.variables = outer
  }

  private lambda(args: readonly Node[], sheet: Sheet): void {
    const outer = this.variables
    const parameters = args.slice(0, -1).flatMap(arg => (arg.t === 'name' ? [arg.name.toLowerCase()] : []))
    this.variables = new Map([...outer, ...parameters.map(name => [name, null] as const)])
    if (args.length > 0) this.walk(args.at(-1)!, sheet)
    this.variables = outer
  }

  private call(name: string, args: readonly Node[], sheet: Sheet): void {
    const { found } = this
    const registered = FUNCS.get(name)
    if (registered) {
      this.addVolatility(registered)
      if (name === 'SUBTOTAL' || name === 'AGGREGATE') found.subtotal = true
    } else if (!this.variables.has(name.toLowerCase())) {
      const defined = this.wb.getName(name, sheet)
      if (defined) this.follow(defined, sheet)
      else found.unknownCalls = true
    }
    const [valueArg, criteriaArg] = SHAPED_BY_CRITERIA.get(name) ?? []
    if (valueArg === undefined || criteriaArg === undefined) {
      for (const arg of args) this.walk(arg, sheet)
      return
    }
    const reads = args.map(arg => this.reads(arg, sheet))
    const values = reads[valueArg]
    const criteria = reads[criteriaArg]
    if (!values || !criteria) return
    if (!values.isKnown && values.rects.length === 0) this.openEnded = true
    const shape = values.isKnown && criteria.isKnown ? criteria.rects[0] : { r1: 0, c1: 0, ...LAST }
    if (!shape) return
    for (const rect of values.rects) {
      rect.r2 = Math.max(rect.r2, Math.min(LAST.r2, rect.r1 + shape.r2 - shape.r1))
      rect.c2 = Math.max(rect.c2, Math.min(LAST.c2, rect.c1 + shape.c2 - shape.c1))
    }
  }

  private addVolatility({ volatile = false }: FunctionEntry): void {
    if (volatile === true) this.found.volatile = true
    else this.found.volatile ||= volatile
  }

  /** Adds what a name stands for. One function may read more around it than another: each gets copies. */
  private addCopies(rects: readonly SheetRect[]): void {
    for (const rect of rects) this.found.rects.push({ ...rect })
  }

  private name(node: NameNode, sheet: Sheet): void {
    const variable = node.sheet === undefined ? this.variables.get(node.name.toLowerCase()) : undefined
    if (variable !== undefined) {
      if (variable) this.addCopies(variable)
      else this.unknown++
      return
    }
    const scope = node.sheet === undefined ? sheet : this.wb.getSheet(node.sheet)
    const defined = this.wb.getName(node.name, scope)
    if (defined) {
      this.follow(defined, defined.sheet ?? sheet)
      return
    }
    // A function handed over by name, as in MAP(A1:A3,OFFSET).
    const registered = FUNCS.get(node.name.toUpperCase())
    if (registered) this.addVolatility(registered)
  }

  /** Adds what a defined name reads, seen from a sheet. */
  private follow(defined: DefinedName, sheet: Sheet): void {
    this.names ??= new Map()
    let seen = this.names.get(defined)
    if (!seen) this.names.set(defined, (seen = new Map()))
    const known = seen.get(sheet)
    if (known) {
      this.addCopies(known)
      return
    }
    // What lies deeper is never evaluated.
    if (this.nameDepth > MAX_NAME_DEPTH) return
    // A function that calls itself reads nothing more that way.
    seen.set(sheet, [])
    const outer = this.variables
    this.variables = NO_VARIABLES
    this.nameDepth++
    const { rects } = this.reads(moveNameAst(defined.ast, this.host.r, this.host.c), sheet)
    this.nameDepth--
    this.variables = outer
    seen.set(
      sheet,
      distinct(rects).map(rect => ({ ...rect })),
    )
  }
}

/** What a formula reads, seen from a cell. */
function readingOf(wb: Workbook, tree: Node, host: Cell): Reading {
  return new Collector(wb, host).read(tree)
}

/** Lists a formula cell with everything it reads. */
export function indexCell(wb: Workbook, cell: Cell): void {
  if (!cell.f) return
  const reading = readingOf(wb, cell.f, cell)
  cell.order = ++wb.indexOrder
  cell.volatile = reading.volatile
  const deps: DependencyEntry[] = []
  for (const rect of reading.rects) {
    const { sheet, r1, c1, r2, c2 } = rect
    if (r1 === r2 && c1 === c2) {
      const key = KEY(r1, c1)
      sheet.depCells.set(key, addReader(sheet.depCells.get(key), cell))
      deps.push({ sheet, key })
    } else {
      const index = areaOf(rect) <= SMALL_DEP ? sheet.depRanges : sheet.bigDeps
      deps.push({ index, record: index.add(rect, cell) })
    }
  }
  cell.deps = deps
  if (reading.volatile) wb.volatileCells.add(cell)
  if (reading.srefs) wb.srefCells.add(cell)
  if (reading.subtotal) wb.subtotalCells.add(cell)
  if (reading.unknownCalls) wb.unknownCallCells.add(cell)
}

/** Takes a formula cell out of every list it is in. */
export function unindexCell(wb: Workbook, cell: Cell): void {
  if (!cell.deps) return
  for (const dep of cell.deps) {
    if ('index' in dep) {
      dep.index.remove(dep.record, cell)
      continue
    }
    const readers = dep.sheet.depCells.get(dep.key)
    const left = readers && removeReader(readers, cell)
    if (left) dep.sheet.depCells.set(dep.key, left)
    else dep.sheet.depCells.delete(dep.key)
  }
  cell.deps = null
  wb.volatileCells.delete(cell)
  wb.srefCells.delete(cell)
  wb.subtotalCells.delete(cell)
  wb.unknownCallCells.delete(cell)
}

/** Indexes every formula of the workbook again, and gives them all. */
export function indexAll(wb: Workbook): Cell[] {
  for (const sheet of wb.sheets) sheet.forgetReaders()
  wb.volatileCells.clear()
  wb.srefCells.clear()
  wb.subtotalCells.clear()
  wb.unknownCallCells.clear()
  const formulas: Cell[] = []
  wb.forEachFormula(cell => formulas.push(cell))
  for (const cell of formulas) {
    cell.deps = null
    indexCell(wb, cell)
  }
  wb.indexStale = false
  return formulas
}

/** Formulas anywhere that read a cell of a rectangle. */
export function formulasReading(sheet: Sheet, rect: Rect): Set<Cell> {
  if (sheet.wb.indexStale) indexAll(sheet.wb)
  const found = new Set<Cell>()
  const add = (readers: Readers): void => eachReader(readers, cell => found.add(cell))
  eachCellRead(sheet.depCells, rect, add)
  for (const index of [sheet.depRanges, sheet.bigDeps]) index.eachTouching(rect, ({ readers }) => add(readers))
  return found
}
