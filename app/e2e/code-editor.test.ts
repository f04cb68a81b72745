// Writing a macro, finding its mistakes and running it, by keyboard and mouse.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from './page.ts'

const MACRO = `sub main()
    dim total as long, i as long
for i = 1 to 3
    total = total + twice(i)
next
range("A1").value = total
end sub
function twice(n as long) as long
    twice = n *
end function`

async function openEditor(): Promise<Page> {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(() => app.grid.canvas.focus())
  await page.keyboard.press('Alt+F11')
  await page.click('.vbe >> text=Insert Module')
  return page
}

const says = (page: Page, text: string): Promise<unknown> => page.waitForSelector(`.vbe .surfaceStatus >> text=${text}`)
const codeOf = (page: Page, name: string): Promise<string | undefined> =>
  page.evaluate(name => app.vbaModules().find(module => module.name === name)?.code, name)

test('a macro is written, checked, stepped through and run', async () => {
  const page = await openEditor()
  for (const line of MACRO.split('\n')) {
    await page.keyboard.press('Home')
    await page.keyboard.type(line)
    await page.keyboard.press('Enter')
  }
  await says(page, 'Compile error (line 11): Expected a value.')
  const code = (await codeOf(page, 'Module1')) ?? ''
  assert.match(code, /^Option Explicit\n\nSub main\(\)\n {4}Dim total As Long, i As Long\n/)

  // Mended: the caret goes to the line, and its end.
  await page.click('.codeLine.compile', { force: true })
  await page.keyboard.press('End')
  await page.keyboard.type(' 2')
  await page.keyboard.type(' * factor')
  await says(page, 'Compile error (line 11): Variable not defined: factor')
  for (const _ of ' * factor') await page.keyboard.press('Backspace')
  await page.click('.codeNumber >> text=/^6$/')
  await page.selectOption('.vbe-procs', { label: 'main' })
  await page.keyboard.press('F5')
  await says(page, 'Stopped at line 6 in main.')
  await page.keyboard.press('F8')
  await says(page, 'Stopped at line 11 in twice.')
  await page.keyboard.press('Control+Shift+F8')
  await says(page, 'Stopped at line 6 in main.')
  assert.deepEqual(await page.locator('.vbe-locals td').allTextContents(), ['total', '2', 'Long', 'i', '2', 'Long'])
  await page.keyboard.press('Control+Shift+F9')
  await page.keyboard.type('total = 100')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.vbe-locals >> text=100')
  await page.keyboard.press('F5')
  await page.waitForFunction(() => app.sheet.getValue(0, 0) === 110, null, { polling: 50 })

  await page.keyboard.type('?twice(4)')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.vbe-output >> text=8')
  await page.keyboard.press('Alt+q')
  await page.waitForSelector('.vbe', { state: 'detached' })
  await page.keyboard.type('=twice(21)\n')
  await page.waitForFunction(() => app.sheet.getValue(0, 0) === 42, null, { polling: 50 })
})

test('the line where a macro stands is in view, and a mistake in a line tried out leads to no code', async () => {
  const page = await openEditor()
  await page.evaluate(() => {
    app.vbaModules().find(({ name }) => name === 'Module1')!.code = `${"'\n".repeat(34)}Sub Late()\n  n = 1\nEnd Sub`
    app.vbaChanged()
  })
  await page.selectOption('.vbe-procs', { label: 'Late' })
  await page.keyboard.press('F8')
  await says(page, 'Stopped at line 36 in Late.')
  const [line, pane] = await Promise.all(
    ['.codeLine.current', '.vbe-immediate'].map(part => page.locator(part).boundingBox()),
  )
  assert.ok(line!.y + line!.height <= pane!.y, `${line!.y} is above ${pane!.y}`)

  await page.click('.vbe >> text=Reset')
  await says(page, 'The macro was reset.')
  await page.click('.vbe-immediate input')
  await page.keyboard.type('absent 1\n')
  await page.waitForSelector('.dialog >> text=not defined: absent')
  assert.deepEqual(await page.locator('.dialogFooter button').allTextContents(), ['End'])
})

test('text is replaced as it stands, and modules get other names, go and come back', async () => {
  const page = await openEditor()
  await page.keyboard.type('n = N + 1')
  await page.keyboard.press('Control+f')
  await page.keyboard.type('n ')
  await page.fill('.vbe-find input >> nth=1', '$1 ')
  await page.click('text=Replace All')
  await says(page, '3 replacement(s) made.')
  await page.keyboard.press('Escape')
  await page.waitForFunction(() => app.vbaModules().at(-1)!.code === 'Optio$1 Explicit\n\n$1 = $1 + 1', null, {
    polling: 50,
  })
  // Another module shows in between.
  await page.click('.vbe-node >> text=ThisWorkbook')
  await page.click('.vbe-node >> text=Module1')
  await page.keyboard.press('Control+z')

  await page.dblclick('.vbe-node >> text=Module1')
  await page.waitForSelector('text=Module name:')
  await page.keyboard.type('Print')
  await page.keyboard.press('Enter')
  await page.click('.dialogFooter >> text=OK')
  await page.fill('.vbe-properties input', 'Sums')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.vbe-node >> text=Sums')

  await page.click('.vbe-node >> text=Sums', { button: 'right' })
  await page.click('text=Remove Sums...')
  await page.click('.dialogFooter >> text=Remove')
  await page.waitForSelector('.vbe-node >> text=Sums', { state: 'detached' })
  await page.keyboard.press('Alt+F11')
  await page.keyboard.press('Control+z')
  assert.equal(await codeOf(page, 'Sums'), 'Option Explicit\n\nn = N + 1')
  await page.keyboard.press('Control+y')
  assert.equal(await codeOf(page, 'Sums'), undefined)
})

test('a key that comes right after a question over the code answers it', async () => {
  const page = await openPage()
  await page.evaluate(() => app.openVbe())
  await page.keyboard.type('x')
  // The question has not taken the focus yet.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000))
  await page.evaluate(() => void app.dialogs.choice('Save?', ['Yes', 'No']))
  await page.keyboard.press('Enter')
  await page.getByText('Save?').waitFor({ state: 'detached' })
  assert.equal(await page.locator('.vbe textarea').first().inputValue(), 'x')
})
