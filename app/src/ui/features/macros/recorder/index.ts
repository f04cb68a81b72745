// Recording macros: the commands that begin and end a recording, and what the window tells it. All of it loads when
// someone wants to record for the first time.
import { isIdent, nameTaken, proceduresOf } from '../../../../engine/macros/code/index.ts'
import type { App } from '../../../app.ts'
import { extend, wrap, wrapEach } from '../../../compose.ts'
import { complain, field, fields, inp, sel, textIn } from '../../../widgets/dialogs.ts'
import { el, endHint, showHint, toast } from '../../../widgets/index.ts'
import { UndoStack } from '../../../window/undo/index.ts'
import { hearOfWorkbooks } from '../../files/listeners.ts'
import { keyRemark } from '../keys.ts'
import { noteArguments } from './asked.ts'
import { unsaidText } from './commands.ts'
import { Recorder, type RecordingOptions } from './recorder.ts'
import { SELECTING } from './trail.ts'
import { textLiteral } from './writing.ts'

const BAD_NAME = "The macro name must start with a letter and can't have spaces or symbols (an underscore is fine)."
const PLACES = [
  ['workbook', 'This Workbook'],
  ['personal', 'Personal Macro Workbook'],
] as const

/** Commands that wait for others, and that macros have words for. */
const WAITING: ReadonlyMap<string, string> = new Map([['Refresh All', 'ActiveWorkbook.RefreshAll']])

/** The module that the last recording of a window wrote into, by the project that it belongs to. */
const modules = new WeakMap<object, string>()

/** The first of Macro1, Macro2 … that no macro has. */
function freeName(used: ReadonlySet<string>): string {
  let n = 1
  while (used.has(`macro${n}`)) n++
  return `Macro${n}`
}

/** What the user of a recording did that its macro can't do. */
const gapsText = (names: readonly string[]): string =>
  `It can't repeat all of this: ${names.join(', ')}. Comments in its code say what is missing.`

const operations = {
  /** Asks how a new recording is called and where it goes, and begins it. */
  async recordMacroDialog(this: App): Promise<void> {
    if (this.recorder) {
      this.stopRecording()
      return
    }
    const projects = [...this.vbaModules(), ...(this.personalVba()?.modules ?? [])]
    const used = new Set(projects.flatMap(({ code }) => proceduresOf(code).map(({ name }) => name.toLowerCase())))
    const name = inp(freeName(used), { autofocus: true })
    const key = inp('', { maxlength: 1, 'aria-label': 'Shortcut key' })
    const place = sel(PLACES, 'workbook')
    const description = el('textarea', { rows: 3 })
    const check = (): boolean => {
      const typed = textIn(name)
      const complaint = isIdent(typed) ? nameTaken(typed) : BAD_NAME
      if (complaint) return complain(name, complaint)
      if (used.has(typed.toLowerCase())) {
        return complain(name, `There is already a macro named "${typed}". Pick another name.`)
      }
      return /^[a-z]?$/i.test(textIn(key)) || complain(key, 'The shortcut key must be a letter.')
    }
    const body = fields(
      field('Macro name:', name),
      field('Shortcut key:  Ctrl+', key),
      keyRemark(this, key),
      field('Store macro in:', place),
      field('Description:', description),
    )
    if (!(await this.dialogs.form('Record Macro', body, { check, width: 360 }))) return
    this.startRecording({
      name: textIn(name),
      key: textIn(key),
      personal: place.value === 'personal',
      description: description.value.trim(),
    })
  },
  /** Ends the recording that is under way; begins one otherwise. */
  toggleRecording(this: App): void {
    if (this.recorder) this.stopRecording()
    else void this.recordMacroDialog()
  },
  /** Begins a recording. The macro is there at once and grows with everything that is done. */
  startRecording(this: App, options: RecordingOptions): void {
    if (this.editor.active && !this.editor.commit()) return
    if (this.recorder) this.stopRecording()
    const { personal = false, name } = options
    if (this.refusesCode(personal)) return
    const project = this.projectForCode(personal)
    const known = project.modules.find(module => module.name === modules.get(project))
    const module = known ?? this.newCodeModule(personal)
    modules.set(project, module.name)
    // What it took up is not in the macro.
    this.painter = null
    const recorder = new Recorder(this, options, module, this.recRelative)
    this.recorder = recorder
    this.undo.watchers.add(recorder.watch)
    recorder.write()
    recorder.settle()
    this.refreshUI()
    this.updateRecButton()
    const how = "Click the square on the status bar (or View → Macros → Stop Recording) when you're done."
    showHint(`Recording "${name}". ${how}`, 5000)
  },
  stopRecording(this: App): void {
    const { recorder } = this
    if (!recorder) return
    if (this.editor.active) this.editor.commit()
    recorder.finish()
    this.undo.watchers.delete(recorder.watch)
    this.recorder = null
    endHint()
    this.refreshUI()
    this.updateRecButton()
    const { name, key } = recorder
    const shift = key === key.toLowerCase() ? '' : 'Shift+'
    const told = `Recorded "${name}". Run it with Alt+F8${key && ` or Ctrl+${shift}${key.toUpperCase()}`}.`
    const { gaps } = recorder
    if (gaps.length > 0) toast(`${told} ${gapsText(gaps)}`, 12_000)
    else toast(told, 4000)
  },
  /** Has recordings count cells from the active one, or name them again. */
  toggleRelRefs(this: App): void {
    this.recRelative = !this.recRelative
    this.recorder?.setRelative(this.recRelative)
    this.refreshUI()
  },
}
type Recording = typeof operations
declare module '../../../app.ts' {
  interface App extends Recording {}
}

