// What stands around the cells, as macro lines: sheets and their tabs, names, sizes, panes, groups, notes and links.
import { KC, KR, quoteSheet, runsOf } from '../../../../engine/core/index.ts'
import { hundredths } from '../../../../engine/macros/objects/measures.ts'
import type { Rect } from '../../../../engine/types.ts'
import { type DefinedName, nameFormulaAt, nameKey } from '../../../../engine/workbook/names.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import { sheetNamed } from './script.ts'
import type { RecordedStep } from './step.ts'
import { colorText, colsText, relativeRange, rowsText, textLiteral, trueOrFalse } from './writing.ts'

const MOST_RUNS = 30

// ---- sheets ----

export function renameLines({ app, step }: RecordedStep): string[] {
  if (step.before.type !== 'workbook') return []
  return step.before.book.sheets.flatMap(({ uid, name }) => {
    const now = app.wb.sheetByUid(uid)?.name
    return now === undefined || now === name ? [] : [`${sheetNamed(name)}.Name = ${textLiteral(now)}`]
  })
}

/** Colours and hiding of tabs. */
export function tabLines(step: RecordedStep): string[] {
  return step.app.wb.sheets.flatMap(({ uid, name, tabColor, hidden }) => {
    const before = step.before(['tabColor', 'hidden'], uid)
    if (!before) return []
    const sheet = sheetNamed(name)
    const color = tabColor ? `.Color = ${colorText(tabColor)}` : '.ColorIndex = xlColorIndexNone'
    return [
      ...(before.tabColor === tabColor ? [] : [`${sheet}.Tab${color}`]),
      ...(before.hidden === hidden ? [] : [`${sheet}.Visible = ${trueOrFalse(!hidden)}`]),
    ]
  })
}

/** Where a sheet stands among the tabs, as arguments. */
function besideText({ wb }: RecordedStep['app'], sheet: Sheet, name: (other: Sheet) => string): string {
  const at = wb.sheets.indexOf(sheet)
  return at > 0 ? `After:=${name(wb.sheets[at - 1]!)}` : `Before:=${name(wb.sheets[1] ?? sheet)}`
}

/** Copies of a sheet, or of all that are grouped with it, behind the last of them. The first copy shows at the end. */
function copyLines(app: RecordedStep['app'], sheet: Sheet): string[] {
  const group = app.groupSheets() ?? []
  const sheets = group.includes(sheet) ? group : [sheet]
  const last = sheetNamed(sheets.at(-1)!.name)
  return sheets.toReversed().map(({ name }) => `${sheetNamed(name)}.Copy After:=${last}`)
}

/** A sheet that moved, or that was copied. */
export function placedSheetLines({ app, asked }: RecordedStep): string[] | null {
  const [original] = asked.get('duplicateSheet') ?? []
  if (original) return copyLines(app, original)
  const [moved, index = 0, copy = false] = asked.get('moveSheet') ?? []
  if (!moved) return null
  const placed = app.wb.sheets[Math.min(index, app.wb.sheets.length - 1)]
  if (!placed) return null
  const beside = besideText(app, placed, ({ name }) => sheetNamed(name))
  return [`${sheetNamed(moved.name)}.${copy ? 'Copy' : 'Move'} ${beside}`]
}

// ---- names ----

const PLAIN = /^\w+$/
const sheetPrefix = ({ sheet }: DefinedName): string => (sheet ? `${quoteSheet(sheet.name)}!` : '')

export function nameLines({ app: { wb }, step, at }: RecordedStep): string[] {
  if (step.before.type !== 'workbook') return []
  const before = new Map(
    step.before.book.names.map(own => {
      const sheet = own.uid === null ? null : (wb.sheetByUid(own.uid) ?? null)
      return [nameKey(own.name, sheet), { ...own, sheet }]
    }),
  )
  const { r, c } = at.active
  const added = [...wb.names].flatMap(([key, defined]) => {
    const earlier = before.get(key)
    if (earlier && earlier.ast === defined.ast && earlier.comment === defined.comment) return []
    const name = textLiteral(sheetPrefix(defined) + defined.name)
    const lines = [`ActiveWorkbook.Names.Add Name:=${name}, RefersToR1C1:=${textLiteral(nameFormulaAt(defined, r, c))}`]
    if (defined.comment) lines.push(`ActiveWorkbook.Names(${name}).Comment = ${textLiteral(defined.comment)}`)
    return lines
  })
  const gone = [...before].filter(([key]) => !wb.names.has(key))
  return [...gone.map(([, own]) => `ActiveWorkbook.Names(${textLiteral(goneName(own))}).Delete`), ...added]
}
const goneName = ({ name, sheet }: { name: string; sheet: Sheet | null }): string =>
  (sheet ? `${PLAIN.test(sheet.name) ? sheet.name : quoteSheet(sheet.name)}!` : '') + name

