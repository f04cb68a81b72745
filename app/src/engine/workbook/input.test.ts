import assert from 'node:assert/strict'
import { test } from 'node:test'
import { dateToSerial } from '../core/index.ts'
import { ERR, Workbook } from '../index.ts'
import type { CellValue } from '../types.ts'
import { nameFormulaAt, nameFormulaFrom } from './names.ts'
import { pivotOf } from './pivot-records.ts'
import type { Sheet } from './sheet.ts'
import { EMPTY_STYLE, internStyle, mergeStyle } from './style.ts'

test('typing gives a value, an input and the number format it suggests', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  sheet.rowStyles.set(1, internStyle({ bold: true })!)
  wb.setInput(sheet, 0, 0, '5%')
  wb.setInput(sheet, 1, 0, '5%')
  wb.setStyle(sheet, 2, 0, { numFmt: '0.00' })
  wb.setInput(sheet, 2, 0, '5%')
  wb.setInput(sheet, 3, 0, '5%', { keepFormat: true })
  assert.deepEqual(
    [0, 1, 2, 3].map(r => sheet.getStyle(r, 0)),
    [{ numFmt: '0%' }, { bold: true, numFmt: '0%' }, { numFmt: '0.00' }, {}],
  )
  assert.deepEqual(
    [0, 1, 2, 3].map(r => sheet.getValue(r, 0)),
    [0.05, 0.05, 0.05, 0.05],
  )
})

test('a cell shows the currency, the hours and the amounts that were typed', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const cases: [own: string, typed: string, shown: string][] = [
    ['$#,##0.00', '€12.50', '€#,##0.00'],
    ['€#,##0.0', '€12.50', '€#,##0.0'],
    ['[$€-407] #,##0', '12 €', '[$€-407] #,##0'],
    ['$#,##0.00', '12.50', '$#,##0.00'],
    ['0.0', '€12.50', '0.0'],
    ['h:mm', '38:30', '[h]:mm'],
    ['h:mm AM/PM', '8:30', 'h:mm AM/PM'],
    ['[h]:mm:ss', '38:30', '[h]:mm:ss'],
    // Below 0:41:00, 41:00 would look like minutes.
    ['h:mm:ss', '41:00', '[h]:mm:ss'],
    ['h:mm', '38:30:15', '[h]:mm:ss'],
    ['h:mm', '0:03:45', 'h:mm:ss'],
    ['[h]:mm', '0:03:45', '[h]:mm:ss'],
    ['h:mm AM/PM', '8:30:15 AM', 'h:mm:ss AM/PM'],
    // So it stands in the formula bar.
    ['h:mm AM/PM', '8:30:00 AM', 'h:mm AM/PM'],
    // Minutes and seconds alone are 0:42:15; 42:15 would be 15:00, and 1:02:11 be 02:11.
    ['mm:ss', '0:42:15', 'mm:ss'],
    ['mm:ss', '42:15', '[h]:mm:ss'],
    ['mm:ss.0', '1:02:11.5', '[h]:mm:ss.0'],
    ['[m]:ss', '1:02:11', '[m]:ss'],
    ['h:mm', '1/2/2027', 'h:mm'],
    ['$#,##0', '$7.50', '$#,##0.00'],
    ['$#,##0', '7.5', '$#,##0'],
    ['0%', '3.5%', '0.00%'],
    ['0.0%', '3.75%', '0.0%'],
    ['# ?/?', '5 7/16', '# ??/??'],
    ['# ?/?', '7/16', '# ??/??'],
    ['# ??/??', '3/8', '# ??/??'],
    ['# ??/??', '1 5/128', '# ???/???'],
    ['# ?/8', '7/16', '# ?/8'],
    // After 1/2 became a day.
    ['d-mmm', '0.5', 'General'],
    ['d-mmm', '46024', 'd-mmm'],
    ['m/d/yyyy', '0.5', 'm/d/yyyy'],
  ]
  for (const [own, typed, shown] of cases) {
    wb.setStyle(sheet, 0, 0, { numFmt: own })
    wb.setInput(sheet, 0, 0, typed)
    assert.equal(sheet.getStyle(0, 0).numFmt, shown, typed)
  }
})

