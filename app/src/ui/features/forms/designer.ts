// The designer of user forms, which stands in the code editor in the place of the code: a toolbox, the form with its
// controls, and their properties beside.
import { pictureIn } from '../../../engine/drawing/controls.ts'
import { withProcedure } from '../../../engine/macros/code/procedures.ts'
import type { MacroModule } from '../../../engine/workbook/macro-project.ts'
import { isRecord } from '../../../engine/workbook/plain-data.ts'
import { extend } from '../../compose.ts'
import { chk, inp, num, ownKeys, sel } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { followPress } from '../../widgets/press.ts'
import { canAdd, renameTo } from '../macros/code-editor/modules.ts'
import type { Vbe } from '../macros/code-editor/window.ts'
import { letters, pictured } from './controls.ts'
import { CAPTIONED, type Designed, FormDesign, type Role, renamedIn, snap, TOOLBOX, typeNameOf } from './design.ts'

const NOTE =
  'This form was designed in Excel. Changes you make here are used when Quintabel runs the form; Excel keeps its own copy of the design.'

const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean' ? String(value) : ''

// ---- how controls look while they are designed ----

const lines = (c: Designed): string[] =>
  textOf(c['items'])
    .split(/\r\n?|\n/)
    .slice(0, 6)

const PREVIEWS: Readonly<Record<string, (c: Designed, design: FormDesign) => HTMLElement>> = {
  label: c => el('div', { class: 'formLabel' }, textOf(c['caption'] ?? c.name)),
  textbox: c => el('div', { class: 'formText' }, textOf(c['value'])),
  combobox: c => el('div', { class: 'formText' }, el('span', null, textOf(c['value'])), el('b', null, '▾')),
  listbox: c => el('div', { class: 'formText' }, lines(c).join('\n')),
  checkbox: c => el('div', { class: 'formTick' }, `☐ ${textOf(c['caption'])}`),
  optionbutton: c => el('div', { class: 'formTick' }, `○ ${textOf(c['caption'])}`),
  frame(c, design) {
    const isPage = design.control(c.frame ?? null)?.type === 'multipage'
    const caption = isPage ? '' : textOf(c['caption'])
    return el(
      'div',
      { class: ['formFrame', caption && 'titled', isPage && 'page'].filter(Boolean).join(' ') },
      el('span', null, caption),
    )
  },
  spinbutton: ({ w, h }) =>
    el(
      'div',
      { class: w > h ? 'formSpin wide' : 'formSpin' },
      (w > h ? ['◂', '▸'] : ['▴', '▾']).map(arrow => el('button', { type: 'button' }, arrow)),
    ),
}

/** A picture of a control, which can't be used. */
function ctlPreview(c: Designed, design: FormDesign): HTMLElement {
  const make = PREVIEWS[c.type]
  const element = make ? make(c, design) : el('button', { type: 'button' }, textOf(c['caption']))
  element.classList.add('formPreview')
  element.inert = true
  Object.assign(element.style, {
    color: textOf(c['foreColor']),
    background: textOf(c['backColor']),
    ...letters(isRecord(c['font']) ? c['font'] : {}, textOf(c['align'])),
    ...(c['picture'] ? pictured(pictureIn(c['picture']), textOf(c['pictureMode'])) : {}),
  })
  return element
}

/** Calls back with how far the mouse has gone since a press, and once when it is let go. */
function drag(press: PointerEvent, move: (dx: number, dy: number) => void, drop: () => void): void {
  press.preventDefault()
  const onMove = (event: PointerEvent): void => move(event.clientX - press.clientX, event.clientY - press.clientY)
  followPress({ move: onMove, end: drop })
}

// ---- the surface ----

class Designer {
  private readonly editor: Vbe
  readonly element: HTMLElement
  private readonly tools: HTMLElement
  private readonly stage = el('div', { class: 'designStage' })
  private readonly surface = el('div', { class: 'formBody designSurface' })
  private readonly title = el('span', { class: 'formName' })
  private readonly window: HTMLElement
  private module: MacroModule | null = null
  private design: FormDesign | null = null
  /** The type of the control that the next press draws. */
  private tool: string | null = null
  /** The selected control; null for the form itself. */
  selected: string | null = null
  /** The design as it is, and as it was before each edit. */
  private now = ''
  private past: string[] = []

