// What the rows of a list share goes on in new rows: formulas and formats. Below the last row that is all;
// between others, formulas that read the row above them have gone on reading the one that they read
// before, and are put right, too.
import { lowerBound } from '../core/filled-rows.ts'
import { MAX_ROWS, numbersFrom } from '../core/index.ts'
import { canGoOn, isSameDown, mapRefs, print, shiftAst, someNode } from '../parser/index.ts'
import { dataR1, dataR2 } from '../tables/index.ts'
import type { Node, Rect, RefNode, Table } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** New rows of a list, and its other rows around them. */
export interface NewRows {
  at: number
  count: number
  /** This many of the new rows, at their beginning, are headings of chapters and get no formulas. */
  headings?: number
  /** First and last row of the list, the new ones among them. */
  first: number
  last: number
  /** They were inserted: what stood there has moved down. */
  isInserted?: boolean
  /** The list is a table, whose windows over some records go on over as many. */
  isTable?: boolean
}

/** A formula as it stands in a row. */
export interface Known {
  r: number
  tree: Node
}

/** What a formula does, whatever it reads. */
export const shapeOf = (tree: Node): string =>
  print(mapRefs(tree, ref => (ref.kind === 'cols' ? ref : { ...ref, r1: 0, c1: 0, r2: 0, c2: 0, sheet: undefined })))

/** The formula of a cell, if other rows can have it. */
function treeIn(sheet: Sheet, r: number, c: number): Node | null {
  const tree = sheet.getCell(r, c)?.f
  return tree && canGoOn(tree) ? tree : null
}

/** The formulas nearest to the new rows: those above them first. */
function around(sheet: Sheet, { at, count, first, last, isTable }: NewRows, c: number): (Known | null)[] {
  const behind = at + count
  const isWithin = (r: number): boolean => r >= first && r <= last
  const near = [at - 1, at - 2, at - 3, behind + 1, behind + 2, behind].filter(isWithin)
  // A balance may begin otherwise there, or have a fee. Where people type, or leave most cells blank, they go on doing
  // so.
  const others = near.map(r => sheet.getCell(r, c)).filter(cell => !cell?.isFormula)
  const isCalculated = others.length <= 1 && !others[0]?.hasInput
  const further = isTable && isCalculated ? [at - 4, at - 5, behind + 3, behind + 4].filter(isWithin) : []
  return [...near, ...further].map(r => {
    const tree = treeIn(sheet, r, c)
    return tree && { r, tree }
  })
}

/** The formula of a column that rows beside new ones share, as one of them has it; null when there is none. */
export function sharedAround(sheet: Sheet, rows: NewRows, c: number): Known | null {
  const known = around(sheet, rows, c).filter(one => one !== null)
  // Beside inserted rows a formula that reads the next row still reads the one that was next.
  const passing = new Set(rows.isInserted ? known.filter(one => passesOver(one, rows)) : [])
  const isAlike = (one: Known, other: Known): boolean =>
    (!passing.has(other) && isSameDown(one.tree, other.tree, other.r - one.r)) ||
    (rows.isInserted === true && isPushedApart(one, other, rows))
  const isShared = (one: Known): boolean => {
    const alike = known.filter(other => other !== one && isAlike(one, other)).length + 1
    return !passing.has(one) && alike > 1 && alike * 2 > known.length
  }
  return known.find(isShared) ?? null
}

/** Whether a formula reads a single cell on the other side of new rows, which is further away than it was. */
const passesOver = ({ r, tree }: Known, { at, count }: NewRows): boolean =>
  someNode(tree, node => {
    if (node.t !== 'ref' || node.kind !== 'cell' || node.deleted || node.sheet !== undefined || node.ar1) return false
    return r < at ? node.r1 >= at + count : node.r1 < at
  })

/** Whether a formula reads nothing by its distance but its own row and those beside it. */
const readsBeside = (tree: Node, r: number): boolean => !readsWhere(tree, row => Math.abs(row - r) > 1)

/** The formula that the rows beside new ones share in a column, and that these lack; null without any. */
export function missingFormula(sheet: Sheet, rows: NewRows, c: number): Known | null {
  const isBeside = [rows.at - 1, rows.at + rows.count].some(r => treeIn(sheet, r, c) !== null)
  return isBeside && !sheet.getCell(rows.at, c)?.hasInput ? sharedAround(sheet, rows, c) : null
}

