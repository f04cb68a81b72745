import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { openKit } from '../../../e2e/kit.ts'
import type { Page } from '../../../e2e/page.ts'

let page: Page
before(async () => {
  page = await openKit()
  await page.evaluate(() => {
    const words = /(\/\*.*?\*\/)|\b(sub|end)\b/g
    const colors = (line: string, open: string) => {
      const closed = open ? line.indexOf('*/') : 0
      if (closed < 0) return { tokens: [{ from: 0, to: line.length, kind: 'com' as const }], open }
      const tokens = Array.from(line.matchAll(words), ({ index, 0: word }) => ({
        from: index,
        to: index + word.length,
        kind: 'kw' as const,
      }))
      return { tokens, open: line.includes('/*') && !line.includes('*/') ? 'comment' : '' }
    }
    globalThis.box = new kit.CodeBox({
      label: 'Code',
      color: colors,
      numbers: true,
      indents: true,
      tidy: line => line.trimEnd().replace('sub', 'Sub'),
      complete: (text, caret) => {
        const word = /\w*$/.exec(text.slice(0, caret))![0]
        const choices = ['Alpha', 'Alps', 'Beta'].filter(name => word && name.toLowerCase().startsWith(word))
        return { from: caret - word.length, choices: choices.map(label => ({ label })) }
      },
    })
    box.element.style.cssText = 'position: fixed; inset: 100px; z-index: 30'
    document.body.append(box.element)
  })
})
declare global {
  var box: import('./code-box.ts').CodeBox
}

/** Shows a text in which "|" stands for the caret, or two of them around what is selected. */
const show = (text: string): Promise<void> =>
  page.evaluate(marked => {
    const [start, end] = [marked.indexOf('|'), marked.lastIndexOf('|')]
    box.text = marked.replaceAll('|', '')
    box.focus()
    box.select(start, end > start ? end - 1 : start)
  }, text)
/** The text as it is now, with the same signs. */
const shown = (): Promise<string> =>
  page.evaluate(() => {
    const { start, end } = box.selection
    const middle = start < end ? `${box.text.slice(start, end)}|` : ''
    return `${box.text.slice(0, start)}|${middle}${box.text.slice(end)}`
  })

test('keys do what people expect in code', async () => {
  const rows: [before: string, keys: string[], after: string][] = [
    ['  sub a  |b', ['Enter', 'x'], '  Sub a\n  x|b'],
    ['a|b', ['Tab'], 'a    |b'],
    ['|a\n\nb|\nc', ['Tab'], '|    a\n\n    b|\nc'],
    ['|a\n|b', ['Tab', 'Shift+Tab', 'Shift+Tab'], '|a|\nb'],
    ['     a|', ['Shift+Tab'], ' a|'],
    ['|', ['a', 'b', 'Enter', 'c', 'Control+z'], 'ab\n|'],
    ['|', ['a', 'b', 'Enter', 'Control+z', 'Control+z'], '|'],
    ['|', ['a', 'Control+z', 'Control+y', 'b'], 'ab|'],
    ['one\ntwo|\n', ['Control+a', 'x'], 'x|'],
    ['one|\ntwo', ['Shift+Control+End', 'Backspace'], 'one|'],
    ['|', ['a', 'l', 'ArrowDown', 'Enter', '.'], 'Alps.|'],
    ['|', ['b', 'Escape', 'Tab'], 'b    |'],
  ]
  for (const [text, keys, expected] of rows) {
    await show(text)
    for (const key of keys) await page.keyboard.press(key)
    assert.equal(await shown(), expected, `${text} ${keys.join(' ')}`)
  }
})

test('ten thousand lines are typed in like ten, and only those in view are painted', async () => {
  await page.evaluate(() => {
    box.text = Array.from({ length: 10_000 }, (_, i) => `line ${i + 1}`).join('\n')
    box.mark('breakpoint', [5000])
    box.goToLine(5000)
  })
  await page.keyboard.type('sub x')
  const { held, painted, caret, marked } = await page.evaluate(() => ({
    held: box.input.value.split('\n').length,
    painted: box.element.querySelectorAll('.codeLine').length,
    caret: box.caret,
    marked: box.element.querySelector('.codeLine.breakpoint')?.innerHTML,
  }))
  assert.ok(held < 500 && painted < 100, `${held} lines held, ${painted} painted`)
  assert.deepEqual(caret, { line: 5000, column: 6 })
  assert.equal(marked, '<span class="hl-kw">sub</span> x')
  await page.keyboard.press('Control+End')
  await page.keyboard.type('!')
  assert.match(await page.evaluate(() => box.text.slice(-20)), /\nline 10000!$/)
})

test('the letters that can be typed in lie over the coloured ones', async () => {
  await show(`${'\n'.repeat(400)}\t/* é 漢字 ${'long '.repeat(60)}|`)
  const off = await page.evaluate(() => {
    const { left, bottom } = box.element.getBoundingClientRect()
    const caret = box.placeOf()!
    return [caret.left > left, caret.bottom <= bottom, box.input.scrollLeft, box.input.scrollTop]
  })
  assert.deepEqual(off, [true, true, 0, 0])
  const { x, y } = await page.evaluate(() => {
    const at = box.text.lastIndexOf('long')
    return { ...(box.placeOf(at)!.toJSON() as { x: number; y: number }) }
  })
  await page.mouse.click(x + 1, y + 8)
  assert.match(await shown(), /long \|long $/)
})

test('what a line leaves open colours the lines after it', async () => {
  await show('sub /*\nsub\n*/ sub|')
  const kinds = () =>
    page.evaluate(() => [...box.element.querySelectorAll('.codeLine')].map(line => line.firstElementChild?.className))
  assert.deepEqual(await kinds(), ['hl-kw', 'hl-com', 'hl-kw'])
  await page.evaluate(() => box.replaceAll('/*', ''))
  assert.deepEqual(await kinds(), ['hl-kw', 'hl-kw', 'hl-kw'])
})

test('in a dialog Enter starts a line, and Tab goes on to the next field', async () => {
  await page.evaluate(() => {
    const own = new kit.CodeBox({ label: 'Formula' })
    void app.dialogs.modal('Measure', own.element)
    own.focus()
    globalThis.box = own
  })
  await page.clock.runFor(50)
  for (const key of ['a', 'Enter', 'b', 'Control+z', 'Tab']) await page.keyboard.press(key)
  assert.equal(await shown(), 'a\n|')
  assert.equal(await page.evaluate(() => document.activeElement?.textContent), 'OK')
})
