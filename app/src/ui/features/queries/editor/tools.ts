// The tool strip of the query editor. Its buttons add steps or open the dialogs of some.
import { icon } from '../../../widgets/icons/index.ts'
import { type Child, el, type MenuItems, showMenuBelow } from '../../../widgets/index.ts'
import { longBar } from '../../../widgets/long-bar.ts'
import { columnSteps, renameColumn, textMenu, typeMenu } from './columns.ts'
import { customDialog } from './custom-dialog.ts'
import { groupDialog } from './group-dialog.ts'
import { joinDialog } from './join-dialog.ts'
import {
  appendDialog,
  chooseDialog,
  countDialog,
  indexDialog,
  mergeColumnsDialog,
  replaceDialog,
  splitDialog,
} from './step-dialogs.ts'
import type { QueryEditor } from './window.ts'

interface Tool {
  label: string
  icon: string
  /** How many columns must be selected. */
  needs?: 'one' | 'some' | 'two'
  run?: (editor: QueryEditor) => unknown
  /** A menu below the button; with `run` it has an arrow of its own. */
  menu?: (editor: QueryEditor) => MenuItems
}

const ENOUGH = {
  one: (count: number): boolean => count === 1,
  some: (count: number): boolean => count > 0,
  two: (count: number): boolean => count > 1,
}

const sort = (label: string, picture: string, dir: 'asc' | 'desc'): Tool => ({
  label,
  icon: picture,
  needs: 'some',
  run: editor => editor.addStep({ type: 'sort', keys: [{ col: editor.selCols[0]!, dir }] }),
})

const GROUP_BY: Tool = { label: 'Group By', icon: 'group', run: groupDialog }
const DATA_TYPE: Tool = {
  label: 'Data Type',
  icon: 'dataType',
  needs: 'some',
  menu: editor => typeMenu(editor, [...editor.selCols]),
}
const HEADERS: Tool = {
  label: 'Use First Row as Headers',
  icon: 'headers',
  menu: editor => [
    { label: 'Use First Row as Headers', run: () => void editor.addTyped({ type: 'promote' }, () => true) },
    { label: 'Use Headers as First Row', run: () => editor.addStep({ type: 'demote' }) },
  ],
}
const REPLACE: Tool = { label: 'Replace Values', icon: 'replace', needs: 'some', run: replaceDialog }
const SPLIT: Tool = { label: 'Split Column', icon: 'textToCols', needs: 'one', run: splitDialog }
const FORMAT: Tool = { label: 'Format', icon: 'formatText', needs: 'some', menu: textMenu }
const MERGE: Tool = { label: 'Merge Columns', icon: 'merge', needs: 'two', run: mergeColumnsDialog }

const HOME: readonly (readonly [group: string, tools: readonly Tool[]])[] = [
  [
    'Close',
    [
      {
        label: 'Close & Load',
        icon: 'closeLoad',
        run: editor => editor.close('load'),
        menu: editor => [
          { label: 'Close & Load', icon: 'closeLoad', run: () => void editor.close('load') },
          { label: 'Close & Load To...', run: () => void editor.close('loadTo') },
        ],
      },
    ],
  ],
  [
    'Query',
    [
      { label: 'Refresh Preview', icon: 'refresh', run: editor => editor.readAgain() },
      { label: 'Properties', icon: 'properties', run: editor => editor.describe() },
    ],
  ],
  [
    'Manage Columns',
    [
      { label: 'Choose Columns', icon: 'chooseCols', run: chooseDialog },
      {
        label: 'Remove Columns',
        icon: 'removeCols',
        menu: editor => {
          const { remove, keep } = columnSteps(editor)
          return [remove('Remove Columns'), keep('Remove Other Columns')]
        },
      },
    ],
  ],
  [
    'Reduce Rows',
    [
      {
        label: 'Keep Rows',
        icon: 'keepRows',
        menu: editor => [
          { label: 'Keep Top Rows...', run: () => void countDialog(editor, 'keepTop') },
          { label: 'Keep Bottom Rows...', run: () => void countDialog(editor, 'keepBottom') },
          columnSteps(editor).keepDuplicates('Keep Duplicates'),
        ],
      },
      {
        label: 'Remove Rows',
        icon: 'removeRows',
        menu: editor => [
          { label: 'Remove Top Rows...', run: () => void countDialog(editor, 'removeTop') },
          { label: 'Remove Bottom Rows...', run: () => void countDialog(editor, 'removeBottom') },
          { sep: true },
          columnSteps(editor).removeDuplicates('Remove Duplicates'),
          { label: 'Remove Blank Rows', run: () => editor.addStep({ type: 'removeBlank' }) },
          columnSteps(editor).removeErrors('Remove Errors'),
        ],
      },
    ],
  ],
  ['Sort', [sort('Sort Ascending', 'sortAZ', 'asc'), sort('Sort Descending', 'sortZA', 'desc')]],
  ['Transform', [SPLIT, GROUP_BY, DATA_TYPE, HEADERS, REPLACE]],
  [
    'Combine',
    [
      { label: 'Merge Queries', icon: 'mergeQ', run: joinDialog },
      { label: 'Append Queries', icon: 'appendQ', run: appendDialog },
    ],
  ],
]

