// Ordinary charts as parts of a package, with the values that their cells have now.

import { esc, HDR, tag } from '../../../core/xml.ts'
import {
  type AxisRules,
  axesOf,
  FREE_AXIS,
  hasSecondAxis,
  readChart,
  shadeOf,
  sliceColors,
} from '../../../drawing/chart/index.ts'
import type { Chart, ChartSeries } from '../../../drawing/records.ts'
import type { SheetRef } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { numbersOf, textsOf } from '../chart-values.ts'
import { A, C, R } from '../namespaces.ts'
import { formatXml, scalingXml, stepXml } from './chart-axes.ts'
import { errorBarsXml } from './chart-errors.ts'
import { groupLabelsXml, seriesLabelsXml } from './chart-labels.ts'
import { markerXml } from './chart-markers.ts'
import { solid, val } from './chart-parts.ts'
import { pointsText, sheetOfRef } from './chart-references.ts'
import { trendsXml } from './chart-trends.ts'
import { ownValuesXml } from './chart-values.ts'
import { emu } from './units.ts'

/** Numbers of the category and value axes, and of those at the other side. */
const AXES = [500_000_001, 500_000_002] as const
const OTHER_AXES = [500_000_003, 500_000_004] as const

const NO_LINE = tag('a:ln', {}, tag('a:noFill'))
const NO_MARKER = tag('c:marker', {}, val('c:symbol', 'none'))
const noLine = tag('c:spPr', {}, NO_LINE)
const thinLine = (color: string): string => tag('a:ln', { w: '9525' }, solid(color))
const gridlines = tag('c:majorGridlines', {}, tag('c:spPr', {}, thinLine('D9D9D9')))
const axisLine = tag('c:spPr', {}, thinLine('BFBFBF'))
const ticks = val('c:majorTickMark', 'none') + val('c:minorTickMark', 'none')
const endParagraph = tag('a:endParaRPr', { lang: 'en-US' })

const textLook = (size: number, color = '595959'): string => {
  const look = tag('a:pPr', {}, tag('a:defRPr', { sz: String(size) }, solid(color)))
  return tag('c:txPr', {}, tag('a:bodyPr') + tag('a:lstStyle') + tag('a:p', {}, look + endParagraph))
}

function textTitle(text: string, size: number, bold: boolean): string {
  const look = { sz: String(size), b: bold ? '1' : '0' }
  const run = tag('a:r', {}, tag('a:rPr', { lang: 'en-US', ...look }) + tag('a:t', {}, esc(text)))
  const paragraph = tag('a:p', {}, tag('a:pPr', {}, tag('a:defRPr', look)) + run)
  const rich = tag('c:rich', {}, tag('a:bodyPr') + tag('a:lstStyle') + paragraph)
  return tag('c:title', {}, tag('c:tx', {}, rich) + val('c:overlay', 0))
}

class ChartWriter {
  private readonly chart: Chart
  private readonly home: Sheet
  private readonly palette: readonly string[]
  private readonly isRound: boolean

  constructor(chart: Chart, home: Sheet, palette: readonly string[]) {
    this.chart = chart
    this.home = home
    this.palette = palette
    this.isRound = chart.type === 'pie' || chart.type === 'doughnut'
  }

  // ---- data ----

  /** A reference with what its cells say now; one to a sheet that is gone stands without values. */
  private data(ref: SheetRef, asText: boolean): string {
    const [kind, cache] = asText ? ['c:strRef', 'c:strCache'] : ['c:numRef', 'c:numCache']
    const sheet = sheetOfRef(this.home, ref)
    if (!sheet) return tag(kind!, {}, '<c:f>#REF!</c:f>')
    const values: readonly (string | number | null)[] = asText ? textsOf(this.home, ref) : numbersOf(this.home, ref)
    const points = values.map((value, i) =>
      value === null ? '' : tag('c:pt', { idx: String(i) }, `<c:v>${esc(value)}</c:v>`),
    )
    const format = asText ? '' : '<c:formatCode>General</c:formatCode>'
    const inner = format + val('c:ptCount', values.length) + points.join('')
    return tag(kind!, {}, `<c:f>${esc(pointsText(sheet, ref))}</c:f>${tag(cache!, {}, inner)}`)
  }

