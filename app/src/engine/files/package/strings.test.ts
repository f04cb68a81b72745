import assert from 'node:assert/strict'
import { test } from 'node:test'
import { readStrings, StringPool } from './strings.ts'

test('shared texts are read in their order, plain, formatted or empty', () => {
  const items =
    '<si><t>a &amp; b</t></si><si/><si><t xml:space="preserve"> c </t></si><si><t/></si>' +
    '<si><r><rPr><b/></rPr><t>one</t></r><r><t> two</t></r></si><si><t>_x000D_</t><phoneticPr fontId="1"/></si>' +
    '<si ><t>d<!-- x --></t></si><si><t>e</t></si>'
  const texts = ['a & b', '', ' c ', '', 'one two', '\r', 'd', 'e']
  const formatted = new Map([[4, '<r><rPr><b/></rPr><t>one</t></r><r><t> two</t></r>']])
  assert.deepEqual(readStrings(`<sst count="8">${items}</sst>`), { texts, formatted })
  assert.deepEqual(readStrings(`<x:sst>${items.replace(/<(\/?)(\w)/g, '<$1x:$2')}</x:sst>`).texts, texts)
  assert.deepEqual([readStrings(null).texts, readStrings('<sst/>').texts], [[], []])
})

test('of a text in endless pieces only as much is read as a cell holds', () => {
  const piece = '<r><rPr><b/></rPr><t>a</t></r>'
  const { texts, formatted } = readStrings(`<sst><si>${piece.repeat(60_000)}</si><si><t>next</t></si></sst>`)
  assert.deepEqual([texts[0]!.length, texts[1]], [32_767, 'next'])
  assert.equal(formatted.get(0), piece.repeat(32_767))
})

test('texts that are written come back', () => {
  const pool = new StringPool()
  const texts = ['', ' a', 'b\nc', '_x0041_', '<&">', 'é\u{1f600}', 'a\r']
  for (const text of [...texts, ...texts]) pool.sIdx(text)
  const xml = pool.toXml().join('')
  assert.match(xml, /count="14" uniqueCount="7"/)
  assert.deepEqual(readStrings(xml).texts, texts)
})
