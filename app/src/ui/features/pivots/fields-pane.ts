// The PivotTable Fields pane: the fields of a pivot table's source, to tick or to drag into its four areas. It shows
// the pivot table at the active cell, or the one before when there is none. Everything is drawn again after each
// change; what was scrolled to and what had the focus stay.
import { isSameName } from '../../../engine/core/index.ts'
import { counted } from '../../../engine/core/texts.ts'
import {
  dataModel,
  findPivot,
  hiddenOf,
  lostFields,
  nameOf,
  type Pivot,
  type PivotSource,
  pivotSource,
  valCaption,
} from '../../../engine/data/pivot/index.ts'
import type { App } from '../../app.ts'
import { button, inp } from '../../widgets/dialogs.ts'
import { icon } from '../../widgets/icons/index.ts'
import { $, $$, type Child, el, showMenu } from '../../widgets/index.ts'
import { leaveWithEscape, paneHeader } from '../../widgets/panes.ts'
import { type Area, areaOf } from './areas.ts'
import { type Chip, chipMenu } from './chip-menu.ts'

export const PANE = 'pivot'
/** Pixels that it takes of the sheet. */
export const WIDTH = 300
/** More fields than these are not drawn; a search finds the others. */
const MOST_FIELDS = 1000
/** Where a drag keeps the field that it carries. */
const DRAGGED = 'application/x-quintabel-field'

const AREAS: readonly (readonly [area: Area, name: string, icon: string])[] = [
  ['filters', 'Filters', 'filter'],
  ['cols', 'Columns', 'textToCols'],
  ['rows', 'Rows', 'sort'],
  ['vals', 'Values', 'autosum'],
]

/** A field on its way to an area. */
interface Dragged {
  f: string
  from?: Area
  /** Its place among the values. */
  vi?: number
  measure: boolean
}

/** An entry of the list of fields. */
interface Entry {
  field: string
  label: string
  measure?: boolean
  /** Its table in the data model. */
  table?: string
}

const isArea = (data: unknown): data is Area => AREAS.some(([area]) => area === data)

/** What a drag carries; null when it isn't a field. */
function draggedFrom(transfer: DataTransfer | null): Dragged | null {
  try {
    const data: unknown = JSON.parse(transfer?.getData(DRAGGED) ?? '')
    if (typeof data !== 'object' || data === null || !('f' in data) || typeof data.f !== 'string') return null
    return {
      f: data.f,
      ...('from' in data && isArea(data.from) && { from: data.from }),
      ...('vi' in data && typeof data.vi === 'number' && { vi: data.vi }),
      measure: 'measure' in data && data.measure === true,
    }
  } catch {
    return null
  }
}

const pictured = (name: string): HTMLElement => el('span', { class: 'fieldIcon', html: icon(name) })

function chipsOf(pivot: Pivot, area: Area): Chip[] {
  if (area !== 'vals') return pivot[area].map(f => ({ f, label: nameOf(pivot, f) }))
  return pivot.vals.map((value, vi) => ({
    f: value.f,
    label: valCaption(pivot, value),
    vi,
    ...(value.measure && { measure: true }),
  }))
}

export class FieldsPane {
  readonly element = el('section', { class: 'pivotPane', 'aria-label': 'PivotTable Fields' })
  private readonly app: App
  private readonly list = el('div', { class: 'pivotFields' })
  private readonly search = inp('', { placeholder: 'Search', 'aria-label': 'Search' })
  /** The pivot table that shows, as the record that was drawn, and its id. */
  private shown: Pivot | null = null
  private id: string | undefined
  private source: PivotSource | null = null
  /** Tables of the data model that the user opened or closed, by their names. */
  private readonly opened = new Map<string, boolean>()
  private dragged: { label: string; measure: boolean } | null = null

  constructor(app: App) {
    this.app = app
    this.search.addEventListener('input', () => this.drawList())
    leaveWithEscape(app, this.element)
    this.element.addEventListener('dragend', () => this.endDrag())
  }

