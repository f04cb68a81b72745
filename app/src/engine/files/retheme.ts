// Another theme for a workbook. Cells, charts and shapes store plain colours and fonts: those that are the old theme's
// become the new one's, all others stay. Text that could be read before can be read afterwards.
import type { Chart, DrawingObject, ShapeFont, ShapeObject, Sparkline } from '../drawing/records.ts'
import { isLine } from '../drawing/shape/index.ts'
import { objectsOf } from '../drawing/shape/order.ts'
import { fontSaid } from '../drawing/shape/text-styles.ts'
import { stillReadable } from '../styles/readable.ts'
import { colorMap, fontMap, lineColorOf, remapColor, remapStyle, shapeColorMap, type Theme } from '../styles/themes.ts'
import type { Criteria, Style } from '../types.ts'
import { isRecord } from '../workbook/plain-data.ts'
import type { ConditionalFormat, NamedStyle } from '../workbook/records.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { internStyle } from '../workbook/style.ts'
import type { Workbook } from '../workbook/workbook.ts'
import { recolorChart } from './package/kept/chart.ts'
import { recolorObject } from './package/kept/object.ts'
import { recolorRule } from './package/sheet/conditional-formats.ts'
import { recolorSparkline } from './package/sheet/sparklines.ts'
import { restyle, standingStyles } from './package/styles/keep.ts'

type ColorMap = ReadonlyMap<string, string>

class Repainter {
  private readonly colors: ColorMap
  private readonly fonts: ReadonlyMap<string, string>
  /** Cells share their styles: each is mapped once. */
  private readonly known = new Map<Style, Style | undefined>()

  /** Those in which text had to get a colour of its own. */
  private readonly own = new Set<Style>()
  /** How often text had to get another colour than its theme's, to stay readable. */
  private rescued = 0

  /** The colours of shapes, and of lines without a colour of their own. */
  private readonly shapeColors: ColorMap
  private readonly lines: { before: string; now: string }

  constructor(from: Theme, to: Theme) {
    this.colors = colorMap(from, to)
    this.fonts = fontMap(from, to)
    this.shapeColors = shapeColorMap(from, to)
    this.lines = { before: lineColorOf(from), now: lineColorOf(to) }
  }
  /** Both themes look the same. */
  get isIdle(): boolean {
    return this.colors.size + this.fonts.size === 0
  }

  private look<S extends Style>(style: S): S {
    const mapped = { ...style, ...remapStyle(style, this.colors, this.fonts) }
    const color = stillReadable(style, mapped)
    if (color === mapped.color) return mapped
    this.rescued++
    return { ...mapped, color }
  }
  /** Single words keep what sets them apart from the rest of their cell. */
  private words(style: Style, cell: Style): Style['words'] {
    const { words } = style
    if (!words) return undefined
    const runs = words.runs.map(run => {
      if (!run.look) return run
      const look = remapStyle(run.look, this.colors, this.fonts)
      const color = run.look.color && stillReadable({ ...run.look, fill: style.fill }, { ...look, fill: cell.fill })
      return { ...run, look: color ? { ...look, color } : look }
    })
    return { ...words, runs }
  }
  /** The shared style that a cell, row or column has now. */
  private shared(style: Style): Style | undefined {
    if (this.known.has(style)) return this.known.get(style)
    const { rescued } = this
    const mapped = this.look(style)
    const words = this.words(style, mapped)
    const now = internStyle(words ? { ...mapped, words } : mapped)
    if (rescued !== this.rescued) this.own.add(style)
    this.known.set(style, now)
    return now
  }
  /** What a format of the file is now; null when the theme alone does not make it. */
  readonly lookOf = (style: Style): Style | null => {
    const now = this.shared(style) ?? null
    return this.own.has(style) ? null : now
  }
  private layer(styles: Map<number, Style>): void {
    for (const [index, style] of styles) {
      const now = this.shared(style)
      if (now && now !== style) styles.set(index, now)
    }
  }

  /** Cell styles that users made. */
  readonly named = (own: NamedStyle): NamedStyle => ({ ...own, style: this.look(own.style) })

  /** Gives members of a record their new colours; those that are no colours stay. */
  private recolor<T extends object>(record: T, members: readonly (keyof T)[], colors = this.colors): void {
    const recolored = (value: unknown): unknown => remapColor(value, colors)
    for (const member of members) {
      const value: unknown = record[member]
      const now = Array.isArray(value) ? value.map(recolored) : recolored(value)
      if (now !== value) Reflect.set(record, member, now)
    }
  }