test('Jan-28 is a month in a cell that shows months so', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const cases: [own: string, typed: string, value: CellValue][] = [
    ['mmm-yy', 'Jan-28', dateToSerial(2028, 1, 1)],
    ['mmmm yyyy', 'feb 30', dateToSerial(2030, 2, 1)],
    ['d-mmm-yy', 'Jan-28', dateToSerial(new Date().getFullYear(), 1, 28)],
    ['mmm-yy', 'Box-28', 'Box-28'],
  ]
  for (const [own, typed, value] of cases) {
    wb.setStyle(sheet, 0, 0, { numFmt: own })
    wb.setInput(sheet, 0, 0, typed)
    assert.equal(sheet.getValue(0, 0), value, typed)
  }
  // The next cells of a column or row of months; below the heading of one stand its days.
  const day = (m: number, d: number): number => dateToSerial(new Date().getFullYear(), m, d)
  const next: [r: number, c: number, typed: string, value: number, format: string][] = [
    [4, 1, 'Jan 2028', dateToSerial(2028, 1, 1), 'mmm-yy'],
    [5, 1, 'Feb-28', dateToSerial(2028, 2, 1), 'mmm-yy'],
    [5, 2, 'Apr-28', day(4, 28), 'd-mmm'],
    [4, 2, 'Feb 2028', dateToSerial(2028, 2, 1), 'mmm-yy'],
    [4, 3, 'Mar-28', dateToSerial(2028, 3, 1), 'mmm-yy'],
    [6, 1, 'Feb-14', day(2, 14), 'd-mmm'],
  ]
  for (const [r, c, typed, value, format] of next) {
    wb.setInput(sheet, r, c, typed)
    assert.deepEqual([sheet.getValue(r, c), sheet.getStyle(r, c).numFmt], [value, format], typed)
  }
})

test("a cell formatted as text keeps what is typed, also when the format is the column's", () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  sheet.colStyles.set(1, internStyle({ numFmt: '@' })!)
  const cases: [string, string][] = [
    ['00123', '00123'],
    ['1/2', '1/2'],
    ['=A1', '=A1'],
    ["'=A1", '=A1'],
  ]
  cases.forEach(([text, value], r) => {
    wb.setInput(sheet, r, 1, text)
    assert.equal(sheet.getValue(r, 1), value)
    // Taking the format away must not turn the text into a number or formula.
    wb.setStyle(sheet, r, 1, { numFmt: 'General' })
    wb.setInput(sheet, r, 1, sheet.getCell(r, 1)!.input)
    assert.equal(sheet.getValue(r, 1), value)
  })
})

test('a value is stored so that it reads back as that value', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const numFmt of ['General', '@']) {
    for (const value of ['123', 'abc', "'quoted", '=A1', "'=x", '', ' ', 'TRUE', '1/2/2024', '#N/A', ' 5 ']) {
      wb.setStyleObj(sheet, 0, 0, { numFmt })
      const cell = wb.setValue(sheet, 0, 0, value)
      if (value === '') continue
      assert.equal(cell.value, value, `${value} under ${numFmt}`)
      assert.equal(wb.setInput(sheet, 0, 0, cell.input).value, value)
    }
  }
  wb.setStyleObj(sheet, 0, 0, undefined)
  for (const value of [0.1, 1e21, 5e-7, -3, true, ERR.NA]) assert.equal(wb.setValue(sheet, 0, 0, value).value, value)
})

test('styles are shared, and a plain one hides what the row brings', () => {
  const edge = { style: 'thin' } as const
  assert.equal(internStyle({ borders: { t: edge, b: edge } }), internStyle({ borders: { b: edge, t: edge } }))
  for (const nothing of [{ bold: false, borders: {} }, { borders: { t: null, b: false as const } }, { locked: null }]) {
    assert.equal(internStyle(nothing), undefined)
  }
  const boxed = internStyle({ bold: true, borders: { t: edge, l: edge } })
  assert.deepEqual(mergeStyle(boxed, { borders: { t: null } }), { bold: true, borders: { l: edge } })
  assert.deepEqual(mergeStyle(boxed, { borders: null }), { bold: true })
  assert.deepEqual(mergeStyle(undefined, { locked: false }), { locked: false })

  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  sheet.rowStyles.set(0, internStyle({ bold: true })!)
  wb.setStyle(sheet, 0, 2, { bold: null })
  assert.equal(sheet.getStyle(0, 2), EMPTY_STYLE)
  wb.setStyleObj(sheet, 0, 2, undefined)
  assert.deepEqual([sheet.getStyle(0, 2), sheet.cells.size], [{ bold: true }, 0])
})

