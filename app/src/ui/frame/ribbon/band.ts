// The groups of one tab on screen. Each is drawn once; when the window gets narrower or wider only their looks
// change.
import { icon } from '../../widgets/icons/index.ts'
import { el } from '../../widgets/index.ts'
import { drawItem, twoLines } from './buttons.ts'
import type { Drawing } from './drawing.ts'
import { type Look, looksFor } from './fitting.ts'
import type { Ribbon } from './index.ts'
import type { RibbonGroup, RibbonItem } from './items.ts'
import { setTabStop } from './keyboard.ts'

export interface DrawnGroup {
  group: RibbonGroup
  element: HTMLElement
  /** The button that stands for the group where there is no room. */
  folded: HTMLElement
}

/** A tab of the ribbon as drawn. */
export interface Band extends Drawing {
  groups: DrawnGroup[]
  /** Widths in pixels by look, as far as they were measured. */
  widths: Map<Look, readonly number[]>
}

/** The items of a group with its label line. */
export function groupContents(ribbon: Ribbon, group: RibbonGroup, drawing: Drawing, leave?: () => void): HTMLElement[] {
  const { label, launch, items } = group
  const launcher =
    launch !== undefined &&
    el('button', {
      type: 'button',
      class: 'launcher',
      title: ribbon.cmds.get(launch)?.label ?? '',
      'aria-label': ribbon.cmds.get(launch)?.label ?? label,
      html: icon('launch'),
      onClick: () => {
        leave?.()
        ribbon.exec(launch)
      },
    })
  return [
    el(
      'div',
      { class: 'groupItems' },
      items.map(item => drawItem(ribbon, item, drawing)),
    ),
    el('div', { class: 'groupLabel' }, el('span', null, label), launcher),
  ]
}

/** The icon that stands for a group: that of its first command. */
function groupIcon(ribbon: Ribbon, items: readonly RibbonItem[]): string {
  const find = (list: readonly RibbonItem[]): string | undefined => {
    for (const item of list) {
      const found = item.icon ?? ribbon.cmds.get(item.cmd ?? '')?.icon ?? find(item.items ?? [])
      if (found) return found
    }
    return undefined
  }
  return find(items) ?? 'chevDown'
}

/** Whether items hold a command, however deep. */
export const hasCmd = (items: readonly RibbonItem[], id: string): boolean =>
  items.some(({ cmd, items: inside = [] }) => cmd === id || hasCmd(inside, id))

const isOneButton = ({ items }: RibbonGroup): boolean => items.length === 1 && items[0]!.t === 'big'

/**
 * The groups that fold by themselves, and those that fold together: several groups of one button at the end, which
 * would take the room of what people need more often.
 */
function foldingTogether(groups: readonly RibbonGroup[]): (readonly RibbonGroup[])[] {
  const end = groups.findLastIndex(group => !isOneButton(group)) + 1
  const single = groups.slice(0, end).map(group => [group])
  return end < groups.length ? [...single, groups.slice(end)] : single
}

export function drawBand(ribbon: Ribbon, groups: readonly RibbonGroup[]): Band {
  const band: Band = { updates: [], groups: [], widths: new Map() }
  const draw = (group: RibbonGroup): HTMLElement => {
    const element = el('div', { class: 'ribbonGroup', role: 'group', 'aria-label': group.label })
    element.append(...groupContents(ribbon, group, band))
    setTabStop(element)
    return element
  }
  band.groups = foldingTogether(groups).map(together => {
    const [first] = together
    if (together.length === 1 && first)
      return { group: first, element: draw(first), folded: foldedButton(ribbon, first) }
    const group = { label: 'More', items: together.flatMap(({ items }) => items) }
    const element = el('div', { class: 'ribbonGroups' }, together.map(draw))
    return { group, element, folded: foldedButton(ribbon, group, 'moreF') }
  })
  return band
}

function foldedButton(ribbon: Ribbon, group: RibbonGroup, image = groupIcon(ribbon, group.items)): HTMLElement {
  const { label } = group
  const button = el(
    'button',
    {
      type: 'button',
      class: 'ribbonButton big',
      title: label,
      'aria-haspopup': 'dialog',
      html: icon(image),
      onClick: () => ribbon.openPop(group, button),
    },
    el(
      'span',
      { class: 'buttonText' },
      twoLines(label),
      el('span', { class: 'dropArrow', html: icon('chevDown', 'dd') }),
    ),
  )
  return el(
    'div',
    { class: 'ribbonGroup folded', hidden: true },
    el('div', { class: 'groupItems' }, button),
    el('div', { class: 'groupLabel' }, '\u{a0}'),
  )
}

function show({ element, folded }: DrawnGroup, look: Look): void {
  element.classList.toggle('tight', look === 'tight')
  if (element.hidden !== (look === 'folded')) element.hidden = look === 'folded'
  if (folded.hidden === (look === 'folded')) folded.hidden = look !== 'folded'
}

/** Gives the groups the looks with which they fit into a width in pixels. */
export function fitBand({ groups, widths }: Band, room: number): void {
  const measure = (look: Look): readonly number[] => {
    const known = widths.get(look)
    if (known) return known
    for (const one of groups) {
      // Beside its group, because the browser lays out again what was hidden.
      if (look === 'folded') one.folded.hidden = false
      else show(one, look)
    }
    const measured = groups.map(({ group, element, folded }) => {
      // One button stays as it is: folded it would only be a step further away.
      if (look === 'folded' && isOneButton(group)) return Number.POSITIVE_INFINITY
      return (look === 'folded' ? folded : element).getBoundingClientRect().width
    })
    widths.set(look, measured)
    return measured
  }
  const looks = looksFor(room, measure)
  for (const [i, one] of groups.entries()) show(one, looks[i]!)
}
