// What the fields of a pivot table's source hold, worked out in one pass before anything is written.
import { foldCase, serialToDate } from '../../../core/index.ts'
import {
  type FieldItems,
  groupOf,
  hiddenOf,
  itemsOf,
  labeler,
  ofField,
  type Pivot,
  type PivotGroup,
  type PivotSource,
  placesOf,
  type Slicer,
  type Timeline,
} from '../../../data/pivot/index.ts'
import { formatValue, isDateFormat } from '../../../format/index.ts'
import { uniqueColumnNames } from '../../../tables/index.ts'
import type { CellValue } from '../../../types.ts'
import { isDay } from './dates.ts'
import { isGroup } from './mappings.ts'

/** An item of a field: its label and its place among the cache's items. Edges stand before and behind all dates. */
export interface FieldItem {
  label: string
  x: number
  edge?: boolean
}

interface Range {
  min: number
  max: number
}
const widen = (range: Range | null, n: number): Range =>
  range ? { min: Math.min(range.min, n), max: Math.max(range.max, n) } : { min: n, max: n }

/** What a field holds. */
export class FieldProfile {
  readonly name: string
  /** Its name in the file, which no other field has in any letter case. */
  readonly fileName: string
  readonly fmt: string
  readonly hasDateFormat: boolean
  /** The different values of a listed field, and for each record the place of its own; null for other fields. */
  items: readonly { label: string; value: CellValue }[] | null = null
  codes: Int32Array | null = null
  hasText = false
  hasBool = false
  hasBlank = false
  isLong = false
  isWhole = true
  numbers: Range | null = null
  dates: Range | null = null
  group: PivotGroup | null = null
  private readonly values: readonly CellValue[]

  constructor(source: PivotSource, at: number, fileName: string) {
    this.name = source.fields[at]!
    this.fileName = fileName
    this.fmt = source.fmts[at]!
    this.hasDateFormat = isDateFormat(this.fmt)
    this.values = source.values(at)
    for (const value of this.values) this.take(value)
  }
  private take(value: CellValue): void {
    if (value === null || value === '') this.hasBlank = true
    else if (typeof value === 'boolean') this.hasBool = true
    else if (typeof value !== 'number') {
      this.hasText = true
      if (String(value).length > 255) this.isLong = true
    } else if (this.isDate(value)) this.dates = widen(this.dates, value)
    else {
      this.numbers = widen(this.numbers, value)
      if (!Number.isInteger(value)) this.isWhole = false
    }
  }
  isDate(value: CellValue): boolean {
    return this.hasDateFormat && typeof value === 'number' && isDay(value)
  }
  /** Lists the different values: records refer to them by their place. */
  list({ items, codes }: FieldItems): void {
    const values: CellValue[] = []
    for (let i = 0; i < codes.length; i++) if (codes[i] === values.length) values.push(this.values[i]!)
    this.codes = codes
    this.items = items.map(({ label }, i) => ({ label, value: values[i]! }))
  }
  /** First day, and the day behind the last one. */
  get days(): { lo: number; hi: number } {
    const { min, max } = this.dates ?? { min: 0, max: 0 }
    return { lo: Math.floor(min), hi: Math.floor(max) + 1 }
  }
  /** Labels of a grouped field, with what lies before and behind its dates. */
  groupLabels(): string[] {
    const { lo, hi } = this.days
    const text = (day: number): string => formatValue(day, this.fmt).text
    return [`<${text(lo)}`, ...middleLabels(this.group, lo, hi), `>${text(hi)}`]
  }
  /** The field's items; a group has one before and one behind its dates. */
  fieldItems(): FieldItem[] {
    if (!this.group) return (this.items ?? []).map(({ label }, x) => ({ label, x }))
    const labels = this.groupLabels()
    return labels.map((label, x) => ({ label, x, ...((x === 0 || x === labels.length - 1) && { edge: true }) }))
  }
}

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

function middleLabels(group: PivotGroup | null, lo: number, hi: number): string[] {
  if (group === 'months') return MONTHS
  if (group === 'quarters') return ['Qtr1', 'Qtr2', 'Qtr3', 'Qtr4']
  const first = serialToDate(lo).y
  return Array.from({ length: serialToDate(hi - 1).y - first + 1 }, (_, i) => String(first + i))
}

/** What a pivot table asks of a field. */
export interface FieldUse {
  /** The field stands on an axis or a slicer shows its items. */
  isListed: boolean
  group: PivotGroup | null
}

