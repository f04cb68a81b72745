import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr } from '../../../engine/core/index.ts'
import { earlyYear } from '../../../engine/review/hints/times.ts'
import type { Rect } from '../../../engine/types.ts'
import { pivotOf } from '../../../engine/workbook/pivot-records.ts'
import type { Validation } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import type { CommitOptions } from '../../sheet/editor/index.ts'
import { headlessApp, messagesOf } from '../../testing/headless.ts'
import { appWithRows, copyTo, inputsOf, pasteText, rect, typeRows } from '../../testing/sheet-fixture.ts'
import { type NoticeAction, notices } from '../../widgets/notices.ts'
import { mistakeIn } from './typed-text.ts'

const B2: Rect = { r1: 1, c1: 1, r2: 1, c2: 1 }

/** Types a text into a cell as the editor hands it over; false when it was refused. */
function type(app: App, r: number, c: number, text: string, options?: CommitOptions): boolean {
  const home = { uid: app.sheet.uid, r, c }
  Object.assign(app.editor, { active: true, home, original: app.sheet.getCell(r, c)?.input ?? '' })
  try {
    return app.commitEdit(home, text, options)
  } finally {
    app.editor.active = false
  }
}
const inputs = (app: App, { r1, c1, r2, c2 }: Rect): (string | null)[] => {
  const found: (string | null)[] = []
  for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) found.push(app.sheet.getCell(r, c)?.input ?? null)
  return found
}

test('what is stored for a typed text', () => {
  const cases: [typed: string, stored: string | null, numFmt?: string, options?: CommitOptions][] = [
    ['+A1', '=A1'],
    ['-sum(D1:D3)', '=-SUM(D1:D3)'],
    ['+5', '+5'],
    ['-', '-'],
    ['=SUM(D1:D3', '=SUM(D1:D3)'],
    ['=IF(D1=")",MAX(1,2', '=IF(D1=")",MAX(1,2))'],
    ["='Plan (old'!A1", "='Plan (old'!A1"],
    ['="open', null],
    ['=1+', null],
    ['=LET(x1,2,x1*3)', null],
    ['=LET(a,1,LAMBDA(x_1,B2,x_1)(a))', null],
    ['=LET(a,D1,b,D2,a+b)', '=LET(a,D1,b,D2,a+b)'],
    ['＝ＳＵＭ（Ｄ１：Ｄ３）＋"１"', '=SUM(D1:D3)+"１"'],
    ['=IF(D1>1,“yes”,„no“)&"“a”"', '=IF(D1>1,"yes","no")&"“a”"'],
    ['＝Ａ社−５', '=Ａ社-5'],
    ['+(49) 30', '+(49) 30', '@'],
    ['=== x', '=== x', '@'],
    ['-None-', '-None-', 'General', { picked: true }],
    ['=== x', "'=== x", 'General', { picked: true }],
    ['3-5', "'3-5", 'General', { picked: true }],
  ]
  for (const [typed, stored, numFmt, options] of cases) {
    const app = headlessApp()
    if (numFmt) app.wb.setStyle(app.sheet, 1, 1, { numFmt })
    const taken = type(app, 1, 1, typed, options)
    assert.deepEqual([taken, ...inputs(app, B2)], [stored !== null, stored], typed)
    assert.equal(messagesOf(app).length, taken ? 0 : 1, typed)
  }
})

