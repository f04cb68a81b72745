import assert from 'node:assert/strict'
import { test } from 'node:test'
import { contrast } from '../../../engine/styles/readable.ts'
import { groundOf, THEMES, textColor } from './colors.ts'

test('text that was coloured for white cells can be read on dark ones', () => {
  const { light, dark } = THEMES
  for (const color of ['#000000', '#1f3864', '#0563c1', '#c00000', '#833c0b', '#ffc000']) {
    assert.equal(textColor(light, color, undefined), color)
    assert.equal(textColor(dark, color, '#ffffff'), color)
    assert.ok(contrast(textColor(dark, color, undefined), dark.bg) >= 4, color)
  }
  assert.equal(textColor(dark, '#ffc000', undefined), '#ffc000')
  // Patterns lie on white, and gradients bring their own colours.
  const gradient = { type: 'linear', stops: [{ pos: 0, color: '#ffff00' }] } as const
  for (const style of [{ pattern: { type: 'gray125' } }, { gradient }]) {
    assert.equal(textColor(dark, '#1f3864', groundOf(style)), '#1f3864')
  }
})
