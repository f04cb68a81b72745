import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../engine/index.ts'
import { headlessApp, memoryHost } from './testing/headless.ts'

test('a new book is named by the number that its window was given', () => {
  const names = ['3', undefined, '0', 'x'].map(book => headlessApp(memoryHost(), { book }).fileName)
  assert.deepEqual(names, ['Book3', 'Book1', 'Book1', 'Book1'])
})

test('fonts to measure texts with', () => {
  const app = headlessApp()
  assert.equal(
    app.cssFont({ bold: true, size: 12, font: 'Arial' }),
    '700 16px "Arial", Carlito, "Segoe UI", sans-serif',
  )
  assert.match(app.cssFont({ italic: true }), /^italic 14\.666\d+px "Calibri"/)
  const kinds: [font: string, kind: string][] = [
    ['Courier New', 'monospace'],
    ['DejaVu Sans Mono', 'monospace'],
    ['Times New Roman', 'serif'],
    ['Century Schoolbook', 'serif'],
    ['MS Sans Serif', 'sans-serif'],
    ['Century Gothic', 'sans-serif'],
    ['Monotype Corsiva', 'sans-serif'],
  ]
  for (const [font, kind] of kinds) assert.match(app.cssFont({ font }), new RegExp(`[ "],? ${kind}$`), font)
})

test('a title over several merged cells is selected whole when its workbook opens', () => {
  const app = headlessApp()
  const wb = new Workbook()
  const title = { r1: 0, c1: 0, r2: 0, c2: 3 }
  wb.sheets[0]!.merges = [title]
  app.setWorkbook(wb)
  assert.deepEqual(app.sel.ranges, [title])
})

test('a workbook shows the sheet that was asked for, else the one it was saved on', () => {
  const app = headlessApp()
  const wb = new Workbook()
  const [, second, third] = [wb.sheets[0], wb.addSheet(), wb.addSheet()]
  wb.activeIndex = 2
  app.setWorkbook(wb)
  assert.equal(app.sheet, third)
  app.setWorkbook(wb, second!.uid)
  assert.equal(app.sheet, second)
  const { version } = app
  wb.setInput(second!, 0, 0, '1')
  assert.ok(app.version > version)
})

test('a chart is moved to the cell under its corner, hidden rows and all, as one step', () => {
  const app = headlessApp()
  const { sheet } = app
  sheet.charts.push({ id: 'c', type: 'line', anchor: { r: 1, c: 1, dx: 4, dy: 5 }, w: 100, h: 50, series: [] })
  sheet.hiddenRows.add(3, 4)
  sheet.colWidths.set(2, 100)
  app.moveChart('c', 70, 60, 120.4, 60, 'Move Chart')
  const [chart] = sheet.charts
  assert.deepEqual([chart!.anchor, chart!.w], [{ r: 6, c: 2, dx: 10, dy: 5 }, 120])
  app.moveChart('gone', 1, 1, 1, 1, 'Move Chart')
  app.moveChart('c', -999, -999, 120, 60, 'Move Chart')
  assert.deepEqual(sheet.charts[0]!.anchor, { r: 0, c: 0, dx: 0, dy: 0 })
  app.doUndo()
  app.doUndo()
  assert.deepEqual([sheet.charts[0]!.anchor.r, app.undo.undos.length], [1, 0])
})
