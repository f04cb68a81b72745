// Relationships between the tables of the data model: the list of them, making one, and having them found.
import { isSameName } from '../../../engine/core/index.ts'
import { counted } from '../../../engine/core/texts.ts'
import {
  addRelationship,
  DaxError,
  detectRelationships,
  ensureModel,
  type ModelRelationship,
  modelFor,
  repeatedKeys,
} from '../../../engine/data/model/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { button, remark, sel } from '../../widgets/dialogs.ts'
import { el, toast } from '../../widgets/index.ts'
import { LongTable } from '../../widgets/long-table.ts'

type Ends = Pick<ModelRelationship, 'ft' | 'fc' | 'tt' | 'tc'>

const NOTHING_FOUND =
  'No new relationships were found. Quintabel looks for columns with the same name (like CustomerID) whose values all appear in a column of another table where each value is there only once.'
const COLUMNS = [
  { name: 'Status', width: 104 },
  { name: 'Table', width: 108 },
  { name: 'Column (Foreign)', width: 126 },
  { name: 'Related Table', width: 122 },
  { name: 'Related Column (Primary)', width: 176 },
]

export const endsText = ({ ft, fc, tt, tc }: Ends): string => `${ft}[${fc}] → ${tt}[${tc}]`

/** Makes the relationships that were found, as one step; what the model refuses is passed by. */
function addFound(app: App, found: readonly Ends[]): void {
  app.modelChanged('Detect Relationships', () => {
    for (const { ft, fc, tt, tc } of found) {
      try {
        addRelationship(app.wb, ft, fc, tt, tc)
      } catch (failure) {
        if (!(failure instanceof DaxError)) throw failure
      }
    }
  })
}

/** The column of a table that probably belongs to one of another table. */
function likelyColumn(columns: readonly string[], others: readonly string[]): string | undefined {
  const isShared = (name: string): boolean => others.some(other => isSameName(other, name))
  return columns.find(isShared) ?? columns.find(name => /id$/i.test(name)) ?? columns[0]
}

