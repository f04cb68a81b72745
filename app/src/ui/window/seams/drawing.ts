// Charts, sparklines, drawing objects, ink and pages, as the grid, keys and the clipboard call them.
import type { ClipContent } from '../../../../bridge.ts'
import type { ChartRecord, ObjectRecord } from '../../../engine/workbook/records.ts'
import type { PageZone } from '../../sheet/grid/hit.ts'
import type { Grid, GridDrag, Point } from '../../sheet/grid/index.ts'
import type { MenuItems } from '../../widgets/index.ts'

/** One of the user's pens. */
export interface Pen {
  id: string
  tool: 'pen' | 'pencil' | 'highlighter'
  color: string
  /** Pixels. */
  width: number
}

export interface DrawTool {
  tool: 'pen' | 'pencil' | 'highlighter' | 'lasso' | 'eraser' | 'pointEraser'
  penId?: string
}

const state: {
  selObjs: readonly string[]
  objMode: { type: string } | null
  drawTool: DrawTool | null
  /** The drawing ruler, while it shows. */
  ruler: object | null
  /** What the Eraser button erases with. */
  eraserKind: 'eraser' | 'pointEraser'
  /** Drawn lines become shapes. */
  inkToShape: boolean
} = {
  selObjs: [],
  objMode: null,
  drawTool: null,
  ruler: null,
  eraserKind: 'eraser',
  inkToShape: false,
}

export const drawing = {
  ...state,

  // charts
  chartMenuItems(kind: string, chart: ChartRecord): MenuItems {
    return []
  },
  /** Shows or hides the buttons beside the selected chart. */
  placeChartTools(): void {},
  saveChartPicture(): void {},
  drawSparklines(grid: Grid): void {},
  clearSparklines(): void {},

  // objects
  /** A picture of cells is being taken: nothing that belongs to the window is drawn. */
  capturing: false,
  /** The picture is to look as printed: without the sheet's background. */
  withoutBackground: false,
  /** Objects were copied last: they are what Paste inserts. */
  objClipFresh: false,
  drawDrawings(grid: Grid): void {},
  selectObjs(ids: readonly string[]): void {},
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
  endObjText(commit?: boolean): void {},
  /** Refreshes the Selection pane when it is open. */
  renderSelPane(): void {},
  /** Inserts the clipboard's picture when it holds nothing else; true when it did. */
  async pasteImageIfAny(content: Partial<ClipContent>): Promise<boolean> {
    return false
  },
  setDrawTool(tool: DrawTool | null): void {},
  /** The selected objects of the active sheet, the first selected first. */
  selectedObjs(): ObjectRecord[] {
    return []
  },
  insertPicture(): void {},
  changePicture(): void {},
  pasteAsPicture(): void {},
  copyAsPicture(): void {},
  iconsDialog(): void {},
  insertTextBox(): void {},
  beginObjText(object: ObjectRecord): void {},
  objAltText(): void {},
  formatObjDialog(): void {},
  objSizeDialog(): void {},
  deleteObjs(): void {},
  zOrder(where: 'front' | 'forward' | 'back' | 'backward'): void {},
  toggleSelectObjects(): void {},
  toggleSelPane(): void {},
  /** The entries of a menu of drawing objects; null for other menus. */
  objMenuItems(menu: string): MenuItems | null {
    return null
  },
  /** Name of the ribbon's tab for the selected objects. */
  objFormatLabel(): string {
    return 'Shape Format'
  },
  /** Fields of the ribbon that show something of the selected objects; null for other kinds. */
  renderRibbonItem(item: { t: string }): HTMLElement | null {
    return null
  },

  // ink
  pens(): Pen[] {
    return []
  },
  penLabel(pen: Pen): string {
    return 'Pen'
  },
  penIcon(pen: Pen): string {
    return 'pen'
  },
  penMenuItems(pen: string): MenuItems {
    return []
  },
  addPen(tool: Pen['tool']): void {},
  toggleRuler(): void {},
  inkReplay(): void {},

  // pictures of something else
  insertMapChart(): void {},
  insert3DModel(): void {},
  smartArtDialog(): void {},
  screenshotMenu(anchor: HTMLElement | null): void {},
  insertSignatureLine(): void {},
  insertObjectDialog(): void {},
  equationDialog(): void {},

  // pages
  /** Opens the header of the page at the active cell for typing. */
  insertHeaderFooter(): void {},
  /** Opens a page's header or footer for typing, at one of its three parts. */
  editHeaderFooter(zone: PageZone, part?: number): void {},
  /** Ends the editing of a header or footer, keeping what was typed. */
  endHeaderFooter(): void {},
  /** Has the Page Layout view lay out its pages anew. */
  pagesChanged(): void {},
}
