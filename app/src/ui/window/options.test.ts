import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { SettingsRecord } from '../../../bridge.ts'
import { headlessApp, memoryHost } from '../testing/headless.ts'
import { DEFAULT_OPTIONS, mergeSettings, readSettings } from './options.ts'

const file = (path: string, time: number) => ({ path, name: path, time })

test('stored options lie over the defaults; damaged ones count as missing, unknown ones are carried along', () => {
  const { settings, options } = readSettings({
    options: { autoSave: true, recentCount: 'many', fromTheFuture: 7 },
    recent: [file('b', 2), { path: 5 }, file('a', 1)],
    pens: [{ id: 'p' }],
  })
  assert.deepEqual(options, { ...DEFAULT_OPTIONS, autoSave: true, fromTheFuture: 7 })
  assert.deepEqual([settings.recent, settings.pinned], [[file('b', 2), file('a', 1)], []])
  assert.deepEqual({ ...settings }.options, options)
  assert.ok('pens' in settings)
})

const merges: [
  what: string,
  base: SettingsRecord,
  mine: SettingsRecord,
  stored: SettingsRecord,
  merged: SettingsRecord,
][] = [
  ['members of other windows stay', { a: 1 }, { a: 1, b: 2 }, { a: 3, c: 4 }, { a: 3, b: 2, c: 4 }],
  ['removed members go', { a: 1, b: 1 }, { a: 1 }, { a: 1, b: 1 }, { a: 1 }],
  [
    'options are compared one by one',
    { options: { x: 1, y: 1 } },
    { options: { x: 2, y: 1 } },
    { options: { x: 1, y: 5 } },
    { options: { x: 2, y: 5 } },
  ],
  [
    'files opened in two windows are both remembered, the newest first',
    { recent: [file('old', 1), file('gone', 2)] },
    { recent: [file('mine', 5), file('old', 1)] },
    { recent: [file('theirs', 4), file('old', 1), file('gone', 2)] },
    { recent: [file('mine', 5), file('theirs', 4), file('old', 1)] },
  ],
  [
    'what another window took out of a list stays out',
    { trustedDocs: ['a', 'b'] },
    { trustedDocs: ['a', 'b', 'c'] },
    { trustedDocs: [] },
    { trustedDocs: ['c'] },
  ],
]
for (const [what, base, mine, stored, merged] of merges) {
  test(`saving settings: ${what}`, () => assert.deepEqual(mergeSettings(base, mine, stored), merged))
}

test('two windows keep what the other one stored', async () => {
  const host = memoryHost({ options: { autoSave: true } })
  const [first, second] = [headlessApp(host), headlessApp(host)]
  await Promise.all([first.loadSettings(), second.loadSettings()])
  first.options.darkCells = true
  first.addRecent('C:\\books\\one.quinta')
  second.addRecent('/books/two.quinta')
  second.settings.learnTip = true
  await Promise.all([first.saveSettings(), second.saveSettings()])
  const third = headlessApp(host)
  await third.loadSettings()
  assert.deepEqual(third.settings.recent.map(({ name }) => name).sort(), ['one.quinta', 'two.quinta'])
  assert.deepEqual([third.options.darkCells, third.options.autoSave, third.settings.learnTip], [true, true, true])
})

test('a window learns which files another one has opened and taken off the list', async () => {
  const host = memoryHost()
  const [first, second] = [headlessApp(host), headlessApp(host)]
  const recent = async (): Promise<string[]> => {
    await second.knowRecentFiles()
    return second.settings.recent.map(({ path }) => path).sort()
  }
  first.addRecent('/a')
  await first.settingsSaved()
  second.addRecent('/b')
  assert.deepEqual(await recent(), ['/a', '/b'])
  first.settings.recent = []
  await first.saveSettings()
  assert.deepEqual(await recent(), ['/b'])
  second.addRecent('/c')
  await second.settingsSaved()
  await first.knowRecentFiles()
  assert.deepEqual(first.settings.recent.map(({ path }) => path).sort(), ['/b', '/c'])
})

test('while the settings cannot be read nothing is written over them', async () => {
  const written: SettingsRecord[] = []
  const host = memoryHost()
  let broken = true
  host.getSettings = async () => {
    if (broken) throw new Error('locked')
    return { customDict: ['Quintabel'] }
  }
  host.setSettings = async settings => {
    written.push(settings)
    return true
  }
  const app = headlessApp(host)
  assert.equal(await app.loadSettings(), false)
  app.addRecent('/a.quinta')
  await app.saveSettings()
  assert.deepEqual(written, [])
  broken = false
  await app.saveSettings()
  assert.deepEqual(written[0]!['customDict'], ['Quintabel'])
  assert.equal(app.settings.recent.length, 1)
})

test('the list of recent files has each file once and keeps its length', () => {
  const app = headlessApp()
  app.options.recentCount = 3
  for (const path of ['/a', '/b', '/c', '/d', '/b']) app.addRecent(path)
  assert.deepEqual(
    app.settings.recent.map(({ path }) => path),
    ['/b', '/d', '/c'],
  )
})
