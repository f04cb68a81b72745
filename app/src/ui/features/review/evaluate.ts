// Evaluate Formula: the formula of the active cell is worked out one part a click. The workbook stays as it is.
import { FormulaSteps } from '../../../engine/analysis/formula-steps.ts'
import { addr, quoteSheet } from '../../../engine/core/index.ts'
import { hidesFormula } from '../../../engine/edit/locked.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { labelOf, remark, stack } from '../../widgets/dialogs.ts'
import { byId, el } from '../../widgets/index.ts'

const NO_FORMULA = 'Click a cell that has a formula, then use Evaluate Formula to watch it work out step by step.'
const SECRET = 'This formula is hidden while the sheet is protected.'
const NOTE = 'To show the result of the underlined part, click Evaluate. The most recent result is in italics.'

/** The formula in a box, the part that comes next and the latest result marked. */
function show(steps: FormulaSteps, box: HTMLElement): void {
  const stretches = steps.stretches.map(({ text, isNext, isLatest }) => {
    const kind = [isNext && 'next', isLatest && 'latest'].filter(Boolean).join(' ')
    return el('span', { class: kind || null }, text)
  })
  box.replaceChildren(...stretches)
  box.querySelector('.next')?.scrollIntoView({ block: 'nearest' })
}

const operations = {
  /** Shows how the formula of the active cell comes to its value. */
  async evaluateFormulaDialog(this: App): Promise<void> {
    const { sheet, dialogs } = this
    const { r, c } = this.sel.active
    const cell = sheet.getCell(r, c)
    if (!cell?.isFormula) {
      await dialogs.alert(NO_FORMULA)
      return
    }
    if (hidesFormula(sheet, r, c)) {
      await dialogs.alert(SECRET)
      return
    }
    let steps = new FormulaSteps(cell)
    const box = el('div', {
      class: 'evaluation',
      id: 'evaluation',
      tabindex: 0,
      role: 'textbox',
      'aria-label': 'Evaluation',
      'aria-readonly': 'true',
    })
    const next = (): false => {
      if (steps.isDone) steps = new FormulaSteps(cell)
      else steps.step()
      show(steps, box)
      byId('evaluateNext').textContent = steps.isDone ? 'Restart' : 'Evaluate'
      return false
    }
    const reference = el('div', null, `Reference: ${quoteSheet(sheet.name)}!${addr(r, c, true, true)}`)
    const status = el('div', { 'aria-live': 'polite' }, box)
    show(steps, box)
    const buttons = [{ label: 'Evaluate', id: 'evaluateNext', primary: true, run: next }, { label: 'Close' }]
    await dialogs.modal(
      'Evaluate Formula',
      stack(reference, labelOf(box, 'Evaluation:'), status, remark(NOTE)),
      buttons,
      {
        width: 560,
      },
    ).promise
  },
}
type Evaluating = typeof operations
declare module '../../app.ts' {
  interface App extends Evaluating {}
}

export function installEvaluating(app: typeof App): void {
  extend(app, operations)
}
