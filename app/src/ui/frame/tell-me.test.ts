import assert from 'node:assert/strict'
import { test } from 'node:test'
import { headlessApp } from '../testing/headless.ts'
import { nameOf } from './ribbon/registry.ts'
import { commandsFor } from './tell-me.ts'

/** What people type, and the command that they mean. */
const MEANT: { readonly [id: string]: string } = {
  newComment: 'comment, comments, add a comment',
  link: 'hyperlink, link, web address',
  insertSheet: 'sheet, new sheet',
  cfMenu: 'duplicates, highlight duplicates, top 10',
  filePrint: 'print preview, print',
  exportPdf: 'save as pdf',
  undo: 'undo, go back',
  fillColor: 'color, colour, color cells',
  autofitCols: '####, ########',
  errorCheck: '#VALUE!, #name?, #DIV/0!',
  fileNew: 'new workbook',
  fileTemplates: 'template, templates',
  headerFooter: 'page number, footer',
  pageSetup: 'fit to page',
  pageSize: 'a4',
  printTitles: 'repeat header',
  lockCell: 'lock cells',
  painter: 'copy format',
  options: 'dark, settings, default font',
  protectSheet: 'unprotect, protect, protection',
  dataValidation: 'data validation, dropdown, validation',
  chartElements: 'legend, chart title',
  chartTrendline: 'trendline',
  objSize: 'same size',
  freezePanes: 'freeze, how do I freeze panes?',
  freezeRow: 'keep headings visible',
  clearContents: 'clear',
  clearFilter: 'clear filter',
  deleteRows: 'delete rows, remove a row',
  clearComments: 'delete note, remove notes',
  clearLinks: 'remove hyperlink',
  borders: 'borders, border',
  noBorder: 'remove borders, no border',
  outsideBorders: 'outside borders, frame',
  removeDup: 'remove duplicates',
  insertFunction: 'vlookup, formula, median, stdev.s',
  chartColumn: 'stacked column, clustered bar',
  replace: 'find and replace, search and replace',
  alignCenter: 'centre',
  showAllNotes: 'show all notes',
  showFormulas: 'show formulas',
  recCharts: 'chart, add a chart, new chart',
  pictures: 'add a picture',
  sortAZ: 'sort a-z, sort smallest to largest, sort oldest to newest',
  sortZA: 'sort largest to smallest, sort newest to oldest, descending',
  textToCols: 'split names, split first and last name, convert text to number',
  pasteTranspose: 'swap rows and columns',
  fncatText: 'uppercase, join text',
  sideBySide: 'compare two sheets',
  fileSaveAs: 'save as excel',
}

test('search finds first what people mean', () => {
  const app = headlessApp()
  for (const [id, texts] of Object.entries(MEANT)) {
    for (const text of texts.split(', ')) assert.equal(commandsFor(app, text)[0]?.id, id, text)
  }
})

test('commands that clear something are offered to those who ask for it', () => {
  const app = headlessApp()
  const offered = (text: string): string[] =>
    commandsFor(app, text)
      .map(nameOf)
      .filter(name => /clear|delete|remove/i.test(name))
  for (const text of ['comment', 'hyperlink', 'sheet', 'contents', 'arrows', 'links', 'formats', 'rules']) {
    assert.deepEqual(offered(text), [], text)
  }
  assert.deepEqual(offered('remove arrows'), ['Remove Arrows'])
})

test('no two commands have the same name in lists', () => {
  const names = headlessApp()
    .ribbon.commandList()
    .map(({ label }) => label)
  assert.deepEqual(
    names.filter((name, i) => names.indexOf(name) !== i),
    [],
  )
})
