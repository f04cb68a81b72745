// The macro lines for each command, by what its step in the Undo list is called. Commands without a row are
// described by what they changed.

import { TOOLS } from '../../../../engine/analysis/toolpak/index.ts'
import { isWholeCol, numbersFrom } from '../../../../engine/core/index.ts'
import { WHOLE_SHEET } from '../../../../engine/core/rects.ts'
import { hasProtectionPassword } from '../../../../engine/encryption/protection.ts'
import { toR1C1 } from '../../../../engine/parser/r1c1.ts'
import { styleNamed } from '../../../../engine/styles/cell-styles.ts'
import { currentRegion } from '../../../../engine/workbook/region.ts'
import { internStyle } from '../../../../engine/workbook/style.ts'
import { contentLines } from './contents.ts'
import { firstAbove } from './entries.ts'
import { formatLines } from './formats.ts'
import {
  clearFilterLines,
  duplicateLines,
  filterLines,
  lessThan,
  newTableLines,
  recordContentLines,
  sortLines,
  tableLines,
  tablePartLines,
} from './lists.ts'
import { pageSetupLines, printAreaLines } from './page.ts'
import { clearRuleLines, conditionalLines, validationLines } from './rules.ts'
import { isFixed, sheetNamed } from './script.ts'
import {
  fittingLines,
  freezeLines,
  groupLines,
  heightLines,
  hidingLines,
  linkLines,
  nameLines,
  noteLines,
  placedSheetLines,
  renameLines,
  tabLines,
  widthLines,
} from './sheets.ts'
import { hidesRows, type RecordedStep } from './step.ts'
import { addressesOf, textLiteral, trueOrFalse } from './writing.ts'

/** The lines for a step; null when it is not what its name says, and what changed must tell. */
type Lines = (step: RecordedStep) => readonly string[] | null

const says =
  (...lines: readonly string[]): Lines =>
  () =>
    lines
/** Does something to the selected cells, except for those that a filter hides. */
const toShown =
  (member: string): Lines =>
  step => [`${step.shown}.${member}`]
/** Does something to the range that was selected last. */
const toCurrent =
  (member: string): Lines =>
  step => [`${step.current}.${member}`]

// ---- clearing, inserting, deleting ----

function clearLines(step: RecordedStep): string[] {
  // Dragging the fill handle back empties cells that are not all that is selected.
  const cells = step.asked.get('fillDrag') ? step.cells(...step.rects) : step.shown
  const hadLinks = step.changes('links')
  return [`${cells}.ClearContents`, ...(hadLinks ? [`${cells}.Hyperlinks.Delete`] : [])]
}

/** New rows look like the one above, except for those below headings. */
function insertRowLines({ at, sheet, current }: RecordedStep): string[] {
  const { r1, r2 } = at.ranges.at(-1)!
  const columns = numbersFrom(0, sheet.usedBounds().c2)
  const looksLike = (r: number): boolean => columns.every(c => sheet.getStyle(r, c) === sheet.getStyle(r1, c))
  const isLikeBelow = r1 > 0 && !looksLike(r1 - 1) && looksLike(r2 + 1)
  const origin = isLikeBelow ? 'xlFormatFromRightOrBelow' : 'xlFormatFromLeftOrAbove'
  return [`${current}.EntireRow.Insert Shift:=xlDown, CopyOrigin:=${origin}`]
}

const shiftLines =
  (insert: boolean): Lines =>
  step => {
    const [area, direction = 'down'] = step.asked.get('shiftCells') ?? []
    const goesDown = direction === 'down'
    const isSelected = !area || addressesOf([area]) === addressesOf(step.at.ranges)
    const cells = isSelected ? 'Selection' : step.cells(area)
    if (!insert) return [`${cells}.Delete Shift:=${goesDown ? 'xlUp' : 'xlToLeft'}`]
    return [`${cells}.Insert Shift:=${goesDown ? 'xlDown' : 'xlToRight'}, CopyOrigin:=xlFormatFromLeftOrAbove`]
  }

// ---- copying and filling ----

