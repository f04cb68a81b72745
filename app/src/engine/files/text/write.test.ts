import assert from 'node:assert/strict'
import { test } from 'node:test'
import { dateToSerial } from '../../core/index.ts'
import { COMMAS } from '../../core/text-signs.ts'
import { Workbook } from '../../index.ts'
import { atOnce } from '../../workbook/record.ts'
import { workbookOfText } from './read.ts'
import { hidesSome, writingText } from './write.ts'

test('rows that are written step by step follow each other as on the sheet, empty ones too', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const filled: [number, number, string][] = [
    [1, 1, 'a,b'],
    [999, 0, '1.5'],
    [1000, 1, 'first of the next step'],
    [3500, 0, 'after an empty step'],
  ]
  for (const [r, c, text] of filled) wb.setInput(sheet, r, c, text)
  const shares: number[] = []
  const steps = writingText(sheet, COMMAS)
  let step = steps.next()
  for (; !step.done; step = steps.next()) shares.push(step.value)
  const lines = Array.from({ length: 3501 }, () => ',')
  lines[1] = ',"a,b"'
  lines[999] = '1.5,'
  lines[1000] = ',first of the next step'
  lines[3500] = 'after an empty step,'
  assert.deepEqual(step.value.split('\r\n'), lines)
  assert.equal(shares.length, 3)
})

test('amounts have no blanks around them, and what is hidden can be left out', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const rows = [
    ['Name', 'Secret', 'Sum'],
    ['Ann', 'x', '1596'],
    ['Bob', 'y', '1000000'],
    [' Eve', 'z', 'n/a'],
  ]
  for (const [r, row] of rows.entries()) for (const [c, text] of row.entries()) wb.setInput(sheet, r, c, text)
  for (let r = 1; r < 4; r++) {
    wb.setStyle(sheet, r, 2, { numFmt: '_($* #,##0.00_);_($* (#,##0.00);_($* "-"??_);_(@_)' })
  }
  const written = (onlyShown: boolean): string => atOnce(writingText(sheet, COMMAS, null, onlyShown))
  const all = ['Name,Secret,Sum', 'Ann,x,"$ 1,596.00"', 'Bob,y,"$ 1,000,000.00"', ' Eve,z,n/a']
  assert.equal(written(false), all.join('\r\n'))
  assert.equal(hidesSome(sheet), false)
  sheet.hiddenCols.add(1)
  sheet.filteredRows.add(2)
  assert.equal(written(false), all.join('\r\n'))
  assert.equal(written(true), ['Name,Sum', 'Ann,"$ 1,596.00"', ' Eve,n/a'].join('\r\n'))
  assert.equal(hidesSome(sheet), true)
})

test('losses are read as such again, in accounting formats and where only their colour shows them', async () => {
  const formats = [
    '_($* #,##0.00_);_($* (#,##0.00)',
    '_-* #,##0.00 €_-;-* #,##0.00 €_-',
    '_-* #,##0_-;-* #,##0_-',
    '#,##0;[Red]#,##0',
    '_ [$CHF-807]\\ * #,##0.00_ ;_ [$CHF-807]\\ * -#,##0.00_ ',
  ]
  for (const signs of [COMMAS, { separator: ';', decimal: ',' }] as const) {
    for (const numFmt of formats) {
      const wb = new Workbook()
      const sheet = wb.sheets[0]!
      for (const [r, value] of [-20, 1500, -1234567].entries()) {
        wb.setInput(sheet, r, 0, 'Sum')
        wb.setInput(sheet, r, 1, String(value))
        wb.setStyle(sheet, r, 1, { numFmt })
      }
      const { wb: again } = await workbookOfText(atOnce(writingText(sheet, signs)), signs, 'Sums')
      const values = [0, 1, 2].map(r => again.sheets[0]!.getValue(r, 1))
      assert.deepEqual(values, [-20, 1500, -1234567], `${numFmt} with ${signs.decimal}`)
    }
  }
})

test('days of another century than two digits of a year mean are written with all four', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const days: [year: number, numFmt: string, written: string][] = [
    [1900, 'd-mmm-yy', '26-Mar-1900'],
    [1901, 'mmm-yy', 'Mar-1901'],
    [1910, 'm/d/yy', '3/26/1910'],
    [2026, 'm/d/yy', '3/26/26'],
    [2026, 'mmm-yy', 'Mar-2026'],
  ]
  for (const [r, [year, numFmt]] of days.entries()) {
    wb.setValue(sheet, r, 0, dateToSerial(year, 3, 26))
    wb.setStyle(sheet, r, 0, { numFmt })
  }
  assert.deepEqual(
    atOnce(writingText(sheet, COMMAS)).split('\r\n'),
    days.map(([, , written]) => written),
  )
})

test('numbers that a format fills with zeros to thousands are written without these', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, value] of [950, -5, 0, 1234].entries()) {
    wb.setValue(sheet, r, 0, value)
    wb.setStyle(sheet, r, 0, { numFmt: '0,000' })
  }
  assert.equal(atOnce(writingText(sheet, COMMAS)), ['950', '-5', '0', '"1,234"'].join('\r\n'))
})

test('the sheet of a text is called like its file, as far as there is room for whole signs', async () => {
  const { wb } = await workbookOfText('a,b', COMMAS, `${'n'.repeat(30)}😀`)
  assert.equal(wb.sheets[0]!.name, 'n'.repeat(30))
})
