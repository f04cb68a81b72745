import assert from 'node:assert/strict'
import { test } from 'node:test'
import { changeLevels, clearOutline, foldOutline, outlineGroups } from './outline.ts'
import type { Sheet } from './sheet.ts'
import { deleteRows, insertRows } from './structure.ts'
import { Workbook } from './workbook.ts'

const newSheet = (): Sheet => new Workbook().sheets[0]!
/** Groups as "level: first to last, summary", with a plus when they are folded. */
const groupsOf = (sheet: Sheet): string[] =>
  outlineGroups(sheet, 'row').map(
    ({ level, a, b, summary, collapsed }) => `${level}: ${a}-${b}, ${summary}${collapsed ? ' +' : ''}`,
  )

test('runs of a level or deeper are groups, whatever the order of the levels', () => {
  const sheet = newSheet()
  sheet.rowLevels = new Map([8, 2, 5, 3, 4].map(r => [r, r === 3 || r === 4 ? 2 : 1]))
  assert.deepEqual(groupsOf(sheet), ['1: 2-5, 6', '1: 8-8, 9', '2: 3-4, 5'])
  sheet.summaryAbove = true
  assert.deepEqual(groupsOf(sheet), ['1: 2-5, 1', '1: 8-8, 7', '2: 3-4, 2'])
  assert.deepEqual(outlineGroups(sheet, 'col'), [])
})

test('groups that end together fold one by one', () => {
  const sheet = newSheet()
  changeLevels(sheet, 'row', 1, 9, 1)
  changeLevels(sheet, 'row', 4, 9, 1)
  foldOutline(sheet, 'row', ({ level }) => level >= 2)
  assert.deepEqual(groupsOf(sheet), ['1: 1-9, 10', '2: 4-9, 10 +'])
  assert.deepEqual([...sheet.hiddenRows], [4, 5, 6, 7, 8, 9])
  foldOutline(sheet, 'row', ({ level }) => level >= 1)
  assert.deepEqual(groupsOf(sheet), ['1: 1-9, 10 +', '2: 4-9, 10 +'])
})

test('what is taken out of a folded group stays hidden, and a group with a new end opens', () => {
  const sheet = newSheet()
  changeLevels(sheet, 'row', 1, 5, 1)
  foldOutline(sheet, 'row', () => true)
  changeLevels(sheet, 'row', 3, 3, -1)
  foldOutline(sheet, 'row')
  assert.deepEqual(groupsOf(sheet), ['1: 1-2, 3', '1: 4-5, 6 +'])
  assert.deepEqual([...sheet.hiddenRows], [3, 4, 5])
  changeLevels(sheet, 'row', 6, 6, 1)
  foldOutline(sheet, 'row')
  assert.deepEqual(groupsOf(sheet), ['1: 1-2, 3', '1: 4-6, 7'])
  foldOutline(sheet, 'row', () => true)
  clearOutline(sheet)
  assert.deepEqual([[...sheet.hiddenRows], groupsOf(sheet), sheet.rowCollapsed.size], [[3], [], 0])
})

test('folded groups stay folded when a row comes or goes beside them', () => {
  const sheet = newSheet()
  changeLevels(sheet, 'row', 1, 3, 1)
  changeLevels(sheet, 'row', 5, 7, 1)
  foldOutline(sheet, 'row', () => true)
  insertRows(sheet.wb, sheet, 4, 1)
  assert.deepEqual(groupsOf(sheet), ['1: 1-3, 4 +', '1: 6-8, 9 +'])
  deleteRows(sheet.wb, sheet, 9, 1)
  assert.deepEqual(groupsOf(sheet), ['1: 1-3, 4 +', '1: 6-8, 9 +'])
  deleteRows(sheet.wb, sheet, 4, 2)
  assert.deepEqual(groupsOf(sheet), ['1: 1-6, 7 +'])
  sheet.summaryAbove = true
  foldOutline(sheet, 'row', () => true)
  insertRows(sheet.wb, sheet, 1, 2)
  assert.deepEqual([groupsOf(sheet), [...sheet.rowCollapsed]], [['1: 3-8, 2 +'], [2]])
})

test('a folded group that joins one that shows unfolds, and what is folded inside it stays so', () => {
  const sheet = newSheet()
  changeLevels(sheet, 'row', 1, 5, 1)
  changeLevels(sheet, 'row', 2, 3, 1)
  changeLevels(sheet, 'row', 7, 8, 1)
  foldOutline(sheet, 'row', ({ a }) => a < 7)
  deleteRows(sheet.wb, sheet, 6, 1)
  assert.deepEqual(
    [groupsOf(sheet), [...sheet.hiddenRows]],
    [
      ['1: 1-7, 8', '2: 2-3, 4 +'],
      [2, 3],
    ],
  )
  // Above the first row there is no place for a sign.
  sheet.summaryAbove = true
  foldOutline(sheet, 'row', ({ level }) => level === 1)
  deleteRows(sheet.wb, sheet, 0, 1)
  assert.deepEqual([...sheet.hiddenRows], [])
})
