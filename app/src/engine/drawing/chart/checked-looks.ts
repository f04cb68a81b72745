// The looks that a chart keeps of its series and slices, with usable values.
import { isColor } from '../../core/colors.ts'
import { isRecord } from '../../workbook/plain-data.ts'
import type { Chart, ChartLook } from '../records.ts'

const isLook = (look: unknown): look is ChartLook =>
  isRecord(look) && typeof look.name === 'string' && Number.isInteger(look.shade) && Number(look.shade) >= 0

/** The looks that a chart keeps of its series or of its slices, by their names. */
export function keptLooks({ looks }: Chart, of: ChartLook['of']): Map<string, ChartLook> {
  const usable: ChartLook[] = Array.isArray(looks) ? looks.filter(isLook) : []
  return new Map(usable.filter(look => look.of === of).map(look => [look.name, look]))
}

/** A slice with its name and its place among all cells of its series. */
export interface NamedSlice {
  readonly name: string
  readonly place: number
}

/** Gives one number after the other that is not among some: the wanted one if it is free. */
export function unused(taken: readonly number[]): (wanted: number) => number {
  const all = new Set(taken)
  return wanted => {
    let shade = wanted
    for (let i = 0; all.has(shade); i++) shade = i
    all.add(shade)
    return shade
  }
}

/**
 * The colours of all slices of a chart, in their order. A new one between others gets none that another has; one with
 * another name than before keeps that of its place.
 */
export function sliceColors(chart: Chart, palette: readonly string[], slices: readonly NamedSlice[]): string[] {
  const looks = keptLooks(chart, 'slice')
  const shown = slices.flatMap(({ name }) => looks.get(name) ?? [])
  const given = new Set<unknown>(shown.map(({ color }) => color))
  const free = unused(shown.map(({ shade }) => shade))
  const colors: readonly unknown[] = Array.isArray(chart.pointColors) ? chart.pointColors : []
  return slices.map(({ name, place }) => {
    const look = looks.get(name)
    const own = look ? look.color : given.has(colors[place]) ? null : colors[place]
    return isColor(own) ? own : palette[(look?.shade ?? free(place)) % palette.length]!
  })
}