test('what is wrong with a formula is said in words', () => {
  const cases: [formula: string, mistake: RegExp | null][] = [
    ['=VLOOKUP(1,A1:B3)', /^VLOOKUP lacks an argument: col_index/],
    ['=IF(TRUE,VLOOKUP(1,A1:B3,2),ROUND())', /^ROUND lacks an argument: /],
    ['=SUMIFS(C:C,A:A,1,B:B)', /^SUMIFS lacks an argument: criteria2/],
    ['=COUNTIFS(A:A,1,B:B,)+IFS(A1,1,B1,2)', null],
    ['=ABS(1,2)', /^ABS has more arguments than it takes: /],
    ['=TODAY(1)', /^TODAY takes no arguments: /],
    ['=[Book2.xlsx]Sheet1!A1', /^Links to other workbooks can't be typed/],
    ["='[Budget 2025.xlsx]Inputs'!$B$2", /^Links to other workbooks can't be typed/],
    ['=A1&"[x]y!"&', /^Formula is incomplete/],
    ['=SUM(D2:9)', /^D2:9 is no range/],
    ['=SUM(D2:INDEX(D:D,9))+SUM(2:9)', null],
    ['=SUM()', null],
    ['=own(1,2)', null],
  ]
  for (const [formula, mistake] of cases) {
    const said = mistakeIn(formula)
    if (mistake) assert.match(said ?? '', mistake)
    else assert.equal(said, null)
  }
})

test('a column grows for a date or amount that would not show, unless its user made it narrow', () => {
  const app = headlessApp()
  const { sheet } = app
  const widths: (number | undefined)[] = []
  const texts = ['12345678901234', 'a long text of words', '1/1/2024', '$1,234,567.89', '1/10/2024']
  for (const [r, text] of texts.entries()) {
    type(app, r, 0, text)
    widths.push(sheet.colWidths.get(0))
  }
  assert.deepEqual(widths, [undefined, undefined, undefined, 97, 97])
  app.doUndo()
  app.doUndo()
  assert.equal(app.sheet.colWidths.get(0), undefined)
  sheet.colWidths.set(0, 30)
  type(app, 0, 0, '1/10/2024')
  assert.equal(sheet.colWidths.get(0), 30)
  // All digits of a phone number show.
  type(app, 0, 6, '5551234567')
  assert.equal(sheet.colWidths.get(6), 76)
  // All results of a formula show.
  type(app, 0, 2, '5')
  type(app, 1, 2, '$1,234,567.89')
  type(app, 0, 4, '=SORT(C1:C2)')
  assert.equal(sheet.colWidths.get(4), 97)
})

test('a formula that gives a date or a time shows it as one', () => {
  const cases: [formula: string, format: string | undefined][] = [
    ['=TODAY()+30', 'm/d/yyyy'],
    ['=NOW()', 'm/d/yyyy h:mm'],
    ['=A2', 'd-mmm'],
    ['=IF(A2="","",1+A2)', 'd-mmm'],
    ['=MAX(A:A)', 'd-mmm'],
    ['=A2-A3', undefined],
    ['=B2-B3', 'h:mm'],
    ['=FILTER(A2:B3,A2:A3>1)', 'd-mmm'],
    ['=YEAR(A2)', undefined],
    ['=Missing!A2', undefined],
  ]
  for (const [formula, format] of cases) {
    const app = headlessApp()
    for (const [c, numFmt] of ['d-mmm', 'h:mm'].entries()) {
      for (const r of [1, 2]) app.wb.setStyle(app.sheet, r, c, { numFmt })
    }
    type(app, 5, 5, formula)
    assert.equal(app.sheet.getStyle(5, 5).numFmt, format, formula)
    app.wb.setStyle(app.sheet, 6, 6, { numFmt: '0.00' })
    type(app, 6, 6, formula)
    assert.equal(app.sheet.getStyle(6, 6).numFmt, '0.00', formula)
    app.doUndo()
    app.doUndo()
    assert.equal(app.sheet.getStyle(5, 5).numFmt, undefined)
  }
})

test('a column that a formula fills shows its days as such, also one that the table takes in with it', () => {
  const app = headlessApp()
  const { wb, sheet } = app
  for (const [r, row] of [
    ['No', 'Date'],
    ['1', '3/1/2027'],
    ['2', '3/9/2027'],
  ].entries()) {
    for (const [c, text] of row.entries()) wb.setInput(sheet, r, c, text)
  }
  wb.addTable(sheet, { r1: 0, c1: 0, r2: 2, c2: 1 })
  type(app, 2, 2, '=[@Date]+14')
  const formats = [1, 2].map(r => sheet.getStyle(r, 2).numFmt)
  assert.deepEqual([formats, sheet.getValue(1, 2)], [['m/d/yyyy', 'm/d/yyyy'], 46461])
  app.doUndo()
  assert.equal(sheet.getStyle(1, 2).numFmt, undefined)
  type(app, 2, 2, '=DATE(2027,4,1)-[@Date]')
  assert.deepEqual([sheet.getStyle(1, 2).numFmt, sheet.getValue(1, 2)], [undefined, 31])
})

test('an entry is one step, and none when nothing was changed', () => {
  const app = headlessApp()
  type(app, 1, 1, '5')
  type(app, 1, 1, '5')
  assert.equal(app.undo.undos.length, 1)
  type(app, 1, 1, '5', { array: true })
  assert.deepEqual(
    app.undo.undos.map(step => step.label),
    ['Typing', 'Typing'],
  )
  app.doUndo()
  app.doUndo()
  assert.deepEqual(inputs(app, B2), [null])
  app.doRedo()
  assert.deepEqual(inputs(app, B2), ['5'])
})

test('Ctrl+Enter fills the selection, where it can be seen', () => {
  const app = headlessApp()
  const { sheet } = app
  const block = { r1: 1, c1: 1, r2: 2, c2: 2 }
  app.setSelection(block)
  type(app, 1, 1, '=A1', { fillSelection: true })
  assert.deepEqual(inputs(app, block), ['=A1', '=B1', '=A2', '=B2'])

  sheet.merges.push({ r1: 4, c1: 1, r2: 4, c2: 2 })
  sheet.filteredRows.add(5)
  const below = { r1: 4, c1: 1, r2: 6, c2: 2 }
  app.setSelection(below)
  type(app, 4, 1, 'x', { fillSelection: true })
  assert.deepEqual(inputs(app, below), ['x', null, null, null, 'x', 'x'])

  app.setSelection(block)
  type(app, 1, 1, 'a\nb', { fillSelection: true })
  assert.deepEqual([sheet.rowHeight(2), sheet.getStyle(2, 2).wrap], [38, true])
})

test('no cell that is locked or shows a pivot table is changed', () => {
  const app = headlessApp()
  const { wb, sheet } = app
  wb.setStyle(sheet, 1, 1, { locked: false })
  sheet.protection = {}
  app.setSelection({ ...B2, r2: 2 })
  assert.equal(type(app, 1, 1, '7', { fillSelection: true }), false)
  assert.equal(type(app, 1, 1, '7'), true)
  sheet.pivots = [pivotOf({ anchor: { r: 1, c: 1 }, out: B2, src: {} })]
  assert.equal(type(app, 1, 1, '8'), false)
  assert.deepEqual(inputs(app, { ...B2, r2: 2 }), ['7', null])
})

test('web and e-mail addresses become links', () => {
  const cases: [text: string, link: string | undefined][] = [
    ['www.example.com', 'http://www.example.com'],
    ['HTTPS://example.com/a', 'HTTPS://example.com/a'],
    ['ada.l+x@mail-1.example.org', 'mailto:ada.l+x@mail-1.example.org'],
    ['www.example.com/@ada', 'http://www.example.com/@ada'],
    ['see www.example.com', undefined],
    ['www.example.com now', undefined],
  ]
  for (const [text, link] of cases) {
    const app = headlessApp()
    type(app, 1, 1, text)
    assert.equal(app.sheet.links.get(16_385), link, text)
    type(app, 1, 1, '')
    assert.equal(app.sheet.links.size, 0)
  }
})

/** A rule over A1:B9, what cells hold, a text typed into B2, and whether it is taken. */
const rules: [rule: Omit<Validation, 'range'>, typed: string, taken: boolean, cells?: Record<string, string>][] = [
  [{ type: 'whole', v1: 1, v2: 10 }, '3.5', false],
  [{ type: 'whole', v1: 1, v2: 10 }, '11', false],
  [{ type: 'whole', v1: 1, v2: 10 }, '10', true],
  [{ type: 'whole', v1: 1, v2: 10, showError: false }, '11', true],
  [{ type: 'whole', v1: 1, v2: 10 }, '=99', false],
  [{ type: 'date', op: 'ge', v1: '1/1/2024' }, '12/31/2023', false],
  [{ type: 'date', op: 'ge', v1: '1/1/2024' }, '2/1/2024', true],
  [{ type: 'time', op: 'lt', v1: '9:00' }, '10:00', false],
  [{ type: 'decimal', op: 'gt', v1: '=$A1' }, '5', false, { A2: '5' }],
  [{ type: 'decimal', op: 'gt', v1: '$A1' }, '6', true, { A2: '5' }],
  [{ type: 'textLength', op: 'le', v1: 3 }, 'four', false],
  [{ type: 'list', source: ' Red, Green ,,Blue' }, 'green', true],
  [{ type: 'list', source: ' Red, Green ,,Blue' }, 'Yellow', false],
  [{ type: 'list', source: '=$D$1:$D$3' }, '4006381333931', true, { D1: '4006381333931' }],
  [{ type: 'list', source: '=$D$1:$D$3' }, '1/2/2024', true, { D2: '1/2/2024' }],
  [{ type: 'list', source: '=B1' }, 'x', true, { C2: 'x' }],
  [{ type: 'custom', formula: 'ISNUMBER(A1)' }, '5', true],
  [{ type: 'custom', formula: '=ISNUMBER(A1)' }, 'five', false],
  [{ type: 'custom', formula: '=COUNTIF($A$1:$B$9,A1)=1' }, '7', false, { A5: '7' }],
  [{ type: 'custom', formula: '=B1<=100' }, '60', false, { C2: '=B2*2' }],
]
test('a rule decides what may be typed, and is told from the first cell of its range', () => {
  for (const [rule, typed, taken, cells = {}] of rules) {
    const app = headlessApp()
    for (const [address, text] of Object.entries(cells)) {
      app.wb.setInput(app.sheet, Number(address.slice(1)) - 1, address.charCodeAt(0) - 65, text)
    }
    app.sheet.validations.push({ range: { r1: 0, c1: 0, r2: 8, c2: 1 }, ...rule })
    const what = JSON.stringify([rule, typed])
    assert.equal(type(app, 1, 1, typed), taken, what)
    assert.deepEqual(inputs(app, B2), [taken ? typed : null], what)
    if (cells['C2']?.startsWith('=')) assert.equal(app.sheet.getValue(1, 2), 0)
  }
})

test('an entry that a rule warns of is stored once its user agrees', () => {
  const app = headlessApp()
  app.sheet.validations.push({
    range: B2,
    type: 'whole',
    errorStyle: 'warning',
    errorMessage: 'Whole numbers, please.',
  })
  const asked: string[] = []
  app.dialogs.choice = async text => {
    asked.push(text)
    return null
  }
  assert.deepEqual([type(app, 1, 1, '1.5'), inputs(app, B2)], [false, [null]])
  assert.match(asked[0]!, /^Whole numbers, please\./)
  assert.equal(app.commitEdit({ uid: app.sheet.uid, r: 1, c: 1 }, '1.5', { isAgreed: true }), true)
  assert.deepEqual([inputs(app, B2), asked.length], [['1.5'], 1])
})

test('rows grow with what is typed into them', () => {
  const cases: [what: string, prepare: (app: App) => void, text: string, height: number | undefined][] = [
    ['a line of the default font fits', () => {}, 'text', undefined],
    ['12 points', app => app.wb.setStyle(app.sheet, 1, 1, { size: 12 }), 'text', 22],
    ['20 points', app => app.wb.setStyle(app.sheet, 1, 1, { size: 20 }), 'text', 35],
    ['two lines', () => {}, 'a\nb', 38],
    ['very many lines', () => {}, 'a\n'.repeat(99), (409 * 4) / 3],
    ['a height set by hand stays', app => void app.sheet.rowHeights.set(1, 25), 'a\nb', 25],
    [
      'a row that was fitted grows on',
      app => {
        app.sheet.rowHeights.set(1, 25)
        app.sheet.autoRows.add(1)
      },
      'a\nb',
      38,
    ],
    [
      'a merged title has the width of its area',
      app => {
        app.wb.setStyle(app.sheet, 1, 1, { wrap: true })
        app.sheet.merges.push({ ...B2, c2: 5 })
      },
      'A title that is longer than its cell',
      undefined,
    ],
  ]
  for (const [what, prepare, text, height] of cases) {
    const app = headlessApp()
    prepare(app)
    type(app, 1, 1, text)
    assert.equal(app.sheet.rowHeights.get(1), height, what)
    app.doUndo()
    app.doRedo()
    assert.equal(app.sheet.rowHeights.get(1), height, `${what}, again`)
  }
})

test('a formula that needs itself is told of, but where circles are meant', () => {
  const app = headlessApp()
  type(app, 1, 1, '=B2')
  assert.deepEqual(messagesOf(app), ['Circular reference: Sheet1!B2'])
  const model = headlessApp()
  model.wb.iterative.enabled = true
  type(model, 1, 1, '=B2*0.9+10')
  assert.deepEqual(messagesOf(model), [])
})

test('a table is told of an entry and how its formula read before', () => {
  const app = headlessApp()
  const { wb, sheet } = app
  for (const [r, text] of ['Price', '1', '2'].entries()) wb.setInput(sheet, r, 0, text)
  const t = wb.addTable(sheet, { r1: 0, c1: 0, r2: 2, c2: 1 })
  wb.setInput(sheet, 2, 1, '=A3*2')
  const plans: unknown[] = []
  app.tableEditPlan = () => ({ kind: 'calc', t, i: 1, scope: 'sheet' })
  app.tableAfterEdit = plan => void plans.push([plan.prev, sheet.getValue(2, 1)])
  type(app, 2, 1, '=A3*3')
  assert.deepEqual(plans, [['A2*2', 6]])
})

test('among texts that look like it, an entry is one of them', () => {
  const results = ['0-0', '4-0', '2-1', '10-2']
  const cases: [before: string[], typed: string, stored: string | number][] = [
    [[], '2-1', 'date'],
    [results.slice(0, 2), '2-1', '2-1'],
    [["'5/8"], '3/4', '3/4'],
    [['0-0'], '3/14/2027', 'date'],
    [["'09", "'10", "'11"], '11/12', '11/12'],
    [["'04109"], '11/12', 'date'],
    [["'06", "'08", '07a', '07b'], '22', '22'],
    [['07a', '07b'], '22', 22],
    [["'0815"], '0816', '0816'],
    [["'0815", '', ''], '0816', '0816'],
    [["'0815", "'4711"], '4712', '4712'],
    [["'0815", "'4711"], '12', 12],
    [["'04109"], '80331', 80_331],
    [["'123", "'456"], '789', 789],
    [["'1;2", "'2"], '2', '2'],
    [[], '0815', 815],
    [['0351 123456'], '0341998877', '0341998877'],
    [['030/123456', '', ''], '+493611234', '+493611234'],
    [["'+493611234"], '0341998877', '0341998877'],
    [['0351 123456'], '007', 7],
    [['0351 123456'], '12', 12],
    [[], '+493611234', 493_611_234],
    [['1.9.4'], '1.10', '1.10'],
    [['1.9.4', ''], '1.10', '1.10'],
    [["'1.10"], '1.11', '1.11'],
    [['1.9.4'], '2.50', 2.5],
    [['1.1', '1.2', '1.3', '1.4', '1.5', '1.6', '1.7', '1.8', '1.9'], '1.10', '1.10'],
    [['1.70', '1.80', '1.90'], '1.10', 1.1],
    [['1.5', '1.9'], '1.10', 1.1],
    [[], '7440-05-3', '7440-05-3'],
    [['67-56-1'], '1918-02-1', '1918-02-1'],
    [["'0815"], '0015E5', '0015E5'],
    [["'0815", "'0015E5"], '0816', '0816'],
    [["'0815", "'4711"], '12E5', '12E5'],
    [['12A5', '13B7'], '12E5', '12E5'],
    [['K25545', "'00417"], '3E10', '3E10'],
    [["'00417", 'K25545'], '3E10', '3E10'],
    [['CO2', '5'], '3E10', 3e10],
    [['CO2'], '1E5', 100_000],
    [['2.5', '1E4'], '1E5', 100_000],
    [[], '0015E5', 1_500_000],
    [['2027-11-12'], '2027-12-1', 'date'],
    [["'04/2026", "'05/2026"], '06/2026', '06/2026'],
    [['04/2026', '05/2026'], '06/2026', 'date'],
    [['Month'], '06/2026', 'date'],
  ]
  for (const [before, typed, stored] of cases) {
    const app = headlessApp()
    for (const [r, text] of before.entries()) app.wb.setInput(app.sheet, r, 0, text)
    type(app, before.length, 0, typed)
    const value = app.sheet.getValue(before.length, 0)
    assert.equal(stored === 'date' ? typeof value : value, stored === 'date' ? 'number' : stored, typed)
  }
  const app = headlessApp()
  app.wb.setInput(app.sheet, 0, 0, "'2-3")
  type(app, 0, 0, '2-1')
  assert.equal(app.sheet.getValue(0, 0), '2-1')
  app.wb.setInput(app.sheet, 4, 0, "'0002")
  type(app, 3, 0, '0001')
  assert.equal(app.sheet.getValue(3, 0), '0001')
  app.wb.setStyle(app.sheet, 1, 0, { numFmt: 'd-mmm' })
  type(app, 1, 0, '2-1')
  assert.equal(typeof app.sheet.getValue(1, 0), 'number')
})

test('who writes numbers and dates as in another country is told once how to type them here', () => {
  const shown: string[] = []
  const { show } = notices
  notices.show = text => {
    shown.push(text)
    return null
  }
  const app = headlessApp()
  const entries = ['3,5', '2,75', 'Smith, 5', '1,2,3', '13/4/2027', '13.4.2027', '12/31/2026', '1,000']
  for (const [r, text] of entries.entries()) type(app, r, 0, text)
  notices.show = show
  assert.deepEqual(
    shown.map(text => /type (\S+)\.$/.exec(text)?.[1]),
    ['3.5', '4/13/2027'],
  )
})

test('a sum says nothing of an entry while the notice about it stands there', async t => {
  const said: string[] = []
  const notice = { isConnected: true, remove: () => {} }
  t.mock.method(notices, 'show', (text: string) => {
    said.push(text)
    return notice
  })
  const app = headlessApp()
  for (const [r, text] of ['3,5', '4', '=SUM(A1:A2)'].entries()) type(app, r, 0, text)
  assert.equal(said.length, 1)
  notice.isConnected = false
  type(app, 3, 0, '=SUM(A1:A2)')
  assert.match(said[1]!, /^"3,5" in A1 is/)

  notice.isConnected = true
  said.length = 0
  const pasted = headlessApp()
  Object.assign(pasted.api, { clipRead: async () => ({ text: 'a\t4.25\nb\t500 DKK' }) })
  pasted.selectCell(1, 1)
  await pasted.paste()
  type(pasted, 3, 2, '=SUM(C2:C3)')
  assert.equal(said.length, 1)
})

test('who types a unit where a formula counts, or a word that no formula knows, is told once', t => {
  const cases: [entries: string[], said: string[]][] = [
    [['2 kg', '3', '=SUM(A1:A2)'], ['"2 kg" in A1 is a text, which sums leave out. For the number, type 2.']],
    [['134[3]', '3', '=SUM(A1:A2)'], ['"134[3]" in A1 is a text, which sums leave out. For the number, type 134.']],
    [['1,234¹', '3', '=SUM(A1:A2)'], ['"1,234¹" in A1 is a text, which sums leave out. For the number, type 1,234.']],
    [['10³', '3', '=SUM(A1:A2)'], []],
    [['+49 170 123', '3', '=SUM(A1:A2)'], []],
    [['12', '6-', '=SUM(A1:A2)'], ['"6-" in A2 is a text, which sums leave out. For minus 6, type -6.']],
    [
      ['2:30', '-3:30', '=SUM(A1:A2)'],
      [
        `"-3:30" in A2 is a text, which sums leave out. Times can't be below zero: type 3:30 in another column, and subtract that one.`,
      ],
    ],
    [
      ['12', '- 29.70', '=SUM(A1:A2)'],
      ['"- 29.70" in A2 is a text, which sums leave out. For the number, type -29.70.'],
    ],
    [
      ["'EUR 1'250.00", '5', '=SUM(A1:A2)'],
      [`"EUR 1'250.00" in A1 is a text, which sums leave out. For the number, type 1250.00.`],
    ],
    [['3,5 kg', '=A1*2'], ['"3,5 kg" in A1 is a text, which sums leave out. For the number, type 3.5.']],
    [['=SUM(A2:A4)', '5', '12 euros', '4 l'], ['"12 euros" is a text, which sums leave out. For the number, type 12.']],
    [
      ["'12", '3', '=SUM(A1:A2)', "'4", '=MAX(A1:A4)'],
      [
        '"12" in A1 is a text, which sums leave out. To make numbers of such cells, give them the format General and choose Text to Columns on the Data tab.',
      ],
    ],
    [
      ['5', '3 kg', '=SUMIFS(A1:A2,A1:A2,">4")'],
      ['"3 kg" in A2 is a text, which sums leave out. For the number, type 3.'],
    ],
    [["'12", '5', '7', '=SUMIFS(A2:A3,A1:A2,"12")', '=SUMIF(A1:A2,"12",A2:A3)'], []],
    [["'6666655554444333", '3', '=SUM(A1:A2)'], []],
    [["'0815", "'2-1", 'Year', '5', '=SUM(A1:A4)', "'7", '=A6*2', '=COUNTIF(A1:A6,"7")'], []],
    [
      ['Plum', 'Pear', '=MATCH("Pear",A1:A2)', '=MATCH("Plum",A1:A2)'],
      [
        'MATCH takes the nearest entry of a sorted list here, but this list isn\'t sorted. To find the entry itself: MATCH("Pear",A1:A2,0).',
      ],
    ],
    [
      ['1:30', '=A1*78', '=3/A1'],
      ['Times count as parts of a day: 6:00 is 0.25. For hours, write A1*78*24. For a time, use a time format.'],
    ],
    [
      ['9:00', '17:30', '$20.00', '=(A2-A1)*A3'],
      ['Times count as parts of a day: 6:00 is 0.25. For hours, write (A2-A1)*A3*24.'],
    ],
    [['19%', '7%', '0.5'], []],
    [['1:30', '=A1*50%', '=A1*0.5', '=ROUND(A1*96,0)/96', '=IF(A1*4>A1,1,0)', '=TEXT(A1*4,"h:mm")'], []],
    [['1:30', '24', '=A1*A2*78', '=HOUR(A1)*78', '=A1*24*78', '=A1*1440', '=A1+A1', '=A1/A1', '1/5/2027', '=A9*2'], []],
    [['Plum', 'Pear', '=MATCH(REPT("z",9),A1:A2)'], []],
    [["'2026", '5', '7', '=SUM(A1:A3)', "'4711", '=SUBTOTAL(3,A1:A5)'], []],
    [['From', '0', '10', '5', '=VLOOKUP(7,A1:A3,1)', '=MATCH(7,A1:A4,0)', '=MATCH(9E+99,A1:A4)'], []],
    [['2 kg', '=A1&" of rice"', '=COUNTIF(A1:A1,"2 kg")', '=COUNTA(A1:A2)', '10 AM', '1. Floor', '=SUM(A5:A6)'], []],
    [
      ['=total(B1)', '=IF(B1=0,yes,1)', '=total(B2)', '=A1', '=LET(x,none,x)'],
      [
        'There is no function TOTAL. The fx button beside the formula bar finds the right one.',
        'This workbook has no name "yes". If you mean the word itself, put it in quotes: "yes".',
      ],
    ],
    [
      ['Food', '=COUNTIF(A1:A1,"Food")', '=COUNTIF(A1:A1,A1)', '=COUNTIF(A1:A1,Food)', '=IFERROR(1,none)'],
      ['This workbook has no name "Food". If you mean the word itself, put it in quotes: "Food".'],
    ],
  ]
  const said: string[] = []
  t.mock.method(notices, 'show', (text: string) => void said.push(text))
  for (const [entries, expected] of cases) {
    const app = headlessApp()
    for (const [r, text] of entries.entries()) type(app, r, 0, text)
    assert.deepEqual(said.splice(0), expected)
  }
  // What was filled or pasted is told by the total below it.
  const app = headlessApp()
  for (const [r, text] of ['2 kg', '=A1*2', '=A2+1'].entries()) app.wb.setInput(app.sheet, r, 0, text)
  type(app, 3, 0, '=SUM(A2:A3)')
  assert.match(said.join(), /^"2 kg" in A1 is/)
})

test('a result or a year that became a date, or a phone number without its zero, can be taken back to what was typed', t => {
  const app = headlessApp()
  const offers: (NoticeAction | undefined)[] = []
  t.mock.method(notices, 'show', (_text: string, _ms: number, offer?: NoticeAction) => {
    offers.push(offer)
    return null
  })
  app.wb.setStyle(app.sheet, 0, 3, { numFmt: '00000' })
  for (const [c, text] of ['3/14', '2-1', '3-2', '04109', '0170123', '0.5', '3/5/1901'].entries()) type(app, 0, c, text)
  type(app, 0, 6, '1834')
  assert.deepEqual(
    offers.map(offer => offer?.label),
    ['Keep 2-1', 'Keep 0170123', 'Keep 1834'],
  )
  offers[2]!.run()
  assert.deepEqual([app.sheet.getValue(0, 6), app.sheet.getStyle(0, 6).numFmt], [1834, undefined])
  offers[1]!.run()
  assert.equal(app.sheet.getValue(0, 4), '0170123')
  app.doUndo()
  offers[0]!.run()
  assert.equal(app.sheet.getValue(0, 1), '2-1')
  assert.equal(app.sheet.getStyle(0, 1).numFmt, undefined)
  app.doUndo()
  assert.equal(typeof app.sheet.getValue(0, 1), 'number')
  // Among dates a day is meant.
  const dates = appWithRows('Date')
  for (const r of [1, 2]) type(dates, r, 0, `2-${r}`)
  assert.equal(offers.length, 3)
})

test('who keeps a code keeps those typed below it since, and is asked of the next one; the question goes with the entry', t => {
  const app = headlessApp()
  const asked: string[] = []
  let keep = (): void => {}
  t.mock.method(notices, 'show', (text: string, _ms: number, offer?: NoticeAction) => {
    asked.push(text)
    keep = offer!.run
    return { remove: () => void asked.push('gone'), isConnected: true }
  })
  type(app, 0, 0, '04109')
  type(app, 1, 0, '01067')
  type(app, 0, 1, '0170')
  assert.deepEqual(asked.splice(0), ['"04109" was taken as a number, 4109.'])
  keep()
  assert.deepEqual(inputsOf(app, 'A1:B2'), ["'04109|0170", "'01067|"])
  type(app, 0, 2, '0341')
  assert.deepEqual(asked.splice(0), ['gone', '"0341" was taken as a number, 341.'])
  app.doUndo()
  assert.deepEqual(asked.splice(0), ['gone'])
  type(app, 0, 2, '0341')
  assert.deepEqual(asked, ['"0341" was taken as a number, 341.'])
})

test('serial numbers with an E may be kept, and powers are numbers', t => {
  const asked: string[] = []
  t.mock.method(notices, 'show', (text: string) => void asked.push(text))
  for (const [typed, number] of [
    ['21E0045', '2.1E+46'],
    ['88E4', '880000'],
    ['3e05', '300000'],
    ['25e3', null],
    ['1E6', null],
    ['100E3', null],
    ['8.8E5', null],
  ] as const) {
    type(headlessApp(), 0, 0, typed)
    assert.deepEqual(asked.splice(0), number ? [`"${typed}" was taken as a number, ${number}.`] : [], typed)
  }
})

test('years before 1900 are told what formulas for days make of them', () => {
  const app = appWithRows('1834|3/5/1905|1834.5|1934')
  const cases: [formula: string, hint: string | null][] = [
    ['=DATE(1761,5,3)', 'Dates begin with 1900: DATE makes 3661 of 1761'],
    ['=2027-YEAR(A1)', 'YEAR takes 1834 for a day in 1905'],
    ['=YEAR(B1)+DATE(D1,1,1)+YEAR(C1)', null],
    ['=YEAR(TODAY())-A1', null],
  ]
  for (const [formula, hint] of cases) {
    app.wb.setInput(app.sheet, 3, 0, formula)
    assert.equal(earlyYear(app.sheet.getCell(3, 0)!)?.text.split('. ')[0] ?? null, hint, formula)
  }
})

test('who fills a formula down that takes its list along is told how to keep it', t => {
  const kept = (list: string, fixed: string): string =>
    `${list} moves down with each copy of this formula, so that the copies miss its first rows. To keep it, write ${fixed}.`
  const cases: [rows: string[], formula: string, said: string | null][] = [
    [['Amt', '1', '2', '3'], '=A2/SUM(A2:A4)', kept('A2:A4', '$A$2:$A$4')],
    [['Amt', '1', '2', '3', '=SUM(A2:A4)'], '=A2/SUM(A2:A4)', kept('A2:A4', '$A$2:$A$4')],
    [['Amt', '1', '2', '3'], '=A2/SUM(A$2:A$4)', null],
    [['Amt', '1', '2', '3'], '=SUM(A2:A4)', null],
    [['Amt', '1', '2', '3', '4'], '=AVERAGE(A2:A3)', null],
    [['Amt', '1', '2', '3'], '=NPV(5%,A2:A4)', null],
  ]
  const said: string[] = []
  t.mock.method(notices, 'show', (text: string) => void said.push(text))
  for (const [rows, formula, expected] of cases) {
    for (const isTable of [false, true]) {
      const app = headlessApp()
      for (const [r, text] of rows.entries()) app.wb.setInput(app.sheet, r, 0, text)
      if (isTable) app.wb.addTable(app.sheet, { r1: 0, c1: 0, r2: 3, c2: 1 })
      type(app, 1, 1, formula)
      if (!isTable) app.fillDrag({ r1: 1, c1: 1, r2: 1, c2: 1 }, { r1: 1, c1: 1, r2: 3, c2: 1 }, false)
      assert.deepEqual(said.splice(0), expected ? [expected] : [], `${formula} ${isTable}`)
    }
  }
})

test('formulas that calculate another thing than they seem to say are told', t => {
  const cells = ['15', "'12", '1/5/2027', '19%', 'Tom', '2.5', 'Eva ', 'Oak\u00a0tree']
  const cases: [formula: string, said: RegExp | null][] = [
    ['=IF(10<A1<20,"in","out")', /^10<A1<20 compares TRUE or FALSE with 20\./],
    ['=(A1>1)=(A6>1)', null],
    ['=AND(10<A1,A1<20)', null],
    ['=IF(A1>"50","more","less")', /^"50" in quotes is a text, .* Write 50\.$/],
    ['=IF(A1>"7:30","more","less")', / Write TIME\(7,30,0\)\.$/],
    ['=IF(A3>"3/14/2026",1,0)', /Write DATE\(2026,3,14\)\.$/],
    ['=IF(A2>100,"more","less")', /^"12" in A2 is a text, which is more than any number\./],
    ['=IF(A3>"2026",1,0)', /Write YEAR\(A3\)>2026\.$/],
    ['=IF(A5="50",1,0)', null],
    ['=A3>1/14/2027', /^1\/14\/2027 divides these numbers\. For the date, write DATE\(2027,1,14\)\.$/],
    ['=1000/12/4', null],
    ['=A1+19%', /For that share of A1, write A1\*\(1\+19%\)\.$/],
    ['=A1-A4', /^A1-A4 takes off less than 1\. .* write A1\*\(1-A4\)\.$/],
    ['=A1*(1+A4)', null],
    ['=A4+5%', null],
    ['=COUNT(A5:A5)', /write COUNTA\(A5:A5\)\.$/],
    ['=COUNT(A4:A6)', null],
    ['=COUNT(A5:A5)=0', null],
    ['=COUNTA(A5:A5)-COUNT(A5:A5)', null],
    ['=COUNT(B1:B3)', /write COUNTA/],
    ['=COUNT(B3:B9)', null],
    ['=1.5+A4', null],
    ['=XLOOKUP("Eva",A5:A8,A5:A8)', /^"Eva" isn't found, because "Eva " in A7 has other blanks\./],
    ['=XLOOKUP("Oak tree",A5:A8,A5:A8)', /"Oak\u00a0tree" in A8 has other blanks\./],
    ['=XLOOKUP(12,A1:A8,A1:A8,0)', /^12 isn't found, because "12" in A2 is a text\./],
    ['=VLOOKUP("15",A1:B8,1,FALSE)', /^"15" isn't found, because 15 in A1 is a number\./],
    ['=MATCH("tom",A1:A8,0)', null],
    ['=MATCH("Ali",A1:A8,0)', null],
    ['=XLOOKUP("x",B1:B3,A1:A3)', /^"X" stands more than once in B1:B3\. Lookups take the first one\.$/],
    ['=XLOOKUP("x",B1:B3,A1:A3,"",0,-1)', null],
    ['=XLOOKUP("y",B1:B3,A1:A3)', null],
    ['=XLOOKUP(B2,B1:B3,A1:A3)', /^"X" stands more than once/],
    ['=INDEX(A1:A3,MATCH(B2,B1:B3,0))', /^"X" stands more than once/],
    ['=VLOOKUP(B2,B1:C3,2,FALSE)', /^"X" stands more than once/],
    ['=VLOOKUP(B2,B1:C3,1,FALSE)', null],
    ['=VLOOKUP("Bob",C:C,1)', null],
    ['=ISNUMBER(MATCH("x",B1:B3,0))', null],
  ]
  const said: string[] = []
  t.mock.method(notices, 'show', (text: string) => void said.push(text))
  for (const [formula, expected] of cases) {
    const app = headlessApp()
    for (const [r, text] of cells.entries()) app.wb.setInput(app.sheet, r, 0, text)
    typeRows(app, 'B1', ['x|Name', 'y|Ann', 'X|Bob'])
    type(app, 0, 3, formula)
    assert.equal(said.length, expected ? 1 : 0, `${formula}: ${said.join()}`)
    if (expected) assert.match(said.pop()!, expected)
  }
})

test('calculated amounts that come again, such as balances, are only told to who looks for them', t => {
  const said: string[] = []
  t.mock.method(notices, 'show', (text: string) => void said.push(text))
  const app = appWithRows('Jan|0|=B1|=MAX(C1:C4)', 'Feb|0|=B2|0', 'Mar|9|=B3', 'Apr|7|=B4')
  type(app, 0, 4, '=INDEX(A1:A4,MATCH(D1,C1:C4,0))')
  assert.deepEqual(said, [])
  type(app, 1, 4, '=INDEX(A1:A4,MATCH(D2,C1:C4,0))')
  assert.deepEqual(said, ['0 stands more than once in C1:C4. Lookups take the first one.'])
})

test('who types a whole number over a percentage learns what it has become', t => {
  const said: string[] = []
  t.mock.method(notices, 'show', (text: string) => void said.push(text))
  const app = headlessApp()
  for (const text of ['19%', '0.07', '1', '7%']) type(app, 0, 0, text)
  assert.deepEqual(said, [])
  for (const text of ['21', '7']) type(app, 0, 0, text)
  assert.deepEqual(said.splice(0), ['21 is 2100% in this cell. For 21%, type the percent sign, too.'])
  const growth = appWithRows('150%', '120%')
  type(growth, 0, 0, '2')
  assert.deepEqual(said, [])
})

test('who types a lap below seconds learns that these are no time; once corrected, they come first', t => {
  const said: string[] = []
  t.mock.method(notices, 'show', (text: string) => void said.push(text))
  const app = headlessApp()
  for (const [r, text] of ['58.70', '1:01.20', '59.98', '1:02.40'].entries()) type(app, r, 0, text)
  assert.deepEqual(said, ['Numbers such as 58.70 in A1 count for more than any time. For seconds, type 0:58.70.'])
  type(app, 0, 0, '0:58.70')
  type(app, 0, 1, '=RANK(A1,A1:A4,1)')
  assert.equal(app.sheet.getValue(0, 1), 1)
})

test('sums miss no texts that are headings or keys of lookups; a formula with a text can give a number', t => {
  const cases: [formula: string, said: RegExp | null][] = [
    ['=SUM(C:C)', null],
    ['=SUM(B2:B3)*MAX(0,VLOOKUP(A2,A2:C3,3,FALSE))', null],
    ['=IF(SUM(C2:C3)>0,A2,"")', null],
    ['=SUM(D2:D3)', /^"20" in D2 is a text, .* write VALUE\(RIGHT\(120,2\)\) there\.$/],
    ['=A2*2', /^"500 g" in A2 is a text/],
    ['=E2*2', /^"2 left" in E2 is a text, .* Its formula has to give the number alone\.$/],
    ['=IF(D2>100,1,0)', /write VALUE\(RIGHT\(120,2\)\) there\.$/],
  ]
  const said: string[] = []
  t.mock.method(notices, 'show', (text: string) => void said.push(text))
  for (const [formula, expected] of cases) {
    const app = appWithRows('Size|Sold|12 months|Code', '500 g|2|100|=RIGHT(120,2)|=B2&" left"', '250 g|3|80|7')
    type(app, 0, 5, formula)
    assert.equal(said.length, expected ? 1 : 0, `${formula}: ${said.join()}`)
    if (expected) assert.match(said.pop()!, expected)
  }
})

test('one thing is said of a formula, and no longer once it is another one', t => {
  const said: string[] = []
  const remove = t.mock.fn()
  t.mock.method(notices, 'show', (text: string) => {
    said.push(text)
    return { remove }
  })
  const app = appWithRows("'12|1", '3 kg|2', '4|3')
  type(app, 0, 3, '=SUM(A1:A3)+5%')
  assert.equal(said.length, 1)
  type(app, 1, 3, '7')
  assert.equal(remove.mock.callCount(), 0)
  type(app, 0, 3, '=SUM(B1:B3)')
  assert.deepEqual([said.length, remove.mock.callCount()], [1, 1])
  // Both lists of a sum by a condition have to stay.
  type(app, 0, 2, '=SUMIF(A1:A3,4,B1:B3)')
  app.fillDrag({ r1: 0, c1: 2, r2: 0, c2: 2 }, { r1: 0, c1: 2, r2: 2, c2: 2 }, false)
  assert.match(said[1]!, /^A1:A3 and B1:B3 move down .* To keep them, write \$A\$1:\$A\$3 and \$B\$1:\$B\$3\.$/)
  assert.equal(said.length, 2)
})

test('years above the columns of a table are no numbers that sums miss', t => {
  const show = t.mock.method(notices, 'show', () => null)
  const app = headlessApp()
  for (const [r, text] of ['2026', '5', '7'].entries()) app.wb.setInput(app.sheet, r, 0, text)
  app.wb.addTable(app.sheet, { r1: 0, c1: 0, r2: 2, c2: 0 })
  type(app, 0, 3, '=SUM(A:A)')
  assert.deepEqual([app.sheet.getValue(0, 0), app.sheet.getValue(0, 3), show.mock.callCount()], ['2026', 12, 0])
})

test('totals of whole amounts show the cents that come later, and so do totals of these', async () => {
  const ways: { [name: string]: (app: App) => unknown } = {
    typed: app => type(app, 1, 0, '$6.50'),
    pasted: app => pasteText(app, 'A2', '$6.50'),
    'multiplied, with its total': app => copyTo(app, 'C1', 'A1:A3', 'all', { op: 'mul' }),
  }
  for (const [name, change] of Object.entries(ways)) {
    const app = appWithRows('$5||1.1', '$6')
    const { sheet } = app
    type(app, 2, 0, '=SUM(A1:A2)')
    type(app, 3, 0, '=A3')
    type(app, 4, 0, '=COUNT(A1:A2)')
    const formats = () => [2, 3, 4].map(r => sheet.getStyle(r, 0).numFmt ?? '').join('|')
    const steps = app.undo.undos.length
    await change(app)
    assert.equal(formats(), '$#,##0.00|$#,##0.00|', name)
    while (app.undo.undos.length > steps) app.doUndo()
    assert.equal(formats(), '$#,##0|$#,##0|', name)
    while (app.undo.redos.length > 0) app.doRedo()
    assert.equal(formats(), '$#,##0.00|$#,##0.00|', name)
    // Who wants no cents gets none with the next amount.
    app.wb.setStyle(sheet, 2, 0, { numFmt: '$#,##0' })
    type(app, 0, 0, '$5.25')
    assert.equal(formats(), '$#,##0|$#,##0.00|', name)
  }
})

test('running totals show cents from the first amount that has some', () => {
  const app = appWithRows(...Array.from({ length: 60 }, () => '$5'))
  const { sheet } = app
  for (let r = 0; r < 60; r++) {
    type(app, r, 1, `=SUM(A$1:A${r + 1})`)
    type(app, r, 2, r === 0 ? '=A1' : `=C${r}+A${r + 1}`)
  }
  const firstWithCents = () =>
    [1, 2].map(c => Array.from({ length: 60 }, (_, r) => sheet.getStyle(r, c).numFmt).indexOf('$#,##0.00'))
  // In a cell for whole amounts this is one.
  type(app, 9, 0, '7.50')
  assert.deepEqual(firstWithCents(), [-1, -1])
  type(app, 39, 0, '$7.50')
  assert.deepEqual(firstWithCents(), [39, 39])
  assert.deepEqual([sheet.getStyle(59, 1).numFmt, sheet.getStyle(59, 2).numFmt], ['$#,##0.00', '$#,##0.00'])
})

test('totals of hours show no times once the hours are numbers', () => {
  const ways: { [name: string]: (app: App) => void } = {
    'filled down': app => {
      type(app, 1, 2, '=(B2-A2)*24')
      app.setSelection({ r1: 1, c1: 2, r2: 3, c2: 2 })
      app.fillDir('down')
    },
    'typed into all': app => {
      app.setSelection({ r1: 1, c1: 2, r2: 3, c2: 2 })
      type(app, 1, 2, '=(B2-A2)*24', { fillSelection: true })
    },
    'typed into a table': app => {
      app.wb.addTable(app.sheet, { r1: 0, c1: 0, r2: 3, c2: 2 })
      type(app, 2, 2, '=(B3-A3)*24')
    },
  }
  for (const [name, change] of Object.entries(ways)) {
    const app = appWithRows('From|To|Hours', '8:00|16:00', '8:00|17:30', '9:00|22:00')
    const { sheet } = app
    app.setSelection({ r1: 1, c1: 2, r2: 3, c2: 2 })
    type(app, 1, 2, '=B2-A2', { fillSelection: true })
    type(app, 5, 2, '=SUM(C2:C4)')
    type(app, 6, 2, '=C6')
    // Its own format stays.
    type(app, 7, 2, '=C6')
    app.wb.setStyle(sheet, 7, 2, { numFmt: 'h" h"' })
    const formats = () => [1, 2, 3, 5, 6, 7].map(r => sheet.getStyle(r, 2).numFmt ?? '').join('|')
    const before = formats()
    assert.equal(before, 'h:mm|h:mm|h:mm|[h]:mm|[h]:mm|h" h"')
    const steps = app.undo.undos.length
    change(app)
    assert.deepEqual([sheet.getValue(5, 2), formats()], [30.5, '|||||h" h"'], name)
    while (app.undo.undos.length > steps) app.doUndo()
    assert.equal(formats(), before, name)
    while (app.undo.redos.length > 0) app.doRedo()
    assert.equal(formats(), '|||||h" h"', name)
  }
})

test('records that are added right below what is printed are on paper, too; remarks and totals are not', async () => {
  const rows = ['Name|Team|Tel', 'a|Red|1', 'b|Blue|2', 'c|Red|3']
  const cases: [entries: string, last: number, area?: string][] = [
    ['d|Red|4', 4],
    ['d|Blue', 4],
    ['Call them all', 3],
    ['Total||6', 3],
    ['d||', 4, 'A1:A4'],
    ['d|Red|4', 2, 'A1:C3'],
  ]
  const bill = ['Item|Day|Price', 'a|1|10', 'b|2|20', 'c|3|30', 'Total||=SUM(C2:C4)', 'Bank|12|34', 'Thank you']
  for (const r of [4, 5, 6]) {
    const app = appWithRows(...bill.slice(0, r + 1))
    app.sheet.printArea = { r1: 0, c1: 0, r2: r, c2: 2 }
    for (const [c, text] of ['Paid', '5', '60'].entries()) type(app, r + 1, c, text)
    assert.equal(app.sheet.printArea.r2, r, 'notes below a bill')
  }
  const end = ({ sheet }: App): number | undefined => sheet.printArea?.r2
  for (const [entries, last, area = 'A1:C4'] of cases) {
    const app = appWithRows(...rows)
    app.sheet.printArea = rect(area)
    const before = end(app)
    const cells = entries.split('|')
    for (const [c, text] of cells.entries()) if (text) type(app, 4, c, text)
    assert.equal(end(app), last, entries)
    while (app.undo.undos.length > 0) app.doUndo()
    assert.equal(end(app), before, 'undone')
    const text = cells.join('\t')
    await pasteText(app, 'A5', `${text}\n${text}`)
    assert.equal(end(app), last === 4 ? 5 : last, `${entries} pasted`)
  }
})

test('a conditional format goes on over records that are added below, not over totals and what it never reached', async () => {
  const rows = ['Name|Due|Amt', 'a|1/5/2026|10', 'b|1/6/2026|20', 'c|1/7/2026|30']
  const cases: [column: number, typed: string, last: number][] = [
    [1, '1/8/2026', 4],
    [2, '40', 4],
    [2, '=SUM(C2:C4)', 3],
    [0, 'd', 4],
    [0, 'Total', 3],
    [1, 'open', 3],
  ]
  const ends = (app: App): number[] => app.sheet.condFormats.map(({ ranges }) => ranges[0]!.r2)
  for (const [c, typed, last] of cases) {
    const app = appWithRows(...rows)
    app.sheet.condFormats = [{ type: 'blanks', ranges: [{ r1: 1, c1: c, r2: 3, c2: c }] }]
    type(app, 4, c, typed)
    assert.deepEqual(ends(app), [last], typed)
    app.undo.undo()
    assert.deepEqual(ends(app), [3], 'undone')
    await pasteText(app, addr(4, c), `${typed}\n${typed}`)
    assert.deepEqual(ends(app), [last === 4 ? 5 : 3], `${typed} pasted`)
  }
  const other = appWithRows(...rows.map((row, i) => `${row}||${i}`))
  other.sheet.condFormats = [{ type: 'blanks', ranges: [{ r1: 1, c1: 2, r2: 3, c2: 2 }] }]
  await copyTo(other, 'E2:E3', 'C5')
  assert.deepEqual(ends(other), [5], 'copied from another list')
  const app = appWithRows(...rows)
  const ranges = [{ r1: 1, c1: 0, r2: 3, c2: 1 }]
  app.sheet.condFormats = [
    { type: 'blanks', ranges: [{ r1: 1, c1: 2, r2: 2, c2: 2 }] },
    { type: 'formula', formula: '=$B2<TODAY()', ranges },
    { type: 'formula', formula: '=MOD(ROW(),2)=0', ranges },
  ]
  type(app, 3, 2, '35')
  type(app, 4, 0, 'From the diary')
  assert.deepEqual(ends(app), [2, 3, 4])
  // Records without a date are passed over.
  type(app, 5, 0, 'f')
  type(app, 6, 0, 'g')
  type(app, 6, 1, '1/8/2026')
  assert.deepEqual(ends(app), [2, 6, 6])
  type(app, 7, 0, 'Total')
  type(app, 7, 1, '12')
  assert.deepEqual(ends(app), [2, 6, 6])
  // So does one with a gap that a record left when it was moved away.
  const list = appWithRows(...rows, 'd|1/8/2026|40')
  list.sheet.condFormats = [{ type: 'blanks', ranges: [{ r1: 1, c1: 2, r2: 4, c2: 2 }] }]
  list.setSelection({ r1: 2, c1: 0, r2: 2, c2: 2 })
  await list.cut()
  list.selectCell(9, 9)
  await list.paste()
  type(list, 2, 2, '25')
  assert.deepEqual(ends(list), [2])
})
