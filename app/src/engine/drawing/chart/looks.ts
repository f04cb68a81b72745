// Colours, trend lines, error bars, kinds and axes belong to the series or slice with a name: they go with it to
// another place, and come back with it after a filter hid it. Charts keep the looks of what doesn't show.
import type { Sheet } from '../../workbook/sheet.ts'
import type { Chart, ChartLook, ChartSeries } from '../records.ts'
import { isPie } from './checked.ts'
import { keptLooks, type NamedSlice, type SliceLook, sliceLooks, unused } from './checked-looks.ts'
import { readChart } from './data.ts'
import { combined } from './new-chart.ts'
import { shownSlices } from './pie.ts'

/** At most this many looks are kept; those that came first go first. */
const MOST_LOOKS = 1000

function keep(chart: Chart, series: Iterable<ChartLook>, slices: Iterable<ChartLook>): void {
  const looks = [...series, ...slices].slice(-MOST_LOOKS)
  if (looks.length > 0) chart.looks = looks
  else delete chart.looks
}

/** Names that tell some series apart: the second one with a name is another one than the first. Empty for none. */
function namesOf(chart: Chart, home: Sheet): string[] {
  const names = chart.series.map(() => '')
  const count = new Map<string, number>()
  for (const { place, name } of readChart(chart, home, home.wb.theme).series) {
    if (!chart.series[place]?.name) continue
    const before = count.get(name) ?? 0
    count.set(name, before + 1)
    names[place] = before === 0 ? name : `${name}\n${before + 1}`
  }
  return names
}

const lookOf = ({ name, cat, val, ownCat, ownVal, ...look }: ChartSeries): Partial<ChartSeries> => look

/** Files give every slice a colour of its own: one of the palette is taken there, and no other slice gets it. */
function inItsPlace(look: SliceLook, palette: readonly string[]): SliceLook {
  const place = palette.findIndex(color => color.toLowerCase() === look.color?.toLowerCase())
  return place < 0 ? look : { ...look, shade: place }
}

/** The slices of a pie that have a name of their own. Others are told apart by their places alone. */
function namedSlices(chart: Chart, home: Sheet): (NamedSlice & SliceLook)[] {
  if (!isPie(chart.type)) return []
  const data = readChart(chart, home, home.wb.theme)
  const slices = shownSlices(data)
  const looks = sliceLooks(chart, data.chart.colors, slices)
  const names = slices.map(({ name }) => name)
  const isOnly = (name: string, i: number): boolean => names.indexOf(name) === i && names.lastIndexOf(name) === i
  return slices
    .map(({ name, place }, i) => ({ ...inItsPlace(looks[i]!, data.chart.colors), name, place }))
    .filter(({ name }, i) => name !== '' && isOnly(name, i))
}

function noteSlices(chart: Chart, home: Sheet): Map<string, ChartLook> {
  const looks = keptLooks(chart, 'slice')
  for (const { name, shade, color } of namedSlices(chart, home)) {
    if (!looks.has(name)) looks.set(name, { of: 'slice', name, shade, ...(color && { color }) })
  }
  return looks
}

/** Puts the colours of slices where these are now. */
function placeColors(chart: Chart, home: Sheet): void {
  const looks = keptLooks(chart, 'slice')
  const colors: (string | null)[] = []
  for (const { name, place } of namedSlices(chart, home)) {
    const color = looks.get(name)?.color
    if (color) colors[place] = color
  }
  // Lists are saved as they are: gaps would come back as null.
  if (colors.length > 0) chart.pointColors = Array.from(colors, color => color ?? null)
  else delete chart.pointColors
}

/** Notes what everything in a chart looks like, by its name. To be called before its cells get other contents. */
export function noteLooks(chart: Chart, home: Sheet): void {
  const looks = keptLooks(chart, 'series')
  for (const [i, name] of namesOf(chart, home).entries()) {
    const series = chart.series[i]!
    if (name !== '') looks.set(name, { of: 'series', name, shade: series.shade ?? i, series: lookOf(series) })
  }
  keep(chart, looks.values(), noteSlices(chart, home).values())
}

/**
 * Gives a chart other series, which look as they did when the chart had them before. Where all have new names, they
 * take the looks of those in their places if `byPlace` says so. Call `noteLooks` first.
 */
export function wearLooks(chart: Chart, home: Sheet, series: readonly ChartSeries[], byPlace: boolean): void {
  const before = chart.series
  const looks = keptLooks(chart, 'series')
  const slices = keptLooks(chart, 'slice')
  chart.series = series.map(one => ({ ...one }))
  const names = namesOf(chart, home)
  const isKnown = names.some(name => looks.has(name))
  const free = unused([...looks.values()].map(({ shade }) => shade))
  const isCombo = chart.type === 'combo'
  const isNew = !isKnown && (!byPlace || before.length === 0)
  const usual = isCombo && isNew ? combined(chart.series, chart.sub ?? '') : chart.series
  chart.series = usual.map((one, i) => {
    const look = looks.get(names[i]!)
    looks.delete(names[i]!)
    const own = look?.series ?? (isKnown || isNew ? {} : lookOf(before[i] ?? {}))
    const shade = isKnown ? (look?.shade ?? free(i)) : (own.shade ?? i)
    const { kind = isCombo ? 'column' : undefined, ...drawn }: ChartSeries = { ...one, ...own }
    delete drawn.shade
    return { ...drawn, ...(kind && { kind }), ...(shade !== i && { shade }) }
  })
  // Looks that went to other names belong to these now.
  keep(chart, isKnown || isNew || series.length === 0 ? looks.values() : [], slices.values())
  if (isPie(chart.type)) placeColors(chart, home)
}

/** Colours a slice; null gives back the palette's colour. */
export function colorSlice(chart: Chart, home: Sheet, point: number, color: string | null): void {
  const { categories, series } = readChart(chart, home, home.wb.theme)
  noteLooks(chart, home)
  const look = chart.looks?.find(look => look.of === 'slice' && look.name === categories.text(point))
  if (look && color) look.color = color
  else delete look?.color
  const colors = [...(chart.pointColors ?? [])]
  colors[series[0]?.placeOf(point) ?? point] = color
  chart.pointColors = Array.from(colors, own => own ?? null)
}

/** Takes the own colours from looks, when a chart gets another palette. */
export function forgetColors(chart: Chart): void {
  for (const look of chart.looks ?? []) {
    delete look.color
    delete look.series?.color
  }
}
