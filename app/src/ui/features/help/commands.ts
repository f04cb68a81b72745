// Commands that help and inform.

import { byId } from '../../widgets/index.ts'
import { call, dialog, fileView } from '../../window/calls.ts'
import type { CommandRow } from '../../window/commands.ts'

export const commands: readonly CommandRow[] = [
  { id: 'help', label: 'Help', icon: 'help', kbd: 'F1', does: dialog('help'), keywords: 'f1 manual guide' },
  {
    id: 'tellMe',
    label: 'Tell Me What You Want to Do',
    icon: 'tellMe',
    kbd: 'Alt+Q',
    does: () => byId('tellMeInput').focus(),
  },
  {
    id: 'training',
    label: 'Learn',
    icon: 'training',
    does: { of: 'learn', name: 'toggle', args: [] },
    keywords: 'tutorial lessons training help video how to learn',
  },
  {
    id: 'contactSupport',
    label: 'Contact Support',
    icon: 'contact',
    does: dialog('contactSupport'),
    keywords: 'email support help question problem contact',
  },
  {
    id: 'terms',
    label: 'Terms of Use',
    icon: 'properties',
    does: dialog('legal', 'terms'),
    keywords: 'terms of use license agreement legal eula',
  },
  {
    id: 'privacy',
    label: 'Privacy Policy',
    icon: 'protectSheet',
    does: dialog('legal', 'privacy'),
    keywords: 'privacy policy data online tracking legal',
  },
  { id: 'feedback', label: 'Feedback', icon: 'feedback', does: fileView('feedback') },
  { id: 'about', label: 'About Quintabel', icon: 'info', does: dialog('about'), keywords: 'version' },
  {
    id: 'checkUpdates',
    label: 'Check for Updates',
    icon: 'refresh',
    does: call('checkForUpdates'),
    keywords: 'update version upgrade',
  },
  {
    id: 'shortcuts',
    label: 'Keyboard Shortcuts',
    icon: 'keyboard',
    does: dialog('help', 'keys'),
    keywords: 'hotkeys keys keyboard',
  },
]
