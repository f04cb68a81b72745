// Charts as their files have them. The program draws what it knows of a chart and keeps its part beside that: while
// the chart is not edited, the part goes back with all that it says, and only its references and the values saved
// beside them are brought up to date.

import { quoteSheetInFile } from '../../../core/index.ts'
import { esc, kid, kids, parse, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import { CX_TYPES, readChart, titleOf } from '../../../drawing/chart/index.ts'
import type { Chart, ChartSeries, OwnValues } from '../../../drawing/records.ts'
import { totalPlaces } from '../../../edit/charts/changes.ts'
import type { SheetRef } from '../../../types.ts'
import { ownReferences } from '../../../workbook/chart-references.ts'
import { isKeptChart, type KeptChart, type KeptPart } from '../../../workbook/kept.ts'
import { validName } from '../../../workbook/names.ts'
import type { Pivot } from '../../../workbook/pivot-records.ts'
import { copyOf, isRect } from '../../../workbook/plain-data.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import { numbersOf, shownNumbers, shownTexts, textsOf } from '../chart-values.ts'
import { savedPart } from '../drawing/chart-read.ts'
import { cellsOfText, nameHome, pointsText, refText, sheetOfRef } from '../drawing/chart-references.ts'
import { ownValuesXml, readOwnValues } from '../drawing/chart-values.ts'
import { levelsXml, namesIn } from '../drawing/chartex-write.ts'
import { findDeep } from '../drawing/units.ts'
import { isOff } from '../reading.ts'
import { splitSheet } from '../references.ts'
import { asBefore, inKindsOf, withEdits } from './edits.ts'
import { saidBy } from './said.ts'
import { insideOf, TextEdits } from './text.ts'

/** An element that names cells by a formula, and the element around it. */
interface Formula {
  node: XmlNode
  parent: XmlNode
}

function formulasIn(node: XmlNode, found: Formula[] = []): Formula[] {
  for (const child of node.children) {
    if (child.name === 'f' || child.name === 'sqref') found.push({ node: child, parent: node })
    else formulasIn(child, found)
  }
  return found
}

/** A series without what it shows, which is the pivot table's choice where a chart follows one. */
function ownLook({ pivot }: Chart, series: ChartSeries): ChartSeries {
  if (pivot === undefined) return series
  const { name: _, cat: __, val: ___, ownCat: ____, ownVal: _____, ...look } = series
  return look
}
const seriesSaid = (chart: Chart, series: ChartSeries): string => saidBy(ownLook(chart, series))

/**
 * What a chart says about itself. Its name and macro stand in the drawing around it, what doesn't show is in no file,
 * and which bars are totals is brought up to date like references.
 */
const chartSaid = (chart: Chart): string => {
  const series = chart.series.map(series => ownLook(chart, series))
  const totals = chart.totals && []
  return saidBy({ ...chart, series, totals }, 'hidden', 'macro', 'name', 'alt', 'pivot', 'looks')
}

const saidAround = (chart: Chart): string => chartSaid({ ...chart, series: [] })

const isSame = (home: Sheet, a: SheetRef, b: SheetRef): boolean => {
  const text = ({ s, r1, c1, r2, c2, cells }: SheetRef): string =>
    JSON.stringify([s ?? home.uid, r1, c1, r2, c2, cells ?? null])
  return text(a) === text(b)
}

const isInside = (home: Sheet, { s, r1, c1, r2, c2 }: SheetRef, around: SheetRef): boolean =>
  (s ?? home.uid) === (around.s ?? home.uid) && r1 >= around.r1 && r2 <= around.r2 && c1 >= around.c1 && c2 <= around.c2

/** The name of the pivot table that a chart's part says it shows; null when it shows none. */
function pivotNameIn(root: XmlNode): string | null {
  const source = kid(root, 'pivotSource')
  if (!source) return null
  const name = textOf(kid(source, 'name'))
  return name.slice(name.lastIndexOf('!') + 1)
}

/** The extension by which a chart names a pivot table that stands on no sheet. */
const sourceApart = (root: XmlNode): XmlNode | undefined =>
  kids(kid(root, 'extLst'), 'ext').find(ext => kid(ext, 'pivotSource'))

/** The rows of a pivot table, as its file has it, that stand for innermost items. */
function innermostRows({ kept, out, top = 0 }: Pivot): number[] {
  const root = kept && parse(kept.text)
  if (!root || !out) return []
  const depth = kids(kid(root, 'rowFields'), 'field').filter(({ attrs }) => attrs.get('x') !== '-2').length
  const first = out.r1 + top + Number(kid(root, 'location')?.attrs.get('firstDataRow') ?? 1)
  return kids(kid(root, 'rowItems'), 'i').flatMap(({ attrs, children }, i) =>
    !attrs.has('t') && Number(attrs.get('r') ?? 0) + children.length === depth ? [first + i] : [],
  )
}

/** Takes the subtotals out of a chart whose labels have several levels: its file only names the cells around all. */
function showInnermost(chart: Chart, rows: readonly number[]): void {
  const [first, last] = [rows[0], rows.at(-1)]
  if (first === undefined || last === undefined) return
  const inner = (ref: SheetRef): SheetRef => ({
    ...ref,
    r1: first,
    r2: last,
    c1: ref.c2,
    cells: rows.map(r => [r, ref.c2]),
  })
  chart.series = chart.series.map(series => {
    const { cat, val } = series
    const isDown = isRect(val) && val.c1 === val.c2 && val.r1 <= first && val.r2 > val.r1
    return isDown ? { ...series, cat: isRect(cat) ? inner(cat) : cat, val: inner(val) } : series
  })
}

/** The series of a chart's part, in the order in which the record has them. */
const seriesIn = (root: XmlNode): XmlNode[] =>
  kid(kid(root, 'chart'), 'plotArea')?.children.flatMap(group => kids(group, 'ser')) ?? []

const partOf = (series: XmlNode, ...names: string[]): XmlNode | undefined =>
  names.map(name => kid(series, name)).find(Boolean)

/** The values that a part keeps beside some cells where these hold others; null where they are the same. */
function otherValues(home: Sheet, ref: SheetRef | null | undefined, holder: XmlNode | undefined): OwnValues | null {
  const saved = ref ? readOwnValues(holder) : undefined
  if (!ref || !saved) return null
  const isText = saved.values.some(value => typeof value === 'string')
  const now = (isText ? textsOf(home, ref) : numbersOf(home, ref)).map(value => String(value ?? ''))
  const texts = saved.values.map(value => String(value ?? ''))
  return now.length === texts.length && now.every((text, i) => isSameValue(text, texts[i]!)) ? null : saved
}

/**
 * Has a chart of a pivot table show the points that its part keeps. The cells that it names may be others: one for all,
 * or those around subtotals.
 */
function showSaved(home: Sheet, chart: Chart, root: XmlNode): void {
  const parts = seriesIn(root)
  if (parts.length !== chart.series.length) return
  chart.series = chart.series.map((series, i) => {
    const part = parts[i]!
    const ownVal = otherValues(home, series.val, partOf(part, 'val', 'yVal'))
    const ownCat = otherValues(home, series.cat, partOf(part, 'cat', 'xVal'))
    const called = isRect(series.name) ? otherValues(home, series.name as SheetRef, kid(part, 'tx'))?.values : null
    return {
      ...series,
      ...(called && { name: { text: called.join(' ') } }),
      ...(ownVal && { val: null, ownVal }),
      ...(ownCat && { cat: null, ownCat }),
    }
  })
}

/**
 * Has charts follow the pivot tables that their file ties them to, as far as these are there, from the next refresh on.
 */
export function tieToPivots({ sheets }: Workbook): void {
  const pivots = new Map(sheets.flatMap(sheet => sheet.pivots.map(pivot => [pivot.name, pivot] as const)))
  for (const home of sheets) {
    for (const chart of home.charts) {
      const text = chart.kept?.part.text
      const root = text?.includes('pivotSource') && parse(text)
      const name = root && pivotNameIn(root)
      if (!root || !name) continue
      const pivot = pivots.get(name)
      if (pivot) chart.pivot = pivot.id
      if (pivot && text?.includes('multiLvlStrCache')) showInnermost(chart, innermostRows(pivot))
      showSaved(home, chart, root)
      bindChart(home, chart)
    }
  }
}

const cacheIn = (parent: XmlNode): XmlNode | undefined => kid(parent, 'numCache') ?? kid(parent, 'strCache')

/**
 * Whether a chart shows the cells that its part names. Of those of a pivot table it leaves out the totals behind the
 * points, and the headings above the name of a series.
 */
function isShown(home: Sheet, shown: SheetRef, named: SheetRef, parent: XmlNode, isOfPivot: boolean): boolean {
  if (isSame(home, shown, named)) return true
  const count = isOfPivot ? Number(kid(cacheIn(parent), 'ptCount')?.attrs.get('val')) || 0 : 0
  const isLast = count === 1 && isSame(home, shown, { ...named, r1: named.r2, c1: named.c2 })
  return isLast || isSame(home, shown, savedPart(named, count))
}

/** Ties the kept part of a chart to its record, once the workbook is there and the record is as people see it. */
export function bindChart(home: Sheet, chart: Chart): void {
  const { kept } = chart
  if (!kept) return
  const { part } = kept
  const own = ownReferences(chart)
  const free = new Set(own.keys())
  const root = parse(part.text ?? '')
  const isOfPivot = pivotNameIn(root) !== null
  const refs = formulasIn(root).map(({ node, parent }) => {
    const ref = cellsOfText(home, textOf(node))
    if (!ref) return null
    const places = [...own.keys()].filter(
      i => isRect(own[i]) && isShown(home, own[i] as SheetRef, ref, parent, isOfPivot),
    )
    const place = places.find(i => free.has(i)) ?? places[0]
    if (place === undefined) return ref
    free.delete(place)
    return place
  })
  const said = chartSaid(chart)
  const { kept: _, ...was } = copyOf(chart)
  const series = chart.series.map(one => seriesSaid(chart, one))
  chart.kept = { part, refs, said, around: saidAround(chart), series, was }
}

/**
 * Changes the colours of a chart, and with `recolored` those in its part of the file: that still goes back, with all
 * that the record does not say.
 */
export function recolorChart(chart: Chart, change: () => void, recolored: (xml: string) => string): void {
  const { kept } = chart
  const isAround = kept?.around === undefined || kept.around === saidAround(chart)
  const isAsRead = kept?.said === chartSaid(chart)
  const same = chart.series.map((one, i) => isAsRead || kept?.series?.[i] === seriesSaid(chart, one))
  change()
  if (!kept || !(isAsRead || isAround)) return
  const { kept: _, ...was } = copyOf(chart)
  chart.kept = {
    ...kept,
    ...(isAsRead && { was }),
    part: { ...kept.part, ...(kept.part.text !== undefined && { text: recolored(kept.part.text) }) },
    said: isAsRead ? chartSaid(chart) : kept.said,
    around: saidAround(chart),
    ...(kept.series && {
      series: kept.series.map((said, i) => (same[i] ? seriesSaid(chart, chart.series[i]!) : said)),
    }),
  }
}

// ---- writing ----

/** Values beside a reference in the file, by their place; null when they stand there in levels. */
function savedValues(cache: XmlNode): string[] {
  const values: string[] = Array(Math.min(Number(kid(cache, 'ptCount')?.attrs.get('val')) || 0, 1e6)).fill('')
  for (const point of kids(cache, 'pt')) values[Number(point.attrs.get('idx'))] = textOf(kid(point, 'v'))
  return values
}

const isSameValue = (a: string, b: string): boolean =>
  a === b || (a !== '' && b !== '' && Math.abs(Number(a) - Number(b)) <= 1e-12 * Math.abs(Number(a)))

const prefixOf = (source: string, { from }: XmlNode): string => /^<([\w.-]+:)?/.exec(source.slice(from))?.[1] ?? ''

/** Names in levels that are no longer those of the cells: the innermost ones stay. */
function refreshLevels(edits: TextEdits, source: string, parent: XmlNode, home: Sheet, ref: SheetRef): void {
  const texts = textsOf(home, ref)
  const saved = readOwnValues(parent)?.values
  const sheet = sheetOfRef(home, ref)
  if (!sheet || !ref.cells || !saved || (texts.length === saved.length && texts.every((text, i) => text === saved[i])))
    return
  const points = texts.map((text, idx) => tag('c:pt', { idx }, `<c:v>${esc(text)}</c:v>`)).join('')
  const cache = tag('c:strCache', {}, tag('c:ptCount', { val: texts.length }) + points)
  const names = tag('c:strRef', {}, `<c:f>${esc(refText(sheet.name, ref))}</c:f>${cache}`)
  edits.replace(parent.from, parent.to, names.replaceAll(/(<\/?)c:/g, `$1${prefixOf(source, parent)}`))
}

/** Brings the values of a dimension up to date, when they changed: so the newer kinds of charts have them. */
function refreshDimension(edits: TextEdits, source: string, parent: XmlNode, home: Sheet, ref: SheetRef): void {
  const levels = kids(parent, 'lvl')
  const [first, last] = [levels[0], levels.at(-1)]
  if (!first || !last) return
  const isText = parent.name === 'strDim'
  const isAlong = kid(parent, 'f')?.attrs.get('dir') === 'row'
  const now = isText ? namesIn(home, ref, isAlong) : [numbersOf(home, ref)]
  const isSaved = (values: readonly (string | number | null)[], level: XmlNode | undefined): boolean => {
    const saved = new Map(kids(level, 'pt').map(point => [Number(point.attrs.get('idx')), textOf(point)]))
    return (
      Number(level?.attrs.get('ptCount')) === values.length &&
      values.every((value, i) => isSameValue(String(value ?? ''), saved.get(i) ?? ''))
    )
  }
  if (now.length === levels.length && now.every((values, i) => isSaved(values, levels[i]))) return
  const xml = levelsXml(now, first.attrs.get('formatCode'))
  edits.replace(first.from, last.to, xml.replaceAll(/(<\/?)cx:/g, `$1${prefixOf(source, parent)}`))
}

/** Brings the values beside a reference up to date, when they changed. */
function refreshCache(
  edits: TextEdits,
  source: string,
  parent: XmlNode,
  home: Sheet,
  ref: SheetRef,
  showsHidden: boolean,
): void {
  const cache = cacheIn(parent)
  const inside = cache && insideOf(source, cache)
  if (!cache || !inside) return
  const [numbers, names] = showsHidden ? [numbersOf, textsOf] : [shownNumbers, shownTexts]
  const values = cache.name === 'numCache' ? numbers(home, ref) : names(home, ref)
  const texts = values.map(value => String(value ?? ''))
  const saved = savedValues(cache)
  if (texts.length === saved.length && texts.every((text, i) => isSameValue(text, saved[i]!))) return
  const format = kid(cache, 'formatCode')
  const prefix = prefixOf(source, cache)
  const points = texts.map((text, idx) =>
    text === '' ? '' : tag(`${prefix}pt`, { idx: String(idx) }, `<${prefix}v>${esc(text)}</${prefix}v>`),
  )
  const count = tag(`${prefix}ptCount`, { val: String(texts.length) })
  const head = format ? source.slice(format.from, format.to) : ''
  edits.replace(inside.from, inside.to, head + count + points.join(''))
}

/** What makes a series look as it does and must not be that of another one, too. */
const OWN_LOOKS = new Set(['spPr', 'marker', 'dPt', 'errBars', 'trendline', 'extLst'])

/** One more series, made after the last one of the file. */
function seriesXml(
  home: Sheet,
  source: string,
  last: XmlNode,
  { name, cat, val }: ChartSeries,
  number: number,
): string {
  const text = source.slice(last.from, last.to)
  const edits = new TextEdits()
  const refs = new Map<string, unknown>([
    ['tx', name],
    ['cat', cat],
    ['val', val],
  ])
  for (const child of parse(text).children) {
    if (OWN_LOOKS.has(child.name)) edits.replace(child.from, child.to, '')
    if (child.name === 'idx' || child.name === 'order') {
      edits.replace(child.from, child.to, text.slice(child.from, child.to).replace(/"\d+"/, `"${number}"`))
    }
    const ref = refs.get(child.name)
    const sheet = isRect(ref) ? sheetOfRef(home, ref as SheetRef) : null
    for (const { node, parent } of sheet ? formulasIn(child) : []) {
      const inside = insideOf(text, node)
      if (inside) edits.replace(inside.from, inside.to, esc(pointsText(sheet!, ref as SheetRef)))
      refreshCache(edits, text, parent, home, ref as SheetRef, true)
    }
  }
  return edits.apply(text)
}

/** The text of a kept chart with as many series as its pivot table gives it now; null when the chart was edited. */
function sourceFor(home: Sheet, chart: Chart, { part, said, around, series: before }: KeptChart): string | null {
  const source = part.text ?? ''
  if (said === chartSaid(chart)) return source
  const { series } = chart
  const isOnlyCount = series.every((one, i) => !before || i >= before.length || before[i] === seriesSaid(chart, one))
  if (!chart.pivot || !before || around !== saidAround(chart) || !isOnlyCount || series.length === 0) return null
  const groups = kid(kid(parse(source), 'chart'), 'plotArea')?.children.filter(group => kid(group, 'ser')) ?? []
  const all = kids(groups[0], 'ser')
  const last = all.at(-1)
  if (groups.length !== 1 || all.length !== before.length || !last) return null
  const edits = new TextEdits()
  for (const { from, to } of all.slice(series.length)) edits.replace(from, to, '')
  const first = Math.max(...all.map(one => Number(kid(one, 'idx')?.attrs.get('val') ?? 0))) + 1
  const added = series.slice(all.length).map((one, i) => seriesXml(home, source, last, one, first + i))
  edits.replace(last.to, last.to, added.join(''))
  return edits.apply(source)
}

/**
 * The chart as it was when its file was read, with what it shows as it is now; null where it became one of the newer
 * kinds, or was one: their parts have other elements.
 */
function chartBefore(now: Chart, { was }: KeptChart): Chart | null {
  if (!was || !Array.isArray(was['series'])) return null
  const before = asBefore(was, now) as Chart
  if (now.pivot !== undefined) {
    before.series = before.series.map((series, i) => {
      const { name, cat, val, ownCat, ownVal } = now.series[i] ?? series
      return { ...series, name, cat, val, ownCat, ownVal }
    })
  }
  return CX_TYPES.includes(before.type) === CX_TYPES.includes(now.type) ? before : null
}

interface PivotNames {
  /** The full name of the pivot table that the chart follows. */
  pivotName: string | null
  /** Whether one of that name is written, which the chart may show without following it. */
  hasPivot(name: string): boolean
}

/**
 * The part of a chart as its file had it, with its references and their values as they are now, and with
 * what was edited; null when the chart came from no file or became another one. `write` gives the part of a
 * chart as this program writes it.
 */
export function keptChart(
  home: Sheet,
  chart: Chart,
  names: PivotNames,
  write: (chart: Chart) => string,
): { part: KeptPart; text: string } | null {
  const { kept } = chart
  if (!isKeptChart(kept)) return null
  const { part } = kept
  const source = sourceFor(home, chart, kept)
  if (source !== null) return { part, text: asNow(home, chart, kept, source, names) }
  const before = chartBefore(chart, kept)
  if (!before) return null
  const own = asNow(home, before, kept, part.text ?? '', names)
  const isSameKind = before.type === chart.type && before.sub === chart.sub
  const written: [string, string] = [write(before), write(chart)]
  const texts = isSameKind ? inKindsOf(own, ...written) : written
  const text = texts && withEdits(own, ...texts)
  return text ? { part, text } : null
}

/** What a series of a pivot table's chart shows where its part has a formula. */
interface Shown {
  cells: unknown
  /** The same without cells, as an element. */
  own: string
}

/** What the series of such a chart show now, by their formulas, which name what they showed first. */
function shownAt(root: XmlNode, { series }: Chart): Map<XmlNode, Shown> {
  const parts = seriesIn(root)
  const shown = new Map<XmlNode, Shown>()
  const add = (holder: XmlNode | undefined, cells: unknown, own: string): void => {
    for (const { node } of holder ? formulasIn(holder) : []) shown.set(node, { cells, own })
  }
  for (const [i, part] of parts.length === series.length ? parts.entries() : []) {
    const { name, cat, val, ownCat, ownVal } = series[i]!
    add(kid(part, 'tx'), name, name && 'text' in name ? `<c:v>${esc(name.text)}</c:v>` : '')
    add(partOf(part, 'cat', 'xVal'), cat, ownCat ? ownValuesXml(ownCat) : '')
    add(partOf(part, 'val', 'yVal'), val, ownVal ? ownValuesXml(ownVal) : '')
  }
  return shown
}

/** Brings the places of a waterfall's totals up to date, which go with their cells. */
function refreshTotals(edits: TextEdits, source: string, root: XmlNode, home: Sheet, chart: Chart): void {
  const saved = chart.type === 'waterfall' ? findDeep(root, 'subtotals') : undefined
  if (!saved) return
  const places = totalPlaces(chart, home)
  const before = kids(saved, 'idx').map(({ attrs }) => attrs.get('val'))
  if (places.join() === before.join()) return
  const prefix = prefixOf(source, saved)
  const now = places.map(val => tag(`${prefix}idx`, { val })).join('')
  edits.replace(saved.from, saved.to, tag(`${prefix}subtotals`, {}, now))
}

/** Brings the title of one of the newer charts up to date where it is made of the names of its series. */
function refreshTitle(edits: TextEdits, source: string, root: XmlNode, home: Sheet, chart: Chart): void {
  const shown = chart.title === 'auto' ? findDeep(kid(kid(root, 'chart'), 'title'), 'txData') : undefined
  if (shown) refreshText(edits, source, shown, titleOf(readChart(chart, home, home.wb.theme)) ?? '')
}

/** Brings the text beside the reference of a name or title up to date. */
function refreshText(edits: TextEdits, source: string, parent: XmlNode, text: string): void {
  const saved = kid(parent, 'v')
  const inside = saved && textOf(saved) !== text && insideOf(source, saved)
  if (inside) edits.replace(inside.from, inside.to, esc(text))
}

/** A kept chart whose text is brought up to date. */
interface Refreshing {
  home: Sheet
  chart: Chart
  source: string
  edits: TextEdits
  isOfPivot: boolean
  /** Labels may have several levels. */
  hasLevels: boolean
}

/** Brings a reference up to date; gives its cells where they are there. */
function refreshReference(refreshing: Refreshing, { node, parent }: Formula, ref: SheetRef): boolean {
  const { home, source, edits, isOfPivot, hasLevels } = refreshing
  const inside = insideOf(source, node)
  if (!inside) return false
  const sheet = sheetOfRef(home, ref)
  const cellsBefore = cellsOfText(home, textOf(node))
  // Several levels of labels stand for all cells around them.
  const { cells, ...around } = ref
  const named = cells && hasLevels ? around : ref
  const isNamed =
    cellsBefore &&
    (isShown(home, named, cellsBefore, parent, isOfPivot) || (named === around && isInside(home, named, cellsBefore)))
  const { sheet: said, range } = splitSheet(textOf(node))
  if (!isNamed) {
    edits.replace(inside.from, inside.to, sheet ? esc(pointsText(sheet, named)) : '#REF!')
  } else if (said && validName(range) && !said.startsWith('[') && !home.wb.getSheet(said)) {
    // A name stands behind that of any sheet; this one is called otherwise now.
    edits.replace(inside.from, inside.to, esc(`${quoteSheetInFile(nameHome(sheet ?? home, named).name)}!${range}`))
  }
  return sheet !== null
}

/** Brings the values that are saved beside a reference up to date. */
function refreshValues({ home, chart, source, edits }: Refreshing, parent: XmlNode, ref: SheetRef): void {
  if (parent.name === 'txData') refreshText(edits, source, parent, textsOf(home, ref).join(' '))
  else if (parent.name.endsWith('Dim')) refreshDimension(edits, source, parent, home, ref)
  else if (parent.name === 'multiLvlStrRef') refreshLevels(edits, source, parent, home, ref)
  else refreshCache(edits, source, parent, home, ref, chart.hiddenCells === true)
}

/** Dates count from 1900 now, wherever they did in the file. */
function refreshDates(edits: TextEdits, source: string, root: XmlNode): void {
  const date1904 = kid(root, 'date1904')
  if (!date1904 || isOff(date1904.attrs.get('val'))) return
  const [start = ''] = /^<[^\s/>]+/.exec(source.slice(date1904.from, date1904.to)) ?? []
  edits.replace(date1904.from, date1904.to, `${start} val="0"/>`)
}

/** Has a chart name its pivot table as it is called now, or none that is gone. */
function refreshPivot(edits: TextEdits, source: string, root: XmlNode, { pivotName, hasPivot }: PivotNames): void {
  const pivot = kid(root, 'pivotSource')
  const before = pivotNameIn(root) ?? ''
  const name = kid(pivot, 'name')
  const inName = pivotName && name && insideOf(source, name)
  if (pivot && inName && !pivotName.endsWith(`!${before}`)) edits.replace(inName.from, inName.to, esc(pivotName))
  else if (pivot && !inName && pivotName === null && !hasPivot(before)) edits.replace(pivot.from, pivot.to, '')
  const apart = sourceApart(root)
  const nameApart = textOf(kid(kid(apart, 'pivotSource'), 'name')).replace(/^.*[\]!]/, '')
  if (apart && !hasPivot(nameApart)) edits.replace(apart.from, apart.to, '')
}

