import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type CfbNode, cfbFind, readCfbTree } from '../../core/compound-file.ts'
import { writeCfb } from '../../core/compound-file-write.ts'
import { Warnings } from '../../core/warnings.ts'
import { Workbook } from '../../index.ts'
import type { MacroModule, MacroProject } from '../../workbook/macro-project.ts'
import { codePageFor, decodeText, encodeText } from './code-pages.ts'
import { compress, decompress } from './compression.ts'
import { newVbaProject, readVbaProject, reconcileVba, writeVbaProject } from './index.ts'
import { decryptData, encryptData } from './protection.ts'
import { takeMacros } from './read.ts'

const text = (bytes: Uint8Array): string => decodeText(bytes)

test('compressed texts', () => {
  const sample =
    '012fb0002361616162636465826600706167 68696a0138 08616b6c00306d6e6f7006710270041072737475761077 78797a003c'
  assert.equal(
    text(decompress(Uint8Array.fromHex(sample.replaceAll(' ', '')))),
    '#aaabcdefaaaaghijaaaaaklaaamnopqaaaaaaaaaaaarstuvwxyzaaa',
  )
  assert.equal(compress(new Uint8Array(100).fill(65)).length, 7)
  let seed = 1
  const noise = Uint8Array.from({ length: 10_000 }, () => (seed = (seed * 16_807) % 2_147_483_647))
  for (const data of [
    noise.subarray(0, 4096),
    new Uint8Array(10_000).fill(7),
    encodeText('If a Then b\r\n'.repeat(900)),
  ]) {
    assert.deepEqual(decompress(compress(data)), Uint8Array.from(data))
  }
  assert.throws(() => decompress(Uint8Array.of(2)), /not in the expected format/)
  assert.throws(() => decompress(Uint8Array.of(1, 3, 0xb0, 1, 0, 0, 0)), /damaged/)
})

test('every language finds a code page that carries it', () => {
  const cases: [string, number | null][] = [
    ['Größe €', 1252],
    ['Привет', 1251],
    ['Łódź', 1250],
    ['Ωmega', 1253],
    ['日本語の表', 932],
    ['한국어', 949],
    ['שלום', 1255],
    ['Привет, שלום', null],
  ]
  for (const [word, codePage] of cases) {
    assert.equal(codePageFor(word, [1252]), codePage, word)
    if (codePage) assert.equal(decodeText(encodeText(word, codePage), codePage), word)
  }
  for (const seed of [0, 2, 6, 255])
    assert.deepEqual(decryptData(encryptData('{A}', Uint8Array.of(5), seed)), Uint8Array.of(5))
})

const module = (
  name: string,
  kind: MacroModule['kind'],
  code: string,
  more: Partial<MacroModule> = {},
): MacroModule => ({
  ...{ name, kind, code, header: [], procAttrs: {}, stream: name, doc: '', readOnly: false, private: false },
  ...more,
})
const project = (modules: MacroModule[], raw: Uint8Array | null = null): MacroProject => ({
  ...{ name: 'Проект', id: null, modules, locked: false, raw, dirty: true },
})

test('a project comes back as it was written', () => {
  const attributes = { tidy: ['Attribute Tidy.VB_Description = "Puts all in order"'] }
  const code = "' Привет\nSub Other()\nEnd Sub\nPublic Sub Tidy()\nEnd Sub"
  const bytes = writeVbaProject(
    project([
      module('ThisWorkbook', 'document', '', { isWorkbook: true }),
      module('Модуль1', 'std', code, { procAttrs: attributes, doc: 'Помощь' }),
      module('Clerk', 'class', 'Public Name As String', { private: true }),
    ]),
  )
  const { modules, name, codePage, locked } = readVbaProject(bytes)
  assert.deepEqual([name, codePage, locked], ['Проект', 1251, false])
  assert.deepEqual(
    modules.map(m => [m.name, m.kind, m.code, m.private]),
    [
      ['ThisWorkbook', 'document', '', false],
      ['Модуль1', 'std', code, false],
      ['Clerk', 'class', 'Public Name As String', true],
    ],
  )
  assert.deepEqual([modules[1]!.procAttrs, modules[1]!.doc], [attributes, 'Помощь'])

  // Once more, with another name and without the procedure.
  const changed = modules.map(m =>
    m.name === 'Clerk' ? { ...m, name: 'Writer' } : { ...m, code: m.code.slice(0, 30) },
  )
  const again = readVbaProject(writeVbaProject(project(changed, bytes)))
  assert.equal(again.modules[2]!.header[0], 'Attribute VB_Name = "Writer"')
  assert.deepEqual(again.modules[1]!.procAttrs, {})
})

