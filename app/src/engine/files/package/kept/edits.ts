// What people edited of something that a file has more to say of than the program has a record for. To see what that
// is, it is written as it was and as it is: only what differs between the two goes into the text of the file.

import { kid, kids, parse, type XmlNode } from '../../../core/xml.ts'
import { isRecord, isRect } from '../../../workbook/plain-data.ts'
import { cutOut, insideOf, namespacesAt, TextEdits } from './text.ts'

const GROUP =
  'barDir grouping scatterStyle radarStyle varyColors ser dLbls dropLines hiLowLines upDownBars gapWidth gapDepth overlap serLines shape marker smooth firstSliceAng holeSize axId'
const AXIS =
  'axId scaling delete axPos majorGridlines minorGridlines title numFmt majorTickMark minorTickMark tickLblPos spPr txPr crossAx crosses crossesAt auto lblAlgn lblOffset noMultiLvlLbl crossBetween majorUnit minorUnit dispUnits'

/** A kind of chart in files that is drawn, and written, as another one. */
interface DrawnAs {
  readonly name: string
  readonly as: string
  /** Elements of the other kind that it has none of. */
  readonly without?: string
  /** The same for those that people ask for: with them the chart becomes one of the other kind. */
  readonly never?: string
  /** Its series are filled, where those of the other kind have marks of a colour. */
  readonly isFilled?: true
}
/** What a series looks like, and its marks with their own look. */
const MARKED =
  /<c:spPr>(?:(?!<\/c:spPr>).)*<\/c:spPr><c:marker>(?:(?!<\/c:marker>).)*?(<c:spPr>.*?<\/c:spPr>)<\/c:marker>/gs

const LINES_BESIDE = 'trendline errBars'
const ON_SURFACE = { as: 'areaChart', without: 'grouping varyColors', never: `dLbls dPt ${LINES_BESIDE}` }
const DRAWN_AS: readonly DrawnAs[] = [
  { name: 'bubbleChart', as: 'scatterChart', without: 'scatterStyle marker smooth', isFilled: true },
  { name: 'stockChart', as: 'lineChart', without: 'grouping varyColors' },
  { name: 'bar3DChart', as: 'barChart', never: `overlap ${LINES_BESIDE}` },
  { name: 'line3DChart', as: 'lineChart', without: 'marker', never: LINES_BESIDE },
  { name: 'area3DChart', as: 'areaChart', never: LINES_BESIDE },
  { name: 'pie3DChart', as: 'pieChart', without: 'firstSliceAng' },
  { name: 'ofPieChart', as: 'pieChart', without: 'firstSliceAng' },
  { name: 'surfaceChart', ...ON_SURFACE },
  { name: 'surface3DChart', ...ON_SURFACE },
]

/** The order in which elements must stand, where an edit may add some. */
const ORDERS: { readonly [name: string]: string } = {
  chartSpace:
    'date1904 lang roundedCorners AlternateContent style clrMapOvr pivotSource protection chart spPr txPr externalData printSettings userShapes',
  chart: 'title autoTitleDeleted pivotFmts view3D floor sideWall backWall plotArea legend plotVisOnly dispBlanksAs',
  title: 'tx layout overlay spPr txPr',
  barChart: GROUP,
  lineChart: GROUP,
  areaChart: GROUP,
  pieChart: GROUP,
  doughnutChart: GROUP,
  radarChart: GROUP,
  scatterChart: GROUP,
  ...Object.fromEntries(DRAWN_AS.map(({ name }) => [name, GROUP])),
  ser: 'idx order tx spPr invertIfNegative pictureOptions marker explosion dPt dLbls trendline errBars cat xVal val yVal smooth shape bubbleSize bubble3D',
  catAx: AXIS,
  valAx: AXIS,
  scaling: 'logBase orientation max min',
  series: 'tx spPr valueColors valueColorPositions dataPt dataLabels dataId layoutPr axisId extLst',
  axis: 'catScaling valScaling title units majorGridlines minorGridlines majorTickMarks minorTickMarks tickLabels numFmt spPr txPr',
  sp: 'nvSpPr spPr style txBody',
  p: 'pPr r br fld endParaRPr',
}

const elementsOf = (names: string): RegExp =>
  new RegExp(`<c:(${names.replaceAll(' ', '|')})(?:\\s[^>]*)?(?:/>|>.*?</c:\\1>)`, 'gs')

