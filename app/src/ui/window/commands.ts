// The commands that a person can run by name: one row for each, with its label, icon, key and what it does.
// Every feature adds its own rows; ribbon, menus, keys, the Quick Access Toolbar and search only name ids.
import type { Style } from '../../engine/types.ts'
import type { App } from '../app.ts'
import type { Call } from './calls.ts'

export interface CommandRow {
  id: string
  /** Name on buttons and in menus; without one the command is not offered by name. */
  label: string
  /** Name of an icon. */
  icon: string
  /** What it runs. A call of a feature that is not there leaves the command disabled. */
  does: Call | ((app: App) => void)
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

const rows = new Map<string, CommandRow>()

/** Adds a feature's commands. Two commands can't have one id. */
export function addCommands(added: readonly CommandRow[]): void {
  for (const row of added) {
    if (rows.has(row.id)) throw new Error(`The command "${row.id}" is defined twice.`)
    rows.set(row.id, row)
  }
}

/** Every command by id. */
export const commandRows: ReadonlyMap<string, CommandRow> = rows