/** The recorder of a window while its user does something; what macros do is none of it. */
const recorderIn = ({ recorder, macroRunning }: App): Recorder | null => (macroRunning ? null : recorder)

/** Has a recording hear what steps alone don't tell. */
function installListening(app: typeof App): void {
  noteArguments(app, window => recorderIn(window)?.asked ?? null)
  wrapEach(app, SELECTING, 'recorder', (window, name, run, args) => {
    const recorder = recorderIn(window)
    return recorder && !recorder.asked.isRunning ? recorder.trail.follow(name, args, run) : run()
  })
  wrap(
    app,
    'onGridKey',
    previous =>
      function (event) {
        const press = (): void => previous.call(this, event)
        const recorder = event.ctrlKey || event.metaKey ? null : recorderIn(this)
        if (recorder) recorder.trail.duringKey(press)
        else press()
      },
  )
  wrap(
    app,
    'commitEdit',
    'recorder',
    previous =>
      function (home, text, options = {}) {
        const recorder = recorderIn(this)
        const store = (): boolean => previous.call(this, home, text, options)
        if (!recorder || this.inGroup) return store()
        const { fillSelection = false, array = false, picked = false } = options
        return recorder.typed(home, { home, text, fills: fillSelection, isArray: array, isPicked: picked }, store)
      },
  )
  wrap(
    app,
    'copy',
    previous =>
      function (cut) {
        const done = previous.call(this, cut)
        recorderIn(this)?.copied()
        return done
      },
  )
  wrap(
    app,
    'formatPainter',
    previous =>
      function () {
        previous.call(this)
        if (this.painter) recorderIn(this)?.tookFormats()
      },
  )
  wrap(
    app,
    'activateSheet',
    'recorder',
    previous =>
      function (sheet, keepEditing) {
        const recorder = this.inGroup ? null : recorderIn(this)
        if (sheet !== this.sheet) recorder?.leaves()
        else if (recorder && !recorder.asked.isRunning) recorder.means()
        previous.call(this, sheet, keepEditing)
        recorder?.arrived()
      },
  )
  wrap(
    app,
    'actWaiting',
    previous =>
      async function (label, scope, change) {
        const recorder = recorderIn(this)
        const act = (): ReturnType<typeof previous> => previous.call(this, label, scope, change)
        return recorder ? recorder.during(WAITING.get(label) ?? unsaidText(label), act) : act()
      },
  )
  wrap(
    app,
    'runMacro',
    previous =>
      function (name, options) {
        const recorder = recorderIn(this)
        recorder?.settle()
        const run = (): ReturnType<typeof previous> => previous.call(this, name, options)
        // A macro that runs itself would never end.
        const isOwn = name.toLowerCase().endsWith(recorder?.name.toLowerCase() ?? '')
        return recorder && !isOwn ? recorder.during(`Application.Run ${textLiteral(name)}`, run) : run()
      },
  )
  wrap(
    app,
    'macroList',
    previous =>
      function () {
        this.recorder?.settle()
        return previous.call(this)
      },
  )
  hearOfWorkbooks('recorder', { before: app => app.stopRecording() })
  for (const turn of ['undo', 'redo'] as const) {
    wrap(
      UndoStack,
      turn,
      previous =>
        function () {
          previous.call(this)
          this.app.recorder?.followUndo()
        },
    )
  }
}

export function installRecorder(app: typeof App): void {
  extend(app, operations)
  installListening(app)
}
