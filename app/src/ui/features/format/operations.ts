// The formatting commands of buttons and keys: number formats, sizes, alignment, indents and turned text.
// Those that turn something on or off look at the active cell and give every selected cell the same.
import { isFromRight } from '../../../engine/core/direction.ts'
import { adjustDecimals } from '../../../engine/format/index.ts'
import type { Style, StylePatch } from '../../../engine/types.ts'
import { changeWords } from '../../../engine/workbook/style.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { DEFAULT_SIZE, SIZES } from '../../sheet/grid/fonts.ts'
import { roundedToFit } from '../../sheet/grid/text-layout.ts'
import type { StyleChange } from './formats.ts'

const MOST_INDENT = 250

/** A change that depends on a cell's format alone, worked out once for each format. */
function byStyle(patchOf: (style: Style) => StylePatch): Exclude<StyleChange, StylePatch> {
  const known = new Map<Style, StylePatch>()
  return style => {
    let patch = known.get(style)
    if (!patch) {
      patch = patchOf(style)
      known.set(style, patch)
    }
    return patch
  }
}

/** The next font size up or down; beyond the usual ones in steps of their own. */
function nextSize(size: number, direction: 1 | -1): number {
  if (direction > 0) return SIZES.find(step => step > size) ?? size + 10
  return SIZES.findLast(step => step < size) ?? Math.max(1, size - 1)
}

function indented({ indent = 0, hAlign }: Style, by: 1 | -1, side: 'left' | 'right'): StylePatch {
  const now = Math.min(MOST_INDENT, Math.max(0, indent + by))
  const align = hAlign === 'center' ? side : (hAlign ?? (by > 0 ? side : null))
  return { indent: now || null, hAlign: align }
}

const operations = {
  /** Makes the selected texts a step larger or smaller, each from its own size. */
  fontSizeStep(this: App, direction: 1 | -1): void {
    const larger = ({ size }: Style): StylePatch => ({ size: nextSize(size ?? DEFAULT_SIZE, direction) })
    const change = byStyle(style => ({
      ...larger(style),
      ...(style.words && { words: changeWords(style.words, larger) }),
    }))
    this.applyStyle(change, direction > 0 ? 'Increase Font Size' : 'Decrease Font Size')
  },
  applyNumFmt(this: App, code: string): void {
    this.applyStyle({ numFmt: code === 'General' ? null : code }, 'Number Format')
  },
  /** Shows a decimal place more or fewer. */
  stepDecimals(this: App, by: 1 | -1): void {
    const { sheet, sel } = this
    const { r, c } = sel.active
    const style = this.activeStyle()
    const value = sheet.getValue(r, c)
    const width = (text: string): number => this.grid.textWidth(text, this.cssFont(style))
    // People count from the decimals that they see.
    const isShortened = typeof value === 'number' && !sheet.mergeAt(r, c)
    const shown = isShortened ? roundedToFit(value, sheet.ownColWidth(c), width) : value
    const code = adjustDecimals(style.numFmt ?? 'General', by, shown)
    this.applyStyle({ numFmt: code }, by > 0 ? 'Increase Decimal' : 'Decrease Decimal')
  },
  /** Aligns the selection, or gives up the alignment that the active cell has already. */
  setAlign(this: App, align: 'left' | 'center' | 'right'): void {
    this.applyStyle({ hAlign: this.activeStyle().hAlign === align ? null : align }, 'Align')
  },
  setVAlign(this: App, align: 'top' | 'middle' | 'bottom'): void {
    this.applyStyle({ vAlign: align === 'bottom' ? null : align }, 'Align')
  },
  stepIndent(this: App, by: 1 | -1): void {
    const { sheet } = this
    const fromLeft = byStyle(style => indented(style, by, 'left'))
    const fromRight = byStyle(style => indented(style, by, 'right'))
    const change: typeof fromLeft = (style, r, c, range) => {
      const value = r < 0 || c < 0 ? null : sheet.getValue(r, c)
      return (typeof value === 'string' && isFromRight(value) ? fromRight : fromLeft)(style, r, c, range)
    }
    this.applyStyle(change, by > 0 ? 'Increase Indent' : 'Decrease Indent')
  },
  toggleWrap(this: App): void {
    this.applyStyle({ wrap: this.activeStyle().wrap ? null : true }, 'Wrap Text')
  },
  /** Turns texts by degrees, counterclockwise; 255 writes their letters one below the other. */
  setRotation(this: App, degrees: number): void {
    this.applyStyle({ rotate: degrees || null }, 'Orientation')
  },
}
type FormatCommands = typeof operations
declare module '../../app.ts' {
  interface App extends FormatCommands {}
}

export function installFormatCommands(app: typeof App): void {
  extend(app, operations)
}
