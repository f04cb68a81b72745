import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../index.ts'
import { changeName } from './rename-name.ts'

test('formulas go on using a name that is changed', () => {
  const wb = new Workbook()
  const [first, second] = [wb.sheets[0]!, wb.addSheet('My Data')]
  wb.defineName('Tax', '=0.2')
  wb.defineName('Total', '=Tax*10')
  wb.defineName('Tax', '=0.5', second)
  const cases = [
    ['=tax+1', '=Rate+1', "='My Data'!Rate+1"],
    ['=LET(x,Tax,Tax,3,Tax*x)', '=LET(x,Rate,Tax,3,Tax*x)', "=LET(x,'My Data'!Rate,Tax,3,Tax*x)"],
    ['=LET(Tax,Tax,Tax)+Tax', '=LET(Tax,Rate,Tax)+Rate', "=LET(Tax,'My Data'!Rate,Tax)+'My Data'!Rate"],
    ['=LAMBDA(tax,tax+1)(Tax)', '=LAMBDA(tax,tax+1)(Rate)', "=LAMBDA(tax,tax+1)('My Data'!Rate)"],
    ["='My Data'!Tax", "='My Data'!Tax", "='My Data'!Tax"],
  ] as const
  const inputs = (): unknown[] => cases.map((_, r) => first.getCell(r, 0)?.input)
  for (const [r, [input]] of cases.entries()) wb.setInput(first, r, 0, input)
  wb.setInput(second, 0, 0, '=Tax')
  first.validations = [{ type: 'whole', v1: 'Tax', range: { r1: 0, c1: 0, r2: 0, c2: 0 } }]
  const values = (): unknown[] => cases.map((_, r) => first.getValue(r, 0))
  const before = values()

  changeName(wb, wb.getName('Tax')!, { name: 'Rate', formula: '=0.2' })
  assert.deepEqual(
    inputs(),
    cases.map(([, renamed]) => renamed),
  )
  assert.deepEqual(values(), before)
  assert.deepEqual(
    [...wb.names.values()].map(({ name, formula }) => `${name}=${formula}`),
    ['Total=Rate*10', 'Tax=0.5', 'Rate=0.2'],
  )
  assert.deepEqual([second.getCell(0, 0)?.input, first.validations[0]?.v1], ['=Tax', 'Rate'])

  changeName(wb, wb.getName('Rate')!, { name: 'Rate', formula: '=0.2', sheet: second })
  assert.deepEqual(
    inputs(),
    cases.map(([, , moved]) => moved),
  )
  assert.deepEqual(values(), before)
})

test('a function of one’s own is called by its new name', () => {
  const wb = new Workbook()
  wb.defineName('Twice', '=LAMBDA(x,x*2)')
  wb.setInput(wb.sheets[0]!, 0, 0, '=Twice(Twice(4))')
  changeName(wb, wb.getName('Twice')!, { name: 'Double', formula: '=LAMBDA(x,x*2)' })
  assert.equal(wb.sheets[0]!.getValue(0, 0), 16)
})
