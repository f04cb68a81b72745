// The drop-down menus of the command bar, made again each time they open. Entries that name a command take its
// name, icon and state; those whose feature is not there are left out.

import type { App } from '../../app.ts'
import type { BorderKind } from '../../features/format/borders.ts'
import { type MenuItems, paletteNode } from '../../widgets/index.ts'
import { call, dialog, type Offer, offered } from '../../window/calls.ts'
import type { BarItem } from './commands.ts'
import type { Ribbon } from './index.ts'

const SEPARATOR: Offer = { sep: true }

/** The entries of some commands, by their ids; "-" separates. */
const commands = (ribbon: Ribbon, ids: string): Offer[] =>
  ids.split(' ').flatMap(id => {
    if (id === '-') return SEPARATOR
    const command = ribbon.cmds.get(id)
    if (!command) return []
    const { label, label2, icon, kbd, on } = command
    const run = (): void => ribbon.exec(id)
    return { label: label2?.() ?? label, icon, kbd, run, ...(on && { checked: on() }) }
  })

const BORDERS: readonly (readonly [label: string, icon: string, kind: BorderKind] | null)[] = [
  ['Bottom Border', 'bBottom', 'bottom'],
  ['Top Border', 'bTop', 'top'],
  ['Left Border', 'bLeft', 'left'],
  ['Right Border', 'bRight', 'right'],
  null,
  ['No Border', 'bNone', 'none'],
  ['All Borders', 'bAll', 'all'],
  ['Outside Borders', 'bOut', 'outside'],
  ['Thick Outside Borders', 'bThick', 'thickOutside'],
  null,
  ['Bottom Double Border', 'bDouble', 'bottomDouble'],
  ['Thick Bottom Border', 'bBottom', 'thickBottom'],
  ['Top and Bottom Border', 'bBottom', 'topBottom'],
  ['Top and Thick Bottom Border', 'bBottom', 'topThickBottom'],
  ['Top and Double Bottom Border', 'bDouble', 'topDoubleBottom'],
  ['Inside Borders', 'bAll', 'inside'],
  ['Inside Horizontal Borders', 'bAll', 'insideH'],
  ['Inside Vertical Borders', 'bAll', 'insideV'],
]
const LINE_STYLES = [
  ['Thin', 'thin'],
  ['Medium', 'medium'],
  ['Thick', 'thick'],
  ['Dashed', 'dashed'],
  ['Dotted', 'dotted'],
  ['Double', 'double'],
  ['Medium Dashed', 'mediumDashed'],
  ['Dash Dot', 'dashDot'],
] as const

/** The line of the next borders. */
function lineEntries(app: App): Offer[] {
  const pickColor = (color: string | null): void => {
    app.borderColor = color ?? undefined
  }
  const styles = LINE_STYLES.map(([label, style]) => ({
    label,
    checked: (app.borderStyle ?? 'thin') === style,
    run: () => {
      app.borderStyle = style
    },
  }))
  return [
    {
      label: 'Line Color',
      icon: 'fontColor',
      sub: () => [{ node: paletteNode(pickColor, { noneLabel: null, autoLabel: 'Automatic' }) }],
    },
    { label: 'Line Style', icon: 'borders', sub: styles },
    { label: 'More Borders...', icon: 'formatCells', does: dialog('formatCells', 'border') },
  ]
}

const MENUS: ReadonlyMap<string, (ribbon: Ribbon) => readonly Offer[]> = new Map([
  [
    'borders',
    ({ app }: Ribbon) => [
      { header: 'Borders' },
      ...BORDERS.map(
        (entry): Offer =>
          entry ? { label: entry[0], icon: entry[1], does: call('applyBorder', entry[2]) } : SEPARATOR,
      ),
      { header: 'Draw Borders' },
      ...lineEntries(app),
    ],
  ],
  ['fillColor', (ribbon: Ribbon) => [{ node: paletteNode(color => ribbon.pickColor('fillColor', color)) }]],
  [
    'fontColor',
    (ribbon: Ribbon) => [
      { node: paletteNode(color => ribbon.pickColor('fontColor', color), { autoLabel: 'Automatic' }) },
    ],
  ],
  ['merge', ribbon => commands(ribbon, 'mergeCenter mergeAcross mergeCells unmerge')],
  ['insertMenu', ribbon => commands(ribbon, 'insertCells insertRows insertCols - insertSheet')],
  ['deleteMenu', ribbon => commands(ribbon, 'deleteCells deleteRows deleteCols - deleteSheet')],
  [
    'formatMenu',
    ribbon => [
      { header: 'Cell Size' },
      ...commands(ribbon, 'rowHeight autofitRows colWidth autofitCols defaultWidth'),
      { header: 'Visibility' },
      {
        label: 'Hide & Unhide',
        offers: commands(ribbon, 'hideRows hideCols hideSheet - unhideRows unhideCols unhideSheet'),
      },
      SEPARATOR,
      ...commands(ribbon, 'formatCells'),
    ],
  ],
  ['clear', ribbon => commands(ribbon, 'clearAll clearFormats clearContents clearComments clearLinks')],
  ['freezeMenu', ribbon => commands(ribbon, 'freezePanes freezeRow freezeCol')],
  ['view', ribbon => commands(ribbon, 'freezePanes freezeRow freezeCol split - gridView headView showFormulaBar')],
] satisfies [string, (ribbon: Ribbon) => readonly Offer[]][])

/** The entry that stands for a button of the command bar. */
export function entryOf(ribbon: Ribbon, item: BarItem): Offer | null {
  if (typeof item === 'string') return commands(ribbon, item)[0] ?? null
  const { label, icon, menu } = item
  return { label, icon, sub: () => menuOf(ribbon, menu) }
}

/** The entries of a menu; none for an unknown id. */
export const menuOf = (ribbon: Ribbon, id: string): MenuItems => offered(ribbon.app, MENUS.get(id)?.(ribbon) ?? [])
