// The number formats of a formula's result, column by column, told from its functions and operators and from the
// formats of the cells that it takes its values from.
import { isErr, RangeRef, toNum } from '../core/index.ts'
import { CellContext, deref1, evaluate } from '../evaluate/index.ts'
import { formatOfOperation, kindOfFormat, showsDays, showsTimes, summaryFormat, withDecimals } from '../format/index.ts'
import { type BinaryNode, isComparison, moveNameAst } from '../parser/index.ts'
import { resolveSref } from '../tables/index.ts'
import type { NameNode, Node, SheetRect } from '../types.ts'
import {
  atColumn,
  common,
  type Formats,
  formatAt,
  formatOfAll,
  formatOfAny,
  formatsOfCells,
  GENERAL,
  MOST_COLUMNS,
  PLAIN,
  withNear,
} from './formats-of-cells.ts'
import { cellsMeant, sheetOf } from './formula-references.ts'
import type { Sheet } from './sheet.ts'

/** Where a formula stands, and what is known there. */
export interface Place {
  sheet: Sheet
  r: number
  c: number
  /** Formats of LET's names, in small letters. */
  names: ReadonlyMap<string, Formats>
  /** Names of names of … */
  depth: number
  /** The cell that a look-up finds right now may be asked, not only the column that it looks in. */
  looksUp: boolean
}

const MOST_DEPTH = 20

// ---- functions ----

type Rule = (args: readonly Node[], place: Place) => Formats

/** Column by column the format of what comes from any of some results. */
function anyOf(results: readonly Formats[]): Formats {
  const width = Math.max(1, ...results.map(formats => formats.length))
  return Array.from({ length: width }, (_, i) => formatOfAny(results.map(formats => atColumn(formats, i))))
}

/**
 * The format of values that come to stand in one column. One that only some of the numbers have would make others
 * wrong.
 */
const blended = (formats: Formats): string | null =>
  common(formats) ?? (formats.some(known => known !== null) ? PLAIN : null)
/** An array in another shape: any column may get values of all. */
const reshaped: Rule = ([array], place) => [array ? blended(formatsOf(array, place)) : null]
/** Arrays below each other. */
const stacked: Rule = (args, place) => {
  const parts = args.map(arg => formatsOf(arg, place))
  const width = Math.max(1, ...parts.map(formats => formats.length))
  return Array.from({ length: width }, (_, i) => blended(parts.map(formats => atColumn(formats, i))))
}

const taken = (args: readonly Node[], place: Place): Formats => anyOf(args.map(arg => formatsOf(arg, place)))
const single = (node: Node | undefined, place: Place): string | null =>
  node ? formatOfAll(formatsOf(node, place)) : null

/** A fixed format. */
const made =
  (format: string): Rule =>
  () => [format]
/** One value out of some arguments. */
const oneOf =
  (...places: readonly number[]): Rule =>
  (args, place) => [anyOf(places.map(i => [single(args[i], place)]))[0]!]
/** An amount that is calculated from one of some arguments. */
const payment =
  (...places: readonly number[]): Rule =>
  (args, place) =>
    oneOf(...places)(args, place).map(format => format && withDecimals(format))
/** Values of some arguments, given back as they are. */
const from =
  (...places: readonly number[]): Rule =>
  (args, place) =>
    taken(
      places.flatMap(i => args[i] ?? []),
      place,
    )
/** Values of every argument from one of them on, or of every second one. */
const fromEach =
  (first: number, step = 1): Rule =>
  (args, place) =>
    taken(
      args.filter((_, i) => i >= first && (i - first) % step === 0),
      place,
    )
/** The largest or smallest of all. */
const extreme: Rule = (args, place) => [anyOf(args.map(arg => [single(arg, place)]))[0]!]
const chosen: Rule = ([at, ...options], place) => {
  if (at?.t !== 'arr') return taken(options, place)
  // CHOOSE({1,2},A1:A9,C1:C9) puts columns side by side.
  return at.rows[0]!.map(n => single(options[Number(n) - 1], place))
}
/** SWITCH: results stand behind the values that lead to them, and the last one may stand alone. */
const switched: Rule = (args, place) =>
  taken(
    args.filter((_, i) => i >= 2 && (i % 2 === 0 || i === args.length - 1)),
    place,
  )
