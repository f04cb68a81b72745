// Margins and papers as menus and dialogs offer them.
import { PAPERS as SIZES } from '../../../engine/pages/paper.ts'
import type { Margins } from '../../../engine/workbook/page-setup.ts'

const margins = (top: number, side: number, header: number): Margins => ({
  top,
  bottom: top,
  left: side,
  right: side,
  header,
  footer: header,
})
export const MARGINS: readonly [name: string, margins: Margins][] = [
  ['Normal', margins(0.75, 0.7, 0.3)],
  ['Wide', margins(1, 1, 0.5)],
  ['Narrow', margins(0.75, 0.25, 0.3)],
]

/** Papers by name, with their size in words. */
export const PAPERS: readonly [name: string, size: string][] = [...SIZES].map(([name, [width, height]]) => [
  name,
  `${width}" x ${height}"`,
])
