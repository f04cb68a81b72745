// A recording that is under way: it hears what its user does and writes that into a module as a macro, which can run at
// every moment.
import { DESCRIPTION, proceduresOf, quoted, SHORTCUT, setProcAttr } from '../../../../engine/macros/code/index.ts'
import type { MacroModule } from '../../../../engine/workbook/macro-project.ts'
import type { CellAt } from '../../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { App } from '../../../app.ts'
import type { Scope, UndoStep } from '../../../window/undo/index.ts'
import { STEPS_TOGETHER } from '../../sheets/sheet-groups.ts'
import { editorOf } from '../code-editor/index.ts'
import { Asked } from './asked.ts'
import { commandLines } from './commands.ts'
import { entryLines, type TypedEntry } from './entries.ts'
import { type Entry, onSheet, type Place, placeOf, Script, sheetNamed } from './script.ts'
import { RecordedStep } from './step.ts'
import { Trail } from './trail.ts'
import { addressesOf, addressOf, trueOrFalse } from './writing.ts'

/** What a recording is begun with. */
export interface RecordingOptions {
  name: string
  /** The letter that runs it with Ctrl, a capital one with Shift, too. */
  key?: string
  /** It goes to the user's own macros. */
  personal?: boolean
  description?: string
}

/** Commands that are repeated on grouped sheets call their step by the operation. */
const ON_GROUPS: ReadonlyMap<string, string> = new Map([
  ['applyStyle', 'Format Cells'],
  ['applyBorder', 'Borders'],
  ['clearContents', 'Clear'],
  ['clearAll', 'Clear All'],
  ['clearFormats', 'Clear Formats'],
  ['autofitCols', 'AutoFit Column Width'],
  ['autofitRows', 'AutoFit Row Height'],
])

/** Run after a Copy line, these would insert the copied cells; the window inserts empty ones. */
const INSERTS: ReadonlySet<string> = new Set(['Insert Rows', 'Insert Columns', 'Insert Cells'])

/** What a sheet shows around its cells. */
type View = Pick<Sheet, 'showGrid' | 'showHeadings'>
const viewOf = ({ showGrid, showHeadings }: Sheet): View => ({ showGrid, showHeadings })
const VIEW = [
  ['showGrid', 'DisplayGridlines'],
  ['showHeadings', 'DisplayHeadings'],
] as const

/** What the user did is done, whatever becomes of its recording. */
function quietly(record: () => void): void {
  try {
    record()
  } catch (failure) {
    console.error(failure)
  }
}

export class Recorder {
  readonly app: App
  readonly name: string
  readonly key: string
  readonly personal: boolean
  readonly description: string
  /** The name of the module that gets the macro. */
  readonly module: string
  relative: boolean
  readonly asked = new Asked()
  readonly trail: Trail
  private readonly script: Script
  private readonly views: Map<number, View>
  private readonly entries: Entry[] = []
  /** The selection that the recording knows of; another one is still to be written. */
  private known: Place
  /** The step of the entry that is being stored. */
  private typing: { step: UndoStep; scope: Scope } | null = null
  /** The module's code as this recording left it, with what stands around the macro. */
  private written: { code: string; before: string; behind: string } | null = null
  /** The macros that can run don't know the latest lines yet. */
  private isStale = false
  /** What was copied last while recording. */
  private copiedClip: App['clip'] = null
  /** The macro has copied or cut cells by now, and not let go of them. */
  private holdsCopy = false

  constructor(app: App, options: RecordingOptions, module: MacroModule, relative: boolean) {
    this.app = app
    this.name = options.name
    this.key = options.key ?? ''
    this.personal = options.personal ?? false
    this.description = options.description ?? ''
    this.module = module.name
    this.relative = relative
    this.trail = new Trail(app)
    this.known = this.trail.at()
    this.script = new Script(this.known, this.personal)
    this.views = new Map(app.wb.sheets.map(sheet => [sheet.uid, viewOf(sheet)]))
  }

