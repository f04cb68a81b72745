// Measures and colours of drawings in files.
import { colorFrom, hex } from '../../../core/colors.ts'
import { kid, kids, type XmlNode } from '../../../core/xml.ts'

/** File units to a pixel, and to a point. */
export const EMU = 9525
export const EMU_POINT = 12_700
/** A turn in files counts in these parts of a degree, a share in these parts of the whole. */
export const ANGLE = 60_000
export const SHARE = 100_000

/** An attribute in file units as pixels; 0 without it. */
export const pixelsIn = (node: XmlNode | undefined, name: string): number => (Number(node?.attrs.get(name)) || 0) / EMU
export const emu = (pixels: number): string => String(Math.round(pixels * EMU))
export const hex6 = (color: string | null | undefined): string =>
  (color ?? '').replace('#', '').slice(0, 6).toUpperCase() || '000000'

const PRESET_COLORS: ReadonlyMap<string, string> = new Map([
  ['black', '000000'],
  ['white', 'FFFFFF'],
  ['red', 'FF0000'],
  ['blue', '0000FF'],
  ['green', '008000'],
  ['yellow', 'FFFF00'],
  ['gray', '808080'],
])

/** What changes a colour does to one of its channels, by the name of the change. */
const CHANGES: ReadonlyMap<string, (channel: number, k: number) => number> = new Map([
  ['lumMod', (channel, k) => channel * k],
  ['lumOff', (channel, k) => channel + 255 * k],
  ['shade', (channel, k) => channel * k],
  ['tint', (channel, k) => channel + (255 - channel) * (1 - k)],
])

function baseOf(color: XmlNode, theme: ReadonlyMap<string, string>): string | undefined {
  const val = color.attrs.get('val') ?? ''
  if (color.name === 'schemeClr') return theme.get(val)
  if (color.name === 'sysClr') return color.attrs.get('lastClr') ?? '000000'
  if (color.name === 'prstClr') return PRESET_COLORS.get(val) ?? '000000'
  return val
}

/** The colour element inside an element. */
export const colorElement = (holder: XmlNode | undefined): XmlNode | undefined =>
  ['srgbClr', 'schemeClr', 'prstClr', 'sysClr'].map(name => kid(holder, name)).find(Boolean)

/** The colour that an element holds, "#" and six small letters or digits; null when it holds none. */
export function colorOf(holder: XmlNode | undefined, theme: ReadonlyMap<string, string>): string | null {
  const color = colorElement(holder)
  const base = color && baseOf(color, theme)
  if (!color || !base || !/^[\da-f]{6}/i.test(base)) return null
  let channels: readonly number[] = hex(base)
  for (const { name, attrs } of color.children) {
    const change = CHANGES.get(name)
    if (change) channels = channels.map(channel => change(channel, Number(attrs.get('val') ?? 0) / SHARE))
  }
  return colorFrom(channels)
}

/** The first element of a name inside an element, at any depth. */
export function findDeep(node: XmlNode | undefined, ...names: string[]): XmlNode | undefined {
  for (const child of node?.children ?? []) {
    if (names.includes(child.name)) return child
    const found = findDeep(child, ...names)
    if (found) return found
  }
  return undefined
}

/** Turns the theme's colours below an element into plain ones, for readers that know no theme. */
export function plainColors(node: XmlNode, theme: ReadonlyMap<string, string>): XmlNode {
  const color =
    (node.name === 'solidFill' || node.name === 'gs') && kid(node, 'schemeClr') ? colorOf(node, theme) : null
  const { children } = node
  if (color) {
    const plain: XmlNode = {
      ...node,
      name: 'srgbClr',
      attrs: new Map([['val', color.slice(1)]]),
      children: kids(colorElement(node), 'alpha'),
      text: '',
    }
    children.splice(0, children.length, plain)
  } else for (const child of children) plainColors(child, theme)
  return node
}
