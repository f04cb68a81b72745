// Workbook packages with a password, as they are opened. The package lies encrypted in a compound file, beside a
// description of how: an XML text ("agile"), or the numbers of the older standard encryption.
import { viewOf } from '../core/bytes.ts'
import { type CfbNode, cfbFind, isCfb, readCfbTree } from '../core/compound-file.ts'
import { utf8Text } from '../core/platform.ts'
import { kid, kids, parse, type XmlNode } from '../core/xml.ts'
import { decryptBlocks, decryptChained, expandKey } from './aes.ts'
import { bytesEqual, concat, fromB64, le32 } from './bytes.ts'
import { HASHES, type Hash, MOST_ROUNDS } from './hashes.ts'
import { agileKey, BLOCK, fitted, spinHash } from './key-derivation.ts'
import { inPieces, restsBetween } from './long-work.ts'
import { PasswordError, withPassword, wrongPassword } from './password-error.ts'
import { sha1 } from './sha1.ts'
import { HmacSha512, sha512 } from './sha512.ts'

/** The package is encrypted in pieces of this size. */
export const SEGMENT = 4096
/** In the encrypted stream, the package's length comes first. */
export const LENGTH_SIZE = 8
const AES_BLOCK = 16

const format = (message: string): PasswordError => new PasswordError('format', message)
const unknown = (): PasswordError => format("This file is encrypted in a way Quintabel doesn't know.")
const incomplete = (): PasswordError =>
  new PasswordError('damaged', 'This encrypted file is damaged: a part of it is missing.')

interface Encrypted {
  info: Uint8Array
  stream: Uint8Array
}

const encryptedParts = (root: CfbNode): Encrypted | null => {
  const info = cfbFind(root, 'EncryptionInfo')?.data
  const stream = cfbFind(root, 'EncryptedPackage')?.data
  return info && stream ? { info, stream } : null
}

/** Whether some bytes are a package with a password. */
export function isEncryptedPackage(bytes: Uint8Array | null | undefined): boolean {
  if (!bytes || !isCfb(bytes)) return false
  try {
    return encryptedParts(readCfbTree(bytes)) !== null
  } catch {
    return false
  }
}

/** How long the package says it is. More than the stream holds can only be damage. */
function packageLength(stream: Uint8Array): number {
  if (stream.length < LENGTH_SIZE) throw incomplete()
  const view = viewOf(stream)
  const length = view.getUint32(0, true) + view.getUint32(4, true) * 0x1_0000_0000
  if (length > stream.length - LENGTH_SIZE) throw incomplete()
  return length
}

// ---- agile encryption ----

interface Cipher {
  hash: Hash
  hashSize: number
  salt: Uint8Array
  keySize: number
}

/** The settings of an element of the description; throws for those that can't be used. */
function cipherOf(element: XmlNode): Cipher {
  const { attrs } = element
  const hash = HASHES.get(attrs.get('hashAlgorithm') ?? '')
  const keySize = Number(attrs.get('keyBits')) / 8
  if (!hash || ![16, 24, 32].includes(keySize)) throw unknown()
  return { hash, hashSize: Number(attrs.get('hashSize')), salt: bytesOf(element, 'saltValue'), keySize }
}

function bytesOf({ attrs }: XmlNode, name: string): Uint8Array {
  try {
    return fromB64(attrs.get(name) ?? '')
  } catch {
    throw incomplete()
  }
}

interface Description {
  keyData: XmlNode
  lock: XmlNode
  integrity: XmlNode | undefined
}

/** The parts of the description that a password needs. A file may be locked for certificates as well. */
function describe(text: string): Description {
  const root = parse(text)
  const keyData = kid(root, 'keyData')
  const encryptors = kids(kid(root, 'keyEncryptors'), 'keyEncryptor')
  const forPasswords = encryptors.find(({ attrs }) => attrs.get('uri')?.endsWith('/password'))
  const lock = kid(forPasswords, 'encryptedKey')
  if (keyData && !lock && encryptors.some(encryptor => kid(encryptor, 'encryptedKey'))) {
    throw format(
      'This file is encrypted with a certificate, not a password. Quintabel can only open files encrypted with a password.',
    )
  }
  if (!keyData || !lock) throw unknown()
  const cipher = lock.attrs.get('cipherAlgorithm') ?? '?'
  const hash = lock.attrs.get('hashAlgorithm') ?? '?'
  const isKnown = [keyData, lock].every(
    ({ attrs }) => attrs.get('cipherAlgorithm') === 'AES' && HASHES.has(attrs.get('hashAlgorithm') ?? ''),
  )
  if (!isKnown || lock.attrs.get('cipherChaining') !== 'ChainingModeCBC') {
    throw format(`This file is encrypted with ${cipher} and ${hash}, which Quintabel can't open yet.`)
  }
  return { keyData, lock, integrity: kid(root, 'dataIntegrity') }
}

/** The key of the package, which the password unlocks. */
async function packageKey(lock: XmlNode, password: string): Promise<Uint8Array> {
  const { hash, hashSize, salt, keySize } = cipherOf(lock)
  const rounds = Number(lock.attrs.get('spinCount')) || 0
  if (rounds > MOST_ROUNDS) throw unknown()
  const iv = fitted(salt, AES_BLOCK)
  const open = async (name: string, block: Uint8Array): Promise<Uint8Array> => {
    const key = await agileKey(hash, salt, password, rounds, block, keySize)
    return decryptChained(expandKey(key), iv, bytesOf(lock, name))
  }
  const verifier = (await open('encryptedVerifierHashInput', BLOCK.verifier)).subarray(0, salt.length)
  const expected = (await open('encryptedVerifierHashValue', BLOCK.verifierHash)).subarray(0, hashSize)
  if (!bytesEqual(hash(verifier), expected)) throw wrongPassword()
  const key = (await open('encryptedKeyValue', BLOCK.key)).subarray(0, keySize)
  if (key.length !== keySize) throw incomplete()
  return key
}