  open(onClose: () => void): void {
    const follow = (): void => this.follow()
    this.app.openPane({ id: PANE, element: this.element, width: WIDTH, group: 'data', follow, onClose })
    this.render()
  }

  /** Shows the pivot table at the active cell as it is now; outside of all, it keeps the last one. */
  private follow(): void {
    const here = this.app.pivotHere()
    if (here !== null && here !== this.shown) this.render()
  }

  render(): void {
    const { app, element, list } = this
    const pivot = app.pivotHere() ?? findPivot(app.wb, this.id)?.pv ?? null
    const focused = $<HTMLElement>(':focus', element)?.dataset['key']
    const isSame = pivot?.id === this.id && this.search.value === ''
    const scrolled = isSame ? [list, ...$$('.pivotArea', element)].map(({ scrollTop }) => scrollTop) : []
    this.shown = pivot
    this.id = pivot?.id
    this.source = pivot && pivotSource(app.wb, pivot)
    this.search.value = ''
    this.search.dataset['key'] = 'search'
    const head = paneHeader('PivotTable Fields', () => app.closePivotPane())
    element.replaceChildren(head, ...(pivot ? this.partsFor(pivot) : [this.nothing()]))
    if (!pivot) return
    this.drawList()
    for (const [i, part] of [list, ...$$('.pivotArea', element)].entries()) part.scrollTop = scrolled[i] ?? 0
    if (focused) this.focusOn(focused)
    // A field that a search has found is shown among all the others.
    if (!isSame) $(':focus', list)?.scrollIntoView({ block: 'nearest' })
  }
  /** Puts the keyboard back on what had it; a field that has left its area is still in the list. */
  private focusOn(key: string): void {
    const all = $$('[data-key]', this.element)
    const named = (name: string): HTMLElement | undefined => all.find(({ dataset }) => dataset['key'] === name)
    const target = named(key) ?? named(key.replace(/^\S+/, 'field')) ?? named('search')
    target?.focus({ preventScroll: true })
  }
  private nothing(): HTMLElement {
    return el('p', { class: 'muted' }, 'Click a cell in a PivotTable to see its fields.')
  }
  private partsFor(pivot: Pivot): HTMLElement[] {
    const { app, source } = this
    const isModel = pivot.src.model === true
    const base = source?.model?.base
    const count = source ? counted(source.size, 'row') : 'no data'
    return [
      el('div', { class: 'muted' }, 'Choose fields to add to report:'),
      this.search,
      this.list,
      ...(isModel
        ? [
            el(
              'div',
              { class: 'pivotModel' },
              button('New Measure...', () => app.measureDialog(null, base)),
              button('Relationships...', () => app.relationshipsDialog()),
            ),
          ]
        : []),
      el('div', { class: 'muted' }, 'Drag fields between areas below:'),
      el(
        'div',
        { class: 'pivotAreas' },
        AREAS.map(([area, name, picture]) => this.areaOf(pivot, area, name, picture)),
      ),
      el(
        'footer',
        null,
        el(
          'span',
          { class: 'muted', title: pivot.name },
          [pivot.name, isModel && 'Data Model', count].filter(Boolean).join(' · '),
        ),
        button('Refresh', () => app.refreshPivot(pivot), { 'data-key': 'refresh' }),
      ),
    ]
  }

  // ---- the list of fields ----

