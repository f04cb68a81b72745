// The code editor: modules at the left, the code of one of them in the middle, and below it what helps to find
// mistakes. It works on the modules themselves: what is typed is in the project a moment later.
import { plainLines } from '../../../../engine/core/texts.ts'
import { type ProcedureText, proceduresOf, tidyLine } from '../../../../engine/macros/code/index.ts'
import { newVbaProject, reconcileVba } from '../../../../engine/macros/project/index.ts'
import type { MacroModule } from '../../../../engine/workbook/macro-project.ts'
import type { App } from '../../../app.ts'
import { CodeBox } from '../../../widgets/code-box.ts'
import { el, toast } from '../../../widgets/index.ts'
import { Surface, tool, toolSeparator } from '../../../widgets/surface.ts'
import { openText } from '../../../window/open-texts.ts'
import type { AnyProject } from '../programs.ts'
import { highlight } from './colors.ts'
import { Debugger } from './debugging.ts'
import { FindBar } from './find-bar.ts'
import { Immediate } from './immediate.ts'
import { insertModule, removeModule, renameModule } from './modules.ts'
import { ProjectTree } from './tree.ts'

/** Where the code editor opens. */
export interface CodePlace {
  module?: string
  proc?: string
  /** Counts from 1. */
  line?: number
  /** Why that line is shown: the macro failed there, or it can't be read. */
  mark?: 'error' | 'compile'
  /** The module belongs to the personal project. */
  personal?: boolean
  /** The caret stands in the body of the procedure. */
  caretInside?: boolean
}

export const VB_TITLE = 'Quintabel Visual Basic'
const WIDTH = 1600
/** Milliseconds after the last key until the code is in the project, and until it is checked. */
const SAVE_AFTER = 350
const CHECK_AFTER = 1200

const HELP = [
  'Quintabel runs Visual Basic for Applications (VBA) macros, the same language Excel uses.',
  [
    '• Write a Sub in a module, put the cursor inside it and press F5 to run it.',
    '• Debug.Print shows text in the Immediate window (Ctrl+G). Type ?Range("A1").Value there to see a value.',
    "• Events go in ThisWorkbook (Workbook_Open, Workbook_BeforeSave) or a sheet's module (Worksheet_Change, Worksheet_SelectionChange).",
    '• A Public Function in a module can be used in a cell, like =MyFunction(A1).',
  ].join('\n'),
  'Save as an Excel Macro-Enabled Workbook (.xlsm) or an Quintabel workbook to keep your code.',
].join('\n\n')

const OLD_FORM = 'The open form still runs its code as it was. Close it and show it again to use your changes.'

/** A module, by its project and name. */
export interface ModuleName {
  readonly personal: boolean
  readonly name: string
}

export class Vbe {
  readonly app: App
  /** The module that shows. */
  cur: ModuleName | null = null
  /** How a form shows: as a form that can be changed, or as code. */
  formView: 'object' | 'code' | null = null
  /** The module whose code is in the box; none for a locked project. */
  loadedMod: MacroModule | null = null
  /** The text that the box had when it was last the same as the module's. */
  private known = ''
  /** The texts of modules that showed before, with what can be undone in them. */
  private readonly left = new WeakMap<MacroModule, Pick<CodeBox, 'document' | 'selection'>>()
  private procs: readonly ProcedureText[] = []
  private saving = 0
  /** Code was changed since the editor was opened. */
  private hasChanges = false

  readonly surface: Surface
  readonly box: CodeBox
  readonly debug: Debugger
  readonly immediate: Immediate
  readonly finder: FindBar
  readonly tree: ProjectTree
  private readonly label = el('span', { class: 'vbe-module' })
  /** Beside the list of procedures: buttons for forms. */
  readonly formButtons = el('span', { class: 'vbe-formButtons' })
  private readonly procList = el('select', { class: 'vbe-procs', 'aria-label': 'Procedure' })
  /** Holds the code, or what shows in its place. */
  readonly codeArea = el('div', { class: 'vbe-code' })

