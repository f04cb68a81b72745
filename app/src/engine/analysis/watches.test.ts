import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../index.ts'
import { addWatches, namesOfCells, removeWatches, watchedCell, watchesOf } from './watches.ts'

test('watched cells show what they come to, are listed once, and keep secrets of protected sheets', () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  const other = wb.addSheet('Other')
  wb.setInput(sheet!, 0, 0, '=1/0')
  wb.setInput(sheet!, 0, 1, '=1/4')
  wb.setStyle(sheet!, 0, 1, { numFmt: '0%', hidden: true })
  wb.defineName('elsewhere', '=Other!$A$1')
  wb.defineName('share', '=Sheet1!$B$1')
  addWatches(wb, sheet!, { r1: 0, c1: 0, r2: 0, c2: 1 })
  addWatches(wb, sheet!, { r1: 0, c1: 1, r2: 0, c2: 2 })
  addWatches(wb, other, { r1: 0, c1: 0, r2: 0, c2: 0 })
  const shown = () =>
    watchesOf(wb).map(watch => {
      const { name, address, value, formula } = watchedCell(wb, watch, namesOfCells(wb))!
      return [name, address, value, formula].join('|')
    })
  assert.deepEqual(shown(), ['|A1|#DIV/0!|=1/0', 'share|B1|25%|=1/4', '|C1||', 'elsewhere|A1||'])
  sheet!.protection = {}
  assert.equal(shown()[1], 'share|B1|25%|')
  removeWatches(wb, watchesOf(wb).slice(0, 2))
  wb.deleteSheet(other)
  assert.deepEqual(shown(), ['|C1||'])
})
