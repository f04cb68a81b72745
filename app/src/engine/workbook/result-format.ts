// The number format of a formula's result, told from the formula and from the formats of the cells that it takes its
// values from: =A1+14 of a date is a date, the sum of prices is money, the sum of hours goes on past 24.

import { lowerBound } from '../core/filled-rows.ts'
import { isErr, RangeRef, toNum } from '../core/index.ts'
import { CellContext, deref1, evaluate } from '../evaluate/index.ts'
import { splitSections } from '../format/code.ts'
import {
  type FormatKind,
  finerFormat,
  hoursFormat,
  kindOfFormat,
  summaryFormat,
  withDecimals,
} from '../format/index.ts'
import { moveNameAst, someNode } from '../parser/index.ts'
import { resolveSref } from '../tables/index.ts'
import type { NameNode, Node, Rect, RefNode, SheetRect } from '../types.ts'
import type { Cell } from './cell.ts'
import type { Formula } from './formula.ts'
import type { CellPos } from './selection.ts'
import type { Sheet } from './sheet.ts'

/** Formats for the columns of a result; a single one is that of all columns. Null is General. */
type Formats = readonly (string | null)[]
const GENERAL: Formats = [null]

const atColumn = (formats: Formats, i: number): string | null => formats[formats.length === 1 ? 0 : i] ?? null

/** Where a formula stands, and what is known there. */
interface Place {
  sheet: Sheet
  r: number
  c: number
  /** Formats of LET's names, in small letters. */
  names: ReadonlyMap<string, Formats>
  /** Names of names of … */
  depth: number
  /** The cell that a look-up finds right now may be asked, not only the column that it looks in. */
  looksUp: boolean
  /** Numbers without a format are to be told from texts: their columns are "General", not null. */
  marksPlain?: boolean
}
const PLAIN = 'General'

const MOST_DEPTH = 20

// ---- the formats of cells ----

/** Filled cells that are looked at for a column's format. */
const SAMPLE = 24

/** Kinds that stand beside others in a column, and the one that shows all of them. */
const WIDER: ReadonlyMap<FormatKind, FormatKind> = new Map([
  ['day', 'moment'],
  ['clock', 'time'],
])
const widerKind = (format: string): FormatKind => WIDER.get(kindOfFormat(format)) ?? kindOfFormat(format)

/** One format for all of some: null when they are of several kinds. */
function common(formats: Formats): string | null {
  const known = formats.filter(format => format !== null)
  const [first] = known
  if (first === undefined) return null
  const kind = widerKind(first)
  if (!known.every(format => widerKind(format) === kind)) return null
  // A number without a format may have decimals that another one's format would hide.
  if (kind === 'number' && formats.some(format => format !== first)) return null
  const same = known.filter(format => kindOfFormat(format) === kind)
  return same.length > 0 ? same.reduce(finerFormat) : first
}

const formatAt = (sheet: Sheet, r: number, c: number): string | null => {
  const { numFmt } = sheet.getStyle(r, c)
  return kindOfFormat(numFmt) === 'any' ? null : numFmt!
}

/** Whether a filled cell may show a number: it holds one, a formula or a part of an array. */
function mayBeNumber(sheet: Sheet, r: number, c: number): boolean {
  const cell = sheet.getCell(r, c)
  return !cell?.hasInput || cell.isFormula || typeof cell.value === 'number'
}

/** The format of some rows of a column, by its first numbers: a list may begin with its heading. */
function columnFormat(sheet: Sheet, r1: number, r2: number, c: number): string | null {
  if (r1 === r2) return formatAt(sheet, r1, c)
  const filled = sheet.filled().column(c)
  const from = lowerBound(filled, r1)
  const rows = filled.slice(from, from + SAMPLE).filter(r => r <= r2 && mayBeNumber(sheet, r, c))
  return common((rows.length > 0 ? rows : [r1, r1 + 1]).map(r => formatAt(sheet, r, c)))
}

/** The number format of a column of records: that of the first one, with cents if others have some. */
export function recordsFormat(sheet: Sheet, r1: number, r2: number, c: number): string {
  const first = sheet.getStyle(r1, c).numFmt ?? 'General'
  return first === 'General' ? first : finerFormat(first, columnFormat(sheet, r1, r2, c) ?? first)
}

