// New workbooks, as the user wants them.
import { usualStyle } from '../../../engine/workbook/sheets.ts'
import { Workbook } from '../../../engine/workbook/workbook.ts'
import { fontPixels, LINE_HEIGHT } from '../../sheet/grid/fonts.ts'
import { DEFAULT_OPTIONS, type Options } from '../../window/options.ts'

/** Whether new workbooks differ from those that the program makes by itself. */
export const hasOwnBlank = ({ fontName, fontSize, sheetsInNew }: Options): boolean =>
  fontName !== DEFAULT_OPTIONS.fontName || fontSize !== DEFAULT_OPTIONS.fontSize || sheetsInNew > 1

/** A blank workbook with as many sheets as the user wants, in the font that the user has chosen. */
export function blankWorkbook(options: Options): Workbook {
  const wb = new Workbook()
  while (wb.sheets.length < options.sheetsInNew) wb.addSheet()
  const { fontName: font, fontSize: size } = options
  if (font === DEFAULT_OPTIONS.fontName && size === DEFAULT_OPTIONS.fontSize) return wb
  wb.ownFont = {
    ...(font !== DEFAULT_OPTIONS.fontName && { font }),
    ...(size !== DEFAULT_OPTIONS.fontSize && { size }),
  }
  for (const sheet of wb.sheets) {
    sheet.allStyle = usualStyle(wb)
    sheet.defaultRowH = Math.max(sheet.defaultRowH, Math.ceil(fontPixels({ size }, 1) * LINE_HEIGHT) + 2)
  }
  return wb
}
