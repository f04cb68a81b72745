// Measures of the data model: making, changing and deleting them.
import { isSameName } from '../../../engine/core/index.ts'
import {
  addMeasure,
  builtOnMeasure,
  checkDax,
  ensureModel,
  type Measure,
  measureNameError,
  modelFor,
  renameModelMeasure,
} from '../../../engine/data/model/index.ts'
import { followValues, type Pivot } from '../../../engine/data/pivot/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import {
  button,
  chk,
  complain,
  field,
  fields,
  group,
  inp,
  num,
  remark,
  sel,
  stack,
  textIn,
} from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { LongTable } from '../../widgets/long-table.ts'
import { FORMATS, fmtKind, show } from './formats.ts'
import { type Finding, formulaBox } from './formula-box.ts'
import { followModel } from './index.ts'

const EXAMPLE =
  'For example =SUM(Sales[Amount]) or =CALCULATE([Total Sales], Customers[Town] = "Ilion"). A measure is worked out again for each cell of a PivotTable.'
const MOST_DECIMALS = 10
const COLUMNS = [
  { name: 'Table', width: 130 },
  { name: 'Measure', width: 170 },
  { name: 'Formula', width: 336 },
]

/** The fields for a measure's number format. */
function formatFields(measure: Measure | undefined): { element: HTMLElement; code: () => string } {
  const { id, d, sep } = fmtKind(measure?.fmt)
  const category = sel(
    FORMATS.map(format => [format.id, format.label] as const),
    id,
  )
  const decimals = num(d, { min: 0, max: MOST_DECIMALS, step: 1 })
  const [separator, separates] = chk('Use 1000 separator (,)', sep)
  const places = field('Decimal places:', decimals, separator)
  const follow = (): void => {
    places.hidden = !['number', 'currency', 'percent'].includes(category.value)
    separator.hidden = category.value !== 'number'
  }
  category.addEventListener('change', follow)
  follow()
  const chosen = (): string => {
    const count = Math.max(0, Math.min(MOST_DECIMALS, Math.trunc(Number(decimals.value)) || 0))
    return FORMATS.find(format => format.id === category.value)!.code(count, separates.checked)
  }
  const before = chosen()
  return {
    element: group('Formatting Options', fields(field('Category:', category), places)),
    // A format from a file may say more than the fields can: it stays until one of them is changed.
    code: () => (measure && chosen() === before ? measure.fmt : chosen()),
  }
}

const showsMeasure = (name: string) => (value: Pivot['vals'][number]) =>
  value.measure === true && isSameName(value.f, name)

