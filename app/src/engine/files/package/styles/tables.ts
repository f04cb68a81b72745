// Tables that reading and writing of the styles part share.
import { COMMA, COMMA_WHOLE, CURRENCY, CURRENCY_WHOLE } from '../../../styles/accounting.ts'
import { CELL_COLOR_KEYS, type ColorRole, DEFAULT_THEME as OFFICE } from '../../../styles/themes.ts'
import type { Style } from '../../../types.ts'
import type { KeptStyles } from '../../../workbook/kept.ts'
import type { NamedStyle, RuleStyle } from '../../../workbook/records.ts'

/** Points of a text whose style names no size, in every workbook. */
export const DEFAULT_SIZE = 11
/** Number formats of the workbook's own are numbered from here on. */
export const FIRST_CUSTOM_FORMAT = 164

/** The styles part, read. */
export interface StyleTables {
  /** Number formats by their numbers. */
  formats: ReadonlyMap<number, string>
  /** Per cell format; null for one that formats nothing. */
  xfs: (Style | null)[]
  /** Per differential format of conditional formats and filters: only what such a format may change. */
  dxfs: RuleStyle[]
  /** The text of a differential format; undefined for none. */
  dxfText(id: number): string | undefined
  /** The tables of the file, to write them back. */
  keep(): Omit<KeptStyles, 'said'> | undefined
  /** The colours in front of their patterns, where filters may keep a cell's colour. */
  dxfFronts: (string | null)[]
  /** The font of cells that name none. */
  defaultFont: { name: string; size: number }
  /** Pixels of a digit in the font of the Normal style, in which the file counts the widths of columns. */
  digit: number
  namedStyles: NamedStyle[]
}

/** Theme colours in the order that theme indexes of the file count, light before dark. Six digits without "#". */
export const DEFAULT_THEME: readonly (readonly [role: ColorRole, color: string])[] = CELL_COLOR_KEYS.map(role => [
  role,
  OFFICE.colors[role],
])

const BASIC = '000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF'
/** The default palette of indexed colours. */
export const INDEXED: readonly string[] = [
  BASIC,
  BASIC,
  '800000 008000 000080 808000 800080 008080 C0C0C0 808080',
  '9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF',
  '000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF',
  '00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99',
  '3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696',
  '003366 339966 003300 333300 993300 993366 333399 333333',
].flatMap(row => row.split(' '))

/** Number formats that packages name by their number alone. */
export const BUILTIN_NUMFMT: ReadonlyMap<number, string> = new Map([
  [0, 'General'],
  [1, '0'],
  [2, '0.00'],
  [3, '#,##0'],
  [4, '#,##0.00'],
  [5, '$#,##0_);($#,##0)'],
  [6, '$#,##0_);[Red]($#,##0)'],
  [7, '$#,##0.00_);($#,##0.00)'],
  [8, '$#,##0.00_);[Red]($#,##0.00)'],
  [9, '0%'],
  [10, '0.00%'],
  [11, '0.00E+00'],
  [12, '# ?/?'],
  [13, '# ??/??'],
  [14, 'm/d/yyyy'],
  [15, 'd-mmm-yy'],
  [16, 'd-mmm'],
  [17, 'mmm-yy'],
  [18, 'h:mm AM/PM'],
  [19, 'h:mm:ss AM/PM'],
  [20, 'h:mm'],
  [21, 'h:mm:ss'],
  [22, 'm/d/yyyy h:mm'],
  [37, '#,##0_);(#,##0)'],
  [38, '#,##0_);[Red](#,##0)'],
  [39, '#,##0.00_);(#,##0.00)'],
  [40, '#,##0.00_);[Red](#,##0.00)'],
  [41, COMMA_WHOLE],
  [42, CURRENCY_WHOLE],
  [43, COMMA],
  [44, CURRENCY],
  [45, 'mm:ss'],
  [46, '[h]:mm:ss'],
  [47, 'mm:ss.0'],
  [48, '##0.0E+0'],
  [49, '@'],
])
export const NUMFMT_ID: ReadonlyMap<string, number> = new Map([...BUILTIN_NUMFMT].map(([id, code]) => [code, id]))

/**
 * Dates and times that East Asian programs name by number, each in the order of its language: shown in the usual order,
 * they are dates at least.
 */
export const LOCAL_NUMFMT: ReadonlyMap<number, string> = new Map([
  ...[27, 28, 29, 30, 31, 36, 50, 51, 52, 53, 54, 55, 56, 57, 58].map(id => [id, 'm/d/yyyy'] as const),
  [32, 'h:mm'],
  [33, 'h:mm:ss'],
])
