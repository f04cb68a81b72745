export interface Icon {
  name: string
  category: string
  /** Further words that search finds it by. */
  words?: string
  lines: string
  solid?: string
}
export const ICONS: readonly Icon[] = [{ name: 'bolt', category: 'Signs', lines: 'M13 3 5 13.5h6L10 21l9-11h-6.500z' }]
