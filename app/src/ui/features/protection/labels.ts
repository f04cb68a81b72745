// Sensitivity labels: how carefully a workbook is to be handled, in one word beside its name. A label tells people what
// to do; it locks nothing.
import { isSameName } from '../../../engine/core/index.ts'
import {
  clean,
  DEFAULT_LABELS,
  type OfferedLabel,
  type SensitivityLabel,
  setLabel,
} from '../../../engine/workbook/labels.ts'
import { isRecord } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { addTitleMark } from '../../frame/title-bar.ts'
import { rowList, stack } from '../../widgets/dialogs.ts'
import { $, byId, el, type MenuItem, showMenuBelow, toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'
import { notesOf } from '../files/load-notes.ts'
import { labelOptions } from './label-options.ts'

/** The rules for labels that a person has set. */
interface LabelPolicy {
  /** From the least to the most strict. */
  labels: OfferedLabel[]
  /** Saving a workbook without a label asks for one. */
  requireOnSave: boolean
  /** What new workbooks get. */
  defaultLabel: string | null
}

declare module '../../window/options.ts' {
  interface Settings {
    sensitivity?: Partial<LabelPolicy>
  }
}

const TITLE = 'Sensitivity'
/** What a workbook has of its label; the rules for the same name may have changed since. */
const MARKS = ['name', 'color', 'header', 'footer'] as const
const REQUIRED = 'Your policy asks for a sensitivity label on every workbook. Choose one before you save.'

/** A coloured dot before the name of a label. */
const shown = ({ name, color }: SensitivityLabel): (HTMLElement | string)[] => [
  el('span', { class: 'labelDot', style: { background: color } }),
  name,
]

/** The label as a workbook gets it now. */
function applied(app: App, { name, color, header, footer }: SensitivityLabel): SensitivityLabel {
  return clean({ name, color, header, footer, set: new Date().toISOString(), by: app.options.userName })
}

/** Whether a workbook may lose its label, or get a less strict one; stricter ones need no question. */
async function mayChange(app: App, from: SensitivityLabel, to: SensitivityLabel | null): Promise<boolean> {
  if (!to) return app.dialogs.confirm(`Remove the ${from.name} label?`, TITLE, 'Remove Label')
  const rankOf = ({ name }: SensitivityLabel): number =>
    app.sensitivityLabels().findIndex(label => isSameName(label.name, name))
  const [before, after] = [rankOf(from), rankOf(to)]
  if (before < 0 || after < 0 || after >= before) return true
  const question = `Change the label from ${from.name} to ${to.name}?\n\nThe new label is less strict, so more people may be allowed to see this workbook.`
  return app.dialogs.confirm(question, TITLE, 'Change Label')
}

/** Asks for the label that the rules want, if the workbook has none; false when saving must not go on. */
async function hasNeededLabel(app: App): Promise<boolean> {
  if (app.wb.sensitivity || !app.sensitivityPolicy().requireOnSave) return true
  if (app.editor.active && !app.editor.commit()) return false
  const label = await app.chooseSensitivity(REQUIRED)
  if (!label) return false
  // Also a copy of a workbook that can't be changed gets one.
  app.allowReadOnly = true
  try {
    return await app.setSensitivity(label, { ask: false })
  } finally {
    app.allowReadOnly = false
  }
}

const state: {
  /** Whether the first workbook of the window has been looked at for a default label. */
  labelsStarted: boolean
} = { labelsStarted: false }

const operations = {
  ...state,

  /** The rules for labels; without own ones there are four labels and no questions. */
  sensitivityPolicy(this: App): LabelPolicy {
    const stored: unknown = this.settings.sensitivity
    const { labels, requireOnSave, defaultLabel } = isRecord(stored) ? stored : {}
    const own = (Array.isArray(labels) ? labels : [])
      .filter(label => isRecord(label) && typeof label.name === 'string' && label.name.trim() !== '')
      .map(label => ({ ...clean(label), desc: String(label.desc ?? '') }))
    return {
      labels: own.length > 0 ? own : DEFAULT_LABELS.map(label => ({ ...label })),
      requireOnSave: requireOnSave === true,
      defaultLabel: typeof defaultLabel === 'string' ? defaultLabel : null,
    }
  },
  sensitivityLabels(this: App): OfferedLabel[] {
    return this.sensitivityPolicy().labels
  },

  /** Gives the workbook a label, or takes it off; false when the user would rather not. */
  async setSensitivity(this: App, label: SensitivityLabel | null, { ask = true } = {}): Promise<boolean> {
    const before = this.wb.sensitivity
    if (MARKS.every(mark => label?.[mark] === before?.[mark])) return true
    if (ask && before && label?.name !== before.name && !(await mayChange(this, before, label))) return false
    const now = label && applied(this, label)
    if (!this.act(now ? 'Apply Label' : 'Remove Label', WORKBOOK, () => setLabel(this.wb, now))) return false
    toast(now ? `This workbook is labeled ${now.name}.` : 'The label is removed.', 2200)
    return true
  },
  /** The labels as a menu, with the workbook's own checked. */
  sensitivityMenuItems(this: App): MenuItem[] {
    const { sensitivity } = this.wb
    const isOwn = ({ name }: SensitivityLabel): boolean => sensitivity !== null && isSameName(sensitivity.name, name)
    const labels = this.sensitivityLabels()
    return [
      ...labels.map(label => ({
        label: label.name,
        checked: isOwn(label),
        run: () => void this.setSensitivity(label),
      })),
      ...(sensitivity && !labels.some(isOwn)
        ? [{ label: `${sensitivity.name} (from this file)`, checked: true, disabled: true }]
        : []),
      { sep: true },
      { label: 'Remove Label', disabled: !sensitivity, run: () => void this.setSensitivity(null) },
      { sep: true },
      { label: 'Labels and Policies...', run: () => void this.dialogs.options(TITLE) },
    ]
  },
  /** Asks for a label; null when none is chosen. */
  async chooseSensitivity(this: App, text: string): Promise<OfferedLabel | null> {
    const rows = this.sensitivityLabels().map((label): [OfferedLabel, HTMLElement] => [
      label,
      el('span', { class: 'labelChoice' }, el('b', null, shown(label)), el('span', { class: 'muted' }, label.desc)),
    ])
    const list = rowList<OfferedLabel>(rows, undefined, () => {}, { 'aria-label': TITLE })
    const check = (): boolean => list.value !== undefined
    const isChosen = await this.dialogs.form(TITLE, stack(el('div', null, text), list.element), { width: 460, check })
    return isChosen ? (list.value ?? null) : null
  },
  /** Which label the workbook has and who gave it, in a sentence; empty without a label. */
  sensitivityInfoText(this: App): string {
    const label = this.wb.sensitivity
    if (!label) return ''
    const by = label.by ? ` by ${label.by}` : ''
    return `Labeled ${label.name}${by}.${label.header || label.footer ? ' Printed pages are marked.' : ''}`
  },
  /** The rules for labels as a section of the Options dialog; storing may refuse with false. */
  sensitivityOptionsSection(this: App): { element: HTMLElement; save: () => unknown } {
    return labelOptions(this)
  },

  /** Shows the label in the status bar, where a click changes it. */
  updateSensitivityStatus(this: App): void {
    const label = this.wb.sensitivity
    let button = $('#sensitivityStatus')
    const said = label ? `${label.color} ${label.name}` : ''
    if (!label || button?.dataset['said'] === said) {
      if (!label) button?.remove()
      return
    }
    if (!button) {
      const made = el('button', { id: 'sensitivityStatus', type: 'button', class: 'tool' })
      made.addEventListener('click', () => showMenuBelow(this.sensitivityMenuItems(), made))
      button = made
      byId('calcBadge').after(button)
    }
    button.dataset['said'] = said
    button.title = `Sensitivity: ${label.name}. Click to change it.`
    button.replaceChildren(...shown(label))
  },
  /**
   * Gives a new workbook the label that the rules want; this is no change of it. One that only plays a lesson has none.
   */
  applyDefaultSensitivity(this: App): void {
    const { labels, defaultLabel } = this.sensitivityPolicy()
    const label = labels.find(({ name }) => name === defaultLabel)
    if (!label || this.wb.sensitivity || this.filePath !== null || this.learn.isPlaying) return
    this.wb.sensitivity = applied(this, label)
    this.updateTitle()
    this.updateSensitivityStatus()
  },
}
type Labels = typeof operations
declare module '../../app.ts' {
  interface App extends Labels {}
}

/** The label beside the document's name. */
function titleMark({ wb: { sensitivity } }: App): Node[] {
  if (!sensitivity) return []
  return [el('span', { class: 'labelChip', title: `Sensitivity: ${sensitivity.name}` }, shown(sensitivity))]
}

export function installSensitivity(app: typeof App): void {
  extend(app, operations)
  addTitleMark(titleMark)
  wrap(
    app,
    'refreshUI',
    previous =>
      function () {
        previous.call(this)
        this.updateSensitivityStatus()
      },
  )
  wrap(
    app,
    'applyOptions',
    previous =>
      function () {
        previous.call(this)
        if (!this.labelsStarted && this.isPristine()) this.applyDefaultSensitivity()
        this.labelsStarted = true
      },
  )
  hearOfWorkbooks('labels', {
    after(app, wb, path) {
      const isNew = /^Book\d*$/.test(app.fileName) || notesOf(wb).templateName === app.fileName
      if (!path && isNew) app.applyDefaultSensitivity()
    },
  })
  wrap(
    app,
    'save',
    'labels',
    previous =>
      async function (request = {}) {
        return (request.quiet || (await hasNeededLabel(this))) && previous.call(this, request)
      },
  )
  wrap(
    app,
    'saveAs',
    previous =>
      async function (extension, name) {
        return (await hasNeededLabel(this)) && previous.call(this, extension, name)
      },
  )
}
