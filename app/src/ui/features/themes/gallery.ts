// The galleries of the Themes group: each choice shows its own colours and fonts.
import {
  COLOR_KEYS,
  COLOR_SETS,
  type ColorSet,
  DEFAULT_THEME,
  FONT_SETS,
  type FontSet,
  sameColors,
  sameTheme,
  THEMES,
  type Theme,
  type ThemeColors,
  type ThemeFonts,
} from '../../../engine/styles/themes.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { standInsFor } from '../../sheet/grid/fonts.ts'
import { closeMenus, el, type MenuItem, type MenuItems } from '../../widgets/index.ts'
import { ownColorSets, ownFontSets } from './own-sets.ts'

/** A font for an element, with what stands in for it. */
export const familyOf = (name: string): string => `"${name.replace(/["\\]/g, '')}", ${standInsFor(name)}`

const chip = (colors: ThemeColors, key: keyof ThemeColors): HTMLElement =>
  el('span', { class: 'themeChip', style: { background: `#${colors[key]}` } })

function themeCard(app: App, theme: Theme): HTMLElement {
  const { name, colors, fonts } = theme
  const letters = el('span', { class: 'themeLetters' }, 'Aa')
  Object.assign(letters.style, { color: `#${colors.dk2}`, fontFamily: familyOf(fonts.major) })
  const chips = COLOR_KEYS.slice(4, 10).map(key => chip(colors, key))
  return el(
    'button',
    {
      type: 'button',
      class: 'themeCard',
      title: `${name}: ${fonts.major} / ${fonts.minor}`,
      role: 'menuitemradio',
      'aria-checked': String(sameTheme(theme, app.theme())),
      onClick: () => {
        closeMenus()
        void app.applyThemePreset(theme)
      },
    },
    el(
      'span',
      { class: 'themeSample', style: { background: `#${colors.lt1}` } },
      letters,
      el('span', { class: 'accentChips' }, chips),
    ),
    el('span', null, name),
  )
}

/** A row of a menu whose label is made of elements. */
function sampleRow(isChecked: boolean, title: string, content: HTMLElement[], run: () => void): MenuItem {
  const choose = (): void => {
    closeMenus()
    run()
  }
  const mark = el('span', { class: 'menuMark', 'aria-hidden': 'true' }, isChecked && '✓')
  const state = { role: 'menuitemcheckbox', 'aria-checked': String(isChecked) }
  return { node: el('div', { class: 'menuRow themeRow', ...state, title, onClick: choose }, mark, content) }
}

const COLOR_CHIPS = ['dk2', 'lt2', ...COLOR_KEYS.slice(4, 10)] as const

function colorRow(app: App, set: ColorSet, title = ''): MenuItem {
  const chips = COLOR_CHIPS.map(key => chip(set.colors, key))
  const content = [el('span', { class: 'themeChips' }, chips), el('span', { class: 'menuLabel' }, set.name)]
  return sampleRow(sameColors(set.colors, app.theme().colors), title, content, () => void app.applyColorSet(set))
}

const isCurrent = (app: App, { major, minor }: ThemeFonts): boolean => {
  const { fonts } = app.theme()
  return fonts.major === major && fonts.minor === minor
}
function fontRow(app: App, set: FontSet, title = ''): MenuItem {
  const { name, major, minor } = set
  const inFont = (text: string, family: string, kind: string): HTMLElement =>
    el('span', { class: kind, style: { fontFamily: familyOf(family) } }, text)
  const names = el('span', { class: 'menuLabel fontNames' }, [
    inFont(name, major, 'fontSetName'),
    inFont(major, major, ''),
    inFont(minor, minor, ''),
  ])
  const content = [inFont('Aa', major, 'fontLetters'), names]
  return sampleRow(isCurrent(app, set), title, content, () => void app.applyFontSet(set))
}

/** The user's own sets above the built-in ones, and the way to another one. */
const setsMenu = <T>(
  own: readonly T[],
  builtIn: readonly T[],
  row: (set: T, title?: string) => MenuItem,
  more: MenuItem,
  title: string,
): MenuItems => [
  own.length > 0 && { header: 'Custom' },
  ...own.map(set => row(set, title)),
  own.length > 0 && { sep: true },
  { header: 'Built-in' },
  ...builtIn.map(set => row(set)),
  { sep: true },
  more,
]

const MENUS: { readonly [id: string]: (app: App) => MenuItems } = {
  themesGallery: app => [
    { header: 'Themes' },
    {
      node: el(
        'div',
        { class: 'themeCards' },
        THEMES.map(theme => themeCard(app, theme)),
      ),
    },
    { sep: true },
    { label: 'Reset to the Office Theme', run: () => void app.applyThemePreset(DEFAULT_THEME) },
  ],
  themeColorsGallery: app =>
    setsMenu(
      ownColorSets(app.settings),
      COLOR_SETS,
      (set, title) => colorRow(app, set, title),
      { label: 'Customize Colors...', run: () => void app.customizeColorsDialog() },
      'Your color set',
    ),
  themeFontsGallery: app =>
    setsMenu(
      ownFontSets(app.settings),
      FONT_SETS,
      (set, title) => fontRow(app, set, title),
      { label: 'Customize Fonts...', run: () => void app.customizeFontsDialog() },
      'Your font set',
    ),
}

const operations = {
  /** The contents of a gallery; null for any other menu. */
  themeMenuItems(this: App, menu: string): MenuItems | null {
    return MENUS[menu]?.(this) ?? null
  },
}
type ThemeGalleries = typeof operations
declare module '../../app.ts' {
  interface App extends ThemeGalleries {}
}

export function installThemeGalleries(app: typeof App): void {
  extend(app, operations)
}
