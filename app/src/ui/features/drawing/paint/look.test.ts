import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import type { ShapeObject } from '../../../../engine/drawing/records.ts'
import { shapeRecord } from '../../../../engine/edit/objects/adding.ts'
import { growsWithText, layText, sizeForText } from './look.ts'

/** Letters are half as wide as their font is high. */
const context = {
  font: '',
  measureText(text: string) {
    return { width: (text.length * Number(/([\d.]+)px/.exec(this.font)![1])) / 2 }
  },
}
before(() => {
  Object.assign(globalThis, { document: { createElement: () => ({ getContext: () => context }) } })
})

const W = 64
const H = 40
const box = (text: string, size: number, more: Partial<ShapeObject> = {}): ShapeObject =>
  shapeRecord({ text, font: { size }, w: W, h: H, ...more })

test('numbers in shapes are never broken or cut off', () => {
  const texts: readonly [text: string, size: number, lines: string[], more?: Partial<ShapeObject>][] = [
    ['42,673', 12, ['42,673']],
    ['42,673', 30, ['42,673']],
    ['-$1,234,567.89', 18, ['-$1,234,567.89']],
    ['1 234 567', 20, ['1\u00a0234\u00a0567']],
    ['-12,5 %', 26, ['-12,5\u00a0%']],
    ['€ 42 673', 24, ['€\u00a042\u00a0673']],
    ['82%', 60, ['82%'], { align: 'r', valign: 'b' }],
    ['Sales\n42,673', 18, ['Sales', '42,673']],
    ['Total 42,673', 16, ['Total', '42,673']],
    ['3,428', 40, ['3,428'], { wrap: false, textBox: true }],
  ]
  for (const [text, size, expected, more] of texts) {
    const lines = layText(box(text, size, more), W, H)
    assert.deepEqual(
      lines.map(line => line.text),
      expected,
    )
    for (const { x, y, width, pixels } of lines) {
      assert.ok(x >= 0 && x + width <= W, `${text}: from ${x} to ${x + width}`)
      assert.ok(y - 0.72 * pixels >= 0 && y <= H, `${text}: from ${y - 0.72 * pixels} to ${y}`)
    }
  }
})

test('lines end beside numbers, not within them', () => {
  for (const number of ['1,234,567', '1\u00a0234\u00a0567', '-42,673.50', '12:30', '82%', '3/4/2027', '$1.2M']) {
    for (const text of [`Sales ${number} in all`, `${number} in all`, `Sum ${number}`]) {
      const lines = layText(box(text, 11, { h: 400 }), W, 400).map(line => line.text)
      assert.ok(
        lines.some(line => line.includes(number)),
        `${lines}`,
      )
    }
  }
})

test('one line that is too tall keeps its middle; several begin at the top', () => {
  const top = (text: string): number => layText(box(text, 28), W, H)[0]!.y
  assert.ok(top('Ab') < top('Ab\nCd'))
  assert.equal(layText(box('Extraordinary', 18), W, H).length > 1, true)
})

test('the frame of a WordArt grows with its words until somebody sizes it', () => {
  const o = box('Summer Garden Party', 40, { wordart: 'wa1', wrap: false, align: 'c', valign: 'm' })
  assert.equal(growsWithText(o), false)
  Object.assign(o, sizeForText(o))
  assert.equal(growsWithText(o), true)
  const [line] = layText(o, o.w, o.h)
  assert.ok(line!.x > 0 && line!.x + line!.width < o.w)
  assert.equal(growsWithText({ ...o, w: o.w + 20 }), false)
})
