import assert from 'node:assert/strict'
import { test } from 'node:test'
import { headlessApp } from '../../testing/headless.ts'
import { call, offered } from '../../window/calls.ts'

test('commands are found by how their names begin, by what they contain, then by further words', () => {
  const { ribbon } = headlessApp()
  const nothing = (): void => {}
  ribbon.cmd('fill', 'Fill Color', 'fill', nothing, { keywords: 'bold paint' })
  ribbon.cmd('semi', 'Semibold', 'bold', nothing)
  ribbon.later('boldFace', 'Bold Face', 'bold')
  ribbon.cmd('bold', 'Bold', 'bold', nothing)
  ribbon.cmd('silent', '', 'bold', nothing, { keywords: 'bold' })
  const found = (text: string): string[] => ribbon.search(text).map(({ id }) => id)
  assert.deepEqual(found(' BOLD '), ['bold', 'boldFace', 'semi', 'fill'])
  assert.deepEqual([found('  '), found('color fill')], [[], []])
  // Registered again, a command keeps its place.
  ribbon.cmd('fill', 'Bold Fill', 'fill', nothing)
  assert.deepEqual(found('bold'), ['fill', 'bold', 'boldFace', 'semi'])
  const names = ribbon.commandList().map(({ label }) => label)
  assert.deepEqual(names, ['Bold', 'Bold Fill', 'Semibold'])
})

test('menus leave out what is not there, and separators that separate nothing', () => {
  const app = headlessApp()
  const missing = { label: 'Missing', does: call('groupSel', 1) } as const
  const menu = offered(app, [
    { sep: true },
    missing,
    { label: 'Insert', does: call('insertSheet') },
    { sep: true },
    null,
    { label: 'Only missing ones', offers: [missing] },
    { sep: true },
    { label: 'More', offers: [{ sep: true }, { label: 'Undo', does: call('doUndo') }, missing] },
    { sep: true },
  ])
  assert.deepEqual(
    menu.map(({ label, sep, sub }) => [label ?? sep, Array.isArray(sub) ? sub.map(entry => entry.label) : null]),
    [
      ['Insert', null],
      [true, null],
      ['More', ['Undo']],
    ],
  )
  menu[0]!.run?.()
  assert.equal(app.wb.sheets.length, 2)
})
