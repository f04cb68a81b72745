import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { openPage, type Page } from '../../../../e2e/page.ts'

declare global {
  /** Paths that were written to. */
  var written: string[]
}

let page: Page
before(async () => {
  page = await openPage()
  await page.evaluate(() => {
    globalThis.written = []
    app.api.writeFile = async ({ path, pieces }) => {
      for await (const _ of pieces ?? []);
      written.push(path)
      return { ok: true, size: 1, mtime: 1 }
    }
    app.api.saveDialog = async () => '/d/Copy.quinta'
    app.api.stat = async () => ({ size: 1, mtime: 1, ctime: 1 })
  })
})

/** Opens a workbook from a file, with these properties. */
const open = async (props: object, path: string | null = '/d/Plan.quinta'): Promise<void> => {
  await page.evaluate(
    async ({ props, path }) => {
      written.length = 0
      const Workbook = app.wb.constructor as new () => typeof app.wb
      const wb = new Workbook()
      Object.assign(wb.props, props)
      await app.loadWorkbook(wb, path)
    },
    { props, path },
  )
  await page.clock.runFor(300)
}
const FINAL = { custom: [{ name: '_MarkAsFinal', type: 'bool', value: 'true' }] }
const RECOMMENDED = { readOnlyRecommended: true }

const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const typeInCell = async (): Promise<void> => {
  await page.locator('#grid').focus()
  await page.keyboard.type('5')
  await page.keyboard.press('Enter')
}
const seen = () =>
  page.evaluate(() => ({
    cell: app.sheet.getValue(0, 0),
    dirty: app.dirty,
    title: document.getElementById('docTitle')!.textContent!.replace(/^.*?(Saved|Not saved)/, ''),
    notices: [...document.querySelectorAll('.toast')].map(({ textContent }) => textContent),
  }))

test('a final workbook changes only after Edit Anyway, which is no change to save', async () => {
  await open({ ...FINAL, ...RECOMMENDED })
  await typeInCell()
  await typeInCell()
  assert.equal(await page.evaluate(() => app.save()), false)
  assert.deepEqual(await seen(), {
    cell: null,
    dirty: false,
    title: ' · Marked as Final',
    notices: ['This workbook is marked as final. Click Edit Anyway to change it.'],
  })
  await press('Edit Anyway')
  assert.deepEqual([(await seen()).title, (await seen()).dirty], ['', false])
  await typeInCell()
  assert.equal((await seen()).dirty, true)
  assert.deepEqual(await page.evaluate(() => app.wb.props['custom']), [])
})

test('a workbook opened to be read is saved under another name, and then is free', async () => {
  await open(RECOMMENDED)
  await press('Yes')
  assert.equal((await seen()).title, ' · Read-Only')
  await press('Edit Anyway')
  await typeInCell()
  assert.deepEqual(await page.evaluate(async () => [await app.save({ quiet: true }), written.length]), [false, 0])
  assert.equal(await page.evaluate(() => app.save()), true)
  assert.equal(await page.evaluate(() => app.save()), true)
  assert.deepEqual(await page.evaluate(() => written), ['/d/Copy.quinta', '/d/Copy.quinta'])
  assert.equal((await seen()).title, '')
})

test('nobody is asked about a copy without a file, nor after No', async () => {
  await open(RECOMMENDED, null)
  assert.equal(await page.locator('.dialog').count(), 0)
  await open(RECOMMENDED)
  await press('No')
  await typeInCell()
  assert.equal((await seen()).cell, 5)
})

test('marking as final saves first, and keeps no mark that the file cannot hold', async () => {
  const mark = async (): Promise<unknown> => {
    await page.evaluate(() => void app.markAsFinal())
    await page.clock.runFor(50)
    await press('OK')
    await page.clock.runFor(50)
    return page.evaluate(() => [written, app.readOnly, app.wb.props['custom']])
  }
  await open({}, '/d/List.csv')
  await page.evaluate(() => {
    app.api.saveDialog = async () => '/d/List.csv'
  })
  assert.deepEqual(await mark(), [['/d/List.csv'], null, []])
  await open({})
  assert.deepEqual(await mark(), [['/d/Plan.quinta'], 'final', FINAL.custom])
  await press('OK')
  assert.match(await page.evaluate(() => app.protectInfoText()), /^This workbook has been marked as final/)
})
