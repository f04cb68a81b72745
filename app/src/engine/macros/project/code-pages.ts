// Texts of macro projects as bytes. A project has one code page for all of them, so writing looks for one that carries
// every character.
import { codePageText } from '../../core/platform.ts'

export const WESTERN = 1252

/** Code pages with two bytes for most characters. */
const DOUBLE = new Set([932, 936, 949, 950])
const ALL = [1250, 1251, 1253, 1254, 1255, 1256, 1257, 1258, 874, ...DOUBLE]

export const decodeText = (bytes: Uint8Array, codePage: number = WESTERN): string =>
  codePageText(bytes, codePage || WESTERN)

const tables = new Map<number, ReadonlyMap<string, readonly number[]>>()

/** The bytes of each character beyond ASCII, found by reading every possible one. */
function tableOf(codePage: number): ReadonlyMap<string, readonly number[]> {
  const known = tables.get(codePage)
  if (known) return known
  const table = new Map<string, readonly number[]>()
  const enter = (text: string, bytes: readonly number[]): void => {
    const isOne = text.length > 0 && [...text].length === 1 && !text.includes('\ufffd') && text > '\x7f'
    if (isOne && !table.has(text)) table.set(text, bytes)
  }
  const LINE_END = 10
  const codes: number[][] = Array.from({ length: 128 }, (_, i) => [i + 128])
  if (DOUBLE.has(codePage)) {
    for (let lead = 0x81; lead < 0xff; lead++) for (let trail = 0x40; trail < 0xff; trail++) codes.push([lead, trail])
  }
  const texts = decodeText(Uint8Array.from(codes.flatMap(code => [...code, LINE_END])), codePage).split('\n')
  // A first byte without its second one takes the line end along, so such pages are read in two parts.
  if (texts.length === codes.length + 1) for (const [i, code] of codes.entries()) enter(texts[i]!, code)
  else for (const code of codes) enter(decodeText(Uint8Array.from(code), codePage), code)
  tables.set(codePage, table)
  return table
}

const isAscii = (text: string): boolean => !/[^\0-\x7f]/.test(text)

/** Whether the code page has every character of the text. */
export function carries(codePage: number, text: string): boolean {
  if (isAscii(text)) return true
  const table = tableOf(codePage)
  return [...new Set(text)].every(c => c <= '\x7f' || table.has(c))
}

/** The first code page that carries the text: one of the preferred ones, if possible; null when none does. */
export const codePageFor = (text: string, preferred: readonly number[]): number | null =>
  [...preferred, ...ALL].find(codePage => carries(codePage, text)) ?? null

/** The bytes of a text; "?" stands for characters that the code page lacks. */
export function encodeText(text: string, codePage: number = WESTERN): Uint8Array {
  if (isAscii(text)) return Uint8Array.from(text, c => c.charCodeAt(0))
  const table = tableOf(codePage)
  const bytes: number[] = []
  for (const c of text) {
    if (c <= '\x7f') bytes.push(c.charCodeAt(0))
    else bytes.push(...(table.get(c) ?? [63]))
  }
  return Uint8Array.from(bytes)
}
