// Totals of a long column read again only what an edit has changed: they must stay those of reading all of it, also
// where the column holds totals of itself, and where texts, blanks and errors come and go.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../index.ts'

const ROWS = 600
const TOTALS = ['SUM(A:A)', 'SUM(A1:A450)', 'SUM(A101:A520)', 'AVERAGE(A2:A599)', 'MAX(A:A)', 'COUNT(A1:A300)']
/** Totals within the column itself, and what refers to them. */
const INSIDE: readonly (readonly [r: number, formula: string])[] = [
  [300, '=SUM(A1:A300)'],
  [301, '=A301/2'],
  [420, '=IF(B1>50,"much",SUM(A1:A400))'],
  [540, '=IF(B1>90,1/0,B1)'],
]

test('totals after many edits of a long column are those of reading it again', () => {
  const books = [new Workbook(), new Workbook()] as const
  let state = 7
  const random = (limit: number): number => {
    state = (state * 48_271) % 2_147_483_647
    return state % limit
  }
  const edit = (r: number, c: number, value: string | number | null): void => {
    for (const wb of books) {
      const sheet = wb.sheets[0]!
      if (wb === books[1]) for (const other of wb.sheets) other.dropAllCache()
      wb.setInput(sheet, r, c, value)
    }
  }
  for (const wb of books) {
    const sheet = wb.sheets[0]!
    wb.batch(() => {
      for (let r = 0; r < ROWS; r++) wb.setInput(sheet, r, 0, ((r * 7919) % 1009) / 100)
      for (const [r, formula] of INSIDE) wb.setInput(sheet, r, 0, formula)
      for (const [i, total] of TOTALS.entries()) wb.setInput(sheet, i, 3, `=${total}`)
    })
  }
  const inside = new Set(INSIDE.map(([r]) => r))
  for (let i = 0; i < 1500; i++) {
    const r = random(ROWS)
    if (random(10) === 0) edit(0, 1, random(100))
    else if (!inside.has(r))
      edit(r, 0, random(15) === 0 ? ['text', null, '=B1', '=B1+1'][random(4)]! : random(1000) / 100)
    const [now, expected] = books.map(wb => TOTALS.map((_, at) => wb.sheets[0]!.getValue(at, 3)))
    assert.deepEqual(now, expected, `edit ${i}`)
  }
})
