// Formats as macro lines: what a command gave to the selected cells, whatever these had before.
import { lineStyleOf, weightOf } from '../../../../engine/macros/objects/measures.ts'
import type { BorderEdge, Rect, Style, StylePatch } from '../../../../engine/types.ts'
import { EMPTY_STYLE } from '../../../../engine/workbook/style.ts'
import type { StyleChange } from '../../format/formats.ts'
import type { RecordedStep } from './step.ts'
import { colorText, textLiteral, trueOrFalse } from './writing.ts'

type Key = keyof StylePatch

const H_ALIGN: { readonly [align in NonNullable<Style['hAlign']>]: string } = {
  left: 'xlLeft',
  center: 'xlCenter',
  right: 'xlRight',
  justify: 'xlJustify',
  fill: 'xlFill',
  centerAcross: 'xlCenterAcrossSelection',
}
const V_ALIGN = { top: 'xlTop', middle: 'xlCenter', bottom: 'xlBottom', justify: 'xlJustify' } as const
const UNDERLINES: { readonly [kind in NonNullable<Style['underline']>]: string } = {
  single: 'xlUnderlineStyleSingle',
  double: 'xlUnderlineStyleDouble',
  singleAccounting: 'xlUnderlineStyleSingleAccounting',
  doubleAccounting: 'xlUnderlineStyleDoubleAccounting',
}

const withLines = (object: string, ...lines: readonly string[]): string[] => [
  `With ${object}`,
  ...lines.map(line => `    ${line}`),
  'End With',
]

const flag =
  (member: string) =>
  (cells: string, value: unknown): string[] => [`${cells}.${member} = ${trueOrFalse(value)}`]

/** What each part of a format is called in macros, in the order in which it is written. */
const PARTS: { readonly [key in Key]?: (cells: string, value: never) => string[] } = {
  font: (cells, name: string | null) => [`${cells}.Font.Name = ${textLiteral(name ?? 'Calibri')}`],
  size: (cells, points: number | null) => [`${cells}.Font.Size = ${points ?? 11}`],
  bold: flag('Font.Bold'),
  italic: flag('Font.Italic'),
  underline: (cells, kind: Style['underline'] | null) => [
    `${cells}.Font.Underline = ${kind ? UNDERLINES[kind] : 'xlUnderlineStyleNone'}`,
  ],
  strike: flag('Font.Strikethrough'),
  sup: flag('Font.Superscript'),
  sub: flag('Font.Subscript'),
  color: (cells, color: string | null) => [
    color ? `${cells}.Font.Color = ${colorText(color)}` : `${cells}.Font.ColorIndex = xlAutomatic`,
  ],
  fill: (cells, color: string | null) =>
    color
      ? withLines(`${cells}.Interior`, '.Pattern = xlSolid', `.Color = ${colorText(color)}`)
      : withLines(`${cells}.Interior`, '.Pattern = xlNone'),
  numFmt: (cells, code: string | null) => [`${cells}.NumberFormat = ${textLiteral(code ?? 'General')}`],
  hAlign: (cells, align: Style['hAlign'] | null) => [
    `${cells}.HorizontalAlignment = ${align ? H_ALIGN[align] : 'xlGeneral'}`,
  ],
  vAlign: (cells, align: Style['vAlign'] | null) => [`${cells}.VerticalAlignment = ${V_ALIGN[align ?? 'bottom']}`],
  wrap: flag('WrapText'),
  shrink: flag('ShrinkToFit'),
  indent: (cells, steps: number | null) => [`${cells}.IndentLevel = ${steps ?? 0}`],
  rotate: (cells, degrees: number | null) => [
    `${cells}.Orientation = ${degrees === 255 ? 'xlVertical' : (degrees ?? 0)}`,
  ],
  locked: (cells, locked: boolean | null) => [`${cells}.Locked = ${trueOrFalse(locked !== false)}`],
  hidden: flag('FormulaHidden'),
}
const KEYS = Object.keys(PARTS) as Key[]
/** Parts that macros have no words for; taking them away needs none. */
const UNSAID: readonly Key[] = ['pattern', 'gradient']

/** The lines that give cells one part of a format; null takes it away. */
const partLines = (cells: string, key: Key, value: unknown): string[] => {
  const write = PARTS[key]
  return write ? write(cells, (value ?? null) as never) : []
}

// ---- borders ----

const LINE_STYLES: ReadonlyMap<number, string> = new Map([
  [1, 'xlContinuous'],
  [-4115, 'xlDash'],
  [4, 'xlDashDot'],
  [5, 'xlDashDotDot'],
  [-4118, 'xlDot'],
  [-4119, 'xlDouble'],
  [13, 'xlSlantDashDot'],
])
const WEIGHTS: ReadonlyMap<number, string> = new Map([
  [1, 'xlHairline'],
  [2, 'xlThin'],
  [-4138, 'xlMedium'],
  [4, 'xlThick'],
])

/** The lines that give one edge of cells a look; null takes it away. */
function borderLines(cells: string, edge: string, look: BorderEdge | null | false): string[] {
  const border = `${cells}.Borders(${edge})`
  if (!look) return [`${border}.LineStyle = xlNone`]
  return withLines(
    border,
    `.LineStyle = ${LINE_STYLES.get(lineStyleOf(look)) ?? 'xlContinuous'}`,
    look.color ? `.Color = ${colorText(look.color)}` : '.ColorIndex = xlAutomatic',
    `.Weight = ${WEIGHTS.get(weightOf(look)) ?? 'xlThin'}`,
  )
}

