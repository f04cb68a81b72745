// What clicks on slicers select, and how a selection becomes a filter.
import type { FilterCriterion } from '../../types.ts'
import type { SlicerButton, SlicerModel } from './model.ts'

/** Labels of the items that pass; null for all, which is no filter. */
export type Chosen = readonly string[] | null

/** The labels of items in the order of their values. */
function labelsOf({ all }: SlicerModel, isChosen: (item: SlicerButton) => boolean): Chosen {
  const chosen = all.filter(isChosen)
  return chosen.length === 0 || chosen.length === all.length ? null : chosen.map(({ label }) => label)
}

/** What a click on a button selects: that item alone, or with `toggles` one more or one less than before. */
export function afterClick(model: SlicerModel, at: number, toggles: boolean): Chosen | undefined {
  const clicked = model.items[at]
  if (!clicked) return undefined
  return labelsOf(model, item => (toggles ? item.selected !== (item === clicked) : item === clicked))
}

/** What a drag from one button to another selects: all between them as they show, with `adds` besides those before. */
export function afterDrag(model: SlicerModel, from: number, to: number, adds: boolean): Chosen {
  const between = new Set(model.items.slice(Math.min(from, to), Math.max(from, to) + 1))
  return labelsOf(model, item => between.has(item) || (adds && item.selected))
}

/** The filter of a table's column that lets some items through. */
export function criterionFor({ all }: SlicerModel, chosen: readonly string[]): FilterCriterion {
  const labels = new Set(chosen)
  const items = all.filter(({ label }) => labels.has(label))
  return {
    values: items.filter(({ blank }) => !blank).map(({ label }) => label),
    blanks: items.some(({ blank }) => blank),
  }
}

/** The labels that a pivot table's slicer hides to let only some items through. */
export function hiddenFor({ all }: SlicerModel, chosen: Chosen): string[] {
  if (!chosen) return []
  const labels = new Set(chosen)
  return all.flatMap(({ label }) => (labels.has(label) ? [] : [label]))
}
