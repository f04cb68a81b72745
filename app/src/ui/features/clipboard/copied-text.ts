// Cells as other programs take them from the clipboard: tab-separated text, and a table with its formats.
import { numToText } from '../../../engine/core/index.ts'
import { areaOf } from '../../../engine/core/rects.ts'
import { inQuotes } from '../../../engine/core/texts.ts'
import type { Rect, Style } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { displayOf } from '../../sheet/grid/display.ts'
import { esc } from '../../widgets/index.ts'

/** Of larger areas every row ends at its last value, and the text at its last row. */
const LARGE = 2_000_000

/** The last column of each row that is written, by row. */
function* rowEnds(sheet: Sheet, area: Rect): Generator<readonly [r: number, last: number]> {
  const { r1, c1, r2, c2 } = area
  if (areaOf(area) <= LARGE) {
    for (let r = r1; r <= r2; r++) if (!sheet.isRowFiltered(r)) yield [r, c2]
    return
  }
  const ends = new Map<number, number>()
  let lastRow = r1 - 1
  sheet.eachValue(area, (_value, r, c) => {
    ends.set(r, Math.max(c, ends.get(r) ?? c1))
    lastRow = Math.max(lastRow, r)
    return undefined
  })
  for (let r = r1; r <= lastRow; r++) if (!sheet.isRowFiltered(r)) yield [r, ends.get(r) ?? c1]
}

/** What a cell shows, but with all digits of a number that has no format. */
function textOf(sheet: Sheet, r: number, c: number, style: Style): string {
  const shown = displayOf(sheet, r, c, style)
  if (!shown) return ''
  return typeof shown.value === 'number' && shown.fmt === 'General' ? numToText(shown.value) : shown.text
}

const field = (text: string): string => (/[\t\n"]/.test(text) ? inQuotes(text) : text)

/** Alignments that other programs know by the same name. */
const ALIGNMENTS: ReadonlySet<string | undefined> = new Set(['left', 'center', 'right', 'justify'])

/** A font's name without signs by which it could reach for something else: it may come from any file. */
const fontName = (font: string): string => font.replace(/[^\p{L}\p{M}\p{N} _-]/gu, '')

function cssOf({ bold, italic, color, fill, hAlign, font = 'Calibri', size = 11 }: Style): string {
  return [
    bold && 'font-weight:bold',
    italic && 'font-style:italic',
    color && `color:${color}`,
    fill && `background:${fill}`,
    ALIGNMENTS.has(hAlign) && `text-align:${hAlign}`,
    `font-family:${fontName(font)}`,
    `font-size:${size}pt`,
  ]
    .filter(Boolean)
    .join(';')
}

/** Cells of larger areas go without formats, which would take many times the room of their text. */
const MOST_FORMATTED = 300_000

/** Other spreadsheets would go on in the next row after a line break. */
const ONE_CELL = '<style>br{mso-data-placement:same-cell}</style>'

/** The displayed values of a rectangle; rows that a filter hides are left out. */
export function copiedText(sheet: Sheet, area: Rect): { text: string; html: string } {
  const hasHtml = areaOf(area) <= MOST_FORMATTED
  const lines: string[] = []
  const rows: string[] = []
  const attributes = new Map<Style, string>()
  for (const [r, last] of rowEnds(sheet, area)) {
    const fields: string[] = []
    let cells = ''
    for (let c = area.c1; c <= last; c++) {
      const style = sheet.getStyle(r, c)
      const text = textOf(sheet, r, c, style)
      fields.push(field(text))
      if (!hasHtml) continue
      let css = attributes.get(style)
      if (css === undefined) {
        css = esc(cssOf(style))
        attributes.set(style, css)
      }
      cells += `<td style="${css}">${esc(text).replaceAll('\n', '<br>')}</td>`
    }
    lines.push(`${fields.join('\t')}\r\n`)
    if (hasHtml) rows.push(`<tr>${cells}</tr>`)
  }
  const html = hasHtml ? `${ONE_CELL}<table style="border-collapse:collapse">${rows.join('')}</table>` : ''
  return { text: lines.join(''), html }
}
