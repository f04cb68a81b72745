// The error bars of a series with every field usable, and which charts can have them.
import type { SheetRef } from '../../types.ts'
import type { Chart, ChartErrorBars, ChartSeries, ChartType, ErrorAmount } from '../records.ts'
import { checkedRef } from './checked-references.ts'

/** What error bars are to be; `Lengths` is what says how long the custom ones are. */
export interface ErrorBars<Lengths = SheetRef | readonly number[]> {
  readonly along: 'x' | 'y'
  readonly amount: ErrorAmount
  readonly value: number
  readonly plus: Lengths | null
  readonly minus: Lengths | null
  readonly up: boolean
  readonly down: boolean
  readonly caps: boolean
}

/** What error bars show by what that is called, in the order of menus, with the usual value of each. */
export const ERROR_AMOUNTS: Readonly<Record<ErrorAmount, readonly [name: string, value: number]>> = {
  standardError: ['Standard Error', 1],
  percentage: ['Percentage', 5],
  standardDeviation: ['Standard Deviation', 1],
  fixed: ['Fixed Value', 1],
  custom: ['Custom', 1],
}

const TYPES: readonly ChartType[] = ['column', 'bar', 'line', 'area', 'scatter', 'combo']
export const canHaveErrorBars = ({ type }: Pick<Chart, 'type'>): boolean => TYPES.includes(type)

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

function lengths(data: ChartErrorBars['plus']): SheetRef | readonly number[] | null {
  if (typeof data !== 'object' || data === null) return null
  const numbers: unknown = 'numbers' in data ? data.numbers : null
  return Array.isArray(numbers) ? numbers.map(value => (isNumber(value) ? value : 0)) : checkedRef(data)
}

function checked({ along, amount, value, plus, minus, side, caps }: Partial<ChartErrorBars>): ErrorBars {
  const known = amount !== undefined && Object.hasOwn(ERROR_AMOUNTS, amount) ? amount : 'standardError'
  return {
    along: along === 'x' ? 'x' : 'y',
    amount: known,
    value: isNumber(value) ? Math.abs(value) : ERROR_AMOUNTS[known][1],
    plus: lengths(plus),
    minus: lengths(minus),
    up: side !== 'minus',
    down: side !== 'plus',
    caps: caps !== false,
  }
}

/** The error bars that a series' record holds: those along Y, and in scatter charts those along X. */
export function errorBarsOf({ errorBars }: Pick<ChartSeries, 'errorBars'>, type: ChartType): ErrorBars[] {
  const list: unknown = errorBars
  if (!Array.isArray(list)) return []
  const all = list.filter(bars => typeof bars === 'object' && bars !== null).map(checked)
  return (type === 'scatter' ? (['y', 'x'] as const) : (['y'] as const)).flatMap(
    along => all.find(bars => bars.along === along) ?? [],
  )
}
