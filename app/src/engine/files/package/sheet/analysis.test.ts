import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addWatches } from '../../../analysis/watches.ts'
import { fillDataTable } from '../../../analysis/what-if/data-tables.ts'
import { refilter } from '../../../edit/filter/refilter.ts'
import { addSubtotals } from '../../../edit/lists/subtotals.ts'
import { Workbook } from '../../../index.ts'
import { changeLevels, foldOutline, outlineGroups } from '../../../workbook/outline.ts'
import { lossesOf } from '../../losses.ts'
import { openRows, reopened, savedParts } from '../package-fixture.ts'

const SHEET = 'xl/worksheets/sheet1.xml'

function listOf(...rows: (string | number)[][]): Workbook {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  for (const [r, row] of rows.entries()) for (const [c, value] of row.entries()) wb.setValue(sheet!, r, c, value)
  return wb
}

test('packages carry outlines with totals above their groups, and what folds under a filter', async () => {
  const wb = listOf(['Team', 'Points'], ['Red', 1], ['Red', 2], ['Blue', 3], ['Red', 4])
  const sheet = wb.sheets[0]!
  sheet.summaryAbove = true
  changeLevels(sheet, 'row', 2, 3, 1)
  foldOutline(sheet, 'row', () => true)
  sheet.filter = { r1: 0, c1: 0, r2: 4, c2: 1, criteria: { 0: { values: ['Red'] } } }
  refilter(sheet)
  const again = (await reopened(wb)).sheets[0]!
  assert.deepEqual(outlineGroups(again, 'row'), [{ level: 1, a: 2, b: 3, summary: 1, collapsed: true }])
  assert.deepEqual([[...again.hiddenRows], [...again.filteredRows]], [[2, 3], [3]])
  foldOutline(again, 'row', () => false)
  assert.deepEqual(
    [1, 2, 3, 4].filter(r => again.isRowHidden(r)),
    [3],
  )
})

test('the total of a last group that a filter hides comes back with its records', async () => {
  const wb = listOf(['Team', 'Points'], ['Red', 1], ['Red', 2], ['Blue', 3])
  const sheet = wb.sheets[0]!
  addSubtotals(sheet, { r1: 0, c1: 0, r2: 3, c2: 1 }, { by: 0, fn: 'sum', columns: [1], replace: true })
  sheet.filter = { r1: 0, c1: 0, r2: 4, c2: 1, criteria: { 0: { values: ['Red'] } } }
  refilter(sheet)
  const again = (await reopened(wb)).sheets[0]!
  assert.deepEqual([[...again.hiddenRows], [...again.filteredRows]], [[], [4, 5]])
})

test('totals leave out what a filter hides also where it hides everything', async () => {
  const wb = listOf(['Team', 'Points'], ['Red', 1], ['Blue', 3])
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 3, 1, '=SUBTOTAL(1,B2:B3)')
  sheet.filter = { r1: 0, c1: 0, r2: 2, c2: 1, criteria: { 0: { values: ['Green'] } } }
  refilter(sheet)
  assert.equal((await reopened(wb)).sheets[0]!.getValue(3, 1), sheet.getValue(3, 1))
})

test('a group whose rows are all hidden is folded, also when its file does not say so', async () => {
  const rows = [2, 3].map(r => `<row r="${r}" outlineLevel="1" hidden="1"><c r="A${r}"><v>1</v></c></row>`).join('')
  const [sheet] = (await openRows(rows)).sheets
  assert.deepEqual(outlineGroups(sheet!, 'row'), [{ level: 1, a: 1, b: 2, summary: 3, collapsed: true }])
})

test('groups that are open inside a folded one are open again after saving', async () => {
  const wb = listOf(['Points'], [1], [2], [3], [4])
  const sheet = wb.sheets[0]!
  changeLevels(sheet, 'row', 1, 4, 1)
  changeLevels(sheet, 'row', 1, 2, 1)
  foldOutline(sheet, 'row', ({ level }) => level === 1)
  const again = (await reopened(wb)).sheets[0]!
  assert.deepEqual(
    outlineGroups(again, 'row').map(({ level, collapsed }) => [level, collapsed]),
    [
      [1, true],
      [2, false],
    ],
  )
})

