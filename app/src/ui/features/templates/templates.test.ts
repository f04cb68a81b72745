import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isErr } from '../../../engine/core/index.ts'
import { Workbook } from '../../../engine/index.ts'
import { layOutPages } from '../../../engine/pages/layout.ts'
import { accessibilityIssues } from '../../../engine/review/accessibility.ts'
import { area } from './draft.ts'
import { buildTemplate, TEMPLATES } from './index.ts'

/** What is typed into a template, and the cell that must follow. */
const USES: {
  readonly [id: string]: { type: readonly [cell: string, text: string][]; shows: string; value: unknown }
} = {
  budget: { type: [['D8', '4000']], shows: 'E4', value: 1018 },
  invoice: { type: [['C15', '2']], shows: 'E30', value: 3136.32 },
  todo: { type: [['F7', 'Done']], shows: 'E4', value: 0 },
  calendar: {
    type: [
      ['K3', '2'],
      ['K5', '2027'],
      ['K7', 'Monday'],
    ],
    shows: 'B3',
    value: 'Monday',
  },
  expenses: { type: [['E9', '100']], shows: 'H9', value: 211.5 },
  timesheet: { type: [['E13', '6:00 PM']], shows: 'G16', value: 43.25 },
  loan: { type: [['C5', '1']], shows: 'B24', value: '' },
  inventory: { type: [['E8', '40']], shows: 'G4', value: 3 },
}

for (const { id } of TEMPLATES) {
  test(`the template "${id}" works and fits its paper`, () => {
    const wb = buildTemplate(id)!
    const [sheet] = wb.sheets
    sheet!.eachValue(sheet!.usedBounds(), (value, r, c) => {
      assert.ok(!isErr(value), `row ${r + 1}, column ${c + 1}`)
      return undefined
    })
    assert.deepEqual(accessibilityIssues(wb), [])
    const { colBreaks, rowBreaks } = layOutPages(sheet!)!
    assert.deepEqual([colBreaks.length, rowBreaks.length], [0, id === 'loan' ? 1 : 0])
    const { type, shows, value } = USES[id]!
    for (const [cell, text] of type) {
      const { r1, c1 } = area(cell)
      wb.setInput(sheet!, r1, c1, text)
    }
    const at = area(shows)
    const result = sheet!.getValue(at.r1, at.c1)
    assert.equal(typeof result === 'number' ? Math.round(result * 100) / 100 : result, value)
    assert.doesNotThrow(() => Workbook.deserialize(JSON.parse(JSON.stringify(wb.serialize()))))
  })
}

test('an unknown template is none', () => assert.equal(buildTemplate('none'), null))

test('the budget counts an expense that somebody adds in a line of its own', () => {
  const wb = buildTemplate('budget')!
  const sheet = wb.sheets[0]!
  wb.insertRows(sheet, 15, 1)
  wb.setInput(sheet, 15, 3, '20')
  assert.deepEqual([sheet.getValue(25, 1), sheet.getValue(25, 4)], ['Total expenses', -76])
})
