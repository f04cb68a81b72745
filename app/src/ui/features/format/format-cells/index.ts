// The Format Cells dialog. Its panes start from the active cell; OK applies to the whole selection what was
// changed, and leaves everything else of every cell as it is.
import type { Style, StylePatch } from '../../../../engine/types.ts'
import { internStyle } from '../../../../engine/workbook/style.ts'
import type { App } from '../../../app.ts'
import { extend } from '../../../compose.ts'
import { chk, Dialogs, remark, stack, tabs } from '../../../widgets/dialogs.ts'
import { mergedHere } from '../merge.ts'
import { alignmentPane } from './alignment.ts'
import { borderPane } from './border.ts'
import { fillPane } from './fill.ts'
import { installFillEffects } from './fill-effects.ts'
import { fontPane } from './font.ts'
import { numberPane } from './number.ts'
import type { Pane, Start } from './start.ts'

const PROTECTION_NOTE =
  'Locking cells or hiding formulas has no effect until you protect the worksheet (Review tab, Protect group, Protect Sheet button).'

function protectionPane({ app, style }: Start): Pane {
  const disabled = app.sheet.protection !== null
  const [locked, isLocked] = chk('Locked', style.locked !== false, { disabled })
  const [hidden, isHidden] = chk('Hidden', style.hidden, { disabled })
  return {
    element: stack(locked, hidden, remark(PROTECTION_NOTE)),
    collect: () => ({ locked: isLocked.checked ? undefined : false, hidden: isHidden.checked || undefined }),
  }
}

/** What of a patch differs from a style. Equal formatting is always one shared record. */
function changesOf(patch: StylePatch, style: Style): StylePatch {
  const own: StylePatch = style
  const isChanged = (property: keyof StylePatch): boolean =>
    internStyle({ [property]: patch[property] }) !== internStyle({ [property]: own[property] })
  const properties = (Object.keys(patch) as (keyof StylePatch)[]).filter(isChanged)
  return Object.fromEntries(properties.map(property => [property, patch[property]]))
}

async function mergeAs(app: App, isWanted: boolean): Promise<void> {
  if (isWanted !== (mergedHere(app) !== undefined)) await app.merge(isWanted ? 'cells' : 'unmerge')
}

const PANES = ['number', 'alignment', 'font', 'border', 'fill', 'protection'] as const
export type FormatPane = (typeof PANES)[number]

const operations = {
  /** Shows the formatting of the selection, at one of the panes. */
  async formatCells(this: Dialogs, first: FormatPane = 'number'): Promise<void> {
    const { app } = this
    const { r, c } = app.sel.active
    const start: Start = { app, style: app.activeStyle(), value: app.sheet.getValue(r, c) }
    const number = numberPane(start)
    const alignment = alignmentPane(start)
    const font = fontPane(start)
    const border = borderPane(start)
    const fill = fillPane(start)
    const protection = protectionPane(start)
    const panes = [
      ['Number', number.element],
      ['Alignment', alignment.element],
      ['Font', font.element],
      ['Border', border.element],
      ['Fill', fill.element],
      ['Protection', protection.element],
    ] as const
    const body = tabs(panes, panes[PANES.indexOf(first)]?.[0])
    body.classList.add('formatCells')
    if (!(await this.form('Format Cells', body))) return

    const patches = [number, alignment, font, fill, protection].map(pane => pane.collect())
    const changes = changesOf(Object.assign({}, ...patches), start.style)
    if (Object.keys(changes).length > 0) app.applyStyle(changes, 'Format Cells')
    const borders = border.change()
    if (borders) app.applyStyle(borders, 'Borders')
    await mergeAs(app, alignment.merge)
  },
}
type FormatCells = typeof operations
declare module '../../../widgets/dialogs.ts' {
  interface Dialogs extends FormatCells {}
}

export function installFormatCells(): void {
  extend(Dialogs, operations)
  installFillEffects()
}
