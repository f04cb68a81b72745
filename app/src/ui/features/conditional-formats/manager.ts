// The list of a sheet's rules, in the order in which they count. The dialog works on a copy, which takes the
// place of the rules at OK.
import type { ConditionalFormat } from '../../../engine/workbook/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { extend } from '../../compose.ts'
import { button, Dialogs, remark, rowList, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { ruleForSelection, rulesOf } from './operations.ts'
import { areasOf, describeRule, type NewRule, sampleOfRule } from './rule.ts'

const NONE = 'No rules on this sheet yet. Select cells first, then click New Rule to have them stand out.'

/** A rule that was edited: of what it was before, only its cells stay, and what the editor does not show. */
const edited = ({ id, ranges, stop }: ConditionalFormat, after: NewRule): ConditionalFormat => ({
  ...after,
  ...(id !== undefined && { id }),
  ...(stop !== undefined && { stop }),
  ranges,
})

const row = (rule: ConditionalFormat, sheet: Sheet): HTMLElement =>
  el(
    'span',
    { class: 'ruleRow' },
    el('span', { title: describeRule(rule, sheet) }, describeRule(rule, sheet)),
    sampleOfRule(rule),
    el('span', { title: areasOf(rule) }, areasOf(rule)),
  )

const operations = {
  /** Shows the rules of the active sheet: to add, edit, delete and reorder them. */
  async cfManager(this: Dialogs): Promise<void> {
    const { app } = this
    const { sheet } = app
    let rules = structuredClone(sheet.condFormats)
    const list = rowList<ConditionalFormat>([], undefined, () => enable(), { class: 'ruleList', 'aria-label': 'Rules' })
    const place = (): number => (list.value ? rules.indexOf(list.value) : -1)
    const show = (marked: ConditionalFormat | undefined): void => {
      list.value = marked
      list.show(rules.map(rule => [rule, row(rule, sheet)]))
      if (rules.length === 0) list.element.append(remark(NONE))
      enable()
    }

    const add = (): void =>
      void this.cfNewRule(undefined, rule => {
        rules = [ruleForSelection(app, rule), ...rules]
        show(list.value)
      })
    const edit = (): void => {
      const marked = list.value
      if (!marked) return
      void this.cfNewRule(marked, rule => {
        const changed = edited(marked, rule)
        rules = rules.map(one => (one === marked ? changed : one))
        show(changed)
      })
    }
    const remove = (): void => {
      rules = rules.filter(rule => rule !== list.value)
      show(undefined)
    }
    const move = (by: 1 | -1): void => {
      const from = place()
      const other = rules[from + by]
      if (from < 0 || !other) return
      rules[from + by] = rules[from]!
      rules[from] = other
      show(list.value)
    }
    const editButton = button('Edit Rule...', edit)
    const deleteButton = button('Delete Rule', remove)
    const upButton = button('▲', () => move(-1), { title: 'Move up', 'aria-label': 'Move up', class: 'tool' })
    const downButton = button('▼', () => move(1), { title: 'Move down', 'aria-label': 'Move down', class: 'tool' })
    const enable = (): void => {
      const at = place()
      editButton.disabled = deleteButton.disabled = at < 0
      upButton.disabled = at <= 0
      downButton.disabled = at < 0 || at === rules.length - 1
    }
    show(undefined)
    list.element.addEventListener('dblclick', edit)

    const header = el(
      'div',
      { class: 'ruleRow ruleHeader' },
      ['Rule (applied in order shown)', 'Format', 'Applies to'].map(text => el('span', null, text)),
    )
    const buttons = el(
      'div',
      { class: 'control' },
      button('New Rule...', add),
      editButton,
      deleteButton,
      upButton,
      downButton,
    )
    const body = stack(buttons, el('div', null, header, list.element))
    if (!(await this.form('Conditional Formatting Rules Manager', body, { width: 700 }))) return
    const apply = (): void => {
      sheet.condFormats = rules
    }
    const changed = [...sheet.condFormats, ...rules].flatMap(({ ranges }) => ranges)
    app.act('Conditional Formatting', rulesOf(sheet, changed), apply)
  },
}
type RulesManager = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends RulesManager {}
}

export function installRulesManager(): void {
  extend(Dialogs, operations)
}
