// Fonts, colours, number formats and cell formats of an .xls file, as the program's styles.
import type { BorderEdge, BorderSide, Style } from '../../types.ts'
import { internStyle } from '../../workbook/style.ts'
import { BUILTIN_NUMFMT, DEFAULT_SIZE, INDEXED, LOCAL_NUMFMT } from '../package/styles/tables.ts'
import type { ExactColors } from './exact-colors.ts'
import type { Fields } from './records.ts'

export interface Font {
  name: string
  /** Points. */
  size: number
  look: Style
  color: number
}

type Changing<T> = { -readonly [K in keyof T]: T[K] }

const UNDERLINES: ReadonlyMap<number, Style['underline']> = new Map([
  [1, 'single'],
  [2, 'double'],
  [0x21, 'singleAccounting'],
  [0x22, 'doubleAccounting'],
])
const BOLD = 600

export function readFont(fields: Fields): Font {
  const size = fields.u16() / 20
  const flags = fields.u16()
  const color = fields.u16()
  const weight = fields.u16()
  const script = fields.u16()
  const underline = UNDERLINES.get(fields.u8())
  const look: Changing<Style> = {}
  if (weight >= BOLD) look.bold = true
  if (flags & 2) look.italic = true
  if (flags & 8) look.strike = true
  if (underline) look.underline = underline
  if (script === 1) look.sup = true
  if (script === 2) look.sub = true
  return { size, look, color, name: fields.skip(3).text(1) }
}

const HALIGN: readonly Style['hAlign'][] = [
  undefined,
  'left',
  'center',
  'right',
  'fill',
  'justify',
  'centerAcross',
  'center',
]
const VALIGN: readonly Style['vAlign'][] = ['top', 'middle', undefined, 'middle', 'middle']

const BORDER: readonly (BorderEdge['style'] | undefined)[] = [
  undefined,
  'thin',
  'medium',
  'dashed',
  'dotted',
  'thick',
  'double',
  'hair',
  'mediumDashed',
  'dashDot',
  'mediumDashDot',
  'dashDotDot',
  'mediumDashDotDot',
  'slantDashDot',
]

/** Fills with two colours, from the number 2 on; 1 is a plain fill. */
const PATTERN = `mediumGray darkGray lightGray darkHorizontal darkVertical darkDown darkUp darkGrid darkTrellis
  lightHorizontal lightVertical lightDown lightUp lightGrid lightTrellis gray125 gray0625`.split(/\s+/)

const BLACK = '#000000'
/** Numbers from here on stand for the colours of the system: text, paper and so on. */
const SYSTEM_COLORS = 64

/** The tables that cell formats and rules refer to by number. */
export class StyleTables {
  readonly fonts: Font[] = []
  readonly formats = new Map([...BUILTIN_NUMFMT, ...LOCAL_NUMFMT])
  /** 64 colours of six digits. */
  readonly palette: string[] = [...INDEXED]

  /** Fonts are counted without a number 4. */
  addFont(font: Font): void {
    this.fonts.push(font)
    if (this.fonts.length === 4) this.fonts.push(font)
  }

  /** The font of cells that name none. */
  get defaultFont(): { name: string; size: number } {
    return this.fonts[0] ?? { name: 'Arial', size: 10 }
  }

  readPalette(fields: Fields): void {
    const count = Math.min(fields.u16(), SYSTEM_COLORS - 8)
    for (let i = 0; i < count && fields.left >= 4; i++) {
      this.palette[8 + i] = fields.take(3).toHex().toUpperCase()
      fields.skip(1)
    }
  }

  /** A colour of the palette; undefined for those of the system. */
  readonly colorHex = (index: number): string | undefined => {
    const color = index < SYSTEM_COLORS ? this.palette[index] : undefined
    return color ? `#${color.toLowerCase()}` : undefined
  }

  readonly fmtCode = (index: number): string => this.formats.get(index) ?? 'General'

  /** What a font adds to a style. `exact` is its colour beyond the palette. */
  lookOf({ name, size, look, color: index }: Font, exact?: string): Style {
    const color = exact ?? this.colorHex(index)
    return {
      ...look,
      ...(name && name !== this.defaultFont.name && { font: name }),
      ...(size > 0 && size !== DEFAULT_SIZE && { size }),
      ...(color && color !== BLACK && { color }),
    }
  }

  /** The style of a cell format; null for one that formats nothing. `exact` has its colours beyond the palette. */
  readFormat(fields: Fields, exact: ExactColors = { borders: {} }): Style | null {
    const font = this.fonts[fields.u16()] ?? this.fonts[0]
    const numFmt = this.fmtCode(fields.u16())
    const protection = fields.u16()
    const style: Changing<Style> = {
      ...(font && this.lookOf(font, exact.text)),
      ...alignment(fields.u8(), fields.u8(), fields.u8()),
    }
    if (numFmt !== 'General') style.numFmt = numFmt
    if (!(protection & 1)) style.locked = false
    if (protection & 2) style.hidden = true
    fields.skip(1)
    const lines = fields.u32()
    const colors = fields.u32()
    const borders = this.borders(lines, colors, exact)
    if (borders) style.borders = borders
    Object.assign(style, this.fill(colors >>> 26, fields.u16(), exact))
    return internStyle(style) ?? null
  }

  /** The lines around a cell, from the two numbers that say them. */
  borders(lines: number, colors: number, exact: ExactColors = { borders: {} }): Style['borders'] {
    const borders: { [side in BorderSide]?: BorderEdge } = {}
    const add = (side: BorderSide, line: number, index: number): void => {
      const style = BORDER[line & 15]
      if (!style) return
      const color = exact.borders[side] ?? this.colorHex(index & 0x7f)
      borders[side] = color && color !== BLACK ? { style, color } : { style }
    }
    add('l', lines, lines >>> 16)
    add('r', lines >>> 4, lines >>> 23)
    add('t', lines >>> 8, colors)
    add('b', lines >>> 12, colors >>> 7)
    if (lines & 0x4000_0000) add('dd', colors >>> 21, colors >>> 14)
    if (lines & 0x8000_0000) add('du', colors >>> 21, colors >>> 14)
    return Object.keys(borders).length > 0 ? borders : undefined
  }

  /** A plain fill has its colour in front; a pattern has two. */
  private fill(pattern: number, colors: number, exact: ExactColors): Pick<Style, 'fill' | 'pattern'> {
    const front = exact.front ?? this.colorHex(colors & 0x7f)
    const back = exact.back ?? this.colorHex((colors >>> 7) & 0x7f)
    if (pattern === 0) return {}
    const type = PATTERN[pattern - 2]
    const fill = type ? back : (front ?? back)
    return { ...(fill && { fill }), ...(type && { pattern: { type, color: front ?? BLACK } }) }
  }
}

function alignment(places: number, rotation: number, more: number): Style {
  const style: Changing<Style> = {}
  const hAlign = HALIGN[places & 7]
  const vAlign = VALIGN[(places >> 4) & 7]
  if (hAlign) style.hAlign = hAlign
  if (vAlign) style.vAlign = vAlign
  if (places & 8) style.wrap = true
  if (rotation) style.rotate = rotation > 90 && rotation !== 255 ? 90 - rotation : rotation
  if (more & 15) style.indent = more & 15
  if (more & 16) style.shrink = true
  return style
}
