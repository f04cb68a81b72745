// Another theme for the workbook: one step changes every colour and font that came from the old one.
import { changeTheme } from '../../../engine/files/retheme.ts'
import { type ColorSet, type FontSet, sameTheme, type Theme } from '../../../engine/styles/themes.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'

const isSame = (a: Theme, b: Theme): boolean =>
  sameTheme(a, b) && a.name === b.name && (a.effects ?? 'Office') === (b.effects ?? 'Office')

/** A theme of which only a part is another one keeps its name, unless that would be a built-in one's. */
const nameWith = (theme: Theme, set: string): string =>
  theme.name === 'Office' && set !== 'Office' ? 'Custom' : theme.name

/** Makes a theme the workbook's; true unless that was refused. */
function apply(app: App, next: Theme, label: string): boolean {
  const { wb } = app
  if (isSame(wb.theme, next)) return true
  const isDone = app.act(label, WORKBOOK, () => {
    changeTheme(wb, next)
    // Rows are measured in the new fonts.
    app.applyThemeToUI(true)
  })
  return isDone === true
}

const operations = {
  /** Makes a theme the workbook's, with all that looks like the old one. */
  async setTheme(this: App, next: Theme, label = 'Theme'): Promise<void> {
    apply(this, next, label)
  },
  async applyThemePreset(this: App, { name, colorName, fontName, colors, fonts }: Theme): Promise<void> {
    if (apply(this, { name, colorName, fontName, colors, fonts }, 'Theme')) toast(`Theme: ${name}`)
  },
  async applyColorSet(this: App, { name, colors }: ColorSet): Promise<void> {
    const theme = this.theme()
    const next = { ...theme, name: nameWith(theme, name), colorName: name, colors }
    if (apply(this, next, 'Theme Colors')) toast(`Theme colors: ${name}`)
  },
  async applyFontSet(this: App, { name, major, minor }: FontSet): Promise<void> {
    const theme = this.theme()
    const next = { ...theme, name: nameWith(theme, name), fontName: name, fonts: { major, minor } }
    if (apply(this, next, 'Theme Fonts')) toast(`Theme fonts: ${name}`)
  },
}
type ApplyingThemes = typeof operations
declare module '../../app.ts' {
  interface App extends ApplyingThemes {}
}

export function installApplyingThemes(app: typeof App): void {
  extend(app, operations)
}
