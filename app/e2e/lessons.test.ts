// Every lesson, step by step, with a real mouse and keyboard; and what lessons must never do.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from './page.ts'

declare global {
  /** Has the browser's own mouse or keyboard do something. */
  var handOf: (what: string, ...values: (string | number)[]) => Promise<void>
}

const BUTTONS = ['left', 'middle', 'right'] as const

/** Lets demonstrations work with the browser's own mouse and keyboard, whose events are those of a person's. */
async function lendHand(page: Page): Promise<void> {
  const { mouse, keyboard } = page
  const hand: { readonly [what: string]: (...values: never[]) => Promise<void> } = {
    moveTo: (x: number, y: number) => mouse.move(x, y),
    press: (button: 0 | 2) => mouse.down({ button: BUTTONS[button] }),
    release: (button: 0 | 2) => mouse.up({ button: BUTTONS[button] }),
    hold: () => keyboard.down('Control'),
    letGo: () => keyboard.up('Control'),
    type: (text: string) => keyboard.type(text),
    key: (name: string) => keyboard.press(name),
  }
  await page.exposeFunction('handOf', (what: string, ...values: never[]) => hand[what]!(...values))
  await page.evaluate(async () => {
    const centre = await app.learn.load()
    let held: 0 | 2 = 0
    centre.hand = {
      moveTo: (x, y) => handOf('moveTo', x, y),
      press(button = 0) {
        held = button
        return handOf('press', button)
      },
      release: () => handOf('release', held),
      holdCtrl: isHeld => handOf(isHeld ? 'hold' : 'letGo'),
      type: text => handOf('type', text),
      key: name => handOf('key', name),
    }
  })
}

/** Does the step that shows as its text says; returns the number and the text of a step that isn't noticed then. */
const doStep = (page: Page): Promise<string | null> =>
  page.evaluate(async () => {
    const centre = await app.learn.load()
    const { lesson, step, current } = centre
    if (!lesson || !current) return 'There is no step.'
    if (current.show) await centre.showStep(1000)
    else centre.advance()
    // What a step does may take a moment, such as loading a query, and longer on a busy computer.
    for (let waits = 0; waits < 3000 && centre.lesson && centre.step === step; waits++) {
      await new Promise(resolve => setTimeout(resolve, 20))
      centre.look()
    }
    const isNext = centre.lesson ? centre.step === step + 1 : step + 1 === lesson.steps.length
    return isNext ? null : `${lesson.id}, step ${step + 1}: ${current.say}`
  })

test('each lesson ends for who does what its steps say', async () => {
  // Several windows share the lessons: most of the time is the mouse's way.
  const windows = 4
  const take = async (first: number): Promise<void> => {
    const page = await openPage({ width: 1280, height: 800 })
    await page.clock.resume()
    await lendHand(page)
    await page.evaluate(() => app.learn.toggle())
    const entries = page.locator('.lessonList li')
    const count = await entries.count()
    assert.equal(count, 26)
    for (let i = first; i < count; i += windows) {
      await entries.nth(i).getByText('Start').click()
      await page.locator('.lessonSay').waitFor()
      while (await page.locator('.lessonSay').isVisible()) assert.equal(await doStep(page), null)
      assert.match(await entries.nth(i).innerText(), /^✓/)
    }
  }
  await Promise.all(Array.from({ length: windows }, (_, first) => take(first)))
})

test('lessons play by themselves, with captions', async () => {
  const page = await openPage({ width: 1024, height: 700 })
  await page.clock.resume()
  // Together they click, drag, type, hold Ctrl down and open menus with the right button.
  for (const id of ['columnMath', 'pivot', 'slicer', 'controls', 'smartArt']) {
    const played = await page.evaluate(async id => {
      const centre = await app.learn.load()
      const captions: string[] = []
      const caption = document.querySelector('.lessonCaption')!
      const observer = new MutationObserver(() => captions.push(caption.textContent))
      observer.observe(caption, { childList: true })
      await centre.play(id, 1000)
      observer.disconnect()
      const { finished } = centre
      const { length } = finished?.steps ?? []
      const isDone = finished?.steps.findLast(({ done }) => done)?.done?.(app)
      return { id: finished?.id, isDone, captions: captions.length - length, rests: !caption.checkVisibility() }
    }, id)
    assert.deepEqual(played, { id, isDone: true, captions: 2, rests: true })
  }
})