/** Whether some rows of a column may hold numbers, as far as its first cells tell. */
function holdsNumbers(sheet: Sheet, r1: number, r2: number, c: number): boolean {
  const filled = sheet.filled().column(c)
  const from = lowerBound(filled, r1)
  return filled.slice(from, from + SAMPLE).some(r => r <= r2 && mayBeNumber(sheet, r, c))
}

/** Columns of very wide references that are looked at. */
const MOST_COLUMNS = 64

/** The formats of some cells, column by column. */
function formatsOfCells({ sheet, r1, c1, r2, c2 }: SheetRect, marksPlain = false): Formats {
  const last = Math.min(c2, c1 + MOST_COLUMNS - 1)
  return Array.from({ length: last - c1 + 1 }, (_, i) => {
    const c = c1 + i
    return columnFormat(sheet, r1, r2, c) ?? (marksPlain && holdsNumbers(sheet, r1, r2, c) ? PLAIN : null)
  })
}

/** Whether a format shows whole numbers, amounts or percentages only. */
const hidesDecimals = (format: string): boolean =>
  withDecimals(format) !== format || (kindOfFormat(format) === 'share' && !format.includes('.'))

/** The format of a record's cell, with the decimals that the same column has above or below it. */
function withNear(format: string | null, sheet: Sheet, r: number, c: number): string | null {
  if (!format || !hidesDecimals(format)) return format
  const near = [
    [Math.max(0, r - SAMPLE), r - 1],
    [r + 1, r + SAMPLE],
  ] as const
  const others = near.flatMap(([first, last]) => (first <= last ? (columnFormat(sheet, first, last, c) ?? []) : []))
  return others.reduce(finerFormat, format)
}

/**
 * Formats of cells beside a formula. It is filled into other records: where amounts above or below have cents, its results
 * need them.
 */
const besideFormula = (formats: Formats, { sheet, r1, c1, r2 }: SheetRect, { r }: Place): Formats =>
  r1 === r && r2 === r ? formats.map((format, i) => withNear(format, sheet, r, c1 + i)) : formats

/** The one number format of the numbers in some cells; null for General, or when they differ in kind. */
export const formatOfCells = (sheet: Sheet, area: Rect): string | null => common(formatsOfCells({ sheet, ...area }))

// ---- operators ----

const isTime = (kind: FormatKind): boolean => kind === 'clock' || kind === 'time'
const isAmount = (kind: FormatKind): boolean => kind === 'money' || kind === 'unit'

/** Format of a day with a time of day behind it. */
const withTime = (day: string, time: string): string =>
  `${splitSections(day)[0]} ${kindOfFormat(time) === 'clock' ? time : 'h:mm'}`

type Operation = (a: string | null, b: string | null) => string | null

const plus: Operation = (a, b) => {
  const [kindA, kindB] = [kindOfFormat(a), kindOfFormat(b)]
  if (kindB === 'day' || kindB === 'moment') return kindA === 'day' || kindA === 'moment' ? null : plus(b, a)
  if (kindA === 'day') return isTime(kindB) ? withTime(a!, b!) : a
  if (kindA === 'moment') return a
  // Later than a time of day is another one; hours and hours are more hours.
  if (isTime(kindA) && isTime(kindB)) return kindA === 'clock' ? a : kindB === 'clock' ? b : hoursFormat(a!)
  if (isTime(kindA) || isTime(kindB)) return isTime(kindA) ? a : b
  if (isAmount(kindA) && kindA === kindB) return finerFormat(a!, b!)
  if (isAmount(kindA) || isAmount(kindB)) return kindA === 'money' || !isAmount(kindB) ? a : b
  if (kindA === 'share' && kindB === 'share') return a!.length < b!.length ? b : a
  return a === b ? a : null
}

const minus: Operation = (a, b) => {
  const [kindA, kindB] = [kindOfFormat(a), kindOfFormat(b)]
  if (kindB === 'day' || kindB === 'moment') {
    // Days lie between days, hours and minutes between moments.
    return kindA === 'moment' && kindB === 'moment' ? '[h]:mm' : null
  }
  if (kindA === 'moment' || (kindA === 'day' && !isTime(kindB))) return a
  if (kindA === 'day') return withTime(a!, b!)
  if (isTime(kindA) && isTime(kindB)) {
    if (kindA === 'time') return a
    return kindB === 'time' ? a : hoursFormat(a!).replace('[h]', 'h')
  }
  return plus(a, b)
}

