// Ciphers over whole files and keys that take long on purpose. The work is done in short pieces, so that a window
// goes on painting and taking keys.
import { pause } from '../core/platform.ts'
import { decryptChained, type ExpandedKey } from './aes.ts'

/** How long one piece of work may hold up everything else, in milliseconds. */
const LONGEST = 20
const PIECE = 0x8000

/** To be awaited often in long work: now and then it lets everything else have its turn. */
export function restsBetween(): () => Promise<void> | undefined {
  let last = Date.now()
  return () => {
    if (Date.now() - last < LONGEST) return undefined
    return pause().then(() => {
      last = Date.now()
    })
  }
}

/** Hands over some bytes piece by piece. */
export async function inPieces(data: Uint8Array, work: (piece: Uint8Array, at: number) => void): Promise<void> {
  const rest = restsBetween()
  for (let at = 0; at < data.length; at += PIECE) {
    work(data.subarray(at, at + PIECE), at)
    await rest()
  }
}

/** `aesCbcDecrypt` for long data. */
export async function decryptLong(key: ExpandedKey, iv: Uint8Array, data: Uint8Array): Promise<Uint8Array> {
  const plain = new Uint8Array(data.length - (data.length % 16))
  let last = iv
  await inPieces(data, (piece, at) => {
    plain.set(decryptChained(key, last, piece), at)
    last = piece.subarray(-16)
  })
  return plain
}
