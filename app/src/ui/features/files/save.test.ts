import assert from 'node:assert/strict'
import { mock, test } from 'node:test'
import { KEY } from '../../../engine/core/index.ts'
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import { objectsOf } from '../../../engine/drawing/shape/order.ts'
import type { App } from '../../app.ts'
import { type FakeHost, fakeHost } from '../../testing/fake-files.ts'
import { messagesOf } from '../../testing/headless.ts'
import { covering } from '../../widgets/busy.ts'
import { saveFilters } from './formats.ts'

mock.timers.enable({ apis: ['setTimeout'] })

const type = (app: App, r: number, c: number, text: string): void =>
  app.undo.run('Typing', { type: 'sheet', sheet: app.sheet }, () => void app.wb.setInput(app.sheet, r, c, text))
const state = ({ fileName, filePath, dirty }: App): unknown[] => [fileName, filePath, dirty]

/** A window whose document is a native file with something in it. */
async function savedBook(): Promise<FakeHost> {
  const fake = fakeHost()
  type(fake.app, 0, 0, '1')
  fake.picks.push('/d/Book1.quinta')
  assert.equal(await fake.app.save(), true)
  return fake
}

test('a workbook that could not be opened again is refused before its file is replaced', async () => {
  const { app, disk } = await savedBook()
  const before = disk.get('/d/Book1.quinta')
  type(app, 1, 0, '2')
  app.quintaText = async function* () {
    for (let i = 0; i < 2; i++) yield 'x'.repeat(2 ** 28)
  }
  assert.equal(await app.save(), false)
  assert.match(messagesOf(app).at(-1)!, /could not be opened again\. Save it as an Excel Workbook/)
  assert.deepEqual([disk.get('/d/Book1.quinta'), app.dirty], [before, true])
})

test('a native file brings everything back', async () => {
  const { app, disk, picks } = fakeHost()
  const { wb, sheet } = app
  const second = wb.addSheet('Second')
  wb.setStyle(sheet, 0, 0, { numFmt: '@' })
  wb.setInput(sheet, 0, 0, '007')
  wb.setInput(sheet, 1, 0, '3/14')
  wb.setStyle(sheet, 1, 0, { bold: true })
  wb.setInput(second, 0, 0, '=Sheet1!A2*2')
  wb.setInput(second, 0, 1, '=CELL("filename")')
  wb.setStyle(second, 4, 0, { wrap: true })
  app.selectCell(3, 2)
  app.activateSheet(second)
  Object.assign(second, { view: { top: 40, left: 3 }, autoRows: new Set([7]), allStyle: { italic: true } })
  wb.calcModeDetail = 'semi'
  app.options.userName = 'Ann'
  picks.push('/d/All.quinta')
  await app.saveAs()
  assert.equal(second.getValue(0, 1), '/d/[All.quinta]Second')

  const other = fakeHost()
  other.disk.set('/d/All.quinta', disk.get('/d/All.quinta')!)
  await other.app.openPath('/d/All.quinta')
  const [first, active] = other.app.wb.sheets
  assert.ok(first && active && other.app.sheet === active)
  const date = wb.sheets[0]!.getValue(1, 0)
  assert.deepEqual([first.getValue(0, 0), first.getValue(1, 0), active.getValue(0, 0)], ['007', date, Number(date) * 2])
  assert.equal(active.getValue(0, 1), '/d/[All.quinta]Second')
  assert.deepEqual([first.getStyle(1, 0).bold, active.getStyle(9, 9).italic], [true, true])
  assert.deepEqual([active.view, [...active.autoRows]], [{ top: 40, left: 3 }, [7]])
  assert.deepEqual(other.app.selections.get(first.uid)?.active, { r: 3, c: 2 })
  const { calcModeDetail, props } = other.app.wb
  assert.deepEqual([calcModeDetail, props['lastAuthor']], ['semi', 'Ann'])
  assert.deepEqual(state(other.app), ['All.quinta', '/d/All.quinta', false])
})

