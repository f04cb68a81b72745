import assert from 'node:assert/strict'
import { test } from 'node:test'
import { growsEvenly } from '../../../../bench/measure.ts'
import { KEY } from '../core/index.ts'
import { formatValue } from '../format/index.ts'
import { Workbook } from '../index.ts'
import { vbaFromData, vbaToData, type WorkbookData } from './record.ts'
import type { Sheet } from './sheet.ts'
import { EMPTY_STYLE } from './style.ts'

/** What comes back from a file: the record as text and read again. */
const reopened = (wb: Workbook): Workbook => Workbook.deserialize(JSON.parse(JSON.stringify(wb.serialize())))

const TYPED = [
  '42',
  '00123',
  '-1.5e3',
  '1e400',
  '1,234.50',
  '(12)',
  '$5',
  '12.5%',
  '5 %',
  '.5',
  '12.',
  '9:30',
  '1:30 PM',
  '36:00',
  '3/14',
  'Mar 14 10:30',
  '3/14/2024',
  '2024-03-14',
  '14-Mar-95',
  'Jan 2024',
  'TRUE',
  'false',
  '#N/A',
  '#SPILL!',
  '#gone!',
  'word',
  ' word ',
  ' ',
  "'",
  "''",
  "'123",
  "''123",
  "'=A1",
  "''=A1",
  "'TRUE",
  '=',
  '=A1',
  '=1+1',
  '=SUM(A1:A3)&"x"',
  '=1/0',
  '+5',
  '+',
  '-',
  '@x',
  'constructor',
  '__proto__',
  'line\nbreak',
  '0x1F',
  'Infinity',
  '😀',
  '0',
  '-0',
]

test('whatever is typed under whatever format reads back as the same value, style and formula', () => {
  const formats = [undefined, 'General', '@', '0%']
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  let r = 0
  const place = (typed: string, before: string | undefined, after: string | undefined) => {
    if (before) wb.setStyle(sheet, r, 1, { numFmt: before })
    wb.setInput(sheet, r, 1, typed, { recalc: false })
    if (after) wb.setStyle(sheet, r, 1, { numFmt: after })
    r++
  }
  for (const typed of TYPED) for (const before of formats) for (const after of formats) place(typed, before, after)
  const values = ['123', "'", "'=A1", '=A1', 'TRUE', ' ', '1/2', 0.1, 1e21, 5e-7, true, null]
  for (const value of values) {
    for (const numFmt of formats) {
      if (numFmt) wb.setStyle(sheet, r, 1, { numFmt })
      wb.setValue(sheet, r++, 1, value, { recalc: false })
    }
  }
  wb.recalc()
  const again = reopened(wb).sheets[0]!
  assert.equal(again.cells.size, sheet.cells.size)
  for (const cell of sheet.cells.values()) {
    const loaded = again.getCell(cell.r, cell.c)!
    const what = JSON.stringify([cell.input, cell.style?.numFmt])
    assert.equal(loaded.input, cell.input, what)
    assert.equal(loaded.isFormula, cell.isFormula, what)
    assert.deepEqual(again.getValue(cell.r, cell.c), sheet.getValue(cell.r, cell.c), what)
    assert.equal(loaded.style, cell.style, what)
  }
})

