import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { removeOldCopies, safeFileName } from './shell.ts'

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

test('copies of files that were opened long ago go, and those of encrypted workbooks', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quintabel-shell-'))
  after(() => rmSync(folder, { recursive: true, force: true }))
  for (const name of ['quintabel-embedded-old', 'quintabel-embedded-new', 'quintabel-embedded-secret-new', 'else']) {
    mkdirSync(join(folder, name))
    writeFileSync(join(folder, name, 'report.pdf'), '')
    if (!name.endsWith('-new')) utimesSync(join(folder, name), 0, 0)
  }
  await removeOldCopies(folder)
  assert.deepEqual(readdirSync(folder).sort(), ['else', 'quintabel-embedded-new'])
})
