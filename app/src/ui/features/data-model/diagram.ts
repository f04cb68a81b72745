// The diagram of the data model: its tables as boxes, joined by their relationships. Boxes are moved by their titles;
// a column dragged onto one of another table relates the two.
import { isSameName } from '../../../engine/core/index.ts'
import {
  addRelationship,
  type DataModel,
  ensureModel,
  type Model,
  type ModelRelationship,
} from '../../../engine/data/model/index.ts'
import type { App } from '../../app.ts'
import { el, showMenu, toast } from '../../widgets/index.ts'
import { followPress } from '../../widgets/press.ts'
import { endsText } from './relationships.ts'

/** Pixels. */
const WIDTH = 1060
const LOWEST = 470
const BOX = { width: 190, head: 26, row: 20 }
const MOST_ROWS = 12
const FIRST = 20
const STEP = { x: 255, y: 290 }
const BOXES_ACROSS = 4

const HELP =
  'Drag a column onto the matching column of another table to relate them. Drag a table by its title to move it. Click a line to change or delete it.'

type Table = Model['allTables'][number]
type Corner = { x: number; y: number }

function svg(name: string, attributes: { readonly [name: string]: string | number }, ...children: (Node | string)[]) {
  const node = document.createElementNS('http://www.w3.org/2000/svg', name)
  for (const [own, value] of Object.entries(attributes)) node.setAttribute(own, String(value))
  node.append(...children)
  return node
}

/** Where the boxes stand. Tables that were never shown get places side by side. */
function cornersOf(record: DataModel, names: readonly string[]): { [table: string]: Corner } {
  record.layout ??= {}
  const { layout } = record
  for (const [i, name] of names.entries()) {
    if (Object.hasOwn(layout, name)) continue
    layout[name] = { x: FIRST + (i % BOXES_ACROSS) * STEP.x, y: FIRST + Math.floor(i / BOXES_ACROSS) * STEP.y }
  }
  return layout
}

const rowsOf = ({ cols }: Table): number => Math.min(cols.length, MOST_ROWS)

/** The height at which a line meets a column of a table. */
function anchorOf(table: Table, corner: Corner, column: string): number {
  const row = Math.max(0, Math.min(MOST_ROWS - 1, table.col(column)))
  return corner.y + BOX.head + row * BOX.row + BOX.row / 2
}

function boxOf(table: Table, { x, y }: Corner): SVGElement {
  const { name, cols, calc } = table
  const count = rowsOf(table)
  const height = BOX.head + count * BOX.row + 6
  const rows = cols.slice(0, count).map((column, i) => {
    const top = BOX.head + i * BOX.row
    const label = calc.includes(column) ? `ƒ ${column}` : column
    return svg(
      'g',
      { class: 'modelColumn', 'data-table': name, 'data-column': column },
      svg('rect', { x: 2, y: top, width: BOX.width - 4, height: BOX.row, rx: 3 }),
      svg('text', { x: 12, y: top + 14 }, label),
    )
  })
  const more = cols.length - MOST_ROWS
  const last = BOX.head + MOST_ROWS * BOX.row + 2
  const isLong = more > 0
  return svg(
    'g',
    { class: 'modelBox', transform: `translate(${x} ${y})` },
    svg('rect', { class: 'modelFrame', width: BOX.width, height: height + (isLong ? 10 : 0), rx: 6 }),
    svg(
      'g',
      { class: 'modelTitle', 'data-box': name },
      svg('path', { d: `M0 ${BOX.head}V6a6 6 0 0 1 6-6H${BOX.width - 6}a6 6 0 0 1 6 6V${BOX.head}Z` }),
      svg('text', { x: 10, y: 17 }, name),
    ),
    ...rows,
    ...(isLong ? [svg('text', { class: 'modelMore', x: 12, y: last + 9 }, `+${more} more`)] : []),
  )
}

function lineMenu(app: App, rel: ModelRelationship, event: MouseEvent): void {
  const isActive = rel.active !== false
  showMenu(
    [
      { label: endsText(rel), disabled: true },
      { label: isActive ? 'Mark as Inactive' : 'Mark as Active', run: () => void app.setRelActive(rel.id, !isActive) },
      { label: 'Delete', icon: 'delete', run: () => void app.deleteRelationship(rel.id) },
    ],
    event.clientX,
    event.clientY,
  )
}