/** A chart as this program writes it, with groups of a kind that the file has in place of those that it is drawn as. */
const inKind = (text: string, { name, as, without, isFilled }: DrawnAs): string =>
  text.replace(new RegExp(`<c:${as}>(.*?)</c:${as}>`, 'gs'), (_, inside: string) => {
    const filled = isFilled ? inside.replace(MARKED, '$1') : inside
    return `<c:${name}>${without ? filled.replace(elementsOf(without), '') : filled}</c:${name}>`
  })

/**
 * A chart before and after edits as parts of the kinds that the file has, where this program writes others for them;
 * null when an edit asks for what such a kind can't have.
 */
export function inKindsOf(own: string, before: string, after: string): [before: string, after: string] | null {
  const groups = new Set(kid(kid(parse(own), 'chart'), 'plotArea')?.children.map(({ name }) => name))
  const kinds = DRAWN_AS.filter(({ name, as }) => groups.has(name) && !groups.has(as))
  const refused = (text: string, { never }: DrawnAs): string =>
    never ? (text.match(elementsOf(never)) ?? []).join('') : ''
  if (kinds.some(kind => refused(before, kind) !== refused(after, kind))) return null
  return [kinds.reduce(inKind, before), kinds.reduce(inKind, after)]
}

/** A record as it was before edits, with its references as they are now. */
export function asBefore(before: unknown, now: unknown): unknown {
  if (isRect(before)) return isRect(now) ? now : before
  if (Array.isArray(before)) return before.map((item, i) => asBefore(item, Array.isArray(now) ? now[i] : undefined))
  if (!isRecord(before)) return before
  const fields = isRecord(now) ? now : {}
  return Object.fromEntries(Object.entries(before).map(([name, item]) => [name, asBefore(item, fields[name])]))
}

class Merging {
  private readonly edits = new TextEdits()
  private readonly own: string
  private readonly before: string
  private readonly after: string
  private readonly around: Map<string, string>

  constructor(own: string, before: string, after: string) {
    this.own = own
    this.before = before
    this.after = after
    const known = namespacesAt(own, [parse(own)])
    this.around = new Map([...namespacesAt(after, [parse(after)])].filter(([prefix, uri]) => known.get(prefix) !== uri))
  }

  private isSame(old: XmlNode, now: XmlNode): boolean {
    return this.before.slice(old.from, old.to) === this.after.slice(now.from, now.to)
  }
  private put(from: number, to: number, nodes: readonly XmlNode[]): void {
    this.edits.replace(from, to, nodes.map(node => cutOut(this.after, node, this.around)).join(''))
  }
  private remove(nodes: readonly XmlNode[]): void {
    for (const { from, to } of nodes) this.edits.replace(from, to, '')
  }

  /** Where an element that the file's has none of must stand; null where that isn't known. */
  private placeFor(own: XmlNode, name: string): number | null {
    const order = ORDERS[own.name]?.split(' ') ?? []
    const inside = insideOf(this.own, own)
    const place = order.indexOf(name)
    if (place < 0 || !inside) return null
    const earlier = own.children.findLast(child => order.includes(child.name) && order.indexOf(child.name) < place)
    return earlier?.to ?? inside.from
  }
  /** Adds elements that the file's has none of; false where their place isn't known. */
  private add(own: XmlNode, name: string, nodes: readonly XmlNode[]): boolean {
    const at = this.placeFor(own, name)
    if (at !== null) this.put(at, at, nodes)
    return at !== null
  }

