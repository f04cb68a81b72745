// Walks over the tokens of one module for the parser, and words its errors.
import { VbaSyntax } from '../errors.ts'
import { Lexer, type MacroToken } from './lexer.ts'

/** Deeper nesting of brackets and blocks is refused before it exhausts the stack. */
const DEEPEST = 200

export class Reader {
  readonly #lexer: Lexer
  /** The tokens of the line that is being read. */
  #tokens: MacroToken[]
  readonly #module: string
  #at = 0
  #depth = 0
  /** How many If statements on one line are being read: in them, Else ends a statement. */
  singleIf = 0
  /** Where the last bracket behind a blank stood at the start of a statement. */
  spacedBracket = 0

  /** Types of names without one, by their first letter. */
  readonly letterTypes = new Map<string, string>()

  constructor(text: string, module: string) {
    this.#lexer = new Lexer(text)
    this.#tokens = this.#lexer.nextLine()
    this.#module = module
  }

  /** The token this many places ahead; the end of the line beyond it. */
  peek(ahead = 0): MacroToken {
    return this.#tokens[this.#at + ahead] ?? this.#tokens.at(-1)!
  }
  next(): MacroToken {
    const token = this.peek()
    if (token.t !== 'eof' && ++this.#at === this.#tokens.length) {
      this.#tokens = this.#lexer.nextLine()
      this.#at = 0
    }
    return token
  }
  /** Where the reader stands in its line, to come back with `rewind`. */
  mark(): number {
    return this.#at
  }
  rewind(mark: number): void {
    this.#at = mark
  }

  /** Whether a word stands here that is not written in square brackets. */
  isId(word: string, ahead = 0): boolean {
    const token = this.peek(ahead)
    return token.low === word && !token.br
  }
  eatId(word: string): boolean {
    const found = this.isId(word)
    if (found) this.next()
    return found
  }
  expectId(word: string, what = word[0]!.toUpperCase() + word.slice(1)): void {
    if (!this.eatId(word)) throw this.error(`Expected ${what}.`)
  }
  isOp(op: string, ahead = 0): boolean {
    const token = this.peek(ahead)
    return token.t === 'op' && token.v === op
  }
  eatOp(op: string): boolean {
    const found = this.isOp(op)
    if (found) this.next()
    return found
  }
  expectOp(op: string): void {
    if (!this.eatOp(op)) throw this.error(`Expected "${op}".`)
  }

  get atLineEnd(): boolean {
    const { t } = this.peek()
    return t === 'nl' || t === 'eof'
  }
  /** Whether a statement ends here. */
  get atEnd(): boolean {
    return this.atLineEnd || this.isOp(':') || (this.singleIf > 0 && this.isId('else'))
  }
  endStatement(): void {
    if (!this.atEnd) throw this.error('Expected the end of the statement.')
  }
  skipLineEnds(): void {
    while (this.peek().t === 'nl' || this.isOp(':')) this.next()
  }
  skipLine(): void {
    while (!this.atLineEnd) this.next()
  }

  /** Any name, keywords included. */
  ident(what = 'a name'): MacroToken {
    const token = this.next()
    if (token.t !== 'id') throw this.error(`Expected ${what}.`, token)
    return token
  }

  /** The type that a name has by itself: by the character behind it, or by its first letter. */
  typeOf({ type, low }: MacroToken): string | undefined {
    return type ?? this.letterTypes.get(low[0]!)
  }

  /** `Next j, i` closes two loops: the comma becomes a second Next. */
  splitNext(): void {
    const comma = this.peek()
    const next: MacroToken = { ...comma, t: 'id', v: 'Next', low: 'next' }
    this.#tokens.splice(this.#at, 1, { ...comma, v: ':' }, next)
  }

  /** Reads something that may hold more of its kind. */
  nested<T>(read: () => T): T {
    if (++this.#depth > DEEPEST) throw this.error('This is nested too deeply.')
    const result = read()
    this.#depth--
    return result
  }

  error(message: string, token: MacroToken = this.peek()): VbaSyntax {
    return new VbaSyntax(message, token.line, this.#module)
  }
}
