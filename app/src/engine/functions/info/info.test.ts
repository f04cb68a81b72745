import assert from 'node:assert/strict'
import { test } from 'node:test'
import { filledWorkbook, mismatches } from '../formula-cases.ts'

test('functions tell what kind a value is', () => {
  const differences = mismatches(
    [[1], [null], ["'"], ['x'], [true]],
    [
      ['=ISBLANK(A2)', true],
      ['=ISBLANK(A3)', false],
      ['=ISBLANK(A1:A2)', [[false], [true]]],
      ['=ISNONTEXT(A2)', true],
      ['=ISNUMBER({1,"a"})', [[true, false]]],
      ['=ISLOGICAL(A5)', true],
      ['=ISERR(NA())', false],
      ['=ISERROR(NA())', true],
      ['=ISNA(1/0)', false],
      ['=ISEVEN(-2.5)', true],
      ['=ISODD(TRUE)', true],
      ['=ISEVEN(A2)', true],
      ['=ISEVEN("x")', '#VALUE!'],
      ['=ISREF(A1)', true],
      ['=ISREF("A1")', false],
      ['=ISREF(A1:INDEX(A1:A5,3))', true],
      ['=ISREF(1/0)', false],
      ['=ISFORMULA("x")', '#VALUE!'],
      ['=ERROR.TYPE(#SPILL!)', 9],
      ['=ERROR.TYPE(5)', '#N/A'],
      ['=TYPE(A1:B2)', 64],
      ['=TYPE({1})', 64],
      ['=TYPE(A2)', 1],
      ['=TYPE(A4)', 2],
      ['=TYPE(1/0)', 16],
      ['=N("7")', 0],
      ['=N(TRUE)', 1],
      ['=SUM(N(A1:A2>0))', 1],
      ['=N(NA())', '#N/A'],
      ['=INFO("RELEASE")', 'Quintabel 1.0'],
      ['=INFO("directory")', '#VALUE!'],
    ],
  )
  assert.deepEqual(differences, [])
})

test('functions tell about cells and sheets', () => {
  const wb = filledWorkbook([
    [1, '=A1'],
    ['x', null, '5%'],
  ])
  const data = wb.addSheet('Data')
  wb.setInput(data, 0, 0, 'text')
  wb.filePath = '/home/ann/Budget.xlsx'
  const differences = mismatches(wb, [
    ['=ISFORMULA(B1)', true],
    ['=ISFORMULA(A1:B1)', [[false, true]]],
    ['=ISREF(Data!A1:B2)', true],
    ['=SHEET()', 1],
    ['=SHEET(Data!A1)', 2],
    ['=SHEET("DATA")', 2],
    ['=SHEET("none")', '#N/A'],
    ['=SHEETS()', 2],
    ['=SHEETS(Data!A1)', 1],
    ['=CELL("address",Data!B3:C4)', '$B$3'],
    ['=CELL("row")', 20],
    ['=CELL("COL",C1)', 3],
    ['=CELL("contents",Data!A1)', 'text'],
    ['=CELL("contents",Data!A2)', 0],
    ['=CELL("type",A2)&CELL("type",A1)&CELL("type",A3)', 'lvb'],
    ['=CELL("filename")', '/home/ann/[Budget.xlsx]Sheet1'],
    ['=MID(CELL("filename",Data!A1),FIND("]",CELL("filename",Data!A1))+1,256)', 'Data'],
    ['=CELL("sheetname",Data!A1)', 'Data'],
    ['=CELL("format",A1)&CELL("format",C2)', 'G0%'],
    ['=CELL("width",A1)', 9],
    ['=CELL("color",A1)', '#VALUE!'],
    ['=CELL(NA(),A1)', '#VALUE!'],
  ])
  assert.deepEqual(differences, [])
})