  /**
   * Brings the looks of single points up to date, which have numbers. Those that the file has go along to other points;
   * false where their place isn't known.
   */
  private points(own: XmlNode, old: XmlNode, now: XmlNode): boolean {
    const numbered = (node: XmlNode): Map<string, XmlNode> =>
      new Map(kids(node, 'dPt').map(point => [kid(point, 'idx')?.attrs.get('val') ?? '', point]))
    const lookOf = (text: string, point: XmlNode): string =>
      text.slice(point.from, point.to).replace(/<c:idx\b[^>]*>/, '')
    const [mine, olds, news] = [numbered(own), numbered(old), numbered(now)]
    const places = new Map([...olds].map(([number, point]) => [lookOf(this.before, point), number]))
    const texts = [...news].map(([number, point]) => {
      const before = olds.get(number)
      const isSame = before !== undefined && this.isSame(before, point)
      const from = mine.get(isSame ? number : (places.get(lookOf(this.after, point)) ?? ''))
      if (!from) return isSame ? '' : cutOut(this.after, point, this.around)
      return this.own.slice(from.from, from.to).replace(/(idx\s+val=")\d+/, `$1${number}`)
    })
    const all = [...mine.values()]
    const at = all[0]?.from ?? this.placeFor(own, 'dPt')
    if (at !== null) this.edits.replace(at, all.at(-1)?.to ?? at, texts.join(''))
    return at !== null
  }

  /** A new background shows behind the points, too, unless these have a colour of their own. */
  private uncover(own: XmlNode, now: XmlNode): void {
    const plotIn = (space: XmlNode): XmlNode | undefined => kid(kid(space, 'chart'), 'plotArea')
    if (!kid(plotIn(now), 'spPr')) this.remove(kids(plotIn(own), 'spPr'))
  }

  /** Brings the elements of one name up to date; false when those of the file can't be told from each other. */
  private children(name: string, own: XmlNode, old: XmlNode, now: XmlNode): boolean {
    const [mine, olds, news] = [kids(own, name), kids(old, name), kids(now, name)]
    // Without that word, a chart of one series that is left over would get a title by itself.
    if (name === 'autoTitleDeleted' && news[0]?.attrs.get('val') === '1') {
      if (mine.length === 0) return this.add(own, name, news)
      this.put(mine[0]!.from, mine[0]!.to, news)
      return true
    }
    if (olds.length === news.length && olds.every((one, i) => this.isSame(one, news[i]!))) return true
    if (name === 'dPt') return this.points(own, old, now)
    if (name === 'spPr' && own.name === 'chartSpace') this.uncover(own, now)
    // Labels that series have of their own would hide the change.
    if (name === 'dLbls') this.remove(kids(own, 'ser').flatMap(one => kids(one, name)))
    // Series and axes name each other by numbers: they stay together.
    const isPlot = own.name === 'plotArea'
    if (name === 'r' && olds.length === 1 && news.length === 1 && mine.length > 1) {
      // A text in several pieces is one here: when only its words are others, they look like the first piece.
      const [look, lookNow] = [kid(olds[0], 'rPr'), kid(news[0], 'rPr')]
      const isRetyped = look && lookNow ? this.isSame(look, lookNow) : look === lookNow
      if (!isRetyped || !this.merge(mine[0]!, olds[0]!, news[0]!)) this.put(mine[0]!.from, mine[0]!.to, news)
      this.remove(mine.slice(1))
      return true
    }
    if (olds.length === news.length && mine.length === olds.length) {
      for (const [i, one] of olds.entries()) {
        if (this.merge(mine[i]!, one, news[i]!)) continue
        if (isPlot) return false
        this.put(mine[i]!.from, mine[i]!.to, [news[i]!])
      }
      // A legend that was moved by hand would stay there.
      if (name === 'legendPos') this.remove(kids(own, 'layout'))
      return true
    }
    if (isPlot) return false
    if (mine.length === 0) return this.add(own, name, news)
    if (news.length > 0 && olds.length > 0) return false
    this.remove(mine.slice(news.length > 0 ? 1 : 0))
    if (news.length > 0) this.put(mine[0]!.from, mine[0]!.to, news)
    return true
  }

  /** Puts into an element of the file what differs between two others; false when it must be replaced as a whole. */
  merge(own: XmlNode, old: XmlNode, now: XmlNode): boolean {
    if (this.isSame(old, now)) return true
    const attributes = ({ attrs }: XmlNode): string => JSON.stringify([...attrs])
    if (old.children.length === 0 || now.children.length === 0 || attributes(old) !== attributes(now)) return false
    const names = new Set([...old.children, ...now.children].map(({ name }) => name))
    return [...names].every(name => this.children(name, own, old, now))
  }

  result(): string | null {
    const [own, before, after] = [parse(this.own), parse(this.before), parse(this.after)]
    const isDone = own.name === after.name && this.merge(own, before, after)
    return isDone ? this.edits.apply(this.own) : null
  }
}

/** The part of a file with what differs between two that this program wrote; null when that can't be told. */
export const withEdits = (own: string, before: string, after: string): string | null =>
  new Merging(own, before, after).result()
