// Reads the styles part: numbered tables of fonts, fills, borders and number formats, and the cell
// formats that combine them.

import { kid, kids, parse, type XmlNode } from '../../../core/xml.ts'
import { usableCode } from '../../../format/code.ts'
import { ruleBorders } from '../../../rules/shown-style.ts'
import { BORDER_STYLES } from '../../../styles/border-lines.ts'
import { digitWidth } from '../../../styles/digits.ts'
import { fillFromXml } from '../../../styles/fills.ts'
import { applyTint } from '../../../styles/themes.ts'
import type { BorderEdge, BorderSide, Style } from '../../../types.ts'
import type { RuleStyle } from '../../../workbook/records.ts'
import { internStyle } from '../../../workbook/style.ts'
import { cutOut, namespacesAt } from '../kept/text.ts'
import { isOn } from '../reading.ts'
import { keepStyles, toldApart } from './keep.ts'
import { BUILTIN_NUMFMT, DEFAULT_SIZE, INDEXED, LOCAL_NUMFMT, type StyleTables } from './tables.ts'

export type ColorResolver = (element: XmlNode | undefined) => string | null

type Changing<T> = { -readonly [K in keyof T]: T[K] }

/** Reads colour elements; `theme` has the theme's colours in the order of the file. */
export function colorResolver(theme: readonly string[]): ColorResolver {
  return element => {
    if (!element || isOn(element.attrs.get('auto'))) return null
    const hex = baseColor(element.attrs, theme)
    if (!hex || !/^[\da-f]{6}$/i.test(hex)) return null
    return `#${applyTint(hex, Number(element.attrs.get('tint')) || 0).toLowerCase()}`
  }
}

function baseColor(attrs: ReadonlyMap<string, string>, theme: readonly string[]): string | undefined {
  const rgb = attrs.get('rgb')
  if (rgb !== undefined) return rgb.length === 8 ? rgb.slice(2) : rgb
  const place = attrs.get('theme')
  return place !== undefined ? theme[Number(place)] : INDEXED[Number(attrs.get('indexed') ?? -1)]
}

const valueAt = (parent: XmlNode | undefined, name: string): string | undefined => kid(parent, name)?.attrs.get('val')

function hasFlag(font: XmlNode, name: string): boolean {
  const element = kid(font, name)
  return element !== undefined && isOn(element.attrs.get('val') ?? '1')
}

const UNDERLINES = new Map<string, Style['underline']>([
  ['double', 'double'],
  ['doubleAccounting', 'double'],
])

/** Letters of a font's name; a longer one is no font that anybody has. */
const LONGEST_FONT = 200

/** What a font element says. In texts it names its family otherwise. */
export function fontOf(font: XmlNode, color: ColorResolver): Style {
  const style: Changing<Style> = {}
  const name = valueAt(font, 'name') ?? valueAt(font, 'rFont')
  const size = Number(valueAt(font, 'sz'))
  if (name) style.font = name.slice(0, LONGEST_FONT)
  if (size > 0) style.size = size
  if (hasFlag(font, 'b')) style.bold = true
  if (hasFlag(font, 'i')) style.italic = true
  if (hasFlag(font, 'strike')) style.strike = true
  const line = kid(font, 'u')
  if (line && line.attrs.get('val') !== 'none') {
    style.underline = UNDERLINES.get(line.attrs.get('val') ?? '') ?? 'single'
  }
  const place = valueAt(font, 'vertAlign')
  if (place === 'superscript') style.sup = true
  if (place === 'subscript') style.sub = true
  const colored = kid(font, 'color')
  // Plain text has the theme's dark colour without a tint.
  const isPlain = colored?.attrs.get('theme') === '1' && !Number(colored.attrs.get('tint'))
  const found = isPlain ? null : color(colored)
  if (found) style.color = found
  return style
}

