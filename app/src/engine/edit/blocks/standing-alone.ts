// Copied cells and drawings as they are in a workbook of their own, where nothing can read the cells that stay behind:
// formulas that do become values, charts keep their numbers, and drop-down lists their entries.
import { KEY } from '../../core/index.ts'
import { contains } from '../../core/rects.ts'
import type { SeriesData } from '../../drawing/chart/data.ts'
import { type ChartData, readChart } from '../../drawing/chart/index.ts'
import { shownSlices, sliceColor } from '../../drawing/chart/pie.ts'
import {
  allOf,
  type ControlObject,
  ctlRef,
  ctlValue,
  entriesOf,
  isControlObject,
  type SheetControl,
} from '../../drawing/controls.ts'
import type { Chart, ChartSeries, DrawingObject, OwnValues } from '../../drawing/records.ts'
import { FUNCS } from '../../evaluate/registry.ts'
import { inOrder, isKept, mapAst, mapRefs, moveNameAst } from '../../parser/index.ts'
import { conditionFor, ruleSeenFrom } from '../../rules/placing.ts'
import { typedItems } from '../../rules/validation.ts'
import { tableAt, variablesIn } from '../../tables/index.ts'
import type { NameNode, Node, Rect, RefNode, SheetRef, Table } from '../../types.ts'
import { withCellText } from '../../workbook/cell-text.ts'
import { movePoints } from '../../workbook/chart-points.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import { parseMapRef } from '../../workbook/map-reference.ts'
import { copyOf, isRecord, isRect } from '../../workbook/plain-data.ts'
import type { ConditionalFormat, SparklineRecord, Validation } from '../../workbook/records.ts'
import {
  linkThrough,
  mapConditionFormulas,
  mapValidationFormulas,
  rewriteBareFormula,
} from '../../workbook/rule-formulas.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { withPlainRows } from './tables.ts'

/** Functions that may read any cell of a workbook, whatever they are given. */
const READING_ANYWHERE = new Set('CELL GETPIVOTDATA INDIRECT INFO OFFSET SHEET SHEETS'.split(' '))

/** What a rectangle of a sheet takes along. */
export class StandingAlone {
  private readonly sheet: Sheet
  /** The copied cells, whole rows and columns to their ends; null when there are only drawings. */
  private readonly reach: Rect | null
  private readonly tables: ReadonlySet<string>
  /** Rows were left out: cells stand elsewhere than what formulas say, except for those in the formula's own row. */
  private readonly isClosedUp: boolean
  /** Whether cells that are read as arrays become values, by their keys. */
  private readonly valued = new Map<number, boolean>()

  constructor(sheet: Sheet, reach: Rect | null, tables: readonly Table[], isClosedUp = false) {
    this.sheet = sheet
    this.reach = reach
    this.isClosedUp = isClosedUp
    this.tables = new Set(tables.map(({ name }) => name.toLowerCase()))
  }

  private takes(rect: Rect): boolean {
    return this.reach !== null && contains(this.reach, rect)
  }

  // ---- formulas ----

