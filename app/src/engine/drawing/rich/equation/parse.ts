// Reads equations as people type them. Every text means something: what is not closed runs to the end of what it
// stands in, and a sign that closes nothing is shown or left out.
import type { MathDelimited, MathNode, MathRow, MathSymbol } from './nodes.ts'
import { ACCENT, BIGOP, FUNCS, GREEK, LIMITS, OPS, SPACED, SYM, WIDE } from './symbols.ts'
import { TEXT_COMMANDS, type Token, tokenize } from './tokens.ts'

/** Deeper ones are refused: they would not fit on any page. */
const MAX_DEPTH = 100
const MAX_LEVELS = 500

const tooDeep = (): Error => new Error(`it is nested more than ${MAX_DEPTH} levels deep.`)

/** What is open around the place that is being read. `bracket` is closed by ")" and "]" alike: (0,1]. */
type Construct = 'bar' | 'brace' | 'bracket' | 'index' | 'left'

/** Brackets of \left and \right that have names. */
const DELIMITERS = new Map([
  ['lbrace', '{'],
  ['rbrace', '}'],
  ['{', '{'],
  ['}', '}'],
  ['langle', '⟨'],
  ['rangle', '⟩'],
  ['vert', '|'],
])

/** Root signs, with the small number on them. */
const ROOTS = new Map([
  ['√', ''],
  ['∛', '3'],
  ['∜', '4'],
])

const symbol = (v: string, more: Omit<MathSymbol, 't' | 'v'> = {}): MathSymbol => ({ t: 'sym', v, ...more })
const isCharacter = (token: Token | undefined, signs: string): boolean => token?.k === 'ch' && signs.includes(token.v)
const isOperator = (node: MathNode | undefined): boolean => node?.t === 'sym' && node.op === true
const isBlank = (node: MathNode): boolean => node.t === 'sym' && node.v !== '' && node.v.trim() === ''

/** A sum, a limit: what follows belongs to it, also when that is a fraction. */
function governs(node: MathNode | undefined): boolean {
  if (node?.t === 'scripts') return governs(node.base)
  return node?.t === 'bigop' || (node?.t === 'fn' && node.limits === true)
}
const parts = (node: MathNode): boolean => isOperator(node) || isBlank(node) || governs(node)

const rowOf = (items: MathNode[]): MathNode => (items.length === 1 ? items[0]! : { t: 'row', items })

/** One side of a fraction; brackets around all of it are not needed there. */
function sideOf(items: MathNode[]): MathNode {
  const side = rowOf(items)
  const isBinomial = side.t === 'delim' && side.body.t === 'frac'
  return side.t === 'delim' && side.l === '(' && side.r === ')' && !isBinomial ? side.body : side
}

/** The letters of a group as plain text. */
function plainText(node: MathNode): string {
  if (node.t === 'row') return node.items.map(plainText).join('')
  return 'v' in node ? node.v : ''
}

/** Things that are read side by side, each with whether a blank parts it from the one before. */
class Row {
  readonly items: MathNode[] = []
  readonly gaps: boolean[] = []

  add(node: MathNode, gap = false): void {
    const before = this.items.at(-1)
    if (gap && before?.t === 'sym' && before.v === ',') before.apart = true
    this.items.push(node)
    this.gaps.push(gap)
  }

  /** Takes off what is written together at the end: the upper side of a fraction. */
  takeTogether(): MathNode[] {
    const { items, gaps } = this
    let from = items.length
    while (from > 0 && !this.partsAt(from - 1)) if (gaps[--from]) break
    if (from === items.length && governs(items.at(-1))) from--
    gaps.length = from
    return items.splice(from)
  }
  /** Whether an item ends what is written together. max(a, b) is a value, unlike a limit with its scripts. */
  private partsAt(i: number): boolean {
    const { items, gaps } = this
    const node = items[i]!
    const isCall = node.t === 'fn' && items[i + 1]?.t === 'delim' && !gaps[i + 1]
    return !isCall && parts(node)
  }
}

/** Gives the last of some items a script. A power of a power goes to the last sign of the first one. */
function addScript(items: MathNode[], key: 'sub' | 'sup', script: MathNode, level = 0): void {
  if (level > MAX_DEPTH) throw tooDeep()
  const base = items.pop() ?? symbol('')
  if (base.t !== 'scripts') items.push({ t: 'scripts', base, [key]: script })
  else if (key === 'sub' || !base.sup) items.push({ ...base, [key]: script })
  else {
    const inner = base.sup.t === 'row' ? [...base.sup.items] : [base.sup]
    addScript(inner, 'sup', script, level + 1)
    items.push({ ...base, sup: rowOf(inner) })
  }
}

