// The menu of a field in one of a pivot table's areas.
import type { Pivot } from '../../../engine/data/pivot/index.ts'
import type { App } from '../../app.ts'
import type { MenuItem } from '../../widgets/index.ts'
import type { Area, AxisArea } from './areas.ts'

/** A field as an area shows it. */
export interface Chip {
  f: string
  label: string
  /** Its place among the values. */
  vi?: number
  measure?: boolean
}

const TARGETS: readonly (readonly [area: Area, label: string])[] = [
  ['filters', 'Move to Report Filter'],
  ['rows', 'Move to Row Labels'],
  ['cols', 'Move to Column Labels'],
  ['vals', 'Move to Values'],
]
const SEPARATOR: MenuItem = { sep: true }

/** Entries that swap a field with the one above or below it. */
function steps(app: App, pivot: Pivot, area: AxisArea, field: string): MenuItem[] {
  const at = pivot[area].indexOf(field)
  const swap = (to: number) => () =>
    app.updatePivot(pivot, 'Move Field', changed => {
      const list = changed[area]
      ;[list[at], list[to]] = [list[to]!, list[at]!]
    })
  return [
    { label: 'Move Up', disabled: at === 0, run: swap(at - 1) },
    { label: 'Move Down', disabled: at === pivot[area].length - 1, run: swap(at + 1) },
    SEPARATOR,
  ]
}

export function chipMenu(app: App, pivot: Pivot, area: Area, { f, vi, measure }: Chip): MenuItem[] {
  const remove = (): void =>
    app.updatePivot(pivot, 'Remove Field', changed => {
      if (area !== 'vals') changed[area] = changed[area].filter(other => other !== f)
      else if (vi !== undefined) changed.vals.splice(vi, 1)
    })
  const moves = TARGETS.map(([to, label]) => ({
    label,
    disabled: to === area,
    run: () => app.movePivotField(pivot, f, area, to, vi),
  }))
  return [
    ...(area === 'vals' ? [] : steps(app, pivot, area, f)),
    ...(measure ? [] : [...moves, SEPARATOR]),
    { label: 'Remove Field', icon: 'clear', run: remove },
    SEPARATOR,
    ...(area === 'vals'
      ? [{ label: 'Value Field Settings...', run: () => void app.valueFieldSettings(pivot, vi ?? 0) }]
      : [
          { label: 'Filter Items...', icon: 'filter', run: () => void app.pivotItemFilter(pivot, f) },
          { label: 'Field Settings...', run: () => void app.pivotFieldSettings(pivot, f) },
        ]),
  ]
}
