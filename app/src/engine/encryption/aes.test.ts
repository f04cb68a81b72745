import assert from 'node:assert/strict'
import { createCipheriv, createDecipheriv, createHmac } from 'node:crypto'
import { test } from 'node:test'
import { aesCbcDecrypt, aesCbcEncrypt, aesEcbDecrypt, expandKey } from './aes.ts'
import { bytesEqual, le32 } from './bytes.ts'
import { hmacSha512 } from './sha512.ts'

const bytes = (length: number, seed: number): Uint8Array =>
  Uint8Array.from({ length }, (_, i) => (i * 89 + seed) & 0xff)

test('AES is that of the standard, padded with zeros', () => {
  const iv = bytes(16, 5)
  for (const bits of [128, 192, 256]) {
    for (const length of [0, 16, 17, 4096]) {
      const key = bytes(bits / 8, length)
      const data = bytes(length, bits)
      const padded = new Uint8Array(Math.ceil(length / 16) * 16)
      padded.set(data)
      const chained = createCipheriv(`aes-${bits}-cbc`, key, iv).setAutoPadding(false)
      const secret = Buffer.concat([chained.update(padded), chained.final()])
      assert.equal(aesCbcEncrypt(key, iv, data).toHex(), secret.toString('hex'))
      assert.deepEqual(aesCbcDecrypt(key, iv, Uint8Array.of(...secret, 1, 2, 3)), padded)
      const single = createDecipheriv(`aes-${bits}-ecb`, key, null).setAutoPadding(false)
      assert.equal(aesEcbDecrypt(key, padded).toHex(), single.update(padded, undefined, 'hex'))
    }
  }
  assert.throws(() => expandKey(bytes(20, 1)), /^Error: AES keys are 16, 24 or 32 bytes\.$/)
})

test('check values are those of the standard, whatever the length of the key', () => {
  for (const length of [0, 64, 128, 129, 300]) {
    const [key, data] = [bytes(length, 1), bytes(length * 3, 2)]
    assert.equal(hmacSha512(key, data).toHex(), createHmac('sha512', key).update(data).digest('hex'))
  }
})

test('numbers wrap as bytes, and equal bytes have equal lengths', () => {
  assert.deepEqual([...le32(-1), ...le32(2 ** 32 + 5)], [255, 255, 255, 255, 5, 0, 0, 0])
  assert.equal(bytesEqual(Uint8Array.of(1, 2), Uint8Array.of(1, 2, 0)), false)
})