test('texts that a file would cut are named before, and only then', async () => {
  const { app, picks, answers, asked, written, bars } = fakeHost()
  const rules = 'Each player brings a ball. '.repeat(1600)
  type(app, 1, 1, rules)
  picks.push('/d/Rules.xlsx', '/d/Rules.xlsx')
  answers.push('Cancel', 'Cut and Save')
  assert.equal(await app.saveAs(), false)
  assert.match(asked[0]!, /Sheet1!B2 has 43,200 characters/)
  assert.equal(written.length, 0)
  assert.equal(await app.saveAs(), true)
  type(app, 0, 0, 'more')
  assert.equal(await app.save(), true)
  assert.deepEqual([asked.length, written.length, app.sheet.getValue(1, 1)], [2, 2, rules])

  type(app, 2, 2, rules)
  assert.equal(await app.save({ quiet: true }), false)
  assert.match(bars[0]!, /Sheet1!C3 has/)
  answers.push('Save as Quintabel')
  assert.equal(await app.save(), true)
  assert.equal(app.filePath, '/d/Rules.quinta')
})

test('headings of tables that other programs would take for damage are shortened after a question', async () => {
  const { app, picks, answers, asked, bars } = fakeHost()
  const question = 'How often did you go to the theatre, '.repeat(10)
  for (const [c, text] of [question, question + question, 'Next'].entries()) type(app, 0, c, text)
  type(app, 1, 0, '3')
  app.wb.addTable(app.sheet, { r1: 0, c1: 0, r2: 1, c2: 2 })
  type(app, 5, 0, '=SUM(Table1[[#Data],[Next]],A2)')
  picks.push('/d/Survey.xlsx', '/d/Survey.xlsx')
  answers.push('Cancel', 'Cut and Save')
  assert.equal(await app.saveAs(), false)
  assert.match(asked[0]!, /255 characters in the heading.*Sheet1!A1 has 370 characters/s)
  assert.equal(app.sheet.getValue(0, 0), question)
  assert.equal(await app.saveAs(), true)
  const names = app.sheet.tables[0]!.columns.map(({ name }) => name)
  assert.deepEqual([names[0], names[1], names[2]], [question.slice(0, 250), `${question.slice(0, 250)}2`, 'Next'])
  assert.deepEqual([app.sheet.getValue(0, 1), app.sheet.getValue(5, 0), app.dirty], [names[1], 3, false])

  type(app, 0, 0, question)
  app.syncTableHeaders(app.sheet)
  assert.equal(await app.save({ quiet: true }), false)
  assert.match(bars[0]!, /holds 255 in the heading of a table/)
})

test('edits made while the file is written stay unsaved, with their recovery copy', async () => {
  const fake = await savedBook()
  const { app, copies } = fake
  type(app, 0, 0, '2')
  copies.set(app.recoverId, { id: app.recoverId, name: '', text: '' })
  fake.whileWriting = () => {
    type(app, 0, 1, 'late')
    fake.whileWriting = () => {}
  }
  assert.equal(await app.save({ quiet: true }), true)
  assert.deepEqual([app.dirty, copies.size], [true, 1])
  assert.equal(await app.save({ quiet: true }), true)
  assert.deepEqual([app.dirty, copies.size], [false, 0])
})

test('a file that was renamed meanwhile is not made again unasked', async () => {
  const { app, disk, times, asked, answers, bars, picks } = await savedBook()
  const path = '/d/Book1.quinta'
  type(app, 0, 0, '2')
  disk.set('/d/Bills.quinta', disk.get(path)!)
  disk.delete(path)
  times.delete(path)
  assert.deepEqual([await app.save({ quiet: true }), app.dirty, disk.has(path)], [false, true, false])
  assert.match(bars[0]!, /may have been renamed.*AutoSave waits/)
  answers.push('Cancel', 'Save As...', 'Save')
  assert.deepEqual([await app.save(), disk.has(path)], [false, false])
  assert.match(asked[0]!, /"Book1.quinta" is no longer where it was/)
  picks.push('/d/Bills.quinta')
  assert.deepEqual([await app.save(), ...state(app)], [true, 'Bills.quinta', '/d/Bills.quinta', false])

  disk.delete('/d/Bills.quinta')
  times.delete('/d/Bills.quinta')
  type(app, 0, 0, '3')
  assert.deepEqual([await app.save(), disk.has('/d/Bills.quinta'), asked.length], [true, true, 3])
  type(app, 0, 0, '4')
  assert.deepEqual([await app.save(), asked.length], [true, 3])
})