  constructor(editor: Vbe) {
    this.editor = editor
    const bar = el('header', { class: 'formTitle', onPointerdown: () => this.select(null) }, this.title, '✕')
    const grip = el('span', { class: 'designGrip', title: 'Drag to size the form' })
    grip.addEventListener('pointerdown', event => this.dragForm(event))
    this.window = el('div', { class: 'userForm designWindow' }, bar, this.surface, grip)
    this.surface.addEventListener('pointerdown', event => this.press(event))
    this.surface.addEventListener('dblclick', ({ target }) => {
      const c = this.controlOf(target)
      if (c && this.module) this.editor.gotoEvent(this.module, c.name, TOOLBOX.get(c.type)?.event ?? 'Click')
    })
    this.tools = el('div', { class: 'designTools', role: 'toolbar', 'aria-label': 'Toolbox' })
    const marks = { tabindex: 0, role: 'application', 'aria-label': 'Form' }
    this.element = el('div', { class: 'designer', ...marks }, this.tools, this.stage)
    ownKeys(this.element, event => this.onKey(event))
  }

  /** Shows the form of a module. */
  show(module: MacroModule): void {
    this.design = new FormDesign(module)
    if (module !== this.module) {
      this.selected = null
      this.past = []
      this.now = JSON.stringify(this.design.record)
    }
    this.module = module
    this.stage.replaceChildren(...(module.excelDesigner ? [el('p', { class: 'muted' }, NOTE)] : []), this.window)
    this.setTool(null)
    this.paint()
  }

  private setTool(tool: string | null): void {
    this.tool = tool
    const button = (type: string | null, glyph: string, name: string): HTMLElement =>
      el(
        'button',
        {
          type: 'button',
          class: 'tool',
          title: name,
          'aria-pressed': String(type === tool),
          // A key presses it without the mouse, and the form has no place that is pressed next.
          onClick: ({ detail }: MouseEvent) => (detail === 0 && type !== null ? this.place(type) : this.setTool(type)),
        },
        el('span', { class: 'controlGlyph', 'aria-hidden': 'true' }, glyph),
        name,
      )
    this.tools.replaceChildren(
      el('h2', null, 'Toolbox'),
      button(null, '⬉', 'Select Objects'),
      ...[...TOOLBOX].map(([type, { glyph, typeName }]) => button(type, glyph, typeName)),
    )
    this.surface.classList.toggle('drawing', tool !== null)
  }
  /** Puts a control on the form and gives it the keyboard. */
  private place(type: string): void {
    if (!this.design) return
    this.selected = this.design.addBeside(type).name
    this.changed()
    this.element.focus({ preventScroll: true })
  }

  /** Draws the form and its controls as they are now. */
  paint(): void {
    const { design } = this
    if (!design) return
    const { record, w, h } = design
    const color = textOf(record['backColor'])
    this.title.textContent = textOf(record['caption'])
    Object.assign(this.surface.style, { width: `${w}px`, height: `${h}px`, background: color })
    this.surface.replaceChildren(...design.layers().flatMap(c => (design.isBehind(c) ? [] : [this.boxOf(c, design)])))
    // Who can't see the form learns which control the keys move, and where it is.
    const chosen = design.control(this.selected)
    this.editor.surface.setStatus(chosen ? `${chosen.name}: left ${chosen.x}, top ${chosen.y}` : '')
  }
  private boxOf(c: Designed, design: FormDesign): HTMLElement {
    const isSelected = c.name === this.selected
    const box = el(
      'div',
      {
        class: isSelected ? 'designControl selected' : 'designControl',
        title: c.name,
        'data-name': c.name,
        style: { left: `${c.x}px`, top: `${c.y}px`, width: `${c.w}px`, height: `${c.h}px` },
      },
      c.type === 'multipage' ? this.tabsOf(c, design) : ctlPreview(c, design),
      isSelected && el('span', { class: 'designHandle' }),
    )
    return box
  }
  /** The titles of pages: a press shows another one. */
  private tabsOf(c: Designed, design: FormDesign): HTMLElement {
    const titles = textOf(c['items']).split('\n')
    const tabs = design.pagesOf(c).map((page, i) => {
      const show = (): void => {
        c['value'] = i
        this.changed()
      }
      const isShown = i === Number(c['value'] ?? 0)
      return el(
        'button',
        { type: 'button', role: 'tab', 'aria-selected': String(isShown), onClick: show },
        titles[i] || page.name,
      )
    })
    const style = { background: textOf(c['backColor']) }
    return el('div', { class: 'formPages formPreview', style }, el('div', { class: 'formTabs' }, tabs))
  }

