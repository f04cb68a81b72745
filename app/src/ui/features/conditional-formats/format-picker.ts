// The dialog for the format that a rule gives to cells.
import type { RuleStyle } from '../../../engine/workbook/records.ts'
import { extend } from '../../compose.ts'
import { chk, colorField, Dialogs, field, fields, group, side, stack } from '../../widgets/dialogs.ts'

interface OptionalColor {
  row: HTMLElement
  readonly value: string | undefined
}

/** A colour with a box to do without one; who picks a colour wants it. */
function optionalColor(label: string, color: string | undefined, usual: string, without: string): OptionalColor {
  const [box, isWithout] = chk(without, color === undefined)
  const picker = colorField(color ?? usual, null, () => {
    isWithout.checked = false
  })
  return {
    row: fields(field(label, picker.element, box)),
    get value() {
      return isWithout.checked ? undefined : (picker.value ?? undefined)
    },
  }
}

const operations = {
  /** Edits the format of a rule; `done` gets the new one after OK. */
  async cfFormatPicker(this: Dialogs, style: RuleStyle, done: (style: RuleStyle) => void): Promise<void> {
    const [bold, isBold] = chk('Bold', style.bold)
    const [italic, isItalic] = chk('Italic', style.italic)
    const [strike, isStruck] = chk('Strikethrough', style.strike)
    const color = optionalColor('Color:', style.color, '#000000', 'Automatic font color')
    const fill = optionalColor('Background:', style.fill, '#ffffff', 'No fill')
    const body = stack(group('Font', side(bold, italic, strike), color.row), group('Fill', fill.row))
    if (!(await this.form('Format Cells', body))) return
    const { bold: _, italic: __, strike: ___, color: ____, fill: _____, ...others } = style
    done({
      ...others,
      ...(isBold.checked && { bold: true }),
      ...(isItalic.checked && { italic: true }),
      ...(isStruck.checked && { strike: true }),
      ...(color.value && { color: color.value }),
      ...(fill.value && { fill: fill.value }),
    })
  },
}
type FormatPicker = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends FormatPicker {}
}

export function installFormatPicker(): void {
  extend(Dialogs, operations)
}