  constructor(app: App) {
    this.app = app
    this.box = new CodeBox({
      label: 'Code',
      color: highlight,
      numbers: true,
      indents: true,
      tidy: tidyLine,
      onChange: () => this.onInput(),
      onSelect: () => this.caretMoved(),
      onNumber: line => this.debug.toggleBreakpoint(line),
    })
    this.box.input.addEventListener('blur', () => this.debug.checkSoon(0))
    this.codeArea.append(this.box.element)
    this.debug = new Debugger(this)
    this.immediate = new Immediate(this)
    this.finder = new FindBar(this)
    this.tree = new ProjectTree(this)
    this.procList.addEventListener('change', () => {
      const procedure = this.procs[Number(this.procList.value)]
      if (this.procList.value !== '' && procedure) this.box.goToLine(procedure.first + 1, false)
    })
    this.surface = new Surface(app, {
      name: 'vbe',
      title: VB_TITLE,
      icon: 'macros',
      closeTip: 'Close and Return to Quintabel (Alt+Q)',
      tools: this.tools(),
      left: this.tree.element,
      body: [
        el('div', { class: 'vbe-head' }, this.label, this.formButtons, this.procList),
        this.finder.element,
        this.codeArea,
        el('div', { class: 'vbe-below' }, this.immediate.element, this.debug.locals),
      ],
      maxWidth: WIDTH,
      onClose: () => this.close(),
      onKey: event => this.onWinKey(event),
    })
  }

  private tools(): HTMLElement[] {
    const { debug } = this
    const button = (icon: string, label: string, title: string, run: () => void, withLabel = false): HTMLElement =>
      tool(icon, withLabel ? label : '', run, {
        title,
        'aria-label': label,
        // The keyboard stays with the code.
        onMousedown: (event: MouseEvent) => event.preventDefault(),
      })
    return [
      button('run', 'Run', 'Run Sub, or Continue when stopped (F5)', () => debug.run(), true),
      button('stop', 'Reset', 'Reset: stops the macro, or clears its saved variables', () => debug.reset(), true),
      toolSeparator(),
      button('stepInto', 'Step Into', 'Step Into (F8): run one line, going into procedures it calls', () =>
        debug.step('into'),
      ),
      button('stepOver', 'Step Over', 'Step Over (Shift+F8): run one line, and whole procedures it calls', () =>
        debug.step('over'),
      ),
      button('stepOut', 'Step Out', 'Step Out (Ctrl+Shift+F8): run to the end of this procedure', () =>
        debug.step('out'),
      ),
      button('breakpoint', 'Breakpoint', 'Toggle Breakpoint (F9). Ctrl+Shift+F9 clears them all.', () =>
        debug.toggleBreakpoint(),
      ),
      toolSeparator(),
      button('module', 'Insert Module', 'Insert Module', () => insertModule(this), true),
      button(
        'userform',
        'Insert UserForm',
        'Insert UserForm: a window with boxes and buttons your macros can show',
        () => this.insertUserForm(),
        true,
      ),
      button('rename', 'Rename', 'Rename', () => void renameModule(this)),
      button('delete', 'Remove Module', 'Remove Module', () => void removeModule(this)),
      toolSeparator(),
      button('find', 'Find', 'Find (Ctrl+F)', () => this.finder.toggle()),
      button('immediate', 'Immediate', 'Immediate Window (Ctrl+G)', () => this.immediate.toggle()),
      button('check', 'Check Code', 'Debug → Compile: check all the code for mistakes', () => debug.compileAll(true)),
      toolSeparator(),
      button('macros', 'Macros', 'Macros (Alt+F8)', () => this.openMacros()),
      button('help', 'Help', 'Help', () => void this.app.dialogs.alert(HELP, `${VB_TITLE} Help`)),
      el('span', { class: 'vbe-space' }),
      button('back', 'Back to Quintabel', 'Close and Return to Quintabel (Alt+Q)', () => this.close(), true),
    ]
  }

  // ---- projects and modules ----

  project(personal: boolean): AnyProject | null {
    return personal ? this.app.personalVba() : this.app.wb.vba
  }
  /** The record of the module that shows. */
  get module(): MacroModule | null {
    const { cur } = this
    return (cur && this.project(cur.personal)?.modules.find(({ name }) => name === cur.name)) ?? null
  }
  /** Whether the code of the project that shows is locked. */
  get locked(): boolean {
    return this.isLocked(this.cur?.personal ?? false)
  }
  isLocked(personal: boolean): boolean {
    return !personal && (this.app.wb.vba?.locked ?? false)
  }
  /** Takes note of an edit of a project's modules. */
  changed(personal: boolean): void {
    this.hasChanges = true
    if (personal) this.app.personalChanged()
    else this.app.vbaChanged()
  }

