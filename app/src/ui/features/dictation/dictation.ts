// Types what the host hears into the cell, or into the text box that has the focus, and follows spoken commands.
import type { DictationEvent } from '../../../../bridge.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { DictationBar } from './bar.ts'
import { continued, type SpokenCommand, spokenCommand, spokenText } from './spoken.ts'

/** A sound level above this is speech. */
const TALKING = 8
/** Phrases that the recogniser is less sure of are dropped. */
const LEAST_SURE = 0.15
/** Milliseconds without a sound before the microphone is doubted. */
const SILENCE = 15_000
const LONGEST_DETAIL = 300

const LISTENING = 'Listening... Talk, and say "next cell" to move down.'
const SILENT = 'Not hearing anything? Check the microphone in Windows Settings → Sound.'
const STOPPED = 'Dictation stopped because Windows speech recognition ran into a problem.'
const PROBLEMS: { readonly [code: string]: string } = {
  unsupported: 'Dictate needs the Quintabel app on Windows.',
  norecognizer:
    'Windows has no speech recognizer for dictation on this PC.\n\nIn Windows Settings, go to Time & language → Speech and add a speech language. You can also use Windows voice typing: press Windows+H.',
  nospeech: "Windows speech recognition couldn't start on this PC.",
  nomic:
    'Quintabel can\'t use a microphone.\n\nPlug one in, or in Windows Settings go to Privacy & security → Microphone and turn on "Let desktop apps access your microphone".',
}

type Box = HTMLInputElement | HTMLTextAreaElement

let bar: DictationBar | null = null
let silence: ReturnType<typeof setTimeout> | undefined
let isSubscribed = false
/** What was typed last, to take it back: it can be as long as the box still holds that text. */
let typed: { box: Box; start: number; piece: string; text: string } | null = null

const say: DictationBar['show'] = (text, style) => bar?.show(text, style)

/** The text box that has the focus, other than those of the cell editor. */
function focusedBox({ editor }: App): Box | null {
  const at = document.activeElement
  const isBox =
    at instanceof HTMLTextAreaElement || (at instanceof HTMLInputElement && /^(?:text|search)$/.test(at.type))
  return isBox && at !== editor.ta && at !== editor.fx && at.getClientRects().length > 0 ? at : null
}

function setText(box: Box, text: string, caret: number): void {
  box.value = text
  box.setSelectionRange(caret, caret)
  box.dispatchEvent(new Event('input', { bubbles: true }))
}

/** Where text goes: the focused box, or the active cell, which opens for it. Null when neither takes any. */
function boxToType(app: App): Box | null {
  const { editor, dialogs } = app
  const box = focusedBox(app)
  if (box) return box
  if (dialogs.anyOpen) {
    say('Click in a box in the dialog to dictate into it.', 'warning')
    return null
  }
  if (!editor.active) app.leaveHidden()
  return editor.active || editor.begin({ mode: 'enter', initial: '' }) ? editor.input : null
}

function type(app: App, text: string, isRaw = false): boolean {
  const box = boxToType(app)
  if (!box) return false
  const start = box.selectionStart ?? box.value.length
  const end = box.selectionEnd ?? start
  const before = box.value.slice(0, start)
  const piece = isRaw ? text : continued(before, text, focusedBox(app) === null)
  setText(box, before + piece + box.value.slice(end), start + piece.length)
  typed = { box, start, piece, text: box.value }
  return true
}

function takeBack(app: App): void {
  const { editor } = app
  const box = focusedBox(app) ?? (editor.active ? editor.input : null)
  if (typed && typed.box === box && box.value === typed.text) {
    const { start, piece, text } = typed
    setText(box, text.slice(0, start) + text.slice(start + piece.length), start)
    typed = null
    say(`Took back "${piece.trim()}"`, 'command')
  } else if (box) say('Nothing to take back', 'command')
  else {
    app.doUndo()
    say('Undo', 'command')
  }
}

function clear(app: App): void {
  const { editor } = app
  const box = focusedBox(app) ?? (editor.active ? editor.input : null)
  typed = null
  if (box) setText(box, '', 0)
  else app.clearContents()
  say('Cleared', 'command')
}

