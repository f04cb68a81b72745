// The mouse on the grid's canvas: cursors and notes under it, what a press starts, double clicks and
// context menus. The drags that a press starts go on in `drags.ts`.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { holdsCell } from '../../../engine/core/rects.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { CellTarget } from '../../widgets/dialogs.ts'
import { closeMenus } from '../../widgets/index.ts'
import { signAt } from './auditing.ts'
import type { GridDrag, Point } from './drag.ts'
import { pointTo } from './drags.ts'
import type { Grid } from './grid.ts'
import type { Hit, PageZone } from './hit.ts'
import { SPLIT_BAR } from './layout.ts'

/** Pixels around a split bar and the selection's edge where they can be taken. */
const BAR = 4
const EDGE = 3

const ctrlOf = (event: MouseEvent): boolean => event.ctrlKey || event.metaKey

const samePage = (a: PageZone | null, b: PageZone | null): boolean =>
  a?.kind === b?.kind && a?.r1 === b?.r1 && a?.c1 === b?.c1

/** Cursor over each area that has one of its own, where nothing in it asks for another. */
const AREA_CURSORS: { readonly [area in Hit['area']]?: string } = {
  hf: 'text',
  colHeader: 's-resize',
  rowHeader: 'e-resize',
}

const isPointable = ({ area }: Hit): boolean => area === 'cell' || area === 'colHeader' || area === 'rowHeader'

/** Gives the pressed cell, column or row to who asks for a reference. */
function pressCells(target: CellTarget, { area, r, c }: Hit, extending: boolean): GridDrag {
  target.pointStart(Math.max(0, r), Math.max(0, c), extending)
  if (area === 'cell') return { type: 'point', target }
  const whole = area === 'colHeader' ? 'col' : 'row'
  pointTo(target, whole, r, c)
  return { type: 'point', target, whole }
}

const hovering: { hoveredZone: PageZone | null } = { hoveredZone: null }

