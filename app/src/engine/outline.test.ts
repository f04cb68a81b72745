import assert from 'node:assert/strict'
import { test } from 'node:test'
import { outlineGroups } from './outline.ts'
import { Workbook } from './workbook/workbook.ts'

test('runs of a level or deeper are groups, collapsed when the line after them says so', () => {
  const sheet = new Workbook().sheets[0]!
  sheet.rowLevels = new Map([2, 3, 4, 5, 8].map(r => [r, r === 3 || r === 4 ? 2 : 1]))
  sheet.rowCollapsed = new Set([5, 9])
  assert.deepEqual(outlineGroups(sheet, 'row'), [
    { level: 1, a: 2, b: 5, collapsed: false },
    { level: 1, a: 8, b: 8, collapsed: true },
    { level: 2, a: 3, b: 4, collapsed: true },
  ])
  assert.deepEqual(outlineGroups(sheet, 'col'), [])
})