  // ---- opening and closing ----

  get isOpen(): boolean {
    return this.surface.isOpen
  }

  /** Shows the editor at a place, or where it was. */
  show({ module, proc, line, mark = 'error', personal = false, caretInside = false }: CodePlace = {}): void {
    const { wb } = this.app
    if (!wb.vba) newVbaProject(wb)
    else if (reconcileVba(wb)) this.app.dropProgram()
    const asked = module ? this.project(personal)?.modules.find(({ name }) => name === module) : undefined
    this.select(asked ? { personal, name: asked.name } : this.startModule())
    this.debug.setMark(asked && line !== undefined ? { line, kind: mark } : null)
    if (asked && (proc || line !== undefined)) this.formView = 'code'
    this.surface.setTitle(`${VB_TITLE} - ${this.app.fileName}`)
    this.surface.isRaised = true
    this.surface.open()
    openText(this.app, this.box.input, () => {
      this.saveCode()
      return true
    })
    this.loadCode()
    this.tree.refresh()
    this.box.focus()
    if (asked && proc) this.gotoProc(proc, caretInside)
    else if (asked && line !== undefined) this.box.goToLine(line)
    else this.box.select(this.box.selection.start, this.box.selection.end)
    this.immediate.settle()
  }
  private startModule(): ModuleName | null {
    if (this.module) return this.cur
    const modules = this.app.wb.vba?.modules ?? []
    const first = modules.find(({ kind }) => kind === 'std') ?? modules[0]
    return first ? { personal: false, name: first.name } : null
  }
  /** Goes back to the cells; a macro that stands still goes on. */
  close(): void {
    this.debug.resume('continue')
    this.saveCode()
    this.surface.close()
    if (this.hasChanges && document.querySelector('.formBack')) toast(OLD_FORM, 7000)
    this.hasChanges = false
    this.app.refreshUdfs()
  }
  /** Another workbook comes: nothing of this one stays. Returns whether a macro stood still, which ends now. */
  leaveWorkbook(): boolean {
    const wasPaused = this.debug.paused !== null
    this.debug.resume('stop')
    this.saveCode()
    this.surface.close()
    this.immediate.clear()
    this.debug.leaveWorkbook()
    this.cur = null
    this.loadedMod = null
    return wasPaused
  }
  /** Brings the editor up to date with modules that others changed. */
  refresh(): void {
    if (!this.isOpen) return
    if (this.debug.runEnded()) this.caretMoved()
    this.tree.refresh()
    const { box, known, module, loadedMod, locked } = this
    const code = plainLines(locked ? '' : (module?.code ?? ''))
    if (box.text === known && (code !== known || (!locked && module !== loadedMod))) this.loadCode()
  }

  // ---- code ----

  /** Makes a module the current one. The code in the box is stored before. */
  select(to: ModuleName | null): void {
    this.saveCode()
    this.cur = to
    this.debug.setMark(null)
  }
  /** Selects a module and shows its code; a form as it showed last, unless asked otherwise. */
  open(to: ModuleName | null, formView = this.formView): void {
    this.select(to)
    this.formView = formView
    this.loadCode()
    this.tree.refresh()
  }

  /** Shows the code of the current module. */
  loadCode(): void {
    const { box, module, locked } = this
    clearTimeout(this.saving)
    const before = this.loadedMod
    this.loadedMod = locked ? null : module
    const isDocument = module?.kind === 'document'
    this.label.textContent = module ? `${module.name}${isDocument ? ' (Code)' : ''}` : ''
    box.placeholder = locked
      ? 'This VBA project is locked for viewing. Quintabel can still run its macros.'
      : isDocument
        ? `Code for ${module.name} goes here: events like ${module.isWorkbook ? 'Workbook_Open' : 'Worksheet_Change'}.`
        : ''
    box.readOnly = !this.loadedMod || (!this.cur?.personal && this.app.readOnly !== null && !this.app.allowReadOnly)
    const text = plainLines(this.loadedMod?.code ?? '')
    // The same code again keeps its caret, and what can be undone.
    if (this.loadedMod !== before || text !== box.text) this.showText(text, before)
    this.known = text
    this.debug.forget()
    this.fillProcs()
    this.caretMoved()
    this.formDesignerFor(this.loadedMod)
  }

