// The dialogs that go somewhere: to a name or a typed reference, and to cells of one kind.
import { nameSeenFrom, shownNames } from '../../../engine/workbook/names.ts'
import { extend } from '../../compose.ts'
import { chk, Dialogs, field, fields, inp, labelOf, listBox, radio, side, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { NO_PLACE } from './go-to.ts'
import type { SpecialKind } from './special.ts'

const KINDS = [
  ['notes', 'Notes'],
  ['constants', 'Constants'],
  ['formulas', 'Formulas'],
  ['blanks', 'Blanks'],
  ['currentRegion', 'Current region'],
  ['lastCell', 'Last cell'],
  ['visible', 'Visible cells only'],
  ['condFormats', 'Conditional formats'],
  ['validation', 'Data validation'],
] as const satisfies readonly (readonly [SpecialKind, string])[]
/** Kinds in the first of the two columns. */
const FIRST_COLUMN = 5

const operations = {
  /** Asks for a reference or a name, and goes there. */
  async goTo(this: Dialogs): Promise<void> {
    const { app } = this
    const places = shownNames(app.wb).map(defined => [nameSeenFrom(app.sheet, defined), defined.name] as const)
    const last = app.lastGoto ? ([[app.lastGoto, app.lastGoto]] as const) : []
    const list = listBox([...places, ...last], null, 8)
    if (list.length === 0) list.append(el('option', { disabled: true }, '(No names defined)'))
    list.selectedIndex = -1
    const box = inp('', { autofocus: true })
    list.addEventListener('change', () => {
      box.value = list.value
    })
    list.addEventListener('dblclick', () => {
      if (list.value) close('OK')
    })
    const body = stack(labelOf(list, 'Go to:'), list, fields(field('Reference:', box)))
    const special = { label: 'Special...' }
    const go = { label: 'OK', primary: true, run: () => (box.value.trim() === '' ? false : undefined) }
    const { promise, close } = this.modal('Go To', body, [special, go, { label: 'Cancel', value: null }], {
      width: 360,
    })
    const answer = await promise
    if (answer === 'OK') {
      // A mistyped name must not become a new one.
      if (!app.goToPlace(box.value)) void this.alert(NO_PLACE)
    } else if (answer === special.label) void this.goToSpecial()
  },

  /** Selects the cells of one kind. */
  async goToSpecial(this: Dialogs): Promise<void> {
    const { app } = this
    const options = KINDS.map(([kind, label]) => radio('special', label, kind === 'constants', kind))
    // Arrow keys choose at once.
    for (const [, button] of options) button.autofocus = button.checked
    const [numbers, hasNumbers] = chk('Numbers', true)
    const [text, hasText] = chk('Text', true)
    const [logicals, hasLogicals] = chk('Logicals', true)
    const [errors, hasErrors] = chk('Errors', true)
    const kinds = options.map(([label]) => label)
    const values = el('div', { class: 'stack indented' }, numbers, text, logicals, errors)
    const body = side(stack(kinds.slice(0, FIRST_COLUMN), values), stack(kinds.slice(FIRST_COLUMN)))
    if (!(await this.form('Go To Special', body, { width: 380 }))) return
    const chosen = options.findIndex(([, button]) => button.checked)
    app.goToSpecial({
      kind: KINDS[chosen]![0],
      numbers: hasNumbers.checked,
      text: hasText.checked,
      logicals: hasLogicals.checked,
      errors: hasErrors.checked,
    })
  },
}
type GoToDialogs = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends GoToDialogs {}
}

export function installGoToDialogs(): void {
  extend(Dialogs, operations)
}
