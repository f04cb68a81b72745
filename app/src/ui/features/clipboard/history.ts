// What was copied in this window, the latest first, for the Clipboard pane. It lasts as long as the window.

import { areaOf } from '../../../engine/core/rects.ts'
import type { Chart, DrawingObject } from '../../../engine/drawing/records.ts'
import { closeUp, type Picked, readBlock } from '../../../engine/edit/blocks/index.ts'
import { KeptBlock, MOST_KEPT } from '../../../engine/edit/blocks/kept-block.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend, extendLater } from '../../compose.ts'
import { relativeText } from '../../widgets/reference-field.ts'
import { copiedText } from './copied-text.ts'

/** What was copied that is not cells, with a small picture of it. */
export type CopiedDrawing = { label: string; thumb: string | null } & (
  | { kind: 'objects'; objs: readonly DrawingObject[] }
  | { kind: 'chart'; chart: Chart }
  | { kind: 'picture'; src: string }
)

export type ClipItem = { kind: 'cells'; label: string; snap: Pick<KeptBlock, 'rect' | 'block'> } | CopiedDrawing

export const MAX_CLIPS = 24
const LONGEST_LABEL = 120

/** The first lines of a copied text. */
const labelOf = (text: string): string =>
  text
    .replaceAll('\r', '')
    .split('\n')
    .filter(line => line !== '')
    .slice(0, 3)
    .join('  ')
    .replaceAll('\t', '  ')
    .slice(0, LONGEST_LABEL)

/** Rows in which the first lines of a copy are looked for. */
const FIRST = 20

/** What the first rows of copied cells show. */
function beginningOf(app: App, sheet: Sheet, range: Rect, picked: Picked | null): string {
  const rows = picked?.rows.slice(0, FIRST)
  const last = range.r1 + (rows?.at(-1) ?? FIRST - 1)
  return copiedText(app, sheet, { ...range, r2: Math.min(range.r2, last) }, picked && { ...picked, rows: rows! }).text
}

const state: { clips: readonly ClipItem[] } = { clips: [] }

const operations = {
  ...state,
  /** Keeps what was copied; the oldest goes when there are too many. */
  clipAdd(this: App, item: ClipItem): void {
    this.clips = [item, ...this.clips].slice(0, MAX_CLIPS)
    if (this.isPaneOpen('clipboard')) void this.renderClipPane()
  },
  /** Keeps copied cells; very large blocks are left out. */
  clipFromCells(this: App, sheet: Sheet, range: Rect, picked: Picked | null = null): void {
    if (areaOf(range) > MOST_KEPT) return
    const text = beginningOf(this, sheet, range, picked)
    const block = picked && closeUp(readBlock(sheet, range), picked)
    const snap = block ? { rect: block.rect, block } : new KeptBlock(sheet, range)
    const label = labelOf(text).trim() ? labelOf(text) : `${relativeText(range)} (empty)`
    this.clipAdd({ kind: 'cells', label, snap })
  },
}
type ClipHistory = typeof operations
declare module '../../app.ts' {
  interface App extends ClipHistory {}
}

export function installClipHistory(app: typeof App): void {
  extend(app, operations)
  extendLater(app, ['pasteAllClips', 'pasteClip', 'renderClipPane', 'toggleClipPane'], async () => {
    const { installClipPane } = await import('./history-pane.ts')
    installClipPane(app)
  })
}
