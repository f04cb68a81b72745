// The groups that the outline levels of rows and columns make.
import type { Sheet } from './workbook/sheet.ts'

/** A run of rows or columns of a level or deeper. The one after it sums it up and carries its button. */
export interface OutlineGroup {
  level: number
  /** First and last index. */
  a: number
  b: number
  collapsed: boolean
}

/** The groups of a sheet's rows or columns, level by level. */
export function outlineGroups(sheet: Sheet, axis: 'row' | 'col'): OutlineGroup[] {
  const [levels, collapsed] =
    axis === 'row' ? [sheet.rowLevels, sheet.rowCollapsed] : [sheet.colLevels, sheet.colCollapsed]
  const grouped = [...levels].filter(([, level]) => level > 0).sort(([a], [b]) => a - b)
  const groups: OutlineGroup[] = []
  const deepest = grouped.reduce((most, [, level]) => Math.max(most, level), 0)
  for (let level = 1; level <= deepest; level++) {
    let last: OutlineGroup | undefined
    for (const [index, own] of grouped) {
      if (own < level) continue
      if (last?.b === index - 1) last.b = index
      else groups.push((last = { level, a: index, b: index, collapsed: false }))
    }
  }
  for (const group of groups) group.collapsed = collapsed.has(group.b + 1)
  return groups
}
