// Reads the parts of slicers and timelines.

import { kid, kids, parse, unx, type XmlNode } from '../../../core/xml.ts'
import type { Slicer, Timeline, TimelineLevel } from '../../../data/pivot/index.ts'
import { EMU } from '../drawing/units.ts'
import { isOn } from '../reading.ts'
import { FIRST_STYLE, levelOf, ROW_HEIGHT } from './control-xml.ts'
import { fromIsoDate } from './dates.ts'
import { nameParts } from './model-fields.ts'

function styleFrom(name: string | undefined): Pick<Slicer, 'fileStyle'> & { style: string } {
  const parts = /^(?:Time)?SlicerStyle(Light|Dark)([1-6])$/.exec(name ?? '')
  return parts
    ? { style: parts[1]!.toLowerCase() + parts[2] }
    : { style: FIRST_STYLE, ...(name && { fileStyle: name }) }
}

/** A pivot table that a slicer or timeline filters. */
export interface CachePivot {
  /** `sheetId` of its sheet. */
  tabId: string
  name: string
}
const pivotsOf = (cache: XmlNode): CachePivot[] =>
  kids(kid(cache, 'pivotTables'), 'pivotTable').map(({ attrs }) => ({
    tabId: attrs.get('tabId') ?? '',
    name: unx(attrs.get('name') ?? ''),
  }))

export interface SlicerCache {
  /** The part itself. */
  text: string
  name: string
  /** The field's name in the file. */
  field: string
  sort: string | undefined
  crossFilter: string | undefined
  hideNoData: boolean
  /** It filters the data model, or data from outside the workbook. */
  olap: boolean
  /** The names of the items that it leaves then, and all items with what they are called. */
  selected: readonly string[]
  members: readonly { name: string; label: string }[]
  pivots: readonly CachePivot[]
  /** The items of a pivot table's field: places among those of its cache. */
  items?: readonly { x: number; selected: boolean; noData: boolean }[]
  table?: { tableId: string; column: number }
}

export function readSlicerCache(text: string): SlicerCache {
  const cache = parse(text)
  const data = kid(cache, 'data')
  const tabular = kid(data, 'tabular')
  const extensions = kids(kid(cache, 'extLst'), 'ext')
  const ofTable = extensions.map(ext => kid(ext, 'tableSlicerCache')).find(Boolean)
  const setting = (name: string): string | undefined => ofTable?.attrs.get(name) ?? tabular?.attrs.get(name)
  return {
    text,
    name: cache.attrs.get('name') ?? '',
    field: unx(cache.attrs.get('sourceName') ?? ''),
    sort: setting('sortOrder'),
    crossFilter: setting('crossFilter'),
    hideNoData: extensions.some(ext => kid(ext, 'slicerCacheHideItemsWithNoData') !== undefined),
    olap: kid(data, 'olap') !== undefined,
    selected: kids(kid(kid(data, 'olap'), 'selections'), 'selection').map(({ attrs }) => unx(attrs.get('n') ?? '')),
    members: kids(kid(kid(data, 'olap'), 'levels'), 'level').flatMap(level =>
      kids(kid(level, 'ranges'), 'range').flatMap(range =>
        kids(range, 'i').map(({ attrs }) => {
          const name = unx(attrs.get('n') ?? '')
          return { name, label: unx(attrs.get('c') ?? '') || (nameParts(name).at(-1) ?? name) }
        }),
      ),
    ),
    pivots: pivotsOf(cache),
    ...(tabular && {
      items: kids(kid(tabular, 'items'), 'i').map(({ attrs }) => ({
        x: Number(attrs.get('x')),
        selected: isOn(attrs.get('s')),
        noData: isOn(attrs.get('nd')),
      })),
    }),
    ...(ofTable && {
      table: { tableId: ofTable.attrs.get('tableId') ?? '', column: Number(ofTable.attrs.get('column')) },
    }),
  }
}

/** The settings that a slicer's cache keeps. */
export const slicerSettingsFrom = ({ sort, crossFilter, hideNoData }: SlicerCache): Partial<Slicer> => ({
  ...(sort === 'descending' && { sort: 'desc' as const }),
  ...(crossFilter === 'none' && { noDataLook: false }),
  ...(crossFilter === 'showItemsWithNoData' && { noDataLast: false }),
  ...(hideNoData && { hideNoData }),
})

export interface TimelineCache {
  text: string
  name: string
  field: string
  pivots: readonly CachePivot[]
  sel: Timeline['sel']
  /** The first and last day that it shows. */
  bounds: Timeline['saved']
}

export function readTimelineCache(text: string): TimelineCache {
  const cache = parse(text)
  const state = kid(cache, 'state')
  const selection = state?.attrs.get('filterType') === 'unknown' ? undefined : kid(state, 'selection')?.attrs
  const daysIn = (attrs: XmlNode['attrs'] | undefined) => {
    const [from, to] = ['startDate', 'endDate'].map(name => fromIsoDate(attrs?.get(name)))
    return typeof from === 'number' && typeof to === 'number' ? { from: Math.floor(from), to: Math.floor(to) } : null
  }
  // The second one ends before its day.
  const bounds = daysIn(kid(state, 'bounds')?.attrs)
  return {
    text,
    name: cache.attrs.get('name') ?? '',
    field: unx(cache.attrs.get('sourceName') ?? ''),
    pivots: pivotsOf(cache),
    sel: daysIn(selection),
    bounds: bounds ? { from: bounds.from, to: Math.max(bounds.from, bounds.to - 1) } : undefined,
  }
}

interface Entry {
  name: string
  cache: string
  caption: string | undefined
  looks: ReturnType<typeof styleFrom>
}
const entryOf = ({ attrs }: XmlNode): Entry => ({
  name: attrs.get('name') ?? '',
  cache: attrs.get('cache') ?? '',
  caption: attrs.has('caption') ? unx(attrs.get('caption')!) : undefined,
  looks: styleFrom(attrs.get('style')),
})

export interface SlicerEntry extends Entry {
  cols: number
  /** Height of a button in pixels; undefined for the usual one. */
  height: number | undefined
  showCaption: boolean
}
const heightOf = (emu: number): number | undefined => (emu > 0 && emu !== ROW_HEIGHT ? emu / EMU : undefined)
export const readSlicers = (part: XmlNode): SlicerEntry[] =>
  kids(part, 'slicer').map(element => ({
    ...entryOf(element),
    cols: Number(element.attrs.get('columnCount') ?? 1),
    height: heightOf(Number(element.attrs.get('rowHeight') ?? ROW_HEIGHT)),
    showCaption: !['0', 'false'].includes(element.attrs.get('showCaption') ?? ''),
  }))

export interface TimelineEntry extends Entry {
  level: TimelineLevel
}
export const readTimelines = (part: XmlNode): TimelineEntry[] =>
  kids(part, 'timeline').map(element => ({ ...entryOf(element), level: levelOf(element.attrs.get('level')) }))

/** The settings that the cache of a slicer or timeline holds, to tell whether anything was changed. */
export function saidBy(control: Slicer | Timeline): string {
  if (control.kind === 'timeline') return JSON.stringify([control.src.field, control.sel ?? null])
  const { src, hiddenItems = [], sort, hideNoData, noDataLook, noDataLast } = control
  return JSON.stringify([src.field, hiddenItems, sort, hideNoData, noDataLook, noDataLast])
}
