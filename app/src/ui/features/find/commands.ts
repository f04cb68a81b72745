// Commands that find and select.
import { call, dialog } from '../../window/calls.ts'
import type { CommandRow, MenuRow } from '../../window/commands.ts'

const ALL_TYPES = { numbers: true, text: true, logicals: true, errors: true }

export const commands: readonly CommandRow[] = [
  {
    id: 'find',
    label: 'Find...',
    icon: 'find',
    kbd: 'Ctrl+F',
    does: dialog('findReplace', 'find'),
    keywords: 'search look for find a word find text',
  },
  {
    id: 'replace',
    label: 'Replace...',
    icon: 'replace',
    kbd: 'Ctrl+H',
    does: dialog('findReplace', 'replace'),
    keywords: 'substitute change text find and replace search and replace',
  },
  { id: 'goto', label: 'Go To...', icon: 'goto', kbd: 'Ctrl+G', does: dialog('goTo'), keywords: 'jump to cell' },
  {
    id: 'gotoSpecial',
    label: 'Go To Special...',
    icon: 'goto',
    does: dialog('goToSpecial'),
    keywords: 'blank cells select blanks empty cells visible cells',
  },
  {
    id: 'selFormulas',
    label: 'Formulas',
    fullName: 'Select Cells with Formulas',
    icon: 'fx',
    does: call('goToSpecial', { kind: 'formulas', ...ALL_TYPES }),
  },
  {
    id: 'selNotes',
    label: 'Notes',
    fullName: 'Select Cells with Notes',
    icon: 'note',
    does: call('goToSpecial', { kind: 'notes' }),
  },
  {
    id: 'selCF',
    label: 'Conditional Formatting',
    fullName: 'Select Cells with Conditional Formatting',
    icon: 'condFormat',
    does: call('goToSpecial', { kind: 'condFormats' }),
  },
  {
    id: 'selConstants',
    label: 'Constants',
    fullName: 'Select Cells with Constants',
    icon: 'textF',
    does: call('goToSpecial', { kind: 'constants', ...ALL_TYPES }),
  },
  {
    id: 'selValidation',
    label: 'Data Validation',
    fullName: 'Select Cells with Data Validation',
    icon: 'validation',
    does: call('goToSpecial', { kind: 'validation' }),
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  findSelect: [
    'find',
    'replace',
    'goto',
    'gotoSpecial',
    '-',
    'selFormulas',
    'selNotes',
    'selCF',
    'selConstants',
    'selValidation',
    '-',
    'selObjects',
    'selPane',
  ],
}