const PASTES: { readonly [mode: string]: string } = {
  values: 'xlPasteValues',
  formats: 'xlPasteFormats',
  formulas: 'xlPasteFormulas',
  colWidths: 'xlPasteColumnWidths',
  valuesNumFmt: 'xlPasteValuesAndNumberFormats',
  formulasNumFmt: 'xlPasteFormulasAndNumberFormats',
  noBorders: 'xlPasteAllExceptBorders',
  notes: 'xlPasteComments',
  validation: 'xlPasteValidation',
  transpose: 'xlPasteAll',
}
const OPERATIONS = { add: 'Add', sub: 'Subtract', mul: 'Multiply', div: 'Divide' } as const

function pasteLines(step: RecordedStep): readonly string[] | null {
  const { app, asked, rects } = step
  if (step.scope.type === 'cells' && rects.length === 0) return null
  const [mode = 'all', { transpose = false, op, skipBlanks = false } = {}] = asked.get('paste') ?? []
  // What came from another program is not there the next time.
  if (app.pastedText || mode === 'link') return recordContentLines(step)
  if (mode === 'valuesSrcFmt') return pasteSpecial('xlPasteValues').concat(pasteSpecial('xlPasteFormats'))
  const kind = PASTES[mode]
  if (!kind && !transpose && !op && !skipBlanks) return ['ActiveSheet.Paste']
  return pasteSpecial(kind ?? 'xlPasteAll', op && OPERATIONS[op], skipBlanks, transpose || mode === 'transpose')
}
function pasteSpecial(kind: string, op?: string, skipBlanks = false, transpose = false): string[] {
  const operation = op ? `xlPasteSpecialOperation${op}` : 'xlNone'
  return [
    `Selection.PasteSpecial Paste:=${kind}, Operation:=${operation}, SkipBlanks:=${trueOrFalse(skipBlanks)}, Transpose:=${trueOrFalse(transpose)}`,
  ]
}

const FILLS = { down: 'Down', up: 'Up', right: 'Right', left: 'Left' } as const

function fillLines(step: RecordedStep): string[] {
  const direction = step.asked.get('fillDir')?.[0] ?? 'down'
  const chosen = step.at.ranges.at(-1)!
  const [target = chosen] = step.rects
  // Hidden rows at the beginning are no source: the cells say where that is.
  const isMoved = step.sheet.filteredRows.size > 0 && target.r1 !== chosen.r1
  return [`${isMoved ? step.cells(target) : step.current}.Fill${FILLS[direction]}`]
}

function dragLines(step: RecordedStep): string[] | null {
  const [source, , ctrl] = step.asked.get('fillDrag') ?? []
  const [target] = step.rects
  if (!source || !target) return null
  const cells = step.cells(source)
  if (step.asked.get('fillDownDoubleClick')) {
    // As far as the data beside it goes, the next time, too.
    const around = currentRegion(step.sheet, source.r1, source.c1)
    if (around && around.r2 >= target.r2) {
      const others = lessThan(`${cells}.CurrentRegion`, 'Rows', target.r1 - around.r1, around.r2 - target.r2)
      const filled = `${cells}.Resize(${others || `${cells}.CurrentRegion.Rows.Count`})`
      return [`${cells}.AutoFill Destination:=${filled}`, `${filled}.Select`]
    }
  }
  const type = ctrl ? ', Type:=xlFillSeries' : ''
  return [`${cells}.AutoFill Destination:=${step.cells(target)}${type}`]
}

function moveLines(step: RecordedStep): string[] | null {
  const [source, { r1, c1 } = { r1: 0, c1: 0 }, copy] = step.asked.get('moveRange') ?? []
  const target = step.cells({ r1, c1, r2: r1, c2: c1 })
  return source ? [`${step.cells(source)}.${copy ? 'Copy' : 'Cut'} Destination:=${target}`] : null
}

/** A function of the cells above its own: what stands before and behind the way to the first one. */
const OF_CELLS_ABOVE = /^(=\w+\((?:\d+,)?R\[)(-\d+)(\]C:R\[-1\]C\))$/

const BELOW_ALL = 'ActiveSheet.UsedRange.Rows(ActiveSheet.UsedRange.Rows.Count + 1).EntireRow'

/** A number of rows that is larger than that of the selected ones, or smaller. */
const selectedRows = (more: number): string =>
  `Selection.Rows.Count${more === 0 ? '' : more > 0 ? ` + ${more}` : ` - ${-more}`}`

