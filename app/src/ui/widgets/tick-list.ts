// A list of texts to tick, with a box to search among them.
import { foldCase, withPlainBlanks } from '../../engine/core/letter-case.ts'
import { chk, inp } from './fields.ts'
import { el } from './index.ts'

/** Boxes of more texts than these are not drawn; searching finds the others. */
const MOST_BOXES = 2000

/** A text; null for blank cells, or undefined for all values that have no box. No search finds the last two. */
export type Item = string | null | undefined

const asSought = (text: string): string => withPlainBlanks(foldCase(text))

export interface TickList {
  search: HTMLInputElement
  list: HTMLElement
  /**
   * What is ticked. While a search stands that is what it found of it, with what was picked before; all that it found
   * when a filter showed none of it so far. When what it found was unticked, that is everything else.
   */
  chosen(): ReadonlySet<Item>
}

/**
 * A list over some items, of which it ticks more or fewer. `look` is its class, `nameOf` tells what a text is called,
 * and `blanks` what blank cells are.
 */
export function tickList(
  items: readonly Item[],
  ticked: Set<Item>,
  look: string,
  nameOf = (text: string): string => text,
  blanks = '(Blanks)',
): TickList {
  /** What a search looks at, once there is one. */
  let folded: readonly string[] | null = null
  const find = (sought: string): readonly Item[] => {
    folded ??= items.map(item => (item == null ? '' : asSought(nameOf(item))))
    const texts = folded
    return items.filter((_, i) => texts[i]!.includes(sought))
  }
  const boxes = new Map<Item, HTMLInputElement>()
  const search = inp('', { placeholder: 'Search', 'aria-label': 'Search' })
  const list = el('div', { class: look })
  /** What the search finds; every item without one. */
  let found = items
  let atFirst: ReadonlySet<Item> = new Set(ticked)
  /** Ticked from the beginning, not by the person who searches now. */
  let unasked = new Set(ticked)
  const isOn = (item: Item): boolean => ticked.has(item)
  /** What has no box may be ticked, too: blank cells where there are none yet, for those to come. */
  const everything = [...items, ...[null, undefined].filter(item => ticked.has(item) && !items.includes(item))]
  const tick = (item: Item, on: boolean): void => {
    // What is ticked beside a filter's values joins them.
    if (on && !atFirst.has(item)) unasked.clear()
    else unasked.delete(item)
    if (on) ticked.add(item)
    else ticked.delete(item)
  }

  const draw = (): void => {
    const sought = asSought(search.value)
    found = sought === '' ? items : find(sought)
    const [allLabel, all] = chk(sought === '' ? '(Select All)' : '(Select All Search Results)', found.every(isOn))
    all.addEventListener('change', () => {
      for (const item of sought === '' ? everything : found) tick(item, all.checked)
      // Who ticks everything gives up what a filter showed, and looks for something else next.
      if (sought === '' && all.checked) {
        atFirst = new Set(ticked)
        unasked = new Set(ticked)
      }
      for (const box of boxes.values()) box.checked = all.checked
    })
    boxes.clear()
    const rowOf = (item: Item): HTMLElement => {
      const [row, box] = chk(item == null ? blanks : nameOf(item), isOn(item))
      boxes.set(item, box)
      box.addEventListener('change', () => {
        tick(item, box.checked)
        all.checked = found.every(isOn)
      })
      return row
    }
    const drawn = found.filter((item, i) => i < MOST_BOXES || item === null)
    const left = found.length - drawn.length
    list.replaceChildren(
      allLabel,
      ...drawn.map(rowOf),
      ...(left > 0
        ? [el('div', { class: 'muted' }, `and ${left.toLocaleString('en-US')} more: type to find them`)]
        : []),
    )
  }
  search.addEventListener('input', draw)
  draw()
  return {
    search,
    list,
    chosen() {
      const isNew = !found.some(item => isOn(item) || atFirst.has(item))
      const sought = search.value === '' ? [] : isNew ? found : found.filter(isOn)
      return sought.length > 0 ? new Set([...sought, ...ticked.difference(unasked)]) : ticked
    },
  }
}
