import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from '../../../e2e/page.ts'

type Answer = { given: unknown }
declare global {
  /** What the question that a test asked last was answered with. */
  var answer: Answer | undefined
}

/** Asks in the page; the answer is kept there until it is read. */
const ask = async (page: Page, question: () => Promise<unknown>): Promise<void> => {
  await page.evaluate(
    `globalThis.answer = undefined; void (${question})().then(given => { globalThis.answer = { given } })`,
  )
  await page.clock.runFor(50)
}
const answered = (page: Page): Promise<unknown> =>
  page.waitForFunction(() => answer).then(() => page.evaluate(() => answer?.given))

const questions: [what: string, question: () => Promise<unknown>, keys: string[], expected: unknown][] = [
  ['Enter answers a confirmation', () => app.dialogs.confirm('Sure?'), ['Enter'], true],
  ['Escape declines it', () => app.dialogs.confirm('Sure?'), ['Escape'], false],
  ['Enter takes the first choice', () => app.dialogs.choice('Which?', ['Save', 'Cancel']), ['Enter'], 'Save'],
  ['a focused button is pressed by itself', () => app.dialogs.choice('Which?', ['A', 'B']), ['Tab', 'Enter'], 'B'],
  ['a typed text replaces the one offered', () => app.dialogs.prompt('Name', 'Name:', 'old'), ['n', 'Enter'], 'n'],
  ['several lines stay in a box for one', () => app.dialogs.prompt('Title', 'Title:', 'a\nb'), ['Enter'], 'a\nb'],
  ['an emptied box is an answer', () => app.dialogs.prompt('Name', 'Name:', 'old'), ['Delete', 'Enter'], ''],
  ['Escape is none', () => app.dialogs.password('Open', 'Password:'), ['x', 'Escape'], null],
  [
    'Enter starts a new line in a note',
    () => app.dialogs.prompt('Note', '', '', { multiline: true }),
    ['a', 'Enter', 'b', 'Tab', 'Enter'],
    'a\nb',
  ],
  [
    'Ctrl+Enter ends it',
    () => app.dialogs.prompt('Note', '', '', { multiline: true }),
    ['a', 'Enter', 'b', 'Control+Enter'],
    'a\nb',
  ],
]

test('dialogs are answered by keyboard, and nothing behind them hears it', async () => {
  const page = await openPage()
  await page.evaluate(() => document.addEventListener('keydown', () => document.body.classList.add('heard'), true))
  for (const [what, question, keys, expected] of questions) {
    await ask(page, question)
    for (const key of keys) await page.keyboard.press(key)
    assert.equal(await answered(page), expected, what)
  }
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'grid')
  assert.equal(await page.locator('body.heard').count(), 0)
})

test('Ctrl+A in a message selects its text alone', async () => {
  const page = await openPage()
  await ask(page, () => app.dialogs.alert('Nothing was found.'))
  await page.keyboard.press('Control+a')
  const selected = await page.evaluate(() => {
    const { anchorNode, focusNode } = getSelection()!
    return [String(getSelection()), [anchorNode, focusNode].every(node => node?.textContent === 'Nothing was found.')]
  })
  assert.deepEqual(selected, ['Nothing was found.', true])
})

test('people who are quicker than the dialog write in its first field, or in the one they chose', async () => {
  const page = await openPage()
  const replaced = await page.evaluate(() => {
    void app.dialogs.prompt('Quick', 'Name:', 'old')
    dispatchEvent(new KeyboardEvent('keydown', { key: 'n' }))
    return String(getSelection())
  })
  assert.equal(replaced, 'old')
  await page.keyboard.press('Escape')
  await page.evaluate(() => {
    const boxes = ['first', 'second'].map(id => Object.assign(document.createElement('input'), { id }))
    const body = document.createElement('div')
    body.append(...boxes)
    app.dialogs.modal('Quick', body)
    boxes[1]!.focus()
  })
  await page.clock.runFor(50)
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'second')
})

