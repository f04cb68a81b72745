// Cell fills as data: the two-colour patterns, the gradients of the Fill Effects dialog, and the fill
// elements of SpreadsheetML. Painting them is the window's business.

import { tag, type XmlNode } from '../core/xml.ts'
import type { GradientFill, GradientStop, Style } from '../types.ts'

interface Pattern {
  name: string
  label: string
  /** Rows of the 8 × 8 tile from the top; the highest bit is the leftmost cell. */
  rows: readonly number[]
}

/** A tile whose lines repeat after a few. */
const tile = (name: string, label: string, ...rows: number[]): Pattern => ({
  name,
  label,
  rows: Array.from({ length: 8 }, (_, y) => rows[y % rows.length]!),
})

const TILES: readonly Pattern[] = [
  tile('solid', 'Solid', 0xff),
  tile('darkGray', '75% Gray', 0x55, 0xff),
  tile('mediumGray', '50% Gray', 0xaa, 0x55),
  tile('lightGray', '25% Gray', 0xaa, 0x00),
  tile('gray125', '12.5% Gray', 0x88, 0x00, 0x22, 0x00),
  tile('gray0625', '6.25% Gray', 0x80, 0x00, 0x00, 0x00, 0x08, 0x00, 0x00, 0x00),
  tile('darkHorizontal', 'Horizontal Stripe', 0xff, 0xff, 0x00, 0x00),
  tile('darkVertical', 'Vertical Stripe', 0xcc),
  tile('darkDown', 'Reverse Diagonal Stripe', 0xcc, 0x66, 0x33, 0x99),
  tile('darkUp', 'Diagonal Stripe', 0xcc, 0x99, 0x33, 0x66),
  tile('darkGrid', 'Diagonal Crosshatch', 0xcc, 0xcc, 0x33, 0x33),
  tile('darkTrellis', 'Thick Diagonal Crosshatch', 0xcc, 0xff, 0x33, 0xff),
  tile('lightHorizontal', 'Thin Horizontal Stripe', 0xff, 0x00, 0x00, 0x00),
  tile('lightVertical', 'Thin Vertical Stripe', 0x88),
  tile('lightDown', 'Thin Reverse Diagonal Stripe', 0x88, 0x44, 0x22, 0x11),
  tile('lightUp', 'Thin Diagonal Stripe', 0x88, 0x11, 0x22, 0x44),
  tile('lightGrid', 'Thin Horizontal Crosshatch', 0xff, 0x88, 0x88, 0x88),
  tile('lightTrellis', 'Thin Diagonal Crosshatch', 0x88, 0x55, 0x22, 0x55),
]
const TILE_ROWS: ReadonlyMap<string, readonly number[]> = new Map(TILES.map(({ name, rows }) => [name, rows]))

/** Names of the patterns in the order of menus. */
export const PATTERNS: readonly string[] = TILES.map(({ name }) => name)
/** What people read for a pattern. */
export const PATTERN_NAMES: ReadonlyMap<string, string> = new Map(TILES.map(({ name, label }) => [name, label]))

/** Whether a cell of a pattern has the pattern's colour; false everywhere for an unknown pattern. */
export const patternBit = (type: string, x: number, y: number): boolean =>
  (((TILE_ROWS.get(type)?.[y & 7] ?? 0) >> (7 - (x & 7))) & 1) === 1

/** The pattern of a style that shows as one: none when the style has a gradient or a plain fill. */
export const shownPattern = ({ pattern, gradient }: Style): Style['pattern'] =>
  pattern && pattern.type !== 'solid' && !gradient?.stops.length ? pattern : undefined

// ---- gradients ----

const ANGLES: ReadonlyMap<string, number> = new Map([
  ['horizontal', 90],
  ['vertical', 0],
  ['diagonalUp', 315],
  ['diagonalDown', 45],
])

const flipped = (stops: readonly GradientStop[]): GradientStop[] =>
  stops.map(({ pos, color }) => ({ pos: 1 - pos, color })).reverse()

