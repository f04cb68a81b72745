// Dictionaries, regular expressions and text files as macros use them.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { FileReply } from '../../language/index.ts'
import type { Env } from '../env.ts'
import { macroBook } from '../testing.ts'

const line = (code: string, env: Partial<Env> = {}): string =>
  macroBook({ A1: 'Ann', B1: '1/2/2024' }, env)
    .run(code)
    .map(text => text.replace(/[^\S\n]+/g, ' ').trim())
    .join('|')

const NEW = 'Set d = CreateObject("Scripting.Dictionary")\n'

test('a dictionary tells keys apart by kind, and by case unless told otherwise', () => {
  for (const [code, expected] of [
    ['d.Add "a", 1: d.Add "A", 2: d(1) = 3: d("1") = 4: d(True) = 5: ? d.Count, d("A"), d(1), d("1")', '5 2 3 4'],
    [
      'd.CompareMode = vbTextCompare: d("Ann") = 1: d("ANN") = d("ann") + 1: ? d.Count, d.Keys()(0), d.Items(0)',
      '1 Ann 2',
    ],
    [
      'On Error Resume Next: d("x") = 1: d.CompareMode = 1: ? Err.Number: Err.Clear: d.Add "x", 2: ? Err.Number',
      '5|457',
    ],
    [
      'On Error Resume Next: d.Remove "x": ? Err.Number, d.Count: x = d("y"): ? d.Count, d.Exists("z")',
      '32811 0|1 False',
    ],
    ['d("a") = 1: d("b") = 2: d.Key("a") = "c": d.Item("b") = 3: For Each k In d: s = s & k & d(k): Next: ? s', 'b3c1'],
    [
      'd.Add Range("A1"), 1: d(Range("B1").Value) = 2: ? d.Exists("Ann"), d(DateSerial(2024, 1, 2)), d.Exists(45293)',
      'True 2 False',
    ],
    ['Set d("r") = Range("B1"): d("r").Value = 7: ? Range("B1").Value2, d!r.Address', '7 $B$1'],
    ['a = Array(1, 2): d("a") = a: a(0) = 9: ? d("a")(0), UBound(d.Keys), TypeName(d)', '1 0 Dictionary'],
  ] as const) {
    assert.equal(line(NEW + code), expected, code)
  }
})

test('regular expressions find, test and replace', () => {
  const re = 'Set re = New RegExp: re.Pattern = "(\\d+)|(x)"\n'
  for (const [code, expected] of [
    [
      '? re.Test("a1"), re.Replace("a1b22", "#"): re.Global = True: ? re.Replace("a1b22", "<$1>")',
      'True a#b22|a<1>b<22>',
    ],
    ['Set m = re.Execute("a1b22"): ? m.Count, m(0).FirstIndex, m(0).Value, m(0).SubMatches(0)', '1 1 1 1'],
    ['re.IgnoreCase = True: Set m = re.Execute("X")(0): ? m, IsEmpty(m.SubMatches(0)), m.SubMatches(1)', 'X True X'],
    ['re.Global = True: re.Pattern = "x*": For Each m In re.Execute("ab"): ? m.FirstIndex;: Next', '0 1 2'],
    [
      'On Error Resume Next: re.Pattern = "(": ? re.Test("a"): ? Err.Number, Err.Description',
      '5017 Syntax error in regular expression',
    ],
    // Trying every way to match would take years.
    ['re.Pattern = "^(a+)+$": ? re.Test(String(5000, "a") & "!")', 'False'],
    ['re.MultiLine = True: re.Global = True: re.Pattern = "^b": ? Len(re.Replace("b" & vbLf & "b", "$$$&"))', '5'],
  ] as const) {
    assert.equal(line(re + code), expected, code)
  }
})

/** A disk of texts; folders end with a backslash. */
function disk(files: Map<string, string>): Partial<Env> {
  const steps: Record<string, (path: string, other: string) => FileReply> = {
    stat(path) {
      const text = files.get(path)
      if (text !== undefined) return { size: text.length, mtime: new Date(2024, 0, 2, 6).getTime(), dir: false }
      return [...files.keys()].some(file => file.startsWith(`${path.replace(/\\$/, '')}\\`))
        ? { dir: true }
        : { missing: true }
    },
    read: path => (files.has(path) ? { text: files.get(path)! } : { missing: true }),
    write: (path, text) => (files.set(path, text), {}),
    append: (path, text) => (files.set(path, (files.get(path) ?? '') + text), {}),
    dir(path) {
      const folder = path.replace(/\*$/, '')
      return { names: [...files.keys()].filter(file => file.startsWith(folder)).map(file => file.slice(folder.length)) }
    },
    kill: path => (files.delete(path) ? {} : { error: 'File not found', code: 53 }),
    filecopy: (from, to) => (files.set(to, files.get(from)!), {}),
  }
  return { fs: (step, ...args) => steps[step]!(String(args[0]), String(args[1])) }
}

test('text files are read and written through the host', () => {
  const fso = 'Set fso = CreateObject("Scripting.FileSystemObject")\n'
  const files = new Map([['C:\\in\\a.b.txt', 'one\r\ntwo\r\n']])
  for (const [code, expected] of [
    [
      '? fso.GetBaseName("C:\\in\\a.b.txt"), fso.GetExtensionName("C:\\i.n\\a") & "!", fso.GetParentFolderName("C:\\in\\x\\")',
      'a.b ! C:\\in',
    ],
    [
      '? fso.FileExists("C:\\in"), fso.FolderExists("C:\\in"), fso.BuildPath("C:\\in", "x"), fso.BuildPath("/in", "x")',
      'False True C:\\in\\x /in/x',
    ],
    [
      'For Each f In fso.GetFolder("C:\\in").Files: ? f.Name, f.Size, f.DateLastModified, f: Next',
      'a.b.txt 10 1/2/2024 6:00:00 AM C:\\in\\a.b.txt',
    ],
    ['Set t = fso.OpenTextFile("C:\\in\\a.b.txt")\nDo Until t.AtEndOfStream: ? t.ReadLine & t.Line: Loop', 'one2|two3'],
    [
      'On Error Resume Next: fso.OpenTextFile "C:\\no": ? Err.Number: fso.CreateTextFile "C:\\in\\a.b.txt", False: ? Err.Number',
      '53|58',
    ],
    ['Set t = fso.CreateTextFile("C:\\out"): t.Write "a" & vbCrLf: t.WriteLine "b": t.Close: t.Close', ''],
    ['Set t = fso.OpenTextFile("C:\\log", 8, True): t.WriteLine "kept"', ''],
    ['fso.CopyFile "C:\\out", "C:\\in\\": fso.DeleteFile "C:\\out"', ''],
  ] as const) {
    assert.equal(line(fso + code, disk(files)), expected, code)
  }
  assert.equal(files.get('C:\\in\\out'), 'a\r\nb\r\n')
  assert.equal(files.get('C:\\log'), 'kept\r\n', 'a file that was never closed keeps its text')
  assert.equal(files.has('C:\\out'), false)
  assert.equal(line(`${fso}On Error Resume Next: ? fso.FileExists("x"): ? Err.Number`), '75')
})
