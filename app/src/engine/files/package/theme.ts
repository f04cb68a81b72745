// The theme part: twelve colours and two fonts. Colours of cells may name the theme's by their place,
// so it is read before the styles.

import { kid, parse, type XmlNode } from '../../core/xml.ts'
import type { ColorRole, Theme, ThemeColors } from '../../styles/themes.ts'
import { DEFAULT_THEME } from './styles/tables.ts'

export interface ReadTheme {
  /** In the order that theme indexes of the file count. */
  colors: string[]
  name: string
  colorName: string
  fontName: string
  majorFont: string
  effects: string | undefined
}

/** The first element of a name anywhere in a document. */
function find(node: XmlNode, name: string): XmlNode | undefined {
  const waiting = [node]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (next.name === name) return next
    waiting.push(...next.children.toReversed())
  }
  return undefined
}

function colorOf(role: XmlNode | undefined): string | undefined {
  const plain = kid(role, 'srgbClr')?.attrs.get('val')
  if (plain) return plain
  const system = kid(role, 'sysClr')?.attrs
  return system && (system.get('lastClr') ?? (system.get('val') === 'window' ? 'FFFFFF' : '000000'))
}

export function readTheme(xml: string | null): ReadTheme {
  const theme: ReadTheme = {
    colors: DEFAULT_THEME.map(([, color]) => color),
    name: 'Office',
    colorName: 'Office',
    fontName: 'Office',
    majorFont: 'Calibri Light',
    effects: undefined,
  }
  if (xml === null) return theme
  const part = parse(xml)
  const colors = find(part, 'clrScheme')
  for (const [i, [role]] of DEFAULT_THEME.entries()) {
    const color = colorOf(kid(colors, role))
    if (color && /^[\da-f]{6}$/i.test(color)) theme.colors[i] = color.toUpperCase()
  }
  theme.colorName = colors?.attrs.get('name') || theme.colorName
  theme.name = part.attrs.get('name')?.replace(/ Theme$/, '') || theme.name
  const effects = find(part, 'fmtScheme')?.attrs.get('name')
  if (effects && effects !== 'Office') theme.effects = effects
  const fonts = find(part, 'fontScheme')
  theme.fontName = fonts?.attrs.get('name') || theme.fontName
  theme.majorFont = kid(kid(fonts, 'majorFont'), 'latin')?.attrs.get('typeface') || theme.majorFont
  return theme
}

/** The workbook's theme; its body font is the one that plain cells have. */
export function themeOf({ colors, name, colorName, fontName, majorFont, effects }: ReadTheme, minor: string): Theme {
  const byRole = Object.fromEntries(DEFAULT_THEME.map(([role], i) => [role, colors[i]!])) as Record<ColorRole, string>
  return {
    name,
    colorName,
    fontName,
    colors: byRole satisfies ThemeColors,
    fonts: { major: majorFont, minor },
    ...(effects && { effects }),
  }
}

/** The theme's colours by the names that drawings use, six digits each. */
export function drawingColors({ colors }: ReadTheme): ReadonlyMap<string, string> {
  const map = new Map(DEFAULT_THEME.slice(0, -1).map(([role], i): [string, string] => [role, colors[i]!]))
  for (const [name, role] of [
    ['bg1', 'lt1'],
    ['tx1', 'dk1'],
    ['bg2', 'lt2'],
    ['tx2', 'dk2'],
  ] as const) {
    map.set(name, map.get(role)!)
  }
  return map
}
