// Slicers and timelines as kinds of drawings.
import type { Slicer, Timeline } from '../../../engine/workbook/pivot-records.ts'
import type { App } from '../../app.ts'
import { big, column, opens, small } from '../../frame/ribbon/items.ts'
import { call } from '../../window/calls.ts'
import type { Offer } from '../../window/commands.ts'
import { addKind, type Kind, type Press } from '../drawing/kinds.ts'
import { ARRANGE_UPRIGHT, SIZE } from '../drawing/ribbon.ts'
import { slicerKey, timelineKey } from './keys.ts'
import { scrollBy } from './mouse.ts'
import { paintKept } from './pictures.ts'
import { paintSlicer } from './slicer.ts'
import { slicerModelOf } from './state.ts'
import { paintTimeline } from './timeline.ts'

type Control = Slicer | Timeline

/** With Shift, a press beside the buttons selects it like any other object. */
const press = (app: App, o: Control, { point, event }: Press): boolean => app.slicerMouseDown(o, point, event)

const hover: Kind<Control>['hover'] = (app, o, point) =>
  app.slicerPartAt(o, point).kind === 'body' ? undefined : 'pointer'

const stepOf = ({ deltaX, deltaY }: WheelEvent): number => Math.sign(deltaY || deltaX)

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

const slicerOffers = (app: App, o: Slicer): Offer[] => [
  {
    label: 'Clear Filter',
    icon: 'clearFilter',
    disabled: !slicerModelOf(app, o).filtered,
    does: call('slicerClear', o),
  },
  { label: 'Multi-Select', checked: o.multi === true, does: call('toggleMultiSelect', o) },
  { label: 'Slicer Settings...', icon: 'options', does: call('slicerSettingsDialog') },
]

export function addSlicerKinds(): void {
  addKind('slicer', {
    label: 'Slicer',
    paint(context, o, box, scale, { app }) {
      if (context !== app.grid.ctx) paintSlicer(context, app, o, box, scale)
      else paintKept(app, o, box, scale, (own, at) => paintSlicer(own, app, o, at, scale))
    },
    print: (context, o, box, { app }) => paintSlicer(context, app, o, box, 1),
    reach: () => 2,
    press,
    hover,
    // Where all buttons show, the sheet scrolls.
    wheel: (app, o, _, event) => scrollBy(app, o, stepOf(event)),
    key: slicerKey,
    offers: slicerOffers,
    tab: SLICER_TAB,
  })
  addKind('timeline', {
    label: 'Timeline',
    paint(context, o, box, scale, { app }) {
      if (context !== app.grid.ctx) paintTimeline(context, app, o, box, scale)
      else paintKept(app, o, box, scale, (own, at) => paintTimeline(own, app, o, at, scale))
    },
    print: (context, o, box, { app }) => paintTimeline(context, app, o, box, 1),
    reach: () => 2,
    press,
    hover,
    wheel(app, o, _, event) {
      scrollBy(app, o, stepOf(event))
      return true
    },
    key: timelineKey,
    offers: (_, o) => [{ label: 'Clear Filter', icon: 'clearFilter', disabled: !o.sel, does: call('slicerClear', o) }],
    tab: TIMELINE_TAB,
  })
}