/** What all numbers in some arguments come to. */
const summary =
  (name: string, pick: (args: readonly Node[]) => readonly (Node | undefined)[] = args => args): Rule =>
  (args, place) => [
    summaryFormat(name, formatOfAll(pick(args).flatMap(arg => (arg && arg.t !== 'num' ? formatsOf(arg, place) : [])))),
  ]
const ofFirst = (args: readonly Node[]) => args.slice(0, 1)
const ofSecond = (args: readonly Node[]) => args.slice(1, 2)
/** SUMIF adds up its third argument, without one its first. */
const ofLast = ([range, , values]: readonly Node[]) => [values ?? range]

/** What SUBTOTAL and AGGREGATE call, by number. */
const NUMBERED =
  'average count count max min product stdev stdevp sum var varp median max max min median median median median'.split(
    ' ',
  )

const numbered =
  (skipped: number): Rule =>
  (args, place) => {
    const [code] = args
    const name = code?.t === 'num' ? NUMBERED[(code.v % 100) - 1] : undefined
    return name ? summary(name, all => all.slice(skipped))(args, place) : GENERAL
  }

/** Whether a part of a formula is 1 or 0 for what holds or doesn't: a product with it keeps the other's format. */
function isCondition(node: Node): boolean {
  if (node.t === 'paren' || node.t === 'neg' || node.t === 'plus') return isCondition(node.a)
  if (isComparison(node)) return true
  return node.t === 'bin' && node.op === '*' && isCondition(node.a) && isCondition(node.b)
}

const sumOfProducts: Rule = (args, place) => {
  const factors = args.filter(arg => !isCondition(arg))
  if (factors.length === 1) return summary('sum')(factors, place)
  return [factors.map(arg => single(arg, place)).reduce((a, b) => formatOfOperation('*', a, b), null)]
}

/** A number that stands in the formula itself; null for anything else. */
const writtenNumber = (node: Node | undefined): number | null =>
  node?.t === 'num' ? node.v : node?.t === 'neg' && node.a.t === 'num' ? -node.a.v : null

/** The value of an argument, as far as it may be asked for. */
function numberOf(node: Node | undefined, place: Place): number | null {
  const written = writtenNumber(node)
  if (written !== null || !node || !place.looksUp) return written
  const n = toNum(deref1(evaluated(node, place)))
  return isErr(n) ? null : n
}

function evaluated(node: Node, { sheet, r, c }: Place) {
  try {
    return evaluate(node, new CellContext(sheet.wb, sheet, r, c))
  } catch {
    return null
  }
}

/**
 * The format of the cell that a look-up finds right now, which finds other records later; null when it finds
 * none, or one without a format.
 */
function formatFound(lookUp: Node, place: Place): string | null {
  const found = place.looksUp && place.names.size === 0 ? evaluated(lookUp, place) : null
  if (!(found instanceof RangeRef) || !found.isCell) return null
  return withNear(formatAt(found.sheet, found.r1, found.c1), found.sheet, found.r1, found.c1)
}

const fn = (name: string, ...args: readonly Node[]): Node => ({ t: 'fn', name, args: [...args] })
const num = (v: number): Node => ({ t: 'num', v })

/** The part of some formats that positions from 1 on (or from the end: -1, -2, …) mean. */
const columnsAt = (formats: Formats, positions: readonly (number | null)[]): Formats => {
  const chosen = positions.map(n => (n === null ? formatOfAll(formats) : (formats.at(n > 0 ? n - 1 : n) ?? null)))
  return chosen.length > 0 ? chosen : GENERAL
}

/** VLOOKUP and HLOOKUP: what stands in a line of a table, beside or below what is looked up. */
const tableLookup =
  (across: boolean): Rule =>
  (args, place) => {
    const [key, table, index, nearest] = args
    if (!key || !table || !index) return GENERAL
    const keys = across ? fn('INDEX', table, num(1), num(0)) : fn('INDEX', table, num(0), num(1))
    const at = fn('MATCH', key, keys, ...(nearest ? [nearest] : []))
    const found = formatFound(across ? fn('INDEX', table, index, at) : fn('INDEX', table, at, index), place)
    if (found) return [found]
    const formats = formatsOf(table, place)
    return across ? [formatOfAll(formats)] : columnsAt(formats, [numberOf(index, place)])
  }

