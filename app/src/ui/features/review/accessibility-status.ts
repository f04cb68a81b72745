// The status bar's word on accessibility. It counts again only after something changed, in short steps while nothing
// else happens, so that it is never felt.
import { inspecting } from '../../../engine/review/accessibility.ts'
import type { App } from '../../app.ts'
import { wrap } from '../../compose.ts'
import { $, byId, el } from '../../widgets/index.ts'

/** Milliseconds between two counts. */
const PAUSE = 3000
/** Milliseconds of one step of counting. */
const STEP = 8

/** What was counted last: the workbook and its state then. */
let counted: { wb: object | null; version: number; at: number } = { wb: null, version: -1, at: -PAUSE }
let timer: ReturnType<typeof setTimeout> | null = null

function show(count: number): void {
  const button = $('#a11yStatus')
  if (!button) return
  button.classList.toggle('investigate', count > 0)
  button.textContent = `Accessibility: ${count > 0 ? 'Investigate' : 'Good to go'}`
}

/** Counts on until the end, or until the workbook changes again. */
function countOn(app: App, steps: ReturnType<typeof inspecting>): void {
  timer = null
  if (app.wb !== counted.wb || app.version !== counted.version) {
    follow(app)
    return
  }
  const end = performance.now() + STEP
  let step = steps.next()
  while (!step.done && performance.now() < end) step = steps.next()
  if (step.done) show(step.value.filter(({ kind }) => kind !== 'Tip').length)
  else timer = setTimeout(() => countOn(app, steps))
}

/** Has the workbook counted soon if it changed since the last time. */
function follow(app: App): void {
  if (timer !== null || (app.wb === counted.wb && app.version === counted.version)) return
  const wait = app.wb === counted.wb ? Math.max(0, counted.at + PAUSE - performance.now()) : 0
  timer = setTimeout(() => {
    counted = { wb: app.wb, version: app.version, at: performance.now() }
    countOn(app, inspecting(app.wb, 1))
  }, wait)
}

function updateIndicator(app: App): void {
  const button = $('#a11yStatus')
  if (app.options.a11yStatus === false) {
    button?.remove()
    return
  }
  if (!button) {
    const onClick = (): void => void app.checkAccessibility()
    const shown = { id: 'a11yStatus', type: 'button', class: 'tool', title: 'Check Accessibility', onClick } as const
    byId('statusStats').before(el('button', shown, 'Accessibility: Good to go'))
    counted.version = -1
  }
  follow(app)
}

export function installAccessibilityStatus(app: typeof App): void {
  wrap(
    app,
    'updateStatus',
    previous =>
      function () {
        previous.call(this)
        updateIndicator(this)
      },
  )
}
