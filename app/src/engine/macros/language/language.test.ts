import assert from 'node:assert/strict'
import { test } from 'node:test'
import { printed } from './testing.ts'

/** Lines of a macro and what they print. */
const check = (cases: readonly (readonly [code: string, ...lines: string[]])[]): void => {
  for (const [code, ...lines] of cases) assert.deepEqual(printed(code), lines, code)
}

test('operators', () => {
  check([
    ['?7 \\ 2; -7 \\ 2; 7.5 \\ 2; 5 Mod -3; -5 Mod 3; 5.5 Mod 2', ' 3 -3  4  2 -2  0 '],
    ['?"3" + 4; "3" & 4; Empty + "x"; Null & "x"; 2 ^ -1; -2 ^ 2; 2 ^ 3 ^ 2', ' 7 34xx 0.5 -4  64 '],
    ['?True And 5; 6 Or 3; 6 Xor 3; Not 0; Not True; 5 Eqv 3; False Imp True', ' 5  7  5 -1 FalseTrueTrue'],
    ['?#1/15/2024# + 1; #1/15/2024# - #1/1/2024#; 1 = 1 = True', '1/16/2024 14 True'],
    ['?"10" > 9; "abc" > 5; 5 > "abc"; Empty = 0; Empty = ""; "a" > "B"', 'TrueTrueFalseTrueTrueTrue'],
    ['?IsNull(Null + 1); IsNull(1 = Null)', 'TrueTrue'],
    [
      'Dim a(2) As New Collection, d() As New Collection: a(1).Add 5: a(1).Add 6: ReDim d(1): d(1).Add 7: ?a(1).Count; a(2).Count; d(1)(1)',
      ' 2  0  7 ',
    ],
    ['x = Null: If x = "" Then ?"yes" Else ?"no"', 'no'],
    [
      'x = Null: Do While x > 1: Loop: ?IIf(x, 1, 2); IsNull(x) Or x = ""; x = 1 And False; IsNull(x And 1)',
      ' 2 TrueFalseTrue',
    ],
    ['Dim n(1) As Long, t(1) As String: n(0) = 5: t(0) = "a": Erase n, t: ?n(0) & "," & t(0)', '0,'],
    ['?"abc" Like "a*"; "a1" Like "a#"; "b" Like "[!a]"; "ABC" Like "abc"; "[x" Like "[x"', 'TrueTrueTrueFalseTrue'],
    ['?&HFFFF; &HFFFF&; &H10000; &O777; 1.5E3; .5', '-1  65535  65536  511  1500  0.5 '],
    [
      'On Error Resume Next: Err.Raise 5, "Mine", "x": ?Err.Source: x = 1 / 0: ?Err.Source; Null',
      'Mine',
      'VBAProjectNull',
    ],
    ['For i = 1 To 3: ?i;: Next: ?"": ?"a",: ?"b": ?"open";', ' 1  2  3 ', 'a\tb', 'open'],
    ['?0.1 + 0.2; 1 / 3; 1E-07; 100000000000000', ' 0.3  0.333333333333333  1E-07  100000000000000 '],
  ])
})

test('errors that On Error takes', () => {
  const attempt = (line: string): string => `On Error Resume Next\n${line}\n?Err.Number; Err.Description`
  const cases: [string, string][] = [
    ['x = 1 / 0', ' 11 Division by zero'],
    ['x = "a" + 1', ' 13 Type mismatch'],
    ['x = Null\nDim s As String\ns = x', ' 94 Invalid use of Null'],
    ['Dim i As Integer\ni = 40000', ' 6 Overflow'],
    ['Dim a(3)\nx = a(4)', ' 9 Subscript out of range'],
    ['Dim o As Object\nx = o.Name', ' 91 Object variable or With block variable not set'],
    ['Set x = 5', ' 424 Object required'],
    ['Err.Raise 1000, , "Bad input"', ' 1000 Bad input'],
    ['Err.Raise 13', ' 13 Type mismatch'],
    ['Err.Raise Number:=513', ' 513 Application-defined or object-defined error'],
    ['x = (-8) ^ (1 / 3)', ' 5 Invalid procedure call or argument'],
    ['Resume Next', ' 20 Resume without error'],
    ['Foo', ' 35 Sub or Function not defined: Foo'],
    ['Dim o As Object\no = 5', ' 91 Object variable or With block variable not set'],
    ['x = Space(2000000000)', ' 14 Out of string space'],
  ]
  for (const [line, expected] of cases) assert.deepEqual(printed(attempt(line)), [expected], line)
})

