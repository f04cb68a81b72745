import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openKit } from '../../../e2e/kit.ts'

declare global {
  var surface: import('./surface.ts').Surface
  var heard: string[]
}

test('a surface has the keyboard until its owner closes it', async () => {
  const page = await openKit()
  await page.evaluate(() => {
    globalThis.heard = []
    const { el, tool, Surface } = kit
    globalThis.surface = new Surface(app, {
      name: 'qe',
      icon: 'queries',
      title: 'Sales',
      tools: tool('undo', 'Go', () => heard.push('go')),
      body: el('input', { id: 'field' }),
      onClose: () => heard.push('close?'),
      onKey: ({ key }) => key.startsWith('F') && heard.push(key) > 0,
    })
    surface.open()
  })
  const focused = () => page.evaluate(() => document.activeElement?.id || document.activeElement?.className)
  const steps: [what: string, does: () => Promise<unknown>, heard: string[], focus: string][] = [
    ['typing reaches no cell', () => page.keyboard.type('5'), [], 'surface qe'],
    ['nor do shortcuts', () => page.keyboard.press('Control+b'), [], 'surface qe'],
    ['its owner hears keys', () => page.keyboard.press('F5'), ['F5'], 'surface qe'],
    ['a click beside its fields leaves it the keyboard', () => page.mouse.click(5, 5), [], 'surface qe'],
    ['Escape asks', () => page.keyboard.press('Escape'), ['close?'], 'surface qe'],
    ['Escape in a field only leaves the text', () => page.locator('#field').press('Escape'), [], 'field'],
    [
      'a dialog above it has the keyboard, and gives it back',
      async () => {
        await page.evaluate(() => void app.dialogs.alert('Sure?'))
        await page.clock.runFor(50)
        await page.keyboard.press('F5')
        await page.keyboard.press('Enter')
      },
      [],
      'field',
    ],
    ['Tab stays on it', () => page.keyboard.press('Tab'), [], 'closeBox'],
    ['and goes round', () => page.keyboard.press('Shift+Tab'), [], 'field'],
    [
      'what had the focus may be gone',
      async () => {
        await page.evaluate(() => document.getElementById('field')!.remove())
        await page.keyboard.press('F8')
      },
      ['F8'],
      'surface qe',
    ],
  ]
  for (const [what, does, expected, focus] of steps) {
    await page.evaluate(() => (heard.length = 0))
    await does()
    assert.deepEqual([await page.evaluate(() => heard), await focused()], [expected, focus], what)
  }
  assert.equal(await page.evaluate(() => app.sheet.cells.size + app.undo.undos.length), 0)
  await page.evaluate(() => surface.close())
  assert.equal(await focused(), 'grid')
  await page.keyboard.press('7')
  assert.equal(await page.evaluate(() => app.editor.active), true)
})
