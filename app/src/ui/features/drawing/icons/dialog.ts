// Insert Icons: a search box, categories, and a grid of icons of which several can be picked.

import { anchorAt, chartAbs } from '../../../../engine/drawing/pixel-places.ts'
import type { IconObject } from '../../../../engine/drawing/records.ts'
import { newId } from '../../../../engine/edit/objects/adding.ts'
import type { App } from '../../../app.ts'
import { extend } from '../../../compose.ts'
import { complain, inp, sel, side, stack, takeBack } from '../../../widgets/dialogs.ts'
import { $$, el } from '../../../widgets/index.ts'
import { addAll } from '../objects.ts'
import { ICONS, type Icon } from './icons.ts'
import { ICON_COLOR } from './paint.ts'

const SIZE = 72

const titleOf = (name: string): string => name.replaceAll('-', ' ')

const picture = ({ lines, solid = '' }: Icon): string =>
  `<svg width="32" height="32" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="${lines}"/><path fill="currentColor" stroke="none" d="${solid}"/></svg>`

const operations = {
  /** Adds icons side by side at the active cell and selects them. */
  insertIcons(this: App, names: readonly string[]): void {
    if (names.length === 0 || this.drawingsLocked()) return
    const { sheet } = this
    const place = this.placeAtActive(SIZE, SIZE)
    const { x, y } = chartAbs(sheet, place)
    const added = names.map((icon, i): IconObject => {
      const anchor = anchorAt(sheet, x + (i % 6) * (SIZE + 8), y + Math.floor(i / 6) * (SIZE + 8))
      const looks = { fill: ICON_COLOR, alt: titleOf(icon), placement: 'oneCell' } as const
      return { id: newId(), kind: 'icon', icon, ...looks, ...place, anchor }
    })
    this.drawingAct(
      'Insert Icon',
      () => addAll(sheet, added),
      () => this.insertIcons(names),
    )
    this.selectObjs(added.map(({ id }) => id))
  },
  async iconsDialog(this: App): Promise<void> {
    const picked = new Set<string>()
    const search = inp('', {
      type: 'search',
      autofocus: true,
      placeholder: 'Search icons',
      'aria-label': 'Search icons',
    })
    const category = sel(['All', ...new Set(ICONS.map(icon => icon.category))], 'All', { 'aria-label': 'Category' })
    const grid = el('div', {
      class: 'iconGrid',
      role: 'listbox',
      'aria-multiselectable': 'true',
      'aria-label': 'Icons',
    })
    const show = (): void => {
      const wanted = search.value.trim().toLowerCase()
      const fits = ({ name, category: own, words = '' }: Icon): boolean =>
        (category.value === 'All' || category.value === own) &&
        `${titleOf(name)} ${words} ${own}`.toLowerCase().includes(wanted)
      const found = ICONS.filter(fits)
      grid.replaceChildren(
        ...found.map(icon => {
          const button = el('button', {
            type: 'button',
            role: 'option',
            class: 'choice',
            title: titleOf(icon.name),
            'aria-label': titleOf(icon.name),
            'aria-selected': String(picked.has(icon.name)),
            html: picture(icon),
            onClick: () => {
              if (!picked.delete(icon.name)) picked.add(icon.name)
              button.setAttribute('aria-selected', String(picked.has(icon.name)))
              takeBack(grid)
              count()
            },
          })
          return button
        }),
      )
      if (found.length === 0) grid.append(el('p', { class: 'muted' }, 'No icons match.'))
    }
    search.addEventListener('input', show)
    category.addEventListener('change', show)
    show()
    const dialog = this.dialogs.modal<boolean>(
      'Insert Icons',
      stack(side(search, category), grid),
      [
        {
          label: 'Insert',
          primary: true,
          value: true,
          run: () => (picked.size > 0 ? undefined : complain(grid, 'Click the icons that you want first.')),
        },
        { label: 'Cancel', value: false },
      ],
      { width: 560 },
    )
    const count = (): void => {
      const button = $$('.primary', dialog.dlg)[0]
      if (button) button.textContent = picked.size > 1 ? `Insert (${picked.size})` : 'Insert'
    }
    if ((await dialog.promise) === true) this.insertIcons([...picked])
  },
}
type IconOperations = typeof operations
declare module '../../../app.ts' {
  interface App extends IconOperations {}
}

export function installIcons(app: typeof App): void {
  extend(app, operations)
}
