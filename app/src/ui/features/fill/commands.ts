// Commands that fill cells from others.
import { call, dialog } from '../../window/calls.ts'
import type { CommandRow, MenuRow } from '../../window/commands.ts'

export const commands: readonly CommandRow[] = [
  {
    id: 'autosum',
    label: 'AutoSum',
    icon: 'autosum',
    kbd: 'Alt+=',
    does: call('autoSum', 'SUM'),
    keywords: 'add up numbers sum column total subtotal sum',
  },
  { id: 'sumAvg', label: 'Average', icon: 'autosum', does: call('autoSum', 'AVERAGE'), keywords: 'mean' },
  { id: 'sumCount', label: 'Count Numbers', icon: 'autosum', does: call('autoSum', 'COUNT'), keywords: 'count cells' },
  { id: 'sumMax', label: 'Max', icon: 'autosum', does: call('autoSum', 'MAX') },
  { id: 'sumMin', label: 'Min', icon: 'autosum', does: call('autoSum', 'MIN') },
  { id: 'moreFunctions', label: 'More Functions...', icon: 'fx', does: dialog('insertFunction') },
  {
    id: 'fillDown',
    label: 'Fill Down',
    icon: 'fillDown',
    kbd: 'Ctrl+D',
    does: call('fillDir', 'down'),
    keywords: 'copy down copy formula down',
  },
  { id: 'fillRight', label: 'Fill Right', icon: 'fillDown', kbd: 'Ctrl+R', does: call('fillDir', 'right') },
  { id: 'fillUp', label: 'Fill Up', icon: 'fillDown', does: call('fillDir', 'up') },
  { id: 'fillLeft', label: 'Fill Left', icon: 'fillDown', does: call('fillDir', 'left') },
  {
    id: 'fillSeries',
    label: 'Series...',
    fullName: 'Fill Series...',
    icon: 'series',
    does: dialog('series'),
    keywords: 'numbering count up sequence dates number rows autofill',
  },
  { id: 'fillJustify', label: 'Justify', fullName: 'Fill Justify', icon: 'justify', does: call('justifyFill') },
  {
    id: 'flashFill',
    label: 'Flash Fill',
    icon: 'flashFill',
    kbd: 'Ctrl+E',
    does: call('flashFill'),
    keywords: 'pattern by example',
  },
  {
    id: 'fillAcross',
    label: 'Across Worksheets...',
    fullName: 'Fill Across Worksheets...',
    icon: 'fillDown',
    does: call('fillAcross'),
    tip: 'Copy the selected cells to the same place on other sheets.',
    keywords: 'fill across worksheets sheets copy same place',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  autosum: ['autosum', 'sumAvg', 'sumCount', 'sumMax', 'sumMin', '-', 'moreFunctions'],
  fill: ['fillDown', 'fillRight', 'fillUp', 'fillLeft', 'fillAcross', 'fillSeries', 'fillJustify', 'flashFill'],
}
