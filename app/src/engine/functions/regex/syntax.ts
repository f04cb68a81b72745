// Reads a regular expression into a tree. The platform has accepted the expression before, so only
// its structure is looked for here; what a single character class or escape matches is asked of the
// platform itself, one character at a time.

/** Whether a character, given by its code, is one of a set. */
export type CharTest = (code: number) => boolean

export type RegexNode =
  | { t: 'char'; test: CharTest }
  | { t: 'sequence'; items: RegexNode[] }
  | { t: 'either'; options: RegexNode[] }
  | { t: 'repeat'; item: RegexNode; min: number; max: number; lazy: boolean; firstGroup: number; lastGroup: number }
  | { t: 'group'; index: number; item: RegexNode }
  | { t: 'look'; item: RegexNode; behind: boolean; negative: boolean }
  | { t: 'edge'; at: 'start' | 'end'; everyLine: boolean }
  | { t: 'word'; negative: boolean; isWord: CharTest }
  | { t: 'same'; groups: number[]; ignoreCase: boolean }

export interface Flags {
  unicode: boolean
  ignoreCase: boolean
  multiline: boolean
  dotAll: boolean
}

export interface RegexTree {
  root: RegexNode
  /** Capture groups, the whole match not counted. */
  groupCount: number
  /** Numbers of the groups of each name; alternatives may share one. */
  names: ReadonlyMap<string, number[]>
}

/** Asks the platform about each character once. */
function charTest(source: string, flags: Flags): CharTest {
  const letters = (flags.unicode ? 'u' : '') + (flags.ignoreCase ? 'i' : '') + (flags.dotAll ? 's' : '')
  const one = new RegExp(`^(?:${source})$`, letters)
  const known = new Map<number, boolean>()
  return code => {
    let yes = known.get(code)
    if (yes === undefined) {
      yes = one.test(String.fromCodePoint(code))
      known.set(code, yes)
    }
    return yes
  }
}

/** Escapes that stand for one character, longest first; what fits none is the escaped character itself. */
const UNICODE_ESCAPES =
  /\\(?:u\{[\da-fA-F]+\}|u[dD][89abAB][\da-fA-F]{2}\\u[dD][c-fC-F][\da-fA-F]{2}|u[\da-fA-F]{4}|x[\da-fA-F]{2}|c[a-zA-Z]|[pP]\{[^}]*\}|.)/uy