/** The fields of a source as one cache has them; `useOf` tells what the pivot tables over it ask of each. */
export function profilesOf(source: PivotSource, useOf: (field: string) => FieldUse): FieldProfile[] {
  const fileNames = uniqueColumnNames(source.fields)
  return source.fields.map((name, at) => {
    const profile = new FieldProfile(source, at, fileNames[at]!)
    const { isListed, group } = useOf(name)
    const { hasText, hasBool, hasBlank, numbers, dates } = profile
    if (isGroup(group) && dates && !hasText && !hasBool && !hasBlank && !numbers) profile.group = group
    else if (hasText || hasBool || isListed) profile.list(itemsOf(source, at))
    return profile
  })
}

export interface OwnHidden {
  label: string
  /** The slicer hides it as well. */
  isSliced: boolean
}

/** A field as it is written, with what the pivot table and its controls do to it. */
export interface PivotField {
  profile: FieldProfile
  items: readonly FieldItem[]
  /** Hidden labels, in small letters. */
  hidden: ReadonlySet<string>
  /** The same for items whose inner ones are folded away. */
  folded: ReadonlySet<string>
  isSliced: boolean
  /** Labels that the pivot table hides itself where a slicer filters the field, too. Files have one state for both. */
  ownHidden: readonly OwnHidden[]
  /** The pivot table groups dates that the cache lists one by one. */
  isGroupedHere: boolean
}

export const isHidden = ({ hidden }: Pick<PivotField, 'hidden'>, { label }: FieldItem): boolean =>
  hidden.has(foldCase(label))

/**
 * Gives what the pivot table shows for a day that the cache lists, such as its month, in small letters; null when it
 * shows the cache's own items.
 */
function shownLabels(source: PivotSource, pivot: Pivot, { name, items, group, hasDateFormat }: FieldProfile) {
  const own = groupOf(pivot, name)
  if (!own || group || !hasDateFormat || !items) return null
  const label = labeler(source, name, own)
  return ({ x }: FieldItem): string => foldCase(label(items[x]!.value).label)
}

/** The fields of a pivot table over a cache with these profiles. */
export function pivotFields(
  pivot: Pivot,
  source: PivotSource,
  profiles: readonly FieldProfile[],
  controls: readonly (Slicer | Timeline)[],
): PivotField[] {
  const onAxis = new Set([...pivot.rows, ...pivot.cols, ...pivot.filters])
  return profiles.map((profile, at) => {
    const { name } = profile
    const own = controls.filter(({ src }) => src.field === name)
    const isSliced = own.length > 0
    const sliced = own.flatMap(control => (control.kind === 'slicer' ? (control.hiddenItems ?? []) : []))
    const shown = shownLabels(source, pivot, profile)
    const all = profile.fieldItems()
    const asListed = (labels: readonly string[]): Set<string> => {
      const wanted = new Set(labels.map(foldCase))
      return shown ? new Set(all.filter(item => wanted.has(shown(item))).map(({ label }) => foldCase(label))) : wanted
    }
    const ownHidden = onAxis.has(name) ? hiddenOf(pivot, name) : []
    const hidden = asListed([...ownHidden, ...sliced])
    const bySlicers = new Set(sliced.map(foldCase))
    const folded = asListed(ofField(pivot.folded, name) ?? [])
    const needsItems = onAxis.has(name) || isSliced || hidden.size > 0
    return {
      profile,
      items: needsItems ? inShownOrder(profile, all, pivot, placesOf(itemsOf(source, at), pivot, name), shown) : [],
      hidden,
      folded,
      isSliced,
      ownHidden: isSliced ? ownHidden.map(label => ({ label, isSliced: bySlicers.has(foldCase(label)) })) : [],
      isGroupedHere: shown !== null,
    }
  })
}

/** The items in the order in which people see them; `shown` gives their labels when the table groups them itself. */
function inShownOrder(
  profile: FieldProfile,
  items: readonly FieldItem[],
  pivot: Pivot,
  ranks: ArrayLike<number>,
  shown: ((item: FieldItem) => string) | null,
): FieldItem[] {
  const { name, group } = profile
  const ordered = group ? [...items] : [...items].sort((a, b) => ranks[a.x]! - ranks[b.x]!)
  const order = ofField(pivot.sort, name) ? undefined : ofField(pivot.order, name)
  if (!order || !(group || shown)) return ordered
  const places = new Map(order.map((label, i) => [foldCase(label), i]))
  const placeOf = (item: FieldItem): number => {
    if (item.edge) return item.x === 0 ? -1 : order.length + 1
    return places.get(shown ? shown(item) : foldCase(item.label)) ?? order.length
  }
  return ordered.sort((a, b) => placeOf(a) - placeOf(b))
}