  private drawList(): void {
    const { list, source, shown: pivot } = this
    if (!pivot) return
    const sought = this.search.value.toLowerCase()
    const rows = pivot.src.model ? this.modelRows(pivot, sought) : this.fieldRows(pivot, sought)
    const warning = source?.model?.warn
    const lost = source ? lostFields(pivot, source) : []
    const left = rows.length - MOST_FIELDS
    list.replaceChildren(
      ...rows.slice(0, MOST_FIELDS).map(row => row()),
      ...(left > 0
        ? [el('div', { class: 'muted' }, `and ${left.toLocaleString('en-US')} more: type to find them`)]
        : []),
    )
    if (lost.length > 0) {
      const names = lost.map(field => `"${nameOf(pivot, field)}"`).join(', ')
      list.append(el('div', { class: 'caution' }, `The data has no column ${names} any more.`))
    }
    if (warning) {
      const create = button('Create...', () => this.app.relationshipsDialog(), { class: 'link' })
      list.append(el('div', { class: 'caution' }, warning, ' ', create))
    }
  }
  private fieldRows(pivot: Pivot, sought: string): (() => HTMLElement)[] {
    const fields = this.source?.fields ?? []
    return fields
      .filter(field => field.toLowerCase().includes(sought))
      .map(field => () => this.row(pivot, { field, label: field }))
  }
  /** The tables of the data model, each with its measures and columns. */
  private modelRows(pivot: Pivot, sought: string): (() => HTMLElement)[] {
    const { wb } = this.app
    const measures = wb.model?.measures ?? []
    return dataModel.tables(wb).flatMap(({ name, cols }) => {
      const isFound = (text: string): boolean => sought === '' || `${name}\n${text}`.toLowerCase().includes(sought)
      const own = measures.filter(({ table }) => isSameName(table, name))
      const entries: Entry[] = [
        ...own.map(measure => ({ field: measure.name, label: measure.name, measure: true, table: name })),
        ...cols.map(column => ({ field: `${name}[${column}]`, label: column, table: name })),
      ]
      const isUsed = entries.some(entry => this.isOn(pivot, entry))
      const isOpen = sought !== '' || (this.opened.get(name) ?? isUsed)
      const found = entries.filter(({ label }) => isFound(label))
      if (sought !== '' && found.length === 0) return []
      const head = () =>
        button(
          [pictured(isOpen ? 'chevDown' : 'chevRight'), pictured('table'), name],
          () => this.openTable(name, !isOpen),
          {
            class: isUsed ? 'fieldTable used' : 'fieldTable',
            'aria-expanded': String(isOpen),
            'data-key': `table ${name}`,
          },
        )
      return [head, ...(isOpen ? found : []).map(entry => () => this.row(pivot, entry, 'indentedField'))]
    })
  }
  private openTable(name: string, isOpen: boolean): void {
    this.opened.set(name, isOpen)
    this.drawList()
    $$('[data-key]', this.list)
      .find(({ dataset }) => dataset['key'] === `table ${name}`)
      ?.focus()
  }
  private isOn(pivot: Pivot, { field, measure }: Entry): boolean {
    return measure ? pivot.vals.some(value => value.measure && value.f === field) : areaOf(pivot, field) !== null
  }
  private row(pivot: Pivot, entry: Entry, kind = ''): HTMLElement {
    const { app } = this
    const { field, label, measure = false, table } = entry
    const isOn = this.isOn(pivot, entry)
    const box = el('input', { type: 'checkbox', 'data-key': `${measure ? 'measure' : 'field'} ${field}` })
    box.checked = isOn
    box.addEventListener('change', () => {
      // Its table stays open, whether the pivot table uses it or not.
      if (table) this.opened.set(table, true)
      app.togglePivotField(pivot, field, box.checked, this.source, measure)
      // The change may be refused, or wait for an answer of the user.
      if (box.isConnected) box.checked = this.shown !== null && this.isOn(this.shown, entry)
    })
    const isFiltered = !measure && hiddenOf(pivot, field).length > 0
    const tip = measure ? 'A measure: tick it or drag it to Values' : 'Drag to an area below, or tick to add'
    const row = el(
      'label',
      { class: `fieldRow ${kind}${isOn ? ' on' : ''}`, title: tip },
      box,
      measure && pictured('fx'),
      el('span', { class: 'fieldName' }, label),
      isFiltered && pictured('filter'),
    )
    this.makeDraggable(row, { f: field, measure }, label)
    return row
  }