test('a lesson without a video plays in the window', async () => {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(() => app.learn.toggle())
  await page.getByLabel('Watch: Sort a list').click()
  await page.getByRole('status').getByText('Sort a list').waitFor()
})

test('a lesson waits for its user, and goes back when something is undone', async () => {
  // As a window opens that was asked for because another one holds the user's work.
  const page = await openPage({ start: 'open=lesson:filter' })
  const step = async (): Promise<string> => {
    await page.clock.runFor(300)
    return page.locator('.lessonCount').innerText()
  }
  await page.locator('.lessonCount').waitFor()
  // On a busy computer a second between two steps is nothing.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000))
  // Its first step asks for the cell that is active already.
  assert.equal(await step(), 'Step 1 of 4')
  await page.mouse.click(60, 235)
  assert.equal(await step(), 'Step 2 of 4')
  await page.keyboard.press('Control+Shift+L')
  assert.equal(await step(), 'Step 3 of 4')
  await page.keyboard.type('Other work\n')
  await page.clock.runFor(2500)
  assert.match(await page.locator('.lessonSay').innerText(), /^That did something else/)
  await page.keyboard.press('Control+Z')
  await page.keyboard.press('Control+Z')
  assert.equal(await step(), 'Step 3 of 4')
  await page.clock.runFor(1000)
  assert.equal(await step(), 'Step 2 of 4')
  // Put away for a while, it stays where it is.
  await page.getByLabel('Learn', { exact: true }).getByLabel('Close').click()
  await page.keyboard.press('Control+Shift+L')
  await page.clock.runFor(1000)
  await page.evaluate(() => app.learn.toggle())
  assert.equal(await page.locator('.lessonCount').innerText(), 'Step 2 of 4')
  assert.equal(await step(), 'Step 3 of 4')
})

test('a lesson asks again for the cells that a step works on', async () => {
  const page = await openPage({ start: 'open=lesson:sort' })
  const step = async (): Promise<string> => {
    await page.clock.runFor(1300)
    return page.locator('.lessonCount').innerText()
  }
  const select = (r: number, c: number): Promise<void> => page.evaluate(([r, c]) => app.selectCell(r!, c!), [r, c])
  await page.keyboard.press('ArrowDown')
  assert.equal(await step(), 'Step 2 of 3')
  await select(2, 1)
  await page.evaluate(() => app.ribbon.exec('sortAZ'))
  assert.equal(await step(), 'Step 1 of 3')
  // The frame around A3 would lie over whatever covers the cells.
  const frame = page.locator('.lessonHighlight')
  assert.equal(await frame.isVisible(), true)
  await page.evaluate(() => app.backstage.open('home'))
  await step()
  assert.equal(await frame.isVisible(), false)
  await page.evaluate(() => app.backstage.close())
  await select(2, 0)
  assert.equal(await step(), 'Step 2 of 3')
})

test('who works in the pane with the keyboard stays in it and hears each step', async () => {
  const page = await openPage()
  await page.evaluate(() => app.learn.start('excel'))
  await page.keyboard.press('F6')
  for (const text of [/^Open opens/, /^Charts, pictures/, /^You finished Open and save/]) {
    await page.getByRole('button', { name: 'Skip step' }).focus()
    await page.keyboard.press('Enter')
    await page.getByRole('status').filter({ hasText: text }).waitFor()
    assert.equal(await page.locator('.lessonPane :focus').count(), 1)
  }
})

