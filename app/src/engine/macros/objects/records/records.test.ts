// Names, sorting, notes, links, validation, conditional formats and page setup as macros use them.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { CFEngine } from '../../../rules/conditional-formats.ts'
import { PAGE_DEFAULTS } from '../../../workbook/page-setup.ts'
import { macroBook } from '../testing.ts'

type Cells = Record<string, string | number | boolean>
type Case = readonly [cells: Cells, code: string, printed: string]

const tidy = (lines: readonly string[]): string => lines.map(line => line.replace(/\s+/g, ' ').trim()).join('|')
function check(cases: readonly Case[]): void {
  for (const [cells, code, expected] of cases) assert.equal(tidy(macroBook(cells).run(code)), expected, code)
}
const error = (code: string): string => `On Error Resume Next: ${code}: ? Err.Number & " " & Err.Description`

test('names are defined, changed and found', () => {
  check([
    [
      {},
      'Names.Add "Tax", "=0.2": ? Names("TAX").RefersTo, Names.Count, ActiveWorkbook.Names("tax").Visible',
      '=0.2 1 True',
    ],
    [
      {},
      'ActiveSheet.Name = "My Data": Names.Add Name:="Block", RefersTo:=Range("A1:B5"): ? Names(1): ? Names("Block").RefersToRange.Count',
      "='My Data'!$A$1:$B$5|10",
    ],
    [
      { B1: 5 },
      'ActiveWorkbook.Names.Add Name:="N", RefersToR1C1:="=Sheet1!R1C2": ? [N], Range("B1").Name.Name',
      '5 N',
    ],
    [
      { A1: 3 },
      'Names.Add "Old", "=Sheet1!$A$1": Names("Old").Comment = "x": Range("B1").Formula = "=Old*2": Names("Old").Name = "Fresh": ? [B1].Formula, [B1], Names("Fresh").Comment',
      '=Fresh*2 6 x',
    ],
    [
      {},
      'Names.Add "T", "=1": Sheets(1).Names.Add "T", "=2": ? Sheets(1).Names.Count, Names.Count, Names("Sheet1!T"): Names("sheet1!T").Delete: ? Names.Count',
      '1 2 =2|1',
    ],
    [{}, 'Names.Add "A", "=1": Names.Add "B", "=2": For Each n In Names: n.Delete: Next: ? Names.Count', '0'],
    [
      { A1: 1, A2: 2 },
      'Names.Add "Grows", "=OFFSET(Sheet1!$A$1,0,0,COUNTA(Sheet1!$A:$A))": Range("A3") = 3: ? Range("Grows").Address, Names("Grows").RefersToRange.Count',
      '$A$1:$A$3 3',
    ],
    [{}, error('x = Names(99)'), '1004 Application-defined or object-defined error'],
    [
      {},
      `Names.Add "T", "=1": ${error('Names("T").Name = "1T"')}: ? Names("T")`,
      '1004 The name that you entered is not valid.|=1',
    ],
    [
      {},
      `Names.Add "T", "=1": ${error('x = Names("T").RefersToRange.Address')}`,
      '1004 Application-defined or object-defined error',
    ],
    [{}, error('x = Names.Foo'), '438 Names doesn\'t have "foo".'],
  ])
})

const LIST = { A1: 'Name', B1: 'Qty', A2: 'b', B2: 2, A3: 'a', B3: 1, A4: 'c', B4: 3 }

test('the recorded way to sort works, for ranges and filtered lists', () => {
  const recorded = `With ActiveWorkbook.Worksheets("Sheet1").Sort
    .SortFields.Clear
    .SortFields.Add2 Key:=Range("B2:B4"), SortOn:=xlSortOnValues, Order:=xlDescending, DataOption:=xlSortNormal
    .SetRange Range("A1:B4")
    .Header = xlYes
    .MatchCase = False
    .Orientation = xlTopToBottom
    .SortMethod = xlPinYin
    .Apply
  End With
  `
  check([
    [LIST, `${recorded}? [A1] & [A2] & [A3] & [A4], ActiveSheet.Sort.SortFields.Count`, 'Namecba 1'],
    [
      LIST,
      `Range("A1").AutoFilter: With ActiveSheet.AutoFilter.Sort
       .SortFields.Clear: .SortFields.Add Range("A1"): .Apply: End With: ? [A1] & [A2] & [A3] & [A4]`,
      'Nameabc',
    ],
    [
      LIST,
      error('ActiveSheet.Sort.Apply'),
      "1004 The sort reference is not valid. Make sure it's within the data you want to sort.",
    ],
    [LIST, error('ActiveSheet.Sort.SortFields.Add "A1"'), '1004 The sort key is not valid.'],
    [
      LIST,
      `Range("A2").Interior.Color = vbRed: Range("A4").Interior.Color = vbYellow
       ActiveSheet.Sort.SortFields.Add(Range("A1:A4"), xlSortOnCellColor).SortOnValue.Color = vbYellow
       ActiveSheet.Sort.SetRange Range("A1:B4"): ActiveSheet.Sort.Header = xlYes: ActiveSheet.Sort.Apply: ? [A2] & [A3] & [A4]`,
      'cba',
    ],
    [
      LIST,
      `Range("A1").AutoFilter Field:=2, Criteria1:=">1": ? ActiveSheet.AutoFilter.Range.Address, ActiveSheet.AutoFilter.FilterMode, ActiveSheet.AutoFilter.Filters(2).On
       ActiveSheet.AutoFilter.ShowAllData: ? Rows(3).Hidden, ActiveSheet.AutoFilter.FilterMode`,
      '$A$1:$B$4 True True|False False',
    ],
    [{}, '? ActiveSheet.AutoFilter Is Nothing', 'True'],
  ])
})

