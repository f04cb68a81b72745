// The Find and Replace dialog. It leaves the window usable, and what was searched for last is there again the
// next time.
import { addr } from '../../../engine/core/index.ts'
import { counted } from '../../../engine/core/texts.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import {
  chk,
  complain,
  Dialogs,
  field,
  fields,
  inp,
  type ModalHandle,
  rowList,
  sel,
  side,
  stack,
  tabs,
  takeBack,
} from '../../widgets/dialogs.ts'
import { $$, el } from '../../widgets/index.ts'
import { whileCovered } from '../../window/lasting.ts'
import { type FindOptions, type Hit, searchedAreas } from './index.ts'

/** Cells that the list of results shows at most. */
const MOST_ROWS = 2000

const NOTHING_FOUND = "We couldn't find what you were looking for."
const NOTHING_REPLACED = "We couldn't find anything to replace."
const ONLY_SELECTED = 'Only the selected cells were searched.'

const cellsLeft = (count: number): string =>
  count === 1
    ? '1 cell in a row that is filtered out or folded away was left as it is.'
    : `${count} cells in rows that are filtered out or folded away were left as they are.`

const memory: {
  lastFind: string
  lastReplace: string
  lastWithin: FindOptions['within']
  /** The dialog that was opened last. */
  finding: ModalHandle | null
} = {
  lastFind: '',
  lastReplace: '',
  lastWithin: 'sheet',
  finding: null,
}

/** How many cells were found, and a list to go through them. */
function resultList(app: App, hits: readonly Hit[]): HTMLElement {
  const rows = hits
    .slice(0, MOST_ROWS)
    .map(hit => [hit, `${hit.sheet.name}  ${addr(hit.r, hit.c, true, true)}   ${hit.text}`] as const)
  const goTo = (hit: Hit): void => {
    // Undo replaces sheets.
    const sheet = app.wb.sheetByUid(hit.sheet.uid)
    if (sheet) app.goToCell(sheet, hit.r, hit.c)
  }
  const end = hits.length > MOST_ROWS ? `. The list shows the first ${MOST_ROWS}.` : ''
  const list = rowList(rows, undefined, goTo, { class: 'findResults', 'aria-label': 'Results' })
  return stack(`${hits.length} cell(s) found${end}`, hits.length > 0 && list.element)
}

const operations = {
  ...memory,

  /** Searches texts and replaces them; stays open until it is closed. */
  findReplace(this: Dialogs, mode: 'find' | 'replace' = 'find'): void {
    const { app } = this
    // The ribbon can be pressed beside the dialog.
    this.finding?.close(null)
    let isReplacing = mode === 'replace'
    const what = inp(this.lastFind)
    const replacement = inp(this.lastReplace)
    const within = sel(
      [
        ['sheet', 'Sheet'],
        ['workbook', 'Workbook'],
      ],
      this.lastWithin,
    )
    const order = sel([
      ['rows', 'By Rows'],
      ['cols', 'By Columns'],
    ])
    const lookIn = sel([
      ['formulas', 'Formulas'],
      ['values', 'Values'],
      ['notes', 'Notes'],
    ])
    const [matchCase, isCaseMatched] = chk('Match case')
    const [matchEntire, isEntireMatched] = chk('Match entire cell contents')

    /** What the fields ask for; null while there is nothing to find. */
    const options = (): FindOptions | null => {
      if (what.value === '') return null
      this.lastFind = what.value
      this.lastReplace = replacement.value
      this.lastWithin = within.value === 'workbook' ? 'workbook' : 'sheet'
      const place = isReplacing ? 'formulas' : lookIn.value
      return {
        what: what.value,
        with: replacement.value,
        within: this.lastWithin,
        byCols: order.value === 'cols',
        lookIn: place === 'values' || place === 'notes' ? place : 'formulas',
        matchCase: isCaseMatched.checked,
        matchEntire: isEntireMatched.checked,
      }
    }
    const fail = (message: string, asked: FindOptions): void =>
      void complain(what, searchedAreas(app, asked) ? `${message} ${ONLY_SELECTED}` : message)
    const results = el('div')
    const findNext = (asked: FindOptions): void => {
      if (!app.findNext(asked)) fail(NOTHING_FOUND, asked)
    }
    const findAll = (asked: FindOptions): void => results.replaceChildren(resultList(app, app.findAll(asked)))
    const replace = (asked: FindOptions): void => {
      const { edits } = app
      if (!app.replaceOne(asked) && app.edits === edits) fail(NOTHING_FOUND, asked)
    }
    const replaceAll = async (asked: FindOptions): Promise<void> => {
      const count = await whileCovered(app, 'Replacing…', app.sheet.cells.size, () => app.replaceAll(asked))
      const left = app.countUnseen(asked)
      const note = left > 0 ? ` ${cellsLeft(left)}` : ''
      if (count === 0) fail(NOTHING_REPLACED + note, asked)
      else {
        // After a paste or a fill, people don't think of what is still selected.
        const beside = app.isLeftBeside(asked) ? ` ${ONLY_SELECTED}` : ''
        void this.alert(`All done. We made ${counted(count, 'replacement')}.${note}${beside}`)
      }
    }
    const search = (act: (asked: FindOptions) => void) => (): false => {
      const asked = options()
      takeBack(what)
      if (asked) act(asked)
      return false
    }

    const replacementRow = field('Replace with:', replacement)
    const body = stack(
      tabs(
        [
          ['Find', el('div')],
          ['Replace', el('div')],
        ],
        isReplacing ? 'Replace' : 'Find',
        name => {
          isReplacing = name === 'Replace'
          showMode()
        },
      ),
      fields(field('Find what:', what), replacementRow),
      side(
        fields(field('Within:', within), field('Search:', order), field('Look in:', lookIn)),
        stack(matchCase, matchEntire),
      ),
      results,
    )
    const buttons = [
      { label: 'Replace All', run: search(replaceAll) },
      { label: 'Replace', run: search(replace) },
      { label: 'Find All', run: search(findAll) },
      { label: 'Find Next', primary: true, run: search(findNext) },
      { label: 'Close', value: null },
    ]
    this.finding = this.modal<unknown>('Find and Replace', body, buttons, { width: 520, beside: true })
    const replaceButtons = $$('.dialogFooter button', this.finding.dlg).slice(0, 2)
    const showMode = (): void => {
      for (const part of [replacementRow, ...replaceButtons]) part.hidden = !isReplacing
      lookIn.disabled = isReplacing
    }
    showMode()
  },
}
type FindReplace = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends FindReplace {}
}

export function installFindReplace(): void {
  extend(Dialogs, operations)
}
