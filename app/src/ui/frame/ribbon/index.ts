// The ribbon: tabs of commands over the sheet. Buttons, menus, the Quick Access Toolbar, Tell Me and lessons all
// run commands through its `exec`.
import type { App } from '../../app.ts'
import { $$, byId, endHint, type MenuItems, showHint, showMenu, showMenuBelow } from '../../widgets/index.ts'
import { findMarked, marked, markOf } from '../../widgets/marks.ts'
import { dialog } from '../../window/calls.ts'
import { commandRows, type Offer } from '../../window/commands.ts'
import { menuItems, offered } from '../../window/menus.ts'
import { type Band, drawBand, fitBand, hasCmd } from './band.ts'
import { contextTabs } from './context-tabs.ts'
import { arrangeTabs } from './custom-tabs.ts'
import type { RibbonGroup, RibbonTab } from './items.ts'
import { firstControl, moveWithKeys } from './keyboard.ts'
import { type Popup, showPopup } from './popup.ts'
import { onPressOutside } from './presses.ts'
import { commandOf, type RibbonCommand, searchCommands } from './registry.ts'
import { TabStrip } from './strip.ts'
import { HELP_TAB, MAIN_TABS } from './tabs.ts'

/** What the colour buttons apply before a colour is picked. */
const FIRST_COLORS = { fillColor: '#ffff00', fontColor: '#ff0000' }

export class Ribbon {
  readonly app: App
  /** Commands by id, in the order of registering. */
  readonly cmds = new Map<string, RibbonCommand>()
  /** The built-in tabs in the order of the strip. */
  readonly tabs: readonly RibbonTab[] = [...MAIN_TABS, ...contextTabs(), HELP_TAB]
  collapsed = false
  /** The collapsed ribbon lies over the sheet until something is done. */
  floating = false
  /** The element under which a command's menu opens. */
  lastAnchor: HTMLElement | null = null
  /** Colours last picked in the palettes; null is "No Fill" and "Automatic". */
  fillColor: string | null | undefined = undefined
  fontColor: string | null | undefined = undefined

  private active = 'home'
  /** For each contextual tab the one to go back to when what it is about is no longer selected. */
  private readonly before = new Map<string, string>()
  private readonly strip: TabStrip
  /** Ids and names of the tabs on the strip. */
  private shown = ''
  private band: Band = { updates: [], groups: [], widths: new Map() }
  /** Tabs that were drawn before; what they show follows the window. */
  private readonly bands = new WeakMap<RibbonTab, Band>()
  /** Pixels that the groups had when they were fitted last. */
  private room = 0
  private pop: Popup | null = null
  private stopFloating: (() => void) | null = null

  constructor(app: App) {
    this.app = app
    this.defineCommands()
    this.strip = new TabStrip(this)
    const band = byId('ribbon')
    band.addEventListener('contextmenu', event => this.showBandMenu(event))
    moveWithKeys(band)
    band.addEventListener('keydown', ({ key, target, defaultPrevented }) => {
      if (key === 'ArrowUp' && target instanceof HTMLButtonElement && !defaultPrevented) this.strip.focus()
    })
    new ResizeObserver(() => this.fit()).observe(band)
    // Words are measured in the program's own font, which may come after the first drawing.
    document.fonts.addEventListener('loadingdone', () => this.measureAgain())
    this.renderTabs()
    this.render()
  }

  // ---- commands ----

  /** Registers every command of the command table. */
  defineCommands(): void {
    for (const row of commandRows.values()) this.cmds.set(row.id, commandOf(this.app, row))
  }
  /** Registers a command; a second one of the same id takes its place. */
  cmd(id: string, label: string, icon: string, run: () => void, extra: Partial<RibbonCommand> = {}): void {
    this.cmds.set(id, { id, label, icon, run, ...extra })
  }
  /** Runs a command; an unknown id does nothing. What it throws is shown to the user. */
  exec(id: string): void {
    const command = this.cmds.get(id)
    if (!command) return
    const { backstage, dialogs } = this.app
    if (backstage.isOpen && !command.backstage) backstage.close()
    this.app.keepTexts(true)
    try {
      command.run()
    } catch (failure) {
      dialogs.alertFailure(failure)
    }
    this.hideFloating()
  }
  /** What Tell Me finds for a text, best first. */
  search(text: string, typed = text): RibbonCommand[] {
    return searchCommands(this.cmds.values(), text, typed)
  }
  /** Every command that has a name, by name. */
  commandList(): { id: string; label: string; icon: string }[] {
    return [...this.cmds.values()]
      .filter(({ label }) => label !== '')
      .map(command => ({ id: command.id, label: command.fullName ?? command.label, icon: command.icon }))
      .sort((a, b) => a.label.localeCompare(b.label))
  }

  // ---- menus ----

