// What is fixed about the axes of a chart in a package: ends, steps, direction, scale and number format.

import { kid, kids, tag, type XmlNode } from '../../../core/xml.ts'
import { type AxisName, type AxisRules, hasAxisRules } from '../../../drawing/chart/index.ts'
import type { Chart, ChartAxis, ChartType } from '../../../drawing/records.ts'
import { isOn } from '../reading.ts'
import { numberOf, val, valOf } from './chart-parts.ts'

// ---- writing ----

/** The scale of an axis; `isTurned` when it runs from the last value to the first. */
export function scalingXml({ min, max, logBase }: AxisRules, isTurned: boolean): string {
  return tag(
    'c:scaling',
    {},
    (logBase === null ? '' : val('c:logBase', logBase)) +
      val('c:orientation', isTurned ? 'maxMin' : 'minMax') +
      (max === null ? '' : val('c:max', max)) +
      (min === null ? '' : val('c:min', min)),
  )
}

export const formatXml = (format: string | null): string =>
  tag('c:numFmt', { formatCode: format ?? 'General', sourceLinked: format === null ? '1' : '0' })

export const stepXml = ({ step }: AxisRules): string => (step === null ? '' : val('c:majorUnit', step))

// ---- reading ----

const NAMES = ['catAx', 'dateAx', 'valAx']

/** Numbers of the value axes at the other side of a chart that combines several kinds. */
export function otherAxes(plot: XmlNode): ReadonlySet<string | undefined> {
  const others = kids(plot, 'valAx').filter(axis => valOf(axis, 'axPos') === 'r' || valOf(axis, 'crosses') === 'max')
  return new Set(others.map(axis => valOf(axis, 'axId')))
}

export const axisIds = (group: XmlNode): (string | undefined)[] =>
  kids(group, 'axId').map(({ attrs }) => attrs.get('val'))

/** `usualFormat` is the one that the chart's type gives the axis anyway. */
function readAxis(
  axis: XmlNode,
  isTurnedUsually: boolean,
  countsValues: boolean,
  usualFormat: string,
): ChartAxis | null {
  const scaling = kid(axis, 'scaling')
  const read: ChartAxis = {}
  if (countsValues) {
    for (const field of ['min', 'max', 'logBase'] as const) {
      const value = numberOf(scaling, field)
      if (value !== undefined) read[field] = value
    }
    const step = numberOf(axis, 'majorUnit')
    if (step !== undefined) read.step = step
  }
  if ((valOf(scaling, 'orientation') === 'maxMin') !== isTurnedUsually) read.reversed = true
  const format = kid(axis, 'numFmt')?.attrs
  const code = format?.get('formatCode')
  if (code && !isOn(format?.get('sourceLinked')) && code !== usualFormat) read.format = code
  if (isOn(valOf(axis, 'delete'))) read.hidden = true
  if (countsValues && !kid(axis, 'majorGridlines')) read.lines = false
  return Object.keys(read).length > 0 ? read : null
}

/** What a chart's part fixes about its axes; `groups` are the series that are drawn in one way each. */
export function readAxes(plot: XmlNode, groups: readonly XmlNode[], type: ChartType, sub: string): Pick<Chart, 'axes'> {
  if (!hasAxisRules(type)) return {}
  const others = type === 'combo' ? otherAxes(plot) : new Set<string | undefined>()
  const isOther = (group: XmlNode): boolean => axisIds(group).some(id => others.has(id))
  const all = NAMES.flatMap(name => kids(plot, name))
  const usedBy = (group: XmlNode | undefined): XmlNode[] => {
    const ids = group ? axisIds(group) : []
    return ids.flatMap(id => all.find(axis => valOf(axis, 'axId') === id) ?? [])
  }
  const own = usedBy(groups.find(group => !isOther(group)) ?? groups[0])
  const isLevel = (axis: XmlNode): boolean => /^[bt]$/.test(valOf(axis, 'axPos') ?? '')
  const category = type === 'scatter' ? (own.find(isLevel) ?? own[0]) : own.find(({ name }) => name !== 'valAx')
  const value = own.find(axis => axis !== category && axis.name === 'valAx')
  const second = usedBy(groups.find(isOther)).find(axis => others.has(valOf(axis, 'axId')) && axis !== value)
  const axes: { [axis in AxisName]?: ChartAxis } = {}
  // Names in the format "General" are dates for which a program had no word.
  const across = category && readAxis(category, type === 'bar', type === 'scatter', type === 'scatter' ? '' : 'General')
  const up = value && readAxis(value, false, true, sub === 'percent' ? '0%' : '')
  const right = second && readAxis(second, false, true, '')
  if (across) axes.category = across
  if (up) axes.value = up
  // A second axis has no lines of its own.
  if (right) delete right.lines
  if (right && Object.keys(right).length > 0) axes.second = right
  return Object.keys(axes).length > 0 ? { axes } : {}
}
