import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../index.ts'
import { parse, print, shiftAst } from '../parser/index.ts'
import { Formula } from './formula.ts'

const TYPED = [
  'A6',
  'A$6+$B7',
  'SUM($A$1:A6)*2',
  "SUM('My data'!C3:D9,5:7,B:B)",
  'IF(A6>"a1",{1,2;3,4},-B6%)',
  'Rate*Table1[@Qty]',
  '(A6)',
  'LET(x,A6,x+1)',
]

test('a filled formula is one formula with many texts', () => {
  const sheet = new Workbook().sheets[0]!
  for (const text of TYPED) {
    const tree = parse(text)
    const formula = new Formula(sheet, 5, 3, tree)
    for (const r of [5, 6, 40, 100_000]) {
      const there = shiftAst(tree, r - 5, 0)
      assert.equal(formula.inputAt(r), `=${print(there)}`)
      assert.ok(formula.isInputAt(r, formula.inputAt(r)))
      assert.ok(formula.isAt(r, there))
      assert.equal(formula.isAt(r + 1, there), formula.inputAt(r) === formula.inputAt(r + 1))
      assert.ok(!formula.isInputAt(r, `${formula.inputAt(r)}1`))
    }
  }
})

test('cells filled down share a formula, and each keeps its own references', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < 500; r++) {
      wb.setInput(sheet, r, 0, r)
      wb.setInput(sheet, r, 1, `=A${r + 1}*2`)
      wb.setInput(sheet, r, 2, `=SUM($A$1:A${r + 1})`)
    }
  })
  assert.equal(sheet.getCell(9, 1)!.formula, sheet.getCell(400, 1)!.formula)
  wb.setInput(sheet, 100, 0, 1100)
  assert.deepEqual(
    [99, 100, 101].map(r => [sheet.getValue(r, 1), sheet.getValue(r, 2)]),
    [
      [198, 4950],
      [2200, 6050],
      [202, 6151],
    ],
  )
  // What moves along with its cells stays one formula; what is held in place is rewritten.
  wb.insertRows(sheet, 0, 1)
  assert.equal(sheet.getCell(10, 1)!.formula, sheet.getCell(401, 1)!.formula)
  assert.deepEqual([sheet.getCell(401, 1)!.input, sheet.getCell(401, 2)!.input], ['=A402*2', '=SUM($A$2:A402)'])
  wb.deleteRows(sheet, 50, 100)
  wb.setInput(sheet, 1, 0, 1)
  assert.deepEqual([sheet.getCell(301, 1)!.input, sheet.getValue(301, 1)], ['=A302*2', 800])
})
