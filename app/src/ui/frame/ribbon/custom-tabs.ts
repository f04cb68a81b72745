// The tabs that users make for themselves, and the built-in ones that they hide.
import { big, type RibbonTab, small } from './items.ts'
import type { RibbonCommand } from './registry.ts'

export interface CustomGroup {
  label: string
  /** Ids of commands. */
  cmds: string[]
}
export interface CustomTab {
  label: string
  groups: CustomGroup[]
}
/** How a user has arranged the ribbon. */
export interface RibbonOptions {
  /** Ids of tabs that are not shown. */
  hidden?: string[]
  custom?: CustomTab[]
}
declare module '../../window/options.ts' {
  interface Options {
    ribbon?: RibbonOptions
  }
}

/** Groups with at most this many commands have large buttons. */
const MOST_LARGE = 3

/** The user's tabs. Commands that this version of the program lacks are left out. */
const customTabs = ({ custom = [] }: RibbonOptions, known: ReadonlyMap<string, RibbonCommand>): RibbonTab[] =>
  custom.map(({ label, groups }, i) => ({
    id: `cust${i}`,
    label: label || 'New Tab',
    custom: true,
    groups: groups.map(({ label, cmds }) => ({
      label: label || 'New Group',
      items: cmds.filter(id => known.has(id)).map(id => (cmds.length <= MOST_LARGE ? big(id) : small(id))),
    })),
  }))

/**
 * Built-in tabs as a user has arranged them: those for what is selected can't be hidden, own tabs stand before them.
 */
export function arrangeTabs(
  tabs: readonly RibbonTab[],
  options: RibbonOptions,
  known: ReadonlyMap<string, RibbonCommand>,
): RibbonTab[] {
  const kept = tabs.filter(({ id, ctx }) => ctx || !options.hidden?.includes(id))
  const at = kept.findIndex(({ ctx }) => ctx)
  return kept.toSpliced(at, 0, ...customTabs(options, known))
}
