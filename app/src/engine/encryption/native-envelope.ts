// The program's own files with a password: an envelope in JSON around the encrypted text. What stands outside says
// whose file it is, so that it is known before the password is asked for.
import { utf8Bytes, utf8Text } from '../files/platform.ts'
import { isRecord } from '../workbook/plain-data.ts'
import { expandKey } from './aes.ts'
import { concat, fromB64, le32, randomBytes, toB64 } from './bytes.ts'
import { MOST_ROUNDS, USUAL_ROUNDS } from './hashes.ts'
import { agileKey, BLOCK } from './key-derivation.ts'
import { decryptLong, encryptLong } from './long-work.ts'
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

/** Puts the text of a native file into an envelope that only the password opens. */
export async function encryptQuinta(
  text: string,
  password: string,
  { spinCount = USUAL_ROUNDS }: { spinCount?: number } = {},
): Promise<EncryptedNativeFile> {
  if (!password) throw new PasswordError('empty', 'Type a password.')
  const salt = randomBytes(16)
  const iv = randomBytes(16)
  const key = await keyOf(password, salt, spinCount)
  const bytes = utf8Bytes(text)
  const data = toB64(await encryptLong(expandKey(key), iv, concat(le32(bytes.length), bytes)))
  const check = toB64(sha512(concat(key, salt)))
  return {
    app: 'Quintabel',
    encrypted: {
      v: 1,
      cipher: 'AES-256-CBC',
      hash: 'SHA-512',
      spin: spinCount,
      salt: toB64(salt),
      iv: toB64(iv),
      check,
      data,
    },
  }
}

const damaged = (): PasswordError => new PasswordError('damaged', 'The file is damaged or incomplete.')

function bytesOf(record: { [field: string]: unknown }, field: string): Uint8Array {
  const text = record[field]
  try {
    if (typeof text === 'string') return fromB64(text)
  } catch {}
  throw damaged()
}

/** The text inside an envelope's `encrypted` member; throws a `PasswordError` when the password is wrong. */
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
  const plain = await decryptLong(expandKey(key), iv, bytesOf(encrypted, 'data'))
  if (iv.length < 16 || plain.length < 4) throw damaged()
  const length = new DataView(plain.buffer).getUint32(0, true)
  return utf8Text(plain.subarray(4, 4 + length))
}
