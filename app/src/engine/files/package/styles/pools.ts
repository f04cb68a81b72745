// The styles part as it is written: every font, fill, border and format stands in its table once, in
// the order of first use, and everything else refers to it by its place.

import { clamp, wholeWithin } from '../../../core/numbers.ts'
import { HDR, tag, type XmlAttributes } from '../../../core/xml.ts'
import { splitSections, withQuotedUnits } from '../../../format/code.ts'
import { shownBorders } from '../../../rules/shown-style.ts'
import { digitWidth } from '../../../styles/digits.ts'
import { fillToXml } from '../../../styles/fills.ts'
import type { BorderEdge, Borders, Style, StylePatch } from '../../../types.ts'
import type { KeptStyles } from '../../../workbook/kept.ts'
import type { NamedStyle, RuleStyle } from '../../../workbook/records.ts'
import { EMPTY_STYLE, internStyle } from '../../../workbook/style.ts'
import { DEFAULT_SIZE, FIRST_CUSTOM_FORMAT, NUMFMT_ID } from './tables.ts'

const MOST_FORMATS = 65_490
/** Element texts by place; equal ones share a place. */
class Pool {
  readonly texts: string[] = []
  private readonly places = new Map<string, number>()

  constructor(...texts: string[]) {
    for (const text of texts) {
      this.texts.push(text)
      if (!this.places.has(text)) this.places.set(text, this.texts.length - 1)
    }
  }
  place(text: string): number {
    let place = this.places.get(text)
    if (place === undefined) {
      place = this.texts.push(text) - 1
      this.places.set(text, place)
    }
    return place
  }
  toXml(name: string): string {
    return `<${name} count="${this.texts.length}">${this.texts.join('')}</${name}>`
  }
}

/** A colour of the model with its alpha in front, as files want it. */
export const rgb = (color: string): string => `FF${color.replace('#', '').toUpperCase().padEnd(6, '0').slice(0, 6)}`

const colored = (name: string, color: string): string => tag(name, { rgb: rgb(color) })

function edgeXml(name: string, edge: BorderEdge | undefined): string {
  if (!edge) return `<${name}/>`
  return tag(name, { style: edge.style }, edge.color ? colored('color', edge.color) : tag('color', { auto: 1 }))
}

const borderXml = ({ l, r, t, b, dd, du }: Borders): string =>
  tag(
    'border',
    { diagonalUp: !!du, diagonalDown: !!dd },
    edgeXml('left', l) + edgeXml('right', r) + edgeXml('top', t) + edgeXml('bottom', b) + edgeXml('diagonal', dd ?? du),
  )

/** What files can hold of a number format, besides which programs take the file for damaged. */
function fittingFormat(code: string): string | undefined {
  const sections = splitSections(code)
  const fitting = withQuotedUnits(sections.length > 4 ? sections.slice(0, 4).join(';') : code)
  return fitting.length > 255 ? undefined : fitting
}

const rotationOf = (degrees: number): number => (degrees < 0 ? 90 - degrees : degrees)

function alignmentOf({ hAlign, vAlign, wrap, shrink, indent, rotate }: Style): XmlAttributes {
  return {
    horizontal: hAlign === 'centerAcross' ? 'centerContinuous' : hAlign,
    vertical: vAlign === 'middle' ? 'center' : vAlign,
    wrapText: wrap,
    shrinkToFit: shrink,
    indent: indent ? wholeWithin(indent, 0, 250) : undefined,
    textRotation: rotate ? rotationOf(rotate === 255 ? rotate : wholeWithin(rotate, -90, 90)) : undefined,
  }
}

/** The lines that a conditional format draws around cells. */
function linesXml({ l, r, t, b }: Borders): string {
  const sides = [
    ['left', l],
    ['right', r],
    ['top', t],
    ['bottom', b],
  ] as const
  const lines = sides.map(([name, edge]) => (edge ? edgeXml(name, edge) : '')).join('')
  return lines && tag('border', {}, lines)
}

const isSet = (attributes: XmlAttributes): boolean =>
  Object.values(attributes).some(value => value !== undefined && value !== null && value !== false)

/** Places that no format uses but this one, whatever files hold there. */
const FILLS = [
  tag('fill', {}, tag('patternFill', { patternType: 'none' })),
  tag('fill', {}, tag('patternFill', { patternType: 'gray125' })),
]

export class StylePools {
  private readonly fonts: Pool
  private readonly fills: Pool
  private readonly borders: Pool
  private readonly xfs: Pool
  private readonly dxfs = new Pool()
  /** Number formats by their codes, and all of them in their order. */
  private readonly formats = new Map<string, number>()
  private readonly numbered: [id: number, code: string][] = []
  private readonly known = new Map<Style, number>()
  private readonly minorFont: string
  private readonly kept: KeptStyles | undefined
  /** Pixels of a digit in the font of the Normal style, in which the file counts the widths of columns. */
  readonly digit: number
  /** Some cells have none of the formats, of which there are too many. */
  isFull = false