const index: Rule = (args, place) => {
  const [table, row, column] = args
  if (!table) return GENERAL
  const found = formatFound(fn('INDEX', ...args), place)
  if (found) return [found]
  const formats = formatsOf(table, place)
  if (formats.length === 1) return formats
  // A single position counts along a table of one row.
  const n = numberOf(column ?? row, place)
  return n === 0 || (!column && n === null) ? formats : columnsAt(formats, [n])
}

const lookup: Rule = (args, place) => {
  const formats = args[1] ? formatsOf(args[1], place) : GENERAL
  return args[2] ? formatsOf(args[2], place) : [formats.at(-1)!]
}

const xlookup: Rule = (args, place) => {
  const found = formatFound(fn('XLOOKUP', ...args), place)
  return found ? [found] : from(2, 3)(args, place)
}

/** OFFSET and INDIRECT: only their result says which cells they mean. */
const reference =
  (name: string): Rule =>
  (args, place) => {
    const cells = place.looksUp && place.names.size === 0 ? evaluated(fn(name, ...args), place) : null
    return cells instanceof RangeRef ? formatsOfCells(cells) : GENERAL
  }

const chooseColumns: Rule = ([array, ...positions], place) => {
  const numbers = positions.flatMap(node =>
    node.t === 'arr' ? node.rows.flat().map(v => (typeof v === 'number' ? v : null)) : [numberOf(node, place)],
  )
  return array ? columnsAt(formatsOf(array, place), numbers) : GENERAL
}

/** TAKE and DROP with a number of columns, from the left or the right. */
const cut =
  (takes: boolean): Rule =>
  ([array, , columns], place) => {
    const formats = array ? formatsOf(array, place) : GENERAL
    const n = numberOf(columns, place)
    if (!n) return formats
    // TAKE(A:D,,2) begins at the left, and so does what DROP(A:D,,-2) leaves.
    const part = takes === n > 0 ? formats.slice(0, n) : formats.slice(n)
    return part.length > 0 ? part : GENERAL
  }

/** Remainders of times are times; what a whole day leaves of a moment is its time of day. */
const remainder: Rule = ([value, divisor], place) => {
  const format = single(value, place)
  if (showsDays(format)) return [writtenNumber(divisor) === 1 ? 'h:mm' : null]
  return [kindOfFormat(format) === 'time' ? format!.replace('[h]', 'h') : format]
}

/** Without its fraction a moment is a day, and a time nothing. */
const wholePart: Rule = ([value, digits], place) => {
  const format = single(value, place)
  if (digits && writtenNumber(digits) !== 0) return [format]
  return [kindOfFormat(format) === 'moment' ? DATE : showsTimes(format) ? null : format]
}

const letNames: Rule = (args, place) => {
  const names = new Map(place.names)
  for (let i = 0; i + 1 < args.length; i += 2) {
    const name = args[i]!
    if (name.t === 'name') names.set(name.name.toLowerCase(), formatsOf(args[i + 1]!, { ...place, names }))
  }
  const result = args.at(-1)
  return result ? formatsOf(result, { ...place, names }) : GENERAL
}

/** What a LAMBDA gives for parameters whose values have some formats. */
function called(lambda: Node | undefined, values: readonly (string | null)[], place: Place): string | null {
  if (lambda?.t !== 'fn' || lambda.name !== 'LAMBDA') return null
  const names = new Map(place.names)
  for (const [i, parameter] of lambda.args.slice(0, -1).entries()) {
    if (parameter.t === 'name') names.set(parameter.name.toLowerCase(), [values[i] ?? null])
  }
  return single(lambda.args.at(-1), { ...place, names })
}
/** MAP, BYROW and BYCOL: a function of the values of each array. */
const mapped: Rule = (args, place) => [
  called(
    args.at(-1),
    args.slice(0, -1).map(array => single(array, place)),
    place,
  ),
]
/** REDUCE and SCAN: what comes out goes in again with the next value. */
const gathered: Rule = ([first, array, lambda], place) => {
  const value = single(array, place)
  const once = called(lambda, [single(first, place), value], place)
  return [called(lambda, [once, value], place)]
}

