// The dialogs in which users put together colours and fonts of their own for themes.
import { COLOR_SETS, type ColorRole, FONT_SETS, sameColors, type ThemeColors } from '../../../engine/styles/themes.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { colorField, field, fields, group, inp, sel, side, stack } from '../../widgets/dialogs.ts'
import { keysWaitFor } from '../../widgets/early-keys.ts'
import { el } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { familyOf } from './gallery.ts'
import { latestSets, nameForSet, ownColorSets, ownFontSets, storeColorSet, storeFontSet } from './own-sets.ts'

const KEY_LABELS: readonly (readonly [ColorRole, string])[] = [
  ['dk1', 'Text/Background - Dark 1'],
  ['lt1', 'Text/Background - Light 1'],
  ['dk2', 'Text/Background - Dark 2'],
  ['lt2', 'Text/Background - Light 2'],
  ['accent1', 'Accent 1'],
  ['accent2', 'Accent 2'],
  ['accent3', 'Accent 3'],
  ['accent4', 'Accent 4'],
  ['accent5', 'Accent 5'],
  ['accent6', 'Accent 6'],
  ['hlink', 'Hyperlink'],
  ['folHlink', 'Followed Hyperlink'],
]

const FONT_CHOICES: readonly string[] = [
  'Arial',
  'Arial Black',
  'Bahnschrift',
  'Calibri',
  'Calibri Light',
  'Cambria',
  'Candara',
  'Century Gothic',
  'Consolas',
  'Constantia',
  'Corbel',
  'Franklin Gothic Book',
  'Franklin Gothic Medium',
  'Garamond',
  'Georgia',
  'Gill Sans MT',
  'Rockwell',
  'Segoe UI',
  'Segoe UI Light',
  'Segoe UI Semibold',
  'Tahoma',
  'Times New Roman',
  'Trebuchet MS',
  'Verdana',
]

/** Shows a set of colours at work. */
function colorSample(colors: ThemeColors): HTMLElement[] {
  const text = (label: string, key: ColorRole, kind = ''): HTMLElement =>
    el('div', { class: kind || null, style: { color: `#${colors[key]}` } }, label)
  const bars = KEY_LABELS.slice(4, 10).map(([key], i) =>
    el('span', { style: { background: `#${colors[key]}`, height: `${[58, 34, 72, 46, 64, 40][i]}px` } }),
  )
  return [
    text('Text', 'dk1', 'semibold'),
    text('Heading', 'dk2', 'semibold'),
    el('div', { class: 'sampleBars' }, bars),
    text('Hyperlink', 'hlink', 'underlined'),
    text('Followed', 'folHlink', 'underlined'),
  ]
}

const operations = {
  /** Asks for twelve colours, keeps them for later, and gives them to the workbook. */
  async customizeColorsDialog(this: App): Promise<void> {
    if (this.refusesChange(WORKBOOK)) return
    const { colors: now, colorName } = this.theme()
    let colors = now
    const sample = el('div', { class: 'themeColorSample' })
    const show = (): void => {
      sample.style.background = `#${colors.lt1}`
      sample.replaceChildren(...colorSample(colors))
    }
    const rows = KEY_LABELS.map(([key, label]) => {
      const pick = (color: string | null): void => {
        if (color) colors = { ...colors, [key]: color.slice(1).toUpperCase() }
        show()
      }
      return field(label, colorField(`#${colors[key].toLowerCase()}`, null, pick).element)
    })
    const others = ownColorSets(await keysWaitFor(latestSets(this))).filter(set => !sameColors(set.colors, now))
    const usual = nameForSet(colorName, [...COLOR_SETS, ...others])
    const name = inp(usual)
    show()
    const body = side(
      group('Theme colors', fields(...rows)),
      stack(group('Sample', sample), fields(field('Name:', name))),
    )
    if (!(await this.dialogs.form('Create New Theme Colors', body, { ok: 'Save', width: 600 }))) return
    const set = { name: name.value.trim() || usual, colors }
    await storeColorSet(this, set)
    await this.applyColorSet(set)
  },
  /** The same for a heading and a body font. */
  async customizeFontsDialog(this: App): Promise<void> {
    if (this.refusesChange(WORKBOOK)) return
    const { fontName, fonts } = this.theme()
    const { major, minor } = fonts
    const listOf = (font: string): HTMLSelectElement => sel([...new Set([font, ...FONT_CHOICES])], font)
    const [heading, body] = [listOf(major), listOf(minor)]
    const headingSample = el('div', { class: 'headingSample' }, 'Heading')
    const bodySample = el('div', null, 'Body text body text body text. Body text body text.')
    const show = (): void => {
      headingSample.style.fontFamily = familyOf(heading.value)
      bodySample.style.fontFamily = familyOf(body.value)
    }
    for (const list of [heading, body]) list.addEventListener('change', show)
    const others = ownFontSets(await keysWaitFor(latestSets(this))).filter(
      set => set.major !== major || set.minor !== minor,
    )
    const usual = nameForSet(fontName, [...FONT_SETS, ...others])
    const name = inp(usual)
    show()
    const content = stack(
      fields(field('Heading font:', heading), field('Body font:', body)),
      group('Sample:', el('div', { class: 'themeFontSample' }, headingSample, bodySample)),
      fields(field('Name:', name)),
    )
    if (!(await this.dialogs.form('Create New Theme Fonts', content, { ok: 'Save', width: 420 }))) return
    const set = { name: name.value.trim() || usual, major: heading.value, minor: body.value }
    await storeFontSet(this, set)
    await this.applyFontSet(set)
  },
}
type CustomizingThemes = typeof operations
declare module '../../app.ts' {
  interface App extends CustomizingThemes {}
}

export function installCustomizingThemes(app: typeof App): void {
  extend(app, operations)
}
