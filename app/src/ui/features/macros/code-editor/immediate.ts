// The Immediate pane: what macros print, and lines to try out. While a macro stands still they work on its variables.
import { messageOf } from '../../../../engine/core/texts.ts'
import { type RunControl, runAsync, toStr, VbaProgram } from '../../../../engine/macros/language/index.ts'
import { closeBox } from '../../../widgets/buttons.ts'
import { inp, ownKeys } from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import { WORKBOOK } from '../../../window/undo/index.ts'
import { syntaxError } from './debugging.ts'
import type { Vbe } from './window.ts'

const MOST_LINES = 2000
/** Milliseconds between two times that printed lines are shown: macros can print thousands. */
const SHOW_AFTER = 40

export class Immediate {
  readonly element: HTMLElement
  private readonly editor: Vbe
  private readonly output = el('div', { class: 'vbe-output', role: 'log', tabindex: 0, 'aria-label': 'Output' })
  private readonly input = inp('', {
    placeholder: 'Type ?expression or a statement and press Enter',
    'aria-label': 'Immediate',
  })
  /** Printed lines that don't show yet. */
  private waiting: string[] = []
  /** The line that is at work while a macro stands still. */
  private trying: Promise<void> = Promise.resolve()
  private control: RunControl | null = null

  constructor(editor: Vbe) {
    this.editor = editor
    this.element = el(
      'section',
      { class: 'vbe-immediate', 'aria-label': 'Immediate', hidden: true },
      el(
        'h2',
        null,
        'Immediate',
        closeBox(() => this.toggle(false)),
      ),
      this.output,
      this.input,
    )
    ownKeys(this.input, ({ key }) => {
      if (key !== 'Enter') return false
      const line = this.input.value.trim()
      this.input.value = ''
      if (line) void this.run(line)
      return true
    })
  }

  /** Shows the pane, ready to type in, or hides it. */
  toggle(shown = this.element.hidden === true): void {
    if (shown) {
      this.show()
      this.input.focus()
    } else {
      this.element.hidden = true
      this.editor.box.focus()
    }
  }
  show(): void {
    if (!this.element.hidden) return
    this.element.hidden = false
    this.waiting = []
    this.output.replaceChildren()
    this.add(this.editor.app.vbaPrinted())
  }
  /** The pane is on the screen again: it shows its last lines. */
  settle(): void {
    this.output.scrollTop = this.output.scrollHeight
  }
  /** Hides the pane and what it showed. */
  clear(): void {
    this.element.hidden = true
    this.waiting = []
  }

  private add(texts: readonly string[], kind = ''): void {
    const { output } = this
    output.append(...texts.map(text => el('div', { class: kind }, text || '\u200b')))
    for (let extra = output.childElementCount - MOST_LINES; extra > 0; extra--) output.firstElementChild!.remove()
    output.scrollTop = output.scrollHeight
  }
  /** Shows a line that a macro printed. */
  print(text: string): void {
    if (!this.editor.isOpen) return
    if (this.element.hidden) {
      this.show()
      return
    }
    if (this.waiting.length === 0) setTimeout(() => this.showPrinted(), SHOW_AFTER)
    this.waiting.push(text)
  }
  private showPrinted(): void {
    this.add(this.waiting.splice(0).slice(-MOST_LINES))
  }

  /** Works out an expression after a question mark, or runs a statement. */
  private async run(line: string): Promise<void> {
    const { editor } = this
    const { app, cur } = editor
    this.showPrinted()
    this.add([line], 'command')
    editor.saveCode()
    const isQuestion = line.startsWith('?')
    const statement = isQuestion ? `Debug.Print ${line.slice(1)}` : line
    const mistake = syntaxError(`Sub ImmediateWindow()\n${statement}\nEnd Sub`, 'Immediate')
    if (mistake) this.add([`Compile error: ${mistake.message}`], 'bad')
    else if (editor.debug.paused) {
      await this.trying
      const value = isQuestion ? line.slice(1) : null
      const isOne = value !== null && !syntaxError(`Sub X()\nx = (${value})\nEnd Sub`, 'Immediate')
      this.trying = isOne ? this.runInPause(value, true) : this.runInPause(statement, false)
      await this.trying
    } else {
      const personal = cur?.personal ?? false
      const program = personal ? app.personalProgram() : app.vbaProgram()
      if (program && (personal || !app.macrosBlocked('Immediate')) && (isQuestion || !app.refusesChange(WORKBOOK)))
        await app.macroRun('Immediate', () => program.immediate(statement), { personal })
    }
    if (editor.isOpen && !app.dialogs.anyOpen) this.input.focus()
  }
  /** Tries an expression or a statement among the variables of the macro that stands still. */
  private async runInPause(code: string, isValue: boolean): Promise<void> {
    const { debug, app } = this.editor
    const { prog, frame } = debug.paused!
    if (!(prog instanceof VbaProgram)) return
    const control: RunControl = { stopped: false, turn: () => new Promise(resolve => void setTimeout(resolve, 0)) }
    this.control = control
    try {
      if (isValue) {
        const value = await runAsync(prog.evalIn(code, frame), control)
        this.showPrinted()
        this.add([value === undefined ? '' : toStr(value, prog)])
      } else await runAsync(prog.execIn(code, frame), control)
      debug.showLocals()
      // The cells behind show what it did to them.
      app.macroBreathe()
    } catch (failure) {
      this.add([messageOf(failure)], 'bad')
    }
  }
  /** Ends a line that is still at work; resolves when none is. */
  async stop(): Promise<void> {
    if (this.control) this.control.stopped = true
    await this.trying
  }
}
