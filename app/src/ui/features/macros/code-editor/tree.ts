// The projects and their modules, and the properties of the one that shows.
import type { MacroModule } from '../../../../engine/workbook/macro-project.ts'
import { inp, ownKeys } from '../../../widgets/dialogs.ts'
import { icon } from '../../../widgets/icons/index.ts'
import { el, showMenu } from '../../../widgets/index.ts'
import { canRename, insertModule, removeModule, renameModule, renameTo } from './modules.ts'
import type { ModuleName, Vbe } from './window.ts'

type Kind = MacroModule['kind']

const GROUPS: readonly (readonly [Kind, string])[] = [
  ['document', 'Quintabel Objects'],
  ['std', 'Modules'],
  ['class', 'Class Modules'],
  ['form', 'Forms'],
]
const ICONS = { std: 'module', class: 'classMod', form: 'userform' } as const
const TYPES = { std: 'Module', document: 'Quintabel Object', class: 'Class Module', form: 'UserForm' } as const

export class ProjectTree {
  readonly element: HTMLElement[]
  private readonly editor: Vbe
  private readonly list = el('div', { class: 'vbe-tree', role: 'tree', tabindex: 0, 'aria-label': 'Project' })
  private readonly properties = el('div', { class: 'vbe-properties' })
  /** All that the list shows, as a text. */
  private state = ''
  /** What the properties are of, as a text. */
  private propertiesOf = ''
  /** The modules in the order in which they show. */
  private shown: { name: ModuleName; node: HTMLElement }[] = []

  constructor(editor: Vbe) {
    this.editor = editor
    this.element = [el('h2', null, 'Project - VBAProject'), this.list, el('h2', null, 'Properties'), this.properties]
    ownKeys(this.list, ({ key }) => {
      if (key === 'ArrowDown' || key === 'ArrowUp') this.move(key === 'ArrowDown' ? 1 : -1)
      else if (key === 'Enter') editor.box.focus()
      else return false
      return true
    })
  }

  focus(): void {
    this.list.focus()
  }
  private move(by: 1 | -1): void {
    const next = this.shown[this.shown.findIndex(({ node }) => node.ariaSelected === 'true') + by]
    if (next) this.pick(next.name)
  }

  /** Shows the projects as they are now. */
  refresh(): void {
    const { editor } = this
    const { app, cur } = editor
    const { vba, sheets } = app.wb
    const own = app.personalVba()?.modules ?? []
    const lock = vba?.locked ? ' (locked)' : ''
    const names = [...(vba?.modules ?? []), null, ...own].map(module => module && [module.name, module.kind])
    const state = JSON.stringify([app.fileName, lock, names, sheets.map(({ codeName, name }) => [codeName, name])])
    if (state !== this.state) {
      this.state = state
      this.shown = []
      this.fill(vba?.modules ?? [], own, lock)
    }
    for (const { name, node } of this.shown) {
      const isCurrent = cur?.name === name.name && cur.personal === name.personal
      node.ariaSelected = String(isCurrent)
      if (isCurrent) node.scrollIntoView({ block: 'nearest' })
    }
    const shows = JSON.stringify([cur, editor.module?.kind, editor.formView, editor.locked])
    if (shows !== this.propertiesOf) this.showProperties()
    this.propertiesOf = shows
  }
  private fill(modules: readonly MacroModule[], own: readonly MacroModule[], lock: string): void {
    const { app } = this.editor
    this.list.replaceChildren(
      ...this.project(`VBAProject (${app.fileName})${lock}`, false, modules, GROUPS),
      ...(own.length > 0 ? this.project('VBAProject (PERSONAL)', true, own, [['std', 'Modules']]) : []),
    )
  }
  private project(
    label: string,
    personal: boolean,
    modules: readonly MacroModule[],
    groups: readonly (readonly [Kind, string])[],
  ): HTMLElement[] {
    const caption = (depth: number, name: string, text: string): HTMLElement =>
      el('div', { class: `vbe-caption depth${depth}`, role: 'treeitem' }, el('span', { html: icon(name) }), text)
    return [
      caption(0, 'vba', label),
      ...groups.flatMap(([kind, title]) => {
        const members = personal ? modules : modules.filter(module => module.kind === kind)
        if (members.length === 0) return []
        return [caption(1, 'folder', title), ...members.map(module => this.node(module, personal))]
      }),
    ]
  }
  private node(module: MacroModule, personal: boolean): HTMLElement {
    const { editor } = this
    const { app } = editor
    const { name, kind } = module
    const low = name.toLowerCase()
    const sheet = personal || kind !== 'document' ? null : app.wb.sheets.find(s => s.codeName?.toLowerCase() === low)
    const own = { personal, name }
    const node = el(
      'div',
      {
        class: 'vbe-node depth2',
        role: 'treeitem',
        title: kind === 'form' && 'A UserForm: click to design it, F7 for its code',
        onClick: () => {
          this.pick(own)
          if (kind !== 'form') editor.box.focus()
        },
        onDblclick: () => kind === 'std' && void renameModule(editor),
        onContextmenu: (event: MouseEvent) => {
          event.preventDefault()
          editor.open(own)
          this.menu(module, personal, event)
        },
      },
      el('span', { html: icon(kind === 'document' ? (sheet ? 'sheet' : 'workbook') : ICONS[kind]) }),
      name,
      sheet && el('span', { class: 'muted' }, ` (${sheet.name})`),
    )
    this.shown.push({ name: own, node })
    return node
  }
  private pick(to: ModuleName): void {
    const { editor } = this
    editor.select(to)
    editor.formView = editor.module?.kind === 'form' ? 'object' : null
    editor.loadCode()
    this.refresh()
  }
  private menu({ name, kind }: MacroModule, personal: boolean, { clientX, clientY }: MouseEvent): void {
    const { editor } = this
    const disabled = !canRename(editor)
    const isForm = kind === 'form'
    showMenu(
      [
        {
          label: 'View Code',
          run: () => {
            if (isForm) editor.showFormView('code')
            editor.box.focus()
          },
        },
        isForm && { label: 'View Object', run: () => editor.showFormView('object') },
        { label: 'Rename...', disabled, run: () => void renameModule(editor) },
        { label: `Remove ${name}...`, disabled, run: () => void removeModule(editor) },
        { sep: true },
        { label: 'Insert Module', run: () => insertModule(editor, personal) },
        !personal && { label: 'Insert UserForm', run: () => editor.insertUserForm() },
      ],
      clientX,
      clientY,
    )
  }

  /** Shows the properties of the current module, or of the form that is being designed. */
  showProperties(): void {
    const { editor, properties } = this
    const { module } = editor
    if (!module) {
      properties.replaceChildren()
      return
    }
    const designed = module.kind === 'form' && editor.formView !== 'code' && !editor.locked
    const form = designed ? editor.formProps(module) : null
    const name = inp(module.name, { disabled: !canRename(editor), 'aria-label': '(Name)' })
    name.addEventListener('change', () => {
      if (!renameTo(editor, name.value.trim())) name.value = module.name
    })
    const row = (label: string, value: HTMLElement | string): HTMLElement[] => [
      el('span', null, label),
      el('span', null, value),
    ]
    properties.replaceChildren(...(form ? [form] : [...row('(Name)', name), ...row('Type', TYPES[module.kind])]))
  }
}
