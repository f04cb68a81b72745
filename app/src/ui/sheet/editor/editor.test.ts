import assert from 'node:assert/strict'
import { test } from 'node:test'
import { def } from '../../../engine/evaluate/registry.ts'
import { Workbook } from '../../../engine/index.ts'
import { acceptedText, type Candidate, fragmentTable, tableCandidates, wordCandidates } from './candidates.ts'
import { editText } from './edit-text.ts'
import { tableFragment } from './formula-text.ts'

test('a cell offers for editing what a person would type', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const cases: [value: number | string, format: string | null, text: string][] = [
    [0.1 + 0.2, null, '0.3'],
    [1e21, null, '1e+21'],
    [0.125, '0%', '12.5%'],
    [45000.5, 'yyyy-mm-dd', '3/15/2023 12:00:00 PM'],
    [45000, 'd-mmm', '3/15/2023'],
    [0.75, 'h:mm', '6:00:00 PM'],
    [83.45 / 86_400, 'mm:ss.00', '12:01:23.450 AM'],
    [38.5 / 24, '[h]:mm', '38:30:00'],
    [38.5 / 24, 'h:mm', '38:30:00'],
    [-3, 'm/d/yyyy', '-3'],
    [3e6, 'm/d/yyyy', '3000000'],
    ['00123', '@', '00123'],
  ]
  for (const [value, numFmt, text] of cases) {
    wb.setStyle(sheet, 0, 0, { numFmt })
    wb.setValue(sheet, 0, 0, value)
    assert.equal(editText(sheet, 0, 0), text)
  }
  wb.setInput(sheet, 1, 0, "'=A1")
  wb.setInput(sheet, 2, 0, '= sum( a1:b2 )')
  assert.deepEqual(
    [1, 2, 3].map(r => editText(sheet, r, 0)),
    ["'=A1", '= SUM( A1:B2 )', ''],
  )
})

const names = (candidates: readonly Candidate[]): string[] => candidates.map(({ name }) => name)

function salesBook(): Workbook {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [c, text] of ['Qty', 'Unit Price', 'Q1#Total'].entries()) wb.setInput(sheet, 0, c, text)
  wb.addTable(sheet, { r1: 0, c1: 0, r2: 3, c2: 2 }, { name: 'Sales' })
  wb.defineName('SalesTax', '0.2')
  return wb
}

test('completions are tables, then names, then functions in order', () => {
  const wb = salesBook()
  const [sheet] = wb.sheets
  const offered = (word: string): string[] => names(wordCandidates(wb, word, sheet!))
  wb.defineName('SalesOld', '1', wb.addSheet('Last year'))
  assert.deepEqual(offered('sal'), ['Sales', 'SalesTax', "'Last year'!SalesOld"])
  assert.deepEqual(offered('s').slice(3, 5), ['SCAN', 'SEARCH'])
  const many = Array.from({ length: 50 }, (_, i) => `ZZ${99 - i}`)
  def(many.join(' '), () => 1)
  assert.deepEqual(offered('zz'), many.reverse().slice(0, 40))
  assert.deepEqual(offered('_'), [])
})

test('a table offers its columns and parts, and accepting one writes a valid reference', () => {
  const wb = salesBook()
  const sheet = wb.sheets[0]!
  const offered = (text: string, r: number): string[] | null => {
    const fragment = tableFragment(text, text.length)!
    const table = fragmentTable(wb, fragment, { uid: sheet.uid, r, c: 1 })
    return table && tableCandidates(table, fragment).map(candidate => acceptedText(candidate, fragment))
  }
  assert.deepEqual(offered('=sales[', 20), [
    'sales[Qty]',
    'sales[[Unit Price]]',
    "sales[[Q1'#Total]]",
    'sales[#All]',
    'sales[#Data]',
    'sales[#Headers]',
    'sales[#Totals]',
    'sales[#This Row]',
  ])
  assert.deepEqual(offered('=[@q', 2), ['[@Qty]', "[@[Q1'#Total]]"])
  assert.deepEqual(offered('=Sales[zzz', 2), [])
  assert.equal(offered('=[@', 20), null)
  assert.equal(acceptedText({ name: 'SUM', kind: 'fn' }, null), 'SUM(')
})