/** GROUPBY: the keys as they are, and what a function makes of the values. */
const groups: Rule = ([keys, values, by], place) => {
  if (!keys || !values) return GENERAL
  const name = by?.t === 'name' ? by.name : 'product'
  return [...formatsOf(keys, place), ...formatsOf(values, place).map(format => summaryFormat(name, format))]
}

/** PIVOTBY: as many columns of values as there are groups across. */
const acrossGroups: Rule = ([keys, , values, by], place) => {
  if (!keys || !values || !by) return GENERAL
  const before = formatsOf(keys, place)
  const formats = groups([keys, values, by], place).slice(before.length)
  return [...before, ...Array.from({ length: MOST_COLUMNS }, (_, i) => formats[i % formats.length]!)]
}

const DATE = 'm/d/yyyy'
const PERCENT = '0.00%'

/** A day some months or working days after another one, which is written as that is. */
const laterDay: Rule = ([day], place) => {
  const format = single(day, place)
  return [kindOfFormat(format) === 'day' ? format : DATE]
}

const RULES: readonly (readonly [names: string, rule: Rule])[] = [
  ['DATE DATEVALUE TODAY', made(DATE)],
  ['EDATE EOMONTH WORKDAY WORKDAY.INTL', laterDay],
  ['NOW', made(`${DATE} h:mm`)],
  ['TIME TIMEVALUE', made('h:mm AM/PM')],
  ['IRR XIRR MIRR RATE RRI PERCENTOF', made(PERCENT)],
  ['FILTER SORT SORTBY UNIQUE CHOOSEROWS EXPAND ABS', from(0)],
  ['LARGE SMALL MAXIFS MINIFS', oneOf(0)],
  ['ROUND MROUND CEILING CEILING.MATH FLOOR FLOOR.MATH ROUNDUP', from(0)],
  ['IF', from(1, 2)],
  ['IFERROR IFNA', from(0, 1)],
  ['IFS', fromEach(1, 2)],
  ['SWITCH', switched],
  ['CHOOSE', chosen],
  ['VSTACK', stacked],
  ['MAX MIN MODE MODE.SNGL', extreme],
  ['SEQUENCE', from(2)],
  ['PMT FV PV', payment(2, 3)],
  ['IPMT PPMT', payment(3, 4)],
  ['NPV', payment(1)],
  ['SLN SYD DB DDB', payment(0)],
  ['SUM', summary('sum')],
  ['SUMIFS', summary('sum', ofFirst)],
  ['SUMIF', summary('sum', ofLast)],
  ['AVERAGE AVERAGEA', summary('average')],
  ['AVERAGEIFS TRIMMEAN', summary('average', ofFirst)],
  ['AVERAGEIF', summary('average', ofLast)],
  ['FORECAST FORECAST.LINEAR FORECAST.ETS', summary('average', ofSecond)],
  ['TREND GROWTH', summary('average', ofFirst)],
  ['MEDIAN', summary('median')],
  ['QUARTILE QUARTILE.INC QUARTILE.EXC PERCENTILE PERCENTILE.INC PERCENTILE.EXC', summary('median', ofFirst)],
  ['STDEV STDEV.S STDEV.P STDEVP', summary('stdev')],
  ['SUBTOTAL', numbered(1)],
  ['AGGREGATE', numbered(2)],
  ['VLOOKUP', tableLookup(false)],
  ['HLOOKUP', tableLookup(true)],
  ['LOOKUP', lookup],
  ['XLOOKUP', xlookup],
  ['INDEX', index],
  ['OFFSET', reference('OFFSET')],
  ['INDIRECT', reference('INDIRECT')],
  ['CHOOSECOLS', chooseColumns],
  ['TAKE', cut(true)],
  ['DROP', cut(false)],
  ['MOD', remainder],
  ['INT TRUNC ROUNDDOWN', wholePart],
  ['HSTACK', (args, place) => args.flatMap(arg => formatsOf(arg, place))],
  ['TOCOL TOROW WRAPROWS WRAPCOLS TRANSPOSE', reshaped],
  ['SUMPRODUCT', sumOfProducts],
  ['LET', letNames],
  ['MAP BYROW BYCOL', mapped],
  ['REDUCE SCAN', gathered],
  ['GROUPBY', groups],
  ['PIVOTBY', acrossGroups],
]
const rules = new Map(RULES.flatMap(([names, rule]) => names.split(' ').map(name => [name, rule] as const)))

