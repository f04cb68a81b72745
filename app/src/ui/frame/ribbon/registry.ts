// The commands of a window at work: rows of the command table bound to their window, and pens and the like,
// which come and go. Everything that runs a command by name finds it here.
import type { Style } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { perform } from '../../window/calls.ts'
import type { CommandRow } from '../../window/commands.ts'

export interface RibbonCommand {
  id: string
  /** Name on buttons and in menus; without one the command is not offered by name. */
  label: string
  /** The name where it doesn't stand beside others of its group. */
  fullName?: string
  /** Name of an icon. */
  icon: string
  run: () => void
  /** The shortcut as shown; keys are bound elsewhere. */
  kbd?: string
  tip?: string
  /** Further lower-case words that Tell Me finds it by. */
  keywords?: string
  on?: () => boolean
  enabled?: () => boolean
  /** The label at the moment. */
  label2?: () => string
  /** Shown as a check box. */
  check?: boolean
  /** Running it leaves the File view open. */
  backstage?: boolean
}

/** Whether the active cell has a format, and maybe more than that. */
function isShown(app: App, format: Style): boolean {
  const style = app.activeStyle()
  return Object.entries(format).every(([property, value]) => Reflect.get(style, property) === value)
}

/** A row of the command table at work in a window. */
export function commandOf(app: App, row: CommandRow): RibbonCommand {
  const { does, shows, on = shows && (() => isShown(app, shows)), label2, enabled, ...rest } = row
  const run = (): void => {
    if (typeof does === 'function') does(app)
    else if ('menu' in does) app.ribbon.openMenuFor(does.menu, row.fullName ?? row.label)
    else perform(app, does)
  }
  return {
    ...rest,
    run,
    ...(on && { on: () => on(app) }),
    ...(enabled && { enabled: () => enabled(app) }),
    ...(label2 && { label2: () => label2(app) }),
  }
}

/** What search calls a command, and what it can be called besides. */
const namesOf = ({ label, fullName, label2 }: RibbonCommand): readonly [string, ...string[]] =>
  fullName ? [fullName] : [label2?.() ?? label, label]
export const nameOf = (command: RibbonCommand): string => namesOf(command)[0]

/** Takes things away at once. Those that ask first are listed behind the others. */
const CLEARS = /^(clear|delete|remove|reset)\b/i
const ASKS_FIRST: ReadonlySet<string> = new Set(['removeDup', 'tblRemoveDup'])
/** The user wants something gone. */
const GONE = /\b(cle(a|ar)?|del(e|et|ete)?|rem(o|ov|ove)?|res(e|et)?|erase|empty)\b/i

/** How well a command fits a text that Tell Me looks for, 0 being best; null when it does not. */
function rank(command: RibbonCommand, text: string, typed: string): number | null {
  const { id, label, keywords = '' } = command
  if (label === '') return null
  const names = namesOf(command).map(name => name.toLowerCase())
  const isGone = CLEARS.test(label) && !GONE.test(typed)
  if (isGone && !ASKS_FIRST.has(id)) return null
  const behind = isGone ? BEHIND : 0
  if (names.some(name => name.startsWith(text))) return behind
  const inNames = names.map(name => ` ${name}`).join('\n')
  const places = [inNames, ` ${keywords} `, ` ${keywords}`, inNames, keywords]
  const wanted = [` ${text}`, ` ${text} `, ` ${text}`, text, text]
  const found = places.findIndex((place, i) => place.includes(wanted[i]!))
  return found < 0 ? null : behind + 1 + found
}
const BEHIND = 10

/**
 * The commands that fit a text, best first. It may be one word of all that was typed: only that tells whether something
 * are to be cleared.
 */
export function searchCommands(commands: Iterable<RibbonCommand>, text: string, typed = text): RibbonCommand[] {
  const wanted = text.trim().toLowerCase()
  if (wanted === '') return []
  const hits = [...commands].flatMap(command => {
    const score = rank(command, wanted, typed)
    return score === null ? [] : { command, score }
  })
  return hits.toSorted((a, b) => a.score - b.score).map(({ command }) => command)
}
