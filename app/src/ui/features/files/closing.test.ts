import assert from 'node:assert/strict'
import { mock, test } from 'node:test'
import { setImmediate } from 'node:timers/promises'
import type { App } from '../../app.ts'
import { fakeHost } from '../../testing/fake-files.ts'
import { recoveredName } from './closing.ts'

mock.timers.enable({ apis: ['setTimeout', 'Date'], now: 1_000_000_000 })

const type = (app: App, text: string): void =>
  app.undo.run('Typing', { type: 'sheet', sheet: app.sheet }, () => void app.wb.setInput(app.sheet, 0, 0, text))

test('closing asks about unsaved work until it is saved or given up', async () => {
  const cases: [what: string, answers: string[], picks: string[], closed: number, asked: number][] = [
    ['cancel', ['Cancel'], [], 0, 1],
    ['close the question', [], [], 0, 1],
    ["don't save", ["Don't Save"], [], 1, 1],
    ['save', ['Save'], ['/d/a.quinta'], 1, 1],
    ['save, but cancel the dialog', ['Save'], [], 0, 1],
    ['only an export', ['Save', 'Cancel'], ['/d/a'], 0, 2],
  ]
  for (const [what, answers, picks, closed, asked] of cases) {
    const fake = fakeHost()
    const { app, copies } = fake
    type(app, 'work')
    copies.set(app.recoverId, { id: app.recoverId, name: '', text: '' })
    fake.answers.push(...answers)
    fake.picks.push(...picks)
    await app.requestClose()
    assert.deepEqual([fake.closed, fake.asked.length, copies.size], [closed, asked, 1 - closed], what)
    assert.equal(fake.asked[0], 'Want to save your changes to Book1?')
  }
})

test('closing while the document is being saved asks nothing, except for what came since', async () => {
  for (const [later, closed, asked] of [
    ['', 1, 0],
    ['more', 0, 1],
  ] as const) {
    const fake = fakeHost()
    const { app } = fake
    type(app, 'work')
    fake.picks.push('/d/a.quinta')
    const { writeFile } = app.api
    let closing: Promise<void> | undefined
    app.api.writeFile = async file => {
      const answer = await writeFile(file)
      if (later) type(app, later)
      closing = app.requestClose()
      await setImmediate()
      return answer
    }
    await app.save()
    await closing
    assert.deepEqual([fake.closed, fake.asked.length], [closed, asked], later)
  }
})

test('a refused edit keeps the window, and a second wish to close asks nothing more', async () => {
  const fake = fakeHost()
  const { app } = fake
  Object.assign(app.editor, { active: true, commit: () => false })
  await app.requestClose()
  assert.equal(fake.closed, 0)
  Object.assign(app.editor, { active: false })
  type(app, 'work')
  fake.answers.push('Cancel', "Don't Save")
  await Promise.all([app.requestClose(), app.requestClose()])
  assert.deepEqual([fake.closed, fake.asked.length], [0, 1])
})

test('recovery copies are kept at the first check and then once per interval', async () => {
  const { app, copies } = fakeHost()
  const minutes: string[] = []
  for (let minute = 0; minute < 25; minute++) {
    if (minute === 3) type(app, 'work')
    if (minute === 23) app.options.autoRecoverMinutes = 0
    await app.autoRecover()
    if (copies.size > 0) minutes.push(`${minute} ${copies.get(app.recoverId)?.name}`)
    copies.clear()
    // Clocks of busy windows are late or early by a little.
    mock.timers.tick(60_000 + (minute % 2 ? 40 : -41))
  }
  assert.deepEqual(minutes, ['3 Book1', '13 Book1'])
})

test('copies go on when the clock is set back', async () => {
  const { app, copies } = fakeHost()
  type(app, 'work')
  app.lastRecover = Date.now() + 3 * 60 * 60_000
  await app.autoRecover()
  assert.equal(copies.size, 1)
})

test('new work is kept when its user turns to something else', async () => {
  const { app, copies } = fakeHost()
  const kept = async (): Promise<boolean> => {
    copies.clear()
    await app.keepBehind()
    return copies.size > 0
  }
  assert.equal(await kept(), false, 'nothing typed')
  type(app, 'one')
  assert.equal(await kept(), true, 'typed')
  assert.equal(await kept(), false, 'nothing new')
  app.copyTook = 0
  type(app, 'two')
  assert.equal(await kept(), true, 'typed again')
  type(app, 'three')
  app.copyTook = 3000
  assert.equal(await kept(), false, 'a large workbook right after its last copy')
  mock.timers.tick(60_000)
  assert.equal(await kept(), true, 'a large workbook later')
  type(app, 'four')
  app.options.autoRecoverMinutes = 0
  assert.equal(await kept(), false, 'no copies are wanted')
})

test('a program that is being ended keeps the work before it asks', async () => {
  const fake = fakeHost()
  const { app, copies } = fake
  type(app, 'work')
  await app.requestClose(true)
  assert.deepEqual([copies.get(app.recoverId)?.name, fake.asked.length, fake.closed], ['Book1', 1, 0])
})

