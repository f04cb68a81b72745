import {
  groupOf,
  isDateField,
  type Pivot,
  type PivotGroup,
  type PivotSource,
  type PivotValue,
  pivotSource,
} from '../../../engine/data/pivot/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'

/** The areas of a pivot table that hold fields, by their names in its record. */
export type Area = 'filters' | 'cols' | 'rows' | 'vals'
export type AxisArea = Exclude<Area, 'vals'>
const AXES: readonly AxisArea[] = ['rows', 'cols', 'filters']

/** Records that tell whether a field holds numbers. */
const SAMPLED = 200

/** The area that a field is in, also when only its values are summed up; null for none. */
export function areaOf(pivot: Pivot, field: string): Area | null {
  const axis = AXES.find(area => pivot[area].includes(field))
  return axis ?? (pivot.vals.some(({ f, measure }) => f === field && !measure) ? 'vals' : null)
}

function leave(pivot: Pivot, field: string, areas: readonly AxisArea[] = AXES): void {
  for (const area of areas) pivot[area] = pivot[area].filter(other => other !== field)
}

/** Groups the dates of a field otherwise. What is kept of its items by their labels no longer fits them. */
export function regroup(pivot: Pivot, field: string, group: PivotGroup | null): void {
  const isOther = groupOf(pivot, field) !== group
  pivot.group = { ...pivot.group, [field]: group }
  if (isOther)
    for (const kept of [pivot.hidden, pivot.order, pivot.folded, pivot.labels])
      if (kept) Reflect.deleteProperty(kept, field)
}

function isNumeric(source: PivotSource, field: string): boolean {
  const values = source.values(source.fields.indexOf(field)).slice(0, SAMPLED)
  const numbers = values.filter(value => typeof value === 'number').length
  const others = values.filter(value => typeof value !== 'number' && value !== null && value !== '').length
  return numbers > 0 && numbers >= others && !isDateField(source, field)
}

/** Puts a field where it is of most use: numbers are summed up, anything else labels the rows. */
function add(pivot: Pivot, field: string, source: PivotSource | null): void {
  if (source?.fields.includes(field) && isNumeric(source, field)) {
    pivot.vals.push({ f: field, fn: 'sum' })
    return
  }
  leave(pivot, field)
  pivot.rows.push(field)
  if (source && isDateField(source, field) && !groupOf(pivot, field)) regroup(pivot, field, 'months')
}

function remove(pivot: Pivot, field: string, isMeasure: boolean): void {
  if (!isMeasure) leave(pivot, field)
  pivot.vals = pivot.vals.filter(({ f, measure = false }) => f !== field || measure !== isMeasure)
}

/** How a field is summed up that was put among the values: what isn't numbers can only be counted. */
const sumUp = (field: string, source: PivotSource | null): PivotValue => ({
  f: field,
  fn: !source?.fields.includes(field) || isNumeric(source, field) ? 'sum' : 'count',
})

/** Moves a field to the end of an area. `value` is its place among the values when it comes from there. */
function move(
  pivot: Pivot,
  field: string,
  { from, to, value, measure }: { from: Area | null; to: Area; value: number | undefined; measure: boolean },
  source: PivotSource | null,
): void {
  let taken: PivotValue | undefined
  if (from === 'vals' && value !== undefined) [taken] = pivot.vals.splice(value, 1)
  else if (from && from !== 'vals') leave(pivot, field, [from])
  if (to === 'vals') {
    pivot.vals.push(taken?.f === field ? taken : measure ? { f: field, measure } : sumUp(field, source))
    return
  }
  leave(pivot, field)
  pivot[to].push(field)
  const hasChoice = pivot.group && Object.hasOwn(pivot.group, field)
  if (to !== 'filters' && !hasChoice && source && isDateField(source, field)) regroup(pivot, field, 'months')
}

const operations = {
  /** Puts a field or measure into the pivot table, or takes it out of all its areas. */
  togglePivotField(
    this: App,
    pivot: Pivot,
    field: string,
    on: boolean,
    source: PivotSource | null = pivotSource(this.wb, pivot),
    measure = false,
  ): void {
    this.updatePivot(pivot, on ? 'Add Field' : 'Remove Field', changed => {
      if (!on) remove(changed, field, measure)
      else if (measure) changed.vals.push({ f: field, measure })
      else add(changed, field, source)
    })
  },
  /** Moves a field to the end of an area, from another one or out of the list of fields. */
  movePivotField(
    this: App,
    pivot: Pivot,
    field: string,
    from: Area | null,
    to: Area,
    value?: number,
    measure = false,
  ): void {
    const isMeasure = measure || (from === 'vals' && value !== undefined && pivot.vals[value]?.measure === true)
    if (isMeasure && to !== 'vals') {
      toast('A measure can only go in Values.')
      return
    }
    const source = pivotSource(this.wb, pivot)
    this.updatePivot(pivot, 'Move Field', changed =>
      move(changed, field, { from, to, value, measure: isMeasure }, source),
    )
  },
}
type Areas = typeof operations
declare module '../../app.ts' {
  interface App extends Areas {}
}

export function installPivotAreas(app: typeof App): void {
  extend(app, operations)
}
