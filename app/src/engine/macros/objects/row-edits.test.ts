// Rows that macros delete and insert in loops are edited together later; what the macro reads meanwhile must not show
// it.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { noteShifts } from '../../workbook/structure.ts'
import { macroBook } from './testing.ts'

/** The same numbers every time. */
function* numbers(seed: number): Generator<number> {
  for (let x = seed; ; ) yield (x = (x * 16_807) % 2_147_483_647)
}

test('cells read between edits of rows are those that stand there then', () => {
  const next = numbers(7)
  const draw = (below: number): number => next.next().value! % below
  const rows: (number | '')[] = Array.from({ length: 200 }, (_, i) => i + 1)
  const expected: string[] = []
  const code: string[] = ['For i = 1 To 200: Cells(i, 1) = i: Next', 'Range("C1") = "=SUM(A:A)"']
  for (let step = 0; step < 120; step++) {
    const at = draw(rows.length - 3)
    const count = 1 + draw(3)
    const inserts = step % 30 > 12
    code.push(`Rows("${at + 1}:${at + count}").${inserts ? 'Insert' : 'Delete'}`)
    if (inserts) rows.splice(at, 0, ...new Array<''>(count).fill(''))
    else rows.splice(at, count)
    const read = draw(rows.length)
    code.push(`Debug.Print Cells(${read + 1}, 1).${step % 2 ? 'Text' : 'Value'} & ""`)
    expected.push(String(rows[read]))
    if (step % 7 > 0) continue
    // What is written, searched or counted lies where it belongs, too.
    code.push(
      `Cells(${read + 1}, 1) = ${1000 + step}`,
      `Debug.Print Application.Match(${1000 + step}, Range("A:A"), 0) & ""`,
    )
    rows[read] = 1000 + step
    expected.push(String(read + 1))
  }
  code.push('Debug.Print Cells(Rows.Count, 1).End(xlUp).Row & ""')
  expected.push(String(rows.findLastIndex(value => value !== '') + 1))
  assert.deepEqual(macroBook().run(code.join('\n')), expected)
})

test('a rule that begins with the second record goes on comparing each with the one above it', () => {
  for (const isMerged of [false, true]) {
    const { run, wb } = macroBook({ A1: 'Day', A2: 'a', A3: 'a', A4: 'b', A5: 'c' })
    const { condFormats, merges } = wb.sheets[0]!
    // Next to merged cells each edit is made at once.
    if (isMerged) merges.push({ r1: 9, c1: 0, r2: 9, c2: 1 })
    condFormats.push({ type: 'formula', ranges: [{ r1: 2, c1: 0, r2: 4, c2: 1 }], formula: '=$A3<>$A2' })
    run('Rows(3).Insert: Rows("3:6").Insert: Rows(2).Insert')
    assert.equal(condFormats[0]!.formula, '=$A9<>$A8')
  }
})

test('formulas, names and events see deletions at once', () => {
  const cells = { A1: 1, A2: 2, A3: 3, A4: 4, B4: '=SUM(A1:A4)', B1: '=A4*10' }
  const { run, wb } = macroBook(cells)
  const lines = run(`Range("A4").Name = "Last"
Rows(2).Delete: ?Range("B3") & " " & Range("B1") & " " & Range("Last").Row
Rows(2).Delete: ?Range("B2").Formula & " " & ActiveSheet.UsedRange.Rows.Count
Rows(1).Delete`)
  assert.deepEqual(lines, ['8 40 3', '=SUM(A1:A2) 2'])
  assert.deepEqual([wb.sheets[0]!.getValue(0, 0), wb.sheets[0]!.getValue(0, 1)], [4, 4])
  const fired: string[] = []
  const book = macroBook(cells, {
    *fire(_event, { sheet }) {
      fired.push(String(sheet.getValue(0, 0)))
      yield* []
      return undefined
    },
  })
  book.run('Rows(1).Delete: Rows(1).Delete')
  assert.deepEqual(fired, ['2', '3'])
})

test('the rows of a loop go together', () => {
  const book = macroBook()
  book.run('Range("A1:E400") = 5')
  const loop = 'For i = 400 To 2 Step -2: If Cells(i, 1).Value = 5 Then Range("A" & i).EntireRow.Delete\nNext'
  const { shifts } = noteShifts(() => book.run(loop))
  assert.deepEqual([shifts.length, book.wb.sheets[0]!.usedBounds().r2], [1, 199])
})
