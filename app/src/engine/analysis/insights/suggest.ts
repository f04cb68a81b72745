// Questions that people may want to ask about a list.
import { comparable, isNamed, type TableProfile } from './profile.ts'
import { pluralOf } from './shown.ts'

/** Up to four questions that suit a list. */
export function suggestQuestions(table: TableProfile): string[] {
  const measures = comparable(table).filter(isNamed)
  const [c] = table.cats.filter(isNamed)
  const [d] = table.dates
  const found: string[] = []
  // Totals first: people ask for sales before they ask for prices.
  const [m, m2] = [...measures.filter(({ adds }) => adds), ...measures.filter(({ adds }) => !adds)]
  if (m && c) found.push(`${/^total\b/i.test(m.name) || !m.adds ? m.name : `Total ${m.name}`} by ${c.name}`)
  if (m && c) found.push(`Top 3 ${pluralOf(c.name)} by ${m.name}`)
  if (m && d) found.push(`${m.name} by month`)
  if (m2 && c) found.push(`${/^average\b/i.test(m2.name) ? m2.name : `Average ${m2.name}`} by ${c.name}`)
  else if (c) found.push(`How many rows for each ${c.name}`)
  if (m && !c) found.push(/^total\b/i.test(m.name) || !m.adds ? m.name : `Total ${m.name}`)
  return found.slice(0, 4)
}
