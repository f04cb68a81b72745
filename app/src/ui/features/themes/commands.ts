// Commands on the workbook's theme.

import { EFFECTS } from '../../../engine/styles/themes.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'

const ofThemes = (id: string): MenuRow => ({
  lines: app => app.themeMenuItems(id) ?? [],
})

export const commands: readonly CommandRow[] = [
  {
    id: 'themes',
    label: 'Themes',
    icon: 'themes',
    does: menu('themesGallery'),
    tip: 'Change the colors and fonts of the whole workbook at once.',
    keywords: 'theme themes look design colors fonts',
  },
  {
    id: 'themeColors',
    label: 'Colors',
    fullName: 'Theme Colors',
    icon: 'colors',
    does: menu('themeColorsGallery'),
    tip: 'Pick the theme colors used by color menus, tables and cell styles.',
    keywords: 'theme colors palette color set',
  },
  {
    id: 'themeFonts',
    label: 'Fonts',
    fullName: 'Theme Fonts',
    icon: 'fonts',
    does: menu('themeFontsGallery'),
    tip: 'Pick the heading and body fonts of the theme.',
    keywords: 'theme fonts heading body font',
  },
  {
    id: 'themeEffects',
    label: 'Effects',
    fullName: 'Theme Effects',
    icon: 'effects',
    does: menu('themeEffects'),
    tip: 'Change the look of shapes: shadows, glow and beveled edges for the whole workbook.',
    keywords: 'theme effects shadow glow bevel shapes',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  themesGallery: ofThemes('themesGallery'),
  themeColorsGallery: ofThemes('themeColorsGallery'),
  themeFontsGallery: ofThemes('themeFontsGallery'),
  themeEffects: {
    lines: app =>
      EFFECTS.map(({ name }, i) => ({
        label: name,
        checked: name === (app.theme().effects ?? EFFECTS[0]!.name),
        // The first set is that of themes which name none.
        run: () => app.setTheme({ ...app.theme(), effects: i === 0 ? undefined : name }, 'Theme Effects'),
      })),
  },
}