test('filters can be read and set again', () => {
  const cells = { A1: 'h', A2: 'ab', A3: 'b', A4: 'cac', A5: 12 }
  const filters: readonly (readonly [given: string, read: string])[] = [
    ['"a*"', '=a* 0 '],
    ['">=5", xlOr, "<2"', '>=5 2 <2'],
    ['Array("ab", "b"), xlFilterValues', '=ab 2 =b'],
    ['Array("ab", "b", ""), xlFilterValues', '=ab,=b,= 7 '],
    ['1, xlBottom10Percent', '1 6 '],
    ['vbRed, xlFilterCellColor', '255 8 '],
  ]
  for (const [given, read] of filters) {
    const lines = macroBook(cells).run(`Range("A1").AutoFilter 1, ${given}
      With ActiveSheet.AutoFilter.Filters(1)
        a = .Criteria1: If IsArray(a) Then s = Join(a, ",") Else s = a
        s = s & " " & .Operator & " ": If .Operator = xlAnd Or .Operator = xlOr Then s = s & .Criteria2
        Debug.Print s
      End With`)
    assert.deepEqual(lines, [read])
  }
})

test('notes and links belong to cells', () => {
  check([
    [
      {},
      '? Range("A1").Comment Is Nothing: Range("A1").AddComment "Hi": ? Range("A1").Comment.Text, ActiveSheet.Comments.Count',
      'True|Hi 1',
    ],
    [
      {},
      `With Range("B2").AddComment: .Visible = False: .Text "abc": .Text Text:="X", Start:=2, Overwrite:=False: .Shape.TextFrame.AutoSize = True: End With
       For Each c In ActiveSheet.Comments: ? c.Text, c.Parent.Address, c.Author: c.Delete: Next: ? ActiveSheet.Comments.Count`,
      'aXbc $B$2 User|0',
    ],
    [
      { A2: 'Here' },
      `ActiveSheet.Hyperlinks.Add Anchor:=Range("A1"), Address:="https://example.com": ? [A1]
       Set h = ActiveSheet.Hyperlinks.Add(Range("A2"), "", "Sheet1!B5"): ? [A2], h.Address & "!", h.SubAddress
       h.Address = "a.htm": ? h.Address & h.SubAddress, Range("A1:A2").Hyperlinks.Count
       Range("A1").Hyperlinks.Delete: ? ActiveSheet.Hyperlinks(1).Range.Address, ActiveSheet.Hyperlinks.Count`,
      'https://example.com|Here ! Sheet1!B5|a.htmSheet1!B5 2|$A$2 1',
    ],
    [{}, error('x = Range("A1").Hyperlinks(1).Address'), '9 Subscript out of range'],
  ])
})

test('a rule for what may be typed counts before wider ones', () => {
  const book = macroBook()
  book.run(`Range("A1:B10").Validation.Add Type:=xlValidateDecimal, Operator:=xlGreater, Formula1:="=10"
    With Range("A2").Validation
      .Delete
      .Add Type:=xlValidateList, AlertStyle:=xlValidAlertWarning, Operator:=xlBetween, Formula1:="Yes,No"
      .IgnoreBlank = True: .InCellDropdown = True: .ErrorMessage = "Choose": .ShowError = True
    End With`)
  const [first, second] = book.wb.sheets[0]!.validations
  assert.partialDeepStrictEqual(first, {
    type: 'list',
    source: 'Yes,No',
    errorStyle: 'warning',
    errorMessage: 'Choose',
  })
  assert.partialDeepStrictEqual(second, { type: 'decimal', op: 'gt', v1: '10' })
  assert.equal(tidy(book.run('? Range("A2").Validation.Type, Range("B3").Validation.Formula1')), '3 10')
  check([
    [{}, error('x = Range("A1").Validation.Type'), '1004 Application-defined or object-defined error'],
    [{}, '? Range("A1").Validation.Formula1 & "!"', '!'],
  ])
})

