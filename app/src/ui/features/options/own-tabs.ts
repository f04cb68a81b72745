// A user's own tabs of the ribbon while they are being arranged. Each change returns the place to choose next.
import type { CustomGroup, CustomTab } from '../../frame/ribbon/custom-tabs.ts'

/** Where something stands: the tab, a group in it, a command in that. Empty where nothing is chosen. */
export type Place = readonly number[]

const newGroup = (): CustomGroup => ({ label: 'New Group', cmds: [] })

export const addTab = (tabs: CustomTab[]): Place => [tabs.push({ label: 'New Tab', groups: [newGroup()] }) - 1]

/** Adds a group to the tab of a place, which is a new one when there is none. */
export function addGroup(tabs: CustomTab[], [t = addTab(tabs)[0]!]: Place): Place {
  return [t, tabs[t]!.groups.push(newGroup()) - 1]
}

/** Adds a command after the one at a place, or at the end of its group. No group holds a command twice. */
export function addCommand(tabs: CustomTab[], [t = addTab(tabs)[0]!, g, c]: Place, id: string): Place {
  const { groups } = tabs[t]!
  if (groups.length === 0) groups.push(newGroup())
  const group = g ?? groups.length - 1
  const { cmds } = groups[group]!
  if (!cmds.includes(id)) cmds.splice(c === undefined ? cmds.length : c + 1, 0, id)
  return [t, group, cmds.indexOf(id)]
}

/** The tabs, groups or commands among which a place is. */
function listOf(tabs: CustomTab[], [t = 0, g, c]: Place): unknown[] {
  if (g === undefined) return tabs
  return c === undefined ? tabs[t]!.groups : tabs[t]!.groups[g]!.cmds
}

export function removeAt(tabs: CustomTab[], place: Place): Place {
  const at = place.at(-1)
  if (at === undefined) return place
  listOf(tabs, place).splice(at, 1)
  if (place.length > 1) return place.slice(0, -1)
  return tabs.length > 0 ? [Math.min(at, tabs.length - 1)] : []
}

/** Moves what is at a place up (-1) or down (1) among its like. */
export function moveAt(tabs: CustomTab[], place: Place, by: number): Place {
  const at = place.at(-1)
  if (at === undefined) return place
  const list = listOf(tabs, place)
  const to = Math.min(list.length - 1, Math.max(0, at + by))
  list.splice(to, 0, ...list.splice(at, 1))
  return place.with(-1, to)
}
