// The texts of a pane's cells. One that is wider than its cell runs over blank neighbours, and so may
// the texts of cells beside the pane: who scrolls to the right still reads the rest of a long heading.
import { KEY, MAX_COLS } from '../../../engine/core/index.ts'
import { holdsCell } from '../../../engine/core/rects.ts'
import { type FilterTarget, showsButton } from '../../../engine/edit/filter/rows.ts'
import type { ConditionalResult } from '../../../engine/rules/conditional-formats.ts'
import { withResult } from '../../../engine/rules/shown-style.ts'
import type { Rect, Style } from '../../../engine/types.ts'
import { groundOf, textColor } from './colors.ts'
import { barAt, type Decoration } from './data-bars.ts'
import type { CellDisplay } from './display.ts'
import type { Box } from './drag.ts'
import { cssFont } from './fonts.ts'
import { boxBeside, iconBeside } from './icons.ts'
import type { LayoutCol, LayoutRow, Pane } from './layout.ts'
import { BUTTON } from './marks.ts'
import { type ColoredText, paintTexts } from './paint-texts.ts'
import type { Painter } from './painter.ts'
import type { Paper } from './paper.ts'
import { INSET, type LaidText, layText, type Neighbours } from './text-layout.ts'
import type { CellView } from './view.ts'

/** Colour of links whose cell has none of its own. */
export const LINK = '#2b6fd6'
/** At most this many columns beside a pane are searched for texts that run into it. */
const BESIDE = 100

/** What the texts must know of the cells. */
export interface CellLooks {
  styleOf(r: number, c: number): Style
  /** What conditional formats make of a cell. */
  resultOf(r: number, c: number): ConditionalResult | null
  isMerged(r: number, c: number): boolean
}

interface TextEntry {
  r: number
  c: number
  /** Position among the columns; -1 for a merged area, which keeps its text. */
  at: number
  box: Box
  /** With what conditional formats add. */
  style: Style
  result: ConditionalResult | null
  /** What lies under the text; gets the size of its icon. */
  decoration?: Decoration | null
}

/** A text that runs over blank cells. */
interface Running {
  entry: TextEntry
  text: ColoredText
}

/** The next columns to the left (-1) or right (1) of a pane that may hold texts which run into it. */
function columnsBeside({ sheet, layout, z }: CellView, { cols }: Pane, step: 1 | -1): LayoutCol[] {
  const edge = step < 0 ? cols[0]! : cols.at(-1)!
  if (!layout) return []
  // A title in a frozen column runs on behind the line, as it did before the column was frozen.
  const end = step < 0 ? -1 : Math.min(MAX_COLS, sheet.usedBounds().c2 + 1)
  const beside: LayoutCol[] = []
  let x = step < 0 ? edge.x : edge.x + edge.w
  for (let c = edge.c + step; (end - c) * step > 0 && beside.length < BESIDE; c += step) {
    const w = sheet.colWidth(c) * z
    beside.push({ c, x: step < 0 ? x - w : x, w })
    x += step * w
  }
  return beside
}

/** Whether something is painted behind a text that would be lost with the gridlines. */
const hasFill = (style: Style, result: ConditionalResult | null): boolean =>
  Boolean(result?.fill || style.fill || style.pattern || style.gradient)

/** The left and the right end of a text, as far as it may reach. */
function endsOf(painter: Painter, { lines, font, clip }: LaidText): [left: number, right: number] {
  const ends = lines.map(({ text, x, align, font: own = font }) => {
    const width = painter.width(text, own)
    const left = x - { left: 0, center: width / 2, right: width }[align]
    return [left, left + width] as const
  })
  const left = Math.min(...ends.map(([left]) => left))
  const right = Math.max(...ends.map(([, right]) => right))
  return clip ? [Math.max(left, clip.x), Math.min(right, clip.x + clip.w)] : [left, right]
}

const isFromRight = ({ lines: [line] }: LaidText): boolean => line?.isFromRight === true