/** What the rules make of some cells, after a macro. */
function rules(cells: Cells, code: string, ...rows: number[]): unknown[] {
  const { wb, run } = macroBook(cells)
  run(code)
  const engine = new CFEngine({ version: 1 })
  return rows.map(r => engine.eval(wb.sheets[0]!, r - 1, 0))
}
const NUMBERS = { A1: 1, A2: 5, A3: 10, A4: 10 }

test('conditional formats colour cells', () => {
  assert.deepEqual(
    rules(
      NUMBERS,
      `With Range("A1:A4").FormatConditions.Add(xlCellValue, xlGreater, "=5")
         .Interior.Color = 255: .Font.Bold = True: .Borders.LineStyle = xlContinuous: .StopIfTrue = False
       End With
       Range("A1:A4").FormatConditions.Add Type:=xlExpression, Formula1:="=A1<=5"
       Selection.Parent.Range("A1:A4").FormatConditions(2).Interior.Color = 65280`,
      2,
      3,
    ),
    [{ fill: '#00ff00' }, { fill: '#ff0000', bold: true, borderColor: '#000000' }],
  )
  assert.deepEqual(
    rules(
      NUMBERS,
      `Columns("A").Select
       Selection.FormatConditions.AddUniqueValues
       Selection.FormatConditions(Selection.FormatConditions.Count).SetFirstPriority
       Selection.FormatConditions(1).DupeUnique = xlDuplicate
       With Selection.FormatConditions(1).Font: .Color = -16383844: .TintAndShade = 0: End With`,
      1,
      3,
    ),
    [null, { color: '#9c0006' }],
  )
  assert.deepEqual(
    rules(
      NUMBERS,
      `Range("A1:A4").FormatConditions.AddColorScale ColorScaleType:=2
       With Range("A1:A4").FormatConditions(1).ColorScaleCriteria(1)
         .Type = xlConditionValueNumber: .Value = 5: .FormatColor.Color = vbBlue: .FormatColor.TintAndShade = 0
       End With`,
      1,
    ),
    [{ fill: '#0000ff' }],
  )
  check([
    [
      {},
      'Range("A1:A9").FormatConditions.AddDatabar: Range("A1:A3").FormatConditions.Delete: ? Range("A1:A9").FormatConditions.Count, Range("A9").FormatConditions(1).AppliesTo.Address, TypeName(Range("A9").FormatConditions(1))',
      '1 $A$4:$A$9 Databar',
    ],
    [
      {},
      'With Range("A1").FormatConditions.AddIconSetCondition: .IconSet = ActiveWorkbook.IconSets(xl5Arrows): .ReverseOrder = True: ? .IconSet.ID, .IconSet.Count: End With',
      '14 5',
    ],
    [
      {},
      error('Range("A1").FormatConditions.Add(1, 5, "=""x""").IconSet = 3'),
      '438 FormatCondition doesn\'t have "iconset".',
    ],
  ])
})

test('page setup speaks in points and in codes', () => {
  check([
    [
      {},
      `With ActiveSheet.PageSetup
        .Orientation = xlLandscape: .PrintArea = "A1:D20": .Zoom = False: .FitToPagesWide = 1: .FitToPagesTall = False
        .CenterFooter = "Page &P of &N": .LeftFooter = "R&&D": .LeftMargin = Application.InchesToPoints(0.5): .PaperSize = xlPaperA4: .PrintQuality = 600
        ? .Orientation, .PrintArea, .Zoom, .FitToPagesTall: ? .CenterFooter, .LeftFooter, .LeftMargin, .TopMargin, .PrintQuality
      End With`,
      '2 $A$1:$D$20 False 1|Page &P of &N R&&D 36 54 0',
    ],
    [
      {},
      'With ActiveSheet.PageSetup: .PrintArea = "C3": ? .PrintArea: .PrintArea = "no such": ? .PrintArea: .PrintArea = "": ? .PrintArea & "!": End With',
      '$C$3:$C$3|$C$3:$C$3|!',
    ],
    [{}, 'With ActiveSheet.PageSetup: .FitToPagesWide = 2: .Zoom = 80: ? .Zoom, .FitToPagesWide: End With', '80 1'],
  ])
  const { wb, run } = macroBook()
  run('ActiveSheet.PageSetup.CenterFooter = "Page &P": ActiveSheet.PageSetup.PaperSize = xlPaperA4')
  assert.deepEqual(wb.sheets[0]!.pageSetup, { ...PAGE_DEFAULTS, footer: 'Page &[Page]', paper: 'A4' })
})
