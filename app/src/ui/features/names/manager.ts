// The Name Manager: every defined name with what it stands for, to add, edit and delete them. Formulas are shown
// and taken as the active cell sees them.
import { Matrix, RangeRef } from '../../../engine/core/index.ts'
import { CellContext, evaluate, finalize } from '../../../engine/evaluate/index.ts'
import { formatValue } from '../../../engine/format/index.ts'
import { parse } from '../../../engine/parser/index.ts'
import { type DefinedName, nameFormulaAt, nameFormulaFrom } from '../../../engine/workbook/names.ts'
import { resultFormat } from '../../../engine/workbook/result-format.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { button, complain, Dialogs, field, fields, refPicker, remark, rowList, stack } from '../../widgets/dialogs.ts'
import { $, el } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { mistakeIn } from '../entry/typed-text.ts'

const HEADERS = ['Name', 'Value', 'Refers To', 'Scope', 'Comment']

const NONE = 'No names yet. Click New to call cells or a value by a name, which formulas can use.'

/** What a name stands for, as text; braces for several values. */
function valueText({ wb, sheet, sel: { active } }: App, defined: DefinedName): string {
  const { r, c } = active
  try {
    const tree = parse(nameFormulaAt(defined, r, c))
    const home = defined.sheet ?? sheet
    const found = evaluate(tree, new CellContext(wb, home, r, c))
    if (found instanceof RangeRef && !found.isCell) return '{...}'
    const value = finalize(found)
    return value instanceof Matrix ? '{...}' : formatValue(value, resultFormat(home, tree, active)).text
  } catch {
    return '#VALUE!'
  }
}

/** A line of the table, whose texts can be set again. */
function lineOf(texts: readonly string[], kind = ''): { element: HTMLElement; set(texts: readonly string[]): void } {
  const cells = texts.map(() => el('span'))
  const set = (now: readonly string[]): void => {
    for (const [i, cell] of cells.entries()) cell.title = cell.textContent = now[i] ?? ''
  }
  set(texts)
  return { element: el('span', { class: `nameRow ${kind}` }, cells), set }
}

const operations = {
  /** Shows the names of the workbook: to add, edit and delete them. */
  nameManager(this: Dialogs): void {
    const { app } = this
    const { wb } = app
    const { r, c } = app.sel.active
    const [refersTo, box] = refPicker(app, '', { formula: true, withSheet: true })
    const pickButton = $<HTMLButtonElement>('button', refersTo)!

    // Every change replaces the records: names are found by their keys.
    const marked = (): DefinedName | undefined => (list.value === undefined ? undefined : wb.names.get(list.value))
    const formulaOf = (defined: DefinedName | undefined): string => (defined ? `=${nameFormulaAt(defined, r, c)}` : '')
    const textsOf = (defined: DefinedName): string[] => {
      const { name, sheet, comment } = defined
      return [name, valueText(app, defined), formulaOf(defined), sheet?.name ?? 'Workbook', comment]
    }

    const onMark = (): void => {
      editButton.disabled = deleteButton.disabled = box.disabled = pickButton.disabled = !marked()
      box.value = formulaOf(marked())
      // A complaint about another name's formula goes.
      box.dispatchEvent(new Event('input'))
    }
    const list = rowList<string>([], undefined, onMark, { class: 'nameList', 'aria-label': 'Names' })
    let lines = new Map<string, ReturnType<typeof lineOf>>()
    const show = (): void => {
      lines = new Map(
        [...wb.names].filter(([, { hidden }]) => !hidden).map(([key, defined]) => [key, lineOf(textsOf(defined))]),
      )
      list.value = undefined
      list.show([...lines].map(([key, { element }]) => [key, element]))
      if (lines.size === 0) list.element.append(remark(NONE))
      onMark()
    }

    const edit = async (existing?: DefinedName): Promise<void> => {
      await this.defineName(existing)
      show()
    }
    const editMarked = (): void => {
      const defined = marked()
      if (defined) void edit(defined)
    }
    const remove = async (): Promise<void> => {
      const defined = marked()
      if (!defined || !(await this.confirm(`Are you sure you want to delete the name ${defined.name}?`))) return
      app.act('Delete Name', WORKBOOK, () => wb.deleteName(defined.name, defined.sheet))
      show()
    }
    /** Stores a changed formula of the marked name. The lines stay where they are: one may just be pressed. */
    const store = (): void => {
      const defined = marked()
      if (!defined || box.value === formulaOf(defined)) return
      const mistake = mistakeIn(box.value)
      if (mistake !== null) {
        complain(box, mistake)
        return
      }
      const { name, sheet, comment } = defined
      const formula = nameFormulaFrom(box.value, r, c)
      app.act('Edit Name', WORKBOOK, () => wb.defineName(name, formula, sheet, comment))
      for (const [key, own] of wb.names) lines.get(key)?.set(textsOf(own))
      box.value = formulaOf(marked())
    }
    const editButton = button('Edit...', editMarked)
    const deleteButton = button('Delete', () => void remove())
    const newButton = button('New...', () => void edit())
    box.addEventListener('change', store)
    list.element.addEventListener('dblclick', editMarked)
    show()

    const buttons = el('div', { class: 'control' }, newButton, editButton, deleteButton)
    const table = el('div', null, lineOf(HEADERS, 'nameHeader').element, list.element)
    const body = stack(buttons, table, fields(field('Refers to:', refersTo)))
    // Enter in the box stores its formula, and closes the dialog when there is nothing to store.
    const run = (): false | undefined => {
      if (box.value === formulaOf(marked())) return undefined
      store()
      return false
    }
    this.modal('Name Manager', body, [{ label: 'Close', primary: true, run }], { width: 720 })
  },
}
type NameManager = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends NameManager {}
}

export function installNameManager(): void {
  extend(Dialogs, operations)
}