  /** The step that undoing takes back next. */
  private get newest(): UndoStep | null {
    return this.app.undo.undos.at(-1) ?? null
  }
  private add(entry: Omit<Entry, 'relative' | 'others'>): Entry {
    const whole = { ...entry, relative: this.relative }
    this.entries.push(whole)
    this.known = entry.after ?? this.trail.at()
    this.write()
    return whole
  }

  // ---- what the window tells ----

  /** A step begins; what it returns gets the finished one. */
  readonly watch = (label: string, scope: Scope): ((step: UndoStep) => void) | null => {
    if (this.app.macroRunning) return null
    this.asked.forget()
    this.followView()
    const at = this.trail.at()
    const others = this.othersIn(at, label)
    return step => {
      if (label === 'Typing') {
        this.typing = { step, scope }
        return
      }
      quietly(() => this.addStep(step, scope, at, others))
    }
  }
  private addStep(step: UndoStep, scope: Scope, at: Place, others: readonly Place[]): void {
    const { app, relative, asked } = this
    const label = ON_GROUPS.get(step.label)
    const named = label ? { ...step, label } : step
    const recorded = new RecordedStep(app, scope, named, at, relative, asked)
    const lines = [...commandLines(recorded)]
    const isPaste = lines[0]?.includes('Paste') === true
    this.trail.afterCommand(isPaste || lines.at(-1)?.endsWith('.Select') === true)
    const first = isPaste ? this.copyingFirst() : INSERTS.has(step.label) ? this.lettingGo() : []
    const entry: Entry = { step, at, lines: [...first, ...lines], relative, others }
    if (step.label === 'Insert Sheet' || step.label === 'Copy Sheet') this.arriveOnNew(step, entry)
    else if (step.label === 'Delete Sheet') entry.after = null
    this.entries.push(entry)
    this.known = entry.after ?? at
    this.write()
  }
  /** Adding or copying a sheet leads there: the selection goes on from its first cell. */
  private arriveOnNew(step: UndoStep, entry: Entry): void {
    const { app } = this
    const before = new Set(step.before.type === 'workbook' ? step.before.book.sheets.map(({ uid }) => uid) : [])
    const added = app.wb.sheets.find(({ uid }) => !before.has(uid))
    if (!added) return
    this.views.set(added.uid, viewOf(added))
    const place = placeOf(added, {
      ranges: [{ r1: 0, c1: 0, r2: 0, c2: 0 }],
      active: { r: 0, c: 0 },
      anchor: { r: 0, c: 0 },
    })
    entry.after = place
    Object.assign(entry, { added: place })
  }
  /** The other sheets of a group that a command reaches, with the same selection. */
  private othersIn(at: Place, label: string): Place[] {
    const { app } = this
    if (label !== 'Typing' && !ON_GROUPS.has(label) && !STEPS_TOGETHER.has(label)) return []
    const sheets = app.groupSheets() ?? []
    const { ranges, active } = at
    return sheets.filter(({ uid }) => uid !== at.uid).map(({ uid, name }) => ({ uid, sheet: name, ranges, active }))
  }

  /** Runs the storing of a typed entry, and records it when it was stored. */
  typed(home: CellAt, entry: TypedEntry, store: () => boolean): boolean {
    const { app } = this
    const sheet = app.wb.sheetByUid(home.uid) ?? app.sheet
    const selected = this.trail.at(sheet)
    const { r, c } = home
    const isActive = selected.active.r === r && selected.active.c === c
    const cell = { r1: r, c1: c, r2: r, c2: c }
    const at = isActive ? selected : { uid: sheet.uid, sheet: sheet.name, ranges: [cell], active: { r, c } }
    const others = this.othersIn(at, 'Typing')
    this.typing = null
    if (!store()) return false
    quietly(() => this.addEntry(entry, sheet, at, others))
    return true
  }
  private addEntry(entry: TypedEntry, sheet: Sheet, at: Place, others: readonly Place[]): void {
    const { app, relative, asked } = this
    const typing = this.takeTyping()
    const step = typing?.step ?? this.newest
    if (!step) return
    const scope: Scope = typing?.scope ?? { type: 'cells', sheet, rects: [] }
    const recorded = new RecordedStep(app, scope, step, at, relative, asked)
    const lines = entryLines(recorded, entry, typing !== null)
    if (others.length > 0 && !relative) {
      const { r, c } = entry.home
      const cells = addressesOf(entry.fills ? at.ranges : [{ r1: r, c1: c, r2: r, c2: c }])
      const everywhere = [...others, at].flatMap(({ sheet }) => onSheet(lines, sheet, cells))
      this.entries.push({ step, at, lines: everywhere, relative })
    } else this.entries.push({ step, at, lines, relative, others })
    this.known = at
    this.write()
  }

