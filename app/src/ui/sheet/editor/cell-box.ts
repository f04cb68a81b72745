// The text box over the edited cell. It looks like the cell, shows its text where the cell shows it, and
// grows with what is typed.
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

/** Cuts a box off where its cell would be scrolled behind headers, frozen panes or scroll bars. */
function clipToCells(layout: GridLayout, r: number, c: number, { x, y, w, h }: Box): string {
  const left = layout.hdrW + (layout.colMap.get(c)?.frozen ? 0 : layout.frozenW)
  const top = layout.hdrH + (layout.rowMap.get(r)?.frozen ? 0 : layout.frozenH)
  if (y + h - top < 2 || x + w - left < 2) return UNSEEN
  // Its line reaches a pixel beyond it on every side.
  const cut = [top - y, x + w - layout.W, y + h - layout.H, left - x].map(beyond => (beyond > 1 ? beyond : -1))
  return `inset(${cut.map(pixels => `${pixels}px`).join(' ')})`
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

  private applyStyle(): void {
    const { ta, style, grid } = this
    const { theme, z } = grid
    const { hAlign, indent = 0 } = style
    this.font = cssFont(style, z)
    Object.assign(ta.style, {
      font: this.font.replace('px ', `px/${LINE_HEIGHT} `),
      color: textColor(theme, style.color, style.fill),
      background: style.fill ?? theme.bg,
      textAlign: hAlign === 'center' || hAlign === 'right' ? hAlign : 'left',
    })
    ta.style.setProperty('--zoom', String(z))
    this.indent = hAlign === 'center' ? 0 : indent * INDENT * z
    ta.style.setProperty('--indent-left', `${hAlign === 'right' ? 0 : this.indent}px`)
    ta.style.setProperty('--indent-right', `${hAlign === 'right' ? this.indent : 0}px`)
  }

  /** Places the box over the cell (r, c), or the merged area that begins there; true when anything changed. */
  place(r: number, c: number, cell: Box): boolean {
    const { ta, grid } = this
    const layout = grid.layout ?? grid.computeLayout()
    const { x, y, w, h } = cell
    // A formula is read in lines of its own, however narrow its cell is.
    const wraps = ta.classList.contains('wrap') && !isFormula(ta.value)
    const laidOutFor = [x, y, w, h, layout.W, layout.H, grid.z, wraps, ta.value].join()
    if (laidOutFor === this.laidOutFor) return false
    this.laidOutFor = laidOutFor
    this.applyStyle()
    ta.style.whiteSpace = wraps ? '' : 'pre'

    const longest = this.indent + Math.max(...ta.value.split('\n').map(line => grid.painter.width(line, this.font)))
    const room = Math.max(w + 2, layout.W - x - BEHIND_BOX)
    const box = { x: x - 1, y: y - 1, w: wraps ? w + 2 : Math.min(Math.max(w + 2, longest + BEHIND_TEXT), room), h: 0 }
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
    const clipPath = clipToCells(layout, r, c, box)
    this.isInSight = clipPath !== UNSEEN
    Object.assign(ta.style, { paddingTop: `${Math.max(1, above)}px`, height: `${box.h}px`, clipPath })
    return true
  }
}
