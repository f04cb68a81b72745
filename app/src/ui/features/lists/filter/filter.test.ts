import assert from 'node:assert/strict'
import { test } from 'node:test'
import { columnValues } from '../../../../engine/edit/filter/column-values.ts'
import type { FilterCriterion } from '../../../../engine/types.ts'
import { foldOutline, setLevel } from '../../../../engine/workbook/outline.ts'
import { Workbook } from '../../../../engine/workbook/workbook.ts'
import type { App } from '../../../app.ts'
import { keptNotices, messagesOf } from '../../../testing/headless.ts'
import { appWithRows, rect, typeRows } from '../../../testing/sheet-fixture.ts'
import { notices } from '../../../widgets/index.ts'

const LIST = ['Name|Team|Points', 'Ann|Red|5', 'Bob|Blue|7', 'Cy|Red|9', 'Di||3']

/** A list with filter buttons, and a total of its points that leaves out what is hidden. */
function filteredList(): App {
  const app = appWithRows(...LIST)
  typeRows(app, 'F1', ['=SUBTOTAL(9,C2:C9)'])
  app.toggleFilter()
  return app
}
/** The names that show, and the total. */
function shown(app: App): string {
  const names = [1, 2, 3, 4, 5].filter(r => !app.sheet.isRowHidden(r)).map(r => app.sheet.getValue(r, 0))
  return `${names.filter(name => name !== null).join(' ')} ${app.sheet.getValue(0, 5)}`
}

test('criteria hide rows, totals follow, and each step can be undone', () => {
  const app = filteredList()
  const steps: [col: number, criterion: FilterCriterion | null, result: string, found: string][] = [
    [1, { values: ['Red'], blanks: true }, 'Ann Cy Di 17', '3 of 4'],
    [2, { top: { n: 1 } }, 'Cy 9', '1 of 4'],
    [1, null, 'Cy 9', '1 of 4'],
    [2, { avg: 'below' }, 'Ann Di 8', '2 of 4'],
    [2, null, 'Ann Bob Cy Di 24', '4 of 4'],
  ]
  const results = ['Ann Bob Cy Di 24']
  for (const [col, criterion, result, found] of steps) {
    app.setFilterCriteria(col, criterion)
    assert.equal(shown(app), result)
    assert.equal(messagesOf(app).at(-1), `${found} records found`)
    results.push(result)
  }
  for (const result of results.reverse()) {
    assert.equal(shown(app), result)
    app.doUndo()
  }
  assert.equal(app.sheet.filter, null)
})

test('a filter ends with its headings, and shows all records again', () => {
  const app = filteredList()
  app.setFilterCriteria(1, { values: ['Blue'], blanks: false })
  app.selectRows(0)
  app.deleteRows()
  assert.equal(app.sheet.filter, null)
  assert.equal(app.sheet.filteredRows.size, 0)
  app.doUndo()
  assert.equal(shown(app), 'Bob 7')
})

test('entries right beside a table are filtered without it: it has its own filter', () => {
  const ways: ((app: App) => void)[] = [app => app.filterBySelected(), app => app.toggleFilter()]
  for (const filter of ways) {
    const app = appWithRows(...LIST.map((row, i) => `${row}|Note ${i}`))
    app.wb.addTable(app.sheet, rect('A1:C5'))
    app.selectCell(2, 3)
    filter(app)
    const { r1, c1, r2, c2 } = app.sheet.filter!
    assert.deepEqual({ r1, c1, r2, c2 }, rect('D1:D5'))
  }
})

test('a value picked in a table filters the table, never the sheet over it', t => {
  const app = appWithRows(...LIST)
  const table = app.wb.addTable(app.sheet, rect('A1:C5'))
  table.showFilter = false
  app.selectCell(1, 1)
  app.filterBySelected()
  assert.deepEqual([app.sheet.filter, table.showFilter], [null, true])
  assert.deepEqual(
    [1, 2, 3, 4].map(r => app.sheet.isRowFiltered(r)),
    [false, true, false, true],
  )

  app.clearAllFilters()
  app.toggleHeaderRow()
  const alert = t.mock.method(app.dialogs, 'alert', async () => {})
  app.filterBySelected()
  assert.equal(app.sheet.filter, null)
  assert.match(String(alert.mock.calls[0]?.arguments), /without a header row/)
})

