// The rules for labels, as a section of the Options dialog. Nothing changes before the dialog's OK.
import { clean, DEFAULT_LABELS, type OfferedLabel } from '../../../engine/workbook/labels.ts'
import type { App } from '../../app.ts'
import { button, chk, group, inp, labelOf, remark, sel, sentence, side, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'

const ABOUT =
  'Labels say how carefully a workbook should be handled. The label shows beside the file name and is saved with the file. A printed header or footer is added to every page you print. Stricter labels go further down the list.'
const NO_LABEL = '(No label)'

const standard = (): OfferedLabel[] => DEFAULT_LABELS.map(label => ({ ...label }))

/** The labels that can be stored: named, and each name once. */
function usable(labels: readonly OfferedLabel[]): OfferedLabel[] {
  const names = new Set<string>()
  return labels.flatMap(label => {
    const trimmed = { ...label, name: label.name.trim(), header: label.header.trim(), footer: label.footer.trim() }
    const key = trimmed.name.toLowerCase()
    if (key === '' || names.has(key)) return []
    names.add(key)
    return [{ ...clean(trimmed), desc: label.desc }]
  })
}

export function labelOptions(app: App): { element: HTMLElement; save: () => unknown } {
  const policy = app.sensitivityPolicy()
  let labels = structuredClone(policy.labels)
  const rows = el('div', { class: 'labelRows' })
  const defaults = sel([NO_LABEL])
  defaults.ariaLabel = 'Label for new workbooks'
  const [requireLabel, require] = chk(
    "Ask for a label when saving a workbook that doesn't have one",
    policy.requireOnSave,
  )

  /** Offers the names as they are typed; the chosen one stays chosen. */
  const offer = (chosen = defaults.value): void => {
    const names = labels.map(({ name }) => name).filter(name => name.trim() !== '')
    defaults.replaceChildren(
      el('option', { value: '' }, NO_LABEL),
      ...names.map(name => el('option', { value: name }, name)),
    )
    defaults.value = names.includes(chosen) ? chosen : ''
  }
  const move = (i: number, by: -1 | 1): void => {
    const [label] = labels.splice(i, 1)
    labels.splice(i + by, 0, label!)
    draw()
  }
  const rowOf = (label: OfferedLabel, i: number): HTMLElement[] => {
    const text = (field: 'name' | 'header' | 'footer', title: string, longest: number): HTMLInputElement => {
      const placeholder = field === 'name' ? '' : '(none)'
      const box = inp(label[field], { placeholder, maxlength: longest, 'aria-label': title })
      box.addEventListener('input', () => {
        label[field] = box.value
        if (field === 'name') offer()
      })
      return box
    }
    const color = el('input', { type: 'color', title: 'Color', 'aria-label': 'Color' })
    color.value = label.color
    color.addEventListener('input', () => {
      label.color = color.value
    })
    const tool = (sign: string, title: string, disabled: boolean, does: () => void): HTMLElement =>
      button(sign, does, { title, 'aria-label': title, disabled })
    return [
      color,
      text('name', 'Label', 60),
      text('header', 'Printed header', 120),
      text('footer', 'Printed footer', 120),
      tool('↑', 'Move up (labels further down are stricter)', i === 0, () => move(i, -1)),
      tool('↓', 'Move down', i === labels.length - 1, () => move(i, 1)),
      tool('✕', 'Remove this label', labels.length === 1, () => {
        labels.splice(i, 1)
        draw()
      }),
    ]
  }
  const draw = (): void => {
    const heads = ['', 'Label', 'Printed header', 'Printed footer', '', '', '']
    rows.replaceChildren(...heads.map(head => el('b', null, head)), ...labels.flatMap(rowOf))
    offer()
  }
  draw()
  offer(policy.defaultLabel ?? '')

  const add = (): void => {
    labels.push({ ...clean({ name: 'New label' }), desc: '' })
    draw()
  }
  const reset = (): void => {
    labels = standard()
    draw()
  }
  const element = stack(
    group(
      'Sensitivity labels',
      remark(ABOUT),
      rows,
      side(button('Add Label', add), button('Use the Standard Labels', reset)),
    ),
    group('Policy', requireLabel, sentence(labelOf(defaults, 'Label for new workbooks:'), defaults)),
  )
  const save = (): void => {
    const kept = usable(labels)
    if (kept.length === 0) return
    const defaultLabel = kept.some(({ name }) => name === defaults.value) ? defaults.value : null
    app.settings.sensitivity = { labels: kept, requireOnSave: require.checked, defaultLabel }
    void app.saveSettings()
  }
  return { element, save }
}
