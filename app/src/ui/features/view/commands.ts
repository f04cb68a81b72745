// Commands that change what the window shows.

import type { App } from '../../app.ts'
import { toast } from '../../widgets/index.ts'
import { call, dialog } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'

/** Turns a setting of the active sheet's view on or off, also while a cell is edited or the sheet is protected. */
const toggleView =
  (label: string, setting: 'showGrid' | 'showHeadings') =>
  (app: App): void => {
    const { sheet } = app
    app.undo.run(label, { type: 'sheet', sheet }, () => {
      sheet[setting] = !sheet[setting]
    })
    app.refreshUI()
  }

function toggleRulers(app: App): void {
  app.options.showRuler = app.options.showRuler === false
  void app.saveSettings()
  if (app.viewMode !== 'pagelayout') toast('The rulers show in Page Layout view (View > Page Layout).')
  app.refreshUI()
}

function toggleFormulaBar(app: App): void {
  app.options.showFormulaBar = !app.options.showFormulaBar
  app.applyOptions()
  void app.saveSettings()
  app.refreshUI()
}

const isFrozen = ({ sheet }: App): boolean => sheet.freeze.rows > 0 || sheet.freeze.cols > 0

export const commands: readonly CommandRow[] = [
  {
    id: 'gridView',
    label: 'View Gridlines',
    icon: 'gridlines',
    does: toggleView('Gridlines', 'showGrid'),
    check: true,
    on: app => app.sheet.showGrid,
    keywords: 'hide gridlines show lines remove gridlines',
  },
  {
    id: 'headView',
    label: 'View Headings',
    icon: 'headings',
    does: toggleView('Headings', 'showHeadings'),
    check: true,
    on: app => app.sheet.showHeadings,
  },
  {
    id: 'viewNormal',
    label: 'Normal',
    fullName: 'Normal View',
    icon: 'normalView',
    does: call('setViewMode', 'normal'),
    on: app => app.viewMode === 'normal',
  },
  {
    id: 'viewPageBreak',
    label: 'Page Break Preview',
    icon: 'pageBreakView',
    does: call('setViewMode', 'pagebreak'),
    on: app => app.viewMode === 'pagebreak',
    keywords: 'print pages',
  },
  {
    id: 'viewPageLayout',
    label: 'Page Layout',
    icon: 'pageLayoutView',
    does: call('setViewMode', 'pagelayout'),
    on: app => app.viewMode === 'pagelayout',
    keywords: 'print view',
  },
  {
    id: 'customViews',
    label: 'Custom Views',
    icon: 'customViews',
    does: call('customViewsDialog'),
    keywords: 'save view',
  },
  {
    id: 'fullScreen',
    label: 'Full Screen',
    icon: 'fullScreen',
    does: app => void app.api.toggleFullScreen(),
    keywords: 'presentation maximize',
  },
  {
    id: 'showRuler',
    label: 'Ruler',
    icon: 'ruler',
    does: toggleRulers,
    check: true,
    on: app => app.options.showRuler !== false,
    tip: 'Show the rulers along the top and left of the pages in Page Layout view.',
  },
  {
    id: 'showGrid',
    label: 'Gridlines',
    icon: 'gridlines',
    does: app => app.ribbon.exec('gridView'),
    check: true,
    on: app => app.sheet.showGrid,
  },
  {
    id: 'showFormulaBar',
    label: 'Formula Bar',
    icon: 'formulaBar',
    does: toggleFormulaBar,
    check: true,
    on: app => app.options.showFormulaBar,
  },
  {
    id: 'showHeadings',
    label: 'Headings',
    icon: 'headings',
    does: app => app.ribbon.exec('headView'),
    check: true,
    on: app => app.sheet.showHeadings,
    keywords: 'row numbers column letters',
  },
  { id: 'zoom', label: 'Zoom', icon: 'zoom', does: dialog('zoom'), keywords: 'magnify bigger smaller view percent' },
  { id: 'zoom100', label: '100%', icon: 'zoom100', does: call('setZoom', 100) },
  { id: 'zoomSel', label: 'Zoom to Selection', icon: 'zoomSel', does: call('zoomToSelection') },
  {
    id: 'freezeMenu',
    label: 'Freeze Panes',
    fullName: 'Freeze Panes Menu',
    icon: 'freeze',
    does: menu('freezeMenu'),
    keywords: 'lock top row keep header visible fix fixed row sticky pin scroll',
  },
  {
    id: 'freezePanes',
    label: 'Freeze Panes',
    icon: 'freeze',
    does: call('freeze', 'panes'),
    label2: app => (isFrozen(app) ? 'Unfreeze Panes' : 'Freeze Panes'),
    keywords: 'keep header visible fix rows',
  },
  {
    id: 'freezeRow',
    label: 'Freeze Top Row',
    icon: 'freeze',
    does: call('freeze', 'row'),
    keywords: 'lock header keep header visible first row fixed keep headings visible',
  },
  {
    id: 'freezeCol',
    label: 'Freeze First Column',
    icon: 'freeze',
    does: call('freeze', 'col'),
    keywords: 'lock column keep column visible fixed',
  },
  { id: 'unfreeze', label: 'Unfreeze Panes', icon: 'freeze', does: call('freeze', 'unfreeze') },
  {
    id: 'split',
    label: 'Split',
    icon: 'split',
    does: call('toggleSplit'),
    on: app => app.sheet.split !== undefined,
    keywords: 'two panes split window',
  },
  {
    id: 'ribbonToggle',
    label: 'Collapse the Ribbon',
    icon: 'chevDown',
    kbd: 'Ctrl+F1',
    does: app => app.ribbon.toggleCollapsed(),
    keywords: 'hide ribbon show ribbon minimize toolbar',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  freezeMenu: ['freezePanes', 'freezeRow', 'freezeCol'],
}
