// What a chart's record fixes about its axes, with every field usable.
import type { Chart, ChartAxis, ChartType } from '../records.ts'
import { isObject } from './checked-references.ts'

/** An axis as it is to be; null where the values decide. */
export interface AxisRules {
  readonly min: number | null
  readonly max: number | null
  readonly step: number | null
  /** Base of a logarithmic scale. */
  readonly logBase: number | null
  readonly reversed: boolean
  readonly format: string | null
  /** Without numbers or names. */
  readonly hidden: boolean
  /** Without lines across the plot. */
  readonly lineless: boolean
}

export type AxisName = 'category' | 'value' | 'second'
export type AxesRules = { readonly [axis in AxisName]: AxisRules }

export const FREE_AXIS: AxisRules = {
  min: null,
  max: null,
  step: null,
  logBase: null,
  reversed: false,
  format: null,
  hidden: false,
  lineless: false,
}

const TYPES: readonly ChartType[] = ['column', 'bar', 'line', 'area', 'scatter', 'combo', 'radar']
/** Whether a chart of a type heeds what its record says about axes. */
export const hasAxisRules = (type: ChartType): boolean => TYPES.includes(type)

/** Whether some series of a chart have an axis at the other side: only beside others that have the first one. */
export const hasSecondAxis = ({ type, series }: Pick<Chart, 'type' | 'series'>): boolean =>
  type === 'combo' && new Set(series.map(({ axis }) => axis === 'secondary')).size > 1

const LOG_BASES = { min: 2, max: 1000 }
/** Larger numbers leave no digits to compute a scale with. */
const LARGEST = 1e300

const number = (data: unknown): number | null => (typeof data === 'number' && Math.abs(data) < LARGEST ? data : null)

function checked(data: unknown): AxisRules {
  if (!isObject(data)) return FREE_AXIS
  const base = number(data.logBase)
  const logBase = base !== null && base >= LOG_BASES.min && base <= LOG_BASES.max ? base : null
  // A logarithmic scale never reaches zero.
  const limit = (value: unknown): number | null => {
    const known = number(value)
    return known !== null && (logBase === null || known > 0) ? known : null
  }
  const [min, max] = [limit(data.min), limit(data.max)]
  const isUpsideDown = min !== null && max !== null && min >= max
  const step = number(data.step)
  return {
    min: isUpsideDown ? null : min,
    max: isUpsideDown ? null : max,
    step: step !== null && step > 0 ? step : null,
    logBase,
    reversed: data.reversed === true,
    format: typeof data.format === 'string' && data.format.trim() !== '' ? data.format : null,
    hidden: data.hidden === true,
    lineless: data.lines === false,
  }
}

/** What is fixed about the axes of a chart. */
export function axesOf({ type, axes }: Pick<Chart, 'type' | 'axes'>): AxesRules {
  const all: { readonly [axis in AxisName]?: ChartAxis } = hasAxisRules(type) && isObject(axes) ? axes : {}
  return { category: checked(all.category), value: checked(all.value), second: checked(all.second) }
}