  menuItems(id: string): MenuItems | HTMLElement {
    return menuItems(this.app, id)
  }
  /** Opens a menu under the button pressed last; without one, screen readers hear its command's name. */
  openMenuFor(id: string, name: string | null = null): void {
    showMenuBelow(this.menuItems(id), this.lastAnchor, this.lastAnchor ? {} : { label: name })
  }
  /** The ribbon's own menu: where its commands stand, and whether it is shown. */
  private showBandMenu(event: MouseEvent): void {
    const { app } = this
    const id = event.target instanceof Element ? markOf(event.target, 'command') : null
    const { qat = [] } = app.options
    const place: Offer[] = []
    if (id && qat.includes(id)) {
      place.push({ label: 'Remove from Quick Access Toolbar', run: () => app.setQat(qat.filter(own => own !== id)) })
    } else if (id) place.push({ label: 'Add to Quick Access Toolbar', run: () => app.setQat([...qat, id]) })
    const entries = [
      ...place,
      '-',
      { label: 'Customize Quick Access Toolbar...', does: dialog('options', 'Quick Access Toolbar') },
      { label: 'Customize the Ribbon...', does: dialog('options', 'Customize Ribbon') },
      { label: `${this.collapsed ? 'Expand' : 'Collapse'} the Ribbon`, run: () => this.toggleCollapsed() },
    ]
    event.preventDefault()
    showMenu(offered(app, entries), event.clientX, event.clientY)
  }

  // ---- colours ----

  /** The colour that a colour button applies; null takes the colour away. */
  swatch(id: string): string | null {
    if (id !== 'fillColor' && id !== 'fontColor') return null
    const picked = this[id]
    return picked === undefined ? FIRST_COLORS[id] : picked
  }
  /** The colour of the bar under a command's icon; black stands for the automatic colour of texts. */
  swatchBar(id: string): string {
    return this.swatch(id) ?? (id === 'fontColor' ? '#000' : 'transparent')
  }
  /** Shows a colour under a command's buttons. */
  setSwatch(id: string, color: string): void {
    for (const button of $$(marked('swatch', id))) button.style.setProperty('--swatch', color)
  }
  /** Applies a colour from a palette, null for none, and keeps it for the button. */
  pickColor(id: 'fillColor' | 'fontColor', color: string | null): void {
    this[id] = color
    this.app.rememberColor(color)
    this.setSwatch(id, this.swatchBar(id))
    this.exec(id)
  }

  // ---- tabs ----

  /** Id of the active tab. After a change of it, draw tabs and commands again. */
  get tab(): string {
    return this.active
  }
  set tab(id: string) {
    // From one drawing to the next the way back stays short.
    const isDrawing = this.tabs.some(tab => tab.id === this.active && tab.drawing)
    const back = isDrawing ? 'insert' : this.active
    if (id !== this.active && this.isContextual(id) && !this.leadsTo(back, id)) this.before.set(id, back)
    this.active = id
  }
  /** Whether the way back from a tab passes another one; two tabs must not lead back to each other. */
  private leadsTo(from: string | undefined, id: string): boolean {
    return from === id || (from !== undefined && this.leadsTo(this.before.get(from), id))
  }
  private isContextual(id: string): boolean {
    return contextTabs().some(tab => tab.id === id)
  }
  /** The tabs as the user has arranged them, also those that are hidden at the moment. */
  allTabs(): RibbonTab[] {
    return arrangeTabs(this.tabs, this.app.options.ribbon ?? {}, this.cmds)
  }
  private visibleTabs(): RibbonTab[] {
    return this.allTabs().filter(({ hidden }) => !hidden?.(this.app))
  }
  private summary(tabs: readonly RibbonTab[]): string {
    return tabs.map(({ id, labelFn }) => `${id} ${labelFn?.(this.app) ?? ''}`).join()
  }
  /** Draws the tabs again. */
  renderTabs(): void {
    const tabs = this.visibleTabs()
    this.shown = this.summary(tabs)
    this.strip.draw(this.app, tabs, this.tab, !this.collapsed)
  }
  /** Shows a tab, as a press on it does. */
  choose(id: string): void {
    this.tab = id
    this.renderTabs()
    if (this.collapsed) this.showFloating()
    else this.render()
  }
  /** Shows the tab for what has just been selected. It goes by itself, back to the tab before. */
  openTab(id: string): void {
    this.tab = id
    this.renderTabs()
    this.render()
  }
  /** Has the contextual tabs, and what they offer, follow what is selected. */
  followSelection(): void {
    const tabs = this.visibleTabs()
    if (this.summary(tabs) === this.shown) return
    const ids = tabs.map(({ id }) => id)
    const { active } = this
    while (this.isContextual(this.active) && !ids.includes(this.active)) {
      this.active = this.before.get(this.active) ?? 'home'
    }
    this.renderTabs()
    if (this.active !== active || this.isContextual(active)) this.render()
  }
  /** Puts the keyboard on the active tab. */
  focusTabs(): void {
    this.strip.focus()
  }
  /** Puts the keyboard on the first command. */
  focusCommands(): void {
    if (this.collapsed && !this.floating) this.showFloating()
    firstControl(byId('ribbon'))?.focus()
  }

