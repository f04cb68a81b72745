// Commands that protect, label and share workbooks.

import { isStructureProtected } from '../../../engine/edit/obstacles.ts'
import type { App } from '../../app.ts'
import { call, dialog } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'

function protectSheet({ sheet, dialogs }: App): void {
  if (sheet.protection) dialogs.unprotectSheet()
  else dialogs.protectSheet()
}

const isLocked = (app: App): boolean => app.activeStyle().locked !== false

/** The active cell says for the whole selection whether cells are locked or unlocked. */
function toggleLock(app: App): void {
  if (app.sheet.protection) {
    app.protectedWarning()
    return
  }
  app.applyStyle({ locked: isLocked(app) ? false : null }, 'Lock Cell')
}

function isSharingProtected({ wb }: App): boolean {
  const track: unknown = wb.props['track']
  return typeof track === 'object' && track !== null && Boolean(Reflect.get(track, 'protect'))
}

export const commands: readonly CommandRow[] = [
  {
    id: 'protectSheet',
    label: 'Protect Sheet...',
    icon: 'protectSheet',
    does: protectSheet,
    label2: app => (app.sheet.protection ? 'Unprotect Sheet...' : 'Protect Sheet...'),
    keywords: 'unprotect protection password lock sheet read only',
  },
  {
    id: 'lockCell',
    label: 'Lock Cell',
    icon: 'protectSheet',
    does: toggleLock,
    on: isLocked,
    keywords: 'lock cells unlock unlocked locked',
  },
  {
    id: 'sensitivity',
    label: 'Sensitivity',
    icon: 'sensitivity',
    does: menu('sensitivityMenu'),
    tip: 'Label this workbook Public, General, Confidential or Highly Confidential. The label is saved with the file and can mark printed pages.',
    keywords: 'sensitivity label confidential public general classification protect privacy',
  },
  {
    id: 'protectWorkbook',
    label: 'Protect Workbook',
    icon: 'protectWorkbook',
    does: dialog('protectWorkbook'),
    on: app => isStructureProtected(app.wb),
    keywords: 'password unprotect structure sheets',
  },
  {
    id: 'allowEdit',
    label: 'Allow Edit Ranges',
    icon: 'allowEdit',
    does: call('allowEditRanges'),
    tip: 'Choose cells people can still edit when the sheet is protected.',
    keywords: 'allow edit ranges protect unlock',
  },
  {
    id: 'trackChanges',
    label: 'Track Changes (Legacy)',
    icon: 'trackChanges',
    does: app => app.trackChangesMenu(app.ribbon.lastAnchor),
    on: app => app.tracking(),
    tip: 'Keep track of who changed which cell, then accept or reject the changes.',
    keywords: 'track changes highlight accept reject legacy history who changed',
  },
  {
    id: 'shareWorkbook',
    label: 'Share Workbook (Legacy)',
    icon: 'share',
    does: call('shareWorkbookDialog'),
    on: app => app.wb.props['shared'] === true,
    keywords: 'share workbook legacy shared',
  },
  {
    id: 'protectShare',
    label: 'Protect and Share Workbook (Legacy)',
    icon: 'protectShare',
    does: call('protectShareDialog'),
    label2: app =>
      isSharingProtected(app) ? 'Unprotect Shared Workbook (Legacy)' : 'Protect and Share Workbook (Legacy)',
    keywords: 'protect share workbook legacy password',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  sensitivityMenu: { lines: app => app.sensitivityMenuItems() },
}