  // ---- areas ----

  private areaOf(pivot: Pivot, area: Area, name: string, picture: string): HTMLElement {
    const chips = chipsOf(pivot, area).map((chip, i, all) => this.chip(pivot, area, chip, i, all.length))
    const box = el('div', { class: 'pivotArea', role: 'list', 'aria-label': name }, chips)
    const element = el(
      'div',
      { class: 'pivotAreaBox' },
      el('div', { class: 'pivotAreaName' }, pictured(picture), name),
      box,
    )
    for (const type of ['dragenter', 'dragover'] as const) {
      element.addEventListener(type, event => {
        if (!event.dataTransfer?.types.includes(DRAGGED)) return
        event.preventDefault()
        this.showLanding(element, box, area)
      })
    }
    element.addEventListener('dragleave', ({ clientX, clientY }) => {
      // Also comes when the drag goes from one part of the area to another.
      const { left, right, top, bottom } = element.getBoundingClientRect()
      if (clientX <= left || clientX >= right || clientY <= top || clientY >= bottom) this.hideLanding()
    })
    element.addEventListener('drop', event => {
      const dragged = draggedFrom(event.dataTransfer)
      this.endDrag()
      if (!dragged) return
      event.preventDefault()
      const { f, from = null, vi, measure } = dragged
      this.app.movePivotField(pivot, f, from, area, vi, measure)
    })
    return element
  }
  private chip(pivot: Pivot, area: Area, chip: Chip, at: number, count: number): HTMLElement {
    const { f, label, vi, measure = false } = chip
    const open = ({ currentTarget }: MouseEvent): void => {
      if (!(currentTarget instanceof HTMLElement)) return
      const { left, bottom } = currentTarget.getBoundingClientRect()
      showMenu(chipMenu(this.app, pivot, area, chip), left - 150, bottom + 2, { label })
    }
    const menu = el('button', {
      type: 'button',
      class: 'chipMenu',
      'aria-label': `${label}, ${at + 1} of ${count}`,
      'aria-haspopup': 'menu',
      'data-key': `${area === 'vals' ? `value${at}` : 'chip'} ${f}`,
      html: icon('chevDown'),
      onClick: open,
    })
    const element = el('div', { class: 'pivotChip', role: 'listitem', title: label }, el('span', null, label), menu)
    element.addEventListener('contextmenu', event => {
      event.preventDefault()
      showMenu(chipMenu(this.app, pivot, area, chip), event.clientX, event.clientY, { label })
    })
    this.makeDraggable(element, { f, from: area, ...(vi !== undefined && { vi }), measure }, label)
    return element
  }

  // ---- dragging ----

  private makeDraggable(element: HTMLElement, dragged: Dragged, label: Child & string): void {
    element.draggable = true
    element.addEventListener('dragstart', event => {
      event.dataTransfer?.setData(DRAGGED, JSON.stringify(dragged))
      if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move'
      this.dragged = { label, measure: dragged.measure }
      // The picture that follows the pointer is taken first.
      setTimeout(() => element.classList.toggle('dragged', this.dragged !== null))
    })
  }
  /** Shows an area as the target of the drag, and in it the place where the field will be. */
  private showLanding(element: HTMLElement, box: HTMLElement, area: Area): void {
    if (element.classList.contains('target')) return
    this.hideLanding()
    element.classList.add('target')
    if (!this.dragged || (this.dragged.measure && area !== 'vals')) return
    const landing = el('div', { class: 'pivotChip landing' }, el('span', null, this.dragged.label))
    box.append(landing)
    landing.scrollIntoView({ block: 'nearest' })
  }
  private hideLanding(): void {
    for (const landing of $$('.landing', this.element)) landing.remove()
    for (const target of $$('.target', this.element)) target.classList.remove('target')
  }
  private endDrag(): void {
    this.dragged = null
    this.hideLanding()
    for (const element of $$('.dragged', this.element)) element.classList.remove('dragged')
  }
}