const operations = {
  /** Asks for a new measure, or for another formula, name or format of one; `table` is the one chosen at first. */
  async measureDialog(this: App, existing?: Measure | null, table?: string): Promise<void> {
    const { wb, dialogs } = this
    const { names } = modelFor(wb)
    if (names.length === 0) {
      await dialogs.alert('Add a table to the Data Model first (Power Pivot → Add to Data Model).', 'Measure')
      return
    }
    const before = existing ?? undefined
    const home = names.find(name => isSameName(name, before?.table ?? table ?? '')) ?? names[0]
    const tables = sel(names, home)
    const nameBox = inp(before?.name, { placeholder: 'For example Total Sales', autofocus: true })
    const description = inp(before?.desc)
    const format = formatFields(before)
    const check = (formula: string): Finding => {
      const checked = checkDax(wb, formula)
      if (!checked.ok) return { ok: false, text: checked.error }
      const value = show(modelFor(wb).formulaValue(formula), format.code())
      return { ok: true, text: `No errors in formula.  For all the data: ${value}` }
    }
    const box = formulaBox(wb, { caption: 'Formula:', formula: before?.expr ?? '', lines: 5 }, check)
    const body = stack(
      fields(field('Table name:', tables), field('Measure name:', nameBox), field('Description:', description)),
      box.element,
      format.element,
      remark(EXAMPLE),
    )

    /** The measure as it is now; an undo may have put another record in the place of the one given. */
    const own = (): Measure | undefined => wb.model?.measures.find(({ name }) => before && name === before.name)
    const store = (): boolean => {
      const name = textIn(nameBox).trim()
      const problem = measureNameError(wb, name, own())
      if (problem) return complain(nameBox, problem)
      if (!box.check()) return false
      const desc = textIn(description).trim()
      const next = { name, table: tables.value, expr: box.formula, fmt: format.code() }
      const isStored = this.modelChanged(before ? 'Edit Measure' : 'New Measure', () => {
        const measure = own() ?? addMeasure(wb, next)
        if (measure.name !== name) renameModelMeasure(wb, measure.name, name)
        Object.assign(measure, next)
        if (desc) measure.desc = desc
        else delete measure.desc
        return true
      })
      if (!isStored) return false
      const pivot = before ? null : this.pivotHere()
      if (pivot?.src.model) {
        this.updatePivot(pivot, 'Add Field', changed => void changed.vals.push({ f: name, measure: true }))
      }
      return true
    }
    await dialogs.form(before ? 'Edit Measure' : 'New Measure', body, { width: 560, check: store })
  },

  /** Deletes a measure, also from the pivot tables that show it, when the user agrees. */
  async deleteMeasure(this: App, name: string): Promise<void> {
    const count = this.allPivots().filter(({ pv }) => pv.vals.some(showsMeasure(name))).length
    const tables = count === 1 ? 'PivotTable' : 'PivotTables'
    const used = count > 0 ? ` It is used in ${count} ${tables}, which will no longer show it.` : ''
    const others = builtOnMeasure(this.wb, name)
    const verb = others.length === 1 ? 'uses' : 'use'
    const broken = others.length > 0 ? `\n\n${others.join(', ')} ${verb} it and will show an error.` : ''
    if (!(await this.dialogs.confirm(`Delete the measure ${name}?${used}${broken}`, 'Power Pivot', 'Delete'))) return
    this.modelChanged('Delete Measure', model => {
      model.measures = model.measures.filter(measure => !isSameName(measure.name, name))
      const shows = showsMeasure(name)
      for (const { pv } of this.allPivots()) {
        const before = pv.vals
        pv.vals = before.filter(value => !shows(value))
        followValues(pv, before)
      }
    })
  },

  /** Opens the list of all measures. */
  async manageMeasuresDialog(this: App): Promise<void> {
    const measures = (): Measure[] => ensureModel(this.wb).measures
    const edit = async (measure = measures()[table.selection.at(-1) ?? -1]): Promise<void> => {
      if (measure) await this.measureDialog(measure)
      // The list has the keyboard again after a dialog over it.
      table.element.focus()
    }
    const remove = async (): Promise<void> => {
      const measure = measures()[table.selection.at(-1) ?? -1]
      if (!measure) return
      await this.deleteMeasure(measure.name)
      table.selection = []
      table.element.focus()
    }
    const table = new LongTable({
      label: 'Measures',
      selects: 'rows',
      onOpen: row => void (row !== null && edit(measures()[row])),
    })
    const frame = el('div', { class: 'modelList' })
    const draw = (): void => {
      const list = measures()
      frame.replaceChildren(list.length > 0 ? table.element : remark('No measures yet. Click New to make one.'))
      if (list.length > 0) {
        table.show(COLUMNS, list.length, (r, c) => {
          const { table: home, name, expr } = list[r]!
          return [home, name, expr][c]!
        })
      }
    }
    const buttons = el(
      'div',
      { class: 'sentence' },
      button('New...', () => void this.measureDialog()),
      button('Edit...', () => void edit()),
      button('Delete', () => void remove()),
    )
    const body = el('div', { class: 'stack' }, frame, buttons)
    const dialog = this.dialogs.modal('Manage Measures', body, [{ label: 'Close', primary: true }], { width: 690 })
    const unfollow = followModel(draw)
    draw()
    await dialog.promise
    unfollow()
  },
}
type Measures = typeof operations
declare module '../../app.ts' {
  interface App extends Measures {}
}

export function installMeasures(app: typeof App): void {
  extend(app, operations)
}