/**
 * Has two texts that run into each other over the same blank cells end where they meet: painted over each other, they
 * could not be read. What has its beginning there shows whole, unless both have.
 */
function partTexts(painter: Painter, before: ColoredText, behind: ColoredText): void {
  const [a, b] = [before.laid.clip, behind.laid.clip]
  const [, end] = endsOf(painter, before.laid)
  const [start] = endsOf(painter, behind.laid)
  if (!a || !b || end <= start) return
  const [first, second] = [isFromRight(before.laid), !isFromRight(behind.laid)]
  const gap = 2 * INSET
  const last = first === second ? (start + end - gap) / 2 : first ? end : start - gap
  before.laid = { ...before.laid, clip: { ...a, w: last - a.x } }
  behind.laid = { ...behind.laid, clip: { ...b, x: last + gap, w: b.x + b.w - last - gap } }
}

/** A text moved to the right, of which only what stands between two edges shows. */
function movedText({ laid, color }: ColoredText, dx: number, left: number, right: number, box: Box): ColoredText {
  const { lines, bars, clip } = laid
  const { x, y, w, h } = clip ?? { ...box, x: left - dx, w: right - left }
  const start = Math.max(left, x + dx)
  const moved = <T extends { readonly x: number }>(part: T): T => ({ ...part, x: part.x + dx })
  const shown = { x: start, y, w: Math.min(right, x + dx + w) - start, h }
  return { laid: { ...laid, lines: lines.map(moved), bars: bars.map(moved), clip: shown }, color }
}

/**
 * Moves the line of a heading that is beside its filter's button away from that, as far as the cell has room. A heading
 * that runs on over the next cell stays.
 */
function besideButton(painter: Painter, text: ColoredText, box: Box, z: number): ColoredText {
  const { laid } = text
  const side = (BUTTON + 2) * z
  const top = box.y + box.h - side
  const lines = laid.lines.filter(({ y }) => y >= top)
  if (lines.length === 0 || laid.over.right > 0 || laid.angle !== 0) return text
  const clip = laid.clip ?? box
  const end = box.x + box.w - side
  const [left, right] = endsOf(painter, { ...laid, lines })
  const inset = INSET * z
  const dx = Math.max(0, Math.min(right + inset - end, left - inset - clip.x))
  const moved = <T extends { readonly x: number; readonly y: number }>(part: T): T =>
    part.y < top ? part : { ...part, x: part.x - dx }
  // The lines above have the whole width. Wrapped lines end in their cell, so that none shows again behind the button.
  const shown = lines.length < laid.lines.length ? laid.clip : { ...clip, w: Math.min(clip.w, end - clip.x) }
  return { ...text, laid: { ...laid, lines: laid.lines.map(moved), bars: laid.bars.map(moved), clip: shown } }
}

export class CellTexts {
  private readonly grid: CellView
  private readonly pane: Pane
  private readonly paper: Paper
  private readonly looks: CellLooks
  private readonly entries: TextEntry[] = []
  /** The columns of the pane, with those beside it; `first` and `last` are the pane's own. */
  readonly cols: readonly LayoutCol[]
  private readonly first: number
  private readonly last: number
  /** Filters with buttons on their header cells. */
  private readonly filters: readonly FilterTarget[]
  /** Beyond these cells all are blank. */
  private readonly used: Rect

  constructor(grid: CellView, pane: Pane, paper: Paper, looks: CellLooks) {
    this.grid = grid
    this.pane = pane
    this.paper = paper
    this.looks = looks
    this.filters = grid.isScreen ? grid.app.filterTargets(grid.sheet) : []
    this.used = grid.sheet.usedBounds()
    const before = columnsBeside(grid, pane, -1).reverse()
    this.cols = [...before, ...pane.cols, ...columnsBeside(grid, pane, 1)]
    this.first = before.length
    this.last = before.length + pane.cols.length - 1
  }

