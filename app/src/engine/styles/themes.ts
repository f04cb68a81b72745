// Document themes: twelve colours, two fonts and a set of shape effects that a workbook is drawn in,
// and what happens to its colours and fonts when the person picks another theme. The tables are
// constants and a theme is a value: changing one means replacing it.
import { colorFrom, hex } from '../core/colors.ts'
import { tag } from '../core/xml.ts'
import type { BorderEdge, BorderSide, Style } from '../types.ts'

/** The scheme colours in the order of a package's colour scheme: dark, light, accents, links. */
export const COLOR_KEYS = [
  'dk1',
  'lt1',
  'dk2',
  'lt2',
  'accent1',
  'accent2',
  'accent3',
  'accent4',
  'accent5',
  'accent6',
  'hlink',
  'folHlink',
] as const
export type ColorRole = (typeof COLOR_KEYS)[number]

/** The scheme colours as cells number them: light before dark. */
export const CELL_COLOR_KEYS: readonly ColorRole[] = ['lt1', 'dk1', 'lt2', 'dk2', ...COLOR_KEYS.slice(4)]

/** The columns of a colour palette: light before dark, then the accents. */
export const PALETTE_KEYS: readonly ColorRole[] = CELL_COLOR_KEYS.slice(0, 10)

/** Six upper-case hexadecimal digits for each role, without "#". */
export type ThemeColors = Readonly<Record<ColorRole, string>>

/** Font family names: headings and body. */
export interface ThemeFonts {
  readonly major: string
  readonly minor: string
}

export interface Theme {
  readonly name: string
  readonly colorName: string
  readonly fontName: string
  readonly colors: ThemeColors
  readonly fonts: ThemeFonts
  /** Name of the effect set; absent means "Office", which has none. */
  readonly effects?: string | undefined
}
type MaybeTheme = Theme | null | undefined

export interface ColorSet {
  readonly name: string
  readonly colors: ThemeColors
}
export interface FontSet extends ThemeFonts {
  readonly name: string
}

// Each set from dk2 on: dk1 is always black and lt1 white. No link has an accent's colour: after another theme
// and back, they would be the same.
const COLORS: readonly [name: string, colors: string][] = [
  ['Office', '44546A E7E6E6 4472C4 ED7D31 A5A5A5 FFC000 5B9BD5 70AD47 0563C1 954F72'],
  ['Quintabel', '2B2E35 F2EDE8 E8772E 4A8FD9 7CB342 F2B632 9B6BD6 26A69A 2F6FB5 7D4FB8'],
  ['Harbor', '1F3A4D E4EEF2 1F77B4 2CA6A4 F2A541 E15759 7F9C3C 8E6BBE 1F77B5 6B4C9A'],
  ['Ember', '3B1F1A F6E9E1 C0392B E67E22 F1C40F 8E5A3C D35400 7F8C8D B03A2E 7D3C98'],
  ['Meadow', '24401F EEF3E6 4E9A06 8AB33F C5A93C 2E8B57 D9822B 5B7DB1 2E7D32 6D4C8D'],
  ['Slate', '2F3640 E8EAED 5B6C80 8FA3B8 3D84A8 D9822B 6A994E B55D60 3D84A9 7E5A9B'],
  ['Citrus', '3D3A1E FBF6DE F4B400 FF7F0E 8CC63F 00A0B0 EB6841 6A4A3C 0080A0 8E5C9E'],
  ['Orchid', '3C2A4D F1EAF5 8E44AD C0569B 5B7DC0 E68FAC 48A9A6 D4A017 6C3483 A04A7E'],
  ['Desert', '4A3B2A F4ECE1 C19A6B A0522D D2B48C 6B8E23 CD853F 8B7765 8B5A2B 7D5A7A'],
  ['Glacier', '1B3B5A E6F1F8 3FA7D6 59CD90 FAC05E F79D84 EE6352 7A82AB 2A7AB0 7A5FA0'],
  ['Grayscale', '404040 E7E6E6 7F7F7F 595959 A5A5A5 404040 BFBFBF 262626 5F5F5F 919191'],
  ['Blue', '17406D DBEFF9 0F6FC6 009DD9 0BD0D9 10CF9B 7CCA62 A5C249 F49100 85DFD0'],
  ['Red', '323232 E5C243 A5300F D55816 E19825 B19C7D 7F5F52 B27D49 6B9F25 B26B02'],
  ['Green', '455F51 E3DED1 549E39 8AB833 C0CF3A 029676 4AB5C4 0989B1 6B9F25 BA6906'],
]

