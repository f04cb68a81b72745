// What the values of a field become on an axis, in a filter or in a slicer. Values are turned into small numbers
// once: whatever is grouped, hidden or sorted later compares those.
import { DAY_NAMES, foldCase, isErr, MONTH_NAMES, numToText, serialToDate } from '../../core/index.ts'
import { formatValue, showsDays } from '../../format/index.ts'
import type { CellValue } from '../../types.ts'
import type { PivotGroup } from '../../workbook/pivot-records.ts'
import type { PivotHead, PivotSource } from './source.ts'

/** Numbers, then texts, then the blank item. */
export type SortKey = readonly [group: 0 | 1 | 2, by: number | string]

/** Values with one key are one item. */
export interface Item {
  readonly key: string
  readonly label: string
  readonly sort: SortKey
  /** What a cell with its label holds. */
  readonly value: string | number
  /** Number format of that cell. */
  readonly fmt?: string
}

const textItem = (key: string, label: string, sort: SortKey): Item => ({ key, label, sort, value: label })

const BLANK = textItem('\0blank', '(blank)', [2, ''])

function dateItem(day: number, group: PivotGroup): Item {
  const { y, m } = serialToDate(day)
  if (group === 'years') return textItem(`y${y}`, String(y), [0, y])
  if (group === 'quarters') {
    const quarter = Math.floor((m - 1) / 3) + 1
    return textItem(`q${quarter}`, `Qtr${quarter}`, [0, quarter])
  }
  return textItem(`m${m}`, (MONTH_NAMES[m - 1] ?? '').slice(0, 3), [0, m])
}

/** A cell without a format shows a number of more digits than these in another way. */
const MOST_DIGITS = 1e11

/** An ungrouped number. Its texts are made when they are needed: a field may have a million numbers. */
class NumberItem implements Item {
  readonly value: number
  private readonly format: string
  private text: string | undefined

  constructor(value: number, format: string) {
    this.value = value
    this.format = format
  }
  get key(): string {
    return `n${this.value}`
  }
  get sort(): SortKey {
    return [0, this.value]
  }
  /** Numbers without a format show all their digits: long codes would look alike otherwise. */
  get label(): string {
    this.text ??= this.format === 'General' ? numToText(this.value) : formatValue(this.value, this.format).text
    return this.text
  }
  get fmt(): string {
    const { value, format } = this
    return format === 'General' && Number.isInteger(value) && Math.abs(value) >= MOST_DIGITS ? '0' : format
  }
}

/** Whether a field holds dates, by its number format. Hours and times of day are added up like other numbers. */
export function isDateField({ fields, fmts }: PivotHead, field: string): boolean {
  const i = fields.indexOf(field)
  return i >= 0 && showsDays(fmts[i])
}

function makeItem(value: CellValue, fmt: string, grouping: PivotGroup | null): Item {
  if (value === null || value === '') return BLANK
  if (typeof value === 'number') return grouping ? dateItem(Math.floor(value), grouping) : new NumberItem(value, fmt)
  const text = isErr(value) ? value.code : String(value)
  if (typeof value === 'boolean') {
    const label = text.toUpperCase()
    return textItem(`b${text}`, label, [1, label])
  }
  const folded = foldCase(text)
  return textItem(`s${folded}`, text, [1, folded])
}

const groupingOf = (fmt: string, group?: PivotGroup | null): PivotGroup | null =>
  group && showsDays(fmt) ? group : null

/** Gives the item of any value of a field, whatever records there are. */
export function labeler(source: PivotHead, field: string, group?: PivotGroup | null): (value: CellValue) => Item {
  const fmt = source.fmts[source.fields.indexOf(field)] ?? 'General'
  const grouping = groupingOf(fmt, group)
  const items = new Map<CellValue, Item>()
  return value => {
    let item = items.get(value)
    if (!item) items.set(value, (item = makeItem(value, fmt, grouping)))
    return item
  }
}

/** Made when it is first needed: that takes longer than all of this file. */
let collator: Intl.Collator | null = null

/** Negative when the first item comes first. */
export function cmpSort(
  [a, x]: readonly [number, number | string],
  [b, y]: readonly [number, number | string],
): number {
  if (a !== b) return a - b
  if (typeof x === 'number' && typeof y === 'number') return x - y
  collator ??= new Intl.Collator()
  return collator.compare(String(x), String(y))
}

