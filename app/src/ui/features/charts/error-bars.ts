// Error bars of a series: the menu of the usual ones, and the dialog for all that can be said about them.
import { canHaveErrorBars, ERROR_AMOUNTS, errorBarsOf } from '../../../engine/drawing/chart/index.ts'
import type { Chart, ChartErrorBars, ErrorAmount } from '../../../engine/drawing/records.ts'
import type { SheetRef } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, chosenIn, complain, Dialogs, field, fields, num, refPicker, sel } from '../../widgets/dialogs.ts'
import type { Offer } from '../../window/commands.ts'
import { refText } from './titles.ts'

type Along = 'x' | 'y'

const AMOUNTS = (Object.keys(ERROR_AMOUNTS) as ErrorAmount[]).map(amount => [amount, ERROR_AMOUNTS[amount][0]] as const)
/** Those that need nothing more to be said. */
const USUAL: readonly ErrorAmount[] = ['standardError', 'percentage', 'standardDeviation']
const UNITS: { readonly [amount in ErrorAmount]?: string } = { percentage: '%', standardDeviation: 'deviations' }

const SIDES = [
  ['both', 'Both'],
  ['plus', 'Plus'],
  ['minus', 'Minus'],
] as const

/** Gives a series other error bars along one of its axes, or none. */
function setErrorBars(chart: Chart, place: number, along: Along, bars: ChartErrorBars | null): void {
  const series = chart.series[place]
  if (!series) return
  const others = Array.isArray(series.errorBars) ? series.errorBars.filter(own => (own?.along ?? 'y') !== along) : []
  const all = bars ? [...others, { ...(along === 'x' && { along }), ...bars }] : others
  if (all.length > 0) series.errorBars = all
  else delete series.errorBars
}

function entriesAlong(app: App, chart: Chart, place: number, along: Along): Offer[] {
  const own = errorBarsOf(chart.series[place] ?? {}, chart.type).find(bars => bars.along === along)
  const pick = (amount: ErrorAmount | null): void =>
    app.chartAct('Error Bars', found => setErrorBars(found, place, along, amount && { amount }))
  return [
    { label: 'None', checked: !own, run: () => pick(null) },
    ...USUAL.map(amount => ({
      label: ERROR_AMOUNTS[amount][0],
      checked: own?.amount === amount,
      run: () => pick(amount),
    })),
    { label: 'Format Error Bars...', run: () => void app.dialogs.formatErrorBars(place, along) },
  ]
}

/** The usual error bars for a series; those of scatter charts stand upright, lie level or both. */
export function errorBarMenu(app: App, chart: Chart, place: number): Offer[] {
  if (!canHaveErrorBars(chart) || !chart.series[place]) return []
  const upright = entriesAlong(app, chart, place, 'y')
  const sub =
    chart.type === 'scatter'
      ? [{ header: 'Vertical' }, ...upright, { header: 'Horizontal' }, ...entriesAlong(app, chart, place, 'x')]
      : upright
  return [{ label: 'Error Bars', icon: 'errorBars', sub }]
}

/** The cells that a text names, as charts of the active sheet keep them. */
function cellsIn(app: App, text: string): SheetRef | null {
  const found = app.parseRefText(text)
  if (!found) return null
  const { sheet, r1, c1, r2, c2 } = found
  return { s: sheet === app.sheet ? null : sheet.uid, r1, c1, r2, c2 }
}

const isCells = (lengths: ChartErrorBars['plus']): lengths is SheetRef => Boolean(lengths && 'r1' in lengths)

const operations = {
  /** Changes the error bars of a series along one of its axes. */
  async formatErrorBars(this: Dialogs, place: number, along: Along = 'y'): Promise<void> {
    const { app } = this
    const chart = app.findChart(app.selChart)
    const series = chart?.series[place]
    if (!chart || !series || app.drawingsLocked([chart])) return
    const before = errorBarsOf(series, chart.type).find(bars => bars.along === along)
    const record = Array.isArray(series.errorBars)
      ? series.errorBars.find(own => (own?.along ?? 'y') === along)
      : undefined
    const amount = sel(AMOUNTS, before?.amount ?? 'standardError')
    const value = num(before?.value ?? 1, { min: 0 })
    const unit = document.createElement('span')
    const cellsFor = (side: 'plus' | 'minus'): ReturnType<typeof refPicker> => {
      const lengths = record?.[side]
      return refPicker(app, isCells(lengths) ? refText(app, lengths) : '')
    }
    const [plusPicker, plus] = cellsFor('plus')
    const [minusPicker, minus] = cellsFor('minus')
    const side = sel(SIDES, !before || before.up === before.down ? 'both' : before.up ? 'plus' : 'minus')
    const [capsLabel, caps] = chk('Lines across the ends', before?.caps ?? true)
    const valueField = field('Value:', value, unit)
    const [plusField, minusField] = [field('Plus values:', plusPicker), field('Minus values:', minusPicker)]
    const follow = (): void => {
      const chosen = chosenIn(amount, AMOUNTS)
      valueField.hidden = chosen === 'standardError' || chosen === 'custom'
      unit.textContent = UNITS[chosen] ?? ''
      plusField.hidden = chosen !== 'custom' || side.value === 'minus'
      minusField.hidden = chosen !== 'custom' || side.value === 'plus'
    }
    amount.addEventListener('change', () => {
      value.value = String(ERROR_AMOUNTS[chosenIn(amount, AMOUNTS)][1])
      follow()
    })
    side.addEventListener('change', follow)
    follow()
    const body = fields(
      field('Error amount:', amount),
      valueField,
      field('Direction:', side),
      plusField,
      minusField,
      capsLabel,
    )
    /** Lengths that a file holds without cells stay until cells are named. */
    const numbersOf = (side: 'plus' | 'minus'): ChartErrorBars['plus'] =>
      isCells(record?.[side]) ? null : record?.[side]
    const isUsable = (shown: HTMLElement, box: HTMLInputElement, side: 'plus' | 'minus'): boolean =>
      shown.hidden === true ||
      (box.value.trim() === '' && Boolean(numbersOf(side))) ||
      cellsIn(app, box.value) !== null ||
      complain(box, 'Enter a range of cells, for example D2:D9.')
    const check = (): boolean => {
      if (!valueField.hidden && !(Number(value.value || Number.NaN) >= 0)) {
        return complain(value, 'Enter 0 or a larger number.')
      }
      return isUsable(plusField, plus, 'plus') && isUsable(minusField, minus, 'minus')
    }
    if (!(await this.form('Format Error Bars', body, { check }))) return
    const chosen = chosenIn(amount, AMOUNTS)
    const direction = chosenIn(side, SIDES)
    const lengths = (box: HTMLInputElement, key: 'plus' | 'minus'): Pick<ChartErrorBars, 'plus' | 'minus'> => {
      const found = direction === 'both' || direction === key ? (cellsIn(app, box.value) ?? numbersOf(key)) : null
      return found ? { [key]: found } : {}
    }
    app.chartAct('Format Error Bars', found =>
      setErrorBars(found, place, along, {
        amount: chosen,
        ...(!valueField.hidden && { value: Number(value.value) }),
        ...(chosen === 'custom' && { ...lengths(plus, 'plus'), ...lengths(minus, 'minus') }),
        ...(direction !== 'both' && { side: direction }),
        ...(!caps.checked && { caps: false }),
      }),
    )
  },
}
type ErrorBarDialogs = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends ErrorBarDialogs {}
}

export function installErrorBarDialogs(): void {
  extend(Dialogs, operations)
}
