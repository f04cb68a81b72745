// Texts that packages can't hold whole. People hear of them when they paste one, and are asked before one is cut.
import { addr } from '../../../engine/core/index.ts'
import { cellsWithLongTexts, LONGEST_HEADING, LONGEST_TEXT, longHeadings } from '../../../engine/files/long-texts.ts'
import { sheetPrefix } from '../../../engine/parser/index.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { listed } from './formats.ts'
import { fileNameOf } from './paths.ts'

const PACKAGE = /\.xls[xm]$/i
const MOST = LONGEST_TEXT.toLocaleString('en-US')

/** Cells whose texts may be cut, with those texts. */
const accepted = new WeakMap<Workbook, Map<Cell, string>>()

const textOf = ({ value }: Cell): string => String(value)

/** The cells whose texts a file would cut, without those of which the user knows. */
function cellsToCut({ wb }: App, path: string): Cell[] {
  if (!PACKAGE.test(path)) return []
  const known = accepted.get(wb)
  return cellsWithLongTexts(wb).filter(cell => known?.get(cell) !== textOf(cell))
}

const describe = (cell: Cell): string => {
  return `${sheetPrefix(cell.sheet.name)}${addr(cell.r, cell.c)} has ${textOf(cell).length.toLocaleString('en-US')} characters.`
}

/** Says why a file can't be written without asking; null when it can. */
export function longTextsIn(app: App, path: string): string | null {
  const [heading] = PACKAGE.test(path) ? longHeadings(app.wb) : []
  if (heading) return `${describe(heading)} "${fileNameOf(path)}" holds ${LONGEST_HEADING} in the heading of a table.`
  const [first] = cellsToCut(app, path)
  return first ? `${describe(first)} "${fileNameOf(path)}" would keep ${MOST} of them.` : null
}

/** Asks whether texts are cut; gives the path to write to, which is another one for a format that holds them. */
async function askToCut({ api, dialogs }: App, path: string, question: string): Promise<string | null> {
  const answer = await dialogs.choice(question, ['Save as Quintabel', 'Cut and Save', 'Cancel'])
  if (answer === 'Cut and Save') return path
  if (answer !== 'Save as Quintabel') return null
  const other = path.replace(PACKAGE, '.quinta')
  const isThere = await api.exists(other)
  return isThere && !(await dialogs.confirm(`"${fileNameOf(other)}" already exists. Replace it?`)) ? null : other
}

/** Room for the number behind a heading that is there twice. */
const KEPT_OF_HEADING = LONGEST_HEADING - 5

/** Shortens headings in the document itself, where formulas follow; false when they are protected. */
const cutHeadings = (app: App, headings: readonly Cell[]): boolean =>
  app.act('Shorten Headings', WORKBOOK, () => {
    for (const { sheet, r, c, input } of headings) app.wb.setInput(sheet, r, c, input!.slice(0, KEPT_OF_HEADING))
    return true
  }) === true

/** Asks before texts are cut: gives the path to write to, or null when the document isn't written. */
export async function askAboutLongTexts(app: App, path: string): Promise<string | null> {
  const headings = PACKAGE.test(path) ? longHeadings(app.wb) : []
  if (headings.length > 0) {
    const question = `"${fileNameOf(path)}" can hold ${LONGEST_HEADING} characters in the heading of a table's column. These are longer:\n\n${listed(headings.map(describe))}`
    const target = await askToCut(app, path, question)
    if (target !== path) return target
    if (!cutHeadings(app, headings)) return null
  }
  const cells = cellsToCut(app, path)
  if (cells.length === 0) return path
  const { wb } = app
  const texts = cells.length === 1 ? 'This text' : 'These texts'
  const question = `"${fileNameOf(path)}" can hold ${MOST} characters in a cell. ${texts} would lose the rest:\n\n${listed(cells.map(describe))}`
  const target = await askToCut(app, path, question)
  if (target === path)
    accepted.set(wb, new Map([...(accepted.get(wb) ?? []), ...cells.map(cell => [cell, textOf(cell)] as const)]))
  return target
}

/** Says of a text that was just pasted that packages can't hold it, unless the document is no package anyway. */
export function tellLongTexts({ filePath }: App, records: readonly (readonly string[])[]): void {
  if (filePath !== null && !PACKAGE.test(filePath)) return
  const long = records.flatMap(record => record.find(({ length }) => length > LONGEST_TEXT) ?? [])[0]
  if (long === undefined) return
  const length = long.length.toLocaleString('en-US')
  toast(`This text has ${length} characters. In .xlsx files a cell keeps ${MOST}: save as .quinta to keep all.`, 8000)
}