/** The tree of a project with something changed in it. */
function rebuilt(bytes: Uint8Array, change: (root: CfbNode) => void): Uint8Array {
  const root = readCfbTree(bytes)
  change(root)
  return writeCfb(root)
}

test('nothing that cannot be read is lost', () => {
  const bytes = writeVbaProject(project([module('Good', 'std', 'x = 1'), module('Bad', 'std', 'y = 2')]))
  const damaged = rebuilt(bytes, root => {
    const stream = cfbFind(root, 'VBA/Bad')!
    stream.data = Uint8Array.of(9, ...stream.data!.subarray(1))
  })
  const wb = new Workbook()
  const warnings = new Warnings()
  takeMacros(wb, damaged, warnings)
  assert.deepEqual([...warnings], ["The code of the module Bad is damaged and couldn't be read."])
  wb.vba!.modules[0]!.code = 'x = 2'
  const written = readCfbTree(writeVbaProject(wb.vba!))
  assert.equal(cfbFind(written, 'VBA/Bad')?.data?.[0], 9)

  const none = Uint8Array.of(1, 2, 3)
  takeMacros(wb, none, warnings)
  assert.equal(reconcileVba(wb), false)
  assert.deepEqual([wb.vba?.raw, wb.vba?.dirty, warnings.size], [none, false, 2])
})

test('a stream belongs to one module, however many name it', () => {
  const twins = ['A', 'B', 'C'].map(name => module(name, 'std', 'x = 1', { stream: 'S' }))
  const { modules } = readVbaProject(writeVbaProject(project(twins)))
  assert.deepEqual(
    modules.map(({ name }) => name),
    ['A'],
  )
})

test('a form that got another name keeps its design', () => {
  const bytes = writeVbaProject(project([module('Old', 'class', '')]))
  const frame = 'VERSION 5.00\r\nBegin {C62A69F0-16DC-11CE-9E98-00AA00574A4F} Old \r\nEnd\r\n'
  const withForm = rebuilt(bytes, root => {
    const children: CfbNode[] = [{ name: '\x03VBFrame', type: 'stream', data: encodeText(frame) }]
    root.children!.push({ name: 'Old', type: 'storage', children })
  })
  const root = readCfbTree(writeVbaProject(project([module('New', 'form', '', { stream: 'Old' })], withForm)))
  assert.match(text(cfbFind(root, 'New/\x03VBFrame')!.data!), /Begin \{[^}]*\} New /)
  assert.match(text(cfbFind(root, 'PROJECT')!.data!), /BaseClass=New/)
  assert.equal(cfbFind(root, 'Old'), null)
})

test('modules follow the sheets', () => {
  const wb = new Workbook()
  wb.addSheet()
  const names = (): string[] => wb.vba!.modules.map(m => m.name)
  newVbaProject(wb)
  assert.deepEqual(names(), ['ThisWorkbook', 'Sheet1', 'Sheet2'])
  assert.equal(reconcileVba(wb), false)
  wb.vba!.modules.push(module('Sheet3', 'std', ''))
  wb.sheets.splice(0, 1)
  wb.addSheet()
  assert.equal(reconcileVba(wb), true)
  assert.deepEqual(names(), ['ThisWorkbook', 'Sheet2', 'Sheet3', 'Sheet4'])

  // A file without code names: the sheets take the modules in their order, with the code in them.
  const read = new Workbook()
  read.vba = project([
    module('Feuil1', 'document', 'x = 1'),
    module('DieseArbeitsmappe', 'document', 'y = 1', {
      header: ['Attribute VB_Base = "0{00020819-0000-0000-C000-000000000046}"'],
    }),
  ])
  reconcileVba(read)
  assert.deepEqual(
    [read.codeName, read.sheets[0]!.codeName, read.vba.modules.length],
    ['DieseArbeitsmappe', 'Feuil1', 2],
  )
})
