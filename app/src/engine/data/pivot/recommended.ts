// Pivot tables worth a look for a list: a few fixed patterns, filled with the fields that suit them.

import { type PivotLayout, type PivotValue, valCaption } from '../../workbook/pivot-records.ts'
import { isDateField, itemsOf } from './items.ts'
import type { PivotSource } from './source.ts'

/** What a recommended pivot table shows. */
export type Recommended = Pick<PivotLayout, 'rows' | 'cols' | 'vals' | 'group'>

/** What the fields of a source are good for. */
interface Suited {
  numbers: string[]
  dates: string[]
  /** Fields with a few different texts, the fewest first. */
  categories: string[]
}

/** A category may have this many different texts, or half as many as there are records. */
const MOST_TEXTS = 30

function suitedFields(source: PivotSource): Suited {
  const suited: Suited = { numbers: [], dates: [], categories: [] }
  const texts = new Map<string, number>()
  for (const [at, field] of source.fields.entries()) {
    // Of two fields with one name, the name means the first.
    if (source.fields.indexOf(field) < at) continue
    let [numbers, others] = [0, 0]
    for (const value of source.values(at)) {
      if (typeof value === 'number') numbers++
      else if (value !== null && value !== '') others++
    }
    const isDate = isDateField(source, field)
    if (isDate) suited.dates.push(field)
    else if (numbers > others) suited.numbers.push(field)
    const distinct = others === 0 ? 0 : itemsOf(source, at).items.filter(({ sort: [group] }) => group === 1).length
    if (distinct >= 2 && distinct <= Math.max(MOST_TEXTS, source.size / 2)) texts.set(field, distinct)
  }
  suited.categories = [...texts.keys()].sort((a, b) => texts.get(a)! - texts.get(b)!)
  return suited
}

const sum = (f: string): PivotValue => ({ f, fn: 'sum' })

/**
 * Up to ten pivot tables over a source, the likeliest first. `adds` tells of a field's place whether its sum means
 * something: without any that does, all numbers are taken.
 */
export function recommendedPivots(source: PivotSource, adds: (at: number) => boolean = () => true): Recommended[] {
  const { numbers: all, dates, categories } = suitedFields(source)
  const meant = all.filter(field => adds(source.fields.indexOf(field)))
  const numbers = meant.length > 0 ? meant : all
  const [number] = numbers
  const [date] = dates
  const [first, second] = categories
  const found: Recommended[] = []
  for (const category of categories.slice(0, 3)) {
    for (const own of numbers.slice(0, 2)) found.push({ rows: [category], cols: [], vals: [sum(own)] })
  }
  if (number !== undefined && date !== undefined) {
    found.push({ rows: [date], cols: [], vals: [sum(number)], group: { [date]: 'months' } })
  }
  if (number !== undefined && first !== undefined && second !== undefined) {
    found.push({ rows: [first], cols: [second], vals: [sum(number)] })
  }
  for (const category of categories.slice(0, 2)) {
    found.push({ rows: [category], cols: [], vals: [{ f: category, fn: 'count' }] })
  }
  if (found.length === 0 && number !== undefined) found.push({ rows: [], cols: [], vals: [sum(number)] })
  return found
}

/** What a recommended pivot table is called, such as "Sum of Amount by Region". */
export function recommendedTitle({ rows, cols, vals }: Recommended): string {
  const by = rows.length > 0 ? ` by ${rows.join(', ')}` : ''
  const and = cols.length > 0 ? ` and ${cols.join(', ')}` : ''
  return vals.map(value => valCaption({ src: {}, vals }, value)).join(', ') + by + and
}
