// Pivot tables worth a look for a list: a few fixed patterns, filled with the fields that suit them.

import { type PivotLayout, type PivotValue, valCaption } from '../../workbook/pivot-records.ts'
import { isDateField, itemsOf } from './items.ts'
import type { PivotSource } from './source.ts'

const MOST_RECOMMENDED = 10

/** What a recommended pivot table shows. */
export type Recommended = Pick<PivotLayout, 'rows' | 'cols' | 'vals' | 'group'>

/**
 * What a field is good for: its sum or average means something, its values group records, or they are answers on a
 * scale, which can be counted and averaged. Null for what only names something.
 */
export type FieldUse = 'sum' | 'average' | 'groups' | 'answers' | null

interface Suited {
  numbers: PivotValue[]
  answers: string[]
  dates: string[]
  /** Fields with a few different values, the fewest first. */
  categories: string[]
}

/** A category may have this many different texts, or half as many as there are records. */
const MOST_TEXTS = 30

function suitedFields(source: PivotSource, useOf: (at: number) => FieldUse): Suited {
  const suited: Suited = { numbers: [], answers: [], dates: [], categories: [] }
  const groups = new Map<string, number>()
  const others: PivotValue[] = []
  for (const [at, field] of source.fields.entries()) {
    // Of two fields with one name, the name means the first.
    if (source.fields.indexOf(field) < at) continue
    let [numbers, texts] = [0, 0]
    for (const value of source.values(at)) {
      if (typeof value === 'number') numbers++
      else if (value !== null && value !== '') texts++
    }
    const use = useOf(at)
    const hasNumbers = numbers > texts
    if (isDateField(source, field)) suited.dates.push(field)
    else if (hasNumbers && use === 'answers') suited.answers.push(field)
    else if (hasNumbers && (use === 'sum' || use === 'average')) suited.numbers.push({ f: field, fn: use })
    else if (hasNumbers && use !== 'groups') others.push({ f: field, fn: 'sum' })
    const isGroup = texts > 0 || (hasNumbers && use === 'groups')
    const items = isGroup
      ? itemsOf(source, at).items.filter(({ sort: [group] }) => group === 1 || use === 'groups')
      : []
    if (items.length >= 2 && items.length <= Math.max(MOST_TEXTS, source.size / 2)) groups.set(field, items.length)
  }
  suited.categories = [...groups.keys()].sort((a, b) => groups.get(a)! - groups.get(b)!)
  // Amounts that add up say more than averages; without any numbers that mean something, all are taken.
  const { numbers, answers } = suited
  suited.numbers = [...numbers.filter(({ fn }) => fn === 'sum'), ...numbers.filter(({ fn }) => fn !== 'sum')]
  if (numbers.length + answers.length + groups.size === 0) suited.numbers = others
  return suited
}

/** How many records have each value of a field, and their share of all. */
const countsOf = (field: string): Recommended => ({
  rows: [field],
  cols: [],
  vals: [
    { f: field, fn: 'count' },
    { f: field, fn: 'count', show: 'pctGrand', name: 'Share' },
  ],
})

/** Answers that stand side by side: more columns have no room. */
const MOST_ANSWERS = 6

/** Up to ten pivot tables over a source, the likeliest first. `useOf` tells of a field's place what it is good for. */
export function recommendedPivots(source: PivotSource, useOf: (at: number) => FieldUse = () => 'sum'): Recommended[] {
  const { numbers, answers, dates, categories } = suitedFields(source, useOf)
  const [number] = numbers
  const [date] = dates
  const [first, second] = categories
  const found: Recommended[] = answers.slice(0, 3).map(countsOf)
  if (answers.length > 0 && first !== undefined) {
    const averages = answers.slice(0, MOST_ANSWERS).map((f): PivotValue => ({ f, fn: 'average' }))
    found.push({ rows: [first], cols: [], vals: averages })
    const [f] = answers as [string]
    found.push({ rows: [f], cols: [first], vals: [{ f, fn: 'count', show: 'pctCol', name: `Share of ${f}` }] })
  }
  for (const category of categories.slice(0, answers.length > 0 ? 1 : 3)) {
    for (const own of numbers.slice(0, 2)) found.push({ rows: [category], cols: [], vals: [own] })
  }
  if (number && date !== undefined) {
    found.push({ rows: [date], cols: [], vals: [number], group: { [date]: 'months' } })
  }
  if (number && first !== undefined && second !== undefined) {
    found.push({ rows: [first], cols: [second], vals: [number] })
  }
  found.push(...categories.slice(0, 2).map(countsOf))
  if (found.length === 0 && number) found.push({ rows: [], cols: [], vals: [number] })
  return found.slice(0, MOST_RECOMMENDED)
}

/** What a recommended pivot table is called, such as "Sum of Amount by Region". */
export function recommendedTitle({ rows, cols, vals }: Recommended): string {
  const by = rows.length > 0 ? ` by ${rows.join(', ')}` : ''
  const and = cols.length > 0 ? ` and ${cols.join(', ')}` : ''
  return vals.map(value => valCaption({ src: {}, vals }, value)).join(', ') + by + and
}
