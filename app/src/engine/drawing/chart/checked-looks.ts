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

/** The colour that a slice of a chart has, by its name and its place among all cells of its series. */
export function sliceColors(chart: Chart, palette: readonly string[]): (name: string, place: number) => string {
  const looks = keptLooks(chart, 'slice')
  const colors: readonly unknown[] = Array.isArray(chart.pointColors) ? chart.pointColors : []
  return (name, place) => {
    const look = looks.get(name)
    const own = look ? look.color : colors[place]
    return isColor(own) ? own : palette[(look?.shade ?? place) % palette.length]!
  }
}