test('what another program saves while this one writes is not replaced unasked', async () => {
  const fake = await savedBook()
  const { app, disk, times, asked, answers } = fake
  type(app, 0, 0, '2')
  fake.whileWriting = () => {
    times.set('/d/Book1.quinta', 99)
    disk.set('/d/Book1.quinta', { kind: 'quinta', text: 'theirs' })
    fake.whileWriting = () => {}
  }
  answers.push('Cancel', 'Replace')
  const theirs = (): boolean => JSON.stringify(disk.get('/d/Book1.quinta')).includes('theirs')
  assert.deepEqual([await app.save(), theirs(), app.dirty], [false, true, true])
  assert.deepEqual([await app.save(), theirs(), app.dirty], [true, false, false])
  assert.match(asked[0]!, /was changed by another window or program/)
})

test('saving under the own name again replaces what others saved there only when that is said', async () => {
  const { app, disk, times, asked, answers, picks } = await savedBook()
  const path = '/d/Book1.quinta'
  const saveAs = (): Promise<boolean> => {
    picks.push(path)
    return app.saveAs()
  }
  type(app, 0, 0, '2')
  assert.deepEqual([await saveAs(), asked.length], [true, 0])
  times.set(path, 99)
  disk.set(path, { kind: 'quinta', text: 'theirs' })
  answers.push('Cancel', 'Replace')
  assert.deepEqual([await saveAs(), disk.get(path)], [false, { kind: 'quinta', text: 'theirs' }])
  assert.match(asked[0]!, /was changed by another window or program/)
  assert.deepEqual([await saveAs(), await saveAs(), asked.length], [true, true, 2])
})

test('files are written one after the other', async () => {
  const fake = await savedBook()
  const { app } = fake
  let writing = 0
  const write = app.api.writeFile
  app.api.writeFile = async file => {
    assert.equal(++writing, 1)
    const answer = await write(file)
    writing--
    return answer
  }
  type(app, 0, 0, '3')
  fake.written.length = 0
  assert.deepEqual(await Promise.all([app.save(), app.save({ quiet: true }), app.save()]), [true, true, true])
  assert.ok(fake.written.length >= 2)
})

test('delimited text holds the active sheet as it shows, and its path is kept with a question', async () => {
  const { app, picks, written, notices, asked } = fakeHost()
  const cells: [number, number, string, string?][] = [
    [1, 1, '4006381333931'],
    [1, 2, 'a "b", c'],
    [2, 1, '0.5', '0%'],
    [2, 2, 'two\nlines'],
  ]
  for (const [r, c, text, numFmt] of cells) {
    if (numFmt) app.wb.setStyle(app.sheet, r, c, { numFmt })
    type(app, r, c, text)
  }
  app.wb.addSheet()
  picks.push('/d/a.csv', '/d/a.txt')
  await app.saveAs()
  assert.deepEqual(written.pop(), {
    path: '/d/a.csv',
    text: ',,\r\n,4006381333931,"a ""b"", c"\r\n,50%,"two\nlines"',
    bom: true,
  })
  assert.deepEqual(notices, ['Only the active sheet ("Sheet1") was saved. CSV files hold one sheet.'])
  assert.deepEqual(state(app), ['a.csv', '/d/a.csv', false])

  // Nothing is lost yet, so nothing is asked.
  type(app, 5, 0, '1')
  assert.deepEqual([await app.save(), asked, app.dirty], [true, [], false])
})

