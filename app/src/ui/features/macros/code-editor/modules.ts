// Adding, renaming and removing modules.
import { isIdent, uniqueModuleName } from '../../../../engine/macros/code/index.ts'
import { WORKBOOK } from '../../../window/undo/index.ts'
import { type ModuleName, VB_TITLE, type Vbe } from './window.ts'

const NEW_CODE = 'Option Explicit\n\n'
const BAD_NAME = 'A module name starts with a letter and has only letters, numbers and underscores.'

/** Whether the workbook may not be changed; the user is told. */
const isRefused = ({ app }: Vbe, personal: boolean): boolean => !personal && app.refusesChange(WORKBOOK)

/** Whether a project can have one more module; the user is told why not. */
export const canAdd = (editor: Vbe, personal: boolean): boolean =>
  !editor.isLocked(personal) && !editor.app.refusesCode(personal)

/** Adds an empty module to the current project, or another one, and shows it. */
export function insertModule(editor: Vbe, personal = editor.cur?.personal ?? false): void {
  editor.saveCode()
  if (!canAdd(editor, personal)) return
  const module = editor.app.newCodeModule(personal, 'std')
  module.code = NEW_CODE
  editor.changed(personal)
  editor.open({ personal, name: module.name })
  editor.box.goToLine(3, false)
}

/** Whether a module can have another name: those of the workbook and its sheets follow these. */
export const canRename = (editor: Vbe): boolean =>
  !editor.locked && editor.module !== null && editor.module.kind !== 'document'

/** Asks for another name for the current module. */
export async function renameModule(editor: Vbe): Promise<void> {
  const { cur } = editor
  if (!cur || !canRename(editor)) return
  const name = await editor.app.dialogs.prompt('Rename Module', 'Module name:', cur.name)
  if (name !== null) renameTo(editor, name.trim())
}

/** Gives the current module another name; whether it has that now. The user is told why not. */
export function renameTo(editor: Vbe, name: string): boolean {
  const { cur, app } = editor
  if (!cur || cur.name === name) return true
  if (!canRename(editor) || isRefused(editor, cur.personal)) return false
  editor.saveCode()
  const module = editor.module!
  const low = name.toLowerCase()
  const others = editor.project(cur.personal)?.modules.filter(other => other !== module) ?? []
  if (!isIdent(name)) void app.dialogs.alert(BAD_NAME)
  else if (others.some(other => other.name.toLowerCase() === low)) {
    void app.dialogs.alert(`Name conflicts with existing module: ${name}`)
  } else {
    module.name = name
    module.stream = name
    editor.cur = { personal: cur.personal, name }
    editor.changed(cur.personal)
    editor.loadCode()
    return true
  }
  return false
}

/** Removes the current module after a question. Undo brings it back. */
export async function removeModule(editor: Vbe): Promise<void> {
  editor.saveCode()
  const { cur, module, app } = editor
  if (!cur || !module || !canRename(editor) || isRefused(editor, cur.personal)) return
  const question = `Remove ${module.name}? Its code will be deleted (Undo can bring it back in the workbook).`
  if (!(await app.dialogs.confirm(question, VB_TITLE, 'Remove'))) return
  const { personal } = cur
  const modules = editor.project(personal)?.modules ?? []
  const at = modules.indexOf(module)
  if (at < 0) return
  const remove = (): void => {
    const project = editor.project(personal)
    const place = project?.modules.indexOf(module) ?? -1
    if (place >= 0) project!.modules.splice(place, 1)
  }
  const bringBack = (): void => {
    const project = editor.project(personal)
    if (!project || project.modules.includes(module)) return
    const low = module.name.toLowerCase()
    if (project.modules.some(other => other.name.toLowerCase() === low)) {
      module.name = module.stream = uniqueModuleName(project, module.name)
    }
    project.modules.splice(at, 0, module)
  }
  remove()
  editor.changed(personal)
  app.undo.recordOwn(`Remove ${module.name}`, isUndone => {
    if (isUndone) bringBack()
    else remove()
    editor.changed(personal)
    editor.refresh()
  })
  const left = editor.project(personal)?.modules ?? []
  const next = left.find(({ kind }) => kind === 'std') ?? left[0]
  editor.open(next ? ({ personal, name: next.name } satisfies ModuleName) : null)
}
