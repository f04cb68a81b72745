// Charts, sparklines, drawing objects, ink and pages, as the grid, menus and the clipboard call them.
import type { ClipContent } from '../../../bridge.ts'
import type { ChartRecord, ObjectRecord } from '../../engine/workbook/records.ts'
import type { MenuItems } from '../dom/index.ts'
import type { PageZone } from '../grid/hit.ts'
import type { Grid, GridDrag } from '../grid/index.ts'

/** A point of the grid's canvas. */
export interface Point {
  x: number
  y: number
}
export interface Pen {
  id: string
  tool: 'pen' | 'pencil' | 'highlighter'
  color: string
  width: number
}
export interface DrawTool {
  tool: Pen['tool'] | 'lasso' | 'eraser' | 'pointEraser'
  penId?: string
}

const state: {
  selChart: string | null
  selObjs: readonly string[]
  objMode: { type: string } | null
  drawTool: DrawTool | null
  ruler: object | null
} = { selChart: null, selObjs: [], objMode: null, drawTool: null, ruler: null }

export const drawing = {
  ...state,

  // charts
  insertChart(type: string, sub?: string): void {},
  /** A chart of the active sheet. */
  findChart(id: string | null): ChartRecord | null {
    return null
  },
  selectChart(id: string | null): void {},
  chartAct(label: string, change: (chart: ChartRecord) => void): void {},
  deleteChart(): void {},
  copyChart(cut?: boolean): void {},
  pasteChart(): void {},
  duplicateChart(): void {},
  switchRowCol(): void {},
  async saveChartPicture(): Promise<void> {},
  chartMenuItems(kind: string, chart: ChartRecord): MenuItems {
    return []
  },
  /** Shows or hides the buttons beside the selected chart. */
  placeChartTools(): void {},
  insertSparkline(type: 'line' | 'column' | 'winloss', data: string, location: string): boolean {
    return false
  },
  clearSparklines(): void {},
  drawSparklines(grid: Grid): void {},

  // objects
  /** A picture of cells is being taken: nothing that belongs to the window is drawn. */
  capturing: false,
  /** The picture is to look as printed: without the sheet's background. */
  withoutBackground: false,
  /** A chart or objects were copied last: they are what Paste inserts. */
  chartClipFresh: false,
  objClipFresh: false,
  drawDrawings(grid: Grid): void {},
  selectObjs(ids: readonly string[]): void {},
  /** Selected objects in the order of selecting. */
  selectedObjs(): ObjectRecord[] {
    return []
  },
  addObject(object: Partial<ObjectRecord>, label?: string): ObjectRecord | null {
    return null
  },
  deleteObjs(): void {},
  duplicateObjs(): void {},
  copyObjs(cut?: boolean): void {},
  pasteObjs(): void {},
  /** Each answers whether it took the event. */
  objMouseDown(point: Point, event: MouseEvent): boolean {
    return false
  },
  objHover(point: Point): boolean {
    return false
  },
  objDblClick(point: Point): boolean {
    return false
  },
  objContext(point: Point, event: MouseEvent): boolean {
    return false
  },
  objWheel(point: Point, event: WheelEvent): boolean {
    return false
  },
  objKey(event: KeyboardEvent): boolean {
    return false
  },
  objDragMove(drag: GridDrag, point: Point, event: MouseEvent): void {},
  objDragUp(drag: GridDrag, event: MouseEvent): void {},
  beginObjText(object: ObjectRecord, options?: object): void {},
  endObjText(commit?: boolean): void {},
  objFormatLabel(): string {
    return 'Shape Format'
  },
  renderRibbonItem(item: { kind?: string }): HTMLElement | null {
    return null
  },
  objMenuItems(id: string): MenuItems | HTMLElement | null {
    return null
  },
  async insertPicture(): Promise<void> {},
  async changePicture(): Promise<void> {},
  insertTextBox(): void {},
  iconsDialog(): void {},
  formatObjDialog(): void {},
  objSizeDialog(): void {},
  async objAltText(): Promise<void> {},
  zOrder(to: 'front' | 'forward' | 'back' | 'backward'): void {},
  toggleSelPane(): void {},
  /** Refreshes the Selection pane when it is open. */
  renderSelPane(): void {},
  toggleSelectObjects(): void {},
  async copyAsPicture(): Promise<void> {},
  async pasteAsPicture(): Promise<void> {},
  /** Inserts the clipboard's picture when it holds nothing else; true when it did. */
  async pasteImageIfAny(content: Partial<ClipContent>): Promise<boolean> {
    return false
  },

  // ink
  pens(): Pen[] {
    return []
  },
  addPen(tool: Pen['tool']): void {},
  penIcon(pen: Pen): string {
    return 'pen'
  },
  penLabel(pen: Pen): string {
    return 'Pen'
  },
  penMenuItems(id: string): MenuItems {
    return []
  },
  setDrawTool(tool: DrawTool | null): void {},
  toggleRuler(): void {},
  inkReplay(): void {},

  // pages
  insertHeaderFooter(): void {},
  /** Opens a page's header or footer for typing, at one of its three parts. */
  editHeaderFooter(zone: PageZone, part?: number): void {},
  /** Ends the editing of a header or footer, keeping what was typed. */
  endHeaderFooter(): void {},
  /** Has the Page Layout view lay out its pages anew. */
  pagesChanged(): void {},
}