const operations = {
  /** The page header or footer under the mouse, which the Page Layout view highlights. */
  ...hovering,

  /** Installs the mouse handlers; once per window. */
  bindMouse(this: Grid): void {
    const { canvas } = this
    const inPane = (handle: (event: MouseEvent) => void) => (event: MouseEvent) => {
      const { x, y } = this.pos(event)
      this.withPane(this.paneAt(x, y), () => handle(event))
    }
    canvas.addEventListener('mousedown', event => {
      const { x, y } = this.pos(event)
      const pane = this.paneAt(x, y)
      this.pressed = { x, time: Date.now() }
      this.withPane(pane, () => this.onDown(event))
      if (this.drag) this.drag.pane = pane
    })
    canvas.addEventListener(
      'dblclick',
      inPane(event => this.onDbl(event)),
    )
    canvas.addEventListener('mousemove', event => {
      if (!this.drag) inPane(() => this.onHover(event))(event)
    })
    canvas.addEventListener('mouseleave', () => this.app.hideNote())
    canvas.addEventListener('contextmenu', event => {
      event.preventDefault()
      inPane(() => this.onContext(event))(event)
    })
    canvas.addEventListener('wheel', event => this.onWheel(event), { passive: false })
    const whileDragging = (handle: (event: MouseEvent) => void) => (event: MouseEvent) => {
      if (this.drag) this.withPane(this.paneOfDrag(), () => handle(event))
    }
    addEventListener(
      'mousemove',
      whileDragging(event => this.onDragMove(event)),
    )
    addEventListener(
      'mouseup',
      whileDragging(event => this.onUp(event)),
    )
  },

  /** An event's place on the canvas. */
  pos(this: Grid, event: MouseEvent): Point {
    const { left, top } = this.canvas.getBoundingClientRect()
    return { x: event.clientX - left, y: event.clientY - top }
  },

  /** The cell under the mouse, whatever lies over the canvas there; null beside the cells. */
  cellUnder(this: Grid, event: MouseEvent): CellPos | null {
    if (!document.elementsFromPoint(event.clientX, event.clientY).includes(this.canvas)) return null
    const { x, y } = this.pos(event)
    const { area, r, c } = this.withPane(this.paneAt(x, y), () => this.hit(x, y))
    return area === 'cell' ? { r, c } : null
  },

  /** The axis of the split bar under a point: "xy" where both cross. */
  splitBarAt(this: Grid, { x, y }: Point): 'x' | 'y' | 'xy' | null {
    const { layout } = this
    if (!layout) return null
    const onY = layout.splitR && Math.abs(y - layout.hdrH - layout.frozenH + SPLIT_BAR / 2) <= BAR
    const onX = layout.splitC && Math.abs(x - layout.hdrW - layout.frozenW + SPLIT_BAR / 2) <= BAR
    if (onY) return onX ? 'xy' : 'y'
    return onX ? 'x' : null
  },

  /** Whether a point is on the edge by which the selected cells are moved. */
  isNearSelectionEdge(this: Grid, { x, y }: Point): boolean {
    const { ranges } = this.app.sel
    const range = ranges[0]!
    if (ranges.length !== 1 || this.app.editor.active || this.app.hasSelectedDrawing()) return false
    const box = this.rectOf(range.r1, range.c1, Math.min(range.r2, MAX_ROWS - 1), Math.min(range.c2, MAX_COLS - 1))
    const near = (a: number, b: number): boolean => Math.abs(a - b) <= EDGE
    const withinX = x >= box.x && x <= box.x + box.w
    const withinY = y >= box.y && y <= box.y + box.h
    return (
      (withinX && (near(y, box.y) || near(y, box.y + box.h))) || (withinY && (near(x, box.x) || near(x, box.x + box.w)))
    )
  },

  /** The mouse moves over the canvas with no drag in progress. */
  onHover(this: Grid, event: MouseEvent): void {
    const { app, canvas } = this
    const p = this.pos(event)
    const bar = this.splitBarAt(p)
    if (bar) {
      canvas.style.cursor = bar === 'xy' ? 'move' : bar === 'y' ? 'row-resize' : 'col-resize'
      return
    }
    if (app.objHover(p)) return
    const hit = this.hit(p.x, p.y)
    const zone = hit.area === 'hf' ? hit.zone : null
    if (!samePage(zone, this.hoveredZone)) {
      this.hoveredZone = zone
      this.invalidate()
    }
    canvas.style.cursor = this.cursorAt(hit, ctrlOf(event))
    if (hit.area === 'cell') app.hoverCell(hit.r, hit.c, p)
    else app.hideNote()
  },

  cursorAt(this: Grid, hit: Hit, ctrl: boolean): string {
    if (hit.area === 'colHeader' && hit.resizeCol !== undefined) return 'col-resize'
    if (hit.area === 'rowHeader' && hit.resizeRow !== undefined) return 'row-resize'
    if (this.app.painter && isPointable(hit)) return 'copy'
    if (hit.area !== 'cell') return AREA_CURSORS[hit.area] ?? 'default'
    if (hit.fillHandle) return 'crosshair'
    if (hit.filterTarget || hit.validationBtn) return 'default'
    if (ctrl && this.app.linkAt(hit.r, hit.c)) return 'pointer'
    return hit.onEdge ? 'move' : 'cell'
  },

  /** The mouse is pressed on the canvas. */
  onDown(this: Grid, event: MouseEvent): void {
    const { app } = this
    const { editor } = app
    closeMenus()
    const p = this.pos(event)
    const hit = this.hit(p.x, p.y)
    if (event.button !== 0 || hit.area === 'ruler') return
    const { picker } = app.dialogs
    if (picker) {
      event.preventDefault()
      if (isPointable(hit)) this.drag = pressCells(picker, hit, event.shiftKey)
      return
    }
    if (hit.area === 'hf' && !app.objMode) {
      if (editor.commit()) app.editHeaderFooter(hit.zone, hit.zone.part)
      event.preventDefault()
      return
    }
    if (hit.area === 'outlineLevel') {
      app.outlineShowLevel(hit.axis, hit.level)
      return
    }
    if (hit.area === 'outlineRow' || hit.area === 'outlineCol') {
      const isRow = hit.area === 'outlineRow'
      app.outlineToggleAt(isRow ? 'row' : 'col', isRow ? hit.r : hit.c, hit.level)
      return
    }
    if (isPointable(hit) && editor.canPoint()) {
      event.preventDefault()
      if (ctrlOf(event)) editor.keepPoint()
      this.drag = pressCells(editor, hit, event.shiftKey)
      return
    }
    if (!editor.commit()) {
      event.preventDefault()
      return
    }
    this.canvas.focus()
    const axis = this.splitBarAt(p)
    if (axis) {
      this.drag = { type: 'splitBar', axis }
      return
    }
    if (app.objMouseDown(p, event)) return
    app.selectDrawings([])
    this.drag = this.pressSheet(hit, p, event)
  },

  /** What a press on headers and cells does; the drag that it starts, or null. */
  pressSheet(this: Grid, hit: Hit, p: Point, event: MouseEvent): GridDrag | null {
    const { app, sheet } = this
    const { shiftKey } = event
    const ctrl = ctrlOf(event)
    switch (hit.area) {
      case 'corner':
        app.selectAll()
        return null
      case 'colHeader': {
        const c = hit.resizeCol
        if (c !== undefined) return { type: 'resizeCol', c, x0: p.x, w0: sheet.ownColWidth(c) }
        app.selectCols(hit.c, shiftKey, ctrl)
        return { type: 'cols' }
      }
      case 'rowHeader': {
        const r = hit.resizeRow
        if (r !== undefined) return { type: 'resizeRow', r, y0: p.y, h0: sheet.rowHeight(r) }
        app.selectRows(hit.r, shiftKey, ctrl)
        return { type: 'rows' }
      }
      case 'cell': {
        const { r, c } = hit
        const src = { ...app.range }
        const select = (): GridDrag => {
          app.selectCell(r, c, shiftKey, ctrl)
          return { type: 'cells' }
        }
        // Whatever lies there, the painter paints the cells that are pressed.
        if (app.painter) return select()
        if (hit.filterTarget || hit.validationBtn) {
          // The browser would give the keyboard back to the sheet, and what is typed next would land in a cell.
          event.preventDefault()
          if (hit.filterTarget) app.openFilterMenu(c, event.clientX, event.clientY, hit.filterTarget)
          else app.openValidationList()
          return null
        }
        if (hit.fillHandle) return { type: 'fill', src, from: p, target: null }
        if (hit.onEdge) return { type: 'move', src, r0: r, c0: c, copy: ctrl, target: null }
        if (!ctrl || !app.linkAt(r, c)) return select()
        app.followLink(r, c)
        return null
      }
      default:
        return null
    }
  },

  onDbl(this: Grid, event: MouseEvent): void {
    const { app } = this
    const p = this.pos(event)
    const bar = this.splitBarAt(p)
    if (bar) {
      app.removeSplit(bar)
      return
    }
    if (app.objDblClick(p)) return
    const sign = signAt(this, p)
    if (sign) {
      app.openTraced(sign.cells, event)
      return
    }
    const hit = this.hit(p.x, p.y)
    if (hit.area === 'colHeader' && hit.resizeCol !== undefined) app.autofitCols(hit.resizeCol)
    else if (hit.area === 'rowHeader' && hit.resizeRow !== undefined) app.autofitRows(hit.resizeRow)
    if (hit.area !== 'cell') return
    const { r, c } = hit
    if (hit.fillHandle) app.fillDownDoubleClick()
    else if (!hit.filterTarget && !hit.validationBtn && !app.editor.active) app.openCell(r, c, event.shiftKey)
  },

  onContext(this: Grid, event: MouseEvent): void {
    const { app } = this
    const p = this.pos(event)
    if (app.objContext(p, event)) return
    app.editor.commit()
    // Beside a selected chart no cells show as selected: the menu is about those under the mouse, no longer about it.
    const ranges = app.hasSelectedDrawing() ? [] : app.sel.ranges
    app.selectDrawings([])
    const hit = this.hit(p.x, p.y)
    // Menus are about what is selected; protection may keep the cells under the mouse from that.
    if (hit.area === 'cell') {
      if (!ranges.some(range => holdsCell(range, hit.r, hit.c))) app.selectCell(hit.r, hit.c)
      if (app.inSelection(hit.r, hit.c)) app.showCellMenu(event.clientX, event.clientY)
    } else if (hit.area === 'colHeader') {
      const isCovered = ranges.some(g => hit.c >= g.c1 && hit.c <= g.c2 && g.r1 === 0 && g.r2 >= MAX_ROWS - 1)
      if (!isCovered) app.selectCols(hit.c)
      if (app.inSelection(MAX_ROWS - 1, hit.c)) app.showHeaderMenu('col', event.clientX, event.clientY)
    } else if (hit.area === 'rowHeader') {
      const isCovered = ranges.some(g => hit.r >= g.r1 && hit.r <= g.r2 && g.c1 === 0 && g.c2 >= MAX_COLS - 1)
      if (!isCovered) app.selectRows(hit.r)
      if (app.inSelection(hit.r, MAX_COLS - 1)) app.showHeaderMenu('row', event.clientX, event.clientY)
    }
  },
}
export type MouseOperations = typeof operations
export const mouse: MouseOperations = operations
