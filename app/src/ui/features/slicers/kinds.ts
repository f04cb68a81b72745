// Slicers and timelines as kinds of drawings.
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { big, column, opens, small } from '../../frame/ribbon/items.ts'
import { addKind, type Kind, type Press } from '../drawing/kinds.ts'
import { ARRANGE_UPRIGHT, SIZE } from '../drawing/ribbon.ts'

/** With Shift, a press selects it like any other object. */
const press = (app: App, o: DrawingObject, { point, event }: Press): boolean =>
  !event.shiftKey && app.slicerMouseDown(o, point, event)

const SLICER_TAB: Kind['tab'] = {
  label: 'Slicer',
  groups: [
    { label: 'Slicer', items: [{ t: 'slicerCaption' }, column(small('slicerSettings'), small('slicerClear'))] },
    { label: 'Slicer Styles', items: [big('slicerStyle', opens('slicerStyles'))] },
    ARRANGE_UPRIGHT,
    { label: 'Buttons', items: [{ t: 'slicerCols' }] },
    SIZE,
  ],
}

const TIMELINE_TAB: Kind['tab'] = {
  label: 'Timeline',
  groups: [
    {
      label: 'Timeline',
      items: [{ t: 'slicerCaption' }, column(small('timelineLevel', opens('timelineLevels')), small('slicerClear'))],
    },
    { label: 'Timeline Styles', items: [big('timelineStyle', opens('timelineStyles'))] },
    ARRANGE_UPRIGHT,
    SIZE,
  ],
}

export function installSlicers(): void {
  addKind('slicer', { label: 'Slicer', press, tab: SLICER_TAB })
  addKind('timeline', { label: 'Timeline', press, tab: TIMELINE_TAB })
}
