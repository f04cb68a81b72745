import assert from 'node:assert/strict'
import { test } from 'node:test'
import { withExtension } from './dialogs.ts'

test('a typed name gets an extension where it has none that is meant as one', () => {
  const workbook = { name: 'Workbook', extensions: ['quinta'] }
  const web = { name: 'Web Page', extensions: ['html', 'htm'] }
  const all = { name: 'All Files', extensions: ['*'] }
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
