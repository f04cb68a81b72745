// What a workbook knows of the others whose cells it reads: the values that came with its file, or those of the last
// update. Formulas that read them are worked out with these when cells change here.
import { addr, areaOf, ERR, ERROR_CODES, isErr, KC, KEY, KR, Matrix, numbersFrom, parseAddr } from '../core/index.ts'
import { joined, WHOLE_SHEET } from '../core/rects.ts'
import { isSameNumber } from '../core/same-numbers.ts'
import { escText, kid, kids, parse, tag, textOf, unx, type XmlNode } from '../core/xml.ts'
import { evaluate, FUNCS, finalize } from '../evaluate/index.ts'
import {
  following,
  follows,
  inOrder,
  isElsewhere,
  isKept,
  keptFormula,
  keptValue,
  readingOf,
  someNode,
} from '../parser/index.ts'
import type { CellValue, EvalContext, NameNode, Node, Rect, RefNode, Value } from '../types.ts'
import type { Cell } from './cell.ts'
import { rectsRead } from './indexing.ts'
import type { LinkRecord } from './records.ts'
import type { Sheet } from './sheet.ts'
import { Workbook } from './workbook.ts'

// ---- what is known ----

const NOT_CALCULATED = { recalc: false, keepFormat: true }

function knownValue({ attrs, children }: XmlNode): CellValue {
  const text = children.map(textOf).join('')
  switch (attrs.get('t')) {
    case 'b':
      return text === '1' || text === 'true'
    case 'e':
      return ERROR_CODES.get(text.toUpperCase()) ?? ERR.VALUE
    case 'str':
      return unx(text)
    default:
      return text.trim() === '' || !Number.isFinite(Number(text)) ? null : Number(text)
  }
}

/** A workbook of the values that a part holds of another one. Sheets of which it holds none aren't there. */
function sourceFrom(xml: string, names: readonly string[]): Workbook {
  const wb = new Workbook()
  wb.sheets = []
  const root = parse(xml)
  const book = root.name === 'externalBook' ? root : kid(root, 'externalBook')
  wb.batch(() => {
    for (const data of kids(kid(book ?? root, 'sheetDataSet') ?? root, 'sheetData')) {
      const name = names[Number(data.attrs.get('sheetId'))]
      const cells = kids(data, 'row').flatMap(row => kids(row, 'cell'))
      if (name === undefined || cells.length === 0 || wb.getSheet(name)) continue
      const sheet = wb.addSheet()
      sheet.name = name
      for (const cell of cells) {
        const at = parseAddr(cell.attrs.get('r') ?? '')
        const value = at && knownValue(cell)
        if (at && value !== null) wb.setValue(sheet, at.r, at.c, value, NOT_CALCULATED)
      }
    }
  })
  return wb
}

interface Known {
  text: string
  source: Workbook
}
/** By the workbook and the number of the other one. */
const lastKnown = new WeakMap<Workbook, Map<number, Known>>()

/** What a workbook knows of the one that its formulas call by a number; null when that is nothing. */
export function knownSource(wb: Workbook, n: number): Workbook | null {
  const link = wb.props.links?.find(link => link.n === n)
  const text = link?.values ?? wb.kept?.links[n - 1]?.text
  if (!link || text === undefined) return null
  let known = lastKnown.get(wb)
  if (!known) lastKnown.set(wb, (known = new Map()))
  const last = known.get(n)
  if (last?.text === text) return last.source
  const source = sourceFrom(text, link.sheets)
  known.set(n, { text, source })
  return source
}

// ---- formulas over it ----

/** The workbooks that formulas call by numbers. */
export type Sources = (n: number) => Workbook | null

const sheetElsewhere = (name: string, sourceOf: Sources): Sheet | null => {
  const end = name.indexOf(']')
  return sourceOf(Number(name.slice(1, end)))?.getSheet(name.slice(end + 1)) ?? null
}

/** A workbook in whose formulas [1]Prices!A1 is a cell of the other one that is called by the number 1. */
function joinedTo(wb: Workbook, sourceOf: Sources): Workbook {
  const getSheet = (name: string | Sheet): Sheet | null =>
    typeof name === 'string' && isElsewhere(name) ? sheetElsewhere(name, sourceOf) : wb.getSheet(name)
  return Object.create(wb, { getSheet: { value: getSheet } }) as Workbook
}