  /**
   * `minorFont` is the font of cells that name none, `size` that of cells without any format. Kept styles of a file
   * stand first, in their places.
   */
  constructor(minorFont: string, size: number = DEFAULT_SIZE, kept?: KeptStyles) {
    this.minorFont = minorFont
    this.kept = kept
    this.digit = kept?.digit ?? digitWidth(minorFont, size)
    const { fonts, fills, borders, cellXfs } = kept?.tables ?? {
      fonts: [this.fontXml({ size })],
      fills: [],
      borders: [borderXml({})],
      cellXfs: ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>'],
    }
    this.fonts = new Pool(...fonts)
    this.fills = new Pool(...fills, ...FILLS.slice(fills.length))
    this.borders = new Pool(...borders)
    this.xfs = new Pool(...cellXfs)
    if (!kept) return
    for (const [id, code] of kept.formats) this.addFormat(id, code)
    for (const [place, look] of kept.looks.entries()) {
      const style = internStyle(look) ?? EMPTY_STYLE
      if (!this.known.has(style)) this.known.set(style, place)
    }
  }

  /** Whether these tables of a file are what would be written without them. */
  static areOwn({ tables, looks }: Pick<KeptStyles, 'tables' | 'looks'>, minorFont: string): boolean {
    const own = new StylePools(minorFont, looks[0]?.size)
    for (const look of looks) own.xfOf(look)
    const { fonts, fills, borders, xfs } = own
    return (
      tables.cellStyles.length === 1 &&
      [fonts, fills, borders, xfs].map(({ texts }) => texts.join('')).join() ===
        [tables.fonts, tables.fills, tables.borders, tables.cellXfs].map(texts => texts.join('')).join()
    )
  }

  /** Place of a style among the cell formats; that of none is 0, unless a file has a format there. */
  xfOf(style: Style | null | undefined): number {
    if (!style) return this.kept?.looks[0] ? this.xfOf(EMPTY_STYLE) : 0
    let place = this.known.get(style)
    if (place === undefined && (style.words || style.rich)) {
      place = this.xfOf(internStyle({ ...style, words: null, rich: null }) ?? EMPTY_STYLE)
      this.known.set(style, place)
    } else if (place === undefined && style.xf) {
      // What has changed since it was read is a format of its own.
      place = this.xfOf(internStyle({ ...style, xf: null }) ?? EMPTY_STYLE)
      this.known.set(style, place)
    } else if (place === undefined) {
      // Beyond what programs take, cells lose their format rather than the file its readers.
      this.isFull = this.xfs.texts.length >= MOST_FORMATS
      place = this.isFull ? 0 : this.xfs.place(this.xfXml(style))
      this.known.set(style, place)
    }
    return place
  }

  /** Place among the differential formats of what a conditional format or filter changes; undefined for nothing. */
  dxfOf(style: (StylePatch & Pick<RuleStyle, 'borderColor'>) | null | undefined): number | undefined {
    return style ? this.dxfs.place(this.dxfXml(style)) : undefined
  }

  /** What a conditional format changes, for a rule that holds it itself. */
  dxfXml(style: StylePatch & Pick<RuleStyle, 'borderColor'>): string {
    const { bold, italic, strike, underline, color, numFmt, fill } = style
    const formatCode = numFmt && fittingFormat(numFmt)
    const font =
      (bold ? '<b/>' : '') +
      (italic ? '<i/>' : '') +
      (strike ? '<strike/>' : '') +
      (underline ? tag('u', { val: underline === 'single' ? undefined : underline }) : '') +
      (color ? colored('color', color) : '')
    return tag(
      'dxf',
      {},
      (font && tag('font', {}, font)) +
        (formatCode ? tag('numFmt', { numFmtId: this.numFmtId(numFmt), formatCode }) : '') +
        (fill ? tag('fill', {}, tag('patternFill', {}, colored('bgColor', fill))) : '') +
        linesXml(shownBorders(style) ?? {}),
    )
  }

  /** Place among the differential formats of a plain fill, by which filters name a colour. */
  colorDxf(color: string): number {
    const fill = tag('patternFill', { patternType: 'solid' }, colored('fgColor', color) + colored('bgColor', color))
    return this.dxfs.place(tag('dxf', {}, tag('fill', {}, fill)))
  }

  /** Place among the differential formats of one that a file had. */
  keptDxf(xml: string): number {
    return this.dxfs.place(xml)
  }

