// A user form, as macros see it: shown, hidden and unloaded through one object, which runs the form's event procedures
// in their order. The window shows it and tells what people do there.
import { rowsOf } from '../../../drawing/controls.ts'
import {
  type ArgumentItem,
  type Coroutine,
  Deferred,
  EMPTY,
  type FoundProcedure,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type RunningModule,
  type Runtime,
  runHere,
  VbaError,
  type VObject,
  waitFor,
} from '../../language/index.ts'
import { bgr, ownColor, systemColor } from '../colors.ts'
import { pxPt } from '../measures.ts'
import { arg, has, type Member, type Members, ModelObject, members, nothing, num, str } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'
import { LOOKS, XControls, XFormControl } from './control.ts'
import { type FormControlState, type FormState, newFormState, pixelsOf } from './state.ts'

type Code = Coroutine<MacroValue | undefined>

/** Why a form is unloaded, as UserForm_QueryClose gets it. */
export const CLOSE = { byBox: 0, byCode: 1 } as const

const FACE = systemColor(15)
/** Pixels that the frame and the title of a form's window take. */
const FRAME = { width: 6, height: 28 } as const

/** Members that don't load the form. */
const WITHOUT_LOADING: ReadonlySet<string> = new Set('show hide load unload repaint setfocus name visible'.split(' '))

/** The result of a member, once it is there. */
function* settled(result: MacroResult): Code {
  if (!(result instanceof Deferred)) return result ?? EMPTY
  if (result.gen) return yield* result.gen
  return (yield result) as MacroValue | undefined
}

const size = (key: 'width' | 'height'): Member<XUserForm> => ({
  read: ({ loaded }) => pxPt(loaded[key] + FRAME[key]),
  write: ({ loaded }, v, rt) => void (loaded[key] = Math.max(0, pixelsOf(num(v, rt)) - FRAME[key])),
})
const corner = (key: 'left' | 'top'): Member<XUserForm> => ({
  read: ({ loaded }) => pxPt(loaded[key]),
  write({ loaded }, v, rt) {
    loaded[key] = pixelsOf(num(v, rt))
    loaded.startUpPosition = 0
  },
})
const text = (key: 'caption' | 'tag'): Member<XUserForm> => ({
  read: ({ loaded }) => loaded[key],
  write: ({ loaded }, v, rt) => void (loaded[key] = str(v, rt)),
})

const MEMBERS = members<XUserForm>({
  show: {
    call(form, args, rt) {
      const mode = has(args, 0, 'modal') ? num(arg(args, 0, 'modal'), rt) !== 0 : null
      return runHere(form.showGen(mode))
    },
  },
  hide: { call: form => form.hide() },
  load: { call: form => runHere(form.loadGen()) },
  unload: { call: form => runHere(form.unloadGen(CLOSE.byCode)) },
  repaint: nothing,
  setfocus: nothing,
  name: { read: ({ mod }) => mod.name },
  visible: { read: ({ shown }) => (shown ? -1 : 0) },
  caption: text('caption'),
  tag: text('tag'),
  width: size('width'),
  height: size('height'),
  insidewidth: { read: ({ loaded }) => pxPt(loaded.width) },
  insideheight: { read: ({ loaded }) => pxPt(loaded.height) },
  left: corner('left'),
  top: corner('top'),
  startupposition: {
    read: ({ loaded }) => loaded.startUpPosition,
    write: ({ loaded }, v, rt) => void (loaded.startUpPosition = num(v, rt)),
  },
  move: {
    call(form, args, rt) {
      for (const [i, key] of ['left', 'top', 'width', 'height'].entries()) {
        if (has(args, i, key)) form.set(key, [], arg(args, i, key)!, rt)
      }
    },
  },
  backcolor: {
    read: ({ loaded }) => (loaded.backColor === null ? FACE : bgr(loaded.backColor)),
    write: ({ loaded }, v, rt) => void (loaded.backColor = ownColor(num(v, rt), FACE)),
  },
  activecontrol: { read: form => form.activeControl },
  controls: {
    call(form, args, rt) {
      const all = new XControls(form, [...form.loaded.controls.values()])
      return has(args, 0) ? all.defaultGet(args, rt) : all
    },
  },
})

export class XUserForm extends ModelObject {
  readonly rt: Runtime
  /** The module whose procedures are the form's; a form made with New has one with variables of its own. */
  readonly mod: RunningModule
  state: FormState | null = null
  /** Its window is open. */
  shown = false
  /** The lower-case name of the control that has the focus in the window. */
  active = ''

