import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage } from '../../../e2e/page.ts'

test('panes share the room beside the grid; those of a group replace each other', async () => {
  const page = await openPage({ width: 1000 })
  const widths = await page.evaluate(() => {
    const grid = document.getElementById('gridWrap')!
    const closed: string[] = []
    const open = (id: string, width: number, more: { group?: string; side?: 'left' } = {}): number => {
      app.openPane({ id, width, element: document.createElement('aside'), onClose: () => closed.push(id), ...more })
      return grid.getBoundingClientRect().width
    }
    const steps = [
      open('fields', 200, { group: 'data' }),
      open('clipboard', 100, { side: 'left' }),
      open('queries', 300, { group: 'data' }),
    ]
    return [...steps, grid.getBoundingClientRect().left, closed, app.isPaneOpen('fields')]
  })
  assert.deepEqual(widths, [800, 700, 600, 100, ['fields'], false])
})

test('panes leave the cells room: a new one takes the place of the one before', async () => {
  const page = await openPage({ width: 1000 })
  const steps = await page.evaluate(() => {
    const open = (id: string, width: number, stays = false): string => {
      const element = document.createElement('aside')
      element.textContent = id
      app.openPane({ id, width, element, stays })
      const shown = [...document.querySelectorAll('.sidePane')].map(pane => pane.textContent)
      return `${document.getElementById('gridWrap')!.offsetWidth} ${shown.sort().join(' ')}`
    }
    return [open('lesson', 250, true), open('clips', 260), open('shapes', 260), open('wide', 460)]
  })
  assert.deepEqual(steps, ['750 lesson', '490 clips lesson', '490 lesson shapes', '300 lesson wide'])
  await page.setViewportSize({ width: 640, height: 500 })
  const ends = await page
    .locator('.sidePane')
    .evaluateAll(panes => panes.map(pane => pane.getBoundingClientRect().right))
  assert.equal(Math.max(...ends), 640)
})

test('F6 leads to what notices and message bars offer', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    for (const [r, input] of ['3', '4', '=SUM(A1:A2)'].entries()) app.wb.setInput(app.sheet, r, 1, input)
    app.selectCell(0, 3)
    app.grid.canvas.focus()
  })
  await page.keyboard.type('2-1')
  await page.keyboard.press('Enter')
  const button = page.getByRole('button', { name: 'Keep 2-1' })
  await button.waitFor()
  await page.keyboard.press('F6')
  // It stays as long as the mouse or the focus is there.
  await page.clock.runFor(60_000)
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 3)), '2-1')
  await page.evaluate(() => app.selectCell(1, 3))
  await page.keyboard.type('7')
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.sheet.getValue(1, 3)), 7)
})
