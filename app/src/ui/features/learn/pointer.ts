// The animated pointer that shows a step by doing it. Its operations are what one would tell a person: click that cell,
// press this button, type that. Each waits until what it needs is there.
import { type Box, centreOf, type Point } from '../../../engine/drawing/shape/boxes.ts'
import type { Anchor } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { $, byId, openMenus } from '../../widgets/index.ts'
import { findMarked, marked } from '../../widgets/marks.ts'
import type { Hand } from './hand.ts'
import {
  boxOf,
  buttonIn,
  cellsOnPage,
  choiceNamed,
  fieldIn,
  onPage,
  type Place,
  type Target,
  topDialog,
} from './targets.ts'

/** Milliseconds at speed 1. */
const GLIDE = 650
const TAP = 180
const REST = 300
const TYPING = 90
/** How long to wait for a dialog, a pane or a result, at any speed. */
const PATIENCE = 8000
const LOOK_AGAIN = 20

/** Places on the way of a straight drag. */
const STEPS = 12
const between = (from: Point, to: Point): Point[] =>
  Array.from({ length: STEPS }, (_, i) => {
    const part = (i + 1) / STEPS
    return { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }
  })

/** Ends a demonstration early. */
export class Abandoned extends Error {}

export interface PointerOptions {
  app: App
  /** The drawing that moves over the page. */
  image: HTMLElement
  hand: Hand
  /** Divides all times. */
  speed?: number
}

/** Resolves after some milliseconds. */
export const sleep = (ms: number): Promise<void> => new Promise(resolve => setTimeout(resolve, ms))

export class Pointer {
  readonly app: App
  private readonly image: HTMLElement
  private readonly hand: Hand
  private readonly speed: number
  private at: Point | null = null
  private isStopped = false
  private isPressing = false
  private holdsCtrl = false

  constructor({ app, image, hand, speed = 1 }: PointerOptions) {
    this.app = app
    this.image = image
    this.hand = hand
    this.speed = speed
  }

  /** Ends the demonstration: the hand lets go at once, and nothing more is done. */
  stop(): void {
    this.isStopped = true
    if (this.isPressing) this.release()
    if (this.holdsCtrl) this.holdCtrl(false)
  }

  async pause(ms: number): Promise<void> {
    await sleep(ms / this.speed)
    if (this.isStopped) throw new Abandoned()
  }
  /** What an operation finds, once it finds something. */
  async until<T>(find: () => T | null | undefined | false, what = 'what comes next'): Promise<T> {
    for (const end = performance.now() + PATIENCE; performance.now() < end; ) {
      const found = find()
      if (found) return found
      await sleep(LOOK_AGAIN)
      if (this.isStopped) throw new Abandoned()
    }
    throw new Error(`The demonstration misses ${what}.`)
  }

  /** The place of a target that has come to rest. */
  private async placeOf(target: Target): Promise<Place> {
    let before = ''
    return this.until(() => {
      const place = target(this.app)
      const now = JSON.stringify(place)
      const rests = now === before
      before = now
      return rests && place
    }, 'what it points at')
  }

  // ---- the mouse ----

  /** Glides to a place; on its first way it enters from the lower left. */
  async glide({ x, y }: Point): Promise<void> {
    const { image } = this
    if (!this.at) {
      Object.assign(image.style, { transition: 'none', translate: `${x - 140}px ${y + 90}px` })
      image.hidden = false
      image.getBoundingClientRect()
    }
    Object.assign(image.style, {
      transition: `translate ${GLIDE / this.speed}ms ease-in-out`,
      translate: `${x}px ${y}px`,
    })
    this.at = { x, y }
    await this.pause(GLIDE + 60)
    await this.hand.moveTo(x, y)
  }
  private async press(button: 0 | 2 = 0): Promise<void> {
    this.image.classList.add('taps')
    this.isPressing = true
    await this.hand.press(button)
    await this.pause(TAP)
    this.image.classList.remove('taps')
  }
  private release(): unknown {
    this.isPressing = false
    return this.hand.release()
  }
  private holdCtrl(isHeld: boolean): unknown {
    this.holdsCtrl = isHeld
    return this.hand.holdCtrl(isHeld)
  }
  async clickAt(at: Point, button: 0 | 2 = 0): Promise<void> {
    await this.glide(at)
    await this.press(button)
    await this.release()
    await this.pause(REST)
  }
  /** Drags through some places, the first being where the button is pressed. */
  async drag(path: readonly Point[], ms = 900): Promise<void> {
    await this.glide(path[0]!)
    await this.press()
    // Few places are far apart: what is dragged follows on the way.
    const way = path.length > STEPS ? path.slice(1) : path.slice(1).flatMap((to, i) => between(path[i]!, to))
    for (const { x, y } of way) {
      Object.assign(this.image.style, { transition: 'none', translate: `${x}px ${y}px` })
      await this.hand.moveTo(x, y)
      await this.pause(ms / way.length)
    }
    this.at = way.at(-1) ?? this.at
    await this.release()
    await this.pause(REST)
  }

