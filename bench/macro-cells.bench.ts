// What macros do with cells, against the same done by the engine alone.
import { writeValues } from '../app/src/engine/edit/blocks/index.ts'
import { runSync, VbaProgram } from '../app/src/engine/macros/language/index.ts'
import { type MacroBook, macroBook } from '../app/src/engine/macros/objects/testing.ts'
import { expect, time } from './measure.ts'

const CODE = `
Sub WriteCells(ByVal n As Long)
  Dim i As Long
  For i = 1 To n
    Cells(i, 1).Value = i
  Next i
End Sub

Function ReadCells(ByVal n As Long) As Double
  Dim i As Long, s As Double
  For i = 1 To n
    s = s + Cells(i, 1).Value
  Next i
  ReadCells = s
End Function

Sub WriteBlock(ByVal n As Long)
  Dim a(), i As Long, j As Long
  ReDim a(1 To n, 1 To 10)
  For i = 1 To n: For j = 1 To 10: a(i, j) = i: Next j: Next i
  Mark
  Range("A1").Resize(n, 10).Value = a
End Sub
Sub Mark()
End Sub

Sub CopyBlock(ByVal n As Long)
  Range("M1").Resize(n, 10).Value = Range("A1").Resize(n, 10).Value
End Sub

Sub ToAndFro(ByVal n As Long)
  Dim i As Long, s As Double
  For i = 1 To n
    Range("A1").Value = i
    s = s + Range("B1").Value
  Next i
End Sub

Sub LastRow(ByVal n As Long)
  Dim i As Long, r As Long
  For i = 1 To n
    r = Cells(Rows.Count, 1).End(xlUp).Row
  Next i
End Sub

Sub InsertCells(ByVal n As Long)
  Dim i As Long
  For i = 1 To n
    Range("A1:J1").Insert xlDown
  Next i
End Sub

Sub DeleteRows(ByVal n As Long)
  Dim i As Long
  For i = n To 1 Step -1
    If Cells(i, 1).Value Mod 2 = 0 Then Rows(i).Delete
  Next i
End Sub

Sub CopyRows(ByVal n As Long)
  Dim i As Long
  For i = 1 To n
    Rows(i).Copy Rows(200000 + i)
  Next i
End Sub`

/** Milliseconds of a procedure on a workbook. */
function macro(name: string, n: number, prepare: () => MacroBook = () => macroBook()): number {
  return time(book => {
    const program = new VbaProgram([{ name: 'Work', code: CODE }], book.om.host)
    book.om.startRun()
    runSync(program.run(name, [n]), Number.MAX_VALUE)
    book.om.endRun()
  }, prepare)
}

/** A workbook with numbers in this many rows of ten columns. */
function filled(rows: number): MacroBook {
  const book = macroBook()
  const values = Array.from({ length: rows * 10 }, (_, i) => i)
  writeValues(book.wb.sheets[0]!, { r: 0, c: 0 }, 10, values)
  return book
}

// ---- cell by cell ----

const CELLS = 100_000
const written = time(
  ({ wb }) =>
    wb.batch(() => {
      for (let r = 0; r < CELLS; r++) wb.setValue(wb.sheets[0]!, r, 0, r, { recalc: false })
    }),
  () => macroBook(),
)
let seen = 0
const read = time(
  ({ wb }) => {
    for (let r = 0; r < CELLS; r++) seen += Number(wb.sheets[0]!.getValue(r, 0))
  },
  () => filled(CELLS),
)
expect('write 100,000 cells one by one, against the engine', macro('WriteCells', CELLS) / written, 15)
expect(
  'write and read them, against the engine',
  (macro('WriteCells', CELLS) + macro('ReadCells', CELLS, () => filled(CELLS))) / (written + read),
  15,
)

// ---- whole blocks ----

const ROWS = 100_000
const block = time(
  ({ wb }) =>
    writeValues(
      wb.sheets[0]!,
      { r: 0, c: 0 },
      10,
      Array.from({ length: ROWS * 10 }, (_, i) => Math.floor(i / 10)),
    ),
  () => macroBook(),
)
expect('move a block of 1,000,000 values, against writing it', macro('CopyBlock', ROWS, () => filled(ROWS)) / block, 3)

// ---- loops ----

const withFormulas = (values: number) => (): MacroBook => {
  const book = filled(values / 10)
  const { wb } = book
  wb.setInput(wb.sheets[0]!, 0, 1, '=A1+1')
  return book
}
expect(
  'write a cell and read a formula 20,000 times beside 200,000 values, against beside 100',
  macro('ToAndFro', 20_000, withFormulas(200_000)) / macro('ToAndFro', 20_000, withFormulas(100)),
  2,
)
expect(
  'find the last row 500,000 times in 100,000 rows, against in 100',
  macro('LastRow', 500_000, () => filled(100_000)) / macro('LastRow', 500_000, () => filled(100)),
  3,
)
expect(
  'delete every second of 4,000 rows one by one, against 1,000',
  macro('DeleteRows', 4_000, () => filled(4_000)) / macro('DeleteRows', 1_000, () => filled(1_000)),
  20,
)
expect(
  'copy 1,000 rows one by one below 30,000, against below 1,000',
  macro('CopyRows', 1_000, () => filled(30_000)) / macro('CopyRows', 1_000, () => filled(1_000)),
  8,
)
expect(
  'insert cells 100 times above 5,000 rows, against writing those once',
  macro('InsertCells', 100, () => filled(5_000)) / time(() => void filled(5_000)),
  200,
)
if (seen === 0) throw new Error('Nothing was read.')