test('a total that counts hidden rows, too, is told once', t => {
  const said: string[] = []
  t.mock.method(notices, 'show', (text: string) => void said.push(text))
  const cases: [total: string, expected: string[]][] = [
    ['||=SUM(C2:C5)', ['C6 also counts the rows that are hidden. For those that show, write =SUBTOTAL(9,C2:C5).']],
    [
      '||=AGGREGATE(9,0,C2:C5)',
      ['C6 also counts the rows that are hidden. For those that show, write =SUBTOTAL(9,C2:C5).'],
    ],
    // Who mends the first one only would print the others as they are.
    [
      '|=COUNTA(B2:B5)|=SUM(C2:C5)',
      ['B6 and C6 also count the rows that are hidden. For those that show, write formulas like =SUBTOTAL(3,B2:B5).'],
    ],
    [
      '|=SUBTOTAL(3,B2:B5)|=SUM(C2:C5)',
      ['C6 also counts the rows that are hidden. For those that show, write =SUBTOTAL(9,C2:C5).'],
    ],
    ['||=SUBTOTAL(9,C2:C5)', []],
    ['||=SUM(C2:C3)', []],
    ['||=SUM(C2:C5)\n||=SUBTOTAL(9,C2:C5)', []],
    // The sum of several lists needs the whole of each.
    [`||=SUM(C2:C5)${'\n'.repeat(9)}||=C6+C12`, []],
    // That of one team needs only its records.
    [
      `||=SUM(C2:C5)${'\n'.repeat(9)}|||=SUMIFS(C:C,B:B,"Red")`,
      ['C6 also counts the rows that are hidden. For those that show, write =SUBTOTAL(9,C2:C5).'],
    ],
  ]
  for (const [total, expected] of cases) {
    const app = appWithRows(...LIST, ...total.split('\n'))
    app.toggleFilter()
    app.setFilterCriteria(1, { values: ['Red', 'Blue'], blanks: true })
    assert.deepEqual(said, [])
    for (const team of ['Red', 'Blue']) app.setFilterCriteria(1, { values: [team] })
    assert.deepEqual(said.splice(0), expected)
  }
})

test('what is said of such totals names those that are left, and goes with the filter', t => {
  const { said, show } = keptNotices()
  t.mock.method(notices, 'show', show)
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const app = appWithRows(...LIST, '|=COUNTA(B2:B5)|=SUM(C2:C5)')
  const counting = (): string | undefined => {
    t.mock.timers.tick(500)
    return said()[0]?.split(' the rows')[0]
  }
  app.toggleFilter()
  app.setFilterCriteria(1, { values: ['Red'] })
  assert.equal(counting(), 'B6 and C6 also count')
  app.commitEdit({ uid: app.sheet.uid, r: 5, c: 1 }, '=SUBTOTAL(3,B2:B5)')
  assert.equal(counting(), 'C6 also counts')
  app.setFilterCriteria(1, null)
  assert.equal(counting(), undefined)
})

test('no record that a filter hides stays the active one', () => {
  const cases: [selected: string, values: string[], active: number, ranges: number][] = [
    ['C3', ['Red'], 3, 3],
    ['C4', ['Blue'], 2, 2],
    ['C2', ['Red'], 1, 1],
    // Below the list, where a new record would come, when none shows.
    ['C4', [], 5, 5],
    ['A2:C5', ['Blue'], 2, 1],
  ]
  for (const [selected, values, active, first] of cases) {
    const app = filteredList()
    app.setSelection(rect(selected))
    app.setFilterCriteria(1, { values })
    assert.deepEqual([app.sel.active.r, app.range.r1], [active, first], selected)
  }
})

test('what a filter finds in folded groups shows; the others stay folded', () => {
  const app = filteredList()
  const { sheet } = app
  sheet.summaryAbove = true
  for (const r of [2, 4]) setLevel(sheet, 'row', r, 1)
  foldOutline(sheet, 'row', () => true)
  app.setFilterCriteria(1, { values: ['Blue'] })
  assert.equal(shown(app), 'Bob 7')
  app.setFilterCriteria(1, null)
  assert.deepEqual([...sheet.hiddenRows], [4])
  app.doUndo()
  app.doUndo()
  assert.deepEqual([...sheet.hiddenRows], [2, 4])
})