class Reader {
  private readonly tokens: readonly Token[]
  private at = 0
  private depth = 0
  private readonly open: Construct[] = []

  constructor(tokens: readonly Token[]) {
    this.tokens = tokens
  }

  private get next(): Token | undefined {
    return this.tokens[this.at]
  }
  /** Passes a character if it comes next. */
  private take(signs: string): boolean {
    if (!isCharacter(this.next, signs)) return false
    this.at++
    return true
  }

  /** Whether a token closes something that is open, and so ends the row that holds `items`. */
  private ends(token: Token, items: readonly MathNode[]): boolean {
    if (token.k === 'cmd') return token.v === 'right' && this.open.includes('left')
    if (token.k !== 'ch') return false
    if (token.v === '}') return this.open.includes('brace')
    // After an operator, or with nothing before it, a bar opens.
    if (token.v === '|') return this.open.at(-1) === 'bar' && items.length > 0 && !isOperator(items.at(-1))
    if (token.v !== ')' && token.v !== ']') return false
    const around = this.open.findLast(construct => construct !== 'bar')
    return around === 'bracket' || (around === 'index' && token.v === ']')
  }

  row(): MathRow {
    const row = new Row()
    const { items } = row
    for (let token = this.next; token && !this.ends(token, items); token = this.next) {
      if (this.take('}')) continue
      if (this.script(items)) {
        if (row.gaps.length === 0) row.gaps.push(false)
      } else if (items.length > 0 && this.take('/')) {
        const num = sideOf(row.takeTogether())
        row.add({ t: 'frac', num, den: this.below() })
      } else row.add(this.atom(), token.gap)
    }
    return { t: 'row', items }
  }
  private rowIn(construct: Construct): MathRow {
    this.open.push(construct)
    const row = this.row()
    this.open.pop()
    return row
  }

  private script(items: MathNode[]): boolean {
    const key = isCharacter(this.next, '^') ? 'sup' : isCharacter(this.next, '_') ? 'sub' : null
    if (!key) return false
    this.at++
    addScript(items, key, this.signed())
    return true
  }
  /** A script: one group, with a sign that stands before it. */
  private signed(): MathNode {
    if (!isCharacter(this.next, '+-')) return this.group()
    const sign = this.atom()
    const { next, at } = this
    if (!next || next.gap || this.ends(next, [sign]) || isCharacter(next, '^_/}')) return { t: 'row', items: [sign] }
    const value = this.atom()
    if (!parts(value)) return { t: 'row', items: [sign, value] }
    this.at = at
    return { t: 'row', items: [sign] }
  }

  /** The lower side of a fraction: a number alone, or what is written together. */
  private below(): MathNode {
    const items: MathNode[] = []
    if (isCharacter(this.next, '+-')) items.push(this.atom())
    const first = items.length
    const isNumber = this.next?.k === 'num'
    for (let token = this.next; token && !this.ends(token, items) && !isCharacter(token, '/'); token = this.next) {
      if (this.take('}')) continue
      if (items.length > first) {
        if (this.script(items)) continue
        // 5!/3! and 9%/3%: these signs belong to their number.
        const isPart = !token.gap && isCharacter(token, '!%')
        if ((isNumber && !isPart) || (token.gap && !governs(items.at(-1)))) break
      }
      const start = this.at
      const node = this.atom()
      const isEnd = items.length > first ? parts(node) : isOperator(node) || isBlank(node)
      if (isEnd) {
        this.at = start
        break
      }
      items.push(node)
    }
    return sideOf(items)
  }

  private group(): MathNode {
    const { next } = this
    if (!next || this.ends(next, [])) return { t: 'row', items: [] }
    return this.atom()
  }

  private atom(): MathNode {
    if (++this.depth > MAX_DEPTH) throw tooDeep()
    const token = this.tokens[this.at++]!
    const node =
      token.k === 'cmd' ? this.command(token.v) : token.k === 'ch' ? this.character(token.v) : this.literal(token)
    this.depth--
    return node
  }

  private literal({ k, v }: Token): MathNode {
    return k === 'num' ? symbol(v, { num: true }) : { t: 'text', v }
  }

