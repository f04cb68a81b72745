import assert from 'node:assert/strict'
import { posix, win32 } from 'node:path'
import { test } from 'node:test'
import { meantIn, pathTo } from './own-dialogs.ts'

const DOCUMENTS = 'C:\\Users\\Jörg\\Documents'

test('each step to a folder leads there, on Windows from the list of drives', () => {
  const cases: [string, typeof win32, string[]][] = [
    ['/home/ann', posix, ['/', 'home', 'ann']],
    [DOCUMENTS, win32, ['This PC', 'C:\\', 'Users', 'Jörg', 'Documents']],
    ['\\\\server\\share\\Plans', win32, ['This PC', '\\\\server\\share\\', 'Plans']],
  ]
  for (const [folder, path, names] of cases) {
    const steps = pathTo(folder, path)
    assert.deepEqual(
      steps.map(({ name }) => name),
      names,
    )
    for (const [i, step] of steps.entries()) {
      assert.deepEqual(pathTo(meantIn(folder, step.folder, path), path), steps.slice(0, i + 1))
    }
  }
})

test('what is typed is looked for in the folder shown, and a letter is a drive', () => {
  const [drives] = pathTo('C:\\', win32)
  const cases: [string, string, string][] = [
    [DOCUMENTS, 'Plan.xlsx', `${DOCUMENTS}\\Plan.xlsx`],
    [DOCUMENTS, 'd:', 'd:\\'],
    [DOCUMENTS, '..', 'C:\\Users\\Jörg'],
    [drives?.folder ?? '', '.', drives?.folder ?? ''],
    [drives?.folder ?? '', 'D:\\', 'D:\\'],
  ]
  for (const [folder, text, path] of cases) assert.equal(meantIn(folder, text, win32), path)
})
