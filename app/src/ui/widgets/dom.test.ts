import assert from 'node:assert/strict'
import { before, beforeEach, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { openPage, type Page } from '../../../e2e/page.ts'

declare global {
  /** The building blocks, and what commands of the menus did. */
  var dom: typeof import('./index.ts')
  var done: unknown[]
}

let page: Page

before(async () => {
  page = await openPage({ width: 1000, height: 700 })
  const entryPoints = [fileURLToPath(new URL('index.ts', import.meta.url))]
  const { outputFiles } = await build({ entryPoints, bundle: true, format: 'iife', globalName: 'dom', write: false })
  await page.addScriptTag({ content: outputFiles[0]!.text })
})
beforeEach(() =>
  page.evaluate(() => {
    dom.closeMenus()
    globalThis.done = []
  }),
)

test('elements take attributes, handlers and nested children', async () => {
  const markup = await page.evaluate(() => {
    const attributes = {
      hidden: false,
      title: null,
      open: true,
      class: 'a',
      style: { top: '1px' },
      onClick: () => done.push('click'),
    }
    const element = dom.el('details', attributes, [1, [2]], 0, null, dom.el('b', { html: dom.esc('<&"\'') }))
    element.click()
    return [element.outerHTML, element.childNodes.length, done.length]
  })
  assert.deepEqual(markup, ['<details open="" class="a" style="top: 1px;">120<b>&lt;&amp;"\'</b></details>', 4, 1])
})

/** Opens a menu with a submenu at a point. */
const openMenu = (x: number, y: number): Promise<void> =>
  page.evaluate(
    ([x, y]) => {
      const run = (name: string) => () => done.push(name)
      const inner = [{ label: 'Inner', run: run('inner') }]
      dom.showMenu(
        [
          null,
          { label: 'First', kbd: 'Ctrl+F', run: run('first') },
          { sep: true },
          { label: 'Off', disabled: true, run: run('off'), sub: inner },
          { label: 'More', sub: () => inner },
        ],
        x,
        y,
      )
    },
    [x, y] as const,
  )
const boxes = (): Promise<{ left: number; right: number; top: number; bottom: number }[]> =>
  page.evaluate(() => dom.openMenus.map(menu => menu.getBoundingClientRect().toJSON()))
const state = (): Promise<unknown[]> => page.evaluate(() => [dom.openMenus.length, ...done])

test('menus stay inside the window, and submenus beside their row', async () => {
  await openMenu(300, 200)
  await page.getByRole('menu').getByText('More').hover()
  const [menu, sub] = await boxes()
  assert.deepEqual([menu!.left, menu!.top], [300, 200])
  assert.ok(Math.abs(sub!.left - menu!.right) < 10)

  await openMenu(990, 690)
  await page.getByRole('menu').getByText('More').hover()
  const [cornered, left] = await boxes()
  assert.deepEqual([cornered!.right, cornered!.bottom], [996, 696])
  assert.ok(Math.abs(left!.right - cornered!.left) < 10)
})

test('a command runs after all menus have closed; what cannot run leaves them open', async () => {
  await openMenu(300, 200)
  await page.getByText('Off').click()
  await page.getByRole('menu').getByText('More').click()
  assert.deepEqual(await state(), [2])
  await page.getByText('Inner').click()
  assert.deepEqual(await state(), [0, 'inner'])

  await openMenu(300, 200)
  await page.mouse.click(700, 500)
  assert.deepEqual(await state(), [0, 'inner'])
})

test('menus have the keyboard while they are open, and give it back', async () => {
  const focused = (): Promise<string> => page.locator(':focus').innerText()
  await page.evaluate(() => app.grid.canvas.focus())
  await openMenu(300, 200)
  assert.equal(await page.locator('[role=menu]:focus').count(), 1)
  for (const [key, name] of [
    ['ArrowDown', 'First\nCtrl+F'],
    ['ArrowDown', 'More'],
    ['ArrowDown', 'First\nCtrl+F'],
    ['m', 'More'],
    ['ArrowRight', 'Inner'],
    ['ArrowLeft', 'More'],
    ['Home', 'First\nCtrl+F'],
    ['End', 'More'],
  ] as const) {
    await page.keyboard.press(key)
    assert.equal(await focused(), name, key)
  }
  assert.deepEqual(await state(), [1])
  for (const key of ['ArrowRight', 'Enter']) await page.keyboard.press(key)
  assert.deepEqual(await state(), [0, 'inner'])
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'grid')
})

test("a key that follows at once is the menu's already", async () => {
  await page.evaluate(() => {
    dom.showMenu(
      ['One', 'Two'].map(label => ({ label, run: () => done.push(label) })),
      100,
      100,
    )
    for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) {
      document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    }
  })
  assert.deepEqual(await state(), [0, 'Two'])
})

test('the palette offers theme, standard and recent colours', async () => {
  const colors = await page.evaluate(() => {
    const recent = Array.from({ length: 12 }, (_, i) => `#0000${i + 10}`)
    dom.setPaletteTheme(['#123456'])
    dom.showMenu([{ node: dom.paletteNode(color => done.push(color), { recent }) }], 100, 100)
    return dom.$$('.swatch').map(swatch => swatch.getAttribute('aria-label'))
  })
  assert.deepEqual(colors.slice(0, 2), ['White, Background 1', 'Black, Text 1'])
  // The theme row, its five rows of tints and shades, the standard colours, and ten recent ones.
  const shades = ['Gray, Background 1, shade 1', 'Light Gray, Text 1, shade 1']
  const ofAccent = ['Light Orange, Accent 2, shade 3', 'Dark Orange, Accent 2, shade 5']
  assert.deepEqual([colors[10], colors[11], colors[35], colors[55]], [...shades, ...ofAccent])
  assert.equal(colors.length, 80)
  await page.getByText('No Fill').click()
  assert.deepEqual(await state(), [0, null])

  await page.evaluate(() =>
    dom.showMenu(
      dom.paletteNode(color => done.push(color)),
      100,
      100,
    ),
  )
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowRight', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  assert.deepEqual(await state(), [0, null, '#cccccc'])
})
