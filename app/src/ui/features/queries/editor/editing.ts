// Which dialog changes a step that is there already.
import type { QueryStep } from '../../../../engine/data/query/index.ts'
import { customDialog } from './custom-dialog.ts'
import { groupDialog } from './group-dialog.ts'
import { joinDialog } from './join-dialog.ts'
import {
  appendDialog,
  chooseDialog,
  countDialog,
  filterDialog,
  indexDialog,
  mergeColumnsDialog,
  replaceDialog,
  splitDialog,
} from './step-dialogs.ts'
import type { QueryEditor } from './window.ts'

type Open = (editor: QueryEditor, k: number) => Promise<void>

/** What opens the dialog of a step; null when it has none. */
export function dialogOf(step: QueryStep): Open | null {
  switch (step.type) {
    case 'filter':
      return step.op === undefined ? null : (editor, k) => filterDialog(editor, step.col, k, step)
    case 'replace':
      return (editor, k) => replaceDialog(editor, k, step)
    case 'split':
      return (editor, k) => splitDialog(editor, k, step)
    case 'merge':
      return (editor, k) => mergeColumnsDialog(editor, k, step)
    case 'group':
      return (editor, k) => groupDialog(editor, k, step)
    case 'custom':
      return (editor, k) => customDialog(editor, k, step)
    case 'index':
      return (editor, k) => indexDialog(editor, k, step)
    case 'keepCols':
      return (editor, k) => chooseDialog(editor, k, step)
    case 'append':
      return (editor, k) => appendDialog(editor, k, step)
    case 'join':
      return (editor, k) => joinDialog(editor, k, step)
    case 'removeTop':
    case 'removeBottom':
    case 'keepTop':
    case 'keepBottom':
      return (editor, k) => countDialog(editor, step.type, k, step)
    default:
      return null
  }
}