test('sheets are renamed, deleted and copied with everything that names them', () => {
  const wb = new Workbook()
  const first = wb.sheets[0]!
  const data = wb.addSheet('Data')
  wb.setInput(data, 0, 0, 7)
  wb.defineName('Rate', '=Data!A1*2', data)
  wb.setInput(first, 0, 0, '=data!A1+Data!Rate')
  first.validations.push({ range: { r1: 0, c1: 0, r2: 0, c2: 0 }, type: 'list', source: '=Data!$A$1:$A$3' })
  const links = ['#data!A1', "#'Data'!A1:B2", '#Rate', '#Other!A1', 'https://x.example/#Data!A1']
  first.links = new Map(links.map((target, i) => [i, target]))
  wb.renameSheet(data, 'Q1 Sales')
  const renamed = ["#'Q1 Sales'!A1", "#'Q1 Sales'!A1:B2", ...links.slice(2)]
  assert.deepEqual([...first.links.values()], renamed)
  assert.equal(first.getCell(0, 0)!.input, "='Q1 Sales'!A1+'Q1 Sales'!Rate")
  assert.equal(first.validations[0]!.source, "='Q1 Sales'!$A$1:$A$3")
  assert.deepEqual([first.getValue(0, 0), wb.getName('rate', data)?.formula], [21, "'Q1 Sales'!A1*2"])

  const copy = wb.copySheet(data)
  assert.deepEqual([copy.name, wb.getName('Rate', copy)?.sheet, copy.getValue(0, 0)], ['Q1 Sales (2)', copy, 7])
  assert.throws(() => wb.renameSheet(copy, 'SHEET1'), /already taken/)
  for (const name of ['a/b', 'a\tb']) assert.throws(() => wb.renameSheet(copy, name), /cannot contain/)

  wb.deleteSheet(data)
  assert.equal(first.getCell(0, 0)!.input, "='Q1 Sales'!#REF!+'Q1 Sales'!#REF!")
  assert.equal(first.getValue(0, 0), ERR.REF)
  wb.deleteSheet(copy)
  assert.throws(() => wb.deleteSheet(first), /at least one visible worksheet/)
})

test('names are written in letters of any script', () => {
  const wb = new Workbook()
  for (const name of ['Año', 'Fläche_2', 'Сумма', '売上', '\\x']) {
    wb.defineName(name, '=2')
    assert.equal(wb.setInput(wb.sheets[0]!, 0, 0, `=${name}*3`).result, 6, name)
  }
  for (const name of ['2Año', 'A1', 'r', 'a b', 'x²', 'º', '']) assert.throws(() => wb.defineName(name, '=2'), name)
})

test('names of a copied sheet mean the cells of the copy', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 0, 0, 5)
  wb.defineName('Rate', '=Sheet1!$A$1', sheet)
  wb.setInput(sheet, 1, 0, '=Rate*2')
  const copy = wb.copySheet(sheet)
  wb.setInput(copy, 0, 0, 7)
  assert.deepEqual([sheet.getValue(1, 0), copy.getValue(1, 0)], [10, 14])
})

test('sheets that are copied together read each other', () => {
  const wb = new Workbook()
  const [data] = wb.sheets
  const report = wb.addSheet('Report')
  const corner = { r1: 0, c1: 0, r2: 0, c2: 0 }
  wb.setInput(data!, 0, 0, 'Sold')
  wb.setInput(data!, 1, 0, 5)
  wb.addTable(data!, { ...corner, r2: 1 }, { name: 'Sales' })
  wb.defineName('First', '=Sheet1!$A$2')
  wb.defineName('Own', '=Sheet1!$A$2*2', report)
  for (const [r, formula] of ['=Sheet1!A2', '=First', '=SUM(Sales[Sold])', '=Own'].entries()) {
    wb.setInput(report, r, 0, formula)
  }
  report.validations.push({ range: corner, type: 'list', source: '=Sheet1!$A$2:$A$9' })
  const anchor = { r: 0, c: 0, dx: 0, dy: 0 }
  report.charts = [{ id: 'c', type: 'line', anchor, w: 1, h: 1, series: [{ val: { s: data!.uid, ...corner } }] }]
  const [copy, second] = wb.copySheets([data!, report], 2)
  wb.setInput(copy!, 1, 0, 7)
  const values = (sheet: Sheet): unknown[] => [0, 1, 2, 3].map(r => sheet.getValue(r, 0))
  assert.deepEqual(
    [values(report), values(second!)],
    [
      [5, 5, 5, 10],
      [7, 7, 7, 14],
    ],
  )
  assert.equal(second!.validations[0]!.source, "='Sheet1 (2)'!$A$2:$A$9")
  assert.equal((second!.charts[0]!.series as { val: { s: number } }[])[0]!.val.s, copy!.uid)
})