const operations = {
  /** Opens the list of all relationships. */
  async relationshipsDialog(this: App): Promise<void> {
    const { dialogs, wb } = this
    const rels = (): ModelRelationship[] => ensureModel(wb).rels
    const table = new LongTable({ label: 'Relationships', selects: 'rows' })
    const frame = el('div', { class: 'modelList' })
    const notes = el('div', { role: 'status' })
    const draw = (): void => {
      const list = rels()
      notes.replaceChildren()
      if (list.length === 0) {
        frame.replaceChildren(
          remark('No relationships yet. Click New to relate two tables, or Auto-Detect to have Quintabel find them.'),
        )
        return
      }
      const repeated = repeatedKeys(wb)
      frame.replaceChildren(table.element)
      notes.replaceChildren(...[...repeated.values()].map(text => remark(text)))
      table.show(COLUMNS, list.length, (r, c) => {
        const { active, ft, fc, tt, tc } = list[r]!
        const status = repeated.has(list[r]!) ? 'Repeated keys' : 'Active'
        return [active === false ? 'Inactive' : status, ft, fc, tt, tc][c]!
      })
    }
    /** Shows what changed; the list has the keyboard again after a dialog over it. */
    const redraw = (): void => {
      draw()
      table.element.focus()
    }
    const selected = (): ModelRelationship | undefined => rels()[table.selection.at(-1) ?? -1]
    const create = async (): Promise<void> => {
      await this.newRelationshipDialog()
      redraw()
    }
    const turn = async (): Promise<void> => {
      const rel = selected()
      if (rel) await this.setRelActive(rel.id, rel.active === false)
      redraw()
    }
    const remove = async (): Promise<void> => {
      const rel = selected()
      if (rel) await this.deleteRelationship(rel.id)
      table.selection = []
      redraw()
    }
    const detect = async (): Promise<void> => {
      const found = detectRelationships(wb)
      if (found.length === 0) {
        await dialogs.alert(NOTHING_FOUND, 'Auto-Detect')
        return
      }
      addFound(this, found)
      toast(`${counted(found.length, 'relationship')} found and made.`)
      redraw()
    }
    const buttons = el(
      'div',
      { class: 'sentence' },
      button('New...', () => void create()),
      button('Activate / Deactivate', () => void turn()),
      button('Delete', () => void remove()),
      button('Auto-Detect...', () => void detect()),
    )
    const body = el('div', { class: 'stack' }, frame, notes, buttons)
    const dialog = dialogs.modal('Manage Relationships', body, [{ label: 'Close', primary: true }], { width: 690 })
    draw()
    await dialog.promise
  },

  /** Asks which columns of two tables belong together; "ok" when a relationship was made. */
  async newRelationshipDialog(this: App): Promise<'ok' | null> {
    const title = 'Create Relationship'
    const model = modelFor(this.wb)
    const { names } = model
    if (names.length < 2) {
      await this.dialogs.alert('Add at least two tables to the Data Model first.', title)
      return null
    }
    const many = sel(names, names[0], { 'aria-label': 'Table' })
    const one = sel(names, names[1], { 'aria-label': 'Related Table' })
    const manyColumn = sel([], null, { 'aria-label': 'Column (Foreign)' })
    const oneColumn = sel([], null, { 'aria-label': 'Related Column (Primary)' })
    const columnsOf = (list: HTMLSelectElement): readonly string[] => model.table(list.value)?.cols ?? []
    const fill = (list: HTMLSelectElement, own: HTMLSelectElement, other: HTMLSelectElement): void => {
      const columns = columnsOf(own)
      list.replaceChildren(...columns.map(name => el('option', { value: name }, name)))
      list.value = likelyColumn(columns, columnsOf(other)) ?? ''
    }
    fill(manyColumn, many, one)
    fill(oneColumn, one, many)
    many.addEventListener('change', () => fill(manyColumn, many, one))
    one.addEventListener('change', () => fill(oneColumn, one, many))
    const caption = (text: string): HTMLElement => el('b', null, text)
    const body = el(
      'div',
      { class: 'relationFields' },
      [caption('Table'), caption('Column (Foreign)'), many, manyColumn],
      [caption('Related Table'), caption('Related Column (Primary)'), one, oneColumn],
      remark(
        'The related column needs each value only once, like an ID column in a list of customers. If you pick them the other way round, Quintabel swaps them.',
      ),
    )
    const check = (): boolean => {
      const ends = [many.value, manyColumn.value, one.value, oneColumn.value] as const
      return this.modelChanged('Create Relationship', () => addRelationship(this.wb, ...ends)) !== undefined
    }
    return (await this.dialogs.form(title, body, { width: 480, check })) ? 'ok' : null
  },

  /** Finds relationships between the tables of the model and makes them. */
  async detectRelationshipsNow(this: App): Promise<void> {
    const title = 'Detect'
    if (modelFor(this.wb).names.length < 2) {
      const text = 'Add at least two tables to the Data Model first (Power Pivot → Add to Data Model).'
      await this.dialogs.alert(text, title)
      return
    }
    const found = detectRelationships(this.wb)
    if (found.length === 0) {
      await this.dialogs.alert(`${NOTHING_FOUND} You can still make one with Relationships → New.`, title)
      return
    }
    addFound(this, found)
    const made = `Quintabel made ${counted(found.length, 'relationship')}:`
    await this.dialogs.alert(`${made}\n\n${found.map(endsText).join('\n')}`, title)
  },

  /** Has a relationship carry filters or not. Of those between two tables only one does. */
  async setRelActive(this: App, id: string, on: boolean): Promise<void> {
    this.modelChanged(on ? 'Activate Relationship' : 'Deactivate Relationship', ({ rels }) => {
      const own = rels.find(rel => rel.id === id)
      if (!own) return
      const joinsSame = ({ ft, tt }: ModelRelationship): boolean =>
        (isSameName(ft, own.ft) && isSameName(tt, own.tt)) || (isSameName(ft, own.tt) && isSameName(tt, own.ft))
      if (on) for (const rel of rels) if (rel !== own && rel.active !== false && joinsSame(rel)) rel.active = false
      own.active = on
    })
  },
  async deleteRelationship(this: App, id: string): Promise<void> {
    this.modelChanged('Delete Relationship', model => {
      model.rels = model.rels.filter(rel => rel.id !== id)
    })
  },
}
type Relationships = typeof operations
declare module '../../app.ts' {
  interface App extends Relationships {}
}

export function installRelationships(app: typeof App): void {
  extend(app, operations)
}
