// The pane for fonts.
import { FONTS, SIZES } from '../../../sheet/grid/fonts.ts'
import { chk, colorField, field, fields, group, inp, listBox, sel, side, stack } from '../../../widgets/dialogs.ts'
import { $$, el } from '../../../widgets/index.ts'
import type { Pane, Start } from './start.ts'

const LOOKS = ['Regular', 'Italic', 'Bold', 'Bold Italic']
const UNDERLINES = [
  ['', 'None'],
  ['single', 'Single'],
  ['double', 'Double'],
  ['singleAccounting', 'Single Accounting'],
  ['doubleAccounting', 'Double Accounting'],
] as const

/** Points of texts whose format names no size. */
const USUAL_SIZE = 11
/** Pixels; larger texts are shown so. */
const LARGEST_PREVIEW = 36

export function fontPane({ app, style }: Start): Pane {
  const usualFont = app.themeBodyFont()
  const usualSize = style.size ?? USUAL_SIZE
  const font = inp(style.font ?? usualFont)
  const fonts = listBox(FONTS, font.value, 7, { 'aria-label': 'Fonts' })
  for (const option of $$<HTMLOptionElement>('option', fonts)) option.style.fontFamily = `"${option.value}"`
  fonts.addEventListener('change', () => {
    font.value = fonts.value
  })
  font.addEventListener('input', () => {
    fonts.value = FONTS.find(name => name.toLowerCase() === font.value.trim().toLowerCase()) ?? ''
  })
  const look = listBox(LOOKS, LOOKS[Number(style.bold === true) * 2 + Number(style.italic === true)], 7)
  const size = listBox(SIZES, usualSize, 7)
  const underline = sel(UNDERLINES, style.underline ?? '')
  const color = colorField(style.color, 'Automatic', () => preview())
  const [strike, isStruck] = chk('Strikethrough', style.strike)
  const [sup, isSup] = chk('Superscript', style.sup)
  const [sub, isSub] = chk('Subscript', style.sub)

  const isBold = (): boolean => look.value.startsWith('Bold')
  const isItalic = (): boolean => look.value.endsWith('Italic')
  const sample = el('span', null, 'AaBbCcYyZz')
  const preview = (): void => {
    const lines = [underline.value !== '' && 'underline', isStruck.checked && 'line-through']
    Object.assign(sample.style, {
      fontFamily: `"${font.value.replaceAll('"', '')}", var(--ui-font)`,
      fontWeight: isBold() ? '700' : '400',
      fontStyle: isItalic() ? 'italic' : 'normal',
      fontSize: `${Math.min(LARGEST_PREVIEW, (Number(size.value || usualSize) * 96) / 72)}px`,
      textDecorationLine: lines.filter(Boolean).join(' ') || 'none',
      textDecorationStyle: underline.value.startsWith('double') ? 'double' : 'solid',
      color: color.value ?? '',
    })
  }
  preview()

  const chosen = el(
    'div',
    { class: 'fontLists' },
    stack(el('label', null, 'Font:', font), fonts),
    el('label', null, 'Font style:', look),
    el('label', null, 'Size:', size),
  )
  const lines = fields(field('Underline:', underline), field('Color:', color.element))
  const shown = group('Preview', el('div', { class: 'fontSample' }, sample))
  const element = stack(chosen, side(stack(lines, group('Effects', strike, sup, sub)), shown))
  for (const change of ['input', 'change']) element.addEventListener(change, preview)
  return {
    element,
    collect() {
      const name = font.value.trim()
      const points = Number(size.value)
      return {
        // A cell that names the usual font or size goes on naming it: nothing was changed.
        font: name === usualFont && name !== style.font ? undefined : name || undefined,
        bold: isBold() || undefined,
        italic: isItalic() || undefined,
        // A size that the list does not have stays as it is.
        ...(size.value !== '' && { size: points === USUAL_SIZE && points !== style.size ? undefined : points }),
        underline: UNDERLINES.find(([value]) => value === underline.value)?.[0] || undefined,
        color: color.value ?? undefined,
        strike: isStruck.checked || undefined,
        sup: isSup.checked || undefined,
        sub: isSub.checked || undefined,
      }
    },
  }
}