/** The first block of a chain: each part of the file has its own. */
export const chainStart = (hash: Hash, salt: Uint8Array, block: Uint8Array): Uint8Array =>
  fitted(hash(concat(salt, block)), AES_BLOCK)

/** Holds the encrypted stream against its check value, when it has one that can be computed. */
async function checkIntegrity({ keyData, integrity }: Description, key: Uint8Array, stream: Uint8Array): Promise<void> {
  const { hash, hashSize, salt } = cipherOf(keyData)
  if (!integrity || hash !== sha512) return
  const open = (name: string, block: Uint8Array): Uint8Array =>
    decryptChained(expandKey(key), chainStart(hash, salt, block), bytesOf(integrity, name)).subarray(0, hashSize)
  let hmac: HmacSha512
  let expected: Uint8Array
  try {
    hmac = new HmacSha512(open('encryptedHmacKey', BLOCK.hmacKey))
    expected = open('encryptedHmacValue', BLOCK.hmacValue)
  } catch {
    // A check value that can't be read says nothing about the package.
    return
  }
  await inPieces(stream, piece => hmac.add(piece))
  if (!bytesEqual(hmac.digest(), expected)) {
    throw new PasswordError('damaged', "This encrypted file is damaged: its contents don't match its check value.")
  }
}

async function decryptAgile({ info, stream }: Encrypted, password: string): Promise<Uint8Array<ArrayBuffer>> {
  const description = describe(utf8Text(info.subarray(8)))
  const { hash, salt } = cipherOf(description.keyData)
  const key = await withPassword(password, tried => packageKey(description.lock, tried))
  await checkIntegrity(description, key, stream)

  const expanded = expandKey(key)
  const plain = new Uint8Array(packageLength(stream))
  const rest = restsBetween()
  for (let at = 0; at < plain.length; at += SEGMENT) {
    const segment = stream.subarray(LENGTH_SIZE + at, LENGTH_SIZE + at + SEGMENT)
    const opened = decryptChained(expanded, chainStart(hash, salt, le32(at / SEGMENT)), segment)
    plain.set(opened.subarray(0, plain.length - at), at)
    await rest()
  }
  return plain
}

// ---- standard encryption ----

/** Key lengths in bytes by the numbers of the ciphers. */
const STANDARD_KEYS: ReadonlyMap<number, number> = new Map([
  [0x660e, 16],
  [0x660f, 24],
  [0x6610, 32],
])
const STANDARD_ROUNDS = 50_000
const HEADER = 12

async function standardKey(salt: Uint8Array, password: string, size: number): Promise<Uint8Array> {
  const digest = sha1(concat(await spinHash(sha1, salt, password, STANDARD_ROUNDS), le32(0)))
  const half = (mark: number): Uint8Array => {
    const block = new Uint8Array(64).fill(mark)
    for (const [i, byte] of digest.entries()) block[i]! ^= byte
    return sha1(block)
  }
  return concat(half(0x36), half(0x5c)).slice(0, size)
}

async function decryptStandard({ info, stream }: Encrypted, password: string): Promise<Uint8Array<ArrayBuffer>> {
  if (info.length < HEADER + 20) throw incomplete()
  const view = viewOf(info)
  const keySize = STANDARD_KEYS.get(view.getUint32(20, true))
  if (!keySize) throw format("This file uses RC4 encryption, which Quintabel can't open yet.")
  const verifierAt = HEADER + view.getUint32(8, true)
  if (verifierAt + 4 > info.length) throw incomplete()
  const saltEnd = verifierAt + 4 + view.getUint32(verifierAt, true)
  const verifierHashAt = saltEnd + 20
  if (verifierHashAt + 32 > info.length) throw incomplete()

  const key = await withPassword(password, async tried => {
    const key = expandKey(await standardKey(info.subarray(verifierAt + 4, saltEnd), tried, keySize))
    const verifier = decryptBlocks(key, info.subarray(saltEnd, saltEnd + 16))
    const expected = decryptBlocks(key, info.subarray(verifierHashAt, verifierHashAt + 32)).subarray(0, 20)
    if (!bytesEqual(sha1(verifier), expected)) throw wrongPassword()
    return key
  })
  const plain = new Uint8Array(packageLength(stream))
  await inPieces(stream.subarray(LENGTH_SIZE), (piece, at) => {
    if (at < plain.length) plain.set(decryptBlocks(key, piece).subarray(0, plain.length - at), at)
  })
  return plain
}

/** Opens a package that `isEncryptedPackage` knows; throws a `PasswordError` when it can't. */
export async function decryptPackage(bytes: Uint8Array, password: string): Promise<Uint8Array<ArrayBuffer>> {
  const parts = encryptedParts(readCfbTree(bytes))
  if (!parts || parts.info.length < 8) throw incomplete()
  const major = viewOf(parts.info).getUint16(0, true)
  const minor = viewOf(parts.info).getUint16(2, true)
  if (major === 4 && minor === 4) return decryptAgile(parts, password)
  if (minor === 2 && major >= 2 && major <= 4) return decryptStandard(parts, password)
  throw format(`This file uses an encryption Quintabel doesn't know (version ${major}.${minor}).`)
}