// ---- sizes ----

/** Rows or columns by the size that they got, in the order in which the first of each was met. */
function bySize(
  before: ReadonlyMap<number, number>,
  now: ReadonlyMap<number, number>,
  usual: number | null,
): Map<number, number[]> {
  const groups = new Map<number, number[]>()
  for (const i of new Set([...now.keys(), ...before.keys()])) {
    const size = now.get(i) ?? usual
    if (size === null || before.get(i) === now.get(i)) continue
    groups.set(size, [...(groups.get(size) ?? []), i])
  }
  return groups
}

function sizeLines(
  step: RecordedStep,
  groups: ReadonlyMap<number, readonly number[]>,
  write: {
    object: string
    text: (first: number, last: number) => string
    area: (first: number, last: number) => Rect
    set: (size: number) => string
  },
): string[] {
  return [...groups].flatMap(([size, lines]) => {
    const runs = runsOf(lines)
    const parts = Array.from({ length: Math.ceil(runs.length / MOST_RUNS) }, (_, i) =>
      runs.slice(i * MOST_RUNS, (i + 1) * MOST_RUNS),
    )
    return parts.map(part => {
      const cells = step.relative
        ? relativeRange(
            part.map(([first, last]) => write.area(first, last)),
            step.at.active,
          )
        : `${write.object}("${part.map(([first, last]) => write.text(first, last)).join(',')}")`
      return `${cells}.${write.set(size)}`
    })
  })
}
const LAST_ROW = 1_048_575
const LAST_COL = 16_383

export function widthLines(step: RecordedStep): string[] {
  const { sheet } = step
  const before = step.before(['colWidths', 'defaultColW', 'hiddenCols'])
  if (!before) return []
  const lines =
    before.defaultColW === sheet.defaultColW ? [] : [`ActiveSheet.StandardWidth = ${hundredths(sheet.defaultColW / 7)}`]
  const groups = bySize(before.colWidths, sheet.colWidths, sheet.defaultColW)
  const hidden = [...sheet.hiddenCols].filter(c => !before.hiddenCols.has(c))
  if (hidden.length > 0) groups.set(0, hidden)
  return [
    ...lines,
    ...sizeLines(step, groups, {
      object: 'Columns',
      text: colsText,
      area: (c1, c2) => ({ r1: 0, c1, r2: LAST_ROW, c2 }),
      set: pixels => `ColumnWidth = ${hundredths(pixels / 7)}`,
    }),
  ]
}

export function heightLines(step: RecordedStep): string[] {
  const { sheet } = step
  const before = step.before(['rowHeights', 'defaultRowH', 'hiddenRows'])
  if (!before) return []
  if (before.defaultRowH !== sheet.defaultRowH) return [`Cells.RowHeight = ${hundredths(sheet.defaultRowH * 0.75)}`]
  const groups = bySize(before.rowHeights, sheet.rowHeights, null)
  const hidden = [...sheet.hiddenRows].filter(r => !before.hiddenRows.has(r))
  if (hidden.length > 0) groups.set(0, hidden)
  return sizeLines(step, groups, {
    object: 'Rows',
    text: rowsText,
    area: (r1, r2) => ({ r1, c1: 0, r2, c2: LAST_COL }),
    set: pixels => `RowHeight = ${hundredths(pixels * 0.75)}`,
  })
}

