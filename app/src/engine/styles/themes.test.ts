import assert from 'node:assert/strict'
import { test } from 'node:test'
import { kid, kids, parse } from '../core/xml.ts'
import type { Style } from '../types.ts'
import {
  accents,
  applyTint,
  COLOR_KEYS,
  COLOR_SETS,
  colorMap,
  defaultTheme,
  EFFECTS,
  effectsByName,
  FONT_SETS,
  fontMap,
  paletteGrid,
  remapColor,
  remapStyle,
  sameTheme,
  shadeHex,
  THEMES,
  type Theme,
  themeXml,
} from './themes.ts'

const theme = (name: string): Theme => THEMES.find(t => t.name === name)!
const office = defaultTheme()
const harbor = theme('Harbor')

test('every built-in colour is one', () => {
  assert.deepEqual([COLOR_SETS.length, FONT_SETS.length, THEMES.length, EFFECTS.length], [14, 14, 10, 8])
  for (const set of COLOR_SETS) for (const key of COLOR_KEYS) assert.match(set.colors[key], /^[0-9A-F]{6}$/, set.name)
  assert.equal(harbor.fonts.major, 'Verdana')
})

test('the palette shows the theme colours above their variants', () => {
  const grid = paletteGrid(office)
  assert.deepEqual(grid[0]!.slice(0, 5), ['#ffffff', '#000000', '#e7e6e6', '#44546a', '#4472c4'])
  assert.deepEqual(grid[1]!.slice(0, 5), ['#999999', '#cccccc', '#fafafa', '#dadde1', '#dae3f3'])
  assert.deepEqual(grid[5]!.slice(0, 5), ['#bfbfbf', '#808080', '#747373', '#222a35', '#223962'])
  assert.equal(paletteGrid(harbor)[0]![4], '#1f77b4')
  assert.equal(accents(harbor)[0], '#1F77B4')
  assert.equal(paletteGrid(null)[0]![4], '#000000')
})

test('tints and shades', () => {
  const tints: [string, number, string][] = [
    ['4472C4', 0.8, 'DAE3F3'],
    ['#4472c4', -0.25, '2F5597'],
    ['1F77B4', 0.8, 'CCE5F6'],
    ['a5a5a5', 0, 'A5A5A5'],
    ['808080', -0.5, '404040'],
  ]
  for (const [color, tint, result] of tints) assert.equal(applyTint(color, tint), result)
  assert.equal(shadeHex('#4472c4', -0.5), '#223962')
})

test('changing the theme carries its colours and fonts over', () => {
  const colors = colorMap(office, harbor)
  const cases: [string, string][] = [
    ['#4472c4', '#1f77b4'],
    ['#4472C4', '#1F77B4'],
    ['#d9e1f2', '#cce5f6'],
    ['#dae3f3', '#d2e4f0'],
    ['#123456', '#123456'],
    ['', ''],
  ]
  for (const [before, after] of cases) assert.equal(remapColor(before, colors), after)
  assert.equal(remapColor(null, colors), null)
  assert.equal(colorMap(office, { ...office, name: 'Custom' }).size, 0)
  assert.deepEqual(
    [...fontMap(office, harbor)],
    [
      ['Calibri Light', 'Verdana'],
      ['Calibri', 'Verdana'],
    ],
  )
  assert.deepEqual([...fontMap({ ...office, fonts: FONT_SETS[3]! }, office)], [['Arial', 'Calibri Light']])
  assert.ok(sameTheme(office, { ...office, name: 'Custom' }))
  assert.ok(!sameTheme(office, harbor) && !sameTheme(office, null))
})

test('a style follows the theme in all its colours, and stays the same record when none changes', () => {
  const style: Style = {
    bold: true,
    font: 'Calibri',
    color: '#4472c4',
    fill: '#123456',
    pattern: { type: 'gray125', color: '#4472c4' },
    gradient: {
      type: 'linear',
      stops: [
        { pos: 0, color: '#ffffff' },
        { pos: 1, color: '#4472c4' },
      ],
    },
    borders: { t: { style: 'thin', color: '#4472c4' }, b: { style: 'thick' } },
  }
  const before = structuredClone(style)
  assert.deepEqual(remapStyle(style, colorMap(office, harbor), fontMap(office, harbor)), {
    bold: true,
    font: 'Verdana',
    color: '#1f77b4',
    fill: '#123456',
    pattern: { type: 'gray125', color: '#1f77b4' },
    gradient: {
      type: 'linear',
      stops: [
        { pos: 0, color: '#ffffff' },
        { pos: 1, color: '#1f77b4' },
      ],
    },
    borders: { t: { style: 'thin', color: '#1f77b4' }, b: { style: 'thick' } },
  })
  assert.deepEqual(style, before)
  assert.equal(remapStyle(style, new Map(), new Map()), style)
  assert.equal(remapStyle(undefined, new Map(), new Map()), undefined)
})

test('the theme part names colours, fonts and effects', () => {
  const part = (t?: Theme) => kid(parse(themeXml(t)), 'themeElements')
  const colors = kid(part(), 'clrScheme')!
  assert.deepEqual(
    colors.children.map(c => c.name),
    [...COLOR_KEYS],
  )
  assert.deepEqual(
    colors.children.slice(0, 3).map(c => c.children[0]!.attrs.get('val')),
    ['windowText', 'window', '44546A'],
  )
  const riblet = kid(part({ ...office, name: 'A & "B"', effects: 'Riblet' }), 'fmtScheme')!
  assert.equal(riblet.attrs.get('name'), 'Riblet')
  const styles = kids(kid(riblet, 'effectStyleLst'), 'effectStyle').map(s => kid(s, 'effectLst')!.children.length)
  assert.deepEqual(styles, [0, 0, 1])
  assert.equal(kid(part({ ...office, effects: 'From elsewhere' }), 'fmtScheme')!.attrs.get('name'), 'Office')
  assert.equal(
    effectsByName('Subtle Solids').xml,
    '<a:outerShdw blurRad="57150" dist="19050" dir="5400000" algn="ctr" rotWithShape="0">' +
      '<a:srgbClr val="000000"><a:alpha val="63000"/></a:srgbClr></a:outerShdw>',
  )
})
