// What a text file leaves out of a workbook: it holds what the cells of one sheet show, and no more.
import { KC, KR, parseInput, toStr } from '../../core/index.ts'
import { formatValue, TEXT_FORMAT } from '../../format/index.ts'
import type { Style } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { pageSetupOf } from '../../workbook/page-setup.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'

const hasDrawings = ({ charts, objects, sparklines, background }: Sheet): boolean =>
  charts.length + objects.length + sparklines.length > 0 || Boolean(background)

/** Whether what a number shows reads back as another one, or in another format. */
function hasOwnFormat({ typed, value }: Cell, numFmt = 'General'): boolean {
  if (numFmt === 'General' || numFmt === TEXT_FORMAT || typeof value !== 'number') return false
  const isBack = (text: string): boolean => {
    const read = parseInput(text)
    return read.value === value && read.fmt === numFmt
  }
  return !(typed !== null && isBack(typed)) && !isBack(formatValue(value, numFmt).text)
}

/** Whether a style has more than a number format, the wrapping of typed lines and the font that all cells have. */
function hasLook({ numFmt: _, wrap: __, font, size, ...look }: Style, all: Style = {}): boolean {
  return Object.keys(look).length > 0 || font !== all.font || size !== all.size
}

/** Whether cells look like someone's own work. The formats that come with typing and reading are in the text, too. */
function hasFormats(sheet: Sheet): boolean {
  const { allStyle = {}, colStyles, rowStyles, merges, condFormats, tables } = sheet
  if (merges.length + condFormats.length + tables.length > 0 || hasLook(allStyle, allStyle)) return true
  if ([...colStyles.values(), ...rowStyles.values()].some(style => hasLook(style, allStyle))) return true
  const looks = new Map<Style, boolean>()
  for (const cell of sheet.cells.values()) {
    const { style, formula } = cell
    if (!style) continue
    if (!looks.has(style)) looks.set(style, hasLook(style, allStyle))
    if (looks.get(style) || (!formula && hasOwnFormat(cell, style.numFmt))) return true
  }
  return false
}

/** Whether a cell leads somewhere that its text doesn't name. */
function hasLinks(sheet: Sheet): boolean {
  for (const [key, link] of sheet.links) {
    const value = sheet.getValue(KR(key), KC(key))
    if (value === null || !link.endsWith(String(toStr(value)).trim())) return true
  }
  return false
}

const hasSettings = (sheet: Sheet): boolean =>
  [...sheet.wb.names.values()].some(({ hidden }) => !hidden) ||
  sheet.comments.size + sheet.validations.length + sheet.pivots.length + sheet.scenarios.length > 0 ||
  JSON.stringify(pageSetupOf(sheet)) !== JSON.stringify(pageSetupOf({ pageSetup: null })) ||
  sheet.protection !== null

/** How many formulas a sheet has. */
export function countFormulas(sheet: Sheet): number {
  let count = 0
  for (const { formula } of sheet.cells.values()) if (formula) count++
  return count
}

/**
 * What is lost when only a text file of a sheet is left of a workbook, one phrase each. `formulas` is how many of them
 * the file holds as such, because it had them already.
 */
export function textLosses(wb: Workbook, sheet: Sheet, formulas = 0): string[] {
  const others = wb.sheets.filter(other => other !== sheet && (other.cells.size > 0 || hasDrawings(other)))
  const [other] = others
  const losses: readonly [isLost: boolean, what: string][] = [
    [others.length === 1, `The sheet "${other?.name}"`],
    [others.length > 1, `${others.length} other sheets: the file holds only "${sheet.name}"`],
    [countFormulas(sheet) > formulas, 'Formulas: the file holds their results'],
    [hasFormats(sheet), 'Formats: numbers are saved as they show'],
    [hasLinks(sheet), 'Links: the file holds their texts'],
    [hasDrawings(sheet), 'Charts, pictures and other drawings'],
    [hasSettings(sheet), 'Notes, names, rules for entries, page setup and protection'],
    [wb.vba !== null && wb.vba.modules.some(({ code }) => code.trim() !== ''), 'Macros'],
    [wb.queries.length > 0 || wb.model !== null, 'Queries and the data model'],
  ]
  return losses.flatMap(([isLost, what]) => (isLost ? [what] : []))
}
