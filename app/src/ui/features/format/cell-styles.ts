// Cell styles by name: applying them, the workbook's own ones, and taking over those of another workbook.

import { isSameName } from '../../../engine/core/index.ts'
import { counted, messageOf } from '../../../engine/core/texts.ts'
import { NORMAL } from '../../../engine/styles/cell-styles.ts'
import type { Style } from '../../../engine/types.ts'
import type { NamedStyle } from '../../../engine/workbook/records.ts'
import { usualStyle } from '../../../engine/workbook/sheets.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'

const NO_STYLES =
  'That workbook has no cell styles of its own to merge. Only styles made with New Cell Style are copied; the built-in styles are already here.'
/** Colours remembered. */
const MOST_COLORS = 10
/** Names listed in a question. */
const MOST_NAMES = 5

const stylesOf = ({ props }: App['wb']): NamedStyle[] => [...(props.customStyles ?? [])]

const sameName = (a: NamedStyle, b: NamedStyle): boolean => isSameName(a.name, b.name)

function question(clashes: readonly NamedStyle[]): string {
  const count = clashes.length === 1 ? 'a style' : `${clashes.length} styles`
  const listed = clashes.slice(0, MOST_NAMES).map(({ name }) => name)
  const names = listed.join(', ') + (clashes.length > MOST_NAMES ? ', ...' : '')
  return `This workbook already has ${count} with the same name as the workbook you're merging from (${names}).\n\nDo you want to merge styles that have the same names?`
}

const state: { recentColors: readonly string[] } = { recentColors: [] }

const operations = {
  ...state,

  /** Gives the selection a named look; "Normal" takes the usual formats off. */
  applyCellStyle(this: App, style: Style, name: string): void {
    this.applyStyle(name === 'Normal' ? { ...NORMAL, ...usualStyle(this.wb) } : style, 'Cell Style')
  },
  /** The workbook's own cell styles, in the order in which they were added. */
  customStyles(this: App): [name: string, style: Style][] {
    return stylesOf(this.wb).map(({ name, style }) => [name, style])
  },
  /** Adds a named style, or puts it in the place of the one with exactly this name. */
  addCustomStyle(this: App, name: string, style: Style): void {
    const others = stylesOf(this.wb).filter(own => own.name !== name)
    this.wb.props.customStyles = [...others, { name, style }]
    this.markDirty()
  },
  /** Asks for a workbook and takes its own cell styles over. */
  async mergeStyles(this: App): Promise<void> {
    const { dialogs } = this
    const file = await this.api.openDialog({ title: 'Merge Styles From' })
    if (!file) return
    if ('error' in file) {
      void dialogs.alert(file.error)
      return
    }
    let theirs: NamedStyle[]
    try {
      theirs = stylesOf(await this.workbookFromFile(file))
    } catch (failure) {
      if (failure instanceof Error && 'code' in failure && failure.code === 'cancel') return
      const reason = messageOf(failure)
      void dialogs.alert(`Quintabel can't read the styles in that workbook.\n\n${reason}`)
      return
    }
    if (theirs.length === 0) {
      void dialogs.alert(NO_STYLES)
      return
    }
    const own = stylesOf(this.wb)
    const clashes = theirs.filter(style =>
      own.some(each => sameName(each, style) && JSON.stringify(each.style) !== JSON.stringify(style.style)),
    )
    const answer =
      clashes.length > 0 ? await dialogs.choice(question(clashes), ['Yes', 'No', 'Cancel'], 'Merge Styles') : 'No'
    if (answer === null || answer === 'Cancel') return
    let added = 0
    const done = this.act('Merge Styles', WORKBOOK, () => {
      const merged = stylesOf(this.wb)
      for (const style of theirs) {
        const at = merged.findIndex(each => sameName(each, style))
        if (at < 0) {
          merged.push(style)
          added++
        } else if (answer === 'Yes') merged[at] = { name: merged[at]!.name, style: style.style }
      }
      this.wb.props.customStyles = merged
      return true
    })
    if (!done) return
    const news = added > 0 ? ` (${added} new)` : ''
    toast(`Merged ${counted(theirs.length, 'style')}${news}. They're under Home > Cell Styles > Custom.`)
  },
  /** Puts a colour first in the palettes' list of recent ones. */
  rememberColor(this: App, color: string | null): void {
    if (color) this.recentColors = [color, ...this.recentColors.filter(own => own !== color)].slice(0, MOST_COLORS)
  },
}
type CellStyles = typeof operations
declare module '../../app.ts' {
  interface App extends CellStyles {}
}

export function installCellStyles(app: typeof App): void {
  extend(app, operations)
}