test('packages carry advanced filters: clearing one brings its rows back', async () => {
  const rows = [
    ['Team', 'Points'],
    ['Red', 1],
    ['Red', 1],
    ['Blue', 3],
    ['Red', 4],
  ]
  for (const unique of [false, true]) {
    const wb = listOf(...rows)
    const sheet = wb.sheets[0]!
    wb.setValue(sheet, 0, 4, 'Team')
    wb.setValue(sheet, 1, 4, 'Red')
    sheet.advFilter = { r1: 0, c1: 0, r2: 4, c2: 1, crit: { r1: 0, c1: 4, r2: 1, c2: 4 }, unique }
    refilter(sheet)
    const again = (await reopened(wb)).sheets[0]!
    assert.deepEqual(again.advFilter, sheet.advFilter)
    assert.deepEqual([[...again.filteredRows], again.hiddenRows.size], [unique ? [2, 3] : [3], 0])
    again.advFilter = null
    refilter(again)
    assert.equal(again.filteredRows.size, 0)
  }
})

test('packages carry scenarios, each under a name of its own, and tell of those that are too large', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const cells = [
    { r: 1, c: 1, v: 0.05 },
    { r: 2, c: 1, v: 'a <b>' },
    { r: 3, c: 1, v: true },
    { r: 4, c: 1, v: null },
  ]
  const many = Array.from({ length: 33 }, (_, r) => ({ r, c: 0, v: r }))
  sheet.scenarios = [
    { name: 'Best', cells, comment: 'so & so' },
    { name: 'best', cells: cells.slice(0, 1), comment: '' },
    { name: 'Large', cells: many, comment: '' },
  ]
  const again = (await reopened(wb)).sheets[0]!
  assert.deepEqual(again.scenarios, [sheet.scenarios[0], { ...sheet.scenarios[1], name: 'best (2)' }])
  assert.deepEqual(lossesOf(wb), [
    'The scenario "Large" changes more than 32 cells. Only Quintabel\'s own files hold it.',
  ])
})

test('packages carry data tables, which fill again', async () => {
  const wb = listOf(['Rate', 2], ['Twice'])
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 1, 1, '=B1*2')
  wb.setInput(sheet, 3, 1, '=B2')
  for (const [r, value] of [
    [4, 5],
    [5, 7],
  ] as const)
    wb.setValue(sheet, r, 0, value)
  const table = { r1: 3, c1: 0, r2: 5, c2: 1, row: null, col: { r: 0, c: 1 } }
  sheet.dataTables = [table]
  fillDataTable(sheet, table)
  assert.match((await savedParts(wb)).get(SHEET)!, /<f t="dataTable" ref="B5:B6"[^>]* r1="B1"\/>/)
  const again = (await reopened(wb)).sheets[0]!
  assert.deepEqual([again.getValue(4, 1), again.getValue(5, 1)], [10, 14])
  const { id: _own, ...saved } = sheet.dataTables[0]!
  assert.deepEqual(again.dataTables, [saved])
})

test('packages carry the cells of the Watch Window, which follow changes of the sheet', async () => {
  const wb = listOf(['Total', 1], ['Rest', 2])
  const [sheet] = wb.sheets
  const other = wb.addSheet('Other')
  addWatches(wb, sheet!, { r1: 0, c1: 1, r2: 1, c2: 1 })
  addWatches(wb, other, { r1: 4, c1: 2, r2: 4, c2: 2 })
  const watched = ({ sheets, props }: Workbook): unknown =>
    props.watches?.map(({ s, r, c }) => [sheets.findIndex(({ uid }) => uid === s), r, c])
  const once = await reopened(wb)
  once.insertRows(once.sheets[0]!, 1, 1)
  const expected = [
    [0, 0, 1],
    [0, 2, 1],
    [1, 4, 2],
  ]
  assert.deepEqual([watched(once), watched(await reopened(once))], [expected, expected])
})
