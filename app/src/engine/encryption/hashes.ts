// Digests as files name them, and how often a password's digest may be taken.
import { sha1 } from './sha1.ts'
import { sha512 } from './sha512.ts'

export type Hash = (message: Uint8Array) => Uint8Array

/** Digests by the names that files call them. */
export const HASHES: ReadonlyMap<string, Hash> = new Map([
  ['SHA-512', sha512],
  ['SHA512', sha512],
  ['SHA-1', sha1],
  ['SHA1', sha1],
])

export const USUAL_ROUNDS = 100_000
/** No file may ask for more rounds: these take some seconds for each try. */
export const MOST_ROUNDS = 1_000_000
