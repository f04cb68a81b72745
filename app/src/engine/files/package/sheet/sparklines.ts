// Sparklines. Files keep them in groups that share a look, in an extension.
import { addr, quoteSheetInFile } from '../../../core/index.ts'
import { escText, kid, kids, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import type { Sparkline } from '../../../drawing/records.ts'
import type { SheetRef } from '../../../types.ts'
import { sheetOfRef } from '../drawing/chart-references.ts'
import type { SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { cutOut, namespacesAt } from '../kept/text.ts'
import { X14, XM } from '../namespaces.ts'
import { isOn } from '../reading.ts'
import { decodeRange, encodeRange, splitAreas, splitSheet } from '../references.ts'
import { rgb } from '../styles/pools.ts'

const COLOR = '#e8772e'
const NEGATIVE = '#d9534f'

const TYPE_TO = { line: undefined, column: 'column', winloss: 'stacked' } as const
const typeFrom = (type: string | undefined): Sparkline['type'] =>
  type === 'column' ? 'column' : type === 'stacked' ? 'winloss' : 'line'

// ---- writing ----

/** The settings that the sparklines of a group share. */
const lookOf = ({ type, color, negColor, markers }: Omit<Sparkline, 'r' | 'c' | 'src'>): string =>
  JSON.stringify([type, color ?? COLOR, negColor ?? NEGATIVE, markers === true])

/** The group's own text from the file, until the look is changed. */
const keptHead = (own: Sparkline): string | null => (own.kept?.said === lookOf(own) ? own.kept.xml : null)

/** Changes the colours of a sparkline, and those in what its file had for it. */
export function recolorSparkline(own: Sparkline, change: () => void, recolored: (xml: string) => string): void {
  const head = keptHead(own)
  change()
  if (head !== null) own.kept = { xml: recolored(head), said: lookOf(own) }
}

function groupXml({ sheet }: SheetWriting, group: readonly Sparkline[]): string {
  const { type, color = COLOR, negColor = NEGATIVE, markers, dates } = group[0]!
  const colors: [name: string, color: string][] = [
    ['Series', color],
    ['Negative', negColor],
    ['Axis', '#000000'],
    ['Markers', color],
    ['First', color],
    ['Last', color],
    ['High', color],
    ['Low', negColor],
  ]
  const isLine = type === 'line'
  const attributes = {
    type: TYPE_TO[type],
    dateAxis: dates !== undefined,
    displayEmptyCellsAs: 'gap',
    markers: markers === true,
    high: isLine,
    low: isLine,
    negative: !isLine,
  }
  const cellsXml = (ref: SheetRef): string => {
    const from = sheetOfRef(sheet, ref)
    return tag('xm:f', {}, escText(from ? `${quoteSheetInFile(from.name)}!${encodeRange(ref)}` : '#REF!'))
  }
  const lines = group.map(({ r, c, src }) => tag('x14:sparkline', {}, cellsXml(src) + tag('xm:sqref', {}, addr(r, c))))
  const list = (dates ? cellsXml(dates) : '') + tag('x14:sparklines', {}, lines.join(''))
  const head = keptHead(group[0]!)
  if (head !== null) {
    const own = dates ? head : head.replace(/\sdateAxis="[^"]*"/, '')
    return own.replace(/<\/[^<]*$/, end => list + end)
  }
  const inner = colors.map(([name, own]) => tag(`x14:color${name}`, { rgb: rgb(own) })).join('')
  return tag('x14:sparklineGroup', attributes, inner + list)
}

function write(writing: SheetWriting): string {
  const groups = new Map<string, Sparkline[]>()
  for (const record of writing.sheet.sparklines) {
    const own: Sparkline = { type: 'line', ...record }
    const look = (keptHead(own) ?? lookOf(own)) + JSON.stringify(own.dates ?? null)
    const group = groups.get(look)
    if (group) group.push(own)
    else groups.set(look, [own])
  }
  if (groups.size === 0) return ''
  const inner = [...groups.values()].map(group => groupXml(writing, group)).join('')
  const uri = '{05C60535-1F16-4fd2-B633-F4F36F0B64E0}'
  return tag('ext', { uri, 'xmlns:x14': X14 }, tag('x14:sparklineGroups', { 'xmlns:xm': XM }, inner))
}

// ---- reading ----

/** Some cells with their sheet's name, which becomes its number when all sheets are there. */
function cellsOf(text: string): (SheetRef & { sheetName: string }) | null {
  const [area = ''] = splitAreas(text)
  const { sheet = '', range } = splitSheet(area)
  const rect = decodeRange(range)
  return rect && { ...rect, sheetName: sheet }
}

function groupFrom({ color, source }: SheetReading, path: readonly XmlNode[], group: XmlNode): Sparkline[] {
  const series = color(kid(group, 'colorSeries'))
  const negative = color(kid(group, 'colorNegative'))
  const look = {
    type: typeFrom(group.attrs.get('type')),
    markers: isOn(group.attrs.get('markers')),
    ...(series && { color: series }),
    ...(negative && { negColor: negative }),
  }
  const list = kid(group, 'sparklines')
  const dates = kid(group, 'f')
  const kept = list &&
    list.children.length > 0 && {
      xml: cutOut(source, group, namespacesAt(source, path), dates ? [dates, list] : [list]),
      said: lookOf(look),
    }
  return kids(list, 'sparkline').flatMap(own => {
    const src = cellsOf(textOf(kid(own, 'f')))
    const at = cellsOf(textOf(kid(own, 'sqref')))
    const days = dates && cellsOf(textOf(dates))
    return src && at ? [{ r: at.r1, c: at.c1, ...look, src, ...(days && { dates: days }), ...(kept && { kept }) }] : []
  })
}

export const sparklines: SheetFeature = {
  read(sheet) {
    const { part, data } = sheet
    const list = kid(part, 'extLst')
    const found = kids(list, 'ext').flatMap(extension => {
      const groups = kid(extension, 'sparklineGroups')
      return kids(groups, 'sparklineGroup').flatMap(group => groupFrom(sheet, [part, list!, extension, groups!], group))
    })
    if (found.length > 0) data.sparklines = found
  },
  write: { 'x14:sparklineGroups': write },
}
