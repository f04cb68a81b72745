import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from '../../../../e2e/page.ts'
import { newProtectionPassword } from '../../../engine/encryption/protection.ts'
import { Workbook } from '../../../engine/index.ts'
import { type FakeHost, fakeHost } from '../../testing/fake-files.ts'
import { messagesOf } from '../../testing/headless.ts'
import { notesOf } from '../files/load-notes.ts'

interface Asking extends FakeHost {
  /** What the next questions for a password are answered with; given up when there is nothing. */
  typed: string[]
  /** What those questions said. */
  said: string[]
}

function asking(): Asking {
  const fake = Object.assign(fakeHost(), { typed: [] as string[], said: [] as string[] })
  fake.app.dialogs.password = async (_title, label, { check } = {}) => {
    fake.said.push(label)
    for (let answer = fake.typed.shift(); answer !== undefined; answer = fake.typed.shift()) {
      const complaint = await check?.(answer)
      if (!complaint) return answer
      fake.said.push(complaint)
    }
    return null
  }
  return fake
}
const type = ({ app }: FakeHost, text: string): void => {
  app.undo.run('Typing', { type: 'sheet', sheet: app.sheet }, () => void app.wb.setInput(app.sheet, 0, 0, text))
}
const WRONG =
  'The password you supplied is not correct. Verify that the CAPS LOCK key is off and be sure to use the correct capitalization.'

for (const path of ['/d/Plan.quinta', '/d/Plan.xlsx']) {
  test(`${path} is closed to everybody without its password, which stays with the document`, async () => {
    const first = asking()
    first.app.filePassword = 'Grüße'
    type(first, 'a secret of ours')
    first.picks.push(path)
    assert.equal(await first.app.saveAs(), true)
    const file = first.disk.get(path)!
    const content = 'text' in file ? file.text : Buffer.from(file.base64, 'base64').toString('latin1')
    assert.ok(!content.includes('secret') && !content.includes('worksheets'))

    const second = asking()
    second.disk.set(path, file)
    await second.app.openPath(path)
    assert.deepEqual(
      [second.app.isPristine(), messagesOf(second.app), second.said],
      [true, [], [`'${path.slice(3)}' is protected.`]],
    )
    second.typed.push('', 'grüße', 'Grüße')
    await second.app.openPath(path)
    assert.deepEqual(second.said.slice(2), [WRONG, WRONG])
    assert.deepEqual([second.app.sheet.getValue(0, 0), second.app.filePassword], ['a secret of ours', 'Grüße'])

    second.typed.push('Grüße')
    type(second, 'another secret')
    assert.equal(await second.app.save(), true)
    await second.app.openPath(path)
    assert.equal(second.app.sheet.getValue(0, 0), 'another secret')
    await second.app.newFromTemplate('budget')
    assert.equal(second.app.filePassword, null)
  })
}

test('what is left of a damaged file with a password opens with it', async () => {
  const first = asking()
  first.app.filePassword = 'Grüße'
  for (let r = 0; r < 900; r++) first.app.wb.setInput(first.app.sheet, r, 0, `Customer ${(r * 7919) % 1009}`)
  first.picks.push('/d/List.quinta')
  await first.app.saveAs()
  const { text } = first.disk.get('/d/List.quinta') as { text: string }
  const middle = text.length >> 1
  const cases: [what: string, text: string, rows: number][] = [
    ['a cut text', text.slice(0, middle), 300],
    ['another sign', `${text.slice(0, middle)}%${text.slice(middle + 1)}`, 890],
  ]
  for (const [what, text, rows] of cases) {
    const { app, disk, typed } = asking()
    disk.set('/d/List.quinta', { kind: 'quinta', text })
    typed.push('Grüße')
    await app.openPath('/d/List.quinta')
    assert.deepEqual([app.filePath, app.filePassword, app.sheet.getValue(5, 0)], [null, 'Grüße', 'Customer 244'], what)
    assert.ok(app.sheet.cells.size >= rows, `${what}: ${app.sheet.cells.size}`)
  }
})

test('a workbook that opened with an empty password can be saved', async () => {
  const { app, picks, disk } = fakeHost()
  const wb = new Workbook()
  notesOf(wb).password = ''
  await app.loadWorkbook(wb, null, 'Old.xls')
  picks.push('/d/New.xlsx')
  assert.deepEqual([app.filePassword, await app.saveAs(), disk.has('/d/New.xlsx')], [null, true, true])
})

