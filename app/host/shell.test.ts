import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { isRunnableName, removeOldCopies, safeFileName } from './shell.ts'

test('names of embedded files fit every system and keep their extension', () => {
  const cases: [string | undefined, string][] = [
    ['plan:a?.pdf', 'plan_a_.pdf'],
    ['../../etc/passwd', '.._.._etc_passwd'],
    ['', 'object'],
    [undefined, 'object'],
    ['..', 'object'],
    ['a\nb.txt', 'a_b.txt'],
    ['invoice\u202Efdp.exe', 'invoicefdp.exe'],
    [`${'long '.repeat(40)}.docx`, `${'long '.repeat(23)}.docx`],
    [`a.${'x'.repeat(200)}`, `a.${'x'.repeat(118)}`],
  ]
  for (const [name, safe] of cases) assert.equal(safeFileName(name), safe)
})

test('programs are known by their names, however written', () => {
  for (const name of ['Setup.EXE', 'a.pdf.lnk', 'C:\\x\\run.bat', '/x/run.sh', 'evil.exe. .', 'page.url', 'x.app']) {
    assert.ok(isRunnableName(name), name)
  }
  for (const name of ['a.pdf', 'exe', 'report.exe.docx', 'photo.jpg', 'data.csv', '/opt/app/readme']) {
    assert.ok(!isRunnableName(name), name)
  }
})

test('copies of files that were opened long ago go', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quintabel-shell-'))
  after(() => rmSync(folder, { recursive: true, force: true }))
  for (const name of ['quintabel-embedded-old', 'quintabel-embedded-new', 'else']) {
    mkdirSync(join(folder, name))
    writeFileSync(join(folder, name, 'report.pdf'), '')
    if (name !== 'quintabel-embedded-new') utimesSync(join(folder, name), 0, 0)
  }
  await removeOldCopies(folder)
  assert.deepEqual(readdirSync(folder).sort(), ['else', 'quintabel-embedded-new'])
})