/** The formula of a column that others than formulas may stand in; null for a column without any. */
function commonIn(sheet: Sheet, rows: NewRows, c: number): Known | null {
  const shared = sharedAround(sheet, rows, c)
  if (shared) return shared
  const isNew = (r: number): boolean => r >= rows.at && r < rows.at + rows.count
  let single: Known | null = null
  for (let r = rows.at - 1; r >= rows.first; r--) {
    const tree = treeIn(sheet, r, c)
    if (!tree) continue
    if (single && isSameDown(tree, single.tree, single.r - r)) return single
    single ??= { r, tree }
  }
  for (let r = rows.at + rows.count; !single && r <= rows.last; r++) {
    const tree = isNew(r) ? null : treeIn(sheet, r, c)
    if (tree) single = { r, tree }
  }
  return single
}

/** How a formula of a row read before the new rows came, seen now: its references to rows further down have moved. */
function pushedApart(known: Known, r: number, { at, count }: NewRows): Node {
  const before = r < at ? r : r - count
  const moved = (row: number, isFixed: boolean): number => (!isFixed && row >= at ? row + count : row)
  return mapRefs(shiftAst(known.tree, before - known.r, 0), ref =>
    ref.deleted || ref.kind === 'cols' ? ref : { ...ref, r1: moved(ref.r1, ref.ar1), r2: moved(ref.r2, ref.ar2) },
  )
}

/** Whether a formula reads what another one of its column read there before the new rows came. */
function isPushedApart(known: Known, { r, tree }: Known, rows: NewRows): boolean {
  const isWindow = (node: Node): boolean =>
    node.t === 'ref' && node.kind === 'range' && !node.ar1 && !node.ar2 && node.r1 !== node.r2
  return !(rows.isTable && someNode(tree, isWindow)) && isSameDown(pushedApart(known, r, rows), tree, 0)
}

/** Whether a formula reads some rows by their distance. */
const readsWhere = (tree: Node, isMeant: (r: number) => boolean): boolean =>
  someNode(tree, node => node.t === 'ref' && node.kind !== 'cols' && !node.deleted && !node.ar1 && isMeant(node.r1))

/** A formula of one row as it reads the cells of another. */
export function inRow(tree: Node, from: number, to: number): Node {
  const moved = (r: number, isFixed: boolean): number => (!isFixed && r === from ? to : r)
  return mapRefs(tree, ref =>
    ref.deleted || ref.kind === 'cols' ? ref : { ...ref, r1: moved(ref.r1, ref.ar1), r2: moved(ref.r2, ref.ar2) },
  )
}

/**
 * Where a list ends there is nothing that a formula could go on from, as a balance does. So the outermost row that was
 * inserted above the first record begins as that record did, which goes on from the new ones now. The same below the
 * last record, where the newest is on top. True when the column is done, also where it began with a typed amount.
 */
function beginBeyond(sheet: Sheet, known: Known, rows: NewRows, c: number): boolean {
  const { at, count, headings = 0, first, last, isInserted } = rows
  const behind = at + count
  const isAbove = at === first && behind <= last
  if (headings > 0 || (isAbove ? !isInserted : behind <= last || at <= first)) return false
  const [edge, next, inner] = isAbove ? [at, behind, [at + 1, behind]] : [last, at - 1, [at - 1, last - 1]]
  const isOutside = (r: number): boolean => (isAbove ? r < edge : r > edge)
  if (!readsWhere(shiftAst(known.tree, edge - known.r, 0), isOutside)) return false
  const write = (r: number, tree: Node): void =>
    void sheet.wb.setFormulaAst(sheet, r, c, tree, { recalc: false, keepFormat: true })
  const opening = sheet.getCell(next, c)
  if (opening?.f) {
    const isAlike = isSameDown(known.tree, opening.f, next - known.r)
    if (isAlike || isPushedApart(known, { r: next, tree: opening.f }, rows)) return false
    // With the newest on top the last one may have a fee and go on from the next all the same.
    if (!isAbove && readsWhere(opening.f, r => r === next + 1)) return false
    // A record that was moved there from among the others still reads these: none may go on from it.
    const own = treeIn(sheet, edge, c)
    if (own && !readsBeside(own, edge)) return true
    if (!sheet.getCell(edge, c)?.hasInput) write(edge, inRow(opening.f, next, edge))
  } else if (opening?.hasInput) return true
  for (const r of numbersFrom(inner[0]!, inner[1]!)) {
    if (r === next || !sheet.getCell(r, c)?.hasInput) write(r, shiftAst(known.tree, r - known.r, 0))
  }
  return true
}

