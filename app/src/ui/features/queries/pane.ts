// The Queries & Connections pane: every query of the workbook with how its last load went.
import { counted } from '../../../engine/core/texts.ts'
import { type Query, sourceText } from '../../../engine/data/query/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { iconButton } from '../../widgets/buttons.ts'
import { icon } from '../../widgets/icons/index.ts'
import { el, showMenu } from '../../widgets/index.ts'
import { paneHeader } from '../../widgets/panes.ts'
import { PANE } from './index.ts'
import { queryIcon } from './managing.ts'

const WIDTH = 300
/** The menu of a card opens this far left of its button's right edge. */
const MENU_WIDTH = 200

/** How the last load of a query went. */
function statusOf({ error, load, rows, errors, lost, gone }: Query): string {
  if (error !== undefined) return `Error: ${error}`
  if (load?.to !== 'table') return 'Connection only.'
  if (rows === undefined) return 'Not loaded yet.'
  return [
    `${counted(rows, 'row')} loaded.`,
    errors ? `${counted(errors, 'error')}.` : '',
    lost ? `${counted(lost, 'entry', 'entries')} beside the data had no row any more. Undo brings them back.` : '',
    gone ? `${gone.join(', ')}: not in the data any more.` : '',
  ]
    .filter(Boolean)
    .join(' ')
}

const NO_QUERIES = 'No queries yet. Use Data > Get Data, From Text/CSV, From Web or From Table/Range to make one.'

class QueriesPane {
  readonly element = el('section', { class: 'queriesPane', 'aria-label': 'Queries & Connections' })
  private readonly app: App
  /** What was drawn. */
  private drawn = ''

  constructor(app: App) {
    this.app = app
  }

  private get state(): string {
    const { queries } = this.app.wb
    return JSON.stringify(
      queries.map(({ id, name, rows, errors, lost, gone, error, load }) => [
        id,
        name,
        rows,
        errors,
        lost,
        gone,
        error,
        load?.to,
        load && 'table' in load && load.table,
      ]),
    )
  }
  /** Shows the queries as they are now. */
  follow(): void {
    if (this.drawn !== this.state) this.render()
  }

  render(): void {
    this.drawn = this.state
    const { app } = this
    const { queries } = app.wb
    this.element.replaceChildren(
      paneHeader('Queries & Connections', () => app.closeQueriesPane()),
      el(
        'div',
        { class: 'queriesBar' },
        counted(queries.length, 'query', 'queries'),
        queries.length > 0 && iconButton('refresh', 'Refresh All', () => void app.refreshAllData()),
      ),
      ...(queries.length > 0 ? queries.map(query => this.card(query)) : [el('p', { class: 'muted' }, NO_QUERIES)]),
    )
  }

  private card(query: Query): HTMLElement {
    const { app } = this
    const menu = (x: number, y: number): void => void showMenu(app.queryMenuItems(query), x, y)
    return el(
      'article',
      {
        class: query.error === undefined ? 'queryCard' : 'queryCard failed',
        title: sourceText(query.source),
        onDblclick: ({ target }: MouseEvent) => {
          if (target instanceof Element && !target.closest('button')) app.openQueryEditor(query)
        },
        onContextmenu: (event: MouseEvent) => {
          event.preventDefault()
          menu(event.clientX, event.clientY)
        },
      },
      el('span', { class: 'queryIcon', html: icon(queryIcon(query)) }),
      el(
        'div',
        { class: 'queryText' },
        el('div', { class: 'queryName' }, query.name),
        el('div', { class: 'queryStatus' }, statusOf(query)),
      ),
      query.load?.to === 'table' && iconButton('refresh', 'Refresh', () => void app.refreshQueries([query])),
      iconButton('chevDown', 'More', button => {
        const { right, bottom } = button.getBoundingClientRect()
        menu(right - MENU_WIDTH, bottom + 2)
      }),
    )
  }
}

const state: {
  /** The pane, once it has been open. */
  queriesPane: QueriesPane | null
} = { queriesPane: null }

const operations = {
  ...state,

  openQueriesPane(this: App): void {
    this.queriesPane ??= new QueriesPane(this)
    const pane = this.queriesPane
    if (!this.isPaneOpen(PANE)) {
      const follow = (): void => pane.follow()
      const onClose = (): void => this.grid.invalidate()
      this.openPane({ id: PANE, element: pane.element, width: WIDTH, group: 'data', follow, onClose })
      this.grid.invalidate()
    }
    pane.render()
    this.refreshUI()
  },
}
type Pane = typeof operations
declare module '../../app.ts' {
  interface App extends Pane {}
}

export function installQueriesPane(app: typeof App): void {
  extend(app, operations)
}
