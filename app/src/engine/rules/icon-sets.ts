// The icon sets of conditional formats: which icons a set has, and which of them a number gets.
import type { ConditionalFormat, IconThreshold } from '../workbook/records.ts'

export interface CfIcon {
  shape: string
  color: string
}
export interface IconSet {
  label: string
  group: 'Directional' | 'Shapes' | 'Indicators' | 'Ratings'
  /** From the icon of the lowest values to that of the highest. */
  icons: readonly CfIcon[]
}

const RED = '#d9603b'
const YELLOW = '#e6c34f'
const GREEN = '#5aa469'
const BLACK = '#3a3a3a'
const GREY = '#8c8c8c'
const PINK = '#e9a3a3'
const BLUE = '#4f7bd0'

/** Shapes, separated by blanks, with one colour for all or one for each. */
const icons = (shapes: string, ...colors: string[]): CfIcon[] =>
  shapes.split(' ').map((shape, i) => ({ shape, color: colors[i] ?? colors[0]! }))

const TABLE: readonly [string, string, IconSet['group'], CfIcon[]][] = [
  ['3Arrows', '3 Arrows (Colored)', 'Directional', icons('down side up', RED, YELLOW, GREEN)],
  ['3ArrowsGray', '3 Arrows (Gray)', 'Directional', icons('down side up', GREY)],
  ['3Triangles', '3 Triangles', 'Directional', icons('triDown dash triUp', RED, YELLOW, GREEN)],
  ['4Arrows', '4 Arrows (Colored)', 'Directional', icons('down diagDown diagUp up', RED, YELLOW, YELLOW, GREEN)],
  ['4ArrowsGray', '4 Arrows (Gray)', 'Directional', icons('down diagDown diagUp up', GREY)],
  [
    '5Arrows',
    '5 Arrows (Colored)',
    'Directional',
    icons('down diagDown side diagUp up', RED, YELLOW, YELLOW, YELLOW, GREEN),
  ],
  ['5ArrowsGray', '5 Arrows (Gray)', 'Directional', icons('down diagDown side diagUp up', GREY)],
  ['3TrafficLights1', '3 Traffic Lights (Unrimmed)', 'Shapes', icons('circle circle circle', RED, YELLOW, GREEN)],
  ['3TrafficLights2', '3 Traffic Lights (Rimmed)', 'Shapes', icons('rimmed rimmed rimmed', RED, YELLOW, GREEN)],
  ['3Signs', '3 Signs', 'Shapes', icons('diamond triUp circle', RED, YELLOW, GREEN)],
  ['4TrafficLights', '4 Traffic Lights', 'Shapes', icons('circle circle circle circle', BLACK, RED, YELLOW, GREEN)],
  ['4RedToBlack', 'Red To Black', 'Shapes', icons('circle circle circle circle', BLACK, GREY, PINK, RED)],
  ['3Symbols', '3 Symbols (Circled)', 'Indicators', icons('xCircle bangCircle checkCircle', RED, YELLOW, GREEN)],
  ['3Symbols2', '3 Symbols (Uncircled)', 'Indicators', icons('x bang check', RED, YELLOW, GREEN)],
  ['3Flags', '3 Flags', 'Indicators', icons('flag flag flag', RED, YELLOW, GREEN)],
  ['3Stars', '3 Stars', 'Ratings', icons('star0 star1 star2', YELLOW)],
  ['4Rating', '4 Ratings', 'Ratings', icons('bars1 bars2 bars3 bars4', BLUE)],
  ['5Rating', '5 Ratings', 'Ratings', icons('bars0 bars1 bars2 bars3 bars4', BLUE)],
  ['5Quarters', '5 Quarters', 'Ratings', icons('pie0 pie1 pie2 pie3 pie4', BLACK)],
  ['5Boxes', '5 Boxes', 'Ratings', icons('boxes0 boxes1 boxes2 boxes3 boxes4', BLUE)],
]

/** Every icon set by its name, in the order of lists. */
export const ICON_SETS: ReadonlyMap<string, IconSet> = new Map(
  TABLE.map(([name, label, group, shapes]) => [name, { label, group, icons: shapes }]),
)

/** Names that earlier workbooks use, and what they mean now. */
export const OLD: ReadonlyMap<string, string> = new Map([
  ['arrows3', '3Arrows'],
  ['traffic3', '3TrafficLights1'],
  ['flags3', '3Flags'],
])

/** Names by the number of an icon set in a binary workbook. */
export const XLS_ICON_SETS: readonly string[] = [
  '3Arrows',
  '3ArrowsGray',
  '3Flags',
  '3TrafficLights1',
  '3TrafficLights2',
  '3Signs',
  '3Symbols',
  '3Symbols2',
  '4Arrows',
  '4ArrowsGray',
  '4RedToBlack',
  '4Rating',
  '4TrafficLights',
  '5Arrows',
  '5ArrowsGray',
  '5Rating',
  '5Quarters',
]

/** The name of the set that a name stands for; unknown names stand for the traffic lights. */
export const iconSetName = (name: string | undefined): string =>
  name !== undefined && ICON_SETS.has(name) ? name : (OLD.get(name ?? '') ?? '3TrafficLights1')
export const iconSetOf = (name: string | undefined): IconSet => ICON_SETS.get(iconSetName(name))!

/** Limits that part the values of n icons evenly. */
export const defaultThresholds = (n: number): IconThreshold[] =>
  Array.from({ length: n - 1 }, (_, i) => ({ type: 'percent', val: Math.round((100 * (i + 1)) / n) }))

/** What the numbers that a rule covers amount to. */
export interface IconStatistics {
  min: number
  max: number
  /** Ascending. */
  sorted: readonly number[]
}

/** The number below which a share of some numbers lies, which are in order. */
export function percentile(sorted: readonly number[], percent: number): number {
  if (sorted.length === 0) return 0
  const place = ((sorted.length - 1) * percent) / 100
  const before = Math.floor(place)
  const value = sorted[before] ?? Number.NaN
  return value + (place - before) * ((sorted[before + 1] ?? value) - value)
}

function limitOf({ type, val }: IconThreshold, stats: IconStatistics): number {
  const x = Number(val)
  if (type === 'num' || type === 'formula') return x
  if (type === 'percentile') return percentile(stats.sorted, x)
  const { min, max } = stats
  return min + ((max - min) * x) / 100
}

/** Which icon of a rule's set a number gets, 0 for the lowest. */
export function iconIndex(
  rule: Pick<ConditionalFormat, 'set' | 'thresholds' | 'reverse'>,
  value: number,
  statistics: IconStatistics,
): number {
  const n = iconSetOf(rule.set).icons.length
  const thresholds = rule.thresholds?.length === n - 1 ? rule.thresholds : defaultThresholds(n)
  const passed = thresholds.findLastIndex(threshold => {
    const limit = limitOf(threshold, statistics)
    // Equal up to rounding counts as equal.
    return threshold.gte === false ? value > limit : value >= limit - 1e-12 * Math.max(1, Math.abs(limit))
  })
  return rule.reverse ? n - 2 - passed : passed + 1
}
