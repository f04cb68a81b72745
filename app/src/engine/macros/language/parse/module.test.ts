import assert from 'node:assert/strict'
import { test } from 'node:test'
import { VbaSyntax } from '../errors.ts'
import { parseModule } from './module.ts'
import type { StatementNode } from './tree.ts'

const body = (...lines: string[]): readonly StatementNode[] =>
  parseModule(['Sub S()', ...lines, 'End Sub'].join('\r\n')).procs[0]!.body
const kinds = (...lines: string[]): string =>
  body(...lines)
    .map(s => s.type)
    .join(' ')

test('lines that people write are read as the language means them', () => {
  const cases: [string, string][] = [
    ['done: Exit Sub', 'label exit'],
    ['DoEvents: x = 1', 'call let'],
    ['10 x = 1', 'label let'],
    ['Name = 5', 'let'],
    ['Name a As b', 'fname'],
    ['Kill (path)', 'call'],
    ['MsgBox ("a") & b', 'call'],
    ['Foo (1), 2', 'call'],
    ['If a Then b = 1: c = 2 Else d = 3', 'if'],
    ['If a Then 10', 'if'],
    ['With a: Open .Path For Input As #1: End With', 'with'],
    ['Dim i&, s$: i& = 1: s$ = i& & "x"', 'dim let let'],
    ['ReDim Preserve x.items(5), b(1 To 3, 2) As Long', 'redim'],
    ['Erase a()', 'erase'],
    ["' a comment goes on _\r\n x = = 1", ''],
    ['[A1] = 5', 'let'],
    ['Print #1, Spc(3); "x", y', 'fprint'],
    ['For i = 1 To 2: For j = 1 To 2: x = x + 1: Next j, i', 'for'],
    ['Select Case x: Case Is > 5, 1 To 3, 7, < 0: y = 1: Case Else: End Select', 'select'],
    ['Do: Loop Until True', 'do'],
    ['x = a _\r\n .b', 'let'],
    ['Rem x = 1', ''],
    ['SendKeys "a"', 'unsupported'],
    ['Dim a&(5): a&(1) = Max&(2, 3): x = "A"&i&":B"&j', 'dim let let'],
    ['x = rs![Full Name] & rs!Name: y = 5^', 'let let'],
    ['text = Input(LOF(1), #1)', 'let'],
    ['Open path As #1 Len = 20', 'fopen'],
    ['SetTimer 0, 0, 500, AddressOf Tick', 'call'],
    ['On choice GoTo a, b', 'evaluate'],
  ]
  for (const [line, expected] of cases) assert.equal(kinds(line), expected, line)
  assert.equal(kinds('If x Then', ' y = 1', 'ElseIf z Then y = 2', 'Else: y = 3', 'End If'), 'if')
})

test('declarations of other libraries, conditions and file headers are read', () => {
  const ast = parseModule(
    [
      'VERSION 1.0 CLASS',
      'BEGIN',
      '  MultiUse = -1',
      'END',
      'Attribute VB_Name = "Tools"',
      '#Const SHOWN = -1',
      '#If VBA7 And SHOWN Then',
      'Private Declare PtrSafe Function GetTick Lib "x" () As Long',
      '#Else',
      'Private Declare nonsense (',
      '#End If',
      'Implements Thing',
      'Public Event Done(ByVal n As Long)',
      'Private WithEvents app As Application',
      'Public Enum E: A = 1: B: End Enum',
      'Function Names() As String()',
      'End Function',
    ].join('\n'),
  )
  assert.deepEqual(ast.foreign, [{ name: 'GetTick', low: 'gettick' }])
  assert.equal(ast.procs[0]!.line, 16)
  assert.equal(ast.procs[0]!.retArr, true)
})

test('texts are read whatever other programs did to them', () => {
  const cases = [
    '\ufeffVERSION 5.00\r\nBegin {X} Form1\r\n  BeginProperty Font\r\n  EndProperty\r\nEnd\r\nSub S()\r\nEnd Sub',
    'Sub S()\r\r\nx = 1 _\r\r\n  + 2\r\r\nEnd Sub',
    'Sub S()\n\f\u00a0x\u2003= 1 _\u00a0\n + 2\u200b\nEnd Sub\n\0\x1a',
  ]
  for (const text of cases) assert.equal(parseModule(text).procs[0]?.name, 'S', text)
  assert.equal(parseModule(cases[1]!).procs[0]!.body[0]!.line, 2)
})

test('the first line that cannot be read is told', () => {
  const cases: [string, string, number][] = [
    ['Sub S()\nx = "a\nEnd Sub', 'A piece of text is missing its closing quote (").', 2],
    [
      'Sub S()\nFor i = 1 To 2\nEnd Sub',
      "This End doesn't close anything (look for a missing If, With, Select, Sub or Function).",
      3,
    ],
    ['Sub S()\nIf a b', 'Expected Then.', 2],
    ['Sub S()\n#If 1 / 0 Then\n#End If\nEnd Sub', 'Division by zero.', 2],
    ['\n#Const a = 1 +', 'Expected a value.', 2],
    ['x = 1', 'Only declarations, Subs and Functions can go outside a procedure.', 1],
    ['Sub S()\nx = §', 'The character "§" can\'t be used here.', 2],
    [`Sub S()\nx = ${'('.repeat(10_000)}`, 'This is nested too deeply.', 2],
    [`Sub S()\n${'If x Then '.repeat(9000)}y = 1`, 'This is nested too deeply.', 2],
  ]
  for (const [text, message, line] of cases) {
    assert.throws(
      () => parseModule(text, 'M'),
      (e: unknown) => e instanceof VbaSyntax && e.message === message && e.line === line && e.module === 'M',
      text.slice(0, 40),
    )
  }
})
