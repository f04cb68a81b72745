// The preview of the query editor: the first rows of the table after the selected step. Its headers select columns and
// open their menus.

import { isErr } from '../../../../engine/core/index.ts'
import { counted } from '../../../../engine/core/texts.ts'
import { type QueryColumn, type QueryTable, typeLabel } from '../../../../engine/data/query/index.ts'
import { el, showMenu, showMenuBelow } from '../../../widgets/index.ts'
import { LongTable, type TableColumn } from '../../../widgets/long-table.ts'
import { previewCell, typeBadge } from '../preview.ts'
import { columnMenu, renameColumn, typeMenu } from './columns.ts'
import { showFilterMenu } from './filter-menu.ts'
import type { QueryEditor } from './window.ts'

/** Rows that show. */
export const PREVIEW_ROWS = 1000

/** For each column how many of its values are errors, and the first row with one. */
function errorsIn({ cols, rows }: QueryTable): { count: number; first: number }[] {
  const errors = cols.map(() => ({ count: 0, first: 0 }))
  for (const [r, row] of rows.entries()) {
    for (let c = 0; c < errors.length; c++) {
      const value = row[c]
      if (typeof value === 'object' && value !== null && isErr(value) && errors[c]!.count++ === 0) errors[c]!.first = r
    }
  }
  return errors
}

export class PreviewGrid {
  readonly element = el('div', { class: 'qe-grid' })
  /** Error values in the table. */
  errors = 0
  private readonly editor: QueryEditor
  private readonly table: LongTable
  /** Names of the columns that showed last. */
  private before: readonly string[] = []
  private readonly note = el('div', { class: 'muted previewNote' })

  constructor(editor: QueryEditor) {
    this.editor = editor
    this.table = new LongTable({
      label: 'Preview',
      selects: 'columns',
      numbers: true,
      nameClass: 'qe-cn',
      onSelect: () => editor.selectionChanged(this.table.selection.map(c => this.names[c]!)),
      onBadge: (c, button) => showMenuBelow(typeMenu(editor, [this.names[c]!]), button),
      onMenu: (c, button) => showFilterMenu(editor, this.names[c]!, button),
      onContextMenu: (_, __, { clientX, clientY }) => showMenu(columnMenu(editor), clientX, clientY),
      onOpen: (row, c) => row === null && void renameColumn(editor, this.names[c]!),
    })
  }
  private get names(): string[] {
    return this.editor.columns
  }

  /** Shows the editor's view. */
  render(): void {
    const { table, error } = this.editor.view
    this.errors = 0
    if (!table || table.cols.length === 0) {
      this.note.textContent = table ? 'This table has no columns.' : error === null ? 'Loading...' : ''
      this.element.replaceChildren(this.note)
      return
    }
    if (!this.table.element.isConnected) this.element.replaceChildren(this.table.element)
    const errors = errorsIn(table)
    this.errors = errors.reduce((sum, { count }) => sum + count, 0)
    const filtered = this.editor.filteredColumns
    const column = ({ name, type }: QueryColumn, c: number): TableColumn => {
      const { count, first } = errors[c]!
      const where = count > 0 && `${counted(count, 'error')}, first in row ${(first + 1).toLocaleString('en-US')}`
      return {
        name,
        badge: typeBadge(type),
        badgeTip: where ? `${typeLabel(type)} · ${where}` : typeLabel(type),
        menuTip: 'Sort and filter',
        ...(filtered.has(name) && { menuIcon: 'filter' }),
        class: `${where ? 'qe-wrong' : ''} ${filtered.has(name) ? 'qe-filtered' : ''}`,
      }
    }
    const { cols, rows } = table
    this.table.show(cols.map(column), Math.min(rows.length, PREVIEW_ROWS), (r, c) =>
      previewCell(rows[r]![c]!, cols[c]!.type),
    )
    this.select()
    this.showNewColumns(cols.map(({ name }) => name))
  }
  /** Scrolls to what a step has put beside the columns that were there; to the first column when all are others. */
  private showNewColumns(now: readonly string[]): void {
    const before = new Set(this.before)
    const { draft, cur } = this.editor
    // Rows that became columns have no names of their own, and look like columns that were there.
    const areTurned = draft.steps[cur - 1]?.type === 'transpose' && now.length !== before.size
    this.before = now
    if (areTurned || !now.some(name => before.has(name))) {
      this.table.goTo(0, 0)
      return
    }
    const added = now.findLastIndex(name => !before.has(name))
    const isBeside = added >= 0 && now.length > before.size && [...before].every(name => now.includes(name))
    if (isBeside && before.size > 0) this.table.goTo(this.table.current.row, added)
  }
  /** Highlights the selected columns. */
  select(): void {
    this.table.selection = this.editor.selCols.map(name => this.names.indexOf(name))
  }

  /** Opens the menu of the selected columns, or the filter of the last one, for the keyboard. */
  openMenu(kind: 'columns' | 'filter'): void {
    const name = this.editor.selCols.at(-1)
    const header = this.element.querySelector<HTMLElement>(`[data-i="${this.names.indexOf(name ?? '')}"]`)
    if (name === undefined || !header) return
    if (kind === 'filter') showFilterMenu(this.editor, name, header)
    else showMenuBelow(columnMenu(this.editor), header)
  }
}
