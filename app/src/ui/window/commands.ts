// The commands that a person can run by name: one row for each, with its label, icon, key and what it does,
// and the menus that buttons open. Every feature has its own rows in its `commands.ts`; ribbon, menus, the Quick
// Access Toolbar and search only name ids.
import type { Style } from '../../engine/types.ts'
import type { App } from '../app.ts'
import type { MenuItem } from '../widgets/index.ts'
import type { Call } from './calls.ts'

/** A menu to open under the button that was pressed. */
export interface MenuCall {
  readonly menu: string
}
export const menu = (id: string): MenuCall => ({ menu: id })

export interface CommandRow {
  id: string
  /** Name on buttons and in menus; without one the command is not offered by name. */
  label: string
  /** The name in lists and in search, where the label alone would leave open what it is about. */
  fullName?: string
  /** Name of an icon. */
  icon: string
  does: Call | MenuCall | ((app: App) => void)
  /** The shortcut as shown. */
  kbd?: string
  tip?: string
  /** Further lower-case words that search finds it by. */
  keywords?: string
  /** Drawn as pressed. */
  on?: (app: App) => boolean
  /** Drawn as pressed while the active cell has this format. */
  shows?: Style
  enabled?: (app: App) => boolean
  /** The label at the moment. */
  label2?: (app: App) => string
  /** Shown as a check box. */
  check?: boolean
  /** Running it leaves the File view open. */
  backstage?: boolean
}

/** A menu entry that names what it does, or whose submenu does. */
export interface Offer extends MenuItem {
  /** Id of a command, from which the entry takes all that it doesn't say itself. */
  command?: string
  does?: Call
  /** A submenu; an operation is asked when it opens. */
  offers?: readonly MenuLine[] | (() => readonly MenuLine[])
  /** Id of another menu that opens beside the entry. */
  menu?: string
}
/** A line of a menu: the id of a command, "-" for a separator, or an entry of its own. */
export type MenuLine = string | Offer | null | undefined | false

/**
 * A menu: its lines, or an operation that makes them, or a single element, each time it opens. The menu of an id
 * that ends with ":" stands for all ids that begin so, and is told how they go on.
 */
export type MenuRow =
  | readonly MenuLine[]
  | {
      lines: (app: App, rest: string) => readonly MenuLine[] | HTMLElement
    }

const rows = new Map<string, CommandRow>()
const menus = new Map<string, MenuRow>()

function add<T>(table: Map<string, T>, id: string, row: T): void {
  if (table.has(id)) throw new Error(`"${id}" is defined twice.`)
  table.set(id, row)
}

/** Adds a feature's commands. Two commands can't have one id. */
export function addCommands(added: readonly CommandRow[]): void {
  for (const row of added) add(rows, row.id, row)
}
/** Adds a feature's menus by their ids. */
export function addMenus(added: { readonly [id: string]: MenuRow }): void {
  for (const [id, row] of Object.entries(added)) add(menus, id, row)
}

/** Every command by id. */
export const commandRows: ReadonlyMap<string, CommandRow> = rows

/** The menu of an id, and what follows the beginning that it stands for. */
export function findMenu(id: string): { row: MenuRow; rest: string } | null {
  const whole = menus.get(id)
  if (whole) return { row: whole, rest: '' }
  const start = id.indexOf(':') + 1
  const family = menus.get(id.slice(0, start))
  return family ? { row: family, rest: id.slice(start) } : null
}
