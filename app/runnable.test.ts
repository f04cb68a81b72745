import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isRunnableName } from './runnable.ts'

test('programs are known by their names, however written', () => {
  for (const name of [
    'Setup.EXE',
    'a.pdf.lnk',
    'C:\\x\\run.bat',
    '/x/run.sh',
    'evil.exe. .',
    'page.url',
    'x.app',
    'run.exe::$DATA',
    'a.xll',
    'a.iso',
  ]) {
    assert.ok(isRunnableName(name), name)
  }
  for (const name of ['a.pdf', 'exe', 'report.exe.docx', 'photo.jpg', 'data.csv', '/opt/app/readme']) {
    assert.ok(!isRunnableName(name), name)
  }
})