  /** A title with a text of its own, or with that of a cell. */
  private anyTitle(title: string | SheetRef, size: number, bold = false): string {
    if (typeof title === 'string') return textTitle(title, size, bold)
    const look = tag('a:pPr', {}, tag('a:defRPr', { sz: String(size), b: bold ? '1' : '0' }))
    const paragraph = tag('a:p', {}, look + endParagraph)
    const text = tag('c:txPr', {}, tag('a:bodyPr') + tag('a:lstStyle') + paragraph)
    return tag('c:title', {}, tag('c:tx', {}, this.data(title, true)) + val('c:overlay', 0) + text)
  }

  private nameXml({ name }: ChartSeries): string {
    if (!name) return ''
    return tag('c:tx', {}, 'text' in name ? `<c:v>${esc(name.text)}</c:v>` : this.data(name, true))
  }

  // ---- series ----

  private colorAt(series: ChartSeries, i: number): string {
    return series.color ?? this.palette[shadeOf(series, i) % this.palette.length]!
  }
  kindOf(series: ChartSeries, i: number): string {
    const { type } = this.chart
    if (type === 'combo') return series.kind ?? (i === 0 ? 'column' : 'line')
    return type
  }

  private markerXml(color: string, { marker }: ChartSeries, isAlone = false): string {
    const { type, sub, markers } = this.chart
    const isPlain =
      (markers === false && (type !== 'scatter' || sub === 'lines')) || (type === 'radar' && sub === 'plain')
    if (isPlain && !isAlone) return NO_MARKER
    const look = markerXml(marker) + tag('c:spPr', {}, solid(color))
    return tag('c:marker', {}, look)
  }

  private slicesXml(series: ChartSeries): string {
    const border = tag('c:spPr', {}, tag('a:ln', { w: '19050' }, solid('FFFFFF')))
    const percent = (share: number): string => val('c:explosion', Math.round(share * 100))
    const { explosion, pointExplosions = [] } = series
    // Colours are known by the names that the slices show. Hidden cells are among the values, too.
    const { categories } = readChart({ ...this.chart, hiddenCells: true }, this.home, this.home.wb.theme)
    const values = series.ownVal?.values ?? numbersOf(this.home, series.val)
    const named = values.map((_, place) => ({ name: categories.text(place), place }))
    const slices = sliceColors(this.chart, this.palette, named).map((color, k) => {
      const own = pointExplosions[k] ?? null
      const place = val('c:idx', k) + val('c:bubble3D', 0) + (own === null ? '' : percent(own))
      return tag('c:dPt', {}, place + tag('c:spPr', {}, solid(color)))
    })
    return border + (explosion ? percent(explosion) : '') + slices.join('')
  }

  /** Bars of another colour than their series. */
  private pointsXml({ pointColors = [] }: ChartSeries): string {
    const points = pointColors.map((color, i) =>
      color ? tag('c:dPt', {}, val('c:idx', i) + val('c:bubble3D', 0) + tag('c:spPr', {}, solid(color))) : '',
    )
    return points.join('')
  }

