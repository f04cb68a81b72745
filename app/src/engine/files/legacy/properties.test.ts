import assert from 'node:assert/strict'
import { test } from 'node:test'
import { concat } from '../../encryption/bytes.ts'
import { readProperties } from './properties.ts'
import { u16, u32 } from './xls-fixture.ts'

/** The stream of some properties, each with its number and value. */
function summary(...properties: [id: number, value: Uint8Array][]): Uint8Array {
  const head = 8 + 8 * properties.length
  let at = head
  const places = properties.flatMap(([id, { length }]) => {
    at += length
    return [u32(id, at - length)]
  })
  const section = concat(u32(0, properties.length), ...places, ...properties.map(([, value]) => value))
  return concat(new Uint8Array(44), u32(48), section)
}

test('title, author and date arrive in the code page of the file', () => {
  const codePage = concat(u32(2), u16(1251, 0))
  const title = concat(u32(0x1e, 4), Uint8Array.of(0xcf, 0xeb, 0xe0, 0))
  const author = concat(u32(0x1f, 3), u16(0x41, 0x6e, 0))
  const created = concat(u32(0x40), u32(0x3e8f6c00, 0x01bf53eb))
  const damaged = concat(u32(0x1e, 9999))
  const data = summary([1, codePage], [2, title], [4, author], [12, created], [6, damaged])
  const props = { title: '', author: '', created: '' }
  readProperties(
    { name: '', type: 'root', children: [{ name: '\u0005SummaryInformation', type: 'stream', data }] },
    props,
  )
  assert.deepEqual([props.title, props.author, props.created.slice(0, 4)], ['Пла', 'An', '2000'])
})