// ---- months and weekdays ----

const short = (names: readonly string[]): string[] => names.map(name => name.slice(0, 3))
/** The place of each name in its calendar. */
const CALENDARS = [MONTH_NAMES, DAY_NAMES].map(
  names => new Map([...names, ...short(names)].map((name, i) => [foldCase(name), i % names.length])),
)

/** The same items in the order of the calendar when all their texts name months, or all name weekdays. */
function inCalendarOrder(items: Item[]): Item[] {
  const texts = items.filter(({ sort: [group] }) => group === 1)
  const calendar =
    texts.length > 0 && CALENDARS.find(names => texts.every(({ sort: [, text] }) => names.has(String(text))))
  if (!calendar) return items
  return items.map(item => {
    const place = item.sort[0] === 1 ? calendar.get(String(item.sort[1])) : undefined
    return place === undefined ? item : { ...item, sort: [1, place] }
  })
}

// ---- all items of a field ----

/** The items of a field, and which of them each record has. */
export class FieldItems {
  /** In the order in which the records have them; with the label that was met first. */
  readonly items: readonly Item[]
  /** For each record the place of its item. */
  readonly codes: Int32Array
  /** How many items there are that records have; those after them stand for themselves. */
  readonly used: number
  private places: Int32Array | null = null

  constructor(items: readonly Item[], codes: Int32Array, used = items.length) {
    this.items = items
    this.codes = codes
    this.used = used
  }
  /** For each item its place in ascending order. */
  get ranks(): Int32Array {
    this.places ??= ranksOf(this.items)
    return this.places
  }
  /** The places of the items in ascending order. */
  inOrder(): Int32Array {
    const { ranks } = this
    const order = new Int32Array(ranks.length)
    for (let i = 0; i < ranks.length; i++) order[ranks[i]!] = i
    return order
  }
}

function encode(
  values: readonly CellValue[],
  others: readonly CellValue[],
  fmt: string,
  grouping: PivotGroup | null,
): FieldItems {
  const items: Item[] = []
  const codes = new Int32Array(values.length)
  const byValue = new Map<CellValue, number>()
  const byKey = new Map<string, number>()
  const add = (value: CellValue): number => {
    const item = makeItem(value, fmt, grouping)
    // Different numbers are different items, so their keys needn't be compared.
    const isNumber = item instanceof NumberItem
    let code = isNumber ? undefined : byKey.get(item.key)
    if (code === undefined) {
      code = items.push(item) - 1
      if (!isNumber) byKey.set(item.key, code)
    }
    byValue.set(value, code)
    return code
  }
  let last: CellValue | undefined
  let code = -1
  for (let i = 0; i < values.length; i++) {
    let value = values[i]!
    if (grouping && typeof value === 'number') value = Math.floor(value)
    if (value !== last) {
      last = value
      code = byValue.get(value) ?? add(value)
    }
    codes[i] = code
  }
  const used = items.length
  for (const value of others) if (!byValue.has(value)) add(value)
  return new FieldItems(inCalendarOrder(items), codes, used)
}

/** Some items of one field in ascending order. */
export const inOrder = (items: readonly Item[]): Item[] =>
  inCalendarOrder([...items]).sort((a, b) => cmpSort(a.sort, b.sort))

function ranksOf(items: readonly Item[]): Int32Array {
  const keys = items.map(({ sort }) => sort)
  const order = Int32Array.from(items, (_, i) => i).sort((a, b) => cmpSort(keys[a]!, keys[b]!) || a - b)
  const ranks = new Int32Array(items.length)
  for (let place = 0; place < order.length; place++) ranks[order[place]!] = place
  return ranks
}

const found = new WeakMap<PivotSource, Map<string, FieldItems>>()

/** The items of a field with its dates grouped or not. Worked out once for each source. */
export function itemsOf(source: PivotSource, at: number, group?: PivotGroup | null): FieldItems {
  let fields = found.get(source)
  if (!fields) found.set(source, (fields = new Map()))
  const fmt = source.fmts[at] ?? 'General'
  const grouping = groupingOf(fmt, group)
  const name = `${at} ${grouping ?? ''}`
  let field = fields.get(name)
  if (!field) fields.set(name, (field = encode(source.values(at), source.others?.(at) ?? [], fmt, grouping)))
  return field
}
