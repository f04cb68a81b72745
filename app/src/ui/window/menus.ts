// Makes the entries of a menu from what features say they offer. Entries that name a command take its label,
// icon, key and state from it.
import type { App } from '../app.ts'
import { esc, type MenuItem, type MenuItems } from '../widgets/index.ts'
import { perform } from './calls.ts'
import { findMenu, isLineThere, type MenuLine, type Offer } from './commands.ts'

/** Makes a list of entries; submenus are made by the same rule. */
type ListMaker = (app: App, lines: readonly MenuLine[]) => MenuItem[]

function fromCommand(app: App, id: string): MenuItem {
  const command = app.ribbon.cmds.get(id)
  if (!command) return {}
  const { label, label2, icon, kbd, on, check, later } = command
  return {
    label: label2?.() ?? label,
    ...(later && { html: `${esc(label)} <span class="muted">· later phase</span>` }),
    icon,
    kbd,
    ...(on && !check && { checked: on() }),
    run: () => app.ribbon.exec(id),
  }
}

function itemOf(app: App, line: string | Offer, list: ListMaker): MenuItem {
  const { command, does, offers, menu, needs, ...own }: Offer = typeof line === 'string' ? { command: line } : line
  if (command !== undefined) return { ...fromCommand(app, command), ...own }
  if (does) {
    const run = (): void => {
      perform(app, does)
      app.ribbon.hideFloating()
    }
    return { ...own, run }
  }
  if (menu !== undefined) return { ...own, sub: () => linesOf(app, menu, list) }
  if (offers) return { ...own, sub: typeof offers === 'function' ? () => list(app, offers()) : list(app, offers) }
  return own
}

/** Whether an entry does nothing by itself, such as a caption or an entry that is always disabled. */
const isStill = (line: string | Offer): boolean =>
  typeof line !== 'string' && !['command', 'does', 'offers', 'menu', 'run', 'sub'].some(member => member in line)

const isSeparator = (line: string | Offer): boolean => line === '-' || (typeof line !== 'string' && line.sep === true)

/** The entries whose features are there; separators stay only between entries. */
export function offered(app: App, lines: readonly MenuLine[]): MenuItem[] {
  const shown: MenuItem[] = []
  let divide = false
  for (const line of lines) {
    if (!line) continue
    if (isSeparator(line)) {
      divide = shown.length > 0
      continue
    }
    if (!isStill(line) && !isLineThere(app, line)) continue
    if (divide) shown.push({ sep: true })
    divide = false
    shown.push(itemOf(app, line, offered))
  }
  return shown
}

/** All entries; those whose features are not there are disabled. */
export function allEntries(app: App, lines: readonly MenuLine[]): MenuItem[] {
  return lines.flatMap(line => {
    if (!line) return []
    if (isSeparator(line)) return { sep: true }
    const item = itemOf(app, line, allEntries)
    return isStill(line) || isLineThere(app, line) ? item : { ...item, disabled: true }
  })
}

function linesOf(app: App, id: string, list: ListMaker): MenuItem[] {
  const found = findMenu(id)
  if (!found) return []
  const { row, rest } = found
  const lines = 'lines' in row ? row.lines(app, rest) : row
  return Array.isArray(lines) ? list(app, lines) : [{ node: lines as HTMLElement }]
}

/** What a menu shows now: its entries, or one element that is the whole menu. An unknown menu is empty. */
export function menuItems(app: App, id: string): MenuItems | HTMLElement {
  const items = linesOf(app, id, allEntries)
  return items.length === 1 && items[0]!.node ? items[0]!.node : items
}
