// The boxes for font, size and number format: they show what the active cell has, and take what is typed or
// picked from their list.
import { isSameName } from '../../../engine/core/index.ts'
import { BUILTIN_FORMATS, formatCategory, formatValue } from '../../../engine/format/index.ts'
import type { App } from '../../app.ts'
import { DEFAULT_SIZE, FONTS, SIZES } from '../../sheet/grid/fonts.ts'
import { sizeIn } from '../../widgets/fields.ts'
import { icon } from '../../widgets/icons/index.ts'
import { closeMenus, el, esc, type MenuItem, showMenuBelow } from '../../widgets/index.ts'
import { mark } from '../../widgets/marks.ts'
import { type Drawing, followField } from './drawing.ts'
import type { RibbonItem } from './items.ts'

interface Box {
  label: string
  /** What the active cell has. */
  show: (app: App) => string
  apply: (app: App, text: string) => void
  list: (app: App, apply: (text: string) => void) => MenuItem[]
  /** Pixels that the list is wide at least. */
  listWidth?: number
}

/** A format's name, and below it the active cell in that format; texts have an example only where they differ. */
function formatSample(app: App, name: string, code: string): string {
  const { r, c } = app.sel.active
  const value = app.sheet.getValue(r, c) ?? 0
  const hasSample = typeof value === 'number' || name === 'General' || name === 'Text'
  return `<b>${esc(name)}</b><small>${hasSample ? esc(formatValue(value, code).text) : ''}</small>`
}

const BOXES: { readonly [kind in NonNullable<RibbonItem['kind']>]: Box } = {
  font: {
    label: 'Font',
    show: app => app.activeStyle().font ?? app.themeBodyFont(),
    apply: (app, text) => {
      const typed = text.trim()
      const body = app.themeBodyFont()
      const font = [body, ...FONTS].find(name => isSameName(name, typed)) ?? typed
      if (font !== '') app.applyStyle({ font: font === body ? null : font }, 'Font')
    },
    list: (_, apply) =>
      FONTS.map(font => ({
        label: font,
        html: `<span style="font: 14px '${font}', var(--ui-font)">${esc(font)}</span>`,
        run: () => apply(font),
      })),
  },
  size: {
    label: 'Font Size',
    show: app => String(app.activeStyle().size ?? DEFAULT_SIZE),
    apply: (app, text) => {
      const size = sizeIn(text)
      if (size >= 1 && size <= 409) app.applyStyle({ size: size === DEFAULT_SIZE ? null : size }, 'Font Size')
    },
    list: (_, apply) => SIZES.map(size => ({ label: String(size), run: () => apply(String(size)) })),
  },
  numfmt: {
    label: 'Number Format',
    show: app => formatCategory(app.activeStyle().numFmt ?? 'General'),
    apply: (app, text) => {
      const wanted = text.trim().toLowerCase()
      const format = BUILTIN_FORMATS.find(({ name }) => name.toLowerCase() === wanted)
      if (format) app.applyNumFmt(format.code)
    },
    list: (app, apply) => [
      ...BUILTIN_FORMATS.map(({ name, code }) => ({
        label: name,
        html: formatSample(app, name, code),
        run: () => apply(name),
      })),
      { sep: true },
      { label: 'More Number Formats...', run: () => app.dialogs.formatCells('number') },
    ],
    listWidth: 220,
  },
}

export function selectBox(app: App, { kind = 'font', w = 130 }: RibbonItem, drawing: Drawing): HTMLElement {
  const { label, show, apply, list, listWidth = 0 } = BOXES[kind]
  const field = el('input', {
    type: 'text',
    role: 'combobox',
    title: label,
    'aria-label': label,
    'aria-haspopup': 'menu',
    'aria-expanded': 'false',
    autocomplete: 'off',
    spellcheck: 'false',
    ...mark('select', kind),
  })
  const whole = el('span', { class: 'selectBox', style: { width: `${w}px` } }, field)
  const leave = (): void => app.grid.canvas.focus()
  const set = (text: string): void => {
    closeMenus()
    leave()
    apply(app, text)
    app.ribbon.update()
  }
  const open = (): void => showMenuBelow(list(app, set), whole, { minWidth: Math.max(w, listWidth), expands: field })
  const keys = new Map<string, () => void>([
    ['Enter', () => set(field.value)],
    [
      'Escape',
      () => {
        closeMenus()
        leave()
        app.ribbon.update()
      },
    ],
    ['ArrowDown', open],
  ])
  field.addEventListener('focus', () => field.select())
  field.addEventListener('input', () => closeMenus())
  field.addEventListener('keydown', event => {
    const act = event.isComposing ? undefined : keys.get(event.key)
    if (!act) return
    event.preventDefault()
    act()
  })
  whole.append(
    el('button', {
      type: 'button',
      tabindex: -1,
      'aria-label': `${label} list`,
      html: icon('chevDown', 'dd'),
      onClick: open,
    }),
  )
  followField(drawing, field, () => show(app))
  if (kind === 'font') drawing.updates.push(() => void (field.style.fontFamily = `"${show(app)}", var(--ui-font)`))
  return whole
}
