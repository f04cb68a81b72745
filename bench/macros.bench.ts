// Macros against the same work in plain JavaScript, and how soon a macro of a large project runs.
import {
  EMPTY,
  type Host,
  type MacroArgs,
  type MacroValue,
  runSync,
  VbaProgram,
  VObject,
} from '../app/src/engine/macros/language/index.ts'
import { expect, time } from './measure.ts'

const code = `
Function Sum(ByVal n As Long) As Double
  Dim i As Long, s As Double
  For i = 1 To n
    s = s + i
  Next i
  Sum = s
End Function

Function SumWhile(ByVal n As Long) As Double
  Dim i As Long, s As Double
  Do While i < n
    i = i + 1
    s = s + i
  Loop
  SumWhile = s
End Function

Function Text(ByVal n As Long) As Long
  Dim i As Long, s As String
  For i = 1 To n
    s = s & Mid("abcdefghij", i Mod 10 + 1, 1) & i
  Next i
  Text = Len(s)
End Function

Private Sub QuickSort(a() As Double, ByVal first As Long, ByVal last As Long)
  Dim pivot As Double, low As Long, high As Long, kept As Double
  low = first: high = last
  pivot = a((first + last) \\ 2)
  Do While low <= high
    Do While a(low) < pivot: low = low + 1: Loop
    Do While a(high) > pivot: high = high - 1: Loop
    If low <= high Then
      kept = a(low): a(low) = a(high): a(high) = kept
      low = low + 1
      high = high - 1
    End If
  Loop
  If first < high Then QuickSort a, first, high
  If low < last Then QuickSort a, low, last
End Sub

Function Sorted(ByVal n As Long) As Double
  Dim a() As Double, i As Long
  ReDim a(0 To n - 1)
  For i = 0 To n - 1: a(i) = (i * 7919#) Mod 1000003: Next i
  QuickSort a, 0, n - 1
  Sorted = a(n \\ 2)
End Function

Function Counted(ByVal n As Long) As Long
  Dim d As Object, i As Long, k As String
  Set d = New Dictionary
  For i = 1 To n
    k = "k" & i Mod 1000
    If d.Exists(k) Then d(k) = d(k) + 1 Else d.Add k, 1
  Next i
  Counted = d.Count
End Function`

/** A dictionary as the object model offers one. */
class Dictionary extends VObject {
  readonly #entries = new Map<MacroValue, MacroValue>()
  override get(name: string, args: MacroArgs): MacroValue {
    if (name === 'exists') return this.#entries.has(args[0]!)
    if (name === 'add') this.#entries.set(args[0]!, args[1]!)
    return this.#entries.size
  }
  override defaultGet(args: MacroArgs): MacroValue {
    return this.#entries.get(args[0]!) ?? EMPTY
  }
  override defaultSet(args: MacroArgs, value: MacroValue): void {
    this.#entries.set(args[0]!, value)
  }
}
const host: Host = { newObject: () => new Dictionary() }

const program = new VbaProgram([{ name: 'Work', code }], host)
const macro = (name: string, n: number): number => time(() => void runSync(program.run(name, [n]), Number.MAX_VALUE))

// ---- the same in JavaScript ----

let seen = 0
const sum = (n: number): void => {
  let s = 0
  for (let i = 1; i <= n; i++) s = s + i
  seen += s
}
const text = (n: number): void => {
  let s = ''
  for (let i = 1; i <= n; i++) s = s + 'abcdefghij'.slice(i % 10, (i % 10) + 1) + i
  seen += s.length
}
function quickSort(a: number[], first: number, last: number): void {
  let low = first
  let high = last
  const pivot = a[(first + last) >> 1]!
  while (low <= high) {
    while (a[low]! < pivot) low++
    while (a[high]! > pivot) high--
    if (low > high) continue
    const kept = a[low]!
    a[low++] = a[high]!
    a[high--] = kept
  }
  if (first < high) quickSort(a, first, high)
  if (low < last) quickSort(a, low, last)
}
const sorted = (n: number): void => {
  const a = Array.from({ length: n }, (_, i) => (i * 7919) % 1000003)
  quickSort(a, 0, n - 1)
  seen += a[n >> 1]!
}
const counted = (n: number): void => {
  const d = new Map<string, number>()
  for (let i = 1; i <= n; i++) {
    const k = `k${i % 1000}`
    const found = d.get(k)
    d.set(k, found === undefined ? 1 : found + 1)
  }
  seen += d.size
}

const TEN_MILLION = 10_000_000
const plain = time(() => sum(TEN_MILLION))
expect('10,000,000 additions in a For loop, against JavaScript', macro('Sum', TEN_MILLION) / plain, 15)
expect('20,000,000 additions in a Do loop, against half of them', macro('SumWhile', TEN_MILLION) / plain, 30)
expect('build a text, against JavaScript', macro('Text', 1_000_000) / time(() => text(1_000_000)), 40)
expect('sort 200,000 numbers, against JavaScript', macro('Sorted', 200_000) / time(() => sorted(200_000)), 40)
expect('count in a dictionary, against JavaScript', macro('Counted', 1_000_000) / time(() => counted(1_000_000)), 40)

const lines = Array.from({ length: 1000 }, (_, i) =>
  [
    `Private Function Step${i}(ByVal amount As Double, Optional note As String) As Double`,
    "  Dim row As Long, total As Double ' the total of one column",
    '  For row = 2 To Cells(Rows.Count, 1).End(xlUp).Row',
    '    If Cells(row, 1).Value <> "" And Not IsEmpty(Cells(row, 2)) Then',
    '      total = total + Cells(row, 2).Value * amount / 100',
    '      ActiveSheet.Range("C" & row).Value = Format(total, "#,##0.00") & note',
    '    End If',
    '  Next row',
    `  Step${i} = total`,
    'End Function',
  ].join('\n'),
)
const large = `${lines.join('\n')}\nFunction Main(): Main = 1: End Function`
const start = time(() => void runSync(new VbaProgram([{ name: 'Large', code: large }], host).run('Main')))
expect('run a macro of a new project of 10,000 lines', start, 100, ' ms')
if (seen === 0) throw new Error('Nothing was computed.')