const TRANSFORM: typeof HOME = [
  ['Table', [GROUP_BY, HEADERS, { label: 'Transpose', icon: 'transpose', run: e => e.addStep({ type: 'transpose' }) }]],
  [
    'Any Column',
    [
      DATA_TYPE,
      REPLACE,
      {
        label: 'Fill',
        icon: 'fillDown',
        needs: 'some',
        menu: editor => [columnSteps(editor).fillDown('Down'), columnSteps(editor).fillUp('Up')],
      },
      {
        label: 'Unpivot Columns',
        icon: 'unpivot',
        needs: 'some',
        menu: editor => [
          columnSteps(editor).unpivot('Unpivot Columns'),
          columnSteps(editor).unpivotOther('Unpivot Other Columns'),
        ],
      },
      { label: 'Rename', icon: 'rename', needs: 'one', run: editor => renameColumn(editor, editor.selCols[0]!) },
    ],
  ],
  ['Text Column', [SPLIT, FORMAT, MERGE]],
]

const index = (editor: QueryEditor, start: number) => () => editor.addStep({ type: 'index', start, step: 1 })
const ADD: typeof HOME = [
  [
    'General',
    [
      { label: 'Custom Column', icon: 'customCol', run: customDialog },
      {
        label: 'Index Column',
        icon: 'indexCol',
        menu: editor => [
          { label: 'From 0', run: index(editor, 0) },
          { label: 'From 1', run: index(editor, 1) },
          { label: 'Custom...', run: () => void indexDialog(editor) },
        ],
      },
      {
        label: 'Duplicate Column',
        icon: 'dupCol',
        needs: 'one',
        run: editor => editor.addStep({ type: 'duplicate', col: editor.selCols[0]! }),
      },
    ],
  ],
  ['From Text', [FORMAT, MERGE]],
]

const TABS = [
  ['home', 'Home', HOME],
  ['transform', 'Transform', TRANSFORM],
  ['add', 'Add Column', ADD],
] as const
type Tab = (typeof TABS)[number][0]

/** A label in two lines, as even as its words allow. */
function inTwoLines(label: string): Child {
  const middle = label.length / 2
  const spaces = [...label.matchAll(/ (?!▾)/g)].map(({ index }) => index)
  const at = spaces.sort((a, b) => Math.abs(a - middle) - Math.abs(b - middle))[0]
  if (at === undefined) return el('span', null, el('span', null, label))
  return el('span', null, el('span', null, label.slice(0, at)), ' ', el('span', null, label.slice(at + 1)))
}

export class Tools {
  readonly element: HTMLElement
  private readonly editor: QueryEditor
  private readonly strip = el('div', { class: 'qe-strip' })
  private readonly tabs: ReadonlyMap<Tab, HTMLElement>
  /** The buttons that need selected columns. */
  private buttons: (readonly [HTMLButtonElement, Tool['needs']])[] = []

  constructor(editor: QueryEditor) {
    this.editor = editor
    this.tabs = new Map(
      TABS.map(([tab, label]) => [
        tab,
        el('button', { type: 'button', role: 'tab', onClick: () => this.show(tab) }, label),
      ]),
    )
    this.element = el(
      'div',
      { class: 'qe-tools' },
      el('div', { class: 'qe-tabs', role: 'tablist' }, [...this.tabs.values()]),
      longBar(this.strip),
    )
    this.show('home')
  }

  private show(tab: Tab): void {
    for (const [own, button] of this.tabs) {
      button.className = own === tab ? 'qe-tab on' : 'qe-tab'
      button.ariaSelected = String(own === tab)
    }
    this.buttons = []
    const [, , groups] = TABS.find(([own]) => own === tab)!
    this.strip.replaceChildren(
      ...groups.map(([label, tools]) =>
        el(
          'div',
          { class: 'qe-tools-group', role: 'group', 'aria-label': label },
          el(
            'div',
            { class: 'qe-buttons' },
            tools.map(tool => this.buttonsOf(tool)),
          ),
          el('div', { class: 'qe-caption' }, label),
        ),
      ),
    )
    this.follow()
  }
  /** Offers the tools that fit the selected columns. */
  follow(): void {
    for (const [button, needs] of this.buttons) button.disabled = !needs || !ENOUGH[needs](this.editor.selCols.length)
  }

  private buttonsOf({ label, icon: picture, needs, run, menu }: Tool): HTMLElement {
    const { editor } = this
    const openMenu = (anchor: HTMLElement) => () => menu && showMenuBelow(menu(editor), anchor)
    const button = (content: Child): HTMLButtonElement =>
      el(
        'button',
        { type: 'button', class: 'qe-tb', title: label },
        el('span', { class: 'toolIcon', html: icon(picture) }),
        content,
      )
    const main = button(inTwoLines(menu && !run ? `${label} ▾` : label))
    main.addEventListener('click', run ? () => void run(editor) : openMenu(main))
    if (needs) this.buttons.push([main, needs])
    if (!run || !menu) return main
    const arrow = el(
      'button',
      { type: 'button', class: 'qe-arrow', title: `${label} options`, 'aria-label': `${label} options` },
      '▾',
    )
    const split = el('div', { class: 'qe-split' }, main, arrow)
    arrow.addEventListener('click', openMenu(split))
    return split
  }
}
