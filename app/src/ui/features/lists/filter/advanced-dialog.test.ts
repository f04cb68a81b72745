import assert from 'node:assert/strict'
import { test } from 'node:test'
import { messagesOf } from '../../../testing/headless.ts'
import { appWithRows, inputsOf, rect } from '../../../testing/sheet-fixture.ts'

test('records are copied elsewhere, over the list itself too, once the user agrees', async () => {
  const app = appWithRows('Name|Points||Points', 'Ann|=2+3||>3', 'Bob|2', 'Cy|7')
  const questions: string[] = []
  let answer = false
  app.dialogs.confirm = async text => questions.push(text) > 0 && answer
  const run = (r: number, c: number) => app.runAdvancedFilter(rect('A1:B4'), rect('D1:D2'), { r, c }, false)
  await run(5, 0)
  assert.deepEqual([inputsOf(app, 'A6:B9'), questions.length], [['Name|Points', 'Ann|5', 'Cy|7', '|'], 0])
  await run(1, 0)
  assert.deepEqual([inputsOf(app, 'A2:B3'), questions.length], [['Ann|=2+3', 'Bob|2'], 1])
  answer = true
  await run(1, 0)
  assert.deepEqual(inputsOf(app, 'A1:B5'), ['Name|Points', 'Name|Points', 'Ann|5', 'Cy|7', '|'])
  app.doUndo()
  assert.deepEqual(inputsOf(app, 'A1:B4'), ['Name|Points', 'Ann|=2+3', 'Bob|2', 'Cy|7'])
})

test('what was copied from a longer list goes, and other cells below a copy stay', async () => {
  const app = appWithRows('Name|Points||Name|Points', 'Ann|5', 'Bob|2', 'Cy|7', 'Di|8')
  app.dialogs.confirm = async () => true
  const run = (list: string) => app.runAdvancedFilter(rect(list), null, { r: 0, c: 3 }, false)
  await run('A1:B5')
  app.wb.setInput(app.sheet, 6, 3, 'Note')
  await run('A1:B3')
  assert.deepEqual(inputsOf(app, 'D1:E7'), ['Name|Points', 'Ann|5', 'Bob|2', '|', '|', '|', 'Note|'])
  app.wb.setInput(app.sheet, 3, 3, 'Note')
  app.wb.setInput(app.sheet, 2, 3, null)
  app.wb.setInput(app.sheet, 2, 4, null)
  await run('A1:B3')
  assert.deepEqual(inputsOf(app, 'D3:D4'), ['Bob', 'Note'])
})

test('a filter in place says how many records it found, or what is wrong with its criteria', async () => {
  const app = appWithRows('Name|Points||Team', 'Ann|5||x', 'Bob|2', 'Ann|5')
  await app.runAdvancedFilter(rect('A1:B4'), rect('D1:D2'), null, false)
  await app.runAdvancedFilter(rect('A1:B4'), null, null, true)
  assert.deepEqual(messagesOf(app), ['The list has no column named "Team".', '2 of 3 records found'])
  assert.deepEqual([...app.sheet.filteredRows], [3])
  await app.runAdvancedFilter(rect('A1:B4'), null, { r: 1_048_574, c: 0 }, false)
  assert.match(messagesOf(app).at(-1)!, /beyond the end of the sheet/)
})
