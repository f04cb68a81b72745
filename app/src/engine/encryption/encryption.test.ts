import assert from 'node:assert/strict'
import { createHash } from 'node:crypto'
import { test } from 'node:test'
import {
  checkProtectionPassword,
  hasProtectionPassword,
  isProtectionPassword,
  legacyHash,
  newProtectionPassword,
  protectionHash,
} from './protection.ts'
import { sha1 } from './sha1.ts'
import { sha512 } from './sha512.ts'

test('digests are those of the standards, whatever the length of the message', () => {
  for (let length = 0; length < 300; length++) {
    const message = Uint8Array.from({ length }, (_, i) => (i * 37 + length) & 0xff)
    for (const [name, hash] of [
      ['sha512', sha512],
      ['sha1', sha1],
    ] as const) {
      assert.equal(hash(message).toHex(), createHash(name).update(message).digest('hex'), `${name} of ${length} bytes`)
    }
  }
})

test('a protection knows its password, in each of the forms that files have', async () => {
  const made = newProtectionPassword('Grüße')
  assert.notEqual(made.hashValue, newProtectionPassword('Grüße').hashValue)
  const { hashValue } = protectionHash('x', { algorithm: 'SHA1', salt: new Uint8Array(), spinCount: 0 })
  const cases: [record: { [field: string]: unknown }, right: string, wrong: string][] = [
    [made, 'Grüße', 'grüße'],
    [{ algorithmName: 'SHA1', hashValue }, 'x', 'y'],
    [{ legacy: '83af' }, 'password', 'Password'],
    [{ hash: 'e40c292c' }, 'a', 'b'],
  ]
  for (const [record, right, wrong] of cases) {
    assert.ok(hasProtectionPassword(record))
    assert.deepEqual([checkProtectionPassword(record, right), checkProtectionPassword(record, wrong)], [true, false])
    assert.deepEqual(
      [await isProtectionPassword(record, right), await isProtectionPassword(record, wrong)],
      [true, false],
    )
  }
  assert.equal(legacyHash('1234567890123456'), legacyHash('123456789012345'))
})

test('without a password everybody may; with one that nothing can check nobody may', () => {
  for (const record of [null, {}, newProtectionPassword('')]) assert.ok(checkProtectionPassword(record, 'any'))
  for (const odd of [{ algorithmName: 'SHA-256' }, { spinCount: 1_000_001 }, { saltValue: '%' }]) {
    assert.equal(checkProtectionPassword({ hashValue: 'AAAA', ...odd }, 'any'), false)
  }
})
