// Commands on the contents of cells.
import { call, dialog } from '../../window/calls.ts'
import type { CommandRow, MenuRow } from '../../window/commands.ts'

export const commands: readonly CommandRow[] = [
  { id: 'clearAll', label: 'Clear All', icon: 'clear', does: call('clearAll'), keywords: 'erase reset everything' },
  {
    id: 'clearFormats',
    keywords: 'clear formatting remove formatting plain',
    label: 'Clear Formats',
    icon: 'clear',
    does: call('clearFormats'),
  },
  {
    id: 'clearContents',
    label: 'Clear Contents',
    icon: 'clear',
    kbd: 'Delete',
    does: call('clearContents'),
    keywords: 'empty cells erase',
  },
  { id: 'clearLinks', label: 'Clear Hyperlinks', icon: 'clear', does: call('removeLinks') },
  {
    id: 'dictate',
    label: 'Dictate',
    icon: 'dictate',
    kbd: 'Alt+`',
    does: call('toggleDictate'),
    on: app => app.dictating !== null,
    tip: 'Talk instead of typing. Windows turns what you say into text in the active cell, on this PC, without the internet.',
    keywords: 'dictate dictation voice speech talk microphone speak type',
  },
  {
    id: 'link',
    label: 'Link',
    icon: 'link',
    kbd: 'Ctrl+K',
    does: dialog('hyperlink'),
    keywords: 'hyperlink hyperlinks url web address email link to link to website',
  },
  {
    id: 'symbol',
    label: 'Symbol',
    icon: 'symbol',
    does: dialog('symbol'),
    keywords:
      'special character greek letter emoji omega micro copyright checkmark check mark degree sign degree symbol euro sign',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  clear: ['clearAll', 'clearFormats', 'clearContents', 'clearComments', 'clearLinks'],
}
