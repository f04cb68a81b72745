// Bytes of files.

/** Some bytes to read and write numbers in; they are not copied. */
export const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array): DataView<ArrayBufferLike> =>
  new DataView(buffer, byteOffset, byteLength)