  /** Takes note of an edit, and shows it. */
  changed(): void {
    const now = JSON.stringify(this.design?.record)
    if (now !== this.now) this.past.push(this.now)
    this.now = now
    this.editor.changed(false)
    this.paint()
    this.editor.tree.showProperties()
  }
  /** Takes back the latest edit. */
  private undo(): void {
    const { module } = this
    const before = this.past.pop()
    if (!module || before === undefined) return
    module.form = JSON.parse(before)
    this.now = before
    this.design = new FormDesign(module)
    if (!this.design.control(this.selected)) this.selected = null
    this.changed()
  }
  select(name: string | null): void {
    this.selected = name
    this.paint()
    this.editor.tree.showProperties()
  }

  // ---- mouse and keys ----

  private controlOf(target: EventTarget | null): Designed | undefined {
    const box = target instanceof Element ? target.closest<HTMLElement>('.designControl') : null
    return this.design?.control(box?.dataset['name'] ?? null)
  }

  private press(event: PointerEvent): void {
    const { design, tool } = this
    if (!design || event.button !== 0) return
    this.element.focus({ preventScroll: true })
    if (tool) {
      const { left, top } = this.surface.getBoundingClientRect()
      const made = design.add(tool, event.clientX - left, event.clientY - top)
      this.selected = made.name
      this.setTool(null)
      this.changed()
      event.preventDefault()
      return
    }
    const c = this.controlOf(event.target)
    if (event.target instanceof Element && event.target.closest('[role=tab]')) return
    const isHandle = event.target instanceof Element && event.target.matches('.designHandle')
    if (c?.name !== this.selected) this.select(c?.name ?? null)
    if (!c) return
    const { x, y, w, h } = c
    drag(
      event,
      (dx, dy) => {
        if (isHandle) design.sizeTo(c, w + dx, h + dy)
        else if (dx !== 0 || dy !== 0) design.moveTo(c, snap(x + dx), snap(y + dy))
        this.paint()
      },
      () => {
        if (c.x === x && c.y === y && c.w === w && c.h === h) return
        if (!isHandle) design.settle(c)
        else design.gather(c)
        this.changed()
      },
    )
  }
  private dragForm(event: PointerEvent): void {
    const { design } = this
    if (!design) return
    const { w, h } = design
    drag(
      event,
      (dx, dy) => {
        design.resize(w + dx, h + dy)
        this.paint()
      },
      () => this.changed(),
    )
  }
  private onKey({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
    const { design } = this
    if ((ctrlKey || metaKey) && key.toLowerCase() === 'z') {
      this.undo()
      return true
    }
    const c = design?.control(this.selected)
    if (!design || !c) return false
    const by = shiftKey ? 1 : 6
    const moves: Readonly<Record<string, readonly [number, number]>> = {
      ArrowLeft: [-by, 0],
      ArrowRight: [by, 0],
      ArrowUp: [0, -by],
      ArrowDown: [0, by],
    }
    const move = moves[key]
    if (move) design.moveTo(c, c.x + move[0], c.y + move[1])
    else if (key === 'Delete') {
      design.remove(c)
      this.selected = null
    } else return false
    this.changed()
    return true
  }

  // ---- properties ----

  /** What stands in the box of properties. */
  properties(module: MacroModule): HTMLElement {
    const design = new FormDesign(module)
    const c = design.control(this.selected)
    const rows = c ? this.rowsOfControl(module, design, c) : this.rowsOfForm(module, design)
    return el(
      'div',
      { class: 'formProps' },
      rows.flatMap(([label, input]) => {
        if (input instanceof HTMLElement) input.ariaLabel = label
        return [el('span', null, label), el('span', null, input)]
      }),
    )
  }
  /** A box for a text of a record. */
  private text(record: Record<string, unknown>, field: string): HTMLElement {
    const box = inp(textOf(record[field]))
    box.addEventListener('change', () => {
      record[field] = box.value
      this.changed()
    })
    return box
  }
  private number(record: Record<string, unknown>, field: string): HTMLElement {
    const box = num(textOf(record[field]))
    box.addEventListener('change', () => {
      record[field] = Number(box.value) || 0
      this.changed()
    })
    return box
  }
  private flag(record: Record<string, unknown>, field: string, usual = false): HTMLElement {
    const [, box] = chk('', usual ? record[field] !== false : record[field] === true)
    box.addEventListener('change', () => {
      record[field] = box.checked
      this.changed()
    })
    return box
  }

  private rowsOfForm(module: MacroModule, { record }: FormDesign): [string, HTMLElement][] {
    const name = inp(module.name)
    name.addEventListener('change', () => {
      if (!renameTo(this.editor, name.value.trim())) name.value = module.name
    })
    return [
      ['(Name)', name],
      ['Caption', this.text(record, 'caption')],
      ['Width', this.number(record, 'w')],
      ['Height', this.number(record, 'h')],
      ['BackColor', this.text(record, 'backColor')],
    ]
  }

  private rowsOfControl(module: MacroModule, design: FormDesign, c: Designed): [string, HTMLElement | string][] {
    const name = inp(c.name)
    name.addEventListener('change', () => {
      const old = c.name
      if (!design.rename(c, name.value.trim())) {
        name.value = old
        return
      }
      this.editor.renameControl(module, old, c.name)
      this.selected = c.name
      this.changed()
      // The code has the new name now: a design with the old one would no longer fit it.
      this.past = []
    })
    const items = el('textarea', { rows: 3, spellcheck: 'false' })
    items.value = textOf(c['items'])
    items.addEventListener('change', () => {
      c['items'] = items.value
      this.changed()
    })
    const multi = sel(
      [
        [0, '0 - fmMultiSelectSingle'],
        [1, '1 - fmMultiSelectMulti'],
      ],
      Number(c['multiSelect']) ? 1 : 0,
    )
    multi.addEventListener('change', () => {
      c['multiSelect'] = Number(multi.value)
      this.editor.changed(false)
    })
    const pages = el('textarea', { rows: 3, spellcheck: 'false' })
    pages.value = textOf(c['items'])
    pages.addEventListener('change', () => {
      const titles = pages.value.split('\n').filter(title => title.trim() !== '')
      if (titles.length > 0) design.setPages(c, titles)
      this.changed()
    })
    const place = num(design.tabIndex(c), { min: 0 })
    place.addEventListener('change', () => {
      design.setTabIndex(c, Math.trunc(Number(place.value)) || 0)
      this.changed()
    })
    const role = (name: Role): HTMLElement => {
      const [, box] = chk('', design.roleOf(name) === c.name)
      box.addEventListener('change', () => {
        design.record[name] = box.checked ? c.name : ''
        this.changed()
      })
      return box
    }
    const of = (types: string): boolean => types.split(' ').includes(c.type)
    const rows: [string, HTMLElement | string, boolean][] = [
      ['(Name)', name, true],
      ['Type', typeNameOf(c.type), true],
      ['Caption', this.text(c, 'caption'), CAPTIONED.has(c.type)],
      ['Value', this.text(c, 'value'), of('textbox combobox checkbox optionbutton togglebutton spinbutton')],
      ['List (one per line)', items, of('combobox listbox')],
      ['RowSource', this.text(c, 'rowSource'), of('combobox listbox')],
      ['MultiSelect', multi, of('listbox')],
      ['MultiLine', this.flag(c, 'multiLine'), of('textbox')],
      ['PasswordChar', this.text(c, 'passwordChar'), of('textbox')],
      ['Locked', this.flag(c, 'locked'), of('textbox')],
      ['GroupName', this.text(c, 'groupName'), of('optionbutton')],
      ['Pages (one per line)', pages, of('multipage')],
      ['Default', role('defaultButton'), of('commandbutton')],
      ['Cancel', role('cancelButton'), of('commandbutton')],
      ['Min', this.number(c, 'min'), of('spinbutton')],
      ['Max', this.number(c, 'max'), of('spinbutton')],
      ['Enabled', this.flag(c, 'enabled', true), true],
      ['Visible', this.flag(c, 'visible', true), true],
      ['ControlTipText', this.text(c, 'tip'), true],
      ['TabIndex', place, true],
      ['Left', this.number(c, 'x'), true],
      ['Top', this.number(c, 'y'), true],
      ['Width', this.number(c, 'w'), true],
      ['Height', this.number(c, 'h'), true],
    ]
    return rows.filter(([, , isOffered]) => isOffered).map(([label, input]) => [label, input])
  }
}

// ---- in the code editor ----

const designers = new WeakMap<Vbe, Designer>()
function designerOf(editor: Vbe): Designer {
  let own = designers.get(editor)
  if (!own) {
    designers.set(editor, (own = new Designer(editor)))
    editor.codeArea.append(own.element)
  }
  return own
}

const operations = {
  insertUserForm(this: Vbe): void {
    this.saveCode()
    if (!canAdd(this, false)) return
    const module = this.app.newCodeModule(false, 'form', 'UserForm')
    new FormDesign(module)
    this.changed(false)
    this.formView = 'object'
    this.open({ personal: false, name: module.name })
  },
  showFormView(this: Vbe, view: 'object' | 'code'): void {
    if (this.module?.kind !== 'form') return
    this.saveCode()
    this.formView = view
    this.loadCode()
    this.tree.showProperties()
    if (view === 'code') this.box.focus()
    else designerOf(this).element.focus()
  },
  formDesignerFor(this: Vbe, module: MacroModule | null): void {
    const isForm = module?.kind === 'form'
    if (isForm) this.formView ??= 'object'
    const isDesigned = isForm && this.formView !== 'code'
    this.formTabs(module)
    this.codeArea.classList.toggle('designing', isDesigned)
    if (isDesigned) designerOf(this).show(module)
    else if (designers.has(this)) designerOf(this).selected = null
  },
  /** The buttons that change between a form and its code. */
  formTabs(this: Vbe, module: MacroModule | null): void {
    const button = (label: string, title: string, isOn: boolean, run: () => void): HTMLElement =>
      el('button', { type: 'button', class: 'tool', title, 'aria-pressed': String(isOn), onClick: run }, label)
    const isCode = this.formView === 'code'
    const buttons =
      module?.kind === 'form'
        ? [
            button('Object', 'View Object (Shift+F7)', !isCode, () => this.showFormView('object')),
            button('Code', 'View Code (F7)', isCode, () => this.showFormView('code')),
            button('Run Form', 'Run the form (F5)', false, () => this.runForm(module)),
          ]
        : []
    this.formButtons.replaceChildren(...buttons)
  },
  formProps(this: Vbe, module: MacroModule): HTMLElement | null {
    return designerOf(this).properties(module)
  },
  /** Has the event procedures of a control follow its new name. */
  renameControl(this: Vbe, module: MacroModule, from: string, to: string): void {
    this.saveCode()
    module.code = renamedIn(module.code, from, to)
    this.loadCode()
  },
  /** Goes to the procedure for an event of a control, and makes it when there is none. */
  gotoEvent(this: Vbe, module: MacroModule, control: string, event: string): void {
    this.saveCode()
    const { code, line } = withProcedure(module.code, `${control}_${event}`)
    if (code !== module.code) {
      module.code = code
      this.changed(false)
    }
    this.showFormView('code')
    this.box.goToLine(line, false)
    this.box.select(this.box.lineRange(line).end)
  },
  runForm(this: Vbe, module: MacroModule): void {
    if (!this.debug.compileAll()) return
    this.close()
    void this.app.showUserForm(module.name)
  },
}
type FormDesigner = typeof operations
declare module '../macros/code-editor/window.ts' {
  interface Vbe extends FormDesigner {}
}

/** Gives the code editor its designer of forms. */
export function installUserForms(editor: typeof Vbe): void {
  extend(editor, operations)
}
