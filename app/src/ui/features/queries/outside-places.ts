// Places outside this computer that queries read: web addresses and files of the network. A workbook may come from
// a stranger, and merely asking such a place tells it who asks. So its user is asked first, unless they chose the
// place.
import type { Query, QuerySource } from '../../../engine/workbook/query-records.ts'
import type { App } from '../../app.ts'

const isElsewhere = (place: string): boolean => /^(?:https?:|[\\/]{2})/i.test(place)

/** A web address as it is really asked for, however it is written. The host leaves out blanks of all kinds around it. */
export const webPlace = (url: string): string => URL.parse(url.trim())?.href ?? url

function placeOf(source: QuerySource): string {
  if (source.kind === 'web') return webPlace(source.url)
  return 'path' in source ? source.path : ''
}

const chosen = new Set<string>()

/** Notes that the user wants a path or an address to be read. */
export const choosePlace = (place: string): void => void chosen.add(place)
export const chooseSource = (source: QuerySource): void => choosePlace(placeOf(source))

const isKnown = ({ settings: { recentSources = [] } }: App, place: string): boolean =>
  !isElsewhere(place) ||
  chosen.has(place) ||
  recentSources.some(({ src }) => (src.url ? webPlace(src.url) : src.path) === place)

const MOST_SHOWN = 8

/** Asks once for all places that the queries of the workbook name. */
async function ask(app: App, first: string): Promise<boolean> {
  const isUnknown = ({ source }: Query): boolean => !isKnown(app, placeOf(source))
  const queries = app.wb.queries.filter(isUnknown)
  const places = [...new Set([first, ...queries.map(({ source }) => placeOf(source))])]
  const more = places.length > MOST_SHOWN ? [`and ${places.length - MOST_SHOWN} more`] : []
  const text = [
    'This workbook gets data from other computers:',
    [...places.slice(0, MOST_SHOWN), ...more].join('\n'),
    'Only go on if you trust where this workbook comes from.',
  ]
  if (!(await app.dialogs.confirm(text.join('\n\n'), 'Get Data', 'Continue'))) return false
  places.forEach(choosePlace)
  return true
}

let asked: Promise<boolean> | null = null

/** Whether queries may read a path or an address: it is on this computer, or the user agrees. */
export async function mayRead(app: App, place: string): Promise<boolean> {
  if (isKnown(app, place)) return true
  asked ??= ask(app, place).finally(() => {
    asked = null
  })
  return (await asked) && mayRead(app, place)
}
