// The accessibility check: a list of what is hard to read, beside the sheet, so that each
// finding can be mended at once.
import type { Chart, DrawingObject } from '../../../engine/drawing/records.ts'
import { objectsOf } from '../../../engine/drawing/shape/order.ts'
import { type AccessibilityIssue, accessibilityIssues } from '../../../engine/review/accessibility.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { button, type ModalHandle, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { drawingsOf } from '../../window/undo/index.ts'
import { mayShow } from './finding-places.ts'

const ALL_CLEAR =
  'No accessibility issues found. People with disabilities should not have trouble reading this workbook.'

const drawnOn = (sheet: Sheet | null | undefined, id: string | undefined): Chart | DrawingObject | null =>
  (sheet && [...sheet.charts, ...objectsOf(sheet)].find(one => one.id === id)) ?? null

function goTo(app: App, { uid, at, drawing }: AccessibilityIssue): void {
  const sheet = app.wb.sheetByUid(uid)
  if (!sheet || !mayShow(sheet)) return
  if (sheet !== app.sheet) app.activateSheet(sheet)
  const shown = drawing === undefined ? null : drawnOn(sheet, drawing)
  if (shown) {
    app.selectDrawings([shown.id])
    app.grid.scrollIntoView(shown.anchor.r, shown.anchor.c)
  } else if (at) app.goToCell(sheet, at.r, at.c)
}

/** Asks for the description of a chart or an object; whether it has one now. */
async function describe(app: App, { uid, drawing: id }: AccessibilityIssue): Promise<boolean> {
  const drawnNow = () => drawnOn(app.wb.sheetByUid(uid), id)
  const before = drawnNow()
  const what = before && 'kind' in before ? 'picture' : 'chart'
  const text = await app.promptText('Alt Text', `Describe this ${what} in a sentence or two:`, before?.alt)
  const [sheet, drawn] = [app.wb.sheetByUid(uid), drawnNow()]
  if (text === null || !sheet || !drawn) return false
  const change = (): void => {
    const now = drawnNow()
    if (now) now.alt = text
  }
  return app.act('Alt Text', drawingsOf(sheet, [drawn]), change) === true
}

function issueRow(app: App, issue: AccessibilityIssue): HTMLElement {
  const go = el(
    'button',
    { type: 'button', class: 'issueText', onClick: () => goTo(app, issue) },
    el('b', null, issue.what),
    el('span', null, issue.where),
    el('span', { class: 'muted' }, issue.fix),
  )
  const row = el('div', { class: 'issue' }, go)
  if (issue.drawing !== undefined) {
    const mend = async (): Promise<void> => {
      if (await describe(app, issue)) row.classList.add('mended')
    }
    row.append(button('Add alt text', () => void mend()))
  }
  return row
}

/** The results that were shown last. */
const results = new WeakMap<App, ModalHandle<unknown>>()

const operations = {
  /** Shows what makes the workbook hard to read; one can go on working meanwhile. */
  checkAccessibility(this: App): void {
    if (this.editor.active && !this.editor.commit()) return
    const issues = accessibilityIssues(this.wb)
    const rows = issues.flatMap((issue, i) => [
      issue.kind !== issues[i - 1]?.kind && el('h3', null, `${issue.kind}s`),
      issueRow(this, issue),
    ])
    const count = issues.reduce((sum, { others = 1 }) => sum + others, 0)
    const result = count > 0 ? `${count.toLocaleString('en-US')} found` : 'all clear'
    const list = el('div', { class: 'issues' }, rows.length > 0 ? rows : ALL_CLEAR)
    const body = stack(el('div', null, `Inspection results: ${result}`), list)
    // The results of an earlier check are out of date.
    results.get(this)?.close(null)
    results.set(this, this.dialogs.modal('Accessibility', body, [{ label: 'Close' }], { width: 380, beside: true }))
  },
  /** Asks for a text of a few lines; null when cancelled. */
  promptText(this: App, title: string, label: string, value = ''): Promise<string | null> {
    return this.dialogs.prompt(title, label, value, { multiline: true })
  },
}
type AccessibilityCheck = typeof operations
declare module '../../app.ts' {
  interface App extends AccessibilityCheck {}
}

export function installAccessibilityCheck(app: typeof App): void {
  extend(app, operations)
}