  private character(v: string): MathNode {
    if (v === '{') {
      const row = this.rowIn('brace')
      this.take('}')
      return row
    }
    if (v === '(' || v === '[') return this.bracketed(v, 'bracket', ')]')
    if (v === '|') return this.bracketed(v, 'bar', '|')
    const index = ROOTS.get(v)
    if (index !== undefined) return this.typedRoot(index)
    if (v === '-') return symbol('−', { op: true })
    if (v === '*') return symbol('∗', { op: true })
    if (v === "'") return symbol('′')
    return symbol(v, { ...(/[a-z]/i.test(v) && { italic: true }), ...(OPS.has(v) && { op: true }) })
  }
  /** √x, or √(x+1) without the brackets. */
  private typedRoot(index: string): MathNode {
    const body = sideOf([this.group()])
    return index ? { t: 'sqrt', index: symbol(index, { num: true }), body } : { t: 'sqrt', body }
  }
  /** What stands in brackets; one that nothing closes is a plain sign. */
  private bracketed(l: string, construct: Construct, closers: string): MathRow | MathDelimited {
    const body = this.rowIn(construct)
    const { next } = this
    if (next && this.take(closers)) return { t: 'delim', l, r: next.v, body }
    return { t: 'row', items: [symbol(l), ...body.items] }
  }

  private command(name: string): MathNode {
    const build = CONSTRUCTS.get(name)
    if (build) return build(this)
    if (TEXT_COMMANDS.has(name)) return { t: 'text', v: plainText(this.group()) }
    const accent = ACCENT.get(name)
    if (accent) return { t: 'accent', a: accent, wide: WIDE.has(name), body: this.group() }
    const large = BIGOP.get(name)
    if (large) return { t: 'bigop', v: large, integral: name.includes('int') }
    if (FUNCS.has(name)) return { t: 'fn', v: name, limits: LIMITS.has(name) }
    const letter = GREEK.get(name)
    if (letter) return symbol(letter, /^[a-z]/.test(name) ? { italic: true } : {})
    const sign = SYM.get(name)
    if (sign !== undefined) return symbol(sign, SPACED.has(sign) ? { op: true } : {})
    return { t: 'text', v: `\\${name}` }
  }

  fraction(noLine = false): MathNode {
    const [num, den] = [this.group(), this.group()]
    return { t: 'frac', num, den, ...(noLine && { noLine }) }
  }
  root(): MathNode {
    if (!this.take('[')) return { t: 'sqrt', body: this.group() }
    const index = this.rowIn('index')
    this.take(']')
    return { t: 'sqrt', index, body: this.group() }
  }
  growing(): MathNode {
    const l = this.delimiter()
    const body = this.rowIn('left')
    const isClosed = this.next?.k === 'cmd' && this.next.v === 'right'
    if (isClosed) this.at++
    return { t: 'delim', l, r: isClosed ? this.delimiter() : '', body }
  }
  private delimiter(): string {
    const token = this.tokens[this.at++]
    if (!token) return ''
    if (token.k === 'cmd') return DELIMITERS.get(token.v) ?? ''
    return token.v === '.' ? '' : token.v
  }
  bold(): MathNode {
    return { t: 'style', bold: true, body: this.group() }
  }
}

const CONSTRUCTS: ReadonlyMap<string, (reader: Reader) => MathNode> = new Map([
  ['frac', reader => reader.fraction()],
  ['dfrac', reader => reader.fraction()],
  ['tfrac', reader => reader.fraction()],
  ['binom', reader => ({ t: 'delim', l: '(', r: ')', body: reader.fraction(true) })],
  ['sqrt', reader => reader.root()],
  ['left', reader => reader.growing()],
  ['mathbf', reader => reader.bold()],
])

const childrenOf = (node: MathNode): readonly (MathNode | undefined)[] => {
  switch (node.t) {
    case 'row':
      return node.items
    case 'frac':
      return [node.num, node.den]
    case 'scripts':
      return [node.base, node.sup, node.sub]
    case 'sqrt':
      return [node.body, node.index]
    case 'delim':
    case 'accent':
    case 'style':
      return [node.body]
    default:
      return []
  }
}
/** Long chains such as 1/2/3/4 are deep, too. */
function checkDepth(node: MathNode, level = 0): void {
  if (level > MAX_LEVELS) throw tooDeep()
  for (const child of childrenOf(node)) if (child) checkDepth(child, level + 1)
}

/** Reads an equation. It fails only when brackets or fractions are nested too deep to be shown. */
export function parseMath(source: string | null | undefined): MathRow {
  const tree = new Reader(tokenize(source ?? '')).row()
  checkDepth(tree)
  return tree
}
