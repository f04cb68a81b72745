import assert from 'node:assert/strict'
import { test } from 'node:test'
import { call } from '../../window/calls.ts'
import { gridShortcut } from './grid.ts'
import { type KeyCommand, pressOf, typedCharacter } from './press.ts'

/** A press with Ctrl, as a browser tells of it. */
const press = (key: string, code: string, modifiers: Partial<KeyboardEvent> = {}): KeyboardEvent =>
  ({ key, code, ctrlKey: true, getModifierState: () => false, ...modifiers }) as KeyboardEvent

const SHIFT = { shiftKey: true }

test('shortcuts are where their signs are, and digits count on every keyboard', () => {
  const cases: [keyboard: string, KeyboardEvent, KeyCommand | undefined][] = [
    ['French', press('&', 'Digit1'), 'formatCells'],
    ['French', press('(', 'Digit5'), 'strike'],
    ['French', press('ç', 'Digit9'), 'hideRows'],
    ['French', press('1', 'Digit1', SHIFT), call('applyNumFmt', '#,##0.00')],
    ['French', press('9', 'Digit9', SHIFT), 'unhideRows'],
    ['Czech', press('+', 'Digit1'), 'formatCells'],
    ['Czech', press('+', 'NumpadAdd'), 'insertCells'],
    ['German', press(';', 'Comma', SHIFT), call('insertNow', 'date')],
    ['German', press(':', 'Period', SHIFT), call('insertNow', 'time')],
    ['German', press('&', 'Digit6', SHIFT), call('applyBorder', 'outside')],
    ['US', press(';', 'Semicolon'), call('insertNow', 'date')],
    ['US', press(':', 'Semicolon', SHIFT), call('insertNow', 'time')],
    ['US', press('!', 'Digit1', SHIFT), call('applyNumFmt', '#,##0.00')],
    ['Greek', press('β', 'KeyB'), 'bold'],
  ]
  for (const [keyboard, event, command] of cases) {
    assert.deepEqual(gridShortcut(pressOf(event)), command, `${keyboard} ${event.key}`)
  }
})

test('characters are typed with AltGr or Option, and shortcuts type none', t => {
  const plain = { ctrlKey: false }
  const alt = { altKey: true }
  const altGr = { ...alt, getModifierState: (name: string) => name === 'AltGraph' }
  const cases: [platform: string, KeyboardEvent, typed: string | null][] = [
    ['Win32', press('a', 'KeyA', plain), 'a'],
    ['Win32', press('a', 'KeyA'), null],
    ['Win32', press('@', 'KeyQ', altGr), '@'],
    ['Win32', press('a', 'KeyA', { ...plain, ...alt }), null],
    ['Win32', press('Enter', 'Enter', plain), null],
    ['MacIntel', press('@', 'KeyL', { ...plain, ...alt }), '@'],
    ['MacIntel', press('√', 'KeyV', { ...plain, ...alt, metaKey: true }), null],
  ]
  for (const [platform, event, typed] of cases) {
    t.mock.getter(navigator, 'platform', () => platform)
    assert.equal(typedCharacter(event), typed, `${platform} ${event.key}`)
    t.mock.restoreAll()
  }
})
