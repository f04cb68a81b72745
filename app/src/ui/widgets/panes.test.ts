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