  /** Clicks an element near its left end, where words and boxes begin. */
  async click(element: Element): Promise<void> {
    element.scrollIntoView({ block: 'nearest' })
    const { x, y, w, h } = await this.placeOf(() => boxOf(element))
    await this.clickAt({ x: x + Math.min(w / 2, 60), y: y + h / 2 })
  }
  /** Clicks the middle of what a lesson points at. */
  async clickOn(target: Target, { ctrl = false, button = 0 }: { ctrl?: boolean; button?: 0 | 2 } = {}): Promise<void> {
    // What is scrolled away has no place yet.
    await this.until(() => {
      target.element?.()?.scrollIntoView({ block: 'nearest' })
      return target(this.app)
    }, 'what it clicks')
    const place = await this.placeOf(target)
    if (ctrl) await this.holdCtrl(true)
    await this.clickAt(centreOf(place), button)
    if (ctrl) await this.holdCtrl(false)
  }
  /** Goes to what a lesson points at, and does nothing there. */
  async pointAt(target: Target): Promise<void> {
    const place = await this.placeOf(target)
    await this.glide(centreOf(place))
    await this.pause(REST)
  }

  // ---- cells ----

  cell(address: string): Box {
    return cellsOnPage(this.app, address)
  }
  /** Where a chart or an object lies on the page. */
  drawn(record: { anchor: Anchor; w: number; h: number } | undefined): Box {
    return onPage(this.app, record ? this.app.grid.chartRect(record) : { x: 0, y: 0, w: 0, h: 0 })
  }
  /** Scrolls down by rows, one after the other. */
  async scroll(rows: number): Promise<void> {
    const { grid } = this.app
    await this.glide(centreOf(this.cell('B6')))
    for (let i = 0; i < rows; i++) {
      grid.step('row', 1)
      await this.pause(45)
    }
    await this.pause(REST)
  }
  /** Gives up what is being typed: a click would put the cell into a formula. */
  private endTyping(): void {
    if (this.app.editor.active) this.app.editor.cancel()
  }
  async clickCell(address: string): Promise<void> {
    this.endTyping()
    await this.clickAt(centreOf(this.cell(address)))
  }
  /** Selects cells from one corner to the other. */
  async select(from: string, to: string): Promise<void> {
    this.endTyping()
    await this.drag([centreOf(this.cell(from)), centreOf(this.cell(to))])
  }
  /** Types a text where the keyboard is, and with `enter` ends it so. */
  async type(text: string, { enter = false } = {}): Promise<void> {
    for (const character of text) {
      await this.hand.type(character)
      await this.pause(TYPING)
    }
    await this.pause(REST)
    if (enter) await this.key('Enter')
  }
  async key(name: string): Promise<void> {
    await this.hand.key(name)
    await this.pause(REST)
  }

  // ---- the ribbon and menus ----

  async tab(id: string): Promise<void> {
    const { ribbon } = this.app
    if (ribbon.tab !== id || (ribbon.collapsed && !ribbon.floating))
      await this.click(await this.until(() => findMarked('tab', id, byId('ribbonTabs')), `the tab ${id}`))
  }
  /** Clicks a command on a tab of the ribbon, first opening its group when that has no room. */
  async command(tab: string, id: string): Promise<void> {
    const { ribbon } = this.app
    await this.tab(tab)
    const isOwn = (found: Element): boolean =>
      found.matches(marked('command', id)) || $(`${marked('command', id)}, ${marked('check', id)}`, found) !== null
    const first = await this.until(() => ribbon.findCmd(id), `the command ${id}`)
    if (!isOwn(first)) await this.click(first)
    await this.click(
      await this.until(() => [ribbon.findCmd(id)].find(found => found && isOwn(found)), `the command ${id}`),
    )
  }
  /** Picks an entry of the open menu or gallery by its name, or by how that begins. */
  async pick(name: string): Promise<void> {
    const choice = await this.until(() => choiceNamed(name), `"${name}" in a menu`)
    await this.click(choice)
  }

  // ---- dialogs and panes ----

  /** Clicks a button by its words: in the dialog on top, or inside something else. */
  async button(text: string, root: () => ParentNode | null = topDialog): Promise<void> {
    await this.click(await this.until(() => buttonIn(root(), text), `the button "${text}"`))
  }
  /** Types into a field of the dialog on top, in place of what it holds. */
  async fill(label: string, text: string, root: () => ParentNode | null = topDialog): Promise<void> {
    const field = await this.until(() => fieldIn(root(), label), `the field "${label}"`)
    await this.click(field)
    if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) field.select()
    await this.type(text)
  }
  /** Gives a field of the dialog on top some cells: selected on the sheet, or typed when the dialog covers them. */
  async fillIn(label: string, from: string, to: string): Promise<void> {
    const { canvas } = this.app.grid
    const isFree = [from, to].every(address => {
      const { x, y } = centreOf(this.cell(address))
      return document.elementFromPoint(x, y) === canvas
    })
    if (!isFree) {
      await this.fill(label, `${from}:${to}`)
      return
    }
    await this.click(await this.until(() => fieldIn(topDialog(), label), `the field "${label}"`))
    await this.select(from, to)
  }
  /** Clicks a check box of the open menu, or else of the dialog on top. */
  async tick(label: string): Promise<void> {
    const root = (): ParentNode | null => openMenus[0] ?? topDialog()
    await this.click(await this.until(() => fieldIn(root(), label), `the check box "${label}"`))
  }
  /** Chooses from a list of the dialog on top. */
  async choose(label: string, text: string): Promise<void> {
    const field = await this.until(() => fieldIn(topDialog(), label), `the list "${label}"`)
    if (!(field instanceof HTMLSelectElement)) return
    const option = [...field.options].find(own => own.text.startsWith(text))
    const { x, y, w, h } = await this.placeOf(() => boxOf(field))
    await this.glide({ x: x + w / 2, y: y + h / 2 })
    if (option) field.value = option.value
    field.dispatchEvent(new Event('change', { bubbles: true }))
    await this.pause(REST)
  }
}
