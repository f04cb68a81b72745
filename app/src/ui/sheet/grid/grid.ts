// The canvas view of the active sheet. There is one per window; it paints at most once per display
// frame, whatever is asked of it in between. Its operations are written by topic in the files beside
// this one, each for `this: Grid`, and `index.ts` puts them together.
import { type OutlineGroup, outlineGroups } from '../../../engine/workbook/outline.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { byId } from '../../widgets/index.ts'
import { type GridTheme, THEMES } from './colors.ts'
import type { GridDrag } from './drag.ts'
import { labelFont } from './fonts.ts'
import { type GridLayout, layOut, type Pane } from './layout.ts'
import { Painter } from './painter.ts'
import { scrolledNow } from './scrolled.ts'

/** Milliseconds between two steps of the moving border around copied cells. */
const MARCH = 120

export class Grid {
  readonly app: App
  /** Takes the keyboard focus while no text is edited. */
  readonly canvas: HTMLCanvasElement
  readonly ctx: CanvasRenderingContext2D
  readonly painter: Painter
  /** Holds the canvas, the scroll bars, the cell editor and the popups over the cells. */
  readonly wrap: HTMLElement
  readonly vs: HTMLElement
  readonly hs: HTMLElement
  readonly vthumb: HTMLElement
  readonly hthumb: HTMLElement
  /** The layout of the last paint; null before the first one. */
  layout: GridLayout | null = null
  /** A repaint was asked for and has not run yet. */
  needs = false
  drag: GridDrag | null = null
  /** Where the mouse was pressed last, in pixels from the left, and when. */
  pressed = { x: 0, time: 0 }
  /** Phase 0 to 7 of the moving border around copied cells. */
  marchOffset = 0
  /** The pane that positions are measured in; null for the whole canvas. */
  pane: Pane | null = null
  /** Counts the paints. */
  frame = 0
  /** Unfrozen rows and columns shown, less one, and those that the scroll bars span. */
  ext: { visR: number; visC: number; maxR: number; maxC: number } | null = null
  /** Asks for a repaint; always the same function, for those who keep a list of whom to call. */
  readonly repaint = (): void => this.invalidate()
  /** Outline groups of the sheet, as long as the workbook does not change. */
  private outlines: { sheet: Sheet; version: number; row?: OutlineGroup[]; col?: OutlineGroup[] } | null = null
  /** The canvas in pixels of the display, as the browser last told it. */
  private exactSize: { width: number; height: number } | null = null

  constructor(app: App) {
    this.app = app
    this.canvas = byId<HTMLCanvasElement>('grid')
    // Without transparency the browser can draw letters at their sharpest.
    this.ctx = this.canvas.getContext('2d', { alpha: false })!
    this.painter = new Painter(this.ctx)
    this.wrap = byId('gridWrap')
    this.vs = byId('vscroll')
    this.hs = byId('hscroll')
    this.vthumb = byId('vthumb')
    this.hthumb = byId('hthumb')
    this.watchSize()
    document.fonts.addEventListener('loadingdone', () => {
      this.painter.forgetWidths()
      this.app.refitRows()
      this.invalidate()
    })
    this.bindMouse()
    this.bindScrollbars()
    setInterval(() => this.march(), MARCH)
  }

  private watchSize(): void {
    new ResizeObserver(() => this.invalidate()).observe(this.wrap)
    const exact = new ResizeObserver(entries => {
      const box = entries.at(-1)?.devicePixelContentBoxSize?.[0]
      if (box) this.exactSize = { width: box.inlineSize, height: box.blockSize }
      this.invalidate()
    })
    exact.observe(this.canvas, { box: 'device-pixel-content-box' })
  }

  private march(): void {
    const { clip } = this.app
    if (!clip?.active || clip.uid !== this.sheet.uid) return
    this.marchOffset = (this.marchOffset + 1) % 8
    this.invalidate()
  }

  get sheet(): Sheet {
    return this.app.sheet
  }
  /** Zoom factor: 1 at 100%. */
  get z(): number {
    return (this.sheet.zoom || 100) / 100
  }
  get theme(): GridTheme {
    // Pictures of cells are for others, like what is printed.
    return this.app.options.darkCells && !this.app.capturing ? THEMES.dark : THEMES.light
  }
  get gridlines(): string | null {
    return this.sheet.showGrid ? this.app.options.gridColor || this.theme.grid : null
  }
  get isScreen(): boolean {
    return true
  }
  /** How many rows and columns stay in place; none where sheets are shown as pages. */
  get frozen(): { readonly rows: number; readonly cols: number } {
    return this.app.viewMode === 'pagelayout' ? { rows: 0, cols: 0 } : this.sheet.freeze
  }
  /** First unfrozen row and column shown. It lives on the sheet. */
  get view(): { top: number; left: number } {
    const { sheet } = this
    sheet.view ??= { top: this.frozen.rows, left: this.frozen.cols }
    return sheet.view
  }

  /** Outline groups of the sheet's rows or columns. */
  outline(axis: 'row' | 'col'): readonly OutlineGroup[] {
    const { sheet } = this
    const { version } = this.app
    if (this.outlines?.sheet !== sheet || this.outlines.version !== version) this.outlines = { sheet, version }
    this.outlines[axis] ??= outlineGroups(sheet, axis)
    return this.outlines[axis]
  }

  /** Asks for one repaint on the next display frame. */
  invalidate(): void {
    if (this.needs) return
    this.needs = true
    requestAnimationFrame(() => {
      this.needs = false
      this.render()
    })
  }

  /** Works out again where everything is, and keeps it as `layout`. */
  computeLayout(): GridLayout {
    const { canvas, sheet, painter } = this
    const font = labelFont(11, this.z)
    const surface = {
      W: canvas.clientWidth,
      H: canvas.clientHeight,
      labelWidth: (text: string) => painter.width(text, font),
      // Groups come level by level.
      deepestLevel: (axis: 'row' | 'col') => this.outline(axis).at(-1)?.level ?? 0,
      scrolled: scrolledNow(this),
    }
    const pages = this.plBands() && {
      ruler: this.plRuler(),
      beforeRow: (r: number) => this.plPreRow(r),
      beforeCol: (c: number) => this.plPreCol(c),
    }
    let layout = layOut(sheet, surface, pages)
    while (this.app.fitShown(sheet, layout.rows)) layout = layOut(sheet, surface, pages)
    this.layout = layout
    return layout
  }

  /** Gives the canvas as many pixels as the display shows of it, so that nothing is blurred. */
  fitCanvas(): void {
    const { canvas, exactSize } = this
    const scale = window.devicePixelRatio || 1
    let width = Math.round(canvas.clientWidth * scale)
    let height = Math.round(canvas.clientHeight * scale)
    // The browser rounds by the canvas's place on the page, so its own count can differ by one.
    if (exactSize && Math.abs(exactSize.width - width) <= 1 && Math.abs(exactSize.height - height) <= 1) {
      ;({ width, height } = exactSize)
    }
    if (canvas.width !== width) canvas.width = width
    if (canvas.height !== height) canvas.height = height
    this.painter.begin(scale)
  }
}