test('handlers, labels and jumps', () => {
  check([
    // A handled error goes on behind its statement, the loop around included.
    [
      `On Error GoTo bad
       For i = 1 To 3
         If i = 2 Then x = 1 / 0
         ?i
       Next
       ?"end"
       Exit Sub
       bad: ?"handled": Resume Next`,
      ' 1 ',
      'handled',
      ' 2 ',
      ' 3 ',
      'end',
    ],
    // The usual way to go on with the next round.
    ['For i = 1 To 3\nIf i = 2 Then GoTo nextRound\n?i\nnextRound:\nNext', ' 1 ', ' 3 '],
    ['GoTo 20\n10 ?"a": Exit Sub\n20 ?"b": GoTo 10', 'b', 'a'],
    // Back into the loop from a handler that stands behind it.
    [
      `On Error GoTo bad
       For Each v In Array(1, 0, 2)
         For i = 1 To 1
           x = 4 / v: ?x
       skip: Next
       Next
       Exit Sub
       bad: Resume skip`,
      ' 4 ',
      ' 2 ',
    ],
    ['On Error Resume Next\nGoTo inside\nFor i = 1 To 2\ninside: Next\n?Err.Number', ' 92 '],
    ['For d = #2/28/2024# To #3/1/2024#: ?d: Next', '2/28/2024', '2/29/2024', '3/1/2024'],
    ['nx = 2: nz = 5: For day = 1 To nz: Next: ?nx * nz; day; Left("abc", 1)', ' 10  6 a'],
    ['On Error Resume Next\n10 x = 1\n20 x = 1 / 0\n?Erl', ' 20 '],
    ['On Error Resume Next\nIf 1 / 0 > 1 Then ?"inside"\n?"behind"', 'inside', 'behind'],
    ['On Error Resume Next\nx = 1 / 0\nOn Error GoTo 0\n?Err.Number', ' 0 '],
  ])
})

test('loops and choices', () => {
  check([
    ['For i = 1 To 3: Next: ?i', ' 4 '],
    ['For i = 3 To 1: Next: ?i', ' 3 '],
    ['For x = 0 To 0.3 Step 0.1: n = n + 1: Next: ?n', ' 4 '],
    ['For i = 3 To 1 Step -1: s = s & i: Next: ?s', '321'],
    ['n = 2: For i = 1 To n: n = 5: s = s & i: Next: ?s', '12'],
    [
      'Dim a(1 To 2, 1 To 2): a(1, 1) = 1: a(2, 1) = 2: a(1, 2) = 3: For Each v In a: s = s & v & ",": Next: ?s',
      '1,2,3,,',
    ],
    ['Do While i < 3: i = i + 1: Loop: Do: i = i + 1: Loop Until i > 5: ?i', ' 6 '],
    ['Do: While True: Exit Do: Wend: Loop: ?"out"', 'out'],
    ['Select Case 5: Case 1 To 4, 6: ?"a": Case Is > 4: ?"b": Case Else: ?"c": End Select', 'b'],
    ['Select Case Null: Case 1: ?"a": Case Else: ?"c": End Select', 'c'],
    ['For i = 1 To 2: For j = 1 To 2: s = s & i & j & " ": Next j, i: ?s', '11 12 21 22 '],
    ['If "True" Then ?"yes" Else ?"no"', 'yes'],
  ])
})

test('arrays', () => {
  check([
    ['Dim a(3) As Long: a(1) = "12": ?a(1) + "3"', ' 15 '],
    ['a = Array(1, 2): b = a: b(0) = 9: ?a(0); b(0); UBound(a)', ' 1  9  1 '],
    ['Dim a() As Long: ReDim a(1 To 2): a(2) = 5: ReDim Preserve a(1 To 4): ?a(2); a(4); UBound(a)', ' 5  0  4 '],
    ['Dim a(5): a(2) = 2: a(3) = 3: ?a(2.5)', ' 3 '],
    ['a = Array(Array(1, 2), 3): a(0)(1) = 7: ?a(0)(1)', ' 7 '],
    ['ReDim a(1 To 2, 1 To 2): a(2, 1) = 4: ReDim Preserve a(1 To 2, 1 To 3): ?a(2, 1); UBound(a, 2)', ' 4  3 '],
    // Code asks in this way whether an array has elements yet.
    [
      'Dim a() As Long: On Error Resume Next: x = UBound(a): ?Err.Number: ReDim Preserve a(0): Err.Clear: ?UBound(a); Err.Number',
      ' 9 ',
      ' 0  0 ',
    ],
    ['Dim s() As String: s = Split("a b c"): ?Join(s, "-"); UBound(Split(""))', 'a-b-c-1 '],
  ])
})
