// Regular expressions for worksheet functions and macros, in the platform's syntax and with its results, but
// without its weakness: an expression such as (a+)+$ never freezes the program on a long text.
import { quickLength } from './cost.ts'
import { type Find, type Match, platformFind, steadyFind } from './find.ts'
import { TooMuchWork } from './matcher.ts'
import { compile, type Program, TooLarge } from './program.ts'
import { type Flags, readRegex } from './syntax.ts'

export type { Match } from './find.ts'

export interface Regex {
  /** The first match in a text, or null. */
  first(text: string): Match | null
  /** All matches in order, none overlapping another. */
  all(text: string): Match[]
}

/** Whether a search ended because the expression is too large or needs too many steps. */
export const isTooHard = (error: unknown): boolean => error instanceof TooMuchWork || error instanceof TooLarge

/** Compiles an expression; throws a SyntaxError when it is none. */
function compileAs(pattern: string, flags: Flags): Regex {
  const { unicode, ignoreCase, multiline } = flags
  const platform = new RegExp(pattern, `g${unicode ? 'u' : ''}${ignoreCase ? 'i' : ''}${multiline ? 'm' : ''}`)
  const tree = readRegex(pattern, flags)
  const quick = quickLength(tree.root, pattern.length)
  let program: Program | undefined
  const searchIn = (text: string): Find => {
    if (text.length <= quick) return platformFind(platform, text)
    program ??= compile(tree.root, tree.groupCount)
    return steadyFind(program, tree, text, unicode)
  }
  return {
    first: text => searchIn(text)(0),
    all(text) {
      const find = searchIn(text)
      const matches: Match[] = []
      let from = 0
      while (from <= text.length) {
        const match = find(from)
        if (!match) break
        matches.push(match)
        from = match.at + match.groups[0]!.length
        // Behind an empty match the search goes on one character further.
        if (match.groups[0] === '') from += unicode && (text.codePointAt(from) ?? 0) > 0xffff ? 2 : 1
      }
      return matches
    },
  }
}

/** The first way of reading an expression in which it is one. */
function compileEither(pattern: string, ways: readonly Flags[]): Regex | null {
  for (const flags of ways) {
    try {
      return compileAs(pattern, flags)
    } catch (error) {
      if (!(error instanceof SyntaxError)) throw error
    }
  }
  return null
}

/** Expressions by their text: a column of formulas mostly uses one. */
const compiled = new Map<string, Regex | null>()
const MAX_COMPILED = 200

function remembered(pattern: string, ways: readonly Flags[]): Regex | null {
  const key = `${JSON.stringify(ways)}${pattern}`
  let regex = compiled.get(key)
  if (regex === undefined) {
    if (compiled.size >= MAX_COMPILED) compiled.clear()
    regex = compileEither(pattern, ways)
    compiled.set(key, regex)
  }
  return regex
}

/** A regular expression, with its characters taken as Unicode where its syntax allows; null when it is none. */
export const regexOf = (pattern: string, ignoreCase: boolean): Regex | null =>
  remembered(pattern, ignoreCase ? IGNORING_CASE : EXACT)

const waysOf = (ignoreCase: boolean): readonly Flags[] =>
  [true, false].map(unicode => ({ unicode, ignoreCase, multiline: false, dotAll: false }))
const EXACT = waysOf(false)
const IGNORING_CASE = waysOf(true)

/** The same as macros write them: characters are 16-bit units, and ^ and $ may stand for the ends of lines. */
export const macroRegexOf = (pattern: string, ignoreCase: boolean, multiline: boolean): Regex | null =>
  remembered(pattern, [{ unicode: false, ignoreCase, multiline, dotAll: false }])
