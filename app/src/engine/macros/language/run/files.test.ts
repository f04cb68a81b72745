import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { FileReply, Host } from '../index.ts'
import { printed } from '../testing.ts'

/** A disk of texts, one character a byte. */
function disk(files: Map<string, string>): Host {
  const steps: Record<string, (path: string, more: string) => FileReply> = {
    read: path => (files.has(path) ? { text: files.get(path)! } : { missing: true }),
    write: (path, text) => (files.set(path, text), {}),
    append: (path, text) => (files.set(path, (files.get(path) ?? '') + text), {}),
    readbin: path => (files.has(path) ? { b64: btoa(files.get(path)!) } : { missing: true }),
    writebin: (path, base64) => (files.set(path, atob(base64)), {}),
    stat: path => (files.has(path) ? { size: files.get(path)!.length } : { missing: true }),
    kill: path => (files.delete(path) ? {} : { error: 'File not found', code: 53 }),
    dir: () => ({ names: [...files.keys()] }),
  }
  return { fs: (step, ...args) => steps[step]!(String(args[0]), String(args[1])) }
}

test('text files', () => {
  const files = new Map([['in.txt', 'first line\r\n02139,"a ""b",#TRUE#, 7 \r\nlast']])
  const lines = printed(
    `Open "out.txt" For Output As #1
     Print #1, "a"; 1: Print #1, "b",: Print #1, "c" & vbCrLf & "d"
     Write #1, "txt", 5, True, Empty
     Close #1
     Open "in.txt" For Input As #2
     Dim s As String, code As String, t, b, n
     Line Input #2, s: Input #2, code, t: ?s; "|"; code; "|"; t; FreeFile; LOF(2)
     Close
     Open "in.txt" For Input As #1
     Do Until EOF(1): Line Input #1, s: n = n + 1: Loop
     ?n; s: Reset
     On Error Resume Next
     Open "none" For Input As #1: ?Err.Number; Err.Description
     Kill "none": ?Err.Number
     Print #9, "x": ?Err.Number
     ?Dir("*.txt"); Dir(); Dir(); "."
     Open "in.txt" For Input As #1: ?Len(Input(LOF(1), #1)); EOF(1): Input 1, 1: ?Err.Number
     Close: Open "in.txt" For Binary As #1: ?Input$(5, 1); Seek(1)`,
    disk(files),
  )
  assert.equal(files.get('out.txt'), 'a1\r\nb\tc\r\nd\r\n"txt",5,#TRUE#,\r\n')
  assert.deepEqual(lines, [
    'first line|02139|a  1  40 ',
    ' 3 last',
    ' 53 File not found: none',
    ' 53 ',
    ' 52 ',
    'in.txtout.txt.',
    ' 42 True',
    ' 62 ',
    'first 6 ',
  ])
})

test('files of bytes and records', () => {
  const files = new Map<string, string>()
  const lines = printed(
    `Dim n As Long, s As String, v, t As String
     Open "b" For Binary As #1
     n = 65: Put #1, 1, n: v = 5: Put #1, , v: v = "hi": Put #1, , v: s = "xy": Put #1, , s
     v = Empty: Get #1, 1, n: Get #1, , v: s = "": ?n; v; Loc(1)
     t = "  ": Get #1, 15, t: ?t; LOF(1); EOF(1): Close #1
     Open "r" For Random As #1 Len = 10
     s = "abcd": Put #1, 3, s: ?Seek(1): t = "": Get #1, 3, t: ?t
     On Error Resume Next
     s = "123456789": Put #1, 1, s: ?Err.Number
     Close`,
    disk(files),
  )
  assert.deepEqual(lines, [' 65  5  8 ', 'xy 16 True', ' 4 ', 'abcd', ' 59 '])
  assert.equal(files.get('b'), 'A\0\0\0\x02\0\x05\0\x08\0\x02\0hixy')
  assert.equal(files.get('r')!.slice(20), '\x04\0abcd')
})
