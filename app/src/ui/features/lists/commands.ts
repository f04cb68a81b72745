// Commands on lists of data: sorting, filters, checks and outlines.

import type { App } from '../../app.ts'
import { call, dialog } from '../../window/calls.ts'
import type { CommandRow, MenuRow } from '../../window/commands.ts'

const hasFilter = ({ sheet }: App): boolean => sheet.filter !== null
const hasCriteria = ({ sheet }: App): boolean => Object.keys(sheet.filter?.criteria ?? {}).length > 0
const isFiltered = (app: App): boolean =>
  hasCriteria(app) ||
  app.sheet.advFilter !== null ||
  app.sheet.tables.some(({ criteria }) => Object.keys(criteria).length > 0)

export const commands: readonly CommandRow[] = [
  {
    id: 'sortAZ',
    label: 'Sort A to Z',
    icon: 'sortAZ',
    does: call('sortQuick', 1),
    keywords:
      'alphabetical order ascending sort alphabetically sort smallest to largest sort oldest to newest sort by date sort by name sort by number',
  },
  {
    id: 'sortZA',
    label: 'Sort Z to A',
    icon: 'sortZA',
    does: call('sortQuick', -1),
    keywords: 'sort descending sort largest to smallest sort newest to oldest',
  },
  {
    id: 'customSort',
    label: 'Custom Sort...',
    icon: 'sort',
    does: dialog('sort'),
    keywords: 'sort by color several columns',
  },
  {
    id: 'filter',
    label: 'Filter',
    icon: 'filter',
    kbd: 'Ctrl+Shift+L',
    does: call('toggleFilter'),
    on: hasFilter,
    keywords: 'auto filter only show',
  },
  {
    id: 'clearFilter',
    label: 'Clear',
    fullName: 'Clear All Filters',
    icon: 'clearFilter',
    does: call('clearAllFilters'),
    enabled: isFiltered,
    keywords: 'show all rows remove filter',
  },
  { id: 'reapply', label: 'Reapply', icon: 'reapply', does: call('reapplyFilter'), enabled: hasFilter },
  {
    id: 'advancedFilter',
    label: 'Advanced',
    fullName: 'Advanced Filter',
    icon: 'advFilter',
    does: call('advancedFilterDialog'),
    tip: 'Filter with a criteria range, or copy matching rows somewhere else.',
    keywords: 'advanced filter criteria range unique records',
  },
  { id: 'sortDialog', label: 'Sort', icon: 'sort', does: dialog('sort') },
  {
    id: 'textToCols',
    label: 'Text to Columns',
    icon: 'textToCols',
    does: dialog('textToColumns'),
    keywords:
      'split text split column split cells separate csv delimiter split names first name last name convert text to number numbers stored as text',
  },
  {
    id: 'removeDup',
    label: 'Remove Duplicates',
    icon: 'removeDup',
    does: dialog('removeDuplicates'),
    keywords: 'unique double rows repeated rows',
  },
  {
    id: 'dataValidation',
    label: 'Data Validation...',
    icon: 'validation',
    does: dialog('dataValidation'),
    keywords: 'drop-down list dropdown allowed values input message error alert restrict entries pick choose from',
  },
  { id: 'circleInvalid', label: 'Circle Invalid Data', icon: 'validation', does: call('circleInvalid', true) },
  { id: 'clearCircles', label: 'Clear Validation Circles', icon: 'validation', does: call('circleInvalid', false) },
  {
    id: 'group',
    label: 'Group',
    icon: 'group',
    kbd: 'Shift+Alt+Right',
    does: call('groupSel', 1),
    keywords: 'group outline collapse rows columns fold outline',
  },
  { id: 'ungroup', label: 'Ungroup', icon: 'ungroup', kbd: 'Shift+Alt+Left', does: call('groupSel', -1) },
  {
    id: 'clearOutline',
    label: 'Clear Outline',
    icon: 'clearOutline',
    does: call('clearOutline'),
    enabled: ({ sheet }) => sheet.rowLevels.size > 0 || sheet.colLevels.size > 0,
  },
  {
    id: 'subtotal',
    label: 'Subtotal',
    icon: 'subtotal',
    does: call('subtotalDialog'),
    tip: 'Add subtotal rows under each group in a sorted list.',
    keywords: 'subtotal group totals outline sum by group',
  },
  { id: 'showDetail', label: 'Show Detail', icon: 'showDetail', does: call('detail', true) },
  { id: 'hideDetail', label: 'Hide Detail', icon: 'hideDetail', does: call('detail', false) },
]

export const menus: { readonly [id: string]: MenuRow } = {
  sortFilter: {
    lines: app => [
      'sortAZ',
      'sortZA',
      'customSort',
      '-',
      'filter',
      { command: 'clearFilter', disabled: !hasCriteria(app) },
      { command: 'reapply', disabled: !hasFilter(app) },
    ],
  },
  validation: ['dataValidation', 'circleInvalid', 'clearCircles'],
}
