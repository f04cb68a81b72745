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
    else if ('menu' in does) app.ribbon.openMenuFor(does.menu)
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

/** How well a command fits a text that Tell Me looks for, 0 being best; null when it does not. */
function rank({ label, label2, keywords }: RibbonCommand, text: string): number | null {
  if (label === '') return null
  const names = [label2?.() ?? label, label].map(name => name.toLowerCase())
  if (names.some(name => name.startsWith(text))) return 0
  if (names.some(name => name.includes(text))) return 1
  return keywords?.includes(text) ? 2 : null
}

/** The commands that fit a text, best first. */
export function searchCommands(commands: Iterable<RibbonCommand>, text: string): RibbonCommand[] {
  const wanted = text.trim().toLowerCase()
  if (wanted === '') return []
  const hits = [...commands].flatMap(command => {
    const score = rank(command, wanted)
    return score === null ? [] : { command, score }
  })
  return hits.toSorted((a, b) => a.score - b.score).map(({ command }) => command)
}
