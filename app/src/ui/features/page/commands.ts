// Commands for sheets on paper.

import { pageSetupOf } from '../../../engine/workbook/page-setup.ts'
import type { App } from '../../app.ts'
import { esc } from '../../widgets/index.ts'
import { call, dialog } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'
import { besideCells } from '../../window/undo/index.ts'
import { MARGINS, PAPERS } from './presets.ts'

/** Turns something on paper on or off for the active sheet, also while a cell is edited. */
const togglePrinted =
  (label: string, what: 'gridlines' | 'headings') =>
  (app: App): void => {
    const { sheet } = app
    app.undo.run(label, besideCells(sheet), () => {
      const setup = pageSetupOf(sheet)
      sheet.pageSetup = { ...setup, [what]: !setup[what] }
    })
    app.pagesChanged()
    app.refreshUI()
  }

const twoLines = (name: string, detail: string): string => `<b>${name}</b><small>${esc(detail)}</small>`

export const commands: readonly CommandRow[] = [
  {
    id: 'headerFooter',
    label: 'Header & Footer',
    icon: 'headerFooter',
    does: call('insertHeaderFooter'),
    tip: 'Type a header or footer on the page. Quintabel switches to Page Layout view.',
    keywords: 'page number page numbers logo date on every page header footer',
  },
  {
    id: 'margins',
    label: 'Margins',
    icon: 'margins',
    does: menu('margins'),
    keywords: 'page margins borders of the page narrow custom',
  },
  {
    id: 'pageOrientation',
    label: 'Orientation',
    icon: 'pageOrient',
    does: menu('pageOrient'),
    keywords: 'landscape portrait landscape portrait',
  },
  {
    id: 'pageSize',
    label: 'Size',
    fullName: 'Page Size',
    icon: 'pageSize',
    does: menu('pageSize'),
    keywords: 'a3 a4 a5 b5 letter legal tabloid executive paper size',
  },
  {
    id: 'printArea',
    label: 'Print Area',
    icon: 'printArea',
    does: menu('printArea'),
    keywords: 'print selection only print part',
  },
  { id: 'setPrintArea', label: 'Set Print Area', icon: 'printArea', does: call('setPrintArea', true) },
  { id: 'clearPrintArea', label: 'Clear Print Area', icon: 'printArea', does: call('setPrintArea', false) },
  { id: 'breaks', label: 'Breaks', icon: 'breaks', does: menu('breaks'), keywords: 'page break new page' },
  {
    id: 'insertBreak',
    label: 'Insert Page Break',
    icon: 'breaks',
    does: call('pageBreak', 'insert'),
    keywords: 'new page',
  },
  { id: 'removeBreak', label: 'Remove Page Break', icon: 'breaks', does: call('pageBreak', 'remove') },
  { id: 'resetBreaks', label: 'Reset All Page Breaks', icon: 'breaks', does: call('pageBreak', 'reset') },
  {
    id: 'background',
    label: 'Background',
    icon: 'background',
    does: call('sheetBackground'),
    label2: app => (app.sheet.background ? 'Delete Background' : 'Background'),
    keywords: 'watermark picture behind',
  },
  {
    id: 'printTitles',
    label: 'Print Titles',
    icon: 'printTitles',
    does: dialog('pageSetup', 'sheet'),
    keywords: 'repeat header repeat rows heading on every page top row',
  },
  {
    id: 'pageSetup',
    label: 'Page Setup...',
    icon: 'margins',
    does: dialog('pageSetup', 'page'),
    keywords: 'fit on one page scale paper fit to page fit on one page shrink to fit scaling scale print settings',
  },
  {
    id: 'gridPrint',
    label: 'Print Gridlines',
    icon: 'gridlines',
    does: togglePrinted('Print Gridlines', 'gridlines'),
    check: true,
    on: app => app.sheet.pageSetup?.['gridlines'] === true,
    keywords: 'print lines',
  },
  {
    id: 'headPrint',
    label: 'Print Headings',
    icon: 'headings',
    does: togglePrinted('Print Headings', 'headings'),
    check: true,
    on: app => app.sheet.pageSetup?.['headings'] === true,
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  margins: [
    ...MARGINS.map(([label, margins]) => {
      const { top, bottom, left, right } = margins
      const detail = `Top ${top}" Bottom ${bottom}" Left ${left}" Right ${right}"`
      return { label, html: twoLines(label, detail), does: call('setPageSetup', { margins }) }
    }),
    '-',
    { label: 'Custom Margins...', does: dialog('pageSetup', 'margins') },
  ],
  pageOrient: {
    lines: app => {
      const { landscape } = app.pageSetup()
      return [
        { label: 'Portrait', checked: !landscape, does: call('setPageSetup', { landscape: false }) },
        { label: 'Landscape', checked: landscape, does: call('setPageSetup', { landscape: true }) },
      ]
    },
  },
  pageSize: {
    lines: app => {
      const now = app.pageSetup().paper || 'Letter'
      return [
        ...PAPERS.map(([paper, size]) => ({
          label: paper,
          html: twoLines(paper, size),
          checked: paper === now,
          does: call('setPageSetup', { paper }),
        })),
        '-',
        { label: 'More Paper Sizes...', does: dialog('pageSetup', 'page') },
      ]
    },
  },
  printArea: ['setPrintArea', 'clearPrintArea'],
  breaks: ['insertBreak', 'removeBreak', 'resetBreaks'],
}