test('a copy of a filtered sheet shows the same rows', () => {
  const app = filteredList()
  app.setFilterCriteria(1, { values: ['Red'] })
  app.duplicateSheet(app.sheet)
  assert.deepEqual([app.wb.sheets.length, shown(app)], [2, 'Ann Cy 14'])
})

test('rows come back when what hid them goes with its column or table', () => {
  const table = (app: App): void => void app.wb.addTable(app.sheet, rect('A1:C5'))
  const ways: [what: string, go: (app: App) => void, set?: (app: App) => void][] = [
    ['a column', app => (app.setSelection(rect('B1')), app.deleteCols())],
    ['cells', app => app.shiftCells(rect('B1:B5'), 'right', false)],
    ['the column of a table', app => (app.setSelection(rect('B1')), app.deleteCols()), table],
    ['the headers of a table', app => (app.setSelection(rect('A1')), app.deleteRows()), table],
  ]
  for (const [what, go, set] of ways) {
    const app = appWithRows(...LIST)
    if (set) set(app)
    else app.toggleFilter()
    app.setFilterCriteria(1, { values: ['Red'] })
    assert.equal(app.sheet.filteredRows.size, 2, what)
    go(app)
    assert.equal(app.sheet.filteredRows.size, 0, what)
    app.doUndo()
    assert.deepEqual([...app.sheet.filteredRows], [2, 4], what)
  }
  // What another column hides stays hidden, and rows that changed since stay as they are.
  const app = filteredList()
  app.setFilterCriteria(1, { values: ['Red'] })
  app.wb.setInput(app.sheet, 2, 1, 'Red')
  app.setSelection(rect('C1'))
  app.deleteCols()
  assert.deepEqual([...app.sheet.filteredRows], [2, 4])
})

test('an opened workbook shows the rows that it showed when it was saved', async () => {
  const app = filteredList()
  app.setFilterCriteria(1, { values: ['Red'] })
  typeRows(app, 'A6', ['Eve|Blue|1'])
  await app.loadWorkbook(Workbook.deserialize(app.wb.serialize()), '/tmp/List.quinta')
  assert.equal(shown(app), 'Ann Cy Eve 15')
  app.reapplyFilter()
  assert.equal(shown(app), 'Ann Cy 14')
})

test('the Filter command gives and takes the buttons', () => {
  const app = filteredList()
  assert.deepEqual([app.sheet.filter, app.filterTargets().length], [{ ...rect('A1:C5'), criteria: {} }, 1])
  app.setFilterCriteria(0, { values: ['Ann'] })
  app.toggleFilter()
  assert.deepEqual([app.sheet.filter, shown(app)], [null, 'Ann Bob Cy Di 24'])
  app.setSelection(rect('B1:C3'))
  app.toggleFilter()
  assert.deepEqual(app.sheet.filter, { ...rect('B1:C5'), criteria: {} })

  const below = appWithRows(...LIST, 'Team|City', 'Red|Bern')
  below.doCreateTable(rect('A1:C5'), true, null)
  below.selectCell(6, 0)
  below.toggleFilter()
  assert.deepEqual(below.sheet.filter, { ...rect('A6:C7'), criteria: {} })

  const blank = appWithRows()
  blank.toggleFilter()
  assert.deepEqual(messagesOf(blank), ['Select a cell in a range of data, then try again.'])
})

test('Reapply filters by what the cells hold now, rows added below included', () => {
  const app = filteredList()
  app.setFilterCriteria(2, { custom: { op1: 'gt', v1: '6' } })
  typeRows(app, 'A2', ['Ann|Red|8'])
  typeRows(app, 'A6', ['Eve|Red|1'])
  assert.equal(shown(app), 'Bob Cy Eve 17')
  app.reapplyFilter()
  assert.equal(shown(app), 'Ann Bob Cy 24')
  assert.equal(app.filterBottom(), 5)
  app.clearAllFilters()
  assert.equal(shown(app), 'Ann Bob Cy Di Eve 28')
})

