// The tables of a styles part as they were read. As long as the workbook has the theme and the cell styles of its
// file, formats that it still has go back with their theme colours, their cell styles and all else that the program
// has no record for.

import { kid, kids, unx, type XmlNode } from '../../../core/xml.ts'
import { digitWidth } from '../../../styles/digits.ts'
import type { Style } from '../../../types.ts'
import type { KeptStyles } from '../../../workbook/kept.ts'
import { internStyle } from '../../../workbook/style.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import { saidBy } from '../kept/said.ts'
import { cutOut, namespacesAt } from '../kept/text.ts'
import { DEFAULT_SIZE } from './tables.ts'

/** Files with more formats are swollen, and leave no room for new ones. */
const MOST_KEPT = 20_000

const PLAIN_XF = '<xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>'
const TABLES = {
  fonts: 'font',
  fills: 'fill',
  borders: 'border',
  cellStyleXfs: 'xf',
  cellXfs: 'xf',
  cellStyles: 'cellStyle',
} as const satisfies { [name in keyof KeptStyles['tables']]: string }

/** Without the numbers that programs give to elements, and with an alpha in colours that lack it. */
const mended = (xml: string): string =>
  xml.replace(/\s[\w.-]+:uid="[^"]*"/g, '').replace(/(\srgb=")(?=[\da-fA-F]{6}")/g, '$1FF')

/** What formats that go back depend on. */
export const stylesSaid = ({ theme, props }: Workbook): string =>
  saidBy({ theme, styles: (props.customStyles ?? []).map(({ name, style }) => ({ name, style })) })

/** The tables that fit the workbook as it is now. */
export const standingStyles = (wb: Workbook): KeptStyles | undefined =>
  [wb.kept?.styles, wb.kept?.themedStyles].find(styles => styles?.said === stylesSaid(wb))

/**
 * Keeps the tables for another theme, which the workbook has by now: `lookOf` gives what a format became, or null for
 * one that its text can't say any more.
 */
export function restyle(
  wb: Workbook,
  before: KeptStyles | undefined,
  lookOf: (look: Style) => Style | null,
  recolored: (xml: string) => string,
): void {
  if (!before || !wb.kept) return
  const tables = { ...before.tables }
  for (const name of ['fonts', 'fills', 'borders'] as const) tables[name] = tables[name].map(recolored)
  // No cell has a format with that mark.
  const looks = before.looks.map(look => look && (lookOf(look) ?? internStyle({ ...look, xf: -1 })!))
  // The first font is that of the Normal style, by whose digits the columns are counted.
  const said = (name: string): string | undefined =>
    new RegExp(`<${name} val="([^"]*)"`).exec(tables.fonts[0] ?? '')?.[1]
  const digit = digitWidth(unx(said('name') ?? wb.theme.fonts.minor), Number(said('sz')) || DEFAULT_SIZE)
  wb.kept = { ...wb.kept, themedStyles: { ...before, tables, looks, digit, said: stylesSaid(wb) } }
}

/** The tables, unless they are damaged or written in a way of their own. `looks` is what its cell formats are here. */
export function keepStyles(
  source: string,
  part: XmlNode,
  looks: readonly (Style | null)[],
): Omit<KeptStyles, 'said'> | undefined {
  if (!source.startsWith('<styleSheet', part.from) || looks.length === 0 || looks.length > MOST_KEPT) return undefined
  const entries = (name: keyof typeof TABLES): XmlNode[] => kids(kid(part, name), TABLES[name])
  const textsOf = (name: keyof typeof TABLES): string[] =>
    entries(name).map(({ from, to }) => mended(source.slice(from, to)))
  const formats = kids(kid(part, 'numFmts'), 'numFmt').map(({ attrs }): [number, string] => [
    Number(attrs.get('numFmtId')),
    attrs.get('formatCode') ?? 'General',
  ])
  const isWithin = (node: XmlNode, attribute: string, name: keyof typeof TABLES): boolean => {
    const id = Number(node.attrs.get(attribute) ?? 0)
    return id < entries(name).length || (id === 0 && name === 'cellStyleXfs')
  }
  const isSound =
    [...entries('cellXfs'), ...entries('cellStyleXfs')].every(
      xf => isWithin(xf, 'fontId', 'fonts') && isWithin(xf, 'fillId', 'fills') && isWithin(xf, 'borderId', 'borders'),
    ) && [...entries('cellXfs'), ...entries('cellStyles')].every(node => isWithin(node, 'xfId', 'cellStyleXfs'))
  const tables = {
    fonts: textsOf('fonts'),
    fills: textsOf('fills'),
    borders: textsOf('borders'),
    cellStyleXfs: entries('cellStyleXfs').length > 0 ? textsOf('cellStyleXfs') : [PLAIN_XF],
    cellXfs: textsOf('cellXfs'),
    cellStyles:
      entries('cellStyles').length > 0 ? textsOf('cellStyles') : ['<cellStyle name="Normal" xfId="0" builtinId="0"/>'],
  }
  // Prefixes would need what the elements around them declare.
  if (!isSound || Object.values(tables).some(texts => texts.some(text => /[<\s][\w.-]+:/.test(text)))) return undefined
  const more = (name: string): string => {
    const node = kid(part, name)
    return node ? cutOut(source, node, namespacesAt(source, [part])) : ''
  }
  return { tables, formats, looks: [...looks], more: more('colors') + more('extLst') }
}

/** What plain cells may have that matters: a cell style, and how their texts are read. */
const OF_PLAIN = /\s(?:xfId="[1-9]\d*|(?:quotePrefix|pivotButton|readingOrder|justifyLastLine)="[1-9t])/g

/** Gives cell formats that look alike but say different things a mark, so that each cell keeps its own. */
export function toldApart(source: string, xfs: readonly XmlNode[], looks: readonly (Style | null)[]): (Style | null)[] {
  const first = new Map<Style | null, string>([[null, '']])
  return looks.map((look, i) => {
    const { from, to } = xfs[i]!
    const text = source.slice(from, to)
    const says = look ? text : (text.match(OF_PLAIN)?.join('') ?? '')
    const known = first.get(look)
    if (known === undefined) first.set(look, says)
    return known === undefined || known === says || i === 0 ? look : internStyle({ ...look, xf: i })!
  })
}