/** The built-in colour sets, in the order of the gallery. */
export const COLOR_SETS: readonly ColorSet[] = COLORS.map(([name, colors]) => {
  const at = colors.split(' ')
  const accents = {
    accent1: at[2]!,
    accent2: at[3]!,
    accent3: at[4]!,
    accent4: at[5]!,
    accent5: at[6]!,
    accent6: at[7]!,
  }
  return {
    name,
    colors: { dk1: '000000', lt1: 'FFFFFF', dk2: at[0]!, lt2: at[1]!, ...accents, hlink: at[8]!, folHlink: at[9]! },
  }
})

/** The built-in font sets, in the order of the gallery. */
export const FONT_SETS: readonly FontSet[] = [
  { name: 'Office', major: 'Calibri Light', minor: 'Calibri' },
  { name: 'Quintabel', major: 'Segoe UI Semibold', minor: 'Segoe UI' },
  { name: 'Classic', major: 'Cambria', minor: 'Calibri' },
  { name: 'Arial', major: 'Arial', minor: 'Arial' },
  { name: 'Georgia', major: 'Georgia', minor: 'Georgia' },
  { name: 'Verdana', major: 'Verdana', minor: 'Verdana' },
  { name: 'Trebuchet', major: 'Trebuchet MS', minor: 'Trebuchet MS' },
  { name: 'Franklin', major: 'Franklin Gothic Medium', minor: 'Franklin Gothic Book' },
  { name: 'Century Gothic', major: 'Century Gothic', minor: 'Century Gothic' },
  { name: 'Garamond', major: 'Garamond', minor: 'Garamond' },
  { name: 'Constantia', major: 'Constantia', minor: 'Corbel' },
  { name: 'Candara', major: 'Candara', minor: 'Candara' },
  { name: 'Tahoma', major: 'Tahoma', minor: 'Tahoma' },
  { name: 'Times New Roman', major: 'Times New Roman', minor: 'Times New Roman' },
]

// A theme has its colour set's name.
const PAIRS: readonly [colorSet: string, fontSet: string][] = [
  ['Office', 'Office'],
  ['Quintabel', 'Quintabel'],
  ['Harbor', 'Verdana'],
  ['Ember', 'Franklin'],
  ['Meadow', 'Candara'],
  ['Slate', 'Classic'],
  ['Citrus', 'Century Gothic'],
  ['Orchid', 'Garamond'],
  ['Desert', 'Constantia'],
  ['Glacier', 'Trebuchet'],
]

/** The built-in themes, in the order of the gallery. */
export const THEMES: readonly Theme[] = PAIRS.map(([name, fontName]) => {
  const { colors } = COLOR_SETS.find(set => set.name === name)!
  const { major, minor } = FONT_SETS.find(set => set.name === fontName)!
  return { name, colorName: name, fontName, colors, fonts: { major, minor } }
})

/** The theme of a new workbook. */
export const DEFAULT_THEME: Theme = THEMES[0]!

/** A new record equal to the default theme. */
export const defaultTheme = (): Theme => ({
  ...DEFAULT_THEME,
  colors: { ...DEFAULT_THEME.colors },
  fonts: { ...DEFAULT_THEME.fonts },
})

// ---- effects ----

/** What shapes without effects of their own are drawn with. */
export interface ShapeEffects {
  readonly shadow?: 'soft' | 'top' | 'far' | 'hard'
  readonly bevel?: boolean
  /** Colour of a glow around the shape. */
  readonly glow?: string
  readonly glowSoft?: boolean
}
export interface EffectSet {
  readonly name: string
  /** null without effects. */
  readonly fx: ShapeEffects | null
  /** The DrawingML element that a theme part stores. */
  readonly xml: string
}

function outerShadow(blurRad: number, dist: number, dir: number, algn: string | null, alpha: number): string {
  const black = tag('a:srgbClr', { val: '000000' }, tag('a:alpha', { val: alpha }))
  return tag('a:outerShdw', { blurRad, dist, dir, algn, rotWithShape: 0 }, black)
}

const GLOW = tag(
  'a:glow',
  { rad: 63500 },
  tag('a:schemeClr', { val: 'phClr' }, tag('a:satMod', { val: 175000 }) + tag('a:alpha', { val: 40000 })),
)

