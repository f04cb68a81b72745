// Colours beyond the 56 of the format. Newer programs add them behind the cell formats, together with the theme that
// they may refer to. They count only while the formats are the ones that they were written for.

import { xmlText } from '../../core/platform.ts'
import { applyTint } from '../../styles/themes.ts'
import type { BorderSide } from '../../types.ts'
import { type ReadTheme, readTheme } from '../package/theme.ts'
import { readZip } from '../package/zip.ts'
import type { Fields } from './records.ts'

/** The colours of a cell format that differ from those of the palette. */
export interface ExactColors {
  text?: string
  front?: string
  back?: string
  borders: { [side in BorderSide]?: string }
}

type Part = 'text' | 'front' | 'back' | BorderSide | 'diagonal'
const PARTS: ReadonlyMap<number, Part> = new Map([
  [4, 'front'],
  [5, 'back'],
  [7, 't'],
  [8, 'b'],
  [9, 'l'],
  [10, 'r'],
  [11, 'diagonal'],
  [13, 'text'],
])

const RGB = 2
const THEMED = 3

function readColor(fields: Fields, { colors }: ReadTheme): string | undefined {
  const kind = fields.u16()
  const tint = fields.i16() / 0x7fff
  const hex = kind === RGB ? fields.take(3).toHex() : kind === THEMED ? colors[fields.u32()] : undefined
  return hex && `#${applyTint(hex, tint).toLowerCase()}`
}

/** The colours of one record, and the number of the cell format that they belong to. */
export function readExactColors(fields: Fields, theme: ReadTheme): { format: number; colors: ExactColors } {
  const format = fields.skip(14).u16()
  const colors: ExactColors = { borders: {} }
  for (let count = fields.skip(2).u16(); count > 0 && fields.left >= 4; count--) {
    const part = PARTS.get(fields.u16())
    const body = fields.piece(fields.u16() - 4)
    const color = part && readColor(body, theme)
    if (!color) continue
    if (part === 'text' || part === 'front' || part === 'back') colors[part] = color
    else if (part === 'diagonal') Object.assign(colors.borders, { dd: color, du: color })
    else colors.borders[part] = color
  }
  return { format, colors }
}

const SUMS = Uint16Array.from({ length: 256 }, (_, i) => {
  let sum = i << 24
  for (let bit = 0; bit < 8; bit++) sum = (sum << 1) ^ (sum < 0 ? 0xaf : 0)
  return sum
})

/** The check value of all cell formats, as files have it. */
export function checksumOf(formats: readonly Uint8Array[]): number {
  let sum = 0
  for (const format of formats) for (const byte of format) sum = (sum << 8) ^ SUMS[(sum >>> 24) ^ byte]!
  return sum >>> 0
}

/** The colours of the theme that a file means when it has none of its own. */
const OFFICE_2007 = 'FFFFFF 000000 EEECE1 1F497D 4F81BD C0504D 9BBB59 8064A2 4BACC6 F79646 0000FF 800080'.split(' ')

/** The theme of a file: a small package inside the workbook. */
export async function readOwnTheme(bytes: Uint8Array): Promise<ReadTheme> {
  try {
    const parts = bytes.length > 0 ? await readZip(bytes) : new Map<string, Uint8Array>()
    const part = [...parts].find(([name]) => /theme\d*\.xml$/i.test(name))
    if (part) return readTheme(xmlText(part[1]))
  } catch {
    // A damaged theme is none.
  }
  return { ...readTheme(null), colors: OFFICE_2007 }
}
