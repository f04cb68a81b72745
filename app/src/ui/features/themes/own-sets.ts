// Colour and font sets that the user made. They belong to the settings, not to a workbook.
import { COLOR_KEYS, type ColorSet, type FontSet, type ThemeColors } from '../../../engine/styles/themes.ts'
import type { App } from '../../app.ts'
import type { Settings } from '../../window/options.ts'

declare module '../../window/options.ts' {
  interface Settings {
    /** The newest first. */
    customColorSets?: unknown
    customFontSets?: unknown
  }
}

const MOST_SETS = 20

const listOf = (stored: unknown): unknown[] => (Array.isArray(stored) ? stored : [])
const textAt = (record: unknown, member: string): string => {
  const value: unknown = typeof record === 'object' && record ? Reflect.get(record, member) : null
  return typeof value === 'string' ? value : ''
}
const isColors = (colors: unknown): colors is ThemeColors =>
  COLOR_KEYS.every(key => /^[\dA-F]{6}$/i.test(textAt(colors, key)))

/** The usable sets of a stored record. */
export const ownColorSets = ({ customColorSets }: Settings): ColorSet[] =>
  listOf(customColorSets).flatMap(set => {
    const colors: unknown = typeof set === 'object' && set ? Reflect.get(set, 'colors') : null
    const name = textAt(set, 'name')
    return name && isColors(colors) ? [{ name, colors }] : []
  })
export const ownFontSets = ({ customFontSets }: Settings): FontSet[] =>
  listOf(customFontSets).flatMap(set => {
    const [name, major, minor] = [textAt(set, 'name'), textAt(set, 'major'), textAt(set, 'minor')]
    return name && major && minor ? [{ name, major, minor }] : []
  })

/** What to call a set that is being made: as the one at hand, unless another has that name and would be lost. */
export function nameForSet(now: string, others: readonly { name: string }[]): string {
  const isFree = (name: string): boolean => others.every(set => set.name !== name)
  if (now && isFree(now)) return now
  let i = 1
  while (!isFree(`Custom ${i}`)) i++
  return `Custom ${i}`
}

const withNew = <T extends { name: string }>(set: T, sets: readonly T[]): T[] =>
  [set, ...sets.filter(({ name }) => name !== set.name)].slice(0, MOST_SETS)

/** The settings with the sets that other windows have stored since. */
export async function latestSets({ api, settings }: App): Promise<Settings> {
  const { customColorSets, customFontSets } = await api.getSettings().catch(() => settings)
  return { ...settings, customColorSets, customFontSets }
}

/** Stores a set; one of the same name goes, and the oldest when there are too many. */
export async function storeColorSet(app: App, set: ColorSet): Promise<void> {
  app.settings.customColorSets = withNew(set, ownColorSets(await latestSets(app)))
  await app.saveSettings()
}
export async function storeFontSet(app: App, set: FontSet): Promise<void> {
  app.settings.customFontSets = withNew(set, ownFontSets(await latestSets(app)))
  await app.saveSettings()
}
