// Recommended PivotTables: a few summaries that suit the list around the active cell, each with a preview of its
// numbers.
import { profile, useOf } from '../../../engine/analysis/insights/index.ts'
import {
  computePivot,
  type PivotCell,
  type PivotResult,
  type PivotSrc,
  pivotSource,
  type Recommended,
  recommendedPivots,
  recommendedTitle,
} from '../../../engine/data/pivot/index.ts'
import { isHeading } from '../../../engine/data/pivot/look.ts'
import { cellsOf, listAt } from '../../../engine/edit/lists/list.ts'
import { formatValue } from '../../../engine/format/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { rowList } from '../../widgets/dialogs.ts'
import { $, el } from '../../widgets/index.ts'

/** Rows of a preview. */
const MOST_ROWS = 18

/** The list or table around the active cell; null when there is none with a header row. */
function listHere(app: App): PivotSrc | null {
  const { r, c } = app.sel.active
  const table = app.wb.tableAt(app.sheet, r, c)
  if (table) return { table: table.name }
  const list = listAt(app.sheet, r, c)
  return list && list.r2 > list.r1 ? { s: app.sheet.uid, ...cellsOf(list) } : null
}

function textOf({ v, fmt = 'General' }: PivotCell): string {
  if (typeof v !== 'number') return String(v ?? '')
  return fmt === 'General' ? v.toLocaleString('en-US', { maximumFractionDigits: 2 }) : formatValue(v, fmt).text
}

const isLabel = ({ kind }: PivotCell): boolean => /Label$|Caption$|^corner$/.test(kind)

function previewOf({ cells, h, w }: PivotResult): HTMLElement {
  const shown = new Map(cells.filter(({ r }) => r < MOST_ROWS).map(cell => [`${cell.r},${cell.c}`, cell]))
  const rows = Array.from({ length: Math.min(h, MOST_ROWS) }, (_, r) => {
    const row = Array.from({ length: w }, (_, c) => shown.get(`${r},${c}`))
    const kind = row.some(cell => cell && isHeading(cell.kind))
      ? 'head'
      : row.some(cell => cell?.kind === 'grandLabel')
        ? 'total'
        : null
    const entries = row.map(cell =>
      el(
        'td',
        { class: cell && isLabel(cell) ? 'label' : null, style: { paddingLeft: `${8 + 12 * (cell?.indent ?? 0)}px` } },
        cell ? textOf(cell) : '',
      ),
    )
    return el('tr', { class: kind }, entries)
  })
  return el('table', { class: 'pivotPreview' }, rows)
}

const operations = {
  /** Offers summaries of the list at the active cell, and makes the chosen one on a new sheet. */
  async recommendedPivots(this: App): Promise<void> {
    const { wb, dialogs } = this
    const src = listHere(this)
    if (!src) {
      await dialogs.alert('Click a cell in a list with a header row, then try again.')
      return
    }
    const source = pivotSource(wb, { src })
    if (!source || source.size === 0) {
      await dialogs.alert("There's no data below the header row to summarize.")
      return
    }
    const { cols } = profile(source)
    const found = recommendedPivots(source, at => useOf(cols[at]!))
    if (found.length === 0) {
      await dialogs.alert("Quintabel couldn't find a summary to recommend. Use PivotTable to build one yourself.")
      return
    }
    const preview = el('div', { class: 'pivotPreviewBox' })
    const show = (fields: Recommended): void => {
      const result = computePivot(wb, { src, ...fields })
      preview.replaceChildren('error' in result ? result.error : previewOf(result))
    }
    const list = rowList(
      found.map(fields => [fields, recommendedTitle(fields)] as const),
      found[0],
      show,
      { class: 'pivotChoices', 'aria-label': 'Recommended PivotTables' },
    )
    // Arrow keys go through the list at once.
    $('input', list.element)?.toggleAttribute('autofocus', true)
    show(found[0]!)
    const OK = 'OK'
    const BLANK = 'Blank PivotTable'
    const buttons = [{ label: OK, primary: true }, { label: BLANK }, { label: 'Cancel' }]
    const body = el('div', { class: 'recommendedPivots' }, list.element, preview)
    const dialog = dialogs.modal<string>('Recommended PivotTables', body, buttons, { width: 760 })
    list.element.addEventListener('dblclick', () => dialog.close(OK))
    const answer = await dialog.promise
    if (answer === OK) this.createPivot(src, null, { fields: list.value ?? {} })
    else if (answer === BLANK) this.createPivot(src)
  },
}
type Recommending = typeof operations
declare module '../../app.ts' {
  interface App extends Recommending {}
}

export function installRecommendedPivots(app: typeof App): void {
  extend(app, operations)
}
