// What stands on the ribbon, as data: tabs of groups of items. Items only name commands and menus.
import type { App } from '../../app.ts'

export interface RibbonItem {
  /**
   * "big", "small" and "icon" are buttons, "check" a check box, "select" a box to type or pick in, "col" and
   * "row" hold other items. Every other kind is a control of its own.
   */
  t: string
  /** Command of a button or check box. */
  cmd?: string
  /** Menu of a button, or of its arrow. */
  menu?: string
  /** The button runs its command, an arrow beside it opens the menu. */
  split?: boolean
  /** An arrow says that something opens. */
  drop?: boolean
  /** Shown instead of the command's own. */
  label?: string
  icon?: string
  /** First line of the tooltip instead of the label. */
  title?: string
  /** The icon's bar shows the colour that the button applies. */
  swatch?: boolean
  /** Colour of that bar for buttons with one colour. */
  swatchColor?: string
  /** Pixels. */
  w?: number
  kind?: 'font' | 'size' | 'numfmt'
  items?: readonly RibbonItem[]
}

export interface RibbonGroup {
  label: string
  /** Command of the small button beside the label. */
  launch?: string
  items: readonly RibbonItem[]
}

export interface RibbonTab {
  id: string
  label: string
  /** The label at the moment. */
  labelFn?: (app: App) => string
  /** Shown only while something is selected that it is about. */
  ctx?: boolean
  /** It is about what lies over the cells. */
  drawing?: boolean
  hidden?: (app: App) => boolean
  /** Made by the user. */
  custom?: boolean
  groups: readonly RibbonGroup[] | ((app: App) => readonly RibbonGroup[])
}

type Extra = Partial<RibbonItem>
const button =
  (t: 'big' | 'small' | 'icon') =>
  (cmd: string, extra: Extra = {}): RibbonItem => ({ t, cmd, ...extra })

export const big = button('big')
export const small = button('small')
export const iconOnly = button('icon')
export const check = (cmd: string): RibbonItem => ({ t: 'check', cmd })
export const column = (...items: RibbonItem[]): RibbonItem => ({ t: 'col', items })
export const row = (...items: RibbonItem[]): RibbonItem => ({ t: 'row', items })

/** A button that runs its command, with a menu beside it. */
export const split = (menu: string): Extra => ({ menu, split: true, drop: true })
/** A button that only opens a menu. */
export const opens = (menu: string): Extra => ({ menu, drop: true })
