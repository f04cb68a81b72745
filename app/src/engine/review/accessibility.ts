// What makes a workbook hard to read for people with disabilities: pictures that say nothing to those who can't see
// them, merged cells, faint text, and names that tell nothing. Only what shows counts.

import { luminance } from '../core/colors.ts'
import { addr } from '../core/index.ts'
import type { Chart, DrawingObject } from '../drawing/records.ts'
import { photoOf } from '../drawing/shape/index.ts'
import { objectsOf } from '../drawing/shape/order.ts'
import { formatValue } from '../format/index.ts'
import type { Rect, Style } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'
import type { Sheet } from '../workbook/sheet.ts'
import type { Workbook } from '../workbook/workbook.ts'

const KINDS = ['Error', 'Warning', 'Tip'] as const

export interface AccessibilityIssue {
  kind: (typeof KINDS)[number]
  what: string
  /** Where it is, as people read it. */
  where: string
  /** What to do about it. */
  fix: string
  /** Number of its sheet, and what it is about there. */
  uid: number
  at?: { r: number; c: number }
  /** Id of a chart or object without a description. */
  drawing?: string
  /** It stands for this many places that aren't listed one by one. */
  others?: number
}

/** At most this many of one kind are listed for a sheet; of all others only their number is told. */
const MOST_LISTED = 1000
const CELLS_AT_ONCE = 5000

/** Collects findings of one kind on a sheet. */
class Alike {
  readonly issues: AccessibilityIssue[] = []
  private count = 0
  private readonly enough: number

  constructor(enough: number) {
    this.enough = enough
  }

  /** Takes another finding; true when no more are wanted. */
  add(describe: () => AccessibilityIssue): boolean {
    if (++this.count <= MOST_LISTED) this.issues.push(describe())
    return this.count >= this.enough
  }
  /** All of them, the last for those that are only counted. */
  all({ name }: Sheet): AccessibilityIssue[] {
    const { issues, count } = this
    const others = count - issues.length
    const where = `${name}: ${others.toLocaleString('en-US')} more`
    return others === 0 ? issues : [...issues, { ...issues.at(-1)!, where, others }]
  }
}

const rangeText = ({ r1, c1, r2, c2 }: Rect): string => `${addr(r1, c1)}:${addr(r2, c2)}`

const defaultSheetName = ({ wb, name, uid }: Sheet, isEmpty: boolean): AccessibilityIssue[] =>
  /^Sheet\d+$/.test(name) && wb.sheets.length > 1 && !isEmpty
    ? [
        {
          kind: 'Tip',
          what: 'Default sheet name',
          where: name,
          fix: 'Give the sheet a name that says what is on it (double-click the tab).',
          uid,
        },
      ]
    : []

const titleOf = ({ title }: Chart): string => (typeof title === 'string' && title && title !== 'auto' ? title : 'Chart')

const chartsWithoutText = ({ charts, name, uid }: Sheet): AccessibilityIssue[] =>
  charts
    .filter(({ alt }) => !alt)
    .map(chart => ({
      kind: 'Error',
      what: 'Missing alternative text',
      where: `${name}: ${titleOf(chart)}`,
      fix: "Describe the chart for people who can't see it.",
      uid,
      drawing: chart.id,
    }))

/** Whether an object shows something that only a description can tell; of a group, whether a member does. */
function needsText(o: DrawingObject): boolean {
  if (o.alt || o.hidden) return false
  if (o.kind === 'group') return Array.isArray(o.children) && o.children.some(needsText)
  return o.kind === 'pic' || o.kind === 'icon' || (o.kind === 'shape' && photoOf(o) !== undefined)
}
const objectsWithoutText = (sheet: Sheet): AccessibilityIssue[] =>
  objectsOf(sheet)
    .filter(needsText)
    .map(o => ({
      kind: 'Error',
      what: 'Missing alternative text',
      where: `${sheet.name}: ${o.name || 'Picture'}`,
      fix: "Describe the picture for people who can't see it.",
      uid: sheet.uid,
      drawing: o.id,
    }))

const hasValue = (sheet: Sheet, r: number, c: number): boolean => {
  const value = sheet.getValue(r, c)
  return value !== null && value !== ''
}

