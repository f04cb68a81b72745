// Procedures in the text of a module: where each begins and ends, adding one and taking one out. It works line by line,
// so that it does for code that is half written, too.
import { literalPattern } from '../../core/texts.ts'

/** A procedure as it stands in the code. Lines count from 0. */
export interface ProcedureText {
  readonly name: string
  readonly kind: 'sub' | 'function' | 'property'
  readonly first: number
  /** The line with its End, or the module's last one. */
  readonly last: number
}

const NAME = String.raw`[\p{L}_][\p{L}\p{M}\p{N}_]*`
const HEADING = new RegExp(
  String.raw`^\s*(?:(?:public|private|friend|static)\s+)*(sub|function|property\s+(?:get|let|set))\s+(${NAME})`,
  'iu',
)
const END = /^\s*end\s+(?:sub|function|property)\b/i

const KINDS = { s: 'sub', f: 'function', p: 'property' } as const

/** The statements of a line, without texts and comments. */
const statementsOf = (line: string): string[] =>
  line
    .replace(/"(?:[^"]|"")*"?/g, '""')
    .replace(/'.*$/, '')
    .split(':')

/** The procedures of a module, in their order. */
export function proceduresOf(code: string): ProcedureText[] {
  const lines = code.split('\n')
  const found: ProcedureText[] = []
  for (let i = 0; i < lines.length; i++) {
    const [, kind = '', name = ''] = HEADING.exec(lines[i]!) ?? []
    if (!name) continue
    const first = i
    while (i < lines.length - 1 && !statementsOf(lines[i]!).some(statement => END.test(statement))) i++
    found.push({ name, kind: KINDS[kind[0]!.toLowerCase() as keyof typeof KINDS], first, last: i })
  }
  return found
}

const isNamed = (name: string): ((procedure: ProcedureText) => boolean) => {
  const low = name.toLowerCase()
  return procedure => procedure.name.toLowerCase() === low
}

/** Whether a module has a procedure of a name, whatever its kind. */
export const hasProc = (code: string, name: string): boolean => proceduresOf(code).some(isNamed(name))

/** The code without a procedure and the comments right above it. */
export function removeProc(code: string, name: string): string {
  const procedure = proceduresOf(code).find(isNamed(name))
  if (!procedure) return code
  const lines = code.split('\n')
  let { first } = procedure
  while (first > 0 && /^\s*'/.test(lines[first - 1]!)) first--
  lines.splice(first, procedure.last - first + 1)
  return lines
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .replace(/^\n+/, '')
}

/** The code with an empty Sub behind everything else. */
export function appendSub(code: string, name: string): string {
  const before = code.trimEnd()
  return `${before && `${before}\n\n`}Sub ${name}()\n\nEnd Sub`
}

/** The code with a procedure for an event, and the number of its first inner line, from 1. */
export function withProcedure(code: string, procedure: string): { code: string; line: number } {
  const heading = new RegExp(`\\bSub\\s+${literalPattern(procedure)}\\s*\\(`, 'i')
  const before = code.trimEnd()
  const now = heading.test(code) ? code : `${before}${before ? '\n\n' : ''}Private Sub ${procedure}()\n    \nEnd Sub\n`
  return { code: now, line: now.split('\n').findIndex(line => heading.test(line)) + 2 }
}