  numFmtId(typed: string | undefined): number {
    const code = typed && fittingFormat(typed)
    if (!code) return 0
    const known = this.formats.get(code)
    if (known !== undefined) return known
    const builtIn = NUMFMT_ID.get(code)
    // Files may have formats of their country under the numbers that all programs know.
    if (builtIn !== undefined && !this.numbered.some(([id]) => id === builtIn)) return builtIn
    const id = this.numbered.reduce((next, [taken]) => Math.max(next, taken + 1), FIRST_CUSTOM_FORMAT)
    this.addFormat(id, code)
    return id
  }
  private addFormat(id: number, code: string): void {
    this.numbered.push([id, code])
    if (!this.formats.has(code)) this.formats.set(code, id)
  }

  /** The `font` element of a style. */
  fontXml({ bold, italic, strike, underline, sup, sub, size, color, font }: Style): string {
    const accounting = underline === 'singleAccounting' || underline === 'doubleAccounting'
    const line = underline === 'double' || accounting ? underline : undefined
    return tag(
      'font',
      {},
      (bold ? '<b/>' : '') +
        (italic ? '<i/>' : '') +
        (strike ? '<strike/>' : '') +
        (underline ? tag('u', { val: line }) : '') +
        (sup || sub ? tag('vertAlign', { val: sup ? 'superscript' : 'subscript' }) : '') +
        tag('sz', { val: clamp(size ?? DEFAULT_SIZE, 1, 409) }) +
        (color ? colored('color', color) : tag('color', { theme: 1 })) +
        tag('name', { val: (font ?? this.minorFont).slice(0, 31) }) +
        tag('family', { val: 2 }) +
        (font ? '' : tag('scheme', { val: 'minor' })),
    )
  }

  /** Places of a style's font, fill, border and number format, each with the flag that it applies. */
  private places(style: Style): { ids: XmlAttributes; flags: XmlAttributes } {
    const numFmtId = this.numFmtId(style.numFmt)
    const fontId = this.fonts.place(this.fontXml(style))
    const fill = fillToXml(style, rgb)
    const fillId = fill ? this.fills.place(fill) : 0
    const borderId = style.borders ? this.borders.place(borderXml(style.borders)) : 0
    return {
      ids: { numFmtId, fontId, fillId, borderId },
      flags: {
        // General that was chosen is more than none: see how it is read.
        applyNumberFormat: numFmtId > 0 || style.numFmt === 'General',
        applyFont: fontId > 0,
        applyFill: fillId > 0,
        applyBorder: borderId > 0,
      },
    }
  }

  private xfXml(style: Style): string {
    const { ids, flags } = this.places(style)
    const alignment = alignmentOf(style)
    const aligned = isSet(alignment)
    const guarded = style.locked === false || style.hidden === true
    return tag(
      'xf',
      { ...ids, xfId: 0, ...flags, applyAlignment: aligned, applyProtection: guarded },
      (aligned ? tag('alignment', alignment) : '') +
        (guarded ? tag('protection', { locked: style.locked === false ? '0' : undefined, hidden: style.hidden }) : ''),
    )
  }

  private namedXfXml(style: Style): string {
    const { ids, flags } = this.places(style)
    const alignment = alignmentOf(style)
    return tag('xf', { ...ids, ...flags }, isSet(alignment) ? tag('alignment', alignment) : '')
  }

  /** The whole styles part, after everything else has taken its places. */
  toXml(named: readonly NamedStyle[], tableStyles = ''): string {
    const { tables, more = '' } = this.kept ?? {}
    const styleXfs = tables?.cellStyleXfs ?? [tag('xf', { numFmtId: 0, fontId: 0, fillId: 0, borderId: 0 })]
    const cellStyles = tables?.cellStyles ?? [tag('cellStyle', { name: 'Normal', xfId: 0, builtinId: 0 })]
    for (const { name, style } of tables ? [] : named) {
      cellStyles.push(tag('cellStyle', { name, xfId: styleXfs.length }))
      styleXfs.push(this.namedXfXml(style))
    }
    const formats = this.numbered.map(([id, code]) => tag('numFmt', { numFmtId: id, formatCode: code }))
    const list = (name: string, items: readonly string[]) => tag(name, { count: items.length }, items.join(''))
    return (
      HDR +
      tag(
        'styleSheet',
        { xmlns: 'http://schemas.openxmlformats.org/spreadsheetml/2006/main' },
        (formats.length > 0 ? list('numFmts', formats) : '') +
          this.fonts.toXml('fonts') +
          this.fills.toXml('fills') +
          this.borders.toXml('borders') +
          list('cellStyleXfs', styleXfs) +
          this.xfs.toXml('cellXfs') +
          list('cellStyles', cellStyles) +
          this.dxfs.toXml('dxfs') +
          (tableStyles ||
            tag('tableStyles', {
              count: 0,
              defaultTableStyle: 'TableStyleMedium2',
              defaultPivotStyle: 'PivotStyleLight16',
            })) +
          more,
      )
    )
  }
}