  private lookXml(series: ChartSeries, i: number): string {
    const { type, sub } = this.chart
    const color = this.colorAt(series, i)
    const kind = this.kindOf(series, i)
    const { lineWidth, dash } = series
    const line = (usual: string): string => {
      const w = lineWidth === undefined ? usual : emu(lineWidth)
      const dashes = dash ? val('a:prstDash', dash === 'dots' ? 'sysDot' : 'dash') : ''
      const look = lineWidth === 0 ? NO_LINE : tag('a:ln', { w, cap: 'rnd' }, `${solid(color)}${dashes}<a:round/>`)
      return tag('c:spPr', {}, look) + this.markerXml(color, series, lineWidth === 0)
    }
    if (this.isRound) return this.slicesXml(series)
    if (series.clear) {
      const isLine = kind === 'line' || type === 'scatter'
      return tag('c:spPr', {}, tag('a:noFill') + NO_LINE) + (isLine ? NO_MARKER : '')
    }
    if (series.outline !== undefined && type !== 'scatter' && kind !== 'line' && kind !== 'radar') {
      return tag('c:spPr', {}, tag('a:noFill') + tag('a:ln', { w: emu(series.outline) }, solid(color)))
    }
    if (kind === 'line' || (kind === 'radar' && sub !== 'filled')) return line('28575')
    if (type !== 'scatter') return tag('c:spPr', {}, solid(color)) + this.pointsXml(series)
    if (sub === 'lines') return line('19050')
    return tag('c:spPr', {}, tag('a:ln', { w: '19050' }, tag('a:noFill'))) + this.markerXml(color, series)
  }

  private seriesXml(series: ChartSeries, i: number): string {
    const { cat, val: values, ownCat, ownVal } = series
    const isScatter = this.chart.type === 'scatter'
    const names = cat ? this.data(cat, !isScatter) : ownCat ? ownValuesXml(ownCat) : ''
    const numbers = values ? this.data(values, false) : ownVal ? ownValuesXml(ownVal) : ''
    const x = names && tag(isScatter ? 'c:xVal' : 'c:cat', {}, names)
    const y = numbers && tag(isScatter ? 'c:yVal' : 'c:val', {}, numbers)
    const labels = seriesLabelsXml(this.chart, series)
    const smooth = isScatter || this.kindOf(series, i) === 'line' ? val('c:smooth', series.smooth ? 1 : 0) : ''
    const head = val('c:idx', i) + val('c:order', i) + this.nameXml(series)
    const trends = trendsXml(this.chart, series, this.kindOf(series, i), this.colorAt(series, i))
    const errors = errorBarsXml(this.chart, series, ref => this.data(ref, false))
    return tag('c:ser', {}, head + this.lookXml(series, i) + labels + trends + errors + x + y + smooth)
  }

  // ---- groups ----

  private groupXml(kind: string, members: readonly number[], axes: readonly number[], usual?: string): string {
    const { type, sub, series } = this.chart
    const how = type === 'combo' ? (kind === 'column' ? this.chart.stacked : undefined) : sub
    const isStacked = how === 'stacked' || how === 'percent'
    const grouping = (standard: string): string => {
      const stacked = how === 'percent' ? 'percentStacked' : 'stacked'
      return val('c:grouping', isStacked ? stacked : (usual ?? standard))
    }
    const inner = members.map(i => this.seriesXml(series[i]!, i)).join('') + groupLabelsXml(this.chart)
    const ids = axes.map(id => val('c:axId', id)).join('')
    const { hole = 0.5 } = this.chart
    const start = val('c:firstSliceAng', Math.round(this.chart.start ?? 0))
    const colored = (vary: 0 | 1): string => val('c:varyColors', vary)
    switch (kind) {
      case 'column':
      case 'bar': {
        const direction = val('c:barDir', kind === 'bar' ? 'bar' : 'col') + grouping('clustered')
        const { gap, overlap: own } = this.chart
        const overlap = isStacked ? val('c:overlap', 100) : own ? val('c:overlap', Math.round(own * 100)) : ''
        return tag(
          'c:barChart',
          {},
          direction + colored(0) + inner + val('c:gapWidth', Math.round((gap ?? 1.5) * 100)) + overlap + ids,
        )
      }
      case 'line':
        return tag('c:lineChart', {}, grouping('standard') + colored(0) + inner + val('c:marker', 1) + ids)
      case 'area':
        return tag('c:areaChart', {}, grouping('standard') + colored(0) + inner + ids)
      case 'pie':
        return tag('c:pieChart', {}, colored(1) + inner + start)
      case 'doughnut':
        return tag('c:doughnutChart', {}, colored(1) + inner + start + val('c:holeSize', Math.round(hole * 100)))
      case 'radar': {
        const style = val('c:radarStyle', sub === 'filled' ? 'filled' : 'marker')
        return tag('c:radarChart', {}, style + colored(0) + inner + ids)
      }
      default:
        return tag('c:scatterChart', {}, val('c:scatterStyle', 'lineMarker') + colored(0) + inner + ids)
    }
  }

