// Tables as macros make, fill and change them.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { macroBook } from '../testing.ts'

const LIST = { A1: 'Name', B1: 'Amount', A2: 'x', B2: 1, A3: 'y', B3: 2, A4: 'z', B4: 3, D3: 'beside' }
const MAKE = 'Set t = ActiveSheet.ListObjects.Add(xlSrcRange, Range("A1:B4"), , xlYes): t.Name = "Sales"\n'

function check(
  cases: readonly (readonly [code: string, printed: string])[],
  cells: Parameters<typeof macroBook>[0] = LIST,
): void {
  for (const [code, expected] of cases) {
    const printed = macroBook(cells)
      .run(MAKE + code)
      .map(line => line.replace(/\s+/g, ' ').trim())
      .join('|')
    assert.equal(printed, expected, code)
  }
}
const error = (code: string): string => `On Error Resume Next: ${code}: ? Err.Number & " " & Err.Description`

test('tables and their parts are found', () => {
  check([
    [
      '? t.Range.Address, t.DataBodyRange.Address, t.HeaderRowRange.Address, t.TotalsRowRange Is Nothing',
      '$A$1:$B$4 $A$2:$B$4 $A$1:$B$1 True',
    ],
    [
      '? ActiveSheet.ListObjects("sales").ListColumns("amount").DataBodyRange.Address, t.ListColumns(1), Range("B3").ListObject.Name',
      '$B$2:$B$4 Name Sales',
    ],
    [
      't.DataBodyRange(2, 2) = 50: ? [B3], [A3], WorksheetFunction.Sum(t.ListColumns("Amount").DataBodyRange), [Sales[Amount]].Count',
      '50 y 54 3',
    ],
    [
      'For Each r In t.ListRows: s = s & r.Range(1): Next: For Each c In t.ListColumns: s = s & c.Name: Next: ? s, t.ListRows.Count',
      'xyzNameAmount 3',
    ],
    [
      'For Each o In ActiveSheet.ListObjects: ? o.Name, o.TableStyle: Next: ? Range("D3").ListObject Is Nothing',
      'Sales TableStyleMedium2|True',
    ],
    [error('x = t.ListColumns(0).Name'), '9 Subscript out of range'],
    [error('ActiveSheet.ListObjects.Add , Range("B2:C5")'), "1004 A table can't overlap another table."],
    [error('t.Name = "B2"'), '1004 A table name cannot look like a cell address.'],
  ])
})

test('records come and go in the columns of the table alone', () => {
  const cells = { ...LIST, A6: 'below', B6: '=SUM(B2:B4)' }
  check(
    [
      [
        'Set r = t.ListRows.Add: r.Range(1) = "n": r.Range.Cells(1, 2).Value = 4: ? r.Index, t.Range.Address, [A5], [A6] & [A7], [D3]',
        '4 $A$1:$B$5 n below beside',
      ],
      [
        't.ListRows.Add(1).Range.Value = Array("first", 9): ? [A2], [B2], [A3], t.ListRows.Count, [D3], [A7]',
        'first 9 x 4 beside below',
      ],
      ['t.ListRows(2).Delete: ? t.Range.Address, [A3], [A5], [D3], [B5]', '$A$1:$B$3 z below beside 4'],
      [
        'For i = t.ListRows.Count To 1 Step -1: t.ListRows(i).Delete: Next: ? t.Range.Address, [A2] & "!", [A4]',
        '$A$1:$B$2 ! below',
      ],
    ],
    cells,
  )
  check([
    // Calculated columns go on, also above a total row, which says the sum of all.
    [
      't.ShowTotals = True: t.ListColumns(2).DataBodyRange.Formula = "=ROW()*10": t.ListRows.Add: ? t.Range.Address, [B5], t.TotalsRowRange.Cells(2), t.ListRows.Count',
      '$A$1:$B$6 50 140 4',
    ],
    [
      't.ShowTotals = True: ? t.DataBodyRange.Rows.Count, [B5]: t.ShowTotals = False: ? t.Range.Address, [B5] & "!"',
      '3 6|$A$1:$B$4 !',
    ],
    // A table that was emptied is filled from its first row.
    [
      't.DataBodyRange.Delete: For i = 1 To 3: Set r = t.ListRows.Add: r.Range(1) = i: Next: ? t.Range.Address, [A2] & [A3] & [A4]',
      '$A$1:$B$4 123',
    ],
    ['t.DataBodyRange.Delete: For i = 1 To 3: t.ListRows.Add: Next: ? t.Range.Address', '$A$1:$B$4'],
  ])
})

test('a record that was copied is pasted, wherever it is by then', () => {
  const pasted = 'Range("H1").PasteSpecial: ? [H1]'
  check([
    [`t.ListRows(2).Range.Copy: t.ListRows.Add 1: ${pasted}`, 'y'],
    [`t.ListRows(3).Range.Copy: t.ListRows(1).Delete: ${pasted}`, 'z'],
    [`t.ListRows(1).Range.Copy: t.Range.Sort Key1:=Range("A1"), Order1:=xlDescending, Header:=xlYes: ${pasted}`, 'x'],
  ])
})

