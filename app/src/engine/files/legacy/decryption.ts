// .xls workbooks with a password. Three ciphers were in use; all leave the records in their places, so that the
// workbook can be read from the decrypted stream as if it had never been locked.
import { concat, le32, utf16le } from '../../encryption/bytes.ts'
import { restsBetween } from '../../encryption/long-work.ts'
import { md5 } from '../../encryption/md5.ts'
import { withPassword, wrongPassword } from '../../encryption/password-error.ts'
import { passwordDigest } from '../../encryption/protection.ts'
import { rc4 } from '../../encryption/rc4.ts'
import { sha1 } from '../../encryption/sha1.ts'
import { Damage, fieldsOf, RecordWalk } from './records.ts'

/** Programs take this password where they lock a workbook without asking for one. */
export const DEFAULT_XLS_PASSWORD = 'VelvetSweatshop'

/** The workbook is locked in a way that this reader doesn't know. */
export class UnknownCipher extends Error {}

const LOCK = 0x2f
const SHEET = 0x85
/** Behind these no lock follows. */
const BEHIND_LOCK: ReadonlySet<number> = new Set([0x0a, SHEET, 0xfc])
/** Records that every reader must understand before it has the password. */
const PLAIN: ReadonlySet<number> = new Set([0x0809, LOCK, 0x0194, 0x0195, 0x00e1, 0x0196, 0x0138])

/** The record that says how a workbook is locked; null for one that is not. */
export function xlsFilePass(stream: Uint8Array): Uint8Array | null {
  const walk = new RecordWalk(stream)
  while (walk.step() && !BEHIND_LOCK.has(walk.type)) {
    if (walk.type === LOCK) return stream.subarray(walk.at, walk.end)
  }
  return null
}

/** Decrypts some bytes of a record in place: from one place of the stream to another. */
type Decrypter = (stream: Uint8Array, from: number, to: number, recordSize: number) => void

// ---- the oldest way ----

/** What fills up short passwords. */
const PAD = Uint8Array.fromHex('bbffffbaffffb98000be0f00bf0f00')
const turnedRight = (byte: number, bits: number): number => ((byte >> bits) | (byte << (8 - bits))) & 0xff

/** At most 15 bytes: the lower one of each character, or the other one when that is zero. */
const shortPassword = (password: string): Uint8Array =>
  Uint8Array.from({ length: Math.min(15, password.length) }, (_, i) => {
    const unit = password.charCodeAt(i)
    return unit & 0xff || unit >> 8
  })

/** Two bytes made of all of them, as data lines check themselves. */
function checksum(bytes: Uint8Array): number {
  let sum = 0xffff
  for (const byte of bytes) {
    sum ^= (byte & 0x7f) << 8
    for (let bit = 0; bit < 8; bit++) sum = ((sum << 1) ^ (sum & 0x8000 ? 0x1021 : 0)) & 0xffff
  }
  return sum
}

function xorDecrypter(verifier: number, password: string): Decrypter {
  const word = shortPassword(password)
  if (passwordDigest(word) !== verifier) throw wrongPassword()
  const key = checksum(word)
  const mask = concat(word, PAD)
    .subarray(0, 16)
    .map((byte, i) => turnedRight(byte ^ (i % 2 ? key >> 8 : key & 0xff), 1))
  return (stream, from, to, size) => {
    for (let i = from; i < to; i++) stream[i] = turnedRight(stream[i]! ^ mask[(i + size) % 16]!, 5)
  }
}

// ---- RC4, with a key for each piece of the stream ----

const PIECE = 1024

interface Keys {
  hash: (message: Uint8Array) => Uint8Array
  keyOf: (piece: number) => Uint8Array
}

function oldKeys(password: string, salt: Uint8Array): Keys {
  const start = concat(md5(utf16le(password)).subarray(0, 5), salt)
  const own = md5(concat(...Array<Uint8Array>(16).fill(start))).subarray(0, 5)
  return { hash: md5, keyOf: piece => md5(concat(own, le32(piece))) }
}

function newerKeys(password: string, salt: Uint8Array, bits: number): Keys {
  const start = sha1(concat(salt, utf16le(password)))
  const keyOf = (piece: number): Uint8Array => {
    const key = sha1(concat(start, le32(piece))).subarray(0, bits / 8)
    return bits === 40 ? concat(key, new Uint8Array(11)) : key
  }
  return { hash: sha1, keyOf }
}

function rc4Decrypter({ hash, keyOf }: Keys, verifier: Uint8Array, expected: Uint8Array): Decrypter {
  const open = rc4(keyOf(0))
  const digest = hash(open(verifier))
  if (open(expected).some((byte, i) => i < digest.length && byte !== digest[i])) throw wrongPassword()
  const nothing = new Uint8Array(PIECE)
  let piece = -1
  let mask: Uint8Array = nothing
  return (stream, from, to) => {
    for (let i = from; i < to; i++) {
      const own = Math.floor(i / PIECE)
      if (own !== piece) {
        piece = own
        mask = rc4(keyOf(piece))(nothing)
      }
      stream[i]! ^= mask[i % PIECE]!
    }
  }
}

/** Prepares decryption; throws a `PasswordError` when the password is wrong. */
function makeDecrypter(lock: Uint8Array, password: string): Decrypter {
  const fields = fieldsOf(lock)
  const kind = fields.u16()
  if (kind === 0) return xorDecrypter(fields.skip(2).u16(), password)
  const version = `${fields.u16()}.${fields.u16()}`
  if (kind === 1 && version === '1.1') {
    return rc4Decrypter(oldKeys(password, fields.take(16)), fields.take(16), fields.take(16))
  }
  if (kind !== 1 || !/^[234]\.2$/.test(version)) throw new UnknownCipher()
  const header = fieldsOf(fields.skip(4).take(fields.u32()))
  const bits = header.skip(16).u32() || 40
  if (bits % 8 !== 0 || bits > 128) throw new UnknownCipher()
  const salt = fields.skip(4).take(16)
  const verifier = fields.take(16)
  return rc4Decrypter(newerKeys(password, salt, bits), verifier, fields.take(fields.u32() || 20))
}

/** Throws what `decryptXlsStream` would throw. */
export async function checkLock(lock: Uint8Array, password: string): Promise<void> {
  await decrypterFor(lock, password)
}

const decrypterFor = (lock: Uint8Array, password: string): Promise<Decrypter> =>
  withPassword(password, tried => {
    try {
      return makeDecrypter(lock, tried)
    } catch (failure) {
      throw failure instanceof Damage ? new UnknownCipher() : failure
    }
  })

/**
 * The stream of a locked workbook in clear text, a new one of the same length. Throws a `PasswordError` for a wrong
 * password and `UnknownCipher` when no password would help.
 */
export async function decryptXlsStream(stream: Uint8Array, lock: Uint8Array, password: string): Promise<Uint8Array> {
  const decrypt = await decrypterFor(lock, password)
  const plain = stream.slice()
  const walk = new RecordWalk(plain)
  const rest = restsBetween()
  for (let count = 1; walk.stepAny(); count++) {
    const { type, start, at, end, size } = walk
    // The lock becomes a record that no reader knows.
    if (type === LOCK) plain.fill(0, start, start + 2).fill(0, at, end)
    else if (!PLAIN.has(type)) decrypt(plain, type === SHEET ? Math.min(at + 4, end) : at, end, size)
    if (count % 1000 === 0) await rest()
  }
  return plain
}