const PLAIN_ESCAPES = /\\(?:u[\da-fA-F]{4}|x[\da-fA-F]{2}|c[a-zA-Z]|[0-3][0-7]{0,2}|[4-7][0-7]?|(?=c)|.)/sy
const QUANTIFIER = /(?:([*+?])|\{(\d+)(?:(,)(\d*))?\})(\??)/y
const LOOK = /\(\?(<?)([=!])/y
const NAMED = /\(\?<([^>]+)>/y
const MODIFIERS = /\(\?([ims]*)(?:-([ims]*))?:/y

export function readRegex(pattern: string, flags: Flags): RegexTree {
  let i = 0
  let groupCount = 0
  const names = new Map<string, number[]>()
  // A choice of nothing always matches, and its result lists every group of the expression.
  const empty = new RegExp(`${pattern}|`, flags.unicode ? 'u' : '').exec('')!
  const allGroups = empty.length - 1
  const hasNames = empty.groups !== undefined

  const take = (token: RegExp): RegExpExecArray | null => {
    token.lastIndex = i
    const m = token.exec(pattern)
    if (m) i = token.lastIndex
    return m
  }

  function readChoice(f: Flags): RegexNode {
    const options = [readSequence(f)]
    while (pattern[i] === '|') {
      i++
      options.push(readSequence(f))
    }
    return options.length === 1 ? options[0]! : { t: 'either', options }
  }

  function readSequence(f: Flags): RegexNode {
    const items: RegexNode[] = []
    while (i < pattern.length && pattern[i] !== '|' && pattern[i] !== ')') {
      const firstGroup = groupCount + 1
      const item = readItem(f)
      const m = take(QUANTIFIER)
      if (!m) {
        items.push(item)
        continue
      }
      const min = m[1] ? (m[1] === '+' ? 1 : 0) : Number(m[2])
      const max = m[1]
        ? m[1] === '?'
          ? 1
          : Number.POSITIVE_INFINITY
        : m[3]
          ? Number(m[4] || Number.POSITIVE_INFINITY)
          : min
      items.push({ t: 'repeat', item, min, max, lazy: m[5] !== '', firstGroup, lastGroup: groupCount })
    }
    return items.length === 1 ? items[0]! : { t: 'sequence', items }
  }

  function readItem(f: Flags): RegexNode {
    const c = pattern[i]!
    if (c === '(') return readGroup(f)
    if (c === '\\') return readEscape(f)
    if (c === '[') return readClass(f)
    const length = f.unicode && pattern.codePointAt(i)! > 0xffff ? 2 : 1
    const literal = pattern.slice(i, i + length)
    i += length
    if (c === '^') return { t: 'edge', at: 'start', everyLine: f.multiline }
    if (c === '$') return { t: 'edge', at: 'end', everyLine: f.multiline }
    if (c === '.') return { t: 'char', test: charTest('.', f) }
    if (f.ignoreCase) return { t: 'char', test: charTest(/[{}\]/]/.test(literal) ? `\\${literal}` : literal, f) }
    const wanted = literal.codePointAt(0)
    return { t: 'char', test: code => code === wanted }
  }

  function readClass(f: Flags): RegexNode {
    const start = i
    while (pattern[i] !== ']') i += pattern[i] === '\\' ? 2 : 1
    i++
    return { t: 'char', test: charTest(pattern.slice(start, i), f) }
  }

  function readGroup(f: Flags): RegexNode {
    const close = <T extends RegexNode>(node: T): T => {
      i++
      return node
    }
    const look = take(LOOK)
    if (look) return close({ t: 'look', behind: look[1] !== '', negative: look[2] === '!', item: readChoice(f) })
    const modifiers = take(MODIFIERS)
    if (modifiers) {
      const set = (letter: string, now: boolean) =>
        (now || modifiers[1]!.includes(letter)) && !modifiers[2]?.includes(letter)
      return close(
        readChoice({
          unicode: f.unicode,
          ignoreCase: set('i', f.ignoreCase),
          multiline: set('m', f.multiline),
          dotAll: set('s', f.dotAll),
        }),
      )
    }
    const name = take(NAMED)?.[1]
    if (name === undefined) i++
    const index = ++groupCount
    if (name !== undefined) groupsNamed(name).push(index)
    return close({ t: 'group', index, item: readChoice(f) })
  }

  function readEscape(f: Flags): RegexNode {
    const next = pattern[i + 1]!
    if (next === 'b' || next === 'B') {
      i += 2
      return { t: 'word', negative: next === 'B', isWord: charTest('\\w', f) }
    }
    const digits = /^[1-9]\d*/.exec(pattern.slice(i + 1))?.[0]
    if (digits !== undefined && Number(digits) <= allGroups) {
      i += 1 + digits.length
      return { t: 'same', groups: [Number(digits)], ignoreCase: f.ignoreCase }
    }
    if (next === 'k' && hasNames) {
      const end = pattern.indexOf('>', i)
      const groups = groupsNamed(pattern.slice(i + 3, end))
      i = end + 1
      return { t: 'same', groups, ignoreCase: f.ignoreCase }
    }
    const [escaped] = take(f.unicode ? UNICODE_ESCAPES : PLAIN_ESCAPES)!
    return { t: 'char', test: charTest(escaped === '\\' ? '\\\\' : escaped, f) }
  }

  /** The list of a name's groups; those that stand further on join it later. */
  function groupsNamed(name: string): number[] {
    const groups = names.get(name) ?? []
    names.set(name, groups)
    return groups
  }

  return { root: readChoice(flags), groupCount, names }
}
