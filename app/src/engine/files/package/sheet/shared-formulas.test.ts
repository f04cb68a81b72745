import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../../index.ts'
import { openRows, reopened, savedParts } from '../package-fixture.ts'

/** The `f` elements of a saved sheet with their cells. */
async function formulasOf(wb: Workbook): Promise<string[]> {
  const sheet = (await savedParts(wb)).get('xl/worksheets/sheet1.xml')!
  return [...sheet.matchAll(/<c r="(\w+)"[^>]*>(<f.*?(?:\/>|<\/f>))/g)].map(([, cell, formula]) => `${cell} ${formula}`)
}
const inputsOf = (wb: Workbook): string[] => [...wb.sheets[0]!.cells.values()].map(cell => cell.input ?? '')

test('a formula that was filled down is written once, with the area of its cells', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  wb.batch(() => {
    for (let r = 0; r < 5; r++) {
      wb.setInput(sheet!, r, 1, `=A${r + 1}*$D$1`)
      wb.setInput(sheet!, r, 2, `=IF(SUM(A${r + 1}:B${r + 1})>1,"a<b",${r === 2 ? 'A9' : `A$${1}`})`)
    }
  })
  assert.deepEqual(await formulasOf(wb), [
    'B1 <f t="shared" ref="B1:B5" si="0">A1*$D$1</f>',
    'C1 <f t="shared" ref="C1:C2" si="1">IF(SUM(A1:B1)&gt;1,"a&lt;b",A$1)</f>',
    'B2 <f t="shared" si="0"/>',
    'C2 <f t="shared" si="1"/>',
    'B3 <f t="shared" si="0"/>',
    'C3 <f>IF(SUM(A3:B3)&gt;1,"a&lt;b",A9)</f>',
    'B4 <f t="shared" si="0"/>',
    'C4 <f t="shared" ref="C4:C5" si="2">IF(SUM(A4:B4)&gt;1,"a&lt;b",A$1)</f>',
    'B5 <f t="shared" si="0"/>',
    'C5 <f t="shared" si="2"/>',
  ])
  assert.deepEqual(inputsOf(await reopened(wb)), inputsOf(wb))
})

test('a long column has the text of its formula every 10,000 rows', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  wb.batch(() => {
    for (let r = 0; r < 20_001; r++) wb.setInput(sheet!, r, 1, `=A${r + 1}+1`)
  })
  assert.deepEqual(
    (await formulasOf(wb)).filter(formula => formula.endsWith('</f>')),
    [
      'B1 <f t="shared" ref="B1:B10000" si="0">A1+1</f>',
      'B10001 <f t="shared" ref="B10001:B20000" si="1">A10001+1</f>',
      'B20001 <f>A20001+1</f>',
    ],
  )
  assert.deepEqual(inputsOf(await reopened(wb)), inputsOf(wb))
})

test('formulas that some programs would not move along are written in each cell', async () => {
  const wb = new Workbook()
  wb.addSheet('Other')
  const [sheet] = wb.sheets
  wb.defineName('Rate', '=Sheet1!$H$1')
  // "1" stands for the row.
  const formulas = ['=Other!A1', '=A1*Rate', '=COUNTIF(A:A,A1)', '=SUM(1:1)', '=SEQUENCE(A1,A1)', '=SUM(A1#)']
  wb.batch(() => {
    for (const [i, formula] of formulas.entries()) {
      for (let r = 0; r < 2; r++) wb.setInput(sheet!, r + 2 * i, 4, formula.replaceAll('1', String(r + 1)))
    }
  })
  const written = await formulasOf(wb)
  assert.equal(written.length, 2 * formulas.length)
  assert.doesNotMatch(written.join('\n'), /shared/)
  assert.deepEqual(inputsOf(await reopened(wb)), inputsOf(wb))

  // Formulas that can't be calculated keep their text.
  const cell = (r: number): string => `<row r="${r}"><c r="A${r}"><f>SUM(B1:B3 B1:C1)</f><v>2</v></c></row>`
  assert.deepEqual(await formulasOf(await openRows(cell(1) + cell(2))), [
    'A1 <f>SUM(B1:B3 B1:C1)</f>',
    'A2 <f>SUM(B1:B3 B1:C1)</f>',
  ])
})
