// Charts, sparklines, drawing objects, ink and pages, as the grid, keys and the clipboard call them.
import type { ClipContent } from '../../../../bridge.ts'
import type { ChartRecord } from '../../../engine/workbook/records.ts'
import type { PageZone } from '../../sheet/grid/hit.ts'
import type { Grid, GridDrag, Point } from '../../sheet/grid/index.ts'
import type { MenuItems } from '../../widgets/index.ts'

export interface DrawTool {
  tool: 'pen' | 'pencil' | 'highlighter' | 'lasso' | 'eraser' | 'pointEraser'
  penId?: string
}

const state: {
  selChart: string | null
  selObjs: readonly string[]
  objMode: { type: string } | null
  drawTool: DrawTool | null
} = { selChart: null, selObjs: [], objMode: null, drawTool: null }

export const drawing = {
  ...state,

  // charts
  insertChart(type: string, sub?: string): void {},
  /** A chart of the active sheet. */
  findChart(id: string | null): ChartRecord | null {
    return null
  },
  selectChart(id: string | null): void {},
  deleteChart(): void {},
  copyChart(cut?: boolean): void {},
  pasteChart(): void {},
  duplicateChart(): void {},
  chartMenuItems(kind: string, chart: ChartRecord): MenuItems {
    return []
  },
  /** Shows or hides the buttons beside the selected chart. */
  placeChartTools(): void {},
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

  // pages
  /** Opens a page's header or footer for typing, at one of its three parts. */
  editHeaderFooter(zone: PageZone, part?: number): void {},
  /** Ends the editing of a header or footer, keeping what was typed. */
  endHeaderFooter(): void {},
  /** Has the Page Layout view lay out its pages anew. */
  pagesChanged(): void {},
}