  constructor(om: ExcelOM, rt: Runtime, mod: RunningModule, isNew = false) {
    super(om)
    this.rt = rt
    this.mod = isNew ? rt.newInstance(mod, this) : mod
  }
  override get typeName(): string {
    return this.mod.name
  }
  override get isForm(): boolean {
    return true
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }

  /**
   * The state, made from the design when there is none: code that goes on after its form was unloaded may still ask.
   * The next who loads the form begins again.
   */
  get loaded(): FormState {
    if (this.state) return this.state
    this.isLeftOver = true
    this.state = this.fresh()
    return this.state
  }
  private isLeftOver = false
  get isLoaded(): boolean {
    return this.state !== null && !this.isLeftOver
  }
  /** Names of the controls in the design. */
  private names: ReadonlySet<string> | null = null
  /** Whether the form has a control of a lower-case name; asking doesn't load it. */
  has(low: string): boolean {
    if (this.state) return this.state.controls.has(low)
    this.names ??= new Set(this.fresh().controls.keys())
    return this.names.has(low)
  }
  private fresh(): FormState {
    const { env, wb } = this.om
    const module = wb.vba?.modules.find(({ name }) => name.toLowerCase() === this.mod.low)
    const state = newFormState(env.formDesign?.(this.mod.name) ?? module?.form ?? { caption: this.mod.name })
    for (const control of state.controls.values()) {
      if (control.rowSource) control.list = this.rowsFrom(control.rowSource)
    }
    return state
  }
  /** The entries that cells give to a list. */
  rowsFrom(source: string): string[][] {
    this.om.fresh()
    return rowsOf(this.om.local(source), this.om.activeSheet)
  }

  // ---- controls ----

  controlOf(state: FormControlState): XFormControl {
    return new XFormControl(this, state)
  }
  /** A control by its lower-case name. */
  control(low: string): XFormControl | null {
    const found = this.loaded.controls.get(low)
    return found ? this.controlOf(found) : null
  }
  get activeControl(): XFormControl | null {
    return this.active ? this.control(this.active) : null
  }
  /** All controls that lie in a frame, those in frames inside included. */
  inside(frame: string): FormControlState[] {
    const low = frame.toLowerCase()
    const own = [...this.loaded.controls.values()].filter(control => control.frame.toLowerCase() === low)
    return own.flatMap(control => [control, ...this.inside(control.name)])
  }

  // ---- the window ----

  /** Has the window show what changed. */
  changed(): void {
    if (this.shown) this.om.env.formChanged?.(this)
  }
  focus(name: string): void {
    this.active = name.toLowerCase()
    this.om.env.focusControl?.(this, name)
  }
  /** Has the window mark the text that a macro marked in a box. */
  markText(name: string): void {
    if (this.shown) this.om.env.focusControl?.(this, name, true)
  }
  hide(): void {
    if (this.shown) this.om.env.closeForm?.(this, true)
    this.shown = false
  }

  // ---- its life ----

  /** Runs an event procedure of the form, if it has it. */
  *fire(procedure: string, args: readonly ArgumentItem[] = []): Code {
    for (const { mod, proc } of this.handlersOf(procedure)) yield* this.rt.callProc(mod, proc, args)
    return EMPTY
  }
  /** What runs at an event such as OK_Click: the form's own procedure, and those of objects that watch the control. */
  handlersOf(procedure: string): FoundProcedure[] {
    const { rt, mod, state } = this
    const own = rt.procOf(mod, procedure)
    const end = procedure.lastIndexOf('_')
    const control = state?.controls.get(procedure.slice(0, end).toLowerCase())
    const others = control ? rt.handlersFor(this.controlOf(control), procedure.slice(end + 1)) : []
    return [...(own ? [{ mod, proc: own }] : []), ...others.filter(({ proc }) => proc !== own)]
  }

  /** Runs events of a control that a macro changed, inside that macro; undefined when the form has none of them. */
  fireFor({ name }: FormControlState, events: readonly string[]): MacroResult {
    const procedures = events.map(event => `${name}_${event}`).filter(name => this.handlersOf(name).length > 0)
    return procedures.length > 0 ? runHere(this.fireAll(procedures)) : undefined
  }
  private *fireAll(procedures: readonly string[]): Code {
    for (const procedure of procedures) yield* this.fire(procedure)
    return EMPTY
  }

