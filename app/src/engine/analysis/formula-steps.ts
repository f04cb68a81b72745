// A formula worked out one part at a time, as a person would do it with a pencil. What a part came to is shown in its
// place, but the parts around it go on with what the evaluator returned: a cell stays a cell for SUM, a blank a blank.

import { ERR, isErr, Lambda, Matrix, RangeRef } from '../core/index.ts'
import { Endless, Exhausted, evaluate, finalize } from '../evaluate/index.ts'
import { mapAst, print } from '../parser/index.ts'
import { isKept } from '../parser/kept.ts'
import { constToString } from '../parser/printer.ts'
import type { CellValue, EvalContext, Node, Value } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'

/** Functions that want to know which cells they are given: references in their arguments stay as they are written. */
const TAKE_REFERENCES: ReadonlySet<string> = new Set(
  `ROW ROWS COLUMN COLUMNS OFFSET INDIRECT CELL ISREF AREAS ADDRESS SUBTOTAL AGGREGATE FORMULATEXT ISFORMULA SHEET
  SHEETS`.split(/\s+/),
)
const TAKEN_FROM: ReadonlySet<Node['t']> = new Set(['ref', 'name', 'sref'])
/** Their variables have no values outside. */
const WHOLE: ReadonlySet<string> = new Set(['LET', 'LAMBDA'])
const ARITHMETIC: ReadonlySet<string> = new Set(['+', '-', '*', '/', '^'])
const LONGEST_ARRAY = 120

/** A stretch of the formula's text. */
export interface StepText {
  text: string
  /** The part that the next step works out. */
  isNext: boolean
  /** What the last step came to. */
  isLatest: boolean
}

/** Where a part stands, as far as its result depends on it. */
interface Place {
  /** Nothing is around it. */
  isWhole: boolean
  /** It is calculated with, and a blank counts as 0 there. */
  isNumber: boolean
  /** The function around it wants references. */
  isReference: boolean
}
const INSIDE: Place = { isWhole: false, isNumber: false, isReference: false }

interface Part {
  node: Node
  place: Place
}
/** What a part becomes. */
interface Step {
  part: Node
  becomes: Node
  text: string
}

// What was worked out stands in the tree as a variable whose name can't be typed; its number leads to its text. In the
// printed text two more characters stand around the next part and around the latest result.
const [MARK, NEXT, LATEST] = ['\u{F0000}', '\u{F0001}', '\u{F0002}']
const MARKS = new RegExp(`(${MARK}\\d+${MARK}|${NEXT}|${LATEST})`, 'u')
const isResult = (node: Node): boolean => node.t === 'name' && node.name.startsWith(MARK)
const LITERALS: ReadonlySet<Node['t']> = new Set(['num', 'str', 'bool', 'err', 'arr', 'empty'])
const isDone = (node: Node): boolean => LITERALS.has(node.t) || isResult(node)

/** An array as constants are written; a long one is cut. */
function arrayText(array: Matrix): string {
  const rows: string[] = []
  let length = 0
  for (const row of array.data) {
    const text = row.map(value => constToString(single(value))).join(',')
    rows.push(text)
    length += text.length + 1
    if (length > LONGEST_ARRAY) break
  }
  const text = `{${rows.join(';')}}`
  return text.length > LONGEST_ARRAY ? `${text.slice(0, LONGEST_ARRAY - 4)}...}` : text
}
const single = (value: Value): CellValue => {
  const result = finalize(value)
  return result instanceof Matrix ? ERR.VALUE : result
}

/** What an evaluated part holds: that of one cell, if it is one. */
const contentOf = (value: Value): Value => (value instanceof RangeRef && value.isCell ? value.value(0, 0) : value)
const isBlank = (value: Value): boolean => value === null || value === undefined

/** Whether the text of a part says more than its value would. */
function staysWritten({ node, place }: Part, value: Value): boolean {
  if (place.isWhole) return false
  if (node.t === 'spill' || (node.t === 'sref' && !node.items.includes('#This Row'))) return true
  if (node.t === 'ref' && node.kind !== 'cell') return !node.deleted
  if (node.t === 'bin' && node.op === ':') return value instanceof RangeRef
  if (value instanceof Lambda || (value instanceof RangeRef && !value.isCell)) return true
  if (place.isReference && TAKEN_FROM.has(node.t)) return value instanceof RangeRef
  return isBlank(contentOf(value)) && !place.isNumber
}

/** The result of a part as a constant that could be typed. */
function textOfValue(value: Value, { isWhole }: Place): string {
  const result = isWhole ? finalize(value) : contentOf(value)
  return result instanceof Matrix ? arrayText(result) : constToString(single(result))
}

/** What IF goes on with when its condition is plain; null when it has to look at its elements or its text. */
function branchOf(args: readonly Node[], condition: Value): Node | null {
  const value = contentOf(condition)
  if (isErr(value)) return { t: 'err', v: value.code }
  if (typeof value !== 'boolean' && typeof value !== 'number' && !isBlank(value)) return null
  const branch = args[value ? 1 : 2]
  if (!branch) return { t: 'bool', v: Boolean(value) }
  return branch.t === 'empty' ? { t: 'num', v: 0 } : branch
}