/**
 * Gives the blank cells of new rows in one column the formula that the rows around them share. With `isCalculated` the
 * column is known to have one, though some rows may have been typed over. The caller recalculates.
 */
export function continueFormula(sheet: Sheet, rows: NewRows, c: number, isCalculated = false): void {
  const known = isCalculated ? commonIn(sheet, rows, c) : sharedAround(sheet, rows, c)
  if (!known || beginBeyond(sheet, known, rows, c)) return
  const { at, count, headings = 0, first, last } = rows
  const write = (r: number): void =>
    void sheet.wb.setFormulaAst(sheet, r, c, shiftAst(known.tree, r - known.r, 0), { recalc: false, keepFormat: true })
  // The average of three days begins with the third one.
  const isBegun = (r: number): boolean =>
    refsOf(shiftAst(known.tree, r - known.r, 0)).every(
      ref => !ref.deleted && (ref.kind !== 'range' || ref.ar1 || ref.r1 >= first),
    )
  const isKept = rows.isTable === true && isBegun(known.r)
  for (let r = at + headings; r < at + count; r++) {
    if (!sheet.getCell(r, c)?.hasInput && (!isKept || isBegun(r))) write(r)
  }
  for (const r of [at - 1, at + count]) {
    const tree = r >= first && r <= last ? treeIn(sheet, r, c) : null
    if (!tree || isSameDown(known.tree, tree, r - known.r)) continue
    // The same quarter of last year is further away now.
    if (!readsBeside(known.tree, known.r)) continue
    if (isPushedApart(known, { r, tree }, rows)) write(r)
    else if (rows.isInserted) goOnByHand(sheet, known, { r, tree }, rows, c)
  }
}

/** The references of a formula, in order. */
export function refsOf(tree: Node): RefNode[] {
  const refs: RefNode[] = []
  mapRefs(tree, ref => {
    refs.push(ref)
    return ref
  })
  return refs
}

/**
 * Has a formula that was changed by hand, such as a balance with a fee, go on from new rows by
 * the cells that its list reads.
 */
function goOnByHand(sheet: Sheet, known: Known, { r, tree }: Known, rows: NewRows, c: number): void {
  const before = refsOf(pushedApart(known, r, rows))
  const now = refsOf(shiftAst(known.tree, r - known.r, 0))
  const isMoved = (ref: RefNode, i: number): boolean => ref.kind === 'cell' && ref.r1 !== now[i]!.r1
  const changed = mapRefs(
    tree,
    ref => now[before.findIndex((one, i) => isMoved(one, i) && isSameDown(one, ref, 0))] ?? ref,
  )
  if (isSameDown(changed, tree, 0)) return
  sheet.wb.setFormulaAst(sheet, r, c, changed, { recalc: false, keepFormat: true })
}

/** Whether a formula reads something in some rows alone, as one does that goes on from the row above. */
const readsWithin = (tree: Node, areMeant: (r1: number, r2: number) => boolean): boolean =>
  someNode(tree, node => node.t === 'ref' && node.kind !== 'cols' && !node.deleted && areMeant(node.r1, node.r2))

/** Whether a formula reads nothing but cells at some distance from its own. */
const isRelative = (tree: Node): boolean =>
  !someNode(tree, node => node.t === 'ref' && node.kind !== 'cols' && (node.ar1 || node.ar2))

/** Rows that follow one another in a list of rows, as first and last. */
function runsOf(rows: readonly number[]): [first: number, last: number][] {
  const runs: [number, number][] = []
  for (const r of rows) {
    const run = runs.at(-1)
    if (run?.[1] === r - 1) run[1] = r
    else runs.push([r, r])
  }
  return runs
}

/** A formula some of whose cells are gone, as it reads those of another row instead; `before` is what it was. */
function mended(now: Node, before: Node, r: number): Node {
  const refs = refsOf(before)
  let i = 0
  return mapRefs(now, ref => {
    const was = refs[i++]
    const isGone = ref.deleted && was?.kind === 'cell' && !was.deleted && !was.ar1
    return isGone ? { ...was, r1: r, r2: r } : ref
  })
}