test('a step is shown whatever the user has begun', async () => {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(() => app.learn.start('columnMath'))
  await page.keyboard.type('=B2*')
  assert.equal(await doStep(page), null)
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 0)), 'Item')
  await page.evaluate(() => app.grid.setTop(500))
  assert.equal(await doStep(page), null)

  await page.evaluate(() => app.learn.start('pivot'))
  for (let i = 0; i < 2; i++) assert.equal(await doStep(page), null)
  await page.evaluate(() => app.closePane('pivot'))
  assert.equal(await doStep(page), null)
  // The list of fields still shows when the next step begins.
  const fields = await page.evaluate(async () => {
    const centre = await app.learn.load()
    app.activateSheet(app.wb.getSheet('Practice')!)
    await centre.showStep(1000)
    return app.allPivots()[0]?.pv.vals.map(({ f }) => f)
  })
  assert.deepEqual(fields, ['Amount'])
})

test('leaving a lesson ends what the pointer is doing in it', async () => {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(() => app.learn.start('chart'))
  await page.getByText('Show me').click()
  await page.waitForFunction(() => app.grid.drag)
  await page.getByLabel('All lessons').click()
  assert.equal(await page.evaluate(() => app.grid.drag), null)
  await page.getByLabel('Start: Sort a list').click()
  assert.equal(await page.getByText('Show me').isEnabled(), true)
})

test('a lesson never takes the place of what the user made', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    app.api.newWindow = async argument => {
      document.title = `${argument}`
      return true
    }
  })
  const type = async (text: string): Promise<void> => {
    await page.locator('#grid').focus()
    await page.keyboard.type(text)
  }
  const steps: [what: string, before: () => unknown, lesson: string, isHere: boolean][] = [
    ['text that is still being typed', () => type('mine'), 'money', false],
    ['nothing', () => page.evaluate(() => app.learn.start('money', { fresh: false })), 'chart', true],
    ['what was typed in a lesson', () => type('mine\n'), 'sort', true],
    [
      'a list that was typed while the lesson went on',
      async () => {
        for (const names of ['Ada\nBen\n', 'Cleo\nDan\nEva\n']) {
          await type(names)
          await page.evaluate(async () => (await app.learn.load()).advance())
        }
      },
      'money',
      false,
    ],
    ['a new lesson', () => page.evaluate(() => app.learn.start('money', { fresh: false })), 'sort', true],
    [
      'a practice sheet that was saved',
      () => page.evaluate(() => void (app.filePath = '/mine.quinta')),
      'money',
      false,
    ],
    ['a new lesson', () => page.evaluate(() => app.learn.start('money', { fresh: false })), 'sort', true],
    ['a lesson that was left', () => page.getByLabel('All lessons').click(), 'chart', true],
    ['the same', () => page.getByLabel('All lessons').click(), 'sort', true],
    [
      'what was typed after a lesson',
      async () => {
        await page.getByLabel('All lessons').click()
        await type('mine\n')
      },
      'money',
      false,
    ],
  ]
  for (const [what, before, lesson, isHere] of steps) {
    await before()
    const asked = await page.evaluate(async lesson => {
      document.title = ''
      const { wb } = app
      await app.learn.start(lesson)
      return { isHere: app.wb !== wb, window: document.title.startsWith('lesson:') ? document.title : null }
    }, lesson)
    assert.deepEqual(asked, { isHere, window: isHere ? null : `lesson:${lesson}` }, what)
  }
})

test('what opens of the ribbon lies over the lesson pane', async () => {
  const page = await openPage({ width: 1100, height: 700 })
  await page.evaluate(() => app.learn.start('macros'))
  const more = page.getByRole('button', { name: 'More' }).first()
  await more.click()
  // Its lower edge, which the pane begins above.
  const { x, y, width, height } = (await page.locator('.ribbonPopup').boundingBox())!
  const isOver = (point: [x: number, y: number], part: string): Promise<boolean> =>
    page.evaluate(([[x, y], part]) => document.elementFromPoint(x, y)?.closest(part) !== null, [point, part] as const)
  assert.equal(await isOver([x + width - 20, y + height - 10], '.ribbonPopup'), true)
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+F1')
  await page.getByRole('tab', { name: 'View', exact: true }).click()
  assert.equal(await isOver([1000, 150], '#ribbon'), true)
})