/** Totals below cells whose end the data decide: next week's list is longer, and they come below that. */
const totalLines: Lines = ({ at, sheet, rects, relative }) => {
  const [selected, ...others] = at.ranges
  if (!selected || others.length > 0) return null
  const { r1, r2, c1 } = selected
  const totals = rects.flatMap(({ r1: r, c1: c }) => {
    const formula = toR1C1(String(sheet.getCell(r, c)?.input ?? ''), r, c)
    const [, before = '', way, behind] = OF_CELLS_ABOVE.exec(formula) ?? []
    return way ? [{ r, c, way: Number(way), write: (to: string) => `"${before}" & ${to} & "${behind}"` }] : []
  })
  if (totals.length < rects.length) return null
  if (isWholeCol(selected)) {
    if (totals.some(({ r }) => r < sheet.usedBounds().r2)) return null
    const lines = totals.map(
      ({ r, c, way, write }) => `    .Cells(1, ${c + 1}).FormulaR1C1 = ${write(`${r + way + 1} - .Row`)}`,
    )
    return [`With ${BELOW_ALL}`, ...lines, 'End With']
  }
  if (isFixed(at) || totals.some(({ r }) => r < r2)) return null
  // Totals in the selected cells themselves read what stands above those.
  if (totals.some(({ r, way }) => r + way < r1)) {
    if (r1 !== r2) return null
    const lines = totals.map(({ r, c, way, write }) => {
      const cell = `Selection.Cells(1, ${c - c1 + 1})`
      const first = relative ? firstAbove(sheet, { r, c }, r + way, cell) : `${r + way + 1}`
      return first === null ? null : `${cell}.FormulaR1C1 = ${write(`${first} - Selection.Row`)}`
    })
    return lines.includes(null) ? null : lines.filter(line => line !== null)
  }
  return totals.map(({ r, c, way, write }) => {
    const cell = `Selection.Cells(${selectedRows(r - r2)}, ${c - c1 + 1})`
    return `${cell}.FormulaR1C1 = ${write(`-(${selectedRows(-way - (r2 - r1 + 1))})`)}`
  })
}

// ---- replacing ----

/** The cells of a sheet without the rows that a filter hides: what is replaced by hand leaves those alone. */
const SHOWN_CELLS = 'Cells.SpecialCells(xlCellTypeVisible)'

function replaceLines(step: RecordedStep): string[] | null {
  const { app, asked, at } = step
  const [one] = asked.get('replaceOne') ?? []
  const [options] = one ? [one] : (asked.get('replaceAll') ?? [])
  if (!options) return null
  const { what, with: by = '', matchEntire, matchCase, within } = options
  const how = `What:=${textLiteral(what)}, Replacement:=${textLiteral(by)}, LookAt:=${matchEntire ? 'xlWhole' : 'xlPart'}, SearchOrder:=xlByRows, MatchCase:=${trueOrFalse(matchCase)}`
  if (one) return [`ActiveCell.Replace ${how}`]
  if (within === 'workbook') {
    return app.wb.sheets.map(({ name, filteredRows }) => {
      const cells = filteredRows.size > 0 ? SHOWN_CELLS : 'Cells'
      return `${sheetNamed(name)}.${cells}.Replace ${how}`
    })
  }
  const [first, ...others] = at.ranges
  const isBlock =
    others.length > 0 ||
    (first && (first.r1 < first.r2 || first.c1 < first.c2) && !step.sheet.mergeAt(first.r1, first.c1))
  const everywhere = hidesRows(step, WHOLE_SHEET) ? SHOWN_CELLS : 'Cells'
  return [`${isBlock ? step.shown : everywhere}.Replace ${how}`]
}

// ---- merging ----

const mergeLines: Lines = ({ asked, label, current }) => {
  const [kind] = asked.get('merge') ?? []
  if (kind === 'across') return [`${current}.Merge True`]
  const isCentered = label === 'Merge & Center' || kind === 'center'
  return [`${current}.Merge`, ...(isCentered ? [`${current}.HorizontalAlignment = xlCenter`] : [])]
}

// ---- sheets ----

const newSheetLines: Lines = ({ asked }) => {
  const [before] = asked.get('insertSheet') ?? []
  return [`Sheets.Add ${before ? 'Before' : 'After'}:=ActiveSheet`]
}