  /** Takes the text of a cell in the n-th column of the pane. */
  add(
    r: number,
    n: number,
    box: Box,
    style: Style,
    result: ConditionalResult | null,
    decoration: Decoration | null,
  ): void {
    const at = this.first + n
    this.entries.push({ r, c: this.cols[at]!.c, at, box, style, result, decoration })
  }
  addMerged(r: number, c: number, box: Box, style: Style, result: ConditionalResult | null): void {
    this.entries.push({ r, c, at: -1, box, style, result })
  }
  /** Takes the texts beside the pane that may run into a row of it: those of the nearest cells with a value. */
  addBeside({ r, y, h }: LayoutRow): void {
    const { cols, first, last, looks } = this
    for (const step of [-1, 1] as const) {
      const start = step < 0 ? first : last
      if (!cols[start + step]) continue
      let at = start
      while (cols[at] && this.takesText(r, cols[at]!.c)) at += step
      const col = cols[at]
      if (!col || at === start || (at >= first && at <= last) || looks.isMerged(r, col.c)) continue
      const { c, x, w } = col
      // A hidden column shows nothing, wherever a page or the window begins.
      if (w <= 0) continue
      const result = looks.resultOf(r, c)
      this.entries.push({ r, c, at, box: { x, y, w, h }, style: withResult(looks.styleOf(r, c), result), result })
    }
  }

  /** Lays all texts out before drawing one: what clears the way for a text must not wipe out another. */
  draw(): void {
    const texts: Running[] = []
    const toRight: Running[] = []
    const toLeft: Running[] = []
    for (const entry of this.entries) {
      const text = this.lay(entry)
      if (!text) continue
      const running = { entry, text }
      texts.push(running)
      const { left, right } = text.laid.over
      for (let n = -left; n <= right; n++) if (n !== 0) this.clearUnder(entry, n)
      if (right > 0) toRight.push(running)
      if (left > 0) toLeft.push(running)
    }
    const rows = Map.groupBy(toRight, ({ entry }) => entry.r)
    for (const { entry, text } of toLeft) {
      let nearest: Running | undefined
      for (const other of rows.get(entry.r) ?? []) {
        if (other.entry.at < entry.at && other.entry.at > (nearest?.entry.at ?? -1)) nearest = other
      }
      if (nearest) partTexts(this.grid.painter, nearest.text, text)
    }
    const isInPages = Boolean(this.grid.layout?.pl)
    const shown = texts.flatMap(one => (isInPages ? this.onPages(one) : one.text))
    paintTexts(this.grid.painter, this.pane, shown)
  }

  /** A text that runs on over the next page goes on there where it stopped, as it does on paper. */
  private onPages({ entry: { at, box }, text }: Running): ColoredText[] {
    const { left, right } = text.laid.over
    if (left + right === 0) return [text]
    const cells = this.cols.slice(at - left, at + right + 1)
    /** Where cells begin that follow each other without a gap. */
    const starts = cells.flatMap(({ x }, i) => (i > 0 && x - cells[i - 1]!.x - cells[i - 1]!.w < 1 ? [] : [i]))
    if (starts.length === 1) return [text]
    const widthTo = (n: number): number => cells.slice(0, n).reduce((sum, { w }) => sum + w, 0)
    return starts.map((start, i) => {
      const [first, last] = [cells[start]!, cells[(starts[i + 1] ?? cells.length) - 1]!]
      const dx = first.x - widthTo(start) - (box.x - widthTo(left))
      return movedText(text, dx, first.x, last.x + last.w, box)
    })
  }

  /** Whether text of the cells beside it may run over a cell. */
  private takesText(r: number, c: number): boolean {
    if (this.looks.isMerged(r, c)) return false
    // Looking a blank cell up among a million others takes long, and a frame asks for thousands.
    if (!holdsCell(this.used, r, c)) return true
    const value = this.grid.sheet.getValue(r, c)
    return value === null || value === ''
  }