/** The numbers that the single cells of a formula hold, in the order of its references; null for all others. */
const numbersRead = (sheet: Sheet, tree: Node): (number | null)[] =>
  refsOf(tree).map(({ sheet: other, kind, deleted, r1, c1 }) => {
    const value = other === undefined && kind === 'cell' && !deleted ? sheet.getValue(r1, c1) : null
    return typeof value === 'number' ? value : null
  })

/** A formula some of whose cells are gone, with the numbers that these held; null when one of them held none. */
function withNumbers(now: Node, numbers: readonly (number | null)[]): Node | null {
  let i = 0
  let isWhole = true
  const tree = mapRefs(now, ref => {
    const number = numbers[i++] ?? null
    if (!ref.deleted) return ref
    isWhole &&= number !== null
    return number === null ? ref : { t: 'num', v: Number(number.toPrecision(15)) }
  })
  return isWhole ? tree : null
}

/**
 * Call it before rows go, and what it returns when they are gone: formulas of a list that read one of them, as their
 * neighbours read theirs, read the row behind it now. At the end of the list they begin as the one did that was there.
 * All the rows are given in order, also those outside the list that go with its records.
 */
export function keepFormulas(
  sheet: Sheet,
  rows: readonly number[],
  { first, last, c1, c2 }: Pick<NewRows, 'first' | 'last'> & Pick<Rect, 'c1' | 'c2'>,
): () => void {
  const rowAfter = (r: number): number => r - lowerBound(rows, r)
  const areGone = (r1: number, r2: number): boolean =>
    rows[lowerBound(rows, r1)] === r1 && lowerBound(rows, r2 + 1) - lowerBound(rows, r1) === r2 - r1 + 1
  const within = (r: number, c: number): Node | null => (r >= first && r <= last ? treeIn(sheet, r, c) : null)
  const kept: { r: number; c: number; donor: number }[] = []
  const begun: { r: number; c: number; tree: Node | null }[] = []
  const byHand: { r: number; c: number; tree: Node; next: number }[] = []
  const carriedOver: { r: number; c: number; numbers: readonly (number | null)[] }[] = []
  /** Looks at the row beside some that go; `by` says on which side it stands. */
  const look = ([r1, r2]: readonly [number, number], c: number, by: 1 | -1): void => {
    const [at, near, far] = by > 0 ? [r2 + 1, r2, r1] : [r1 - 1, r1, r2]
    const tree = within(at, c)
    if (!tree) return
    const isAlike = (r: number): boolean => {
      const own = within(r, c)
      return own !== null && isSameDown(tree, own, r - at)
    }
    const r = rowAfter(at)
    const reads = readsWithin(tree, (from, to) => from >= r1 && to <= r2)
    const isEnd = far === (by > 0 ? first : last)
    // What was changed by hand, such as a balance with a fee, doesn't begin as the list does.
    const others = [at + by, at + 2 * by].filter(row => within(row, c) !== null)
    if (reads && isEnd && others.length === 2 && !others.some(isAlike)) return
    if (reads && isEnd && !isAlike(far)) {
      const opening = within(far, c)
      if (opening) begun.push({ r, c, tree: inRow(opening, far, r) })
      else if (!sheet.getCell(far, c)?.hasInput) begun.push({ r, c, tree: null })
      // After a typed opening balance, the one of the last record that goes is the next opening balance.
      else carriedOver.push({ r, c, numbers: numbersRead(sheet, tree) })
      return
    }
    if (!reads) return
    const donor = [at + by, far - by].find(row => isAlike(row) && !readsWithin(within(row, c)!, areGone))
    if (donor !== undefined) kept.push({ r, c, donor: rowAfter(donor) })
    else if (!isEnd && isAlike(near) && isRelative(tree)) begun.push({ r, c, tree: shiftAst(tree, r - at, 0) })
    else if (!isEnd && readsWithin(within(near, c) ?? tree, row => row === near - by)) {
      byHand.push({ r, c, tree, next: rowAfter(far - by) })
    }
  }
  for (const run of runsOf(rows.slice(lowerBound(rows, first), lowerBound(rows, last + 1)))) {
    for (let c = c1; c <= c2; c++) for (const by of [1, -1] as const) look(run, c, by)
  }
  return () => {
    for (const { r, c, tree } of begun) {
      if (tree) sheet.wb.setFormulaAst(sheet, r, c, tree, { recalc: false, keepFormat: true })
      else sheet.wb.setInput(sheet, r, c, null, { recalc: false })
    }
    for (const { r, c, numbers } of carriedOver) {
      const now = treeIn(sheet, r, c)
      const tree = now && withNumbers(now, numbers)
      if (tree && tree !== now) sheet.wb.setFormulaAst(sheet, r, c, tree, { recalc: false, keepFormat: true })
    }
    for (const { r, c, tree, next } of byHand) {
      const now = treeIn(sheet, r, c)
      if (now) sheet.wb.setFormulaAst(sheet, r, c, mended(now, tree, next), { recalc: false, keepFormat: true })
    }
    for (const { r, c, donor } of kept) {
      const tree = treeIn(sheet, donor, c)
      const now = treeIn(sheet, r, c)
      if (!tree || !now || isSameDown(tree, now, r - donor)) continue
      sheet.wb.setFormulaAst(sheet, r, c, shiftAst(tree, r - donor, 0), { recalc: false, keepFormat: true })
    }
  }
}

