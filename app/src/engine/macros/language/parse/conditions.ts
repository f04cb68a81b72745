// Conditional compilation: #If, #ElseIf, #Else, #End If and #Const. Lines that don't count are emptied before the text
// is cut into tokens, so that all others keep their numbers.
import { toBool } from '../convert.ts'
import { VbaError, VbaSyntax } from '../errors.ts'
import { EMPTY, type MacroValue } from '../macro-values.ts'
import { combine, negate } from '../operators.ts'
import { expression } from './expressions.ts'
import { Reader } from './reader.ts'
import type { ExpressionNode } from './tree.ts'

const DIRECTIVE = /^[ \t]*#[ \t]*(if|elseif|else|end[ \t]*if|const)\b(.*)$/i
const ANY_DIRECTIVE = /^[ \t]*#[ \t]*(?:if|const)\b/im

/** What the language says about where it runs. Anything else is False. */
const KNOWN: readonly [string, boolean][] = [
  ['vba7', true],
  ['vba6', true],
  ['win64', true],
  ['win32', true],
]

function worth(e: ExpressionNode, names: ReadonlyMap<string, MacroValue>): MacroValue {
  switch (e.type) {
    case 'lit':
      return e.v
    case 'paren':
      return worth(e.e, names)
    case 'name':
      return names.get(e.low) ?? EMPTY
    case 'neg':
      return negate(worth(e.e, names))
    case 'not':
      return !toBool(worth(e.e, names))
    case 'bin':
      return combine(e.op, worth(e.a, names), worth(e.b, names), null, false)
    default:
      return EMPTY
  }
}

/** The value of a line's expression. */
function valueIn(text: string, names: ReadonlyMap<string, MacroValue>, module: string, line: number): MacroValue {
  try {
    return worth(expression(new Reader(text, module)), names)
  } catch (e) {
    if (e instanceof VbaError) throw new VbaSyntax(`${e.description}.`, line, module)
    if (e instanceof VbaSyntax) e.line = line
    throw e
  }
}

interface Open {
  /** Whether the lines around count. */
  readonly outside: boolean
  /** Whether a branch was already taken. */
  taken: boolean
}

/** The text with only the lines that count here. */
export function withConditions(text: string, module: string): string {
  if (!ANY_DIRECTIVE.test(text)) return text
  const names = new Map<string, MacroValue>(KNOWN)
  const open: Open[] = []
  let counts = true
  const lines = text.split(/\r?\r\n|\r|\n/).map((line, i) => {
    const found = DIRECTIVE.exec(line)
    if (!found) return counts ? line : ''
    const word = found[1]!.toLowerCase().replace(/\s/g, '')
    const valueHere = (text: string): MacroValue => valueIn(text, names, module, i + 1)
    const holds = (): boolean => {
      const value = valueHere(found[2]!)
      return value === true || (typeof value === 'number' && value !== 0)
    }
    if (word === 'if') {
      open.push({ outside: counts, taken: counts && holds() })
      counts = open.at(-1)!.taken
    } else if (word === 'const') {
      const [, name, value] = /^\s*(\w+)\s*=(.*)$/.exec(found[2]!) ?? []
      if (counts && name) names.set(name.toLowerCase(), valueHere(value!))
    } else {
      const around = open.at(-1)
      if (!around) throw new VbaSyntax(`#${found[1]} without a matching start.`, i + 1, module)
      if (word === 'endif') {
        open.pop()
        counts = around.outside
      } else {
        counts = around.outside && !around.taken && (word === 'else' || holds())
        around.taken ||= counts
      }
    }
    return ''
  })
  if (open.length > 0) throw new VbaSyntax('#If is missing its #End If.', lines.length, module)
  return lines.join('\n')
}