/** Signs before numbers that change nothing are no steps. */
const withoutPlus = (tree: Node): Node => mapAst(tree, node => (node.t === 'plus' ? withoutPlus(node.a) : null))

/** The first part that the evaluator finds, in the order in which a person reads. */
function firstPart(places: Iterable<Part>, find: (part: Part) => Part | null): Part | null {
  for (const part of places) {
    const found = find(part)
    if (found) return found
  }
  return null
}

export class FormulaSteps {
  private readonly ctx: EvalContext
  /** What the parts came to, as the evaluator returned it, by their names in the tree. */
  private readonly values = new Map<string, Value>()
  private readonly texts = new Map<string, string>()
  private tree: Node
  private next: Step | null
  /** What the last step put into the tree. */
  private latest: Node | null = null
  /** The formula is one value, and the user has seen that. */
  isDone = false

  constructor(cell: Cell) {
    this.tree = withoutPlus(cell.f ?? { t: 'empty' })
    this.ctx = { ...cell.sheet.wb.ctxFor(cell), scope: this.values }
    this.next = this.findNext()
  }

  /** Works out the next part. */
  step(): void {
    const { next } = this
    if (next) {
      this.put(next)
      this.latest = next.becomes
      this.next = this.findNext()
    }
    this.isDone = this.next === null
  }

  /** The formula as it reads now, with its "=". */
  get text(): string {
    return `=${this.textOf(this.tree)}`
  }
  /** The same in stretches, which tell the next part and the latest result from the rest. */
  get stretches(): readonly StepText[] {
    const stretches: StepText[] = []
    let [isNext, isLatest] = [false, false]
    for (const piece of `=${print(this.withMarks(this.tree))}`.split(MARKS)) {
      if (piece === NEXT) isNext = !isNext
      else if (piece === LATEST) isLatest = !isLatest
      else if (piece) stretches.push({ text: this.texts.get(piece) ?? piece, isNext, isLatest })
    }
    return stretches
  }
  private withMarks(tree: Node, inside?: Node): Node {
    return mapAst(tree, node => {
      const mark = node === this.next?.part ? NEXT : node === this.latest ? LATEST : null
      if (!mark || node === inside) return null
      return { t: 'name', name: mark + print(this.withMarks(node, node)) + mark }
    })
  }
  private textOf(tree: Node): string {
    return print(tree)
      .split(MARKS)
      .map(piece => this.texts.get(piece) ?? piece)
      .join('')
  }

  /** The next part whose result reads differently; those on the way to it are worked out in passing. */
  private findNext(): Step | null {
    for (;;) {
      const part = this.partIn({ node: this.tree, place: { ...INSIDE, isWhole: true } })
      if (!part) return null
      const step = this.workOut(part)
      if (step.text !== this.textOf(part.node)) return step
      this.put(step)
    }
  }

  /** The part that can be worked out first: all that is inside it is done. */
  private partIn(part: Part): Part | null {
    const { node, place } = part
    const within = (nodes: readonly Node[], of: Partial<Place> = {}): Part | null =>
      firstPart(
        nodes.map(one => ({ node: one, place: { ...INSIDE, isReference: place.isReference, ...of } })),
        one => this.partIn(one),
      )
    if (isDone(node)) return null
    switch (node.t) {
      case 'fn':
        if (WHOLE.has(node.name) || isKept(node)) return part
        return this.partOfCall(node, args => within(args, { isReference: TAKE_REFERENCES.has(node.name) })) ?? part
      case 'bin':
        if (node.op === ':') return part
        return within([node.a, node.b], { isNumber: ARITHMETIC.has(node.op) }) ?? part
      case 'neg':
      case 'pct':
        return within([node.a], { isNumber: true }) ?? part
      case 'paren':
      case 'at':
        return within([node.a]) ?? part
      default:
        return part
    }
  }
  /** Of IF the branch that isn't taken is never worked out. */
  private partOfCall(
    { name, args }: { name: string; args: readonly Node[] },
    within: (args: readonly Node[]) => Part | null,
  ): Part | null {
    if (name !== 'IF' || !args[0]) return within(args)
    return within([args[0]]) ?? (this.branchOf(args) ? null : within(args.slice(1)))
  }
  private branchOf(args: readonly Node[]): Node | null {
    return args.length < 2 || args.length > 3 ? null : branchOf(args, this.valueOf(args[0]!))
  }

  private workOut(part: Part): Step {
    const { node } = part
    const branch = node.t === 'fn' && node.name === 'IF' ? this.branchOf(node.args) : null
    if (branch) return { part: node, becomes: branch, text: this.textOf(branch) }
    const value = this.valueOf(node)
    const text = staysWritten(part, value) ? this.textOf(node) : textOfValue(value, part.place)
    const name = `${MARK}${this.values.size}${MARK}`
    this.values.set(name, value)
    this.texts.set(name, text)
    return { part: node, becomes: { t: 'name', name }, text }
  }
  private valueOf(node: Node): Value {
    try {
      return evaluate(node, this.ctx)
    } catch (failure) {
      return failure instanceof Exhausted || failure instanceof Endless ? ERR.CALC : ERR.VALUE
    }
  }
  private put({ part, becomes }: Step): void {
    this.tree = mapAst(this.tree, node => (node === part ? becomes : null))
  }
}