/** The built-in effect sets, in the order of the gallery. */
export const EFFECTS: readonly EffectSet[] = [
  { name: 'Office', fx: null, xml: '' },
  { name: 'Subtle Solids', fx: { shadow: 'soft' }, xml: outerShadow(57150, 19050, 5400000, 'ctr', 63000) },
  { name: 'Top Shadow', fx: { shadow: 'top' }, xml: outerShadow(40000, 23000, 5400000, null, 35000) },
  { name: 'Banded Edge', fx: { bevel: true }, xml: outerShadow(38100, 19050, 5400000, 'ctr', 40000) },
  { name: 'Glow Edge', fx: { glow: '#ffffff', glowSoft: true }, xml: GLOW },
  { name: 'Smoky Glass', fx: { shadow: 'soft', bevel: true }, xml: outerShadow(76200, 38100, 5400000, 'ctr', 45000) },
  { name: 'Extreme Shadow', fx: { shadow: 'far' }, xml: outerShadow(152400, 101600, 2700000, 'tl', 60000) },
  { name: 'Riblet', fx: { bevel: true, shadow: 'hard' }, xml: outerShadow(0, 38100, 2700000, null, 50000) },
]

/** The effect set of that name; the one without effects for an unknown name. */
export const effectsByName = (name: string | null | undefined): EffectSet =>
  EFFECTS.find(set => set.name === name) ?? EFFECTS[0]!

// ---- comparing ----

/** Whether both are given and all twelve colours are the same. */
export const sameColors = (a: Partial<ThemeColors> | null | undefined, b: Partial<ThemeColors> | null | undefined) =>
  !!a && !!b && COLOR_KEYS.every(key => (a[key] ?? '').toLowerCase() === (b[key] ?? '').toLowerCase())

/** Whether both look the same in cells: colours and fonts, whatever their names and effects. */
export const sameTheme = (a: MaybeTheme, b: MaybeTheme): boolean =>
  !!a && !!b && sameColors(a.colors, b.colors) && a.fonts.major === b.fonts.major && a.fonts.minor === b.fonts.minor

// ---- shades and tints ----

/** A colour moved towards white by a factor from 0 to 1, or towards black by one below 0. */
export function shadeHex(color: string, factor: number): string {
  return colorFrom(hex(color).map(v => (factor > 0 ? v + (255 - v) * factor : v * (1 + factor))))
}

/** Hue, saturation and lightness, each from 0 to 1. */
function toHsl([r, g, b]: readonly [number, number, number]): [number, number, number] {
  const max = Math.max(r, g, b)
  const min = Math.min(r, g, b)
  const l = (max + min) / 2
  const d = max - min
  if (d === 0) return [0, 0, l]
  const s = l > 0.5 ? d / (2 - max - min) : d / (max + min)
  if (max === r) return [((g - b) / d + (g < b ? 6 : 0)) / 6, s, l]
  return [(max === g ? (b - r) / d + 2 : (r - g) / d + 4) / 6, s, l]
}

function fromHsl(h: number, s: number, l: number): number[] {
  if (s === 0) return [l, l, l]
  const q = l < 0.5 ? l * (1 + s) : l + s - l * s
  const p = 2 * l - q
  return [h + 1 / 3, h, h - 1 / 3].map(turn => {
    const t = turn < 0 ? turn + 1 : turn > 1 ? turn - 1 : turn
    if (t < 1 / 6) return p + (q - p) * 6 * t
    if (t < 1 / 2) return q
    return t < 2 / 3 ? p + (q - p) * (2 / 3 - t) * 6 : p
  })
}

/** A colour with a tint as packages store it: lighter above 0, darker below. Upper case, without "#". */
export function applyTint(color: string, tint?: number): string {
  if (!tint) return color.replace('#', '').toUpperCase()
  const [r, g, b] = hex(color)
  const [h, s, l] = toHsl([r / 255, g / 255, b / 255])
  const channels = fromHsl(h, s, tint < 0 ? l * (1 + tint) : l * (1 - tint) + tint)
  return colorFrom(channels.map(v => v * 255))
    .slice(1)
    .toUpperCase()
}

// ---- shapes ----

/** The line around a shape that is filled with an accent colour. */
export const outlineOf = (accent: string): string =>
  accent.toLowerCase() === '#4472c4' ? '#2f528f' : shadeHex(accent, -0.3)

/** The colour of new lines and arrows. */
export const lineColorOf = (theme: Theme): string =>
  sameColors(theme.colors, DEFAULT_THEME.colors) ? '#2f6fb5' : accents(theme)[0]!.toLowerCase()

/** How much lighter or darker than an accent the galleries of shape styles fill shapes. */
export const LIGHT_FILL = 0.75
export const DARK_FILL = -0.45

