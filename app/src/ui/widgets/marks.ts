// Fixed marks on what a person points at, so that lessons, tests and other features find it whatever it
// looks like and wherever it stands. This is the one list of them.
import { $, type Attributes } from './index.ts'

const MARKS = {
  /** Buttons that run a command, by its id. */
  command: 'data-command',
  /** Check boxes that run a command, by its id. */
  check: 'data-check',
  /** Boxes of the ribbon to type or pick in, by what they set. */
  select: 'data-select',
  /** Buttons whose icon shows the colour that a command applies, by its id. */
  swatch: 'data-swatch',
  /** Tabs of the ribbon, by their id. */
  tab: 'data-tab',
  /** Sheet tabs, by the sheet's name. */
  sheet: 'data-sheet',
  /** Panes beside the grid, by their id. */
  pane: 'data-pane',
  /** Message bars, by their id. */
  bar: 'data-bar',
} as const

export type Mark = keyof typeof MARKS

/** The attribute that marks a new element. */
export const mark = (kind: Mark, name: string): Attributes => ({ [MARKS[kind]]: name })

/** Marks an element that stands already. */
export const setMark = (element: Element, kind: Mark, name: string): void => element.setAttribute(MARKS[kind], name)

/** What an element, or the nearest one around it, is marked as; null when it carries no such mark. */
export const markOf = (element: Element, kind: Mark): string | null =>
  element.closest(`[${MARKS[kind]}]`)?.getAttribute(MARKS[kind]) ?? null

/** The selector of a mark; of all marks of a kind without a name. */
export const marked = (kind: Mark, name?: string): string =>
  name === undefined ? `[${MARKS[kind]}]` : `[${MARKS[kind]}="${CSS.escape(name)}"]`

/** The first marked element on the page, or inside another one. */
export const findMarked = (kind: Mark, name: string, root: ParentNode = document): HTMLElement | null =>
  $(marked(kind, name), root)
