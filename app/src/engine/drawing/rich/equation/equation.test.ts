import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Target } from '../target.ts'
import { layoutMath, pictureSize } from './layout.ts'
import type { MathNode } from './nodes.ts'
import { parseMath } from './parse.ts'
import { EQUATION_GALLERY } from './symbols.ts'

/** What an equation says, in one line. */
function said(node: MathNode | undefined): string {
  if (!node) return ''
  switch (node.t) {
    case 'row':
      return node.items.map(said).join('')
    case 'frac':
      return node.noLine ? `{${said(node.num)} over ${said(node.den)}}` : `{${said(node.num)}}/{${said(node.den)}}`
    case 'scripts':
      return `${said(node.base)}${node.sub ? `_{${said(node.sub)}}` : ''}${node.sup ? `^{${said(node.sup)}}` : ''}`
    case 'sqrt':
      return `√${node.index ? `[${said(node.index)}]` : ''}{${said(node.body)}}`
    case 'delim':
      return node.l + said(node.body) + node.r
    case 'accent':
    case 'style':
      return said(node.body)
    default:
      return node.v
  }
}

test('equations mean what people type', () => {
  const cases: [source: string, meaning: string][] = [
    ['dy/dx = 2x', '{dy}/{dx}=2x'],
    ['1/2mv^2 + \\pi r^2/2', '{1}/{2}mv^{2}+{πr^{2}}/{2}'],
    ['(a+b)/(c+d) + (x+1)(x-1)/2', '{a+b}/{c+d}+{(x+1)(x−1)}/{2}'],
    ['\\binom{n}{k}/2', '{({n over k})}/{2}'],
    ['\\lim_{x\\to 0} (1+x)/x', 'lim_{x→0}{1+x}/{x}'],
    ['\\max(a,b)/2', '{max(a,b)}/{2}'],
    ['1,000,000/2', '{1,000,000}/{2}'],
    ['5!/3! + 1/2!x', '{5!}/{3!}+{1}/{2!}x'],
    ['10^-3 e^-x^2 H^+ + 1', '10^{−3}e^{−x^{2}}H^{+}+1'],
    ['x^2_1', 'x_{1}^{2}'],
    ['P(A|B) + ||x|-|y|| + ]0,1[', 'P(A|B)+||x|−|y||+]0,1['],
    ['\\text{Net income}/\\text{Sales, \\$}', '{Net income}/{Sales, $}'],
    ['\\frac12', '{12}/{}'],
    ['}x] (a \\foo 5.', 'x](a\\foo5.'],
    ['\\sqrt[3]{x', '√[3]{x}'],
    ['\\left.x\\right| y', 'x|y'],
    ['a<=b, b >= c, x->0, x != 1, y<>2, p => q', 'a≤b,b≥c,x→0,x≠1,y≠2,p⇒q'],
    ['5!=120', '5!=120'],
    ['√(x+1)/2 + √2x + ∛8 + √', '{√{x+1}}/{2}+√{2}x+√[3]{8}+√{}'],
  ]
  for (const [source, meaning] of cases) assert.equal(said(parseMath(source)), meaning, source)
  for (const [name, source] of EQUATION_GALLERY) assert.doesNotMatch(said(parseMath(source)), /\\|\{\}/, name)
})

test('only equations that nobody could read are refused', () => {
  for (const source of ['{'.repeat(200), `${'1/'.repeat(5000)}2`, `x${'^2'.repeat(5000)}`]) {
    assert.throws(() => parseMath(source), /nested more than 100 levels/)
  }
})

test('equations keep their heights whatever the font', () => {
  const context = { measureText: (text: string) => ({ width: 10 * text.length }) } as Target
  const cases: [source: string, above: number, below: number][] = [
    ['x', 18.72, 5.76],
    ['\\frac{a}{b}', 30.65, 18.41],
    ['\\sqrt{\\frac{a}{b}}', 34.73, 19.61],
  ]
  for (const [source, above, below] of cases) {
    const { a, d } = layoutMath(context, parseMath(source))
    assert.deepEqual([a.toFixed(2), d.toFixed(2)], [above.toFixed(2), below.toFixed(2)], source)
  }
  assert.deepEqual(pictureSize(layoutMath(context, parseMath(''))), { w: 24, h: 34 })
})

test('large signs stay in their picture in every font', () => {
  for (const [up, down] of [
    [0.98, 0],
    [0.7, 0.3],
    [0.5, 0.5],
  ] as const) {
    const ink: { top: number; bottom: number }[] = []
    const sizeOf = ({ font }: { font: string }): number => Number(/([\d.]+)px/.exec(font)![1])
    const known: { [name: string]: unknown } = {
      font: '',
      measureText: (text: string) => ({
        width: text.length * 10,
        actualBoundingBoxAscent: up * sizeOf(context),
        actualBoundingBoxDescent: down * sizeOf(context),
      }),
      fillText: (text: string, _x: number, y: number) => {
        if (/[∫∑]/.test(text)) ink.push({ top: y - up * sizeOf(context), bottom: y + down * sizeOf(context) })
      },
    }
    const context = known as unknown as Target
    const box = layoutMath(context, parseMath('\\int_0^1 x + \\sum x'))
    box.draw(0, 0, context)
    assert.equal(ink.length, 2)
    for (const { top, bottom } of ink) assert.ok(top >= -box.a && bottom <= box.d, `${up} ${down}`)
  }
})
