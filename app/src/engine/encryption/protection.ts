// Passwords of sheet and workbook protection. They keep people from changing something by accident and hide
// nothing: the record of a protection holds a digest of the password, in one of three forms.
import type { ForeignRecord } from '../workbook/records.ts'
import { concat, randomBytes, utf16le } from './bytes.ts'
import { HASHES, MOST_ROUNDS, USUAL_ROUNDS } from './hashes.ts'
import { restsBetween } from './long-work.ts'

export interface ProtectionHash {
  algorithmName: string
  hashValue: string
  saltValue: string
  spinCount: number
}

/** Work that takes long on purpose, with places to pause. */
type Steps<T> = Generator<undefined, T>

function atOnce<T>(steps: Steps<T>): T {
  let step = steps.next()
  while (!step.done) step = steps.next()
  return step.value
}

/** Rounds between two pauses. */
const STEP = 512

interface HashOptions {
  algorithm?: string
  salt?: Uint8Array
  spinCount?: number
}

function* hashing(password: string, options: HashOptions): Steps<ProtectionHash> {
  const { algorithm = 'SHA-512', salt = randomBytes(16), spinCount = USUAL_ROUNDS } = options
  const hash = HASHES.get(algorithm)
  if (!hash) throw new Error(`Unknown hash ${algorithm}`)
  let digest = hash(concat(salt, utf16le(password)))
  const next = new Uint8Array(digest.length + 4)
  const round = new DataView(next.buffer, digest.length)
  for (let i = 0; i < spinCount; i++) {
    next.set(digest)
    round.setUint32(0, i, true)
    digest = hash(next)
    if (i % STEP === STEP - 1) yield
  }
  return { algorithmName: algorithm, hashValue: digest.toBase64(), saltValue: salt.toBase64(), spinCount }
}

/** The digest of a password, taken again and again so that guessing takes long. */
export const protectionHash = (password: string, options: HashOptions = {}): ProtectionHash =>
  atOnce(hashing(password, options))

/** The 16-bit digest of a password's bytes, of which there are at most 15. */
export function passwordDigest(bytes: Uint8Array): number {
  let hash = 0
  for (const byte of [bytes.length, ...bytes].reverse()) hash = (((hash >> 14) & 1) | ((hash << 1) & 0x7fff)) ^ byte
  return hash ^ 0xce4b
}

/** The digest that old files have, as four hexadecimal digits. */
export const legacyHash = (password: string): string =>
  passwordDigest(Uint8Array.from({ length: Math.min(15, password.length) }, (_, i) => password.charCodeAt(i)))
    .toString(16)
    .toUpperCase()
    .padStart(4, '0')

/** What a protection stores of a new password; nothing for an empty one. */
export const newProtectionPassword = (password?: string): Partial<ProtectionHash> =>
  password ? protectionHash(password) : {}

const textOf = (record: ForeignRecord, field: string): string => {
  const value = record[field]
  return typeof value === 'string' ? value : ''
}

export const hasProtectionPassword = (record: ForeignRecord | null | undefined): boolean =>
  !!record && ['hashValue', 'legacy', 'hash'].some(form => textOf(record, form) !== '')

function shortHash(password: string): string {
  let hash = 2_166_136_261
  for (let i = 0; i < password.length; i++) hash = Math.imul(hash ^ password.charCodeAt(i), 16_777_619)
  return (hash >>> 0).toString(16)
}

function* checkingHash(record: ForeignRecord, password: string): Steps<boolean> {
  const algorithm = textOf(record, 'algorithmName') || 'SHA-512'
  const spinCount = Number(record.spinCount) || 0
  if (!HASHES.has(algorithm) || spinCount > MOST_ROUNDS) return false
  try {
    const salt = Uint8Array.fromBase64(textOf(record, 'saltValue'))
    const { hashValue } = yield* hashing(password, { algorithm, salt, spinCount })
    return hashValue === textOf(record, 'hashValue')
  } catch {
    return false
  }
}

function* checking(record: ForeignRecord | null | undefined, password: string): Steps<boolean> {
  if (!record) return true
  if (textOf(record, 'hashValue')) return yield* checkingHash(record, password)
  const legacy = textOf(record, 'legacy')
  if (legacy) return legacyHash(password) === legacy.toUpperCase().padStart(4, '0')
  const hash = textOf(record, 'hash')
  return hash === '' || shortHash(password) === hash
}

/** Whether a password takes a protection off; any does when it has none. The window waits until that is known. */
export const checkProtectionPassword = (record: ForeignRecord | null | undefined, password: string): boolean =>
  atOnce(checking(record, password))

/** The same, while the window goes on painting and taking keys. */
export async function isProtectionPassword(
  record: ForeignRecord | null | undefined,
  password: string,
): Promise<boolean> {
  const steps = checking(record, password)
  const rest = restsBetween()
  let step = steps.next()
  while (!step.done) {
    await rest()
    step = steps.next()
  }
  return step.value
}
