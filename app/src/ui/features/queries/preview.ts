// What a source holds, shown before anything is loaded: its first rows as a new query would give them. A click on the
// type of a column changes it.
import {
  applyStep,
  type ColumnType,
  newId,
  type Query,
  type QueryTable,
  shown,
  TYPES,
  typeLabel,
  withAuto,
  withTypes,
} from '../../../engine/data/query/index.ts'
import type { CellValue } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { type Child, el, showMenuBelow } from '../../widgets/index.ts'
import { LongTable, type TableCell } from '../../widgets/long-table.ts'

/** Rows that a preview looks at. */
const MOST_ROWS = 1000

// ---- cells and types, as all tables of queries show them ----

const CALENDAR =
  '<svg viewBox="0 0 16 16" width="13" height="13" fill="none" stroke="currentColor" stroke-width="1.3"><rect x="2" y="3.5" width="12" height="10.5" rx="1"/><path d="M2 7h12M5 2v3M11 2v3"/></svg>'
const CLOCK =
  '<svg viewBox="0 0 16 16" width="13" height="13" fill="none" stroke="currentColor" stroke-width="1.3"><circle cx="8" cy="8" r="6"/><path d="M8 4.5V8l2.5 1.5"/></svg>'

const BADGES: { readonly [type in ColumnType]: string } = {
  any: 'ABC 123',
  number: '1.2',
  currency: '$',
  whole: '123',
  percent: '%',
  datetime: CALENDAR + CLOCK,
  date: CALENDAR,
  time: CLOCK,
  duration: CLOCK,
  bool: 'T/F',
  text: 'ABC',
}

/** The small mark of a column's type; its label is the tooltip. */
export const typeBadge = (type: ColumnType): HTMLElement =>
  el('span', { class: 'typeBadge', title: typeLabel(type), html: BADGES[type] ?? BADGES.any })

/** A value of a column as a cell of a preview. */
export function previewCell(value: CellValue, type: ColumnType): TableCell {
  if (value === null) return { text: 'null', class: 'noValue' }
  if (typeof value === 'object') return { text: 'Error', class: 'badValue', tip: value.code }
  return { text: shown(value, type), ...(typeof value === 'number' && { align: 'right' }) }
}

// ---- previews of sources ----

export class Preview {
  readonly element = el('div', { class: 'queryPreview' })
  private readonly app: App
  private readonly table: LongTable
  private shown: QueryTable | null = null
  private source: QueryTable | null = null
  /** Types that the user chose, by column. */
  private readonly chosen = new Map<string, ColumnType>()

  constructor(app: App) {
    this.app = app
    this.table = new LongTable({
      label: 'Preview',
      selects: 'cell',
      numbers: true,
      onBadge: (column, button) => this.typeMenu(column, button),
    })
  }

  /** Shows a text in place of a table. */
  say(text: string): void {
    this.element.replaceChildren(el('div', { class: 'muted previewNote' }, text))
  }

  /** Shows a source as a new query would begin with it. */
  show(source: QueryTable): void {
    this.source = source
    const start = withAuto({ ...source, rows: source.rows.slice(0, MOST_ROWS) }, this.app.wb)
    // With another delimiter, the file has other columns.
    for (const name of [...this.chosen.keys()]) {
      if (!start.cols.some(col => col.name === name)) this.chosen.delete(name)
    }
    const step = { id: '', type: 'changeType', cols: Object.fromEntries(this.chosen) } as const
    const table = applyStep(start, step, { wb: this.app.wb, other: () => null })
    this.shown = table
    if (table.cols.length === 0) {
      this.say('This is empty.')
      return
    }
    this.element.replaceChildren(this.table.element)
    this.table.show(
      table.cols.map(({ name, type }) => ({
        name,
        badge: typeBadge(type) as Child,
        badgeTip: `${typeLabel(type)}. Click to change the type`,
      })),
      table.rows.length,
      (r, c) => previewCell(table.rows[r]![c]!, table.cols[c]!.type),
    )
  }

  private typeMenu(column: number, button: HTMLElement): void {
    const col = this.shown?.cols[column]
    if (!col) return
    const items = Object.entries(TYPES).map(([type, { label }]) => ({
      label,
      checked: type === col.type,
      run: () => {
        this.chosen.set(col.name, type as ColumnType)
        if (this.source) this.show(this.source)
      },
    }))
    showMenuBelow(items, button)
  }

  /** Forgets the chosen types: another source shows. */
  reset(): void {
    this.chosen.clear()
  }

  /** Gives a new query the types that the user chose. */
  apply(query: Query | null): Query | null {
    if (!query || this.chosen.size === 0) return query
    const cols = Object.fromEntries(this.chosen)
    const found = query.steps.find(step => step.type === 'changeType')
    if (!found) return { ...query, steps: [...query.steps, { id: newId(), type: 'changeType', cols }] }
    return { ...query, steps: query.steps.map(step => (step === found ? withTypes(found, cols) : step)) }
  }
}
