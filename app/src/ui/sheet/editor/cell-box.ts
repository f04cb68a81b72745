// The text box over the edited cell. It looks like the cell, shows its text where the cell shows it, and
// grows with what is typed.
import { isFromRight } from '../../../engine/core/direction.ts'
import type { Style } from '../../../engine/types.ts'
import { textColor } from '../grid/colors.ts'
import { LINE_HEIGHT } from '../grid/fonts.ts'
import { type Box, cssFont, type Grid, type GridLayout } from '../grid/index.ts'
import { INDENT } from '../grid/text-layout.ts'
import { isFormula } from './formula-text.ts'

/** Free pixels behind the longest line, and between the box and the ends of the grid. */
const BEHIND_TEXT = 14
const BEHIND_BOX = 4

const UNSEEN = 'inset(100%)'

/** Has a text box read its text from the side that its cell will; formulas are always read from the left. */
export function setDirection(box: HTMLTextAreaElement): void {
  const direction = isFormula(box.value) ? 'ltr' : 'auto'
  if (box.dir !== direction) box.dir = direction
}

/** Where cells of a pane can be seen: beside the headers and the frozen ones. */
function paneOf(layout: GridLayout, r: number, c: number): Box {
  const x = layout.hdrW + (layout.colMap.get(c)?.frozen ? 0 : layout.frozenW)
  const y = layout.hdrH + (layout.rowMap.get(r)?.frozen ? 0 : layout.frozenH)
  return { x, y, w: layout.W - x, h: layout.H - y }
}

/** Cuts a box off where its cell would be scrolled behind headers, frozen panes or scroll bars. */
function clipTo(pane: Box, { x, y, w, h }: Box): string {
  const [left, top, right, bottom] = [pane.x, pane.y, pane.x + pane.w, pane.y + pane.h]
  if (y + h - top < 2 || x + w - left < 2) return UNSEEN
  // Its line reaches a pixel beyond it on every side.
  const cut = [top - y, x + w - right, y + h - bottom, left - x].map(beyond => (beyond > 1 ? beyond : -1))
  return `inset(${cut.map(pixels => `${pixels}px`).join(' ')})`
}

/** The part of a cell to type in: of one that is larger than its pane what shows of it. */
function seenPart(cell: Box, pane: Box): Box {
  const part = { ...cell }
  if (cell.w > pane.w) {
    part.x = Math.max(cell.x, pane.x)
    part.w = Math.max(0, Math.min(cell.x + cell.w, pane.x + pane.w - BEHIND_BOX) - part.x)
  }
  if (cell.h > pane.h) {
    part.y = Math.max(cell.y, pane.y)
    part.h = Math.max(0, Math.min(cell.y + cell.h, pane.y + pane.h - BEHIND_BOX) - part.y)
  }
  return part
}

export class CellBox {
  private readonly ta: HTMLTextAreaElement
  private readonly grid: Grid
  private style: Style = {}
  private font = ''
  /** Pixels on the canvas. */
  private indent = 0
  /** Some of the box shows: its cell is not scrolled away. */
  isInSight = true
  /** What the box was last laid out for. */
  private laidOutFor = ''

  constructor(ta: HTMLTextAreaElement, grid: Grid) {
    this.ta = ta
    this.grid = grid
  }

  /** Makes the box look like a cell of this style. */
  useStyle(style: Style): void {
    this.style = style
    this.laidOutFor = ''
    this.ta.classList.toggle('wrap', style.wrap === true)
  }

  private applyStyle(side: 'left' | 'center' | 'right'): void {
    const { ta, style, grid } = this
    const { theme, z } = grid
    const { indent = 0 } = style
    this.font = cssFont(style, z)
    Object.assign(ta.style, {
      font: this.font.replace('px ', `px/${LINE_HEIGHT} `),
      color: textColor(theme, style.color, style.fill),
      background: style.fill ?? theme.bg,
      textAlign: side,
    })
    ta.style.setProperty('--zoom', String(z))
    this.indent = side === 'center' ? 0 : indent * INDENT * z
    ta.style.setProperty('--indent-left', `${side === 'right' ? 0 : this.indent}px`)
    ta.style.setProperty('--indent-right', `${side === 'right' ? this.indent : 0}px`)
  }

  /** The side where the text begins: that of its cell, or of its first letter. */
  private side(): 'left' | 'center' | 'right' {
    const { hAlign } = this.style
    if (hAlign === 'left' || hAlign === 'center' || hAlign === 'right') return hAlign
    return !isFormula(this.ta.value) && isFromRight(this.ta.value) ? 'right' : 'left'
  }

  /** Places the box over the cell (r, c), or the merged area that begins there; true when anything changed. */
  place(r: number, c: number, cell: Box): boolean {
    const { ta, grid } = this
    const layout = grid.layout ?? grid.computeLayout()
    const pane = paneOf(layout, r, c)
    const { x, y, w, h } = seenPart(cell, pane)
    // A formula is read in lines of its own, however narrow its cell is.
    const wraps = ta.classList.contains('wrap') && !isFormula(ta.value)
    const laidOutFor = [x, y, w, h, layout.W, layout.H, grid.z, wraps, ta.value].join()
    if (laidOutFor === this.laidOutFor) return false
    this.laidOutFor = laidOutFor
    const side = this.side()
    this.applyStyle(side)
    ta.style.whiteSpace = wraps ? '' : 'pre'

    const longest = this.indent + Math.max(...ta.value.split('\n').map(line => grid.painter.width(line, this.font)))
    const wanted = wraps ? w + 2 : Math.max(w + 2, longest + BEHIND_TEXT)
    const box = { x: x - 1, y: y - 1, w: wanted, h: 0 }
    // It grows away from the side where the text begins, as the text in the cell does.
    if (side === 'right') box.x = Math.max(pane.x + BEHIND_BOX, x + w + 1 - wanted)
    box.x = Math.min(box.x, x - 1)
    box.w = Math.min(wanted, Math.max(w + 2, layout.W - box.x - BEHIND_BOX))
    Object.assign(ta.style, {
      left: `${box.x}px`,
      top: `${box.y}px`,
      width: `${box.w}px`,
      height: '0',
      paddingTop: '0',
    })

    const textHeight = ta.scrollHeight
    const free = h - textHeight
    const { vAlign } = this.style
    const above = vAlign === 'top' ? 3 : vAlign === 'middle' ? free / 2 + 1 : free
    // What does not fit on the grid scrolls in the box.
    box.h = Math.max(h + 2, Math.min(textHeight + 2, layout.H - box.y - BEHIND_BOX))
    const clipPath = clipTo(pane, box)
    this.isInSight = clipPath !== UNSEEN
    Object.assign(ta.style, { paddingTop: `${Math.max(1, above)}px`, height: `${box.h}px`, clipPath })
    return true
  }
}
