// The menus of formats: borders, colours, turned text, currencies and cell styles.
import { CURRENCY } from '../../../engine/styles/accounting.ts'
import { BORDER_LINES, BORDER_STYLES } from '../../../engine/styles/border-lines.ts'
import { CELL_STYLES } from '../../../engine/styles/cell-styles.ts'
import type { BorderEdge, Style } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { icon } from '../../widgets/icons/index.ts'
import { closeMenus, el, paletteNode } from '../../widgets/index.ts'
import { call, dialog } from '../../window/calls.ts'
import type { MenuLine, MenuRow } from '../../window/commands.ts'
import type { BorderKind } from './borders.ts'

// ---- borders ----

const border = (label: string, icon: string, kind: BorderKind): MenuLine => ({
  label,
  icon,
  does: call('applyBorder', kind),
})

/** The line of the next borders; nothing is drawn by choosing it. */
function lineEntries(app: App): MenuLine[] {
  const pickColor = (color: string | null): void => {
    app.borderColor = color ?? undefined
  }
  return [
    {
      label: 'Line Color',
      icon: 'fontColor',
      sub: () => [{ node: paletteNode(pickColor, { noneLabel: null, autoLabel: 'Automatic' }) }],
    },
    {
      label: 'Line Style',
      icon: 'borders',
      sub: BORDER_STYLES.map(style => ({
        label: BORDER_LINES[style].label,
        checked: (app.borderStyle ?? 'thin') === style,
        run: () => {
          app.borderStyle = style
        },
      })),
    },
    { label: 'More Borders...', icon: 'formatCells', does: dialog('formatCells', 'border') },
  ]
}

const borders: MenuRow = {
  lines: app => [
    { header: 'Borders' },
    border('Bottom Border', 'bBottom', 'bottom'),
    border('Top Border', 'bTop', 'top'),
    border('Left Border', 'bLeft', 'left'),
    border('Right Border', 'bRight', 'right'),
    '-',
    'noBorder',
    'allBorders',
    'outsideBorders',
    'thickBorders',
    '-',
    border('Bottom Double Border', 'bDouble', 'bottomDouble'),
    border('Thick Bottom Border', 'bThickBottom', 'thickBottom'),
    border('Top and Bottom Border', 'bTopBottom', 'topBottom'),
    border('Top and Thick Bottom Border', 'bTopThickBottom', 'topThickBottom'),
    border('Top and Double Bottom Border', 'bTopDoubleBottom', 'topDoubleBottom'),
    border('Inside Borders', 'bInside', 'inside'),
    border('Inside Horizontal Borders', 'bInsideH', 'insideH'),
    border('Inside Vertical Borders', 'bInsideV', 'insideV'),
    { header: 'Draw Borders' },
    ...lineEntries(app),
  ],
}

// ---- cell styles ----

const line = (edge: BorderEdge | undefined): string | undefined => {
  if (!edge) return undefined
  const { style, color = '#000000' } = edge
  const width = style === 'thick' || style === 'double' ? 3 : 1
  return `${width}px ${style === 'double' ? 'double' : 'solid'} ${color}`
}

/** A button that shows a cell style by its own example. */
function tile(app: App, name: string, style: Style): HTMLElement {
  const { fill = '#ffffff', color = '#000000', bold, italic, size = 11, borders } = style
  return el(
    'button',
    {
      type: 'button',
      class: 'styleTile',
      title: name,
      style: {
        background: fill,
        color,
        fontWeight: bold ? '700' : '400',
        fontStyle: italic ? 'italic' : 'normal',
        fontSize: `${Math.min(14, size)}px`,
        borderBottom: line(borders?.b) ?? '',
      },
      onClick: () => {
        closeMenus()
        app.applyCellStyle(style, name)
      },
    },
    name,
  )
}

const command = (label: string, name: string, run: () => void): HTMLElement =>
  el(
    'div',
    {
      class: 'menuRow',
      role: 'menuitem',
      onClick: () => {
        closeMenus()
        run()
      },
    },
    el('span', { class: 'menuMark', html: icon(name) }),
    label,
  )

const tiles = (children: readonly HTMLElement[]): HTMLElement => el('div', { class: 'styleTiles' }, children)

/** The gallery: the workbook's own styles, the latest first, then the built-in ones by group. */
function styleGallery(app: App): HTMLElement {
  const own = app.customStyles().toReversed()
  return el(
    'div',
    { class: 'styleGallery' },
    own.length > 0 && tiles(own.map(([name, style]) => tile(app, name, style))),
    CELL_STYLES.map(({ group, styles }) => [
      el('div', { class: 'menuHeader' }, group),
      tiles(styles.map(({ name, style }) => tile(app, name, app.themedPreset(style)))),
    ]),
    el('div', { class: 'menuSeparator', role: 'separator' }),
    command('New Cell Style...', 'newRule', () => app.dialogs.newCellStyle()),
    command('Merge Styles...', 'cellStyles', () => app.mergeStyles()),
  )
}

// ---- numbers ----

const CURRENCIES: readonly [label: string, code: string][] = [
  ['$ English (United States)', CURRENCY],
  ['£ English (United Kingdom)', '_-[$£-809]* #,##0.00_-;-[$£-809]* #,##0.00_-;_-[$£-809]* "-"??_-;_-@_-'],
  ['€ Euro (€ 123)', '_-[$€-x-euro2] * #,##0.00_-;-[$€-x-euro2] * #,##0.00_-;_-[$€-x-euro2] * "-"??_-;_-@_-'],
  ['¥ Chinese (PRC)', '_ [$¥-804]* #,##0.00_ ;_ [$¥-804]* -#,##0.00_ ;_ [$¥-804]* "-"??_ ;_ @_ '],
  ['CHF French (Switzerland)', '_-* #,##0.00 [$CHF-100C]_-;-* #,##0.00 [$CHF-100C]_-;_-* "-"?? [$CHF-100C]_-;_-@_-'],
]

export const formatMenus: { readonly [id: string]: MenuRow } = {
  underline: ['underline', 'doubleUnderline'],
  borders,
  fillColor: {
    lines: ({ ribbon, recentColors: recent }) => [
      { node: paletteNode(color => ribbon.pickColor('fillColor', color), { recent }) },
    ],
  },
  fontColor: {
    lines: ({ ribbon, recentColors: recent }) => [
      { node: paletteNode(color => ribbon.pickColor('fontColor', color), { autoLabel: 'Automatic', recent }) },
    ],
  },
  orientation: ['rotCCW', 'rotCW', 'rotVertical', 'rotUp', 'rotDown', 'rotNone', '-', 'formatAlignment'],
  merge: ['mergeCenter', 'mergeAcross', 'mergeCells', 'unmerge'],
  accounting: [
    ...CURRENCIES.map(([label, code]) => ({ label, does: call('applyNumFmt', code) })),
    '-',
    { label: 'More Accounting Formats...', does: dialog('formatCells', 'number') },
  ],
  cellStyles: { lines: styleGallery },
}