  *loadGen(): Code {
    if (this.isLoaded) return EMPTY
    this.state = this.fresh()
    this.isLeftOver = false
    let isDone = false
    try {
      yield* this.fire('UserForm_Initialize')
      isDone = true
    } finally {
      // Half of a form is of no use to the next who shows it.
      if (!isDone) this.state = null
    }
    return EMPTY
  }

  /** Without a mode, the design says whether the macro waits until the window closes. */
  *showGen(modal: boolean | null = null): Code {
    yield* this.loadGen()
    const { env } = this.om
    if (!env.showForm) throw new VbaError(0, 'UserForms show in the Quintabel app.')
    const isModal = modal ?? this.loaded.modal
    const wasShown = this.shown
    this.shown = true
    const closed = env.showForm(this, isModal)
    if (!wasShown) yield* this.fire('UserForm_Activate')
    if (isModal) yield waitFor(closed.then(() => EMPTY))
    return EMPTY
  }

  *unloadGen(mode: number): Code {
    if (!this.isLoaded) return EMPTY
    const answer: { cancel: MacroValue } = { cancel: 0 }
    const ref = {
      get: () => answer.cancel,
      set(value: MacroValue) {
        answer.cancel = value
      },
    }
    yield* this.fire('UserForm_QueryClose', [{ ref }, { v: mode }])
    const { cancel } = answer
    if (cancel === true || (typeof cancel === 'number' && cancel !== 0)) return EMPTY
    yield* this.fire('UserForm_Terminate')
    this.drop()
    return EMPTY
  }
  /** Lets go of the form without asking it. */
  drop(): void {
    if (this.shown) this.om.env.closeForm?.(this, false)
    this.shown = false
    this.state = null
    this.active = ''
  }

  // ---- members ----

  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    if (this.isLoaded || WITHOUT_LOADING.has(name)) return super.get(name, args, rt)
    const read = (): MacroResult => super.get(name, args, rt)
    return runHere(this.afterLoading(read))
  }
  override set(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    const write = (): MacroResult => {
      const result = super.set(name, args, value, rt)
      this.changed()
      return result
    }
    return this.isLoaded ? write() : runHere(this.afterLoading(write))
  }
  /** Controls("Total") = 5 while the form isn't loaded yet. */
  override setIndexed(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): boolean | Deferred {
    if (this.isLoaded || name !== 'controls') return false
    return runHere(
      this.afterLoading(() =>
        new XControls(this, [...this.loaded.controls.values()]).named(args, rt).defaultSet([], value, rt),
      ),
    )
  }
  private *afterLoading(use: () => MacroResult): Code {
    yield* this.loadGen()
    return yield* settled(use())
  }
  /** Controls, and the public procedures and variables of the form's module. */
  override unknown(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    const control = this.control(name)
    if (control) return args.length > 0 ? control.defaultGet(args, rt) : control
    const found = rt.readMember(this.mod, name, args)
    if (found) return found.result
    return LOOKS.has(name) ? (this.loaded.looks.get(name) ?? EMPTY) : super.unknown(name, args, rt)
  }
  override unknownWrite(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    const control = this.control(name)
    if (control) return control.defaultSet(args, value, rt)
    const found = rt.writeMember(this.mod, name, args, value)
    if (found) return found.result
    if (!LOOKS.has(name)) return super.unknownWrite(name, args, value, rt)
    this.loaded.looks.set(name, value)
    return undefined
  }
  /** Me!Total and Me("Total") are controls. */
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue | undefined {
    if (args.length === 0) return super.defaultGet(args, rt)
    return new XControls(this, [...this.loaded.controls.values()]).defaultGet(args, rt)
  }
  override same(other: VObject): boolean {
    return other === this
  }
}

// ---- the forms of a program ----

const forms = new WeakMap<Runtime, Map<string, XUserForm>>()

/** The object that the name of a form means: always the same one, for as long as the program lives. */
export function formOf(om: ExcelOM, rt: Runtime, mod: RunningModule): XUserForm {
  if (mod.instance instanceof XUserForm) return mod.instance
  let own = forms.get(rt)
  if (!own) forms.set(rt, (own = new Map()))
  let form = own.get(mod.low)
  if (!form) own.set(mod.low, (form = new XUserForm(om, rt, mod)))
  return form
}

/** The default instances that are loaded now. */
export const loadedForms = (rt: Runtime): XUserForm[] =>
  [...(forms.get(rt)?.values() ?? [])].filter(({ isLoaded }) => isLoaded)
