// How wide the digits of fonts are. Files and people count the widths of columns in digits of the workbook's standard
// font, and the engine must know them where no text can be measured.

/** Widths of the widest digit as parts of the font's height, by families in small letters. */
const WIDTHS: ReadonlyMap<string, number> = new Map(
  (
    [
      [0.456, 'arial narrow, liberation sans narrow'],
      [0.469, 'garamond'],
      [0.5, 'times, times new roman, liberation serif, palatino linotype, book antiqua, gill sans mt'],
      // Their digits are painted as pictures of whole pixels.
      [0.515, 'ms gothic, ms pgothic, ms mincho, ms pmincho, ＭＳ ゴシック, ＭＳ Ｐゴシック, ＭＳ 明朝, ＭＳ Ｐ明朝'],
      [0.515, 'simsun, nsimsun, 宋体, 新宋体, pmingliu, mingliu, 新細明體, 細明體, gulim, 굴림, dotum, 돋움'],
      [0.524, 'trebuchet ms'],
      [0.539, 'segoe ui, microsoft yahei, 微软雅黑'],
      [0.546, 'tahoma'],
      [0.55, 'consolas, malgun gothic, 맑은 고딕'],
      [0.554, 'cambria, caladea, century gothic'],
      [0.556, 'arial, helvetica, helvetica neue, liberation sans, ms sans serif, century schoolbook'],
      [0.556, 'yu gothic, 游ゴシック'],
      [0.562, 'aptos, roboto'],
      [0.572, 'open sans, noto sans'],
      [0.6, 'courier, courier new, liberation mono, lucida console, menlo, monaco'],
      [0.61, 'comic sans ms'],
      [0.614, 'georgia'],
      [0.636, 'verdana, dejavu sans'],
      [0.667, 'arial black'],
    ] as const
  ).flatMap(([width, families]) => families.split(', ').map((family): [string, number] => [family, width])),
)

/** That of Calibri, which stands in for unknown fonts. */
const USUAL_WIDTH = 0.507

/** Pixels of the widest digit in a font of this size in points, as whole as columns are counted: 7 in Calibri 11. */
export function digitWidth(family: string, size: number): number {
  const width = WIDTHS.get(family.trim().toLowerCase()) ?? USUAL_WIDTH
  return Math.max(1, Math.round((size * 96 * width) / 72))
}

/** Pixels of a column in which this many digits fit, as programs have them where no width was set. */
export const standardWidth = (digits: number, digit: number): number => Math.round((digits + 0.43) * digit + 5)
