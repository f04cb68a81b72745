// The dialogs of Text to Columns and Remove Duplicates.
import { parseAddr } from '../../../engine/core/index.ts'
import { type SplitOptions, splitText } from '../../../engine/edit/split-text.ts'
import { extend } from '../../compose.ts'
import {
  absoluteText,
  button,
  chk,
  complain,
  Dialogs,
  field,
  fields,
  group,
  inp,
  labelOf,
  radios,
  refPicker,
  sentence,
  stack,
} from '../../widgets/dialogs.ts'
import { $, el } from '../../widgets/index.ts'
import { whileCovered } from '../../window/lasting.ts'
import { columnsOf } from './data-area.ts'
import { textToSplit } from './data-tools.ts'
import { wholeOrSelected } from './sort/index.ts'

const ONLY_SOME =
  'Only a part of the list is selected. If duplicates are removed there alone, it no longer matches the data beside it. Where do you want to remove duplicates?'

/** Rows of the preview. */
const MOST_SHOWN = 7

const KINDS = [
  ['delimited', 'Delimited - characters such as commas or tabs separate each field'],
  ['fixed', 'Fixed width - fields are aligned in columns with spaces between each field'],
] as const

/** Places typed as "12, 5, 20", in their order; what is no number above 0 is left out. */
const placesIn = (text: string): number[] =>
  text
    .split(',')
    .map(piece => Number.parseInt(piece, 10))
    .filter(place => place > 0)
    .sort((a, b) => a - b)

/** The fields that say where a text is split. */
function waysToSplit(): { element: HTMLElement; read(): SplitOptions } {
  const kind = radios(KINDS, 'delimited')
  $('input', kind.element)?.toggleAttribute('autofocus', true)
  const [tab, hasTab] = chk('Tab', true)
  const [semicolon, hasSemicolon] = chk('Semicolon')
  const [comma, hasComma] = chk('Comma')
  const [space, hasSpace] = chk('Space')
  const [consecutive, isConsecutive] = chk('Treat consecutive delimiters as one')
  const other = inp('', { maxlength: 1, class: 'oneSign' })
  const breaks = inp('', { placeholder: 'Break positions, e.g. 5, 12, 20', 'aria-label': 'Break positions' })
  const delimiters = sentence(tab, semicolon, comma, space, labelOf(other, 'Other:'), other)
  return {
    element: stack(kind.element, group('Delimiters', delimiters, consecutive), group('Fixed width', breaks)),
    read: () => ({
      fixed: kind.value === 'fixed',
      tab: hasTab.checked,
      semicolon: hasSemicolon.checked,
      comma: hasComma.checked,
      space: hasSpace.checked,
      other: other.value,
      consecutive: isConsecutive.checked,
      breaks: placesIn(breaks.value),
    }),
  }
}

const operations = {
  /** Asks how the texts of a column are to be split. */
  async textToColumns(this: Dialogs): Promise<void> {
    const { app } = this
    const { sheet } = app
    const g = app.clipRange(app.range)
    if (g.c1 !== g.c2) {
      void this.alert(
        'You can only convert one column at a time. Select a range of cells that is only one column wide.',
      )
      return
    }
    const ways = waysToSplit()
    const [destination, destinationBox] = refPicker(app, absoluteText({ ...g, r2: g.r1 }), { single: true })
    const first = Array.from({ length: Math.min(MOST_SHOWN, g.r2 - g.r1 + 1) }, (_, i) =>
      textToSplit(sheet, g.r1 + i, g.c1),
    )
    const preview = el('div', { class: 'splitPreview' })
    const show = (): void => {
      const options = ways.read()
      const rows = first.map(text => splitText(text, options).map(part => el('td', null, part)))
      preview.replaceChildren(
        el(
          'table',
          null,
          rows.map(cells => el('tr', null, cells)),
        ),
      )
    }
    ways.element.addEventListener('input', show)
    show()
    const body = stack(ways.element, fields(field('Destination:', destination)), group('Data preview', preview))
    const address = (): string => destinationBox.value.replaceAll('$', '').trim()
    const check = (): boolean =>
      address() === '' ||
      parseAddr(address()) !== null ||
      complain(destinationBox, 'Destination reference is not valid.')
    if (!(await this.form('Convert Text to Columns Wizard', body, { ok: 'Finish', check }))) return
    await app.textToColumns(g, { ...ways.read(), dest: address() })
  },

  /** Asks by which columns rows of the data around the selection count as repeated. */
  async removeDuplicates(this: Dialogs): Promise<void> {
    const { app } = this
    const { sheet } = app
    const found = app.sortTarget()
    if (!found) {
      void this.alert('Select a cell in the data first.')
      return
    }
    const target = await wholeOrSelected(app, found, ONLY_SOME)
    if (!target) return
    const g = { ...target.g }
    const selected = app.selSnapshot()
    app.setSelection(g, { ...app.sel.active })

    const [headers, hasHeaders] = chk('My data has headers', target.header)
    const list = el('div', { class: 'checkList' })
    let columns: { column: number; box: HTMLInputElement }[] = []
    const show = (): void => {
      const labelled = columnsOf(sheet, g, hasHeaders.checked).map(([column, name]) => ({
        column,
        own: chk(name, true),
      }))
      columns = labelled.map(({ column, own: [, box] }) => ({ column, box }))
      list.replaceChildren(...labelled.map(({ own: [label] }) => label))
    }
    const tick = (on: boolean) => () => {
      for (const { box } of columns) box.checked = on
    }
    hasHeaders.addEventListener('change', show)
    show()

    const body = stack(
      'To delete duplicate values, select one or more columns that contain duplicates.',
      el(
        'div',
        { class: 'control' },
        button('Select All', tick(true)),
        button('Unselect All', tick(false)),
        el('span', { class: 'spring' }),
        headers,
      ),
      list,
    )
    const chosen = (): number[] => columns.filter(({ box }) => box.checked).map(({ column }) => column)
    const isSure = await this.form('Remove Duplicates', body, { check: () => chosen().length > 0 })
    // The list was only shown: the user has not selected it.
    app.restoreSel(selected)
    if (!isSure) return
    await whileCovered(app, 'Removing duplicates…', app.sheet.cells.size, () =>
      app.removeDuplicates(g, chosen(), hasHeaders.checked),
    )
  },
}
type DataDialogs = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends DataDialogs {}
}

export function installDataDialogs(): void {
  extend(Dialogs, operations)
}