/** The gradient of two colours in a shading style of the Fill Effects dialog and one of its variants. */
export function gradientFrom(color1: string, color2: string, shading: string, variant = 0): GradientFill {
  const two = [
    { pos: 0, color: color1 },
    { pos: 1, color: color2 },
  ]
  const three = (outer: string, inner: string): GradientStop[] => [
    { pos: 0, color: outer },
    { pos: 0.5, color: inner },
    { pos: 1, color: outer },
  ]
  if (shading === 'fromCorner') {
    const left = variant & 1
    const top = (variant >> 1) & 1
    return { type: 'path', left, right: left, top, bottom: top, stops: two }
  }
  if (shading === 'fromCenter') {
    const stops = variant === 0 ? two : flipped(two)
    return { type: 'path', left: 0.5, right: 0.5, top: 0.5, bottom: 0.5, stops }
  }
  const stops = [two, flipped(two), three(color1, color2), three(color2, color1)][variant] ?? two
  return { type: 'linear', degree: ANGLES.get(shading) ?? 90, stops }
}

// ---- SpreadsheetML ----

/** What the package reader lends: child elements by name, and a colour element as "#" and six digits. */
export interface FillReading {
  kid(element: XmlNode, name: string): XmlNode | undefined
  kids(element: XmlNode, name: string): XmlNode[]
  color(element: XmlNode | undefined): string | null
}

type FillKeys = Pick<Style, 'fill' | 'pattern' | 'gradient'>

/** A number from a file; 0 when it is missing or none. */
const attribute = (element: XmlNode, name: string): number => Number(element.attrs.get(name)) || 0

function patternFromXml(element: XmlNode, { kid, color }: FillReading): FillKeys | null {
  const type = element.attrs.get('patternType')
  if (!type || type === 'none') return null
  const foreground = color(kid(element, 'fgColor'))
  const background = color(kid(element, 'bgColor'))
  if (type === 'solid') return { fill: foreground ?? background ?? '#000000' }
  return { ...(background && { fill: background }), pattern: { type, color: foreground ?? '#000000' } }
}

function gradientFromXml(element: XmlNode, { kid, kids, color }: FillReading): FillKeys | null {
  const stops = kids(element, 'stop').map(stop => ({
    pos: attribute(stop, 'position'),
    color: color(kid(stop, 'color')) ?? '#ffffff',
  }))
  if (stops.length === 0) return null
  const side = (name: string): number => attribute(element, name)
  const gradient: GradientFill =
    element.attrs.get('type') === 'path'
      ? { type: 'path', left: side('left'), right: side('right'), top: side('top'), bottom: side('bottom'), stops }
      : { type: 'linear', degree: side('degree'), stops }
  return { fill: stops[0]!.color, gradient }
}

/** The formatting that a fill element stands for; null for no fill. */
export function fillFromXml(element: XmlNode, reading: FillReading): FillKeys | null {
  const pattern = reading.kid(element, 'patternFill')
  if (pattern) return patternFromXml(pattern, reading)
  const gradient = reading.kid(element, 'gradientFill')
  return gradient ? gradientFromXml(gradient, reading) : null
}

/** The fill element of a style, or null without a fill; `rgb` writes a colour as the file wants it. */
export function fillToXml(style: Style, rgb: (color: string) => string): string | null {
  const { fill, gradient } = style
  const colored = (name: string, color: string): string => tag(name, { rgb: rgb(color) })
  if (gradient?.stops.length) {
    const stops = gradient.stops.map(({ pos, color }) => tag('stop', { position: pos }, colored('color', color)))
    const { left = 0, right = 0, top = 0, bottom = 0, degree = 0 } = gradient
    const shape = gradient.type === 'path' ? { type: 'path', left, right, top, bottom } : { degree }
    return tag('fill', {}, tag('gradientFill', shape, stops.join('')))
  }
  const none = tag('bgColor', { indexed: 64 })
  const pattern = shownPattern(style)
  if (pattern) {
    const colors = colored('fgColor', pattern.color ?? '#000000') + (fill ? colored('bgColor', fill) : none)
    return tag('fill', {}, tag('patternFill', { patternType: pattern.type }, colors))
  }
  if (!fill) return null
  return tag('fill', {}, tag('patternFill', { patternType: 'solid' }, colored('fgColor', fill) + none))
}
