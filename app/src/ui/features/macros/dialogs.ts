// The dialogs in which people work with macros by name: the list to run, edit, create and delete them, and the key and
// description of each.
import {
  appendSub,
  DESCRIPTION,
  descriptionIn,
  hasProc,
  isIdent,
  nameTaken,
  quoted,
  removeProc,
  SHORTCUT,
  setProcAttr,
  shortcutsOf,
} from '../../../engine/macros/code/index.ts'
import type { MacroModule } from '../../../engine/workbook/macro-project.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import {
  button,
  chosenIn,
  complain,
  field,
  fields,
  inp,
  labelOf,
  listBox,
  ownKeys,
  remark,
  sel,
  sentence,
  stack,
  textIn,
  withButtons,
} from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { keyRemark } from './keys.ts'
import type { ListedMacro } from './running.ts'

const PLACES = [
  ['all', 'All Open Workbooks'],
  ['workbook', 'This Workbook'],
  ['personal', 'Personal Macro Workbook'],
] as const
type Place = (typeof PLACES)[number][0]

const BLOCKED = 'Macros are turned off for this workbook.'
const emptyList = (button: string): string =>
  `No macros yet. Type a name and click ${button}, or record one (View → Macros → Record Macro).`
const BAD_NAME = 'Type a name for the new macro: letters, numbers and underscores, starting with a letter (no spaces).'

const withoutPrefix = (text: string): string => text.replace(/^personal!/i, '')

const moduleOf = (app: App, { personal, module }: ListedMacro): MacroModule | undefined =>
  (personal ? app.personalVba() : app.wb.vba)?.modules.find(({ name }) => name === module)

/** Takes note of an edit of one of the two projects. */
function projectChanged(app: App, personal: boolean): void {
  if (personal) app.personalChanged()
  else app.vbaChanged()
}

/** What the dialog is opened for. */
interface MacrosDialogOptions {
  /** A macro is picked, not run. */
  pick?: boolean
  title?: string
  /** The name that is shown at first. */
  current?: string
}