test('pivot tables of a copied sheet are others, with the slicers and charts that were copied', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const anchor = { r: 0, c: 0, dx: 0, dy: 0 }
  sheet.pivots = [pivotOf({ id: 'p', name: 'Sales1', anchor, src: { table: 'T' } })]
  sheet.objects = [{ id: 'o', kind: 'slicer', anchor, src: { pivot: 'p', field: 'Region' } }]
  sheet.charts = [{ id: 'c', type: 'line', anchor, w: 1, h: 1, series: [], pivot: 'p' }]
  const table = { text: '<pivotTableDefinition/>', cache: 'c', formats: {}, dxfs: {} }
  const out = { r1: 9, c1: 0, r2: 9, c2: 0 }
  sheet.keptPivots = [{ id: 'k', name: 'Kept3', src: { table: 'T' }, out, top: 0, table, cells: '' }]
  const { pivots, keptPivots, objects, charts } = wb.copySheet(sheet)
  assert.partialDeepStrictEqual(keptPivots, [{ name: 'Kept2', table }], 'also one that only other programs can build')
  const [id, ...others] = [pivots[0]!.id, (objects[0]!.src as { pivot: string }).pivot, charts[0]!.pivot]
  assert.deepEqual([pivots[0]!.name, ...others], ['Sales2', id, id])
  assert.ok(id !== 'p' && objects[0]!.id !== 'o' && charts[0]!.id !== 'c')
  assert.deepEqual(
    [sheet.pivots[0]!.id, sheet.pivots[0]!.name, sheet.objects[0]!.src],
    ['p', 'Sales1', { pivot: 'p', field: 'Region' }],
  )
})

test('a number beyond the range is #NUM!, and reads as it was typed', () => {
  const wb = new Workbook()
  for (const [typed, value] of [
    ['=IFERROR(1e400,1)', 1],
    ['=1E+999', ERR.NUM],
    ['=ISERROR(-1e400)', true],
  ] as const) {
    const cell = wb.setInput(wb.sheets[0]!, 0, 0, typed)
    assert.deepEqual([cell.result, cell.input], [value, typed])
  }
})

test('a sheet that gets an earlier name back keeps its own names', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.defineName('Rate', '=0.5', sheet)
  const saved = wb.serializeSheet(sheet)
  wb.renameSheet(sheet, 'Q2')
  const restored = wb.replaceSheet(sheet.uid, saved)!
  assert.deepEqual([restored.name, wb.getName('rate', restored)?.formula], ['Sheet1', '0.5'])
})

test('relative references of a name move with the cell that uses it', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const values = (c: number) => [0, 1, 2, 3].map(r => sheet.getValue(r, c))
  for (let r = 0; r < 4; r++) wb.setInput(sheet, r, 0, r + 1)
  wb.defineName('here', '=$A1*10')
  // Written in B2 for the cell above on the left, which A1 finds at the far corner.
  wb.defineName('before', nameFormulaFrom('=A1', 1, 1))
  assert.equal(wb.getName('before')!.formula, 'XFD1048576')
  assert.equal(nameFormulaAt(wb.getName('before')!, 4, 2), 'B4')
  for (let r = 0; r < 4; r++) wb.setInput(sheet, r, 3, '=here')
  for (let r = 1; r < 4; r++) wb.setInput(sheet, r, 1, '=before+SUM(before)')
  assert.deepEqual(
    [values(3), values(1)],
    [
      [10, 20, 30, 40],
      [null, 2, 4, 6],
    ],
  )
  // Each cell depends on what it reads, and on nothing else.
  wb.setInput(sheet, 1, 0, 7)
  assert.deepEqual(
    [values(3), values(1)],
    [
      [10, 70, 30, 40],
      [null, 2, 14, 6],
    ],
  )
  // The distance stays the same when rows come in between.
  wb.insertRows(sheet, 0, 1)
  assert.deepEqual([values(3), wb.getName('here')!.formula], [[null, 10, 70, 30], '$A1*10'])
  wb.insertCols(sheet, 0, 1)
  assert.deepEqual([values(4), wb.getName('here')!.formula], [[null, 10, 70, 30], '$B1*10'])
})
