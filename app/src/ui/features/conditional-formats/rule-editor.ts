// The dialog that makes a rule or edits one: what kind it is, what it asks of cells, and how those look that it
// finds.
import type { ConditionalFormat, RuleStyle } from '../../../engine/workbook/records.ts'
import { extend } from '../../compose.ts'
import { button, Dialogs, rowList, sentence, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { rulesOf } from './operations.ts'
import { RULE_KINDS, type RuleKind, type RulePane } from './panes.ts'
import { FIRST_STYLE, type NewRule, sampleOf } from './rule.ts'

const kindOf = (rule: ConditionalFormat): RuleKind =>
  RULE_KINDS.find(({ types }) => types.includes(rule.type)) ?? RULE_KINDS[0]!

const operations = {
  /**
   * Makes a rule, or edits a copy of one. `onDone` gets it; without that the selected cells do. A new one starts with a
   * type.
   */
  async cfNewRule(
    this: Dialogs,
    before?: ConditionalFormat,
    onDone?: (rule: NewRule) => void,
    type = 'cellIs',
  ): Promise<void> {
    const { app } = this
    if (!onDone && app.refusesChange(rulesOf(app.sheet, app.sel.ranges))) return
    const start = before ?? { type, ranges: [] }
    let kind = kindOf(start)
    let pane: RulePane
    let style: RuleStyle = before?.style ?? FIRST_STYLE

    const sample = el('span')
    const paint = (): void => sample.replaceChildren(sampleOf(style))
    const change = button('Format...', () => {
      void this.cfFormatPicker(style, chosen => {
        style = chosen
        paint()
      })
    })
    const look = sentence('Preview:', sample, change)
    const place = el('div', { class: 'rulePane' })
    const show = (chosen: RuleKind): void => {
      kind = chosen
      pane = kind.pane(app, start)
      place.replaceChildren(stack(pane.element, !kind.hasOwnLook && look))
    }
    paint()
    show(kind)

    const kinds = rowList(
      RULE_KINDS.map(one => [one, one.label]),
      kind,
      show,
    )
    const body = stack(el('b', null, 'Select a Rule Type:'), kinds.element, place)
    const title = before ? 'Edit Formatting Rule' : 'New Formatting Rule'
    if (!(await this.form(title, body, { width: 640, check: () => pane.check?.() }))) return
    const rule: NewRule = { ...pane!.build(), ...(!kind.hasOwnLook && { style }) }
    if (onDone) onDone(rule)
    else app.cfAdd(rule)
  },
}
type RuleEditor = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends RuleEditor {}
}

export function installRuleEditor(): void {
  extend(Dialogs, operations)
}