  private neighboursOf({ r, c, at }: TextEntry): Neighbours {
    const { cols } = this
    const { sheet } = this.grid
    // In long runs of hidden columns some are not listed; texts stop there.
    const neighbour = (n: number): LayoutCol | null => {
      const col = at < 0 ? undefined : cols[at + n]
      return col?.c === c + n ? col : null
    }
    return {
      room: n => {
        const col = neighbour(n)
        return col && this.takesText(r, col.c) ? col.w : null
      },
      shared: n => {
        const col = neighbour(n)
        const takes = col && sheet.getStyle(r, col.c).hAlign === 'centerAcross' && sheet.getValue(r, col.c) === null
        return takes ? col.w : null
      },
    }
  }

  private lay(entry: TextEntry): ColoredText | null {
    const { grid } = this
    const { app, sheet, theme, z, painter } = grid
    const { r, c, at, style, result } = entry
    if (result?.icon?.only || this.isEdited(r, c)) return null
    const display = grid.cellDisplay(r, c, style)
    if (!display) return null
    const link = sheet.links.size > 0 && sheet.links.has(KEY(r, c))
    const { showFormulas } = app
    const box = this.boxOf(entry, display, style)
    const neighbours = this.neighboursOf(entry)
    const laid = layText({ display, style, box, merged: at < 0, showFormulas, link, neighbours }, z, painter)
    if (!laid) return null
    const color = letterColor(style, result, display, link)
    const ground = this.barUnder(laid, entry) ?? result?.fill ?? groundOf(style)
    const text = { laid, color: textColor(theme, color, ground) }
    return this.filters.some(target => showsButton(target, r, c)) ? besideButton(painter, text, box, z) : text
  }

  /** The colour of the bar that the middle of a text lies on, if any. */
  private barUnder({ lines: [line], font }: LaidText, { box, result }: TextEntry): string | undefined {
    if (!result?.bar || !line) return undefined
    const width = this.grid.painter.width(line.text, font)
    const middle = line.x + { left: 0.5, center: 0, right: -0.5 }[line.align] * width
    return barAt(box, result.bar, middle)
  }

  /** Where a text stands in its cell: beside the icon, which is smaller where a number needs the room. */
  private boxOf({ box, decoration }: TextEntry, { text }: CellDisplay, style: Style): Box {
    if (!decoration?.result.icon || decoration.result.icon.idx < 0) return box
    const { painter, z } = this.grid
    decoration.iconSide = iconBeside(box, z, painter.width(text, cssFont(style, z)) + 2 * INSET * z)
    return boxBeside(box, decoration.iconSide)
  }

  /** The editor shows the text of its cell, which may be shorter by now. */
  private isEdited(r: number, c: number): boolean {
    const { app, sheet, isScreen } = this.grid
    const { editor } = app
    return isScreen && editor.active && editor.originalOf({ uid: sheet.uid, r, c }) !== null
  }

  /** Takes the gridlines away under text that runs over a neighbour, unless that has a fill. */
  private clearUnder({ r, at, box }: TextEntry, n: number): void {
    const { cols, first, last } = this
    const i = at + n
    const col = cols[i]!
    if (i < first || i > last || col.w <= 0 || this.isFilled(r, col.c)) return
    const before = cols[i - 1]
    this.paper.clear(col.x, box.y, col.w, box.h, before === undefined || !this.isFilled(r, before.c))
  }
  private isFilled(r: number, c: number): boolean {
    return hasFill(this.looks.styleOf(r, c), this.looks.resultOf(r, c))
  }
}

/** The colour that the letters of a cell have of their own, if any: that of its number format comes first. */
export function letterColor(
  style: Style,
  result: ConditionalResult | null,
  display: CellDisplay | null,
  isLink: boolean,
): string | undefined {
  const color = result?.color ?? style.color
  return isLink ? (color ?? LINK) : (display?.color ?? color)
}
