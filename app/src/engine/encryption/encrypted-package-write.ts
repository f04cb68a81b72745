// Gives a workbook package a password: AES with 256 bits and SHA-512, as all current programs read it.
import type { CfbNode } from '../core/compound-file.ts'
import { writeCfb } from '../core/compound-file-write.ts'
import { utf8Bytes } from '../core/platform.ts'
import { tag } from '../core/xml.ts'
import { encryptChained, expandKey } from './aes.ts'
import { concat, le32, randomBytes, toB64, utf16le } from './bytes.ts'
import { chainStart, LENGTH_SIZE, SEGMENT } from './encrypted-package.ts'
import { USUAL_ROUNDS } from './hashes.ts'
import { agileKey, BLOCK } from './key-derivation.ts'
import { inPieces, restsBetween } from './long-work.ts'
import { PasswordError } from './password-error.ts'
import { HmacSha512, sha512 } from './sha512.ts'

const MICROSOFT = 'http://schemas.microsoft.com/office/2006/'
const FOR_PASSWORDS = `${MICROSOFT}keyEncryptor/password`
const KEY_SIZE = 32

const CIPHER = {
  saltSize: 16,
  blockSize: 16,
  keyBits: 8 * KEY_SIZE,
  hashSize: 64,
  cipherAlgorithm: 'AES',
  cipherChaining: 'ChainingModeCBC',
  hashAlgorithm: 'SHA512',
}

/** The package's length and its encrypted segments. */
async function encryptSegments(bytes: Uint8Array, key: Uint8Array, salt: Uint8Array): Promise<Uint8Array> {
  const expanded = expandKey(key)
  const stream = new Uint8Array(LENGTH_SIZE + Math.ceil(bytes.length / 16) * 16)
  const view = new DataView(stream.buffer)
  view.setUint32(0, bytes.length, true)
  view.setUint32(4, Math.floor(bytes.length / 0x1_0000_0000), true)
  const rest = restsBetween()
  for (let at = 0; at < bytes.length; at += SEGMENT) {
    const start = chainStart(sha512, salt, le32(at / SEGMENT))
    stream.set(encryptChained(expanded, start, bytes.subarray(at, at + SEGMENT)), LENGTH_SIZE + at)
    await rest()
  }
  return stream
}

/** What a password needs to unlock the package's key. */
async function lockKey(key: Uint8Array, password: string, rounds: number): Promise<string> {
  const salt = randomBytes(16)
  const verifier = randomBytes(16)
  const lock = async (data: Uint8Array, block: Uint8Array): Promise<string> => {
    const own = await agileKey(sha512, salt, password, rounds, block, KEY_SIZE)
    return toB64(encryptChained(expandKey(own), salt, data))
  }
  return tag('p:encryptedKey', {
    spinCount: rounds,
    ...CIPHER,
    saltValue: toB64(salt),
    encryptedVerifierHashInput: await lock(verifier, BLOCK.verifier),
    encryptedVerifierHashValue: await lock(sha512(verifier), BLOCK.verifierHash),
    encryptedKeyValue: await lock(key, BLOCK.key),
  })
}

/** What tells later whether the encrypted stream was changed. */
async function integrityOf(stream: Uint8Array, key: Uint8Array, salt: Uint8Array): Promise<string> {
  const hmacKey = randomBytes(64)
  const hmac = new HmacSha512(hmacKey)
  await inPieces(stream, piece => hmac.add(piece))
  const lock = (data: Uint8Array, block: Uint8Array): string =>
    toB64(encryptChained(expandKey(key), chainStart(sha512, salt, block), data))
  return tag('dataIntegrity', {
    encryptedHmacKey: lock(hmacKey, BLOCK.hmacKey),
    encryptedHmacValue: lock(hmac.digest(), BLOCK.hmacValue),
  })
}

// ---- the description of what was done to the package, which the format asks for ----

/** A text behind its length in bytes, filled up to whole words. */
function sized(text: string): Uint8Array {
  const bytes = utf16le(text)
  return concat(le32(bytes.length), bytes, new Uint8Array(-bytes.length & 3))
}

const numbers = (...values: number[]): Uint8Array => concat(...values.map(le32))
const stream = (name: string, data: Uint8Array): CfbNode => ({ name, type: 'stream', data })
const storage = (name: string, ...children: CfbNode[]): CfbNode => ({ name, type: 'storage', children })

function dataSpaces(): CfbNode {
  const versions = numbers(1, 1, 1)
  const place = concat(numbers(1, 0), sized('EncryptedPackage'), sized('StrongEncryptionDataSpace'))
  const id = sized('{FF9A3F03-56EF-4613-BDD5-5A41C1D07246}')
  const transform = concat(
    numbers(8 + id.length, 1),
    id,
    sized('Microsoft.Container.EncryptionTransform'),
    versions,
    numbers(0, 0, 0, 4),
  )
  return storage(
    '\u0006DataSpaces',
    stream('Version', concat(sized('Microsoft.Container.DataSpaces'), versions)),
    stream('DataSpaceMap', concat(numbers(8, 1, place.length + 4), place)),
    storage(
      'DataSpaceInfo',
      stream('StrongEncryptionDataSpace', concat(numbers(8, 1), sized('StrongEncryptionTransform'))),
    ),
    storage('TransformInfo', storage('StrongEncryptionTransform', stream('\u0006Primary', transform))),
  )
}

/** Encrypts a package; the result is a file that opens with the password only. */
export async function encryptPackage(
  bytes: Uint8Array,
  password: string,
  { spinCount = USUAL_ROUNDS }: { spinCount?: number } = {},
): Promise<Uint8Array> {
  if (!password) throw new PasswordError('empty', 'Type a password.')
  const salt = randomBytes(16)
  const key = randomBytes(KEY_SIZE)
  const encrypted = await encryptSegments(bytes, key, salt)
  const lock = await lockKey(key, password, spinCount)
  const description = tag(
    'encryption',
    { xmlns: `${MICROSOFT}encryption`, 'xmlns:p': FOR_PASSWORDS, 'xmlns:c': `${MICROSOFT}keyEncryptor/certificate` },
    tag('keyData', { ...CIPHER, saltValue: toB64(salt) }) +
      (await integrityOf(encrypted, key, salt)) +
      tag('keyEncryptors', {}, tag('keyEncryptor', { uri: FOR_PASSWORDS }, lock)),
  )
  const text = `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\r\n${description}`
  const info = concat(Uint8Array.of(4, 0, 4, 0), le32(0x40), utf8Bytes(text))
  return writeCfb({
    name: 'Root Entry',
    type: 'root',
    children: [dataSpaces(), stream('EncryptionInfo', info), stream('EncryptedPackage', encrypted)],
  })
}