function* mergedCells(sheet: Sheet, enough: number): Generator<undefined, AccessibilityIssue[]> {
  const found = new Alike(enough)
  for (const [i, area] of sheet.merges.entries()) {
    if (i % CELLS_AT_ONCE === CELLS_AT_ONCE - 1) yield
    if (!hasValue(sheet, area.r1, area.c1)) continue
    const isEnough = found.add(() => ({
      kind: 'Warning',
      what: 'Merged cells',
      where: `${sheet.name}!${rangeText(area)}`,
      fix: `Screen readers read merged cells poorly. ${area.r1 === area.r2 ? 'Use Center Across Selection instead.' : 'Unmerge them if you can.'}`,
      uid: sheet.uid,
      at: { r: area.r1, c: area.c1 },
    }))
    if (isEnough) break
  }
  return found.all(sheet)
}

const defaultTableNames = ({ tables, name, uid }: Sheet): AccessibilityIssue[] =>
  tables
    .filter(table => /^Table\d+$/.test(table.name))
    .map(table => ({
      kind: 'Tip',
      what: 'Default table name',
      where: `${name}: ${table.name}`,
      fix: 'Name the table on the Table Design tab.',
      uid,
      at: { r: table.r1, c: table.c1 },
    }))

// ---- contrast ----

interface Contrast {
  ratio: number
  /** What it should be for text of that size. */
  aim: number
}

/** One decimal, cut off: what misses its aim by a little must not read as if it reached it. */
const shownRatio = (ratio: number): string => (Math.floor(ratio * 10) / 10).toFixed(1)

function contrastOf({ color = '#000000', fill = '#ffffff', size = 11, bold }: Style): Contrast | null {
  const [text, behind] = [color, fill].map(name => /^#?([\da-f]{6})$/i.exec(name)?.[1])
  if (!text || !behind) return null
  const [dark, light] = [luminance(`#${text}`), luminance(`#${behind}`)].sort((a, b) => a - b) as [number, number]
  const isLarge = size >= 18 || (bold === true && size >= 14)
  return { ratio: (light + 0.05) / (dark + 0.05), aim: isLarge ? 3 : 4.5 }
}

/** What is too faint in a style that has colours; each style is looked at once. */
function faintIn(style: Style | undefined, known: Map<Style, Contrast | null>): Contrast | null {
  if (!style || (style.color === undefined && style.fill === undefined)) return null
  let contrast = known.get(style)
  if (contrast === undefined) {
    const found = contrastOf(style)
    known.set(style, (contrast = found && found.ratio < found.aim ? found : null))
  }
  return contrast
}

function showsText(sheet: Sheet, { r, c, style }: Cell): boolean {
  if (sheet.isRowHidden(r) || sheet.hiddenCols.has(c)) return false
  return formatValue(sheet.getValue(r, c), style?.numFmt ?? 'General').text.trim() !== ''
}

function* faintText(sheet: Sheet, enough: number): Generator<undefined, AccessibilityIssue[]> {
  const known = new Map<Style, Contrast | null>()
  const found = new Alike(enough)
  let passed = 0
  for (const cell of sheet.cells.values()) {
    if (++passed % CELLS_AT_ONCE === 0) yield
    const contrast = faintIn(cell.style, known)
    if (!contrast || !showsText(sheet, cell)) continue
    const { r, c } = cell
    const isEnough = found.add(() => ({
      kind: 'Warning',
      what: 'Hard-to-read text contrast',
      where: `${sheet.name}!${addr(r, c)}`,
      fix: `The text and fill colors are too close (contrast ${shownRatio(contrast.ratio)}:1; aim for ${contrast.aim}:1).`,
      uid: sheet.uid,
      at: { r, c },
    }))
    if (isEnough) break
  }
  return found.all(sheet)
}

/**
 * Looks through a workbook in short steps, so that others can go on meanwhile; returns errors first, tips last.
 * `enough` is how many findings among the cells of a sheet are wanted of each kind.
 */
export function* inspecting(
  { sheets }: Workbook,
  enough = Number.POSITIVE_INFINITY,
): Generator<undefined, AccessibilityIssue[]> {
  const found: AccessibilityIssue[] = []
  for (const sheet of [...sheets]) {
    found.push(
      ...defaultSheetName(sheet, sheet.usedBounds().r2 < 0),
      ...chartsWithoutText(sheet),
      ...objectsWithoutText(sheet),
      ...(yield* mergedCells(sheet, enough)),
      ...defaultTableNames(sheet),
      ...(yield* faintText(sheet, enough)),
    )
  }
  return KINDS.flatMap(kind => found.filter(issue => issue.kind === kind))
}

/** All that it finds at once. */
export function accessibilityIssues(wb: Workbook): AccessibilityIssue[] {
  const steps = inspecting(wb)
  let step = steps.next()
  while (!step.done) step = steps.next()
  return step.value
}
