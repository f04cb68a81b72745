// The built-in cell styles of the gallery. Their colours and fonts are those of the default theme; `themedStyle`
// gives those of the workbook's.
import { isSameName } from '../core/index.ts'
import type { BorderEdge, Style, StylePatch } from '../types.ts'
import type { Workbook } from '../workbook/workbook.ts'
import { COMMA, COMMA_WHOLE, CURRENCY, CURRENCY_WHOLE } from './accounting.ts'
import { colorMap, DEFAULT_THEME, fontMap, remapStyle, sameTheme, type Theme } from './themes.ts'

export interface Preset {
  name: string
  style: Style
}

const edge = (style: BorderEdge['style'], color: string): BorderEdge => ({ style, color })
function box(style: BorderEdge['style'], color: string): Style {
  const side = edge(style, color)
  return { borders: { t: side, b: side, l: side, r: side } }
}

const ACCENTS = ['#4472c4', '#ed7d31', '#a5a5a5', '#ffc000', '#5b9bd5', '#70ad47']
const LIGHT_ACCENTS = ['#d9e1f2', '#fce4d6', '#ededed', '#fff2cc', '#ddebf7', '#e2efda']

/** The built-in cell styles by group, in the order of the gallery. "Normal" takes formats away. */
export const CELL_STYLES: readonly { group: string; styles: readonly Preset[] }[] = [
  {
    group: 'Good, Bad and Neutral',
    styles: [
      { name: 'Normal', style: {} },
      { name: 'Bad', style: { fill: '#ffc7ce', color: '#9c0006' } },
      { name: 'Good', style: { fill: '#c6efce', color: '#006100' } },
      { name: 'Neutral', style: { fill: '#ffeb9c', color: '#9c5700' } },
    ],
  },
  {
    group: 'Data and Model',
    styles: [
      { name: 'Calculation', style: { fill: '#f2f2f2', color: '#fa7d00', bold: true, ...box('thin', '#7f7f7f') } },
      { name: 'Check Cell', style: { fill: '#a5a5a5', color: '#ffffff', bold: true, ...box('double', '#3f3f3f') } },
      { name: 'Explanatory Text', style: { color: '#7f7f7f', italic: true } },
      { name: 'Input', style: { fill: '#ffcc99', color: '#3f3f76', ...box('thin', '#7f7f7f') } },
      { name: 'Linked Cell', style: { color: '#fa7d00', borders: { b: edge('double', '#ff8001') } } },
      { name: 'Note', style: { fill: '#ffffcc', ...box('thin', '#b2b2b2') } },
      { name: 'Output', style: { fill: '#f2f2f2', color: '#3f3f3f', bold: true, ...box('thin', '#3f3f3f') } },
      { name: 'Warning Text', style: { color: '#ff0000' } },
    ],
  },
  {
    group: 'Titles and Headings',
    styles: [
      {
        name: 'Heading 1',
        style: { size: 15, bold: true, color: '#44546a', borders: { b: edge('thick', '#4472c4') } },
      },
      {
        name: 'Heading 2',
        style: { size: 13, bold: true, color: '#44546a', borders: { b: edge('thick', '#a2b8e1') } },
      },
      { name: 'Heading 3', style: { bold: true, color: '#44546a', borders: { b: edge('medium', '#8ea9db') } } },
      { name: 'Heading 4', style: { bold: true, color: '#44546a' } },
      { name: 'Title', style: { size: 18, color: '#44546a', font: 'Calibri Light' } },
      {
        name: 'Total',
        style: { bold: true, borders: { t: edge('thin', '#4472c4'), b: edge('double', '#4472c4') } },
      },
    ],
  },
  {
    group: 'Themed Cell Styles',
    styles: ACCENTS.flatMap((fill, i) => [
      { name: `Accent${i + 1}`, style: { fill, color: '#ffffff' } },
      { name: `20% - Accent${i + 1}`, style: { fill: LIGHT_ACCENTS[i]! } },
    ]),
  },
  {
    group: 'Number Format',
    styles: [
      { name: 'Comma', style: { numFmt: COMMA } },
      { name: 'Comma [0]', style: { numFmt: COMMA_WHOLE } },
      { name: 'Currency', style: { numFmt: CURRENCY } },
      { name: 'Currency [0]', style: { numFmt: CURRENCY_WHOLE } },
      { name: 'Percent', style: { numFmt: '0%' } },
    ],
  },
]

/** What "Normal" does: it takes the usual formats off. */
export const NORMAL: StylePatch = {
  font: null,
  size: null,
  bold: null,
  italic: null,
  underline: null,
  color: null,
  fill: null,
  borders: null,
  numFmt: null,
  hAlign: null,
  vAlign: null,
}

/** A format of the default theme in the colours and fonts of another. */
export const themedStyle = (style: Style, theme: Theme): Style =>
  sameTheme(theme, DEFAULT_THEME)
    ? style
    : remapStyle(style, colorMap(DEFAULT_THEME, theme), fontMap(DEFAULT_THEME, theme))

/** What a cell style does to a format, by its name in any letter case; the workbook's own styles count first. */
export function styleNamed({ props, theme }: Workbook, name: string): StylePatch | undefined {
  const isNamed = (style: Preset): boolean => isSameName(style.name, name)
  const own = props.customStyles?.find(isNamed)
  if (own) return own.style
  if (name.toLowerCase() === 'normal') return NORMAL
  const preset = CELL_STYLES.flatMap(({ styles }) => styles).find(isNamed)
  return preset && themedStyle(preset.style, theme)
}