test('cut records go on from those around them, as those that a person cuts do', () => {
  const book = { A1: 'Amount', B1: 'Balance', A2: 1, B2: '=A2', A3: 2, B3: '=B2+A3', A4: 4, B4: '=B3+A4', D1: '=A3' }
  const balances = '? [B2] & " " & [B3] & " " & [B4] & " " & [B5]'
  check(
    [
      [`Range("A3:B3").Cut Range("A5"): ${balances}, t.Range.Address, Range("D1").Formula`, '1 1 5 7 $A$1:$B$5 =A5'],
      [
        `Range("A3:B3").Cut: Range("A5").Select: ActiveSheet.Paste: ${balances}, Selection.Address`,
        '1 1 5 7 $A$5:$B$5',
      ],
      [`t.Unlist: Range("A3:B3").Cut Sheets.Add.Range("A1"): Sheets("Sheet1").Select: ${balances}`, '1 5'],
      ['Range("A1:A4").Cut Sheets.Add.Range("C1"): ? Sheets("Sheet1").Range("A1"), [C1]', 'Amount Amount'],
    ],
    book,
  )
})

test('records that a filter leaves of a list are copied with the balances that they show', () => {
  const book = { A1: 'Amount', B1: 'Balance', A2: 1, B2: '=A2', A3: 2, B3: '=B2+A3', A4: 4, B4: '=B3+A4' }
  const copied = '? Range("D2").Formula & " " & Range("D3").Formula'
  check(
    [
      [`Range("A1").AutoFilter 1, "<>2": Range("A2:B4").Copy Range("C2"): ${copied}`, '=C2 7'],
      [`Range("A1").AutoFilter 1, "4": Range("A2:B4").Copy: Range("C2").PasteSpecial xlPasteFormulas: ${copied}`, '7'],
    ],
    book,
  )
})

test('a table below moves whole, or keeps the one above from growing', () => {
  const cells = { ...LIST, A7: 'Other', A8: 1, B8: 2 }
  check(
    [
      [
        'Set u = ActiveSheet.ListObjects.Add(, Range("A7:A8")): t.ListRows.Add: ? u.Range.Address, [A8], [A9]',
        '$A$8:$A$9 Other 1',
      ],
      [
        'Set u = ActiveSheet.ListObjects.Add(, Range("A7:C8")): t.ListRows.Add: ? t.Range.Address, u.Range.Address',
        '$A$1:$B$5 $A$8:$C$9',
      ],
    ],
    cells,
  )
  // In front of the first column or record the table begins there.
  check([
    ['t.ListColumns.Add 1: ? t.Range.Address, t.ListColumns(1).Name, t.ListColumns(2).Name', '$A$1:$C$4 Column1 Name'],
    ['t.ShowHeaders = False: t.ListRows.Add 1: ? t.Range.Address, t.ListRows.Count, [A3]', '$A$2:$B$5 4 x'],
  ])
  // Beside them stands a list that whole rows would part.
  check(
    [
      [
        `Set u = ActiveSheet.ListObjects.Add(, Range("A5:C6")): ${error('t.ListRows.Add')}: ? t.Range.Address`,
        '1004 The table Sales has no room for another row: the table Table1 below it is wider. Move that further down first.|$A$1:$B$4',
      ],
    ],
    { ...LIST, A5: 'Other', E4: 1, E5: 2 },
  )
  // Blank rows between them have room for a last record only.
  check(
    [
      [
        `Set u = ActiveSheet.ListObjects.Add(, Range("A7:C8")): ${error('t.ListRows.Add 2')}: t.ListRows.Add: ? t.Range.Address`,
        '1004 The table Sales has no room for another row here: the table Table1 below it is wider. Add it at the end of the table.|$A$1:$B$5',
      ],
    ],
    { ...LIST, A7: 'Other', E2: 1, E3: 2, E4: 3, E5: 4 },
  )
})

test('tables are sorted, filtered, resized and dissolved', () => {
  check([
    [
      `With ActiveSheet.ListObjects("Sales").Sort
         .SortFields.Clear: .SortFields.Add2 Key:=Range("Sales[[#All],[Amount]]"), SortOn:=xlSortOnValues, Order:=xlDescending
         .Header = xlYes: .Apply
       End With
       ? [A1] & [A2] & [A3] & [A4]`,
      'Namezyx',
    ],
    [
      't.Range.AutoFilter Field:=2, Criteria1:=">1": ? Rows(2).Hidden: t.AutoFilter.ShowAllData: ? Rows(2).Hidden',
      'True|False',
    ],
    [
      't.Resize Range("A1:C3"): ? t.Range.Address, t.ListColumns(3).Name: t.ListColumns(3).Name = "New": ? [C1]',
      '$A$1:$C$3 Column3|New',
    ],
    [
      'Range("C1").Formula = "=SUM(Sales[Amount])": t.Unlist: ? ActiveSheet.ListObjects.Count, [C1].Formula, [A2]',
      '0 =SUM($B$2:$B$4) x',
    ],
    [
      'Set c = t.ListColumns.Add(2): c.Name = "Mid": c.DataBodyRange = 7: ? [A1] & [B1] & [C1] & [B4], t.Range.Address, [E3]: c.Delete: ? t.Range.Address, [D3]',
      'NameMidAmount7 $A$1:$C$4 beside|$A$1:$B$4 beside',
    ],
    [
      't.ListColumns.Add.Name = "Last": t.ShowTotals = True: t.ListColumns("Amount").TotalsCalculation = xlTotalsCalculationMax: ? [C1], [B5]',
      'Last 3',
    ],
    ['t.Delete: ? ActiveSheet.ListObjects.Count, WorksheetFunction.CountA(Cells)', '0 1'],
    [
      't.Unlist: Set t = ActiveSheet.ListObjects.Add(1, Range("A2:B4"), , xlNo): ? t.ListRows.Count, t.ListColumns(1).Name',
      '3 Column1',
    ],
  ])
})
