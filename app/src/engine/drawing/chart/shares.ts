// Shares of a whole, in pies, treemaps and the like: amounts below zero are no part of it, and the chart says so.
import { valueText } from './axis-numbers.ts'
import type { ChartData, SeriesData } from './data.ts'
import type { Sketch } from './frame.ts'
import { type Box, LINE_HEIGHT, TEXT } from './scene.ts'
import { fitted } from './texts.ts'

/**
 * What each point adds to the whole: nothing when it is below zero, as a debt is among assets. Where no amount is
 * above, as in a list of payments, their sizes count.
 */
export function partsOf({ values }: Pick<SeriesData, 'values'>): Float64Array {
  const sign = values.some(value => value > 0) ? 1 : -1
  return values.map(value => Math.max(0, sign * value) || 0)
}

/** Names that are written out. */
const MOST_NAMES = 20

/** Says below a chart which points of its series have no part in it, and gives the room that is left. */
export function tellLeftOut(
  { marks, measure, look }: Sketch,
  { categories }: ChartData,
  series: readonly SeriesData[],
  room: Box,
): Box {
  const names = series.flatMap(one => {
    const parts = partsOf(one)
    const out: string[] = []
    for (let i = 0; i < parts.length && out.length < MOST_NAMES; i++) {
      const value = one.values[i]!
      if (value < 0 && parts[i] === 0) out.push(`${categories.text(i)} ${valueText(value, one.format)}`.trim())
    }
    return out
  })
  const height = TEXT * LINE_HEIGHT + 4
  if (names.length === 0 || room.h < 4 * height) return room
  const text = fitted(`Not shown: ${names.join(', ')}`, TEXT, room.w, measure)
  const y = room.y + room.h - height / 2
  marks.push({ t: 'text', text, x: room.x + room.w / 2, y, size: TEXT, color: look.text, align: 'center' })
  return { ...room, h: room.h - height }
}
