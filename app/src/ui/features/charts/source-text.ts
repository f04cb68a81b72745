// The cells of a chart as people write them: one range, or several with commas between them.
import type { Chart } from '../../../engine/drawing/records.ts'
import { sourceBlocks } from '../../../engine/edit/charts/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { refText } from './titles.ts'

/** The ranges that a chart shows; empty when they are too many to be written. */
export function sourceText(app: App, chart: Chart): string {
  const blocks = sourceBlocks(chart)
  return blocks.length > MOST_BLOCKS || blocks.some(({ cells }) => cells)
    ? ''
    : blocks.map(block => refText(app, block)).join(',')
}
const MOST_BLOCKS = 8

/** The blocks of cells on one sheet that a text names; null for anything else. */
export function blocksIn(app: App, text: string): { sheet: Sheet; blocks: Rect[] } | null {
  // Names of sheets may have commas, too.
  const parts = text.match(/(?:'(?:[^']|'')*'|[^,'])+/g) ?? []
  const found = parts.map(part => app.parseRefText(part.trim()))
  const [first] = found
  if (!first) return null
  const blocks: Rect[] = []
  for (const [i, ref] of found.entries()) {
    const isHere = i === 0 || !parts[i]!.includes('!') || ref?.sheet === first.sheet
    if (!ref || !isHere) return null
    const { r1, c1, r2, c2 } = ref
    blocks.push({ r1, c1, r2, c2 })
  }
  return { sheet: first.sheet, blocks }
}