/**
 * Call it before blank rows right below the last record of a list go, and what it returns when they are gone: a formula
 * there that reads the row below its own, as those above it do, reads the one that is below it then.
 */
export function keepLast(sheet: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): () => void {
  const alike = numbersFrom(c1, c2).filter(c => {
    const [above, own] = [r2 - 1, r2].map(r => (r >= r1 ? treeIn(sheet, r, c) : null))
    return above && own && isSameDown(above, own, 1)
  })
  return () => {
    for (const c of alike) {
      const [above, own] = [treeIn(sheet, r2 - 1, c), treeIn(sheet, r2, c)]
      if (!above || (own && isSameDown(above, own, 1))) continue
      sheet.wb.setFormulaAst(sheet, r2, c, shiftAst(above, 1, 0), { recalc: false, keepFormat: true })
    }
  }
}

// ---- tables ----

/**
 * The same for whole rows of the sheet, given in order: tables that lose some records there keep their formulas. Other
 * lists break, as formulas do whose cells go.
 */
export function keepTableFormulas(sheet: Sheet, rows: readonly number[]): () => void {
  const kept = sheet.tables.flatMap(table => {
    const [first, last] = [dataR1(table), dataR2(table)]
    const gone = lowerBound(rows, last + 1) - lowerBound(rows, first)
    const losesHeadings = table.header && rows[lowerBound(rows, table.r1)] === table.r1
    const isSome = gone > 0 && gone <= last - first && !losesHeadings
    return isSome ? [keepFormulas(sheet, rows, { first, last, c1: table.c1, c2: table.c2 })] : []
  })
  return () => {
    for (const close of kept) close()
  }
}

/** The formula of a calculated column as its first record has it, or would have it; null without any. */
export function calculatedFormula(sheet: Sheet, table: Table, i: number): Node | null {
  const [first, last] = [dataR1(table), dataR2(table)]
  const known = commonIn(sheet, { at: last + 1, count: 0, first, last }, table.c1 + i)
  return known && shiftAst(known.tree, first - known.r, 0)
}

/** Whether a formula in some row reads other records by their distance, or all up to its own or from it on. */
export const readsOthers = ({ r, tree }: Known, { c1, c2 }: Pick<Table, 'c1' | 'c2'>): boolean =>
  someNode(tree, node => {
    if (node.t !== 'ref' || node.deleted || node.kind === 'cols' || node.sheet !== undefined) return false
    const { ar1, ar2, r1, r2 } = node
    const isElsewhere = (!ar1 && r1 !== r) || (!ar2 && r2 !== r) || ar1 !== ar2
    return isElsewhere && node.c1 >= c1 && node.c2 <= c2
  })

/** What the records of a table calculate in a column, as one of them has it; null where people type. */
export function columnFormula(sheet: Sheet, table: Table, i: number): Known | null {
  const [first, last] = [dataR1(table), dataR2(table)]
  const rows = { at: last + 1, count: 0, first, last, isTable: true }
  return (table.columns[i]!.calc ? commonIn : sharedAround)(sheet, rows, table.c1 + i)
}

/**
 * What each record of a table calculates, by column, as the first one has it or would have it. Null where people type,
 * and where the first record begins otherwise than the others go on.
 */