  /** The same change in what a file had for a record. Colours that name their part of the theme change with that. */
  readonly recolored = (xml: string): string =>
    xml
      .replace(/(\bsrgbClr val="|\srgb="(?:[\da-f]{2})?)([\da-f]{6})(?=")/gi, (_, before: string, color: string) => {
        const now = remapColor(`#${color}`, this.colors)
        return before + now.slice(1).toUpperCase()
      })
      .replace(
        /(\btypeface="|<name val=")([^"]*)(?=")/g,
        (_, before: string, font: string) => before + (this.fonts.get(font) ?? font),
      )
  /** Runs a change and tells whether the theme alone decided on all colours. */
  private readonly byTheme = (change: () => void): boolean => {
    const { rescued } = this
    change()
    return rescued === this.rescued
  }

  private rule(rule: ConditionalFormat): void {
    this.recolor(rule, ['color', 'colors'])
    const { style } = rule
    if (!style) return
    const { borderColor, ...look } = this.look(style)
    rule.style = borderColor ? { ...look, borderColor: remapColor(borderColor, this.colors) } : look
  }
  /** A filter goes on showing the cells that it showed. */
  private criteria(criteria: Criteria): void {
    for (const criterion of Object.values(criteria)) this.recolor(criterion, ['fill'])
  }

  private chart(chart: Chart): void {
    const { background, textColor } = chart
    this.recolor(chart, ['pointColors', 'upColor', 'downColor', 'totalColor', 'background', 'plotFill', 'textColor'])
    if (textColor) {
      const color = stillReadable(
        { color: textColor, fill: background },
        { color: chart.textColor, fill: chart.background },
      )
      if (color) chart.textColor = color
    }
    const looks = Array.isArray(chart.looks) ? chart.looks.filter(isRecord) : []
    for (const look of looks) this.recolor(look, ['color'])
    const series = [...chart.series, ...looks.flatMap(look => look.series ?? [])]
    for (const one of series) if (isRecord(one)) this.recolor(one, ['color', 'pointColors'])
  }

  /** The font of a shape; text without a colour of its own takes one that suits its fill. */
  private font(font: ShapeFont, before: ShapeObject['fill'], fill: ShapeObject['fill']): ShapeFont {
    const mapped: ShapeFont = { ...font }
    if (font.name) mapped.name = this.fonts.get(font.name) ?? font.name
    if (!font.color) return mapped
    const color = remapColor(font.color, this.colors)
    mapped.color = stillReadable({ color: font.color, fill: before }, { color, fill }) ?? color
    if (mapped.color !== color) this.rescued++
    return mapped
  }
  private shape(shape: ShapeObject): void {
    const { fill, font, lineFonts } = shape
    if (isLine(shape.shape) && shape.line === this.lines.before) shape.line = this.lines.now
    else this.recolor(shape, ['fill', 'line'], this.shapeColors)
    if (!font) return
    const now = this.font(font, fill, shape.fill)
    if (lineFonts?.said === fontSaid(font)) {
      const fonts = lineFonts.fonts.map(one => this.font(one, fill, shape.fill))
      shape.lineFonts = { said: fontSaid(now), fonts }
    }
    shape.font = now
  }
  private object(object: DrawingObject): void {
    if (object.kind === 'shape') this.shape(object)
    else if (object.kind === 'icon') this.recolor(object, ['fill'])
    else if (object.kind === 'pic') this.recolor(object, ['line'])
    else if (object.kind === 'group') for (const child of object.children) this.object(child)
    if ((object.kind === 'shape' || object.kind === 'pic') && object.effects) this.recolor(object.effects, ['glow'])
  }

  sheet(sheet: Sheet): void {
    sheet.cells.each(cell => {
      if (!cell.style) return
      const now = this.shared(cell.style)
      if (now !== cell.style) cell.style = now
    })
    this.layer(sheet.colStyles)
    this.layer(sheet.rowStyles)
    if (sheet.allStyle) sheet.allStyle = this.shared(sheet.allStyle)
    this.recolor(sheet, ['tabColor'])
    for (const rule of sheet.condFormats) recolorRule(rule, () => this.byTheme(() => this.rule(rule)), this.recolored)
    if (sheet.filter) this.criteria(sheet.filter.criteria)
    for (const table of sheet.tables) this.criteria(table.criteria)
    for (const chart of sheet.charts) recolorChart(chart, () => this.chart(chart), this.recolored)
    for (const sparkline of sheet.sparklines as Sparkline[]) {
      recolorSparkline(sparkline, () => this.recolor(sparkline, ['color', 'negColor']), this.recolored)
    }
    for (const object of objectsOf(sheet)) {
      recolorObject(object, () => this.byTheme(() => this.object(object)), this.recolored)
    }
    sheet.invalidateBounds()
  }
}

/** Gives a workbook another theme, with all that looks like the old one. */
export function changeTheme(wb: Workbook, next: Theme): void {
  const styles = standingStyles(wb)
  const repainter = new Repainter(wb.theme, next)
  wb.theme = { ...next, colors: { ...next.colors }, fonts: { ...next.fonts } }
  if (!repainter.isIdle) {
    for (const sheet of wb.sheets) repainter.sheet(sheet)
    if (wb.props.customStyles) wb.props.customStyles = wb.props.customStyles.map(repainter.named)
  }
  restyle(wb, styles, repainter.lookOf, repainter.recolored)
}
