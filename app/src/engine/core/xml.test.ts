import assert from 'node:assert/strict'
import { test } from 'node:test'
import { growsEvenly } from '../../../../bench/measure.ts'
import { esc, escText, HDR, kid, kids, parse, tag, textOf, unescapeXml, unx, type XmlNode } from './xml.ts'

/** An element in short: name{attributes}[text|children]. */
function short(node: XmlNode): string {
  const attrs = [...node.attrs].map(([k, v]) => `${k}=${v}`).join(',')
  const inner = [node.text, ...node.children.map(short)].filter(Boolean).join('|')
  return node.name + (attrs && `{${attrs}}`) + (inner && `[${inner}]`)
}

test('documents are read into elements with local names, broken ones as far as they go', () => {
  const cases: [xml: string, read: string][] = [
    [`\ufeff${HDR}<a/>`, 'a'],
    ['<x:a xmlns:x="u" x:b="1 &amp; 2"><x:c/>t<![CDATA[&amp;]]></x:a>', 'a{x=u,b=1 & 2}[t&amp;|c]'],
    ['<!DOCTYPE a><!-- <b/> --><a><!-- > --><?pi <c> ?>1</a>', 'a[1]'],
    ['<a><b>in</c>x</a>', 'a[x|b[in]]'],
    ['<a b="1>2" c=\'"\' d=3 e = "4" b="5"></a>', 'a{b=5,c=",e=4}'],
    ['<a\n b="1"\n/>', 'a{b=1}'],
    ['<a b=c d="1"/>', 'a{d=1}'],
    ['<a><b>open', 'a[b]'],
    ['<a>kept<!-- never closed <b/>', 'a[kept]'],
    ['<a>kept<![CDATA[lost', 'a[kept]'],
    ['<a><b c="1', 'a[b]'],
    ['<a>1</a', 'a[1]'],
    ['<constructor __proto__="1"/>', 'constructor{__proto__=1}'],
    ['no element', '#root'],
    ['', '#root'],
    ['<a/></b>', 'a'],
  ]
  for (const [xml, read] of cases) assert.equal(short(parse(xml)), read, xml)
  for (const xml of ['<a/></a>x<b/>', '<a/></b></c>', '<a>&#x110000;</a>', '<a b="&#1114112;"/>'])
    assert.throws(() => parse(xml), xml)
})

test('the text of an element reads in document order', () => {
  const a = parse('<a>1<b>2<c>3</c></b>4<b/>5</a>')
  assert.equal(a.text, '145')
  assert.equal(textOf(a), '12345')
  assert.equal(textOf(kid(a, 'b')), '23')
  assert.equal(kids(a, 'b').length, 2)
  assert.deepEqual(
    [kid(a, 'c'), kid(undefined, 'b'), kids(undefined, 'b'), textOf(undefined)],
    [undefined, undefined, [], ''],
  )
})

test('references decode to their characters, unknown ones stay', () => {
  assert.equal(unescapeXml('&lt;&#65;&#x1F600;&nbsp;&constructor;& &apos;'), "<A\u{1f600}&nbsp;&constructor;& '")
})

test('text survives writing and reading', () => {
  assert.equal(esc('\u0001&<>"\'\t\n'), "_x0001_&amp;&lt;&gt;&quot;'\t\n")
  assert.equal(unx('_x0001_ _x41_ _x00e9_'), '\u0001 _x41_ é')
  for (const text of ['Unit_x0020_Price', '_x0041_x0042_', 'a\u0007b', '_x005F_', 'plain_text', 'é "x" & <y>'])
    assert.equal(unx(parse(`<t>${escText(text)}</t>`).text), text)
})

test('elements are written with the attributes that say something', () => {
  assert.equal(tag('c', { r: 'A1', s: undefined, t: false, u: null, hidden: true }, ''), '<c r="A1" hidden="1"/>')
  assert.equal(tag('v', { n: 0, e: '', q: '"' }, '<x/>'), '<v n="0" e="" q="&quot;"><x/></v>')
  assert.equal(tag('a'), '<a/>')
})

test('a long tag without attributes takes no longer than its length', () => {
  for (const part of ['x', 'x '])
    assert.ok(
      growsEvenly(size => parse(`<a ${part.repeat(size)}/>`), 1_000_000),
      part,
    )
})