  /** The formula of a cell as it reads by itself; null when it reads what stays behind. */
  formula(tree: Node, r: number, c: number): Node | null {
    if (isKept(tree)) return null
    const { sheet } = this
    let isOpen = false
    let variables: ReadonlySet<string> | undefined
    const open = (node: Node): Node => {
      isOpen = true
      return node
    }
    // Records that come without their table read the cells beside them.
    const plain = withPlainRows(tree, { sheet, r, c }, ({ name }) => this.tables.has(name.toLowerCase()))
    const closed = mapAst(plain, node => {
      if (isOpen) return node
      if (node.t === 'ref') return (this.isRight(node, r) && this.reference(node)) || open(node)
      const values = node.t === 'spill' && node.a.t === 'ref' ? this.valuesOf(node.a) : null
      if (values) return this.reference(values) ?? open(node)
      if (node.t === 'sref') {
        const table = node.table ?? tableAt(sheet, r, c)?.name
        return node.deleted || this.tables.has(table?.toLowerCase() ?? '') ? node : open(node)
      }
      if (node.t === 'name') {
        variables ??= variablesIn(tree)
        if (node.sheet === undefined && variables.has(node.name.toLowerCase())) return node
        return this.named(node, r, c) ?? open(node)
      }
      return node.t === 'fn' && (!FUNCS.has(node.name) || READING_ANYWHERE.has(node.name)) ? open(node) : null
    })
    return isOpen ? null : closed
  }
  private isRight({ deleted, ar1, ar2, r1, r2 }: RefNode, r: number): boolean {
    return !this.isClosedUp || deleted === true || (!ar1 && !ar2 && r1 === r && r2 === r)
  }
  private reference(ref: RefNode): RefNode | null {
    const { sheet } = this
    if (!ref.deleted && !(sheetOf(ref, sheet) === sheet && this.takes(inOrder(ref)))) return null
    return ref.sheet === undefined ? ref : { ...ref, sheet: undefined }
  }
  /** The cells that an array fills, when it becomes values: A2# means nothing then. Null when it stays an array. */
  private valuesOf(ref: RefNode): RefNode | null {
    const { sheet, valued } = this
    const { r1, c1, ar1, ac1 } = ref
    if (ref.deleted || sheetOf(ref, sheet) !== sheet) return null
    const key = KEY(r1, c1)
    const tree = sheet.getCell(r1, c1)?.f
    if (!valued.has(key)) {
      // Arrays that read each other are none.
      valued.set(key, false)
      valued.set(key, !!tree && this.formula(tree, r1, c1) === null)
    }
    if (!valued.get(key)) return null
    const { r2, c2 } = sheet.spills.get(key) ?? { r2: r1, c2: c1 }
    return { ...ref, r2, c2, ar2: ar1, ac2: ac1, kind: r1 === r2 && c1 === c2 ? 'cell' : 'range' }
  }
  /** What a defined name stands for, when that is a value or some of the copied cells. */
  private named(node: NameNode, r: number, c: number): Node | null {
    const { sheet } = this
    const defined = sheet.wb.getName(node.name, sheetOf(node, sheet))
    if (!defined) return null
    const tree = moveNameAst(defined.ast, r, c)
    if (tree.t === 'num' || tree.t === 'str' || tree.t === 'bool') return tree
    return tree.t === 'ref' && !this.isClosedUp ? this.reference(tree) : null
  }

  // ---- rules ----

  /** Whether a rule's formulas hold for all its cells without what stays behind. They are written for the first one. */
  private closes<R>(
    rule: R,
    ranges: readonly Rect[],
    mapFormulas: (rule: R, rewrite: (tree: Node) => Node) => void,
  ): boolean {
    const [{ r1, c1 }] = ranges as [Rect]
    let isClosed = true
    mapFormulas(rule, tree => {
      const cells = ranges.flatMap(range => [
        [range.r1, range.c1],
        [range.r2, range.c2],
      ])
      isClosed &&= cells.every(([r, c]) => this.formula(moveNameAst(tree, r! - r1, c! - c1), r!, c!) !== null)
      return (isClosed && this.formula(tree, r1, c1)) || tree
    })
    return isClosed
  }
  /** A conditional format of some copied cells; null when it reads what stays behind. */
  condition(rule: ConditionalFormat, parts: readonly Rect[], from: { r: number; c: number }): ConditionalFormat | null {
    const { kept: _, ...own } = rule
    const alone = conditionFor(parts, own, from)
    return this.closes(alone, parts, mapConditionFormulas) ? alone : null
  }
  /**
   * A rule for what may be typed into a range; a list brings its entries, when these are the same in all its cells.
   * Null when it reads what stays behind.
   */
  validation(rule: Validation, range: Rect): Validation | null {
    const at = { r: range.r1, c: range.c1 }
    const alone = { ...copyOf(ruleSeenFrom(rule, at)), range: { ...range } }
    if (this.closes(alone, [range], mapValidationFormulas)) return alone
    const beside = { r: range.r1 + 1, c: range.c1 + 1 }
    const isFixed = ruleSeenFrom(rule, at).source === ruleSeenFrom(rule, beside).source
    const isOfOne = range.r1 === range.r2 && range.c1 === range.c2 && !this.isClosedUp
    const items = rule.type === 'list' && (isFixed || isOfOne) ? typedItems(this.sheet, rule, at) : []
    const canBeTyped = items.length > 0 && !items.some(item => /[,\n]/.test(item) || item.startsWith('='))
    return canBeTyped ? { ...alone, source: items.join(',') } : null
  }