test('keys go to the dialog on top; a button that answers false keeps its dialog open', async () => {
  const page = await openPage()
  await ask(page, () => app.dialogs.confirm('First'))
  await page.evaluate(() => {
    const body = document.createElement('div')
    app.dialogs.modal('Second', body, [{ label: 'Stay', primary: true, run: () => false }])
  })
  await page.clock.runFor(50)
  await page.keyboard.press('Enter')
  assert.equal(await page.locator('.dialog').count(), 2)
  await page.keyboard.press('Escape')
  await page.keyboard.press('Enter')
  assert.equal(await answered(page), true)
})

test('nothing is typed into the cells behind a dialog, though closing one on top of it gives them the focus', async () => {
  const page = await openPage()
  await ask(page, () => app.dialogs.confirm('First'))
  await ask(page, () => app.dialogs.confirm('Second'))
  await page.keyboard.press('Escape')
  await page.keyboard.press('x')
  assert.deepEqual(await page.evaluate(() => [document.activeElement?.id, app.editor.active]), ['grid', false])
})

test('keys go to a message although the entry behind it has the focus again', async () => {
  const page = await openPage()
  await page.keyboard.type('Out')
  await ask(page, () => app.dialogs.modal('Welcome', document.createElement('div')).promise)
  await page.evaluate(() => app.grid.canvas.focus())
  await page.keyboard.press('Enter')
  assert.equal(await answered(page), 'OK')
  assert.equal(await page.evaluate(() => app.editor.text), 'Out')
})

test('Enter and Escape belong to a cell that is edited beside a dialog', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    app.dialogs.modal('Find', document.createElement('div'), [{ label: 'OK', primary: true }], { nomask: true })
  })
  await page.clock.runFor(50)
  for (const keys of [
    ['7', 'Enter'],
    ['8', 'Escape'],
  ]) {
    await page.locator('#grid').dblclick({ position: { x: 60, y: 30 } })
    for (const key of keys) await page.keyboard.press(key)
  }
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 0)), 7)
  assert.equal(await page.locator('.dialog').count(), 1)
})

test('Alt shows letters that lead to fields and buttons, and Tab stays in the dialog', async () => {
  const page = await openPage()
  await ask(page, () => app.dialogs.choice('Which?', ['Save', "Don't Save", 'Skip']))
  const letters = await page.evaluate(() => {
    dispatchEvent(new KeyboardEvent('keydown', { key: 'Alt', altKey: true }))
    return [...CSS.highlights.get('access-key')!].map(range => (range instanceof Range ? range.toString() : ''))
  })
  assert.deepEqual(letters, ['S', 'D', 'k'])
  for (const key of ['Tab', 'Tab', 'Tab', 'Tab', 'Tab']) await page.keyboard.press(key)
  assert.equal(await page.evaluate(() => document.activeElement?.textContent), "Don't Save")
  await page.keyboard.press('Alt+k')
  assert.equal(await answered(page), 'Skip')
})

test('a button that is pressed again while it waits runs once', async () => {
  const page = await openPage()
  const runs = await page.evaluate(async () => {
    let count = 0
    const run = async (): Promise<number> => {
      await new Promise(resolve => setTimeout(resolve, 10))
      return ++count
    }
    const { promise, dlg } = app.dialogs.modal('Import', document.createElement('div'), [{ label: 'OK', run }])
    const ok = dlg.querySelector<HTMLElement>('.dialogFooter button')!
    ok.click()
    ok.click()
    return [await promise, await new Promise(resolve => setTimeout(() => resolve(count), 50))]
  })
  assert.deepEqual(runs, [1, 1])
})

test('messages are texts, never markup', async () => {
  const page = await openPage()
  await ask(page, () => app.dialogs.alert('<b>1</b>\n  2', '<i>Title</i>'))
  assert.equal(await page.locator('.dialogMessage').textContent(), '<b>1</b>\n  2')
  assert.equal(await page.locator('.dialog b, .dialog i').count(), 0)
})

test('a mistake of the program itself is told in plain words', async () => {
  const page = await openPage()
  for (const [kind, words] of [
    ['Error', 'The disk is full.'],
    ['TypeError', 'Something went wrong in Quintabel, and the command was not finished.'],
  ] as const) {
    await page.evaluate(kind => app.dialogs.alertFailure(new globalThis[kind]('The disk is full.')), kind)
    const text = await page.locator('.dialogMessage').innerText()
    assert.equal(text.split('\n')[0], words)
    await page.evaluate(() => app.dialogs.closeAll())
  }
})