test("filtering by a cell's value", () => {
  const cases: [cell: string, result: string][] = [
    ['B2', 'Ann Cy 14'],
    ['B5', 'Di 3'],
    ['C3', 'Bob 7'],
    ['H2', 'Ann Bob Cy Di 24'],
  ]
  for (const [cell, result] of cases) {
    const app = filteredList()
    app.setSelection(rect(cell))
    app.filterBySelected()
    assert.equal(shown(app), result, cell)
  }
  const app = appWithRows(...LIST)
  app.setSelection(rect('A2'))
  app.filterBySelected()
  assert.deepEqual([...app.sheet.filteredRows], [2, 3, 4])
  app.doUndo()
  assert.deepEqual([app.sheet.filter, app.sheet.filteredRows.size, app.undo.undos.length], [null, 0, 0])
})

test('tables filter by themselves, without their total row', () => {
  const app = filteredList()
  const { wb, sheet } = app
  typeRows(app, 'A11', ['Sum|x', 'a|1', 'b|2', 'Total|3'])
  const table = wb.addTable(sheet, rect('A11:B14'))
  table.totals = true
  assert.deepEqual([app.filterAt(11, 0), app.filterAt(1, 0), app.filterAt(1, 5)], [table, sheet.filter, null])
  app.setFilterCriteria(0, { values: ['a'] }, table)
  assert.deepEqual([...sheet.filteredRows], [12])
  // What was used last is used again, also after undo has replaced its record.
  app.curFilter = { uid: sheet.uid, table: table.name }
  app.doUndo()
  assert.equal(app.activeFilter(), sheet.tables[0])
  app.doRedo()
  app.setSelection(rect('A1'))
  app.toggleFilter()
  assert.deepEqual([sheet.filter, [...sheet.filteredRows]], [null, [12]])
  sheet.tables[0]!.showFilter = false
  app.reapplyFilter()
  assert.equal(app.filterAt(11, 0), null)
})

test('of several filters Clear ends that of the active cell first, and the others when it is used again', () => {
  const app = filteredList()
  const { wb, sheet } = app
  typeRows(app, 'A11', ['Sum|x', 'a|1', 'b|2'])
  const table = wb.addTable(sheet, rect('A11:B13'))
  app.setFilterCriteria(1, { values: ['Red'] }, sheet.filter)
  app.setFilterCriteria(0, { values: ['a'] }, table)
  app.curFilter = { uid: sheet.uid, table: table.name }
  app.setSelection(rect('A1'))
  app.clearAllFilters()
  assert.deepEqual([...sheet.filteredRows], [12])
  app.clearAllFilters()
  app.clearAllFilters()
  assert.deepEqual([sheet.filteredRows.size, app.undo.undos.at(-1)?.label], [0, 'Clear Filter'])
  app.doUndo()
  assert.deepEqual([...sheet.filteredRows], [12])
})

test('an advanced filter hides rows too, until it is cleared', () => {
  const app = filteredList()
  typeRows(app, 'J1', ['name', 'Ann', 'Di'])
  app.sheet.advFilter = { ...rect('A1:C5'), crit: rect('J1:J3'), unique: false }
  app.setFilterCriteria(1, { values: ['Red'] })
  assert.equal(shown(app), 'Ann 5')
  app.clearAllFilters()
  assert.equal(shown(app), 'Ann Cy 14')
})

test('the drop-down lists what the other columns let through', () => {
  const app = filteredList()
  const { sheet, wb } = app
  const valuesOf = (c: number) => columnValues(sheet, sheet.filter!, c)
  app.setFilterCriteria(1, { values: ['Red'], blanks: true })
  assert.deepEqual(valuesOf(2), { texts: ['3', '5', '9'], hasBlanks: false, isNumeric: true })
  assert.deepEqual(valuesOf(1), { texts: ['Blue', 'Red'], hasBlanks: true, isNumeric: false })
  typeRows(app, 'C2', ['n/a'])
  wb.setStyle(sheet, 3, 2, { numFmt: '0.00' })
  assert.deepEqual(valuesOf(2), { texts: ['3', '9.00', 'n/a'], hasBlanks: false, isNumeric: true })
})