/** The curve of a relationship from the many side to the one side, with the marks of both. */
function lineOf(app: App, rel: ModelRelationship, [many, a]: [Table, Corner], [one, b]: [Table, Corner]): SVGElement {
  const isRight = a.x < b.x
  const from = { x: isRight ? a.x + BOX.width : a.x, y: anchorOf(many, a, rel.fc) }
  const to = { x: isRight ? b.x : b.x + BOX.width, y: anchorOf(one, b, rel.tc) }
  const middle = (from.x + to.x) / 2
  const d = `M${from.x} ${from.y}C${middle} ${from.y} ${middle} ${to.y} ${to.x} ${to.y}`
  const isActive = rel.active !== false
  const tip = `${rel.ft}[${rel.fc}] (many) → ${rel.tt}[${rel.tc}] (one)${isActive ? '' : ' · not active'}`
  const line = svg(
    'g',
    { class: isActive ? 'modelLine' : 'modelLine inactive' },
    svg('title', {}, tip),
    svg('path', { d }),
    svg('path', { d, class: 'modelGrip' }),
    svg('text', { x: from.x + (isRight ? 6 : -14), y: from.y - 4 }, '*'),
    svg('text', { x: to.x + (isRight ? -12 : 6), y: to.y - 4 }, '1'),
  )
  line.addEventListener('click', event => {
    if (event instanceof MouseEvent) lineMenu(app, rel, event)
  })
  return line
}

/** Relates two columns, whichever of them holds each value once. */
function relate(app: App, from: DOMStringMap, to: DOMStringMap): void {
  const rel = app.modelChanged('Create Relationship', () =>
    addRelationship(app.wb, from['table']!, from['column']!, to['table']!, to['column']!),
  )
  if (!rel) return
  const why = rel.active ? '' : ' (not active: these tables already have an active relationship)'
  toast(`Related ${rel.ft}[${rel.fc}] to ${rel.tt}[${rel.tc}]${why}.`, 4000)
}

/** The element that shows the tables of a model and how they belong together. */
export function modelDiagram(app: App, model: Model): HTMLElement {
  const record = ensureModel(app.wb)
  const tables = model.allTables
  const corners = cornersOf(record, model.names)
  const cornerOf = ({ name }: Table): Corner => corners[name]!
  const lowest = Math.max(LOWEST, ...tables.map(table => cornerOf(table).y + BOX.head + rowsOf(table) * BOX.row + 30))
  const drawing = svg('svg', { class: 'modelDrawing', width: WIDTH, height: lowest })
  const draw = (): void => {
    const lines = record.rels.flatMap(rel => {
      const many = tables.find(({ name }) => isSameName(name, rel.ft))
      const one = tables.find(({ name }) => isSameName(name, rel.tt))
      return many && one ? [lineOf(app, rel, [many, cornerOf(many)], [one, cornerOf(one)])] : []
    })
    drawing.replaceChildren(...lines, ...tables.map(table => boxOf(table, cornerOf(table))))
  }

  const moveBox = (name: string, press: PointerEvent): void => {
    const { x, y } = corners[name]!
    const move = ({ clientX, clientY }: PointerEvent): void => {
      corners[name] = {
        x: Math.max(0, Math.min(WIDTH - BOX.width, x + clientX - press.clientX)),
        y: Math.max(0, y + clientY - press.clientY),
      }
      draw()
    }
    const end = (release: PointerEvent | null): void => {
      if (release?.clientX !== press.clientX || release.clientY !== press.clientY) app.markDirty()
    }
    followPress({ move, end })
  }
  const drawRelation = (from: SVGElement, press: PointerEvent): void => {
    const { left, top } = drawing.getBoundingClientRect()
    const start = `M${press.clientX - left} ${press.clientY - top}`
    const line = svg('path', { class: 'modelDrag', d: start })
    drawing.append(line)
    let over: Element | null = null
    const columnAt = ({ clientX, clientY }: PointerEvent): SVGElement | null => {
      const column = document.elementFromPoint(clientX, clientY)?.closest('.modelColumn')
      const isTarget = column instanceof SVGElement && column.dataset['table'] !== from.dataset['table']
      return isTarget ? column : null
    }
    const mark = (column: Element | null): void => {
      over?.classList.remove('target')
      column?.classList.add('target')
      over = column
    }
    const move = (event: PointerEvent): void => {
      line.setAttribute('d', `${start}L${event.clientX - left} ${event.clientY - top}`)
      mark(columnAt(event))
    }
    const end = (release: PointerEvent | null): void => {
      const to = release && columnAt(release)
      mark(null)
      line.remove()
      if (to) relate(app, from.dataset, to.dataset)
    }
    followPress({ move, end })
  }
  drawing.addEventListener('pointerdown', event => {
    if (!(event instanceof PointerEvent) || event.button !== 0 || !(event.target instanceof Element)) return
    const title = event.target.closest<SVGElement>('.modelTitle')
    const column = event.target.closest<SVGElement>('.modelColumn')
    if (title) moveBox(title.dataset['box']!, event)
    else if (column) drawRelation(column, event)
    if (title || column) event.preventDefault()
  })
  draw()
  return el('div', { class: 'modelDiagram' }, el('div', { class: 'muted' }, HELP), drawing)
}