  /** The step of the entry that was just stored; null when it left its cell as it was. */
  private takeTyping(): Recorder['typing'] {
    const { typing } = this
    this.typing = null
    return typing
  }

  /** Cells were copied or cut. */
  copied(): void {
    const { app } = this
    const { clip } = app
    if (!clip || clip === this.copiedClip) return
    this.copiedClip = clip
    this.holdsCopy = true
    this.add({ step: null, at: this.trail.at(), lines: [clip.cut ? 'Selection.Cut' : 'Selection.Copy'] })
  }
  /** The format painter took up what is selected. */
  tookFormats(): void {
    // Whatever was copied before must be copied again.
    this.copiedClip = null
    this.holdsCopy = true
    this.add({ step: null, at: this.trail.at(), lines: ['Selection.Copy'] })
  }
  /** The line that copies what was copied before the recording began. */
  private copyingFirst(): string[] {
    const { clip, wb, pastedText } = this.app
    const sheet = clip && wb.sheetByUid(clip.uid)
    if (!sheet || clip === this.copiedClip || pastedText) return []
    this.copiedClip = clip
    this.holdsCopy = true
    return [`${sheetNamed(sheet.name)}.Range("${addressOf(clip.range)}").${clip.cut ? 'Cut' : 'Copy'}`]
  }
  /** The line that lets go of what was copied. */
  private lettingGo(): string[] {
    if (!this.holdsCopy) return []
    this.holdsCopy = false
    this.copiedClip = null
    return ['Application.CutCopyMode = False']
  }

  /** The window is about to show another sheet: what was selected here since the last command is kept. */
  leaves(): void {
    this.followView()
    const now = this.trail.at()
    if (now.uid !== this.known.uid || now === this.known) return
    this.add({ step: this.newest, at: now, lines: [] })
  }
  /** The tab of the sheet that shows was clicked: the macro means this one. */
  means(): void {
    this.trail.choose()
    this.add({ step: this.newest, at: this.trail.at(), lines: [], isArrival: true })
  }
  /** The window shows another sheet. */
  arrived(): void {
    const now = this.trail.at()
    if (now.uid === this.known.uid) return
    const last = this.entries.at(-1)
    // Sheets that were only passed on the way don't belong into the macro.
    if (last?.isArrival) {
      this.entries.pop()
      this.script.restart()
    }
    this.add({ step: this.newest, at: now, lines: [], isArrival: true })
  }
  /** Gridlines and headings that were switched on or off since the last command: no step tells of them. */
  private followView(): void {
    const { sheet } = this.app
    const known = this.views.get(sheet.uid)
    const now = viewOf(sheet)
    this.views.set(sheet.uid, now)
    const lines = VIEW.flatMap(([field, member]) =>
      known && known[field] !== now[field] ? [`ActiveWindow.${member} = ${trueOrFalse(now[field])}`] : [],
    )
    if (lines.length > 0) this.add({ step: null, at: this.trail.at(), lines })
  }
  /** Steps were undone or redone: their lines go, or come back. */
  followUndo(): void {
    const { undos, redos } = this.app.undo
    for (const entry of this.entries) {
      if (!entry.step) continue
      if (redos.includes(entry.step)) entry.isUndone = true
      else if (undos.includes(entry.step)) entry.isUndone = false
    }
    // A line that copied cells, or let go of them, may be among those that went.
    if (this.entries.some(({ isUndone, lines: [first = ''] }) => isUndone && /\.(Copy|Cut)$|CutCopyMode/.test(first))) {
      this.copiedClip = null
      this.holdsCopy = true
    }
    this.script.restart()
    this.write()
  }
  /** Waits for something that no step tells of; its line is written when it is done. */
  async during<T>(line: string, work: () => Promise<T>): Promise<T> {
    const at = this.trail.at()
    const result = await work()
    this.add({ step: this.newest, at, lines: [line], after: this.trail.at() })
    return result
  }

