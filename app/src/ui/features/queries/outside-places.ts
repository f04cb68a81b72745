// Files, databases and web addresses that queries read. A workbook may come from a stranger, and merely asking a web
// address tells it who asks; a private file that is read in goes back with the workbook. So queries read only what was
// chosen on this computer, or what its user agrees to.
import type { Query, QuerySource } from '../../../engine/workbook/query-records.ts'
import type { App } from '../../app.ts'

declare module '../../window/options.ts' {
  interface Settings {
    /** Files and addresses that may be read, the latest last. */
    readPlaces?: string[]
  }
}

/**
 * A web address as it is really asked for, however it is written. The host leaves out blanks of all kinds around it.
 */
export const webPlace = (url: string): string => URL.parse(url.trim())?.href ?? url

function placeOf(source: QuerySource): string {
  if (source.kind === 'web') return webPlace(source.url)
  return 'path' in source ? source.path : ''
}

/** At most this many places are remembered. */
const MOST_PLACES = 1000

const listOf = (data: unknown): string[] => (Array.isArray(data) ? data.filter(place => typeof place === 'string') : [])

/** Notes that the user wants a path or an address to be read, now and later. */
export function choosePlace(app: App, place: string): void {
  const known = listOf(app.settings.readPlaces)
  if (place === '' || known.at(-1) === place) return
  app.settings.readPlaces = [...known.filter(other => other !== place), place].slice(-MOST_PLACES)
  void app.saveSettings()
}
export const chooseSource = (app: App, source: QuerySource): void => choosePlace(app, placeOf(source))

const isKnown = ({ settings: { readPlaces, recentSources = [] } }: App, place: string): boolean =>
  place === '' ||
  listOf(readPlaces).includes(place) ||
  recentSources.some(({ src }) => (src.url ? webPlace(src.url) : src.path) === place)

/** Places that one question names; who agrees to them is asked again about others. */
const MOST_SHOWN = 12

/** Asks for the places that the queries of the workbook name, this one first. */
async function ask(app: App, first: string): Promise<boolean> {
  const isUnknown = ({ source }: Query): boolean => !isKnown(app, placeOf(source))
  const others = app.wb.queries.filter(isUnknown).map(({ source }) => placeOf(source))
  const places = [...new Set([first, ...others])].slice(0, MOST_SHOWN)
  const text = [
    'This workbook reads data that nobody has chosen on this computer:',
    places.map(place => place.replace(/\s+/g, ' ')).join('\n'),
    'Only go on if you trust where this workbook comes from, and want it to hold these data.',
  ]
  if (!(await app.dialogs.confirm(text.join('\n\n'), 'Get Data', 'Continue'))) return false
  for (const place of places) choosePlace(app, place)
  return true
}

let asked: Promise<boolean> | null = null

/** Whether queries may read a path or an address: it was chosen on this computer, or the user agrees. */
export async function mayRead(app: App, place: string): Promise<boolean> {
  if (isKnown(app, place)) return true
  asked ??= ask(app, place).finally(() => {
    asked = null
  })
  return (await asked) && mayRead(app, place)
}
