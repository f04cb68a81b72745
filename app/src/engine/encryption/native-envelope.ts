// The program's own files with a password: an envelope in JSON around the encrypted text. What stands outside says
// whose file it is, so that it is known before the password is asked for.
import { utf8Bytes, utf8Text } from '../core/platform.ts'
import { isRecord } from '../workbook/plain-data.ts'
import { encryptChained, expandKey } from './aes.ts'
import { concat, fromB64, le32, randomBytes, toB64 } from './bytes.ts'
import { MOST_ROUNDS, USUAL_ROUNDS } from './hashes.ts'
import { agileKey, BLOCK } from './key-derivation.ts'
import { decryptLong, restsBetween } from './long-work.ts'
import { PasswordError, wrongPassword } from './password-error.ts'
import { sha512 } from './sha512.ts'

export interface EncryptedNativeFile {
  app: 'Quintabel'
  encrypted: {
    v: 1
    cipher: 'AES-256-CBC'
    hash: 'SHA-512'
    spin: number
    salt: string
    iv: string
    /** Tells a wrong password before anything is decrypted. */
    check: string
    data: string
  }
}

const keyOf = (password: string, salt: Uint8Array, rounds: number): Promise<Uint8Array> =>
  agileKey(sha512, salt, password, rounds, BLOCK.key, 32)

/** Whole blocks of the cipher, and whole groups of Base64. */
const PIECE = 48 * 1024

/** Some bytes again, in pieces of one size. */
function* regrouped(parts: readonly Uint8Array[]): Generator<Uint8Array> {
  let piece = new Uint8Array(PIECE)
  let filled = 0
  for (const part of parts) {
    for (let at = 0; at < part.length; ) {
      const taken = part.subarray(at, at + PIECE - filled)
      piece.set(taken, filled)
      at += taken.length
      filled += taken.length
      if (filled < PIECE) continue
      yield piece
      piece = new Uint8Array(PIECE)
      filled = 0
    }
  }
  yield piece.subarray(0, filled)
}

/**
 * Puts the text of a native file into an envelope that only the password opens. Both come in pieces, and between
 * them everything else has its turn.
 */
export async function* encryptQuinta(
  text: AsyncIterable<string> | Iterable<string>,
  password: string,
  { spinCount = USUAL_ROUNDS }: { spinCount?: number } = {},
): AsyncGenerator<string> {
  if (!password) throw new PasswordError('empty', 'Type a password.')
  const parts: Uint8Array[] = []
  for await (const piece of text) parts.push(utf8Bytes(piece))
  const salt = randomBytes(16)
  const iv = randomBytes(16)
  const key = await keyOf(password, salt, spinCount)
  const envelope: EncryptedNativeFile = {
    app: 'Quintabel',
    encrypted: {
      v: 1,
      cipher: 'AES-256-CBC',
      hash: 'SHA-512',
      spin: spinCount,
      salt: toB64(salt),
      iv: toB64(iv),
      check: toB64(sha512(concat(key, salt))),
      data: '',
    },
  }
  const around = JSON.stringify(envelope)
  const end = around.length - '"}}'.length
  yield around.slice(0, end)
  const expanded = expandKey(key)
  const length = parts.reduce((sum, part) => sum + part.length, 0)
  const rest = restsBetween()
  let last = iv
  for (const piece of regrouped([le32(length), ...parts])) {
    const secret = encryptChained(expanded, last, piece)
    yield toB64(secret)
    if (secret.length > 0) last = secret.subarray(-16)
    await rest()
  }
  yield around.slice(end)
}

const damaged = (): PasswordError => new PasswordError('damaged', 'The file is damaged or incomplete.')

function bytesOf(record: { [field: string]: unknown }, field: string): Uint8Array {
  const text = record[field]
  try {
    if (typeof text === 'string') return fromB64(text)
  } catch {}
  throw damaged()
}

/** The encrypted bytes. In a damaged file other signs stand for as many bytes: only the blocks around them are lost. */
function secretOf(record: { [field: string]: unknown }): Uint8Array {
  const text = record['data']
  if (typeof text !== 'string') throw damaged()
  try {
    return fromB64(text)
  } catch {
    const signs = text.replace(/=+$/, '').replace(/[^A-Za-z\d+/]/g, 'A')
    return fromB64(signs.slice(0, signs.length - (signs.length % 4)))
  }
}

/**
 * The text inside an envelope's `encrypted` member, of a damaged one as far as it can be read; throws a `PasswordError`
 * when the password is wrong.
 */
export async function decryptQuinta(encrypted: unknown, password: string): Promise<string> {
  if (!isRecord(encrypted)) throw damaged()
  const rounds = Number(encrypted['spin']) || 0
  if (rounds > MOST_ROUNDS) {
    throw new PasswordError('format', "This file is encrypted in a way Quintabel doesn't know.")
  }
  const salt = bytesOf(encrypted, 'salt')
  const iv = bytesOf(encrypted, 'iv')
  const key = await keyOf(password, salt, rounds)
  if (toB64(sha512(concat(key, salt))) !== encrypted['check']) throw wrongPassword()
  const plain = await decryptLong(expandKey(key), iv, secretOf(encrypted))
  if (iv.length < 16 || plain.length < 4) throw damaged()
  const text = plain.subarray(4)
  const length = new DataView(plain.buffer).getUint32(0, true)
  return utf8Text(text.length - length < 16 ? text.subarray(0, length) : text)
}