/** The same as `colorMap` for shapes, which have shades of the accents that cells don't have. */
export function shapeColorMap(from: Theme, to: Theme): Map<string, string> {
  const map = colorMap(from, to)
  const target = accents(to)
  for (const [i, accent] of accents(from).entries()) {
    const now = target[i]!
    const shades: [string, string][] = [
      [outlineOf(accent), outlineOf(now)],
      [shadeHex(accent, LIGHT_FILL), shadeHex(now, LIGHT_FILL)],
      [shadeHex(accent, DARK_FILL), shadeHex(now, DARK_FILL)],
    ]
    for (const [before, after] of shades) if (!map.has(before) && before !== after) map.set(before, after)
  }
  return map
}

// ---- palettes ----

/** Shading of the palette's five rows below the theme colours. */
export const VARIANT_STEPS: readonly number[] = [0.8, 0.6, 0.4, -0.25, -0.5]

/** The six accent colours, "#" and upper case. */
export const accents = (theme: Theme): string[] =>
  COLOR_KEYS.slice(4, 10).map(key => `#${theme.colors[key].toUpperCase()}`)

/** The ten palette colours, "#" and lower case. */
export const paletteRow = (theme: MaybeTheme): string[] =>
  PALETTE_KEYS.map(key => `#${(theme?.colors[key] ?? '000000').toLowerCase()}`)

/** White can only get darker and black only lighter, so their columns run the other way. */
function variantOf(color: string, factor: number): string {
  if (color === '#ffffff') return shadeHex(color, -Math.abs(factor) * 0.5)
  return shadeHex(color, color === '#000000' ? Math.abs(factor) : factor)
}

/** The palette's six rows of ten colours: the theme colours and their variants. */
export function paletteGrid(theme: MaybeTheme): string[][] {
  const row = paletteRow(theme)
  return [row, ...VARIANT_STEPS.map(factor => row.map(color => variantOf(color, factor)))]
}

/** Tints of the Office colours that cell styles and pivot tables have always drawn a little differently. */
const OFFICE_FIX: readonly [role: ColorRole, tint: number, color: string][] = [
  ['accent1', 0.8, '#d9e1f2'],
  ['accent2', 0.8, '#fce4d6'],
  ['accent3', 0.8, '#ededed'],
  ['accent4', 0.8, '#fff2cc'],
  ['accent5', 0.8, '#ddebf7'],
  ['accent6', 0.8, '#e2efda'],
  ['accent1', 0.5, '#a2b8e1'],
  ['accent1', 0.4, '#8ea9db'],
  ['accent5', 0.4, '#9bc2e6'],
]

/** Tints of theme colours that follow a change of theme. */
const TINTS: readonly number[] = [
  0.8, 0.6, 0.5, 0.4, -0.25, -0.5, 0.7999816888943144, 0.5999938962981048, 0.3999755851924192, -0.249977111117893,
  -0.499984740745262,
]

/** The colour of a role with a tint, "#" and lower case. */
export function roleHex(theme: Theme, role: ColorRole, tint?: number): string {
  const color = theme.colors[role]
  if (!tint) return `#${color.toLowerCase()}`
  const fixed = OFFICE_FIX.find(fix => fix[0] === role && fix[1] === tint)
  if (fixed && sameColors(theme.colors, DEFAULT_THEME.colors)) return fixed[2]
  return `#${applyTint(color, tint).toLowerCase()}`
}

// ---- changing the theme ----

/** What each colour of one theme becomes in another, by lower-case colour; colours that stay are left out. */
export function colorMap(from: Theme, to: Theme): Map<string, string> {
  const map = new Map<string, string>()
  const add = (before: string, after: string) => {
    if (!map.has(before)) map.set(before, after)
  }
  const target = paletteGrid(to).flat()
  for (const [i, color] of paletteGrid(from).flat().entries()) add(color, target[i]!)
  if (sameColors(from.colors, DEFAULT_THEME.colors)) {
    for (const [role, tint, color] of OFFICE_FIX) add(color, roleHex(to, role, tint))
  }
  for (const role of PALETTE_KEYS) for (const tint of TINTS) add(roleHex(from, role, tint), roleHex(to, role, tint))
  add(roleHex(from, 'hlink'), roleHex(to, 'hlink'))
  for (const [before, after] of map) if (before === after) map.delete(before)
  return map
}

/** What each font of one theme becomes in another. A font used for both follows the headings. */
export function fontMap(from: Theme, to: Theme): Map<string, string> {
  const map = new Map<string, string>()
  if (from.fonts.major !== to.fonts.major) map.set(from.fonts.major, to.fonts.major)
  if (from.fonts.minor !== to.fonts.minor && !map.has(from.fonts.minor)) map.set(from.fonts.minor, to.fonts.minor)
  return map
}

