import assert from 'node:assert/strict'
import { test } from 'node:test'
import { miniChart } from './mini-chart.ts'

test('long amounts have room beside their bars', () => {
  for (const value of [5, 1_358_215.84, 2_091_697_484.25]) {
    const svg = miniChart({ type: 'bar', labels: ['A'], values: [value] })
    const [, from, text] = /class="value" x="([\d.]+)"[^>]*>([^<]+)</.exec(svg)!
    assert.ok(Number(from) + 5 * text!.length <= 268, svg)
  }
})
