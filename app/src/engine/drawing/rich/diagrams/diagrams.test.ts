import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Target } from '../target.ts'
import { drawSmartArt, entriesLeftOut } from './index.ts'
import { SMARTART } from './layouts.ts'

/** A canvas on which letters are half as wide as high; it notes the texts with what was painted after them. */
interface Said {
  text: string
  x: number
  w: number
  later: number
  font: string
  color: string
}
function recorder(): { target: Target; texts: Said[] } {
  const texts: Said[] = []
  const shape = (): void => {
    for (const text of texts) text.later++
  }
  const width = (text: string): number => (text.length * Number(/([\d.]+)px/.exec(String(target.font))![1])) / 2
  const known: { [name: string]: unknown } = {
    fill: shape,
    stroke: shape,
    fillRect: shape,
    measureText: (text: string) => ({ width: width(text) }),
    fillText: (text: string, x: number) =>
      texts.push({ text, x, w: width(text), later: 0, font: target.font, color: String(target.fillStyle) }),
  }
  const target = new Proxy(known, { get: (all, name) => all[String(name)] ?? (() => {}) }) as unknown as Target
  return { target, texts }
}

test('every layout shows its entries, with nothing painted over the words', () => {
  const words = [
    'Plan',
    'Build',
    'Test',
    'Ship',
    'Specify',
    'Design',
    'Buy',
    'Install',
    'Train',
    'Support',
    'Sell',
    'End',
  ]
  for (const { layouts } of SMARTART) {
    for (const [layout] of layouts) {
      for (const count of [1, 3, 12]) {
        const { target, texts } = recorder()
        const text = words.slice(0, count).join('\n')
        drawSmartArt(target, { layout, text }, 480, 300)
        assert.equal(texts.length, count - entriesLeftOut({ layout, text }), `${layout} of ${count}`)
        assert.ok(
          texts.every(({ later, x, w }) => later === 0 && x - w / 2 > 0 && x + w / 2 < 480),
          layout,
        )
      }
    }
  }
})

test('a diagram of nothing asks for text', () => {
  const { target, texts } = recorder()
  drawSmartArt(target, { layout: 'basicCycle', text: ' \n\t' }, 480, 300)
  assert.deepEqual(
    texts.map(({ text }) => text),
    ['[Text]'],
  )
  assert.equal(entriesLeftOut({ layout: 'basicProcess', text: 'One\n\tbelow\nTwo' }), 1)
})

test('the words of a diagram have one size, and dark letters on light shapes', () => {
  const { target, texts } = recorder()
  const text = 'Sales\nInternal administration\nIT\nHR'
  drawSmartArt(target, { layout: 'basicBlockList', text, colors: 'colorful' }, 480, 300)
  assert.equal(new Set(texts.map(({ font }) => font)).size, 1)
  const white = '#ffffff'
  assert.deepEqual(
    texts.map(({ color }) => color),
    [white, white, white, white, '#000000'],
  )
})
