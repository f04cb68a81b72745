import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { MacroModule } from '../../workbook/macro-project.ts'
import { newModule } from '../../workbook/macro-project.ts'
import {
  appendSub,
  DESCRIPTION,
  descriptionIn,
  isIdent,
  mergeModules,
  quoted,
  removeProc,
  SHORTCUT,
  setProcAttr,
  shortcutsOf,
  stoppingLine,
  tidyLine,
} from './index.ts'

const moduleOf = (code: string, name = 'Module1', kind: MacroModule['kind'] = 'std'): MacroModule =>
  newModule(name, kind, code)

test('taking a macro out leaves the others, whatever they look like', () => {
  const cases: [code: string, name: string, left: string][] = [
    ["' about a\nSub A()\n  x = 1\nEnd Sub\n\nSub B()\nEnd Sub", 'a', 'Sub B()\nEnd Sub'],
    ['Sub A(): B: End Sub\nSub B()\nEnd Sub', 'A', 'Sub B()\nEnd Sub'],
    ['Sub A()\n  x = "End Sub"\nEnd Sub\nSub AB()\nEnd Sub', 'A', 'Sub AB()\nEnd Sub'],
    ['Public Static Function Niños()\nEnd Function\nSub Z()\nEnd Sub', 'niños', 'Sub Z()\nEnd Sub'],
    ['Sub A()\nEnd Sub', 'None', 'Sub A()\nEnd Sub'],
  ]
  for (const [code, name, left] of cases) assert.equal(removeProc(code, name), left)
  assert.equal(appendSub('Sub A()\nEnd Sub\n\n', 'B'), 'Sub A()\nEnd Sub\n\nSub B()\n\nEnd Sub')
})

test('names that a macro can have', () => {
  for (const name of ['Macro1', 'My_Macro', '加算表作成']) assert.ok(isIdent(name), name)
  for (const name of ['1Macro', 'My Macro', 'Print', 'date', 'a'.repeat(32), '']) assert.ok(!isIdent(name), name)
})

test('a finished line has its keywords as they are written, and nothing else changes', () => {
  const cases = [
    ["dim x as long ' as string", "Dim x As Long ' as string"],
    ['    if x then', '    If x Then'],
    ['end sub   ', 'End Sub'],
    ['msgbox "for each" & "a""to""b"', 'msgbox "for each" & "a""to""b"'],
    ['debug.print x', 'debug.print x'],
    ['x = Range("A1").select', 'x = Range("A1").select'],
    ['rem for each row', 'Rem for each row'],
    ['x = 1: rem to do', 'x = 1: Rem to do'],
    ["  ' next  ", "  ' next  "],
    ['dim año as date, next_to, remark, x1to', 'Dim año As Date, next_to, remark, x1to'],
  ]
  for (const [typed, tidied] of cases) assert.equal(tidyLine(typed!), tidied)
})

test('runs stop where a statement begins', () => {
  const code = `Option Explicit
Sub A()
  Dim x
  x = 1 + _
    2
  If x > 2 Then
    x = 3
  Else
    ' so be it
Again: x = 4
  End If
  Select Case x
    Case 4: x = 5
  End Select
End Sub`
  const stops = code.split('\n').map((_, i) => stoppingLine(code, i + 1))
  assert.deepEqual(stops, [null, null, null, 4, 4, 6, 7, null, null, 10, null, 12, 13, null, null])
  const broken = 'Sub A()\n  x = (1\n  Dim y\n  y = 2\nEnd Sub'
  assert.deepEqual(
    [1, 2, 3, 4, 5].map(line => stoppingLine(broken, line)),
    [null, 2, null, 4, null],
  )
})

test('keys and descriptions stand in hidden lines, as files have them', () => {
  const module = moduleOf('Sub Niños()\nEnd Sub')
  setProcAttr(module, 'Niños', SHORTCUT, '"Q\\n14"')
  setProcAttr(module, 'Niños', DESCRIPTION, quoted('Says "hi"\nto all'))
  assert.deepEqual(module.procAttrs['niños'], [
    'Attribute Niños.VB_ProcData.VB_Invoke_Func = "Q\\n14"',
    'Attribute Niños.VB_Description = "Says ""hi"" to all"',
  ])
  assert.equal(descriptionIn(module, 'NIÑOS'), 'Says "hi" to all')
  assert.deepEqual([...shortcutsOf([module])], [['ctrl+shift+q', 'Niños']])
  assert.deepEqual(
    [...shortcutsOf([{ ...module, name: 'Sheet1', kind: 'document' }])],
    [['ctrl+shift+q', 'Sheet1.Niños']],
  )
  setProcAttr(module, 'Niños', SHORTCUT, '" \\n14"')
  assert.equal(shortcutsOf([module]).size, 0)
  setProcAttr(module, 'Niños', SHORTCUT, null)
  setProcAttr(module, 'Niños', DESCRIPTION, null)
  assert.deepEqual(module.procAttrs, {})
})

test('macros that two windows added are both there', () => {
  const sub = (name: string): string => `Sub ${name}()\nEnd Sub`
  const before = [moduleOf([sub('A'), sub('B')].join('\n\n'))]
  const mine = [moduleOf([sub('A'), sub('Mine')].join('\n\n'))]
  const stored = [moduleOf([sub('A'), sub('B'), sub('Theirs')].join('\n\n')), moduleOf(sub('New'), 'Module2')]
  const merged = mergeModules(before, mine, stored)
  assert.deepEqual(
    merged.map(({ code }) => code),
    [[sub('A'), sub('Mine'), sub('Theirs')].join('\n\n'), sub('New')],
  )
})
