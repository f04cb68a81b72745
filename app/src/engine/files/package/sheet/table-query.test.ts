import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Table } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import { openParts, relationships, savedParts } from '../package-fixture.ts'

const field = (id: number, name: string, column: number): string =>
  `<queryTableField id="${id}" name="${name}" tableColumnId="${column}"/>`
const added = (id: number, column: number): string =>
  `<queryTableField id="${id}" dataBound="0" tableColumnId="${column}"/>`
const query = (start: string, fields: readonly string[], deleted = ''): string =>
  `<queryTable name="Q"><queryTableRefresh ${start}><queryTableFields count="${fields.length}">${fields.join('')}</queryTableFields>${deleted}</queryTableRefresh></queryTable>`
const FIELDS = [field(1, 'Day', 1), field(2, 'City', 2), field(3, 'Sales', 3)] as const

test('the query that fills a table stays with it, and knows the columns that were added, renamed and deleted', async () => {
  const columns = ['Day', 'City', 'Sales']
    .map((name, i) => `<tableColumn id="${i + 1}" name="${name}" queryTableFieldId="${i + 1}"/>`)
    .join('')
  const cases: [change: (wb: Workbook, sheet: Sheet, table: Table) => void, expected: string][] = [
    [() => {}, query('nextId="4"', FIELDS)],
    [(wb, _, table) => wb.renameTableColumn(table, 1, 'Town'), query('nextId="4"', FIELDS)],
    [
      (wb, sheet) => wb.insertCols(sheet, 1, 1),
      query('nextId="5"', [field(1, 'Day', 1), added(4, 2), field(2, 'City', 3), field(3, 'Sales', 4)]),
    ],
    [
      (wb, sheet, table) => wb.resizeTable(sheet, table, { r1: 0, c1: 0, r2: 2, c2: 3 }),
      query('nextId="5" unboundColumnsRight="1"', [...FIELDS, added(4, 4)]),
    ],
    [
      (wb, sheet) => wb.deleteCols(sheet, 0, 1),
      query(
        'nextId="4"',
        [field(2, 'City', 1), field(3, 'Sales', 2)],
        '<queryTableDeletedFields count="1"><deletedField name="Day"/></queryTableDeletedFields>',
      ),
    ],
  ]
  for (const [change, expected] of cases) {
    const wb = await openParts({
      'xl/_rels/workbook.xml.rels': relationships(
        ['r1', 'worksheet', 'worksheets/sheet1.xml'],
        ['c', 'connections', 'connections.xml'],
      ),
      'xl/connections.xml': '<connections/>',
      'xl/worksheets/sheet1.xml': '<worksheet><sheetData/><tableParts><tablePart r:id="t"/></tableParts></worksheet>',
      'xl/worksheets/_rels/sheet1.xml.rels': relationships(['t', 'table', '../tables/table1.xml']),
      'xl/tables/table1.xml': `<table id="1" name="T" displayName="T" ref="A1:C3"><tableColumns>${columns}</tableColumns></table>`,
      'xl/tables/_rels/table1.xml.rels': relationships(['q', 'queryTable', '../queryTables/queryTable1.xml']),
      'xl/queryTables/queryTable1.xml': query('nextId="4"', FIELDS),
    })
    const [sheet] = wb.sheets
    change(wb, sheet!, sheet!.tables[0]!)
    assert.equal((await savedParts(wb)).get('xl/queryTables/queryTable1.xml'), expected)
  }
})