/** Nodes of a formula, and of the formulas of names that it goes by, that name a part of another workbook. */
export function partsElsewhere(
  wb: Workbook,
  formula: Node,
  sheet: Sheet,
  seen = new Set<string>(),
): (RefNode | NameNode)[] {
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

/** Whether a formula can be worked out: it can be parsed, its functions are known, and so is every sheet elsewhere. */
export function isReadable(wb: Workbook, formula: Node, parts: readonly (RefNode | NameNode)[], of: Sources): boolean {
  const isUnknown = (node: Node): boolean => node.t === 'fn' && !FUNCS.has(node.name) && !wb.getName(node.name)
  const isThere = (part: RefNode | NameNode): boolean => part.t === 'ref' && sheetElsewhere(part.sheet!, of) !== null
  return formula.t !== 'str' && parts.every(isThere) && !someNode(formula, isUnknown)
}

/** The value of such a formula, in the shape that it is kept in: an array where it fills several cells. */
export function workOut(call: Node, ctx: EvalContext, sourceOf: Sources): CellValue | Matrix {
  const result = finalize(evaluate(keptFormula(call), { ...ctx, wb: joinedTo(ctx.wb, sourceOf) }))
  return result instanceof Matrix && keptValue(call)?.t !== 'arr' ? (result.get(0, 0) as CellValue) : result
}

/** A value as formulas are kept with it. */
export const rowsOf = (value: CellValue | Matrix): CellValue | CellValue[][] =>
  value instanceof Matrix
    ? Array.from({ length: value.rows }, (_, r) =>
        Array.from({ length: value.cols }, (__, c) => value.get(r, c) as CellValue),
      )
    : value

// ---- following cells ----

/** What these find may stand in cells that were not looked at before. */
const FINDING_ANY: ReadonlySet<string> = new Set(['OFFSET', 'INDIRECT'])
/** Whether all that a formula may ever read elsewhere is known once its result is. */
export const readsFixedCells = (formula: Node): boolean =>
  !someNode(formula, node => node.t === 'fn' && FINDING_ANY.has(node.name))

const isSame = (a: CellValue, b: CellValue): boolean =>
  typeof a === 'number' && typeof b === 'number' ? isSameNumber(a, b) : (a ?? '') === (b ?? '')

/** The values of single cells here that a formula reads. */
const valuesHere = (cell: Cell): CellValue[] =>
  rectsRead(cell).flatMap(rect => (areaOf(rect) === 1 ? [rect.sheet.getValue(rect.r1, rect.c1)] : []))
const isBlank = (value: CellValue): boolean => value === null
/** Whether a result is none, as in the rows of a form that were not filled in. */
const isNone = (result: Value): boolean => result === null || result === '' || isErr(result)

/**
 * Whether what is known of the other workbooks gives the result that a formula shows. Where blank cells leave it
 * without one, programs may differ in what they show instead.
 */
function isProven(cell: Cell, sourceOf: Sources): boolean {
  const { sheet, r, c, f } = cell
  const { wb } = sheet
  const formula = keptFormula(f!)
  const parts = partsElsewhere(wb, formula, sheet)
  if (parts.length === 0 || !readsFixedCells(formula) || !isReadable(wb, formula, parts, sourceOf)) return false
  const result = workOut(f!, wb.ctxFor(cell), sourceOf)
  if (!(result instanceof Matrix)) {
    const shown = sheet.getValue(r, c)
    return isSame(result, shown) || (isNone(shown) && valuesHere(cell).some(isBlank))
  }
  return result.data.every((row, i) => row.every((v, j) => isSame(v as CellValue, sheet.getValue(r + i, c + j))))
}

/**
 * Has the formulas of a workbook that was just loaded follow its cells from now on, those whose results come out of the
 * known values of the other workbooks. Any other one keeps its saved value.
 */
export function followKnown(wb: Workbook): void {
  if (!wb.kept?.links.length) return
  const sourceOf: Sources = n => knownSource(wb, n)
  const proven: Cell[] = []
  wb.forEachFormula(cell => {
    if (isKept(cell.f) && !follows(cell.f!) && isProven(cell, sourceOf)) proven.push(cell)
  })
  for (const cell of proven) {
    wb.rewriteFormula(cell, following(cell.f!, 0))
    // It has its result already.
    cell.dirty = false
  }
}

/** What opening says of such formulas. */
export const KNOWN_VALUES =
  'Formulas that read other workbooks calculate with the values that those had when this one was saved. To read them again, choose Data → Edit Links → Update Values.'

/** Whether all formulas that the program can't calculate by itself follow cells. */
export function allFollow(wb: Workbook): boolean {
  let isAll = true
  wb.forEachFormula(({ f }) => {
    if (isAll && isKept(f) && !follows(f!)) isAll = false
  })
  return isAll
}

/**
 * The result of a formula that follows cells; undefined where it can't be told: what it reads isn't known, or what it
 * looks for isn't among the values that came with the file, which may not be all that the other workbook has.
 */
export function followed(call: Node, ctx: EvalContext, before: Value): Value {
  const formula = keptFormula(call)
  const sourceOf: Sources = n => knownSource(ctx.sheet.wb, n)
  if (!isReadable(ctx.wb, formula, partsElsewhere(ctx.wb, formula, ctx.sheet), sourceOf)) return undefined
  const cell = ctx.sheet.getCell(ctx.row ?? -1, ctx.col ?? -1)
  const here = cell && cell.result !== null && isNone(before) ? valuesHere(cell) : []
  // Nothing was filled in yet.
  if (here.length > 0 && here.every(isBlank)) return before
  const result = workOut(call, ctx, sourceOf)
  if (result !== ERR.NA || readingOf(call) !== 0 || isErr(before)) return result
  // A blank cell, or an error in one, explains it.
  return cell && valuesHere(cell).some(value => isBlank(value) || isErr(value)) ? result : undefined
}

/**
 * Whether a copy of a formula that follows cells can do the same, although it may read other cells elsewhere: these
 * must be known, and of areas the rows be those of the first one.
 */
export function canFollow(call: Node, sheet: Sheet): boolean {
  const { wb } = sheet
  const sourceOf: Sources = n => knownSource(wb, n)
  const isKnown = (ref: RefNode | NameNode): boolean => {
    const from = ref.t === 'ref' && !ref.deleted && sheetElsewhere(ref.sheet!, sourceOf)
    if (!from || ref.t !== 'ref') return false
    const { kind, r1, c1, c2, ar1, ar2 } = inOrder(ref)
    if (kind === 'cell') return from.getValue(r1, c1) !== null
    const hasRows = kind === 'cols' || (kind === 'range' && ar1 && ar2)
    return hasRows && numbersFrom(c1, c2).every(c => from.filled().column(c).length > 0)
  }
  return partsElsewhere(wb, keptFormula(call), sheet).every(isKnown)
}

// ---- after an update ----

function cellXml(key: number, value: CellValue): string {
  const r = addr(KR(key), KC(key))
  if (typeof value === 'number') return tag('cell', { r }, tag('v', {}, String(value)))
  if (typeof value === 'boolean') return tag('cell', { r, t: 'b' }, tag('v', {}, value ? '1' : '0'))
  if (isErr(value)) return tag('cell', { r, t: 'e' }, tag('v', {}, value.code))
  return tag('cell', { r, t: 'str' }, tag('v', { 'xml:space': 'preserve' }, escText(value ?? '')))
}

function sheetXml(sheetId: number, cells: ReadonlyMap<number, CellValue>): string {
  const sorted = [...cells].sort(([a], [b]) => a - b)
  const rows = Map.groupBy(sorted, ([key]) => KR(key))
  const texts = Array.from(rows, ([r, row]) =>
    tag('row', { r: String(r + 1) }, row.map(([key, value]) => cellXml(key, value)).join('')),
  )
  return tag('sheetData', { sheetId: String(sheetId) }, texts.join(''))
}

/**
 * Remembers what another workbook holds now: the cells that were known before, and all that formulas read by these
 * references. Of sheets that it lacks, what was known stays.
 */
export function rememberSource(wb: Workbook, link: LinkRecord, source: Workbook, refs: readonly RefNode[]): void {
  const { n = 0, sheets } = link
  const before = knownSource(wb, n)
  const texts = sheets.map((name, i) => {
    const known = before?.getSheet(name)
    const sheet = source.getSheet(name)
    const cells = new Map<number, CellValue>()
    const add = (from: Sheet, rect: Rect): void => {
      for (const [r, c, value] of from.iterValues(rect)) cells.set(KEY(r, c), value)
    }
    if (!sheet && known) add(known, WHOLE_SHEET)
    if (sheet && known) for (const [r, c] of known.iterValues(WHOLE_SHEET)) add(sheet, { r1: r, c1: c, r2: r, c2: c })
    const own = refs.filter(ref => ref.sheet!.toLowerCase() === `[${n}]${name}`.toLowerCase())
    if (sheet) for (const rect of joined(own)) add(sheet, rect)
    return cells.size > 0 ? sheetXml(i, cells) : ''
  })
  link.values = tag('sheetDataSet', {}, texts.join(''))
}
