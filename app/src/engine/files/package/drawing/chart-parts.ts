// Small pieces that both kinds of chart parts are made of, and what reads them.
import { kid, kids, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import { type NamedRef, parseRef } from './chart-references.ts'
import { findDeep, hex6 } from './units.ts'

export const solid = (color: string): string => tag('a:solidFill', {}, tag('a:srgbClr', { val: hex6(color) }))
export const val = (name: string, value: string | number): string => tag(name, { val: String(value) })

/** The texts of all `t` elements below an element. */
export function allText(node: XmlNode | undefined): string {
  if (!node) return ''
  return node.name === 't' ? textOf(node) : node.children.map(allText).join('')
}

/** What a title says: a text, or the cell that it follows. Empty without either. */
export function titleIn(title: XmlNode | undefined): string | NamedRef {
  const text = kid(title, 'tx')
  const shown = allText(text) || textOf(findDeep(text, 'v'))
  const ref = parseRef(textOf(findDeep(text, 'f')))
  return ref ? { ...ref, shown } : shown
}

/** The stop in the middle of a fill that goes from colour to colour. */
function middleStop(fill: XmlNode | undefined): XmlNode | undefined {
  const off = ({ attrs }: XmlNode): number => Math.abs(Number(attrs.get('pos')) - 50_000)
  return kids(kid(fill, 'gsLst'), 'gs').reduce<XmlNode | undefined>(
    (best, stop) => (best && off(best) <= off(stop) ? best : stop),
    undefined,
  )
}

/** The plain colour of a fill, or of a line when there is no fill. */
export function srgb(properties: XmlNode | undefined): string | undefined {
  const own = kid(properties, 'solidFill') ?? middleStop(kid(properties, 'gradFill'))
  const fill = own ?? findDeep(kid(properties, 'ln'), 'solidFill')
  const color = kid(fill, 'srgbClr')?.attrs.get('val')
  return /^[\dA-F]{6}$/i.test(color ?? '') ? `#${color!.toLowerCase()}` : undefined
}

/** What the value attribute of an element inside another says. */
export const valOf = (node: XmlNode | undefined, name: string): string | undefined => kid(node, name)?.attrs.get('val')

/** The same as a number; undefined for anything else. */
export function numberOf(node: XmlNode | undefined, name: string): number | undefined {
  const text = valOf(node, name)?.trim()
  const value = text ? Number(text) : Number.NaN
  return Number.isFinite(value) ? value : undefined
}
