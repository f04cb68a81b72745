// The registry of every command that the interface offers, and the ribbon that shows them. Buttons,
// menus, the Quick Access Toolbar, Tell Me and lessons all run commands through `exec`.
import type { App } from '../app.ts'
import type { MenuItems } from '../dom/index.ts'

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
  /** Not built yet. */
  later?: boolean
}

export class Ribbon {
  readonly app: App
  /** Commands by id, in the order of registering. */
  readonly cmds = new Map<string, RibbonCommand>()
  /** Id of the active tab. */
  tab = 'home'
  collapsed = false
  floating = false
  /** The element under which a command's menu opens. */
  lastAnchor: HTMLElement | null = null
  /** Colours last picked in the palettes; null is "No Fill" and "Automatic". */
  fillColor: string | null | undefined = undefined
  fontColor: string | null | undefined = undefined

  constructor(app: App) {
    this.app = app
  }

  /** Registers a command; a second one of the same id takes its place. */
  cmd(id: string, label: string, icon: string, run: () => void, extra: Partial<RibbonCommand> = {}): void {
    this.cmds.set(id, { id, label, icon, run, ...extra })
  }
  /** Runs a command; an unknown id does nothing. */
  exec(id: string): void {
    this.cmds.get(id)?.run()
  }
  /** What Tell Me finds for a text, best first. */
  search(text: string): RibbonCommand[] {
    return []
  }
  menuItems(id: string): MenuItems | HTMLElement {
    return []
  }
  openMenuFor(id: string, anchor?: HTMLElement): void {}
  renderTabs(): void {}
  render(): void {}
  /** Brings the states of the drawn buttons up to date. */
  update(): void {}
  setCollapsed(collapsed: boolean): void {
    this.collapsed = collapsed
  }
  toggleCollapsed(): void {}
}