const deletedSheetLines: Lines = ({ app, step, at }) => {
  if (step.before.type !== 'workbook') return null
  const gone = step.before.book.sheets.filter(({ uid }) => !app.wb.sheetByUid(uid))
  return gone.map(({ uid, name }) => `${uid === at.uid ? 'ActiveSheet' : sheetNamed(name)}.Delete`)
}

const PERMISSIONS: readonly (readonly [field: string, name: string])[] = [
  ['formatCells', 'AllowFormattingCells'],
  ['formatCols', 'AllowFormattingColumns'],
  ['formatRows', 'AllowFormattingRows'],
  ['insertCols', 'AllowInsertingColumns'],
  ['insertRows', 'AllowInsertingRows'],
  ['insertLinks', 'AllowInsertingHyperlinks'],
  ['deleteCols', 'AllowDeletingColumns'],
  ['deleteRows', 'AllowDeletingRows'],
  ['sort', 'AllowSorting'],
  ['filter', 'AllowFiltering'],
  ['pivotTables', 'AllowUsingPivotTables'],
]
/** Passwords are nothing that code should tell. */
const protectLines: Lines = ({ sheet: { protection } }) => {
  if (!protection) return null
  const allowed = PERMISSIONS.filter(([field]) => protection[field] === true).map(([, name]) => `, ${name}:=True`)
  const what = `DrawingObjects:=${trueOrFalse(protection.editObjects !== true)}, Contents:=True, Scenarios:=True`
  const line = `ActiveSheet.Protect ${what}${allowed.join('')}`
  return hasProtectionPassword(protection) ? ["' The password of the sheet is not written here", line] : [line]
}

/** A named look; null for one that macros can't find by its name. */
const cellStyleLines: Lines = ({ app, asked, formatted }) => {
  const [style, name = ''] = asked.get('applyCellStyle') ?? []
  const isFound = name === 'Normal' || (style && internStyle(styleNamed(app.wb, name)) === internStyle(style))
  return isFound ? [`${formatted}.Style = ${textLiteral(name)}`] : null
}

/** Commands whose results depend on the day's data, and that macros have no words for. */
const unsaid: Lines = ({ label }) => [unsaidText(label)]
/** The comment for a command that a macro can't repeat. */
export const unsaidText = (label: string): string => `' ${label} (a macro can't repeat this command)`