export function openingFormulas(sheet: Sheet, table: Table): (Node | null)[] {
  const [first, last] = [dataR1(table), dataR2(table)]
  const rows = { at: last + 1, count: 0, first, last }
  return table.columns.map(({ calc }, i) => {
    const c = table.c1 + i
    const known = calc || first === last ? commonIn(sheet, rows, c) : sharedAround(sheet, rows, c)
    if (!known) return null
    const own = treeIn(sheet, first, c)
    if (own) return isSameDown(own, known.tree, known.r - first) ? own : null
    const tree = shiftAst(known.tree, first - known.r, 0)
    return readsWhere(tree, r => r < first) ? null : tree
  })
}

/**
 * Leaves one row of a table that is about to lose all its records with nothing but their formulas. Call what it returns
 * when the records are gone: formulas that read some of them by their distance do so again.
 */
export function beginAnew(sheet: Sheet, table: Table, r: number, formulas: readonly (Node | null)[]): () => void {
  const { wb } = sheet
  const first = dataR1(table)
  const write = (row: number, i: number, tree: Node): void =>
    void wb.setFormulaAst(sheet, row, table.c1 + i, shiftAst(tree, row - first, 0), { recalc: false, keepFormat: true })
  for (const [i, tree] of formulas.entries()) {
    if (tree) write(r, i, tree)
    else if (sheet.getCell(r, table.c1 + i)) wb.setInput(sheet, r, table.c1 + i, null, { recalc: false })
  }
  const isBroken = (tree: Node): boolean => someNode(tree, node => node.t === 'ref' && node.deleted === true)
  return () => {
    for (const [i, tree] of formulas.entries()) {
      const now = tree && treeIn(sheet, dataR1(table), table.c1 + i)
      if (now && isBroken(now) && !isBroken(tree)) write(dataR1(table), i, tree)
    }
  }
}

/**
 * Gives the blank cells of new records, which may have been inserted, the formulas of the table's calculated columns.
 */
export function fillRecords(sheet: Sheet, table: Table, r: number, count: number, isInserted = false): void {
  const [first, last] = [dataR1(table), dataR2(table)]
  const isSecond = last - first + 1 - count === 1
  for (const [i, { calc }] of table.columns.entries()) {
    continueFormula(
      sheet,
      { at: r, count, first, last, isInserted, isTable: true },
      table.c1 + i,
      calc === true || isSecond,
    )
  }
}

/** Gives rows below a table the formats that its last rows share, before something is written there. */
export function continueFormats(sheet: Sheet, table: Table, rows = 1): void {
  const { c1, c2 } = table
  const last = dataR2(table)
  for (let c = c1; c <= c2; c++) {
    const style = sheet.getCell(last, c)?.style
    const isShared = last === dataR1(table) || sheet.getCell(last - 1, c)?.style === style
    if (!style || !isShared) continue
    for (let r = last + 1; r <= last + rows; r++) {
      if (!sheet.getCell(r, c)?.style) sheet.wb.setStyleObj(sheet, r, c, style)
    }
  }
}

/** A formula with the lists that it reads taken to the end of the sheet, whatever rows they have. */
const readingAll = (tree: Node): Node =>
  mapRefs(tree, ref => (ref.deleted || ref.r1 === ref.r2 ? ref : { ...ref, r1: 0, r2: MAX_ROWS - 1 }))

/**
 * Records that were moved into a table, or within it, still read the list as far as it went for them
 * before: their rank or their share would be that of another place. They get the formulas of its columns
 * again, where nothing else differs.
 */
export function settleRecords(sheet: Sheet, { r1, c1, r2, c2 }: Rect): void {
  const table = sheet.tables.find(t => t.c1 >= c1 && t.c2 <= c2 && r1 >= dataR1(t) && r2 <= dataR2(t))
  if (!table) return
  const rows = { at: r1, count: r2 - r1 + 1, first: dataR1(table), last: dataR2(table) }
  for (let c = table.c1; c <= table.c2; c++) {
    const known = sharedAround(sheet, rows, c)
    for (let r = r1; known && r <= r2; r++) {
      const tree = treeIn(sheet, r, c)
      if (!tree || isSameDown(known.tree, tree, r - known.r)) continue
      const usual = shiftAst(known.tree, r - known.r, 0)
      if (!isSameDown(readingAll(usual), readingAll(tree), 0)) continue
      sheet.wb.setFormulaAst(sheet, r, c, usual, { recalc: false, keepFormat: true })
    }
  }
}
