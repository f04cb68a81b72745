// The canvas view of a window's active sheet. The class is put together here from the files that hold
// its operations by topic; a feature that adds operations of its own does it in the same way.
import { extend } from '../../compose.ts'
import { type DragOperations, dragging } from './drags.ts'
import { Grid } from './grid.ts'
import { type HitOperations, hitTesting } from './hit.ts'
import { type MouseOperations, mouse } from './mouse.ts'
import { type PaintOperations, painting } from './paint.ts'
import { type PositionOperations, positions } from './positions.ts'
import { type ScrollOperations, scrolling } from './scroll.ts'
import { type TextOperations, texts } from './text.ts'

declare module './grid.ts' {
  interface Grid extends PositionOperations, TextOperations, PaintOperations {}
  interface Grid extends HitOperations, ScrollOperations, MouseOperations, DragOperations {}
}

for (const operations of [positions, texts, painting, hitTesting, scrolling, mouse, dragging]) extend(Grid, operations)

export { type GridTheme, REF_COLORS, THEMES } from './colors.ts'
export type { CellDisplay } from './display.ts'
export type { Box, GridDrag, Point } from './drag.ts'
export { cssFont, DEFAULT_FONT, DEFAULT_SIZE, FONT_FALLBACK, setDefaultFont, standInsFor } from './fonts.ts'
export type { GridLayout, LayoutCol, LayoutRow, Pane } from './layout.ts'
export { Grid }
