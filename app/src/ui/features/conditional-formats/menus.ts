// The menu of conditional formats: rules for the selected cells, each with a small picture of what it does.
import { BAR_COLOR } from '../../../engine/rules/conditions.ts'
import { ICON_SETS } from '../../../engine/rules/icon-sets.ts'
import { iconSetPreview } from '../../sheet/painting/iconsets.ts'
import type { Dialogs } from '../../widgets/dialogs.ts'
import { esc } from '../../widgets/index.ts'
import { call, dialog } from '../../window/calls.ts'
import type { MenuLine, MenuRow, Offer } from '../../window/commands.ts'

/** Opens the editor at the kind of rule that a menu is about. */
const moreRules = (type: string): Offer => ({
  label: 'More Rules...',
  does: dialog('cfNewRule', undefined, undefined, type),
})
const quick = (label: string, kind: Parameters<Dialogs['cfQuick']>[0]): Offer => ({
  label,
  does: dialog('cfQuick', kind),
})

const withBar = (background: string, label: string): string =>
  `<span class="ruleBar" style="background: ${background}"></span>${esc(label)}`

const BARS: readonly [name: string, color: string][] = [
  ['Blue Data Bar', BAR_COLOR],
  ['Green Data Bar', '#63c384'],
  ['Red Data Bar', '#ff555a'],
  ['Orange Data Bar', '#ffb628'],
  ['Light Blue Data Bar', '#008aef'],
  ['Purple Data Bar', '#d6007b'],
]
function barEntries([name, color]: readonly [name: string, color: string]): Offer[] {
  const entry = (label: string, background: string, gradient: boolean): Offer => ({
    label,
    html: withBar(background, label),
    does: call('cfAdd', { type: 'dataBar', color, gradient }),
  })
  return [
    entry(`Gradient ${name}`, `linear-gradient(to right, ${color}, #ffffff)`, true),
    entry(`Solid ${name}`, color, false),
  ]
}

/** Names tell the colours from the highest value to the lowest. */
const SCALES: readonly [label: string, ...colors: string[]][] = [
  ['Green - Yellow - Red', '#63be7b', '#ffeb84', '#f8696b'],
  ['Red - Yellow - Green', '#f8696b', '#ffeb84', '#63be7b'],
  ['Green - White - Red', '#63be7b', '#fcfcff', '#f8696b'],
  ['Red - White - Green', '#f8696b', '#fcfcff', '#63be7b'],
  ['Blue - White - Red', '#5a8ac6', '#fcfcff', '#f8696b'],
  ['Red - White - Blue', '#f8696b', '#fcfcff', '#5a8ac6'],
  ['White - Red', '#fcfcff', '#f8696b'],
  ['Red - White', '#f8696b', '#fcfcff'],
  ['Green - White', '#63be7b', '#fcfcff'],
  ['White - Green', '#fcfcff', '#63be7b'],
  ['Green - Yellow', '#63be7b', '#ffef9c'],
  ['Yellow - Green', '#ffef9c', '#63be7b'],
]
function scaleEntry([label, ...named]: readonly [label: string, ...colors: string[]]): Offer {
  const colors = named.toReversed()
  return {
    label,
    html: withBar(`linear-gradient(to right, ${colors.join(', ')})`, label),
    does: call('cfAdd', { type: 'colorScale', colors }),
  }
}

const iconSetLines = (): MenuLine[] => [
  ...['Directional', 'Shapes', 'Indicators', 'Ratings'].flatMap(group => [
    { header: group },
    ...[...ICON_SETS]
      .filter(([, set]) => set.group === group)
      .map(([set, { label }]) => ({
        label,
        html: `<span class="ruleIcons">${iconSetPreview(set)}</span>${esc(label)}`,
        does: call('cfAdd', { type: 'iconSet', set }),
      })),
  ]),
  '-',
  moreRules('iconSet'),
]

export const ruleMenus: { readonly [id: string]: MenuRow } = {
  cfMenu: [
    {
      label: 'Highlight Cells Rules',
      icon: 'highlightRules',
      offers: [
        quick('Greater Than...', 'gt'),
        quick('Less Than...', 'lt'),
        quick('Between...', 'between'),
        quick('Equal To...', 'eq'),
        quick('Text that Contains...', 'contains'),
        quick('A Date Occurring...', 'date'),
        quick('Duplicate Values...', 'dup'),
        '-',
        moreRules('cellIs'),
      ],
    },
    {
      label: 'Top/Bottom Rules',
      icon: 'topBottom',
      offers: [
        quick('Top 10 Items...', 'top'),
        quick('Top 10%...', 'topPct'),
        quick('Bottom 10 Items...', 'bottom'),
        quick('Bottom 10%...', 'bottomPct'),
        quick('Above Average...', 'aboveAvg'),
        quick('Below Average...', 'belowAvg'),
        '-',
        moreRules('top'),
      ],
    },
    '-',
    { label: 'Data Bars', icon: 'dataBars', offers: BARS.flatMap(barEntries) },
    { label: 'Color Scales', icon: 'colorScales', offers: SCALES.map(scaleEntry) },
    { label: 'Icon Sets', icon: 'iconSets', offers: iconSetLines },
    '-',
    'cfNewRule',
    { label: 'Clear Rules', icon: 'clearRules', offers: ['cfClearSel', 'cfClearSheet'] },
    'cfManage',
  ],
}
