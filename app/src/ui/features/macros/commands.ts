// Commands for macros, controls and forms.

import { isControlObject } from '../../../engine/drawing/controls.ts'
import type { App } from '../../app.ts'
import { call } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'

function toggleDesignMode(app: App): void {
  app.designMode = !app.designMode
  // The next press on a control uses it.
  if (!app.designMode) app.selectObjs([])
  app.refreshUI()
}

/** The code of the selected control that runs events, else of the sheet. */
function viewCode(app: App): void {
  const [o, other] = app.selectedObjs()
  if (o && !other && isControlObject(o) && o.control.activeX) void app.viewControlCode(o)
  else void app.viewCodeForSheet()
}

export const commands: readonly CommandRow[] = [
  {
    id: 'viewMacros',
    label: 'View Macros',
    icon: 'macros',
    kbd: 'Alt+F8',
    does: call('macrosDialog'),
    keywords: 'macro vba run macros',
  },
  {
    id: 'recordMacro',
    label: 'Record Macro',
    icon: 'record',
    does: call('toggleRecording'),
    on: app => app.recorder !== null,
    label2: app => (app.recorder ? 'Stop Recording' : 'Record Macro'),
    keywords: 'macro record recorder stop recording',
  },
  {
    id: 'relRefs',
    label: 'Use Relative References',
    icon: 'relRef',
    does: call('toggleRelRefs'),
    on: app => app.recRelative,
  },
  {
    id: 'vba',
    label: 'Visual Basic',
    icon: 'vba',
    kbd: 'Alt+F11',
    does: call('openVbe'),
    keywords: 'vba visual basic editor code macro',
  },
  { id: 'devMacros', label: 'Macros', icon: 'macros', kbd: 'Alt+F8', does: call('macrosDialog') },
  {
    id: 'macroSecurity',
    label: 'Macro Security',
    icon: 'security',
    does: call('macroSecurityDialog'),
    keywords: 'trust center macro settings security enable',
  },
  {
    id: 'insertControls',
    label: 'Insert',
    fullName: 'Insert Form Control',
    icon: 'insertCtrl',
    does: menu('insertControls'),
    tip: 'Insert a button that runs a macro.',
    keywords:
      'form control check box checkbox option button list box combo box scroll bar spin button tick box checkbox',
  },
  {
    id: 'insertButton',
    label: 'Button (Form Control)',
    icon: 'button',
    does: call('insertButtonMode'),
    keywords: 'button form control macro',
  },
  {
    id: 'designMode',
    label: 'Design Mode',
    icon: 'designMode',
    does: toggleDesignMode,
    on: app => app.designMode,
    tip: 'While on, clicking a button selects it instead of running its macro.',
  },
  {
    id: 'devProps',
    label: 'Properties',
    fullName: 'Control Properties',
    icon: 'properties',
    does: call('devPropsDialog'),
    tip: 'Properties of the selected button or shape, or of the sheet (code name, ScrollArea, very hidden).',
    keywords: 'properties control sheet scrollarea code name very hidden',
  },
  { id: 'viewCode', label: 'View Code', icon: 'viewCode', does: viewCode },
  {
    id: 'runDialog',
    label: 'Run Dialog',
    icon: 'runDialog',
    does: call('runDialog'),
    tip: "Show one of the workbook's UserForms.",
    keywords: 'userform dialog run form',
  },
  {
    id: 'docPanel',
    label: 'Document Panel',
    icon: 'info',
    does: call('toggleDocPanel'),
    on: app => app.isPaneOpen('document'),
    tip: "Show the workbook's properties (author, title, subject, keywords...) above the sheet.",
    keywords: 'document panel properties author title subject keywords',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  insertControls: { lines: app => app.controlsMenu() },
}