const operations = {
  /** The list of macros. With `pick` it resolves with the name that runs the chosen one, or null. */
  async macrosDialog(
    this: App,
    { pick = false, title = 'Macro', current = '' }: MacrosDialogOptions = {},
  ): Promise<string | null> {
    if (this.editor.active && !this.editor.commit()) return null
    await this.refreshPersonal()
    const isBlocked = this.hasMacroCode() && !this.macrosEnabled
    let macros = this.macroList()
    const name = inp(current || macros[0]?.label, { autofocus: true })
    const place = sel(PLACES, 'all')
    const list = listBox([], null, 9, { 'aria-label': 'Macros' })
    const hint = remark('')
    const description = el('div', { class: 'macroDescription' })

    const chosen = (): ListedMacro | undefined => {
      const low = name.value.trim().toLowerCase()
      return macros.find(({ label }) => label.toLowerCase() === low)
    }
    const mark = (): void => {
      const macro = chosen()
      const module = macro && moduleOf(this, macro)
      list.value = macro?.label ?? ''
      description.textContent = macro && module ? descriptionIn(module, macro.proc) : ''
    }
    const show = (): void => {
      const from: Place = chosenIn(place, PLACES)
      const shown = macros.filter(({ personal }) => from === 'all' || personal === (from === 'personal'))
      list.replaceChildren(...shown.map(({ label }) => el('option', { value: label }, label)))
      hint.hidden = shown.length > 0 && !isBlocked
      hint.textContent = isBlocked ? BLOCKED : emptyList(pick ? 'OK' : 'Create')
      mark()
    }
    name.addEventListener('input', mark)
    place.addEventListener('change', show)
    list.addEventListener('change', () => {
      name.value = list.value
      mark()
    })

    const run = (): void => {
      const macro = chosen()
      const typed = name.value.trim()
      if (pick) close(macro?.label ?? (typed || null))
      else if (macro) {
        close(null)
        void this.runMacro(macro.label)
      } else complain(name, typed ? `There is no macro named "${typed}".` : 'Pick a macro to run.')
    }
    const edit = (): void => {
      const macro = chosen()
      if (!macro) return
      close(null)
      void this.openVbe({ module: macro.module, proc: macro.proc, personal: macro.personal })
    }
    const create = (): void => {
      const typed = withoutPrefix(name.value.trim())
      const complaint = isIdent(typed) ? nameTaken(typed) : BAD_NAME
      if (complaint) {
        complain(name, complaint)
        return
      }
      const personal = chosenIn(place, PLACES) === 'personal'
      const modules = (personal ? this.personalVba() : this.wb.vba)?.modules ?? []
      if (chosen() || modules.some(({ kind, code }) => kind === 'std' && hasProc(code, typed))) {
        complain(name, `A macro named "${typed}" already exists.`)
        return
      }
      close(null)
      this.createMacro(typed, personal)
    }
    const remove = async (): Promise<void> => {
      const macro = chosen()
      const module = macro && moduleOf(this, macro)
      if (!macro || !module) return
      if (!(await this.dialogs.confirm(`Delete the macro "${macro.label}"?`, 'Quintabel', 'Delete'))) return
      module.code = removeProc(module.code, macro.proc)
      delete module.procAttrs[macro.proc.toLowerCase()]
      projectChanged(this, macro.personal)
      macros = macros.filter(other => other !== macro)
      name.value = macros[0]?.label ?? ''
      show()
    }
    const options = async (): Promise<void> => {
      const macro = chosen()
      if (!macro) return
      await this.macroOptionsDialog(macro)
      mark()
    }
    const takeEnter = (event: KeyboardEvent): boolean => {
      if (event.key !== 'Enter') return false
      event.preventDefault()
      run()
      return true
    }
    ownKeys(name, takeEnter)
    ownKeys(list, takeEnter)
    list.addEventListener('dblclick', run)
    show()

    const body = withButtons(
      stack(
        stack(labelOf(name, 'Macro name:'), name),
        list,
        hint,
        fields(field('Macros in:', place)),
        stack(el('div', { class: 'muted' }, 'Description'), description),
      ),
      button(pick ? 'OK' : 'Run', run, { class: 'primary' }),
      ...(pick
        ? []
        : [
            button('Edit', edit),
            button('Create', create),
            button('Delete', () => void remove()),
            button('Options...', () => void options()),
          ]),
      button('Cancel', () => close(null)),
    )
    const { promise, close } = this.dialogs.modal<string>(title, body, [], { width: 520 })
    return promise
  },

  /** Adds an empty macro and opens it in the code editor. */
  createMacro(this: App, name: string, personal: boolean): void {
    if (this.refusesCode(personal)) return
    const module = this.codeModuleForNew(personal)
    module.code = appendSub(module.code, name)
    projectChanged(this, personal)
    void this.openVbe({ module: module.name, proc: name, personal, caretInside: true })
  },

  /** Asks for the key that runs a macro and for its description. */
  async macroOptionsDialog(this: App, macro: ListedMacro): Promise<void> {
    const module = moduleOf(this, macro)
    if (!module) return
    const own = (macro.kind === 'std' ? macro.proc : `${macro.module}.${macro.proc}`).toLowerCase()
    const shortcut = [...shortcutsOf([module])].find(([, name]) => name.toLowerCase() === own)?.[0] ?? ''
    const letter = shortcut.at(-1) ?? ''
    const key = inp(shortcut.includes('shift+') ? letter.toUpperCase() : letter, {
      maxlength: 1,
      class: 'oneLetter',
      'aria-label': 'Shortcut key',
    })
    const text = el('textarea', { rows: 3 })
    text.value = descriptionIn(module, macro.proc)
    const body = stack(
      el('div', null, `Macro name: ${macro.label}`),
      sentence('Shortcut key:  Ctrl+', key),
      keyRemark(this, key, macro.name),
      remark('Type a capital letter for Ctrl+Shift.'),
      stack(labelOf(text, 'Description:'), text),
    )
    const check = (): boolean => {
      const typed = key.value.trim()
      return typed === '' || /^[a-z]$/i.test(typed) || complain(key, 'The shortcut key must be a letter.')
    }
    if (!(await this.dialogs.form('Macro Options', body, { width: 380, check }))) return
    const told = textIn(text).trim()
    setProcAttr(module, macro.proc, SHORTCUT, `"${key.value.trim() || ' '}\\n14"`)
    setProcAttr(module, macro.proc, DESCRIPTION, told ? quoted(told) : null)
    projectChanged(this, macro.personal)
  },
}
type MacroDialogs = typeof operations
declare module '../../app.ts' {
  interface App extends MacroDialogs {}
}

export function installMacroDialogs(app: typeof App): void {
  extend(app, operations)
}