test('a text file leaves out formulas, formats, drawings and other sheets, and says so before it does', async () => {
  const cases: [what: string, change: (app: App) => void, told: RegExp | null][] = [
    ['values', app => type(app, 1, 0, '12.50%'), null],
    ['a formula', app => type(app, 1, 0, '=A1*2'), /• Formulas: the file holds their results$/m],
    ['a colour', app => app.wb.setStyle(app.sheet, 0, 0, { fill: '#ff0000' }), /• Formats: /],
    [
      'a web address',
      app => {
        type(app, 1, 0, 'www.example.org')
        app.sheet.links.set(KEY(1, 0), 'http://www.example.org')
      },
      null,
    ],
    ['a link', app => void app.sheet.links.set(KEY(0, 0), 'https://example.org/prices'), /• Links: /],
    ['hidden digits', app => app.wb.setStyle(app.sheet, 0, 0, { numFmt: '0.0' }), /• Formats: /],
    [
      'a shape',
      app =>
        void app.addObject({ kind: 'shape', shape: 'rect', id: '', w: 9, h: 9, anchor: { r: 1, c: 1, dx: 0, dy: 0 } }),
      /• Charts, pictures and other drawings/,
    ],
    ['another sheet', app => void app.wb.setInput(app.wb.addSheet('Notes'), 0, 0, 'x'), /• The sheet "Notes"/],
  ]
  for (const [what, change, expected] of cases) {
    const fake = fakeHost()
    const { app, asked, answers, picks } = fake
    type(app, 0, 0, '0.123456')
    change(app)
    app.markDirty()
    picks.push('/d/one.csv')
    answers.push('Use That Format')
    assert.equal(await app.saveAs(), true, what)
    assert.deepEqual([asked.length, app.fileName, app.dirty], [expected ? 1 : 0, 'one.csv', expected !== null], what)
    if (!expected) continue
    assert.match(asked[0]!, expected, what)
    // Saving again says nothing new; closing does, because the rest is in no file.
    assert.deepEqual([await app.save(), asked.length], [true, 1], what)
    answers.push("Don't Save")
    await app.requestClose()
    assert.match(asked[1]!, expected, what)
  }
})

test('a copy as text leaves a workbook its name, its file and its unsaved changes', async () => {
  for (const save of ['saveAs', 'exportAs'] as const) {
    const { app, picks, written, asked } = await savedBook()
    type(app, 0, 1, '=A1*2')
    picks.push('/d/copy.csv')
    assert.equal(await app[save]('.csv'), true)
    assert.deepEqual([written.at(-1)?.path, asked], ['/d/copy.csv', []])
    assert.deepEqual(state(app), ['Book1.quinta', '/d/Book1.quinta', true])
  }
  const { app, picks } = fakeHost()
  type(app, 0, 0, '1')
  picks.push('/d/copy.csv')
  await app.exportAs('.csv')
  assert.deepEqual(state(app), ['Book1', null, true])
})

test('a text file is written back with every digit that it had', async () => {
  const { app, disk, written, answers } = fakeHost()
  const text = '1.23456789E-5,10:30:45,$1234.567,12.345%,007,2024-01-05 10:30:45,"1,234.5"'
  disk.set('/a.csv', { kind: 'csv', text })
  await app.openPath('/a.csv')
  answers.push('Use That Format', 'Use That Format')
  await app.save()
  assert.equal(written[0]?.text, text)
  // A format that someone chose is written as it shows.
  app.wb.setStyle(app.sheet, 0, 2, { numFmt: '0.0' })
  await app.save()
  assert.match(written[1]?.text ?? '', /,1234\.6,/)
})

test('sheets that no file holds keep the document unsaved', async () => {
  const { app, disk, answers, picks } = fakeHost()
  disk.set('/list.csv', { kind: 'csv', text: '1' })
  await app.openPath('/list.csv')
  app.activateSheet(app.wb.addSheet('Notes'))
  type(app, 0, 0, 'mine')
  const labels: (readonly string[])[] = []
  const { choice } = app.dialogs
  app.dialogs.choice = (text, buttons, ...more) => {
    labels.push(buttons)
    return choice.call(app.dialogs, text, buttons, ...more) as ReturnType<typeof choice<(typeof buttons)[number]>>
  }
  answers.push('Use That Format')
  assert.deepEqual([await app.save(), app.dirty, labels[0]?.[0]], [true, true, 'Save as Quintabel'])
  picks.push('/list.quinta', '/list.csv')
  assert.deepEqual([await app.saveAs(), app.dirty], [true, false])
  // Now a file holds them all, and a copy of one sheet loses nothing.
  assert.deepEqual([await app.saveAs(), app.dirty], [true, false])
})

