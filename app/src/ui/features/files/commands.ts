// Commands on files, and the program's options.
import { call, dialog, fileView } from '../../window/calls.ts'
import type { CommandRow } from '../../window/commands.ts'

export const commands: readonly CommandRow[] = [
  { id: 'fileNew', label: 'New', icon: 'newDoc', kbd: 'Ctrl+N', does: call('newWorkbook') },
  { id: 'fileOpen', label: 'Open', icon: 'open', kbd: 'Ctrl+O', does: call('open') },
  { id: 'fileSave', label: 'Save', icon: 'save', kbd: 'Ctrl+S', does: call('save') },
  { id: 'fileSaveAs', label: 'Save As', icon: 'saveAs', kbd: 'F12', does: call('saveAs') },
  { id: 'filePrint', label: 'Print', icon: 'print', kbd: 'Ctrl+P', does: fileView('print'), backstage: true },
  {
    id: 'exportPdf',
    label: 'Create PDF',
    icon: 'export',
    does: call('saveAs', '.pdf'),
  },
  { id: 'options', label: 'Options', icon: 'options', does: dialog('options'), backstage: true },
]
