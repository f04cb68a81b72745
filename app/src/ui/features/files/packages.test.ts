import assert from 'node:assert/strict'
import { test } from 'node:test'
import { concat } from '../../../engine/encryption/bytes.ts'
import { encryptPackage } from '../../../engine/encryption/encrypted-package-write.ts'
import { number, record, workbookFile } from '../../../engine/files/legacy/xls-fixture.ts'
import { newModule } from '../../../engine/workbook/macro-project.ts'
import { pivotOf } from '../../../engine/workbook/pivot-records.ts'
import type { App } from '../../app.ts'
import { fakeHost } from '../../testing/fake-files.ts'
import { messagesOf } from '../../testing/headless.ts'
import { inputsOf, typeRows } from '../../testing/sheet-fixture.ts'

const shown = ({ fileName, filePath, dirty }: App): unknown[] => [fileName, filePath, dirty]

test('a workbook saved as a package opens again with its values, formulas and selection', async () => {
  const { app, disk, picks } = fakeHost()
  const type = (r: number, text: string) => app.wb.setInput(app.sheet, r, 0, text)
  type(0, '12.5%')
  type(1, '=A1*2')
  type(2, 'a < b')
  app.sheet.pivots = [
    pivotOf({ id: 'p', name: 'Report', anchor: { r: 9, c: 0 }, src: { s: app.sheet.uid, r1: 0, c1: 0, r2: 2, c2: 0 } }),
  ]
  app.dirty = true
  app.selections.set(app.sheet.uid, {
    ranges: [{ r1: 1, c1: 0, r2: 1, c2: 0 }],
    active: { r: 1, c: 0 },
    anchor: { r: 1, c: 0 },
  })
  picks.push('/d/Plan.xlsx')
  assert.equal(await app.saveAs('.xlsx'), true)
  assert.deepEqual(shown(app), ['Plan.xlsx', '/d/Plan.xlsx', false])

  const other = fakeHost()
  other.disk.set('/d/Plan.xlsx', disk.get('/d/Plan.xlsx')!)
  other.disk.set('/d/Plan.xltx', disk.get('/d/Plan.xlsx')!)
  await other.app.openPath('/d/Plan.xlsx')
  assert.equal(other.app.sheet.getValue(9, 0), 'Report', 'the pivot table is laid out')
  assert.deepEqual(shown(other.app), ['Plan.xlsx', '/d/Plan.xlsx', false])
  const { sheet } = other.app
  assert.deepEqual(
    [0, 1, 2].map(r => sheet.getValue(r, 0)),
    [0.125, 0.25, 'a < b'],
  )
  assert.equal(sheet.getCell(1, 0)?.input, '=A1*2')
  assert.equal(sheet.getStyle(0, 0).numFmt, '0.00%')
  assert.deepEqual(messagesOf(other.app), [])
  // A template opens as a new workbook.
  await other.app.openPath('/d/Plan.xltx')
  assert.deepEqual(shown(other.app), ['Plan1', null, false])
  other.picks.push('/d/New.xltx')
  assert.deepEqual([other.app.saveAsExt, await other.app.save()], ['.xlsx', true])
  assert.deepEqual(shown(other.app), ['New.xlsx', '/d/New.xlsx', false])
})

test('rows that were inserted into a cash book are known as such when it is opened again', async () => {
  for (const path of ['/d/Book.quinta', '/d/Book.xlsx']) {
    const { app, disk, picks } = fakeHost()
    typeRows(app, 'A1', ['Day|In|Balance', '1|5|=B2', '2|9|=C2+B3', '3|3|=C3+B4', '4|8|=C4+B5'])
    app.selectRows(3)
    app.insertRows()
    // Its balance isn't there yet, and the next record goes on from the one above.
    typeRows(app, 'A4', ['2|7'])
    picks.push(path)
    assert.equal(await app.saveAs(), true)

    const other = fakeHost()
    other.disk.set(path, disk.get(path)!)
    await other.app.openPath(path)
    other.app.selectRows(2)
    other.app.deleteRows()
    assert.deepEqual(inputsOf(other.app, 'C2:C5'), ['=B2', '', '=C2+B4', '=C4+B5'], path)
  }
})