test('a far-off format or value does not fill the file with commas', async () => {
  const { app, written } = fakeHost()
  type(app, 0, 1, 'x')
  app.wb.setStyle(app.sheet, 1_048_575, 16_383, { bold: true })
  await app.writeTo('/a.csv')
  type(app, 500_000, 16_383, 'y')
  await app.writeTo('/b.csv')
  assert.deepEqual([written[0]?.text, written[1]?.text?.length], [',x', 2 + 500_000 * 2 + 16_384])
})

test('a document that is saved in another folder goes on reading the same workbooks', async () => {
  const { app, picks } = await savedBook()
  app.wb.props.links = ['prices.xlsx', '..\\rates.xlsx'].map(target => ({ target, n: 1, sheets: [], cells: [] }))
  picks.push('/d/Copy.quinta', '/e/Copy.quinta')
  const places = () => app.wb.props.links!.map(({ target }) => target)
  await app.saveAs()
  assert.deepEqual(places(), ['prices.xlsx', '..\\rates.xlsx'])
  await app.saveAs()
  assert.deepEqual(places(), ['/d/prices.xlsx', '/rates.xlsx'])
})

test('links to files lead to the same ones from another folder, from copies too, and are short again beside them', async () => {
  const { app, picks, disk } = await savedBook()
  const links = [
    'plan.pdf',
    'photos/a b.png',
    '../rates.pdf',
    '/e/old.pdf',
    'https://a.example/x',
    '#A1',
    'www.b.example',
  ]
  const { sheet } = app
  for (const [r, target] of links.entries()) sheet.links.set(KEY(r, 0), target)
  const place = { anchor: { r: 0, c: 2, dx: 0, dy: 0 }, w: 9, h: 9 }
  const photo: DrawingObject = { ...place, id: 'p', kind: 'pic', src: 'data:,', link: 'plan.pdf' }
  sheet.objects.push(photo)
  const now = () => [...sheet.links.values(), photo.link]
  const moved = ['/d/plan.pdf', '/d/photos/a b.png', '/rates.pdf', 'old.pdf', ...links.slice(4), '/d/plan.pdf']
  for (const extension of ['quinta', 'xlsx']) {
    picks.push(`/e/Copy.${extension}`)
    await app.exportAs()
    assert.deepEqual(now(), [...links, 'plan.pdf'])
    const other = fakeHost()
    other.disk.set(`/e/Copy.${extension}`, disk.get(`/e/Copy.${extension}`)!)
    await other.app.openPath(`/e/Copy.${extension}`)
    assert.deepEqual([...other.app.sheet.links.values(), objectsOf(other.app.sheet)[0]?.link], moved)
  }
  picks.push('/e/Book1.quinta', '/d/Book2.quinta')
  await app.saveAs()
  assert.deepEqual(now(), moved)
  await app.saveAs()
  assert.deepEqual(now(), ['plan.pdf', 'photos/a b.png', '/rates.pdf', '/e/old.pdf', ...links.slice(4), 'plan.pdf'])
})

test('what undo brings back after a document went to another folder leads to the same files', async () => {
  const { app, picks } = await savedBook()
  const { sheet } = app
  for (const [r, target] of ['plan.pdf', '/e/old.pdf'].entries()) sheet.links.set(KEY(r, 0), target)
  const links = () => [0, 1, 2, 3].map(r => app.sheet.links.get(KEY(r, 0)))
  const insert = (): void => app.undo.run('Insert', { type: 'workbook' }, () => void app.wb.insertRows(app.sheet, 0, 1))
  insert()
  picks.push('/e/Book1.quinta')
  await app.saveAs()
  assert.deepEqual(links(), [undefined, '/d/plan.pdf', 'old.pdf', undefined])
  insert()
  for (let i = 0; i < 2; i++) app.doUndo()
  assert.deepEqual(links(), ['/d/plan.pdf', 'old.pdf', undefined, undefined])
  for (let i = 0; i < 2; i++) app.doRedo()
  assert.deepEqual(links(), [undefined, undefined, '/d/plan.pdf', 'old.pdf'])
})