test('a workbook is the same after it was saved and opened', () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets as [Sheet]
  const data = wb.addSheet('Data')
  wb.setInput(sheet, 0, 0, '=Rate*Data!B2')
  wb.setInput(data, 1, 1, '20')
  wb.defineName('Rate', '0.05')
  wb.defineName('Rate', '0.5', sheet, 'for this sheet')
  wb.setStyle(sheet, 1, 0, { bold: true })
  wb.setStyle(sheet, 2, 0, { italic: true })
  sheet.colStyles.set(1, wb.sheets[0]!.getStyle(1, 0))
  sheet.colStyles.set(2, sheet.getStyle(2, 0))
  wb.setStyle(sheet, 5, 2, { italic: null })
  sheet.rowHeights.set(3, 33)
  sheet.hiddenRows.add(7)
  sheet.merges = [{ r1: 0, c1: 4, r2: 1, c2: 5 }]
  sheet.freeze = { rows: 1, cols: 0 }
  sheet.comments.set(KEY(2, 2), { text: 'note', author: 'Ada', shown: true })
  sheet.links.set(KEY(1, 1), '#Data!A1')
  sheet.split = { h: 0, w: 0, top: 0, left: 0 }
  sheet.scenarios = [{ name: 'best', cells: [{ r: 0, c: 0, v: true }], comment: '' }]
  wb.addTable(data, { r1: 0, c1: 0, r2: 3, c2: 1 })
  wb.activeIndex = 1
  wb.props.watches = [{ s: data.uid, r: 1, c: 1 }]

  const record = wb.serialize()
  assert.deepEqual(record.sheets[0]!.styles, [{ bold: true }, { italic: true }, {}])
  assert.deepEqual(record.sheets[0]!.cells.at(1), [1, 0, null, 0])
  assert.ok(!('split' in record.sheets[0]!) && !('tables' in record.sheets[0]!) && !('queries' in record))
  const again = reopened(wb)
  assert.deepEqual(again.serialize(), record)
  assert.equal(again.sheets[0]!.getValue(0, 0), 10)
  assert.equal(again.sheets[0]!.getCell(5, 2)?.style, EMPTY_STYLE)
  assert.equal(again.getName('rate', again.sheets[0])?.comment, 'for this sheet')

  // A record is a picture of its moment.
  const before = JSON.stringify(record)
  sheet.merges[0]!.r2 = 9
  data.tables[0]!.columns[0]!.name = 'changed'
  wb.props.title = 'changed'
  again.sheets[0]!.comments.get(KEY(2, 2))!.text = 'changed'
  assert.equal(JSON.stringify(record), before)
})

test('saved results are taken where they still hold', () => {
  const cells = (value: number | null | undefined): WorkbookData['sheets'][0]['cells'] => [
    [0, 0, '=1+1', -1, value],
    [1, 0, '=A1*2', -1, 100],
    [2, 0, '=A5', -1, 50],
    [3, 0, '00123', -1, '00123'],
    [4, 0, '45000', 0, 45000],
  ]
  const load = (value: number | null | undefined, useCached: boolean) =>
    Workbook.deserialize({ sheets: [{ name: 'A', cells: cells(value), styles: [{ numFmt: '@' }] }], useCached })
      .sheets[0]!
  const column = (sheet: Sheet) => [0, 1, 2, 3, 4].map(r => sheet.getValue(r, 0))
  assert.deepEqual(column(load(7, true)), [7, 100, 50, '00123', '45000'])
  assert.deepEqual(column(load(undefined, true)), [2, 4, 50, '00123', '45000'])
  assert.deepEqual(column(load(null, true)), [2, 4, 50, '00123', '45000'])
  assert.deepEqual(column(load(7, false)), [2, 4, '45000', '00123', '45000'])
  assert.deepEqual(column(reopened(load(7, false).wb).sheets[0]!), [2, 4, '45000', '00123', '45000'])
})

test('values stay what they were, however their texts are read later on', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setStyle(sheet, 0, 0, { numFmt: '# ?/?' })
  wb.setInput(sheet, 0, 0, '3/8')
  wb.setStyle(sheet, 0, 0, { numFmt: 'General' })
  wb.setValue(sheet, 1, 0, 12345678901234568)
  wb.setInput(sheet, 2, 0, '340123450000000018')
  wb.setInput(sheet, 3, 0, '5/6/56', { keepText: true })
  const values = [0.375, 12345678901234568, '340123450000000018', sheet.getValue(3, 0)]
  assert.deepEqual(
    [0, 1, 2, 3].map(r => reopened(wb).sheets[0]!.getValue(r, 0)),
    values,
  )
  const record = wb.serialize()
  record.sheets[0]!.cells[3]![2] = '5/6/1856'
  assert.equal(Workbook.deserialize(record).sheets[0]!.getValue(3, 0), values[3])
})

test('files from before a way of typing gave a number keep its texts, and their century', () => {
  const typed = ['9 AM', '5 3/8', '€5', '3/2027', '12/31/30', '31-Dec-30', '5:30 PM', '38:30', '1e-30', '3/14/2024']
  const cells = typed.map((text, r): [number, number, string, number] => [r, 0, text, -1])
  const wb = Workbook.deserialize({ app: 'Quintabel', version: 1, sheets: [{ name: 'A', cells }] })
  const expected = ['9 AM', '5 3/8', '€5', '3/2027', 11_323, 11_323, 17.5 / 24, 38.5 / 24, 1e-30, 45_365]
  for (const each of [wb, reopened(wb)]) {
    assert.deepEqual(
      typed.map((_, r) => each.sheets[0]!.getValue(r, 0)),
      expected,
    )
  }
})

