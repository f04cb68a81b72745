import assert from 'node:assert/strict'
import { test } from 'node:test'
import { savedAs, withExtension } from './dialogs.ts'

const workbook = { name: 'Workbook', extensions: ['quinta'] }
const web = { name: 'Web Page', extensions: ['html', 'htm'] }
const all = { name: 'All Files', extensions: ['*'] }

test('a typed name gets an extension where it has none that is meant as one', () => {
  const cases: [string, (typeof all)[], string][] = [
    ['/a/Plan', [workbook, web], '/a/Plan.quinta'],
    ['/a/Plan.HTM', [workbook, web], '/a/Plan.HTM'],
    ['/a/Plan 1.5', [workbook, web], '/a/Plan 1.5.quinta'],
    ['/a/Plan', [workbook, all], '/a/Plan.quinta'],
    ['/a/Plan.prn', [workbook, all], '/a/Plan.prn'],
    ['/a/Plan', [all, workbook], '/a/Plan'],
    ['/a/Plan', [], '/a/Plan'],
  ]
  for (const [path, types, expected] of cases) assert.equal(withExtension(path, types), expected)
})

test('the type chosen in a dialog holds, unless another one was typed', () => {
  const types = [workbook, web]
  const cases: [string, typeof web | undefined, string][] = [
    ['/a/Plan', web, '/a/Plan.html'],
    ['/a/Book1.quinta', web, '/a/Book1.html'],
    ['/a/Plan 1.5', web, '/a/Plan 1.5.html'],
    ['/a/Plan.html', workbook, '/a/Plan.html'],
    ['/a/Book1.quinta', all, '/a/Book1.quinta'],
    ['/a/Plan', undefined, '/a/Plan.quinta'],
  ]
  for (const [path, type, expected] of cases) {
    assert.equal(savedAs({ path, type }, { title: 'Save As', types, start: '/a/Book1.quinta' }), expected)
  }
})