const move =
  (label: string, go: (app: App) => void) =>
  (app: App): void => {
    if (focusedBox(app)) say('Moving works in cells. Click a cell first.', 'command')
    else if (app.editor.commit()) {
      typed = null
      go(app)
      say(label, 'command')
    }
  }

const COMMANDS: { readonly [name in SpokenCommand]: (app: App) => void } = {
  down: move('Next cell', app => app.moveAfterEnter()),
  right: move('Next column', app => app.moveActive(0, 1, false, true)),
  up: move('Up', app => app.moveActive(-1, 0, false, true)),
  left: move('Left', app => app.moveActive(0, -1, false, true)),
  newline(app) {
    if (type(app, '\n', true)) say('New line', 'command')
  },
  undo: takeBack,
  clear,
  cancel({ editor }) {
    if (editor.active) editor.cancel()
    typed = null
    say('Cancelled', 'command')
  },
  stop: app => void app.stopDictate(),
}

function hear(app: App, phrase: string): void {
  const command = spokenCommand(phrase)
  if (command) {
    COMMANDS[command](app)
    return
  }
  const text = spokenText(phrase)
  if (text && type(app, text)) say(`"${text}"`, 'said')
}

function tell(app: App, code: string, detail = ''): void {
  const isExplained = code === 'unsupported' || code === 'norecognizer'
  const more = detail && !isExplained ? `\n\n(${detail.slice(0, LONGEST_DETAIL)})` : ''
  void app.dialogs.alert((PROBLEMS[code] ?? STOPPED) + more, 'Dictate')
}

function onEvent(app: App, event: DictationEvent): void {
  const { dictating } = app
  if (!dictating) return
  const isSound = event.type === 'hyp' || event.type === 'text' || (event.type === 'level' && event.level > TALKING)
  if (isSound) dictating.hasHeard = true
  switch (event.type) {
    case 'ready':
      dictating.isReady = true
      say(LISTENING)
      clearTimeout(silence)
      silence = setTimeout(() => {
        if (app.dictating && !app.dictating.hasHeard) say(SILENT, 'warning')
      }, SILENCE)
      break
    case 'level':
      bar?.level(event.level)
      break
    case 'hyp':
      say(`${event.text}...`, 'partial')
      break
    case 'text':
      if (typeof event.confidence === 'number' && event.confidence < LEAST_SURE) say("Didn't catch that. Try again.")
      else hear(app, event.text)
      break
    case 'error':
      void app.stopDictate(true)
      tell(app, event.code, event.message)
      break
    case 'end':
      void app.stopDictate()
  }
}

const operations = {
  async toggleDictate(this: App): Promise<void> {
    await (this.dictating ? this.stopDictate() : this.startDictate())
  },
  /** Listens and types what is said, until it is told to stop. */
  async startDictate(this: App): Promise<void> {
    if (this.dictating) return
    const { api, settings } = this
    if (!isSubscribed) api.onDictate(event => onEvent(this, event))
    isSubscribed = true
    const own = { isReady: false, hasHeard: false }
    this.dictating = own
    bar = new DictationBar(this)
    this.refreshUI()
    const culture = settings.dictateLanguage || document.documentElement.lang || 'en-US'
    const answer = await api.dictateStart({ culture }).catch((failure: unknown) => ({
      error: 'start' as const,
      message: failure instanceof Error ? failure.message : '',
    }))
    if (this.dictating !== own || !('error' in answer)) return
    await this.stopDictate(true)
    tell(this, answer.error, 'message' in answer ? answer.message : '')
  },
  async stopDictate(this: App, isQuiet = false): Promise<void> {
    if (!this.dictating) return
    this.dictating = null
    clearTimeout(silence)
    bar?.remove()
    bar = null
    this.refreshUI()
    if (!isQuiet) toast('Dictation is off.', 1600)
    await this.api.dictateStop().catch(() => true)
  },
}
type Dictation = typeof operations
declare module '../../app.ts' {
  interface App extends Dictation {}
}

export function installDictation(app: typeof App): void {
  extend(app, operations)
}