/** Three prices are money, and so are hours at a price; prices by prices are nothing that people write. */
const times: Operation = (a, b) => {
  const [kindA, kindB] = [kindOfFormat(a), kindOfFormat(b)]
  if (kindA === 'money' || kindB === 'money') return kindA === kindB ? null : withDecimals(kindA === 'money' ? a! : b!)
  return isAmount(kindA) === isAmount(kindB) ? null : isAmount(kindA) ? a : b
}

/** Money for each piece is money, and hours for each day or kilometre are hours. */
const dividedBy: Operation = (a, b) => {
  const [kindA, kindB] = [kindOfFormat(a), kindOfFormat(b)]
  if (isTime(kindA)) return kindB === 'any' || kindB === 'number' ? hoursFormat(a!) : null
  return isAmount(kindA) && !isAmount(kindB) ? withDecimals(a!) : null
}

const OPERATIONS: ReadonlyMap<string, Operation> = new Map([
  ['+', plus],
  ['-', minus],
  ['*', times],
  ['/', dividedBy],
])

// ---- functions ----

type Rule = (args: readonly Node[], place: Place) => Formats

/** Column by column the first format that any of some results has. */
function firstOf(results: readonly Formats[]): Formats {
  const width = Math.max(1, ...results.map(formats => formats.length))
  return Array.from({ length: width }, (_, i) => results.map(formats => atColumn(formats, i)).find(f => f) ?? null)
}

/**
 * The format of values that come to stand in one column. One that only some of the numbers have would make others wrong.
 */
function blended(formats: Formats, { marksPlain = false }: Place): string | null {
  const format = common(formats) ?? (formats.some(known => known !== null) ? PLAIN : null)
  return format === PLAIN && !marksPlain ? null : format
}
/** An array in another shape: any column may get values of all. */
const reshaped: Rule = ([array], place) => [
  array ? blended(formatsOf(array, { ...place, marksPlain: true }), place) : null,
]
/** Arrays below each other. */
const stacked: Rule = (args, place) => {
  const parts = args.map(arg => formatsOf(arg, { ...place, marksPlain: true }))
  const width = Math.max(1, ...parts.map(formats => formats.length))
  return Array.from({ length: width }, (_, i) =>
    blended(
      parts.map(formats => atColumn(formats, i)),
      place,
    ),
  )
}

const taken = (args: readonly Node[], place: Place): Formats => firstOf(args.map(arg => formatsOf(arg, place)))
const single = (node: Node | undefined, place: Place): string | null => (node ? common(formatsOf(node, place)) : null)

/** A fixed format. */
const made =
  (format: string): Rule =>
  () => [format]
/** One value out of some arguments. */
const oneOf =
  (...places: readonly number[]): Rule =>
  (args, place) => [firstOf(places.map(i => [single(args[i], place)]))[0]!]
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
const extreme: Rule = (args, place) => [firstOf(args.map(arg => [single(arg, place)]))[0]!]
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
    summaryFormat(name, common(pick(args).flatMap(arg => (arg && arg.t !== 'num' ? formatsOf(arg, place) : [])))),
  ]
const ofFirst = (args: readonly Node[]) => args.slice(0, 1)
/** SUMIF adds up its third argument, without one its first. */
const ofLast = ([range, , values]: readonly Node[]) => [values ?? range]

/** What SUBTOTAL and AGGREGATE call, by number. */
const NUMBERED = ['average', 'count', 'count', 'max', 'min', 'product', 'stdev', 'stdevp', 'sum', 'var', 'varp']
const MORE_NUMBERED = ['median', 'max', 'max', 'min', 'median', 'median', 'median', 'median']

const numbered =
  (skipped: number): Rule =>
  (args, place) => {
    const [code] = args
    const name = code?.t === 'num' ? [...NUMBERED, ...MORE_NUMBERED][(code.v % 100) - 1] : undefined
    return name ? summary(name, all => all.slice(skipped))(args, place) : GENERAL
  }

const COMPARING: ReadonlySet<string> = new Set(['=', '<>', '<', '>', '<=', '>='])