/** The text of a kept part with the references of its chart, and the values saved beside them, as they are now. */
function asNow(home: Sheet, chart: Chart, kept: KeptChart, source: string, names: PivotNames): string {
  const root = parse(source)
  const own = ownReferences(chart)
  const before = pivotNameIn(root)
  const isOfPivot = before !== null
  const shown = isOfPivot ? shownAt(root, chart) : new Map<XmlNode, Shown>()
  const isTied = names.pivotName !== null || names.hasPivot(before ?? '')
  const edits = new TextEdits()
  const hasLevels = isOfPivot && source.includes('multiLvlStrCache')
  const refreshing = { home, chart, source, edits, isOfPivot, hasLevels }
  for (const [i, formula] of formulasIn(root).entries()) {
    const { node, parent } = formula
    const place = kept.refs[i]
    const now = shown.get(node)
    const isOwn = now !== undefined && !isRect(now.cells)
    // Without its pivot table the chart would show whatever these cells hold.
    if (isOwn && !isTied && now.own) {
      edits.replace(parent.from, parent.to, now.own.replaceAll(/(<\/?)c:/g, `$1${prefixOf(source, parent)}`))
      continue
    }
    const ref = now && !isOwn ? now.cells : typeof place === 'number' ? own[place] : place
    const isThere = isRect(ref) && refreshReference(refreshing, formula, ref)
    // What a pivot table showed first stands beside cells that may hold something else.
    if (isThere && !isOwn) refreshValues(refreshing, parent, ref)
  }
  refreshTotals(edits, source, root, home, chart)
  refreshTitle(edits, source, root, home, chart)
  refreshDates(edits, source, root)
  refreshPivot(edits, source, root, names)
  return edits.apply(source)
}