/** Rows or columns that hide or show again. Those beside the selection that show again are named. */
export function hidingLines(step: RecordedStep, axis: 'row' | 'col', hide: boolean): string[] {
  const { sheet, at } = step
  const object = axis === 'row' ? 'EntireRow' : 'EntireColumn'
  const selected = [`Selection.${object}.Hidden = ${trueOrFalse(hide)}`]
  if (hide) return selected
  const field = axis === 'row' ? 'hiddenRows' : 'hiddenCols'
  const before = step.before([field])?.[field]
  const shown = before ? [...before].filter(i => !sheet[field].has(i)) : []
  const isSelected = (i: number): boolean =>
    at.ranges.some(({ r1, c1, r2, c2 }) => (axis === 'row' ? i >= r1 && i <= r2 : i >= c1 && i <= c2))
  if (shown.every(isSelected)) return selected
  return runsOf(shown).map(([first, last]) => {
    const area =
      axis === 'row' ? { r1: first, c1: 0, r2: last, c2: LAST_COL } : { r1: 0, c1: first, r2: LAST_ROW, c2: last }
    const text = axis === 'row' ? `Rows("${rowsText(first, last)}")` : `Columns("${colsText(first, last)}")`
    return `${step.relative ? relativeRange([area], at.active) : text}.Hidden = False`
  })
}

/** Fitting to the contents: the selected columns, or the one whose border was double-clicked. */
export function fittingLines({ asked, at, relative }: RecordedStep, axis: 'row' | 'col'): string[] {
  const [index] = asked.get(axis === 'row' ? 'autofitRows' : 'autofitCols') ?? []
  const isSelected =
    index === undefined ||
    at.ranges.some(({ r1, c1, r2, c2 }) => (axis === 'row' ? index >= r1 && index <= r2 : index >= c1 && index <= c2))
  if (isSelected || relative) return [`Selection.${axis === 'row' ? 'Rows' : 'Columns'}.AutoFit`]
  return [axis === 'row' ? `Rows("${rowsText(index, index)}").AutoFit` : `Columns("${colsText(index, index)}").AutoFit`]
}

// ---- panes and groups ----

export function freezeLines({ sheet, at, asked }: RecordedStep): string[] {
  const { rows, cols } = sheet.freeze
  if (rows === 0 && cols === 0) return ['ActiveWindow.FreezePanes = False']
  const [kind] = asked.get('freeze') ?? []
  const freeze = 'ActiveWindow.FreezePanes = True'
  if (kind === 'panes' && rows === at.active.r && cols === at.active.c) return [freeze]
  return ['With ActiveWindow', `    .SplitColumn = ${cols}`, `    .SplitRow = ${rows}`, 'End With', freeze]
}

export function groupLines(step: RecordedStep): string[] | null {
  const changed = step.changedFields
  const axis = changed.includes('colLevels') ? 'Columns' : changed.includes('rowLevels') ? 'Rows' : null
  return axis && [`${step.current}.${axis}.${step.label}`]
}

// ---- notes and links ----

const cellAt = (step: RecordedStep, key: number): string => {
  const [r, c] = [KR(key), KC(key)]
  return step.cells({ r1: r, c1: c, r2: r, c2: c })
}

export function noteLines(step: RecordedStep): string[] {
  const before = step.changes('comments') ? step.before(['comments'])?.comments : null
  const { comments } = step.sheet
  if (!before) return []
  return [...new Set([...before.keys(), ...comments.keys()])].flatMap(key => {
    const [was, now] = [before.get(key)?.text, comments.get(key)?.text]
    if (was === now) return []
    const cell = cellAt(step, key)
    if (now === undefined) return [`${cell}.ClearComments`]
    return [
      was === undefined ? `${cell}.AddComment ${textLiteral(now)}` : `${cell}.Comment.Text Text:=${textLiteral(now)}`,
    ]
  })
}

/** Links that cells got or lost. */
export function linkLines(step: RecordedStep): string[] {
  const before = step.changes('links') ? step.before(['links'])?.links : null
  const { links } = step.sheet
  if (!before) return []
  return [...new Set([...before.keys(), ...links.keys()])].flatMap(key => {
    const now = links.get(key)
    if (before.get(key) === now) return []
    const [r, c] = [KR(key), KC(key)]
    const isActive = r === step.at.active.r && c === step.at.active.c
    const cell = isActive ? 'Selection' : cellAt(step, key)
    if (now === undefined) return [`${cell}.Hyperlinks.Delete`]
    return [`ActiveSheet.Hyperlinks.Add Anchor:=${cell}, Address:=${textLiteral(now)}`]
  })
}
