// Shapes, buttons and their texts as macros use them.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { groupObjects } from '../../../edit/objects/grouping.ts'
import { type MacroBook, macroBook } from '../testing.ts'

const lines = (book: MacroBook, code: string): string =>
  book
    .run(code)
    .map(line => line.replace(/\s+/g, ' ').trim())
    .join('|')
function check(cases: readonly (readonly [code: string, printed: string])[]): void {
  for (const [code, expected] of cases) assert.equal(lines(macroBook({ A1: 'kept' }), code), expected, code)
}
const S = 'Set s = ActiveSheet.Shapes.AddShape(msoShapeRectangle, 72, 36, 144, 72)\n'

test('shapes have their place and size in points', () => {
  check([
    [
      `${S}? s.Name, s.Left, s.Top, s.Width, s.Height, s.TopLeftCell.Address, s.Type`,
      'Rectangle 1 72 36 144 72 $B$3 1',
    ],
    [
      `${S}s.Left = Range("D1").Left: s.Top = 0: s.Width = 30: ? s.TopLeftCell.Address, s.Width, s.BottomRightCell.Address`,
      '$D$1 30 $D$5',
    ],
    [
      `${S}s.OnAction = "'My Book.xlsm'!Go": s.Visible = msoFalse: ? s.OnAction, s.Visible, s.AlternativeText & "!"`,
      'Go 0 !',
    ],
    [
      'Set b = ActiveSheet.Shapes.AddFormControl(xlButtonControl, 0, 0, 5, 5): ? b.Name, b.TextFrame.Characters.Text, b.Width, b.Height, b.Type',
      'Button 1 Button 1 15 10.5 8',
    ],
    [
      'On Error Resume Next: x = ActiveSheet.Shapes("no").Name: ? Err.Number: Err.Clear: x = ActiveSheet.Shapes.Foo: ? Err.Description',
      '-2147024809|Shapes doesn\'t have "foo".',
    ],
  ])
})

test('shapes have text, fill and line', () => {
  check([
    [
      `${S}With s.TextFrame: .Characters.Text = "Hi": .Characters.Font.Size = 14: .HorizontalAlignment = xlRight: End With
       s.Fill.ForeColor.RGB = RGB(255, 0, 0): s.Line.Weight = 2: s.Line.Visible = False
       ? s.TextFrame2.TextRange.Text, s.TextFrame.Characters.Font.Size, s.TextFrame.HorizontalAlignment, s.Fill.ForeColor.RGB, s.Line.Weight, s.Line.Visible`,
      'Hi 14 -4152 255 2 0',
    ],
    [
      `${S}s.Fill.Visible = False: ? s.Fill.ForeColor.RGB: s.Fill.Visible = True: ? Hex(s.Fill.ForeColor.RGB)`,
      '0|C47244',
    ],
    [
      `ActiveSheet.Shapes.AddTextbox(msoTextOrientationHorizontal, 0, 0, 90, 20).Select
       Selection.ShapeRange(1).TextFrame2.TextRange.Characters.Text = "Typed"
       With Selection.ShapeRange(1).TextFrame2.TextRange.Characters(1, 5).Font.Fill
         .Visible = msoTrue: .ForeColor.ObjectThemeColor = msoThemeColorAccent2: .Solid
       End With
       ? ActiveSheet.Shapes(1).TextFrame.Characters.Text, Hex(ActiveSheet.Shapes(1).TextFrame.Characters.Font.Color), ActiveSheet.Shapes(1).TextFrame.HorizontalAlignment`,
      'Typed 317DED -4131',
    ],
  ])
})

test('what is selected is deleted, not the cells below it', () => {
  check([
    [
      `${S}ActiveSheet.Shapes.Range(Array("Rectangle 1")).Select: Selection.Delete: ? [A1], ActiveSheet.Shapes.Count, TypeName(Selection)`,
      'kept 0 Range',
    ],
    [`${S}s.Select: ? TypeName(Selection): Range("B1").Select: ? Selection.Address`, 'Shape|$B$1'],
    [
      'For i = 1 To 3: ActiveSheet.Shapes.AddShape i, 0, 0, 9, 9: Next: For Each s In ActiveSheet.Shapes: s.Delete: Next: ? ActiveSheet.Shapes.Count',
      '0',
    ],
    [
      'For i = 1 To 3: ActiveSheet.Shapes.AddShape i, 0, 0, 9, 9: Next: ActiveSheet.Shapes.Range(Array(1, 3)).Delete: ? ActiveSheet.Shapes(1).Name',
      'Rectangle 2',
    ],
  ])
})

test('members of groups are found and deleted, the others stay', () => {
  const book = macroBook()
  book.run('For i = 1 To 3: ActiveSheet.Shapes.AddShape i, i * 20, 0, 9, 9: Next')
  const [sheet] = book.wb.sheets
  groupObjects(sheet!, new Set(sheet!.objects.slice(1).map(({ id }) => id)))
  const names = 'For Each s In ActiveSheet.Shapes: t = t & s.Name & ",": Next: ? ActiveSheet.Shapes.Count, t'
  assert.equal(lines(book, names), '2 Rectangle 1,Group 1,Rectangle 2,Rectangle 3,')
  assert.equal(lines(book, `ActiveSheet.Shapes("rectangle 2").Delete: ${names}`), '2 Rectangle 1,Group 1,Rectangle 3,')
})
