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

/** How a slice looks: its own colour, or one of the palette. */
export type SliceLook = Pick<ChartLook, 'shade' | 'color'>

/**
 * How the slices that a chart shows look, in their order. A new one between others takes the colour of none; one with
 * another name than before keeps that of its place. What a PivotChart doesn't show now comes back later.
 */
export function sliceLooks(chart: Chart, palette: readonly string[], slices: readonly NamedSlice[]): SliceLook[] {
  const looks = keptLooks(chart, 'slice')
  const others = chart.pivot ? [...looks.values()] : slices.flatMap(({ name }) => looks.get(name) ?? [])
  const given = new Set<unknown>(others.map(({ color }) => color))
  const colors: readonly unknown[] = Array.isArray(chart.pointColors) ? chart.pointColors : []
  const own = slices.map(({ name, place }) => {
    const color = colors[place]
    return !looks.has(name) && isColor(color) && !given.has(color) ? color : null
  })
  // Files give every slice a colour of its own: one of the palette is taken then.
  const shades = palette.map(color => color.toLowerCase())
  const taken = own.map(color => (color ? shades.indexOf(color.toLowerCase()) : -1))
  const free = unused([...others.map(({ shade }) => shade), ...taken])
  return slices.map(({ name, place }, i) => {
    const look = looks.get(name)
    if (look) return look
    const shade = taken[i]! >= 0 ? taken[i]! : free(place)
    return { shade, ...(own[i] && { color: own[i] }) }
  })
}

/** The colours of these slices. */
export const sliceColors = (chart: Chart, palette: readonly string[], slices: readonly NamedSlice[]): string[] =>
  sliceLooks(chart, palette, slices).map(({ color, shade }) =>
    isColor(color) ? color : palette[shade % palette.length]!,
  )