  // ---- the commands of the active tab ----

  /** Draws the active tab's commands again. */
  render(): void {
    const tabs = this.visibleTabs()
    const tab = tabs.find(({ id }) => id === this.tab) ?? tabs[0] ?? this.tabs[0]!
    this.band = this.bandOf(tab)
    const band = byId('ribbon')
    band.replaceChildren(...this.band.groups.flatMap(({ element, folded }) => [element, folded]))
    band.scrollLeft = 0
    this.fit()
  }
  /** The groups of a tab as drawn; those that depend on what is selected are drawn again. */
  private bandOf(tab: RibbonTab): Band {
    const { groups } = tab
    if (typeof groups === 'function') return drawBand(this, groups(this.app))
    const known = this.bands.get(tab)
    for (const update of known?.updates ?? []) update()
    const band = known ?? drawBand(this, groups)
    this.bands.set(tab, band)
    return band
  }
  /** Gives the groups the looks with which they fit into the window. */
  fit(): void {
    const band = byId('ribbon')
    const { paddingLeft, paddingRight } = getComputedStyle(band)
    const room = band.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
    if (room <= 0) return
    if (room !== this.room) this.closePop()
    this.room = room
    fitBand(this.band, room)
  }
  private measureAgain(): void {
    for (const tab of this.tabs) this.bands.get(tab)?.widths.clear()
    this.band.widths.clear()
    this.fit()
  }
  /** Brings everything drawn up to date with the active cell and the window. */
  update(): void {
    this.followSelection()
    for (const update of this.band.updates) update()
    for (const update of this.pop?.updates ?? []) update()
  }
  /** The element that stands for a command on the ribbon; for one without room the button of its group. */
  findCmd(id: string): HTMLElement | null {
    const places = [this.pop?.element, byId('ribbon')].filter(place => place !== undefined)
    for (const place of places) {
      const found = findMarked('command', id, place) ?? findMarked('check', id, place)
      if (found?.offsetParent) return found.closest<HTMLElement>('.ribbonCheck') ?? found
    }
    const group = this.band.groups.find(({ group, folded }) => !folded.hidden && hasCmd(group.items, id))
    return group?.folded.querySelector('button') ?? null
  }

  // ---- groups without room ----

  /** Opens a group below its button, or closes it when it is open. Who presses the button with a key goes on there. */
  openPop(group: RibbonGroup, anchor: HTMLElement): void {
    const isOpen = this.pop?.group === group
    this.closePop()
    if (isOpen) return
    this.pop = showPopup(this, group, anchor)
    if (anchor.matches(':focus')) firstControl(this.pop.element)?.focus()
  }
  closePop(): void {
    this.pop?.close()
    this.pop = null
  }

  // ---- collapsing ----

  setCollapsed(collapsed: boolean): void {
    this.collapsed = collapsed
    byId('ribbon').classList.toggle('collapsed', collapsed && !this.floating)
    this.renderTabs()
    if (!collapsed) this.render()
    this.app.grid.invalidate()
  }
  /** Hides or shows the commands, now and in later windows. */
  toggleCollapsed(): void {
    this.hideFloating()
    this.setCollapsed(!this.collapsed)
    this.app.options.ribbonCollapsed = this.collapsed
    void this.app.saveSettings()
    if (this.collapsed) showHint('The buttons are hidden. Double-click a tab or press Ctrl+F1 to show them again.')
    else endHint()
  }
  /** Shows the commands of the collapsed ribbon over the sheet. */
  showFloating(): void {
    const { classList } = byId('ribbon')
    classList.remove('collapsed')
    classList.add('floating')
    this.floating = true
    this.render()
    this.stopFloating ??= onPressOutside(
      () => [byId('ribbon'), byId('ribbonTabs'), this.pop?.element ?? null],
      () => this.hideFloating(),
    )
  }
  hideFloating(): void {
    if (!this.floating) return
    const { classList } = byId('ribbon')
    classList.remove('floating')
    classList.add('collapsed')
    this.floating = false
    this.stopFloating?.()
    this.stopFloating = null
  }
  /** Closes what of the ribbon lies over the sheet, the upper part first; true when there was something. */
  closeOver(): boolean {
    const { pop, floating } = this
    if (!pop && !floating) return false
    const isInside = pop?.element.contains(document.activeElement)
    if (pop) this.closePop()
    else this.hideFloating()
    const next = isInside ? pop?.anchor : this.app.grid.canvas
    next?.focus()
    return true
  }
}