// ---- formulas ----

/**
 * Formats of cells that a formula reads. It is filled into other records: where amounts above or below those of its row
 * have cents, its results need them.
 */
function formatsRead(cells: SheetRect, { r }: Place): Formats {
  const formats = formatsOfCells(cells)
  const { sheet, r1, c1, r2 } = cells
  return r1 === r && r2 === r ? formats.map((format, i) => withNear(format, sheet, r, c1 + i)) : formats
}

/**
 * The formats of what a part of a formula gives, column by column; a single one where it is a single value, or
 * where all columns have the same.
 */
export function formatsOf(node: Node, place: Place): Formats {
  if (place.depth > MOST_DEPTH) return GENERAL
  const { sheet, r, c } = place
  switch (node.t) {
    case 'ref': {
      const cells = cellsMeant(node, sheet)
      return cells ? formatsRead(cells, place) : GENERAL
    }
    case 'sref': {
      const cells = resolveSref(sheet.wb, node, sheet, r, c)
      return isErr(cells) ? GENERAL : formatsRead(cells, place)
    }
    case 'spill': {
      const owner = node.a.t === 'ref' ? cellsMeant(node.a, sheet) : null
      const area = owner?.sheet.spillRange(owner.r1, owner.c1)
      return area ? formatsOfCells(area) : GENERAL
    }
    case 'name':
      return formatsOfName(node, place)
    case 'fn':
      return rules.get(node.name)?.(node.args, place) ?? GENERAL
    case 'paren':
    case 'plus':
    case 'neg':
    case 'at':
      return formatsOf(node.a, place)
    case 'pct':
      return ['0%']
    case 'bin':
      return formatsOfOperation(node, place)
    case 'num':
      return [Number.isInteger(node.v) ? null : PLAIN]
    default:
      return GENERAL
  }
}

function formatsOfName({ name, sheet: scope }: NameNode, place: Place): Formats {
  const local = scope === undefined ? place.names.get(name.toLowerCase()) : undefined
  if (local) return local
  const { sheet, r, c } = place
  const defined = sheet.wb.getName(name, sheetOf({ sheet: scope }, sheet))
  if (!defined) return GENERAL
  const tree = moveNameAst(defined.ast, r, c)
  return formatsOf(tree, { ...place, sheet: defined.sheet ?? sheet, names: new Map(), depth: place.depth + 1 })
}

/** Whether a part of a formula is the whole days of another one, as INT(A2) is of A2. */
const isWholeOf = (node: Node, other: Node): boolean =>
  node.t === 'fn' &&
  rules.get(node.name) === wholePart &&
  node.args.length === 1 &&
  JSON.stringify(node.args[0]) === JSON.stringify(other)

/** Whether a TIME(0,30,0) is added to hours and minutes or taken from them: these tell how the result is written. */
const isTimeBeside = (format: string | null, op: string, node: Node): boolean =>
  (op === '+' || op === '-') && node.t === 'fn' && node.name === 'TIME' && kindOfFormat(format) === 'time'

/** Operators that give numbers. */
const CALCULATIONS = '+-*/^'

/** A+B+C+… leans left: it is read from its far end, without nesting. */
function formatsOfOperation(node: BinaryNode, place: Place): Formats {
  if (node.op === ':') return formatsOf(node.a, place)
  if (node.op === '-' && isWholeOf(node.b, node.a)) return remainder([node.a, num(1)], place)
  const chain: (typeof node)[] = []
  let first: Node = node
  for (; first.t === 'bin' && first.op !== ':'; first = first.a) chain.push(first)
  let format = single(first, place)
  let isOfConditions = isCondition(first)
  for (const { op, a, b } of chain.reverse()) {
    const isOther = isCondition(b)
    const next = single(b, place)
    if ((op === '*' && isOfConditions) || isTimeBeside(next, op, a)) format = next
    else if ((op !== '*' || !isOther) && !isTimeBeside(format, op, b))
      format = formatOfOperation(op, format, next) ?? (CALCULATIONS.includes(op) ? PLAIN : null)
    isOfConditions &&= op === '*' && isOther
  }
  return [format]
}