const NO_BORDERS = ['xlDiagonalDown', 'xlDiagonalUp', 'xlEdgeLeft', 'xlEdgeTop', 'xlEdgeBottom', 'xlEdgeRight']

/**
 * The edges of a range, and where a change of borders says how each will look. `shown` is what a filter leaves of it.
 */
function bordersOf(change: StyleChange, range: Rect, whole: string, shown = whole): string[] {
  const at = (r: number, c: number): NonNullable<StylePatch['borders']> =>
    (typeof change === 'function' ? change(EMPTY_STYLE, r, c, range)?.borders : change.borders) ?? {}
  const { r1, c1, r2, c2 } = range
  const [first, last] = [at(r1, c1), at(r2, c2)]
  // Lines around all of it aren't for each record that shows.
  const cells = JSON.stringify(first) === JSON.stringify(last) ? shown : whole
  const edges: [name: string, look: BorderEdge | null | false | undefined][] = [
    ['xlDiagonalDown', first.dd],
    ['xlDiagonalUp', first.du],
    ['xlEdgeLeft', first.l],
    ['xlEdgeTop', first.t],
    ['xlEdgeBottom', last.b],
    ['xlEdgeRight', last.r],
    ['xlInsideVertical', c2 > c1 ? first.r : undefined],
    ['xlInsideHorizontal', r2 > r1 ? first.b : undefined],
  ]
  return edges.flatMap(([name, look]) => (look === undefined ? [] : borderLines(cells, name, look)))
}

function borderChange(step: RecordedStep, change: StyleChange): string[] {
  const { ranges } = step.at
  const isAll = typeof change !== 'function' && change.borders === null
  if (isAll) {
    const isLarger = ranges.some(({ r1, c1, r2, c2 }) => r1 < r2 || c1 < c2)
    const edges = isLarger ? [...NO_BORDERS, 'xlInsideVertical', 'xlInsideHorizontal'] : NO_BORDERS
    return edges.flatMap(edge => borderLines(step.formatted, edge, null))
  }
  if (ranges.length === 1) return bordersOf(change, { ...ranges[0]! }, 'Selection', step.formatted)
  return ranges.flatMap(range => bordersOf(change, { ...range }, step.cells(range)))
}

// ---- formats that depend on what cells had ----

/** More cells than this aren't looked at one by one. */
const MOST_CELLS = 20_000

/** Adds a cell to those with the same value, or to the one above it there. */
function addCell(groups: Map<unknown, Rect[]>, value: unknown, r: number, c: number): void {
  const cells = groups.get(value) ?? []
  groups.set(value, cells)
  const above = cells.at(-1)
  if (above?.c1 === c && above.r2 === r - 1) above.r2 = r
  else cells.push({ r1: r, c1: c, r2: r, c2: c })
}

/** The selected cells that a filter shows, column by column, each with its range. */
function* shownCells({ app, sheet, at }: RecordedStep): Generator<{ r: number; c: number; range: Rect }> {
  for (const range of at.ranges) {
    const { r1, c1, r2, c2 } = app.clipRange({ ...range })
    for (let c = c1; c <= c2; c++) {
      for (let r = r1; r <= r2; r++) if (!sheet.filteredRows.has(r)) yield { r, c, range: { ...range } }
    }
  }
}

/** The same format for cells that ended up alike: the selection as a whole where all did. */
function grouped(
  step: RecordedStep,
  change: (style: Style, r: number, c: number, range: Rect) => StylePatch | null,
): string[] {
  /** What changed in any cell so far: cells by what each has now. */
  const found = new Map<Key, Map<unknown, Rect[]>>()
  let count = 0
  for (const { r, c, range } of shownCells(step)) {
    if (++count > MOST_CELLS) return []
    const style = step.sheet.getStyle(r, c)
    for (const key of Object.keys(change(style, r, c, range) ?? {}) as Key[]) {
      if (key !== 'borders' && !found.has(key)) found.set(key, new Map())
    }
    for (const [key, groups] of found) addCell(groups, style[key] ?? null, r, c)
  }
  return KEYS.flatMap(key => {
    const groups = [...(found.get(key) ?? [])]
    return groups.flatMap(([value, cells]) =>
      partLines(groups.length === 1 ? step.formatted : step.cells(...joinedAcross(cells)), key, value),
    )
  })
}

/** Columns of cells beside each other as one rectangle. */
function joinedAcross(areas: readonly Readonly<Rect>[]): Rect[] {
  const joined: Rect[] = []
  for (const area of areas) {
    const before = joined.find(own => own.r1 === area.r1 && own.r2 === area.r2 && own.c2 === area.c1 - 1)
    if (before) before.c2 = area.c2
    else joined.push({ ...area })
  }
  return joined
}

/** The lines for a command that formats the selected cells. */
export function formatLines(step: RecordedStep): string[] | null {
  const [change] = step.asked.get('applyStyle') ?? []
  if (!change) return null
  if (typeof change === 'function') {
    const borders = borderChange(step, change)
    return borders.length > 0 ? borders : grouped(step, change)
  }
  const lines = KEYS.flatMap(key => (change[key] === undefined ? [] : partLines(step.formatted, key, change[key])))
  if (change.borders !== undefined) lines.push(...borderChange(step, change))
  if (UNSAID.some(key => change[key]))
    lines.push(`' ${step.label} (the pattern of the cells can't be repeated by a macro)`)
  return lines
}
