// Commands of the clipboard.
import { call, dialog } from '../../window/calls.ts'
import type { CommandRow, MenuRow } from '../../window/commands.ts'

export const commands: readonly CommandRow[] = [
  {
    id: 'paste',
    label: 'Paste',
    icon: 'paste',
    kbd: 'Ctrl+V',
    does: call('paste'),
    tip: 'Add content from the Clipboard.',
  },
  { id: 'pasteValues', label: 'Paste Values', icon: 'paste', does: call('paste', 'values') },
  { id: 'pasteFormulas', label: 'Paste Formulas', icon: 'paste', does: call('paste', 'formulas') },
  { id: 'pasteFormatting', label: 'Paste Formatting', icon: 'painter', does: call('paste', 'formats') },
  { id: 'pasteTranspose', label: 'Paste Transpose', icon: 'paste', does: call('paste', 'transpose') },
  { id: 'pasteNoBorders', label: 'Paste No Borders', icon: 'paste', does: call('paste', 'noBorders') },
  { id: 'pasteColWidths', label: 'Paste Column Widths', icon: 'colWidth', does: call('paste', 'colWidths') },
  {
    id: 'pasteFormulasNum',
    label: 'Paste Formulas & Number Formatting',
    icon: 'paste',
    does: call('paste', 'formulasNumFmt'),
  },
  {
    id: 'pasteValuesNum',
    label: 'Paste Values & Number Formatting',
    icon: 'paste',
    does: call('paste', 'valuesNumFmt'),
  },
  {
    id: 'pasteValuesSrc',
    label: 'Paste Values & Source Formatting',
    icon: 'paste',
    does: call('paste', 'valuesSrcFmt'),
  },
  { id: 'pasteLink', label: 'Paste Link', icon: 'link', does: call('paste', 'link') },
  {
    id: 'pastePicture',
    label: 'Paste as Picture',
    icon: 'picture',
    does: call('pasteAsPicture'),
    tip: 'Paste the copied cells, or the picture on the Clipboard, as a picture.',
    keywords: 'paste picture image linked',
  },
  { id: 'pasteSpecial', label: 'Paste Special...', icon: 'paste', kbd: 'Ctrl+Shift+V', does: dialog('pasteSpecial') },
  { id: 'cut', label: 'Cut', icon: 'cut', kbd: 'Ctrl+X', does: call('cut') },
  { id: 'copy', label: 'Copy', icon: 'copy', kbd: 'Ctrl+C', does: call('copy') },
  {
    id: 'copyPicture',
    label: 'Copy as Picture...',
    icon: 'picture',
    does: call('copyAsPicture'),
    tip: 'Copy the selection to the Clipboard as a picture.',
    keywords: 'copy picture image screenshot',
  },
  {
    id: 'clipboardPane',
    label: 'Clipboard Pane',
    icon: 'paste',
    does: call('toggleClipPane'),
    on: app => app.isPaneOpen('clipboard'),
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  paste: [
    { header: 'Paste' },
    'paste',
    'pasteFormulas',
    'pasteFormulasNum',
    'pasteNoBorders',
    'pasteColWidths',
    'pasteTranspose',
    { header: 'Paste Values' },
    'pasteValues',
    'pasteValuesNum',
    'pasteValuesSrc',
    { header: 'Other Paste Options' },
    'pasteFormatting',
    'pasteLink',
    'pastePicture',
    '-',
    'pasteSpecial',
  ],
  copy: ['copy', 'copyPicture'],
}
