// RC4, for old workbooks that were locked with it.

/** A cipher that goes on where its last call ended. It encrypts and decrypts alike. */
export function rc4(key: Uint8Array): (data: Uint8Array) => Uint8Array {
  const state = Uint8Array.from({ length: 256 }, (_, i) => i)
  let i = 0
  let j = 0
  const swap = (): void => {
    const value = state[i]!
    state[i] = state[j]!
    state[j] = value
  }
  for (; i < 256; i++) {
    j = (j + state[i]! + key[i % key.length]!) & 0xff
    swap()
  }
  i = 0
  j = 0
  return data =>
    data.map(byte => {
      i = (i + 1) & 0xff
      j = (j + state[i]!) & 0xff
      swap()
      return byte ^ state[(state[i]! + state[j]!) & 0xff]!
    })
}
