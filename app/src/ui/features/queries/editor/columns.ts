// What can be done with the selected columns of the preview, and the menus that offer it.
import { type ColumnType, type TextChange, TYPES } from '../../../../engine/data/query/index.ts'
import type { MenuItem, MenuItems } from '../../../widgets/index.ts'
import { groupDialog } from './group-dialog.ts'
import { mergeColumnsDialog, replaceDialog, splitDialog } from './step-dialogs.ts'
import type { QueryEditor } from './window.ts'

/** The order of columns after some of them have moved: one place left (-1) or right (1), or to an end. */
export function movedColumns(
  names: readonly string[],
  moving: readonly string[],
  how: -1 | 1 | 'start' | 'end',
): string[] {
  const moves = (name: string): boolean => moving.includes(name)
  const [chosen, others] = [names.filter(moves), names.filter(name => !moves(name))]
  if (how === 'start') return [...chosen, ...others]
  if (how === 'end') return [...others, ...chosen]
  const order = [...names]
  const places = chosen.map(name => names.indexOf(name))
  for (const place of how < 0 ? places : places.reverse()) {
    const neighbour = order[place + how]
    if (neighbour === undefined || moves(neighbour)) continue
    order[place + how] = order[place]!
    order[place] = neighbour
  }
  return order
}

function move(editor: QueryEditor, how: -1 | 1 | 'start' | 'end'): void {
  const names = editor.columns
  const cols = movedColumns(names, editor.selCols, how)
  if (cols.some((name, i) => name !== names[i])) editor.addStep({ type: 'reorder', cols })
}

export async function renameColumn(editor: QueryEditor, old: string): Promise<void> {
  const name = (await editor.app.dialogs.prompt('Rename Column', 'New name', old))?.trim()
  if (name && name !== old) editor.addStep({ type: 'rename', cols: { [old]: name } })
}

/** Types to give columns; that of a single one is ticked. */
export function typeMenu(editor: QueryEditor, names: readonly string[]): MenuItems {
  const current = names.length === 1 ? editor.view.table?.cols.find(({ name }) => name === names[0])?.type : undefined
  return (Object.keys(TYPES) as ColumnType[]).map(type => ({
    label: TYPES[type].label,
    ...(names.length === 1 && { checked: type === current }),
    run: () => editor.setTypes(names, type),
  }))
}

const TEXT_CHANGES: readonly (readonly [fn: TextChange, label: string, name: string, asks?: string])[] = [
  ['lower', 'lowercase', 'Lowercased Text'],
  ['upper', 'UPPERCASE', 'Uppercased Text'],
  ['proper', 'Capitalize Each Word', 'Capitalized Each Word'],
  ['trim', 'Trim', 'Trimmed Text'],
  ['clean', 'Clean', 'Cleaned Text'],
  ['prefix', 'Add Prefix...', 'Added Prefix', 'Prefix'],
  ['suffix', 'Add Suffix...', 'Added Suffix', 'Suffix'],
]

/** Ways to change the texts of the selected columns. */
export const textMenu = (editor: QueryEditor): MenuItems =>
  TEXT_CHANGES.map(([fn, label, name, asks]) => ({
    label,
    run: async () => {
      if (!editor.needCols()) return
      const cols = [...editor.selCols]
      const arg = asks && (await editor.app.dialogs.prompt(asks, 'Value'))
      if (!asks) editor.addStep({ type: 'text', cols, fn, name })
      else if (arg) editor.addStep({ type: 'text', cols, fn, arg, name })
    },
  }))

/** The steps that need nothing but the selected columns, as entries of menus. */
export const columnSteps = (editor: QueryEditor) => {
  const cols = [...editor.selCols]
  const entry =
    (
      type:
        | 'removeCols'
        | 'keepCols'
        | 'removeDup'
        | 'keepDup'
        | 'removeErrors'
        | 'fillDown'
        | 'fillUp'
        | 'unpivotOther',
    ) =>
    (label: string, icon?: string): MenuItem => ({
      label,
      ...(icon && { icon }),
      disabled: cols.length === 0,
      run: () => editor.addStep({ type, cols }),
    })
  const unpivot = (label: string, icon?: string): MenuItem => ({
    ...entry('unpivotOther')(label, icon),
    run: () => {
      const names = editor.view.table?.cols.map(({ name }) => name)
      const beside = names?.filter(name => !cols.includes(name))
      editor.addStep({ type: 'unpivot', cols, ...(beside && { beside }) })
    },
  })
  return {
    remove: entry('removeCols'),
    keep: entry('keepCols'),
    removeDuplicates: entry('removeDup'),
    keepDuplicates: entry('keepDup'),
    removeErrors: entry('removeErrors'),
    fillDown: entry('fillDown'),
    fillUp: entry('fillUp'),
    unpivot,
    unpivotOther: entry('unpivotOther'),
  }
}

/** The menu of the selected columns. */
export function columnMenu(editor: QueryEditor): MenuItems {
  const cols = [...editor.selCols]
  const [first = ''] = cols
  const steps = columnSteps(editor)
  const isOne = cols.length === 1
  const dialog = (label: string, icon: string, run: () => unknown, disabled = false): MenuItem => ({
    label,
    icon,
    disabled,
    run: () => void run(),
  })
  return [
    steps.remove(isOne ? 'Remove' : 'Remove Columns', 'removeCols'),
    steps.keep('Remove Other Columns', 'chooseCols'),
    dialog('Duplicate Column', 'dupCol', () => editor.addStep({ type: 'duplicate', col: first }), !isOne),
    { sep: true },
    steps.removeDuplicates('Remove Duplicates', 'removeDup'),
    steps.keepDuplicates('Keep Duplicates', 'removeDup'),
    steps.removeErrors('Remove Errors'),
    { sep: true },
    { label: 'Change Type', icon: 'dataType', sub: () => typeMenu(editor, cols) },
    { label: 'Transform', icon: 'formatText', sub: () => textMenu(editor) },
    { sep: true },
    dialog('Replace Values...', 'replace', () => replaceDialog(editor)),
    { label: 'Fill', icon: 'fillDown', sub: [steps.fillDown('Down'), steps.fillUp('Up')] },
    dialog('Group By...', 'group', () => groupDialog(editor)),
    steps.unpivot('Unpivot Columns', 'unpivot'),
    steps.unpivotOther('Unpivot Other Columns'),
    dialog('Merge Columns...', 'merge', () => mergeColumnsDialog(editor), cols.length < 2),
    { sep: true },
    dialog('Rename...', 'rename', () => renameColumn(editor, first), !isOne),
    {
      label: 'Split Column',
      icon: 'textToCols',
      disabled: !isOne,
      sub: [{ label: 'By Delimiter...', run: () => void splitDialog(editor) }],
    },
    {
      label: 'Move',
      sub: [
        { label: 'Left', run: () => move(editor, -1) },
        { label: 'Right', run: () => move(editor, 1) },
        { label: 'To Beginning', run: () => move(editor, 'start') },
        { label: 'To End', run: () => move(editor, 'end') },
      ],
    },
  ]
}
