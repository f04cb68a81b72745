// The workbook's theme as the window shows it: in colour palettes, cell styles and the font of plain cells.
import { themedStyle } from '../../../engine/styles/cell-styles.ts'
import { effectsByName, paletteRow, type Theme } from '../../../engine/styles/themes.ts'
import type { Style } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { setDefaultFont } from '../../sheet/grid/index.ts'
import { setPaletteTheme } from '../../widgets/palette.ts'
import { setShapeFont, setThemeEffects } from '../drawing/index.ts'

/** The theme that the window shows now. */
let shown: Theme | null = null

const operations = {
  theme(this: App): Theme {
    return this.wb.theme
  },
  /** A format of the default theme in the colours and fonts of the workbook's. */
  themedPreset(this: App, style: Style): Style {
    return themedStyle(style, this.theme())
  },
  /**
   * Gives palettes, the grid and shapes the workbook's theme, unless they have it; `force`
   * after it was changed in place.
   */
  applyThemeToUI(this: App, force = false): void {
    const theme = this.theme()
    if (theme === shown && !force) return
    shown = theme
    setPaletteTheme(paletteRow(theme))
    setDefaultFont(theme.fonts.minor)
    setThemeEffects(effectsByName(theme.effects).fx)
    setShapeFont(theme.fonts.minor)
    this.grid.invalidate()
  },
}
type CurrentTheme = typeof operations
declare module '../../app.ts' {
  interface App extends CurrentTheme {}
}

export function installCurrentTheme(app: typeof App): void {
  extend(app, operations)
}