test('the first save over a package asks about what it would lose, and once', async () => {
  const { app, disk, picks, answers, asked } = fakeHost()
  picks.push('/d/Plan.xlsx')
  await app.saveAs('.xlsx')
  const original = disk.get('/d/Plan.xlsx')
  await app.openPath('/d/Plan.xlsx')
  app.wb.importWarnings = ['A chart could not be read and was left out.']
  app.wb.setInput(app.sheet, 0, 0, '5')
  app.markDirty()
  answers.push('Cancel', 'Save a Copy', 'Save')
  assert.equal(await app.save(), false)
  assert.match(asked[0]!, /gone for good:\n\n• A chart could not be read/)
  picks.push('/d/Other.xlsx')
  assert.deepEqual([await app.save(), app.filePath, disk.get('/d/Plan.xlsx')], [true, '/d/Other.xlsx', original])

  await app.openPath('/d/Plan.xlsx')
  app.wb.importWarnings = ['A chart could not be read and was left out.']
  for (const _ of [1, 2]) assert.equal(await app.save(), true)
  assert.equal(asked.length, 3)
})

test('a package that cannot be read says why and leaves the window as it was', async () => {
  const invalid = (name: string): string =>
    `Quintabel can't open "${name}" because the file format or file extension is not valid.\n\n`
  const secret = await encryptPackage(new Uint8Array(9), 'x', { spinCount: 1 })
  const cases: [name: string, bytes: Uint8Array, message: string][] = [
    [
      'cut.xlsx',
      Uint8Array.of(0x50, 0x4b, 3, 4, 20),
      `${invalid('cut.xlsx')}This file is not a valid workbook (no zip directory).`,
    ],
    [
      'odd.xlsx',
      secret.slice(0, 600),
      'This file is damaged: the part that lists its contents is missing. It may not be whole.',
    ],
  ]
  for (const [name, bytes, message] of cases) {
    const { app, disk } = fakeHost()
    const { wb } = app
    disk.set(`/d/${name}`, { kind: 'xlsx', base64: bytes.toBase64() })
    await app.openPath(`/d/${name}`)
    assert.deepEqual(messagesOf(app), [message])
    assert.equal(app.wb, wb)
  }
})

test('an old workbook opens as a new one, whatever its name says, and asks for its password', async () => {
  const sheet = { S: [number(0, 0, 7)] }
  for (const [path, kind] of [
    ['/d/Old.xls', 'xls'],
    ['/d/Old.xlsx', 'xlsx'],
  ] as const) {
    const { app, disk } = fakeHost()
    disk.set(path, { kind, base64: workbookFile({ sheets: sheet }).toBase64() })
    await app.openPath(path)
    assert.deepEqual([app.sheet.getValue(0, 0), app.filePath], [7, null])
  }

  const { app, disk } = fakeHost()
  // Locked in the oldest way; this one's contents are only checked, never read.
  const lock = record(0x2f, [0, 0, 0, 0], [0xaf, 0x83])
  disk.set('/d/Locked.xls', { kind: 'xls', base64: workbookFile(concat(record(0x809, [0, 6, 5, 0]), lock)).toBase64() })
  const tried: unknown[] = []
  app.askOpenPassword = async (name, tryIt) => {
    await Promise.resolve(tryIt('wrong')).catch(failure => tried.push(name, failure.code))
    return { pw: 'password', out: await tryIt('password') }
  }
  await app.openPath('/d/Locked.xls')
  assert.deepEqual(
    [tried, messagesOf(app)],
    [['Locked.xls', 'password'], ['The workbook has no worksheets Quintabel can open.']],
  )
})

test("who saves a form made here is told once that other programs don't show it", async () => {
  const { app, picks, notices } = fakeHost()
  app.wb.vba = { name: 'P', id: null, locked: false, dirty: true, raw: null, modules: [newModule('Ask', 'form', '')] }
  picks.push('/d/Plan.xlsm')
  await app.saveAs('.xlsm')
  app.markDirty()
  await app.save()
  assert.equal(notices.filter(text => text.includes('UserForms')).length, 1)
})
