// Names that several neighbouring categories share, such as the year over its quarters.
import type { Sketch } from './frame.ts'
import { LINE_HEIGHT, TEXT } from './scene.ts'
import type { Slots } from './slots.ts'
import { fitted } from './texts.ts'

interface Group {
  readonly text: string
  readonly from: number
  to: number
}

/** Room that each level takes. */
const LEVEL = TEXT * LINE_HEIGHT + 3
/** Axes with more places than this name only the innermost level. */
const MOST = 400
/** Least pixels of a group on average, for its level to say anything. */
const NARROWEST = 24

/**
 * The groups of each outer level along an axis of a length, the level next to the names first. A blank belongs to
 * the group before it; levels whose groups are too narrow for their names are left out.
 */
function outerNames(slots: Slots, length: number): readonly (readonly Group[])[] {
  const { count, levels, text } = slots
  if (levels < 2 || count > MOST) return []
  const starts = new Set([0])
  const byLevel: Group[][] = []
  for (let level = 0; level < levels - 1; level++) {
    const groups: Group[] = []
    for (let slot = 0; slot < count; slot++) {
      const name = text(slot, level)
      const last = groups.at(-1)
      if (last && !starts.has(slot) && (name === '' || name === last.text)) last.to = slot
      else {
        groups.push({ text: name, from: slot, to: slot })
        starts.add(slot)
      }
    }
    if (groups.length * NARROWEST <= length) byLevel.unshift(groups)
  }
  return byLevel
}

export const outerDepth = (slots: Slots, length: number): number => outerNames(slots, length).length * LEVEL

interface OuterPlace {
  readonly axis: number
  readonly start: number
  /** The length that was given for their depth. */
  readonly length: number
  readonly at: (slot: number) => number
  readonly each: number
}

/**
 * Writes the outer names beyond the others, with lines between the groups. `at` gives the middle of a place,
 * `each` their distance; `axis` is where the lines begin and `start` where the first level does.
 */
export function writeOuterNames(
  { marks, look, measure }: Sketch,
  slots: Slots,
  lying: boolean,
  { axis, start, at, each, length }: OuterPlace,
): void {
  const away = lying ? -1 : 1
  for (const [level, groups] of outerNames(slots, length).entries()) {
    const middle = start + away * (level + 0.5) * LEVEL
    const end = start + away * (level + 1) * LEVEL
    for (const { text, from, to } of groups) {
      const first = at(from) - each / 2
      const last = at(to) + each / 2
      const label = fitted(text, TEXT, last - first - 6, measure)
      const along = (first + last) / 2
      const place = lying ? { x: middle, y: along, turn: -90 } : { x: along, y: middle }
      if (label) marks.push({ t: 'text', text: label, ...place, size: TEXT, color: look.text, align: 'center' })
      for (const edge of from === 0 ? [first, last] : [last]) {
        const points = lying ? [axis, edge, end, edge] : [edge, axis, edge, end]
        marks.push({ t: 'path', points, line: look.grid, width: 1 })
      }
    }
  }
}
