import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ERR, Workbook } from '../../index.ts'
import { pivotOf } from '../../workbook/pivot-records.ts'
import { internStyle } from '../../workbook/style.ts'
import { areaProblem } from '../area-problem.ts'
import { readColumns, readValues, wipe, writeValues } from './block-values.ts'

test('a block of values replaces what was there, as it is, and is read again', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 1, 1, '=1+1')
  wb.setInput(sheet, 0, 5, '=SUM(A1:D9)')
  wb.setInput(sheet, 0, 6, '=COUNTA(A1:D9)')
  const bold = internStyle({ bold: true })
  const values = ['=1+1', '007', 3, null, true, ERR.NA, 4.5, '', Number.NaN]
  wb.setInput(sheet, 2, 1, 'gone')
  writeValues(sheet, { r: 0, c: 0 }, 3, values, i => (i === 4 ? bold : undefined))
  assert.deepEqual(readValues(sheet, { r1: 0, c1: 0, r2: 2, c2: 2 }), [
    ...['=1+1', '007', 3, null, true, ERR.NA, 4.5, null, ERR.NUM],
  ])
  assert.deepEqual([sheet.getCell(0, 0)!.input, sheet.getCell(0, 1)!.input], ["'=1+1", "'007"])
  assert.equal(sheet.getCell(1, 1)!.style, bold)
  assert.equal(sheet.getCell(2, 1), undefined)
  assert.deepEqual([sheet.getValue(0, 5), sheet.getValue(0, 6)], [ERR.NA, 7])

  wb.batch(() => {
    wipe(sheet, { r1: 0, c1: 0, r2: 1, c2: 2 })
    writeValues(sheet, { r: 4, c: 0 }, 1, [1, 2])
    // Results hold for what was written before, although the batch goes on.
    assert.deepEqual(readColumns(sheet, { r1: 0, c1: 5, r2: 0, c2: 6 }), [[ERR.NUM], [4]])
  })
  assert.deepEqual(sheet.usedBounds(), { r1: 0, c1: 0, r2: 5, c2: 6 })
})

test('what spills is read, too', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 1, 0, '=SEQUENCE(3,2)')
  assert.deepEqual(readColumns(sheet, { r1: 0, c1: 1, r2: 2, c2: 2 }), [
    [null, 2, 4],
    [null, null, null],
  ])
})

test('what stands in the way of a block is named, the worst first', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const problem = (r1: number, c1: number, r2: number, c2: number, own = sheet.tables[0] ?? null): unknown =>
    areaProblem(sheet, { r1, c1, r2, c2 }, own)?.what ?? null
  wb.setInput(sheet, 0, 0, 'Name')
  wb.setStyle(sheet, 20, 0, { bold: true })
  const table = wb.addTable(sheet, { r1: 0, c1: 0, r2: 3, c2: 1 })
  sheet.pivots.push(pivotOf({ anchor: { r: 0, c: 3 }, out: { r1: 0, c1: 3, r2: 4, c2: 4 }, src: {} }))
  sheet.merges.push({ r1: 0, c1: 6, r2: 0, c2: 7 })
  wb.setInput(sheet, 10, 0, '=SEQUENCE(3)')
  assert.equal(areaProblem(sheet, { r1: 0, c1: 0, r2: 9, c2: 9 }, null)?.what, `another table (${table.name})`)
  assert.equal(problem(0, 0, 9, 9), 'a PivotTable')
  assert.equal(problem(0, 5, 9, 9), 'merged cells')
  assert.equal(problem(12, 0, 12, 0), "cells that aren't empty")
  assert.equal(problem(0, 0, 9, 1), null)
  assert.equal(problem(20, 0, 20, 0), null)
  assert.equal(problem(0, 0, 2 ** 20, 1), 'the edge of the sheet')
  assert.equal(areaProblem(sheet, { r1: 0, c1: 3, r2: 6, c2: 4 }, sheet.pivots[0]!), null)
  sheet.protection = {}
  assert.equal(problem(20, 0, 20, 0), 'protected cells')
  assert.equal(areaProblem(sheet, { r1: 20, c1: 0, r2: 20, c2: 0 }, null, true), null)
})