test('Save As suggests the format that the workbook is kept in', async () => {
  const { app, picks } = fakeHost()
  const suggested: unknown[] = []
  const { saveDialog } = app.api
  app.api.saveDialog = async options => {
    suggested.push(options?.defaultPath)
    return saveDialog(options)
  }
  picks.push('/d/Budget.xlsx', '/d/List.csv', '/d/Copy.quinta')
  for (let i = 0; i < 4; i++) await app.saveAs()
  assert.deepEqual(suggested, ['Book1.quinta', 'Budget.xlsx', 'Budget.xlsx', 'Copy.quinta'])
})

test('a name that cannot be kept is an export', async () => {
  const { app, picks, written, notices } = await savedBook()
  type(app, 0, 0, '5')
  picks.push('/d/Copy')
  assert.equal(await app.saveAs(), true)
  assert.deepEqual([written[1]?.gzip, notices], [true, ['Exported to Copy']])
  assert.deepEqual(state(app), ['Book1.quinta', '/d/Book1.quinta', true])
})

test('the pages of one sheet are not taken for those of its whole group', async () => {
  const { app, picks, notices } = await savedBook()
  app.insertSheet()
  app.group = new Set(app.wb.sheets.map(({ uid }) => uid))
  Object.assign(app, { printer: { exportPdf: async () => true } })
  picks.push('/d/Bills.pdf')
  assert.equal(await app.saveAs(), true)
  const said = `Only the active sheet ("${app.sheet.name}") was exported to Bills.pdf, not the others of the group.`
  assert.deepEqual(notices, [said])
})

test('a window closes only once the PDF is written that was asked for before, and stays to say that it failed', async () => {
  for (const isWritten of [true, false]) {
    const fake = await savedBook()
    const { app, picks } = fake
    const { promise, resolve } = Promise.withResolvers<void>()
    const asked = Promise.withResolvers<void>()
    const exportPdf = async (): Promise<boolean> => {
      asked.resolve()
      await promise
      Object.assign(app.dialogs, { anyOpen: !isWritten })
      return isWritten
    }
    Object.assign(app, { printer: { exportPdf } })
    picks.push('/d/Bill.pdf')
    const exporting = app.exportAs('.pdf')
    await asked.promise
    const closing = app.requestClose()
    await new Promise(done => setImmediate(done))
    assert.equal(fake.closed, 0)
    resolve()
    await Promise.all([exporting, closing])
    assert.equal(fake.closed, Number(isWritten))
  }
})

test('who closes a window that still writes a PDF may go back, or close anyway', async t => {
  const fake = await savedBook()
  const { app, picks } = fake
  const asked = Promise.withResolvers<void>()
  const exportPdf = (): Promise<boolean> => {
    asked.resolve()
    return new Promise(() => {})
  }
  Object.assign(app, { printer: { exportPdf } })
  picks.push('/d/Bill.pdf')
  void app.exportAs('.pdf')
  await asked.promise
  type(app, 1, 0, 'unsaved')
  const { show } = covering
  let goesBack = true
  const covered = t.mock.method(covering, 'show', (...given: Parameters<typeof show>) => {
    const [, , press, , look] = given
    queueMicrotask(() => (goesBack ? look?.onEscape : press)?.())
    return show(...given)
  })
  await app.requestClose()
  assert.deepEqual([fake.closed, fake.asked.length], [0, 0])
  goesBack = false
  fake.answers.push("Don't Save")
  await app.requestClose()
  assert.deepEqual([fake.closed, fake.asked.length, covered.mock.callCount()], [1, 1, 2])
})

test('the window is covered while a second PDF waits for its turn: what changes meanwhile would be in it', async t => {
  const { app, picks } = await savedBook()
  const first = Promise.withResolvers<boolean>()
  const begun = Promise.withResolvers<void>()
  const written: string[] = []
  const exportPdf = (path: string): Promise<boolean> => {
    written.push(path)
    begun.resolve()
    return path === '/d/5.pdf' ? first.promise : Promise.resolve(true)
  }
  Object.assign(app, { printer: { exportPdf } })
  const { show } = covering
  const isCovered = Promise.withResolvers<void>()
  const closes: string[][] = []
  picks.push('/d/5.pdf', '/d/18.pdf')
  const exporting = [app.exportAs('.pdf')]
  await begun.promise
  t.mock.method(covering, 'show', (...asked: Parameters<typeof show>) => {
    isCovered.resolve()
    return { ...show(...asked), close: () => void closes.push([...written]) }
  })
  exporting.push(app.exportAs('.pdf'))
  await isCovered.promise
  first.resolve(true)
  assert.deepEqual(await Promise.all(exporting), [true, true])
  assert.deepEqual([closes, written], [[['/d/5.pdf']], ['/d/5.pdf', '/d/18.pdf']])
})

