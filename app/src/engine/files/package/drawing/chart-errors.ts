// The error bars of a chart's series in a package.

import { kid, kids, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import { canHaveErrorBars, errorBarsOf } from '../../../drawing/chart/index.ts'
import type { Chart, ChartErrorBars, ChartSeries, ErrorAmount } from '../../../drawing/records.ts'
import type { SheetRef } from '../../../types.ts'
import { isOn } from '../reading.ts'
import { numberOf, solid, val, valOf } from './chart-parts.ts'
import { parseRef } from './chart-references.ts'
import { findDeep } from './units.ts'

const TYPES: readonly (readonly [string, ErrorAmount])[] = [
  ['cust', 'custom'],
  ['fixedVal', 'fixed'],
  ['percentage', 'percentage'],
  ['stdDev', 'standardDeviation'],
  ['stdErr', 'standardError'],
]
const LOOK = tag('c:spPr', {}, tag('a:ln', { w: '9525', cap: 'flat' }, `${solid('595959')}<a:round/>`))
/** Numbers that a file may hold without cells. */
const MOST = 5000

function numbersXml(numbers: readonly number[]): string {
  const points = numbers.map((value, i) => tag('c:pt', { idx: String(i) }, `<c:v>${value}</c:v>`))
  const inner = `<c:formatCode>General</c:formatCode>${val('c:ptCount', numbers.length)}${points.join('')}`
  return tag('c:numLit', {}, inner)
}

/** The error bars that a series shows; `cells` writes the numbers of a reference. */
export function errorBarsXml(chart: Chart, series: ChartSeries, cells: (ref: SheetRef) => string): string {
  if (!canHaveErrorBars(chart)) return ''
  return errorBarsOf(series, chart.type)
    .map(({ along, amount, value, plus, minus, up, down, caps }) => {
      const lengths = (name: string, own: typeof plus): string =>
        own && amount === 'custom' ? tag(name, {}, 'r1' in own ? cells(own) : numbersXml(own)) : ''
      const type = TYPES.find(([, own]) => own === amount)![0]
      return tag(
        'c:errBars',
        {},
        // Only points by two numbers have a choice.
        (chart.type === 'scatter' ? val('c:errDir', along) : '') +
          val('c:errBarType', up && down ? 'both' : up ? 'plus' : 'minus') +
          val('c:errValType', type) +
          val('c:noEndCap', caps ? 0 : 1) +
          lengths('c:plus', plus) +
          lengths('c:minus', minus) +
          (amount === 'custom' || amount === 'standardError' ? '' : val('c:val', value)) +
          LOOK,
      )
    })
    .join('')
}

function lengthsIn(holder: XmlNode | undefined): ChartErrorBars['plus'] {
  const ref = parseRef(textOf(findDeep(holder, 'f')))
  if (ref) return ref
  const literal = findDeep(holder, 'numLit', 'numCache')
  if (!literal) return null
  const numbers: number[] = []
  for (const point of kids(literal, 'pt')) {
    const at = Number(point.attrs.get('idx'))
    if (at >= 0 && at < MOST) numbers[at] = Number(textOf(kid(point, 'v'))) || 0
  }
  return { numbers: Array.from(numbers, value => value ?? 0) }
}

function readBars(bars: XmlNode): ChartErrorBars {
  const amount = TYPES.find(([type]) => type === valOf(bars, 'errValType'))?.[1] ?? 'fixed'
  const value = numberOf(bars, 'val')
  const type = valOf(bars, 'errBarType')
  const noCap = kid(bars, 'noEndCap')
  const read: ChartErrorBars = { amount }
  if (valOf(bars, 'errDir') === 'x') read.along = 'x'
  if (value !== undefined && amount !== 'custom' && amount !== 'standardError') read.value = value
  if (type === 'plus' || type === 'minus') read.side = type
  // The element alone says yes.
  if (noCap && isOn(noCap.attrs.get('val') ?? '1')) read.caps = false
  if (amount !== 'custom') return read
  for (const side of ['plus', 'minus'] as const) {
    const lengths = lengthsIn(kid(bars, side))
    if (lengths) read[side] = lengths
  }
  return read
}

export function readErrorBars(series: XmlNode): Pick<ChartSeries, 'errorBars'> {
  const errorBars = kids(series, 'errBars').map(readBars)
  return errorBars.length > 0 ? { errorBars } : {}
}
