// The Like operator. A pattern is read once into tests of one character each and runs of any length; matching goes back
// only to the last run, so that patterns such as *a*b*c* stay quick on long texts.
import { VbaError } from './errors.ts'

/** Tests one character; null stands for * */
type Test = ((c: string) => boolean) | null

const isDigit = (c: string): boolean => c >= '0' && c <= '9'

function classTest(inside: string, textMode: boolean): (c: string) => boolean {
  const negated = inside.startsWith('!')
  const ranges: [string, string][] = []
  for (let i = negated ? 1 : 0; i < inside.length; i++) {
    const from = inside[i]!
    const isRange = inside[i + 1] === '-' && i + 2 < inside.length
    const to = isRange ? inside[(i += 2)]! : from
    if (from > to) throw new VbaError(93, 'Invalid pattern string')
    ranges.push([from, to])
  }
  const holds = (c: string): boolean => ranges.some(([from, to]) => c >= from && c <= to)
  return c => (holds(c) || (textMode && (holds(c.toLowerCase()) || holds(c.toUpperCase())))) !== negated
}

function readPattern(pattern: string, textMode: boolean): Test[] {
  const tests: Test[] = []
  for (let i = 0; i < pattern.length; i++) {
    const c = pattern[i]!
    const end = c === '[' ? pattern.indexOf(']', i + 1) : -1
    if (c === '*') tests.push(null)
    else if (c === '?') tests.push(() => true)
    else if (c === '#') tests.push(isDigit)
    else if (end > i) {
      // Brackets without anything between them match nothing at all, of any length.
      if (end > i + 1) tests.push(classTest(pattern.slice(i + 1, end), textMode))
      i = end
    } else if (textMode) {
      const low = c.toLowerCase()
      tests.push(other => other.toLowerCase() === low)
    } else tests.push(other => other === c)
  }
  return tests
}

let last: { pattern: string; textMode: boolean; tests: Test[] } | null = null

/** Whether the whole text fits the pattern; `textMode` ignores case. */
export function like(text: string, pattern: string, textMode: boolean): boolean {
  if (last?.pattern !== pattern || last.textMode !== textMode) {
    last = { pattern, textMode, tests: readPattern(pattern, textMode) }
  }
  const { tests } = last
  let at = 0
  let test = 0
  let star = -1
  let starAt = 0
  while (at < text.length) {
    const t = tests[test]
    if (t === null) {
      star = test++
      starAt = at
    } else if (t?.(text[at]!)) {
      at++
      test++
    } else if (star >= 0) {
      test = star + 1
      at = ++starAt
    } else return false
  }
  while (tests[test] === null) test++
  return test === tests.length
}