test('what cannot be saved is said, and the document stays unsaved', async () => {
  assert.deepEqual(
    saveFilters().map(({ name }) => name),
    [
      'Quintabel Workbook',
      'Excel Workbook',
      'Excel Macro-Enabled Workbook',
      'CSV UTF-8 (Comma delimited)',
      'Text (Tab delimited)',
      'PDF',
      'Web Page',
    ],
  )
  const fake = await savedBook()
  const { app } = fake
  type(app, 0, 0, '6')
  const refused = 'Save it as an Excel Workbook (.xlsx) instead. Excel and Quintabel both open .xlsx files.'
  const cases: [path: string, message: string][] = [
    ['/d/a.XLS', `Quintabel can't save files in the Excel 97-2003 (.xls) format. ${refused}`],
    ['/d/a.xlsb', `Quintabel can't save files in the Excel Binary (.xlsb) format. ${refused}`],
    ['/d/a.quinta', `Quintabel couldn't save "/d/a.quinta".\n\nThe disk is full.`],
  ]
  fake.failure = 'The disk is full.'
  for (const [path, message] of cases) {
    fake.picks.push(path)
    assert.equal(await app.saveAs(), false)
    assert.equal(messagesOf(app).at(-1), message)
  }
  assert.deepEqual(state(app), ['Book1.quinta', '/d/Book1.quinta', true])

  const told = messagesOf(app).length
  const quiet = (): Promise<boolean> => app.save({ quiet: true })
  assert.deepEqual([await quiet(), await quiet()], [false, false])
  // What AutoSave has to say never interrupts the user's typing.
  assert.deepEqual([messagesOf(app).length, fake.bars.length], [told, 1])
  fake.failure = null
  assert.equal(await quiet(), true)
})

test('a file that someone else changed is replaced only after a question', async () => {
  const { app, times, answers, bars, asked, written } = await savedBook()
  type(app, 0, 0, '7')
  times.set('/d/Book1.quinta', 99)
  assert.deepEqual([await app.save({ quiet: true }), await app.save({ quiet: true })], [false, false])
  assert.equal(bars.length, 1)
  answers.push('Cancel', 'Replace')
  assert.deepEqual([await app.save(), written.length], [false, 1])
  assert.deepEqual([await app.save(), written.length, asked.length], [true, 2, 2])
  type(app, 0, 0, '8')
  assert.deepEqual([await app.save({ quiet: true }), asked.length], [true, 2])
})

test('new text files hold what people choose of a filtered list; an opened one keeps all of it', async () => {
  const { app, disk, picks, answers, asked } = fakeHost()
  for (const [r, text] of ['Name', 'Ann', 'Bob'].entries()) type(app, r, 0, text)
  app.sheet.filteredRows.add(1)
  const textOf = (path: string): string | undefined => Object(disk.get(path)).text
  for (const [i, answer] of ['Only What Shows', 'Save All'].entries()) {
    picks.push(`/d/${i}.csv`)
    answers.push(answer)
    assert.equal(await app.exportAs('.csv'), true)
  }
  assert.deepEqual([textOf('/d/0.csv'), textOf('/d/1.csv')], ['Name\r\nBob', 'Name\r\nAnn\r\nBob'])
  picks.push('/d/no.csv')
  answers.push('Cancel')
  assert.equal(await app.exportAs('.csv'), false)
  assert.equal(asked.length, 3)

  await app.openPath('/d/1.csv')
  app.sheet.filteredRows.add(1)
  type(app, 2, 0, 'Eve')
  assert.equal(await app.save(), true)
  assert.equal(textOf('/d/1.csv'), 'Name\r\nAnn\r\nEve')
})
