import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type CfbNode, cfbFind, readCfbTree } from '../core/compound-file.ts'
import { writeCfb } from '../core/compound-file-write.ts'
import { utf8Text } from '../core/platform.ts'
import { decryptPackage, isEncryptedPackage } from './encrypted-package.ts'
import { encryptPackage } from './encrypted-package-write.ts'
import { decryptQuinta, encryptQuinta } from './native-envelope.ts'

const FEW = { spinCount: 10 }
const bytes = (length: number): Uint8Array => Uint8Array.from({ length }, (_, i) => (i * 17 + length) & 0xff)

/** Fails with that code; the message is a sentence. */
const fails = (work: Promise<unknown>, code: string, message: RegExp = /^[A-Z].+\.$/): Promise<void> =>
  assert.rejects(work, (error: Error & { code?: string }) => error.code === code && message.test(error.message))

test('a package comes back whole with its password, and with no other', async () => {
  for (const length of [0, 1, 4096, 4097, 200_001]) {
    const locked = await encryptPackage(bytes(length), 'Grüße 😀', FEW)
    assert.ok(isEncryptedPackage(locked))
    assert.deepEqual(await decryptPackage(locked, 'Grüße 😀'), bytes(length))
    await fails(decryptPackage(locked, 'grüße 😀'), 'password')
  }
  await fails(encryptPackage(bytes(1), ''), 'empty')
})

test('of a long password the first 15 characters are enough when the file was locked with them', async () => {
  const locked = await encryptPackage(bytes(5), '123456789012345', FEW)
  assert.deepEqual(await decryptPackage(locked, '1234567890123456'), bytes(5))
})

/** A locked package with another description or stream. */
async function changed(change: (info: string, stream: Uint8Array) => string | undefined): Promise<Uint8Array> {
  const root = readCfbTree(await encryptPackage(bytes(9000), 'x', FEW))
  const info = cfbFind(root, 'EncryptionInfo') as CfbNode & { data: Uint8Array }
  const text = change(utf8Text(info.data.subarray(8)), cfbFind(root, 'EncryptedPackage')!.data!)
  if (text !== undefined) info.data = Buffer.concat([info.data.subarray(0, 8), Buffer.from(text)])
  return writeCfb(root)
}

test('files that no password opens say why', async () => {
  const cases: [change: (info: string, stream: Uint8Array) => string | undefined, code: string, message?: RegExp][] = [
    [(_, stream) => void (stream[5000]! ^= 1), 'damaged', /check value/],
    [(_, stream) => void (stream[6] = 1), 'damaged'],
    [info => info.replaceAll('SHA512', 'SHA256'), 'format', /with AES and SHA256, which/],
    [info => info.replaceAll('cipherAlgorithm="AES"', ''), 'format', /with \? and SHA512, which/],
    [info => info.replace('spinCount="10"', 'spinCount="4000000000"'), 'format'],
    [
      info => info.replace('uri="http://schemas.microsoft.com/office/2006/keyEncryptor/password"', 'uri="certificate"'),
      'format',
      /certificate/,
    ],
    [() => '<encryption/>', 'format'],
    [() => 'no XML', 'format'],
  ]
  for (const [change, code, message] of cases) await fails(decryptPackage(await changed(change), 'x'), code, message)
  assert.equal(isEncryptedPackage(writeCfb({ name: '', type: 'root' })), false)
  assert.equal(isEncryptedPackage(bytes(600)), false)
})

test('a check value that cannot be read keeps no file closed', async () => {
  const locked = await changed(info => info.replace(/encryptedHmacKey="[^"]*"/, 'encryptedHmacKey="%"'))
  assert.deepEqual(await decryptPackage(locked, 'x'), bytes(9000))
})

test('a certificate beside the password does no harm', async () => {
  const certificate = '<keyEncryptor uri="certificate"><c:encryptedKey encryptedKeyValue="AA=="/></keyEncryptor>'
  const locked = await changed(info => info.replace('<keyEncryptors>', `<keyEncryptors>${certificate}`))
  assert.deepEqual(await decryptPackage(locked, 'x'), bytes(9000))
})

test('a native file comes back whole with its password, and says when it is damaged', async () => {
  for (const text of ['', 'Grüße 😀', 'x'.repeat(2 * 48 * 1024 - 4), JSON.stringify({ text: 'x'.repeat(100_000) })]) {
    const pieces = await Array.fromAsync(encryptQuinta([text.slice(0, 9), text.slice(9)], 'pw', FEW))
    const { app, encrypted } = JSON.parse(pieces.join(''))
    assert.equal(app, 'Quintabel')
    assert.equal(await decryptQuinta({ ...encrypted, spin: '10', v: 2 }, 'pw'), text)
    await fails(decryptQuinta(encrypted, 'PW'), 'password')
    await fails(decryptQuinta({ ...encrypted, data: '%' }, 'pw'), 'damaged')
    await fails(decryptQuinta({ ...encrypted, spin: 4e9 }, 'pw'), 'format')
  }
})

test('two files with one password have nothing in common', async () => {
  const [a, b] = await Promise.all(
    [1, 2].map(async () => JSON.parse((await Array.fromAsync(encryptQuinta(['x'], 'pw', FEW))).join('')).encrypted),
  )
  for (const member of ['salt', 'iv', 'check', 'data']) assert.notEqual(a[member], b[member], member)
})

test('deriving a key lets everything else go on', async () => {
  let turns = 0
  const timer = setInterval(() => turns++, 1)
  await Array.fromAsync(encryptQuinta(['x'], 'some password'))
  clearInterval(timer)
  assert.ok(turns >= 2)
})
