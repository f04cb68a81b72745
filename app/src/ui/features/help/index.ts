// Help: first steps and the keyboard.
import { extend } from '../../compose.ts'
import { Dialogs, tabs } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { SHORTCUTS } from './shortcuts.ts'

const FIRST_STEPS: readonly (readonly [heading: string, text: string])[] = [
  [
    'Type',
    'Click a cell and type. Enter goes on below, Tab to the right. Numbers, dates and amounts are recognized as you type them.',
  ],
  [
    'Calculate',
    'Begin with "=": =B2*C2 multiplies two cells, =SUM(B2:B9) adds up a range. Click or drag over cells to put them into the formula. Alt+= adds up the numbers above.',
  ],
  [
    'Fill',
    'Drag the small square at the corner of the selection: formulas, days, months and series of numbers go on by themselves.',
  ],
  ['Make a table', 'Ctrl+T turns a list into a table with filters, totals and formulas that fill whole columns.'],
  [
    'Draw a chart',
    'Select the numbers with their labels, then choose a chart on the Insert tab. Alt+F1 picks one for you.',
  ],
  ['Find a command', 'Press Alt+Q and type what you want to do.'],
  ['Take something back', 'Ctrl+Z undoes step by step, Ctrl+Y does it again. Everything can be tried out.'],
]

const operations = {
  async help(this: Dialogs, tab: 'start' | 'keys' = 'start'): Promise<void> {
    const start = el(
      'div',
      { class: 'helpText' },
      FIRST_STEPS.map(([heading, text]) => [el('h3', null, heading), el('p', null, text)]),
    )
    const keys = el(
      'div',
      { class: 'helpText' },
      SHORTCUTS.map(([name, lines]) => [
        el('h3', null, name),
        el(
          'div',
          { class: 'shortcuts' },
          lines.map(([keys, does]) => [el('kbd', null, keys), el('span', null, does)]),
        ),
      ]),
    )
    const names = { start: 'Getting Started', keys: 'Keyboard Shortcuts' }
    const body = tabs(
      [
        [names.start, start],
        [names.keys, keys],
      ],
      names[tab],
    )
    const { learn } = this.app
    const lessons = { label: 'Lessons', run: (): void => void learn.toggle() }
    const buttons = [lessons, { label: 'Close', primary: true }]
    await this.modal('Quintabel Help', body, buttons, { width: 620 }).promise
  },
}
type HelpDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends HelpDialog {}
}

export function installHelp(): void {
  extend(Dialogs, operations)
}
