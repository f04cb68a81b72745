// The canvas view of the active sheet. There is one per window; it paints at most once per display
// frame, whatever is asked of it in between.
import type { CellValue, Style } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { byId } from '../dom/index.ts'

/** A rectangle on the canvas in pixels of the page. */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** Where the last paint put headers, rows, columns and panes. */
export interface GridLayout {
  /** Size of the canvas. */
  W: number
  H: number
  /** Width of the row headers and height of the column headers. */
  hdrW: number
  hdrH: number
}

/** What a cell shows. */
export interface CellDisplay {
  text: string
  align: 'left' | 'center' | 'right'
  isNum: boolean
  value: CellValue
  fmt: string
}

/** A mouse drag in progress; types that begin with "obj" belong to the drawing objects. */
export interface GridDrag {
  type: string
  [field: string]: unknown
}

export class Grid {
  readonly app: App
  /** Takes the keyboard focus while no text is edited. */
  readonly canvas = byId<HTMLCanvasElement>('grid')
  layout: GridLayout | null = null
  /** Unfrozen rows and columns shown, less one. */
  ext: { visR: number; visC: number } | null = null
  drag: GridDrag | null = null

  constructor(app: App) {
    this.app = app
  }

  get sheet(): Sheet {
    return this.app.sheet
  }
  /** Zoom factor: 1 at 100%. */
  get z(): number {
    return (this.sheet.zoom || 100) / 100
  }
  /** First unfrozen row and column shown. It lives on the sheet. */
  get view(): { top: number; left: number } {
    const { sheet } = this
    sheet.view ??= { top: sheet.freeze.rows, left: sheet.freeze.cols }
    return sheet.view
  }

  /** Asks for one repaint on the next display frame. */
  invalidate(): void {}
  /** Paints at once. */
  render(): void {}
  /** Where cells lie on the canvas; null before the first layout. */
  rectOf(r1: number, c1: number, r2: number, c2: number): Box | null {
    return null
  }
  /** What a cell shows under the sheet's formats; null when it shows nothing. */
  cellDisplay(r: number, c: number, style: Style): CellDisplay | null {
    return null
  }
  /** The lines of a wrapped text with the font that `font` names, for a width in pixels. */
  wrapLines(text: string, width: number, font: string): string[] {
    return text.split('\n')
  }
  /** Width of a text in pixels, in a font as `App.cssFont` gives it. */
  textWidth(text: string, font: string): number {
    return text.length * 7
  }
  /** Scrolls the least needed so that a cell is wholly visible. */
  scrollIntoView(r: number, c: number): void {}
  setTop(r: number): void {}
  setLeft(c: number): void {}
  /** Scrolls by visible rows, upward when negative. */
  stepRows(n: number): void {}
  /** A chart's or drawing object's place on the canvas. */
  chartRect(record: { anchor: { r: number; c: number; dx: number; dy: number }; w: number; h: number }): Box | null {
    return null
  }
}

/** Family of cells whose format names no font: the body font of the document theme. */
export let DEFAULT_FONT = 'Calibri'
export function setDefaultFont(family: string | null | undefined): void {
  DEFAULT_FONT = family || 'Calibri'
}