  /** Shows a module's text as it was left, if it is still the same. */
  private showText(text: string, before: MacroModule | null): void {
    const { box, loadedMod } = this
    if (before) this.left.set(before, { document: box.document, selection: box.selection })
    const left = loadedMod && this.left.get(loadedMod)
    if (left?.document.text === text) {
      box.document = left.document
      box.select(left.selection.start, left.selection.end)
    } else box.text = text
  }

  /** Puts what was typed into the module that was loaded. */
  saveCode(): void {
    clearTimeout(this.saving)
    const { loadedMod, box, cur } = this
    if (!cur || !loadedMod || loadedMod !== this.module || box.readOnly) return
    const { text } = box
    if (text === this.known) return
    this.known = text
    loadedMod.code = text
    this.changed(cur.personal)
    this.fillProcs()
  }

  private onInput(): void {
    this.debug.onInput()
    this.debug.checkSoon(CHECK_AFTER)
    clearTimeout(this.saving)
    this.saving = window.setTimeout(() => this.saveCode(), SAVE_AFTER)
    this.caretMoved()
  }

  private fillProcs(): void {
    const before = this.procs
    this.procs = proceduresOf(this.box.text)
    const isSame = this.procs.length === before.length && this.procs.every(({ name }, i) => name === before[i]!.name)
    if (!isSame || !this.procList.firstChild) {
      this.procList.replaceChildren(
        el('option', { value: '' }, '(Declarations)'),
        ...this.procs.map(({ name }, i) => el('option', { value: i }, name)),
      )
    }
    this.showProc()
  }
  private showProc(): void {
    const { line } = this.box.caret
    const at = this.procs.findLastIndex(({ first }) => first < line)
    this.procList.value = at < 0 ? '' : String(at)
  }
  /** Shows where the caret is. */
  caretMoved(): void {
    const { line, column } = this.box.caret
    this.showProc()
    if (this.debug.paused) return
    const mistake = this.debug.mistakeIn(line)
    const isDesigned = this.module?.kind === 'form' && this.formView !== 'code'
    const place = isDesigned ? '' : `Ln ${line}, Col ${column}`
    this.surface.setStatus(mistake ?? place, mistake ? 'bad' : 'plain')
  }
  /** Goes to a procedure: to its heading, or below it to type there. */
  gotoProc(name: string, inside = false): void {
    this.fillProcs()
    const low = name.toLowerCase()
    const found = this.procs.find(procedure => procedure.name.toLowerCase() === low)
    if (found) this.box.goToLine(found.first + (inside ? 2 : 1), false)
  }

  // ---- keys ----

  /** The keys of the whole panel. All others are kept from the window behind. */
  private onWinKey(event: KeyboardEvent): boolean {
    const { key, shiftKey: shift, altKey: alt } = event
    const ctrl = event.ctrlKey || event.metaKey
    const run = alt ? this.altKey(key.toLowerCase()) : this.plainKey(key.toLowerCase(), ctrl, shift)
    run?.()
    return run !== null
  }
  private altKey(key: string): (() => void) | null {
    if (key === 'q' || key === 'f11') return () => this.close()
    if (key === 'f8') return () => this.openMacros()
    return null
  }
  private plainKey(key: string, ctrl: boolean, shift: boolean): (() => void) | null {
    const { debug, finder } = this
    switch (key) {
      case 'g':
        return ctrl ? () => this.immediate.toggle(true) : null
      case 'f':
        return ctrl ? () => finder.toggle(true) : null
      case 's':
        return ctrl ? () => this.saveAll() : null
      case 'r':
        return ctrl ? () => this.tree.focus() : null
      case 'f5':
        return () => debug.run()
      case 'f7':
        if (this.module?.kind !== 'form' || ctrl) return null
        return () => this.showFormView(shift ? 'object' : 'code')
      case 'f8':
        return () => debug.step(shift ? (ctrl ? 'out' : 'over') : 'into')
      case 'f9':
        return () => (ctrl && shift ? debug.clearBreakpoints() : debug.toggleBreakpoint())
      case 'escape':
        return () => {
          if (finder.isOpen) finder.toggle(false)
        }
      default:
        return null
    }
  }
  openMacros(): void {
    this.saveCode()
    void this.app.macrosDialog()
  }
  private saveAll(): void {
    this.saveCode()
    void this.app.save()
  }
}
