import assert from 'node:assert/strict'
import { test } from 'node:test'
import { wordsOf } from '../files/package/styles/words.ts'
import { Workbook } from '../workbook/workbook.ts'
import { replaceStretch } from './words.ts'

test('a word that is replaced leaves the fonts of the words around it', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const text = 'Note: teh sum'
  const bold = { bold: true }
  const cases: [from: number, to: number, by: string, now: string, runs: object[]][] = [
    [6, 9, 'whole', 'Note: whole sum', [{ n: 5, look: bold }, { n: 10 }]],
    [0, 4, 'Remark', 'Remark: teh sum', [{ n: 7, look: bold }, { n: 8 }]],
    [5, 5, '!', 'Note:! teh sum', [{ n: 6, look: bold }, { n: 8 }]],
    [4, 9, '', 'Note sum', [{ n: 4, look: bold }, { n: 4 }]],
    [0, 5, '', ' teh sum', [{ n: 8 }]],
  ]
  for (const [from, to, by, now, runs] of cases) {
    wb.setValue(sheet, 0, 0, text)
    wb.setStyle(sheet, 0, 0, { words: wordsOf(text, [{ n: 5, look: bold }, { n: 8 }], 'Calibri') })
    replaceStretch(sheet, 0, 0, from, to, by)
    const { value, style } = sheet.getCell(0, 0)!
    assert.deepEqual([value, style?.words?.text, style?.words?.runs], [now, now, runs])
  }
})