  // ---- what lies on the sheet ----

  /** A reference to copied cells, as their own sheet has it; null for others. */
  private own(ref: SheetRef): SheetRef | null {
    const isHere = ref.s === undefined || ref.s === null || ref.s === this.sheet.uid
    if (!isHere || !this.takes(ref)) return null
    // Names stay behind.
    const { s: _, name: __, namedOn: ___, ...here } = ref
    return here
  }
  /** The target of a link; undefined for cells that stay behind. */
  link(target: string): string | undefined {
    let isHere = true
    const now = linkThrough(target, tree => {
      const here = tree.t === 'ref' && !this.isClosedUp ? this.reference(tree) : null
      isHere = here !== null
      return here ?? tree
    })
    return isHere ? now : undefined
  }
  /** The sparkline of a copied cell; null when its numbers stay behind. */
  sparkline(sparkline: SparklineRecord): SparklineRecord | null {
    const { kept: _, dates, ...look }: SparklineRecord & { kept?: unknown } = copyOf(sparkline)
    const src = this.own(look.src)
    const days = dates && this.own(dates)
    return src && { ...look, src, ...(days && { dates: days }) }
  }

  /** A chart with the numbers and names that stay behind as its own. */
  chart(chart: Chart): Chart {
    const { sheet } = this
    const shown = readChart(chart, sheet, sheet.wb.theme)
    const { kept: _, pivot: __, ...own } = copyOf(chart) as Chart
    const text = <T>(title: T | SheetRef, said: string | null): T | SheetRef | string =>
      isRect(title) ? (this.own(title) ?? said ?? '') : title
    // Another document theme would give it other colours.
    const colors = own.palette === 'theme' ? shown.chart.colors : []
    const colorAt = (i: number): string | undefined => colors[i % colors.length]
    const series = own.series.map((one, place): ChartSeries => {
      const read = shown.series.find(other => other.place === place)
      if (!read) return one
      const { cat, val, name, errorBars, ...look } = one
      const [here, names] = [isRect(val) && this.own(val), isRect(cat) && this.own(cat)]
      const { categories, values, format } = read
      const color = look.color ?? colorAt(place)
      return {
        ...look,
        ...(color && { color }),
        name: isRect(name) ? (this.own(name) ?? { text: read.name }) : (name ?? null),
        ...(here ? { val: here } : isRect(val) && { ownVal: valuesOf([...values], format) }),
        ...(names ? { cat: names } : isRect(cat) && { ownCat: namesOf(categories) }),
        ...(errorBars && {
          errorBars: errorBars.map((bars, i) => ({
            ...bars,
            ...(isRect(bars.plus) && {
              plus: this.own(bars.plus) ?? { numbers: [...(read.errorBars[i]?.plus ?? [])] },
            }),
            ...(isRect(bars.minus) && {
              minus: this.own(bars.minus) ?? { numbers: [...(read.errorBars[i]?.minus ?? [])] },
            }),
          })),
        }),
      }
    })
    if (own.type === 'pie' || own.type === 'doughnut') own.pointColors = colorsByPlace(shown)
    const { x, y } = own.axisTitles ?? {}
    // A PivotTable says what its numbers are.
    const isOfPivot = own.title === 'auto' && !shown.chart.autoTitle
    const alone: Chart = {
      ...own,
      series,
      range: own.range ? this.own(own.range) : null,
      title: isOfPivot ? shown.chart.title : (text(own.title, shown.chart.title) ?? null),
      ...(own.axisTitles && {
        axisTitles: { x: text(x, shown.chart.xTitle) ?? '', y: text(y, shown.chart.yTitle) ?? '' },
      }),
    }
    // Hidden cells stay behind.
    for (const read of shown.series) {
      const one = series[read.place]!
      if (one.ownVal) movePoints(alone, one, pointsByPlace(read))
    }
    return alone
  }