test('a copy that cannot have the password says so', async () => {
  const fake = asking()
  fake.app.filePassword = 'Grüße'
  type(fake, 'a secret of ours')
  fake.picks.push('/d/Plan.xlsx', '/d/Plan.csv')
  await fake.app.saveAs()
  assert.deepEqual(fake.notices, [])
  await fake.app.saveAs()
  assert.equal(fake.notices[0], "Plan.csv opens without the password: files of its kind can't have one.")
})

test('recovery copies need the password, too', async () => {
  const host = asking()
  const { app, copies } = host
  app.filePassword = 'pw'
  type(host, 'unsaved secret')
  await app.keepCopy()
  const [copy] = copies.values()
  assert.ok(!copy!.text.includes('secret'))

  const later = asking()
  later.copies.set('r1', { ...copy!, id: 'r1' })
  await assert.rejects(later.app.restoreCopy('r1'), { code: 'cancel' })
  later.typed.push('pw')
  assert.equal(await later.app.restoreCopy('r1'), true)
  assert.deepEqual([later.app.sheet.getValue(0, 0), later.app.filePassword], ['unsaved secret', 'pw'])
})

test('a damaged envelope is no wrong password', async () => {
  const host = asking()
  host.disk.set('/d/Cut.quinta', { kind: 'quinta', text: '{"app":"Quintabel","encrypted":{}}' })
  host.typed.push('pw', 'again')
  await host.app.openPath('/d/Cut.quinta')
  assert.deepEqual([messagesOf(host.app), host.typed], [['The file is damaged or incomplete.'], ['again']])
})

test('a password is set, changed and removed in its dialog', async () => {
  const page: Page = await openPage()
  const ask = async (...answers: string[]): Promise<string | null> => {
    await page.evaluate(() => void app.encryptWithPassword())
    for (const answer of answers) {
      await page.clock.runFor(50)
      await page.keyboard.type(answer)
      await page.keyboard.press('Enter')
    }
    await page.clock.runFor(50)
    return page.evaluate(() => app.filePassword)
  }
  assert.equal(await ask(''), null)
  assert.equal(await page.evaluate(() => app.dirty), false)
  assert.equal(await ask('Secret', 'secret', ''), null)
  assert.equal(await ask('Secret', 'Secret'), 'Secret')
  assert.deepEqual(await page.evaluate(() => [app.dirty, app.protectInfoText()]), [
    true,
    'A password is required to open this workbook.',
  ])
  assert.equal(await page.locator('#docTitle .lock').count(), 1)
  assert.equal(await ask(''), null)
  assert.equal(await page.locator('#docTitle .lock').count(), 0)
})

test('what is typed while the password of a sheet is tested goes into its cells', async () => {
  const page: Page = await openPage()
  const protection = { ...newProtectionPassword('pw'), selectLocked: true, selectUnlocked: true }
  await page.evaluate(protection => {
    app.sheet.protection = protection
    void app.dialogs.unprotectSheet()
  }, protection)
  await page.clock.runFor(50)
  for (const key of ['p', 'w', 'Enter', 'T', 'e', 'a', 'Enter']) await page.keyboard.press(key)
  await page.waitForFunction(() => app.sheet.getValue(0, 0) === 'Tea' && !app.dialogs.anyOpen)
})

test('nobody takes the cells that people may fill in away from a protected sheet', async () => {
  const page = await openPage()
  const left = async (isProtected: boolean): Promise<number> => {
    await page.evaluate(isProtected => {
      app.sheet.allowRanges = [{ title: 'Hours', range: { r1: 1, c1: 3, r2: 5, c2: 3 } }]
      app.sheet.protection = isProtected ? {} : null
      void app.allowEditRanges()
    }, isProtected)
    await page.getByRole('dialog').getByRole('button', { name: 'Delete', exact: true }).click()
    await page.clock.runFor(50)
    return page.evaluate(() => {
      app.dialogs.closeAll()
      return app.sheet.allowRanges.length
    })
  }
  assert.deepEqual([await left(true), await left(false)], [1, 0])
})
