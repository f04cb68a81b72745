import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import { reopened, savedParts, withoutTimes } from './package-fixture.ts'
import { viewGuid } from './views.ts'

test('custom views come back with what they hide, filter and print', async () => {
  assert.equal(viewGuid({ name: 'View' }, 0), '{D0487F68-EE0D-4E06-8983-6BBCE52DCCB6}')
  assert.equal(viewGuid({ name: 'Print' }, 1), '{F21C2B6B-E00C-4A6A-A548-3235DD2ADA59}')

  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, text] of ['Area', 'North', 'South', 'North'].entries()) wb.setInput(sheet, r, 0, text)
  const at = { r: 4, c: 1 }
  const look = {
    uid: sheet.uid,
    name: sheet.name,
    zoom: 80,
    view: null,
    sel: { ranges: [{ r1: 4, c1: 1, r2: 4, c2: 1 }], active: at, anchor: at },
    freeze: { rows: 2, cols: 1 },
    split: null,
    showGrid: false,
    showHeadings: true,
    hidden: false,
    filter: { r1: 0, c1: 0, r2: 3, c2: 0, criteria: { 0: { values: ['North'], blanks: false } } },
    hiddenCols: [2, 3],
    tables: [],
    hiddenRows: [7, 8, 9, 14],
    pageSetup: { landscape: true, titleRows: '$1:$2' },
    printArea: { r1: 0, c1: 0, r2: 9, c2: 3 },
  }
  wb.props.customViews = [
    { name: 'Small', active: sheet.uid, print: true, hidden: true, sheets: [look] },
    { name: 'Bare', active: sheet.uid, print: false, hidden: false, sheets: [{ ...look, zoom: 100 }] },
  ]
  const parts = await savedParts(wb)
  assert.match(parts.get('xl/workbook.xml')!, /_\.wvu\.Rows"[^>]*>'Sheet1'!\$8:\$10,'Sheet1'!\$15:\$15</)
  const back = await reopened(wb)
  const [small, bare] = back.props.customViews!
  const { uid, pageSetup, ...own } = look
  const { uid: _, pageSetup: setup, ...again } = small!.sheets[0]!
  assert.deepEqual(again, own)
  assert.deepEqual([setup!.landscape, setup!.titleRows], [true, '$1:$2'])
  assert.deepEqual([bare!.print, bare!.sheets[0]!.hiddenRows], [false, undefined])
  assert.deepEqual(withoutTimes(await savedParts(back)), withoutTimes(parts))

  wb.addTable(sheet, { r1: 0, c1: 0, r2: 3, c2: 0 })
  assert.doesNotMatch([...(await savedParts(wb)).values()].join(), /customSheetView|wvu/)
})