test('damaged records load as far as they make sense', () => {
  const deep: { [field: string]: unknown } = {}
  let inner = deep
  for (let i = 0; i < 100_000; i++) inner = inner.a = {} as { [field: string]: unknown }
  const junk = JSON.parse(`{
    "app": 5, "active": 99, "theme": {"colors": 1}, "calcMode": "constructor", "iterative": null, "props": [], "vba": {"modules": 3},
    "names": [null, {"name": "constructor", "formula": "5"}, {"name": "Bad", "formula": "1+"}, {"name": "Lost", "formula": "1", "sheet": "Gone"}],
    "sheets": [
      {"name": "constructor", "uid": "x", "styles": [{"color": "red;}", "bold": true, "borders": 5}, null, "__proto__"],
       "asTyped": {}, "cells": [null, 7, [9, 9, null, "length"], [9, 8, "x", "map"], [], [-1, 0, "a", 0], [0, 16384, "a", 0], [1048576, 0, "a"], [0.5, 0, "a"], ["0", 0, "a"],
                 [0, 0, "=constructor", 0], [1, 0, "=SUM(", 9], [2, 0, 12, -1], [3, 0, {"a": 1}, 1], [4, 0, "kept"], [4, 0, "=1+1", "0"]],
       "merges": [{"r1": 5, "c1": 0, "r2": 1, "c2": 0}, {"r1": 0, "c1": 0, "r2": 1, "c2": 99999}, 3], "freeze": "top", "zoom": 0,
       "defaultColW": 0, "defaultRowH": 0.0001, "colWidths": {"0": 5}, "rowHeights": [[0, "tall"], [1, 30]], "split": {"h": 0, "w": 0},
       "tables": [{"name": "T", "r1": 0, "c1": 0, "r2": 2, "c2": 1, "columns": [{"name": "a"}, {"name": "A"}]}, {}], "charts": [{"id": 1}, null], "pivots": [{"anchor": {"r": 0, "c": 5}, "src": {"table": 5}}],
       "condFormats": [{"type": "formula"}, {"type": "iconSet", "ranges": [{"r1": 0, "c1": 0, "r2": 1, "c2": 0}], "thresholds": [{"type": "num", "val": {}}]}],
       "filter": {"r1": 0, "c1": 0, "r2": 3, "c2": 0, "criteria": {"0": {"values": 5}}}, "objects": [{"kind": "slicer", "anchor": {"r": 0, "c": 0}, "src": null}], "comments": [[5]], "view": 3, "background": {"src": 5}},
      {"name": "Constructor", "uid": 1e300, "cells": []}
    ]}`)
  junk.sheets[0].pageSetup = deep
  const wb = Workbook.deserialize(junk)
  const sheet = wb.sheets[0]!
  assert.deepEqual(
    wb.sheets.map(s => s.name),
    ['constructor', 'Sheet2'],
  )
  assert.deepEqual([...wb.names.keys()], ['constructor'])
  assert.deepEqual(
    [0, 1, 2, 3, 4].map(r => sheet.getValue(r, 0)),
    [5, '=SUM(', 12, null, 2],
  )
  assert.deepEqual(sheet.getStyle(0, 0), { bold: true })
  assert.deepEqual([sheet.merges, sheet.zoom, sheet.defaultColW, sheet.defaultRowH], [[], 100, 64, 20])
  assert.deepEqual([...sheet.rowHeights], [[1, 30]])
  assert.deepEqual([sheet.condFormats, sheet.objects, sheet.pivots, sheet.filter?.criteria], [[], [], [], {}])
  assert.deepEqual(
    sheet.tables.map(t => t.columns.map(column => column.name)),
    [['a', 'A2']],
  )
  assert.equal(wb.activeIndex, 0)
  JSON.stringify(wb.serialize())

  assert.equal(Workbook.deserialize({ sheets: [] }).sheets.length, 1)
  for (const broken of ['{}', '[]', 'null', '{"sheets": {}}', '{"sheets": [{"name": "A"}]}', '{"sheets": [null]}']) {
    assert.throws(() => Workbook.deserialize(JSON.parse(broken)), /damaged/)
  }
})

