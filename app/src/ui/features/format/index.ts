// The look of cells: fonts, fills, borders, number formats, styles and merged areas.
import type { App } from '../../app.ts'
import { installBorders } from './borders.ts'
import { installCellStyles } from './cell-styles.ts'
import { installFormatting } from './formats.ts'
import { installMerging } from './merge.ts'
import { installFormatCommands } from './operations.ts'
import { installPainter } from './painter.ts'

export function installFormats(app: typeof App): void {
  installFormatting(app)
  installFormatCommands(app)
  installBorders(app)
  installMerging(app)
  installPainter(app)
  installCellStyles(app)
}
