// Draws the items of the ribbon: buttons, with menus and without, check boxes, and what holds them.
import { icon } from '../../widgets/icons/index.ts'
import { el } from '../../widgets/index.ts'
import { mark } from '../../widgets/marks.ts'
import { selectBox } from './boxes.ts'
import { checkBox, nothing } from './checks.ts'
import { CONTROLS } from './controls.ts'
import { type Drawing, follow } from './drawing.ts'
import type { Ribbon } from './index.ts'
import type { RibbonItem } from './items.ts'
import type { RibbonCommand } from './registry.ts'

/** Longer names of large buttons stand on two lines. */
const MOST_LETTERS = 11

/** A name on two lines of about the same length. */
export function twoLines(name: string): string {
  if (name.length <= MOST_LETTERS) return name
  const spaces = [...name.matchAll(/ /g)].map(({ index }) => index)
  const longest = (at: number): number => Math.max(at, name.length - at - 1)
  const [best] = spaces.sort((a, b) => longest(a) - longest(b))
  return best === undefined ? name : `${name.slice(0, best)}\n${name.slice(best + 1)}`
}

/** What a button says when it is pointed at: its name and key, and below what it is for. */
const tooltip = ({ kbd, tip }: RibbonCommand, title: string): string =>
  [kbd ? `${title} (${kbd})` : title, tip].filter(Boolean).join('\n')

const arrow = (): HTMLElement => el('span', { class: 'dropArrow', html: icon('chevDown', 'dd') })

/** After a press with the keyboard the cells get it back, unless a menu or something else has taken it. */
function giveBack({ app }: Ribbon, { detail, currentTarget }: MouseEvent): void {
  if (detail === 0 && document.activeElement === currentTarget) app.grid.canvas.focus()
}

/** The half of a split button that opens the menu; on large ones it has the label too. */
function opener(ribbon: Ribbon, item: RibbonItem, label: () => string, drawing: Drawing): HTMLElement {
  const name = new Text()
  const button = el(
    'button',
    {
      type: 'button',
      class: 'menuHalf',
      'aria-haspopup': 'menu',
      onClick: (event: MouseEvent) => {
        ribbon.lastAnchor = button.parentElement
        ribbon.openMenuFor(item.menu!)
        giveBack(ribbon, event)
      },
    },
    item.t === 'big' ? el('span', { class: 'buttonText' }, name, arrow()) : arrow(),
  )
  follow(drawing, label, now => {
    name.data = twoLines(now)
    button.title = `${item.title ?? now} options`
    button.ariaLabel = button.title
  })
  return button
}

/** The button itself, or the half of a split button that runs the command. */
function mainButton(
  ribbon: Ribbon,
  item: RibbonItem,
  command: RibbonCommand,
  label: () => string,
  drawing: Drawing,
): HTMLElement {
  const { id, on, enabled, check } = command
  const { t, menu, split, drop, swatch, swatchColor, title } = item
  const onlyOpens = menu !== undefined && !split
  const press = (event: MouseEvent): void => {
    ribbon.lastAnchor = split ? button.parentElement : button
    if (onlyOpens) ribbon.openMenuFor(menu)
    else ribbon.exec(id)
    giveBack(ribbon, event)
  }

  const name = new Text()
  const inText = t === 'big' && drop && !split
  const hasText = t !== 'icon' && !(t === 'big' && split)
  const color = swatch ? ribbon.swatchBar(id) : swatchColor
  const button = el(
    'button',
    {
      type: 'button',
      class: `${split ? 'runHalf' : `ribbonButton ${t}`}`,
      'aria-haspopup': onlyOpens && 'menu',
      ...mark('command', id),
      ...(swatch && mark('swatch', id)),
      html: icon(item.icon ?? command.icon),
      onClick: press,
    },
    hasText && el('span', { class: 'buttonText' }, name, inText && arrow()),
    drop && !split && !inText && arrow(),
  )
  if (color !== undefined) button.style.setProperty('--swatch', color)
  follow(drawing, label, now => {
    name.data = t === 'big' ? twoLines(now) : now
    button.ariaLabel = title ?? now
    button.title = tooltip(command, title ?? now)
  })
  if (on && !check) follow(drawing, on, now => void (button.ariaPressed = String(Boolean(now))))
  if (enabled) follow(drawing, enabled, now => void (button.disabled = !now))
  return button
}

function drawButton(ribbon: Ribbon, item: RibbonItem, drawing: Drawing): HTMLElement {
  const command = ribbon.cmds.get(item.cmd ?? '')
  if (!command) return nothing()
  const label = (): string => item.label ?? command.label2?.() ?? command.label
  const main = mainButton(ribbon, item, command, label, drawing)
  if (!item.split) return main
  return el('span', { class: `ribbonButton splitButton ${item.t}` }, main, opener(ribbon, item, label, drawing))
}

/** Draws any item of the ribbon. */
export function drawItem(ribbon: Ribbon, item: RibbonItem, drawing: Drawing): HTMLElement {
  switch (item.t) {
    case 'big':
    case 'small':
    case 'icon':
      return drawButton(ribbon, item, drawing)
    case 'check':
      return checkBox(ribbon, item.cmd, drawing)
    case 'select':
      return selectBox(ribbon.app, item, drawing)
    case 'col':
    case 'row': {
      const inside = (item.items ?? []).map(one => drawItem(ribbon, one, drawing))
      return el('div', { class: item.t === 'col' ? 'ribbonColumn' : 'ribbonRow' }, inside)
    }
    default:
      return CONTROLS.get(item.t)?.(ribbon, drawing) ?? ribbon.app.renderRibbonItem(item) ?? nothing()
  }
}
