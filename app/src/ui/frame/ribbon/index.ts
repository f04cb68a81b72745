// The registry of every command that the interface offers, and the bar that shows them. Buttons, menus,
// the Quick Access Toolbar, Tell Me and lessons all run commands through `exec`.
import type { App } from '../../app.ts'
import { icon } from '../../widgets/icons.ts'
import { $$, byId, el, type MenuItems, showMenu, toast } from '../../widgets/index.ts'
import { findMarked, mark, marked, markOf } from '../../widgets/marks.ts'
import { dialog, type Offer, offered } from '../../window/calls.ts'
import { tooltipOf } from '../title-bar.ts'
import { type BarItem, commandsOf, FILL_COLOR, FONT_COLOR, GROUPS, type MenuButton } from './commands.ts'
import { entryOf, menuOf } from './menus.ts'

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

/** How well a command fits a text that Tell Me looks for, 0 being best; null when it does not. */
function rank({ label, keywords }: RibbonCommand, text: string): number | null {
  const name = label.toLowerCase()
  if (name === '') return null
  if (name.startsWith(text)) return 0
  if (name.includes(text)) return 1
  return keywords?.includes(text) ? 2 : null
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
  /** Groups of the command bar as they are drawn. */
  private groups: { element: HTMLElement; items: readonly BarItem[] }[] = []

  constructor(app: App) {
    this.app = app
    for (const { id, label, icon, run, ...extra } of commandsOf(app)) this.cmd(id, label, icon, run, extra)
    const bar = byId('ribbon')
    bar.addEventListener('contextmenu', event => this.showBarMenu(event))
    new ResizeObserver(() => this.fold()).observe(bar)
    this.render()
  }

  // ---- commands ----

  /** Registers a command; a second one of the same id takes its place. */
  cmd(id: string, label: string, icon: string, run: () => void, extra: Partial<RibbonCommand> = {}): void {
    this.cmds.set(id, { id, label, icon, run, ...extra })
  }
  /** Registers the name of a command that is still to come. */
  later(id: string, label: string, icon: string, extra: Partial<RibbonCommand> = {}): void {
    const tell = (): void => toast(`${label} is coming in a later phase of Quintabel.`)
    this.cmd(id, label, icon, tell, { later: true, ...extra })
  }
  /** Runs a command; an unknown id does nothing. What it throws is shown to the user. */
  exec(id: string): void {
    const command = this.cmds.get(id)
    if (!command) return
    const { backstage, dialogs } = this.app
    if (backstage.isOpen && !command.backstage) backstage.close()
    try {
      command.run()
    } catch (failure) {
      dialogs.alertFailure(failure)
    }
  }
  /** What Tell Me finds for a text, best first. */
  search(text: string): RibbonCommand[] {
    const wanted = text.trim().toLowerCase()
    if (wanted === '') return []
    const hits = [...this.cmds.values()].flatMap(command => {
      const score = rank(command, wanted)
      return score === null ? [] : { command, score: score * 2 + (command.later ? 1 : 0) }
    })
    return hits.toSorted((a, b) => a.score - b.score).map(({ command }) => command)
  }
  /** Every finished command that has a name, by name. */
  commandList(): { id: string; label: string; icon: string }[] {
    return [...this.cmds.values()]
      .filter(({ label, later }) => label !== '' && !later)
      .map(({ id, label, icon }) => ({ id, label, icon }))
      .sort((a, b) => a.label.localeCompare(b.label))
  }

  // ---- menus ----

  menuItems(id: string): MenuItems | HTMLElement {
    return menuOf(this, id)
  }
  /** Opens a menu under an element, or under the button pressed last. */
  openMenuFor(id: string, anchor: HTMLElement | null = this.lastAnchor): void {
    const box = anchor?.getBoundingClientRect()
    showMenu(this.menuItems(id), box?.left ?? 200, box ? box.bottom + 1 : 161)
  }

  /** Applies a colour from a palette, null for none, and keeps it for the button. */
  pickColor(id: 'fillColor' | 'fontColor', color: string | null): void {
    this[id] = color
    this.showColors()
    this.exec(id)
  }
  /** Shows under the colour buttons what they apply. */
  private showColors(): void {
    const { fillColor = FILL_COLOR, fontColor = FONT_COLOR } = this
    this.findCmd('fillColor')?.style.setProperty('--swatch', fillColor ?? 'transparent')
    this.findCmd('fontColor')?.style.setProperty('--swatch', fontColor ?? '#000')
  }

  /** The bar's own menu: where its commands stand, and whether it is shown. */
  private showBarMenu(event: MouseEvent): void {
    const { app } = this
    const id = event.target instanceof Element ? markOf(event.target, 'command') : null
    const { qat = [] } = app.options
    const place: Offer[] = []
    if (id && qat.includes(id)) {
      place.push({ label: 'Remove from Quick Access Toolbar', run: () => app.setQat(qat.filter(own => own !== id)) })
    } else if (id) place.push({ label: 'Add to Quick Access Toolbar', run: () => app.setQat([...qat, id]) })
    const entries: Offer[] = [
      ...place,
      { sep: true },
      { label: 'Customize Quick Access Toolbar...', does: dialog('options', 'Quick Access Toolbar') },
      { label: 'Customize the Ribbon...', does: dialog('options', 'Customize Ribbon') },
      { label: `${this.collapsed ? 'Expand' : 'Collapse'} the Ribbon`, run: () => this.toggleCollapsed() },
    ]
    event.preventDefault()
    showMenu(offered(app, entries), event.clientX, event.clientY)
  }

  // ---- the bar ----

  renderTabs(): void {}

  /** Draws the command bar again. */
  render(): void {
    this.groups = GROUPS.map(ids => ids.filter(item => typeof item !== 'string' || this.cmds.has(item)))
      .filter(items => items.length > 0)
      .map(items => ({
        items,
        element: el(
          'div',
          { class: 'commandGroup' },
          items.map(item => (typeof item === 'string' ? this.button(this.cmds.get(item)!) : this.menuButton(item))),
        ),
      }))
    const more = el('button', {
      type: 'button',
      class: 'tool moreCommands',
      title: 'More Commands',
      'aria-label': 'More Commands',
      html: icon('moreF'),
      onClick: () => this.showFolded(more),
    })
    byId('ribbon').replaceChildren(...this.groups.map(({ element }) => element), more)
    this.showColors()
    this.fold()
  }
  private button(command: RibbonCommand): HTMLElement {
    const { id, label, tip } = command
    const button = el('button', {
      type: 'button',
      class: 'tool',
      title: `${tooltipOf(command)}${tip ? `\n${tip}` : ''}`,
      'aria-label': label,
      html: icon(command.icon),
      ...mark('command', id),
      onClick: () => {
        this.lastAnchor = button
        this.exec(id)
      },
    })
    return button
  }
  private menuButton({ command, menu, label, icon: name }: MenuButton): HTMLElement {
    const main = command === undefined ? undefined : this.cmds.get(command)
    const title = main ? `${label} options` : label
    const opener = el('button', {
      type: 'button',
      class: main ? 'tool arrow' : 'tool',
      title,
      'aria-label': title,
      'aria-haspopup': 'menu',
      html: `${main ? '' : icon(name) + label}${icon('chevDown', 'dd')}`,
      onClick: () => {
        this.lastAnchor = whole
        this.openMenuFor(menu)
      },
    })
    const whole = main ? el('span', { class: 'splitButton' }, this.button(main), opener) : opener
    return whole
  }

  /** Hides the groups without room, and shows the button of their menu while there are any. */
  private fold(): void {
    const { classList } = byId('ribbon')
    classList.remove('folds')
    const first = this.groups[0]?.element.offsetTop ?? 0
    const isFolded = ({ element }: { element: HTMLElement }): boolean => element.offsetTop > first
    classList.toggle('folds', this.groups.some(isFolded))
    // What cannot be seen must not take the focus either.
    for (const group of this.groups) group.element.classList.toggle('folded', isFolded(group))
  }
  private showFolded(anchor: HTMLElement): void {
    const folded = this.groups.filter(({ element }) => element.classList.contains('folded'))
    const entries = folded.flatMap(({ items }) => [{ sep: true }, ...items.map(item => entryOf(this, item))])
    const { left, bottom } = anchor.getBoundingClientRect()
    showMenu(offered(this.app, entries), left, bottom + 1)
  }
  /** Brings the states of the drawn buttons up to date. */
  update(): void {
    for (const element of $$(marked('command'), byId('ribbon'))) {
      const command = this.cmds.get(markOf(element, 'command') ?? '')
      if (!command) continue
      const { on, enabled } = command
      if (on) element.ariaPressed = String(on())
      if (enabled && element instanceof HTMLButtonElement) element.disabled = !enabled()
    }
  }
  /** The element that stands for a command on the bar. */
  findCmd(id: string): HTMLElement | null {
    return findMarked('command', id, byId('ribbon'))
  }

  setCollapsed(collapsed: boolean): void {
    this.collapsed = collapsed
    byId('ribbon').hidden = collapsed
    this.app.grid.invalidate()
  }
  /** Hides or shows the command bar, now and in later windows. */
  toggleCollapsed(): void {
    this.setCollapsed(!this.collapsed)
    this.app.options.ribbonCollapsed = this.collapsed
    void this.app.saveSettings()
  }
}