  /** Gives a control its value and its entries where their cells stay behind. */
  private untie(o: ControlObject): void {
    const { control } = o
    const isHere = (text: string | undefined): boolean => {
      const cells = ctlRef(text, this.sheet)
      return cells?.sheet === this.sheet && cells.areas.every(area => this.takes(area))
    }
    const local = (text: string): string =>
      rewriteBareFormula(text, tree => mapRefs(tree, ref => this.reference(ref) ?? ref))
    const now: SheetControl = { ...control }
    if (control.linked && isHere(control.linked)) now.linked = local(control.linked)
    else if (control.linked) {
      delete now.linked
      now.value = ctlValue(o, this.sheet)
    }
    if (control.items && isHere(control.items)) now.items = local(control.items)
    else if (control.items) {
      delete now.items
      now.list = allOf(entriesOf(o, this.sheet))
    }
    o.control = now
  }
  /** An object without what it has of its workbook; null for one that is nothing without it. */
  object(o: DrawingObject): DrawingObject | null {
    if (o.kind === 'kept' || o.kind === 'timeline') return null
    if (o.kind === 'slicer' && !this.tables.has(o.src.table?.toLowerCase() ?? '')) return null
    const {
      kept: _,
      macro: __,
      vml: ___,
      ocx: ____,
      ...rest
    } = copyOf<DrawingObject & { vml?: unknown; ocx?: unknown }>(o)
    const own = rest as DrawingObject
    const link = typeof own.link === 'string' ? this.link(own.link) : undefined
    if (link === undefined) delete own.link
    else own.link = link
    if (own.kind === 'shape' && own.textCell) {
      const here = this.own(own.textCell)
      if (here) own.textCell = here
      else {
        own.text = withCellText(own, this.sheet).text ?? ''
        delete own.textCell
      }
    }
    if (own.kind === 'group') own.children = own.children.flatMap(child => this.object(child) ?? [])
    if (own.kind === 'pic' && own.rich?.type === 'map' && isRecord(own.rich.data)) {
      const cells = parseMapRef(own.rich.data.ref)
      const isOwn = cells && (cells.sheet === null || cells.sheet === this.sheet.name) && this.takes(cells.rect)
      // The picture of the map stays.
      if (!isOwn) delete own.rich
    }
    if (isControlObject(own)) this.untie(own)
    return own
  }
}

/** The colours of a pie's slices by the places of their cells. */
function colorsByPlace(shown: ChartData): (string | null)[] {
  const colors: string[] = []
  for (const { point, place } of shownSlices(shown)) colors[place] = sliceColor(shown, point)
  return Array.from(colors, color => color ?? null)
}

/** Which of the points that show stands for a cell of a series. */
function pointsByPlace({ values, placeOf }: SeriesData): (place: number) => number | null {
  let points: Map<number, number> | null = null
  return place => {
    points ??= new Map(Array.from(values, (_, i) => [placeOf(i), i]))
    return points.get(place) ?? null
  }
}

const valuesOf = (values: readonly number[], format: string | undefined): OwnValues => ({
  values: values.map(value => (Number.isFinite(value) ? value : null)),
  ...(format && { format }),
})

/** Names of points, with those of all levels. */
function namesOf({ count, levels, text, numbers, format }: ReturnType<typeof readChart>['categories']): OwnValues {
  const points = Array.from({ length: count }, (_, i) => i)
  if (levels > 1) {
    return { values: points.flatMap(i => Array.from({ length: levels }, (_, level) => text(i, level))), levels }
  }
  const own = numbers()
  const values = points.map(i => (own && Number.isFinite(own[i]) ? own[i]! : text(i)))
  return { values, ...(own && format && { format }) }
}