test('a recovery copy that cannot be written is told once', async () => {
  const fake = fakeHost()
  const { app } = fake
  type(app, 'work')
  fake.failure = 'The disk is full.'
  await app.keepCopy()
  await app.keepCopy()
  assert.deepEqual(fake.notices.length, 1)
  assert.match(fake.notices[0] ?? '', /its disk may be full/)
})

test('before an update restart each window says how to open its work again', async () => {
  const fake = fakeHost()
  const { app, copies } = fake
  assert.equal(await app.prepareForUpdate(), null)
  type(app, 'work')
  app.selectCell(4, 4)
  const id = app.recoverId
  assert.deepEqual(await app.prepareForUpdate(), { path: null, recover: id, name: 'Book1' })
  assert.deepEqual(JSON.parse(copies.get(id)?.text ?? '').sheets[0].sel.active, { r: 4, c: 4 })
  fake.failure = 'The disk is full.'
  assert.deepEqual(await app.prepareForUpdate(), { path: null, recover: null, name: 'Book1', notKept: true })
  fake.failure = null
  fake.picks.push('/d/a.quinta')
  await app.save()
  assert.deepEqual(await app.prepareForUpdate(), { path: '/d/a.quinta', recover: null, name: 'a.quinta' })
})

test('restored work asks before it replaces what was saved after its copy', async () => {
  const { app, copies, times, answers, asked } = fakeHost()
  copies.set('r1', { id: 'r1', name: 'Plan', text: JSON.stringify(app.wb.serialize()) })
  times.set('/d/Plan.quinta', 5)
  await app.openPath('restore:r1|/d/Plan.quinta|Plan.quinta')
  answers.push('Cancel')
  assert.equal(await app.save(), false)
  assert.match(asked[0] ?? '', /was changed by another window or program/)
})

test('restored work asks before it replaces what came between its last saving and its copy', async () => {
  const { app, times, answers, asked, picks, written } = fakeHost()
  const path = '/d/Plan.quinta'
  type(app, 'mine')
  picks.push(path)
  await app.save()
  type(app, 'more of mine')
  // Older than the copy: saved by another person while this window had the document open.
  times.set(path, -5)
  const { recover, name } = (await app.prepareForUpdate())!
  await app.openPath(`restore:${recover}|${path}|${name}`)
  assert.deepEqual([app.filePath, app.dirty], [path, true])
  answers.push('Cancel')
  assert.deepEqual([await app.save(), written.length], [false, 1])
  assert.match(asked[0] ?? '', /was changed by another window or program/)
})

test('work that is recovered twice has one mark in its name', () => {
  assert.equal(recoveredName('Plan.xlsx'), 'Plan.xlsx (Recovered)')
  assert.equal(recoveredName('Plan.xlsx (Recovered)'), 'Plan.xlsx (Recovered)')
})

test('a recovery copy remembers what saving over its file takes away', async () => {
  const { app } = fakeHost()
  app.wb.importWarnings = ['A map was left out.']
  type(app, 'work')
  await app.keepCopy()
  const { wb } = app
  await app.restoreCopy(app.recoverId, '/d/a.xlsx')
  assert.notEqual(app.wb, wb)
  assert.deepEqual(app.wb.importWarnings, ['A map was left out.'])
})

test('a recovery copy has the macro project with its forms, as the file had it', async () => {
  const { app, copies } = fakeHost()
  const raw = Uint8Array.of(1, 2, 3)
  app.wb.vba = { name: 'VBAProject', id: null, locked: false, dirty: false, modules: [], raw }
  type(app, 'work')
  await app.keepCopy()
  assert.equal(JSON.parse(copies.get(app.recoverId)!.text).vba.rawB64, raw.toBase64())
})

test('recovered work is saved in the format of its file unless its user chooses another', async () => {
  const { app, picks } = fakeHost()
  type(app, 'work')
  picks.push('/d/Plan.xlsx')
  await app.save()
  await app.keepCopy()
  await app.restoreCopy(app.recoverId, null, 'Plan.xlsx (Recovered)')
  let suggested: string | undefined
  app.api.saveDialog = async ({ defaultPath } = {}) => {
    suggested = defaultPath
    return null
  }
  await app.save()
  assert.equal(suggested, 'Plan.xlsx')
})

test('recovered work opens the files that its links name, though it has no place of its own yet', async () => {
  const { app, picks } = fakeHost()
  type(app, 'work')
  picks.push('/d/Plan.quinta')
  await app.save()
  app.sheet.links.set(0, 'plan.pdf')
  await app.keepCopy()
  await app.restoreCopy(app.recoverId, null, 'Plan.quinta (Recovered)')
  assert.deepEqual([app.filePath, app.sheet.links.get(0)], [null, '/d/plan.pdf'])
  app.sheet.links.set(1, '/d/typed.pdf')
  picks.push('/d/Plan 2.quinta')
  await app.save()
  assert.deepEqual([...app.sheet.links.values()], ['plan.pdf', '/d/typed.pdf'])
})