  private groupsXml(): string {
    const { type, sub, series } = this.chart
    if (type !== 'combo') return this.groupXml(type, [...series.keys()], AXES)
    const hasSecond = hasSecondAxis(this.chart)
    const groups = new Map<string, number[]>()
    for (const [i, own] of series.entries()) {
      const key = `${this.kindOf(own, i)}|${hasSecond && own.axis === 'secondary'}`
      groups.set(key, [...(groups.get(key) ?? []), i])
    }
    return [...groups]
      .map(([key, members]) => {
        const [kind = '', isOther] = key.split('|')
        const usual =
          kind === 'line' ? 'standard' : kind === 'area' ? (sub === 'areaCol' ? 'stacked' : 'standard') : 'clustered'
        const drawn = kind === 'line' || kind === 'area' ? kind : 'column'
        return this.groupXml(drawn, members, isOther === 'true' ? OTHER_AXES : AXES, usual)
      })
      .join('')
  }

  // ---- axes ----

  private axis(
    name: 'c:catAx' | 'c:valAx',
    [id, crossing]: readonly [number, number],
    place: string,
    parts: {
      rules: AxisRules
      /** Runs from the last value to the first. */
      isTurned?: boolean
      /** The texts stand at the far end of the other axis. */
      isFar?: boolean
      deleted?: boolean
      lines?: string
      title?: string | SheetRef | undefined
      format?: string
      look?: string
      crosses?: string
      end: string
    },
  ): string {
    const { rules, isTurned = rules.reversed, isFar = false, deleted = rules.hidden } = parts
    const { lines = '', title, format = '', look = '', crosses = 'autoZero', end } = parts
    return tag(
      name,
      {},
      val('c:axId', id) +
        scalingXml(rules, isTurned) +
        val('c:delete', deleted ? 1 : 0) +
        val('c:axPos', place) +
        lines +
        (title ? this.anyTitle(title, 1000) : '') +
        format +
        ticks +
        val('c:tickLblPos', isFar ? 'high' : 'nextTo') +
        look +
        val('c:crossAx', crossing) +
        val('c:crosses', crosses) +
        end,
    )
  }

  private axesXml(): string {
    if (this.isRound) return ''
    const { type, sub, axisTitles } = this.chart
    const isFlat = type === 'bar'
    const { category, value, second } = axesOf(this.chart)
    const text = textLook(900, this.chart.textColor)
    const categories = val('c:auto', 1) + val('c:lblAlgn', 'ctr') + val('c:lblOffset', 100) + val('c:noMultiLvlLbl', 0)
    // Names and numbers stay where they are when the other axis is turned.
    const first =
      type === 'scatter'
        ? this.axis('c:valAx', AXES, 'b', {
            rules: category,
            isFar: value.reversed,
            lines: category.lineless ? '' : gridlines,
            title: axisTitles?.x,
            format: formatXml(category.format),
            look: axisLine + text,
            end: val('c:crossBetween', 'midCat') + stepXml(category),
          })
        : this.axis('c:catAx', AXES, isFlat ? 'l' : 'b', {
            rules: { ...FREE_AXIS, hidden: category.hidden },
            isTurned: isFlat !== category.reversed,
            isFar: value.reversed,
            title: isFlat ? axisTitles?.y : axisTitles?.x,
            format: formatXml(category.format),
            look: axisLine + text,
            end: categories,
          })
    const up = this.axis('c:valAx', [AXES[1], AXES[0]], isFlat ? 'b' : 'l', {
      rules: value,
      isFar: !isFlat && category.reversed,
      lines: value.lineless ? '' : gridlines,
      title: isFlat ? axisTitles?.x : axisTitles?.y,
      format: formatXml(value.format ?? (sub === 'percent' ? '0%' : null)),
      look: noLine + text,
      crosses: isFlat && !category.reversed ? 'max' : 'autoZero',
      end: val('c:crossBetween', type === 'area' || type === 'scatter' ? 'midCat' : 'between') + stepXml(value),
    })
    if (!hasSecondAxis(this.chart)) return first + up
    const hidden = this.axis('c:catAx', OTHER_AXES, 'b', {
      rules: { ...FREE_AXIS, reversed: category.reversed },
      deleted: true,
      end: categories,
    })
    const right = this.axis('c:valAx', [OTHER_AXES[1], OTHER_AXES[0]], 'r', {
      rules: second,
      format: formatXml(second.format),
      look: noLine + text,
      crosses: category.reversed ? 'autoZero' : 'max',
      end: val('c:crossBetween', 'between') + stepXml(second),
    })
    return first + up + hidden + right
  }

