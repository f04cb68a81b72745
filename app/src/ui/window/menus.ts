// Makes the entries of a menu from what features say they offer. Entries that name a command take its label,
// icon, key and state from it.
import type { App } from '../app.ts'
import type { MenuItem, MenuItems } from '../widgets/index.ts'
import { perform } from './calls.ts'
import { findMenu, type MenuLine, type Offer } from './commands.ts'

function fromCommand(app: App, id: string): MenuItem {
  const command = app.ribbon.cmds.get(id)
  if (!command) return {}
  const { label, label2, icon, kbd, on, check } = command
  return {
    label: label2?.() ?? label,
    icon,
    kbd,
    ...(on && !check && { checked: on() }),
    run: () => app.ribbon.exec(id),
  }
}

function itemOf(app: App, line: string | Offer): MenuItem {
  const { command, does, offers, menu, ...own }: Offer = typeof line === 'string' ? { command: line } : line
  if (command !== undefined) return { ...fromCommand(app, command), ...own }
  if (does) {
    const run = (): void => {
      perform(app, does)
      app.ribbon.hideFloating()
    }
    return { ...own, run }
  }
  if (menu !== undefined) return { ...own, sub: () => linesOf(app, menu) }
  if (offers) return { ...own, sub: typeof offers === 'function' ? () => offered(app, offers()) : offered(app, offers) }
  return own
}

const isSeparator = (line: string | Offer): boolean => line === '-' || (typeof line !== 'string' && line.sep === true)

/** The entries of a list; separators stay only between entries. */
export function offered(app: App, lines: readonly MenuLine[]): MenuItem[] {
  const shown: MenuItem[] = []
  let divide = false
  for (const line of lines) {
    if (!line) continue
    if (isSeparator(line)) {
      divide = shown.length > 0
      continue
    }
    if (divide) shown.push({ sep: true })
    divide = false
    shown.push(itemOf(app, line))
  }
  return shown
}

function linesOf(app: App, id: string): MenuItem[] {
  const found = findMenu(id)
  if (!found) return []
  const { row, rest } = found
  const lines = 'lines' in row ? row.lines(app, rest) : row
  return Array.isArray(lines) ? offered(app, lines) : [{ node: lines as HTMLElement }]
}

/** What a menu shows now: its entries, or one element that is the whole menu. An unknown menu is empty. */
export function menuItems(app: App, id: string): MenuItems | HTMLElement {
  const items = linesOf(app, id)
  return items.length === 1 && items[0]!.node ? items[0]!.node : items
}
