// What a window knows of slicers and timelines besides their records: how far each is scrolled, what a drag over one
// would select, and what they show, worked out once for each change of the workbook.

import {
  type Days,
  type SlicerModel,
  slicerModel,
  type TimelineModel,
  timelineModel,
} from '../../../engine/data/slicers/index.ts'
import type { Slicer, Timeline } from '../../../engine/workbook/pivot-records.ts'
import type { App } from '../../app.ts'

export interface SlicerState {
  /** The first row of buttons or the first period that shows, by the object's id; 0 when missing. */
  _slicerScroll: Map<string, number>
  /** Timelines that a user has scrolled: they stay there. Others scroll to what is selected. */
  _tlScrolled: Set<string>
  /** The buttons that letting go would select. */
  _slicerPreview: { id: string; sel: ReadonlySet<number> } | null
  /** The days that letting go would select. */
  _tlPreview: ({ id: string } & Days) | null
  /** The button that keys move from, marked after the first key, and the one from which Shift selects a range. */
  slicerFocus: { id: string; at: number; from: number; isShown: boolean } | null
}

/** What was worked out for a record's `src`, which copies of the record for a preview share. */
const known = new WeakMap<object, { version: number; model: SlicerModel | TimelineModel }>()

function remembered<M extends SlicerModel | TimelineModel>({ version }: App, src: object, make: () => M): M {
  const found = known.get(src)
  if (found?.version === version) return found.model as M
  const model = make()
  known.set(src, { version, model })
  return model
}

/** What a slicer shows now. */
export const slicerModelOf = (app: App, o: Slicer): SlicerModel =>
  remembered(app, o.src ?? o, () => slicerModel(app.wb, o))
/** What a timeline shows now. */
export const timelineModelOf = (app: App, o: Timeline): TimelineModel =>
  remembered(app, o.src ?? o, () => timelineModel(app.wb, o))