  /** Cells are counted from the active one from now on, or named again. */
  setRelative(relative: boolean): void {
    this.leaves()
    this.relative = relative
  }
  finish(): void {
    this.leaves()
    this.write()
    this.settle()
  }

  /** What the commands are called for which comments stand, because no macro can repeat all of them. */
  get gaps(): string[] {
    const names = this.entries.flatMap(({ isUndone, lines, step }) => {
      const comment = isUndone ? undefined : lines.find(line => line.startsWith("'"))
      return comment === undefined ? [] : (/^' ([^(;]+) \(/.exec(comment)?.[1] ?? step?.label ?? [])
    })
    return [...new Set(names)]
  }

  // ---- the macro ----

  /** The text of the macro as it is now. */
  get text(): string {
    const { name, key, description, script, entries } = this
    const comment = (text: string): string => `' ${text}`.trimEnd()
    return [
      `Sub ${name}()`,
      "'",
      `' ${name} Macro`,
      ...(description === '' ? [] : description.split(/\r?\n/).map(comment)),
      "'",
      ...(key === '' ? [] : [`' Keyboard Shortcut: Ctrl+${key === key.toLowerCase() ? key : `Shift+${key}`}`, "'"]),
      ...script.linesOf(entries).map(line => `    ${line}`),
      'End Sub',
    ].join('\n')
  }

  /** Puts the macro into its module, in its own place: what else was written there meanwhile stays. */
  write(): void {
    const { app, name, personal, key, description } = this
    const module = this.moduleNow()
    const around = this.written?.code === module.code ? this.written : this.aroundMacro(module.code)
    const code = around.before + this.text + around.behind
    module.code = code
    this.written = { ...around, code }
    setProcAttr(module, name, DESCRIPTION, description === '' ? null : quoted(description))
    setProcAttr(module, name, SHORTCUT, `"${key || ' '}\\n14"`)
    if (personal) app.personalChanged()
    else {
      this.isStale = true
      if (app.wb.vba) app.wb.vba.dirty = true
      editorOf(app)?.refresh()
    }
  }
  /**
   * Has the workbook's macros be read again, with this one as it is now. That takes longer than a key may: call it
   * before someone looks for macros or runs one.
   */
  settle(): void {
    if (this.isStale) this.app.vbaChanged()
    this.isStale = false
  }
  /** What stands before and behind the macro in the module's code. */
  private aroundMacro(code: string): { before: string; behind: string } {
    const low = this.name.toLowerCase()
    const own = proceduresOf(code).find(({ name }) => name.toLowerCase() === low)
    if (!own) return { before: code.trim() === '' ? '' : `${code.trimEnd()}\n\n`, behind: '' }
    const lines = code.split('\n')
    const [before, behind] = [lines.slice(0, own.first), lines.slice(own.last + 1)]
    return { before: before.map(line => `${line}\n`).join(''), behind: behind.map(line => `\n${line}`).join('') }
  }
  /** The module, made again when it was removed meanwhile. */
  private moduleNow(): MacroModule {
    const { app, personal, module } = this
    const known = app.projectForCode(personal).modules.find(({ name }) => name === module)
    return known ?? app.newCodeModule(personal)
  }
}
