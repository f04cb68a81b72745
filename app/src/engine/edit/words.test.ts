import assert from 'node:assert/strict'
import { test } from 'node:test'
import { wordsOf } from '../files/package/styles/words.ts'
import type { StylePatch, WordFormats } from '../types.ts'
import { mergeStyle } from '../workbook/style.ts'
import { Workbook } from '../workbook/workbook.ts'
import { formatStretch, keepWords, replaceStretch } from './words.ts'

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

const free = {
  text: 'Delivery free here',
  runs: [{ n: 9 }, { n: 4, look: { bold: true, color: '#ff0000' } }, { n: 5 }],
  xml: '',
}

test('a change of the letters in a cell leaves its words what it does not name', () => {
  const cases: [patch: StylePatch, look: object | undefined][] = [
    [{ size: 14 }, { bold: true, color: '#ff0000', size: 14 }],
    [
      { bold: null, italic: true },
      { color: '#ff0000', italic: true },
    ],
    [{ fill: '#ffff00' }, { bold: true, color: '#ff0000' }],
    [{ words: null }, undefined],
  ]
  for (const [patch, look] of cases) {
    const words = mergeStyle({ words: free }, patch)?.words
    assert.deepEqual(words && { ...words.runs[1]!.look }, look, JSON.stringify(patch))
  }
})

test('marked letters get a look of their own; one that all have is that of the cell', () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  const plain: WordFormats = { text: 'within 14 days', runs: [{ n: 14 }], xml: '' }
  const bold = (from: number, to: number, words = plain) =>
    formatStretch(words, from, to, { size: 12, fill: '#ffff00' }, () => ({ bold: true }))
  assert.deepEqual(bold(7, 14).runs, [{ n: 7 }, { n: 7, look: { bold: true, size: 12 } }])
  wb.setValue(sheet!, 0, 0, plain.text)
  wb.setStyle(sheet!, 0, 0, { italic: true })
  keepWords(sheet!, 0, 0, bold(0, 7, bold(7, 14)))
  assert.deepEqual(sheet!.getStyle(0, 0), { bold: true, size: 12 })
})