/** What a colour becomes under a colour map, in the letter case it was written in; anything else stays. */
export function remapColor<T>(color: T, colors: ReadonlyMap<string, string>): T | string {
  if (typeof color !== 'string') return color
  const mapped = colors.get(color.toLowerCase())
  if (!mapped) return color
  return /[A-F]/.test(color) && color === color.toUpperCase() ? mapped.toUpperCase() : mapped.toLowerCase()
}

/** A record with its colour changed; the same record when the colour stays. */
function recolor<T extends { readonly color?: string | null }>(record: T, colors: ReadonlyMap<string, string>): T {
  const color = remapColor(record.color, colors)
  return color === record.color ? record : { ...record, color }
}

const SIDES: readonly BorderSide[] = ['t', 'b', 'l', 'r', 'dd', 'du']

/** What a style becomes under both maps: itself when nothing changes, else a new record to be interned. */
export function remapStyle<S extends Style | null | undefined>(
  style: S,
  colors: ReadonlyMap<string, string>,
  fonts: ReadonlyMap<string, string>,
): S | Style {
  if (!style) return style
  const { gradient, borders } = style
  const stops = gradient?.stops.map(stop => recolor(stop, colors))
  const edges: { [side in BorderSide]?: BorderEdge } = {}
  for (const side of SIDES) {
    const edge = borders?.[side]
    if (edge && recolor(edge, colors) !== edge) edges[side] = recolor(edge, colors)
  }
  const next: Style = {
    ...recolor(style, colors),
    ...(style.fill && { fill: remapColor(style.fill, colors) }),
    ...(style.pattern && { pattern: recolor(style.pattern, colors) }),
    ...(gradient && stops?.some((stop, i) => stop !== gradient.stops[i]) && { gradient: { ...gradient, stops } }),
    ...(Object.keys(edges).length > 0 && { borders: { ...borders, ...edges } }),
    ...(style.font && { font: fonts.get(style.font) ?? style.font }),
  }
  const keys = ['color', 'fill', 'pattern', 'gradient', 'borders', 'font'] as const
  return keys.every(key => next[key] === style[key]) ? style : next
}

// ---- the theme part of a package ----

/** An element whose colours are those of the shape that uses it. */
const OWN_FILL = tag('a:solidFill', {}, tag('a:schemeClr', { val: 'phClr' }))

function schemeColor(role: ColorRole, color: string): string {
  const system =
    role === 'dk1' && color === '000000' ? 'windowText' : role === 'lt1' && color === 'FFFFFF' ? 'window' : ''
  const inner = system
    ? tag('a:sysClr', { val: system, lastClr: color })
    : tag('a:srgbClr', { val: color.toUpperCase() })
  return tag(`a:${role}`, {}, inner)
}

const fontElement = (name: string, typeface: string) =>
  tag(name, {}, tag('a:latin', { typeface }) + tag('a:ea', { typeface: '' }) + tag('a:cs', { typeface: '' }))

/** The theme part of a workbook package, without the XML declaration. */
export function themeXml(theme: Theme = DEFAULT_THEME): string {
  const { name, colors, fonts } = theme
  const effects = effectsByName(theme.effects)
  const colorScheme = COLOR_KEYS.map(role => schemeColor(role, colors[role])).join('')
  const fontScheme = fontElement('a:majorFont', fonts.major) + fontElement('a:minorFont', fonts.minor)
  const lines = [6350, 12700, 19050].map(w => tag('a:ln', { w }, OWN_FILL)).join('')
  const effectStyles = ['', '', effects.xml].map(xml => tag('a:effectStyle', {}, tag('a:effectLst', {}, xml))).join('')
  const formatScheme =
    tag('a:fillStyleLst', {}, OWN_FILL.repeat(3)) +
    tag('a:lnStyleLst', {}, lines) +
    tag('a:effectStyleLst', {}, effectStyles) +
    tag('a:bgFillStyleLst', {}, OWN_FILL.repeat(3))
  const elements =
    tag('a:clrScheme', { name: theme.colorName || name || 'Office' }, colorScheme) +
    tag('a:fontScheme', { name: theme.fontName || name || 'Office' }, fontScheme) +
    tag('a:fmtScheme', { name: effects.name }, formatScheme)
  return tag(
    'a:theme',
    { 'xmlns:a': 'http://schemas.openxmlformats.org/drawingml/2006/main', name: name || 'Office Theme' },
    tag('a:themeElements', {}, elements) + tag('a:objectDefaults') + tag('a:extraClrSchemeLst'),
  )
}
