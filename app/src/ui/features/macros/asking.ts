// The boxes through which macros speak to their user: messages with buttons, and questions for a text. The Pause key
// asks a macro to stop that shows one box after the other.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { type DialogButton, inp, labelOf, type ModalHandle, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { runStateOf } from './state.ts'

const TITLE = 'Quintabel'

/** Buttons of a message with the numbers that macros know them by, by the lowest bits of the request. */
const BUTTONS: readonly (readonly (readonly [label: string, code: number])[])[] = [
  [['OK', 1]],
  [
    ['OK', 1],
    ['Cancel', 2],
  ],
  [
    ['Abort', 3],
    ['Retry', 4],
    ['Ignore', 5],
  ],
  [
    ['Yes', 6],
    ['No', 7],
    ['Cancel', 2],
  ],
  [
    ['Yes', 6],
    ['No', 7],
  ],
  [
    ['Retry', 4],
    ['Cancel', 2],
  ],
]
const CANCEL = 2

/** Badges by the middle bits: their kind and their sign. */
const BADGES = new Map([
  [16, ['critical', '✕']],
  [32, ['question', '?']],
  [48, ['warning', '!']],
  [64, ['information', 'i']],
])

/** From this many boxes in one run on, each also offers to stop the macro: it may never end by itself. */
const MANY_BOXES = 10
const STOP = -1

/** Boxes that the present run has shown. */
const shown = new WeakMap<App, number>()
export const forgetBoxes = (app: App): boolean => shown.delete(app)

/** Counts a box that is about to show, over what the macro has done so far. */
function countBox(app: App): number {
  if (app.macroRunning) app.macroBreathe()
  const count = (shown.get(app) ?? 0) + 1
  shown.set(app, count)
  return count
}

/** Waits for a box; Pause closes it and stops the macro. */
async function answerOf<T>(app: App, { promise, close }: ModalHandle<T>): Promise<T | string | null> {
  const stop = (event: KeyboardEvent): void => {
    if (event.key !== 'Pause' && event.key !== 'Cancel') return
    event.stopImmediatePropagation()
    app.stopMacro()
    close(null)
  }
  addEventListener('keydown', stop, true)
  try {
    return await promise
  } finally {
    removeEventListener('keydown', stop, true)
  }
}

const operations = {
  /** Shows a message of a macro; resolves with the number of the button. */
  async vbaMsgBox(this: App, prompt: string, buttons = 0, title = ''): Promise<number> {
    const set = BUTTONS[buttons & 7] ?? BUTTONS[0]!
    const first = Math.min((buttons >> 8) & 3, set.length - 1)
    const footer: DialogButton<number>[] = set.map(([label, value], i) => ({ label, value, primary: i === first }))
    if (countBox(this) >= MANY_BOXES) footer.unshift({ label: 'Stop Macro', value: STOP })
    const [kind, sign] = BADGES.get(buttons & 112) ?? []
    const badge = kind && el('span', { class: `macroBadge ${kind}`, 'aria-hidden': true }, sign)
    const body = el('div', { class: 'macroMessage' }, badge, el('div', { class: 'dialogMessage' }, prompt))
    // Procedures of events ask while the user types the next entry, which must not answer.
    const options = { width: 420, ...this.dialogs.comesBetween() }
    const answer = await answerOf(this, this.dialogs.modal(title || TITLE, body, footer, options))
    if (answer === STOP) this.stopMacro()
    else if (typeof answer === 'number') return answer
    return set.some(([, code]) => code === CANCEL) ? CANCEL : set.at(-1)![1]
  },
  /** Asks for a text for a macro; null when the user gives none. */
  async vbaInputBox(this: App, prompt: string, title = '', initial = ''): Promise<string | null> {
    const box = inp(initial)
    const label = labelOf(box, prompt)
    label.classList.add('dialogMessage')
    const footer: DialogButton<boolean>[] = [
      { label: 'OK', primary: true, value: true },
      { label: 'Cancel', value: false },
    ]
    if (countBox(this) >= MANY_BOXES) {
      footer.unshift({ label: 'Stop Macro', run: () => (this.stopMacro(), undefined), value: false })
    }
    const answer = await answerOf(this, this.dialogs.modal(title || TITLE, stack(label, box), footer, { width: 380 }))
    return answer === true ? box.value : null
  },
  /** Asks a macro that runs to stop; it does at its next step. */
  stopMacro(this: App): void {
    const waiting = [...runStateOf(this).onStop]
    for (const end of waiting) end()
  },
}
type Asking = typeof operations
declare module '../../app.ts' {
  interface App extends Asking {}
}

export function installAsking(app: typeof App): void {
  extend(app, operations)
}
