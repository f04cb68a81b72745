// The lines at which a run can stop: those where a statement begins that does something.
import { VbaSyntax } from '../language/errors.ts'
import { parseModule } from '../language/parse/module.ts'
import type { StatementNode } from '../language/parse/tree.ts'

/** The statements inside another one. */
function inside(s: StatementNode): readonly StatementNode[] {
  if (s.type === 'if') return [...s.arms.flatMap(({ body }) => body), ...(s.els ?? [])]
  if (s.type === 'select') return [...s.cases.flatMap(({ body }) => body), ...(s.els ?? [])]
  return 'body' in s ? s.body : []
}

function addLines(list: readonly StatementNode[], lines: Set<number>): void {
  for (const s of list) {
    if (s.type !== 'label' && s.type !== 'dim' && s.type !== 'const') lines.add(s.line)
    addLines(inside(s), lines)
  }
}

const NOTHING_RUNS =
  /^\s*(?:$|'|(?:rem|dim|option)\b|(?:(?:public|private)\s+)?(?:sub|function|property)\b|end\s+(?:sub|function|property)\b)/i

/**
 * The line where a run stops for a breakpoint on a line, both from 1: a statement over several lines stops at its first
 * one. Null where no statement begins.
 */
export function stoppingLine(code: string, line: number): number | null {
  const lines = code.split('\n')
  let first = line
  while (first > 1 && /[ \t]_\s*$/.test(lines[first - 2]!)) first--
  try {
    const found = new Set<number>()
    for (const { body } of parseModule(code).procs) addLines(body, found)
    return found.has(first) ? first : null
  } catch (e) {
    if (!(e instanceof VbaSyntax)) throw e
    // Half-written code is judged by the words of the line.
    return NOTHING_RUNS.test(lines[first - 1] ?? '') ? null : first
  }
}