const SIDES: readonly [side: BorderSide, ...names: string[]][] = [
  ['l', 'left', 'start'],
  ['r', 'right', 'end'],
  ['t', 'top'],
  ['b', 'bottom'],
]

function edgeOf(element: XmlNode | undefined, color: ColorResolver): BorderEdge | null {
  const style = BORDER_STYLES.find(known => known === element?.attrs.get('style'))
  if (!style) return null
  const found = color(kid(element, 'color'))
  return found ? { style, color: found } : { style }
}

function bordersOf(border: XmlNode, color: ColorResolver): Style['borders'] {
  const borders: { [side in BorderSide]?: BorderEdge } = {}
  for (const [side, ...names] of SIDES) {
    const edge = edgeOf(names.map(name => kid(border, name)).find(Boolean), color)
    if (edge) borders[side] = edge
  }
  const diagonal = edgeOf(kid(border, 'diagonal'), color)
  if (diagonal && isOn(border.attrs.get('diagonalDown'))) borders.dd = diagonal
  if (diagonal && isOn(border.attrs.get('diagonalUp'))) borders.du = diagonal
  return Object.keys(borders).length > 0 ? borders : undefined
}

const HORIZONTAL = new Map<string, Style['hAlign']>([
  ['left', 'left'],
  ['center', 'center'],
  ['right', 'right'],
  ['fill', 'fill'],
  ['justify', 'justify'],
  ['centerContinuous', 'centerAcross'],
  ['distributed', 'center'],
])
const VERTICAL = new Map<string, Style['vAlign']>([
  ['top', 'top'],
  ['center', 'middle'],
  ['distributed', 'middle'],
  ['justify', 'middle'],
])

function alignmentOf({ attrs }: XmlNode): Style {
  const style: Changing<Style> = {}
  const horizontal = HORIZONTAL.get(attrs.get('horizontal') ?? '')
  const vertical = VERTICAL.get(attrs.get('vertical') ?? '')
  const indent = Number(attrs.get('indent'))
  const rotation = Number(attrs.get('textRotation'))
  if (horizontal) style.hAlign = horizontal
  if (vertical) style.vAlign = vertical
  if (isOn(attrs.get('wrapText'))) style.wrap = true
  if (isOn(attrs.get('shrinkToFit'))) style.shrink = true
  if (indent > 0) style.indent = indent
  if (rotation > 0) style.rotate = rotation > 90 && rotation !== 255 ? 90 - rotation : rotation
  return style
}

