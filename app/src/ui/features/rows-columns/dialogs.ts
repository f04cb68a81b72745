// The small dialogs about cells, rows and columns: how to insert and delete, and which size in characters and
// points.
import { listAt } from '../../../engine/edit/lists/list.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { Dialogs, radio, sizeIn, stack } from '../../widgets/dialogs.ts'
import { runNamed } from '../../window/lasting.ts'
import { settingOf } from '../../window/undo/index.ts'

/** Widths are told in characters of 7 pixels and a margin, heights in points. */
const charactersOf = (pixels: number): number => (pixels - 5) / 7
const pixelsOfCharacters = (characters: number): number => Math.round(characters * 7 + 5)
const pointsOf = (pixels: number): number => pixels * 0.75
const pixelsOfPoints = (points: number): number => Math.round(points / 0.75)

const shortly = (size: number): string => String(Math.round(size * 100) / 100)

/** Asks for a size; null when cancelled, NaN when the answer begins with no number and may do so. */
async function askSize(
  dialogs: Dialogs,
  title: string,
  label: string,
  now: number,
  options: { width?: number; most?: number; complaint?: string } = {},
): Promise<number | null> {
  const { width = 280, most = Number.POSITIVE_INFINITY, complaint } = options
  const isFitting = (answer: string): boolean => sizeIn(answer) >= 0 && sizeIn(answer) <= most
  const check = (answer: string): string | null => (complaint && !isFitting(answer) ? complaint : null)
  const answer = await dialogs.prompt(title, label, shortly(now), { width, check })
  return answer === null ? null : sizeIn(answer)
}

/** One thing to do with the selected cells, and how the dialog calls it. */
type Choice = readonly [label: string, run: (app: App) => void]

/** Asks which of some things to do and does it; one of them is chosen at first. */
async function askWhich(dialogs: Dialogs, title: string, choices: readonly Choice[], first: number): Promise<void> {
  const options = choices.map(([label], i) => radio('whichCells', label, i === first, String(i)))
  // Arrow keys choose at once.
  for (const [, button] of options) button.autofocus = button.checked
  const body = stack(options.map(([label]) => label))
  if (!(await dialogs.form(title, body, { width: 260 }))) return
  choices[options.findIndex(([, button]) => button.checked)]?.[1](dialogs.app)
}

type Lines = `${'insert' | 'delete'}${'' | 'Table'}${'Rows' | 'Cols'}`

/** Inserts or deletes whole rows or columns, under a cover where that lasts. */
const lines =
  (name: Extract<Lines, keyof App>) =>
  (app: App): void =>
    runNamed(app, name, () => app[name]())
const shift =
  (direction: 'down' | 'right', insert: boolean) =>
  (app: App): void =>
    runNamed(app, 'shiftCells', () => app.shiftCells(app.clipRange(app.range), direction, insert))

const INSERT: readonly Choice[] = [
  ['Shift cells right', shift('right', true)],
  ['Shift cells down', shift('down', true)],
  ['Entire row', lines('insertRows')],
  ['Entire column', lines('insertCols')],
]
const DELETE: readonly Choice[] = [
  ['Shift cells left', shift('right', false)],
  ['Shift cells up', shift('down', false)],
  ['Entire row', lines('deleteRows')],
  ['Entire column', lines('deleteCols')],
]
/** In a table records stay whole. */
const INSERT_IN_TABLE: readonly Choice[] = [
  ['Table row', lines('insertTableRows')],
  ['Table column', lines('insertTableCols')],
  ...INSERT.slice(2),
]
const DELETE_IN_TABLE: readonly Choice[] = [
  ['Table row', lines('deleteTableRows')],
  ['Table column', lines('deleteTableCols')],
  ...DELETE.slice(2),
]

/**
 * The place of what is chosen at first: whole rows where moved cells would tear records apart that a filter or a folded
 * group hides, which nobody would see.
 */
function usualChoice({ sheet, range, sel }: App): number {
  const list = listAt(sheet, sel.active.r, sel.active.c)
  const isPart = list !== null && (range.c1 > list.c1 || range.c2 < list.c2)
  return isPart && unseenRows(sheet).hasAny(list.r1, list.r2) ? 2 : 1
}

const operations = {
  /** Inserts what is selected as whole rows or columns; for other ranges asks how. */
  async insertCells(this: Dialogs): Promise<void> {
    const { app } = this
    if (app.isWholeRow(app.range)) lines('insertRows')(app)
    else if (app.isWholeCol(app.range)) lines('insertCols')(app)
    else if (app.isInRecords()) await askWhich(this, 'Insert', INSERT_IN_TABLE, 0)
    else await askWhich(this, 'Insert', INSERT, usualChoice(app))
  },
  async deleteCells(this: Dialogs): Promise<void> {
    const { app } = this
    if (app.isWholeRow(app.range)) lines('deleteRows')(app)
    else if (app.isWholeCol(app.range)) lines('deleteCols')(app)
    else if (app.isInRecords()) await askWhich(this, 'Delete', DELETE_IN_TABLE, 0)
    else await askWhich(this, 'Delete', DELETE, usualChoice(app))
  },

  async rowHeight(this: Dialogs): Promise<void> {
    const { app } = this
    if (app.refusesChange(settingOf(app.sheet, 'formatRows'))) return
    const now = pointsOf(app.sheet.rowHeight(app.sel.active.r))
    const limits = { most: 409, complaint: 'Row height must be between 0 and 409.' }
    const points = await askSize(this, 'Row Height', 'Row height (points):', now, limits)
    if (points !== null) app.rowHeightSet(pixelsOfPoints(points))
  },
  async colWidth(this: Dialogs): Promise<void> {
    const { app } = this
    if (app.refusesChange(settingOf(app.sheet, 'formatCols'))) return
    const now = Math.max(0, charactersOf(app.sheet.ownColWidth(app.sel.active.c)))
    const limits = { most: 255, complaint: 'Column width must be between 0 and 255 characters.' }
    const characters = await askSize(this, 'Column Width', 'Column width (characters):', now, limits)
    if (characters !== null) app.colWidthSet(characters === 0 ? 0 : pixelsOfCharacters(characters))
  },
  /** Asks for the width of all columns that have none of their own. */
  async defaultWidth(this: Dialogs): Promise<void> {
    const { app } = this
    if (app.refusesChange(settingOf(app.sheet, 'formatCols'))) return
    const now = charactersOf(app.sheet.defaultColW)
    const characters = await askSize(this, 'Standard Width', 'Standard column width (characters):', now, { width: 300 })
    if (characters === null || !(characters > 0 && characters <= 255)) return
    const resize = (): void => {
      const { sheet } = app
      const change = (): void => {
        sheet.defaultColW = pixelsOfCharacters(characters)
      }
      app.act('Standard Width', settingOf(sheet, 'formatCols'), change, resize)
    }
    resize()
  },
}
type CellDialogs = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends CellDialogs {}
}

export function installCellDialogs(): void {
  extend(Dialogs, operations)
}