/** Whether a part of a formula is 1 or 0 for what holds or doesn't: a product with it keeps the other's format. */
function isCondition(node: Node): boolean {
  if (node.t === 'paren' || node.t === 'neg' || node.t === 'plus') return isCondition(node.a)
  if (node.t !== 'bin') return false
  return COMPARING.has(node.op) || (node.op === '*' && isCondition(node.a) && isCondition(node.b))
}

const sumOfProducts: Rule = (args, place) => {
  const factors = args.filter(arg => !isCondition(arg))
  if (factors.length === 1) return summary('sum')(factors, place)
  return [factors.map(arg => single(arg, place)).reduce(times, null)]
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
 * The format of the cell that a look-up finds right now, which finds other records later; null when it finds none, or one
 * without a format.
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
  const chosen = positions.map(n => (n === null ? common(formats) : (formats.at(n > 0 ? n - 1 : n) ?? null)))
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
    return across ? [common(formats)] : columnsAt(formats, [numberOf(index, place)])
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
  const kind = kindOfFormat(format)
  if (kind === 'day' || kind === 'moment') return [writtenNumber(divisor) === 1 ? 'h:mm' : null]
  return [kind === 'time' ? format!.replace('[h]', 'h') : format]
}

/** Without its fraction a moment is a day, and a time nothing. */
const wholePart: Rule = ([value, digits], place) => {
  const format = single(value, place)
  const kind = kindOfFormat(format)
  if (digits && writtenNumber(digits) !== 0) return [format]
  return [kind === 'moment' ? DATE : isTime(kind) ? null : format]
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

const RULES: readonly (readonly [names: string, rule: Rule])[] = [
  ['DATE DATEVALUE EDATE EOMONTH TODAY WORKDAY WORKDAY.INTL', made(DATE)],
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
  ['GROUPBY', groups],
  ['PIVOTBY', acrossGroups],
]
const rules = new Map(RULES.flatMap(([names, rule]) => names.split(' ').map(name => [name, rule] as const)))

// ---- formulas ----

function formatsOf(node: Node, place: Place): Formats {
  if (place.depth > MOST_DEPTH) return GENERAL
  const { sheet, r, c } = place
  switch (node.t) {
    case 'ref': {
      const source = node.sheet === undefined ? sheet : sheet.wb.getSheet(node.sheet)
      if (!source || node.deleted) return GENERAL
      const cells = { ...corners(node), sheet: source }
      return besideFormula(formatsOfCells(cells, place.marksPlain), cells, place)
    }
    case 'sref': {
      const cells = resolveSref(sheet.wb, node, sheet, r, c)
      return isErr(cells) ? GENERAL : besideFormula(formatsOfCells(cells, place.marksPlain), cells, place)
    }
    case 'spill': {
      const owner = node.a.t === 'ref' ? node.a : null
      const source = owner?.sheet === undefined ? sheet : sheet.wb.getSheet(owner.sheet)
      const area = owner && source?.spillRange(owner.r1, owner.c1)
      return area ? formatsOfCells(area, place.marksPlain) : GENERAL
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
      return [PERCENT.replace('.00', '')]
    case 'bin':
      return formatsOfOperation(node, place)
    default:
      return GENERAL
  }
}

const corners = ({ r1, c1, r2, c2 }: RefNode): Rect => ({
  r1: Math.min(r1, r2),
  c1: Math.min(c1, c2),
  r2: Math.max(r1, r2),
  c2: Math.max(c1, c2),
})

function formatsOfName({ name, sheet: scope }: NameNode, place: Place): Formats {
  const local = scope === undefined ? place.names.get(name.toLowerCase()) : undefined
  if (local) return local
  const { sheet, r, c } = place
  const defined = sheet.wb.getName(name, scope === undefined ? sheet : sheet.wb.getSheet(scope))
  if (!defined) return GENERAL
  const tree = moveNameAst(defined.ast, r, c)
  return formatsOf(tree, { ...place, sheet: defined.sheet ?? sheet, names: new Map(), depth: place.depth + 1 })
}

/** A+B+C+… leans left: it is read from its far end, without nesting. */
function formatsOfOperation(node: Extract<Node, { t: 'bin' }>, place: Place): Formats {
  if (node.op === ':') return formatsOf(node.a, place)
  const chain: (typeof node)[] = []
  let first: Node = node
  for (; first.t === 'bin' && first.op !== ':'; first = first.a) chain.push(first)
  let format = single(first, place)
  let isOfConditions = isCondition(first)
  for (const { op, b } of chain.reverse()) {
    const isOther = isCondition(b)
    if (op === '*' && isOfConditions) format = single(b, place)
    else if (op !== '*' || !isOther) format = OPERATIONS.get(op)?.(format, single(b, place)) ?? null
    isOfConditions &&= op === '*' && isOther
  }
  return [format]
}

/** The array whose columns a formula's result has as rows: that of TRANSPOSE. Null for other formulas. */
const turnedArray = (formula: Node): Node | null =>
  (formula.t === 'fn' && formula.name === 'TRANSPOSE' && formula.args[0]) || null

/**
 * The number format that a formula's result asks for in a cell; null when General shows it well. For a formula that
 * was just typed: look-ups tell which cell they find.
 */
export function resultFormat(sheet: Sheet, formula: Node | null | undefined, { r, c }: CellPos): string | null {
  if (!formula) return null
  return formatsOf(turnedArray(formula) ?? formula, { sheet, r, c, names: new Map(), depth: 0, looksUp: true })[0]!
}

/**
 * The same for a formula that stands in no cell and reads values by names; `formats` has the format of each, by its name
 * in small letters.
 */
export const formatWithNames = (sheet: Sheet, formula: Node, formats: ReadonlyMap<string, string>): string | null => {
  const names = new Map([...formats].map(([name, format]) => [name, [format]]))
  return formatsOf(formula, { sheet, r: 0, c: 0, names, depth: 0, looksUp: false })[0]!
}

/**
 * Gives the cell of a new formula the number format that its result asks for, unless it has one. The format that came
 * with the formula before goes with that.
 */
export function adoptFormat(sheet: Sheet, r: number, c: number, before: Node | null = null): void {
  const formula = sheet.getCell(r, c)?.f
  // Columns of a table that is yet to take the cell in are unknown: without them today less a day would be a day.
  const isUnknown = (node: Node): boolean => node.t === 'sref' && isErr(resolveSref(sheet.wb, node, sheet, r, c))
  if (!formula || someNode(formula, isUnknown)) return
  const { numFmt = 'General' } = sheet.getStyle(r, c)
  if (numFmt !== 'General' && numFmt !== resultFormat(sheet, before, { r, c })) return
  const format = resultFormat(sheet, formula, { r, c })
  if (numFmt !== (format ?? 'General')) sheet.wb.setStyle(sheet, r, c, { numFmt: format })
}

/** Takes back the number format that a cell got for a formula which is gone. */
export function dropFormat(sheet: Sheet, r: number, c: number, before: Node): void {
  const { numFmt } = sheet.getStyle(r, c)
  if (numFmt && numFmt === resultFormat(sheet, before, { r, c })) sheet.wb.setStyle(sheet, r, c, { numFmt: null })
}

/** Formats of the columns that a formula fills, or the rows, as long as no cell of its sheet gets another format. */
interface Filled {
  stamp: number
  r: number
  formats: Formats
  byRows: boolean
}
const known = new WeakMap<Formula, Filled>()

/**
 * The number format of a cell that a formula's array covers, as far as the formula says it; null for General. The format
 * of the formula's own cell is that of its column, or of its row in a list that is turned on its side.
 */
export function spilledFormat({ sheet, r, c, formula }: Cell, row: number, column: number): string | null {
  if (!formula) return null
  let found = known.get(formula)
  if (found?.stamp !== sheet.formatStamp || found.r !== r) {
    const tree = formula.treeAt(r)
    const turned = turnedArray(tree)
    // While it is being read, its own cells have no format.
    found = { stamp: sheet.formatStamp, r, formats: GENERAL, byRows: turned !== null }
    known.set(formula, found)
    found.formats = formatsOf(turned ?? tree, { sheet, r, c, names: new Map(), depth: 0, looksUp: false })
  }
  const at = found.byRows ? row - r : column - c
  return (at === 0 && sheet.getStyle(r, c).numFmt) || atColumn(found.formats, at)
}
