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

class Collector {
  readonly found: Reading = { rects: [], volatile: false, srefs: false, subtotal: false, unknownCalls: false }
  private readonly wb: Workbook
  private readonly host: Cell
  private readonly seenNames = new Set<DefinedName>()
  private nameDepth = 0

  constructor(wb: Workbook, host: Cell) {
    this.wb = wb
    this.host = host
  }

  /** Walks a tree; unqualified references are on `sheet`. */
  walk(node: Node, sheet: Sheet): void {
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
        this.call(node.name, node.args, sheet)
        return
      case 'call':
        this.walk(node.fn, sheet)
        for (const arg of node.args) this.walk(arg, sheet)
        return
      case 'bin':
        this.joined(node.a, node.b, sheet)
        return
      case 'neg':
      case 'at':
      case 'pct':
      case 'spill':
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
  private joined(a: Node, b: Node, sheet: Sheet): void {
    const { rects } = this.found
    const from = rects.length
    this.walk(a, sheet)
    this.walk(b, sheet)
    const parts = rects.splice(from)
    for (const on of new Set(parts.map(part => part.sheet))) {
      const there = parts.filter(part => part.sheet === on)
      rects.push({
        sheet: on,
        r1: Math.min(...there.map(part => part.r1)),
        c1: Math.min(...there.map(part => part.c1)),
        r2: Math.max(...there.map(part => part.r2)),
        c2: Math.max(...there.map(part => part.c2)),
      })
    }
  }

  private call(name: string, args: readonly Node[], sheet: Sheet): void {
    const { found } = this
    const registered = FUNCS.get(name)
    if (registered) {
      this.addVolatility(registered)
      if (name === 'SUBTOTAL' || name === 'AGGREGATE') found.subtotal = true
    } else {
      const defined = this.wb.getName(name, sheet)
      if (defined) this.follow(defined, sheet)
      else found.unknownCalls = true
    }
    const reads = args.map(arg => {
      const from = found.rects.length
      this.walk(arg, sheet)
      return found.rects.slice(from)
    })
    const [valueArg, criteriaArg] = SHAPED_BY_CRITERIA.get(name) ?? []
    const criteria = criteriaArg === undefined ? undefined : reads[criteriaArg]?.[0]
    if (!criteria || valueArg === undefined) return
    for (const values of reads[valueArg] ?? []) {
      values.r2 = Math.max(values.r2, Math.min(MAX_ROWS - 1, values.r1 + criteria.r2 - criteria.r1))
      values.c2 = Math.max(values.c2, Math.min(MAX_COLS - 1, values.c1 + criteria.c2 - criteria.c1))
    }
  }

  private addVolatility({ volatile = false }: FunctionEntry): void {
    if (volatile === true) this.found.volatile = true
    else this.found.volatile ||= volatile
  }

  private name(node: NameNode, sheet: Sheet): void {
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

  /** Walks a defined name's formula the first time it is met. */
  private follow(defined: DefinedName, sheet: Sheet): void {
    // A plain reference is added each time: one function may read more around it than another.
    if (this.seenNames.has(defined) && defined.ast.t !== 'ref') return
    this.seenNames.add(defined)
    // What lies deeper is never evaluated.
    if (this.nameDepth > MAX_NAME_DEPTH) return
    this.nameDepth++
    this.walk(moveNameAst(defined.ast, this.host.r, this.host.c), sheet)
    this.nameDepth--
  }
}

/** What a formula reads, seen from a cell. */
function readingOf(wb: Workbook, tree: Node, host: Cell): Reading {
  const collector = new Collector(wb, host)
  collector.walk(tree, host.sheet)
  return collector.found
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