/** A workbook from a record with that many areas that overlap, and others. */
function crowded(many: number): Workbook {
  const stairs = Array.from({ length: many }, (_, i) => ({ r1: i, c1: i % 9, r2: i + 12_000, c2: (i % 9) + 2 }))
  const apart = stairs.map((_, i) => ({ r1: i * 2, c1: 20, r2: i * 2 + 1, c2: 30 }))
  const tables = stairs.map((area, i) => ({ ...area, name: `T${i}`, columns: [] }))
  const styles = [{ numFmt: '[>5]0;'.repeat(10 * many) }]
  const wb = Workbook.deserialize({
    sheets: [
      { name: 'A', zoom: 1e9, cells: [[0, 0, '7', 0]], styles, merges: [...stairs, ...apart], tables: tables as [] },
    ],
  })
  wb.insertRows(wb.sheets[0]!, 0, 1)
  return wb
}

test('records that are made to hold a window up load at once', () => {
  assert.ok(growsEvenly(crowded, 32_000))
  const many = 20_000
  const sheet = crowded(many).sheets[0]!
  assert.equal(formatValue(sheet.getValue(1, 0), sheet.getStyle(1, 0).numFmt).text, '7')
  assert.equal(sheet.zoom, 400)
  // Of areas that overlap, the upper one stays.
  assert.deepEqual([sheet.merges[0], sheet.merges.length], [{ r1: 1, c1: 0, r2: 12_001, c2: 2 }, many + 6])
  assert.deepEqual([sheet.tables[0]!.name, sheet.tables.length], ['T0', 6])
})

test('macro bytes stay in the window and travel only with files', () => {
  const raw = Uint8Array.of(1, 2, 3)
  const module = {
    name: 'Module1',
    kind: 'std' as const,
    code: 'x = 1',
    header: [],
    procAttrs: {},
    stream: 'Module1',
    doc: '',
    readOnly: false,
    private: false,
  }
  const project = { name: 'Macros', id: null, locked: false, dirty: false, modules: [module], raw }
  const snapshot = JSON.parse(JSON.stringify(vbaToData(project)))
  assert.ok(!JSON.stringify(snapshot).includes('AQID'))
  assert.deepEqual([vbaFromData(snapshot)?.raw, vbaFromData(snapshot)?.dirty], [raw, false])
  assert.equal(vbaToData(project).rawKey, snapshot.rawKey)
  // In another window the same number may belong to another project.
  const elsewhere = { ...snapshot, rawWindow: 5 }
  assert.deepEqual([vbaFromData(elsewhere)?.raw, vbaFromData(elsewhere)?.dirty], [null, true])
  const file = { ...vbaToData(project, true), rawWindow: 5 }
  assert.deepEqual([vbaFromData(file)?.raw, vbaFromData(file)?.dirty], [raw, false])
  assert.deepEqual(
    [vbaFromData({ ...file, rawB64: '%' })?.raw, vbaFromData({}), vbaFromData(undefined)],
    [null, null, null],
  )
})

test('a picture that several objects show is saved once', () => {
  const wb = new Workbook()
  const logo = `data:image/png;base64,${'A'.repeat(5000)}`
  const other = `data:image/png;base64,${'B'.repeat(5000)}`
  const anchor = { r: 0, c: 0, dx: 0, dy: 0 }
  const packed = { data: 'C'.repeat(5000), method: 0, crc: 0, size: 0 }
  const picture = (id: string, src: string) => {
    const rels = [{ id: 'r1', type: 'image', part: { path: 'xl/media/image1.png', type: 'image/png', packed } }]
    const kept = { element: { xml: '', rels }, said: '', w: 9, h: 9 }
    return { id, kind: 'pic', anchor, w: 9, h: 9, src, kept: structuredClone(kept) }
  }
  for (const sheet of [wb.sheets[0]!, wb.addSheet('More')]) {
    sheet.objects = [picture('a', logo), { id: 'g', kind: 'group', anchor, children: [picture('b', logo)] }]
  }
  wb.sheets[0]!.objects.push(picture('c', other))
  const text = JSON.stringify(wb.serialize())
  assert.equal(text.split('A'.repeat(5000)).length, 2)
  assert.equal(text.split(packed.data).length, 2, 'nor is what is kept of its file')
  const back = Workbook.deserialize(JSON.parse(text))
  assert.deepEqual(
    back.sheets.map(({ objects }) => objects),
    wb.sheets.map(({ objects }) => objects),
  )
  assert.equal(wb.sheets[0]!.objects[0]!.src, logo)
})