/** Reads the styles part; a missing one gives no formats. */
export function readStyles(xml: string | null, color: ColorResolver): StyleTables {
  const defaultFont = { name: 'Calibri', size: 11 }
  if (xml === null) {
    const none = { xfs: [], dxfs: [], dxfFronts: [], namedStyles: [] }
    const digit = digitWidth(defaultFont.name, defaultFont.size)
    return { formats: BUILTIN_NUMFMT, ...none, dxfText: () => undefined, keep: () => undefined, defaultFont, digit }
  }
  const part = parse(xml)
  const table = (name: string, item: string): XmlNode[] => kids(kid(part, name), item)

  const formats = new Map([...BUILTIN_NUMFMT, ...LOCAL_NUMFMT])
  for (const { attrs } of table('numFmts', 'numFmt')) {
    formats.set(Number(attrs.get('numFmtId')), usableCode(attrs.get('formatCode') ?? 'General'))
  }
  const fonts = table('fonts', 'font').map(font => fontOf(font, color))
  if (fonts[0]) {
    defaultFont.name = fonts[0].font ?? defaultFont.name
    defaultFont.size = fonts[0].size ?? defaultFont.size
  }
  const fills = table('fills', 'fill').map(fill => fillFromXml(fill, { kid, kids, color }))
  const borders = table('borders', 'border').map(border => bordersOf(border, color))

  const styleOf = (xf: XmlNode): Style | null => {
    const place = (name: string): number => Number(xf.attrs.get(name)) || 0
    const { font, size, ...look } = fonts[place('fontId')] ?? {}
    const style: Changing<Style> = { ...look, ...fills[place('fillId')] }
    if (font !== undefined && font !== defaultFont.name) style.font = font
    if (size !== undefined && size !== DEFAULT_SIZE) style.size = size
    const border = borders[place('borderId')]
    if (border) style.borders = border
    const numFmt = formats.get(place('numFmtId'))
    // Among the results of an array, General hides the format that its formula would give them.
    if (numFmt && (numFmt !== 'General' || isOn(xf.attrs.get('applyNumberFormat')))) style.numFmt = numFmt
    const alignment = kid(xf, 'alignment')
    if (alignment) Object.assign(style, alignmentOf(alignment))
    const protection = kid(xf, 'protection')
    if (['0', 'false'].includes(protection?.attrs.get('locked') ?? '')) style.locked = false
    if (isOn(protection?.attrs.get('hidden'))) style.hidden = true
    return internStyle(style) ?? null
  }

  const dxfs = table('dxfs', 'dxf')
  const styleXfs = table('cellStyleXfs', 'xf')
  const namedStyles = table('cellStyles', 'cellStyle').flatMap(({ attrs }) => {
    const name = attrs.get('name')
    const xf = styleXfs[Number(attrs.get('xfId')) || 0]
    if (!name || attrs.has('builtinId') || isOn(attrs.get('hidden')) || !xf) return []
    const { locked, hidden, ...shown } = styleOf(xf) ?? {}
    const style = internStyle(shown)
    return style ? [{ name, style }] : []
  })

  const normal = table('cellStyles', 'cellStyle').find(({ attrs }) => attrs.get('builtinId') === '0')
  const normalXf = styleXfs[Number(normal?.attrs.get('xfId')) || 0]
  const { font = defaultFont.name, size = defaultFont.size } = fonts[Number(normalXf?.attrs.get('fontId')) || 0] ?? {}
  const digit = digitWidth(font, size)

  const formatted = table('cellXfs', 'xf')
  const xfs = toldApart(xml, formatted, formatted.map(styleOf))
  return {
    formats,
    xfs,
    keep() {
      const kept = keepStyles(xml, part, xfs)
      return kept && { ...kept, digit }
    },
    dxfs: dxfs.map(dxf => differenceOf(dxf, color)),
    dxfText(id) {
      const dxf = dxfs[id]
      return dxf && cutOut(xml, dxf, namespacesAt(xml, [part, kid(part, 'dxfs')!]))
    },
    dxfFronts: dxfs.map(dxf => color(kid(kid(kid(dxf, 'fill'), 'patternFill'), 'fgColor'))),
    defaultFont,
    digit,
    namedStyles,
  }
}

/** What a differential format changes. Its fill has one colour, for which most programs use the background. */
export function differenceOf(dxf: XmlNode, color: ColorResolver): RuleStyle {
  const style: Changing<RuleStyle> = {}
  const font = kid(dxf, 'font')
  if (font) {
    const { bold, italic, strike, underline, color: textColor } = fontOf(font, color)
    Object.assign(style, { ...(bold && { bold }), ...(italic && { italic }), ...(strike && { strike }) })
    if (underline) style.underline = underline
    if (textColor) style.color = textColor
  }
  const fill = kid(dxf, 'fill')
  const pattern = kid(fill, 'patternFill')
  const found = pattern
    ? (color(kid(pattern, 'bgColor')) ?? color(kid(pattern, 'fgColor')))
    : color(kid(kid(kid(fill, 'gradientFill'), 'stop'), 'color'))
  if (found) style.fill = found
  const numFmt = kid(dxf, 'numFmt')?.attrs.get('formatCode')
  if (numFmt) style.numFmt = usableCode(numFmt)
  const border = kid(dxf, 'border')
  return { ...style, ...(border && ruleBorders(bordersOf(border, color))) }
}