const COMMANDS: ReadonlyMap<string, Lines> = new Map(
  Object.entries({
    Clear: clearLines,
    'Clear All': toShown('Clear'),
    'Clear Formats': toShown('ClearFormats'),
    'Clear Notes': toShown('ClearComments'),
    'Remove Hyperlinks': toShown('Hyperlinks.Delete'),
    'Insert Rows': insertRowLines,
    'Delete Rows': step => [`${step.currentShown}.EntireRow.Delete`],
    'Insert Columns': toCurrent('EntireColumn.Insert Shift:=xlToRight, CopyOrigin:=xlFormatFromLeftOrAbove'),
    'Delete Columns': toCurrent('EntireColumn.Delete'),
    'Insert Cells': shiftLines(true),
    'Delete Cells': shiftLines(false),
    'Insert Table Rows': tablePartLines('ListRows', true),
    'Delete Table Rows': tablePartLines('ListRows', false),
    'Insert Table Columns': tablePartLines('ListColumns', true),
    'Delete Table Columns': tablePartLines('ListColumns', false),
    Paste: pasteLines,
    'Format Painter': () => pasteSpecial('xlPasteFormats'),
    Fill: fillLines,
    'Auto Fill': dragLines,
    AutoSum: totalLines,
    'Move Cells': moveLines,
    'Copy Cells': moveLines,
    Replace: replaceLines,
    'Replace All': replaceLines,
    Sort: sortLines,
    'Merge Cells': mergeLines,
    'Merge & Center': mergeLines,
    'Unmerge Cells': () => ['Selection.UnMerge'],
    'AutoFit Column Width': step => fittingLines(step, 'col'),
    'AutoFit Row Height': step => fittingLines(step, 'row'),
    'Hide Rows': step => hidingLines(step, 'row', true),
    'Unhide Rows': step => hidingLines(step, 'row', false),
    'Hide Columns': step => hidingLines(step, 'col', true),
    'Unhide Columns': step => hidingLines(step, 'col', false),
    'Column Width': widthLines,
    'Standard Width': widthLines,
    'Row Height': heightLines,
    'Freeze Panes': freezeLines,
    'Insert Sheet': newSheetLines,
    'Delete Sheet': deletedSheetLines,
    'Copy Sheet': placedSheetLines,
    'Move Sheet': placedSheetLines,
    'Rename Sheet': renameLines,
    'Tab Color': tabLines,
    'Hide Sheet': tabLines,
    'Unhide Sheet': tabLines,
    Filter: filterLines,
    Reapply: says('ActiveSheet.AutoFilter.ApplyFilter'),
    'Clear Filter': clearFilterLines,
    'Create Table': newTableLines,
    'Convert to Range': tableLines,
    'Rename Table': tableLines,
    'Resize Table': tableLines,
    'Total Row': tableLines,
    'Header Row': tableLines,
    Table: tableLines,
    'Table Style': tableLines,
    'Remove Duplicates': duplicateLines,
    'Protect Sheet': protectLines,
    'Unprotect Sheet': says('ActiveSheet.Unprotect'),
    Group: groupLines,
    Ungroup: groupLines,
    'Define Name': nameLines,
    'Create Names': nameLines,
    'Edit Name': nameLines,
    'Delete Name': nameLines,
    'Set Print Area': printAreaLines,
    'Clear Print Area': printAreaLines,
    'Page Setup': pageSetupLines,
    'Conditional Formatting': conditionalLines,
    'Clear Rules': clearRuleLines,
    'Data Validation': validationLines,
    'Text to Columns': unsaid,
    'Flash Fill': unsaid,
    Justify: unsaid,
    Subtotal: unsaid,
    'Remove Subtotals': unsaid,
    Consolidate: unsaid,
    'Goal Seek': unsaid,
    'Import Text': unsaid,
    'Data Table': unsaid,
    'Advanced Filter': unsaid,
    Solver: unsaid,
    'Show Scenario': unsaid,
    'Scenario Summary': unsaid,
    'Forecast Sheet': unsaid,
    'Insert PivotTable': unsaid,
    'Insert PivotChart': unsaid,
    'Page Break': unsaid,
    'Refresh All': says('ActiveWorkbook.RefreshAll'),
    'Cell Style': cellStyleLines,
  } satisfies { readonly [label: string]: Lines }),
)

// ---- everything else ----

const TOOL_NAMES: ReadonlySet<string> = new Set(TOOLS)
const isTool = (label: string): boolean => TOOL_NAMES.has(label)

/** Fields of a sheet that follow what its cells hold: no command is about them. */
const FOLLOWS: ReadonlySet<string> = new Set([
  'colWidths',
  'rowHeights',
  'autoRows',
  'unfitted',
  'insertedRows',
  'autoCols',
  'filteredRows',
])

/** Fields whose changes are written whatever the command. */
const SAID: ReadonlySet<string> = new Set(['comments', 'links', 'filter', 'tables'])

/** What a command without words of its own changed. */
function changedLines(step: RecordedStep): string[] {
  const { label, scope, app } = step
  // A command that reaches beyond its sheet builds something: a pivot table, a report.
  if (scope.type === 'workbook' && app.group === null) return [unsaidText(label)]
  const filters = step.changes('filter') || step.changes('tables') ? filterLines(step) : []
  const lines = [...contentLines(step), ...noteLines(step), ...linkLines(step), ...filters]
  const other = step.changedFields.filter(field => !FOLLOWS.has(field) && !SAID.has(field))
  if (lines.length === 0) return [`' ${label} (nothing in the cells changed that a macro can repeat)`]
  return other.length === 0 ? lines : [...lines, `' ${label} (a macro can't repeat all of it)`]
}

/** The lines that do again what a step did. */
export function commandLines(step: RecordedStep): readonly string[] {
  const { scope, label } = step
  // Results of statistics and pivot tables are those of the day.
  const isReport = scope.changes?.some(({ type }) => type === 'pivots') === true || isTool(label)
  if (isReport && label !== 'Refresh All') return [unsaidText(label)]
  // Drawings have commands of the same names.
  const isDrawing = scope.type === 'cells' && scope.changes?.some(({ type }) => type === 'objects') === true
  const lines = isDrawing ? null : (COMMANDS.get(label)?.(step) ?? formatLines(step))
  return lines ?? changedLines(step)
}