  // ---- the whole ----

  private titleXml(): string {
    const { title } = this.chart
    if (title === 'auto') return tag('c:title', {}, val('c:overlay', 0)) + val('c:autoTitleDeleted', 0)
    const { size = 14, bold = false } = this.chart.titleLook ?? {}
    return title
      ? this.anyTitle(title, Math.round(size * 100), bold) + val('c:autoTitleDeleted', 0)
      : val('c:autoTitleDeleted', 1)
  }
  private legendXml(): string {
    const { legend = 'bottom' } = this.chart
    if (legend === 'none') return ''
    const place = { right: 'r', left: 'l', top: 't', bottom: 'b' }[legend] ?? 'b'
    const unlisted = this.chart.series.map(({ unlisted }, i) =>
      unlisted ? tag('c:legendEntry', {}, val('c:idx', i) + val('c:delete', 1)) : '',
    )
    return tag(
      'c:legend',
      {},
      val('c:legendPos', place) + unlisted.join('') + val('c:overlay', 0) + textLook(900, this.chart.textColor),
    )
  }

  toXml(pivotSource: string): string {
    const { plotFill } = this.chart
    const look = plotFill ? tag('c:spPr', {}, solid(plotFill)) : ''
    const plot = tag('c:plotArea', {}, tag('c:layout') + this.groupsXml() + this.axesXml() + look)
    const end = val('c:plotVisOnly', this.chart.hiddenCells ? 0 : 1) + val('c:dispBlanksAs', 'gap')
    const margins = { b: '0.75', l: '0.7', r: '0.7', t: '0.75', header: '0.3', footer: '0.3' }
    const print = tag('c:headerFooter') + tag('c:pageMargins', margins) + tag('c:pageSetup')
    const plain = tag('a:p', {}, tag('a:pPr', {}, tag('a:defRPr')) + endParagraph)
    return (
      HDR +
      tag(
        'c:chartSpace',
        { 'xmlns:c': C, 'xmlns:a': A, 'xmlns:r': R },
        val('c:date1904', 0) +
          val('c:lang', 'en-US') +
          val('c:roundedCorners', 0) +
          pivotSource +
          tag('c:chart', {}, this.titleXml() + plot + this.legendXml() + end) +
          tag(
            'c:spPr',
            {},
            this.chart.background === null
              ? tag('a:noFill') + NO_LINE
              : solid(this.chart.background ?? 'FFFFFF') + thinLine('D9D9D9'),
          ) +
          tag('c:txPr', {}, tag('a:bodyPr') + tag('a:lstStyle') + plain) +
          tag('c:printSettings', {}, print),
      )
    )
  }
}

/** The part of a chart on a sheet, in some colours; `pivot` is the full name of the pivot table that it shows. */
export const chartXml = (chart: Chart, home: Sheet, palette: readonly string[], pivot?: string | null): string =>
  new ChartWriter(chart, home, palette).toXml(
    pivot ? tag('c:pivotSource', {}, `<c:name>${esc(pivot)}</c:name>${val('c:fmtId', 0)}`) : '',
  )
